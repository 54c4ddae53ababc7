/*
 * Follows PrepareOnlineAction through its steps: the identification of the connected device, the
 * reading of values and the message to the user if something is wrong. The online page hears "150"
 * when a check begins and "151" with 1 for success or 2 for failure at its end. A result is
 * remembered until ForgetDevice or ForgetFailure clears it, so the tests compare notices, device
 * accesses and questions between calls. Hooks in the identification and the device let them
 * interfere in the middle of a check.
 */
#include "dtm/OnlinePreparation.h"

#include "DeviceModel/IIdentificationService.h"
#include "DeviceModel/MenuBuilder.h"
#include "DeviceModel/OnlineConsistencyService.h"
#include "FF/FFH1AccessSynchron.h"
#include "tests/support/DtmWithChannel.h"
#include "tests/support/TestServices.h"

namespace {

using Texts = std::vector<std::string>;

// The flags give three outcomes: the expected device, another one, or, with isExpected false and
// isSilent true, no device that could be identified.
class Identification : public IIdentificationService {
public:
    bool IsExpectedDeviceTypeConnected() override {
        // Runs before the answer is given, so whatever the hook does happens while the check is
        // under way.
        if (duringCheck)
            duringCheck();
        return isExpected;
    }
    bool HasFoundAnotherDevice() override { return !isExpected && !isSilent; }
    _bstr_t GetLastErrorText() override { return u"another device"; }

    bool isExpected = true;
    bool isSilent = false;
    std::function<void()> duringCheck;
};

class OnlinePreparation : public testing::Test {
protected:
    // The services get the addresses of members declared after them, which is why they are set
    // here, when all members exist.
    OnlinePreparation() {
        services.identification = &identification;
        services.uiService = &pages;
        services.consistency = &consistency;
        model.Online(POSITION).AddUpdater(std::make_unique<CUpdaterBase>(model.online, nullptr));
        provider.Initialize();
    }
    // What the online page hears of the check since the last call.
    Texts TakeChecks() {
        Texts notices = model.userInterfaces.Take();
        // Notices for other pages are dropped, as the tests compare whole lists.
        std::erase_if(
            notices, [](const std::string& notice) { return !notice.starts_with("CorvaneFFOnline.UICtrl"); });
        // Removes the page's name up to the first blank, which leaves "151 1", for example.
        // Without a blank, npos + 1 wraps round to 0 and nothing is removed.
        for (std::string& notice : notices)
            notice.erase(0, notice.find(' ') + 1);
        return notices;
    }

    const ComScope com;
    TestDeviceModel model;
    TestServices services{model};
    Identification identification;
    CMenuBuilder pages{model.parameters, model.services, nullptr};
    COnlineConsistencyService consistency{model.device, model.online, model.notification,
                                          model.userInterfaces};
    TestContainer container;
    DtmWithChannel dtm;
    CCommunicationProvider provider{dtm, dtm};
    CFFH1AccessSynchron access{provider};
    COnlinePreparation preparation{services, access, model.userInterfaces, container};
};

}  // namespace

TEST_F(OnlinePreparation, ChecksADeviceOnce) {
    EXPECT_TRUE(preparation.PrepareOnlineAction());
    EXPECT_EQ(TakeChecks(), (Texts{"150 ", "151 1"}));
    EXPECT_EQ(model.device.TakeAccesses(), Texts{"read 10"});
    // Its result tells whether there was a failure to forget; after a success there is none, and
    // the success itself stays remembered, as the next call shows.
    EXPECT_FALSE(preparation.ForgetFailure());
    EXPECT_TRUE(preparation.PrepareOnlineAction());
    EXPECT_EQ(TakeChecks(), Texts{});
    EXPECT_EQ(model.device.TakeAccesses(), Texts{});

    // Forgetting the device drops the success too, so the notices and the read come again.
    preparation.ForgetDevice();
    EXPECT_TRUE(preparation.PrepareOnlineAction());
    EXPECT_EQ(TakeChecks(), (Texts{"150 ", "151 1"}));
    EXPECT_EQ(model.device.TakeAccesses(), Texts{"read 10"});
}

