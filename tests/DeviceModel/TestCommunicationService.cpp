#include <stdexcept>

#include "tests/support/ExpectError.h"
#include "tests/support/TestDeviceModel.h"

namespace {

using Texts = std::vector<std::string>;

// The actions that the device model starts, and how they end.
class TestActions : public IOperations {
public:
    bool StartMethod(std::int32_t id, const _bstr_t&) override {
        started.push_back(id);
        if (id == throwing)
            throw std::runtime_error("broken");
        return id != failing;
    }
    bool StartMethodByName(const _bstr_t&, const _bstr_t&) override { return true; }
    bool CancelMethod() override { return false; }
    bool CanCancelMethod() override { return true; }
    bool OnMethodResponse(const _bstr_t&) override { return false; }
    IMethod* GetMethod(std::int32_t) override { return nullptr; }
    IMethod* GetMethodByName(const _bstr_t&) override { return nullptr; }
    bool IsMethodRunning() override { return false; }

    std::vector<std::int32_t> started;
    std::int32_t failing = 0;
    std::int32_t throwing = 0;
};

class Communication : public testing::Test {
protected:
    std::string Text(std::uint32_t id) { return m_model.Online(id).GetEngineeringValue().ToUtf8(); }

    TestDeviceModel m_model;
    SimulatedDevice& m_device = m_model.device;
};

TEST_F(Communication, CarriesEveryKindOfValueBothWays) {
    for (const std::uint32_t id : m_model.online.GetParameterIds()) {
        const std::uint16_t index = GetObjectIndex(id);
        if (index == 0 || !m_model.Online(id).IsVisible() ||
            m_model.Online(id).GetHandling() != HANDLING_READ_WRITE)
            continue;
        SCOPED_TRACE(m_model.Online(id).GetName());
        const std::string bytes = m_device.GetBytes(index).ToUtf8();
        m_device.ReadParameter(id);
        m_device.TakeAccesses();
        m_device.WriteParameter(id, false);
        EXPECT_EQ(m_device.TakeAccesses(), Texts{"write " + std::to_string(index) + " " + bytes});
    }
    EXPECT_EQ(Text(STROKES), "100000");
    EXPECT_EQ(Text(TRAVEL), "-16");
    EXPECT_EQ(Text(TAG_NAME), "VALVE-01");
    EXPECT_EQ(Text(DESCRIPTION), "MAIN VALVE");
    EXPECT_EQ(Text(CYCLES_CLOSE), "11");
    EXPECT_EQ(m_model.notification.TakeErrors(), Texts{});
}

TEST_F(Communication, LeavesOutWhatMayNotBeTransferred) {
    m_model.Online(MODE).SetHandling(HANDLING_NONE);
    m_model.Online(SLOPE).SetHandling(HANDLING_READ);
    m_model.Online(SLOPE).SetOpenBreakoutSetting(true);
    const struct {
        std::uint32_t id;
        Texts reads;
        Texts writes;
    } cases[] = {
        {HIDDEN_VALUE, {}, {}},
        {FIRMWARE, {"read 36"}, {}},
        {RESET_COMMAND, {}, {"write 37 00"}},
        {MODE, {}, {}},
        {SLOPE, {"read 15"}, {"write 15 FF38"}},
    };
    for (const auto& each : cases) {
        SCOPED_TRACE(m_model.Online(each.id).GetName());
        m_device.ReadParameter(each.id);
        EXPECT_EQ(m_device.TakeAccesses(), each.reads);
        m_device.WriteParameter(each.id, false);
        EXPECT_EQ(m_device.TakeAccesses(), each.writes);
    }
    m_device.ReadParameter(LOCAL_NOTE);
    EXPECT_EQ(m_device.TakeAccesses(), Texts{});
    EXPECT_ANY_THROW(m_device.WriteParameter(LOCAL_NOTE, false));

    // A command may be known by an identifier that is no parameter.
    m_device.GetCommandSelector().RegisterCommand(0x77, {36, 0}, COMMAND_READ);
    m_device.ReadParameter(0x77);
    EXPECT_EQ(m_device.TakeAccesses(), Texts{"read 36"});
}

TEST_F(Communication, ReportsEveryFailureAndKeepsTheValues) {
    const std::string reading = "Reading \"running_time\" from the device failed";
    const struct {
        DeviceAnswer answer;
        ErrorCode code;
    } cases[] = {
        {ANSWER_REFUSED, ERROR_DEVICE_MODEL},
        {ANSWER_SILENT, ERROR_TIMEOUT},
        {ANSWER_SHORT, ERROR_INVALID_INDEX},
    };
    m_device.ReadParameter(RUNNING_TIME);
    m_device.SetBytes(GetObjectIndex(RUNNING_TIME), u"1111");
    for (const auto& each : cases) {
        m_device.SetAnswer(GetObjectIndex(RUNNING_TIME), each.answer);
        try {
            m_device.ReadParameter(RUNNING_TIME);
            ADD_FAILURE() << "no failure for " << each.answer;
        } catch (const CBaseException& error) {
            EXPECT_EQ(error.GetCode(), each.code);
        }
        EXPECT_EQ(Text(RUNNING_TIME), "250");
        EXPECT_EQ(m_model.notification.TakeErrors(), Texts{reading});
        EXPECT_FALSE(m_model.Online(RUNNING_TIME).IsKnown());
    }

    m_device.SetAnswer(GetObjectIndex(RUNNING_TIME), ANSWER_REFUSED);
    EXPECT_ERROR(m_device.WriteParameter(RUNNING_TIME, false), ERROR_DEVICE_MODEL, u"");
    EXPECT_EQ(m_model.notification.TakeErrors(), (Texts{"Communication with the device failed",
                                                        "Writing \"running_time\" to the device failed"}));

    for (const std::uint32_t id : {std::uint32_t{0x77}, std::uint32_t{PICTURE}}) {
        EXPECT_ANY_THROW(m_device.ReadParameter(id));
        EXPECT_EQ(m_model.notification.TakeErrors(),
                  Texts{"There is no parameter with the number " + std::to_string(id)});
    }
}

TEST_F(Communication, ReadsUnitsBeforeTheirValues) {
    m_model.Online(CYCLES_OPEN).SetUnitParameter(&m_model.Online(TORQUE_UNIT));
    m_model.Online(CYCLES_CLOSE).SetUnitParameter(&m_model.Online(TORQUE_UNIT));
    m_model.Online(CYCLES_STATE).SetUnitParameter(&m_model.Online(CYCLES_OPEN));
    m_device.ReadParameter(CYCLES_STATE);
    EXPECT_EQ(m_device.TakeAccesses(), (Texts{"read 20", "read 39"}));

    // Two objects whose units lie in each other.
    m_model.Online(TORQUE_UNIT).SetUnitParameter(&m_model.Online(CYCLES_STATE));
    m_device.ReadParameter(CYCLES_OPEN);
    EXPECT_EQ(m_device.TakeAccesses(), (Texts{"read 20", "read 39"}));
}

TEST_F(Communication, ReadsValuesAgainWhenTheirUnitWasWritten) {
    m_device.HandleCommunicationRequest({.kind = REQUEST_WRITE, .parameterId = TORQUE_UNIT});
    EXPECT_EQ(m_device.TakeAccesses(), (Texts{"write 20 00", "read 18"}));

    m_device.HandleCommunicationRequest({.kind = 7, .parameterId = TORQUE_UNIT});
    EXPECT_EQ(m_device.TakeAccesses(), Texts{});
}

TEST_F(Communication, FailsWithTheActionsAroundIt) {
    TestActions actions;
    m_device.SetOperations(&actions);
    CPrimitiveParameter& parameter = m_model.Online(CYCLES_CLOSE);
    parameter.SetTransferActionId(ACTION_PRE_READ, 1);
    parameter.SetTransferActionId(ACTION_POST_READ, 2);
    parameter.SetTransferActionId(ACTION_PRE_WRITE, 3);
    parameter.SetTransferActionId(ACTION_POST_WRITE, 4);
    const auto transfer = [&](bool isRead) {
        return isRead ? m_device.ReadParameter(CYCLES_OPEN) : m_device.WriteParameter(CYCLES_OPEN, false);
    };
    transfer(true);
    transfer(false);
    EXPECT_EQ(actions.started, (std::vector<std::int32_t>{1, 2, 3, 4}));

    for (std::int32_t id = 1; id <= 4; ++id) {
        const bool isRead = id <= 2;
        const bool isBefore = id % 2 == 1;
        for (const bool throws : {false, true}) {
            (throws ? actions.throwing : actions.failing) = id;
            m_device.TakeAccesses();
            try {
                transfer(isRead);
                ADD_FAILURE() << "action " << id << " failed unnoticed";
            } catch (const CBaseException& error) {
                EXPECT_EQ(error.GetMessage(), u"Error executing action");
            }
            EXPECT_EQ(m_device.TakeAccesses().empty(), isBefore) << id;
            actions.failing = actions.throwing = 0;
        }
    }
}

TEST_F(Communication, TellsUserInterfacesWhenItsStateChanges) {
    m_model.userInterfaces.Take();
    m_device.SetIsCommunicating(true);
    m_device.SetIsCommunicating(true);
    m_device.SetIsCommunicating(false);
    EXPECT_EQ(m_model.userInterfaces.Take(),
              (Texts{"all 1 <DTMInfo isCommunicating='1' />", "all 1 <DTMInfo isCommunicating='0' />"}));
}

}  // namespace
