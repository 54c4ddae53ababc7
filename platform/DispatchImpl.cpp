/*
 * Finds the type information for late-bound calls and carries out such calls through the table of
 * methods in an interface description. TypeInfoHolder loads the information on first need and
 * shares it between threads without a lock. InvokeMethod does not use it: it checks the call,
 * orders the arguments and passes on the error text.
 */
#include "platform/DispatchImpl.h"

#include <algorithm>

namespace {

constexpr HRESULT namedArgumentsRefused = MakeResult(0x80020007);

}  // namespace

TypeInfoHolder::~TypeInfoHolder() {
    if (ITypeInfo* info = m_info.load())
        info->Release();
}

// The locale counts only until a look-up succeeds; later calls get the kept information whatever
// they ask for.
HRESULT TypeInfoHolder::Get(LCID locale, ITypeInfo** info) {
    *info = nullptr;
    if (m_info.load() == nullptr) {
        ComPtr<ITypeLib> library;
        HRESULT result = LoadRegTypeLib(m_library, locale, library.Out());
        ComPtr<ITypeInfo> found;
        if (SUCCEEDED(result))
            result = library->GetTypeInfoOfGuid(m_iid, found.Out());
        if (FAILED(result))
            return result;
        // Another thread may have found it meanwhile; the first one stays.
        ITypeInfo* none = nullptr;
        // The winner's reference passes to the holder, hence the Detach; a loser's is released
        // with found. The caller gets a reference of its own below.
        if (m_info.compare_exchange_strong(none, found.Get()))
            found.Detach();
    }
    *info = ComPtr<ITypeInfo>(m_info.load()).Detach();
    return S_OK;
}

HRESULT InvokeMethod(const InterfaceDescription& description, IUnknown* object, DISPID id, WORD flags,
                     const DISPPARAMS* arguments, VARIANT* result, _bstr_t* exception) {
    const auto& methods = description.methods;
    // Identifiers begin at 1 and the table at 0, so zero and negative ones must be refused before
    // indexing.
    const bool isKnown = id >= 1 && static_cast<std::size_t>(id) <= methods.size();
    if (!isKnown || (flags & DISPATCH_METHOD) == 0 || methods[id - 1].invoke == nullptr)
        return DISP_E_MEMBERNOTFOUND;
    if (arguments == nullptr)
        return E_POINTER;
    if (arguments->cNamedArgs != 0)
        return namedArgumentsRefused;
    // Borrowed as they are: the caller keeps its arguments.
    std::vector<VARIANT> ordered(arguments->rgvarg, arguments->rgvarg + arguments->cArgs);
    // DISPPARAMS holds the last argument first: a call with 1, 2, 3 arrives as 3, 2, 1.
    std::ranges::reverse(ordered);
    ClearThreadErrorInfo();
    const HRESULT called = methods[id - 1].invoke(object, ordered, result);
    ErrorInfo error;
    if (FAILED(called) && exception != nullptr && TakeThreadErrorInfo(error))
        *exception = error.description;
    return called;
}