TEST_F(OnlinePreparation, ReportsAnotherDeviceOnceAndLeavesIt) {
    identification.isExpected = false;
    access.SetDeviceNodeId(20);
    // Connected beforehand, so that the check below can show that the connection to the wrong
    // device is given up.
    access.Connect();
    EXPECT_FALSE(preparation.PrepareOnlineAction());
    EXPECT_FALSE(access.IsConnected());
    EXPECT_EQ(TakeChecks(), (Texts{"150 ", "151 2"}));
    const Texts questions = container.TakeQuestions();
    ASSERT_EQ(questions.size(), 1u);
    EXPECT_NE(questions.front().find("another device"), std::string::npos);

    // The failure is remembered: no second check, no access and no second question.
    EXPECT_FALSE(preparation.PrepareOnlineAction());
    EXPECT_EQ(TakeChecks(), Texts{});
    EXPECT_EQ(container.TakeQuestions(), Texts{});
    EXPECT_EQ(model.device.TakeAccesses(), Texts{});

    EXPECT_TRUE(preparation.ForgetFailure());  // the user tries again
    identification.isExpected = true;
    EXPECT_TRUE(preparation.PrepareOnlineAction());
}

TEST_F(OnlinePreparation, AsksASilentDeviceAgainButTellsTheUserOnce) {
    identification.isExpected = false;
    identification.isSilent = true;
    // Unlike another device, a silent one is checked anew each time, so both rounds bring notices,
    // but only the first brings a question.
    for (const std::size_t questions : {1u, 0u}) {
        EXPECT_FALSE(preparation.PrepareOnlineAction());
        EXPECT_EQ(TakeChecks(), (Texts{"150 ", "151 2"}));
        EXPECT_EQ(container.TakeQuestions().size(), questions);
    }
    EXPECT_TRUE(preparation.ForgetFailure());  // a page asks for the user
    EXPECT_FALSE(preparation.PrepareOnlineAction());
    EXPECT_EQ(container.TakeQuestions().size(), 1u);
    identification.duringCheck = [this] { preparation.ForgetFailure(); };  // another address, for instance
    // Forgetting in the middle of a check counts from the next call on. The user was told just
    // before the loop, so the first round still stays quiet, and the second asks again.
    for (const std::size_t questions : {0u, 1u}) {
        EXPECT_FALSE(preparation.PrepareOnlineAction());
        EXPECT_EQ(container.TakeQuestions().size(), questions);
    }
    identification.isExpected = true;
    EXPECT_TRUE(preparation.PrepareOnlineAction());
}

TEST_F(OnlinePreparation, DoesNotTakeTheNextDeviceForTheCheckedOne) {
    // The identification says yes, but the device it speaks of has been forgotten meanwhile, so
    // its answer must not count for the next one.
    identification.duringCheck = [this] { preparation.ForgetDevice(); };
    EXPECT_FALSE(preparation.PrepareOnlineAction());
    identification.duringCheck = {};
    // The same at the later step, while values are being read. The data set must not pass for
    // consistent then, and the failure is kept.
    model.device.SetAccessHook([this](std::uint16_t) { preparation.ForgetDevice(); });
    EXPECT_FALSE(preparation.PrepareOnlineAction());
    EXPECT_FALSE(consistency.IsDataSetConsistent());
    EXPECT_TRUE(preparation.ForgetFailure());
}

TEST_F(OnlinePreparation, IsBrokenOffOnlyWhileItIsAnnounced) {
    // Nothing has been announced, so this must leave no trace for the action that follows.
    preparation.Cancel();
    EXPECT_TRUE(preparation.PrepareOnlineAction());
    preparation.ForgetDevice();
    // The announcement holds as long as this pointer does; what it points to does not matter.
    std::shared_ptr<void> announcement = preparation.Announce();
    model.device.SetAccessHook([this](std::uint16_t) { preparation.Cancel(); });
    preparation.PrepareOnlineAction();
    // There is a failure to forget, which proves that the action before was broken off.
    EXPECT_TRUE(preparation.ForgetFailure());
    model.device.SetAccessHook({});
    // The first announcement is still held here, so the cancellation has to be used up by the
    // action it hit.
    EXPECT_TRUE(preparation.PrepareOnlineAction()) << "the next one is not broken off";

    preparation.ForgetDevice();
    // Announce runs before the assignment lets go of the former announcement, so for a moment both
    // exist.
    announcement = preparation.Announce();
    preparation.Cancel();
    announcement = nullptr;  // its request is dropped
    // With the announcement gone this finds nothing to break off, and neither cancellation may
    // carry over to the next announcement.
    preparation.Cancel();
    announcement = preparation.Announce();
    EXPECT_TRUE(preparation.PrepareOnlineAction()) << "nor is the one after a dropped request";
}
