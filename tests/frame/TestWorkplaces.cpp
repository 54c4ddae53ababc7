// Two engineering tools have one device open: nobody's settings get lost.
#include "dtm/DtmSpecific/ParameterIds.h"
#include "frame/Page.h"
#include "tests/support/DtmWithActuator.h"
#include "tests/support/SharedProject.h"

namespace {

constexpr std::uint16_t openingTorque = 555;

// Puts two DTMs, each with its own frame, on one shared project. Meet opens both from the same
// stored data, connects them to the project through a Workplace each, runs the body and releases
// them. The bodies change values through pages and then read the project with a third DTM to see
// whose value is stored.
class WorkplacesThreads : public DtmWithActuator {
protected:
    WorkplacesThreads() { colleaguesFrame.UseSchemas(u"Fdt1.2.1"); }

    // Both have just opened the device; the user's DTM is the one that can reach the valve.
    void Meet(const SharedProject::Habits& habits, const std::function<void(SharedProject& project)>& body) {
        // "32" is 50 %, a value that the tests with a colleague do not store, so a download that
        // should have been refused would show in the valve.
        actuator->SetObject("", openingTorque, "32");
        SharedProject project(Save(dtm, true), habits);
        ComPtr<IDtm> opened = Open(project.GetDataSet(), frame);
        // The helpers of the base class work on the member dtm, so the opened one takes its place;
        // the original waits in opened and is put back at the end.
        std::swap(dtm, opened);
        colleagues = Open(project.GetDataSet(), colleaguesFrame);
        {
            // Both workplaces live just in this block, and both DTMs are released within it, while
            // their frames can still reach the project.
            const Workplace own(project, frame, dtm);
            const Workplace other(project, colleaguesFrame, colleagues);
            body(project);
            EXPECT_TRUE(Ask(*colleagues, &IDtm::PrepareToRelease).value);
            EXPECT_TRUE(Ask(*dtm, &IDtm::PrepareToRelease).value);
            EXPECT_EQ(TakeCalls().find("have not been saved"), std::string::npos) << "nobody misses anything";
        }
        colleagues.Reset();
        std::swap(dtm, opened);
    }

    // Empty when the DTM does not save.
    static std::string Save(const ComPtr<IDtm>& of, bool clearDirty) {
        // With clearDirty the frame really stores the data; without it, it only makes a copy, and
        // the DTM goes on regarding its changes as unsaved.
        const ComPtr<IStream> stream = CreateStreamWith("");
        const HRESULT result = of.Query<IPersistStreamInit>()->Save(stream.Get(), clearDirty);
        return result == S_OK ? ReadWholeStream(stream) : "";
    }
    static bool Change(CPage& page, const _bstr_t& torque) {
        EXPECT_EQ(page.Enter(TB_OPENING_TORQUE_SETTING, torque), u"");
        return page.Apply();
    }
    // Opens a page just for this one change and closes it again, while the overload above works
    // with a page that stays open.
    static bool Change(const ComPtr<IDtm>& of, const _bstr_t& torque) {
        CPage page(of, CPage::Kind::Offline);
        return Change(page, torque);
    }
    std::string TakeCalls() {
        std::string calls;
        for (const std::string& call : frame.TakeCalls())
            calls += call + "\n";
        return calls;
    }
    static void ExpectRefusal(const std::string& calls) {
        // The user has to be told the reason, and the DTM must not even ask for a save, as that
        // could overwrite the colleague's data.
        EXPECT_NE(calls.find("Somebody else has changed the stored data. Open the device again."),
                  std::string::npos)
            << calls;
        EXPECT_EQ(calls.find("SaveRequest"), std::string::npos);
    }
    static std::string Read(const SharedProject& project) {
        // A frame of its own keeps the calls of this DTM out of the lists that the tests look at.
        const SimulatedFrame frame;
        const ComPtr<IDtm> opened = Open(project.GetDataSet(), frame);
        const PageField field = CPage(opened, CPage::Kind::Offline).Get(TB_OPENING_TORQUE_SETTING);
        EXPECT_TRUE(Ask(*opened, &IDtm::PrepareToRelease).value);
        return field.text.ToUtf8();
    }

    // Members are destroyed in reverse order, so the colleague's DTM goes before the frame it was
    // opened in.
    SimulatedFrame colleaguesFrame;
    ComPtr<IDtm> colleagues;
};

}  // namespace

