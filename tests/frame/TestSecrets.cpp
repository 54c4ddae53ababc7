// The code that lets people operate the valve: who gets to see it, and what must never become it.
#include "foundation/Conversions.h"
#include "tests/support/DtmWithActuator.h"
#include "tests/support/InstalledCopy.h"

namespace {

constexpr std::int32_t offline = 1;
constexpr std::int32_t online = 2;
constexpr std::uint32_t entryCode = 0x114A000;
// Counted from 477, where the TRANSDUCER block of the actuator starts. The sum, 551, is the number
// that appears in the record of requests.
constexpr std::uint16_t entryCodeIndex = 477 + 74;

// The code 907, as a value or as the device's bytes.
void ExpectNoCodeIn(const std::string& text) {
    // Covers the bytes, a quoted attribute, the text of an element and a line of its own. The bare
    // digits are not searched for, since they can be part of some other number.
    for (const char* secret : {"393037", "'907'", "\"907\"", ">907<", "\n907\r"})
        EXPECT_EQ(text.find(secret), std::string::npos) << secret;
}

class SecretsThreads : public DtmWithActuator {
protected:
    explicit SecretsThreads(const _bstr_t& folder = GetModuleDirectory()) : DtmWithActuator(folder) {
        EXPECT_TRUE(Connect());
    }

    // What the actuator holds after a download into one that has the code 907.
    std::string Download() {
        // Put there before each transfer, so the result tells whether the project wrote its own
        // code: 393037 means that the one in the device was left alone.
        actuator->SetObject("", entryCodeIndex, "393037");
        Transfer(&IDtmOnlineParameter::DownloadRequest);
        return actuator->GetObject("", entryCodeIndex);
    }
    HRESULT Manage(std::int32_t page, std::int32_t kind, const _bstr_t& text) {
        return Ask(*dtm.Query<IParameterAccess>(), &IParameterAccess::ManageEditSession, page, kind, text)
            .result;
    }
};

struct EarlierInstallation : InstalledCopy {
    // Replaces the settings by some that configure only the log, so they offer no default for the
    // entry code.
    EarlierInstallation() {
        installation.Write("XML/DTMSettings.xml",
                           "<configuration><add key='Logger' LogLevel='5' LogFilename='Logs\\DTM.log' "
                           "Truncate='1' AppBaseRelativePath='Log'/></configuration>");
    }
};

// The order of the bases matters: the installation has to exist, with its settings written, before
// SecretsThreads takes its folder and connects.
class SecretsOfEarlierInstallationThreads : EarlierInstallation, public SecretsThreads {
protected:
    SecretsOfEarlierInstallationThreads() : SecretsThreads(installation.DrivePath("")) {}
};

}  // namespace

TEST_F(SecretsThreads, WhatHidesTheEntryCodeIsNotWrittenBack) {
    EXPECT_EQ(Download(), "353832") << "a new project has the code of the settings";
    for (const char* hidden : {"2A2A2A", "000000"}) {
        // The project takes over this placeholder by the upload. The download after it must leave
        // 907 in place instead of writing the placeholder over it.
        actuator->SetObject("", entryCodeIndex, hidden);
        Transfer(&IDtmOnlineParameter::UploadRequest);
        EXPECT_EQ(Download(), "393037");
    }
}

TEST_F(SecretsThreads, DocumentsKeepThem) {
    actuator->SetObject("", entryCodeIndex, "393037");
    Transfer(&IDtmOnlineParameter::UploadRequest);
    const _bstr_t documents[] = {Document(u"2"), Document(u"3"), GetParameters(dtm)->xml()};
    // Shows that the entry code is listed at all; without this, a document that omits it would
    // pass as well.
    EXPECT_NE(documents[1].ToUtf8().find("Entry code"), std::string::npos);
    for (const _bstr_t& document : documents)
        ExpectNoCodeIn(document.ToUtf8());
}

TEST_F(SecretsThreads, WhatHidesTheEntryCodeIsNotWrittenByAPage) {
    constexpr std::uint32_t openingTorque = 0x114E000;
    constexpr std::uint16_t openingTorqueIndex = 477 + 78;
    const auto pages = dtm.Query<IParameterAccess>();
    const auto request = [&](auto method, std::uint32_t id) {
        return Ask(*pages, method, 0, _bstr_t(), id, false).value;
    };
    actuator->SetObject("", entryCodeIndex, "2A2A2A");
    EXPECT_EQ(Manage(0, 0, {}), S_OK);
    EXPECT_TRUE(Await([&] { return GetItem(u"IsConsistencyUploadNeeded") == u"0"; }));
    request(&IParameterAccess::RequestParameterRead, entryCode);
    // The request succeeds although nothing may be sent for it. The record of the actuator,
    // examined at the end, is what tells.
    EXPECT_TRUE(request(&IParameterAccess::RequestParameterWrite, entryCode));
    Ask(*pages, &IParameterAccess::SetEngineeringValue, online, openingTorque, _bstr_t(u"75"));
    EXPECT_TRUE(request(&IParameterAccess::RequestParameterWrite, openingTorque));
    // 4B is 75 in hexadecimal. Waiting for this later write also shows that the page still writes
    // ordinary values.
    EXPECT_TRUE(Await([&] { return actuator->GetObject("", openingTorqueIndex) == "4B"; }));
    for (const std::string& sent : actuator->TakeRequests())
        EXPECT_FALSE(sent.starts_with("write 551")) << sent;
}

TEST_F(SecretsOfEarlierInstallationThreads, WithoutADefaultTheEntryCodeOfTheDeviceStays) {
    // The same download puts 353832 there when the settings have a default.
    EXPECT_EQ(Download(), "393037");
}

TEST_F(SecretsOfEarlierInstallationThreads, TheLogKeepsThem) {
    constexpr std::int32_t apply = 2;
    constexpr std::int32_t applyValue = 15;
    Transfer(&IDtmOnlineParameter::UploadRequest);
    Ask(*dtm.Query<IParameterAccess>(), &IParameterAccess::SetEngineeringValue, online, entryCode,
        _bstr_t(u"907"));
    EXPECT_EQ(Manage(online, apply, {}), S_OK);
    // Makes sure that the code really went over the connection, so the log had an occasion to show
    // it.
    EXPECT_EQ(actuator->GetObject("", entryCodeIndex), "393037");
    // The number is entryCode in decimal. This text breaks off before its last >, so it cannot be
    // parsed; the next one can, but has an attribute foreign to its schema.
    Manage(offline, applyValue, u"<ApplyData parameterId='18128896' newValue='907'/");
    Manage(offline, applyValue, u"<FDT xmlns='x-schema:FDTUserInformationSchema.xml' newValue='907'/>");
    const XMLDocumentPtr parameters = GetParameters(dtm);
    parameters->selectSingleNode(u"//DtmDevice")
        ->appendChild(parameters->createElement(u"PASSWRD"))
        ->setText(u"907");
    Ask(*dtm.Query<IDtmParameter>(), &IDtmParameter::SetParameters, _bstr_t(u"FDT"), parameters->xml());
    Ask(*dtm.Query<IMethodInteraction>(), &IMethodInteraction::SetMethodResponse, _bstr_t(u"907"));

    const std::string log = userData.Read("Log/DTM.log");
    // These two searches show that the log was filled with the write and with details of a refused
    // text. In an empty log the absence of the code would mean nothing.
    EXPECT_NE(log.find("FmsWriteRequest"), std::string::npos);
    EXPECT_NE(log.find("LinePos"), std::string::npos);
    ExpectNoCodeIn(log);
}
