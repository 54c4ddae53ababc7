/*
 * Checks how COnlineWriter sends edited online values to a simulated device. An edit is a working
 * copy beside the value; it becomes the value when the device has accepted it and stays an edit
 * otherwise. The tests read the device's list of accesses, where "write 11 002A" is the object
 * index followed by the bytes sent in hexadecimal. They also compare the progress notices and the
 * parameters that are still modified afterwards.
 */
#include "dtm/OnlineWriter.h"

#include "tests/support/ExpectError.h"
#include "tests/support/TestDtm.h"
#include "tests/support/TestServices.h"

namespace {

using Texts = std::vector<std::string>;

// Refuses whatever it is given, so a parameter that has it cannot be sent.
class Objection : public CValidatorBase {
public:
    bool Validate(CPrimitiveParameter&, _bstr_t&) override { return false; }
};

class OnlineWriter : public testing::Test {
protected:
    // Changes only the working copy; the device hears nothing until a test calls the writer.
    void Edit(std::uint32_t id, const _bstr_t& text) {
        _bstr_t error;
        ASSERT_TRUE(model.Online(id).SetFromEngineeringValue(text, error)) << error;
    }
    bool IsEdited(std::uint32_t id) { return !model.Online(id).GetValueWrapper().EqualsWorkingCopy(); }
    // Keeps the notices 2000, which gives the number of values to write, and 2001, which tells how
    // far the writing has come.
    Texts TakeProgress() {
        Texts notices = model.userInterfaces.Take();
        std::erase_if(notices, [](const std::string& notice) { return !notice.starts_with("all 200"); });
        return notices;
    }

    TestDeviceModel model;
    TestServices services{model};
    TestStatus status;
    COnlineWriter writer{services, status, model.userInterfaces};
};

}  // namespace

TEST_F(OnlineWriter, AnEditBecomesTheValueWhenTheDeviceHasTakenIt) {
    for (const std::uint32_t id : {POSITION, RUNNING_TIME, SLOPE})
        Edit(id, u"42");
    writer.WriteParameter(RUNNING_TIME);
    // 42 is 2A in hexadecimal, and this parameter takes two bytes. The other two edits must not be
    // sent along.
    EXPECT_EQ(model.device.TakeAccesses(), Texts{"write 11 002A"});
    EXPECT_FALSE(IsEdited(RUNNING_TIME));
    EXPECT_TRUE(IsEdited(POSITION) && IsEdited(SLOPE));
}

TEST_F(OnlineWriter, ARefusedValueStaysAnEdit) {
    // The silent case has to come last, as it leaves the value unknown and nothing between the
    // cases makes it known again.
    const struct {
        DeviceAnswer answer;
        ErrorCode code;
        bool isValueKnown;  // without an answer the device may have taken it
    } cases[] = {{ANSWER_REFUSED, ERROR_DEVICE_MODEL, true}, {ANSWER_SILENT, ERROR_TIMEOUT, false}};
    const std::vector<std::uint8_t> former{50};
    model.online.StoreRawValue(POSITION, former);
    Edit(POSITION, u"42");
    for (const auto& each : cases) {
        model.device.SetAnswer(GetObjectIndex(POSITION), each.answer);
        EXPECT_ERROR(writer.WriteParameter(POSITION), each.code, u"");
        // The former value and the entered text survive both failures, so the user can try again
        // without typing.
        EXPECT_EQ(model.Online(POSITION).GetRawValue(), former);
        EXPECT_EQ(model.Online(POSITION).GetEngineeringValue(), u"42");
        EXPECT_EQ(model.Online(POSITION).IsKnown(), each.isValueKnown);
    }
}

// Values in a new unit are read again after the write; the device has taken the unit also when that fails.
TEST_F(OnlineWriter, AWriteIsDoneBeforeOtherValuesAreReadAgain) {
    Edit(TORQUE_UNIT, u"2");
    model.device.SetAnswer(GetObjectIndex(TORQUE), ANSWER_SILENT);
    // Must not throw: reading the torque again fails, but the write itself has succeeded, and an
    // error would make the user think otherwise.
    writer.WriteParameter(TORQUE_UNIT);
    EXPECT_FALSE(IsEdited(TORQUE_UNIT));
    EXPECT_FALSE(model.Online(TORQUE).IsKnown());
}

TEST_F(OnlineWriter, OnlyWhatIsEnteredOrKnownIsSent) {
    // Neither entered nor read so far, so there is nothing to send; the error names the parameter
    // and the device is not touched.
    EXPECT_ERROR(writer.WriteParameter(POSITION), ERROR_NOT_SPECIFIED, u"POSITION");
    EXPECT_EQ(model.device.TakeAccesses(), Texts{});
    model.device.ReadParameter(POSITION);
    // Drops the read from the list, so that only the write is left to compare.
    model.device.TakeAccesses();
    writer.WriteParameter(POSITION);
    EXPECT_EQ(model.device.TakeAccesses(), Texts{"write 10 32"});
}

