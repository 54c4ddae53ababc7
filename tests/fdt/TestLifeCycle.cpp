/*
 * Drives a DTM's entry points one call at a time and checks the state it lands in, the flag the
 * caller gets back, and what the frame and the log hear. The first tests call a core directly and
 * mostly force the start state with SetState(state, true) instead of walking there. The later ones
 * wrap the core in a reference-counted COM object, because its end depends on open activities and
 * on messages: PrepareToRelease is accepted at once, while the notice to the frame follows when
 * messages are pumped. A counter of living wrappers tells whether one is left over.
 */
#include "foundation/LanguageSupport.h"
#include "tests/support/FrameFixture.h"

namespace {

using enum DTMState;

// A device-specific part that does what each test tells it.
class PliableDtm : public BareDtm {
public:
    bool Callback_IsDeviceTypeSupported(CDeviceType&) override { return isDeviceTypeSupported; }
    bool Callback_SetCommunication() override { return setCommunication(); }
    // The result is true in both cases; the out flag alone tells the DTM whether it sends the
    // notice to the frame itself or leaves that to the device-specific part.
    bool Callback_PrepareToReleaseCommunication(bool& signalsLater) override {
        signalsLater = releasesCommunicationLater;
        return true;
    }

    bool isDeviceTypeSupported = true;
    bool releasesCommunicationLater = false;
    // Succeeds unless a test swaps in a function that returns false or throws.
    std::function<bool()> setCommunication = [] { return true; };
};

// The tests merely hand this object over and compare its pointer, so the requests can answer
// E_NOTIMPL.
class Communication : public ComObjectRoot, public DispatchImpl<IFdtCommunication, LIBID_Fdt100> {
public:
    using Interfaces = InterfaceMap<IFdtCommunication>;
    HRESULT Abort(BSTR) override { return S_OK; }
    HRESULT ConnectRequest(IFdtCommunicationEvents*, BSTR, BSTR, BSTR, VARIANT_BOOL*) override {
        return E_NOTIMPL;
    }
    HRESULT DisconnectRequest(BSTR, BSTR, VARIANT_BOOL*) override { return E_NOTIMPL; }
    HRESULT TransactionRequest(BSTR, BSTR, VARIANT_BOOL*) override { return E_NOTIMPL; }
    HRESULT GetSupportedProtocols(BSTR*) override { return E_NOTIMPL; }
    HRESULT SequenceBegin(BSTR, VARIANT_BOOL*) override { return E_NOTIMPL; }
    HRESULT SequenceStart(BSTR, VARIANT_BOOL*) override { return E_NOTIMPL; }
    HRESULT SequenceEnd(BSTR, VARIANT_BOOL*) override { return E_NOTIMPL; }
};

// The name attribute comes back from GetVerInfo_Name after InitNew, and the whole text is quoted
// in the log when the type is refused.
constexpr const OLECHAR* deviceType =
    u"<fdt:DtmDeviceType xmlns:fdt='x-schema:FDTDataTypesSchema.xml'>"
    u"<fdt:VersionInformation name='Actuator'/></fdt:DtmDeviceType>";

constexpr const OLECHAR* userInformation =
    u"<FDT xmlns='x-schema:FDTUserInformationSchema.xml'><FDTUserInformation userLevel='operator'/></FDT>";

class LifeCycle : public FrameFixture<PliableDtm> {
protected:
    // Spelling out the pointer type picks this signature of _InitNew, which the template parameter
    // of Call could not do for an overloaded name. The result is the flag from the out parameter,
    // not the HRESULT.
    bool InitNew() {
        HRESULT (CDTMBase::*const method)(BSTR, VARIANT_BOOL*) = &CDTMBase::_InitNew;
        return Call(method, _bstr_t(deviceType)).value;
    }

