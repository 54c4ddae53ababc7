// What needs a device model is refused until there is one.
#include "dtm/DTMCoreImpl.h"

#define UNNAMED_PARAMETER(type, name) type
#define REFUSE(method, ...)                                                     \
    HRESULT CDTMCoreImpl::_##method(COM_LIST(UNNAMED_PARAMETER, __VA_ARGS__)) { \
        return E_NOTIMPL;                                                       \
    }

IParameterAccess_METHODS(REFUSE);
IMethodInteraction_METHODS(REFUSE);
