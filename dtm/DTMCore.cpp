#include "dtm/DTMCore.h"

#include "platform/InterfaceDescription.h"

COM_DESCRIBE_INTERFACE(IDTMCore)

HRESULT CDTMCore::FinalConstruct() {
    static const char placeInThisModule = 0;
    // As part of an outer object the DTM keeps the outer one alive.
    return m_core.Initialize(GetModuleOfAddress(&placeInThisModule), ComPtr<IDtm>(this)) ? S_OK : E_FAIL;
}
