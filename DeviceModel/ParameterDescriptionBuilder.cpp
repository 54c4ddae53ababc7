#include "DeviceModel/ParameterDescriptionBuilder.h"

#include <algorithm>

#include "DeviceModel/ImageParameter.h"
#include "foundation/CatchLadder.h"
#include "foundation/Conversions.h"
#include "foundation/LanguageSupport.h"

namespace {

const OLECHAR* GetHandlingName(std::int32_t handling) {
    switch (handling) {
        case HANDLING_READ:
            return u"ParameterHandlingRead";
        case HANDLING_WRITE:
            return u"ParameterHandlingWrite";
        case HANDLING_READ_WRITE:
            return u"ParameterHandlingBoth";
        default:
            return u"ParameterHandlingNone";
    }
}

const OLECHAR* GetBitStatusName(std::int32_t status) {
    static constexpr const OLECHAR* NAMES[] = {u"ok",
                                               u"warning",
                                               u"error",
                                               u"normal",
                                               u"maintenance_required",
                                               u"out_of_specification",
                                               u"function_check",
                                               u"failure"};
    return status > 0 && status < std::ssize(NAMES) ? NAMES[status] : NAMES[0];
}

void DescribeNumber(const CNumericParameter& parameter, CXMLDocumentWriter& writer) {
    const _bstr_t minimum = parameter.GetMinimumText();
    const _bstr_t maximum = parameter.GetMaximumText();
    writer.SetAttribute(u"min", minimum);
    writer.SetAttribute(u"max", maximum);

    const _bstr_t& displayFormat = parameter.GetDisplayFormat();
    const _bstr_t& editFormat = parameter.GetEditFormat().empty() ? displayFormat : parameter.GetEditFormat();
    if (!editFormat.empty())
        writer.SetAttribute(u"editFormat", editFormat);

    // An integer may be shown with decimal places, too.
    const DataType type = parameter.GetTypeCode();
    const bool hasDecimals = type == TYPE_FLOAT || type == TYPE_DOUBLE ||
                             displayFormat.str().find(u'f') != std::u16string_view::npos;
    writer.AddElement(u"Validator");
    writer.SetAttribute(u"type", hasDecimals ? u"numericRange_double" : u"numericRange");
    writer.SetAttribute(u"min", minimum);
    writer.SetAttribute(u"max", maximum);
    writer.MoveToParent();
}

void DescribeChoices(const CEnumParameter& parameter, CXMLDocumentWriter& writer) {
    writer.AddElement(u"ChoiceCollection");
    for (const CPossibleEnumValue& entry : parameter.GetEntries()) {
        writer.AddElement(u"Choice");
        writer.SetAttribute(u"caption", TranslateOptional(entry.labelKey));
        writer.SetAttribute(u"tag", CConversions::to_string(entry.value));
        writer.MoveToParent();
    }
    writer.SetAttribute(u"selectedIndex", CConversions::to_string(parameter.GetCurrentIndex()));
    writer.MoveToParent();
}

void DescribeBits(const CBitEnumParameter& parameter, CXMLDocumentWriter& writer) {
    const std::vector<CPossibleEnumValue>& entries = parameter.GetEntries();
    writer.AddElement(u"BitEnumeratorList");
    for (const CPossibleEnumValue& entry : entries) {
        // A repeated value has the texts and the status of its first entry.
        const CPossibleEnumValue& first =
            *std::ranges::find(entries, entry.value, &CPossibleEnumValue::value);
        writer.AddElement(u"BitEnumerator");
        writer.SetAttribute(u"label", TranslateOptional(first.labelKey));
        writer.SetAttribute(u"value", CConversions::to_string(entry.value));
        writer.SetAttribute(u"tooltip", TranslateOptional(first.helpKey));
        writer.SetAttribute(u"status", GetBitStatusName(first.status));
        writer.MoveToParent();
    }
    writer.MoveToParent();
}

void DescribeString(const CStringParameter& parameter, CXMLDocumentWriter& writer) {
    // Octets are edited as two digits each.
    const std::uint32_t charactersEach = parameter.GetTypeCode() == TYPE_OCTET_STRING ? 2 : 1;
    writer.SetAttribute(u"stringLength",
                        CConversions::to_string(charactersEach * parameter.GetDeclaredLength()));
}

void DescribeImage(const CImageParameter& parameter, bool isOnline, CXMLDocumentWriter& writer) {
    writer.SetAttribute(u"tag", CConversions::to_string(parameter.GetId()));
    writer.SetAttribute(u"imagePath", TranslatePath(parameter.GetImagePath()));
    if (isOnline && !parameter.GetSources().empty())
        writer.SetAttribute(u"refreshing", u"1");
}

}  // namespace

