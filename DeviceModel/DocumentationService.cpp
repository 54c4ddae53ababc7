/*
 * Produces the FDT documentation XML for a function. A text registered for the function is handed
 * out once; otherwise the registration with the same id decides between a walk through a user
 * interface's navigation and views, and a list of parameter sections. Both paths end in
 * InsertDocumentVariable, which adds one parameter and tells whether that worked. A failed
 * parameter only makes the document incomplete, while a failure of the build itself, such as a
 * missing UI service, reaches GetDocumentation, which logs it, signals the frame and returns an
 * empty text.
 */
#include "DeviceModel/DocumentationService.h"

#include <algorithm>
#include <array>

#include "DeviceModel/BitEnumParameter.h"
#include "DeviceModel/EnumParameter.h"
#include "DeviceModel/IUIService.h"
#include "DeviceModel/NumericParameter.h"
#include "DeviceModel/UntransferredSettings.h"
#include "DeviceModel/VirtualMemory.h"
#include "fdt/DTMStateMachine.h"
#include "fdt/DeviceType.h"
#include "fdt/Documentation.h"
#include "fdt/IDTMStatus.h"
#include "fdt/ProgressTicker.h"
#include "foundation/CatchLadder.h"
#include "foundation/Conversions.h"
#include "foundation/LanguageSupport.h"
#include "foundation/XMLLoader.h"
#include "foundation/XMLUtilities.h"

// What the walk through one user interface shares.
struct CDocumentationService::UserInterfaceRun {
    CDocumentation& document;
    IVirtualMemory& dataSet;
    const std::int32_t dataSetId;
    const _bstr_t progId;
    bool readsDevice;  // until it does not answer
    XMLDocumentPtr navigation{};
    bool isComplete = true;
    bool isUpToDate = true;
};

namespace {

// Keeps the frame's progress display moving, and closes it however the work ends.
class CProgressDisplay {
public:
    CProgressDisplay(IDTMNotification* sink, const _bstr_t& title) {
        constexpr DWORD INTERVAL = 1500;
        m_ticker->Initialize(sink, {}, true);
        m_ticker->RunCyclicProgress(INTERVAL, 1, title);
    }
    ~CProgressDisplay() { m_ticker->StopProgress(true); }
    CProgressDisplay(const CProgressDisplay&) = delete;
    CProgressDisplay& operator=(const CProgressDisplay&) = delete;

private:
    const std::unique_ptr<CProgressTicker> m_ticker = CreateProgressTicker();
};

// Ids in this list are documented from the online data set and may be read from the device first;
// any other id means the offline set.
bool IsOnlineDataSet(std::int32_t dataSetId) {
    constexpr std::array<std::int32_t, 4> ONLINE_IDS{0, DATA_SET_ONLINE, 4, 11};
    return std::ranges::find(ONLINE_IDS, dataSetId) != ONLINE_IDS.end();
}

XMLDocumentPtr LoadLayout(const _bstr_t& text) {
    return GetXMLLoader().LoadFromString(text, false, g_nullNamespaceManager);
}

// The tags of the view's controls. Those of buttons and pictures need not be numbers.
std::vector<std::uint32_t> CollectViewParameterIds(const XMLNodePtr& view) {
    // The order of the view is kept, and only neighbouring repetitions fall away: 10, 10, 12, 10
    // becomes 10, 12, 10. Each tag is converted on its own, so one that fails does not stop the
    // rest.
    std::vector<std::uint32_t> ids;
    for (const XMLNodePtr tag : view->selectNodes(u"./*/@tag"))
        CatchFailure("CDocumentationService::CollectViewParameterIds",
                     [&] { ids.push_back(CConversions::to_ulong(tag->text())); });
    // A view shows the bits of a parameter one by one; its documentation names all that are set.
    ids.erase(std::unique(ids.begin(), ids.end()), ids.end());
    return ids;
}

// Looks first in the view's own layout below ApplicationArea, then anywhere in the navigation
// document, as the added slash makes the second path start with //GenericView. The result is null
// when neither has the view.
XMLNodePtr FindView(const XMLDocumentPtr& layout, const XMLDocumentPtr& navigation, const _bstr_t& viewId) {
    const _bstr_t view = u"/GenericView[@viewId=" + CXMLUtilities::QuoteForSelection(viewId) + u"]";
    const XMLNodePtr found = layout->selectSingleNode(u"//ApplicationArea" + view);
    return found ? found : navigation->selectSingleNode(u"/" + view);
}

_bstr_t GetBitEnumText(const CBitEnumParameter& parameter) {
    const std::uint32_t value = parameter.GetValueWrapper().GetUInt32();
    _bstr_t text;
    for (const CPossibleEnumValue& entry : parameter.GetEntries()) {
        // With a value of 5 and entries 1, 2 and 4 the text is the labels of 1 and 4 joined by " |
        // ". An entry of several bits is named as soon as one of them is set, and an entry of 0 is
        // not named at all.
        if ((entry.value & value) != 0)
            text += (text.empty() ? _bstr_t() : _bstr_t(u" | ")) + Translate(entry.labelKey);
    }
    return text;
}

_bstr_t GetDisplayText(CPrimitiveParameter& parameter) {
    // Comes first so that a password parameter, whatever its class, is shown by its public value
    // and not by a label or the engineering value.
    if (parameter.IsUserPasswordParameter())
        return parameter.GetPublicValue();
    if (const auto* list = dynamic_cast<const CEnumParameter*>(&parameter))
        return Translate(list->GetCurrentLabel());
    if (const auto* bits = dynamic_cast<const CBitEnumParameter*>(&parameter))
        return GetBitEnumText(*bits);
    return parameter.GetEngineeringValue();
}

void InsertRanges(CDocumentation& document, const CPrimitiveParameter& parameter) {
    const auto* const number = dynamic_cast<const CNumericParameter*>(&parameter);
    if (number == nullptr || number->HasTypeLimitsRange())
        return;
    const std::vector<CNumericRange>& ranges = number->GetRanges();
    // Only the first bounded range is printed; its index is worked out because GetBoundText takes
    // the position, not the range.
    const auto range = std::ranges::find_if(ranges, &CNumericRange::IsBounded);
    if (range == ranges.end())
        return;
    const auto index = static_cast<std::size_t>(range - ranges.begin());
    document.AddRange(number->GetBoundText(index, false), number->GetBoundText(index, true));
}

}  // namespace

