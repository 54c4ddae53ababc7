// What of a document may reach the log or the details of an error. The device's values stay out of both: one
// of them is the code that lets people operate the valve. No document gets there by another way.
#pragma once

#include "foundation/Logger.h"

// The elements, and of the attributes' values those that say what the document is about.
_bstr_t OutlineDocument(const _bstr_t& document);
// Only for a level that is written is the outline made.
void LogDocument(std::int32_t level, const _bstr_t& context, const _bstr_t& location, const _bstr_t& message,
                 const _bstr_t& document);