TEST_F(WorkplacesThreads, DoNotOverwriteWhatAColleagueHasSaved) {
    const SharedProject::Habits habits[] = {
        {}, {.tellsChangesAfterUnlock = true}, {.tellsOwnChanges = true}, {.namesDevice = false}};
    for (const SharedProject::Habits& each : habits) {
        SCOPED_TRACE(&each - habits);
        Meet(each, [&](SharedProject& project) {
            EXPECT_TRUE(Change(colleagues, u"75"));
            // The colleague's first change must not make his own data look outdated to him.
            EXPECT_TRUE(Change(colleagues, u"70")) << "nobody else has changed anything";
            frame.TakeCalls();

            EXPECT_FALSE(Change(dtm, u"60"));
            ExpectRefusal(TakeCalls());
            EXPECT_FALSE(SetTag(dtm, u"V-1"));
            ExpectRefusal(TakeCalls());

            // A look at the valve brings news of it, which are not in the project.
            EXPECT_TRUE(Connect());
            GetParameters(dtm);
            for (const auto method :
                 {&IDtmOnlineParameter::DownloadRequest, &IDtmOnlineParameter::UploadRequest}) {
                // A transfer in either direction has to be refused: the upload would replace the
                // colleague's values, and the download would write outdated ones to the valve.
                EXPECT_FALSE(Request(method));
                ExpectRefusal(TakeCalls());
            }
            Disconnect();
            EXPECT_EQ(TakeCalls().find("SaveRequest"), std::string::npos);
            EXPECT_EQ(actuator->GetObject("", openingTorque), "32");

            // An outdated DTM refuses a real save even if the frame starts it without being asked.
            EXPECT_EQ(Save(dtm, true), "");
            EXPECT_NE(Save(dtm, false), "") << "a copy harms nobody";
            EXPECT_EQ(Read(project), "70 %");
        });
    }
}

// The colleague's page keeps the lock from before.
TEST_F(WorkplacesThreads, HearOfTheColleagueWhoWasThereFirst) {
    Meet({}, [&](SharedProject& project) {
        // The page is open before the third DTM exists, which therefore has not heard of the lock
        // and learns only of the change.
        std::optional<CPage> page(std::in_place, colleagues, CPage::Kind::Offline);
        SimulatedFrame laterFrame;
        const ComPtr<IDtm> later = Open(project.GetDataSet(), laterFrame);
        const Workplace workplace(project, laterFrame, later);
        EXPECT_TRUE(Change(*page, u"75"));
        // Closed first, so that the refusal that follows comes from the outdated data and not from
        // a lock still held.
        page.reset();
        EXPECT_FALSE(Change(later, u"60"));
        EXPECT_EQ(Read(project), "75 %");
        EXPECT_TRUE(Ask(*later, &IDtm::PrepareToRelease).value);
    });
}

TEST_F(WorkplacesThreads, GoOnWithTheirOwnChanges) {
    const SharedProject::Habits habits[] = {{.tellsOwnChanges = true},
                                            {.tellsLocks = false, .tellsOwnChanges = true},
                                            {.tellsOwnChanges = true, .tellsOwnLocks = true}};
    for (const SharedProject::Habits& each : habits) {
        SCOPED_TRACE(&each - habits);
        Meet(each, [&](SharedProject& project) {
            EXPECT_TRUE(Change(dtm, u"60"));
            EXPECT_TRUE(Change(dtm, u"65"));
            EXPECT_EQ(Read(project), "65 %");
            // Others' devices are none of its business.
            const ComPtr<IFdtEvents> events = dtm.Query<IFdtEvents>();
            // Notices that name another device, such as P-7, must not make this DTM's data count
            // as outdated.
            EXPECT_EQ(S_OK, Tell(*events, &IFdtEvents::OnLockDataSet, _bstr_t(u"P-7"), _bstr_t()));
            EXPECT_EQ(S_OK, Tell(*events, &IFdtEvents::OnParameterChanged, _bstr_t(u"P-7"), _bstr_t()));
            EXPECT_TRUE(Change(dtm, u"70"));
            EXPECT_EQ(Read(project), "70 %");
        });
    }
}

