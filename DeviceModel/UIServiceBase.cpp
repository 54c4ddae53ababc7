/*
 * Answers user interfaces with XML for views and parameters, and enters their edits into a data
 * set. Requests for XML hold m_lock and go to the two builders; once a builder is gone, they log
 * that and answer with an empty element. SetEngineeringValue also takes the lock of the parameter
 * model and turns a failure into a text for the user. The actions before and after an edit take
 * neither lock here and go straight to the primitive parameters.
 */
#include "DeviceModel/UIServiceBase.h"

#include <stdexcept>

#include "DeviceModel/DataTypeTable.h"
#include "DeviceModel/ParameterDescriptionBuilder.h"
#include "foundation/CatchLadder.h"
#include "foundation/LanguageSupport.h"
#include "foundation/TextFormat.h"
#include "foundation/XMLLoader.h"
#include "platform/Numbers.h"

namespace {

constexpr const OLECHAR* NO_VIEW_DATA = u"<ViewData />";
constexpr const OLECHAR* NO_CONTROL_DATA = u"<ControlData />";

// Expects attribute nodes whose text is a parameter id, and runs the actions in the order of the
// nodes. An exception from one action leaves the loop, so the parameters after it get none.
void ExecutePreEditActionsOf(IVirtualMemory& memory, const XMLNodeListPtr& tags) {
    for (const XMLNodePtr tag : tags) {
        std::uint32_t id = 0;
        // The other tags are names of methods.
        if (ReadNumber(tag->text(), id) != NumberReading::Done)
            continue;
        // The cast gives null for an unknown id as well as for a parameter that is not primitive;
        // both are passed over.
        if (const auto parameter = dynamic_cast<CPrimitiveParameter*>(memory.GetParameter(id)))
            parameter->ExecutePreEditAction();
    }
}

// An edit that breaks off half-way, in an updater perhaps, must leave nothing behind that could be applied.
class CEditGuard {
public:
    // The copy comes from the buffer administration of the data set and not from the edited
    // parameter alone, since updaters change other parameters as well.
    explicit CEditGuard(IVirtualMemory& memory) : m_buffers(memory.GetBufferAdministration()) {
        m_buffers.CopyValuesTo(m_former);
    }
    // Also runs while an exception passes through, which is the case it is there for: Complete has
    // not been reached then.
    ~CEditGuard() {
        if (!m_isComplete)
            m_buffers.CopyValuesFrom(m_former);
    }
    // A copy of the guard would put the former values back a second time, over whatever had been
    // entered since.
    CEditGuard(const CEditGuard&) = delete;
    CEditGuard& operator=(const CEditGuard&) = delete;

    void Complete() { m_isComplete = true; }

private:
    IParameterBufferAdministration& m_buffers;
    CBinaryBuffer m_former;
    bool m_isComplete = false;
};

// Gives both overloads of ExecutePreEditActions the same log record. The failure ends here, so a
// layout that cannot be parsed does not keep the caller from going on.
template <class Body>
void LogPreEditFailure(Body&& body) {
    LogFailure("CUIServiceBase::ExecutePreEditActions", u"Error in ExecutePreEditActions()",
               std::forward<Body>(body));
}

}  // namespace

CUIServiceBase::CUIServiceBase(IParameters& parameters, ICommonServices& services, IOperations* operations)
    : m_parameters(parameters),
      m_services(services),
      m_operations(operations),
      m_viewBuilder(std::make_unique<CViewBuilder>(operations)),
      m_descriptionBuilder(std::make_unique<CParameterDescriptionBuilder>()) {}

void CUIServiceBase::ReleaseBuilders() {
    CAutoLock lock(&m_lock);
    m_viewBuilder.reset();
    m_descriptionBuilder.reset();
}

void CUIServiceBase::LogError(const _bstr_t& message, const _bstr_t& details) {
    m_services.GetDeviceModelLogger().Log(MODEL_LOG_ERROR, message, details);
}

void CUIServiceBase::LogMissingBuilder(const OLECHAR* operation, const OLECHAR* builder) {
    LogError(FormatText(u"Error in CUIServiceBase::%s - there is no %s available", {operation, builder}));
}

_bstr_t CUIServiceBase::GetViewData(std::int32_t dataSet, const _bstr_t& controlList) {
    // Held for the whole call, because the view builder works with the description builder, which
    // SetParameterDescriptionBuilder could otherwise replace meanwhile.
    CAutoLock lock(&m_lock);
    if (m_viewBuilder == nullptr || m_descriptionBuilder == nullptr) {
        LogMissingBuilder(u"GetViewData", u"view builder");
        return NO_VIEW_DATA;
    }
    return m_viewBuilder->GetViewData(m_parameters.GetVirtualMemory(dataSet), *m_descriptionBuilder,
                                      controlList);
}

_bstr_t CUIServiceBase::GetViewDataEx(const CUserInfo* user, const _bstr_t& progId, std::int32_t dataSet,
                                      std::int32_t viewId) {
    CAutoLock lock(&m_lock);
    if (m_viewBuilder == nullptr) {
        LogMissingBuilder(u"GetViewData", u"view builder");
        return NO_VIEW_DATA;
    }
    // GetLayoutDescriptionEx is virtual and runs with m_lock held. An override may take that lock
    // again, as a critical section lets its owner enter repeatedly, but it must keep to the lock
    // order.
    return m_viewBuilder->GetViewDataEx(GetLayoutDescriptionEx(user, progId, dataSet, viewId), viewId);
}

