// What user controls look up and set by name, and what the parameter document says of the device.
#include <algorithm>
#include <optional>

#include "dtm/Actuator.h"
#include "dtm/DTMCoreImpl.h"
#include "foundation/Conversions.h"
#include "foundation/HtmlHelp.h"
#include "foundation/LanguageSupport.h"
#include "foundation/Paths.h"
#include "foundation/XMLUtilities.h"

namespace {

_variant_t ToFlag(bool isYes) {
    return isYes ? u"1" : u"0";
}

}  // namespace

struct CDTMCoreImpl::ReadableItem {
    const OLECHAR* name;
    _variant_t (*read)(CDTMCoreImpl& dtm);
};

void CDTMCoreImpl::Callback_GetItem(const _bstr_t& name, _variant_t& value) {
    using Dtm = CDTMCoreImpl;
    static constexpr ReadableItem items[] = {
        {u"CompanyLogoPath", [](Dtm&) { return _variant_t(u""); }},
        {u"CompanyLogoPathParamUI",
         [](Dtm& dtm) { return _variant_t(dtm.m_brandingManager.GetCompanyLogoPath()); }},
        {u"CompanyHomePageURL",
         [](Dtm& dtm) { return _variant_t(dtm.m_brandingManager.GetCompanyHomePageURL()); }},
        {u"DeviceImagePath",
         [](Dtm& dtm) {
             return _variant_t(dtm.m_brandingManager.GetDevicePicturePath(dtm.m_deviceTypeName));
         }},
        {u"ABOUT_VIEW_URL", [](Dtm& dtm) { return _variant_t(dtm.m_brandingManager.GetAboutFilePath()); }},
        {u"DeviceCategory", [](Dtm&) { return _variant_t(Translate(u"ID_CATEGORY_OF_DEVICE")); }},
        {u"Manufacturer", [](Dtm& dtm) { return _variant_t(dtm.GetDeviceType().GetVerInfo_Vendor()); }},
        {u"DTMVersion",
         [](Dtm& dtm) {
             return _variant_t(CXMLUtilities::GetAttributeValue(
                 dtm.m_brandingManager.GetDTMInformation(), u"./DtmInfo/fdt:VersionInformation", u"version"));
         }},
        {u"BusInfo", [](Dtm& dtm) { return _variant_t(dtm.m_actuator->busInformation.GetXML()); }},
        {u"IsIdentityCheckNeeded",
         [](Dtm& dtm) { return ToFlag(dtm.m_actuator->preparation.ForgetFailure()); }},
        {u"IsConsistencyUploadNeeded",
         [](Dtm& dtm) {
             COnlineConsistencyService* const service = dtm.m_actuator->model.GetOnlineConsistencyService();
             return service == nullptr ? _variant_t() : ToFlag(!service->IsDataSetConsistent());
         }},
        {u"CyclicTimeInterval",
         [](Dtm& dtm) {
             return _variant_t(CConversions::to_string(dtm.m_settings.cyclicTimeInterval))
                 .ChangeType(VT_UINT);
         }},
    };
    const auto item =
        std::ranges::find_if(items, [&](const ReadableItem& each) { return name == each.name; });
    value = item == std::end(items) ? _variant_t() : item->read(*this);
}

struct CDTMCoreImpl::WritableItem {
    const OLECHAR* name;
    bool (*write)(CDTMCoreImpl& dtm, const _variant_t& value);
};

bool CDTMCoreImpl::Callback_SetItem(const _bstr_t& name, const _variant_t& value) {
    static constexpr WritableItem items[] = {
        {u"MaxNumberOfWorkerQueueItems",
         [](CDTMCoreImpl& dtm, const _variant_t& number) {
             // With none at all, no user control would ever be served again.
             dtm.m_maxWaitingRequests = std::max(1u, CConversions::to_uint(number.ToText()));
             return true;
         }},
        {u"PrintRequest",
         [](CDTMCoreImpl& dtm, const _variant_t& functionId) {
             dtm.RequestPrinting(functionId.ToText());
             return true;
         }},
        {u"ShowHelp", [](CDTMCoreImpl& dtm, const _variant_t& contextId) { return dtm.ShowHelp(contextId); }},
    };
    const auto item =
        std::ranges::find_if(items, [&](const WritableItem& each) { return name == each.name; });
    if (item == std::end(items))
        throw CBaseException(CLocation("CDTMCoreImpl::Callback_SetItem"), ERROR_ITEM_NOT_FOUND, name);
    return item->write(*this, value);
}