// What is saved need not have been changed under the lock that the DTM has then.
TEST_F(WorkplacesThreads, GoOnAfterSavingWhatWasChangedBefore) {
    SharedProject project("", {.tellsOwnChanges = true, .tellsOwnLocks = true});
    Workplace workplace(project, frame, dtm);
    // The save takes place under the page's lock but stores something changed earlier. The frame
    // tells of it as a change, and the page must still be able to apply.
    const auto saveWithOpenPage = [&] {
        CPage page(dtm, CPage::Kind::Offline);
        EXPECT_TRUE(workplace.Save());
        EXPECT_TRUE(Change(page, u"60"));
    };
    saveWithOpenPage();  // a new device
    EXPECT_EQ(Read(project), "60 %");

    frame.Refuse("IFdtContainer::SaveRequest");
    EXPECT_TRUE(Change(dtm, u"65"));
    // The refused request leaves 65 % in the DTM alone. A copy must not pass for a save, so the
    // change is still waiting when the page opens.
    EXPECT_NE(Save(dtm, false), "");
    frame.On("IFdtContainer::SaveRequest", [&](FrameCall&) { EXPECT_TRUE(workplace.Save()); });
    saveWithOpenPage();
    EXPECT_TRUE(Change(dtm, u"70"));
    EXPECT_EQ(Read(project), "70 %");
}

// Notices may come late, and may be about what the DTM has done itself. L, C and U: the frame tells of a
// lock, a change, an unlock; e: the user edits; w: the same, but the frame only makes a copy, and saves when
// it comes to s; in parentheses his page is open.
TEST_F(WorkplacesThreads, TellTheirOwnChangesFromThoseOfOthers) {
    const std::string dataSet = Save(dtm, true);
    // In "LUeC" the others lock and unlock without a change, and the late notice belongs to the
    // user's own edit, so he can go on. In "eLCU" his edit is followed by a lock and a change of
    // theirs, so his data are outdated.
    const struct {
        const char* events;
        bool isOutdated;
    } cases[] = {
        {"LCU", true},     {"LUC", true},   {"CU", true},     {"eLCU", true},
        {"LU(C)", true},   {"LUeC", false}, {"eCU", false},   {"(L)CU", false},
        {"(LeC)U", false}, {"wLsCU", true}, {"wLUsC", false},
    };
    for (const auto& each : cases) {
        SCOPED_TRACE(each.events);
        ComPtr<IDtm> opened = Open(dataSet, frame);
        std::swap(dtm, opened);
        bool isSaved = true;
        // For "w" the request is accepted without saving; the text "later" only keeps the check
        // from failing then.
        frame.On("IFdtContainer::SaveRequest",
                 [&](FrameCall&) { EXPECT_NE(isSaved ? Save(dtm, true) : "later", ""); });
        const ComPtr<IFdtEvents> events = dtm.Query<IFdtEvents>();
        std::optional<CPage> page;
        const _bstr_t device = u"SYS";
        const std::map<char, std::function<void()>> actions = {
            {'L', [&] { Tell(*events, &IFdtEvents::OnLockDataSet, device, _bstr_t()); }},
            {'C', [&] { Tell(*events, &IFdtEvents::OnParameterChanged, device, _bstr_t()); }},
            {'U', [&] { Ask(*events, &IFdtEvents::OnUnlockDataSet, device, _bstr_t()); }},
            {'e', [&] { EXPECT_TRUE(page ? Change(*page, u"50") : Change(dtm, u"50")); }},
            {'w',
             [&] {
                 // Holds just for the change itself, so the value stays unsaved in the DTM and the
                 // frame has nothing but a copy until "s".
                 isSaved = false;
                 EXPECT_TRUE(Change(dtm, u"50"));
                 EXPECT_NE(Save(dtm, false), "");
                 isSaved = true;
             }},
            {'s', [&] { EXPECT_NE(Save(dtm, true), ""); }},
            {'(', [&] { page.emplace(dtm, CPage::Kind::Offline); }},
            {')', [&] { page.reset(); }},
        };
        for (const char event : std::string(each.events))
            actions.at(event)();
        // A further change by the user decides each case: it has to succeed exactly when the DTM
        // does not regard its data as outdated.
        EXPECT_EQ(Change(dtm, u"60"), !each.isOutdated);
        EXPECT_TRUE(Ask(*dtm, &IDtm::PrepareToRelease).value);
        std::swap(dtm, opened);
    }
}
