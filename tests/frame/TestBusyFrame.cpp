// A frame that, in every one of its methods, takes its time, serves its user's pages and calls the DTM back.
// Nobody may wait for ever, and each request has one end.
#include <algorithm>
#include <set>
#include <thread>

#include "fdt/PageProgIds.h"
#include "fdt/PageRequests.h"
#include "fdt/UIEvents.h"
#include "foundation/Conversions.h"
#include "foundation/GIT.h"
#include "tests/support/DtmWithActuator.h"
#include "tests/support/FaultyStream.h"
#include "tests/support/QuickInstallation.h"

namespace {

enum DataSource : std::int32_t { OFFLINE = 1, ONLINE = 2 };
// The id by which pages name the parameter, not the index of the object in the device.
constexpr std::uint32_t OPENING_TORQUE = 0x114E000;

ComAnswer<bool> Manage(const ComPtr<IDtm>& dtm, DataSource page, std::int32_t kind,
                       const _bstr_t& text = {}) {
    return Ask(*dtm.Query<IParameterAccess>(), &IParameterAccess::ManageEditSession, page, kind, text);
}

// A user who does one thing after the other on an online page, on a thread of its own.
class RestlessPage {
public:
    // The page's thread needs an interface pointer of its own, so the DTM goes through the global
    // interface table and only the cookie is shared.
    explicit RestlessPage(const ComPtr<IDtm>& dtm)
        : m_cookie(GetGIT().RegisterInterface(dtm.Get(), IDtm::iid)), m_thread([this] { Run(); }) {}
    // Serves the page's last calls, however long they take.
    ~RestlessPage() {
        m_isClosing = true;
        // Joining at once could block for ever, since the page's last calls may need this thread.
        // Await therefore runs until the page has left, and each timeout is reported without
        // giving up.
        while (!Await([&] { return m_hasLeft.load(); }))
            ADD_FAILURE() << "The page still waits for the DTM";
        m_thread.join();
        // Revoked only after the join, because the thread gets its pointer by this cookie.
        GetGIT().RevokeInterface(m_cookie);
        // Each round applies one online edit, so there must be as many ends of writing as rounds,
        // no more and no fewer.
        EXPECT_EQ(m_ends, m_applied) << "of the online edits";
        EXPECT_GT(m_applied, 0);
    }

private:
    void Run() {
        // Declared outside the inner block, so that the interface pointers and the control are
        // gone before COM is left on this thread.
        const ComScope com;
        {
            const auto dtm = GetGIT().GetInterfaceFromGlobal<IDtm>(m_cookie);
            const auto services = dtm.Query<IDTMBaseServices>();
            TestControl control([this](std::int32_t eventId) { m_ends += eventId == UI_EVENT_WRITE_ENDED; });
            Ask(*services, &IDTMBaseServices::RegisterActiveXControl, _bstr_t(ONLINE_PAGE), _bstr_t(u"page"),
                control.GetObject(), true);
            // The condition stands at the end, so that even a page that is closed at once makes
            // one round and m_applied is above zero.
            do
                UseOnce(dtm);
            while (!m_isClosing);
            // The last ends may still be on their way, and after unregistering the control they
            // would not be counted.
            Await([&] { return m_ends == m_applied; });
            Ask(*services, &IDTMBaseServices::UnregisterActiveXControl, _bstr_t(u"page"), true);
        }
        // Set after the block, when this thread has released its interfaces and needs nobody to
        // serve it.
        m_hasLeft = true;
    }
    void UseOnce(const ComPtr<IDtm>& dtm) {
        const auto parameters = dtm.Query<IParameterAccess>();
        // Runs from 40 to 99 and then starts again: round 0 gives 40, round 59 gives 99, round 60
        // gives 40. So each edit differs from the one before.
        const _bstr_t torque = CConversions::to_string(40u + m_applied % 60);
        for (const DataSource page : {OFFLINE, ONLINE}) {
            Ask(*parameters, &IParameterAccess::RequestParameterRead, page, _bstr_t(), OPENING_TORQUE, true);
            Ask(*parameters, &IParameterAccess::SetEngineeringValue, page, OPENING_TORQUE, torque);
            Manage(dtm, page, EDIT_APPLY);
        }
        // Counts the round once, although two data sets were applied, since only the online edit
        // is expected to report an end of writing.
        ++m_applied;
        Manage(dtm, OFFLINE, EDIT_PRINT, u"2");
        Sleep(20);
    }

