#include "frame/ServerLibrary.h"

#include "platform/ComError.h"

ServerLibrary::ServerLibrary(const _bstr_t& path) : m_module(LoadLibraryW(path)) {
    if (m_module == nullptr)
        throw _com_error(E_FAIL, path + u" cannot be loaded");
}

HRESULT ServerLibrary::Call(const char* entryPoint) const {
    const auto function = reinterpret_cast<HRESULT (*)()>(GetProcAddress(m_module, entryPoint));
    if (function == nullptr)
        throw _com_error(E_NOTIMPL, u"The library has no " + _bstr_t::FromUtf8(entryPoint));
    const HRESULT result = function();
    ThrowIfFailed(result);
    return result;
}
