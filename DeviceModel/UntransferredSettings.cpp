/*
 * Remembers the first value of each writable device parameter that the menus offer for editing and
 * that neither transfer list contains. The constructor fixes this selection once, and the other
 * methods look at nothing outside it. ReportDifferences later compares the remembered values with
 * both data sets and tells the user which settings a download has left behind.
 */
#include "DeviceModel/UntransferredSettings.h"

#include "DeviceModel/IMenuBuilder.h"
#include "DeviceModel/IParameters.h"
#include "DeviceModel/PrimitiveParameter.h"
#include "DeviceModel/TransferService.h"
#include "fdt/IDTMNotification.h"
#include "foundation/LanguageSupport.h"
#include "foundation/TextFormat.h"

CUntransferredSettings::CUntransferredSettings(IParameters& parameters, IMenuBuilder& menus,
                                               const CTransferService& upload,
                                               const CTransferService& download)
    : m_parameters(parameters) {
    IVirtualMemory& offline = parameters.GetVirtualMemory(DATA_SET_OFFLINE);
    for (const std::uint32_t id : offline.GetParameterIds()) {
        const _MenuEntry* const entry = menus.GetMenuEntry(id);
        // Without a menu entry, or with a read-only one, users cannot change the parameter there.
        // The transfer lists are read only now, so ids that are added to them later do not shorten
        // the selection.
        if (entry == nullptr || entry->options.isReadOnly || upload.ContainsParameter(id) ||
            download.ContainsParameter(id))
            continue;
        const auto* const parameter = dynamic_cast<CPrimitiveParameter*>(offline.FindParameter(id));
        if (parameter != nullptr && parameter->IsDeviceParameter() && parameter->IsWritable())
            m_initialValues[id] = parameter->GetRawValue();
    }
}

bool CUntransferredSettings::IsUntouched(std::uint32_t id) const {
    const auto setting = m_initialValues.find(id);
    // An id outside the selection answers false before the data set is asked for it.
    return setting != m_initialValues.end() &&
           m_parameters.GetVirtualMemory(DATA_SET_OFFLINE).GetPrimitiveParameter(id).GetRawValue() ==
               setting->second;
}

void CUntransferredSettings::ReportDifferences(IDTMNotification& frame) {
    IVirtualMemory& offline = m_parameters.GetVirtualMemory(DATA_SET_OFFLINE);
    IVirtualMemory& online = m_parameters.GetVirtualMemory(DATA_SET_ONLINE);
    std::set<std::pair<std::uint32_t, Value>> differences;
    _bstr_t names;
    for (const auto& [id, initialValue] : m_initialValues) {
        const CPrimitiveParameter& stored = offline.GetPrimitiveParameter(id);
        const CPrimitiveParameter& inDevice = online.GetPrimitiveParameter(id);
        const Value value = stored.GetRawValue();
        // Say the first value is 5, the user enters 7 and the device is known to hold 5: 7 is
        // reported. If 8 follows, it is reported as well, but a return to 7 stays silent, because
        // m_reported keeps each pair of id and value. A device value that is not known counts as
        // different.
        if (value == initialValue || m_reported.contains({id, value}) ||
            (inDevice.IsKnown() && inDevice.GetRawValue() == value))
            continue;
        names += (names.empty() ? _bstr_t() : _bstr_t(u", ")) + Translate(stored.GetLabel());
        differences.emplace(id, value);
    }
    if (differences.empty())
        return;
    frame.SignalError(FormatText(Translate(u"DOWNLOAD_SERVICE_SETTINGS_LEFT_OUT"), {names}));
    // Merged only after the message has gone out, so settings whose message failed with an
    // exception are named again next time.
    m_reported.merge(differences);
}
