#include "dtm/OnlineWriter.h"

#include "DeviceModel/CommunicationService.h"
#include "DeviceModel/IDeviceModel.h"
#include "DeviceModel/IParameters.h"
#include "DeviceModel/IUIService.h"
#include "DeviceModel/PrimitiveParameter.h"
#include "fdt/UIEvents.h"
#include "foundation/CatchLadder.h"
#include "foundation/Conversions.h"
#include "foundation/LanguageSupport.h"

namespace {

// What the DTM derives from a value is entered as an edit of that one.
CPrimitiveParameter& GetEdited(CPrimitiveParameter& parameter) {
    return parameter.GetSources().empty() ? parameter : *parameter.GetSources().front();
}

// The user may discard the edit at any moment; what is in its place then need not be the device's.
std::vector<std::uint8_t> GetBytesToWrite(CPrimitiveParameter& parameter) {
    CAutoLock lock(&parameter.GetMemory().GetLock());
    if (!parameter.IsCurrent() && !parameter.IsEntered())
        throw CBaseException(CLocation("GetBytesToWrite"), Translate(u"ONLINE_VALUE_NOT_READ"),
                             parameter.GetName());
    return parameter.GetValueWrapper().GetEdit().bytes;
}

}  // namespace

bool COnlineWriter::CanBeWritten(const CPrimitiveParameter& parameter) {
    return parameter.IsVisible() && parameter.IsWritable() &&
           RequireService("COnlineWriter::CanBeWritten", m_model.GetCommunicationService())
               .GetCommandSelector()
               .HasWriteCommand(parameter.GetId());
}

bool COnlineWriter::CanBeEntered(const CPrimitiveParameter& parameter) {
    return parameter.IsDeviceParameter() ? CanBeWritten(parameter) : parameter.GetHandling() != HANDLING_READ;
}

_bstr_t COnlineWriter::Enter(std::uint32_t id, const _bstr_t& text) {
    IUIService& pages = RequireService("COnlineWriter::Enter", m_model.GetUIService());
    IVirtualMemory& online = m_model.GetParameters().GetVirtualMemory(DATA_SET_ONLINE);
    auto* const parameter = dynamic_cast<CPrimitiveParameter*>(online.FindParameter(id));
    if (parameter != nullptr && !CanBeEntered(*parameter))
        return Translate(u"ONLINE_VALUE_READ_ONLY");
    const _bstr_t refusal = pages.SetEngineeringValue(DATA_SET_ONLINE, id, text);
    // Somebody who is just being told cannot have meant the new device.
    if (m_notice == Notice::BeingGiven) {
        DiscardEdits();
        return Translate(u"DEVICE_EXCHANGED");
    }
    if (!refusal.empty() || parameter == nullptr)
        return refusal;
    // A value that equals the one in memory is no edit and will not be written. That is right only when the
    // device is known to hold it, and to go on holding it.
    const CPrimitiveParameter& edited = GetEdited(*parameter);
    const bool isCurrent = parameter->IsCurrent() && &edited != m_beingWritten;
    return !isCurrent && edited.GetValueWrapper().EqualsWorkingCopy() ? Translate(u"ONLINE_VALUE_NOT_READ")
                                                                      : _bstr_t();
}

void COnlineWriter::DiscardEditsForFormerDevice() {
    IVirtualMemory& online = m_model.GetParameters().GetVirtualMemory(DATA_SET_ONLINE);
    if (online.GetModifiedParameters().empty())
        return;
    m_notice = Notice::Due;  // first: when the rest fails, some edits may be gone all the same
    DiscardEdits();
}

void COnlineWriter::TellOfDiscards(const std::function<void()>& tell) {
    Notice due = Notice::Due;
    if (!m_notice.compare_exchange_strong(due, Notice::BeingGiven))
        return;
    WithReport(
        "COnlineWriter::TellOfDiscards", [this](const CBaseException&) { m_notice = Notice::Due; },
        [&] {
            DiscardEdits();
            tell();
        });
    ++m_discards;  // for what was asked for before the message arrived
    Notice given = Notice::BeingGiven;
    m_notice.compare_exchange_strong(given, Notice::None);  // unless there is another device again
}

void COnlineWriter::DiscardEdits() {
    ++m_discards;
    m_model.GetParameters().GetVirtualMemory(DATA_SET_ONLINE).GetBufferAdministration().DiscardWorkingCopy();
}

void COnlineWriter::WriteParameter(std::uint32_t id) {
    IVirtualMemory& online = m_model.GetParameters().GetVirtualMemory(DATA_SET_ONLINE);
    Write(GetEdited(online.GetPrimitiveParameter(id)), true);
}

bool COnlineWriter::WriteModifiedParameters() {
    IVirtualMemory& online = m_model.GetParameters().GetVirtualMemory(DATA_SET_ONLINE);
    bool areAllWritten = true;
    const auto write = [&](CPrimitiveParameter& parameter) {
        const bool isWritten =
            LogFailure("COnlineWriter::WriteModifiedParameters", m_status.GetTag(), false, [&] {
                Write(parameter, false);
                return true;
            });
        areAllWritten &= isWritten;
        return isWritten;
    };

    std::vector<CPrimitiveParameter*> parameters;
    for (const std::uint32_t id : online.GetModifiedParameters()) {
        CPrimitiveParameter& parameter = online.GetPrimitiveParameter(id);
        if (parameter.IsDeviceParameter())
            parameters.push_back(&parameter);
        else if (parameter.GetSources().empty())  // others follow the value that the device accepts
            write(parameter);
    }
    m_pages.NotifyAll(UI_EVENT_APPLY_PROGRESS,
                      CConversions::to_string(static_cast<std::uint32_t>(parameters.size())));

    const std::uint32_t connection = online.GetConnection();
    std::uint32_t number = 0;
    for (CPrimitiveParameter* parameter : parameters) {
        if (online.GetConnection() != connection)  // nobody knows yet which device is there now
            return false;
        ++number;
        if (write(*parameter))
            m_pages.NotifyAll(UI_EVENT_WRITE_PROGRESS, CConversions::to_string(number));
    }
    return areAllWritten;
}

void COnlineWriter::Write(CPrimitiveParameter& parameter, bool readRelated) {
    const CLocation here("COnlineWriter::Write");
    CCommunicationService& communication = RequireService(here, m_model.GetCommunicationService());
    _bstr_t objection;
    if (!parameter.Validate(objection))
        throw CBaseException(here, objection, parameter.GetName());
    if (!parameter.IsDeviceParameter()) {
        parameter.GetValueWrapper().CopyWorkingCopyToValues();
        return;
    }
    if (!CanBeWritten(parameter))
        throw CBaseException(here, Translate(u"ONLINE_VALUE_READ_ONLY"), parameter.GetName());
    const CValueToWrite edit(parameter, GetBytesToWrite(parameter));
    const struct CWriting {
        ~CWriting() { parameter = nullptr; }
        std::atomic<const CPrimitiveParameter*>& parameter;
    } writing{m_beingWritten};
    m_beingWritten = &parameter;
    communication.WriteParameter(parameter.GetId(), readRelated);
}
