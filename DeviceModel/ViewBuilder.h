// The data of all controls of a view in one document.
#pragma once

#include "DeviceModel/IOperations.h"
#include "DeviceModel/IParameterDescriptionBuilder.h"

class CViewBuilder {
public:
    explicit CViewBuilder(IOperations* operations) : m_operations(operations) {}

    // "ViewData" with one "ControlData" for each control, in the order of the list. Tags are parameter
    // identifiers or names of methods. Never throws: a list that cannot be served whole gives an empty
    // "ViewData".
    _bstr_t GetViewData(IVirtualMemory& dataSet, IParameterDescriptionBuilder& descriptions,
                        const _bstr_t& controlList);
    _bstr_t GetViewDataEx(const _bstr_t& /*layout*/, std::int32_t /*viewId*/) { return {}; }

private:
    void DescribeControl(IVirtualMemory& dataSet, IParameterDescriptionBuilder& descriptions,
                         const _bstr_t& tag, CXMLDocumentWriter& writer);
    void DescribeMethod(const _bstr_t& name, CXMLDocumentWriter& writer);

    IOperations* m_operations;
};
