/*
 * Holds the built-in English texts for error codes. The constructor copies a constant table into a
 * map, AddText can add to the map or replace an entry, and GetText looks a code up without ever
 * failing for an unknown one. CBaseException::GetMessage comes here last, when the language
 * support has no text to offer for the code.
 */
#include "foundation/ErrorTexts.h"

namespace {

// One row of the table. It holds a bare pointer to a literal, so the whole table can be constexpr;
// a _bstr_t is made only when the row goes into the map.
struct ErrorText {
    ErrorCode code;
    const OLECHAR* text;
};

// The order of the rows does not matter for the lookup, because the map is keyed by code; if a
// code stood here twice, the later text would win. GetMessage expects the codes up to
// ERROR_PERMISSION_NOT_GRANTED to be covered here and does not ask for the fallback text of the
// language file for them. Such a code without a row, and without a text in the current language,
// would show as "_not_found_". The row for ERROR_NOT_SPECIFIED serves direct lookups, as
// GetMessage answers that code with the exception's own message.
constexpr ErrorText errorTexts[] = {
    {ERROR_NOT_SPECIFIED, u"Not specified"},
    {ERROR_INVALID_INDEX, u"Invalid index"},
    {ERROR_INVALID_CONVERSION, u"Invalid conversion"},
    {ERROR_OUT_OF_MEMORY, u"Out of memory"},
    {ERROR_UNKNOWN, u"Unknown error"},
    {ERROR_INTERNAL, u"Internal implementation error"},
    {ERROR_INVALID_STATE_TRANSITION, u"Invalid state transition"},
    {ERROR_MISSING_RESOURCE, u"Missing Resource"},
    {ERROR_LANGUAGE_NOT_SUPPORTED, u"Language is not supported"},
    {ERROR_MISSING_REGISTRY_ENTRY, u"Missing Registry Entry"},
    {ERROR_STREAM, u"Stream error"},
    {ERROR_INVALID_KEY, u"Invalid Key"},
    {ERROR_ITEM_NOT_FOUND, u"Item was not found in the collection"},
    {ERROR_REJECTED_BY_STATE_MACHINE, u"Operation rejected by the state machine"},
    {ERROR_INVALID_XML_FORMAT, u"Invalid XML format"},
    {ERROR_SCHEMA_PATH_NOT_AVAILABLE, u"FDT schema path is not available"},
    {ERROR_NOT_INITIALIZED, u"Class is not initialized"},
    {ERROR_DATASET_LOCKED, u"DataSet is locked"},
    {ERROR_FUNCTION_NOT_FOUND, u"Function not found"},
    {ERROR_NOT_SUPPORTED, u"Not supported"},
    {ERROR_FUNCTION_WITHOUT_ACTIVEX, u"Function does not support an ActiveX control"},
    {ERROR_FUNCTION_WITHOUT_DOCUMENTATION, u"Function does not support documentation"},
    {ERROR_CANNOT_CREATE_COM_OBJECT, u"Failed to create a COM object"},
    {ERROR_INVALID_PROGID, u"The ActiveX ProgId is not valid"},
    {ERROR_NO_PROTOCOLS_AVAILABLE, u"No protocols available"},
    {ERROR_DTM_HAS_OPEN_VIEWS, u"DTM has open view(s)"},
    {ERROR_DTM_BUSY, u"DTM is busy"},
    {ERROR_DTM_NOT_IN_TOPOLOGY, u"DTM is not found in the topology"},
    {ERROR_INTERFACE_NOT_SUPPORTED, u"Requested interface is not supported"},
    {ERROR_PARAMETER_DOCUMENT_NOT_ACCEPTED, u"The parameter document was not accepted"},
    {ERROR_INVALID_COMMUNICATION_POINTER, u"Invalid Communication Pointer"},
    {ERROR_CANNOT_CREATE_OBJECT, u"Cannot create object"},
    {ERROR_FAILED_TO_CREATE_THREAD, u"Failed to create thread"},
    {ERROR_MISSING_ATTRIBUTE_IN_XML, u"Missing attribute in XML"},
    {ERROR_INVALID_COMMUNICATION_REFERENCE, u"Invalid communication reference"},
    {ERROR_INVOKEID_WAS_MODIFIED, u"InvokeId was modified"},
    {ERROR_INTERFACE_CANNOT_BE_REGISTERED, u"Interface cannot be registered to the global interface table"},
    {ERROR_COM_EXCEPTION, u"Caught COM wrapper exception"},
    {ERROR_STANDARD_EXCEPTION, u"Caught standard C++ exception"},
    {ERROR_INVALID_FUNCTION_ARGUMENT, u"Invalid function argument"},
    {ERROR_XML_ELEMENT_NOT_FOUND, u"Expected XML element not found"},
    {ERROR_TYPE_MISMATCH, u"Type mismatch"},
    {ERROR_UNKNOWN_TYPE, u"Unknown type"},
    {ERROR_INVALID_COMMUNICATION_DATA, u"Invalid communication data"},
    {ERROR_INFORMATION_NOT_AVAILABLE, u"Requested information is not available"},
    {ERROR_PROTOCOL_NOT_SUPPORTED, u"Protocol is not supported"},
    {ERROR_INVALID_XPATH, u"Invalid XPath"},
    {ERROR_INVALID_CHARACTER_IN_TAG, u"Tag contains an invalid character"},
    {ERROR_UNKNOWN_PARAMETER, u"Unknown Parameter"},
    {ERROR_DATASET_CANNOT_BE_LOCKED, u"DataSet cannot be locked"},
    {ERROR_DATASET_CANNOT_BE_UNLOCKED,
     u"DataSet cannot be unlocked. Please ask the administrator to clean up the database."},
    {ERROR_FDT_COMMUNICATION, u"FDT communication error"},
    {ERROR_DPV1, u"DPV1 error code"},
    {ERROR_TIMEOUT, u"Timeout"},
    {ERROR_CONNECTION_ABORTED, u"Connection aborted"},
    {ERROR_REQUEST_DENIED, u"Request denied"},
    {ERROR_NO_RESPONSE_AVAILABLE, u"No response available"},
    {ERROR_CHANNEL_PARAMETERS_NOT_ACCEPTED, u"Channel parameters not accepted"},
    {ERROR_NO_JOB_FOR_REQUEST, u"No job found for request"},
    {ERROR_UNSUPPORTED_FDT_VERSION, u"Unsupported FDT version"},
    {ERROR_MISSING_FILE, u"Missing File"},
    {ERROR_SCHEMA_VERSION, u"Schema version error"},
    {ERROR_PROTOCOL_SCHEMA_NOT_FOUND, u"Protocol specific schema not found"},
    {ERROR_DEVICE_TYPE_NOT_SUPPORTED, u"Device type not supported"},
    {ERROR_CHANNEL_SCAN_OPERATION_FAILED, u"Channel scan operation failed"},
    {ERROR_CHANNEL_PROTECTED, u"Channel is protected and cannot be modified"},
    {ERROR_NO_CONNECTION, u"No connection is established"},
    {ERROR_UNEXPECTED_RESPONSE, u"Unexpected response received"},
    {ERROR_COM_MARSHALING, u"Insufficient COM marshaling"},
    {ERROR_UNEXPECTED_FILE_CONTENT, u"The file content is unexpected"},
    {ERROR_CHANNEL_NOT_FOUND, u"The requested channel object was not found"},
    {ERROR_FRAME_CALL_FAILED, u"Call to Frame Application returned an error or was not accepted"},
    {ERROR_UNKNOWN_EXPORTED_VARIABLE, u"Unknown exported variable detected in parameters document"},
    {ERROR_PERMISSION_NOT_GRANTED, u"Permission not granted due to user level"},
};

}  // namespace

CDefaultErrorTextsImpl::CDefaultErrorTextsImpl() {
    // Goes through AddText, so built-in and later texts are stored in the same way and a later one
    // can replace a built-in one.
    for (const ErrorText& entry : errorTexts)
        AddText(entry.code, entry.text);
}

// Adds a text or replaces the one already there. Neither this nor GetText takes a lock, so texts
// have to be added before other threads look them up.
void CDefaultErrorTextsImpl::AddText(std::uint16_t code, const _bstr_t& text) {
    m_texts[code] = text;
}

_bstr_t CDefaultErrorTextsImpl::GetText(std::uint16_t code) const {
    // Uses find because the index operator would insert an empty text for an unknown code, and
    // could not be used in a const method.
    const auto entry = m_texts.find(code);
    // An unknown code gives a visible placeholder rather than an exception, since the caller is
    // usually busy reporting another error. The text is returned by value, so replacing the entry
    // later does not touch it.
    return entry != m_texts.end() ? entry->second : _bstr_t(u"_not_found_");
}
