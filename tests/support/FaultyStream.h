// A stream that fails on purpose, as a full disk or a cut-off file does.
#pragma once

#include <limits>

#include "platform/Stream.h"

// So many bytes pass; then the call answers with the result. S_OK stands for a stream that hides its failure
// and only reports the smaller count.
struct StreamFault {
    std::uint64_t bytesBefore = std::numeric_limits<std::uint64_t>::max();
    HRESULT result = S_OK;
};

ComPtr<IStream> CreateFaultyStream(ComPtr<IStream> content, StreamFault reading, StreamFault writing = {});

// A stream that holds these bytes and stands at its start.
ComPtr<IStream> CreateStreamWith(std::string_view bytes);
// Everything that the stream holds; its position stays where it was.
std::string ReadWholeStream(const ComPtr<IStream>& stream);
