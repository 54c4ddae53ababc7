// The topics of the online help. Pages name theirs; user controls send its number back when help is wanted.
#pragma once

#include <cstdint>

enum class HelpTopic : std::int32_t {
    Start,
    Commands,
    Torque,
    DataSheet,
    Positioner,
    Timer,
    Fieldbus,
    Activity,
    Status,
    Alarms,
    DeviceStatus,
    AssignAlerts,
    SuppressAlerts,
    AlertPriorities,
    SimulateAlerts,
};

// In the order of their numbers.
inline constexpr const char* HELP_FILES[] = {
    "Start.html",          "Commands.html",        "Torque.html",         "DataSheet.html",
    "Positioner.html",     "Timer.html",           "Fieldbus.html",       "Activity.html",
    "Status.html",         "Alarms.html",          "DeviceStatus.html",   "AssignAlerts.html",
    "SuppressAlerts.html", "AlertPriorities.html", "SimulateAlerts.html",
};