CDocumentationService::Registration* CDocumentationService::FindRegistration(std::int32_t id) {
    const auto found = m_registrations.find(id);
    return found != m_registrations.end() ? &found->second : nullptr;
}

// Removes the text from the map under the lock, so a text serves one request. The next request for
// the same function goes to the registration, if there is one.
std::optional<_bstr_t> CDocumentationService::TakeText(std::int32_t functionId) {
    const std::scoped_lock guard(m_textLock);
    const auto text = m_texts.extract(functionId);
    return text ? std::optional(text.mapped()) : std::nullopt;
}

_bstr_t CDocumentationService::GetDocumentation(std::int32_t functionId, bool online) {
    if (const std::optional<_bstr_t> text = TakeText(functionId)) {
        // The text is loaded only to check it; one that fails is logged and still returned
        // unchanged.
        const CBaseException error = CatchFailure("CDocumentationService::GetDocumentation", [&] {
            GetXMLLoader().LoadFromString(*text, true, g_nullNamespaceManager);
        });
        if (error.IsSet())
            m_services.GetDeviceModelLogger().Log(MODEL_LOG_ERROR,
                                                  u"Failed to validate user documentation XML");
        return *text;
    }

    Registration* const registration = FindRegistration(functionId);
    if (registration == nullptr)
        return {};
    _bstr_t result;
    const CBaseException error = CatchFailure("CDocumentationService::GetDocumentation", [&] {
        result = BuildDocumentation(functionId, *registration, online);
    });
    if (error.IsSet()) {
        LogException(error);
        m_interfaces.notification->SignalError(Translate(u"DOCUMENTATION_SERVICE_CONSTRUCTING_ERROR"));
    }
    return result;
}

std::int32_t CDocumentationService::GetFunctionIdFromFunctionCall(const _bstr_t& functionCall) {
    const XMLDocumentPtr document = GetXMLLoader().LoadFromString(functionCall, true, g_nullNamespaceManager);
    return CConversions::to_long(
        CXMLUtilities::GetAttributeValue(document, u"//FDTFunctionCall", u"func:functionId"));
}

