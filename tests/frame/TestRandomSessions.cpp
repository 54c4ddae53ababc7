// Sessions that nobody has thought of: a user, a colleague, their frames and a valve do whatever they may, at
// random.
//
// RANDOM_SESSIONS says how many there are, RANDOM_SEED with which seed they begin; the steps are shown then.
#include <algorithm>
#include <iostream>
#include <random>

#include "dtm/DtmSpecific/ParameterIds.h"
#include "frame/Page.h"
#include "platform/Numbers.h"
#include "tests/support/DtmWithActuator.h"
#include "tests/support/FaultyStream.h"
#include "tests/support/QuickInstallation.h"
#include "tests/support/RestlessTime.h"
#include "tests/support/SharedProject.h"

namespace {

constexpr std::uint16_t DEVICE_ID = 270;
constexpr std::uint16_t FIRST_STATUS = 449;
constexpr DWORD SILENCE = 16000;  // longer than anybody waits for an answer
constexpr int FIRST_VALUE = 40;

// The most severe first, as the status has them.
constexpr const char* STATUS_PICTURES[] = {"NE107Failure.png", "NE107OutOfSpecification.png",
                                           "NE107Maintenance.png", "NE107FunctionCheck.png"};

using Values = std::set<int>;
using Edits = std::vector<std::optional<int>>;

// One byte in the valve, a percentage on pages.
struct Setting {
    std::uint32_t id;
    std::uint16_t object;

