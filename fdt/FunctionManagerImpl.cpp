/*
 * Keeps the DTM's functions in two places: as objects in a map by id, and as elements of a
 * Functions document that carry the same id in functionId. Adding a function fills both. GetXML
 * copies the objects' current state and texts into the elements, lets the device-specific callback
 * change the result, and returns it as text. The check before a call reads the document, not the
 * objects, so it sees the state of the last update. A template must be made or loaded before
 * functions are added. Function-call documents from the frame are reduced to their id, which is
 * then looked up in the map.
 */
#include "fdt/FunctionManagerImpl.h"

#include "foundation/CatchLadder.h"
#include "foundation/Conversions.h"
#include "foundation/FdtEnumerations.h"
#include "foundation/LanguageSupport.h"
#include "foundation/XMLLoader.h"
#include "foundation/XMLUtilities.h"
#include "platform/Classes.h"

namespace {

// Must be the same as the default namespace of emptyFunctions, so that elements made later belong
// to the same vocabulary as the Functions element they are put under.
constexpr const OLECHAR* functionsNamespace = u"x-schema:DTMFunctionsSchema.xml";

constexpr const OLECHAR* emptyFunctions =
    u"<FDT xmlns='x-schema:DTMFunctionsSchema.xml' xmlns:fdt='x-schema:FDTDataTypesSchema.xml' "
    u"xmlns:appId='x-schema:FDTApplicationIdSchema.xml'>"
    u"<Functions label='---' fdt:name='' help=''/>"
    u"</FDT>";

// Skeleton for CreateFunctionCall, which fills the two empty attributes. The prefixes declared
// here are the ones it uses to set them, so both have to change together.
constexpr const OLECHAR* emptyFunctionCall =
    u"<?xml version='1.0'?>"
    u"<FDT xmlns='x-schema:DTMFunctionCallSchema.xml' xmlns:func='x-schema:DTMFunctionsSchema.xml' "
    u"xmlns:appId='x-schema:FDTApplicationIdSchema.xml' xmlns:ops='x-schema:FDTOperationPhaseSchema.xml'>"
    u"<FDTFunctionCall func:functionId='' ops:operationPhase=''/>"
    u"</FDT>";

using Attributes = std::initializer_list<std::pair<const OLECHAR*, _bstr_t>>;

XMLElementPtr CreateElement(const XMLDocumentPtr& document, const OLECHAR* name,
                            const Attributes& attributes) {
    const XMLElementPtr element = document->createNode(NODE_ELEMENT, name, functionsNamespace)->asElement();
    for (const auto& [attribute, value] : attributes)
        element->setAttribute(attribute, value);
    return element;
}

// What every function has, and what only its kind has.
XMLElementPtr CreateFunctionElement(const XMLDocumentPtr& document, const OLECHAR* name, std::int32_t id,
                                    const Attributes& ownAttributes) {
    // The id goes in twice: for id 12 both fdt:name and functionId become "12". The first is only
    // a placeholder, which UpdateFunctions replaces when the function has a name; the second is
    // the key by which ElementOfFunction finds the element again and must stay unchanged.
    const _bstr_t number = CConversions::to_string(id);
    const XMLElementPtr element = CreateElement(document, name, {{u"fdt:name", number}, {u"help", {}}});
    for (const auto& [attribute, value] : ownAttributes)
        element->setAttribute(attribute, value);
    element->setAttribute(u"functionId", number);
    // With enabled at "0", a function that was just added is refused by CheckFunctionAvailable
    // until UpdateFunctions has run once.
    element->appendChild(CreateElement(document, u"Status",
                                       {{u"toggle", u"0"},
                                        {u"checked", u"0"},
                                        {u"hidden", u"0"},
                                        {u"enabled", u"0"},
                                        {u"separator", u"0"}}));
    return element;
}

void AppendApplicationId(const XMLDocumentPtr& document, const XMLNodePtr& parent,
                         std::int32_t applicationId) {
    const XMLElementPtr element = document->createElement(u"appId:ApplicationId");
    element->setAttribute(u"applicationId", FdtApplicationIdToString(applicationId));
    parent->appendChild(element);
}

_bstr_t ElementOfFunction(std::int32_t id) {
    return u"//*[@functionId='" + CConversions::to_string(id) + u"']";
}

}  // namespace

// The four references are kept, not copied, so the objects behind them must outlive the manager.
CFunctionManagerImpl::CFunctionManagerImpl(IDTMStatus& status, IDTMNotification& notification,
                                           CUIManager& uiManager, IDTMBaseCallback& callback)
    : m_status(status), m_notification(notification), m_uiManager(uiManager), m_callback(callback) {}

