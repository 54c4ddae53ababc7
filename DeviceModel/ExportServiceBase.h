// Parameters as FDT variables in the parameter document, and back.
#pragma once

#include "DeviceModel/CommonServices.h"
#include "DeviceModel/IParameters.h"
#include "platform/XmlDom.h"

class CNumericParameter;
class CEntryListParameter;

class CExportServiceBase {
public:
    CExportServiceBase(ICommonServices& services, IParameters& parameters)
        : m_services(services), m_parameters(parameters) {}
    virtual ~CExportServiceBase() = default;

    bool AddExportedParameter(std::uint32_t id);  // false when it is listed already
    // Values of the offline data set, in place of the variables that the document holds. Never throws.
    void WriteExportedVariables(const XMLDocumentPtr& document);
    // Into the data set that the calling thread has selected. Throws at the first variable that cannot be
    // taken over; those before it stay.
    void ReadExportedParameters(const XMLDocumentPtr& document);

protected:
    ICommonServices& m_services;
    IParameters& m_parameters;

private:
    void WriteExportedVariable(const XMLElementPtr& list, CParameterBase& parameter);
    void WriteVariantData(const XMLElementPtr& variable, CPrimitiveParameter& parameter);
    void WriteNumberData(const XMLElementPtr& variable, const XMLElementPtr& data,
                         CNumericParameter& parameter);
    void WriteRanges(const XMLElementPtr& variable, const CNumericParameter& parameter);
    void WriteEntries(const XMLElementPtr& data, const CEntryListParameter& parameter);
    void ReadExportedVariable(const XMLNodePtr& variable);
    // Both answer false, with the reason, when the value cannot be taken over.
    bool SetParameter(_bstr_t& message, const XMLNodePtr& variable);
    bool SetParameterFromVariable(_bstr_t& message, CPrimitiveParameter& parameter,
                                  const XMLNodePtr& variable);

    std::vector<std::uint32_t> m_parameterIds;
};
