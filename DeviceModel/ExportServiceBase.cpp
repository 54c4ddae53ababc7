/*
 * Writes the registered parameters into an FDT parameter document as DTM variables, and takes
 * writable variables from such a document back into parameters. Writing replaces the old
 * ExportedVariables element and describes a parameter by its value, unit, ranges and access; a
 * failure there is logged and goes no further. Reading finds a parameter by its name, learns from
 * the data type table which attribute holds the value, and stops with an exception at the first
 * variable that cannot be set. Both directions hold the parameters' lock while a value is read or
 * set.
 */
#include "DeviceModel/ExportServiceBase.h"

#include <algorithm>
#include <cmath>

#include "DeviceModel/DataTypeTable.h"
#include "foundation/CatchLadder.h"
#include "foundation/Conversions.h"
#include "foundation/LanguageSupport.h"
#include "foundation/XMLUtilities.h"

namespace {

XMLElementPtr AddElement(const XMLNodePtr& parent, const _bstr_t& name) {
    // Prefixed queries such as ./fdt:StatusInformation match by namespace, so the node is created
    // in it and not merely named with the prefix.
    const XMLNodePtr element =
        parent->ownerDocument()->createNode(NODE_ELEMENT, name, u"x-schema:FDTDataTypesSchema.xml");
    return parent->appendChild(element)->asElement();
}

void AddEntry(const XMLNodePtr& parent, const _bstr_t& index, const _bstr_t& name) {
    const XMLElementPtr entry = AddElement(parent, u"fdt:EnumeratorEntry");
    entry->setAttribute(u"index", index);
    entry->setAttribute(u"name", name);
}

void RemoveExportedVariables(const XMLDocumentPtr& document) {
    for (const XMLNodePtr variables : document->selectNodes(u"//ExportedVariables"))
        CXMLUtilities::RemoveXMLElement(variables);
}

XMLElementPtr CreateVariableList(const XMLDocumentPtr& document) {
    // The root's namespace is reused so that the unprefixed element belongs to the same one as its
    // surroundings.
    const XMLNodePtr variables =
        document->createNode(NODE_ELEMENT, u"ExportedVariables", document->documentElement()->namespaceURI());
    document->selectSingleNode(u"/FDT/DtmDevice")->appendChild(variables);
    const XMLElementPtr list = AddElement(variables, u"fdt:DtmVariables");
    list->setAttribute(u"name", u"DTM Variables");
    return list;
}

void WriteUnit(const XMLElementPtr& variable, const _bstr_t& unit) {
    if (unit.empty())
        return;
    const XMLElementPtr enumerator = AddElement(AddElement(variable, u"fdt:Unit"), u"fdt:EnumeratorVariable");
    AddEntry(AddElement(enumerator, u"fdt:Variable"), u"1", unit);
}

// Other DTMs may read the variables; only what comes from outside is taken back.
void WriteStatusInformation(const XMLElementPtr& variable) {
    const XMLElementPtr status = AddElement(variable, u"fdt:StatusInformation");
    status->setAttribute(u"readAccess", u"1");
    status->setAttribute(u"writeAccess", u"0");
    AddEntry(status, u"0", {});
}

bool IsWritable(const XMLNodePtr& variable) {
    // The number of an invalid value is only there for the sake of the schema.
    if (CXMLUtilities::GetAttributeValue(variable, {}, u"statusFlag") == u"invalid")
        return false;
    // A variable without the attribute counts as writable. Those from WriteStatusInformation carry
    // 0, so reading back an own export leaves the parameters as they are.
    const XMLNodePtr access = variable->selectSingleNode(u"./fdt:StatusInformation/@writeAccess");
    return !access || CConversions::to_bool(access->text());
}

// Errors of the system itself say what is wrong in words that a user can read.
bool IsExplained(const CBaseException& error) {
    const std::uint16_t code = error.GetCode();
    return code != ERROR_STANDARD_EXCEPTION && code != ERROR_COM_EXCEPTION && code != ERROR_UNKNOWN;
}

}  // namespace

bool CExportServiceBase::AddExportedParameter(std::uint32_t id) {
    // Repeated ids are refused, and the order of registration becomes the order of the variables
    // in the document.
    if (std::ranges::find(m_parameterIds, id) != m_parameterIds.end())
        return false;
    m_parameterIds.push_back(id);
    return true;
}

