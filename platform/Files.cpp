/*
 * Offers file functions that take paths with a drive and backslashes on a system that has neither.
 * NativePath translates the way in and DrivePath the way out, with drive Z: standing for the root
 * folder. The functions that touch files pass their path through NativePath first, so names are
 * found whatever their case. A path that cannot be translated becomes an empty one, which the
 * system calls then refuse. Failures come back as values: an error number, false, an empty list or
 * a stream that is not open.
 */
#include "platform/Files.h"

#include <fcntl.h>
#include <pwd.h>
#include <sys/stat.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <cstdlib>

#include "platform/IgnoreCase.h"

namespace fs = std::filesystem;

namespace {

constexpr std::u16string_view drive = u"Z:";
constexpr off_t largestFile = 0xFFFFFFFF;

bool IsSeparator(OLECHAR character) {
    return character == u'\\' || character == u'/';
}

// Any character before the colon counts. NativePath then refuses every drive but Z:, whereas
// GetFullPathNameW keeps the one it was given.
bool HasDrive(std::u16string_view path) {
    return path.size() >= 2 && path[1] == u':';
}

// Empty names are dropped, so doubled, leading and trailing separators leave no trace. The results
// point into the path, which must outlive them unchanged.
std::vector<std::u16string_view> SplitPath(std::u16string_view path) {
    std::vector<std::u16string_view> names;
    while (!path.empty()) {
        const auto end = std::ranges::find_if(path, IsSeparator) - path.begin();
        if (end > 0)
            names.push_back(path.substr(0, end));
        // After the last name no separator follows, and end + 1 would go one past the end.
        path.remove_prefix(std::min<std::size_t>(end + 1, path.size()));
    }
    return names;
}

// The entry of the folder whose name differs only in case; the name itself when there is none.
fs::path FindName(const fs::path& folder, std::u16string_view name) {
    const fs::path exact = _bstr_t(name).ToUtf8();
    std::error_code error;
    // The exact name wins, which also saves reading the folder in the usual case.
    if (fs::exists(folder / exact, error))
        return exact;
    fs::path found;
    for (fs::directory_iterator entry(folder.empty() ? "." : folder, error), end; entry != end && !error;
         entry.increment(error)) {
        const fs::path candidate = entry->path().filename();
        // Of several matches the smallest is taken, because a folder lists its entries in no fixed
        // order: for "readme", "README" wins over "Readme".
        const bool isFirst = found.empty() || candidate < found;
        if (isFirst && EqualIgnoreCase(_bstr_t::FromUtf8(candidate.native()), name))
            found = candidate;
    }
    return found.empty() ? exact : found;
}

class FileDescriptor {
public:
    explicit FileDescriptor(int descriptor) : m_descriptor(descriptor) {}
    ~FileDescriptor() { Close(); }
    FileDescriptor(const FileDescriptor&) = delete;
    FileDescriptor& operator=(const FileDescriptor&) = delete;

    int Get() const { return m_descriptor; }
    bool IsOpen() const { return m_descriptor >= 0; }
    // The descriptor is forgotten before the outcome is known, so the destructor cannot close a
    // number that another file may have got since. A second call answers false.
    bool Close() { return IsOpen() && close(std::exchange(m_descriptor, -1)) == 0; }

private:
    int m_descriptor;
};

DWORD SystemErrorNumber(int error) {
    switch (error) {
        case ENOENT:
            return 2;
        case ENOTDIR:
        case ELOOP:
        case ENAMETOOLONG:
            return 3;
        case EMFILE:
        case ENFILE:
            return 4;
        case ENOMEM:
            return 8;
        case EIO:
            return 30;
        // Whatever is not listed ends here, EACCES included.
        default:
            return 5;
    }
}

bool WriteAll(int descriptor, std::string_view content) {
    while (!content.empty()) {
        const ssize_t written = write(descriptor, content.data(), content.size());
        if (written < 0 && errno != EINTR)
            return false;
        // A write may take only a part: 4 of 10 bytes leave 6 for the next round. An interrupted
        // one gives -1, counts as 0 and is repeated.
        content.remove_prefix(static_cast<std::size_t>(std::max<ssize_t>(written, 0)));
    }
    return true;
}

std::string HomeFolder() {
    const char* home = std::getenv("HOME");
    if (home != nullptr && *home != '\0')
        return home;
    char buffer[4096];
    passwd entry{};
    passwd* found = nullptr;
    const bool isKnown = getpwuid_r(getuid(), &entry, buffer, sizeof buffer, &found) == 0 && found != nullptr;
    // The folder name lies in the local buffer; returning a std::string copies it in time.
    return isKnown ? found->pw_dir : "";
}

}  // namespace

