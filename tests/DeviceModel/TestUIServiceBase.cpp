/*
 * Checks the XML that the UI service base gives to views, how it enters values, and which edit
 * actions it runs. A view asks with a list of control tags; numbers are taken as parameter ids and
 * names are looked up as methods. The fixture connects a test device model, a method store and the
 * service, and updaters or methods with a given body provoke failures or count runs. Requests that
 * cannot be served are expected to give an empty element or a message, with an error in the log
 * where the tests count them.
 */
#include "DeviceModel/UIServiceBase.h"

#include <algorithm>
#include <functional>
#include <stdexcept>
#include <thread>

#include "DeviceModel/DataTypeTable.h"
#include "DeviceModel/Operations.h"
#include "foundation/LanguageSupport.h"
#include "foundation/XMLLoader.h"
#include "foundation/XMLUtilities.h"
#include "platform/Numbers.h"
#include "tests/support/CapturedLog.h"
#include "tests/support/TestDeviceModel.h"

namespace {

// The layout functions are filled in only to make the class concrete, and ReleaseBuilders is made
// public for the test without builders.
class Service : public CUIServiceBase {
public:
    using CUIServiceBase::CUIServiceBase;
    using CUIServiceBase::ReleaseBuilders;
    _bstr_t GetLayoutDescription(const CUserInfo*, const _bstr_t&, std::int32_t) override { return {}; }
    _bstr_t GetLayoutDescriptionEx(const CUserInfo*, const _bstr_t&, std::int32_t, std::int32_t) override {
        return {};
    }
};

// Label and help are text keys, so a description built from them shows the translations mode and
// alarms.
class TestMethod : public IMethod {
public:
    explicit TestMethod(std::function<void()> body = [] {}) : m_body(std::move(body)) {}
    void Execute(const _bstr_t&) override { m_body(); }
    void Cancel() override {}
    void OnResponse(const _bstr_t&) override {}
    bool RefusesCancel() const override { return false; }
    _bstr_t GetLabel() const override { return u"MODE"; }
    _bstr_t GetHelp() const override { return u"ALARMS"; }
    bool IsOffered() const override { return true; }
    _bstr_t GetIcon() const override { return {}; }
    _bstr_t GetButtonText() const override { return {}; }

private:
    const std::function<void()> m_body;
};

// The body may throw, which makes the entry of a value fail from within an updater.
class TestUpdater : public CUpdaterBase {
public:
    TestUpdater(IVirtualMemory& memory, std::function<void()> body)
        : CUpdaterBase(memory, nullptr), m_body(std::move(body)) {}
    void Update() override { m_body(); }

private:
    const std::function<void()> m_body;
};

// Tags are inserted without escaping, so they must not contain quotes or markup characters.
std::string ListOfControls(std::initializer_list<std::string> tags) {
    std::string list = "<ListOfControls>";
    for (const std::string& tag : tags)
        list += "<Control tag='" + tag + "'/>";
    return list + "</ListOfControls>";
}

auto CountErrors(const CapturedLog& log) {
    return std::ranges::count_if(log.Records(),
                                 [](const std::string& record) { return record.starts_with("Level: 1"); });
}

class UIServiceBase : public testing::Test {
protected:
    UIServiceBase() {
        // The store knows the method by its number and the name lookup ties Calibrate to the same
        // number. Both are needed before a tag with that name finds the method.
        m_environment.methodStore->AddMethod(7, std::make_unique<TestMethod>());
        m_model.services.GetNameLookup().AddName(7, u"Calibrate");
    }

    _bstr_t GetViewData(std::initializer_list<std::string> tags) {
        return m_service.GetViewData(DATA_SET_ONLINE, _bstr_t::FromUtf8(ListOfControls(tags)));
    }

