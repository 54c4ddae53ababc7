// What a frame hands to its DTMs: one object with the container and all the optional interfaces. Whatever a
// DTM asks or tells through any of them arrives at one place.
#pragma once

#include <functional>
#include <set>

#include "fdt/FdtInterfaces.h"
#include "platform/ComObject.h"
#include "platform/DispatchImpl.h"

// One call, and the answer that it will get. A method uses what belongs to its result.
struct FrameCall {
    _bstr_t method;  // such as "IFdtContainer::LockDataSet"
    std::vector<_bstr_t> arguments;

    HRESULT result = S_OK;
    VARIANT_BOOL accepted = VARIANT_TRUE;
    _bstr_t text;
    ComPtr<IUnknown> object;

    void Add(BSTR text) { arguments.push_back(_bstr_t::FromBSTR(text)); }
    void Add(VARIANT_BOOL flag) { arguments.push_back(flag == VARIANT_FALSE ? u"no" : u"yes"); }
    void Add(std::int32_t number) { arguments.push_back(_bstr_t::FromUtf8(std::to_string(number))); }
    template <class Out>
    void Add(Out*) {}

    template <class In>
    void Answer(In) const {}
    void Answer(VARIANT_BOOL* flag) const { *flag = accepted; }
    void Answer(BSTR* out) const { *out = text.Copy(); }
    void Answer(IUnknown** out) const { *out = ComPtr<IUnknown>(object).Detach(); }
};

#define FRAME_METHOD(method, ...)                                                                    \
    HRESULT method(COM_LIST(COM_PARAMETER, __VA_ARGS__)) override {                                  \
        return this->Handle(u"::" #method __VA_OPT__(, ) COM_LIST(COM_PARAMETER_NAME, __VA_ARGS__)); \
    }

// Two of the interfaces have a method in common, so each gets a class of its own.
template <class I>
class FrameInterface : public DispatchImpl<I, LIBID_Fdt100> {
protected:
    virtual void OnCall(FrameCall& call) = 0;

    template <class... Arguments>
    HRESULT Handle(const OLECHAR* method, Arguments... arguments) {
        FrameCall call;
        call.method = DescriptionOf<I>().name + _bstr_t(method);
        (call.Add(arguments), ...);
        OnCall(call);
        (call.Answer(arguments), ...);
        return call.result;
    }
};

#define FRAME_INTERFACE(Name)                   \
    struct Frame##Name : FrameInterface<Name> { \
        Name##_METHODS(FRAME_METHOD)            \
    };
FRAME_INTERFACE(IFdtContainer)
FRAME_INTERFACE(IDtmEvents)
FRAME_INTERFACE(IDtmEvents2)
FRAME_INTERFACE(IDtmAuditTrailEvents)
FRAME_INTERFACE(IFdtActiveX)
FRAME_INTERFACE(IFdtDialog)
FRAME_INTERFACE(IFdtTopology)
FRAME_INTERFACE(IScanResponseEvents)
FRAME_INTERFACE(IExplorerViewEvents)
#undef FRAME_INTERFACE
#undef FRAME_METHOD

class CFrameContainer : public ComObjectRoot,
                        public FrameIFdtContainer,
                        public FrameIDtmEvents,
                        public FrameIDtmEvents2,
                        public FrameIDtmAuditTrailEvents,
                        public FrameIFdtActiveX,
                        public FrameIFdtDialog,
                        public FrameIFdtTopology,
                        public FrameIScanResponseEvents,
                        public FrameIExplorerViewEvents {
    // An interface that frames may lack.
    template <class I>
    struct Optional {
        static constexpr IID iid = I::iid;
        static void* Cast(CFrameContainer& container) {
            return container.m_missing.contains(iid) ? nullptr : static_cast<I*>(&container);
        }
    };

public:
    using Interfaces = InterfaceMap<IFdtContainer, AnsweredBy<IDispatch, IFdtContainer>, Optional<IDtmEvents>,
                                    Optional<IDtmEvents2>, Optional<IDtmAuditTrailEvents>,
                                    Optional<IFdtActiveX>, Optional<IFdtDialog>, Optional<IFdtTopology>,
                                    Optional<IScanResponseEvents>, Optional<IExplorerViewEvents>>;
    using Handler = std::function<void(FrameCall& call)>;

    // DTMs may hold the container longer than the frame lives. Without a handler every call fails.
    void SetHandler(Handler handler) { m_handler = std::move(handler); }
    template <class I>
    void SetOffered(bool isOffered) {
        isOffered ? void(m_missing.erase(I::iid)) : void(m_missing.insert(I::iid));
    }

private:
    void OnCall(FrameCall& call) override {
        if (m_handler)
            m_handler(call);
        else
            call.result = E_FAIL;
    }

    Handler m_handler;
    std::set<IID> m_missing;
};