// ---- The Functions document -------------------------------------------------------------------------------

void CFunctionManagerImpl::Initialize() {
    m_template = GetXMLLoader().LoadFromString(emptyFunctions, false, g_fdtCommonNamespaceManager);
}

// Replaces the whole document but leaves the registered functions alone. Elements that were
// appended to the former document are gone with it, so a template has to be loaded before
// functions are added. A function whose element is already in the template needs RegisterFunction
// only.
void CFunctionManagerImpl::LoadTemplate(const _bstr_t& text) {
    WithLocation("CFunctionManagerImpl::LoadTemplate", [&] {
        TakeTemplate(GetXMLLoader().LoadFromString(text, false, g_fdtCommonNamespaceManager));
    });
}

void CFunctionManagerImpl::LoadTemplateFromFile(const _bstr_t& path) {
    WithLocation("CFunctionManagerImpl::LoadTemplateFromFile", [&] {
        TakeTemplate(GetXMLLoader().LoadFromFile(path, false, g_fdtCommonNamespaceManager));
    });
}

// The document becomes the template only after it has been translated; when loading or translating
// throws, the former one stays in use.
void CFunctionManagerImpl::TakeTemplate(const XMLDocumentPtr& document) {
    CTranslator().TranslateAttributeValues(document);
    m_template = document;
}

// Destroys the function objects, so references returned by the Add methods are invalid afterwards.
// GetXML throws until a template is made or loaded again.
void CFunctionManagerImpl::Clear() {
    m_functions.clear();
    m_template = nullptr;
}

CFunctionBase& CFunctionManagerImpl::AddFunction(std::int32_t id, const _bstr_t& label,
                                                 FunctionAvailability availability, bool printable) {
    // The label attribute starts empty. The text is kept in the function object and written by
    // UpdateFunctions, so each GetXML delivers it in the language that is current then.
    CFunctionBase& function =
        Add(CreateFunctionElement(
                m_template, u"Function", id,
                {{u"printable", CConversions::to_string(printable)}, {u"label", {}}, {u"hasGUI", u"0"}}),
            std::make_unique<CFunctionBase>(id, m_status), availability);
    function.SetLabel(label);
    return function;
}

CFunctionActiveX& CFunctionManagerImpl::AddActiveXFunction(std::int32_t id, const _bstr_t& label,
                                                           const _bstr_t& progId,
                                                           FunctionAvailability availability,
                                                           bool printable) {
    CFunctionActiveX& function =
        Add(CreateFunctionElement(m_template, u"Function", id,
                                  {{u"printable", CConversions::to_string(printable)},
                                   {u"label", {}},
                                   {u"hasGUI", u"1"},
                                   {u"resizable", u"1"}}),
            std::make_unique<CFunctionActiveX>(id, m_status, progId, m_uiManager), availability);
    function.SetLabel(label);
    return function;
}

CFunctionActiveX& CFunctionManagerImpl::AddStandardFunction(std::int32_t id, std::int32_t applicationId,
                                                            const _bstr_t& progId,
                                                            FunctionAvailability availability,
                                                            bool printable) {
    // No label is set here, so HasLabel stays false and UpdateFunctions writes none; the
    // application id tells the frame which function is meant.
    const XMLElementPtr element =
        CreateFunctionElement(m_template, u"StandardFunction", id,
                              {{u"printableStandardFunction", CConversions::to_string(printable)}});
    AppendApplicationId(m_template, element, applicationId);
    return Add(element, std::make_unique<CFunctionActiveX>(id, m_status, progId, m_uiManager), availability);
}

template <class Function>
Function& CFunctionManagerImpl::Add(const XMLElementPtr& element, std::unique_ptr<Function> function,
                                    FunctionAvailability availability) {
    // Taken before the pointer is moved away. The object itself does not move when the map takes
    // ownership, so the reference stays valid until Clear.
    Function& added = *function;
    added.SetAvailability(availability);
    const XMLNodePtr list = m_template->selectSingleNode(u"//Functions");
    IXMLDOMNode& functions = *list;  // a document without one fails before anything is registered
    // Comes before the element is appended because it throws for an id that is taken; the document
    // then gets no second element with the same functionId.
    RegisterFunction(std::move(function));
    functions.appendChild(element);
    return added;
}

void CFunctionManagerImpl::RegisterFunction(std::unique_ptr<IFunction> function) {
    const std::int32_t id = function->GetId();
    // When the id is taken, try_emplace leaves the registered function as it is, and the new one
    // is destroyed with the parameter.
    if (!m_functions.try_emplace(id, std::move(function)).second)
        throw CBaseException(CLocation("CFunctionManagerImpl::RegisterFunction"), ERROR_INVALID_KEY);
}

