// The main library with its files in a folder of its own, where a test may change them.
#pragma once

#include <filesystem>

#include "foundation/Paths.h"
#include "platform/Files.h"
#include "tests/support/TemporaryFolder.h"

class InstalledCopy {
protected:
    InstalledCopy() {
        for (const char* name : {"Torvalink.dll", "Harrowgate_01.dll", "CFF", "NLS", "Pictures", "XML"})
            std::filesystem::copy(std::filesystem::path(NativePath(GetModuleDirectory())) / name,
                                  std::filesystem::path(installation.Path()) / name,
                                  std::filesystem::copy_options::recursive);
    }

    const TemporaryFolder installation;
};
