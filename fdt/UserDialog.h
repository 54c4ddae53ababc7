// Messages and questions that the frame shows for the DTM.
#pragma once

#include "fdt/IContainerServices.h"

enum MessageType : std::int32_t {
    MESSAGE_EXCLAMATION,
    MESSAGE_INFORMATION,
    MESSAGE_QUESTION,
    MESSAGE_STOP,
};
enum MessageButtons : std::int32_t {
    BUTTONS_ABORT_RETRY_IGNORE,
    BUTTONS_OK,
    BUTTONS_OK_CANCEL,
    BUTTONS_RETRY_CANCEL,
    BUTTONS_YES_NO,
    BUTTONS_YES_NO_CANCEL,
};
// The button that a question proposes. Beware: the answers below are counted differently.
enum DefaultButton : std::int32_t {
    DEFAULT_ABORT,
    DEFAULT_RETRY,
    DEFAULT_IGNORE,
    DEFAULT_OK,
    DEFAULT_CANCEL,
    DEFAULT_YES,
    DEFAULT_NO,
};
enum PressedButton : std::int32_t {
    PRESSED_NONE,
    PRESSED_ABORT,
    PRESSED_RETRY,
    PRESSED_IGNORE,
    PRESSED_OK,
    PRESSED_CANCEL,
    PRESSED_YES,
    PRESSED_NO,
};

// The numbers are plain integers because user controls hand them through.
class CUserDialog {
public:
    explicit CUserDialog(IContainerServices& container) : m_container(container) {}

    void ShowDialog(std::int32_t messageType, const _bstr_t& title, const _bstr_t& text);
    // PRESSED_NONE also when the question could not be asked.
    std::int32_t ShowDialog(std::int32_t messageType, const _bstr_t& title, const _bstr_t& text,
                            std::int32_t buttons, std::int32_t defaultButton);

private:
    IContainerServices& m_container;
};
