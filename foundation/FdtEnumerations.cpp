#include "foundation/FdtEnumerations.h"

#include <algorithm>
#include <span>

namespace {

// Words of consecutive numbers, and what stands for everything else.
struct Enumeration {
    std::int32_t first;
    std::span<const OLECHAR* const> words;
    const OLECHAR* otherWord = u"";
    std::int32_t otherNumber = 0;

    _bstr_t ToWord(std::int32_t value) const {
        const std::int64_t index = std::int64_t{value} - first;
        const bool isListed = index >= 0 && index < std::ssize(words);
        return isListed ? words[static_cast<std::size_t>(index)] : otherWord;
    }

    std::int32_t ToNumber(std::u16string_view text) const {
        const auto word = std::find(words.begin(), words.end(), text);
        return word != words.end() ? first + static_cast<std::int32_t>(word - words.begin()) : otherNumber;
    }
};

constexpr const OLECHAR* communicationErrorWords[] = {u"abort",
                                                      u"noConnection",
                                                      u"invalidCommunicationReference",
                                                      u"notSupportedFeature",
                                                      u"busy",
                                                      u"noParallelServices",
                                                      u"timeout",
                                                      u"noPendingRequest",
                                                      u"dtmSpecific",
                                                      u"unknownError",
                                                      u"sequenceTimeExpired"};
constexpr const OLECHAR* messageTypeWords[] = {u"messageExclamation", u"messageInformation",
                                               u"messageQuestion", u"messageStop"};
constexpr const OLECHAR* messageButtonsWords[] = {
    u"buttonsAbortRetryIgnore", u"buttonsOk",    u"buttonsOkCancel",
    u"buttonsRetryCancel",      u"buttonsYesNo", u"buttonsYesNoCancel"};
constexpr const OLECHAR* buttonWords[] = {u"buttonAbort",  u"buttonRetry", u"buttonIgnore", u"buttonOk",
                                          u"buttonCancel", u"buttonYes",   u"buttonNo"};
constexpr const OLECHAR* operationPhaseWords[] = {u"notSupported", u"engineering", u"commissioning",
                                                  u"runtime", u"service"};
constexpr const OLECHAR* userLevelWords[] = {u"observer", u"operator", u"maintenance", u"planningEngineer"};
constexpr const OLECHAR* dataSetStateWords[] = {u"default", u"validModified", u"invalidModified",
                                                u"allDataLoaded"};
constexpr const OLECHAR* versionWords[] = {u"Fdt 1.2", u"Fdt 1.2.1"};
constexpr const OLECHAR* iconKindWords[] = {u"device", u"diagnosis", u"oem"};
constexpr const OLECHAR* documentClassificationWords[] = {u"help", u"technicalDocumentation",
                                                          u"orderingInformation", u"miscellaneous"};
constexpr const OLECHAR* communicationTypeWords[] = {u"supported", u"required"};
constexpr const OLECHAR* levelOfSupportWords[] = {u"full", u"partial"};
constexpr const OLECHAR* applicationIdWords[] = {u"fdtAdjustSetValue", u"fdtAssetManagement",
                                                 u"fdtAuditTrail",     u"fdtConfiguration",
                                                 u"fdtDiagnosis",      u"fdtForce",
                                                 u"fdtManagement",     u"fdtObserve",
                                                 u"fdtOfflineCompare", u"fdtOfflineParameterize",
                                                 u"fdtOnlineCompare",  u"fdtOnlineParameterize",
                                                 u"fdtIdentify",       u"fdtCalibration",
                                                 u"fdtMainOperation",  u"fdtNetworkManagement"};
constexpr const OLECHAR* dataTypeWords[] = {
    u"byte",  u"float",       u"double",      u"int",      u"unsigned",   u"enumerator", u"bitEnumerator",
    u"index", u"ascii",       u"packedAscii", u"password", u"bitString",  u"hexString",  u"date",
    u"time",  u"dateAndTime", u"duration",    u"binary",   u"structured", u"dtmSpecific"};
constexpr const OLECHAR* statusFlagWords[] = {u"ok", u"warning", u"error", u"invalid"};
constexpr const OLECHAR* logLevelWords[] = {u"LOG_LEVEL_ERROR", u"LOG_LEVEL_WARNING", u"LOG_LEVEL_INFO",
                                            u"LOG_LEVEL_TRACE", u"LOG_LEVEL_LIBRARY_TRACE"};

constexpr Enumeration communicationError{1, communicationErrorWords};
constexpr Enumeration messageType{0, messageTypeWords, u"messageInformation"};
constexpr Enumeration messageButtons{0, messageButtonsWords, u"buttonsOk"};
constexpr Enumeration defaultButton{0, buttonWords};
constexpr Enumeration pressedButton{1, buttonWords};
constexpr Enumeration operationPhase{0, operationPhaseWords, u"notSupported"};
constexpr Enumeration userLevel{0, userLevelWords, u"observer"};
constexpr Enumeration dataSetState{0, dataSetStateWords, u"default"};
constexpr Enumeration version{0, versionWords, u"Fdt 1.2"};
constexpr Enumeration iconKind{0, iconKindWords};
constexpr Enumeration documentClassification{0, documentClassificationWords};
constexpr Enumeration communicationType{0, communicationTypeWords};
constexpr Enumeration levelOfSupport{0, levelOfSupportWords};
constexpr Enumeration applicationId{1, applicationIdWords};
constexpr Enumeration dataType{1, dataTypeWords};
constexpr Enumeration statusFlag{1, statusFlagWords};
constexpr Enumeration logLevel{1, logLevelWords, u"", 1};

}  // namespace

