// The interfaces that the loaded modules have described.
#pragma once

#include "platform/Interface.h"

// Null for an interface that nobody described.
const InterfaceDescription* FindInterface(const IID& iid);