const OLECHAR* GetParameterKindName(std::int32_t kind) {
    static constexpr const OLECHAR* UNSPECIFIED = u"EUnspecifiedParameterType";
    static constexpr const OLECHAR* NAMES[] = {UNSPECIFIED,       u"EPrimitive",       u"EReferenceArray",
                                               u"EValueStruct",   u"EReferenceStruct", UNSPECIFIED,
                                               u"EImageParameter"};
    return kind > 0 && kind < std::ssize(NAMES) ? NAMES[kind] : UNSPECIFIED;
}

CParameterState GetParameterState(IVirtualMemory& dataSet, CParameterBase& parameter,
                                  std::uint32_t valueAgeLimit) {
    CAutoLock lock(&dataSet.GetLock());
    CParameterState state;
    const auto primitive = dynamic_cast<CPrimitiveParameter*>(&parameter);
    if (primitive == nullptr)
        return state;
    const std::int32_t handling = primitive->GetHandling();
    // Nobody reads these.
    const bool hasNoValue = (handling == HANDLING_WRITE && primitive->IsVisible()) ||
                            (handling == HANDLING_NONE && primitive->GetSources().empty());
    state.isAvailable = !dataSet.IsOnline() || hasNoValue || primitive->IsKnown(valueAgeLimit);
    if (primitive->IsVisible()) {
        const auto number = dynamic_cast<CNumericParameter*>(primitive);
        state.hasSemanticError = number != nullptr ? !number->CheckValue(state.semanticError)
                                                   : !primitive->Validate(state.semanticError);
        state.differs = !primitive->GetValueWrapper().EqualsWorkingCopy();
    }
    return state;
}

void CParameterDescriptionBuilder::GetParameterDescription(IVirtualMemory& dataSet, std::uint32_t id,
                                                           bool enabled, CXMLDocumentWriter& writer) {
    const CLocation here("CParameterDescriptionBuilder::GetParameterDescription");
    writer.AddElement(u"ControlData");
    // A writer of its own: a failure may leave it at any depth.
    CXMLDocumentWriter control(writer.GetDocument(), writer.GetCurrentElement());
    const CBaseException failure = CatchFailure(here, [&] {
        CAutoLock lock(&dataSet.GetLock());
        if (CParameterBase* const parameter = dataSet.GetParameter(id))
            DescribeParameter(dataSet, *parameter, enabled, control);
    });
    if (failure.IsSet()) {
        LogException(failure, here);
        // Whatever was written before is no value to rely on.
        GiveBack(here, [&] { writer.SetAttribute(u"available", u"0"); });
    }
    writer.MoveToParent();
}

_bstr_t CParameterDescriptionBuilder::GetParameterDescription(IVirtualMemory& dataSet, std::uint32_t id,
                                                              std::int32_t& parameterType) {
    parameterType = GetParameterType(dataSet.FindParameter(id));
    CXMLDocumentWriter writer;
    GetParameterDescription(dataSet, id, true, writer);
    return writer.GetXML();
}

std::int32_t CParameterDescriptionBuilder::GetParameterType(CParameterBase* parameter) {
    if (parameter == nullptr)
        return PARAMETER_UNSPECIFIED;
    const auto primitive = dynamic_cast<CPrimitiveParameter*>(parameter);
    if (primitive == nullptr)
        return parameter->GetKind() > KIND_COLLECTION ? PARAMETER_OTHER : PARAMETER_UNSPECIFIED;
    const ParameterType type = GetDataTypeInfo(primitive->GetTypeCode()).parameterType;
    return type != PARAMETER_OTHER ? std::int32_t{type} : GetTypeSpecificParameterType(*primitive);
}

