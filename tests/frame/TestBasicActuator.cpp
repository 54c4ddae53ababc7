// The valve without field diagnostics: its blocks lie elsewhere, and some parameters are missing.
#include "tests/support/DtmWithActuator.h"

namespace {

class BasicActuatorThreads : public DtmWithActuator {
protected:
    BasicActuatorThreads() : DtmWithActuator(GetModuleDirectory(), ActuatorType::Basic) {
        EXPECT_TRUE(Connect());
        // Drops what the frame has recorded so far, so that a test sees only the calls that follow
        // the connection.
        frame.TakeCalls();
    }
};

}  // namespace

TEST_F(BasicActuatorThreads, IsUploadedAndDownloaded) {
    // 451 + 78 = 529. The other type of valve has the same parameter at 477 + 78 = 555.
    constexpr std::uint16_t openingTorque = 451 + 78;
    actuator->SetObject("", openingTorque, "4B");
    EXPECT_EQ(Transfer(&IDtmOnlineParameter::UploadRequest), "IDtmEvents::OnUploadFinished(id, yes);");
    // The valve now holds 0x32 = 50 and the project the 0x4B = 75 just uploaded, so the 4B found
    // at the end can only come from the download.
    actuator->SetObject("", openingTorque, "32");
    EXPECT_EQ(Transfer(&IDtmOnlineParameter::DownloadRequest), "IDtmEvents::OnDownloadFinished(id, yes);");
    EXPECT_EQ(actuator->GetObject("", openingTorque), "4B");
}

TEST_F(BasicActuatorThreads, ShowsOnlyWhatItHas) {
    const std::string text = Document(u"3").ToUtf8();
    // An empty document would pass the checks for missing texts, so one text must be there.
    EXPECT_NE(text.find("Opening torque"), std::string::npos);
    for (const char* missing : {"NE 107", "Assign alerts", "Partial-stroke test"})
        EXPECT_EQ(text.find(missing), std::string::npos) << missing;
    for (const std::string& call : frame.TakeCalls())
        EXPECT_EQ(call.find("OnError"), std::string::npos) << call;
}

// Its objects lie where the other type has different ones.
TEST_F(BasicActuatorThreads, IsNotTakenForTheOtherType) {
    ComPtr<IDtm> other = CreateConfigured(0);
    const XMLDocumentPtr parameters = GetParameters(other);
    FindAddress(parameters)->setNodeValue(u"20");
    EXPECT_TRUE(
        Ask(*other.Query<IDtmParameter>(), &IDtmParameter::SetParameters, _bstr_t(u"FDT"), parameters->xml())
            .value);
    // The first DTM gives up its connection before the swap, because the fixture's helpers work on
    // whatever dtm points to.
    Disconnect();
    std::swap(dtm, other);
    EXPECT_TRUE(Connect());
    EXPECT_TRUE(Transfer(&IDtmOnlineParameter::DownloadRequest).ends_with("OnDownloadFinished(id, no);"));
    // A failed end alone would not do: the download must be given up before the first write.
    for (const std::string& request : actuator->TakeRequests())
        EXPECT_FALSE(request.starts_with("write")) << request;
    Disconnect();
    std::swap(dtm, other);
    EXPECT_TRUE(Ask(*other, &IDtm::PrepareToRelease).value);
}