_bstr_t CFunctionManagerImpl::GetXML(const _bstr_t& operationPhase) {
    const CLocation here("CFunctionManagerImpl::GetXML");
    return WithLocation(here, [&] {
        if (!m_template)
            throw CBaseException(here, ERROR_NOT_INITIALIZED);
        // Read before anything is updated, so a phase document that is not valid leaves the
        // template as it was.
        const std::int32_t phase = GetOperationPhase(operationPhase);
        UpdateFunctions(phase);
        // Runs after the update, so the device-specific part has the last word. It gets the
        // template itself and not a copy: what it changes stays there, and CheckFunctionAvailable
        // sees it too. The next update overwrites only what UpdateFunctions sets.
        m_callback.Callback_UpdateFunctions(m_template, phase);
        return m_template->xml();
    });
}

std::int32_t CFunctionManagerImpl::GetOperationPhase(const _bstr_t& document) {
    return WithLocation("CFunctionManagerImpl::GetOperationPhase", [&] {
        CXMLLoader& loader = GetXMLLoader();
        const XMLDocumentPtr phase = loader.LoadFromString(document, false, g_fdtCommonNamespaceManager);
        loader.CheckNamespace(phase, u"x-schema:FDTOperationPhaseSchema.xml");
        return FdtOperationPhaseFromString(CXMLUtilities::GetNodeValue(phase, u"//@operationPhase"));
    });
}

// Goes from the registered functions to their elements. An element whose id nobody registered is
// not touched and keeps what the template or the callback gave it.
void CFunctionManagerImpl::UpdateFunctions(std::int32_t operationPhase) {
    for (const auto& [id, function] : m_functions) {
        const _bstr_t isEnabled = CConversions::to_string(function->IsAvailable(operationPhase));
        const _bstr_t isVisible = CConversions::to_string(function->IsVisible(operationPhase));
        const _bstr_t isChecked = CConversions::to_string(function->IsChecked(operationPhase));
        // A template may show the same function in several places; each of its elements gets the
        // same state.
        for (const XMLNodePtr element : m_template->selectNodes(ElementOfFunction(id))) {
            CXMLUtilities::SetNodeValue(element, u"Status/@enabled", isEnabled);
            CXMLUtilities::SetNodeValue(element, u"Status/@visible", isVisible);
            CXMLUtilities::SetNodeValue(element, u"Status/@checked", isChecked);
            // Without a label of its own, the function keeps the one from the template, already
            // translated when that was taken.
            if (function->HasLabel())
                CXMLUtilities::SetNodeValue(element, u"./@label", function->GetLabel());
            if (function->HasName())
                CXMLUtilities::SetNodeValue(element, u"./@fdt:name", function->GetName());
        }
    }
}

// ---- Function calls ---------------------------------------------------------------------------------------

IFunction* CFunctionManagerImpl::FindFunction(std::int32_t id) {
    const auto found = m_functions.find(id);
    return found != m_functions.end() ? found->second.get() : nullptr;
}

std::int32_t CFunctionManagerImpl::GetFunctionId(const _bstr_t& functionCall) {
    return WithLocation("CFunctionManagerImpl::GetFunctionId", [&] {
        CXMLLoader& loader = GetXMLLoader();
        const XMLDocumentPtr call = loader.LoadFromString(functionCall, true, g_fdtCommonNamespaceManager);
        loader.CheckNamespace(call, u"x-schema:DTMFunctionCallSchema.xml");
        const XMLNodePtr id = call->selectSingleNode(u"//@func:functionId");
        // A call without the attribute yields 0, which the callers then look up like any other id.
        // A value that is no number fails in the conversion.
        return id ? id->nodeValue().ChangeType(VT_I4).lVal : 0;
    });
}

_bstr_t CFunctionManagerImpl::FindActiveXClassId(const _bstr_t& functionCall) {
    const _bstr_t progId = FindActiveXProgId(functionCall);
    CLSID classId;
    if (FAILED(CLSIDFromProgID(progId, &classId)))
        throw CBaseException(CLocation("CFunctionManagerImpl::FindActiveXClassId"), ERROR_INVALID_PROGID,
                             progId);
    // The text has 38 characters, such as {00000000-0000-0000-0000-000000000000}; the 36 between
    // the braces are returned.
    const _bstr_t inBraces = StringFromCLSID(classId);
    return inBraces.str().substr(1, inBraces.length() - 2);
}

