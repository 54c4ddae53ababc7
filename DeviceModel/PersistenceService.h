// The values of both data sets as one text, which the DTM's data set keeps.
#pragma once

#include <map>

#include "DeviceModel/BinaryBuffer.h"
#include "DeviceModel/IParameters.h"
#include "foundation/Persistence.h"
#include "platform/XmlDom.h"

// The buffers are stored as they lie, without names: only a device model that creates the same parameters in
// the same order can read them.
class CPersistenceService : public IPersistence {
public:
    static constexpr std::uint32_t DATA_VERSION = 1;

    explicit CPersistenceService(IParameters& parameters) : m_parameters(parameters) {}

    IPersistence& GetPersistence() { return *this; }
    // Objects that are stored beside the values; not owned. The first one of a key stays.
    void RegisterAdditionalData(IPersistence& object, const _bstr_t& key) {
        m_additionalData.emplace(key, &object);
    }
    IPersistence* GetAdditionalData(const _bstr_t& key) const;

    // Both throw with a message for the user. Values that do not fit leave the data sets as they are; so does
    // an empty text, without an exception.
    void ReadFromXML(const _bstr_t& text) override;
    _bstr_t WriteToXML() override;
    bool IsModified() override;
    void ResetModified() override;

    // While a transfer changes the offline data set, its values from before are written.
    void HoldValues();
    void ReleaseValues();
    // Puts the values of the last HoldValues back. What the user has entered stays.
    void RestoreValues();

private:
    void SaveData(const XMLDocumentPtr& document);
    void ReadData(const XMLDocumentPtr& document);
    // Throws for an image whose length is not that of the data set.
    CBinaryBuffer ReadImage(const XMLDocumentPtr& document, const _bstr_t& path, IVirtualMemory& dataSet);
    void SaveAdditionalData(const XMLDocumentPtr& document);
    void ReadAdditionalData(const XMLDocumentPtr& document);

    IParameters& m_parameters;
    std::map<_bstr_t, IPersistence*> m_additionalData;
    CBinaryBuffer m_heldValues;  // this and the next under the lock of the parameter model
    bool m_isHolding = false;
};
