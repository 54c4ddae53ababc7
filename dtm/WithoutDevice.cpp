// What needs a device model is refused until there is one.
#include "dtm/DTMCoreImpl.h"

struct CActuator {};

CDTMCoreImpl::CDTMCoreImpl() = default;
CDTMCoreImpl::~CDTMCoreImpl() = default;

#define UNNAMED_PARAMETER(type, name) type
#define REFUSE(method, ...)                                                     \
    HRESULT CDTMCoreImpl::_##method(COM_LIST(UNNAMED_PARAMETER, __VA_ARGS__)) { \
        return E_NOTIMPL;                                                       \
    }

IDtmOnlineParameter_METHODS(REFUSE);
IDtmDocumentation_METHODS(REFUSE);
IObserveUIAccess_METHODS(REFUSE);
IParameterAccess_METHODS(REFUSE);
IMethodInteraction_METHODS(REFUSE);

void CDTMCoreImpl::Callback_GetItem(const _bstr_t& name, _variant_t& value) {
    CDTMBase::Callback_GetItem(name, value);
}
bool CDTMCoreImpl::Callback_SetItem(const _bstr_t& name, const _variant_t& value) {
    return CDTMBase::Callback_SetItem(name, value);
}
void CDTMCoreImpl::Callback_GetParameterDocument(CDTMParameterDocumentImpl&) {}
bool CDTMCoreImpl::Callback_SetCommunication() {
    return CDTMBase::Callback_SetCommunication();
}
bool CDTMCoreImpl::Callback_PrepareToReleaseCommunication(bool& signalsLater) {
    return CDTMBase::Callback_PrepareToReleaseCommunication(signalsLater);
}
bool CDTMCoreImpl::Callback_ReleaseCommunication() {
    return CDTMBase::Callback_ReleaseCommunication();
}
bool CDTMCoreImpl::Callback_PrepareToRelease() {
    return CDTMBase::Callback_PrepareToRelease();
}
void CDTMCoreImpl::OnStateChanged(DTMState, DTMState, const _bstr_t&) {}
void CDTMCoreImpl::Synchronize(std::int32_t) {}
void CDTMCoreImpl::ExecuteTransfer(CommandRequest&) {}
void CDTMCoreImpl::ExecuteEditSession(CommandRequest&) {}
void CDTMCoreImpl::ExecutePrint(CommandRequest&) {}
void CDTMCoreImpl::ExecuteMethod(CommandRequest&) {}
void CDTMCoreImpl::ExecuteApplyOnlineEdits(CommandRequest&) {}
