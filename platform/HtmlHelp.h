// The viewer for HTML help files. None is built in: help opens nothing until a viewer is set.
#pragma once

#include <functional>

#include "platform/Messages.h"

inline constexpr UINT HH_HELP_CONTEXT = 15;

// Returns the window of the viewer, or null when nothing was shown. The owner null is the desktop.
using HtmlHelpViewer =
    std::function<HWND(HWND owner, const _bstr_t& file, UINT command, std::uintptr_t data)>;

void SetHtmlHelpViewer(HtmlHelpViewer viewer);
HWND HtmlHelpW(HWND owner, const _bstr_t& file, UINT command, std::uintptr_t data);
