// How a device is reached on its bus: the BusInformation element of a parameter document.
#pragma once

#include <atomic>
#include <initializer_list>
#include <map>
#include <memory>

#include "foundation/Persistence.h"
#include "platform/XmlDom.h"

class CBusInformation : public IPersistence {
public:
    // An empty text keeps the present content.
    void ReadFromXML(const _bstr_t& text) override;
    _bstr_t WriteToXML() override { return GetXML(); }
    bool IsModified() override { return m_isModified; }
    void ResetModified() override { m_isModified = false; }

    // Takes over the BusInformation element found anywhere in the text, and counts as modified.
    virtual void Parse(const _bstr_t& text) = 0;
    virtual _bstr_t GetXML() = 0;
    virtual bool IsEqual(CBusInformation& other) = 0;
    virtual std::unique_ptr<CBusInformation> Clone() const = 0;
    // A copy of the element that can be put into any document; empty when there is none.
    XMLNodePtr GetClonedNode();

protected:
    CBusInformation() = default;
    // A copy has never been stored.
    CBusInformation(const CBusInformation&) : IPersistence() {}
    CBusInformation& operator=(const CBusInformation&) = delete;
    void SetModified() { m_isModified = true; }

private:
    std::atomic<bool> m_isModified = true;
};

// Bus information that is a single element with attributes and access rights.
class CAddressInformation : public CBusInformation {
protected:
    struct Attribute {
        const OLECHAR* name;
        const _bstr_t& value;
    };
    void ReadAccessRights(const XMLDocumentPtr& document, const _bstr_t& element);
    void ForgetAccessRights() { m_readAccess = m_writeAccess = {}; }
    _bstr_t WriteElement(const _bstr_t& element, std::initializer_list<Attribute> attributes) const;

private:
    _bstr_t m_readAccess;
    _bstr_t m_writeAccess;
};

// Bus categories that come from elsewhere, by their id.
extern std::map<_bstr_t, std::unique_ptr<CBusInformation>> g_busInformationPrototypes;

// Null for a bus category that nobody knows.
std::unique_ptr<CBusInformation> CreateBusInformation(const _bstr_t& busCategory);
