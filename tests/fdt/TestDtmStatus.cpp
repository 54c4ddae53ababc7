/*
 * Checks how a DTM moves between states and what each state forbids. The tests set a state with
 * SetState, then look at the notifications the DTM recorded, the errors it threw or the calls that
 * reached the frame.
 */
#include "tests/support/ExpectError.h"
#include "tests/support/FrameFixture.h"

namespace {

using enum DTMState;

class CuriousDtm : public BareDtm {
public:
    void Callback_StateChanged(LibraryNotification notification) override {
        notifications.push_back(notification);
    }
    std::vector<LibraryNotification> notifications;
};

using DtmStatus = FrameFixture<CuriousDtm>;

TEST_F(DtmStatus, MovesOnceAndSaysWhyItDoesNot) {
    dtm.RegisterLibraryNotification(LibraryNotification::StateChanged, true);
    dtm.SetState(ExistingCreated);
    // Setting the state it already has is no error and sends no second notification.
    dtm.SetState(ExistingCreated);
    EXPECT_EQ(dtm.notifications, std::vector{LibraryNotification::StateChanged});
    try {
        dtm.SetState(Online);
        // ADD_FAILURE does not leave the block; it marks the test as failed if SetState returns
        // instead of throwing.
        ADD_FAILURE() << "the move was allowed";
    } catch (const CBaseException& error) {
        EXPECT_EQ(error.GetCode(), ERROR_INVALID_STATE_TRANSITION);
        EXPECT_EQ(error.GetDetails(), u"ExistingCreated -> Online");
        // The location goes on after the bracket, so just its beginning is compared.
        EXPECT_TRUE(error.GetLocation().ToUtf8().starts_with("CDTMBaseImpl::SetState ("));
    }
    EXPECT_EQ(dtm.notifications.size(), 1u);
}

TEST_F(DtmStatus, RefusesCallsThatTheStateForbids) {
    // With true as second argument the state is set directly, without the states that would lead
    // to it.
    dtm.SetState(Running, true);
    dtm.VerifyCondition(DTMCondition::IDtmConfig);
    dtm.SetState(Configured);
    EXPECT_ERROR(dtm.VerifyCondition(DTMCondition::IDtmConfig), ERROR_REJECTED_BY_STATE_MACHINE,
                 u"IDtm::Config [State:Configured]");
    // A frame of the first version may be called at any time.
    dtm.VerifyCondition(FdtFrameMethod::IFdtTopology);
    dtm.SetFdtVersion(FdtVersion::Fdt_1_2_1);
    dtm.SetState(Destroyed);
    // The same method passed above; what changed is the FDT version and the state, and now the
    // state decides.
    EXPECT_ERROR(dtm.VerifyCondition(FdtFrameMethod::IFdtTopology), ERROR_REJECTED_BY_STATE_MACHINE,
                 u"IFdtTopology [State:Destroyed]");
}

TEST_F(DtmStatus, TellsTheFrameWhenItsFunctionsChange) {
    dtm.CanOpenPrivateDialog(true);
    dtm.CanOpenPrivateDialog(true);
    // Two calls with the same value give one event: repeating the permission is not a change.
    EXPECT_EQ(frame.TakeCalls(), Texts{"IDtmEvents::OnFunctionChanged(SYS)"});
}

}  // namespace
