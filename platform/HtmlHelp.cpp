/*
 * Hands help requests to one viewer shared by the whole process; GetViewer copies it under the
 * lock and the call runs outside, so a viewer may itself call SetHtmlHelpViewer.
 */
#include "platform/HtmlHelp.h"

#include <mutex>

namespace {

std::mutex viewerLock;
HtmlHelpViewer currentViewer;

HtmlHelpViewer GetViewer() {
    const std::scoped_lock guard(viewerLock);
    return currentViewer;
}

}  // namespace

void SetHtmlHelpViewer(HtmlHelpViewer viewer) {
    const std::scoped_lock guard(viewerLock);
    currentViewer = std::move(viewer);
}

HWND HtmlHelpW(HWND owner, const _bstr_t& file, UINT command, std::uintptr_t data) {
    const HtmlHelpViewer viewer = GetViewer();
    return viewer ? viewer(owner, file, command, data) : nullptr;
}