TEST_F(OnlineWriter, WritesAllEditsAndTellsHowFarItIs) {
    for (const std::uint32_t id : {POSITION, RUNNING_TIME, OFFSET, SLOPE})
        Edit(id, u"42");
    // Counts as modified but never reaches the device, so it is in neither the accesses nor the
    // totals.
    Edit(LOCAL_NOTE, u"note");
    model.device.SetAnswer(GetObjectIndex(RUNNING_TIME), ANSWER_REFUSED);
    // The objection stops OFFSET before it is sent, whereas RUNNING_TIME is sent and refused by
    // the device.
    for (const std::uint32_t id : {LOCAL_NOTE, OFFSET})
        model.Online(id).SetValidator(std::make_unique<Objection>());
    EXPECT_FALSE(writer.WriteModifiedParameters());
    EXPECT_EQ(model.device.TakeAccesses(), (Texts{"write 10 2A", "write 11 002A", "write 15 002A"}));
    // Four of the five edits are for the device. POSITION is the first and SLOPE the fourth; the
    // two that fail in between bring no notice, so the count goes from 1 to 4.
    EXPECT_EQ(TakeProgress(), (Texts{"all 2000 4", "all 2001 1", "all 2001 4"}));
    EXPECT_EQ(model.online.GetModifiedParameters(),
              (std::vector<std::uint32_t>{RUNNING_TIME, OFFSET, LOCAL_NOTE}));

    model.device.SetAnswer(GetObjectIndex(RUNNING_TIME), ANSWER_NORMAL);
    for (const std::uint32_t id : {LOCAL_NOTE, OFFSET})
        model.Online(id).SetValidator(nullptr);
    EXPECT_TRUE(writer.WriteModifiedParameters());
    // Nothing is left to write now. That is a success too and is announced with a total of 0.
    EXPECT_TRUE(writer.WriteModifiedParameters());
    EXPECT_EQ(TakeProgress(), (Texts{"all 2000 2", "all 2001 1", "all 2001 2", "all 2000 0"}));
}

// There may be another device behind the next connection.
TEST_F(OnlineWriter, WritesNothingMoreOnceTheConnectionHasEnded) {
    for (const std::uint32_t id : {POSITION, RUNNING_TIME})
        Edit(id, u"42");
    model.device.SetAnswer(GetObjectIndex(POSITION), ANSWER_SILENT);
    // Stands for the end of the connection during the first write. RUNNING_TIME must not be sent
    // after it, and both entries stay edits.
    model.device.SetAccessHook([this](std::uint16_t) { model.online.ForgetValues(); });
    EXPECT_FALSE(writer.WriteModifiedParameters());
    EXPECT_EQ(model.device.TakeAccesses(), Texts{"write 10 2A"});
    EXPECT_EQ(model.online.GetModifiedParameters(), (std::vector<std::uint32_t>{POSITION, RUNNING_TIME}));
}

// The message may have to wait for the frame's thread, on which the user goes on working.
TEST_F(OnlineWriter, EntriesMeanTheFormerDeviceUntilTheUserHasBeenTold) {
    Edit(POSITION, u"42");
    writer.DiscardEditsForFormerDevice();
    // Entered after the discard but before the message, so the user still had the former device in
    // mind and this entry has to go as well.
    Edit(RUNNING_TIME, u"42");
    std::uint32_t asked = 0;
    int messages = 0;
    const auto tell = [&] {
        ++messages;
        EXPECT_FALSE(IsEdited(RUNNING_TIME));
        // Taken while the message is being shown, when the discards do not yet count as told. The
        // number has moved on once the telling is over.
        asked = writer.GetDiscards();
        EXPECT_FALSE(writer.AreDiscardsTold());
        // A second telling during the first must not run its message, which is why the count ends
        // at 1.
        writer.TellOfDiscards([&] { ++messages; });  // another thread may come to it as well
    };
    writer.TellOfDiscards(tell);
    EXPECT_TRUE(writer.AreDiscardsTold());
    EXPECT_NE(writer.GetDiscards(), asked);
    // By now the user knows, so this entry is meant for the new device and survives the next
    // telling, which has nothing left to tell.
    Edit(POSITION, u"43");
    writer.TellOfDiscards(tell);
    EXPECT_EQ(messages, 1);
    EXPECT_TRUE(IsEdited(POSITION));
}
