// Tells the frame and the open user controls when the connection to the device changes.
#pragma once

#include <vector>

#include "fdt/IContainerServices.h"
#include "fdt/IDTMStatus.h"
#include "fdt/IModelServices.h"
#include "fdt/StateTracker.h"
#include "foundation/Exception.h"

class COnlineStateObserver : public IStateObserver {
public:
    COnlineStateObserver(CStateTracker& tracker, IContainerServices& container, IDTMStatus& status,
                         IUINotification& userControls)
        : m_tracker(tracker), m_container(container), m_status(status), m_userControls(userControls) {}

    void Initialize();
    void Unregister();
    void OnStateChanged(DTMState previous, DTMState current, const _bstr_t& reason) override;

private:
    void UseIDtmEvents(DTMState previous, DTMState current);
    void UseIDtmEvents2(DTMState previous, DTMState current, const _bstr_t& reason);
    // A frame without the interface counts as a failure. The content is only made for one that has it.
    template <class I, class Parameter, class Content>
    void TellFrame(const CLocation& here, HRESULT (I::*method)(BSTR, Parameter), const Content& makeContent);
    static _bstr_t GetFdtStateName(DTMState state);
    _bstr_t MakeTransitionDocument(DTMState previous, DTMState current, const _bstr_t& reason);

    CStateTracker& m_tracker;
    IContainerServices& m_container;
    IDTMStatus& m_status;
    IUINotification& m_userControls;
    std::vector<std::uint32_t> m_cookies;
};
