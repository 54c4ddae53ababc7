// The main library seen from outside: its registration, the life of its objects, and what it refuses.
#include "frame/SimulatedActuator.h"
#include "observe/IObserveUIAccess.h"
#include "platform/Files.h"
#include "platform/Registry.h"
#include "tests/support/FaultyStream.h"
#include "tests/support/InstalledDtm.h"
#include "tests/support/TestControl.h"

namespace {

using Texts = std::vector<std::string>;

constexpr const OLECHAR* classKey = u"CLSID\\{7E5F98D0-6E2C-4090-9739-BDB3552AE239}";

// An object of the frame that has the DTM inside. It answers for all of the DTM's interfaces.
class Outer final : public IUnknown {
public:
    // Attach takes over the reference that the new object starts with. COM demands that an object
    // created inside another one is first asked for IUnknown, and that pointer is the inner
    // object's own, which does not lead back to the outer one.
    static ComPtr<IUnknown> Create() {
        auto* outer = new Outer;
        ComPtr<IUnknown> result = ComPtr<IUnknown>::Attach(outer);
        EXPECT_EQ(S_OK, CoCreateInstance("7E5F98D0-6E2C-4090-9739-BDB3552AE239"_guid, outer, IUnknown::iid,
                                         outer->m_inner.OutVoid()));
        return result;
    }

    // Only IUnknown is answered here, which gives the pair a single identity. The other interfaces
    // come from the inner object, and by the rules of aggregation they count their references on
    // this one, so a client that holds just an IDtm keeps both alive.
    HRESULT QueryInterface(const IID& iid, void** object) override {
        if (iid != IUnknown::iid)
            return m_inner->QueryInterface(iid, object);
        *object = ComPtr<IUnknown>(this).Detach();
        return S_OK;
    }
    ULONG AddRef() override { return ++m_references; }
    ULONG Release() override {
        // The result is kept in a local because the member is set again below and is gone after
        // the delete.
        const ULONG left = --m_references;
        if (left == 0) {
            // An AddRef and Release by the inner object then count 1, 2, 1. Starting from 0 they
            // would count 0, 1, 0 and delete this object a second time.
            m_references = 1;  // the inner object may still use this one while it ends
            delete this;
        }
        return left;
    }

private:
    ULONG m_references = 1;
    ComPtr<IUnknown> m_inner;
};

// The tests take a DTM through its states, often by way of a refused step, and then look at three
// witnesses: the answers of its methods, the calls recorded by the frame, and whether the library
// is still in use. The last one shows whether any object was left behind.
class DtmLibrary : public InstalledDtm {
protected:
    void LiveThroughWholeLife(ComPtr<IDtm> dtm);

    // Clients without the interfaces' declarations find them in the registered type libraries.
    template <class... Interfaces>
    static void ExpectTypes(const ComPtr<IDtm>& dtm) {
        // The expansion below queries each interface in turn and asks it for its type information,
        // and the message names the one that failed.
        const auto expect = [](IDispatch& object, const InterfaceDescription& description) {
            ComPtr<ITypeInfo> info;
            EXPECT_EQ(S_OK, object.GetTypeInfo(0, 0, info.Out())) << _bstr_t(description.name);
        };
        (expect(*dtm.Query<Interfaces>(), DescriptionOf<Interfaces>()), ...);
    }
};

// Takes the pointer by value so that the Reset below gives up the client's last reference. Callers
// therefore pass a temporary or move their pointer in; a copy left with them would keep the DTM
// alive.
void DtmLibrary::LiveThroughWholeLife(ComPtr<IDtm> dtm) {
    EnterFrame(dtm);
    EXPECT_TRUE(Ask(*dtm, &IDtm::InitNew, GetDeviceType(dtm)).value);
    EXPECT_TRUE(Configure(dtm, u"operator"));
    EXPECT_TRUE(
        Ask(*dtm, &IDtm::SetCommunication, ComPtr<IFdtCommunication>(MakeComObject<CSimulatedActuator>()))
            .value);
    bool isPrepared = false;
    frame.On("IDtmEvents::OnPreparedToReleaseCommunication", [&](FrameCall&) { isPrepared = true; });
    EXPECT_TRUE(Ask(*dtm, &IDtm::PrepareToReleaseCommunication).value);
    // PrepareToReleaseCommunication only starts the work, and the event reports its end.
    // ReleaseCommunication has to wait for that.
    EXPECT_TRUE(Await([&] { return isPrepared; }));
    EXPECT_TRUE(Ask(*dtm, &IDtm::ReleaseCommunication).value);
    EXPECT_TRUE(Ask(*dtm, &IDtm::PrepareToRelease).value);
    dtm.Reset();
    // Empties the record too, so the comparison at the end sees only what the DTM does after its
    // client has let go. Until then it has to keep itself alive.
    const Texts before = frame.TakeCalls();
    EXPECT_EQ(0, std::ranges::count(before, "IDtmEvents::OnPreparedToRelease(SYS)"));
    EXPECT_TRUE(library.IsInUse()) << "the DTM still has to say that it is prepared";

    EXPECT_TRUE(Await([&] { return !library.IsInUse(); }));
    // The lock on the data set that was never saved goes back first.
    EXPECT_EQ((Texts{"IFdtContainer::UnlockDataSet(SYS)", "IDtmEvents::OnPreparedToRelease(SYS)"}),
              frame.TakeCalls());
}

}  // namespace