    const ComPtr<IFdtCommunication> communication = MakeComObject<Communication>();
};

TEST_F(LifeCycle, FollowsTheFrameAndRefusesWhatIsOutOfTurn) {
    const auto environment = [&] {
        return Call(&CDTMBase::_Environment, _bstr_t(u"SYS 2"), frame.GetContainer());
    };
    // The machine is still Up, where Environment is out of turn: the flag is false, and the log
    // names the method and the state.
    EXPECT_FALSE(environment().value);
    EXPECT_EQ(TakeProblems(), Texts{"Operation rejected by the state machine: IDtm::Environment [State:Up]"});
    dtm.SetState(NewCreated);
    EXPECT_TRUE(environment().value);
    EXPECT_EQ(dtm.GetSystemTag(), u"SYS 2");
    EXPECT_EQ(dtm.GetState(), NewEnabled);
    // The first call has moved the DTM on, so the same call is now out of turn. A refusal must
    // leave the state as it was.
    EXPECT_FALSE(environment().value);
    EXPECT_EQ(dtm.GetState(), NewEnabled);

    EXPECT_TRUE(InitNew());
    EXPECT_EQ(dtm.GetDeviceType().GetVerInfo_Name(), u"Actuator");
    EXPECT_EQ(dtm.GetState(), Running);
    EXPECT_TRUE(Call(&CDTMBase::_Config, _bstr_t(userInformation)).value);
    EXPECT_EQ(dtm.GetState(), Configured);
    EXPECT_TRUE(Call(&CDTMBase::_SetCommunication, communication).value);
    EXPECT_EQ(dtm.GetState(), CommunicationSet);
    EXPECT_EQ(dtm.GetFdtCommunication(), communication);
    EXPECT_TRUE(Call(&CDTMBase::_ReleaseCommunication).value);
    EXPECT_FALSE(dtm.GetFdtCommunication());
    EXPECT_TRUE(Call(&CDTMBase::_PrepareToDelete).value);
    EXPECT_EQ(dtm.GetState(), Destroyed);
    EXPECT_TRUE(Call(&CDTMBase::_PrepareToRelease).value);
    EXPECT_EQ(dtm.GetState(), Zombie);
    // Zombie does not admit this call either, but the null result pointer decides the answer,
    // which is an error code instead of a flag.
    EXPECT_EQ(dtm._PrepareToRelease(nullptr), E_POINTER);
}

// With an existing data set there is no stop at NewEnabled and no InitNew: Environment leads from
// ExistingCreated straight to Running.
TEST_F(LifeCycle, RunsAtOnceWithALoadedDataSet) {
    dtm.SetState(ExistingCreated);
    EXPECT_TRUE(Call(&CDTMBase::_Environment, _bstr_t(), frame.GetContainer()).value);
    EXPECT_EQ(dtm.GetState(), Running);
}

// A refused device type is reported twice, to the frame as an error message and to the log with
// the refused document, and the DTM stays in NewEnabled.
TEST_F(LifeCycle, TellsTheFrameThatItDoesNotKnowTheDeviceType) {
    dtm.isDeviceTypeSupported = false;
    dtm.SetState(NewEnabled, true);
    EXPECT_FALSE(InitNew());
    EXPECT_EQ(dtm.GetState(), NewEnabled);
    const std::vector<std::string> calls = frame.TakeCalls();
    ASSERT_EQ(calls.size(), 1u);
    EXPECT_TRUE(calls[0].starts_with("IDtmEvents::OnErrorMessage(SYS, "));
    EXPECT_EQ(TakeProblems(), Texts{"Device type was not accepted!: " + _bstr_t(deviceType).ToUtf8()});
}

// A communication counts once the device-specific part has accepted it. A false result and an
// exception must end alike: back in Configured, with no pointer kept.
TEST_F(LifeCycle, ForgetsACommunicationThatCannotBeSetUp) {
    dtm.SetState(Configured, true);
    // The second lambda needs its "-> bool": its body only throws, so it would otherwise deduce
    // std::function<void()>, and the list would hold two different types.
    for (const std::function<bool()>& failure :
         {std::function([] { return false; }), std::function([]() -> bool { throw _com_error(E_FAIL); })}) {
        dtm.setCommunication = failure;
        EXPECT_FALSE(Call(&CDTMBase::_SetCommunication, communication).value);
        EXPECT_EQ(dtm.GetState(), Configured);
        EXPECT_FALSE(dtm.GetFdtCommunication());
    }
}

// The call returns true both times. With the flag unset the DTM tells the frame itself; with the
// flag set it stays silent, because the notice belongs to whoever finishes the release.
TEST_F(LifeCycle, LeavesTheNoticeOfReleasedCommunicationToWhoeverReleasesIt) {
    dtm.SetState(CommunicationSet, true);
    EXPECT_TRUE(Call(&CDTMBase::_PrepareToReleaseCommunication).value);
    EXPECT_EQ(frame.TakeCalls(), Texts{"IDtmEvents::OnPreparedToReleaseCommunication(SYS)"});
    dtm.releasesCommunicationLater = true;
    EXPECT_TRUE(Call(&CDTMBase::_PrepareToReleaseCommunication).value);
    EXPECT_EQ(frame.TakeCalls(), Texts{});
}

TEST_F(LifeCycle, KeepsWhatIsInUse) {
    dtm.SetBusy(true);
    // Each method is paired with a state that admits it, so the busy flag is what causes the
    // refusal, as the logged text confirms.
    for (const auto& [method, state] : {std::pair{&CDTMBase::_PrepareToRelease, Configured},
                                        {&CDTMBase::_PrepareToDelete, Configured},
                                        {&CDTMBase::_PrepareToReleaseCommunication, Online}}) {
        dtm.SetState(state, true);
        EXPECT_FALSE(Call(method).value);
        EXPECT_EQ(dtm.GetState(), state);
        EXPECT_EQ(TakeProblems(), Texts{"DTM is busy: "});
    }
    // Lifts the first obstacle, so that the open view registered below is what stands in the way
    // of deletion.
    dtm.SetBusy(false);
    dtm.SetState(Configured, true);
    dtm.GetUIManager().RegisterControl(u"Corvane.View", u"1", {});
    EXPECT_FALSE(Call(&CDTMBase::_PrepareToDelete).value);
    EXPECT_EQ(TakeProblems(), Texts{"DTM has open view(s): "});
    EXPECT_EQ(dtm.GetState(), Configured);
}

TEST_F(LifeCycle, StoresWhatHasChangedBeforeItEnds) {
    dtm.SetState(NewEnabled, true);
    EXPECT_TRUE(InitNew());
    dtm.SetState(Configured);
    // Drops the calls made so far, so that calls[0] is the first one made by the release.
    frame.TakeCalls();
    // Runs inside the request to save and thereby shows that storing happens before the DTM leaves
    // Configured.
    frame.On("IFdtContainer::SaveRequest", [&](FrameCall&) { EXPECT_EQ(dtm.GetState(), Configured); });
    dtm.SetDataSetState(DataSetState::InvalidModified);
    EXPECT_TRUE(Call(&CDTMBase::_PrepareToRelease).value);
    const std::vector<std::string> calls = frame.TakeCalls();
    // Four calls are named below: lock, save, unlock and notice. The last two are found from the
    // end, so further calls may lie in between.
    ASSERT_GE(calls.size(), 4u);
    EXPECT_EQ(calls[0], "IFdtContainer::LockDataSet(SYS)");
    EXPECT_EQ(calls[1], "IFdtContainer::SaveRequest(SYS)");
    // The frame has not saved, but gets its lock back all the same.
    EXPECT_EQ(calls[calls.size() - 2], "IFdtContainer::UnlockDataSet(SYS)");
    EXPECT_EQ(calls.back(), "IDtmEvents::OnPreparedToRelease(SYS)");
}

// The shared texts have to outlast one DTM as long as another is initialized. Here the fixture's
// own DTM is the second user.
TEST_F(LifeCycle, ForgetsSharedTextsWithTheLastDtmOnly) {
    GetLanguageSupport().SetText(u"KEY", u"Text");
    {
        BareDtm other;
        EXPECT_TRUE(other.Initialize(nullptr, {}));
        other.Terminate();
        // An end may count just once per DTM. If this repeated call counted too, two users would
        // drop to none, and the text would be gone while the fixture's DTM still needs it.
        other.Terminate();
    }
    EXPECT_TRUE(GetLanguageSupport().HasText(u"KEY"));
    dtm.Terminate();
    EXPECT_FALSE(GetLanguageSupport().HasText(u"KEY"));
}

// ---- The end of a DTM that keeps itself alive
// --------------------------------------------------------------

#define FORWARD(method, ...)                                              \
    HRESULT method(COM_LIST(COM_PARAMETER, __VA_ARGS__)) override {       \
        return core._##method(COM_LIST(COM_PARAMETER_NAME, __VA_ARGS__)); \
    }

// Wrappers constructed and not yet destroyed, over all instantiations of the template. An object
// left behind by one test would also upset the counts in later ones.
int livingObjects = 0;

// Puts a core inside a COM object. FORWARD passes each IDtm method to the core's method of the
// same name with a leading underscore, so Config ends up in core._Config.
template <class Dtm>
class DtmObject : public ComObjectRoot, public DispatchImpl<IDtm, LIBID_Fdt100> {
public:
    using Interfaces = InterfaceMap<IDtm>;
    DtmObject() { ++livingObjects; }
    ~DtmObject() { --livingObjects; }
    // The core receives the interface of the object that contains it, which lets it hold a
    // reference to its own wrapper while a release is pending.
    HRESULT FinalConstruct() { return core.Initialize(nullptr, ComPtr<IDtm>(this)) ? S_OK : E_FAIL; }
    // Runs when the last reference is gone but before the destructor, so the core ends while the
    // wrapper is still whole.
    void FinalRelease() { core.Terminate(); }
    IDtm_METHODS(FORWARD);
    Dtm core;
};

class Release : public testing::Test {
protected:
    // The cast makes calls go through the interface and its forwarders, as those of a frame would.
    template <class Method, class... Arguments>
    auto Call(Method method, const Arguments&... arguments) {
        return Ask(static_cast<IDtm&>(*dtm), method, arguments...);
    }

