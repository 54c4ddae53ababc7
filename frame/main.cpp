// A small engineering tool that works with the libraries as a real one would.
#include <iostream>

#include "frame/ServerLibrary.h"
#include "frame/Session.h"
#include "frame/TypeLibraryReport.h"
#include "frame/UserControls.h"
#include "observe/IObserveUIAccess.h"
#include "platform/Apartment.h"
#include "platform/Files.h"
#include "platform/Registry.h"

namespace {

_bstr_t ProgramFolder() {
    const std::u16string program = GetModuleFileNameW(nullptr).str();
    return program.substr(0, program.rfind(u'\\') + 1);
}

void RegisterLibrary(const _bstr_t& name) {
    const _bstr_t path = ProgramFolder() + name;
    ServerLibrary(path).Register();
    std::cout << "Registered " << NativePath(path).native() << "\n";
}

void ShowObserveLibrary() {
    // Found as a client finds it, through its registration alone.
    ComPtr<ITypeLib> library;
    ThrowIfFailed(LoadRegTypeLib(LIBID_WexmoorLib, 0, library.Out()));
    PrintTypeLibrary(std::cout, library->GetDescription());
}

CLSID FindDtm() {
    CLSID dtmClass;
    ThrowIfFailed(CLSIDFromProgID(u"Torvalink.DTMCore", &dtmClass));
    return dtmClass;
}

void Run(const _bstr_t& projectFile, const _bstr_t& fdtVersion) {
    for (const OLECHAR* library : {u"Fdt100.dll", u"Brindleway.dll", u"Wexmoor.dll", u"Torvalink.dll"})
        RegisterLibrary(library);
    ThrowIfFailed(RegisterUserControls());
    RunSession({.dtmClass = FindDtm(),
                .projectFile = projectFile,
                .schemaFolder = ProgramFolder() + u"schemas\\Fdt" + fdtVersion},
               MakeComObject<CSimulatedActuator>(), std::cout);
    std::cout << "\n";
    ShowObserveLibrary();
}

}  // namespace

// frame [PROJECT FILE [FDT VERSION]], the version being 1.2 or 1.2.1.
int main(int count, char** arguments) {
    // What the tool registers must not disturb the user's other programs.
    SetRegistryFolder(ProgramFolder() + u"frame-registry");
    const ComScope com;
    try {
        Run(count > 1 ? DrivePath(std::filesystem::absolute(arguments[1])) : ProgramFolder() + u"plant.xml",
            count > 2 ? _bstr_t::FromUtf8(arguments[2]) : _bstr_t(u"1.2.1"));
    } catch (const _com_error& error) {
        std::cerr << "Stopped: " << error.ErrorMessage() << "\n" << error.Description() << "\n";
        return 1;
    }
    return 0;
}
