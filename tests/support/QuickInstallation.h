// A copy of the installation whose actuator needs no long rest after a write.
#pragma once

#include "tests/support/InstalledCopy.h"

struct QuickInstallation : InstalledCopy {
    QuickInstallation() {
        installation.Write("XML/DTMSettings.xml",
                           "<configuration>"
                           "<add key='Logger' LogLevel='2' LogFilename='Logs\\DTM.log' Truncate='1' "
                           "AppBaseRelativePath='Log'/>"
                           "<add key='CyclicParameterReading' TimeInterval='10000'/>"
                           "<add key='DispatchMessageOnWaitForResponse' TurnedOn='true'/>"
                           "<add key='WaitingTimeAfterWritingParametersToDevice' TimeInterval='20'/>"
                           "</configuration>");
    }
};
