// The values of both data sets as one text, which the DTM's data set keeps.
#pragma once

#include <map>

#include "DeviceModel/CommonServices.h"
#include "DeviceModel/IParameters.h"
#include "fdt/IDTMNotification.h"
#include "foundation/Persistence.h"
#include "platform/XmlDom.h"

// The buffers are stored as they lie, without names: only a device model that creates the same parameters in
// the same order can read them.
class CPersistenceService : public IPersistence {
public:
    static constexpr std::uint32_t DATA_VERSION = 1;

    CPersistenceService(ICommonServices& services, IParameters& parameters, IDTMNotification& notification)
        : m_services(services), m_parameters(parameters), m_notification(notification) {}

    IPersistence& GetPersistence() { return *this; }
    // Objects that are stored beside the values; not owned. The first one of a key stays.
    void RegisterAdditionalData(IPersistence& object, const _bstr_t& key) {
        m_additionalData.emplace(key, &object);
    }
    IPersistence* GetAdditionalData(const _bstr_t& key) const;

    // Both throw after they have logged a failure and reported it to the frame. Values that do not fit leave
    // the data sets as they are; so does an empty text, without an exception.
    void ReadFromXML(const _bstr_t& text) override;
    _bstr_t WriteToXML() override;
    bool IsModified() override;
    void ResetModified() override;

private:
    void SaveData(const XMLDocumentPtr& document);
    void ReadData(const XMLDocumentPtr& document);
    // Throws for an image whose length is not that of the data set.
    CBinaryBuffer ReadImage(const XMLDocumentPtr& document, const _bstr_t& path, IVirtualMemory& dataSet);
    void SaveAdditionalData(const XMLDocumentPtr& document);
    void ReadAdditionalData(const XMLDocumentPtr& document);
    void ReportError(const OLECHAR* textKey, const _bstr_t& message);

    ICommonServices& m_services;
    IParameters& m_parameters;
    IDTMNotification& m_notification;
    std::map<_bstr_t, IPersistence*> m_additionalData;
};
