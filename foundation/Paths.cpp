/*
 * Builds paths as plain texts and asks the system about files and folders; relative paths start at
 * the folder of the library that holds this code.
 */
#include "foundation/Paths.h"

#include "platform/Files.h"

_bstr_t GetModuleDirectory(HMODULE module) {
    const std::u16string file = GetFullPathNameW(GetModuleFileNameW(module)).str();
    // Keeps the separator: "C:\a\b.dll" gives "C:\a\". Without one, rfind returns npos, npos + 1
    // is 0, and the result is empty.
    return file.substr(0, file.rfind(u'\\') + 1);
}

_bstr_t GetModuleDirectory() {
    // Only its address matters: it lies within this library, whichever program has loaded it.
    static const char placeInThisLibrary = 0;
    return GetModuleDirectory(GetModuleOfAddress(&placeInThisLibrary));
}

_bstr_t MakeAbsolutePath(const _bstr_t& path) {
    if (path.str().find(u":\\") != _bstr_t::npos)
        return path;
    return CombinePath(GetModuleDirectory(), path);
}

_bstr_t CombinePath(const _bstr_t& folder, const _bstr_t& name) {
    // An empty folder stands for the current one: "x" becomes ".\x".
    const std::u16string start = folder.empty() ? u".\\" : folder.str();
    return start.ends_with(u'\\') ? start + name.str() : start + u"\\" + name.str();
}

_bstr_t JoinWithSlash(const _bstr_t& base, const _bstr_t& part) {
    return base.str().ends_with(u'/') ? base + part : base + u"/" + part;
}

bool FileExists(const _bstr_t& path) {
    // True for a folder as well.
    return GetFileAttributesW(path) != INVALID_FILE_ATTRIBUTES;
}

bool CreateDirectoryTree(const _bstr_t& path) {
    return CreateFolder(path);
}

_bstr_t GetAppDataFolder() {
    std::u16string folder = GetUserDataFolder().str();
    if (folder.ends_with(u'\\'))
        folder.pop_back();
    return folder;
}
