/*
 * Reads four identity objects one after another from the resource block and compares them with the
 * expected identity, which has to be set before the first check. IsExpectedDeviceTypeConnected
 * turns failures into false and a translated text, except for a busy DTM, which it passes on as an
 * exception. False can thus mean a refused read, another device or a failed connection, and
 * m_hasFoundAnotherDevice marks the second case. The channel number ties the separate reads
 * together.
 */
#include "FF/FFIdentificationService.h"

#include "foundation/CatchLadder.h"
#include "foundation/Conversions.h"
#include "foundation/LanguageSupport.h"
#include "foundation/TextFormat.h"

namespace {

constexpr DWORD OWNERSHIP_TIMEOUT = 5000;

// Where the identity stands in the resource block.
struct IdentityObject {
    // Added to the index of the resource block: with the block at 400, offset 10 reads object 410.
    std::uint32_t offset;
    // In bytes; the answer has to hold twice as many hex digits.
    std::size_t size;
    const OLECHAR* refusal;
};
// CheckIdentity assigns the numbers by position, so this order has to match the members of
// CDeviceIdentity. The sizes 4, 2, 1 and 1 equal the widths of those members, so the narrowing
// casts there lose nothing.
constexpr std::array<IdentityObject, 4> OBJECTS = {{
    {10, 4, u"FF_IDENTITY_MANUFACTURER_ERROR"},
    {11, 2, u"FF_IDENTITY_DEVICETYPE_ERROR"},
    {12, 1, u"FF_IDENTITY_DEVICEREVISION_ERROR"},
    {13, 1, u"FF_IDENTITY_DDREVISION_ERROR"},
}};

// A part of a number is another number, which might even be the expected one.
std::uint32_t ReadNumber(const _bstr_t& bytes, std::size_t size) {
    // For size 2 the digits 0012 give 18, while 12 alone throws.
    if (bytes.length() != 2 * size)
        throw CBaseException(
            CLocation("ReadNumber"), ERROR_INVALID_COMMUNICATION_DATA,
            u"digits: " + CConversions::to_string(static_cast<std::uint32_t>(bytes.length())));
    return CConversions::to_ulong(u"0x" + bytes, 16);
}

}  // namespace

CFFIdentificationService::CFFIdentificationService(CFFH1AccessSynchron& access,
                                                   IDTMNotification& notification, ICommonServices& services,
                                                   const _bstr_t& vfdTag, std::uint16_t resourceBlock)
    : m_access(access),
      m_notification(notification),
      m_services(services),
      m_vfdTag(vfdTag),
      m_resourceBlock(resourceBlock),
      m_lastErrorText(Translate(u"ERROR_IDENTIFICATION")) {}

bool CFFIdentificationService::IsExpectedDeviceTypeConnected() {
    // Clears what an earlier check left behind, so the text and the flag belong to this run even
    // if it fails early.
    SetLastErrorText(Translate(u"ERROR_IDENTIFICATION"));
    m_hasFoundAnotherDevice = false;
    bool isExpected = false;
    const CBaseException failure = CatchFailure("CFFIdentificationService::IsExpectedDeviceTypeConnected",
                                                [&] { isExpected = CheckIdentity(); });
    if (!failure.IsSet())
        return isExpected;
    if (failure.GetCode() == ERROR_DTM_BUSY)  // nobody knows
        throw failure;
    SetLastErrorText(Translate(u"CANNOT_CONNECT_TO_DEVICE"));
    LogException(failure);
    // Device or component may have forgotten the connection; the next request opens another one.
    if (m_access.IsConnected())
        m_access.Abort(true);
    return false;
}

CFmsAnswer<CFmsReadResponse> CFFIdentificationService::ReadResourceBlock(std::uint32_t offset) {
    // The guard lives for one read only, so the access is not held across the whole check.
    const CAutoFFH1AccessRelease ownership("CFFIdentificationService::ReadResourceBlock", m_access,
                                           OWNERSHIP_TIMEOUT);
    return m_access.FMSRead({m_vfdTag, m_resourceBlock + offset});
}

bool CFFIdentificationService::CheckIdentity() {
    std::array<std::uint32_t, OBJECTS.size()> numbers = {};
    std::uint32_t channel = 0;
    for (std::size_t i = 0; i < OBJECTS.size(); ++i) {
        const auto answer = ReadResourceBlock(OBJECTS[i].offset);
        // A refusal is an answer and not a failure: returning here skips the caller's branch that
        // aborts the connection.
        if (!answer) {
            const _bstr_t text = Translate(OBJECTS[i].refusal);
            SetLastErrorText(text);
            m_notification.SignalError(text);
            return false;
        }
        numbers[i] = ReadNumber(answer->bytes, OBJECTS[i].size);
        // Taken after the first answer, because that request may itself have opened the
        // connection.
        if (i == 0)
            channel = m_access.GetChannelNumber();
    }
    const CDeviceIdentity connected = {numbers[0], static_cast<std::uint16_t>(numbers[1]),
                                       static_cast<std::uint8_t>(numbers[2]),
                                       static_cast<std::uint8_t>(numbers[3])};
    if (channel != m_access.GetChannelNumber())  // the answers may be those of two devices
        throw CBaseException(CLocation("CFFIdentificationService::CheckIdentity"), ERROR_NO_CONNECTION);
    // All four members have to be equal. The channel is marked as checked only on this path, after
    // a full set of answers from one channel.
    if (connected == m_expected) {
        m_access.SetCheckedChannel(channel);
        return true;
    }
    m_hasFoundAnotherDevice = true;
    ReportMismatch(connected);
    return false;
}

void CFFIdentificationService::ReportMismatch(const CDeviceIdentity& connected) {
    const auto format = [](const _bstr_t& pattern, const std::array<std::uint32_t, 8>& n) {
        return FormatText(pattern, {n[0], n[1], n[2], n[3], n[4], n[5], n[6], n[7]});
    };
    const CDeviceIdentity& a = m_expected;
    const CDeviceIdentity& b = connected;
    // This pattern takes the device revision before the DD revision.
    SetLastErrorText(format(Translate(u"ERROR_MISMATCH_COMMAND_1"),
                            {a.manufacturerId, a.deviceType, a.deviceRevision, a.ddRevision, b.manufacturerId,
                             b.deviceType, b.deviceRevision, b.ddRevision}));
    // Here the DD revision comes before the device revision, so the numbers are passed in another
    // order than above. Changing a pattern means changing its list too.
    m_services.GetDeviceModelLogger().Log(
        MODEL_LOG_ERROR,
        format(u"Device identity check failed.\nExpected Manufacturer Id=%X, DevType=%X, DD Revision=%X, "
               u"Device Revision=%X.\n\t\t\t Actual Manufacturer Id=%X, Device Type=%X, DD Revision=%X, "
               u"Device Revision=%X.",
               {a.manufacturerId, a.deviceType, a.ddRevision, a.deviceRevision, b.manufacturerId,
                b.deviceType, b.ddRevision, b.deviceRevision}));
}

void CFFIdentificationService::SetLastErrorText(const _bstr_t& text) {
    const std::scoped_lock guard(m_lock);
    m_lastErrorText = text;
}

// Returns by value, and the result is built before the guard releases the lock.
_bstr_t CFFIdentificationService::GetLastErrorText() {
    const std::scoped_lock guard(m_lock);
    return m_lastErrorText;
}