_bstr_t CDocumentationService::GetDocumentation(const _bstr_t& functionCall, bool online) {
    _bstr_t result;
    CatchFailure("CDocumentationService::GetDocumentation",
                 [&] { result = GetDocumentation(GetFunctionIdFromFunctionCall(functionCall), online); });
    return result;
}

_bstr_t CDocumentationService::BuildDocumentation(std::int32_t functionId, Registration& registration,
                                                  bool online) {
    const CDeviceType& type = *m_interfaces.deviceType;
    _bstr_t title = registration.documentation.GetTitle();
    if (title.empty())
        title = type.GetVerInfo_Name() + u" " + type.GetVerInfo_Version();
    CDocumentation document;
    document.InitFromTemplate(title, type.GetVerInfo_Name(), type.GetVerInfo_Vendor(),
                              type.GetVerInfo_Version(), type.GetVerInfo_Date(false), {});
    // A registration with a data set id is printed from its user interface, and sections added to
    // it are then not used.
    const bool isComplete = registration.dataSetId
                                ? DocumentUserInterface(document, functionId, *registration.dataSetId, online)
                                : DocumentSections(document, registration.documentation);
    if (!isComplete)
        m_interfaces.notification->SignalError(Translate(u"DOCUMENTATION_INCOMPLETE"));
    return document.GetXML();
}

bool CDocumentationService::DocumentSections(CDocumentation& document, CDMDocumentation& documentation) {
    // The online flag is not passed here: sections show the offline data set, and nothing is read
    // from the device.
    IVirtualMemory& dataSet = m_parameters.GetVirtualMemory(DATA_SET_OFFLINE);
    bool isComplete = true;
    const auto insert = [&](const CDocumentSection& section) {
        // The &= does not short-circuit, so the parameters after a failed one are still added.
        for (const std::uint32_t id : section.parameterIds)
            isComplete &= InsertDocumentVariable(document, id, dataSet);
    };

    const std::vector<CDocumentSection>& sections = documentation.GetSections();
    // A lone section is printed directly under the document's variables, with its name as their
    // fdt:name and without a nested list.
    if (sections.size() == 1) {
        if (!sections.front().name.empty())
            CXMLUtilities::SetAttributeValue(document.GetDocument(), u"/FDT/DocumentVariables", u"fdt:name",
                                             sections.front().name);
        insert(sections.front());
        return isComplete;
    }
    // The root is found by id and compared by address, which works because GetSections returns the
    // vector itself and not a copy. Once the root section has been removed, root is null and no
    // unnamed section is called General.
    const CDocumentSection* const root = documentation.FindSection(CDMDocumentation::ROOT_SECTION);
    for (const CDocumentSection& section : sections) {
        document.PushVariableList(&section == root && section.name.empty() ? u"General" : section.name);
        insert(section);
        document.PopVariableList();
    }
    return isComplete;
}

bool CDocumentationService::DocumentUserInterface(CDocumentation& document, std::int32_t functionId,
                                                  std::int32_t dataSetId, bool online) {
    const CLocation here("CDocumentationService::DocumentUserInterface");
    if (m_uiService == nullptr)
        throw CBaseException(here, ERROR_NOT_INITIALIZED);
    const bool isOnlineDataSet = IsOnlineDataSet(dataSetId);
    IFunctionInformation& functions = *m_interfaces.functionManager;
    UserInterfaceRun run{
        .document = document,
        .dataSet = m_parameters.GetVirtualMemory(isOnlineDataSet ? DATA_SET_ONLINE : DATA_SET_OFFLINE),
        .dataSetId = dataSetId,
        .progId = functions.FindActiveXProgId(functions.BuildFunctionCall(functionId)),
        .readsDevice = online && isOnlineDataSet,
    };
    // This document gives the entries to walk; the layouts of their views are loaded one by one in
    // DocumentNavigationEntry. It is loaded before the progress display starts, so a failure here
    // shows no progress.
    run.navigation =
        LoadLayout(m_uiService->GetLayoutDescription(m_interfaces.userInfo, run.progId, dataSetId));

    const CProgressDisplay progress(m_interfaces.notification,
                                    Translate(u"DOCUMENTATION_PREPARE_DOCUMENTATION_PROGRESS_TITLE"));
    for (const XMLNodePtr entry : run.navigation->selectNodes(u"//NavigationArea/Entry"))
        DocumentNavigationEntry(run, entry);
    return run.isComplete;
}

