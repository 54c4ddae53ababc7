/*
 * Reports state changes to a tracker and checks what the online state observer makes of them for
 * the frame and for the user controls. Move is the way in: it notifies the tracker and returns the
 * calls the frame got, followed by the notices to the controls. With the default version the frame
 * hears a yes/no flag, with version 1.2.1 a document naming both states. No state machine checks
 * the moves, so a test can report whichever pair it needs.
 */
#include <sstream>

#include "fdt/DTMStateMachine.h"
#include "fdt/OnlineStateObserver.h"
#include "foundation/CommunicationError.h"
#include "tests/support/CapturedLog.h"
#include "tests/support/SchemaTest.h"
#include "tests/support/SimulatedFrame.h"
#include "tests/support/TestDtm.h"

namespace {

using enum DTMState;
using Texts = std::vector<std::string>;

class StatusInVersion : public TestStatus {
public:
    FdtVersion GetFdtVersion() override { return version; }
    FdtVersion version = FdtVersion::Fdt_1_2;
};

class ContainerOfFrame : public TestContainer {
public:
    ComPtr<IFdtContainer> GetContainer() override { return frame.GetContainer(); }
    SimulatedFrame frame;
};

class UserControls : public IUINotification {
public:
    // Joins number and text into one string, so event 1 reads "1 <DTMInfo ... />".
    void NotifyAll(std::int32_t event, const _bstr_t& text) override {
        notices.push_back(std::to_string(event) + " " + text.ToUtf8());
    }
    void NotifyControl(const _bstr_t&, std::int32_t, const _bstr_t&) override {}
    Texts notices;
};

class OnlineState : public SchemaTest {
protected:
    // Connects the observer to the tracker; without it no move would be heard.
    OnlineState() { m_observer.Initialize(); }

    // What the frame and the user controls hear of it.
    Texts Move(DTMState previous, DTMState current, const _bstr_t& reason = {}) {
        m_tracker.NotifyStateChange(previous, current, reason);
        // Taking the calls and exchanging the list below empty both, so one Move does not see what
        // an earlier one caused. The frame's calls come first in the result, whatever the real
        // order was.
        Texts heard = m_container.frame.TakeCalls();
        for (std::string& notice : std::exchange(m_controls.notices, {}))
            heard.push_back(std::move(notice));
        return heard;
    }

    const CapturedLog m_log;
    // A communication error given as the reason for a move; the controls then hear "Aborted"
    // instead of the name of the new state.
    const _bstr_t m_lost = CreateCommunicationErrorXML(1, u"T", {}, {}, {});
    CStateTracker m_tracker;
    ContainerOfFrame m_container;
    StatusInVersion m_status;
    UserControls m_controls;
    // Declared last because it refers to the four members above: it is built after them and
    // destroyed before them.
    COnlineStateObserver m_observer{m_tracker, m_container, m_status, m_controls};
};

// The flag goes out when the online state is reached or left for good. GoingOffline alone sends
// nothing to the frame, and neither does an attempt that falls back from GoingOnline to
// CommunicationSet.
TEST_F(OnlineState, ReachesTheFrameAsAFlag) {
    const std::string online = "IDtmEvents::OnOnlineStateChanged(SYSTEM_TAG, yes)";
    const std::string offline = "IDtmEvents::OnOnlineStateChanged(SYSTEM_TAG, no)";
    const auto notice = [](const std::string& state) { return "1 <DTMInfo state='" + state + "' />"; };
    EXPECT_EQ(Move(Configured, CommunicationSet), Texts{notice("CommunicationSet")});
    EXPECT_EQ(Move(CommunicationSet, GoingOnline), Texts{notice("GoingOnline")});
    EXPECT_EQ(Move(GoingOnline, Online), (Texts{online, notice("Online")}));
    EXPECT_EQ(Move(Online, GoingOffline), Texts{notice("GoingOffline")});
    EXPECT_EQ(Move(GoingOffline, CommunicationSet), (Texts{offline, notice("CommunicationSet")}));
    EXPECT_EQ(Move(GoingOnline, CommunicationSet), Texts{notice("CommunicationSet")});
    EXPECT_EQ(Move(Online, CommunicationSet, m_lost), (Texts{offline, notice("Aborted")}));
    EXPECT_EQ(Move(CommunicationSet, Configured), Texts{notice("Configured")});
    EXPECT_EQ(m_log.Records(), Texts{});

    m_observer.Unregister();
    EXPECT_EQ(Move(GoingOnline, Online), Texts{});
}

TEST_F(OnlineState, ReachesANewFrameAsADocument) {
    m_status.version = FdtVersion::Fdt_1_2_1;
    _bstr_t document;
    // Keeps the second argument, the document, for the checks after each move.
    m_container.frame.On("IDtmEvents2::OnStateChanged",
                         [&](FrameCall& call) { document = call.arguments.at(1); });
    const auto expectStates = [&](const std::string& previous, const std::string& current) {
        EXPECT_EQ(Check(document), "");
        EXPECT_NE(document.ToUtf8().find("<PreviousState fdt:dtmStateMachine=\"" + previous +
                                         "\"/><CurrentState fdt:dtmStateMachine=\"" + current + "\"/>"),
                  std::string::npos)
            << document;
    };
    const auto hasError = [&] { return document.str().find(u"CommunicationError") != _bstr_t::npos; };
    Move(GoingOnline, Online);
    expectStates("goingOnline", "online");
    EXPECT_FALSE(hasError());
    Move(Online, CommunicationSet, m_lost);
    expectStates("online", "communicationSet");
    EXPECT_TRUE(hasError());
    // An unclosed element is not well-formed XML. The document must stay valid and simply carry no
    // error.
    Move(GoingOffline, CommunicationSet, u"<FDT>");
    expectStates("goingOffline", "communicationSet");
    EXPECT_FALSE(hasError());
    // The one entry is the notice to the controls; this move does not concern the online state, so
    // the frame hears nothing.
    EXPECT_EQ(Move(CommunicationSet, Configured).size(), 1u);
}

TEST_F(OnlineState, ReachesTheControlsWhateverTheFrameDoes) {
    // Without this interface the frame cannot be told. That failure is logged once and must not
    // keep the notice from the controls.
    m_container.frame.Withhold<IDtmEvents>();
    EXPECT_EQ(Move(GoingOnline, Online).size(), 1u);
    ASSERT_EQ(m_log.Records().size(), 1u);
    // The number is E_FAIL, 0x80004005, written as a signed decimal.
    EXPECT_NE(m_log.Records()[0].find("Failed!\n-2147467259"), std::string::npos);
}

}  // namespace