TEST_F(DtmLibrary, RegistersAndUnregistersItself) {
    // The fixture has already registered the library, so this is the state that a second
    // registration must reproduce exactly.
    const RegistryKeys keys = ReadRegistry();
    EXPECT_EQ(u"{[APPID_RESOURCEID_UUID]}", keys.GetValue(classKey, u"AppID"));
    EXPECT_EQ(u"Torvalink", keys.GetValue(u"AppID\\{[APPID_RESOURCEID_UUID]}"));
    EXPECT_EQ(u"{F287D388-A44D-40DC-BF6D-9A3AF150DBF9}", keys.GetValue(_bstr_t(classKey) + u"\\TypeLib"));
    for (const GUID& category :
         {"036D1490-387B-11D4-86E1-00E0987270B9"_guid, "036D1491-387B-11D4-86E1-00E0987270B9"_guid})
        EXPECT_EQ(std::vector{dtmClass}, EnumClassesOfCategory(category));
    CLSID found;
    EXPECT_EQ(S_OK, CLSIDFromProgID(u"Torvalink.DTMCore", &found));
    EXPECT_EQ(dtmClass, found);

    library.Register();
    EXPECT_EQ(keys.ToText(), ReadRegistry().ToText());
    library.Unregister();
    // Just the four root keys remain, with nothing below them.
    EXPECT_EQ("AppID\nCLSID\nInterface\nTypeLib\n", ReadRegistry().ToText());
}

TEST_F(DtmLibrary, AnObjectLivesUntilItWasPreparedForItsRelease) {
    LiveThroughWholeLife(Create());
}

TEST_F(DtmLibrary, AnObjectInsideAnotherOneLivesAsLong) {
    ComPtr<IUnknown> outer = Outer::Create();
    ComPtr<IDtm> dtm = outer.Query<IDtm>();
    // COM requires the same IUnknown pointer whichever interface is asked, so this one has to lead
    // back to the outer object.
    EXPECT_EQ(outer, dtm.Query<IUnknown>());
    // From here on the IDtm pointer alone holds the outer object and, through it, the DTM.
    outer.Reset();
    LiveThroughWholeLife(std::move(dtm));
}

TEST_F(DtmLibrary, AnswersItsInterfacesOnly) {
    ComPtr<IDtm> dtm = CreateInFrame();
    // The DTM has several interfaces derived from IDispatch, and a client that asks for the plain
    // one has to get that of IDtm.
    EXPECT_EQ(static_cast<IDispatch*>(dtm.Get()), dtm.Query<IDispatch>().Get());
    for (const IID& unknown :
         {"0000010C-0000-0000-C000-000000000046"_guid, "00000109-0000-0000-C000-000000000046"_guid}) {
        // Starts as something other than null, so the check below proves that the refusal has
        // cleared it.
        void* object = this;
        EXPECT_EQ(E_NOINTERFACE, dtm->QueryInterface(unknown, &object));
        EXPECT_EQ(nullptr, object);
    }
    EXPECT_EQ(S_OK, dtm.Query<IFdtCommunicationEvents>()->OnConnectResponse(nullptr, nullptr));
    Release(dtm);
}

TEST_F(DtmLibrary, CanBeCalledByName) {
    // The type information of some interfaces is described in these libraries, so they are
    // registered before the DTM is asked for it.
    for (const OLECHAR* types : {u"Fdt100.dll", u"Brindleway.dll", u"Harrowgate_01.dll", u"Wexmoor.dll"})
        ServerLibrary(GetModuleDirectory() + types).Register();
    ComPtr<IDtm> dtm = CreateInFrame();
    ExpectTypes<IDtm, IDtmActiveXInformation, IDTMBaseServices, IDtmInformation, IDtmParameter, IFdtEvents,
                IDtmChannel, IDtmOnlineParameter, IDtmDocumentation, IFdtCommunicationEvents,
                IParameterAccess, IUserInteraction, IMethodInteraction, IDtmInformation2, IObserveUIAccess>(
        dtm);

    auto information = dtm.Query<IDtmInformation>();
    const OLECHAR* name = u"GetInformation";
    DISPID id = 0;
    // The number comes from the name, as a script would get it, and the call through Invoke has to
    // give the same text as the direct one.
    EXPECT_EQ(S_OK, information->GetIDsOfNames(GUID_NULL, &name, 1, 0, &id));
    DISPPARAMS none;
    _variant_t result;
    EXPECT_EQ(S_OK, information->Invoke(id, GUID_NULL, 0, DISPATCH_METHOD, &none, &result, nullptr, nullptr));
    EXPECT_EQ(Ask(*information, &IDtmInformation::GetInformation).value, result.ToText());
    // This pointer is a reference of its own and would keep the DTM alive beyond Release.
    information.Reset();
    Release(dtm);
}

