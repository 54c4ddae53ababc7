// BSTR memory and the one text type of the system.
#pragma once

#include <iosfwd>
#include <utility>

#include "platform/Types.h"

// Length-prefixed texts as they cross COM boundaries. Every one of these accepts null.
BSTR SysAllocStringLen(const OLECHAR* text, UINT length);
BSTR SysAllocString(const OLECHAR* text);
UINT SysStringLen(BSTR text);
void SysFreeString(BSTR text);

// A text by value. Null and empty are the same text.
class _bstr_t {
public:
    static constexpr std::size_t npos = std::u16string::npos;

    _bstr_t() = default;
    _bstr_t(const OLECHAR* text) : m_text(text != nullptr ? text : u"") {}
    _bstr_t(std::u16string text) : m_text(std::move(text)) {}
    _bstr_t(std::u16string_view text) : m_text(text) {}

    // The whole BSTR, NUL characters inside included; the BSTR stays the caller's.
    static _bstr_t FromBSTR(BSTR text) {
        return text != nullptr ? _bstr_t(std::u16string_view(text, SysStringLen(text))) : _bstr_t();
    }
    // Takes over a BSTR that a COM call returned, and frees it.
    static _bstr_t Adopt(BSTR text);
    static _bstr_t FromUtf8(std::string_view text);
    std::string ToUtf8() const;

    // A new BSTR that the receiver frees; for [out] arguments.
    BSTR Copy() const { return SysAllocStringLen(m_text.data(), static_cast<UINT>(m_text.size())); }

    const std::u16string& str() const { return m_text; }
    const OLECHAR* c_str() const { return m_text.c_str(); }
    std::size_t length() const { return m_text.size(); }
    bool empty() const { return m_text.empty(); }
    OLECHAR operator[](std::size_t index) const { return m_text[index]; }
    operator std::u16string_view() const { return m_text; }

    _bstr_t& operator+=(std::u16string_view text) {
        m_text += text;
        return *this;
    }
    friend _bstr_t operator+(const _bstr_t& a, const _bstr_t& b) { return _bstr_t(a.m_text + b.m_text); }
    friend _bstr_t operator+(const _bstr_t& a, const OLECHAR* b) { return _bstr_t(a.m_text + b); }
    friend _bstr_t operator+(const OLECHAR* a, const _bstr_t& b) { return _bstr_t(a + b.m_text); }
    friend bool operator==(const _bstr_t& a, const _bstr_t& b) { return a.m_text == b.m_text; }
    friend bool operator==(const _bstr_t& a, const OLECHAR* b) { return a.m_text == b; }
    friend auto operator<=>(const _bstr_t& a, const _bstr_t& b) { return a.m_text <=> b.m_text; }

private:
    std::u16string m_text;
};

// Prints a text in test failures and on consoles.
std::ostream& operator<<(std::ostream& stream, const _bstr_t& text);
