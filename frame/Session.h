// A day with one actuator, from its configuration to a value that it refuses. Everything that is shown comes
// from the DTM or from the actuator.
#pragma once

#include <iosfwd>

#include "frame/SimulatedActuator.h"

struct SessionSettings {
    CLSID dtmClass;
    _bstr_t projectFile;
    _bstr_t schemaFolder;
};

// Raises what the DTM refuses as a COM error.
void RunSession(const SessionSettings& settings, const ComPtr<ComObject<CSimulatedActuator>>& actuator,
                std::ostream& output);