void CDocumentationService::DocumentNavigationEntry(UserInterfaceRun& run, const XMLNodePtr& entry) {
    _bstr_t viewId = CXMLUtilities::GetAttributeValue(entry, {}, u"assignedApplicationViewId");
    // An entry without an assigned view asks for view 0, both for the layout and in the search for
    // the view.
    if (viewId.empty())
        viewId = u"0";
    // Opened before the children and closed after them, so that the lists nest as the entries do.
    // An exception skips the closing, but the whole document is then dropped too.
    run.document.PushVariableList(CXMLUtilities::GetAttributeValue(entry, {}, u"label"));

    const auto viewNumber = static_cast<std::int32_t>(CConversions::to_ulong(viewId));
    const XMLDocumentPtr layout = LoadLayout(
        m_uiService->GetLayoutDescriptionEx(m_interfaces.userInfo, run.progId, run.dataSetId, viewNumber));
    if (const XMLNodePtr view = FindView(layout, run.navigation, viewId)) {
        const std::vector<std::uint32_t> ids = CollectViewParameterIds(view);
        // The state is asked anew for each view, and the read comes before the loop below, which
        // prints what the data set then holds.
        if (run.readsDevice && CDTMStateMachine::IsCommunicationSetState(m_interfaces.status->GetState()))
            UploadParametersForOnlinePrinting(run, ids);
        for (const std::uint32_t id : ids)
            run.isComplete &= InsertDocumentVariable(run.document, id, run.dataSet);
    } else {
        run.isComplete = false;
    }

    for (const XMLNodePtr child : entry->selectNodes(u"./Entry"))
        DocumentNavigationEntry(run, child);
    run.document.PopVariableList();
}

void CDocumentationService::UploadParametersForOnlinePrinting(UserInterfaceRun& run,
                                                              std::span<const std::uint32_t> ids) {
    const CDataSetSelection selection(m_parameters, DATA_SET_ONLINE);
    bool areAllRead = true;
    const CBaseException error =
        CatchFailure("CDocumentationService::UploadParametersForOnlinePrinting", [&] {
            for (const std::uint32_t id : m_communication.SelectReads(ids))
                areAllRead &= ReadUnlessRefused(m_communication, id);
        });
    // After an exception later views are not read any more, so a device that does not answer costs
    // one failed attempt instead of one per view. A refusal alone leaves reading on.
    run.readsDevice = !error.IsSet();
    if (error.IsSet())
        LogException(error);
    // std::exchange runs only after a failure and yields true just the first time, so the frame
    // gets one message per run and not one per view.
    if ((error.IsSet() || !areAllRead) && std::exchange(run.isUpToDate, false))
        m_interfaces.notification->SignalError(Translate(u"ERROR_UPLOAD_PRINT"));
}

// The project knows a setting that no upload brings only once somebody has decided on it.
bool CDocumentationService::IsKnown(const CPrimitiveParameter& parameter,
                                    const IVirtualMemory& dataSet) const {
    // An online value is known when it is current; an offline one when there are no untransferred
    // settings to ask or they do not call the parameter untouched.
    if (dataSet.IsOnline())
        return parameter.IsCurrent();
    return m_untransferredSettings == nullptr || !m_untransferredSettings->IsUntouched(parameter.GetId());
}

bool CDocumentationService::InsertDocumentVariable(CDocumentation& document, std::uint32_t parameterId,
                                                   IVirtualMemory& dataSet) {
    auto* const parameter = dynamic_cast<CPrimitiveParameter*>(dataSet.FindParameter(parameterId));
    // A tag that belongs to no parameter or to a hidden one is skipped and counts as success, so
    // it does not make the document incomplete.
    if (parameter == nullptr || !parameter->IsVisible())
        return true;
    const CBaseException error = CatchFailure("CDocumentationService::InsertDocumentVariable", [&] {
        // Value and unit belong together.
        CAutoLock lock(&dataSet.GetLock());
        const CAppliedValues applied;  // an edit is neither the project's nor the device's value
        const bool isKnown = IsKnown(*parameter, dataSet);
        // An unknown value still gets its line, with the text for VALUE_NOT_READ and no unit; a
        // range is added either way.
        document.AddDocumentVariable(Translate(parameter->GetLabel()),
                                     isKnown ? GetDisplayText(*parameter) : Translate(u"VALUE_NOT_READ"));
        if (isKnown)
            document.AddUnit(parameter->GetUnitText());
        InsertRanges(document, *parameter);
    });
    // The failure stays with this parameter: it is logged, and the false returned lets the caller
    // go on and mark the document incomplete.
    if (error.IsSet())
        m_services.GetDeviceModelLogger().Log(
            MODEL_LOG_ERROR,
            u"CDocumentationService::InsertDocumentVariable - failed to create <DocumentVariable> for "
            u"Parameter");
    return !error.IsSet();
}

