/*
 * Compares, for each listed frame method, the states in which the two version extenders allow a
 * call. One status object serves both extenders, and the test changes its state between questions.
 * The 1.2.1 extender must follow the table, while the 1.2 extender must agree in all the states
 * tried.
 */
#include <gtest/gtest.h>

#include <set>

#include "fdt/FdtVersionExtender.h"
#include "tests/support/TestDtm.h"

namespace {

using enum DTMState;

// The state is a plain member, so a test can put any value there without passing through permitted
// moves.
class StatusInState : public TestStatus {
public:
    DTMState GetState() override { return state; }
    DTMState state = Up;
};

TEST(FdtVersionExtender, KnowsWhenANewFrameMayBeCalled) {
    struct Case {
        FdtFrameMethod method;
        const OLECHAR* name;
        std::set<DTMState> states;
    };
    // The sets build on each other: five states here, six with Running, and eight with NewEnabled
    // and ExistingCreated. Even the widest set leaves out Zombie, for example.
    const std::set sinceConfigured{Configured, GoingOffline, Online, GoingOnline, CommunicationSet};
    std::set sinceRunning = sinceConfigured;
    sinceRunning.insert(Running);
    std::set always = sinceRunning;
    always.insert({NewEnabled, ExistingCreated});
    const Case cases[] = {
        {FdtFrameMethod::IFdtContainerGetXMLSchemaPath, u"IFdtContainer::GetXMLSchemaPath", always},
        {FdtFrameMethod::IFdtContainerLockDataSet, u"IFdtContainer::LockDataSet", sinceRunning},
        {FdtFrameMethod::IFdtContainerUnlockDataSet, u"IFdtContainer::UnlockDataSet", sinceRunning},
        {FdtFrameMethod::IDtmEventsOnPreparedToRelease, u"IDtmEvents::OnPreparedToRelease", {Zombie}},
        {FdtFrameMethod::IDtmEventsOnUploadFinished, u"IDtmEvents::OnUploadFinished", {Online}},
        {FdtFrameMethod::IFdtActiveX, u"IFdtActiveX", sinceRunning},
        {FdtFrameMethod::IFdtDialog, u"IFdtDialog", sinceRunning},
        {FdtFrameMethod::IFdtTopology, u"IFdtTopology", sinceConfigured},
        {FdtFrameMethod::IDtmSingleDeviceDataAccessEventsOnReadResponse,
         u"IDtmSingleDeviceDataAccessEvents::OnReadResponse",
         {Online, GoingOnline, CommunicationSet}},
        {FdtFrameMethod{30}, u"? Unknown Condition ?", {}},
    };
    StatusInState status;
    const CFdtVersionExtender_1_2 older(status);
    const CFdtVersionExtender_1_2_1 newer(status);
    for (const Case& test : cases) {
        EXPECT_EQ(CFdtVersionExtenderBase::GetFrameMethodName(test.method), test.name);
        // Counts on the states being numbered from 0 with Zombie as the last; a state numbered
        // after Zombie would go unchecked.
        for (int state = 0; state <= static_cast<int>(Zombie); ++state) {
            status.state = DTMState{state};
            // IFdtTopology, for example, must be allowed in Configured but not in Running. The
            // unnamed method 30 has an empty set and is refused throughout.
            EXPECT_EQ(newer.IsFrameMethodSupported(test.method), test.states.contains(status.state))
                << _bstr_t(test.name) << " in state " << state;
            EXPECT_TRUE(older.IsFrameMethodSupported(test.method));
        }
    }
}

}  // namespace
