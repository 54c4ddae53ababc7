// How an observe user interface reads the parameters that it shows. The DTM object answers the interface; the
// type library that describes it to late-bound clients belongs to the observe library.
#pragma once

#include "platform/TypeLibrary.h"

inline constexpr TypeLibraryId LIBID_WexmoorLib{"5B728B2D-5152-4C77-8925-FA421F3E46CF"_guid, 1, 0};

#define IObserveUIAccess_METHODS(METHOD) METHOD(GetObserveParameters, (BSTR*, parameters))
COM_INTERFACE(IObserveUIAccess, IDispatch, "E8647FB8-7ACD-4BAB-AB1D-3D625A3C2BE0", IObserveUIAccess_METHODS)
