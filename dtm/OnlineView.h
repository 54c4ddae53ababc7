// What the online page asks the device for beside parameters: its identity, tags, objects and views. The
// answers go to all open pages.
#pragma once

#include "dtm/CommandRequest.h"
#include "fdt/IModelServices.h"

class CFFDeviceModel;
class IFFCommunication;

class COnlineView {
public:
    COnlineView(CFFDeviceModel& model, IUINotification& pages) : m_model(model), m_pages(pages) {}

    // On the worker, with the expected device connected. Unknown kinds are ignored.
    void HandleRequest(std::int32_t kind, const _bstr_t& text);
    // Ends the wait of the page when the device cannot be asked.
    void RefuseRequest(std::int32_t kind);

private:
    struct Request {
        std::int32_t kind;
        void (COnlineView::*handle)(const _bstr_t& text);
        bool isAwaited;  // a page waits for the answer, also for that of a failure
    };
    static const Request* FindRequest(std::int32_t kind);
    IFFCommunication& GetDevice();

    void HandleSmIdentifyRequest(const _bstr_t& text);
    void HandleSmFindTagRequest(const _bstr_t& text);
    void HandleFmsStatusRequest(const _bstr_t& text);
    void HandleFmsGetOdRequest(const _bstr_t& text);
    void HandleFmsIdentifyRequest(const _bstr_t& text);
    void HandleReadViewRequest(const _bstr_t& text);
    void HandleWriteSingleArrayElementRequest(const _bstr_t& text);

    CFFDeviceModel& m_model;
    IUINotification& m_pages;
};