bool CDTMCoreImpl::ShowHelp(const _variant_t& contextId) {
    if (!IsPrivateDialogEnabled())
        return true;
    const _bstr_t file = CombinePath(m_moduleFolder, Translate(u"DTM_ONLINE_HELP"));
    // Controls put other things into the higher bits.
    const auto topic = static_cast<std::int16_t>(CConversions::to_int(contextId.ToText()));
    return ShowHtmlHelp(file, topic) != nullptr || ShowHtmlHelp(file, 0) != nullptr;
}

void CDTMCoreImpl::Callback_GetParameterDocument(CDTMParameterDocumentImpl& document) {
    const CLocation here("CDTMCoreImpl::Callback_GetParameterDocument");
    LogFailure(here, GetTag(), [&] { UpdateBusInformation(); });
    TellOfDiscardedEdits();
    // The frame may write the document back: half of it would be the place of a former device.
    document.SetBusInformation(m_actuator->busInformation);
    m_actuator->variables.UpdateExportedVariables(document);
}

// The device is read until that has succeeded once for this connection.
void CDTMCoreImpl::UpdateBusInformation() {
    if (!m_isBusInformationBuilt && GetStateMachine().IsCommunicationSet()) {
        CDeviceWorker::CPause pause(m_worker);
        const auto read = [&] {
            const CFFH1AccessSynchron::CSameChannel channel(m_actuator->access, [&] { pause.Yield(); });
            // The frame may connect another device before this ends.
            m_isBusInformationBuilt = true;
            if (!BuildBusInformation(true))
                m_isBusInformationBuilt = false;
            return true;
        };
        // Whoever cannot get the device still gets what the capabilities file says.
        if (pause && LogFailure("CDTMCoreImpl::UpdateBusInformation", GetTag(), false, read))
            return;
    }
    BuildBusInformation(false);
}

bool CDTMCoreImpl::BuildBusInformation(bool readFromDevice) {
    CFFMIBCache* const device = readFromDevice ? m_actuator->model.GetMIBCache() : nullptr;
    const bool isComplete =
        m_actuator->busInformation.Build({m_actuator->capabilities, device, *this, GetUIManager()});
    return device != nullptr && isComplete;
}

std::function<void()> CDTMCoreImpl::Callback_SetParameterDocument(CDTMParameterDocumentImpl& document) {
    const CLocation here("CDTMCoreImpl::Callback_SetParameterDocument");
    return WithLocation(here, [&] {
        std::optional<CDeviceWorker::CPause> pause;
        const bool isOtherDevice = m_actuator->variables.NamesOtherDevice(document);
        if (isOtherDevice) {
            // What has begun with one valve must not go on with another.
            // A preparation that was broken off ends with its present answer, which may be long in coming.
            const bool endsSoon = m_actuator->preparation.Cancel();
            const DWORD patience = endsSoon ? 2 * CFFH1AccessSynchron::TIMEOUT : 1000;
            if (GetStateMachine().IsCommunicationSet() && !pause.emplace(m_worker, patience))
                RefuseAsBusy(here);
            m_isBusInformationBuilt = false;
        }
        std::function<void()> undo = m_actuator->variables.ApplyParameterDocument(document);
        if (isOtherDevice) {
            m_actuator->edits.DiscardEdits(DATA_SET_ONLINE);
            const auto dropped = DropWorkForFormerDevice();
            pause.reset();  // the frame may begin something else when it hears of their end
        }
        return undo;
    });
}