    const DWORD m_cookie;
    std::atomic<bool> m_isClosing = false, m_hasLeft = false;
    std::atomic<int> m_ends = 0, m_applied = 0;
    // Must stay the last member: the thread starts in the initialiser list, and Run uses the
    // members above.
    std::thread m_thread;
};

// QuickInstallation has to be the first base, because bases are constructed in this order and the
// second one is given a path from the installation.
class BusyFrameThreads : QuickInstallation, public DtmWithActuator {
protected:
    BusyFrameThreads() : DtmWithActuator(installation.DrivePath("")) {
        frame.OnEvery([this](FrameCall& call) { BeBusy(call.method); });
    }
    // The handler uses m_known and m_isInside, which are destroyed before the frame in the base
    // class. It is therefore taken away first.
    ~BusyFrameThreads() override { frame.OnEvery({}); }

    // The first time with whatever a frame may want to know.
    void BeBusy(const _bstr_t& method) {
        const DWORD start = GetTickCount();
        // Pumps at least once, then until the tick count has moved on by 2 ms. The unsigned
        // difference stays right when the tick count wraps round.
        do
            Threading::PumpMessages();
        while (GetTickCount() - start < 2);
        // There is no DTM during construction or between two rounds. The flag stops the recursion:
        // the requests below make the DTM call the frame again, which would lead back here.
        if (!dtm || m_isInside)
            return;
        m_isInside = true;
        Ask(*dtm, &IDtm::GetFunctions, _bstr_t());
        // The insertion succeeds only for a method not seen before. The parameters and both
        // documents are thus asked for once inside each kind of call, and later calls only get the
        // short request.
        if (m_known.insert(method).second) {
            Ask(*dtm.Query<IDtmParameter>(), &IDtmParameter::GetParameters, _bstr_t(u"FDT"));
            Document(u"2");
            Document(u"3");
        }
        m_isInside = false;
    }

    // Taking the calls empties the frame's list, so they are collected in m_calls. The result is
    // the total since the start of the test, not since the last count.
    int CountCalls(const std::string& beginning) {
        const std::vector<std::string> calls = frame.TakeCalls();
        m_calls.insert(m_calls.end(), calls.begin(), calls.end());
        return static_cast<int>(std::ranges::count_if(
            m_calls, [&](const std::string& call) { return call.starts_with(beginning); }));
    }
    // Hides the helper of the base class. Each transfer needs an id of its own here, because the
    // ends of former ones stay in m_calls and would be found at once.
    void Transfer(HRESULT (IDtmOnlineParameter::*method)(BSTR, BSTR, VARIANT_BOOL*), const std::string& id,
                  const std::string& end) {
        EXPECT_TRUE(Ask(*dtm.Query<IDtmOnlineParameter>(), method, _bstr_t::FromUtf8(id), _bstr_t()).value);
        // The comma closes the id: without it, the end of transfer 10 would also pass for that of
        // transfer 1.
        EXPECT_TRUE(Await([&] { return CountCalls(end + "(" + id + ",") != 0; })) << id;
    }

private:
    bool m_isInside = false;
    std::set<_bstr_t> m_known;
    std::vector<std::string> m_calls;
};

}  // namespace

