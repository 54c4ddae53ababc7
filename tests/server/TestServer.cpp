/*
 * Serves one COM class from a library: DllGetClassObject passes the requested class id on with the
 * table of served classes, whose factory stands for CTestObserved.
 */
#include "tests/server/TestServer.h"

#include "platform/ComObject.h"
#include "platform/DispatchImpl.h"

namespace {

class CTestObserved : public ComObjectRoot, public DispatchImpl<IObserveUIAccess, LIBID_WexmoorLib> {
public:
    using Interfaces = InterfaceMap<IObserveUIAccess, AnsweredBy<IDispatch, IObserveUIAccess>>;

    // By the rules of COM the caller owns the returned string and frees it.
    HRESULT GetObserveParameters(BSTR* parameters) override {
        *parameters = SysAllocString(u"<ObserveUIParams/>");
        return S_OK;
    }
};

ClassFactory<CTestObserved> factory;
const ServedClass servedClasses[] = {{CLSID_TestObserved, factory}};

}  // namespace

#pragma GCC visibility push(default)
extern "C" {

// C linkage and default visibility let a loader find both functions by their plain names.
HRESULT DllCanUnloadNow() {
    return CanUnloadModule();
}

HRESULT DllGetClassObject(const CLSID& clsid, const IID& iid, void** object) {
    return GetServedClassObject(servedClasses, clsid, iid, object);
}
}
#pragma GCC visibility pop
