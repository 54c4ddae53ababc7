/*
 * Implements a growable byte stream in memory, and helpers that tell a complete transfer from a
 * partial one on any IStream. Reads, writes and seeks share one position, which may lie beyond the
 * end of the data. ReadExactly and WriteExactly check the count that the stream reports, and
 * ReadTextExactly uses ReadExactly to fetch a text block by block.
 */
#include "platform/Stream.h"

#include <algorithm>
#include <cstring>
#include <new>
#include <vector>

#include "platform/Counted.h"
#include "platform/InterfaceDescription.h"

COM_DESCRIBE_INTERFACE(IStream)
COM_DESCRIBE_INTERFACE(IPersistStreamInit)

namespace {

class MemoryStream final : public Counted<IStream> {
public:
    HRESULT QueryInterface(const IID& iid, void** object) override {
        if (object == nullptr)
            return E_POINTER;
        const bool isKnown = iid == IUnknown::iid || iid == IStream::iid;
        *object = isKnown ? this : nullptr;
        if (!isKnown)
            return E_NOINTERFACE;
        AddRef();
        return S_OK;
    }

    HRESULT Read(void* data, ULONG size, ULONG* read) override {
        // Clamping the position keeps the subtraction from wrapping: at position 12 of 10 bytes,
        // rest is 0, and a read of 4 gives S_FALSE with a count of 0.
        const std::uint64_t rest = m_data.size() - std::min<std::uint64_t>(m_position, m_data.size());
        const auto count = static_cast<ULONG>(std::min<std::uint64_t>(size, rest));
        if (count != 0)
            std::memcpy(data, m_data.data() + m_position, count);
        m_position += count;
        if (read != nullptr)
            *read = count;
        return count == size ? S_OK : S_FALSE;
    }

    HRESULT Write(const void* data, ULONG size, ULONG* written) override {
        if (written != nullptr)
            *written = 0;
        if (size == 0)
            return S_OK;
        // Writing beyond the end fills the gap with zeros: 2 bytes at position 6 of a 4-byte
        // stream make it 8 bytes long. When it cannot grow, data and position stay as they were.
        const std::uint64_t end = m_position + size;
        if (end > m_data.size() && !Resize(end))
            return E_OUTOFMEMORY;
        std::memcpy(m_data.data() + m_position, data, size);
        m_position = end;
        if (written != nullptr)
            *written = size;
        return S_OK;
    }

    HRESULT Seek(std::int64_t move, DWORD origin, std::uint64_t* newPosition) override {
        if (origin > STREAM_SEEK_END)
            return E_INVALIDARG;
        // Indexed by origin, in the order of STREAM_SEEK.
        const std::uint64_t starts[] = {0, m_position, m_data.size()};
        const auto start = static_cast<std::int64_t>(starts[origin]);
        std::int64_t position = 0;
        // Going before the start or past the 64-bit range fails and leaves the position alone;
        // going beyond the end is allowed.
        if (__builtin_add_overflow(start, move, &position) || position < 0)
            return E_INVALIDARG;
        m_position = static_cast<std::uint64_t>(position);
        if (newPosition != nullptr)
            *newPosition = m_position;
        return S_OK;
    }

    // The position stays, even when the data now ends before it.
    HRESULT SetSize(std::uint64_t size) override { return Resize(size) ? S_OK : E_OUTOFMEMORY; }

private:
    bool Resize(std::uint64_t size) {
        constexpr std::uint64_t largest = 0x7FFFFFFF;
        if (size > largest)
            return false;
        try {
            m_data.resize(size);
            return true;
        } catch (const std::bad_alloc&) {
            return false;
        }
    }

    std::vector<std::byte> m_data;
    std::uint64_t m_position = 0;
};

// A stream may answer S_OK for a short count; that becomes S_FALSE, while errors pass unchanged.
HRESULT CompleteOnly(HRESULT result, ULONG count, ULONG size) {
    return result == S_OK && count != size ? S_FALSE : result;
}

}  // namespace

HRESULT CreateStreamOnHGlobal(IStream** stream) {
    if (stream == nullptr)
        return E_POINTER;
    *stream = new MemoryStream;
    return S_OK;
}

HRESULT ReadExactly(IStream& stream, void* data, ULONG size) {
    ULONG count = 0;
    const HRESULT result = stream.Read(data, size, &count);
    return CompleteOnly(result, count, size);
}

HRESULT WriteExactly(IStream& stream, const void* data, ULONG size) {
    ULONG count = 0;
    const HRESULT result = stream.Write(data, size, &count);
    return CompleteOnly(result, count, size);
}

HRESULT ReadTextExactly(IStream& stream, ULONG size, std::u16string& text) {
    if (size > 0x7FFFFFFF || size % sizeof(OLECHAR) != 0)
        return E_FAIL;
    // Counted in characters, so 65536 bytes at a time. A size of 100000 bytes is 50000 characters,
    // read as 32768 and 17232; room for the second block is made only once the first has arrived.
    constexpr std::size_t blockLength = 0x8000;
    text.clear();
    for (std::size_t length = size / sizeof(OLECHAR); length != 0;) {
        const std::size_t block = std::min(length, blockLength);
        const std::size_t start = text.size();
        text.resize(start + block);
        const HRESULT result =
            ReadExactly(stream, text.data() + start, static_cast<ULONG>(block * sizeof(OLECHAR)));
        if (result != S_OK)
            return result;
        length -= block;
    }
    return S_OK;
}
