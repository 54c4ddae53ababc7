#include "DeviceModel/ValuelessParameter.h"

#include "foundation/Exception.h"
#include "foundation/LanguageSupport.h"

namespace {

[[noreturn]] void RefuseOperation() {
    throw CTextException(Translate(u"DATATYPE_UNSUPPORTED_OPERATION"));
}

}  // namespace

void CValuelessParameter::SetRawValue(std::span<const std::uint8_t>) {
    RefuseOperation();
}

std::uint32_t CValuelessParameter::GetRawSize() const {
    RefuseOperation();
}

std::vector<std::uint8_t> CValuelessParameter::GetRawValue() const {
    RefuseOperation();
}

CValueWrapper& CValuelessParameter::GetValueWrapper() const {
    RefuseOperation();
}

_bstr_t CValuelessParameter::GetEngineeringValue() {
    RefuseOperation();
}

bool CValuelessParameter::SetFromEngineeringValue(const _bstr_t&, _bstr_t&) {
    RefuseOperation();
}

_bstr_t CValuelessParameter::GetUnitText() {
    RefuseOperation();
}

_bstr_t CValuelessParameter::GetHelp() const {
    RefuseOperation();
}

_bstr_t CValuelessParameter::GetLabel() const {
    RefuseOperation();
}
