// A server library with one class, whose objects answer the observe access.
#pragma once

#include "observe/IObserveUIAccess.h"

inline constexpr CLSID CLSID_TestObserved = "1B5E7F30-6C1D-4E0A-9B53-70E4B4A7C9D2"_guid;
