#include "frame/Page.h"

#include <set>

#include "fdt/PageProgIds.h"
#include "fdt/PageRequests.h"
#include "fdt/UIEvents.h"
#include "frame/Waiting.h"
#include "platform/ComCall.h"
#include "platform/DispatchImpl.h"
#include "platform/Numbers.h"
#include "platform/XmlDom.h"

namespace {

// With UI_EVENT_FF_REQUEST_FAILED; the refusal of a value has a text.
constexpr const OLECHAR* REQUEST_NOT_POSSIBLE = u"";

_bstr_t GetAttribute(const XMLNodePtr& element, const OLECHAR* name) {
    const XMLNodePtr attribute = element->selectSingleNode(_bstr_t(u"@") + name);
    return attribute ? attribute->text() : _bstr_t();
}

_bstr_t GetSetBits(const XMLNodePtr& control) {
    std::uint32_t value = 0;
    ReadNumber(GetAttribute(control, u"value"), value);
    const XMLNodeListPtr entries = control->selectNodes(u"BitEnumeratorList/BitEnumerator");
    if (entries->length() == 1)
        return value != 0 ? u"yes" : u"no";
    _bstr_t text;
    for (const XMLNodePtr entry : entries) {
        std::uint32_t bit = 0;
        ReadNumber(GetAttribute(entry, u"value"), bit);
        if ((value & bit) != 0)
            text += (text.empty() ? u"" : u", ") + GetAttribute(entry, u"label");
    }
    return text.empty() ? _bstr_t(u"none") : text;
}

_bstr_t GetText(const XMLNodePtr& control) {
    const _bstr_t picture = GetAttribute(control, u"imagePath");
    if (!picture.empty())
        return picture.str().substr(picture.str().rfind(u'\\') + 1);
    if (control->selectSingleNode(u"BitEnumeratorList"))
        return GetSetBits(control);
    const _bstr_t value = GetAttribute(control, u"value");
    for (const XMLNodePtr choice : control->selectNodes(u"ChoiceCollection/Choice")) {
        if (GetAttribute(choice, u"tag") == value)
            return GetAttribute(choice, u"caption");
    }
    const _bstr_t unit = GetAttribute(control, u"unit");
    return unit.empty() ? value : value + u" " + unit;
}

}  // namespace

class CPageControl : public ComObjectRoot,
                     public DispatchImpl<IUserControl, LIBID_Harrowgate>,
                     public DispatchImpl<IUserControlNotification, LIBID_Harrowgate> {
public:
    using Interfaces = InterfaceMap<IUserControl, IUserControlNotification>;

    HRESULT Notify(std::int32_t eventId, VARIANT text) override {
        m_events.emplace(eventId, _bstr_t::FromBSTR(text.bstrVal));
        return S_OK;
    }
    void ForgetEvents() { m_events.clear(); }
    bool HasHeard(std::int32_t eventId) const {
        const auto event = m_events.lower_bound({eventId, {}});
        return event != m_events.end() && event->first == eventId;
    }
    bool HasHeard(std::int32_t eventId, const _bstr_t& text) const {
        return m_events.contains({eventId, text});
    }

private:
    std::set<std::pair<std::int32_t, _bstr_t>> m_events;  // with their texts
};

CPage::CPage(const ComPtr<IUnknown>& dtm, Kind kind)
    : m_kind(kind),
      m_dataSource(kind == Kind::Online ? 2 : 1),
      m_id(kind == Kind::Online ? u"online page" : u"offline page"),
      m_services(dtm.Query<IDTMBaseServices>()),
      m_parameters(dtm.Query<IParameterAccess>()),
      m_control(MakeComObject<CPageControl>()) {
    const _bstr_t progId = kind == Kind::Online ? ONLINE_PAGE : OFFLINE_PAGE;
    const auto answer = Ask(*m_services, &IDTMBaseServices::RegisterActiveXControl, progId, m_id,
                            ComPtr<IUserControl>(m_control), kind == Kind::Offline);
    ThrowIfFailed(answer.result);
    if (!answer.value)
        throw _com_error(E_FAIL, u"The DTM does not open its " + m_id);
}

CPage::~CPage() {
    Ask(*m_services, &IDTMBaseServices::UnregisterActiveXControl, m_id, m_kind == Kind::Offline);
}

bool CPage::Request(std::int32_t kind, const _bstr_t& text) const {
    const auto answer = Ask(*m_parameters, &IParameterAccess::ManageEditSession, m_dataSource, kind, text);
    ThrowIfFailed(answer.result);
    return answer.value;
}

PageField CPage::Get(std::uint32_t parameterId) const {
    std::int32_t type = 0;
    BSTR text = nullptr;
    ThrowIfFailed(m_parameters->GetParameterDescription(m_dataSource, parameterId, &type, &text));
    const XMLDocumentPtr document = CreateDOMDocument();
    document->loadXML(_bstr_t::Adopt(text));
    const XMLNodePtr control = document->selectSingleNode(u"/ControlData");
    if (!control)
        throw _com_error(E_FAIL, u"The DTM does not describe parameter " + NumberText(parameterId));
    return {.label = GetAttribute(control, u"label"),
            .text = GetText(control),
            .isEdited = GetAttribute(control, u"modified") == u"1",
            .isKnown = GetAttribute(control, u"available") != u"0",
            .isRefreshing = GetAttribute(control, u"refreshing") == u"1"};
}

_bstr_t CPage::Enter(std::uint32_t parameterId, const _bstr_t& value) const {
    const auto answer =
        Ask(*m_parameters, &IParameterAccess::SetEngineeringValue, m_dataSource, parameterId, value);
    ThrowIfFailed(answer.result);
    return answer.value;
}

bool CPage::Apply() {
    return SUCCEEDED(
        Ask(*m_parameters, &IParameterAccess::ManageEditSession, m_dataSource, EDIT_APPLY, _bstr_t()).result);
}

void CPage::Discard() {
    Request(EDIT_DISCARD);
}

bool CPage::Read(std::span<const std::uint32_t> parameterIds) {
    // The DTM takes requests for values only when it has reached the device.
    if (!Identify())
        return false;
    for (const std::uint32_t id : parameterIds)
        Ask(*m_parameters, &IParameterAccess::RequestParameterRead, m_dataSource, m_id, id, false);
    // It works off its requests in their order, so the answer to this one comes after all values.
    return Identify();
}

bool CPage::Identify() {
    m_control->ForgetEvents();
    if (!Request(EDIT_SM_IDENTIFY))
        return false;
    const auto hasEnded = [this] {
        return m_control->HasHeard(UI_EVENT_OBJECT_DICTIONARY_OR_SM_IDENTIFY) ||
               m_control->HasHeard(UI_EVENT_FF_REQUEST_FAILED, REQUEST_NOT_POSSIBLE);
    };
    Await(hasEnded, u"the device");
    return m_control->HasHeard(UI_EVENT_OBJECT_DICTIONARY_OR_SM_IDENTIFY);
}
