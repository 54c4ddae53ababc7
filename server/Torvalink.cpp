// The main library as a COM server: what it exports, and what it writes into the registry.
#include "dtm/DTMCore.h"
#include "platform/ModuleResources.h"
#include "platform/RegistryScript.h"

namespace {

ClassFactory<CDTMCore> factory;
// DllGetClassObject looks here for the class it is asked for; another class needs an entry here
// besides its registry lines.
const ServedClass servedClasses[] = {{CLSID_DTMCore, factory}};

constexpr GUID categories[] = {"036D1490-387B-11D4-86E1-00E0987270B9"_guid,
                               "036D1491-387B-11D4-86E1-00E0987270B9"_guid};

TypeLibraryDescription DescribeTypeLibrary() {
    // The class names its interface by the iid alone; the interface itself is described by the
    // second entry of the list below.
    const TypeDescription core{TKIND_COCLASS,       u"DTMCore", u"DTMCore Class", CLSID_DTMCore,
                               TYPEFLAG_FCANCREATE, {},         {IDTMCore::iid}};
    return {LIBID_TorvalinkLib,
            1033,
            u"TorvalinkLib",
            u"Torvalink 1.0 Type Library",
            {core, DescribeInterfaceType(DescriptionOf<IDTMCore>(), u"IDTMCore Interface")}};
}

// Its address has a second use: it lies inside this library, so GetReplacements finds the
// library's own path by it, not that of the program that loaded it.
const ModuleResources resources({{u"FileDescription", u""},
                                 {u"FileVersion", u"1.0.0.0"},
                                 {u"InternalName", u"Torvalink.dll"},
                                 {u"OriginalFilename", u"Torvalink.dll"},
                                 {u"ProductVersion", u"1.0.0.0"}},
                                &DescribeTypeLibrary);

// Names between percent signs are filled in from GetReplacements, so a new one needs an entry
// there. AppID and CLSID themselves are shared by all COM servers, hence NoRemove. The name
// Torvalink.DTMCore.1 stands in two keys and in the values of CurVer and ProgID; these four lines
// have to change together.
constexpr RegistryScriptLine registryScript[] = {
    {KeyRule::NoRemove, u"AppID"},
    {KeyRule::Normal, u"AppID\\%APPID%", u"", u"Torvalink"},
    {KeyRule::Normal, u"AppID\\Torvalink.DLL", u"AppID", u"%APPID%"},
    {KeyRule::Normal, u"Torvalink.DTMCore.1", u"", u"DTMCore Class"},
    {KeyRule::Normal, u"Torvalink.DTMCore.1\\CLSID", u"", u"%CLSID%"},
    {KeyRule::Normal, u"Torvalink.DTMCore", u"", u"DTMCore Class"},
    {KeyRule::Normal, u"Torvalink.DTMCore\\CLSID", u"", u"%CLSID%"},
    {KeyRule::Normal, u"Torvalink.DTMCore\\CurVer", u"", u"Torvalink.DTMCore.1"},
    {KeyRule::NoRemove, u"CLSID"},
    {KeyRule::ForceRemove, u"CLSID\\%CLSID%", u"", u"DTMCore Class"},
    {KeyRule::Normal, u"CLSID\\%CLSID%\\ProgID", u"", u"Torvalink.DTMCore.1"},
    {KeyRule::Normal, u"CLSID\\%CLSID%\\VersionIndependentProgID", u"", u"Torvalink.DTMCore"},
    {KeyRule::ForceRemove, u"CLSID\\%CLSID%\\Programmable"},
    {KeyRule::Normal, u"CLSID\\%CLSID%\\InprocServer32", u"", u"%MODULE%"},
    {KeyRule::Normal, u"CLSID\\%CLSID%\\InprocServer32", u"ThreadingModel", u"Apartment"},
    {KeyRule::Normal, u"CLSID\\%CLSID%", u"AppID", u"%APPID%"},
    {KeyRule::Normal, u"CLSID\\%CLSID%\\TypeLib", u"", u"%LIBID%"},
};

// Built anew for each run, as MODULE is the path the library is loaded from at that time.
// StringFromCLSID gives the braces along; APPID has to bring its own.
Replacements GetReplacements() {
    return {{u"APPID", u"{[APPID_RESOURCEID_UUID]}"},
            {u"CLSID", StringFromCLSID(CLSID_DTMCore)},
            {u"LIBID", StringFromCLSID(LIBID_TorvalinkLib.guid)},
            {u"MODULE", GetModuleFileNameW(GetModuleOfAddress(&resources))}};
}

}  // namespace

#pragma GCC visibility push(default)
extern "C" {

// COM finds these four functions by their plain names, hence extern "C" and the default visibility
// around them.
HRESULT DllCanUnloadNow() {
    return CanUnloadModule();
}

HRESULT DllGetClassObject(const CLSID& clsid, const IID& iid, void** object) {
    return GetServedClassObject(servedClasses, clsid, iid, object);
}

HRESULT DllRegisterServer() {
    return AnswerFailure([] {
        // The script goes first because the categories are stored below the CLSID key that it
        // makes. A step runs only if the one before succeeded, and the first failure is the
        // answer.
        HRESULT result = RunRegistryScript(registryScript, GetReplacements());
        if (SUCCEEDED(result))
            result = RegisterClassImplCategories(CLSID_DTMCore, categories);
        return SUCCEEDED(result) ? RegisterOwnTypeLib(&resources) : result;
    });
}

HRESULT DllUnregisterServer() {
    return AnswerFailure([] {
        // The categories go before the script is reverted, since they lie below the class's key.
        HRESULT result = UnRegisterClassImplCategories(CLSID_DTMCore, categories);
        if (SUCCEEDED(result))
            result = RevertRegistryScript(registryScript, GetReplacements());
        return SUCCEEDED(result) ? UnRegisterOwnTypeLib(&resources) : result;
    });
}
}
#pragma GCC visibility pop