_bstr_t FdtCommunicationErrorToString(std::int32_t value) {
    return communicationError.ToWord(value);
}

_bstr_t FdtMessageTypeToString(std::int32_t value) {
    return messageType.ToWord(value);
}

_bstr_t FdtMessageButtonsToString(std::int32_t value) {
    return messageButtons.ToWord(value);
}

_bstr_t FdtButtonToString(std::int32_t value) {
    return defaultButton.ToWord(value);
}

_bstr_t FdtOperationPhaseToString(std::int32_t value) {
    return operationPhase.ToWord(value);
}

_bstr_t FdtUserLevelToString(std::int32_t value) {
    return userLevel.ToWord(value);
}

_bstr_t FdtDataSetStateToString(std::int32_t value) {
    return dataSetState.ToWord(value);
}

_bstr_t FdtVersionToString(std::int32_t value) {
    return version.ToWord(value);
}

_bstr_t FdtIconKindToString(std::int32_t value) {
    return iconKind.ToWord(value);
}

_bstr_t FdtDocumentClassificationToString(std::int32_t value) {
    return documentClassification.ToWord(value);
}

_bstr_t FdtCommunicationTypeToString(std::int32_t value) {
    return communicationType.ToWord(value);
}

_bstr_t FdtLevelOfSupportToString(std::int32_t value) {
    return levelOfSupport.ToWord(value);
}

_bstr_t FdtApplicationIdToString(std::int32_t value) {
    return applicationId.ToWord(value);
}

_bstr_t FdtDataTypeToString(std::int32_t value) {
    return dataType.ToWord(value);
}

_bstr_t FdtStatusFlagToString(std::int32_t value) {
    return statusFlag.ToWord(value);
}

std::int32_t FdtOperationPhaseFromString(const _bstr_t& text) {
    return operationPhase.ToNumber(text);
}

std::int32_t FdtDataSetStateFromString(const _bstr_t& text) {
    return dataSetState.ToNumber(text);
}

std::int32_t FdtUserLevelFromString(const _bstr_t& text) {
    return userLevel.ToNumber(text);
}

std::int32_t FdtButtonFromString(const _bstr_t& text) {
    return pressedButton.ToNumber(text);
}

std::int32_t LogLevelFromString(const _bstr_t& text) {
    return logLevel.ToNumber(text);
}