_bstr_t CFunctionManagerImpl::FindActiveXProgId(const _bstr_t& functionCall) {
    // An unknown id gives a null pointer, and the cast of that is null again, so unknown functions
    // and those without a control end in the same error.
    const auto* const control =
        dynamic_cast<IFunctionActiveXInfo*>(FindFunction(GetFunctionId(functionCall)));
    if (control == nullptr)
        throw CBaseException(CLocation("CFunctionManagerImpl::FindActiveXProgId"), ERROR_FUNCTION_NOT_FOUND,
                             functionCall);
    return control->GetProgId();
}

void CFunctionManagerImpl::ExecuteFunction(const _bstr_t& invokeId, const _bstr_t& functionCall) {
    const CLocation here("CFunctionManagerImpl::ExecuteFunction");
    const std::int32_t id = GetFunctionId(functionCall);
    // Goes by the enabled attribute in the document, so a function is refused as long as no update
    // has enabled it, even if its object would now say that it is available.
    CheckFunctionAvailable(id, false);
    IFunction* const function = FindFunction(id);
    // The frame itself opens user controls.
    if (dynamic_cast<IFunctionActiveXInfo*>(function) != nullptr)
        throw CBaseException(here, ERROR_FUNCTION_NOT_FOUND,
                             CConversions::to_string(id) + u" (is user interface!)");
    // The test for user controls has to come first, since CFunctionActiveX is a command as well
    // and would be opened here.
    if (auto* const command = dynamic_cast<IFunctionCommand*>(function)) {
        command->Execute(invokeId, &m_notification);
        return;
    }

    // Captured by reference and read only when the end is signalled. If the callback sets it,
    // nothing is signalled here and the device-specific part has to do it with the same invokeId.
    bool signalsLater = false;
    const auto signalEnd = [&](bool success) {
        if (!signalsLater)
            m_notification.SignalFunctionFinished(invokeId, success);
    };
    // Also reached by an id that is enabled in the document but has no object in the map; the
    // callback then decides what to do with it.
    signalEnd(WithReport(
        here, [&](const CBaseException&) { signalEnd(false); },
        [&] { return m_callback.Callback_ExecuteFunction(id, invokeId, signalsLater); }));
}

void CFunctionManagerImpl::CheckFunctionAvailable(std::int32_t id, bool forPrinting) {
    const CLocation here("CFunctionManagerImpl::CheckFunctionAvailable");
    const bool isAvailable = LogFailure(here, m_status.GetTag(), false, [&] {
        const XMLNodePtr element = m_template->selectSingleNode(ElementOfFunction(id));
        const auto isSet = [&](const OLECHAR* path) {
            return CXMLUtilities::GetNodeValue(element, path) == u"1";
        };
        // Has to precede the use of isSet, which reads below this element.
        if (!element)
            return false;
        // Printing looks at two attributes because AddFunction and AddStandardFunction write it
        // under different names. It does not ask whether the function is enabled at the moment.
        return forPrinting ? isSet(u"./@printable") || isSet(u"./@printableStandardFunction")
                           : isSet(u"./Status/@enabled");
    });
    if (!isAvailable)
        throw CBaseException(here, ERROR_FUNCTION_NOT_FOUND, CConversions::to_string(id));
}

_bstr_t CFunctionManagerImpl::BuildFunctionCall(std::int32_t id, bool check, std::int32_t operationPhase,
                                                std::int32_t applicationId) {
    // Without the check, which is the default, a call is built for any id, registered or not.
    if (check)
        CheckFunctionAvailable(id, false);
    return CreateFunctionCall(id, operationPhase, applicationId);
}

_bstr_t CFunctionManagerImpl::BuildPrintFunctionCall(std::int32_t id, bool check, std::int32_t operationPhase,
                                                     std::int32_t applicationId) {
    if (check)
        CheckFunctionAvailable(id, true);
    return CreateFunctionCall(id, operationPhase, applicationId);
}

_bstr_t CFunctionManagerImpl::CreateFunctionCall(std::int32_t id, std::int32_t operationPhase,
                                                 std::int32_t applicationId) {
    const XMLDocumentPtr document =
        GetXMLLoader().LoadFromString(emptyFunctionCall, false, g_nullNamespaceManager);
    const XMLElementPtr call = document->selectSingleNode(u"//FDTFunctionCall")->asElement();
    call->setAttribute(u"func:functionId", CConversions::to_string(id));
    call->setAttribute(u"ops:operationPhase", FdtOperationPhaseToString(operationPhase));
    // 0 stands for no application id, and the element is then left out. The operation phase is
    // written in any case.
    if (applicationId != 0)
        AppendApplicationId(document, call, applicationId);
    return document->xml();
}
