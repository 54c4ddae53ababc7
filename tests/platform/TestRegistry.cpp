/*
 * Runs registry scripts, class lookups and category registrations against a registry that the
 * fixture sets up for each test. Changes go through functions that load, alter and store the keys,
 * and the tests then read a fresh copy to see what was really stored. Script and replacements are
 * shared by several tests, which is why the class they register also serves the lookups. One test
 * writes from several processes, another makes the stored registry unreadable.
 */
#include <gtest/gtest.h>
#include <sys/wait.h>
#include <unistd.h>

#include "platform/Classes.h"
#include "platform/Files.h"
#include "platform/RegistryScript.h"
#include "tests/support/TestRegistry.h"

namespace {

// Each line holds a rule, a key and optionally a value name with its text. NoRemove keys outlive a
// revert, and ForceRemove clears what the key held before. Names between percent signs are
// replaced, and %% stands for one percent sign.
constexpr RegistryScriptLine script[] = {
    {KeyRule::NoRemove, u"AppID"},
    {KeyRule::Normal, u"AppID\\%APPID%", u"", u"Server"},
    {KeyRule::Normal, u"Server.Class", u"", u"A class"},
    {KeyRule::Normal, u"Server.Class\\CLSID", u"", u"{7E5F98D0-6E2C-4090-9739-BDB3552AE239}"},
    {KeyRule::NoRemove, u"CLSID"},
    {KeyRule::ForceRemove, u"CLSID\\{7E5F98D0-6E2C-4090-9739-BDB3552AE239}", u"", u"A class"},
    {KeyRule::Normal, u"CLSID\\{7E5F98D0-6E2C-4090-9739-BDB3552AE239}\\ProgID", u"", u"Server.Class"},
    {KeyRule::Normal, u"CLSID\\{7E5F98D0-6E2C-4090-9739-BDB3552AE239}\\InprocServer32", u"", u"%Module%"},
    {KeyRule::Normal, u"CLSID\\{7E5F98D0-6E2C-4090-9739-BDB3552AE239}", u"AppID", u"%APPID% is 100%%"},
};
constexpr CLSID clsid = "7E5F98D0-6E2C-4090-9739-BDB3552AE239"_guid;
const _bstr_t classKey = u"CLSID\\{7E5F98D0-6E2C-4090-9739-BDB3552AE239}";
// The names differ in case from those in the script. The first text contains %Module% itself,
// which must not be replaced again, and the second has characters that a text format might treat
// specially: "=", a quote, a percent sign and a line break.
const Replacements replacements{{u"appid", u"{%Module%}"}, {u"MODULE", u"Z:\\a=b\\it's 100% here\n.dll"}};

class Registry : public testing::Test {
protected:
    const TestRegistry m_registry;
};

}  // namespace

TEST_F(Registry, AScriptWritesWhatItSaysAndTakesItBack) {
    const _bstr_t leftover = classKey + u"\\Leftover";
    ChangeRegistry([&](RegistryKeys& keys) {
        // Lies below the ForceRemove key, so running the script has to delete it.
        keys.Create(leftover);
        // A neighbour that the script does not mention; it must survive the revert.
        keys.Create(u"AppID\\{other}");
        return S_OK;
    });
    ASSERT_EQ(S_OK, RunRegistryScript(script, replacements));
    const RegistryKeys keys = ReadRegistry();
    EXPECT_FALSE(keys.Has(leftover));
    EXPECT_EQ(u"Server", keys.GetValue(u"APPID\\{%module%}"));
    EXPECT_EQ(u"{%Module%} is 100%", keys.GetValue(classKey, u"appid"));
    EXPECT_EQ(u"Z:\\a=b\\it's 100% here\n.dll", keys.GetValue(classKey + u"\\InprocServer32"));

    ASSERT_EQ(S_OK, RevertRegistryScript(script, replacements));
    // What remains are the two NoRemove keys and the neighbour; Server.Class and the class key are
    // gone.
    EXPECT_EQ("AppID\nAppID\\{other}\nCLSID\n", ReadRegistry().ToText());
}

TEST_F(Registry, AScriptWithAnUnknownReplacementWritesNothing) {
    // APPID has no replacement and is first needed in the second line, yet the key of the first
    // line must not be written either.
    EXPECT_EQ(E_FAIL, RunRegistryScript(script, {{u"MODULE", u"x"}}));
    EXPECT_EQ("", ReadRegistry().ToText());
}

