/*
 * Carries a failure as a code or a message, with details and a trace of places, and turns it into
 * text or a COM result. Constructors bring the foreign kinds of exceptions into this form, and
 * each further place goes on top of the trace. The message for a code is not stored but looked up
 * when asked for, so it follows the language in use at that moment.
 */
#include "foundation/Exception.h"

#include "foundation/LanguageSupport.h"
#include "foundation/StringUtilities.h"
#include "platform/Classes.h"

namespace {

// Failure bit and interface facility of an HRESULT; the low 16 bits are free for the error code.
constexpr std::uint32_t firstInterfaceError = 0x80040000;

_bstr_t Decimal(int number) {
    return _bstr_t::FromUtf8(std::to_string(number));
}

}  // namespace

_bstr_t FormatLocation(const _bstr_t& function, const _bstr_t& file, int line) {
    return function + u" (" + file + u":" + Decimal(line) + u")";
}

CLocation::operator _bstr_t() const {
    return FormatLocation(_bstr_t::FromUtf8(m_function), _bstr_t::FromUtf8(m_file), m_line);
}

IBaseExceptionAdapter::IBaseExceptionAdapter() = default;
IBaseExceptionAdapter::IBaseExceptionAdapter(const IBaseExceptionAdapter&) = default;
IBaseExceptionAdapter& IBaseExceptionAdapter::operator=(const IBaseExceptionAdapter&) = default;
IBaseExceptionAdapter::~IBaseExceptionAdapter() = default;

CBaseException::CBaseException(const _bstr_t& location, ErrorCode code, const _bstr_t& details)
    : m_location(location), m_details(details), m_code(code), m_isSet(true) {}

CBaseException::CBaseException(const _bstr_t& location, const _bstr_t& message, const _bstr_t& details)
    : m_location(location), m_details(details), m_message(message), m_isSet(true) {}

CBaseException::CBaseException(const _bstr_t& location, const _com_error& error)
    : CBaseException(location, ERROR_COM_EXCEPTION, FormatComErrorReport(error)) {}

CBaseException::CBaseException(const _bstr_t& location, const std::exception& error)
    : CBaseException(location, ERROR_STANDARD_EXCEPTION, _bstr_t::FromUtf8(error.what())) {}

// Code, message and details are copied from the inner exception; only the trace grows.
CBaseException::CBaseException(const _bstr_t& location, const CBaseException& inner) : CBaseException(inner) {
    PrependLocation(location);
}

CBaseException::CBaseException(const _bstr_t& location, const IBaseExceptionAdapter& error)
    : m_details(error.GetDescription()), m_code(error.GetErrorCode()), m_isSet(true) {
    PrependLocation(location);
}

_bstr_t CBaseException::GetMessage() const {
    // Without a code the exception has its own message; with one, the looked-up text is used and
    // m_message is ignored.
    if (m_code == ERROR_NOT_SPECIFIED)
        return m_message;
    const _bstr_t key = GetErrorTextKey();
    CLanguageSupport& language = GetLanguageSupport();
    // Later codes have their English text in the language file only.
    const bool isInTable = m_code <= ERROR_PERMISSION_NOT_GRANTED;
    // The current language comes first. For a code beyond the built-in table its fallback text is
    // next, and the table is asked last.
    if (language.HasText(key) || (!isInTable && language.HasFallbackText(key)))
        return language.GetText(key);
    return GetDefaultErrorTexts().GetText(m_code);
}

void CBaseException::Rethrow(const _bstr_t& location) const {
    // Throws a new CBaseException and leaves this one unchanged; the type of a derived class is
    // lost.
    throw CBaseException(location, *this);
}

_bstr_t CBaseException::GetErrorTextKey() const {
    return GetLanguageSupport().GetErrorTextKey(m_code);
}

void CBaseException::PrependLocation(const _bstr_t& location) {
    // The outermost place stands first: thrown in A and passed on by B and then C, the trace reads
    // C, B, A on separate lines.
    m_location = location + u"\n" + m_location;
}

_bstr_t CBaseException::Format(const _bstr_t& pattern) const {
    _bstr_t text = CStringUtilities::ReplaceFirst(pattern, u"%m", GetMessage());
    text = CStringUtilities::ReplaceFirst(text, u"%d", m_details);
    return CStringUtilities::ReplaceFirst(text, u"%s", m_location);
}

HRESULT CBaseException::SetErrorInfo(const CLSID& clsid, const IID& iid) const {
    _bstr_t source;  // stays empty for a class without a name
    ProgIDFromCLSID(clsid, &source);
    // Only the message goes to the COM caller; details and trace stay behind.
    SetThreadErrorInfo({iid, source, GetMessage()});
    // Code 5 gives 0x80040005.
    return MakeResult(firstInterfaceError | m_code);
}

_bstr_t FormatComErrorReport(const _com_error& error) {
    // Used for the log as well as for the details of a translated exception, so both read alike.
    return u"Report:\nDescription: " + error.Description() + u"\nError Message: " + error.ErrorMessage() +
           u"\nSource: " + error.Source() + u"\n";
}
