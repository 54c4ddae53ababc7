#include "DeviceModel/ParameterBase.h"

#include "DeviceModel/PrimitiveParameter.h"

void CParameterBase::AddSource(CPrimitiveParameter& source) {
    m_sources.push_back(&source);
    source.AddDerived(*this);
}