TEST_F(Registry, ConvertsClassIdentifiersAndNames) {
    RunRegistryScript(script, replacements);
    CLSID found;
    _bstr_t progId;
    EXPECT_EQ(S_OK, CLSIDFromProgID(u"server.class", &found));
    EXPECT_EQ(clsid, found);
    EXPECT_EQ(S_OK, ProgIDFromCLSID(clsid, &progId));
    EXPECT_EQ(u"Server.Class", progId);
    EXPECT_EQ(S_OK, CLSIDFromString(u"{7e5f98d0-6e2c-4090-9739-bdb3552ae239}", &found));
    EXPECT_EQ(u"{7E5F98D0-6E2C-4090-9739-BDB3552AE239}", StringFromCLSID(found));
    // In turn: nothing, no braces, a G that is no hexadecimal digit, a trailing space, and a minus
    // sign that a general number parser might accept.
    for (const OLECHAR* wrong :
         {u"", u"7E5F98D0-6E2C-4090-9739-BDB3552AE239", u"{7E5F98D0-6E2C-4090-9739-BDB3552AE23G}",
          u"{7E5F98D0-6E2C-4090-9739-BDB3552AE239} ", u"{-E5F98D0-6E2C-4090-9739-BDB3552AE239}"}) {
        EXPECT_EQ(CO_E_CLASSSTRING, CLSIDFromString(wrong, &found)) << _bstr_t(wrong);
        // A failed conversion overwrites the identifier found earlier.
        EXPECT_EQ(GUID_NULL, found);
    }
}

TEST_F(Registry, KnowsTheClassesOfACategory) {
    const GUID categories[] = {"036D1490-387B-11D4-86E1-00E0987270B9"_guid,
                               "036D1491-387B-11D4-86E1-00E0987270B9"_guid};
    EXPECT_EQ(S_OK, RegisterClassImplCategories(clsid, categories));
    EXPECT_EQ(std::vector{clsid}, EnumClassesOfCategory(categories[1]));
    // Removes just the first category, so the class must still be listed under the second.
    EXPECT_EQ(S_OK, UnRegisterClassImplCategories(clsid, std::span(categories).first(1)));
    EXPECT_EQ(std::vector{clsid}, EnumClassesOfCategory(categories[1]));
    EXPECT_EQ(S_OK, UnRegisterClassImplCategories(clsid, categories));
    // With its last category gone, the parent key goes too.
    EXPECT_FALSE(ReadRegistry().Has(classKey + u"\\Implemented Categories"));
}

TEST_F(Registry, LosesNothingWhenProcessesWriteAtOnce) {
    constexpr int processes = 4, keysEach = 10;
    for (int process = 0; process < processes; ++process) {
        // The parent gets the child's number and goes on to start the next one; the child gets 0
        // and does the writing.
        if (fork() != 0)
            continue;
        for (int i = 0; i < keysEach; ++i) {
            const std::string name = std::to_string(process) + "." + std::to_string(i);
            ChangeRegistry([&](RegistryKeys& keys) {
                keys.Create(u"Test\\" + _bstr_t::FromUtf8(name));
                return S_OK;
            });
        }
        // Ends the child here, without running destructors. Otherwise it would go on with the loop
        // and the rest of the test, and tear down the fixture that the parent still uses.
        _exit(0);
    }
    // Ends when wait reports that no child is left, so the count below sees the work of each
    // process.
    while (wait(nullptr) > 0) {
    }
    // The names run from 0.0 to 3.9, all different, so one overwritten change would give fewer
    // than 40 keys.
    EXPECT_EQ(std::size_t{processes * keysEach}, ReadRegistry().GetSubKeys(u"Test").size());
}

TEST_F(Registry, AFileThatCannotBeReadIsNotReplaced) {
    // A folder that is not empty stands in the place of the registry's file. The script must
    // report the failed reading and not start from an empty registry.
    std::filesystem::create_directories(NativePath(GetRegistryFolder()) / "registry.txt" / "x");
    EXPECT_EQ(E_ACCESSDENIED, RunRegistryScript(script, replacements));
}
