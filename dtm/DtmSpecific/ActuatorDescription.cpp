#include "dtm/DtmSpecific/ActuatorDescription.h"

#include "DeviceModel/DownloadService.h"
#include "DeviceModel/ParameterFactory.h"
#include "DeviceModel/UploadService.h"
#include "FF/FFViewService.h"
#include "dtm/DtmSpecific/ParameterTable.h"

namespace {

constexpr std::uint32_t uploadedParameters[] = {
    0x114E000,  // TB__OPENING_TORQUE_SETTING
    0x114F000,  // TB__CLOSING_TORQUE_SETTING
    0x114D000,  // TB__CLOSE_TIGHT_TORQUE_SETTING
    0x114C000,  // TB__BREAKOUT_TORQUE_SETTING
    0x115A000,  // TB__CLOSING_MODE
    0x114B000,  // VALVE_TAG_NO
    0x1154000,  // ACT_NUMBER
    0x114A000,  // PASSWRD
    0x1155000,  // TB__OPERATING_CLASS
    0x1153000,  // MFR_DATE
    0x1158000,  // TB__MOTOR_SUPPLY_TYPE
    0x1150000,  // TB__EXT_GEAR_RATIO
    0x1156000,  // TB__NUT_THREAD
    0x1151000,  // TB__STROKE
    0x1152000,  // SOFTWARE_VER
    0x113B000,  // TB__DEADBAND
    0x113C000,  // TB__TIMING_CONTROL
    0x1143000,  // TB__OPERATING_TIME
    0x1141000,  // TB__OPEN_TIME_EXPECTED
    0x113F000,  // TB__START_OPEN_TEMP_ZONE
    0x1140000,  // TB__END_OPEN_TEMP_ZONE
    0x1142000,  // TB__CLOSE_TIME_EXPECTED
    0x113D000,  // TB__START_CLOSE_TEMP_ZONE
    0x113E000,  // TB__END_CLOSE_TEMP_ZONE
    0x1145000,  // TB__FAIL_SAFE_POSITION
};

constexpr std::uint32_t downloadedParameters[] = {
    0x114E000,  // TB__OPENING_TORQUE_SETTING
    0x114F000,  // TB__CLOSING_TORQUE_SETTING
    0x114D000,  // TB__CLOSE_TIGHT_TORQUE_SETTING
    0x114C000,  // TB__BREAKOUT_TORQUE_SETTING
    0x114B000,  // VALVE_TAG_NO
    0x114A000,  // PASSWRD
    0x113B000,  // TB__DEADBAND
    0x113C000,  // TB__TIMING_CONTROL
    0x1141000,  // TB__OPEN_TIME_EXPECTED
    0x113F000,  // TB__START_OPEN_TEMP_ZONE
    0x1140000,  // TB__END_OPEN_TEMP_ZONE
    0x1142000,  // TB__CLOSE_TIME_EXPECTED
    0x113D000,  // TB__START_CLOSE_TEMP_ZONE
    0x113E000,  // TB__END_CLOSE_TEMP_ZONE
    0x1145000,  // TB__FAIL_SAFE_POSITION
};

// The views of the transducer block.
constexpr std::uint32_t processValues[] = {
    0x1101000, 0x110502A, 0x110502B, 0x110502C, 0x110502D, 0x1106000, 0x110A000, 0x110B000, 0x110D00E,
    0x110D00F, 0x110F00E, 0x110F00F, 0x111000E, 0x111000F, 0x111100E, 0x111100F, 0x111200E, 0x111200F,
    0x111300E, 0x111300F, 0x111400E, 0x111400F, 0x111500E, 0x111500F, 0x111600E, 0x111600F, 0x111700E,
    0x111700F, 0x111800E, 0x111800F, 0x111900E, 0x111900F, 0x111A00E, 0x111A00F, 0x111B00E, 0x111B00F,
    0x111C00E, 0x111C00F, 0x111D00E, 0x111D00F, 0x111E00E, 0x111E00F,
};
constexpr std::uint32_t actuatorData[] = {
    0x1101000, 0x110A000, 0x114C000, 0x114D000, 0x114F000, 0x114E000, 0x1150000, 0x1151000, 0x1152000,
    0x1153000, 0x1154000, 0x1155000, 0x1156000, 0x1157000, 0x1158000, 0x1159000, 0x115A000, 0x115B000,
};
constexpr std::uint32_t alarmsAndCounters[] = {
    0x111F000, 0x1120000, 0x1121000, 0x1122000, 0x1123000, 0x1124000, 0x1125000, 0x1126000, 0x1127000,
    0x1128000, 0x1129000, 0x112A000, 0x112B000, 0x112C000, 0x112D000, 0x112E000, 0x112F000, 0x1130000,
    0x1131000, 0x1132000, 0x1133000, 0x1134000, 0x1135000, 0x1136000, 0x1137000,
};
constexpr std::uint32_t settings[] = {
    0x1101000, 0x1103000, 0x1104000, 0x110A000, 0x1138000, 0x1139000, 0x113A000, 0x113B000,
    0x113C000, 0x113D000, 0x113E000, 0x113F000, 0x1140000, 0x1141000, 0x1142000, 0x1143000,
    0x1144000, 0x1145000, 0x1146000, 0x1147000, 0x1148000, 0x1149000, 0x114A000, 0x114B000,
    0x115E000, 0x115F000, 0x1101000, 0x115C000, 0x1101000, 0x115D000,
};

}  // namespace

void CActuatorDescription::AddParameters(IVirtualMemory& dataSet, ICommonServices* services,
                                         IOperations& operations, IMenuBuilder&) {
    CreateParameters(GetTransducerBlockParameters(), dataSet, services, &operations);
    CreateParameters(GetResourceBlockParameters(), dataSet, services, &operations);
    CParameterFactory(dataSet, services)
        .CreateImageParameter(PARAMETER_NE107_IMAGE, u"PARAMETER_NE107_IMAGE", UNKNOWN_STATUS_PICTURE)
        ->SetIsDeviceParameter(false);
    CreateParameters(GetCustomParameters(), dataSet, services, &operations);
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
