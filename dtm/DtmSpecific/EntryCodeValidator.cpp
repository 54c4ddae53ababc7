/*
 * Tests the engineering value of a parameter as text; a failure fills the message with a
 * translated error, while success leaves it untouched.
 */
#include "dtm/DtmSpecific/EntryCodeValidator.h"

#include <algorithm>

#include "DeviceModel/PrimitiveParameter.h"
#include "foundation/LanguageSupport.h"

bool CEntryCodeValidator::Validate(CPrimitiveParameter& parameter, _bstr_t& message) {
    constexpr std::size_t codeLength = 3;
    const std::u16string code = parameter.GetEngineeringValue().str();
    // "007" passes; "12" and "12a" do not.
    if (code.size() == codeLength &&
        std::ranges::all_of(code, [](char16_t digit) { return digit >= u'0' && digit <= u'9'; }))
        return true;
    message = Translate(u"entry_code_validator_error");
    return false;
}
