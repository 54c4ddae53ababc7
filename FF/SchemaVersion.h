// The version of a schema or of FDT.
#pragma once

#include <compare>

#include "platform/BStr.h"

struct SchemaVersion {
    std::int32_t Major = 0;
    std::int32_t Minor = 0;
    std::int32_t Release = 0;
    std::int32_t Build = 0;

    friend auto operator<=>(const SchemaVersion&, const SchemaVersion&) = default;
    // "1.21" is 1.2.1.0, and so is "1.2.1". A text that is no version is logged and gives 0.0.0.0.
    static SchemaVersion Parse(const _bstr_t& text);
};
