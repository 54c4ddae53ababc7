/* Files and folders. Every path that this layer hands out has drive form: "Z:\home\x", with "Z:\" as the root
   of the file system. A path is only mapped back where a file is opened: there "/" and "\" both separate, and
   a name is found in whatever case it was written. */
#pragma once

#include <filesystem>
#include <fstream>
#include <vector>

#include "platform/BStr.h"

inline constexpr DWORD FILE_ATTRIBUTE_READONLY = 0x01;
inline constexpr DWORD FILE_ATTRIBUTE_DIRECTORY = 0x10;
inline constexpr DWORD FILE_ATTRIBUTE_NORMAL = 0x80;
inline constexpr DWORD INVALID_FILE_ATTRIBUTES = 0xFFFFFFFF;

struct FileEntry {
    _bstr_t name;
    DWORD attributes;
};

// The file that the path stands for; empty when it can stand for none, such as one on another drive.
std::filesystem::path NativePath(const _bstr_t& path);
_bstr_t DrivePath(const std::filesystem::path& file);

// The path from the drive on, without "." and "..".
_bstr_t GetFullPathNameW(const _bstr_t& path);
DWORD GetFileAttributesW(const _bstr_t& path);
// What the folder holds, sorted by name, without "." and "..".
std::vector<FileEntry> ListFolder(const _bstr_t& folder);
// Creates the missing parents too; false when nothing was created, so also for a folder that exists.
bool CreateFolder(const _bstr_t& folder);
// Where programs keep the current user's data; empty when there is no such place.
_bstr_t GetUserDataFolder();
// Where the libraries lie that all programs share.
_bstr_t GetSystemFolder();

// Replaces the content. Returns 0 or the system's error number (2: no such file, 5: not readable,
// 8: 4 GiB or more).
DWORD ReadWholeFile(const _bstr_t& path, std::string& content);
// Always at the end of the file, also when other programs write there too.
enum class WriteMode { Truncate, Append };
// The stream is not open when the file cannot be written.
std::ofstream OpenForWriting(const _bstr_t& path, WriteMode mode);
// Leaves either the old or the whole new content behind, whatever happens meanwhile.
bool ReplaceFileContent(const _bstr_t& path, std::string_view content);
