// What goes to a device on Foundation Fieldbus H1 and what comes back. Words of the FDT documents, such as
// the reason of a refusal, stay the texts that they are.
#pragma once

#include <array>
#include <optional>
#include <variant>
#include <vector>

#include "platform/BStr.h"

// What a device answers: the value that it was asked for, or why it refuses.
template <class Value, class Refusal>
class CDeviceAnswer {
public:
    CDeviceAnswer(Value value) : m_answer(std::in_place_index<0>, std::move(value)) {}
    CDeviceAnswer(Refusal refusal) : m_answer(std::in_place_index<1>, std::move(refusal)) {}

    explicit operator bool() const { return m_answer.index() == 0; }
    const Value& operator*() const { return std::get<0>(m_answer); }
    const Value* operator->() const { return &std::get<0>(m_answer); }
    const Refusal& GetRefusal() const { return std::get<1>(m_answer); }

private:
    std::variant<Value, Refusal> m_answer;
};

struct CDataLinkAddress {
    std::uint16_t linkId = 0;
    std::uint16_t nodeId = 0;
    std::uint16_t selector = 0;
};

// ---- System Management ------------------------------------------------------------------------------------

struct CSmStandardResponse {
    _bstr_t reasonCode;
    _bstr_t smServiceId = {};
    _bstr_t communicationReference = {};
};
template <class Value>
using CSmAnswer = CDeviceAnswer<Value, CSmStandardResponse>;

struct CSmIdentifyResponse {
    struct Entry {
        _bstr_t pdTag;
        _bstr_t devId;
    };
    std::vector<Entry> entries;
    _bstr_t communicationReference = {};
};

struct CSmReplyPhysicalDevice {
    _bstr_t devId;
};
struct CSmReplyVFD {
    std::uint32_t vfdRef = 0;
    std::int16_t versionOd = 0;
    std::vector<std::uint32_t> indexList;
    std::optional<bool> moreVCRL = {};
};
struct CSmReplyFB : CSmReplyVFD {
    std::uint32_t index = 0;
};

struct CSmQueryPhysicalDevice {
    using Reply = CSmReplyPhysicalDevice;
    _bstr_t tag;
};
struct CSmQueryVFD {
    using Reply = CSmReplyVFD;
    _bstr_t tag;
    _bstr_t vfdTag;
};
struct CSmQueryFB {
    using Reply = CSmReplyFB;
    _bstr_t tag;
    std::optional<std::uint32_t> elementId = {};
};
using CSmQuery = std::variant<CSmQueryPhysicalDevice, CSmQueryVFD, CSmQueryFB>;

// ---- Fieldbus Message Specification -----------------------------------------------------------------------

// An object in the dictionary of a virtual field device, or one element of it.
struct CFmsObject {
    _bstr_t vfdTag;
    std::uint32_t index = 0;
    std::uint8_t subindex = 0;  // from 1; 0: the whole object
};

struct CEnumeratorEntry {
    std::uint32_t index = 0;
    _bstr_t name;
    _bstr_t descriptor;
};

struct CErrorInfo {
    struct Descriptions {
        CEnumeratorEntry errorClass;
        CEnumeratorEntry errorCode;
    };

    std::uint8_t errorClass = 0;
    std::uint8_t errorCode = 0;
    std::optional<std::int16_t> additionalCode = {};
    _bstr_t additionalDescription;
    std::optional<Descriptions> descriptions = {};
};

struct CFmsServiceError {
    CErrorInfo errorInfo;
    std::optional<std::uint32_t> index = {};  // when the error is about one object
    _bstr_t communicationReference = {};
};
template <class Value>
using CFmsAnswer = CDeviceAnswer<Value, CFmsServiceError>;

// Bytes are upper-case hexadecimal text, two digits each.
struct CFmsReadResponse {
    _bstr_t bytes;
};
struct CFmsWriteResponse {};
struct CFmsStatusResponse {
    _bstr_t logicalStatus;
    _bstr_t physicalStatus;
};
struct CFmsIdentifyResponse {
    _bstr_t vendor;
    _bstr_t modelName;
    _bstr_t revision;
};
struct CFmsGetOdResponse {
    bool moreFollows = false;
    std::uint8_t numberOfObjectDescriptions = 0;
    _bstr_t bytes;
};

enum class FmsNameKind { Variable, VariableList, Domain, Event, ProgramInvocation };

struct CFmsGetOdRequest {
    struct Name {
        FmsNameKind kind = FmsNameKind::Variable;
        _bstr_t text;
    };

    _bstr_t vfdTag;
    std::uint32_t index = 0;
    bool fromIndexOn = false;  // else the object at the index alone
    bool allAttributes = true;
    bool startFlag = false;
    std::optional<Name> name = {};  // in place of the index
};

// How the connection to a virtual field device is opened.
enum class FmsConnectKind : std::int32_t { NmaAccess = 1, VcrSelector, VcrSelectorForTag, FbapConnect };

struct CFmsInitiateRequest {
    FmsConnectKind kind = FmsConnectKind::VcrSelectorForTag;
    _bstr_t communicationReference = {};
    _bstr_t pdTag;
    CDataLinkAddress address;
    _bstr_t vfdTag;
    // What the device may be told about the calling side.
    std::optional<std::int16_t> versionOd = {};
    std::optional<std::uint16_t> profileNumber = {};
    std::optional<bool> accessProtectionSupported = {};
    std::optional<_bstr_t> passwordAndAccessGroups = {};
};
struct CFmsInitiateResponse {
    _bstr_t communicationReference = {};
    // What the device may tell about itself.
    std::optional<std::int16_t> versionOd = {};
    std::optional<std::uint16_t> profileNumber = {};
    std::optional<bool> accessProtectionSupported = {};
    std::optional<std::uint16_t> passwordAndAccessGroups = {};
};
struct CFmsInitiateError {
    CErrorInfo errorInfo;
    std::optional<std::uint8_t> maxFmsPduSending = {};
    std::optional<std::uint8_t> maxFmsPduReceiving = {};
    _bstr_t fmsFeaturesSupported;
    _bstr_t communicationReference = {};
};

// Why a connection is closed: the layer that closes it, and its own reason.
struct CFmsAbortReason {
    _bstr_t identifier = u"FMSUSER";
    std::uint8_t reason = 0;
    _bstr_t detail;
};
