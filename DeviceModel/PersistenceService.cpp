#include "DeviceModel/PersistenceService.h"

#include "DeviceModel/DataSetEdits.h"
#include "foundation/CatchLadder.h"
#include "foundation/Conversions.h"
#include "foundation/LanguageSupport.h"
#include "foundation/XMLLoader.h"
#include "foundation/XMLUtilities.h"

namespace {

constexpr const OLECHAR* emptyDocument =
    u"<?xml version=\"1.0\"?><DeviceModel version=\"0\"><OnlineData/><OfflineData/><TestData/>"
    u"<AdditionalData/></DeviceModel>";
constexpr const OLECHAR* rootPath = u"/DeviceModel";
constexpr const OLECHAR* onlinePath = u"/DeviceModel/OnlineData";
constexpr const OLECHAR* offlinePath = u"/DeviceModel/OfflineData";
constexpr const OLECHAR* additionalPath = u"/DeviceModel/AdditionalData";

// The message is for the user; the cause goes with the details.
[[noreturn]] void ThrowWithText(const CBaseException& failure, const OLECHAR* textKey) {
    throw CBaseException(failure.GetLocation(), Translate(textKey), failure.Format(u"%m %d"));
}

}  // namespace

IPersistence* CPersistenceService::GetAdditionalData(const _bstr_t& key) const {
    const auto entry = m_additionalData.find(key);
    return entry != m_additionalData.end() ? entry->second : nullptr;
}

_bstr_t CPersistenceService::WriteToXML() {
    _bstr_t text;
    const CBaseException failure = CatchFailure("CPersistenceService::WriteToXML", [&] {
        const XMLDocumentPtr document =
            GetXMLLoader().LoadFromString(emptyDocument, true, g_nullNamespaceManager);
        SaveData(document);
        SaveAdditionalData(document);
        text = document->xml();
    });
    if (failure.IsSet())  // an empty text would be stored in place of the values
        ThrowWithText(failure, u"PERSISTENCE_SERVICE_ERROR_SAVING_DATA");
    return text;
}

void CPersistenceService::ReadFromXML(const _bstr_t& text) {
    // Earlier versions stored this when they could not write the values.
    if (text.empty())
        return;
    const CLocation here("CPersistenceService::ReadFromXML");
    const OLECHAR* failureText = u"PERSISTENCE_SERVICE_ERROR_LOADING_DATA";
    const CBaseException failure = CatchFailure(here, [&] {
        const XMLDocumentPtr document = GetXMLLoader().LoadFromString(text, true, g_nullNamespaceManager);
        const _bstr_t version = CXMLUtilities::GetAttributeValue(document, rootPath, u"version");
        if (CConversions::to_ulong(version) != DATA_VERSION) {
            failureText = u"PERSISTENCE_SERVICE_ERROR_DATA_VERSION_MISMATCH";
            throw CBaseException(here, ERROR_INVALID_XML_FORMAT, u"version " + version);
        }
        ReadData(document);
        ReadAdditionalData(document);
    });
    // The next save would put default values in place of what the project still holds.
    if (failure.IsSet())
        ThrowWithText(failure, failureText);
}

bool CPersistenceService::IsModified() {
    return m_parameters.IsVirtualMemoryModified(DATA_SET_OFFLINE);
}

void CPersistenceService::ResetModified() {
    m_parameters.GetVirtualMemory(DATA_SET_OFFLINE).GetBufferAdministration().ResetModified();
}

void CPersistenceService::SaveData(const XMLDocumentPtr& document) {
    CXMLUtilities::SetAttributeValue(document, rootPath, u"version", CConversions::to_string(DATA_VERSION));
    const auto save = [&](const OLECHAR* path, const CBinaryBuffer& values) {
        document->selectSingleNode(path)->setText(values.ToHexText());
    };
    const auto getValues = [&](DataSetKind kind) {
        return m_parameters.GetVirtualMemory(kind).GetBuffer(VALUE_BUFFER);
    };
    const CAutoLock lock(&m_parameters.GetLock());
    save(onlinePath, *getValues(DATA_SET_ONLINE));
    save(offlinePath, m_isHolding ? m_heldValues : *getValues(DATA_SET_OFFLINE));
}

void CPersistenceService::HoldValues() {
    const CAutoLock lock(&m_parameters.GetLock());
    m_heldValues = *m_parameters.GetVirtualMemory(DATA_SET_OFFLINE).GetBuffer(VALUE_BUFFER);
    m_isHolding = true;
}

void CPersistenceService::ReleaseValues() {
    const CAutoLock lock(&m_parameters.GetLock());
    m_isHolding = false;
}

void CPersistenceService::RestoreValues() {
    const CAutoLock lock(&m_parameters.GetLock());
    IVirtualMemory& dataSet = m_parameters.GetVirtualMemory(DATA_SET_OFFLINE);
    const CDataSetEdits edits(dataSet);
    dataSet.GetBufferAdministration().ReplaceBuffers(m_heldValues, m_heldValues);
    edits.Restore(dataSet);
    m_isHolding = false;
}

void CPersistenceService::ReadData(const XMLDocumentPtr& document) {
    IVirtualMemory& onlineDataSet = m_parameters.GetVirtualMemory(DATA_SET_ONLINE);
    IVirtualMemory& offlineDataSet = m_parameters.GetVirtualMemory(DATA_SET_OFFLINE);
    {
        const CAutoLock lock(&m_parameters.GetLock());
        const CBinaryBuffer online = ReadImage(document, onlinePath, onlineDataSet);
        const CBinaryBuffer offline = ReadImage(document, offlinePath, offlineDataSet);
        onlineDataSet.GetBufferAdministration().ReplaceBuffers(online, online);
        offlineDataSet.GetBufferAdministration().ReplaceBuffers(offline, offline);
    }
    for (IVirtualMemory* const dataSet : {&onlineDataSet, &offlineDataSet}) {
        dataSet->RunAllUpdaters(UPDATERS_ON_CHANGE);
        // What the updaters derived is no edit of the user.
        dataSet->GetBufferAdministration().ApplyWorkingCopy();
        dataSet->GetBufferAdministration().ResetModified();
    }
}

CBinaryBuffer CPersistenceService::ReadImage(const XMLDocumentPtr& document, const _bstr_t& path,
                                             IVirtualMemory& dataSet) {
    const XMLNodePtr element = document->selectSingleNode(path);
    if (!element)
        throw CBaseException(CLocation("CPersistenceService::ReadImage"), ERROR_INVALID_XPATH, path);
    CBinaryBuffer image;
    image.AssignFromHexText(element->text());
    if (image.GetLength() != dataSet.GetBuffer(VALUE_BUFFER)->GetLength())
        throw CBaseException(CLocation("CPersistenceService::ReadImage"), ERROR_INVALID_INDEX, path);
    return image;
}

void CPersistenceService::SaveAdditionalData(const XMLDocumentPtr& document) {
    const XMLNodePtr parent = document->selectSingleNode(additionalPath);
    for (const auto& [key, object] : m_additionalData) {
        const XMLElementPtr element = document->createElement(key);
        element->setAttribute(key, object->WriteToXML());
        parent->appendChild(element);
    }
}

void CPersistenceService::ReadAdditionalData(const XMLDocumentPtr& document) {
    for (const auto& [key, object] : m_additionalData) {
        if (const XMLNodePtr element = document->selectSingleNode(additionalPath + (u"/" + key)))
            object->ReadFromXML(CXMLUtilities::GetAttributeValue(element, u".", key));
    }
}
