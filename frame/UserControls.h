// The user controls of the tool, by whose names DTMs ask for them.
#pragma once

#include "platform/Types.h"

HRESULT RegisterUserControls();
