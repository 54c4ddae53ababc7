// Numbers, texts and VARIANTs on a COM stream. Every failure is thrown.
#pragma once

#include "platform/ComPtr.h"
#include "platform/Stream.h"
#include "platform/Variant.h"

class CStreamWrapper {
public:
    explicit CStreamWrapper(ComPtr<IStream> stream) : m_stream(std::move(stream)) {}
    virtual ~CStreamWrapper() = default;

    DWORD StoreSeekPointer();
    void RestoreSeekPointer();
    void ResetSeekPointer();
    DWORD ReadDWORD();
    void WriteDWORD(DWORD value);
    _bstr_t ReadString();
    void WriteString(const _bstr_t& text);
    _variant_t ReadVariant();
    void WriteVariant(const _variant_t& value);
    // Makes a stream that the frame handed over readable from where its data begin.
    void FindInitialReadPosition();
    DWORD GetOwnDataSizeInBytes() { return GetDataSizeInBytes(m_stream); }

    static ComPtr<IStream> CreateMemoryStream();
    // The bytes written so far into a stream that was written from its start.
    static DWORD GetDataSizeInBytes(const ComPtr<IStream>& stream);

private:
    ComPtr<IStream> m_stream;
    std::uint64_t m_storedPosition = 0;
};

// Copies exactly this many bytes and returns their number; anything less is thrown as a stream error.
DWORD CopyStream(const ComPtr<IStream>& source, const ComPtr<IStream>& destination, DWORD size);
