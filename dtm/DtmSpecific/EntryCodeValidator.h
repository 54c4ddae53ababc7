#pragma once

#include "DeviceModel/UpdaterBase.h"

// An entry code holds three decimal digits.
class CEntryCodeValidator : public CValidatorBase {
public:
    bool Validate(CPrimitiveParameter& parameter, _bstr_t& message) override;
};
