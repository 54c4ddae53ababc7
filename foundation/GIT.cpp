#include "foundation/GIT.h"

#include "foundation/Exception.h"

DWORD CGIT::RegisterInterface(IUnknown* object, const IID& iid) {
    DWORD cookie = 0;
    if (FAILED(m_table->RegisterInterfaceInGlobal(object, iid, &cookie)))
        throw CBaseException(CLocation("CGIT::RegisterInterface"), ERROR_INTERFACE_CANNOT_BE_REGISTERED);
    return cookie;
}

IUnknown* CGIT::GetInterfaceFromGlobal(DWORD cookie, const IID& iid) {
    if (cookie == 0)
        return nullptr;
    ComPtr<IUnknown> found;
    const HRESULT result = m_table->GetInterfaceFromGlobal(cookie, iid, found.OutVoid());
    return SUCCEEDED(result) ? found.Detach() : nullptr;
}

void CGIT::RevokeInterface(DWORD cookie) {
    if (cookie != 0)
        m_table->RevokeInterfaceFromGlobal(cookie);
}
