// Several valves of a segment behind one communication component, which answers all of them from one thread.
#include <set>

#include "tests/support/DtmWithActuator.h"

namespace {

// SetAddress, Connect and Disconnect name no DTM and work on the member dtm, so the fixture swaps
// the two pointers to use them for the neighbour and swaps them back at once.
class NeighbourThreads : public DtmWithActuator {
protected:
    NeighbourThreads() {
        std::swap(dtm, neighbour);
        EXPECT_TRUE(SetAddress(u"20"));
        std::swap(dtm, neighbour);
        EXPECT_TRUE(
            Ask(*neighbour, &IDtm::SetCommunication, ComPtr<IFdtCommunication>(neighbourActuator.Get()))
                .value);
        EXPECT_TRUE(Connect());
        frame.On("IDtmEvents::OnUploadFinished", [this](FrameCall& call) {
            // The arguments begin with the id of the upload and end with its success. An upload
            // that ends with "no" fails the test but still counts as ended.
            EXPECT_EQ(call.arguments.back(), u"yes") << call.arguments.front().ToUtf8();
            uploaded.insert(call.arguments.front());
        });
    }
    ~NeighbourThreads() override {
        frame.ForgetAnswers();
        CountEnds();
        std::swap(dtm, neighbour);
        Disconnect();
        std::swap(dtm, neighbour);
        EXPECT_TRUE(Ask(*neighbour, &IDtm::PrepareToRelease).value);
    }

    // Ids pile up in the set and are not removed, so a test needs a new id for each upload; a used
    // one would end the wait at once.
    void Upload(const ComPtr<IDtm>& from, const _bstr_t& id) {
        EXPECT_TRUE(
            Ask(*from.Query<IDtmOnlineParameter>(), &IDtmOnlineParameter::UploadRequest, id, _bstr_t())
                .value);
        EXPECT_TRUE(Await([&] { return uploaded.contains(id); })) << id.ToUtf8();
    }

    std::set<_bstr_t> uploaded;
    // Built on the component of the first actuator, which is what makes the two share it.
    const ComPtr<ComObject<CSimulatedActuator>> neighbourActuator =
        MakeComObject<CSimulatedActuator>(ActuatorType::FieldDiagnostics, actuator->GetComponent());
    ComPtr<IDtm> neighbour = CreateConfigured();
};

}  // namespace

TEST_F(NeighbourThreads, AnswerWhileTheFrameShowsAWindowAboutOneOfThem) {
    _bstr_t expected;
    frame.On("IDtmEvents::OnOnlineStateChanged", [&](FrameCall& call) {
        if (call.arguments.back() != expected)
            return;
        // Cleared before the uploads, whose waits let further calls in: another change to the same
        // state then returns above instead of starting them again.
        expected = {};
        Upload(neighbour, u"during " + call.arguments.back());
        if (call.arguments.back() == u"no")
            Upload(dtm, u"lost one");
    });
    expected = u"yes";
    Upload(dtm, u"first");
    EXPECT_EQ(expected, u"");

    expected = u"no";
    actuator->BreakConnection();
    EXPECT_TRUE(Await([&] { return uploaded.contains(u"lost one"); }));
    Upload(dtm, u"again");
}
