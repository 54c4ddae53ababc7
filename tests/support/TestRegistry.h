// An empty registry of the test's own. Processes that the test starts share it.
#pragma once

#include <cstdlib>

#include "tests/support/TemporaryFolder.h"

class TestRegistry {
public:
    TestRegistry() : m_isOwner(setenv(variable, m_folder.Path().c_str(), 0) == 0 && IsCurrent()) {}
    ~TestRegistry() {
        if (m_isOwner)
            unsetenv(variable);
    }
    TestRegistry(const TestRegistry&) = delete;
    TestRegistry& operator=(const TestRegistry&) = delete;

private:
    static constexpr const char* variable = "COM_REGISTRY";
    bool IsCurrent() const { return m_folder.Path() == std::getenv(variable); }

    TemporaryFolder m_folder;
    bool m_isOwner;
};
