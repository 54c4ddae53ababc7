// What the online page asks the device for beside parameters: its identity, tags, objects and views. The
// answers go to all open pages.
#pragma once

#include "platform/BStr.h"

class CFFDeviceModel;
class IFFCommunication;

class COnlineView {
public:
    explicit COnlineView(CFFDeviceModel& model) : m_model(model) {}

    // On the worker, with the expected device connected.
    void HandleSmIdentifyRequest(const _bstr_t& text);
    void HandleSmFindTagRequest(const _bstr_t& text);
    void HandleFmsStatusRequest(const _bstr_t& text);
    void HandleFmsGetOdRequest(const _bstr_t& text);
    void HandleFmsIdentifyRequest(const _bstr_t& text);
    void HandleReadViewRequest(const _bstr_t& text);
    void HandleWriteSingleArrayElementRequest(const _bstr_t& text);

private:
    IFFCommunication& GetDevice();

    CFFDeviceModel& m_model;
};