void CExportServiceBase::WriteExportedVariables(const XMLDocumentPtr& document) {
    const CBaseException error = CatchFailure("CExportServiceBase::WriteExportedVariables", [&] {
        if (!document)
            return;
        const CDataSetSelection offline(m_parameters, DATA_SET_OFFLINE);
        // The old list goes before the check for registered ids, so a document loses its variables
        // even when there are no new ones to write.
        RemoveExportedVariables(document);
        if (m_parameterIds.empty())
            return;
        const XMLElementPtr list = CreateVariableList(document);
        for (const std::uint32_t id : m_parameterIds)
            WriteExportedVariable(list, RequireParameter(m_parameters.GetCurrentVirtualMemory(), id));
    });
    if (error.IsSet())
        m_services.GetDeviceModelLogger().Log(
            MODEL_LOG_ERROR, u"Error during export variables in parameter document.", error.GetDetails());
}

void CExportServiceBase::WriteExportedVariable(const XMLElementPtr& list, CParameterBase& parameter) {
    auto* primitive = dynamic_cast<CPrimitiveParameter*>(&parameter);
    if (primitive == nullptr || GetDataTypeInfo(primitive->GetTypeCode()).exportElement == nullptr)
        return;
    // Value, limits and unit belong together.
    CAutoLock lock(&m_parameters.GetLock());
    const XMLElementPtr variable = AddElement(list, u"fdt:DtmVariable");
    variable->setAttribute(u"name", parameter.GetName());
    WriteVariantData(variable, *primitive);
    WriteUnit(variable, parameter.GetUnitText());
    if (const auto* number = dynamic_cast<CNumericParameter*>(primitive))
        WriteRanges(variable, *number);
    WriteStatusInformation(variable);
}

void CExportServiceBase::WriteVariantData(const XMLElementPtr& variable, CPrimitiveParameter& parameter) {
    const CDataTypeInfo& type = GetDataTypeInfo(parameter.GetTypeCode());
    const XMLElementPtr variant = AddElement(AddElement(variable, u"fdt:Value"), u"fdt:Variant");
    variant->setAttribute(u"dataType", type.exportType);
    if (parameter.GetRawSize() > 0)
        variant->setAttribute(u"byteLength", CConversions::to_string(parameter.GetRawSize()));

    const XMLElementPtr data = AddElement(variant, type.exportElement);
    // Numbers and entry lists have a form of their own. For the remaining types the table has to
    // supply an import entry: its attribute is written here and is the one that
    // SetParameterFromVariable reads.
    if (auto* number = dynamic_cast<CNumericParameter*>(&parameter))
        WriteNumberData(variable, data, *number);
    else if (const auto* list = dynamic_cast<CEntryListParameter*>(&parameter))
        WriteEntries(data, *list);
    else
        data->setAttribute(type.import->attribute, parameter.GetPublicValue());
}

void CExportServiceBase::WriteNumberData(const XMLElementPtr& variable, const XMLElementPtr& data,
                                         CNumericParameter& parameter) {
    _bstr_t reason;
    // A password, a value that fails its check and a NaN or infinity are not shown. They get the
    // number 0 and the flag on the variable itself, which makes IsWritable turn it down, so that
    // the 0 does not end up in a parameter.
    if (!parameter.IsUserPasswordParameter() && parameter.CheckValue(reason) &&
        std::isfinite(parameter.GetValueWrapper().GetDouble())) {
        data->setAttribute(u"number", parameter.GetEngineeringValue());
        return;
    }
    data->setAttribute(u"number", u"0");
    variable->setAttribute(u"statusFlag", u"invalid");
}

void CExportServiceBase::WriteRanges(const XMLElementPtr& variable, const CNumericParameter& parameter) {
    const auto& ranges = parameter.GetRanges();
    if (std::ranges::none_of(ranges, &CNumericRange::IsBounded))
        return;
    const XMLElementPtr list = AddElement(variable, u"fdt:Ranges");
    for (std::size_t i = 0; i < ranges.size(); ++i) {
        if (!ranges[i].IsBounded())
            continue;
        const XMLElementPtr range = AddElement(list, u"fdt:Range");
        // The index counts the skipped ranges too, because GetBoundText needs the position in the
        // full list: with the second of three unbounded, the two elements show the bounds of 0 and
        // 2.
        for (const bool upper : {false, true})
            AddElement(AddElement(range, upper ? u"fdt:UpperRange" : u"fdt:LowerRange"), u"fdt:NumberData")
                ->setAttribute(u"number", parameter.GetBoundText(i, upper));
    }
}