TEST_F(BusyFrameThreads, GoesThroughTheWholeSession) {
    // A download asks about an edit that had to wait for the end of the upload.
    frame.On("IFdtDialog::UserDialog", [](FrameCall& call) {
        EXPECT_NE(call.arguments.back().ToUtf8().find("Some changes have not been applied"),
                  std::string::npos);
        // The user agrees, so the download goes on in spite of the open edit.
        call.text =
            u"<FDT xmlns='x-schema:FDTUserMessageSchema.xml'><FDTUserMessageResponse "
            u"resultMessage='buttonOk'/></FDT>";
    });
    for (const std::string round : {"first", "second"}) {
        EXPECT_TRUE(Connect());
        {
            // Lives only in this block: its destructor waits for the last online edit, which needs
            // the connection that is released afterwards.
            const RestlessPage page(dtm);
            Transfer(&IDtmOnlineParameter::UploadRequest, round + " upload", "IDtmEvents::OnUploadFinished");
            Transfer(&IDtmOnlineParameter::DownloadRequest, round + " download",
                     "IDtmEvents::OnDownloadFinished");
            EXPECT_NE(Document(u"2"), u"");
        }
        Disconnect();
        EXPECT_EQ(S_OK, dtm.Query<IPersistStreamInit>()->Save(CreateStreamWith("").Get(), true));
        // Counted after the disconnection, so that a second end sent late, while the connection
        // was closing, would be noticed too.
        EXPECT_EQ(CountCalls("IDtmEvents::OnUploadFinished(" + round), 1);
        EXPECT_EQ(CountCalls("IDtmEvents::OnDownloadFinished(" + round), 1);

        // The count covers both rounds, so the second one starts from 1 and has to wait for a
        // change, not for a number.
        const int releases = CountCalls("IDtmEvents::OnPreparedToRelease(");
        EXPECT_TRUE(Ask(*dtm, &IDtm::PrepareToRelease).value);
        EXPECT_TRUE(Await([&] { return CountCalls("IDtmEvents::OnPreparedToRelease(") != releases; }));
        dtm.Reset();
        dtm = CreateConfigured();
        EXPECT_TRUE(SetAddress(u"20"));
    }
    // One from each of the two disconnections.
    EXPECT_EQ(preparedReleases, 2);
    // The parenthesis belongs to the text, or the notices for OnPreparedToReleaseCommunication
    // would be counted as well.
    EXPECT_EQ(CountCalls("IDtmEvents::OnPreparedToRelease("), 2);
    EXPECT_EQ(CountCalls("IDtmEvents::OnErrorMessage(SYS, Reading"), 0)
        << "the device is there as long as the frame says so";
}

// Whatever has gone wrong, the next try without the fault succeeds.
TEST_F(BusyFrameThreads, OutlivesAnActuatorThatMisbehaves) {
    constexpr std::uint16_t closingTorque = 477 + 77;
    EXPECT_TRUE(Connect());
    const RestlessPage page(dtm);
    int number = 0;
    // Each call takes the next number as its id, so a count of 1 can only mean that this very
    // upload has succeeded.
    const auto upload = [&] {
        const std::string id = std::to_string(++number);
        const std::string end = "IDtmEvents::OnUploadFinished";
        Transfer(&IDtmOnlineParameter::UploadRequest, id, end);
        return CountCalls(end + "(" + id + ", yes") == 1;
    };
    using enum ActuatorAnswer;
    for (const ActuatorAnswer answer : {Refused, Short, Long, CommunicationError, Twice, Closed}) {
        actuator->SetAnswer(closingTorque, answer);
        // A value that comes twice is still the right value, so only this upload may succeed. The
        // other five answers must make it fail, but it must end.
        EXPECT_EQ(upload(), answer == Twice) << static_cast<int>(answer);
        actuator->SetAnswer(closingTorque, Normal);
        // Tried right after each fault on the same DTM, so nothing of the failed upload may be
        // left behind.
        EXPECT_TRUE(upload()) << static_cast<int>(answer);
    }
}