_bstr_t CUIServiceBase::GetParameterDescription(std::int32_t dataSet, std::uint32_t parameterId,
                                                std::int32_t& parameterType) {
    CAutoLock lock(&m_lock);
    if (m_descriptionBuilder == nullptr) {
        LogMissingBuilder(u"GetParameterDescription", u"parameter description builder");
        LogMissingBuilder(u"GetParameterDescription", u"custom parameter description builder");
        // The caller's variable is set on this path too, so that it never goes on with a type left
        // from before.
        parameterType = PARAMETER_UNSPECIFIED;
        return NO_CONTROL_DATA;
    }
    return m_descriptionBuilder->GetParameterDescription(m_parameters.GetVirtualMemory(dataSet), parameterId,
                                                         parameterType);
}

_bstr_t CUIServiceBase::GetParameterDescription(std::int32_t dataSet, std::uint32_t parameterId) {
    CAutoLock lock(&m_lock);
    if (m_descriptionBuilder == nullptr) {
        LogMissingBuilder(u"GetParameterDescription", u"parameter description builder");
        return NO_CONTROL_DATA;
    }
    CXMLDocumentWriter writer;
    m_descriptionBuilder->GetParameterDescription(m_parameters.GetVirtualMemory(dataSet), parameterId, true,
                                                  writer);
    return writer.GetXML();
}

// Answers an empty text when the value was taken, and otherwise a message for the user. A refusal
// arrives as the result of EnterValue, a failure as an exception; the caller sees no difference
// between them.
_bstr_t CUIServiceBase::SetEngineeringValue(std::int32_t dataSet, std::uint32_t parameterId,
                                            const _bstr_t& value) {
    // Updaters that run with the change may ask for menus, so both locks are taken, in this order.
    CAutoLock lock(&m_lock);
    CAutoLock modelLock(&m_parameters.GetLock());
    const OLECHAR* key = u"UISERVICE_UNKNOWN_ERROR";
    _bstr_t error;
    const CBaseException failure = CatchFailure("CUIServiceBase::SetEngineeringValue", [&] {
        // This inner try only picks the message. The exception is thrown on, so that CatchFailure
        // still gets its details for the log.
        try {
            error = EnterValue(dataSet, parameterId, value);
        } catch (const std::invalid_argument&) {
            key = u"UISERVICE_NONEXISTENT_VIEW";
            throw;
        }
    });
    if (!failure.IsSet())
        return error;
    error = Translate(key);
    LogError(failure.Format(u"Error in CUIServiceBase::SetEngineeringValue - %m %d"), error);
    return error;
}

_bstr_t CUIServiceBase::EnterValue(std::int32_t dataSet, std::uint32_t parameterId, const _bstr_t& value) {
    IVirtualMemory& memory = m_parameters.GetVirtualMemory(dataSet);
    CParameterBase* const parameter = memory.GetParameter(parameterId);
    if (parameter == nullptr) {
        const _bstr_t error = Translate(u"UISERVICE_NONEXISTENT_PARAM");
        LogError(error, FormatText(u"ParameterID: %d", {parameterId}));
        return error;
    }
    // Created after the lookup, so an unknown id costs no copy of the buffers.
    CEditGuard guard(memory);
    _bstr_t error;
    const bool isTaken = parameter->SetFromEngineeringValue(value, error);
    // A refusal counts as complete too; only an exception from the setter brings the former values
    // back.
    guard.Complete();
    if (isTaken)
        return {};
    // A refusal without a message gets a general one, since an empty answer would mean that the
    // value was taken.
    return error.empty() ? Translate(u"UISERVICE_UNKNOWN_FAIL") : error;
}

// Works on the one view with the given id: viewId 7 selects GenericView[@viewId='7'], and every
// tag attribute at any depth below it is used. If the layout has no such view, nothing happens.
void CUIServiceBase::ExecutePreEditActions(std::int32_t dataSet, const _bstr_t& layout, std::int32_t viewId) {
    LogPreEditFailure([&] {
        const XMLDocumentPtr document = GetXMLLoader().LoadFromString(layout, false, g_nullNamespaceManager);
        const XMLNodePtr view = document->selectSingleNode(
            u"//UILayoutDescription/ApplicationArea/GenericView[@viewId='" + NumberText(viewId) + u"']");
        if (view)
            ExecutePreEditActionsOf(m_parameters.GetVirtualMemory(dataSet), view->selectNodes(u".//@tag"));
    });
}

// Here the tags come from a flat list, so only Control elements directly below ListOfControls
// count.
void CUIServiceBase::ExecutePreEditActions(std::int32_t dataSet, const _bstr_t& controlList) {
    LogPreEditFailure([&] {
        const XMLDocumentPtr list = GetXMLLoader().LoadFromString(controlList, true, g_nullNamespaceManager);
        ExecutePreEditActionsOf(m_parameters.GetVirtualMemory(dataSet),
                                list->selectNodes(u"/ListOfControls/Control/@tag"));
    });
}

// Unlike the actions before an edit, this one is not wrapped in LogPreEditFailure, so an exception
// from the action reaches the caller.
void CUIServiceBase::ExecutePostEditAction(std::int32_t dataSet, std::uint32_t parameterId) {
    IVirtualMemory& memory = m_parameters.GetVirtualMemory(dataSet);
    if (const auto parameter = dynamic_cast<CPrimitiveParameter*>(memory.GetParameter(parameterId)))
        parameter->ExecutePostEditAction();
}

void CUIServiceBase::SetParameterDescriptionBuilder(std::unique_ptr<IParameterDescriptionBuilder> builder) {
    CAutoLock lock(&m_lock);
    // A missing view builder means that ReleaseBuilders has run. A new description builder is then
    // dropped, so that the service stays switched off as a whole.
    m_descriptionBuilder = m_viewBuilder != nullptr ? std::move(builder) : nullptr;
}
