// Builds the printable documentation of a device: nested lists of variables with their values.
#pragma once

#include "platform/XmlDom.h"

enum VariableStatus : std::int32_t {
    VARIABLE_WITHOUT_STATUS,
    VARIABLE_OK,
    VARIABLE_WARNING,
    VARIABLE_ERROR,
    VARIABLE_INVALID,
};

class CDocumentation {
public:
    void InitFromTemplate(const _bstr_t& title, const _bstr_t& name, const _bstr_t& vendor,
                          const _bstr_t& version, const _bstr_t& date, const _bstr_t& listName);

    void PushVariableList(const _bstr_t& name);
    void PopVariableList();
    void AddDocumentVariable(const _bstr_t& name, const _bstr_t& display,
                             VariableStatus status = VARIABLE_WITHOUT_STATUS);

    // All of these belong to the variable that was added last.
    void SetStatusFlag(VariableStatus status);
    void AddUnit(const _bstr_t& unit);
    void AddRange(const _bstr_t& lower, const _bstr_t& upper);

    _bstr_t GetXML() const;
    const XMLDocumentPtr& GetDocument() const { return m_document; }

private:
    XMLDocumentPtr m_document;
    XMLElementPtr m_list;
    XMLElementPtr m_variable;  // empty after every change of the list
};
