// Streams on memory, and the interfaces of objects that store themselves in streams.
#pragma once

#include "platform/Interface.h"

enum STREAM_SEEK : DWORD { STREAM_SEEK_SET = 0, STREAM_SEEK_CUR = 1, STREAM_SEEK_END = 2 };

// Read answers S_FALSE when it could not give all the bytes that were asked for. The counts may be null.
#define IStream_METHODS(METHOD)                                                        \
    METHOD(Read, (void*, data), (ULONG, size), (ULONG*, read))                         \
    METHOD(Write, (const void*, data), (ULONG, size), (ULONG*, written))               \
    METHOD(Seek, (std::int64_t, move), (DWORD, origin), (std::uint64_t*, newPosition)) \
    METHOD(SetSize, (std::uint64_t, size))
COM_INTERFACE(IStream, IUnknown, "0000000C-0000-0000-C000-000000000046", IStream_METHODS)

#define IPersistStreamInit_METHODS(METHOD)                       \
    METHOD(GetClassID, (CLSID*, classId))                        \
    METHOD(IsDirty)                                              \
    METHOD(Load, (IStream*, stream))                             \
    METHOD(Save, (IStream*, stream), (std::int32_t, clearDirty)) \
    METHOD(GetSizeMax, (std::uint64_t*, size))                   \
    METHOD(InitNew)
COM_INTERFACE(IPersistStreamInit, IUnknown, "7FD52380-4E07-101B-AE2D-08002B2EC713",
              IPersistStreamInit_METHODS)

// An empty stream that frees its memory with its last reference.
HRESULT CreateStreamOnHGlobal(IStream** stream);

// S_OK only when every byte was transferred; S_FALSE when the stream gave or took fewer.
HRESULT ReadExactly(IStream& stream, void* data, ULONG size);
HRESULT WriteExactly(IStream& stream, const void* data, ULONG size);
// Reads a text of so many bytes. The size may come from a damaged file: it never asks for much more memory
// than the stream holds data, and a size that no text can have fails.
HRESULT ReadTextExactly(IStream& stream, ULONG size, std::u16string& text);
