/*
 * Reads and writes numbers, texts and variants on a COM stream and turns failures into exceptions
 * that name the calling method. A variant is stored as its type, followed by its plain bytes, the
 * null class for an object, or a sized text for everything else. The stream holds no other marks,
 * so values must be read in the order in which they were written. The helpers for variants pass on
 * HRESULTs, which ReadVariant and WriteVariant check once at the end.
 */
#include "foundation/StreamWrapper.h"

#include <algorithm>
#include <vector>

#include "foundation/Conversions.h"
#include "foundation/Exception.h"
#include "foundation/Logger.h"
#include "foundation/StringUtilities.h"

namespace {

void Check(const CLocation& here, HRESULT result) {
    // Stricter than FAILED: S_FALSE, a success code in COM, throws as well.
    if (result != S_OK)
        throw CBaseException(here, ERROR_STREAM, CConversions::to_string(result));
}

IStream& Require(const CLocation& here, const ComPtr<IStream>& stream) {
    if (!stream)
        throw CBaseException(here, ERROR_NOT_INITIALIZED);
    return *stream;
}

// Returns the new position; a move of 0 from the current one only asks where the stream stands.
std::uint64_t Seek(const CLocation& here, IStream& stream, std::int64_t move, STREAM_SEEK origin) {
    std::uint64_t position = 0;
    Check(here, stream.Seek(move, origin, &position));
    return position;
}

// The bytes of a value that is stored as it stands in memory; 0 for one that is stored as a text or an
// object.
ULONG PlainSize(VARTYPE type) {
    // This table is part of the stored format. Types that are not listed are stored as text, so
    // adding one here would make its earlier data unreadable.
    switch (type) {
        case VT_I1:
        case VT_UI1:
            return 1;
        case VT_I2:
        case VT_BOOL:
        case VT_UI2:
            return 2;
        case VT_I4:
        case VT_R4:
        case VT_ERROR:
        case VT_UI4:
        case VT_INT:
        case VT_UINT:
            return 4;
        case VT_R8:
        case VT_CY:
        case VT_DATE:
        case VT_I8:
        case VT_UI8:
            return 8;
        default:
            return 0;
    }
}

bool IsObject(VARTYPE type) {
    return type == VT_DISPATCH || type == VT_UNKNOWN;
}

// A null object is stored as the null class. Stored data must never choose the code that runs, so no other
// object is read, and none is written that could not be read again.
HRESULT ReadNullObject(IStream& stream) {
    CLSID classId;
    const HRESULT result = ReadExactly(stream, &classId, sizeof classId);
    return result != S_OK || classId == GUID_NULL ? result : CLASS_E_CLASSNOTAVAILABLE;
}

HRESULT WriteNullObject(IStream& stream, const VARIANT& value) {
    // Serves VT_DISPATCH too, since both pointers share one place in the union.
    return value.punkVal == nullptr ? WriteExactly(stream, &GUID_NULL, sizeof GUID_NULL) : E_NOTIMPL;
}

HRESULT ReadVariantText(IStream& stream, _variant_t& value) {
    ULONG size = 0;
    std::u16string text;
    // The size counts bytes, not characters, and includes the terminator; 0 leaves the text empty.
    HRESULT result = ReadExactly(stream, &size, sizeof size);
    if (result == S_OK)
        result = ReadTextExactly(stream, size, text);
    if (result != S_OK)
        return result;
    // The terminator is part of the stored text; only an absent text has none.
    if (!text.empty() && text.back() != 0)
        return E_FAIL;
    if (!text.empty())
        text.pop_back();
    value = _bstr_t(text);
    return S_OK;
}

HRESULT WriteVariantText(IStream& stream, BSTR text) {
    // "ab" takes (2 + 1) * 2 = 6 bytes and an empty text 2. A null text has size 0, and nothing
    // follows it.
    const ULONG size = text != nullptr ? (SysStringLen(text) + 1) * ULONG{sizeof(OLECHAR)} : 0;
    const HRESULT result = WriteExactly(stream, &size, sizeof size);
    return result == S_OK && size != 0 ? WriteExactly(stream, text, size) : result;
}

HRESULT ReadValue(IStream& stream, _variant_t& value) {
    VARTYPE type = VT_EMPTY;
    HRESULT result = ReadExactly(stream, &type, sizeof type);
    if (result != S_OK)
        return result;
    if (const ULONG size = PlainSize(type)) {
        // The members of the union share one address, so the bytes fit every plain type whatever
        // its size.
        result = ReadExactly(stream, &value.llVal, size);
        value.vt = type;
        return result;
    }
    if (IsObject(type)) {
        value.vt = type;
        return ReadNullObject(stream);
    }
    result = ReadVariantText(stream, value);
    // The stored type is restored from the text; a text that does not convert to it is an error.
    return result == S_OK ? VariantChangeType(&value, &value, type) : result;
}

HRESULT WriteValue(IStream& stream, const VARIANT& value) {
    _variant_t text;
    const ULONG size = PlainSize(value.vt);
    // Converted before the first byte is written, so a value that has no text form leaves the
    // stream untouched.
    if (size == 0 && !IsObject(value.vt)) {
        const HRESULT converted = VariantChangeType(&text, &value, VT_BSTR);
        if (FAILED(converted))
            return converted;
    }
    const HRESULT result = WriteExactly(stream, &value.vt, sizeof value.vt);
    if (result != S_OK)
        return result;
    if (size != 0)
        return WriteExactly(stream, &value.llVal, size);
    return IsObject(value.vt) ? WriteNullObject(stream, value) : WriteVariantText(stream, text.bstrVal);
}

void LogSeekWarning(const CLocation& here, const OLECHAR* message) {
    GetLogger().Log(LOG_LEVEL_WARNING, u"", here, message, u"");
}

}  // namespace

