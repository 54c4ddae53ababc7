/*
 * Wraps a stream so that reads and writes break off after a set number of bytes, and offers
 * helpers to fill and inspect streams in tests. Reads and writes go through Pass, each with a
 * budget of its own, while Seek and SetSize reach the content untouched. Seeking back therefore
 * does not renew a budget.
 */
#include "tests/support/FaultyStream.h"

#include <algorithm>

#include "platform/Counted.h"

namespace {

class FaultyStream final : public Counted<IStream> {
public:
    FaultyStream(ComPtr<IStream> content, StreamFault reading, StreamFault writing)
        : m_content(std::move(content)), m_reading(reading), m_writing(writing) {}

    HRESULT QueryInterface(const IID& iid, void** object) override {
        *object = iid == IUnknown::iid || iid == IStream::iid ? this : nullptr;
        if (*object == nullptr)
            return E_NOINTERFACE;
        AddRef();
        return S_OK;
    }

    HRESULT Read(void* data, ULONG size, ULONG* read) override {
        return Pass(m_reading, size, [&](ULONG count) { return m_content->Read(data, count, read); });
    }
    HRESULT Write(const void* data, ULONG size, ULONG* written) override {
        return Pass(m_writing, size, [&](ULONG count) { return m_content->Write(data, count, written); });
    }
    HRESULT Seek(std::int64_t move, DWORD origin, std::uint64_t* position) override {
        return m_content->Seek(move, origin, position);
    }
    HRESULT SetSize(std::uint64_t size) override { return m_content->SetSize(size); }

private:
    // Cuts the request to what is left of the budget. With bytesBefore at 10, a first request for
    // 8 passes whole and leaves 2; a second for 8 transfers 2 and answers with the fault's result.
    // The content fills in the smaller count either way, which is all the caller can notice when
    // that result is S_OK.
    template <class Transfer>
    static HRESULT Pass(StreamFault& fault, ULONG size, Transfer transfer) {
        const auto count = static_cast<ULONG>(std::min<std::uint64_t>(size, fault.bytesBefore));
        const HRESULT result = transfer(count);
        // The budget shrinks by what was asked of the content, even if the content had fewer bytes
        // to give.
        fault.bytesBefore -= count;
        return count == size ? result : fault.result;
    }

    ComPtr<IStream> m_content;
    StreamFault m_reading;
    StreamFault m_writing;
};

}  // namespace

ComPtr<IStream> CreateFaultyStream(ComPtr<IStream> content, StreamFault reading, StreamFault writing) {
    return ComPtr<IStream>::Attach(new FaultyStream(std::move(content), reading, writing));
}

ComPtr<IStream> CreateStreamWith(std::string_view bytes) {
    ComPtr<IStream> stream;
    ThrowIfFailed(CreateStreamOnHGlobal(stream.Out()));
    ThrowIfFailed(stream->Write(bytes.data(), static_cast<ULONG>(bytes.size()), nullptr));
    ThrowIfFailed(stream->Seek(0, STREAM_SEEK_SET, nullptr));
    return stream;
}

std::string ReadWholeStream(const ComPtr<IStream>& stream) {
    std::uint64_t position = 0;
    std::uint64_t size = 0;
    // Remembered first, because finding the size and reading both move the position.
    ThrowIfFailed(stream->Seek(0, STREAM_SEEK_CUR, &position));
    ThrowIfFailed(stream->Seek(0, STREAM_SEEK_END, &size));
    ThrowIfFailed(stream->Seek(0, STREAM_SEEK_SET, nullptr));
    std::string bytes(size, '\0');
    ThrowIfFailed(stream->Read(bytes.data(), static_cast<ULONG>(size), nullptr));
    ThrowIfFailed(stream->Seek(static_cast<std::int64_t>(position), STREAM_SEEK_SET, nullptr));
    return bytes;
}
