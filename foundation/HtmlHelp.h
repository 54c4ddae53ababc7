#pragma once

#include "platform/HtmlHelp.h"

// Shows the topic of an HTML help file. Returns the viewer's window, or null when nothing was shown.
inline HWND ShowHtmlHelp(const _bstr_t& file, DWORD contextId) {
    return HtmlHelpW(nullptr, file, HH_HELP_CONTEXT, contextId);
}