    Values inValve;    // since it was read last
    Values inProject;  // what the DTM may have of it
    Values stored;     // what the project may have when it is opened again
    Values writable;   // what somebody has entered or stored
    int read = 0;      // what the last read found
    int own = 0;       // what the valve had of itself, or rightly got
};

struct AskedTransfer {
    bool isUpload = false;
    bool isAccepted = false;
    bool isCancelled = false;  // nobody is told of the end then
    int changes = 0;           // of the valve by others, when it was asked for
    int ends = 0;
};

class RandomSessionsThreads : LeapingClock,
                              QuickInstallation,
                              public DtmWithActuator,
                              public testing::WithParamInterface<unsigned> {
protected:
    RandomSessionsThreads();
    ~RandomSessionsThreads() override;

    void Run();

private:
    struct Step {
        const char* name;
        int weight;
        void (RandomSessionsThreads::*take)();
    };
    static const Step steps[];
    static const Step stepsInWindows[];
    // A colleague's frame, DTM and page.
    struct Colleague {
        Colleague(SharedProject& project);
        ~Colleague();

        SimulatedFrame frame;
        ComPtr<IDtm> dtm;
        std::optional<Workplace> workplace;
        std::optional<CPage> page;
    };

    int Choose(int count) { return std::uniform_int_distribution(0, count - 1)(random); }
    bool IsOneOf(int count) { return Choose(count) == 0; }
    int ChooseValue() { return FIRST_VALUE + Choose(61); }
    Setting& ChooseSetting() { return settings[Choose(std::size(settings))]; }
    int Get(const Setting& setting) { return GetNumber(setting.object); }
    int GetNumber(std::uint16_t object) { return std::stoi(actuator->GetObject("", object), nullptr, 16); }
    static int ToNumber(const PageField& field) { return std::stoi(field.text.ToUtf8()); }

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
    void OpenDtm();
    void DropAnswers();
    CPage& Open(std::optional<CPage>& page);
    Edits GetEdits(const CPage& page) const;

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
    void LookTwice();
    void Rest();
    void ChangeValve();
    void ChangeStatus();
    void Misbehave();
    void BreakConnection() { actuator->BreakConnection(); }
    void Restart() { actuator->Restart(); }
    void ExchangeValve();

    std::mt19937 random{GetParam()};
    std::mutex lock;  // for what the valve's thread changes: the three below
    Setting settings[3] = {{TB_OPENING_TORQUE_SETTING, 555, {}, {}, {}, {}},
                           {TB_CLOSING_TORQUE_SETTING, 556, {}, {}, {}, {}},
                           {TB_CLOSE_TIGHT_TORQUE_SETTING, 554, {}, {}, {}, {}}};
    std::string lastRequest;
    std::set<std::uint16_t> silent;

    std::optional<SharedProject> project;
    std::optional<Workplace> workplace;
    std::optional<Colleague> colleague;
    std::optional<CPage> online, offline;
    std::map<std::string, AskedTransfer> transfers;
    std::vector<std::string> taken;
    int valveChanges = 0;
    int saves = 0;
    int windows = 0;
    int windowsLeft = 0;
    bool mayShowWindows = false;
    bool isConnected = false;
    std::atomic<bool> hasTalked = false;  // the DTM to a valve, on this connection
    bool isStranger = false;              // another valve is there since, and nobody has been told
    int uploads = 0;
};

// ---- The valve --------------------------------------------------------------------------------------------

// On the thread of the bus.
void RandomSessionsThreads::OnAccess(std::uint16_t object) {
    actuator->PassTime(1);
    hasTalked = hasTalked || object != 0;
    const std::scoped_lock guard(lock);
    if (const std::vector<std::string> latest = actuator->TakeRequests(); !latest.empty())
        lastRequest = latest.back();
    if (silent.erase(object) != 0)
        Leap(SILENCE);
    for (Setting& setting : settings) {
        // A read that fails takes back what was known.
        if (setting.object == object && lastRequest.starts_with("read"))
            setting.inValve = {setting.read = Get(setting)};
    }
}

void RandomSessionsThreads::ChangeValve() {
    Setting& setting = ChooseSetting();
    const int value = ChooseValue();
    const std::scoped_lock guard(lock);
    ++valveChanges;
    setting.inValve.insert({Get(setting), value});
    setting.own = value;
    actuator->SetObject("", setting.object, ToDigits(static_cast<std::uint64_t>(value), 1));
}

void RandomSessionsThreads::ChangeStatus() {
    actuator->SetObject("", static_cast<std::uint16_t>(FIRST_STATUS + Choose(4)),
                        IsOneOf(2) ? "00000000" : "00004000");
}

void RandomSessionsThreads::Misbehave() {
    using enum ActuatorAnswer;
    constexpr ActuatorAnswer answers[] = {Refused, Short, Long, CommunicationError, Twice, Closed, Silent};
    const ActuatorAnswer answer = answers[Choose(std::size(answers))];
    const std::uint16_t object = ChooseSetting().object;
    const std::scoped_lock guard(lock);
    silent.erase(object);
    if (answer == Silent)
        silent.insert(object);
    actuator->SetAnswer(object, answer, 1);
}

void RandomSessionsThreads::DropAnswers() {
    const std::scoped_lock guard(lock);
    silent.clear();
    for (const Setting& setting : settings)
        actuator->SetAnswer(setting.object, ActuatorAnswer::Normal);
}

// Edits were meant for the former one.
void RandomSessionsThreads::ExchangeValve() {
    CheckValve();
    const std::string id = "4000000002-A-" + std::to_string(100000 + valveChanges);
    const auto other = std::make_shared<ActuatorObjects>();
    other->Set("MIB", DEVICE_ID, id + ":32");
    for (const Setting& setting : settings)
        other->Set("", setting.object, ToDigits(static_cast<std::uint64_t>(ChooseValue()), 1));
    actuator->Exchange(other);
    EXPECT_TRUE(Await([&] { return TextOfBytes(actuator->GetObject("MIB", DEVICE_ID)) == id; }));
    const std::scoped_lock guard(lock);
    ++valveChanges;
    isStranger = hasTalked;
    for (Setting& setting : settings) {
        setting.own = Get(setting);
        setting.inValve = {setting.own};
        setting.writable = setting.inProject;
    }
}

// ---- The frames -------------------------------------------------------------------------------------------

void RandomSessionsThreads::OnCall(FrameCall& call) {
    saves += call.method == u"IFdtContainer::SaveRequest";
    ShowWindow(call.method);
}

// In whatever method of the frame: its user goes on working.
void RandomSessionsThreads::ShowWindow(const _bstr_t& method) {
    // What begins in windows must not bring ever more of them.
    if (!mayShowWindows || windows != 0 || windowsLeft == 0 || !IsOneOf(8))
        return;
    --windowsLeft;
    ++windows;
    Note("in " + method.ToUtf8());
    const DWORD start = GetTickCount();
    do
        Threading::PumpMessages();
    while (GetTickCount() - start < 5);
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
    return !transfer.isAccepted || transfer.isCancelled || transfer.ends != 0;
}

void RandomSessionsThreads::RequestTransfer(bool isUpload) {
    const std::string id = std::to_string(transfers.size());
    AskedTransfer& transfer = transfers[id];
    transfer.isUpload = isUpload;
    transfer.changes = valveChanges;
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
    isStranger = false;
    if (call.arguments[1] != u"yes")
        return;
    uploads += transfer.isUpload;
    const std::scoped_lock guard(lock);
    for (Setting& setting : settings) {
        if (transfer.isUpload) {
            setting.stored = setting.inProject = {setting.read};
            setting.writable.insert(setting.read);
        } else if (transfer.changes == valveChanges) {
            EXPECT_TRUE(setting.inProject.contains(Get(setting))) << "was downloaded to " << setting.object;
        }
    }
}

void RandomSessionsThreads::Cancel() {
    if (transfers.empty())
        return;
    const int number = Choose(static_cast<int>(transfers.size()));
    const std::string id = std::to_string(number);
    Note(id + " cancelled");
    transfers[id].isCancelled = true;
    Ask(*dtm.Query<IDtmOnlineParameter>(), &IDtmOnlineParameter::CancelAction, _bstr_t::FromUtf8(id));
}

void RandomSessionsThreads::ConnectOrNot() {
    isConnected = !isConnected;
    if (isConnected) {
        hasTalked = false;
        EXPECT_TRUE(Connect());
        return;
    }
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
    const int address = 20 + Choose(2);
    FindAddress(parameters)->setNodeValue(NumberText(address));
    if (Ask(*dtm.Query<IDtmParameter>(), &IDtmParameter::SetParameters, _bstr_t(u"FDT"), parameters->xml())
            .value)
        actuator->SetNodeAddress(static_cast<std::uint16_t>(address));
}

void RandomSessionsThreads::OpenDtm() {
    CheckValve();
    dtm = InstalledDtm::Open(project->GetDataSet(), frame);
    workplace.emplace(*project, frame, dtm);
    for (Setting& setting : settings)
        setting.writable = setting.inProject = setting.stored;
}

void RandomSessionsThreads::Reopen() {
    Rest();
    online.reset();
    offline.reset();
    if (isConnected)
        ConnectOrNot();
    bool isAccepted = false;
    EXPECT_TRUE(
        AwaitPatiently([&] { return isAccepted = isAccepted || Ask(*dtm, &IDtm::PrepareToRelease).value; }));
    DeliverMessages();
    workplace.reset();
    dtm.Reset();
    colleague.reset();
    EXPECT_TRUE(Await([&] { return !library.IsInUse(); })) << "something is left of the DTM";
    OpenDtm();
}

RandomSessionsThreads::Colleague::Colleague(SharedProject& project) {
    frame.UseSchemas(u"Fdt1.2.1");
    dtm = InstalledDtm::Open(project.GetDataSet(), frame);
    workplace.emplace(project, frame, dtm);
}

RandomSessionsThreads::Colleague::~Colleague() {
    page.reset();
    EXPECT_TRUE(Ask(*dtm, &IDtm::PrepareToRelease).value);
    DeliverMessages();
}

void RandomSessionsThreads::LetColleagueWork() {
    if (!colleague) {
        colleague.emplace(*project);
        return;
    }
    if (IsOneOf(3))
        return colleague.reset();
    if (!colleague->page)
        colleague->page.emplace(colleague->dtm, CPage::Kind::Offline);
    Setting& setting = ChooseSetting();
    const int value = ChooseValue();
    if (!colleague->page->Enter(setting.id, NumberText(value)).empty() || !colleague->page->Apply())
        return;
    Note("stored " + std::to_string(value));
    setting.stored = {value};
}

// ---- The user ---------------------------------------------------------------------------------------------

CPage& RandomSessionsThreads::Open(std::optional<CPage>& page) {
    return page ? *page : page.emplace(dtm, &page == &online ? CPage::Kind::Online : CPage::Kind::Offline);
}

void RandomSessionsThreads::ReadPage() {
    const std::uint32_t ids[] = {ChooseSetting().id, ChooseSetting().id, NE107_IMAGE};
    if (Open(online).Read(ids))
        isStranger = false;
}

void RandomSessionsThreads::EnterOnline() {
    Setting& setting = ChooseSetting();
    const int value = ChooseValue();
    if (!Open(online).Enter(setting.id, NumberText(value)).empty())
        return;
    Note("entered " + std::to_string(value) + " for " + std::to_string(setting.object));
    setting.writable.insert(value);
}

Edits RandomSessionsThreads::GetEdits(const CPage& page) const {
    Edits edits;
    for (const Setting& setting : settings) {
        const PageField field = page.Get(setting.id);
        edits.push_back(field.isEdited ? std::optional(ToNumber(field)) : std::nullopt);
    }
    return edits;
}

void RandomSessionsThreads::ApplyOnline() {
    const Edits edits = GetEdits(Open(online));
    const int before = valveChanges;
    const bool isApplied = online->Apply();
    // What is still shown when the DTM has talked to the valve is meant for it.
    for (std::size_t i = 0; i < edits.size(); ++i) {
        if (edits[i] && !isStranger)
            settings[i].writable.insert(*edits[i]);
    }
    isStranger = isStranger && isApplied;  // otherwise the user has been told
    if (!isApplied || valveChanges != before)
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
        if (!edits[i])
            continue;
        settings[i].inProject.insert(*edits[i]);
        settings[i].writable.insert(*edits[i]);
    }
    const int before = uploads;
    if (!offline->Apply() || uploads != before)
        return;
    for (std::size_t i = 0; i < edits.size(); ++i) {
        if (edits[i])
            settings[i].stored = settings[i].inProject = {*edits[i]};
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
    CheckTransfers();
    // What was asked for before is done then, and the DTM has seen which valve is there.
    constexpr std::uint32_t other = TB_STROKE;
    if (Open(online).Read({&other, 1}))
        isStranger = false;
    CheckValve();
    CheckProject();
    CheckPage();
    CheckStatus();
}

void RandomSessionsThreads::CheckTransfers() {
    EXPECT_TRUE(AwaitPatiently([&] {
        return std::ranges::all_of(transfers, [&](const auto& entry) { return HasEnded(entry.second); });
    }));
    for (const auto& [id, transfer] : transfers) {
        if (!transfer.isCancelled || transfer.ends != 0) {
            EXPECT_EQ(transfer.ends, transfer.isAccepted ? 1 : 0) << "ends of transfer " << id;
        }
    }
}

void RandomSessionsThreads::CheckProject() {
    const CPage page(dtm, CPage::Kind::Offline);
    for (Setting& setting : settings) {
        const PageField field = page.Get(setting.id);
        if (field.isEdited)
            continue;
        EXPECT_TRUE(setting.inProject.contains(ToNumber(field)))
            << field.label << " is stored as " << field.text;
        setting.inProject = {ToNumber(field)};
    }
}

void RandomSessionsThreads::CheckPage() {
    const std::scoped_lock guard(lock);
    for (Setting& setting : settings) {
        const PageField field = online->Get(setting.id);
        setting.writable = setting.inProject;
        setting.inValve.insert(Get(setting));
        if (field.isEdited)
            setting.writable.insert(ToNumber(field));
        else if (field.isKnown) {
            EXPECT_TRUE(setting.inValve.contains(ToNumber(field)))
                << field.label << " is shown as " << field.text;
        }
    }
}

void RandomSessionsThreads::CheckStatus() {
    std::string expected = "NE107NoAlerts.png";
    for (std::uint16_t i = 4; i-- > 0;) {
        if (GetNumber(static_cast<std::uint16_t>(FIRST_STATUS + i)) != 0)
            expected = STATUS_PICTURES[i];
    }
    constexpr std::uint32_t picture = NE107_IMAGE;
    const bool isRead = online->Read({&picture, 1});
    const std::string shown = online->Get(NE107_IMAGE).text.ToUtf8();
    EXPECT_TRUE(shown == expected || (!isRead && shown == "NE107Unknown.png"))
        << shown << " for " << expected;
}

void RandomSessionsThreads::CheckValve() {
    for (Setting& setting : settings) {
        const int value = Get(setting);
        EXPECT_TRUE(value == setting.own || setting.writable.contains(value))
            << "Nobody has entered or stored what the valve holds: " << value << " in " << setting.object;
        setting.own = value;
    }
}

// The second look brings nothing new, so there is nothing to save.
void RandomSessionsThreads::LookTwice() {
    Reopen();
    DropAnswers();
    mayShowWindows = false;
    for (int look = 0; look < 2; ++look) {
        saves = 0;
        ConnectOrNot();
        for (const Setting& setting : settings)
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
    {"look twice", 1, &RandomSessionsThreads::LookTwice},
    {"rest", 3, &RandomSessionsThreads::Rest},
    {"change the valve", 3, &RandomSessionsThreads::ChangeValve},
    {"change the status", 2, &RandomSessionsThreads::ChangeStatus},
    {"misbehave", 2, &RandomSessionsThreads::Misbehave},
    {"break", 1, &RandomSessionsThreads::BreakConnection},
    {"restart", 1, &RandomSessionsThreads::Restart},
    {"exchange the valve", 1, &RandomSessionsThreads::ExchangeValve},
};

const RandomSessionsThreads::Step RandomSessionsThreads::stepsInWindows[] = {
    {"upload", 2, &RandomSessionsThreads::Upload},
    {"download", 2, &RandomSessionsThreads::Download},
    {"cancel", 1, &RandomSessionsThreads::Cancel},
    {"print", 1, &RandomSessionsThreads::Print},
    {"change the valve", 1, &RandomSessionsThreads::ChangeValve},
    {"misbehave", 1, &RandomSessionsThreads::Misbehave},
    {"break", 1, &RandomSessionsThreads::BreakConnection},
    {"restart", 1, &RandomSessionsThreads::Restart},
};

RandomSessionsThreads::RandomSessionsThreads() : DtmWithActuator(installation.DrivePath("")) {
    const ComPtr<IStream> stream = CreateStreamWith("");
    EXPECT_EQ(S_OK, dtm.Query<IPersistStreamInit>()->Save(stream.Get(), true));
    project.emplace(ReadWholeStream(stream), SharedProject::Habits());
    workplace.emplace(*project, frame, dtm);
    for (Setting& setting : settings) {
        setting.own = Get(setting);
        setting.inValve = {setting.own};
        setting.writable = setting.inProject = setting.stored = {FIRST_VALUE};
    }
    for (const char* method : {"IDtmEvents::OnUploadFinished", "IDtmEvents::OnDownloadFinished"})
        frame.On(method, [this](FrameCall& call) { EndTransfer(call); });
    frame.OnEvery([this](FrameCall& call) { OnCall(call); });
    actuator->SetAccessHook([this](std::uint16_t object) { OnAccess(object); });
}

RandomSessionsThreads::~RandomSessionsThreads() {
    online.reset();
    offline.reset();
    colleague.reset();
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
    taken.push_back(std::string(static_cast<std::size_t>(windows) * 2, ' ') + text);
    if (std::getenv("RANDOM_SEED") != nullptr)
        std::cerr << taken.back() << std::endl;
}

void RandomSessionsThreads::Take(const Step& step) {
    Note(step.name);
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
    bool isDone = Await([&] { return isFulfilled(); });
    SetSpeed(10);
    for (int i = 0; i < 15 && !isDone; ++i)
        isDone = Await([&] { return isFulfilled(); });
    SetSpeed(1);
    return isDone;
}

void RandomSessionsThreads::Run() {
    Watchdog watchdog([&] { std::cerr << "Seed " << GetParam() << " hangs:" << GetSteps() << std::endl; });
    mayShowWindows = true;
    for (int i = 0; i < 60 && !HasFailure(); ++i) {
        watchdog.Calm();
        windowsLeft = 3;
        // Little can be done without the valve.
        if (!isConnected && IsOneOf(3))
            Take(steps[0]);
        Take(steps);
    }
    watchdog.Calm();
    if (!HasFailure())
        Take({"rest", 1, &RandomSessionsThreads::Rest});
    mayShowWindows = false;
    EXPECT_FALSE(HasFailure()) << "with seed " << GetParam() << GetSteps();
}

unsigned GetNumber(const char* name, unsigned usual) {
    const char* const value = std::getenv(name);
    return value != nullptr ? static_cast<unsigned>(std::stoul(value)) : usual;
}

}  // namespace

TEST_P(RandomSessionsThreads, HoldWhatTheDtmPromises) {
    Run();
}

INSTANTIATE_TEST_SUITE_P(Seeds, RandomSessionsThreads,
                         testing::Range(GetNumber("RANDOM_SEED", 1),
                                        GetNumber("RANDOM_SEED", 1) + GetNumber("RANDOM_SESSIONS", 4)));