DWORD CStreamWrapper::StoreSeekPointer() {
    const CLocation here("CStreamWrapper::StoreSeekPointer");
    m_storedPosition = Seek(here, Require(here, m_stream), 0, STREAM_SEEK_CUR);
    // The full position stays in the member, and RestoreSeekPointer uses that; the result holds
    // only its lower 32 bits.
    return static_cast<DWORD>(m_storedPosition);
}

void CStreamWrapper::RestoreSeekPointer() {
    const CLocation here("CStreamWrapper::RestoreSeekPointer");
    Seek(here, Require(here, m_stream), static_cast<std::int64_t>(m_storedPosition), STREAM_SEEK_SET);
}

void CStreamWrapper::ResetSeekPointer() {
    Seek("CStreamWrapper::ResetSeekPointer", *m_stream, 0, STREAM_SEEK_SET);
}

DWORD CStreamWrapper::ReadDWORD() {
    const CLocation here("CStreamWrapper::ReadDWORD");
    DWORD value = 0;
    Check(here, ReadExactly(Require(here, m_stream), &value, sizeof value));
    return value;
}

void CStreamWrapper::WriteDWORD(DWORD value) {
    const CLocation here("CStreamWrapper::WriteDWORD");
    Check(here, WriteExactly(Require(here, m_stream), &value, sizeof value));
}

_bstr_t CStreamWrapper::ReadString() {
    return CStringUtilities::ReadFromStream(&Require("CStreamWrapper::ReadString", m_stream));
}

void CStreamWrapper::WriteString(const _bstr_t& text) {
    CStringUtilities::WriteToStream(text, &Require("CStreamWrapper::WriteString", m_stream));
}

_variant_t CStreamWrapper::ReadVariant() {
    _variant_t value;
    // Without a stream this reports ERROR_STREAM, whereas ReadDWORD and ReadString report
    // ERROR_NOT_INITIALIZED through Require.
    Check("CStreamWrapper::ReadVariant", m_stream ? ReadValue(*m_stream, value) : E_INVALIDARG);
    return value;
}

void CStreamWrapper::WriteVariant(const _variant_t& value) {
    Check("CStreamWrapper::WriteVariant", m_stream ? WriteValue(*m_stream, value) : E_INVALIDARG);
}

// Decides where reading starts when the stream arrives with its pointer moved. In a stream of 100
// bytes, a pointer at 100 has nothing left to read and goes back to 0, while one at 40 is taken as
// intended and stays.
void CStreamWrapper::FindInitialReadPosition() {
    const CLocation here("CStreamWrapper::FindInitialReadPosition");
    IStream& stream = Require(here, m_stream);
    const std::uint64_t position = Seek(here, stream, 0, STREAM_SEEK_CUR);
    if (position == 0)
        return;
    LogSeekWarning(here, u"Stream pointer is not 0!");
    // Seeking to the end yields the size, but it also moves the pointer, so both ways out of here
    // have to set it again.
    if (position == Seek(here, stream, 0, STREAM_SEEK_END)) {
        LogSeekWarning(here, u"Stream pointer was at the end of the stream. Set pointer to 0!");
        Seek(here, stream, 0, STREAM_SEEK_SET);
        return;
    }
    // Stored as well, so that RestoreSeekPointer returns to this start.
    m_storedPosition = Seek(here, stream, static_cast<std::int64_t>(position), STREAM_SEEK_SET);
}

ComPtr<IStream> CStreamWrapper::CreateMemoryStream() {
    ComPtr<IStream> stream;
    // A success code without a stream counts as a failure too.
    if (CreateStreamOnHGlobal(stream.Out()) != S_OK || !stream)
        throw CBaseException(CLocation("CStreamWrapper::CreateMemoryStream"), ERROR_CANNOT_CREATE_COM_OBJECT,
                             u"IStream");
    return stream;
}

DWORD CStreamWrapper::GetDataSizeInBytes(const ComPtr<IStream>& stream) {
    // This is the current position, which equals the size only while the pointer stands behind the
    // last byte, as it does after writing.
    return static_cast<DWORD>(Seek("CStreamWrapper::GetDataSizeInBytes", *stream, 0, STREAM_SEEK_CUR));
}

// Copies from the current position of one stream to that of the other and leaves both behind the
// copied bytes. A failure throws, so a return means that all of the size was copied; blocks
// written before a failure remain in the destination.
DWORD CopyStream(const ComPtr<IStream>& source, const ComPtr<IStream>& destination, DWORD size) {
    const CLocation here("CopyStream");
    IStream& from = *source;
    IStream& to = *destination;
    // In blocks: the size may be much larger than what the source holds.
    std::vector<std::byte> block(std::min<DWORD>(size, 0x10000));
    for (DWORD left = size; left != 0;) {
        // The last block may be shorter: 0x18000 bytes go as 0x10000 and 0x8000. A size of 0 makes
        // the block empty, but then the loop does not run.
        const auto count = std::min(left, static_cast<DWORD>(block.size()));
        Check(here, ReadExactly(from, block.data(), count));
        Check(here, WriteExactly(to, block.data(), count));
        left -= count;
    }
    return size;
}
