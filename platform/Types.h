// The basic types and results that cross every COM boundary. All widths are fixed.
#pragma once

#include <compare>
#include <cstddef>
#include <cstdint>
#include <string>
#include <string_view>

using OLECHAR = char16_t;
using BSTR = OLECHAR*;
using HRESULT = std::int32_t;
using LONG = std::int32_t;
using ULONG = std::uint32_t;
using DWORD = std::uint32_t;
using WORD = std::uint16_t;
using BYTE = std::uint8_t;
using UINT = std::uint32_t;
using LCID = std::uint32_t;
using DISPID = std::int32_t;
using VARIANT_BOOL = std::int16_t;
using VARTYPE = std::uint16_t;

// All 16 bits are set, so the bitwise complement of true is false. Test against VARIANT_FALSE
// rather than 1.
inline constexpr VARIANT_BOOL VARIANT_TRUE = -1;
inline constexpr VARIANT_BOOL VARIANT_FALSE = 0;

// Takes the code as unsigned bits because a literal such as 0x80004005 does not fit a signed
// 32-bit number; the cast turns it into -2147467259.
constexpr HRESULT MakeResult(std::uint32_t bits) {
    return static_cast<HRESULT>(bits);
}

inline constexpr HRESULT S_OK = 0;
// Also a success, so SUCCEEDED does not tell it from S_OK; code that cares must compare.
inline constexpr HRESULT S_FALSE = 1;
inline constexpr HRESULT E_NOTIMPL = MakeResult(0x80004001);
inline constexpr HRESULT E_NOINTERFACE = MakeResult(0x80004002);
inline constexpr HRESULT E_POINTER = MakeResult(0x80004003);
inline constexpr HRESULT E_ABORT = MakeResult(0x80004004);
inline constexpr HRESULT E_FAIL = MakeResult(0x80004005);
inline constexpr HRESULT E_UNEXPECTED = MakeResult(0x8000FFFF);
inline constexpr HRESULT E_ACCESSDENIED = MakeResult(0x80070005);
inline constexpr HRESULT E_OUTOFMEMORY = MakeResult(0x8007000E);
inline constexpr HRESULT E_INVALIDARG = MakeResult(0x80070057);
inline constexpr HRESULT RPC_E_CHANGED_MODE = MakeResult(0x80010106);
inline constexpr HRESULT RPC_E_DISCONNECTED = MakeResult(0x80010108);
// Despite the S in its name the top bit is set, so FAILED is true for it.
inline constexpr HRESULT RPC_S_CALLPENDING = MakeResult(0x80010115);
inline constexpr HRESULT CO_E_NOTINITIALIZED = MakeResult(0x800401F0);
inline constexpr HRESULT CO_E_CLASSSTRING = MakeResult(0x800401F3);
inline constexpr HRESULT CLASS_E_NOAGGREGATION = MakeResult(0x80040110);
inline constexpr HRESULT CLASS_E_CLASSNOTAVAILABLE = MakeResult(0x80040111);
inline constexpr HRESULT REGDB_E_CLASSNOTREG = MakeResult(0x80040154);
inline constexpr HRESULT DISP_E_MEMBERNOTFOUND = MakeResult(0x80020003);
inline constexpr HRESULT DISP_E_TYPEMISMATCH = MakeResult(0x80020005);
inline constexpr HRESULT DISP_E_UNKNOWNNAME = MakeResult(0x80020006);
inline constexpr HRESULT DISP_E_BADVARTYPE = MakeResult(0x80020008);
inline constexpr HRESULT DISP_E_OVERFLOW = MakeResult(0x8002000A);
inline constexpr HRESULT DISP_E_BADINDEX = MakeResult(0x8002000B);
inline constexpr HRESULT DISP_E_BADPARAMCOUNT = MakeResult(0x8002000E);
inline constexpr HRESULT TYPE_E_LIBNOTREGISTERED = MakeResult(0x8002801D);
inline constexpr HRESULT TYPE_E_CANTLOADLIBRARY = MakeResult(0x80029C4A);
inline constexpr HRESULT TYPE_E_ELEMENTNOTFOUND = MakeResult(0x8002802B);

// The top bit marks a failure and is the sign of the signed type, so the sign alone decides.
constexpr bool SUCCEEDED(HRESULT result) {
    return result >= 0;
}
constexpr bool FAILED(HRESULT result) {
    return result < 0;
}

// The fields start as zero, so a GUID that was not filled in equals GUID_NULL.
struct GUID {
    std::uint32_t Data1 = 0;
    std::uint16_t Data2 = 0;
    std::uint16_t Data3 = 0;
    std::uint8_t Data4[8] = {};

    friend constexpr bool operator==(const GUID&, const GUID&) = default;
    // Compares field by field in the order of declaration, which lets a GUID be a key in ordered
    // containers.
    friend constexpr auto operator<=>(const GUID&, const GUID&) = default;
};
using IID = GUID;
using CLSID = GUID;

inline constexpr GUID GUID_NULL{};

// Builds a GUID at compile time from "036D1487-387B-11D4-86E1-00E0987270B9"; a malformed text does not
// compile.
consteval GUID operator""_guid(const char* text, std::size_t length) {
    // 32 digits and four dashes. The function runs at compile time, where reaching a throw is an
    // error, so each check here stops the build.
    if (length != 36)
        throw "a GUID has 36 characters";
    // Accepts capital and small letters alike.
    auto digit = [&](std::size_t at) -> std::uint32_t {
        const char c = text[at];
        if (c >= '0' && c <= '9')
            return static_cast<std::uint32_t>(c - '0');
        if (c >= 'A' && c <= 'F')
            return static_cast<std::uint32_t>(c - 'A' + 10);
        if (c >= 'a' && c <= 'f')
            return static_cast<std::uint32_t>(c - 'a' + 10);
        throw "not a hexadecimal digit";
    };
    // The first digit is the highest: "1487" gives 0x1487, whatever the byte order of the machine.
    auto number = [&](std::size_t at, std::size_t digits) {
        std::uint32_t value = 0;
        for (std::size_t i = 0; i < digits; ++i)
            value = value << 4 | digit(at + i);
        return value;
    };
    // The dashes part the text into groups of 8, 4, 4, 4 and 12 digits.
    for (std::size_t dash : {8u, 13u, 18u, 23u}) {
        if (text[dash] != '-')
            throw "a dash is missing";
    }
    GUID guid;
    guid.Data1 = number(0, 8);
    guid.Data2 = static_cast<std::uint16_t>(number(9, 4));
    guid.Data3 = static_cast<std::uint16_t>(number(14, 4));
    for (std::size_t i = 0; i < 8; ++i) {
        // The first two bytes stand at 19 and 21, before the dash at 23; the other six start at 24
        // and end with the one at 34. "86E1-00E0987270B9" thus gives 86, E1, 00 and so on to B9.
        guid.Data4[i] = static_cast<std::uint8_t>(number(i < 2 ? 19 + 2 * i : 20 + 2 * i, 2));
    }
    return guid;
}
