// The whole session of an engineering tool, again and again, each time with another memory allocation of the
// driver failing. MEMORY_SESSIONS says how many sessions there are; FAILING_ALLOCATION runs the one for this
// number and shows where it fails.
#include <gtest/gtest.h>
#include <sys/mman.h>
#include <sys/wait.h>
#include <unistd.h>

#include <cstring>
#include <iostream>
#include <map>
#include <optional>
#include <sstream>

#include "dtm/DtmSpecific/ParameterIds.h"
#include "foundation/Paths.h"
#include "frame/DeviceInstance.h"
#include "frame/Page.h"
#include "frame/ServerLibrary.h"
#include "frame/SimulatedActuator.h"
#include "frame/UserControls.h"
#include "platform/Apartment.h"
#include "tests/memory/FailingAllocation.h"
#include "tests/support/TemporaryFolder.h"
#include "tests/support/TestRegistry.h"

namespace {

constexpr CLSID dtmClass = "7E5F98D0-6E2C-4090-9739-BDB3552AE239"_guid;
constexpr std::uint32_t torque = TB_OPENING_TORQUE_SETTING;
constexpr std::uint16_t torqueObject = 555;
constexpr unsigned timeLimit = 60;  // seconds

// One DTM is created, connected, loaded, changed, stored and opened again, with the actuator and
// the project file as witnesses of the value. Steps run through Do, which allows each of them one
// repetition, so a step must be able to start again from whatever its first try left behind.
class Session {
public:
    void Run() {
        Do("creating", [this] {
            project.Unlock(tag);  // a tool takes the lock from a DTM that it gives up
            Instance().Create(dtmClass);
            device->SetTagAndAddress(u"V-101", 20);
        });
        Do("connecting", [this] { device->Connect(actuator); });
        Do("upload", [this] { Require(device->Upload()); });
        Do("entering", [this] { EnterTorque(); });
        Do("download", [this] { Require(device->Download()); });
        // 4B is 75 in hexadecimal, the value that EnterTorque has entered.
        Verify(actuator->GetObject("", torqueObject) == "4B", "the downloaded value is not in the actuator");
        Do("reading", [this] {
            CPage page(device->GetDtm(), CPage::Kind::Online);
            Require(page.Read({&torque, 1}));
            const _bstr_t shown = page.Get(torque).text;
            Require(!shown.empty());  // what cannot be described has no text
            Verify(HasTorque(shown), "the page shows another value than the actuator's");
        });
        Do("documentation", [this] { device->GetDocumentation(u"2"); });
        Do("disconnecting", [this] { device->Disconnect(); });
        Do("saving", [this] { Require(device->Save()); });
        Do("closing", [this] { device->Close(); });
        Do("opening", [this] {
            project.Unlock(tag);
            Instance().Open(dtmClass);
        });
        Verify(HasTorque(GetOfflineTorque()), "the stored value is lost");
        Do("closing again", [this] { device->Close(); });
    }

private:
    // Turns a plain refusal into the exception that Do answers with a second try.
    static void Require(bool isDone) {
        if (!isDone)
            throw _com_error(E_FAIL);
    }
    // Throws another type than Require, so a wrong value passes through Do without a second try
    // and ends the session.
    static void Verify(bool isTrue, const char* fault) {
        if (!isTrue)
            throw std::runtime_error(fault);
    }

    // Whatever the failed allocation has spoiled, the DTM says so, and the next try succeeds.
    template <class Step>
    void Do(const char* name, const Step& step) {
        try {
            step();
            return;
        } catch (const _com_error& error) {
            // An error is only excused when an allocation was really made to fail. Otherwise the
            // session ends with the name of the step.
            Verify(FailingAllocation::HasFailed(), name);
        }
        try {
            // Nothing is armed any more, since MustFail disarms itself with the failure.
            step();
        } catch (const _com_error& error) {
            throw std::runtime_error(std::string(name) + " fails for good: " + error.Description().ToUtf8() +
                                     "\n" + output.str());
        }
    }

    CDeviceInstance& Instance() {
        // emplace destroys a former instance first, so a repeated step begins with a new one.
        return device.emplace(project, tag, GetModuleDirectory() + u"schemas\\Fdt1.2.1", output);
    }
    void EnterTorque() {
        {
            // The block closes this page before the value is read back through a new one, which
            // therefore shows what the DTM holds and not what the page remembers.
            CPage page(device->GetDtm(), CPage::Kind::Offline);
            Require(page.Enter(torque, u"75").empty() && page.Apply());
        }
        Verify(HasTorque(GetOfflineTorque()), "the entered value is lost");
    }
    // The unit may be missing for a moment when the texts could not be loaded.
    static bool HasTorque(const _bstr_t& shown) { return shown.str().starts_with(u"75 "); }
    _bstr_t GetOfflineTorque() { return CPage(device->GetDtm(), CPage::Kind::Offline).Get(torque).text; }

