#include "DeviceModel/ObserveService.h"

#include <algorithm>

#include "DeviceModel/ParameterBase.h"
#include "fdt/UIEvents.h"
#include "foundation/CatchLadder.h"
#include "foundation/Conversions.h"
#include "foundation/LanguageSupport.h"
#include "foundation/XMLUtilities.h"

void CObserveService::AddObserveParameter(std::uint32_t id) {
    if (std::ranges::find(m_parameterIds, id) != m_parameterIds.end())
        return;
    m_parameterIds.push_back(id);
    m_userInterfaces.NotifyAll(UI_EVENT_OBSERVED_PARAMETERS_CHANGED, {});
}

void CObserveService::RemoveObserveParameter(std::uint32_t id) {
    if (std::erase(m_parameterIds, id) != 0)
        m_userInterfaces.NotifyAll(UI_EVENT_OBSERVED_PARAMETERS_CHANGED, {});
}

_bstr_t CObserveService::GetObserveParameters() {
    _bstr_t text;
    CatchFailure("CObserveService::GetObserveParameters", [&] {
        CXMLDocumentWriter writer;
        writer.AddElement(u"ObserveUIParams");
        for (const std::uint32_t id : m_parameterIds) {
            CParameterBase& parameter = RequireParameter(m_parameters.GetVirtualMemory(DATA_SET_ONLINE), id);
            writer.AddElement(u"Parameter");
            writer.SetAttribute(u"parameterID", CConversions::to_string(id));
            writer.SetAttribute(u"name", parameter.GetName());
            writer.SetAttribute(u"label", Translate(parameter.GetLabel()));
            writer.SetAttribute(u"unit", parameter.GetUnitText());
            writer.MoveToParent();
        }
        text = writer.GetXML();
    });
    return text;
}