TEST_F(DtmLibrary, RefusesCallsOutOfState) {
    ComPtr<IDtm> dtm = CreateInFrame();
    EXPECT_FALSE(Configure(dtm, u"operator")) << "without a device type";
    EXPECT_FALSE(Ask(*dtm, &IDtm::PrepareToDelete).value);
    // The DTM already has its environment from CreateInFrame, and a second one under another name
    // is refused.
    EXPECT_FALSE(Ask(*dtm, &IDtm::Environment, _bstr_t(u"OTHER"), frame.GetContainer()).value);
    EXPECT_EQ(E_POINTER, dtm->PrepareToRelease(nullptr));

    // Has the same form as the DTM's own document, so only the name of the device can be the
    // reason for the refusal.
    const _bstr_t foreign =
        u"<fdt:DtmDeviceType xmlns:fdt='x-schema:FDTDataTypesSchema.xml'>"
        u"<fdt:VersionInformation name='Pump'/></fdt:DtmDeviceType>";
    frame.TakeCalls();
    EXPECT_FALSE(Ask(*dtm, &IDtm::InitNew, foreign).value);
    EXPECT_EQ((Texts{"IDtmEvents::OnErrorMessage(SYS, Device type not supported)"}), frame.TakeCalls());
    // A refused InitNew must not use up the one chance to set the device type.
    EXPECT_TRUE(Ask(*dtm, &IDtm::InitNew, GetDeviceType(dtm)).value) << "the right one still comes";
    EXPECT_TRUE(Configure(dtm, u"operator"));
    Release(dtm);
}

// A frame gives a DTM up at any moment, such as when its data set cannot be loaded.
TEST_F(DtmLibrary, CanBeReleasedHoweverFarItHasCome) {
    // None of these DTMs has been given an environment yet. The first is untouched, the second has
    // refused its data, and the third has been started with a new data set.
    const std::function<void(const ComPtr<IDtm>& dtm)> beginnings[] = {
        [](const ComPtr<IDtm>&) {},
        [](const ComPtr<IDtm>& dtm) {
            EXPECT_EQ(E_FAIL, dtm.Query<IPersistStreamInit>()->Load(CreateStreamWith("damaged").Get()));
        },
        [](const ComPtr<IDtm>& dtm) { EXPECT_EQ(S_OK, dtm.Query<IPersistStreamInit>()->InitNew()); },
    };
    for (const auto& begin : beginnings) {
        ComPtr<IDtm> dtm = Create();
        begin(dtm);
        Release(dtm);
    }
}

TEST_F(DtmLibrary, IsNotDeletedWhileAControlIsOpen) {
    ComPtr<IDtm> dtm = CreateConfigured();
    auto services = dtm.Query<IDTMBaseServices>();
    // No control object is passed: the id alone makes the DTM count a control as open, and the
    // same id has to be given to close it.
    EXPECT_TRUE(Ask(*services, &IDTMBaseServices::RegisterActiveXControl, _bstr_t(u"A.Control"),
                    _bstr_t(u"1"), ComPtr<IUserControl>(), false)
                    .value);
    EXPECT_FALSE(Ask(*dtm, &IDtm::PrepareToDelete).value);
    EXPECT_TRUE(Ask(*services, &IDTMBaseServices::UnregisterActiveXControl, _bstr_t(u"1"), false).value);
    services.Reset();
    EXPECT_TRUE(Ask(*dtm, &IDtm::PrepareToDelete).value);
    Release(dtm);
}

TEST_F(DtmLibrary, ChangesNothingWithoutTheLock) {
    ComPtr<IDtm> dtm = CreateConfigured();
    const _bstr_t before = GetParameters(dtm)->xml();
    frame.Refuse("IFdtContainer::LockDataSet");
    EXPECT_FALSE(SetTag(dtm, u"P-101"));
    EXPECT_EQ(before, GetParameters(dtm)->xml());
    // Replaces the refusal with a handler that accepts, so the next failure can only come from the
    // notice of the other user's lock.
    frame.On("IFdtContainer::LockDataSet", [](FrameCall&) {});

    // The frame has told that another user works on the device.
    auto events = dtm.Query<IFdtEvents>();
    EXPECT_EQ(S_OK, events->OnLockDataSet(nullptr, nullptr));
    EXPECT_FALSE(SetTag(dtm, u"P-101"));
    EXPECT_EQ(before, GetParameters(dtm)->xml());
    Ask(*events, &IFdtEvents::OnUnlockDataSet, _bstr_t(), _bstr_t());
    events.Reset();
    EXPECT_TRUE(SetTag(dtm, u"P-101"));
    Release(dtm);
}

