// The words under which FDT documents write enumerated values.
#pragma once

#include "platform/BStr.h"

_bstr_t FdtCommunicationErrorToString(std::int32_t value);
_bstr_t FdtMessageTypeToString(std::int32_t value);
_bstr_t FdtMessageButtonsToString(std::int32_t value);
// The default button of a question counts from 0 for "buttonAbort"; the answer (FdtButtonFromString) counts
// from 1, because 0 stands for no button.
_bstr_t FdtButtonToString(std::int32_t value);
_bstr_t FdtOperationPhaseToString(std::int32_t value);
_bstr_t FdtUserLevelToString(std::int32_t value);
_bstr_t FdtDataSetStateToString(std::int32_t value);
_bstr_t FdtVersionToString(std::int32_t value);
_bstr_t FdtIconKindToString(std::int32_t value);
_bstr_t FdtDocumentClassificationToString(std::int32_t value);
_bstr_t FdtCommunicationTypeToString(std::int32_t value);
_bstr_t FdtLevelOfSupportToString(std::int32_t value);
_bstr_t FdtApplicationIdToString(std::int32_t value);
_bstr_t FdtDataTypeToString(std::int32_t value);
_bstr_t FdtStatusFlagToString(std::int32_t value);

std::int32_t FdtOperationPhaseFromString(const _bstr_t& text);
std::int32_t FdtDataSetStateFromString(const _bstr_t& text);
std::int32_t FdtUserLevelFromString(const _bstr_t& text);
std::int32_t FdtButtonFromString(const _bstr_t& text);
std::int32_t LogLevelFromString(const _bstr_t& text);
