#include "dtm/DtmSpecific/ActuatorDescription.h"

#include "DeviceModel/DownloadService.h"
#include "DeviceModel/ParameterFactory.h"
#include "DeviceModel/StringParameter.h"
#include "DeviceModel/UploadService.h"
#include "FF/FFViewService.h"
#include "dtm/DtmSpecific/ParameterIds.h"
#include "dtm/DtmSpecific/ParameterTable.h"
#include "dtm/DtmSpecific/Updaters.h"

namespace {

constexpr std::uint32_t uploadedParameters[] = {
    TB_OPENING_TORQUE_SETTING,
    TB_CLOSING_TORQUE_SETTING,
    TB_CLOSE_TIGHT_TORQUE_SETTING,
    TB_BREAKOUT_TORQUE_SETTING,
    TB_CLOSING_MODE,
    VALVE_TAG_NO,
    ACT_NUMBER,
    PASSWRD,
    TB_OPERATING_CLASS,
    MFR_DATE,
    TB_MOTOR_SUPPLY_TYPE,
    TB_EXT_GEAR_RATIO,
    TB_NUT_THREAD,
    TB_STROKE,
    SOFTWARE_VER,
    TB_DEADBAND,
    TB_TIMING_CONTROL,
    TB_OPERATING_TIME,
    TB_OPEN_TIME_EXPECTED,
    TB_START_OPEN_TEMP_ZONE,
    TB_END_OPEN_TEMP_ZONE,
    TB_CLOSE_TIME_EXPECTED,
    TB_START_CLOSE_TEMP_ZONE,
    TB_END_CLOSE_TEMP_ZONE,
    TB_FAIL_SAFE_POSITION,
};

constexpr std::uint32_t downloadedParameters[] = {
    TB_OPENING_TORQUE_SETTING,
    TB_CLOSING_TORQUE_SETTING,
    TB_CLOSE_TIGHT_TORQUE_SETTING,
    TB_BREAKOUT_TORQUE_SETTING,
    VALVE_TAG_NO,
    PASSWRD,
    TB_DEADBAND,
    TB_TIMING_CONTROL,
    TB_OPEN_TIME_EXPECTED,
    TB_START_OPEN_TEMP_ZONE,
    TB_END_OPEN_TEMP_ZONE,
    TB_CLOSE_TIME_EXPECTED,
    TB_START_CLOSE_TEMP_ZONE,
    TB_END_CLOSE_TEMP_ZONE,
    TB_FAIL_SAFE_POSITION,
};

// clang-format off
// The views of the transducer block.
constexpr std::uint32_t processValues[] = {
    TB_ST_REV, TB_MODE_BLK_TARGET, TB_MODE_BLK_ACTUAL, TB_MODE_BLK_PERMITTED, TB_MODE_BLK_NORMAL,
    TB_BLOCK_ERR, TB_TRANSDUCER_TYPE, TB_XD_ERROR, TB_FINAL_VALUE_AO_STATUS, TB_FINAL_VALUE_AO_VALUE,
    TB_LOCAL_FINAL_VALUE_AO_STATUS, TB_LOCAL_FINAL_VALUE_AO_VALUE, TB_FINAL_VALUE_DO1_STATUS,
    TB_FINAL_VALUE_DO1_VALUE, TB_LOCAL_FINAL_VALUE_DO1_STATUS, TB_LOCAL_FINAL_VALUE_DO1_VALUE,
    TB_FINAL_VALUE_DO2_STATUS, TB_FINAL_VALUE_DO2_VALUE, TB_LOCAL_FINAL_VALUE_DO2_STATUS,
    TB_LOCAL_FINAL_VALUE_DO2_VALUE, TB_FINAL_VALUE_DO3_STATUS, TB_FINAL_VALUE_DO3_VALUE,
    TB_LOCAL_FINAL_VALUE_DO3_STATUS, TB_LOCAL_FINAL_VALUE_DO3_VALUE, TB_FINAL_VALUE_DO4_STATUS,
    TB_FINAL_VALUE_DO4_VALUE, TB_LOCAL_FINAL_VALUE_DO4_STATUS, TB_LOCAL_FINAL_VALUE_DO4_VALUE,
    TB_PRIMARY_VALUE_POSITION_STATUS, TB_PRIMARY_VALUE_POSITION_VALUE, TB_PRIMARY_VALUE_TORQUE_STATUS,
    TB_PRIMARY_VALUE_TORQUE_VALUE, TB_PRIMARY_VALUE_DI1_STATUS, TB_PRIMARY_VALUE_DI1_VALUE,
    TB_PRIMARY_VALUE_DI2_STATUS, TB_PRIMARY_VALUE_DI2_VALUE, TB_PRIMARY_VALUE_DI3_STATUS,
    TB_PRIMARY_VALUE_DI3_VALUE, TB_PRIMARY_VALUE_DI4_STATUS, TB_PRIMARY_VALUE_DI4_VALUE,
    TB_PRIMARY_VALUE_DI5_STATUS, TB_PRIMARY_VALUE_DI5_VALUE,
};
constexpr std::uint32_t actuatorData[] = {
    TB_ST_REV, TB_TRANSDUCER_TYPE, TB_BREAKOUT_TORQUE_SETTING, TB_CLOSE_TIGHT_TORQUE_SETTING,
    TB_CLOSING_TORQUE_SETTING, TB_OPENING_TORQUE_SETTING, TB_EXT_GEAR_RATIO, TB_STROKE, SOFTWARE_VER,
    MFR_DATE, ACT_NUMBER, TB_OPERATING_CLASS, TB_NUT_THREAD, TB_LOCK_MOTOR_TIMING, TB_MOTOR_SUPPLY_TYPE,
    TB_REVERSE_DELAY_TIME, TB_CLOSING_MODE, TB_STROKE_UNIT,
};
constexpr std::uint32_t alarmsAndCounters[] = {
    TB_OP_BREAKOUT_MAX_TORQUE, TB_CLOSE_TIGHT_MAX_TORQUE, TB_OPENING_MAX_TORQUE, TB_CLOSING_MAX_TORQUE,
    TB_NO_O_STARTS_12_HOUR, TB_TOT_NO_O_STARTS, TB_TOT_RUN_TIME, TB_PART_NO_O_STARTS, TB_PART_RUN_TIME,
    TB_LOCKED_MOTOR_OPEN, TB_LOCKED_MOTOR_CLOSE, TB_TORQUE_SENSOR, TB_POSITION_SENSOR,
    TB_CLOSING_DIRECTION_DISCREPANCY, TB_OPENING_DIRECTION_DISCREPANCY, TB_OVERTRAVEL, TB_TOO_MANY_STARTS,
    TB_LOST_PHASE, TB_LOST_SIGNAL, TB_THERMAL_OVERLOAD, TB_PUMPING, TB_CONFIG_MEMORY, TB_ACTIVITY_MEMORY,
    TB_BASE_MEMORY, TB_AUX_24V,
};
constexpr std::uint32_t settings[] = {
    TB_ST_REV, TB_STRATEGY, TB_ALERT_KEY, TB_TRANSDUCER_TYPE, TB_AUX1_SETUP, TB_AUX2_SETUP, TB_LOCAL_STOP,
    TB_DEADBAND, TB_TIMING_CONTROL, TB_START_CLOSE_TEMP_ZONE, TB_END_CLOSE_TEMP_ZONE,
    TB_START_OPEN_TEMP_ZONE, TB_END_OPEN_TEMP_ZONE, TB_OPEN_TIME_EXPECTED, TB_CLOSE_TIME_EXPECTED,
    TB_OPERATING_TIME, TB_NO_LOCAL_STOP, TB_FAIL_SAFE_POSITION, TB_OPEN_PRIORITY, TB_CLOSE_PRIORITY,
    TB_EMERGENCY_TORQUE_LIMIT, TB_EMERGENCY_THERMAL_OVERLOAD, PASSWRD, VALVE_TAG_NO, TB_PARTIAL_STROKE,
    TB_PARTIAL_STROKE_START_POSITION, TB_ST_REV, OPENING_TORQUE, TB_ST_REV, CLOSE_TORQUE,
};
// clang-format on

}  // namespace

