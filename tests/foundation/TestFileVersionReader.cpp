/*
 * Checks that the reader takes its version texts either from the resources of a module or from the
 * server file registered for a CLSID. A load that fails returns false and leaves the texts empty.
 */
#include "foundation/FileVersionReader.h"

#include <gtest/gtest.h>

#include "platform/Classes.h"
#include "platform/Registry.h"
#include "tests/support/TestRegistry.h"

namespace {

constexpr CLSID clsid = "7E5F98D0-6E2C-4090-9739-BDB3552AE239"_guid;

void RegisterServer(const _bstr_t& kind, const _bstr_t& path) {
    ChangeRegistry([&](RegistryKeys& keys) {
        keys.SetValue(u"CLSID\\" + StringFromCLSID(clsid) + u"\\" + kind, {}, path);
        return S_OK;
    });
}

}  // namespace

TEST(FileVersionReader, ReadsTheVersionOfTheProgramAndOfAServer) {
    const TestRegistry registry;
    CFileVersionReaderImpl reader;
    EXPECT_FALSE(reader.LoadFromModule(nullptr));
    EXPECT_EQ(u"", reader.GetProductVersion());

    const ModuleResources resources({{u"FileVersion", u"1, 2, 0, 5"}, {u"ProductName", u"Tool, large"}});
    EXPECT_TRUE(reader.LoadFromModule(nullptr));
    // Commas become dots in the file version but stay in the product name.
    EXPECT_EQ(u"1. 2. 0. 5", reader.GetFileVersion());
    EXPECT_EQ(u"Tool, large", reader.GetProductName());
    EXPECT_EQ(u"", reader.GetProductVersion());

    EXPECT_FALSE(reader.LoadFromCLSID(clsid));
    EXPECT_EQ(u"", reader.GetFileVersion());
    RegisterServer(u"LocalServer32", GetModuleFileNameW(nullptr));
    EXPECT_TRUE(reader.LoadFromCLSID(clsid));
    // Both kinds of server are registered now. The in-process entry is preferred, and the local
    // server does not make up for its missing file.
    RegisterServer(u"InprocServer32", u"Z:\\missing.dll");
    EXPECT_FALSE(reader.LoadFromCLSID(clsid));
}
