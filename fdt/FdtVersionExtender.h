// Everything that depends on the FDT version of the frame.
#pragma once

#include "fdt/XMLTagFilter.h"

// Callers work through this base and need not ask for the version themselves: the derived class
// brings the matching tag filter and the rule for calls to the frame.
class CFdtVersionExtenderBase {
public:
    // Virtual, so that an extender can be deleted through a pointer to this base.
    virtual ~CFdtVersionExtenderBase() = default;
    virtual FdtVersion GetVersion() const = 0;
    virtual CXMLTagFilterBase& GetTagFilter() = 0;
    // Whether the frame may be called so in the DTM's present state.
    virtual bool IsFrameMethodSupported(FdtFrameMethod method) const = 0;
    static _bstr_t GetFrameMethodName(FdtFrameMethod method);
};

// Sets no limits by state: every frame method counts as supported, and the status serves the
// filter alone.
class CFdtVersionExtender_1_2 : public CFdtVersionExtenderBase {
public:
    explicit CFdtVersionExtender_1_2(IDTMStatus& status) : m_filter(status) {}
    FdtVersion GetVersion() const override { return FdtVersion::Fdt_1_2; }
    CXMLTagFilterBase& GetTagFilter() override { return m_filter; }
    bool IsFrameMethodSupported(FdtFrameMethod) const override { return true; }

private:
    CXMLTagFilter_1_2 m_filter;
};

// Here the DTM's state decides, by the table in the source file.
class CFdtVersionExtender_1_2_1 : public CFdtVersionExtenderBase {
public:
    explicit CFdtVersionExtender_1_2_1(IDTMStatus& status) : m_status(status), m_filter(status) {}
    FdtVersion GetVersion() const override { return FdtVersion::Fdt_1_2_1; }
    CXMLTagFilterBase& GetTagFilter() override { return m_filter; }
    bool IsFrameMethodSupported(FdtFrameMethod method) const override;

private:
    // Only referred to, so the status object has to outlive the extender.
    IDTMStatus& m_status;
    CXMLTagFilter_1_2_1 m_filter;
};