void CDocumentationService::RequestPrinting(std::int32_t functionId) {
    const CBaseException error = CatchFailure("CDocumentationService::RequestPrinting", [&] {
        // An exception from this check skips the print signal; it is logged and not passed to the
        // caller.
        m_interfaces.functionManager->CheckFunctionAvailable(functionId, true);
        m_interfaces.notification->SignalPrint(functionId, true);
    });
    if (error.IsSet())
        m_services.GetDeviceModelLogger().Log(MODEL_LOG_ERROR, u"Error requesting printing.",
                                              error.GetDetails());
}

void CDocumentationService::RegisterFunctionDocumentation(std::int32_t functionId,
                                                          const _bstr_t& documentation) {
    const std::scoped_lock guard(m_textLock);
    m_texts.insert_or_assign(functionId, documentation);
}

bool CDocumentationService::RegisterUserInterfaceDocumentation(std::int32_t id, std::int32_t dataSetId,
                                                               const _bstr_t& title,
                                                               const _bstr_t& rootSectionName) {
    if (!RegisterDocumentation(id, title, rootSectionName))
        return false;
    FindRegistration(id)->dataSetId = dataSetId;
    return true;
}

bool CDocumentationService::RegisterDocumentation(std::int32_t id, const _bstr_t& title,
                                                  const _bstr_t& rootSectionName) {
    // A taken id leaves the former registration as it is and gives false. The new one has no data
    // set id yet, so it is printed by sections unless RegisterUserInterfaceDocumentation adds one.
    return m_registrations.try_emplace(id, Registration{{title, rootSectionName}, {}}).second;
}

bool CDocumentationService::AddSection(std::int32_t sectionId, const _bstr_t& name,
                                       std::int32_t documentationId) {
    Registration* const registration = FindRegistration(documentationId);
    return registration != nullptr && registration->documentation.AddSection(sectionId, name);
}

bool CDocumentationService::RemoveSection(std::int32_t sectionId, std::int32_t documentationId) {
    Registration* const registration = FindRegistration(documentationId);
    return registration != nullptr && registration->documentation.RemoveSection(sectionId);
}

// Null both for an unknown documentation and for an unknown section. The pointer must not be kept
// across AddSection or RemoveSection, which can move the sections.
CDocumentSection* CDocumentationService::FindSection(std::int32_t documentationId, std::int32_t sectionId) {
    Registration* const registration = FindRegistration(documentationId);
    return registration != nullptr ? registration->documentation.FindSection(sectionId) : nullptr;
}

bool CDocumentationService::AddParameterToSection(std::uint32_t parameterId, std::int32_t documentationId,
                                                  std::int32_t sectionId) {
    if (CDocumentSection* const section = FindSection(documentationId, sectionId))
        section->parameterIds.push_back(parameterId);
    return FindRegistration(documentationId) != nullptr;
}

bool CDocumentationService::RemoveParameterFromSection(std::uint32_t parameterId,
                                                       std::int32_t documentationId, std::int32_t sectionId) {
    CDocumentSection* const section = FindSection(documentationId, sectionId);
    if (section != nullptr)
        section->RemoveParameter(parameterId);
    // True means that the section exists, not that the parameter was in it.
    return section != nullptr;
}

void CDocumentationService::SetRootSectionName(const _bstr_t& name, std::int32_t documentationId) {
    // Does nothing when the documentation or its root section is missing. The name is printed in
    // place of General, or as the fdt:name of a lone section.
    if (CDocumentSection* const section = FindSection(documentationId, CDMDocumentation::ROOT_SECTION))
        section->name = name;
}
