// Layouts of user interfaces that are read from a file.
#pragma once

#include "platform/XmlDom.h"

class IVirtualMemory;

class CLayoutBuilder {
public:
    // Throws when the file cannot be read.
    void Load(const _bstr_t& path);
    // The layout of the control, else the one that names no control, else an empty one.
    _bstr_t GetLayout(const _bstr_t& progId) const;
    // For derived builders, whose layouts depend on values.
    void SetDataSet(IVirtualMemory* dataSet) { m_dataSet = dataSet; }

protected:
    IVirtualMemory* m_dataSet = nullptr;  // not owned

private:
    XMLDocumentPtr m_layouts;
};