void CParameterDescriptionBuilder::DescribeParameter(IVirtualMemory& dataSet, CParameterBase& parameter,
                                                     bool enabled, CXMLDocumentWriter& writer) {
    const auto primitive = dynamic_cast<CPrimitiveParameter*>(&parameter);
    if (primitive != nullptr)
        DescribePrimitive(*primitive, dataSet.IsOnline(), writer);
    else if (const auto image = dynamic_cast<const CImageParameter*>(&parameter))
        DescribeImage(*image, dataSet.IsOnline(), writer);

    if (!enabled)
        writer.SetAttribute(u"enabled", u"0");
    const CParameterState state = GetParameterState(dataSet, parameter, dataSet.GetValueAgeLimit());
    writer.SetAttribute(u"available", CConversions::to_string(state.isAvailable));
    if (state.hasSemanticError)
        writer.SetAttribute(u"semanticError", state.semanticError);
    if (primitive != nullptr && primitive->GetHandling() == HANDLING_WRITE)
        writer.SetAttribute(u"value", u"");
    if (!parameter.IsDeviceParameter())
        writer.SetAttribute(u"isDeviceParameter", u"0");
    writer.SetAttribute(u"isUserPasswordParameter",
                        CConversions::to_string(parameter.IsUserPasswordParameter()));
}

void CParameterDescriptionBuilder::DescribePrimitive(CPrimitiveParameter& parameter, bool isOnline,
                                                     CXMLDocumentWriter& writer) {
    const _bstr_t id = CConversions::to_string(parameter.GetId());
    writer.SetAttribute(u"tag", id);
    writer.SetAttribute(u"parameterID", id);
    writer.SetAttribute(u"name", parameter.GetName());
    writer.SetAttribute(u"label", TranslateOptional(parameter.GetLabel()));
    writer.SetAttribute(u"value", parameter.GetEngineeringValue());
    writer.SetAttribute(u"unit", parameter.GetUnitText());
    if (!parameter.GetHelp().empty())
        writer.SetAttribute(u"tooltip", Translate(parameter.GetHelp()));
    writer.SetAttribute(u"modified",
                        CConversions::to_string(!parameter.GetValueWrapper().EqualsWorkingCopy()));

    if (isOnline && parameter.IsRefreshing())
        writer.SetAttribute(u"refreshing", u"1");
    _bstr_t message;
    if (!parameter.Validate(message) && !message.empty())
        writer.SetAttribute(u"semanticError", message);
    writer.SetAttribute(u"handling", GetHandlingName(parameter.GetHandling()));
    if (parameter.GetHandling() == HANDLING_READ)
        writer.SetAttribute(u"enabled", u"0");
    // Invisible parameters are left out of the layouts, not hidden here.
    writer.SetAttribute(u"visible", u"1");
    writer.SetAttribute(u"valueType", GetDataTypeName(parameter.GetTypeCode()));
    if (parameter.HasOpenBreakoutSetting())
        writer.SetAttribute(u"openBreakoutSetting", u"1");
    DescribeType(parameter, writer);
}

void CParameterDescriptionBuilder::DescribeType(CPrimitiveParameter& parameter, CXMLDocumentWriter& writer) {
    const ParameterType type = GetDataTypeInfo(parameter.GetTypeCode()).parameterType;
    if (const auto number = dynamic_cast<const CNumericParameter*>(&parameter))
        DescribeNumber(*number, writer);
    else if (const auto choices = dynamic_cast<const CEnumParameter*>(&parameter))
        DescribeChoices(*choices, writer);
    else if (const auto bits = dynamic_cast<const CBitEnumParameter*>(&parameter))
        DescribeBits(*bits, writer);
    else if (const auto text = dynamic_cast<const CStringParameter*>(&parameter);
             type == PARAMETER_TEXT && text)
        DescribeString(*text, writer);
    else if (type == PARAMETER_OTHER)
        AddTypeSpecificDescription(parameter, writer.GetCurrentElement());
}
