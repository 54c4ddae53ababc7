// Sessions that nobody has thought of: a user, a colleague, a neighbour, their frames and valves do whatever
// they may, at random.
//
// RANDOM_SESSIONS says how many there are, RANDOM_SEED with which seed they begin; the steps are shown then.
#include <algorithm>
#include <iostream>
#include <random>

#include "dtm/DtmSpecific/ParameterIds.h"
#include "frame/Page.h"
#include "platform/Numbers.h"
#include "tests/support/AllowedValues.h"
#include "tests/support/DtmWithActuator.h"
#include "tests/support/FaultyStream.h"
#include "tests/support/Neighbour.h"
#include "tests/support/QuickInstallation.h"
#include "tests/support/RestlessTime.h"
#include "tests/support/SharedProject.h"

namespace {

constexpr std::uint16_t DEVICE_ID = 270;
constexpr std::uint16_t FIRST_STATUS = 449;
constexpr DWORD SILENCE = 16000;  // longer than anybody waits for an answer
constexpr std::uint16_t NO_ADDRESS = 0;
// The lowest value ever chosen; ChooseValue adds 0 to 60, so values run from 40 to 100.
constexpr int FIRST_VALUE = 40;
constexpr const OLECHAR* VALVE_EXCHANGED =
    u"Another device is connected now. What was entered for the former one has been discarded.";

// The most severe first, as the status has them.
constexpr const char* STATUS_PICTURES[] = {"NE107Failure.png", "NE107OutOfSpecification.png",
                                           "NE107Maintenance.png", "NE107FunctionCheck.png"};

using Edits = std::vector<std::optional<int>>;

// What is known of one request, to judge it at the end: an accepted one that nobody cancelled must
// end exactly once, a refused one not at all.
struct AskedTransfer {
    bool isUpload = false;
    bool isAccepted = false;
    bool isCancelled = false;  // nobody is told of the end then
    int changes = 0;           // of the valve by others, when it was asked for
    int ends = 0;
};

// Run takes random steps, and each step also tells the AllowedValues in settings what it did.
// These know which values the valve, the project and the pages may hold by now, and Rest compares
// them with what is really there. Calls to the frame come back through OnCall and EndTransfer,
// accesses to the valve through OnAccess on another thread. The bases are built in the order given
// here, so the clock and the installation are ready before the DTM is opened.
class RandomSessionsThreads : public LeapingClock,
                              QuickInstallation,
                              public DtmWithActuator,
                              public testing::WithParamInterface<unsigned> {
protected:
    RandomSessionsThreads();
    ~RandomSessionsThreads() override;

    void Run();

private:
    // A step is drawn in proportion to its weight: 4 comes up twice as often as 2.
    struct Step {
        const char* name;
        int weight;
        void (RandomSessionsThreads::*take)();
    };
    // The first entry must remain the one that connects, because Run takes it by its index.
    static const Step steps[];
    static const Step stepsInWindows[];
    // A colleague's frame, DTM and page.
    struct Colleague {
        Colleague(SharedProject& project);
        ~Colleague();

        // Members go in reverse order: page, workplace, DTM and at last the frame that the others
        // were opened with.
        SimulatedFrame frame;
        ComPtr<IDtm> dtm;
        std::optional<Workplace> workplace;
        std::optional<CPage> page;
    };

    // Gives 0 to count - 1, so count must be at least 1. All chance comes from here; an additional
    // call shifts every later choice of a seed.
    int Choose(int count) { return std::uniform_int_distribution(0, count - 1)(random); }
    bool IsOneOf(int count) { return Choose(count) == 0; }
    int ChooseValue() { return FIRST_VALUE + Choose(61); }
    AllowedValues& ChooseSetting() { return settings[Choose(std::size(settings))]; }
    int Get(const AllowedValues& setting) { return GetNumber(setting.object); }
    // The actuator gives its objects as hexadecimal text: "37" is 55.
    int GetNumber(std::uint16_t object) { return std::stoi(actuator->GetObject("", object), nullptr, 16); }

    void Take(std::span<const Step> from);
    void Take(const Step& step);
    void Note(const std::string& text);
    std::string GetSteps() const;
    template <class Condition>
    bool AwaitPatiently(Condition isFulfilled);

    void OnAccess(std::uint16_t object);
    void OnCall(FrameCall& call);
    void ShowWindow(const _bstr_t& method);
    void EndTransfer(FrameCall& call);
    void RequestTransfer(bool isUpload);
    bool HasEnded(const AskedTransfer& transfer) const;
    bool HaveTransfersEnded() const;
    void OpenDtm();
    void DropAnswers();
    CPage& Open(std::optional<CPage>& page);
    Edits GetEdits(const CPage& page) const;
    void AllowEdits(const Edits& edits);
    bool HasEdits();
    void NoticeLostEdits();
    void HearOfExchange();
    void ReadOnline(std::span<const std::uint32_t> ids);

    void Settle();
    void CheckTransfers();
    void CheckProject();
    void CheckPage();
    void CheckStatus();
    void CheckValve();

    void ConnectOrNot();
    void Upload() { RequestTransfer(true); }
    void Download() { RequestTransfer(false); }
    void Cancel();
    void ClosePage() { (IsOneOf(2) ? online : offline).reset(); }
    void ReadPage();
    void EnterOnline();
    void EnterOffline() { Open(offline).Enter(ChooseSetting().id, NumberText(ChooseValue())); }
    void ApplyOnline();
    void ApplyOffline();
    void DiscardEdits();
    void Print() { Document(IsOneOf(2) ? u"2" : u"3"); }
    void Reopen();
    void ChangeAddress();
    void LetColleagueWork();
    void LetNeighbourWork();
    void LookTwice();
    void Rest();
    void ChangeValve();
    void ChangeStatus();
    void Misbehave();
    void BreakConnection() { actuator->BreakConnection(); }
    void Restart() { actuator->Restart(); }
    void ExchangeValve();

    // Seeded with the test's parameter, so the same seed draws the same numbers again.
    std::mt19937 random{GetParam()};
    // A std::mutex cannot be locked twice by one thread. No messages may be pumped while it is
    // held, since a frame call could then enter EndTransfer, or a step in a window ChangeValve,
    // and both lock it.
    std::mutex lock;  // for what the valve's thread changes: the three below
    AllowedValues settings[3] = {{TB_OPENING_TORQUE_SETTING, 555},
                                 {TB_CLOSING_TORQUE_SETTING, 556},
                                 {TB_CLOSE_TIGHT_TORQUE_SETTING, 554}};
    std::string lastRequest;
    // Objects whose next access makes the clock leap; OnAccess removes them, so each entry works
    // once.
    std::set<std::uint16_t> silent;

    // The data set of a DTM that nobody has worked with yet; every neighbour begins with it.
    std::string newDataSet;
    std::optional<SharedProject> project;
    std::optional<Workplace> workplace;
    std::optional<Colleague> colleague;
    std::optional<Neighbour> neighbour;
    std::optional<CPage> online, offline;
    // By the number of the request as text, "0" for the first. Entries are never removed, for the
    // size gives the next number.
    std::map<std::string, AskedTransfer> transfers;
    std::vector<std::string> taken;
    std::uint16_t valveAddress = 20;
    // Counts changes and exchanges of the valve. An equal count before and after a call means that
    // nobody else has altered the valve meanwhile.
    int valveChanges = 0;
    int saves = 0;
    // 1 while steps are taken inside a call to the frame, otherwise 0. It keeps windows from
    // nesting and indents the notes.
    int windows = 0;
    int windowsLeft = 0;
    bool mayShowWindows = false;
    bool isConnected = false;
    std::atomic<bool> hasTalked = false;  // the DTM to a valve
    bool areEditsForFormerValve = false;  // and nobody has been told that another one is there
    int uploads = 0;
};

// ---- The valve --------------------------------------------------------------------------------------------

// On the thread of the bus.
void RandomSessionsThreads::OnAccess(std::uint16_t object) {
    actuator->PassTime(1);
    // Access to object 0 does not count as talk. The flag is atomic because it is set here before
    // the lock is taken and read on the test's thread.
    hasTalked = hasTalked || object != 0;
    const std::scoped_lock guard(lock);
    // There may be no new request since the last access; the former one then still tells whether
    // this is a read.
    if (const std::vector<std::string> latest = actuator->TakeRequests(); !latest.empty())
        lastRequest = latest.back();
    // The clock leaps instead of the test waiting in earnest for an answer that does not come.
    if (silent.erase(object) != 0)
        Leap(SILENCE);
    // Only a read shows the DTM a value, so only then is the present one noted as seen.
    for (AllowedValues& setting : settings) {
        if (setting.object == object && lastRequest.starts_with("read"))
            setting.Read(Get(setting));
    }
}

void RandomSessionsThreads::ChangeValve() {
    AllowedValues& setting = ChooseSetting();
    const int value = ChooseValue();
    // Covers both the note and the change, so that OnAccess cannot find one without the other.
    const std::scoped_lock guard(lock);
    ++valveChanges;
    setting.ChangeInValve(Get(setting), value);
    actuator->SetObject("", setting.object, ToDigits(static_cast<std::uint64_t>(value), 1));
}

void RandomSessionsThreads::ChangeStatus() {
    // One of the objects 449 to 452, in the order of STATUS_PICTURES, is cleared or set with equal
    // chance.
    actuator->SetObject("", static_cast<std::uint16_t>(FIRST_STATUS + Choose(4)),
                        IsOneOf(2) ? "00000000" : "00004000");
}

void RandomSessionsThreads::Misbehave() {
    using enum ActuatorAnswer;
    constexpr ActuatorAnswer answers[] = {Refused, Short, Long, CommunicationError, Twice, Closed, Silent};
    const ActuatorAnswer answer = answers[Choose(std::size(answers))];
    const std::uint16_t object = ChooseSetting().object;
    const std::scoped_lock guard(lock);
    // The new answer takes the place of a former one. A silence left over would make the clock
    // leap at an access that is answered.
    silent.erase(object);
    if (answer == Silent)
        silent.insert(object);
    actuator->SetAnswer(object, answer, 1);
}

// Takes back whatever Misbehave has prepared and nobody has met yet; LookTwice needs a valve that
// answers properly.
void RandomSessionsThreads::DropAnswers() {
    const std::scoped_lock guard(lock);
    silent.clear();
    for (const AllowedValues& setting : settings)
        actuator->SetAnswer(setting.object, ActuatorAnswer::Normal);
}

void RandomSessionsThreads::ExchangeValve() {
    // The last chance to check what was written to the former valve, before its objects are
    // replaced.
    CheckValve();
    // If the DTM never talked to the former valve it cannot notice an exchange, so no message is
    // expected.
    areEditsForFormerValve = hasTalked && HasEdits();
    // Differs from one exchange to the next: after 3 changes it ends in 100003, and the count goes
    // up below.
    const std::string id = "4000000002-A-" + std::to_string(100000 + valveChanges);
    const auto other = std::make_shared<ActuatorObjects>();
    other->Set("MIB", DEVICE_ID, id + ":32");
    for (const AllowedValues& setting : settings)
        other->Set("", setting.object, ToDigits(static_cast<std::uint64_t>(ChooseValue()), 1));
    // It takes longer than from one request to the next.
    actuator->SetNodeAddress(NO_ADDRESS);
    const DWORD start = GetTickCount();
    while (GetTickCount() - start < 30)
        Threading::PumpMessages();
    actuator->Exchange(other);
    // The address returns only when the new valve is there; otherwise the DTM could meet the
    // former one once more under it.
    EXPECT_TRUE(Await([&] { return TextOfBytes(actuator->GetObject("MIB", DEVICE_ID)) == id; }));
    actuator->SetNodeAddress(valveAddress);
    // Locked only after the waiting, because the bus thread needs the same lock in OnAccess.
    const std::scoped_lock guard(lock);
    ++valveChanges;
    for (AllowedValues& setting : settings)
        setting.ExchangeValve(Get(setting));
}

// ---- The frames -------------------------------------------------------------------------------------------

void RandomSessionsThreads::OnCall(FrameCall& call) {
    // LookTwice sets this count back and expects no further request after its second look.
    saves += call.method == u"IFdtContainer::SaveRequest";
    if (call.method == u"IDtmEvents::OnErrorMessage" && call.arguments.back() == VALVE_EXCHANGED)
        HearOfExchange();
    // Comes last, so that steps taken in the window already find the message about the exchange
    // taken into account.
    ShowWindow(call.method);
}

// What is on the page now has been entered since.
void RandomSessionsThreads::HearOfExchange() {
    Note("told of the exchange");
    areEditsForFormerValve = false;
    // EnterOnline did not allow these values while the message was outstanding. From now on they
    // may be written to the new valve.
    if (online)
        AllowEdits(GetEdits(*online));
}

// In whatever method of the frame: its user goes on working.
void RandomSessionsThreads::ShowWindow(const _bstr_t& method) {
    // Messages about a lost valve are the usual ones.
    const bool isAboutValve = method.str().ends_with(u"OnOnlineStateChanged");
    // What begins in windows must not bring ever more of them.
    if (!mayShowWindows || windows != 0 || windowsLeft == 0 || !IsOneOf(isAboutValve ? 2 : 8))
        return;
    // Half of the calls about the online state get here and one in eight of the others, as long as
    // the step has windows left; Run grants three for each.
    --windowsLeft;
    ++windows;
    Note("in " + method.ToUtf8());
    const DWORD start = GetTickCount();
    do
        Threading::PumpMessages();
    while (GetTickCount() - start < 5);
    // Take catches COM errors itself, so a refused step does not keep the count of windows from
    // going down again.
    Take({stepsInWindows, 8});
    // The call that the window interrupts may be the one that the transfer has to wait for.
    if (IsOneOf(4)) {
        const DWORD last = GetTickCount();
        while (GetTickCount() - last < 100)
            Threading::PumpMessages();
    }
    --windows;
}

bool RandomSessionsThreads::HasEnded(const AskedTransfer& transfer) const {
    // A refused transfer has no end to wait for, and a cancelled one may never report any.
    return !transfer.isAccepted || transfer.isCancelled || transfer.ends != 0;
}

bool RandomSessionsThreads::HaveTransfersEnded() const {
    return std::ranges::all_of(transfers, [&](const auto& entry) { return HasEnded(entry.second); });
}

void RandomSessionsThreads::RequestTransfer(bool isUpload) {
    const std::string id = std::to_string(transfers.size());
    // A window during the request may ask for further transfers. References into a std::map
    // survive such insertions; with a vector this one could dangle.
    AskedTransfer& transfer = transfers[id];
    transfer.isUpload = isUpload;
    transfer.changes = valveChanges;
    // Told before the request goes out, because the upload may read values before the call
    // returns.
    if (isUpload)
        std::ranges::for_each(settings, &AllowedValues::AskForUpload);
    // The new transfer still counts as ended here, since isAccepted is false until the answer
    // comes. So this asks whether any other one is under way.
    if (HaveTransfersEnded())
        std::ranges::for_each(settings, &AllowedValues::ForgetReplaced);
    // The end may be reported before this call returns. It is counted in ends, which the
    // assignment leaves alone.
    transfer.isAccepted =
        Ask(*dtm.Query<IDtmOnlineParameter>(),
            isUpload ? &IDtmOnlineParameter::UploadRequest : &IDtmOnlineParameter::DownloadRequest,
            _bstr_t::FromUtf8(id), _bstr_t())
            .value;
    Note(id + (transfer.isAccepted ? " accepted" : " refused"));
}

void RandomSessionsThreads::EndTransfer(FrameCall& call) {
    AskedTransfer& transfer = transfers[call.arguments[0].ToUtf8()];
    ++transfer.ends;
    Note(call.arguments[0].ToUtf8() + " ended: " + call.arguments[1].ToUtf8());
    // An end without success is counted, but tells nothing about the values.
    if (call.arguments[1] != u"yes")
        return;
    uploads += transfer.isUpload;
    // A download is compared with the valve only if nobody else has changed it since the request.
    // Asked for at count 5 and ended at count 6, it is let pass, as the value there may be
    // somebody else's.
    const std::scoped_lock guard(lock);
    for (AllowedValues& setting : settings) {
        if (transfer.isUpload)
            setting.Upload();
        else if (transfer.changes == valveChanges)
            setting.CheckDownloaded(Get(setting));
    }
}

void RandomSessionsThreads::Cancel() {
    if (transfers.empty())
        return;
    // May hit a transfer that was refused or has ended long ago; cancelling must do no harm then
    // either.
    const int number = Choose(static_cast<int>(transfers.size()));
    const std::string id = std::to_string(number);
    Note(id + " cancelled");
    // Set before the call, so that a window during the cancelling does not take the transfer for
    // an open one.
    transfers[id].isCancelled = true;
    Ask(*dtm.Query<IDtmOnlineParameter>(), &IDtmOnlineParameter::CancelAction, _bstr_t::FromUtf8(id));
}

void RandomSessionsThreads::ConnectOrNot() {
    isConnected = !isConnected;
    if (isConnected) {
        EXPECT_TRUE(Connect());
        return;
    }
    // Taken before the request, since the confirmation may arrive while the call still runs. The
    // communication is released only after it.
    const int before = preparedReleases;
    EXPECT_TRUE(Ask(*dtm, &IDtm::PrepareToReleaseCommunication).value);
    EXPECT_TRUE(AwaitPatiently([&] { return preparedReleases != before; }));
    EXPECT_TRUE(Ask(*dtm, &IDtm::ReleaseCommunication).value);
}

void RandomSessionsThreads::ChangeAddress() {
    const _bstr_t text =
        Ask(*dtm.Query<IDtmParameter>(), &IDtmParameter::GetParameters, _bstr_t(u"FDT")).value;
    const XMLDocumentPtr parameters = CreateDOMDocument();
    if (!parameters->loadXML(text))
        return;
    const auto address = static_cast<std::uint16_t>(20 + Choose(2));
    FindAddress(parameters)->setNodeValue(NumberText(address));
    if (!Ask(*dtm.Query<IDtmParameter>(), &IDtmParameter::SetParameters, _bstr_t(u"FDT"), parameters->xml())
             .value)
        return;
    // The next valve that it sees is the first one there.
    if (address != valveAddress)
        hasTalked = false;
    // Reached only if the DTM took the new parameters, so the valve never moves away from the
    // address that the DTM uses. The choice is 20 or 21; drawing the present one again leaves
    // hasTalked as it is.
    actuator->SetNodeAddress(valveAddress = address);
}

void RandomSessionsThreads::OpenDtm() {
    CheckValve();
    dtm = InstalledDtm::Open(project->GetDataSet(), frame);
    workplace.emplace(*project, frame, dtm);
    // This is a new DTM without pages: it has met no valve yet and holds no edits.
    hasTalked = areEditsForFormerValve = false;
    for (AllowedValues& setting : settings)
        setting.OpenProject();
}

void RandomSessionsThreads::Reopen() {
    // Everything is checked while the old DTM still lives. Then the pages close, the connection
    // ends, and only then is the DTM asked to go.
    Rest();
    online.reset();
    offline.reset();
    if (isConnected)
        ConnectOrNot();
    bool isAccepted = false;
    // The DTM may refuse at first, so it is asked again and again. Once it has agreed the result
    // stays true, and it is not asked a second time.
    EXPECT_TRUE(
        AwaitPatiently([&] { return isAccepted = isAccepted || Ask(*dtm, &IDtm::PrepareToRelease).value; }));
    DeliverMessages();
    workplace.reset();
    dtm.Reset();
    colleague.reset();
    neighbour.reset();
    // Colleague and neighbour had to go as well, for their DTMs come from the same library and
    // would keep it in use.
    EXPECT_TRUE(Await([&] { return !library.IsInUse(); })) << "something is left of the DTM";
    OpenDtm();
}

RandomSessionsThreads::Colleague::Colleague(SharedProject& project) {
    // Chosen before the DTM is opened, as that already gets the frame.
    frame.UseSchemas(u"Fdt1.2.1");
    dtm = InstalledDtm::Open(project.GetDataSet(), frame);
    workplace.emplace(project, frame, dtm);
}

RandomSessionsThreads::Colleague::~Colleague() {
    // The page is closed before its DTM is asked to prepare for release; the other members follow
    // after this body.
    page.reset();
    EXPECT_TRUE(Ask(*dtm, &IDtm::PrepareToRelease).value);
    DeliverMessages();
}

void RandomSessionsThreads::LetColleagueWork() {
    // The first call only opens the colleague's DTM. Of the later ones a third closes it again,
    // and the others store a value.
    if (!colleague) {
        colleague.emplace(*project);
        return;
    }
    if (IsOneOf(3))
        return colleague.reset();
    if (!colleague->page)
        colleague->page.emplace(colleague->dtm, CPage::Kind::Offline);
    AllowedValues& setting = ChooseSetting();
    const int value = ChooseValue();
    // Enter returns a text if it refuses the value and an empty one if it takes it. Only a value
    // that was applied counts as stored.
    if (!colleague->page->Enter(setting.id, NumberText(value)).empty() || !colleague->page->Apply())
        return;
    Note("stored " + std::to_string(value));
    setting.StoreElsewhere(value);
}

void RandomSessionsThreads::LetNeighbourWork() {
    if (!neighbour) {
        // None is opened inside a window, but one that is already there goes on working in it.
        if (windows != 0)
            return;
        neighbour.emplace(
            [&](const SimulatedFrame& in) { return InstalledDtm::Open(newDataSet, in, u"neighbour"); },
            actuator->GetComponent(), *this);
        neighbour->ShowWindows([this](const _bstr_t& method) { ShowWindow(u"the neighbour's " + method); });
    }
    neighbour->Work(Choose(Neighbour::KINDS_OF_WORK), ChooseValue());
}

// ---- The user ---------------------------------------------------------------------------------------------

CPage& RandomSessionsThreads::Open(std::optional<CPage>& page) {
    // The kind follows from the address of the member, so pass online or offline itself; any other
    // page would become an offline one.
    return page ? *page : page.emplace(dtm, &page == &online ? CPage::Kind::Online : CPage::Kind::Offline);
}

void RandomSessionsThreads::ReadPage() {
    // Both settings may be the same, so a read with an id given twice is tried too.
    const std::uint32_t ids[] = {ChooseSetting().id, ChooseSetting().id, NE107_IMAGE};
    ReadOnline(ids);
}

void RandomSessionsThreads::ReadOnline(std::span<const std::uint32_t> ids) {
    Open(online);
    NoticeLostEdits();
    // Remembered before the read, because the message arrives during it and clears the flag. A
    // read that succeeds must have brought the message.
    const bool areForFormer = areEditsForFormerValve;
    if (online->Read(ids) && areForFormer) {
        EXPECT_FALSE(areEditsForFormerValve) << "The user was not told that another valve is there";
    }
}

void RandomSessionsThreads::EnterOnline() {
    AllowedValues& setting = ChooseSetting();
    const int value = ChooseValue();
    Open(online);
    NoticeLostEdits();
    if (!online->Enter(setting.id, NumberText(value)).empty())
        return;
    Note("entered " + std::to_string(value) + " for " + std::to_string(setting.object));
    // While the message about the exchange is outstanding, the value must not reach the new valve.
    // It is left out here, so CheckValve would notice it.
    if (!areEditsForFormerValve)
        setting.Enter(value);
}

// One entry for each setting, in the same order, empty where nothing was entered. With only the
// second one edited to 57 this gives nothing, 57, nothing.
Edits RandomSessionsThreads::GetEdits(const CPage& page) const {
    Edits edits;
    for (const AllowedValues& setting : settings) {
        const PageField field = page.Get(setting.id);
        edits.push_back(field.isEdited ? std::optional(ToNumber(field)) : std::nullopt);
    }
    return edits;
}

void RandomSessionsThreads::AllowEdits(const Edits& edits) {
    for (std::size_t i = 0; i < edits.size(); ++i) {
        if (edits[i])
            settings[i].Enter(*edits[i]);
    }
}

bool RandomSessionsThreads::HasEdits() {
    // Asks only a page that is open already; without one there are no edits.
    return online &&
           std::ranges::any_of(GetEdits(*online), [](const auto& edit) { return edit.has_value(); });
}

// They may have gone without a message; later ones are for the new valve.
void RandomSessionsThreads::NoticeLostEdits() {
    areEditsForFormerValve = areEditsForFormerValve && HasEdits();
}

void RandomSessionsThreads::ApplyOnline() {
    // Read before Apply, as the fields need not count as edited afterwards.
    const Edits edits = GetEdits(Open(online));
    NoticeLostEdits();
    const bool areForFormer = areEditsForFormerValve;
    // Allowed before Apply, since the values may reach the valve while the call runs. Those for
    // the former valve are not allowed, and Apply must not succeed with them.
    if (!areForFormer)
        AllowEdits(edits);
    const int before = valveChanges;
    const std::size_t transfersBefore = transfers.size();  // a later download may write after the page
    const bool isApplied = online->Apply();
    EXPECT_FALSE(isApplied && areForFormer) << "What was entered for the former valve";
    // The valve is compared only if neither another hand nor a new transfer can have written to it
    // since.
    if (!isApplied || valveChanges != before || transfers.size() != transfersBefore)
        return;
    for (std::size_t i = 0; i < edits.size(); ++i) {
        if (edits[i]) {
            EXPECT_EQ(Get(settings[i]), *edits[i]) << "was applied";
        }
    }
}

void RandomSessionsThreads::ApplyOffline() {
    const Edits edits = GetEdits(Open(offline));
    // The frame may use them before the call returns.
    for (std::size_t i = 0; i < edits.size(); ++i) {
        if (edits[i])
            settings[i].BeginToStore(*edits[i]);
    }
    // If an upload ended during Apply, the project may hold its values instead. The edits then
    // stay begun and are not taken as stored.
    const int before = uploads;
    if (!offline->Apply() || uploads != before)
        return;
    for (std::size_t i = 0; i < edits.size(); ++i) {
        if (edits[i])
            settings[i].Store(*edits[i]);
    }
}

void RandomSessionsThreads::DiscardEdits() {
    for (std::optional<CPage>* const page : {&online, &offline}) {
        if (*page)
            (*page)->Discard();
    }
}

// ---- What must hold ---------------------------------------------------------------------------------------

void RandomSessionsThreads::Rest() {
    // Settle comes first, so that no transfer alters values while they are compared. It also opens
    // the online page, which CheckPage and CheckStatus use without opening it.
    Settle();
    CheckValve();
    CheckProject();
    CheckPage();
    CheckStatus();
}

// Afterwards the DTM does nothing by itself, and has seen which valve is there.
void RandomSessionsThreads::Settle() {
    std::size_t asked = 0;
    do {
        // If a window in this round asks for another transfer, say a fifth after four, the sizes
        // differ and the round is repeated. It comes to an end because each step has only a few
        // windows.
        asked = transfers.size();
        CheckTransfers();
        // What was asked for before is done then, also what is left of cancelled transfers.
        constexpr std::uint32_t other = TB_STROKE;
        ReadOnline({&other, 1});
    } while (transfers.size() != asked);  // in a window
}

void RandomSessionsThreads::CheckTransfers() {
    EXPECT_TRUE(AwaitPatiently([&] { return HaveTransfersEnded(); }));
    for (const auto& [id, transfer] : transfers) {
        // A cancelled transfer may stay without an end, but if one is reported it must be accepted
        // and end only once.
        if (!transfer.isCancelled || transfer.ends != 0) {
            EXPECT_EQ(transfer.ends, transfer.isAccepted ? 1 : 0) << "ends of transfer " << id;
        }
    }
}

void RandomSessionsThreads::CheckProject() {
    // A page of its own shows what is stored; the user's offline page may hold edits.
    const CPage page(dtm, CPage::Kind::Offline);
    Settle();  // the page may have opened with a window in which a transfer began
    for (AllowedValues& setting : settings) {
        const PageField field = page.Get(setting.id);
        if (!field.isEdited)
            setting.CheckStored(ToNumber(field));
    }
}

void RandomSessionsThreads::CheckPage() {
    Settle();  // the project's page may have closed with such a window
    const std::scoped_lock guard(lock);
    for (AllowedValues& setting : settings) {
        const PageField field = online->Get(setting.id);
        // The entries are built anew from what the page still shows as edited, so values discarded
        // or applied since are no longer allowed.
        setting.ForgetEntries();
        if (field.isEdited && !areEditsForFormerValve)
            setting.Enter(ToNumber(field));
        else if (!field.isEdited && field.isKnown)
            setting.CheckShown(ToNumber(field), Get(setting));
    }
}

void RandomSessionsThreads::CheckStatus() {
    std::string expected = "NE107NoAlerts.png";
    // Counts down from 3 to 0, so the most severe status is looked at last and wins: with the
    // third and the first one set, the first picture is expected.
    for (std::uint16_t i = 4; i-- > 0;) {
        if (GetNumber(static_cast<std::uint16_t>(FIRST_STATUS + i)) != 0)
            expected = STATUS_PICTURES[i];
    }
    constexpr std::uint32_t picture = NE107_IMAGE;
    // If the read fails, the page may show the unknown picture instead; an outdated status is
    // never accepted.
    const bool isRead = online->Read({&picture, 1});
    const std::string shown = online->Get(NE107_IMAGE).text.ToUtf8();
    EXPECT_TRUE(shown == expected || (!isRead && shown == "NE107Unknown.png"))
        << shown << " for " << expected;
}

void RandomSessionsThreads::CheckValve() {
    for (AllowedValues& setting : settings)
        setting.CheckWritten(Get(setting));
}

// The second look brings nothing new, so there is nothing to save.
void RandomSessionsThreads::LookTwice() {
    // Leaves the DTM disconnected, so in each look below the first ConnectOrNot connects and the
    // second one disconnects.
    Reopen();
    DropAnswers();
    mayShowWindows = false;
    for (int look = 0; look < 2; ++look) {
        // Set back for each look, so requests of the first one, which may have something to save,
        // do not count.
        saves = 0;
        ConnectOrNot();
        for (const AllowedValues& setting : settings)
            Open(online).Read({&setting.id, 1});
        GetParameters(dtm);
        Document(u"3");
        ConnectOrNot();
    }
    EXPECT_EQ(saves, 0) << "without a change";
    mayShowWindows = true;
}

// ---- The session ------------------------------------------------------------------------------------------

const RandomSessionsThreads::Step RandomSessionsThreads::steps[] = {
    {"connect or disconnect", 2, &RandomSessionsThreads::ConnectOrNot},
    {"upload", 2, &RandomSessionsThreads::Upload},
    {"download", 2, &RandomSessionsThreads::Download},
    {"cancel", 1, &RandomSessionsThreads::Cancel},
    {"close a page", 1, &RandomSessionsThreads::ClosePage},
    {"read", 4, &RandomSessionsThreads::ReadPage},
    {"enter online", 4, &RandomSessionsThreads::EnterOnline},
    {"enter offline", 3, &RandomSessionsThreads::EnterOffline},
    {"apply online", 3, &RandomSessionsThreads::ApplyOnline},
    {"apply offline", 2, &RandomSessionsThreads::ApplyOffline},
    {"discard", 1, &RandomSessionsThreads::DiscardEdits},
    {"print", 1, &RandomSessionsThreads::Print},
    {"reopen", 1, &RandomSessionsThreads::Reopen},
    {"change the address", 1, &RandomSessionsThreads::ChangeAddress},
    {"colleague", 2, &RandomSessionsThreads::LetColleagueWork},
    {"neighbour", 4, &RandomSessionsThreads::LetNeighbourWork},
    {"look twice", 1, &RandomSessionsThreads::LookTwice},
    {"rest", 3, &RandomSessionsThreads::Rest},
    {"change the valve", 3, &RandomSessionsThreads::ChangeValve},
    {"change the status", 2, &RandomSessionsThreads::ChangeStatus},
    {"misbehave", 2, &RandomSessionsThreads::Misbehave},
    {"break", 1, &RandomSessionsThreads::BreakConnection},
    {"restart", 1, &RandomSessionsThreads::Restart},
    {"exchange the valve", 1, &RandomSessionsThreads::ExchangeValve},
};

// None of these closes a page or the DTM, for the call that the window interrupts may still be
// using them.
const RandomSessionsThreads::Step RandomSessionsThreads::stepsInWindows[] = {
    {"upload", 2, &RandomSessionsThreads::Upload},
    {"download", 2, &RandomSessionsThreads::Download},
    {"cancel", 1, &RandomSessionsThreads::Cancel},
    {"print", 1, &RandomSessionsThreads::Print},
    {"neighbour", 5, &RandomSessionsThreads::LetNeighbourWork},
    {"change the valve", 1, &RandomSessionsThreads::ChangeValve},
    {"misbehave", 1, &RandomSessionsThreads::Misbehave},
    {"break", 1, &RandomSessionsThreads::BreakConnection},
    {"restart", 1, &RandomSessionsThreads::Restart},
};

RandomSessionsThreads::RandomSessionsThreads() : DtmWithActuator(installation.DrivePath("")) {
    const ComPtr<IStream> stream = CreateStreamWith("");
    // Saved before anything is done with the DTM, so that newDataSet holds nothing of this
    // session.
    EXPECT_EQ(S_OK, dtm.Query<IPersistStreamInit>()->Save(stream.Get(), true));
    newDataSet = ReadWholeStream(stream);
    project.emplace(newDataSet, SharedProject::Habits());
    workplace.emplace(*project, frame, dtm);
    // Needs no lock yet: the bus thread does not touch the settings until the access hook is set
    // at the end.
    for (AllowedValues& setting : settings)
        setting.Begin(Get(setting), FIRST_VALUE);
    for (const char* method : {"IDtmEvents::OnUploadFinished", "IDtmEvents::OnDownloadFinished"})
        frame.On(method, [this](FrameCall& call) { EndTransfer(call); });
    frame.OnEvery([this](FrameCall& call) { OnCall(call); });
    actuator->SetAccessHook([this](std::uint16_t object) { OnAccess(object); });
}

RandomSessionsThreads::~RandomSessionsThreads() {
    // Pages, colleague and neighbour close while the hooks still work, as closing may call the
    // frame. The hooks hold this object and must be gone before its members are. The DTM belongs
    // to a base and outlives this body.
    online.reset();
    offline.reset();
    colleague.reset();
    neighbour.reset();
    frame.OnEvery({});
    actuator->SetAccessHook({});
    workplace.reset();
}

std::string RandomSessionsThreads::GetSteps() const {
    std::string text;
    for (const std::string& step : taken)
        text += "\n" + step;
    return text;
}

void RandomSessionsThreads::Note(const std::string& text) {
    // Two blanks for each open window show which steps were taken inside a call. Written out at
    // once if a seed is given, so the last step is visible even if the test hangs.
    taken.push_back(std::string(static_cast<std::size_t>(windows) * 2, ' ') + text);
    if (std::getenv("RANDOM_SEED") != nullptr)
        std::cerr << taken.back() << std::endl;
}

void RandomSessionsThreads::Take(const Step& step) {
    Note(step.name);
    // Other refusals are in order in a random session, and the step simply ends there. Only a
    // description with "has not ended" is a failure.
    try {
        (this->*step.take)();
    } catch (const _com_error& error) {
        // A refusal is the DTM's right.
        EXPECT_EQ(error.Description().str().find(u"has not ended"), _bstr_t::npos) << error.Description();
    }
}

void RandomSessionsThreads::Take(std::span<const Step> from) {
    int sum = 0;
    for (const Step& step : from)
        sum += step.weight;
    // With weights 2, 2, 2 and so on, a draw of 2 becomes 0 after the first step and -2 after the
    // second, which is taken. Draws 0 and 1 give the first.
    int chosen = Choose(sum);
    for (const Step& step : from) {
        chosen -= step.weight;
        if (chosen < 0)
            return Take(step);
    }
}

// Nothing waits for ever, however many things wait for each other.
template <class Condition>
bool RandomSessionsThreads::AwaitPatiently(Condition isFulfilled) {
    // One wait at normal speed, then up to 15 more with the clock sped up. The speed is set back
    // in either case, or the rest of the session would run too fast.
    bool isDone = Await([&] { return isFulfilled(); });
    SetSpeed(10);
    for (int i = 0; i < 15 && !isDone; ++i)
        isDone = Await([&] { return isFulfilled(); });
    SetSpeed(1);
    return isDone;
}

void RandomSessionsThreads::Run() {
    // A session that hangs never gets to the message at its end, so the watchdog shows the seed
    // and the steps.
    Watchdog watchdog([&] { std::cerr << "Seed " << GetParam() << " hangs:" << GetSteps() << std::endl; });
    mayShowWindows = true;
    // Ends at the first failure, since whatever follows could be a mere consequence and would hide
    // the step that caused it.
    for (int i = 0; i < 60 && !HasFailure(); ++i) {
        watchdog.Calm();
        windowsLeft = 3;
        // Little can be done without the valve.
        if (!isConnected && IsOneOf(3))
            Take(steps[0]);
        Take(steps);
    }
    watchdog.Calm();
    // The last steps are checked too, unless something has failed already.
    if (!HasFailure())
        Take({"rest", 1, &RandomSessionsThreads::Rest});
    mayShowWindows = false;
    EXPECT_FALSE(HasFailure()) << "with seed " << GetParam() << GetSteps();
}

unsigned GetNumber(const char* name, unsigned usual) {
    const char* const value = std::getenv(name);
    // std::stoul throws if the variable is set to something that does not begin with a number.
    return value != nullptr ? static_cast<unsigned>(std::stoul(value)) : usual;
}

}  // namespace

TEST_P(RandomSessionsThreads, HoldWhatTheDtmPromises) {
    Run();
}

// The end of the range is excluded: seed 1 with 4 sessions runs seeds 1 to 4. RANDOM_SEED=37 with
// RANDOM_SESSIONS=1 runs session 37 alone.
INSTANTIATE_TEST_SUITE_P(Seeds, RandomSessionsThreads,
                         testing::Range(GetNumber("RANDOM_SEED", 1),
                                        GetNumber("RANDOM_SEED", 1) + GetNumber("RANDOM_SESSIONS", 4)));
