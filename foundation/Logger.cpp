/*
 * Writes log records to a file, or to the debugger's output when no file is open. Initialize reads
 * the XML configuration, opens the file and writes a header; until it has succeeded, Write refuses
 * everything. Write and WriteRecord both end in WriteLine, which adds the time and thread and
 * enforces the size limit. Initialize holds m_lock while it calls Write, which takes it again, so
 * the lock must be one that a thread can take more than once.
 */
#include "foundation/Logger.h"

#include <chrono>
#include <cstdio>
#include <ctime>

#include "foundation/CatchLadder.h"
#include "foundation/Conversions.h"
#include "foundation/DefaultLogger.h"
#include "foundation/FdtEnumerations.h"
#include "foundation/FileVersionReader.h"
#include "foundation/OperatingSystemInfo.h"
#include "foundation/XMLLoader.h"
#include "foundation/XMLUtilities.h"
#include "platform/Files.h"

namespace {

std::string LinePrefix() {
    using namespace std::chrono;
    const auto now = system_clock::now();
    const std::time_t seconds = system_clock::to_time_t(now);
    // The part below one second: 5045 ms since the epoch leave 45, printed as 045.
    const auto milliseconds = duration_cast<std::chrono::milliseconds>(now.time_since_epoch()).count() % 1000;
    std::tm local{};
    localtime_r(&seconds, &local);
    char text[80];
    // tm_year counts from 1900 and tm_mon from 0. The hour is padded with a blank, not a zero, so
    // the columns still line up.
    std::snprintf(text, sizeof text, "[%04d-%02d-%02d %2d:%02d:%02d.%03d] [TID=%u] ", local.tm_year + 1900,
                  local.tm_mon + 1, local.tm_mday, local.tm_hour, local.tm_min, local.tm_sec,
                  static_cast<int>(milliseconds), GetCurrentThreadId());
    return text;
}

std::string WithCarriageReturns(std::string_view text) {
    std::string result;
    for (const char character : text) {
        if (character == '\n')
            result += '\r';
        result += character;
    }
    return result;
}

_bstr_t OptionalAttribute(const XMLDocumentPtr& document, const OLECHAR* path) {
    const XMLNodePtr attribute = document->selectSingleNode(path);
    return attribute ? attribute->text() : _bstr_t();
}

// Takes a level by name or by number. A number from 1 to 5 wins; when the conversion throws or the
// number lies outside, as with 9, the result of the lookup by name stays.
std::int32_t ReadLogLevel(const _bstr_t& text) {
    std::int32_t level = LogLevelFromString(text);
    CatchFailure("ReadLogLevel", [&] {
        const std::int32_t number = CConversions::to_byte(text);
        if (number >= LOG_LEVEL_ERROR && number <= LOG_LEVEL_LIBRARY_TRACE)
            level = number;
    });
    return level;
}

}  // namespace

// Nobody can be told of a failure inside the logger: whatever goes wrong only means that nothing was written.

bool CDefaultLogger::Initialize(const _bstr_t& configuration) {
    const std::lock_guard lock(m_lock);
    // The first configuration that worked stays in force; later ones are ignored.
    if (m_isEnabled)
        return true;
    CatchFailure("CDefaultLogger::Initialize", [&] { Configure(configuration); });
    // A configuration that could not be loaded, or a file that did not open, leaves the flag
    // unset, so a later call can try again.
    if (!m_isEnabled)
        return false;
    // Guarded apart from Configure: the log already works here, and a failure costs only the rest
    // of the header.
    CatchFailure("CDefaultLogger::Initialize", [&] {
        WriteOperatingSystemHeader();
        WriteFrameApplicationHeader();
        Write(configuration);
    });
    return true;
}

void CDefaultLogger::Configure(const _bstr_t& configuration) {
    // The shared loader logs while it is locked, so the logger must not wait for it.
    CXMLLoaderImpl loader;
    const XMLDocumentPtr document = loader.LoadFromString(configuration, false, g_nullNamespaceManager);
    if (const XMLNodePtr level = document->selectSingleNode(u"//Configuration/@logLevel"))
        m_level = ReadLogLevel(level->text());
    const XMLNodePtr file = document->selectSingleNode(u"//Configuration/@outFile");
    // Without a file name the log is still enabled, and WriteLine sends its records to the
    // debugger.
    if (!file) {
        m_isEnabled = true;
        return;
    }
    // Has its own guard so that a size that cannot be converted leaves the limit as it was and the
    // file is still opened.
    CatchFailure("CDefaultLogger::Configure",
                 [&] { m_maxSize = CConversions::to_ulong(OptionalAttribute(document, u"//@maxSize")); });
    const bool truncate = OptionalAttribute(document, u"//@truncate") == u"1";
    m_file = OpenForWriting(file->text(), truncate ? WriteMode::Truncate : WriteMode::Append);
    // WriteLine compares the position with the limit, so it must count what the file already held
    // when appending.
    m_file.seekp(0, std::ios::end);
    m_isEnabled = m_file.is_open();
}

void CDefaultLogger::WriteOperatingSystemHeader() {
    const COperatingSystemInfo system;
    Write(u"OS Name:                  " + system.GetName());
    Write(u"OS Version:               " + system.GetVersion());
}

void CDefaultLogger::WriteFrameApplicationHeader() {
    const std::unique_ptr<CFileVersionReader> reader = CreateFileVersionReader();
    if (!reader->LoadFromModule(nullptr))
        return;
    Write(u"FrameApplicaion:          " + reader->GetProductName());
    Write(u"FrameApplicaion Version:  " + reader->GetProductVersion());
}

// Does not look at m_isEnabled itself: Log asks IsWritten first. Level 2 with context "A" starts
// the record with "Level: 2, A"; an empty context leaves out the comma too.
bool CDefaultLogger::WriteRecord(std::int32_t level, const _bstr_t& context, const _bstr_t& location,
                                 const _bstr_t& message, const _bstr_t& details) {
    const std::lock_guard lock(m_lock);
    const _bstr_t suffix = context.empty() ? context : u", " + context;
    return WriteLine(u"Level: " + CConversions::to_string(level) + suffix + u"\n" + location + u"\n" +
                     message + u"\n" + details + u"\n");
}

bool CDefaultLogger::Write(const _bstr_t& text) {
    if (!m_isEnabled)
        return false;
    bool isWritten = false;
    CatchFailure("CDefaultLogger::Write", [&] {
        // Taken inside the guard, so that even a failure to lock ends as false and not as an
        // exception.
        const std::lock_guard lock(m_lock);
        isWritten = WriteLine(text + u"\n");
    });
    return isWritten;
}

// Both callers hold m_lock, which keeps the limit check and the output of a record together.
bool CDefaultLogger::WriteLine(const _bstr_t& text) {
    const std::string line = LinePrefix() + text.ToUtf8();
    if (!m_file.is_open()) {
        OutputDebugStringW(_bstr_t::FromUtf8(line));
        return true;
    }
    m_file.clear();  // one failed record does not stop the log
    // Checked before writing, so the last record may pass the limit: with 1000 allowed and 990
    // used, 50 more bytes are written, and the next record is refused. 0 means no limit.
    if (m_maxSize != 0 && m_file.tellp() > std::streamoff{m_maxSize})
        return false;
    // Flushed for each record, so the lines before a crash of the process are not lost in its
    // buffer.
    m_file << WithCarriageReturns(line) << std::flush;
    return m_file.good();
}