// Names that do not exist stay as they were written, so the result also serves for creating files.
// With /data/File.TXT on the disk, "z:\Data\file.txt" leads to it.
fs::path NativePath(const _bstr_t& path) {
    std::u16string_view rest = path;
    // A system call would stop at an embedded null and reach a different file.
    if (rest.empty() || rest.find(u'\0') != rest.npos)
        return {};
    const bool hasDrive = HasDrive(rest);
    if (hasDrive) {
        if (!EqualIgnoreCase(rest.substr(0, 2), drive))
            return {};
        rest.remove_prefix(2);
    }
    // "Z:name" without a separator is also taken from the root, as no current folder is kept for a
    // drive.
    const bool isAbsolute = hasDrive || IsSeparator(rest.front());
    fs::path result = isAbsolute ? "/" : "";
    for (const std::u16string_view name : SplitPath(rest)) {
        if (name != u".")
            result /= name == u".." ? fs::path("..") : FindName(result, name);
    }
    return result.empty() ? fs::path(".") : result;
}

// Only absolute paths get the drive: /home/x becomes "Z:\home\x", but a/b becomes "a\b".
_bstr_t DrivePath(const fs::path& file) {
    if (file.empty())
        return {};
    std::u16string path = _bstr_t::FromUtf8(file.native()).str();
    std::ranges::replace(path, u'/', u'\\');
    return file.is_absolute() ? std::u16string(drive) + path : path;
}

// Works on the text and needs no existing file: "\a\.\b\..\c" becomes "Z:\a\c". A ".." at the root
// is dropped, and a separator at the end is kept.
_bstr_t GetFullPathNameW(const _bstr_t& path) {
    if (path.empty())
        return {};
    std::u16string start(drive);
    std::u16string rest = path.str();
    if (HasDrive(rest)) {
        start = rest.substr(0, 2);
        rest.erase(0, 2);
    } else if (!IsSeparator(rest.front())) {
        std::error_code error;
        rest = DrivePath(fs::current_path(error)).str().substr(2) + u"\\" + rest;
    }
    // These views point into rest, which must not change from here on.
    std::vector<std::u16string_view> names;
    for (const std::u16string_view name : SplitPath(rest)) {
        if (name == u".." && !names.empty())
            names.pop_back();
        else if (name != u"." && name != u"..")
            names.push_back(name);
    }
    for (const std::u16string_view name : names)
        start.append(u"\\").append(name);
    // The test for no names comes first because rest is empty for a bare "Z:", where back() would
    // be undefined.
    const bool endsWithSeparator = names.empty() || IsSeparator(rest.back());
    return endsWithSeparator ? start + u"\\" : start;
}

DWORD GetFileAttributesW(const _bstr_t& path) {
    const fs::path file = NativePath(path);
    std::error_code error;
    const fs::file_status status = fs::status(file, error);
    if (file.empty() || !fs::exists(status))
        return INVALID_FILE_ATTRIBUTES;
    const DWORD kind = fs::is_directory(status) ? FILE_ATTRIBUTE_DIRECTORY : 0;
    const DWORD access = ::access(file.c_str(), W_OK) != 0 ? FILE_ATTRIBUTE_READONLY : 0;
    // NORMAL stands only alone: a folder without write access gets both other flags.
    return (kind | access) != 0 ? kind | access : FILE_ATTRIBUTE_NORMAL;
}

