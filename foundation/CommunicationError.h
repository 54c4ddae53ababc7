// The document that reports a failed communication request.
#pragma once

#include "platform/BStr.h"

// Error code and descriptor are left out when they are empty.
_bstr_t CreateCommunicationErrorXML(std::int32_t error, const _bstr_t& tag, const _bstr_t& errorCode,
                                    const _bstr_t& descriptor, const _bstr_t& fdtNamespace);
bool ContainsCommunicationError(const _bstr_t& xml);
