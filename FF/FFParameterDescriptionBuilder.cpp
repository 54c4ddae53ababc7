/*
 * Adds to a parameter's XML element what depends on its type, and sorts parameters into display
 * kinds. The description goes by the class of the object, the kind by its type code, so a new type
 * may need a change in both. Parameters that are neither value array nor string leave the element
 * as it is.
 */
#include "FF/FFParameterDescriptionBuilder.h"

#include "FF/FFValueArray.h"
#include "foundation/Conversions.h"

namespace {

void DescribeArray(CFFValueArray& array, const XMLElementPtr& element) {
    // Without this, describing the same element again would add a second array beside the old one.
    if (const XMLNodePtr old = element->selectSingleNode(u"./FFValueArray"))
        element->removeChild(old);

    CXMLDocumentWriter writer(element->ownerDocument(), element);
    writer.AddElement(u"FFValueArray");
    // The array's types are those of the parameter that stands for one element, found in the
    // array's own memory.
    CPrimitiveParameter& type = array.GetMemory().GetPrimitiveParameter(array.GetElementParameterId());
    writer.SetAttribute(u"elementType", GetParameterKindName(type.GetKind()));
    writer.SetAttribute(u"valueType", GetDataTypeName(type.GetTypeCode()));
    for (std::uint16_t i = 0; i < array.GetElementCount(); ++i) {
        // What the device has, not what is being edited.
        const std::vector<std::uint8_t> bytes = array.GetValueWrapper().GetRawData(i);
        writer.AddElement(u"ArrayElement");
        writer.SetAttribute(u"index", CConversions::to_string(i));
        writer.SetAttribute(
            u"value", CConversions::to_hex_string(bytes.data(), static_cast<std::uint32_t>(bytes.size())));
        writer.SetAttribute(u"description", array.GetElementDescription(i));
        // Goes back to FFValueArray, so that the next ArrayElement becomes a sibling and not a
        // child of this one.
        writer.MoveToParent();
    }
}

}  // namespace

void CFFParameterDescriptionBuilder::AddTypeSpecificDescription(CPrimitiveParameter& parameter,
                                                                const XMLElementPtr& element) {
    // The pointer form of dynamic_cast gives null for another class, so the tests simply follow
    // one another.
    if (const auto array = dynamic_cast<CFFValueArray*>(&parameter))
        DescribeArray(*array, element);
    else if (const auto text = dynamic_cast<const CStringParameter*>(&parameter))
        element->setAttribute(u"stringLength", CConversions::to_string(text->GetDeclaredLength()));
}

std::int32_t CFFParameterDescriptionBuilder::GetTypeSpecificParameterType(CPrimitiveParameter& parameter) {
    switch (parameter.GetTypeCode()) {
        case TYPE_FF_VISIBLE_STRING:
            return PARAMETER_TEXT;
        case TYPE_FF_TIME_VALUE:
        case TYPE_FF_DATE_AND_TIME:
        case TYPE_FF_DURATION:
            return PARAMETER_DATE_OR_TIME;
        case TYPE_FF_VALUE_ARRAY:
            return PARAMETER_VALUE_ARRAY;
        default:
            return PARAMETER_OTHER;
    }
}