void CActuatorDescription::AddParameters(IVirtualMemory& dataSet, ICommonServices* services,
                                         IOperations& operations, IMenuBuilder&) {
    CreateParameters(GetTransducerBlockParameters(), dataSet, services, &operations);
    auto& entryCode = dynamic_cast<CStringParameter&>(dataSet.GetPrimitiveParameter(PASSWRD));
    entryCode.SetDefaultValue(m_defaultEntryCode);
    entryCode.ApplyDefaultValue();
    CreateParameters(GetResourceBlockParameters(), dataSet, services, &operations);
    CParameterFactory(dataSet, services)
        .CreateImageParameter(NE107_IMAGE, u"PARAMETER_NE107_IMAGE", UNKNOWN_STATUS_PICTURE)
        ->SetIsDeviceParameter(false);
    CreateParameters(GetCustomParameters(), dataSet, services, &operations);
    LinkDerivedValues(dataSet);
}

void CActuatorDescription::AddViews(CFFViewService& views) {
    constexpr std::uint16_t firstViewObject = 1046;
    views.StartBlock(firstViewObject);
    views.AddView(u"__LCorvanevb_view_1", processValues);
    views.AddView(u"__LCorvanevb_view_2", actuatorData);
    std::vector<std::uint32_t> monitored(std::begin(processValues), std::end(processValues));
    monitored.insert(monitored.end(), std::begin(alarmsAndCounters), std::end(alarmsAndCounters));
    views.AddView(u"__LCorvanevb_view_3", monitored);
    views.AddView(u"__LCorvanevb_view_4", settings);
}

void CActuatorDescription::AddTransferLists(CUploadService& upload, CDownloadService& download) {
    for (const std::uint32_t id : uploadedParameters)
        upload.AddParameter(id);
    for (const std::uint32_t id : downloadedParameters)
        download.AddParameter(id);
}

CDeviceIdentity CActuatorDescription::GetIdentity(std::uint16_t deviceType) {
    return {.manufacturerId = 0x4000, .deviceType = deviceType, .deviceRevision = 1, .ddRevision = 1};
}