TEST_F(DtmLibrary, WorksInAFrameWithoutOptionalInterfaces) {
    // Withheld before the DTM is created, so that it does not meet these interfaces at any point
    // of its life.
    frame.Withhold<IDtmEvents>();
    frame.Withhold<IDtmEvents2>();
    frame.Withhold<IDtmAuditTrailEvents>();
    frame.Withhold<IFdtActiveX>();
    frame.Withhold<IFdtDialog>();
    frame.Withhold<IFdtTopology>();
    ComPtr<IDtm> dtm = CreateConfigured();
    // Even a message that cannot be shown to anyone has to count as delivered.
    EXPECT_EQ(S_OK, dtm.Query<IUserInteraction>()->ShowMessage(1, nullptr, nullptr));
    EXPECT_TRUE(Ask(*dtm, &IDtm::SetLanguage, 1031).value);
    Release(dtm);
}

TEST_F(DtmLibrary, WritesItsLogIntoTheUsersFolder) {
    ComPtr<IDtm> dtm = CreateInFrame();
    // Fails because no device type was set, and the log has to name the method all the same.
    EXPECT_FALSE(Configure(dtm, u"operator"));
    Release(dtm);
    EXPECT_NE(std::string::npos, userData.Read("Pellmark/DTMlogging/DTM.log").find("IDtm::Config"));
}

TEST_F(DtmLibrary, SpeaksEnglishWhereALanguageIsMissing) {
    ComPtr<IDtm> dtm = CreateInFrame();
    // The language is accepted although the text below has no translation, and the gap shows only
    // in the text that comes back.
    EXPECT_TRUE(Ask(*dtm, &IDtm::SetLanguage, 1031).value);
    EXPECT_EQ(
        u"DTM is busy",
        Ask(*dtm.Query<IDTMBaseServices>(), &IDTMBaseServices::Translate, _bstr_t(u"ERROR_TEXT_538")).value);
    Release(dtm);
}

TEST_F(DtmLibrary, CannotBeCreatedWithoutItsCompanion) {
    // A copy that has nothing beside it.
    const TemporaryFolder folder;
    std::filesystem::copy(NativePath(GetModuleDirectory() + u"Torvalink.dll"), folder.Path());
    const ServerLibrary lonely(folder.DrivePath("Torvalink.dll"));
    // Registers the same class from another path, so creating it from now on loads the copy.
    lonely.Register();
    ComPtr<IDtm> dtm;
    EXPECT_EQ(E_FAIL, CoCreateInstance(dtmClass, dtm));
    EXPECT_FALSE(dtm);
    // A creation that fails halfway must not leave an object or a lock on the library behind.
    EXPECT_FALSE(lonely.IsInUse());
}

TEST_F(DtmLibrary, ADeviceNeedsItsCapabilitiesFile) {
    const TemporaryFolder folder;
    // Everything that the DTM gets here leaves out the CFF folder, so an object can be created but
    // InitNew has to fail.
    for (const char* name : {"Torvalink.dll", "Harrowgate_01.dll", "XML", "NLS"})
        std::filesystem::copy(std::filesystem::path(NativePath(GetModuleDirectory())) / name,
                              std::filesystem::path(folder.Path()) / name,
                              std::filesystem::copy_options::recursive);
    const ServerLibrary incomplete(folder.DrivePath("Torvalink.dll"));
    incomplete.Register();
    ComPtr<IDtm> dtm = CreateInFrame();
    EXPECT_FALSE(Ask(*dtm, &IDtm::InitNew, GetDeviceType(dtm)).value);
    EXPECT_FALSE(Configure(dtm, u"operator"));

    std::filesystem::copy(std::filesystem::path(NativePath(GetModuleDirectory())) / "CFF",
                          std::filesystem::path(folder.Path()) / "CFF",
                          std::filesystem::copy_options::recursive);
    // The same object succeeds once the folder is there, so the earlier failure must not have been
    // remembered.
    EXPECT_TRUE(Ask(*dtm, &IDtm::InitNew, GetDeviceType(dtm)).value) << "the next try begins anew";
    EXPECT_FALSE(Ask(*dtm, &IDtm::Config, _bstr_t(u"no document")).value);
    Release(dtm);
}