    const _bstr_t tag = u"V-101";
    // They load in full, or the system ends the process.
    const ServerLibrary library{GetModuleDirectory() + u"Torvalink.dll"};
    const ServerLibrary companion{GetModuleDirectory() + u"Harrowgate_01.dll"};
    const TemporaryFolder folder;
    CProject project{folder.DrivePath("plant.xml")};
    std::ostringstream output;
    const ComPtr<ComObject<CSimulatedActuator>> actuator = MakeComObject<CSimulatedActuator>();
    // Declared last and so destroyed first, while the project, the output and the libraries still
    // exist.
    std::optional<CDeviceInstance> device;
};

// In a process of its own, because it may end or hang. Answers its status.
pid_t Start(std::uint64_t failing, std::uint64_t& count) {
    // The parent returns at once with the process id. The child never returns from here but leaves
    // through _exit, so it runs neither further tests nor the destructors of the parent's fixture.
    const pid_t child = fork();
    if (child != 0)
        return child;
    // SIGALRM ends a child that hangs, and AwaitOne reports the signal.
    alarm(timeLimit);
    int status = 1;
    try {
        const ComScope com;
        Session session;
        // Armed after the session has been built, so that loading the libraries neither counts nor
        // fails.
        FailingAllocation::Set(failing);
        session.Run();
        status = 0;
    } catch (const std::exception& error) {
        std::cerr << "Allocation " << failing << ": " << error.what() << std::endl;
    }
    // The session has been destroyed by now, so the allocations of its cleanup are counted too.
    // The number reaches the parent through the shared mapping.
    count = FailingAllocation::GetCount();
    _exit(status);
}

class FailingMemory : public testing::Test {
protected:
    FailingMemory() {
        setenv("XDG_DATA_HOME", userData.Path().c_str(), 1);
        ServerLibrary(CombinePath(GetModuleDirectory(), u"Torvalink.dll")).Register();
        RegisterUserControls();
    }
    ~FailingMemory() override { munmap(&count, sizeof count); }

    void Run(std::uint64_t failing) {
        // At most four children run at the same time.
        if (running == 4)
            AwaitOne();
        numbers[Start(failing, count)] = failing;
        ++running;
    }
    void AwaitOne() {
        int status = 0;
        // Answers whichever child ends first, so the map is needed to find its allocation number.
        const pid_t child = wait(&status);
        --running;
        EXPECT_EQ(status, 0) << "with allocation " << numbers[child] << " failing"
                             << (WIFSIGNALED(status) ? std::string(": ") + strsignal(WTERMSIG(status)) : "");
    }

    const TestRegistry registry;
    const TemporaryFolder userData;
    // Shared and anonymous, so that what a child writes after the fork is seen here. An ordinary
    // member would change only in the child's copy.
    std::uint64_t& count = *static_cast<std::uint64_t*>(
        mmap(nullptr, sizeof(std::uint64_t), PROT_READ | PROT_WRITE, MAP_SHARED | MAP_ANONYMOUS, -1, 0));
    std::map<pid_t, std::uint64_t> numbers;
    int running = 0;
};

std::uint64_t GetSetting(const char* name, std::uint64_t usual) {
    const char* value = std::getenv(name);
    // A text that is no number reads as 0, which for FAILING_ALLOCATION means the whole series.
    return value != nullptr ? std::strtoull(value, nullptr, 10) : usual;
}

}  // namespace

TEST_F(FailingMemory, IsReportedAndTheNextTrySucceeds) {
    if (const std::uint64_t single = GetSetting("FAILING_ALLOCATION", 0)) {
        Run(single);
        return AwaitOne();
    }
    // A number that is never reached gives a session without failure, which measures how many
    // allocations there are.
    Run(UINT64_MAX);
    AwaitOne();
    const std::uint64_t total = count;
    // A child that was killed before it stored its count leaves the mapping at 0.
    ASSERT_GT(total, 1000u);
    const std::uint64_t sessions = GetSetting("MEMORY_SESSIONS", 16);
    // Spreads the failures evenly over the session: with a total of 8000 and 16 sessions they are
    // 1, 501, 1001 and so on up to 7501.
    for (std::uint64_t session = 0; session < sessions; ++session)
        Run(1 + total * session / sessions);
    while (running > 0)
        AwaitOne();
}
