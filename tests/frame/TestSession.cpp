// The whole way of a value: entered, written to the actuator, stored, and found again.
#include <sstream>

#include "frame/Page.h"
#include "frame/Session.h"
#include "frame/UserControls.h"
#include "platform/Files.h"
#include "tests/support/DtmWithActuator.h"

namespace {

class SessionThreads : public InstalledDtm {
protected:
    // Comes before any session, so that Run finds the controls registered.
    SessionThreads() { EXPECT_EQ(S_OK, RegisterUserControls()); }

    void Run() {
        RunSession({.dtmClass = dtmClass,
                    .projectFile = DrivePath(userData.Path() / "plant.xml"),
                    .schemaFolder = GetModuleDirectory() + u"schemas\\Fdt1.2.1"},
                   actuator, output);
    }
    // The lines after a title, up to the next one.
    std::string GetStep(const std::string& title) const {
        const std::string text = output.str();
        // The line breaks on both sides keep a title from being found within a longer line. The
        // step ends at the next blank line; for the last step the length becomes so large that
        // substr stops at the end of the text.
        const std::size_t start = text.find("\n" + title + "\n");
        return start == text.npos ? "" : text.substr(start, text.find("\n\n", start + 1) - start);
    }

    const ComPtr<ComObject<CSimulatedActuator>> actuator = MakeComObject<CSimulatedActuator>();
    std::ostringstream output;
};

class BreakoutTorqueThreads : public DtmWithActuator {};

}  // namespace

TEST_F(SessionThreads, ValueReachesTheActuatorAndTheProject) {
    Run();
    struct Expected {
        const char* step;
        const char* line;
    };
    // 4B is 75 in hexadecimal. After the refused 80 % the actuator must still hold it, while the
    // page keeps showing the entry as not applied.
    const Expected expected[] = {
        {"Upload", "Upload finished"},
        {"Download", "The actuator holds 4B as its opening torque"},
        {"Opened again from the project", "75 %"},
        {"A value that the actuator refuses", "80 %  (not applied)"},
        {"A value that the actuator refuses", "The actuator holds 4B as its opening torque"},
    };
    for (const auto& [step, line] : expected)
        EXPECT_NE(GetStep(step).find(line), std::string::npos) << line << "\n" << GetStep(step);
    EXPECT_EQ(GetStep("Documentation").find("582"), std::string::npos) << "the entry code is secret";
    if (HasFailure())
        std::cout << output.str();
}

TEST_F(BreakoutTorqueThreads, ReachesTheActuatorWithoutLimit) {
    constexpr std::uint32_t torque = 0x114C000, noLimit = 0x40;
    EXPECT_TRUE(Connect());
    CPage page(dtm, CPage::Kind::Online);
    EXPECT_TRUE(page.Read({&torque, 1}));
    EXPECT_EQ(page.Get(torque).text, u"80 %");
    // Ticking the box turns 80 % into 101 %, and clearing it brings the 80 % back. The round ends
    // with the box ticked, so Apply has 101 to write, which is 65 in hexadecimal.
    for (const auto& [box, value] :
         {std::pair(u"1", u"101 %"), std::pair(u"0", u"80 %"), std::pair(u"1", u"101 %")}) {
        EXPECT_EQ(page.Enter(noLimit, box), u"");
        EXPECT_EQ(page.Get(torque).text, value);
    }
    EXPECT_TRUE(page.Apply());
    EXPECT_EQ(actuator->GetObject("", 553), "65");

    // Written alone, it takes the box along.
    EXPECT_EQ(page.Enter(noLimit, u"0"), u"");
    // Names the torque alone, although the box is what was changed.
    EXPECT_TRUE(Ask(*dtm.Query<IParameterAccess>(), &IParameterAccess::RequestParameterWrite, 2, _bstr_t(),
                    torque, false)
                    .value);
    // The write is finished some time after the request returns. The box must then no longer count
    // as edited, and 80 has arrived as 50 in hexadecimal.
    EXPECT_TRUE(Await([&] { return !page.Get(noLimit).isEdited; }));
    EXPECT_EQ(actuator->GetObject("", 553), "50");
}
