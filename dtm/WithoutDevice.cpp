// What needs a device model is refused until there is one.
#include "dtm/DTMCoreImpl.h"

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

void CDTMCoreImpl::Synchronize(std::int32_t) {}
void CDTMCoreImpl::ExecuteTransfer(CommandRequest&) {}
void CDTMCoreImpl::ExecutePrint(CommandRequest&) {}
void CDTMCoreImpl::ExecuteMethod(CommandRequest&) {}
