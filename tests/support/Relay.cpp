/*
 * Implements the test object's reference counting, its late-bound calls and its exchange of a kept
 * object.
 */
#include "tests/support/Relay.h"

#include <algorithm>

#include "platform/InterfaceDescription.h"

COM_DESCRIBE_INTERFACE(IRelay)

ComPtr<IRelay> Relay::Create(Visitor visitor, std::function<void()> atEnd) {
    return ComPtr<IRelay>::Attach(new Relay(std::move(visitor), std::move(atEnd)));
}

HRESULT Relay::QueryInterface(const IID& iid, void** object) {
    if (iid != IUnknown::iid && iid != IDispatch::iid && iid != IRelay::iid) {
        *object = nullptr;
        return E_NOINTERFACE;
    }
    AddRef();
    *object = static_cast<IRelay*>(this);
    return S_OK;
}

ULONG Relay::Release() {
    const ULONG left = --m_references;
    if (left != 0)
        return left;
    // Runs while the object is still whole, since the delete comes after it.
    if (m_atEnd)
        m_atEnd();
    delete this;
    return 0;
}

HRESULT Relay::Invoke(DISPID id, const IID&, LCID, WORD, DISPPARAMS* arguments, VARIANT* result, _bstr_t*,
                      UINT*) {
    std::vector<VARIANT> ordered(arguments->rgvarg, arguments->rgvarg + arguments->cArgs);
    // IDispatch passes arguments last first, so Exchange arrives as kept, given and is turned
    // round here.
    std::ranges::reverse(ordered);
    // Ids count from 1: id 1 takes entry 0. An id outside the table makes at() throw.
    return DescriptionOf<IRelay>().methods.at(static_cast<std::size_t>(id - 1)).invoke(this, ordered, result);
}

HRESULT Relay::Exchange(IRelay* given, IRelay** kept) {
    *kept = m_kept.Detach();
    // The old reference has already gone to the caller, so this assignment has nothing to release.
    // The first call answers with null.
    m_kept = given;
    return S_OK;
}
