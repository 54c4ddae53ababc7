// A small engineering tool that works with the libraries as a real one would.
#include <iostream>

#include "frame/ServerLibrary.h"
#include "frame/TypeLibraryReport.h"
#include "observe/IObserveUIAccess.h"
#include "platform/Files.h"
#include "platform/Registry.h"

namespace {

_bstr_t ProgramFolder() {
    const std::u16string program = GetModuleFileNameW(nullptr).str();
    return program.substr(0, program.rfind(u'\\') + 1);
}

void ShowObserveLibrary() {
    const _bstr_t path = ProgramFolder() + u"Wexmoor.dll";
    ServerLibrary(path).Register();
    std::cout << "Registered " << NativePath(path).native() << "\n\n";
    // Found as a client finds it, through its registration alone.
    ComPtr<ITypeLib> library;
    ThrowIfFailed(LoadRegTypeLib(LIBID_WexmoorLib, 0, library.Out()));
    PrintTypeLibrary(std::cout, library->GetDescription());
}

}  // namespace

int main() {
    // What the tool registers must not disturb the user's other programs.
    SetRegistryFolder(ProgramFolder() + u"frame-registry");
    try {
        ShowObserveLibrary();
    } catch (const _com_error& error) {
        std::cerr << "Stopped: " << error.ErrorMessage() << "\n" << error.Description() << "\n";
        return 1;
    }
    return 0;
}
