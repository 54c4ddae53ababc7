#include "dtm/OnlineWriter.h"

#include "DeviceModel/CommunicationService.h"
#include "DeviceModel/IDeviceModel.h"
#include "DeviceModel/IParameters.h"
#include "DeviceModel/PrimitiveParameter.h"
#include "fdt/UIEvents.h"
#include "foundation/CatchLadder.h"
#include "foundation/Conversions.h"

namespace {

// Other parameters belong to the DTM alone: their edits are applied without the device.
bool IsWrittenToDevice(const CPrimitiveParameter& parameter) {
    return parameter.IsDeviceParameter() && parameter.IsVisible() && parameter.IsWritable();
}

}  // namespace

void COnlineWriter::WriteParameter(std::uint32_t id) {
    Write(m_model.GetParameters().GetVirtualMemory(DATA_SET_ONLINE).GetPrimitiveParameter(id), true);
    m_status.SetDataSetState(DataSetState::ValidModified);
}

bool COnlineWriter::WriteModifiedParameters() {
    IVirtualMemory& online = m_model.GetParameters().GetVirtualMemory(DATA_SET_ONLINE);
    std::vector<CPrimitiveParameter*> parameters;
    for (const std::uint32_t id : online.GetModifiedParameters()) {
        CPrimitiveParameter& parameter = online.GetPrimitiveParameter(id);
        if (IsWrittenToDevice(parameter))
            parameters.push_back(&parameter);
        else
            Write(parameter, false);
    }
    m_pages.NotifyAll(UI_EVENT_APPLY_PROGRESS,
                      CConversions::to_string(static_cast<std::uint32_t>(parameters.size())));

    bool areAllWritten = true;
    std::uint32_t number = 0;
    for (CPrimitiveParameter* parameter : parameters) {
        ++number;
        areAllWritten &= LogFailure("COnlineWriter::WriteModifiedParameters", m_status.GetTag(), false, [&] {
            Write(*parameter, false);
            m_pages.NotifyAll(UI_EVENT_WRITE_PROGRESS, CConversions::to_string(number));
            Sleep(parameter->GetWriteDelay());
            return true;
        });
    }
    return areAllWritten;
}

void COnlineWriter::Write(CPrimitiveParameter& parameter, bool readRelated) {
    const CLocation here("COnlineWriter::Write");
    CCommunicationService& communication = RequireService(here, m_model.GetCommunicationService());
    CValueWrapper& value = parameter.GetValueWrapper();
    _bstr_t objection;
    if (!parameter.Validate(objection))
        throw CBaseException(here, objection, parameter.GetName());
    const std::vector<std::uint8_t> formerBytes = value.CopyWorkingCopyToValues();
    if (!IsWrittenToDevice(parameter))
        return;
    const auto keepAsEdit = [&](const CBaseException& error) {
        value.RestoreValues(formerBytes);
        if (error.GetCode() == ERROR_DEVICE_MODEL)
            return;
        // The device may have taken it all the same.
        parameter.SetUpToDate(false);
        parameter.GetMemory().NotifyParameterChanged(UI_EVENT_PARAMETER_STORED, parameter.GetId());
    };
    WithReport(here, keepAsEdit, [&] { communication.WriteParameter(parameter.GetId(), readRelated); });
    // The device has confirmed the value: it is as good as read.
    if (parameter.GetValueState() == VALUE_INITIAL)
        parameter.SetValueState(VALUE_RECEIVED);
}