void CExportServiceBase::WriteEntries(const XMLElementPtr& data, const CEntryListParameter& parameter) {
    const bool isBits = dynamic_cast<const CBitEnumParameter*>(&parameter) != nullptr;
    const std::uint32_t value = parameter.GetValueWrapper().GetUInt32();
    // The current value comes first as an entry of its own, then the full list. A value without an
    // entry is still written, with UNKNOWN_VALUE_KEY as its name. The names are keys and are not
    // translated here.
    AddEntry(AddElement(data, isBits ? u"fdt:BitVariable" : u"fdt:Variable"), CConversions::to_string(value),
             parameter.GetEntryLabel(value));
    const XMLElementPtr entries = AddElement(data, u"fdt:EnumeratorEntries");
    for (const CPossibleEnumValue& entry : parameter.GetEntries())
        AddEntry(entries, CConversions::to_string(entry.value), entry.labelKey);
}

void CExportServiceBase::ReadExportedParameters(const XMLDocumentPtr& document) {
    const CBaseException error = CatchFailure("CExportServiceBase::ReadExportedParameters", [&] {
        const XMLNodePtr variables =
            document ? document->selectSingleNode(u"//ExportedVariables") : XMLNodePtr();
        if (!variables)
            return;
        // There is no way back: if the third variable fails, the first two keep their new values
        // and the rest are not read. Unlike in writing, no data set is selected here, so the
        // values go to the current one.
        for (const XMLNodePtr variable : variables->selectNodes(u".//fdt:DtmVariable"))
            ReadExportedVariable(variable);
    });
    if (!error.IsSet())
        return;
    LogException(error);
    throw error;
}

void CExportServiceBase::ReadExportedVariable(const XMLNodePtr& variable) {
    const CLocation here("CExportServiceBase::ReadExportedVariable");
    bool isDone = false;
    _bstr_t message;
    // The flag stays false when the call throws, so an exception and a plain refusal both end in
    // the throw below. A variable that is not writable counts as done.
    const CBaseException error =
        CatchFailure(here, [&] { isDone = !IsWritable(variable) || SetParameter(message, variable); });
    if (error.IsSet())
        message = IsExplained(error)
                      ? Translate(u"EXPORT_SERVICE_ERROR_SETTING_PARAM") + u" " + error.GetDetails()
                      : Translate(u"EXPORT_SERVICE_ERROR_SETTING_PARAM_UNKNOWN_REASON");
    if (!isDone)
        throw CBaseException(here, message, {});
}

bool CExportServiceBase::SetParameter(_bstr_t& message, const XMLNodePtr& variable) {
    const _bstr_t name = CXMLUtilities::GetAttributeValue(variable, {}, u"name");
    const CLookupService& names = m_services.GetNameLookup();
    if (!names.HasName(name)) {
        message = Translate(u"EXPORT_SERVICE_UNKNOWN_PARAM") + u" " + name;
        return false;
    }
    const std::uint32_t id = names.GetIDForName(name);
    auto* parameter =
        dynamic_cast<CPrimitiveParameter*>(m_parameters.GetCurrentVirtualMemory().GetParameter(id));
    if (parameter == nullptr) {
        message = Translate(u"EXPORT_SERVICE_UNKNOWN_PARAM") + CConversions::to_string(id);
        return false;
    }
    const std::int32_t handling = parameter->GetHandling();
    // A parameter whose handling does not allow writing is a failure, not a skip, and ends the
    // reading.
    return (handling == HANDLING_WRITE || handling == HANDLING_READ_WRITE) &&
           SetParameterFromVariable(message, *parameter, variable);
}

bool CExportServiceBase::SetParameterFromVariable(_bstr_t& message, CPrimitiveParameter& parameter,
                                                  const XMLNodePtr& variable) {
    const CImportQuery* query = GetDataTypeInfo(parameter.GetTypeCode()).import;
    if (query == nullptr)
        return false;
    const _bstr_t text = CXMLUtilities::GetAttributeValue(variable, query->path, query->attribute);
    // The placeholder stands in for a password that is not disclosed. Storing it would replace the
    // real one, so it is passed over as done.
    if (parameter.IsUserPasswordParameter() && text == CPrimitiveParameter::HIDDEN_PASSWORD)
        return true;
    CAutoLock lock(&m_parameters.GetLock());
    if (parameter.SetFromEngineeringValue(text, message))
        return true;
    // The reason goes two ways: into the log here, and through the message into the exception of
    // ReadExportedVariable.
    m_services.GetDeviceModelLogger().Log(MODEL_LOG_ERROR, query->errorText, message);
    return false;
}
