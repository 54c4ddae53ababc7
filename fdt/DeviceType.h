// The device-type information: one DtmDeviceType element of an XML document.
#pragma once

#include "fdt/IDTMStatus.h"
#include "foundation/Exception.h"
#include "foundation/Persistence.h"
#include "platform/XmlDom.h"

enum GraphicState : std::int32_t {
    GRAPHIC_STATE_DEVICE,
    GRAPHIC_STATE_DIAGNOSIS,
    GRAPHIC_STATE_OEM,
    GRAPHIC_STATE_NONE,
};
enum DocumentClassification : std::int32_t {
    DOCUMENT_HELP,
    DOCUMENT_TECHNICAL,
    DOCUMENT_ORDERING_INFORMATION,
    DOCUMENT_MISCELLANEOUS,
};
enum DocumentKind : std::int32_t { DOCUMENT_FILE, DOCUMENT_URL, DOCUMENT_EXE };
enum CommunicationType : std::int32_t { COMMUNICATION_SUPPORTED, COMMUNICATION_REQUIRED, COMMUNICATION_BOTH };
enum LevelOfSupport : std::int32_t { SUPPORT_FULL, SUPPORT_PARTIAL };

struct DtmDocument {
    _bstr_t label;
    DocumentKind kind = DOCUMENT_FILE;
    _bstr_t target;
    _bstr_t parameters;  // of an executable file
};

// Copies share the element, and with it every change. Without an element all but loading throws
// ERROR_NOT_INITIALIZED.
class CDeviceType : public IPersistence {
public:
    CDeviceType() = default;
    // The status tells the frame's FDT version and may be null.
    CDeviceType(const _bstr_t& xml, IDTMStatus* status);

    void ReadFromXML(const _bstr_t& text) override;
    _bstr_t WriteToXML() override;
    bool IsModified() override { return m_isModified; }
    void ResetModified() override { m_isModified = false; }

    // Works on an element of somebody else's document from now on.
    void Attach(const XMLDocumentPtr& document, const XMLElementPtr& element, IDTMStatus* status);
    const XMLElementPtr& GetElement() const { return m_element; }
    void CopyTo(CDeviceType& target) const { target = *this; }
    XMLNodePtr GetNode() const;  // a copy of the element, in the same document
    bool IsEqual(const CDeviceType& other) const;

    _bstr_t GetVerInfo_Name() const;
    _bstr_t GetVerInfo_Vendor() const;
    _bstr_t GetVerInfo_Version() const;
    _bstr_t GetVerInfo_Date(bool formatted) const;  // formatted: as the user's short date
    _bstr_t GetDeviceTypeInformation() const;
    _bstr_t GetDeviceTypeInformationPath() const;
    _bstr_t GetSubDeviceType() const;
    std::uint32_t GetManufacturerId() const;
    std::uint32_t GetDeviceTypeId() const;
    _bstr_t GetDtmDevTypeID() const;
    std::uint32_t GetDtmDevTypeIDVersion() const;
    _bstr_t GetCurrentDataSetFormat() const;
    _bstr_t GetDeviceIcon(GraphicState state) const;
    _bstr_t GetDeviceBitmap(GraphicState state) const;
    // Language 0 stands for any. False when there is no such document.
    bool GetDtmDocument(DocumentClassification classification, std::uint32_t languageId,
                        DtmDocument& document) const;

    bool HasProtocol(const _bstr_t& protocolId) const;
    // Protocols documents; both throw when there is nothing to tell.
    _bstr_t ExtractSupportedProtocols() const;
    _bstr_t ExtractRequiredProtocols();

    void SetSubDeviceType(const _bstr_t& type);
    void SetDeviceTypeId(std::uint32_t id);
    void SetDtmDevTypeID(const _bstr_t& id);
    void SetDtmDevTypeIDVersion(std::int32_t version);
    void SetDeviceTypeInformationFromString(const _bstr_t& information);
    void SetDeviceTypeInformationFromFile(const _bstr_t& path);

    void SetVersionInfo(const _bstr_t& name, const _bstr_t& vendor, const _bstr_t& version,
                        const _bstr_t& date);
    void AddDeviceIcon(GraphicState state, const _bstr_t& path);
    void AddDeviceBitmap(GraphicState state, const _bstr_t& path);
    void AddDtmDocument(DocumentClassification classification, std::uint32_t languageId,
                        const DtmDocument& document);
    void AddBusCategory(const _bstr_t& protocolId, const _bstr_t& protocolName, CommunicationType type);
    void AddCurrentDataSetFormat(const _bstr_t& dataSetId, const _bstr_t& description);
    void AddSupportedDataSetFormat(const _bstr_t& dataSetId, LevelOfSupport level,
                                   const _bstr_t& description);

private:
    IXMLDOMElement& Require(const CLocation& here) const;
    _bstr_t GetValue(const CLocation& here, const _bstr_t& path, bool mustExist = false) const;
    void SetValue(const _bstr_t& attribute, const _bstr_t& value);
    // Names without their prefix.
    XMLElementPtr CreateElement(const _bstr_t& name) const;
    void InsertChild(const XMLElementPtr& child);
    XMLNodePtr GetOrAddChild(const _bstr_t& name);
    void AddCommunicationType(const XMLNodePtr& busCategory, const _bstr_t& type);

    XMLElementPtr m_element;
    XMLDocumentPtr m_document;  // in which new nodes are made
    bool m_isModified = true;
    IDTMStatus* m_status = nullptr;  // not owned
};