    Release() {
        dtm->core.SetState(NewCreated);
        // Hands the frame's container to the core, so that there is a frame to tell when the
        // release is done.
        EXPECT_TRUE(Call(&IDtm::Environment, _bstr_t(u"SYS"), frame.GetContainer()).value);
        frame.TakeCalls();
        frame.On("IDtmEvents::OnPreparedToRelease", [this](FrameCall&) { ++notices; });
    }

    // Members are destroyed in reverse order: the DTM goes before the frame it talks to, and COM
    // is closed after both.
    const ComScope com;
    const CapturedLog log;
    SimulatedFrame frame;
    ComPtr<ComObject<DtmObject<BareDtm>>> dtm = MakeComObject<DtmObject<BareDtm>>();
    int notices = 0;
};

TEST_F(Release, HappensOnceTheFrameHandlesItsMessages) {
    EXPECT_TRUE(Call(&IDtm::PrepareToRelease).value);
    EXPECT_EQ(notices, 0);
    Threading::PumpMessages();
    EXPECT_EQ(notices, 1);
    // The release is complete, but the test's reference keeps the object. A late call still
    // succeeds as a COM call and merely answers false.
    const auto late = Call(&IDtm::Config, _bstr_t());
    EXPECT_EQ(late.result, S_OK);
    EXPECT_FALSE(late.value);
    EXPECT_EQ(livingObjects, 1);
    // The count falls to zero here, so the DTM has already let go of its reference to itself.
    dtm.Reset();
    EXPECT_EQ(livingObjects, 0);
}

// The handler drops the test's reference in the middle of the notice. The DTM must hold itself
// until the notice has returned, and go right afterwards.
TEST_F(Release, MayTakeTheLastReferenceWithIt) {
    frame.On("IDtmEvents::OnPreparedToRelease", [this](FrameCall&) { dtm.Reset(); });
    EXPECT_TRUE(Call(&IDtm::PrepareToRelease).value);
    Threading::PumpMessages();
    EXPECT_EQ(livingObjects, 0);
}

// The frame handles messages inside a call of the DTM, which goes on afterwards.
TEST_F(Release, WaitsForCallsFurtherUpOnTheSameThread) {
    // Accepts the release while SignalSaveRequest is still on the stack. Even pumping must not
    // bring the notice here, because the activity below is open.
    frame.On("IFdtContainer::SaveRequest", [this](FrameCall&) {
        EXPECT_TRUE(Call(&IDtm::PrepareToRelease).value);
        Threading::PumpMessages();
        EXPECT_EQ(notices, 0);
    });
    {
        const CActivities::Activity call(dtm->core.GetActivities());
        dtm->core.SignalSaveRequest();
    }
    Threading::PumpMessages();
    EXPECT_EQ(notices, 1);
}

TEST(ReleaseThreads, WaitForThreadsThatStillWorkForTheDtm) {
    const ComScope com;
    auto dtm = MakeComObject<DtmObject<BareDtm>>();
    dtm->core.SetState(NewEnabled, true);
    // Held by pointer so that another thread can end it.
    auto activity = std::make_unique<CActivities::Activity>(dtm->core.GetActivities());
    EXPECT_TRUE(Ask(static_cast<IDtm&>(*dtm), &IDtm::PrepareToRelease).value);
    // A raw pointer adds no reference. It stays valid because the pending release keeps the object
    // alive, which is the point of this test.
    auto* const object = dtm.Get();
    dtm.Reset();
    Threading::PumpMessages();
    EXPECT_EQ(livingObjects, 1);
    // The worker uses the DTM after the test has given up its reference, then ends the activity.
    // The join puts both before the next pumping.
    std::thread([&] {
        EXPECT_EQ(object->core.GetTag(), u"TAG");
        activity.reset();
    }).join();
    Threading::PumpMessages();
    EXPECT_EQ(livingObjects, 0);
}

// The exception leaves Initialize in the middle of FinalConstruct. The creator must get a
// _com_error, and the half-built object must be gone.
TEST(Creation, LeavesNothingWithoutTheCompanionLibrary) {
    struct DtmWithoutChannels : BareDtm {
        ComPtr<IChannelCollection> OnCreateChannelCollection() override {
            throw CBaseException(u"Here", ERROR_CANNOT_CREATE_COM_OBJECT, u"CChannelDictionary");
        }
    };
    const ComScope com;
    const CapturedLog log;
    EXPECT_THROW(MakeComObject<DtmObject<DtmWithoutChannels>>(), _com_error);
    EXPECT_EQ(livingObjects, 0);
    // A message left behind by the failed creation would be handled here, with no object to
    // receive it.
    Threading::PumpMessages();
}

}  // namespace
