/*
 * Describes IObserveUIAccess by its macro, apart from the header that others include.
 */
#include "observe/IObserveUIAccess.h"

#include "platform/InterfaceDescription.h"

COM_DESCRIBE_INTERFACE(IObserveUIAccess)