std::vector<FileEntry> ListFolder(const _bstr_t& folder) {
    std::vector<FileEntry> entries;
    const fs::path native = NativePath(folder);
    std::error_code error;
    for (fs::directory_iterator entry(native, error), end; entry != end && !error; entry.increment(error)) {
        // An error here just makes the entry a file; the increment sets the error anew, so the
        // listing goes on.
        const bool isFolder = entry->is_directory(error);
        entries.push_back({_bstr_t::FromUtf8(entry->path().filename().native()),
                           isFolder ? FILE_ATTRIBUTE_DIRECTORY : FILE_ATTRIBUTE_NORMAL});
    }
    // Compares UTF-16 units, so "B" comes before "a".
    std::ranges::sort(
        entries, {}, [](const FileEntry& entry) -> auto& { return entry.name.str(); });
    return entries;
}

bool CreateFolder(const _bstr_t& folder) {
    std::error_code error;
    // False also when the folder is already there, because nothing was created.
    return fs::create_directories(NativePath(folder), error) && !error;
}

_bstr_t GetUserDataFolder() {
    const char* configured = std::getenv("XDG_DATA_HOME");
    // A relative value is ignored and the home folder used, as it would depend on the current
    // folder.
    if (configured != nullptr && *configured == '/')
        return DrivePath(configured);
    const std::string home = HomeFolder();
    return home.empty() ? _bstr_t() : DrivePath(fs::path(home) / ".local" / "share");
}

_bstr_t GetSystemFolder() {
    return DrivePath("/usr/local/lib");
}

DWORD ReadWholeFile(const _bstr_t& path, std::string& content) {
    content.clear();
    // Without blocking, so that a path to a pipe or a device cannot stop the caller.
    const FileDescriptor file(open(NativePath(path).c_str(), O_RDONLY | O_NONBLOCK | O_CLOEXEC));
    struct stat status {};
    if (!file.IsOpen() || fstat(file.Get(), &status) != 0)
        return SystemErrorNumber(errno);
    // O_NONBLOCK lets pipes and devices be opened, so they are turned away here before anything is
    // read.
    if (!S_ISREG(status.st_mode))
        return SystemErrorNumber(EACCES);
    if (status.st_size > largestFile)
        return SystemErrorNumber(ENOMEM);
    std::string result;
    std::size_t length = 0;
    // The size is only a first guess; the end is where a read gives nothing. With a reported size
    // of 0 the buffer grows to 1, 2, 4 and so on. It is always larger than length, so a count of 0
    // cannot come from a full buffer.
    for (;;) {
        // One byte more than expected shows the end without growing the buffer.
        result.resize(std::max<std::size_t>(static_cast<std::size_t>(status.st_size) + 1, 2 * length));
        const ssize_t count = read(file.Get(), result.data() + length, result.size() - length);
        if (count < 0 && errno != EINTR)
            return SystemErrorNumber(errno);
        if (count == 0)
            break;
        length += static_cast<std::size_t>(std::max<ssize_t>(count, 0));
    }
    result.resize(length);
    // Handed over only on success; after a failure the caller finds content empty.
    content = std::move(result);
    return 0;
}

std::ofstream OpenForWriting(const _bstr_t& path, WriteMode mode) {
    const fs::path file = NativePath(path);
    // Emptied in a separate step, so that both modes return an appending stream, whose writes go
    // to the current end of the file.
    if (mode == WriteMode::Truncate)
        std::ofstream(file, std::ios::trunc).close();
    return std::ofstream(file, std::ios::binary | std::ios::app);
}

bool ReplaceFileContent(const _bstr_t& path, std::string_view content) {
    const fs::path target = NativePath(path);
    // In the target's own folder, because rename cannot cross file systems.
    std::string temporary = target.native() + ".XXXXXX";
    FileDescriptor file(mkostemp(temporary.data(), O_CLOEXEC));
    if (!file.IsOpen())
        return false;
    // The order matters: the content must be complete and on the disk before rename puts it in
    // place in one step. If a step fails, the rest is skipped and the target stays as it was.
    const bool isWritten = WriteAll(file.Get(), content) && fsync(file.Get()) == 0 && file.Close() &&
                           rename(temporary.c_str(), target.c_str()) == 0;
    if (!isWritten)
        unlink(temporary.c_str());
    return isWritten;
}