    // The order of these members matters: the environment uses the services of the model, the
    // operations use the environment, and the service uses the model and the operations. They are
    // destroyed in reverse.
    TestDeviceModel m_model;
    struct Environment : CMethodEnvironment {
        explicit Environment(ICommonServices& services) { commonServices = &services; }
    } m_environment{m_model.services};
    COperations m_operations{m_environment};
    Service m_service{m_model.parameters, m_model.services, &m_operations};
};

TEST_F(UIServiceBase, DescribesTheControlsOfAViewInTheirOrder) {
    _bstr_t error;
    ASSERT_TRUE(m_model.Online(DESCRIPTION).SetFromEngineeringValue(u"{MODE}", error));
    m_model.Online(DESCRIPTION).SetUnit(u"BRACED");
    GetLanguageSupport().SetText(u"BRACED", u"{MODE}");
    // The tags stand for a parameter, a method, no target, another parameter and an id that does
    // not exist. Each gets an element, so the view can match answers to its controls by position.
    const _bstr_t view =
        GetViewData({std::to_string(DESCRIPTION), "Calibrate", "", std::to_string(POSITION), "99"});
    const XMLElementPtr root =
        GetXMLLoader().LoadFromString(view, false, g_nullNamespaceManager)->documentElement();
    const XMLNodeListPtr controls = root->childNodes();
    ASSERT_EQ(controls->length(), 5);
    // What stands in braces is a key, but not in a value.
    EXPECT_EQ(CXMLUtilities::GetAttributeValue(controls->item(0), {}, u"value"), u"{MODE}");
    // The key BRACED leads to the text {MODE}, which is itself looked up again and ends as mode.
    EXPECT_EQ(CXMLUtilities::GetAttributeValue(controls->item(0), {}, u"unit"), u"mode");
    EXPECT_EQ(
        controls->item(1)->xml(),
        u"<ControlData name=\"\" tag=\"Calibrate\" tooltip=\"alarms\" label=\"mode\" onlineMethod=\"1\"/>");
    EXPECT_EQ(controls->item(2)->xml(), u"<ControlData name=\"\"/>");
    EXPECT_EQ(CXMLUtilities::GetAttributeValue(controls->item(3), {}, u"name"), u"POSITION");
    EXPECT_EQ(controls->item(4)->xml(), u"<ControlData/>");
}

TEST_F(UIServiceBase, AnswersAnEmptyViewForListsThatCannotBeServed) {
    // One unknown name spoils the whole list, even though POSITION could be served. An unknown
    // number such as 99 merely gives an empty element.
    for (const std::string& list :
         {ListOfControls({std::to_string(POSITION), "Unknown"}), std::string("no document")}) {
        const CapturedLog log;
        EXPECT_EQ(m_service.GetViewData(DATA_SET_ONLINE, _bstr_t::FromUtf8(list)), u"<ViewData />");
        EXPECT_EQ(CountErrors(log), 1);
    }
    // An empty list is served normally. Its answer lacks the space before the slash that marks the
    // fixed answer for failures.
    EXPECT_EQ(GetViewData({}), u"<ViewData/>");
}

TEST_F(UIServiceBase, EntersValuesOrSaysWhyNot) {
    // Entering a value for the given parameter runs the updater, whose exception then has to be
    // turned into an answer.
    const auto fail = [&](TestParameterId id, std::function<void()> body) {
        m_model.Online(id).AddUpdater(std::make_unique<TestUpdater>(m_model.online, std::move(body)));
    };
    fail(RUNNING_TIME, [] { throw std::invalid_argument("view"); });
    fail(STROKES, [] { throw std::runtime_error("other"); });
    // The expected messages come from the numeric parameter itself. The cast to a reference throws
    // if POSITION is of another kind.
    const auto& position = dynamic_cast<CNumericParameter&>(m_model.Online(POSITION));
    // The type of the exception selects the message: invalid_argument is taken for a missing view,
    // another exception and the invalid data set 9 for an unknown error. The valid 42 comes first,
    // so the later refusals can be shown to leave it in place.
    const struct {
        std::int32_t dataSet;
        std::uint32_t id;
        const OLECHAR* value;
        _bstr_t answer;
    } cases[] = {
        {DATA_SET_ONLINE, POSITION, u"42", {}},
        {DATA_SET_ONLINE, POSITION, u"101", position.GetOutOfRangeText()},
        {DATA_SET_ONLINE, POSITION, u"wide", position.GetInvalidNumberText()},
        {DATA_SET_ONLINE, 2147483649, u"1", Translate(u"UISERVICE_NONEXISTENT_PARAM")},
        {DATA_SET_ONLINE, RUNNING_TIME, u"1", Translate(u"UISERVICE_NONEXISTENT_VIEW")},
        {DATA_SET_ONLINE, STROKES, u"1", Translate(u"UISERVICE_UNKNOWN_ERROR")},
        {9, POSITION, u"1", Translate(u"UISERVICE_UNKNOWN_ERROR")},
    };
    const CapturedLog log;
    for (const auto& expected : cases)
        EXPECT_EQ(m_service.SetEngineeringValue(expected.dataSet, expected.id, expected.value),
                  expected.answer);
    EXPECT_EQ(m_model.Online(POSITION).GetEngineeringValue(), u"42");
    EXPECT_EQ(m_model.Offline(POSITION).GetEngineeringValue(), u"0");
    EXPECT_EQ(m_model.online.GetModifiedParameters(), std::vector<std::uint32_t>{POSITION});
    // The log writes the id as a signed number: 2147483649 less 2 to the power of 32 is
    // -2147483647.
    EXPECT_TRUE(std::ranges::any_of(log.Records(), [](const std::string& record) {
        return record.find("ParameterID: -2147483647") != std::string::npos;
    }));
}

TEST_F(UIServiceBase, RunsTheEditActionsOfShownParameters) {
    int runs = 0;
    m_environment.methodStore->AddMethod(8, std::make_unique<TestMethod>([&] { ++runs; }));
    for (const std::uint32_t id : {std::uint32_t{POSITION}, std::uint32_t{LOCAL_NOTE}}) {
        m_model.Offline(id).SetPreEditAction(8, &m_operations);
        m_model.Offline(id).AddPostEditAction(8, &m_operations);
    }
    // Identifiers that exist in the DTM alone do not fit a signed number.
    const std::string list = ListOfControls({std::to_string(POSITION), "abc", std::to_string(LOCAL_NOTE)});
    m_service.ExecutePreEditActions(DATA_SET_OFFLINE, _bstr_t::FromUtf8(list));
    EXPECT_EQ(runs, 2);

    // In a layout, the tags are searched below the view with the requested viewId, whatever the
    // element that carries them is called. View 4 does not exist and runs nothing.
    const _bstr_t layout = u"<UILayoutDescription><ApplicationArea><GenericView viewId='3'><a tag='" +
                           NumberText(std::uint32_t{POSITION}) +
                           u"'/></GenericView></ApplicationArea></UILayoutDescription>";
    m_service.ExecutePreEditActions(DATA_SET_OFFLINE, layout, 4);
    EXPECT_EQ(runs, 2);
    m_service.ExecutePreEditActions(DATA_SET_OFFLINE, layout, 3);
    EXPECT_EQ(runs, 3);
    m_service.ExecutePostEditAction(DATA_SET_OFFLINE, POSITION);
    EXPECT_EQ(runs, 4);

    const CapturedLog log;
    // Neither a text that is no document nor a wrong data set reaches the caller as an exception.
    // Each leaves one error in the log and starts no method.
    m_service.ExecutePreEditActions(DATA_SET_OFFLINE, u"no document");
    m_service.ExecutePreEditActions(9, layout, 3);
    EXPECT_EQ(runs, 4);
    EXPECT_EQ(CountErrors(log), 2);
}

TEST_F(UIServiceBase, AnswersEmptyWithoutBuilders) {
    const auto expectEmpty = [&] {
        std::int32_t type = 0;
        EXPECT_EQ(GetViewData({std::to_string(POSITION)}), u"<ViewData />");
        EXPECT_EQ(m_service.GetParameterDescription(DATA_SET_ONLINE, POSITION, type), u"<ControlData />");
        EXPECT_EQ(m_service.GetParameterDescription(DATA_SET_ONLINE, POSITION), u"<ControlData />");
        EXPECT_EQ(type, PARAMETER_UNSPECIFIED);
    };
    // Losing the description builder alone is enough to empty the whole view. The second round
    // repeats the checks after the service has released its builders.
    m_service.SetParameterDescriptionBuilder(nullptr);
    expectEmpty();
    m_service.ReleaseBuilders();
    expectEmpty();
}

using UIServiceBaseThreads = UIServiceBase;

TEST_F(UIServiceBaseThreads, ShowWholeValuesWhileTheDeviceSendsOthers) {
    // The first name is stored before the thread starts, so that even the earliest view finds one
    // of the two expected texts.
    m_model.online.StoreRawValue(DESCRIPTION, std::vector<std::uint8_t>(10, 'A'));
    std::thread device([&] {
        for (int i = 0; i < 300; ++i) {
            const std::vector<std::uint8_t> name(10, i % 2 == 0 ? 'A' : 'B');
            m_model.online.StoreRawValue(DESCRIPTION, name);
        }
    });
    // The numbers stay below 101, which POSITION refuses. The checks in this loop must not return
    // early, as ASSERT would: destroying a thread that was not joined ends the program.
    for (int i = 0; i < 100; ++i) {
        EXPECT_EQ(m_service.SetEngineeringValue(DATA_SET_ONLINE, POSITION, NumberText(i)), u"");
        const std::string view =
            GetViewData({std::to_string(DESCRIPTION), std::to_string(POSITION)}).ToUtf8();
        // A mixture of both letters would mean that the view read the bytes while they were being
        // replaced.
        EXPECT_TRUE(view.find("value=\"AAAAAAAAAA\"") != std::string::npos ||
                    view.find("value=\"BBBBBBBBBB\"") != std::string::npos)
            << view;
        // The device thread does not touch POSITION, so the number just entered has to appear in
        // the view.
        EXPECT_NE(view.find("value=\"" + std::to_string(i) + "\""), std::string::npos);
    }
    device.join();
}

}  // namespace
