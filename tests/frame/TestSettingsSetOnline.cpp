// Settings that no transfer carries: the project must not pass for the valve there, nor the valve for the
// project.
#include <sstream>

#include "dtm/DtmSpecific/ParameterIds.h"
#include "frame/DocumentReport.h"
#include "frame/Page.h"
#include "tests/support/DtmWithActuator.h"

namespace {

class SettingsSetOnlineThreads : public DtmWithActuator {
protected:
    SettingsSetOnlineThreads() {
        EXPECT_TRUE(Connect());
        // Drops the calls that connecting has caused, so that the tests compare just those of
        // their own transfers.
        frame.TakeCalls();
    }

    // The lines of the project's document that begin with one of the names.
    std::string Print(const std::vector<std::string>& names) {
        std::stringstream document;
        PrintDocumentation(document, Document(u"2"));
        std::string found;
        for (std::string line; std::getline(document, line);) {
            // Removes the indentation, so a name is compared from the start of its line. The ": "
            // behind it keeps a longer name with the same beginning out. Lines come in the order
            // of the document, not in that of the names.
            line.erase(0, line.find_first_not_of(' '));
            for (const std::string& name : names)
                found += line.starts_with(name + ": ") ? line + ";" : "";
        }
        return found;
    }
    // Works on an offline page, so the values go into the project and not to the connected valve.
    void Set(std::initializer_list<std::pair<std::uint32_t, const OLECHAR*>> values) {
        CPage page(dtm, CPage::Kind::Offline);
        for (const auto& [id, value] : values)
            EXPECT_EQ(page.Enter(id, value), u"");
        EXPECT_TRUE(page.Apply());
    }
    // Gives the events that the frame received, as one string, which makes an additional message
    // as visible as a lacking one.
    std::string Download() { return Transfer(&IDtmOnlineParameter::DownloadRequest); }
};

}  // namespace

TEST_F(SettingsSetOnlineThreads, AreNamedAfterADownload) {
    const std::string finished = "IDtmEvents::OnDownloadFinished(id, yes);";
    const auto expect = [&](const std::string& names) {
        return "IDtmEvents::OnErrorMessage(SYS, These settings were not written to the device. Set them on "
               "the "
               "pages of the connected device: " +
               names + ");" + finished;
    };
    EXPECT_EQ(Download(), finished) << "a new project says nothing of them";
    // The deadband is changed as well but must not be named below.
    Set({{TB_AUX1_SETUP, u"2"}, {TB_PARTIAL_STROKE, u"20"}, {RB_FD_FAIL_PRI, u"3"}, {TB_DEADBAND, u"2"}});
    EXPECT_EQ(Download(), expect("Auxiliary command 1, Partial stroke, Failure: priority"));
    EXPECT_EQ(Download(), finished) << "the user knows";

    // 1E is 30 in hexadecimal. Reading it on an online page tells the project what the valve
    // holds, so entering 30 afterwards leaves nothing to report, while the other setting is named
    // again.
    actuator->SetObject("", 477 + 94, "1E");
    const std::uint32_t partialStroke = TB_PARTIAL_STROKE;
    EXPECT_TRUE(CPage(dtm, CPage::Kind::Online).Read({&partialStroke, 1}));
    frame.TakeCalls();
    Set({{TB_AUX1_SETUP, u"3"}, {TB_PARTIAL_STROKE, u"30"}});
    EXPECT_EQ(Download(), expect("Auxiliary command 1")) << "the valve holds the other one already";
}

TEST_F(SettingsSetOnlineThreads, AreNotDocumentedAsThoseOfTheValve) {
    const std::vector<std::string> names = {"Auxiliary command 1", "Partial stroke", "Closing torque",
                                            "Failure: assigned alerts"};
    // Expected both before and after the upload, since no transfer brings this value.
    const std::string untouched = "Partial stroke: not read;";
    EXPECT_EQ(Print(names), "Auxiliary command 1: not read;" + untouched +
                                "Closing torque: 40 %;Failure: assigned alerts: not read;");
    EXPECT_EQ(Transfer(&IDtmOnlineParameter::UploadRequest), "IDtmEvents::OnUploadFinished(id, yes);");
    // Entered after the upload, these two are printed with their values. The closing torque has
    // changed from 40 % to 65 % by the upload alone.
    Set({{TB_AUX1_SETUP, u"2"}, {RB_FD_FAIL_MAP, u"1"}});
    EXPECT_EQ(Print(names), "Auxiliary command 1: Setting 2;" + untouched +
                                "Closing torque: 65 %;Failure: assigned alerts: Function check;");
}
