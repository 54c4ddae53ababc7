/*
 * Tests how a DTM's data set is written to and read from streams, and how it is locked in the
 * frame. The data set consists of a header, the device type, state values, repository items and
 * the texts of the registered objects. Changing an object does not make it dirty: StoreChanges
 * collects the texts under the frame's lock and asks the frame to save, and a successful save then
 * lets the lock go. Tests therefore often create a device, save once to start clean, drop the
 * recorded frame calls and compare the exact sequence that follows.
 */
#include "tests/support/FaultyStream.h"
#include "tests/support/FrameFixture.h"
#include "tests/support/StoredBytes.h"
#include "tests/support/TestControl.h"

namespace {

const std::string deviceType =
    "<fdt:DtmDeviceType xmlns:fdt=\"x-schema:FDTDataTypesSchema.xml\">"
    "<fdt:VersionInformation name=\"Actuator\"/></fdt:DtmDeviceType>";

// One item of the repository: "ITEM", a 32-bit number.
const std::string items = Number(1) + Text("ITEM") + std::string("\3\0", 2) + Number(7);

// Can be told to fail while it is written, which breaks off the collecting of texts part way.
struct StoredText : CStringObject {
    _bstr_t WriteToXML() override {
        if (isBroken)
            throw CBaseException(u"StoredText", ERROR_INVALID_XPATH);
        return CStringObject::WriteToXML();
    }
    bool isBroken = false;
};

class StoringDtm : public BareDtm {
public:
    // The name alone decides, so the same element with "Pump" in it is refused.
    bool Callback_IsDeviceTypeSupported(CDeviceType& type) override {
        return type.GetVerInfo_Name() == u"Actuator";
    }
    // The order of registration is the order of the texts in the stream. The counter shows whether
    // a device was started more than once.
    void Callback_Initialize(CDeviceType&) override {
        ++starts;
        GetPersistenceManager().RegisterPersistenceObject(first);
        GetPersistenceManager().RegisterPersistenceObject(second);
    }
    void Callback_StateChanged(LibraryNotification notification) override {
        // Strings the numbers together in the order of arrival: a successful first load reads
        // "23", a refused device type "3".
        events += std::to_string(static_cast<int>(notification));
        if (notification == LibraryNotification::ImportEnded)
            GetPersistenceManager().GetRepository().ClearDirty();
    }
    StoredText first;
    StoredText second;
    std::string events;
    int starts = 0;
};

const _bstr_t user =
    u"<FDT xmlns='x-schema:FDTUserInformationSchema.xml'><FDTUserInformation userLevel='operator'/></FDT>";

class DataSet : public FrameFixture<StoringDtm> {
protected:
    DataSet() { frame.UseSchemas(u"Fdt1.2"); }

    HRESULT Load(const std::string& bytes) { return dtm._Load(CreateStreamWith(bytes).Get()); }
    // With false the same bytes are written, but the data set stays dirty and the frame's lock is
    // not given back.
    std::string Save(bool clearDirty = true) {
        const ComPtr<IStream> stream = CreateStreamWith("");
        EXPECT_EQ(dtm._Save(stream.Get(), clearDirty), S_OK);
        return ReadWholeStream(stream);
    }
    bool Lock() { return Call(&CDTMBase::_LockDataSet).value; }
    bool Unlock() { return Call(&CDTMBase::_UnlockDataSet).value; }

    // The order is fixed: the plain _InitNew, then the frame's environment, then the device type,
    // and the configuration last.
    void Create() {
        EXPECT_EQ(dtm._InitNew(), S_OK);
        EnterFrame();
        // _InitNew is overloaded, so the cast picks the one that takes the device type's text.
        const auto initNew = static_cast<HRESULT (CDTMBase::*)(BSTR, VARIANT_BOOL*)>(&CDTMBase::_InitNew);
        EXPECT_TRUE(Call(initNew, _bstr_t::FromUtf8(deviceType)).value);
        Configure();
    }
    void EnterFrame() {
        EXPECT_TRUE(Call(&CDTMBase::_Environment, _bstr_t(u"SYS"), frame.GetContainer()).value);
    }
    void Configure() {
        EXPECT_TRUE(Call(&CDTMBase::_Config, user).value);
        // Starting up makes calls of its own. They are dropped here, so that a test compares just
        // what it caused.
        frame.TakeCalls();
        TakeProblems();
    }
    std::vector<std::string> TakeCalls() {
        std::vector<std::string> calls;
        // Cuts the arguments and the interface: "IFdtContainer::LockDataSet(...)" becomes
        // "LockDataSet". Each record has to contain "::" for this.
        for (const std::string& call : frame.TakeCalls())
            calls.push_back(call.substr(0, call.find('(')).substr(call.find("::") + 2));
        return calls;
    }
};

TEST_F(DataSet, HoldsWhatTheDtmRegistered) {
    EXPECT_EQ(dtm._IsDirty(), S_OK);
    EXPECT_EQ(Call(&CDTMBase::_GetSizeMax).value, 0u);
    Create();
    // Behind the device type come state 0, modified flag 0 and an item count of 0, then one empty
    // text for each registered object.
    EXPECT_EQ(Save(), DataSetHeader(4, 2) + Text(deviceType) + Number(0) + Number(0) + Number(0) + Text("") +
                          Text(""));
    EXPECT_EQ(dtm._IsDirty(), S_FALSE);

    dtm.first.SetValue(u"TAG");
    dtm.second.SetValue(u"<a/>");
    dtm.SetDataSetState(DataSetState::AllDataLoaded);
    dtm.SetIsModifiedInDevice(true);
    dtm.GetPersistenceManager().GetRepository().SetItem(u"ITEM", _variant_t(std::int32_t{7}));
    dtm.StoreChanges();
    EXPECT_EQ(dtm._IsDirty(), S_OK);
    // Saved without clearing the dirty flag, so _IsDirty still answers S_OK below. The reported
    // size must match these bytes exactly.
    const std::string stored = Save(false);
    EXPECT_EQ(stored, DataSetHeader(4, 2) + Text(deviceType) + Number(3) + Number(1) + items + Text("TAG") +
                          Text("<a/>"));
    EXPECT_EQ(dtm._IsDirty(), S_OK);
    EXPECT_EQ(Call(&CDTMBase::_GetSizeMax).value, stored.size());
}

struct StoredVersion {
    // Used for the name of the test case alone; the format that is read follows from the bytes.
    std::uint32_t version;
    std::string bytes;
    DataSetState state;
    bool isModifiedInDevice;
    const OLECHAR* second;
};

class StoredDataSet : public DataSet, public testing::WithParamInterface<StoredVersion> {};

// The frame's stream holds more than the data set, in front of it and behind it.
TEST_P(StoredDataSet, IsReadAndKeptAsItWasStored) {
    const StoredVersion& expected = GetParam();
    // Shows whether loading touches the second object. Version 1 stores one text, so this value
    // has to survive there.
    dtm.second.ReadFromXML(u"unchanged");
    const ComPtr<IStream> stream = CreateStreamWith("frame" + expected.bytes + "frame");
    stream->Seek(5, STREAM_SEEK_SET, nullptr);
    EXPECT_EQ(dtm._Load(stream.Get()), S_OK);
    // The five bytes in front are counted and the five behind are not: loading must stop right
    // after its own last text, because what follows belongs to the frame.
    EXPECT_EQ(CStreamWrapper::GetDataSizeInBytes(stream), 5 + expected.bytes.size());
    EXPECT_EQ(dtm._IsDirty(), S_FALSE);
    EXPECT_EQ(dtm.first.WriteToXML(), u"first");
    EXPECT_EQ(dtm.second.WriteToXML(), expected.second);
    EXPECT_EQ(dtm.GetDataSetState(), expected.state);
    EXPECT_EQ(dtm.IsModifiedInDevice(), expected.isModifiedInDevice);
    EXPECT_EQ(dtm.events, "23");

    EnterFrame();
    Configure();
    // An old format is written back byte for byte, not converted to version 4, as long as nothing
    // has changed.
    EXPECT_EQ(Save(), expected.bytes);
    // Nothing has changed, so nothing is written anew.
    dtm.StoreChanges();
    EXPECT_EQ(TakeCalls(), (Texts{"LockDataSet", "UnlockDataSet"}));
    EXPECT_EQ(Save(), expected.bytes);
}

const std::string two = Text("first") + Text("second");
// Version 0 has no header, version 1 no state, version 2 adds the state, version 3 the modified
// flag and version 4 the items. Odd numbers are put in on purpose: the 9 in the header of version
// 2 still yields two objects, the unknown state 9 of version 3 is read as Default, and its flag 5
// counts as true.
INSTANTIATE_TEST_SUITE_P(
    , StoredDataSet,
    testing::Values(StoredVersion{0, Text(deviceType) + two, DataSetState::Default, false, u"second"},
                    StoredVersion{1, DataSetHeader(1, 1) + Text(deviceType) + Text("first"),
                                  DataSetState::Default, false, u"unchanged"},
                    StoredVersion{2, DataSetHeader(2, 9) + Text(deviceType) + Number(2) + two,
                                  DataSetState::InvalidModified, false, u"second"},
                    StoredVersion{3, DataSetHeader(3, 2) + Text(deviceType) + Number(9) + Number(5) + two,
                                  DataSetState::Default, true, u"second"},
                    StoredVersion{
                        4, DataSetHeader(4, 2) + Text(deviceType) + Number(3) + Number(0) + items + two,
                        DataSetState::AllDataLoaded, false, u"second"}),
    [](const auto& info) { return "Version" + std::to_string(info.param.version); });

TEST_F(DataSet, IsRefusedWholeWhenItIsDamaged) {
    const std::string good = DataSetHeader(4, 2) + Text(deviceType) + Number(3) + Number(1) + items + two;
    // Once a data set is loaded, the DTM has its device model and loads any other one into it.
    EXPECT_EQ(Load(good), S_OK);
    EnterFrame();
    Configure();
    // A state that a successful load would replace, so a failed one that got too far is noticed.
    dtm.SetState(DTMState::Zombie, true);
    // Differs from the good data set in its state and, below, in its first text. Anything taken
    // over before the damage is found would therefore show.
    const std::string other = DataSetHeader(4, 2) + Text(deviceType) + Number(0) + Number(0) + items;
    // In order: nothing at all, one byte short, no second text, a huge number where that text
    // should begin, a 3 before "abc" in the same place, a huge item count, and a device element
    // that is none.
    const std::string damaged[] = {
        "",
        good.substr(0, good.size() - 1),
        other + Text("1"),
        other + Text("1") + Number(0xFFFFFFFF),
        other + Text("1") + Number(3) + "abc",
        DataSetHeader(4, 2) + Text(deviceType) + Number(0) + Number(0) + Number(0xFFFFFFFF) + two,
        DataSetHeader(4, 2) + Text("<x/>") + good,
    };
    for (const std::string& bytes : damaged) {
        EXPECT_EQ(Load(bytes), E_FAIL);
        // A refused load reports one problem, however far the reading got.
        EXPECT_EQ(TakeProblems().size(), 1u);
        EXPECT_EQ(dtm.first.WriteToXML(), u"first");
        EXPECT_EQ(dtm.GetDataSetState(), DataSetState::AllDataLoaded);
        EXPECT_EQ(dtm.GetState(), DTMState::Zombie);
        EXPECT_EQ(Call(&CDTMBase::_GetSizeMax).value, good.size());
    }
    // The same beginning is accepted once both texts are whole. Loaded over an existing data set
    // it counts as dirty, unlike a first load, and it takes the DTM out of Zombie.
    EXPECT_EQ(Load(other + Text("1") + Text("2")), S_OK);
    EXPECT_EQ(dtm._IsDirty(), S_OK);
    EXPECT_EQ(dtm.GetState(), DTMState::ExistingCreated);
}

// The device has been started by then.
TEST_F(DataSet, CanBeLoadedAfterADamagedOne) {
    const std::string good = DataSetHeader(4, 2) + Text(deviceType) + Number(3) + Number(1) + items + two;
    EXPECT_EQ(Load(good.substr(0, good.size() - 1)), E_FAIL);
    EXPECT_EQ(Load(good), S_OK);
    EXPECT_EQ(dtm._IsDirty(), S_FALSE);
    // Callback_Initialize registers both objects, so a second start would register them twice.
    EXPECT_EQ(dtm.starts, 1);
    EnterFrame();
    Configure();
    EXPECT_EQ(Save(), good);
}

TEST_F(DataSet, NeedsADeviceThatTheDtmServesAndALivingDtm) {
    const std::string other = std::string(deviceType).replace(deviceType.find("Actuator"), 8, "Pump");
    EXPECT_EQ(Load(Text(other) + two), E_FAIL);
    EXPECT_EQ(TakeProblems(), Texts{"Device type not supported: "});
    EXPECT_EQ(dtm.events, "3");
    EXPECT_EQ(dtm.GetState(), DTMState::Up);
    // No data set has been loaded here. A DTM that already has one accepts another even as Zombie.
    dtm.SetState(DTMState::Zombie, true);
    EXPECT_EQ(Load(Text(deviceType) + two), E_FAIL);
    EXPECT_EQ(TakeProblems(),
              Texts{"Operation rejected by the state machine: Reload in state Zombie not allowed!"});
    EXPECT_EQ(dtm._InitNew(), S_OK);
    EXPECT_EQ(dtm._InitNew(), E_FAIL);
    // The null stream is noticed first: with a real stream _Save fails with E_FAIL in this same
    // state.
    EXPECT_EQ(dtm._Load(nullptr), E_POINTER);
    EXPECT_EQ(dtm._Save(nullptr, 1), E_POINTER);
    EXPECT_EQ(dtm._Save(CreateStreamWith("").Get(), 1), E_FAIL);
}

TEST_F(DataSet, IsLockedInTheFrameOnce) {
    // Unlocking without a lock is no error.
    EXPECT_TRUE(Unlock());
    Create();
    Save();
    frame.TakeCalls();
    EXPECT_TRUE(Lock());
    EXPECT_TRUE(Lock());
    // Two levels are held, so this one just counts down. The frame hears of the lock with the
    // first level and of its end with the last.
    EXPECT_TRUE(Unlock());
    EXPECT_EQ(TakeCalls(), Texts{"LockDataSet"});
    EXPECT_TRUE(Unlock());
    EXPECT_EQ(TakeCalls(), Texts{"UnlockDataSet"});

    frame.Refuse("IFdtContainer::LockDataSet");
    EXPECT_FALSE(Lock());
    // The refused lock left no level behind, so the frame is not asked to unlock anything.
    EXPECT_TRUE(Unlock());
    dtm.first.SetValue(u"changed");
    dtm.StoreChanges();
    EXPECT_EQ(TakeCalls(), (Texts{"LockDataSet", "LockDataSet"}));
    // Without the lock the changed text was not taken over, so there is nothing new to save.
    EXPECT_EQ(dtm._IsDirty(), S_FALSE);
    const Texts refusal{"Cannot lock DTM dataset: ", "Could not lock dataset: "};
    // Each refusal reports two problems, first from Lock and then from StoreChanges, which adds a
    // third of its own.
    EXPECT_EQ(TakeProblems(),
              (Texts{refusal[0], refusal[1], refusal[0], refusal[1], "DataSet cannot be locked: "}));
}

// Transfers and pages share one lock of the frame.
TEST_F(DataSet, PagesGiveBackOnlyWhatTheyGot) {
    Create();
    Save();
    // Answers whether the page got the lock. Closing succeeds either way, so close may be called
    // for a refused page too.
    const auto open = [&](const OLECHAR* id) {
        return Call(&CDTMBase::_RegisterActiveXControl, _bstr_t(u"Page"), _bstr_t(id), nullptr, true).value;
    };
    const auto close = [&](const OLECHAR* id) {
        EXPECT_TRUE(Call(&CDTMBase::_UnregisterActiveXControl, _bstr_t(id), true).value);
    };
    frame.Refuse("IFdtContainer::LockDataSet");
    EXPECT_FALSE(open(u"refused"));
    // A handler that does nothing replaces the refusal, so the frame grants the lock again.
    frame.On("IFdtContainer::LockDataSet", [](FrameCall&) {});
    {
        const CDataSetLock transfer(dtm.GetPersistenceManager());
        EXPECT_TRUE(open(u"second"));
        TakeCalls();
        close(u"refused");
        // The transfer and the page each hold a level, but neither came from _LockDataSet. These
        // two calls must not take them away, or the transfer would go on without its lock.
        EXPECT_TRUE(Unlock());
        EXPECT_TRUE(Unlock());
        close(u"second");
        EXPECT_TRUE(dtm.GetPersistenceManager().HoldsLock());
    }
    EXPECT_FALSE(dtm.GetPersistenceManager().HoldsLock());
    EXPECT_TRUE(open(u"second"));
    // Page ids are compared without regard to case.
    close(u"SECOND");
    EXPECT_FALSE(dtm.GetPersistenceManager().HoldsLock());

    // A page that was refused may get the lock later, or open once more.
    for (const bool opensAgain : {false, true}) {
        frame.Refuse("IFdtContainer::LockDataSet");
        EXPECT_FALSE(open(u"refused"));
        frame.On("IFdtContainer::LockDataSet", [](FrameCall&) {});
        EXPECT_TRUE(open(u"second"));
        close(u"REFUSED");
        EXPECT_TRUE(dtm.GetPersistenceManager().HoldsLock()) << "the second page is still open";
        // The second page holds one level and this adds another, either by opening the page again
        // or by a plain lock. The two calls of close below must return both, or the frame would
        // stay locked.
        EXPECT_TRUE(opensAgain ? open(u"refused") : Lock());
        close(u"refused");
        close(u"second");
        EXPECT_FALSE(dtm.GetPersistenceManager().HoldsLock());
    }
}

// The frame gets its lock back once it has what changed.
TEST_F(DataSet, StaysLockedUntilItIsSaved) {
    Create();
    Save();
    frame.TakeCalls();
    EXPECT_TRUE(Lock());
    dtm.first.SetValue(u"changed");
    dtm.StoreChanges();
    // The last level is gone but the data set is still dirty, so the frame gets another
    // SaveRequest in place of UnlockDataSet.
    EXPECT_TRUE(Unlock());
    EXPECT_EQ(TakeCalls(), (Texts{"LockDataSet", "SaveRequest", "SaveRequest"}));
    // A new level takes over the lock that is still there.
    EXPECT_TRUE(Lock());
    // Leaves the data set dirty, so the unlock that follows asks for a save once more. No
    // LockDataSet is recorded, because the earlier lock was never returned.
    Save(false);
    EXPECT_TRUE(Unlock());
    EXPECT_EQ(TakeCalls(), Texts{"SaveRequest"});

    // The stream fails during the write. The changes must stay dirty and the lock must stay held,
    // or a later save could not make up for it.
    const ComPtr<IStream> fullDisk = CreateFaultyStream(CreateStreamWith(""), {}, {20, S_OK});
    EXPECT_EQ(dtm._Save(fullDisk.Get(), 1), E_FAIL);
    EXPECT_EQ(TakeProblems(), Texts{"Stream error: 1"});
    EXPECT_EQ(dtm._IsDirty(), S_OK);
    EXPECT_EQ(TakeCalls(), Texts{});

    // Even if the frame refuses to unlock, the DTM regards the lock as returned: the next save
    // makes no calls, and the next lock asks the frame afresh.
    frame.Refuse("IFdtContainer::UnlockDataSet");
    Save();
    EXPECT_EQ(TakeCalls(), (Texts{"OnParameterChanged", "UnlockDataSet", "OnErrorMessage"}));
    Save();
    EXPECT_EQ(TakeCalls(), Texts{});
    EXPECT_TRUE(Lock());
    EXPECT_EQ(TakeCalls(), Texts{"LockDataSet"});
    dtm.GetPersistenceManager().GiveBackLock();
}

TEST_F(DataSet, IsNotPublishedWhileOthersHoldIt) {
    Create();
    Save();
    dtm.first.SetValue(u"changed");
    EXPECT_EQ(dtm._OnLockDataSet(nullptr, nullptr), S_OK);
    TakeProblems();
    dtm.StoreChanges();
    // One problem here, not the three that StoreChanges causes when the frame itself refuses.
    EXPECT_EQ(TakeProblems(), Texts{"DataSet cannot be locked: "});
    EXPECT_EQ(dtm._IsDirty(), S_FALSE);
    // Answers false, and yet the other holder is forgotten: the same StoreChanges succeeds
    // afterwards.
    EXPECT_FALSE(Call(&CDTMBase::_OnUnlockDataSet, _bstr_t(), _bstr_t()).value);
    dtm.StoreChanges();
    EXPECT_EQ(dtm._IsDirty(), S_OK);
}

TEST_F(DataSet, StaysWholeWhenAnObjectCannotBeWritten) {
    Create();
    const std::string before = Save();
    dtm.first.SetValue(u"changed");
    // The first object is written before this one fails. Its new text must not get into the data
    // set alone, so saving still yields the old bytes.
    dtm.second.isBroken = true;
    dtm.StoreChanges();
    EXPECT_EQ(TakeProblems().size(), 1u);
    EXPECT_EQ(Save(), before);
    dtm.second.isBroken = false;
    dtm.StoreChanges();
    EXPECT_NE(Save(), before);
}

// A frame that does not save before the DTM has gone will not save at all.
TEST_F(DataSet, GoesBackToTheFrameWithTheDtm) {
    Create();
    dtm.first.SetValue(u"changed");
    // Stores the changed text without a call of StoreChanges. Since nothing is saved in answer to
    // either request, the loss is reported, and the lock is returned before the DTM declares
    // itself ready.
    EXPECT_TRUE(Call(&CDTMBase::_PrepareToRelease).value);
    EXPECT_EQ(TakeCalls(), (Texts{"LockDataSet", "SaveRequest", "SaveRequest", "OnErrorMessage",
                                  "UnlockDataSet", "OnPreparedToRelease"}));
    EXPECT_FALSE(Lock()) << "nobody would give it back";
    EXPECT_EQ(TakeCalls(), Texts{});
}

TEST_F(DataSet, IsNotLostSilentlyWhenTheDtmGoes) {
    Create();
    dtm.first.SetValue(u"changed");
    frame.Refuse("IFdtContainer::LockDataSet");
    EXPECT_TRUE(Call(&CDTMBase::_PrepareToRelease).value);
    // Without the lock there is nothing to save or to unlock, but the message still has to come
    // before the release.
    EXPECT_EQ(TakeCalls(), (Texts{"LockDataSet", "OnErrorMessage", "OnPreparedToRelease"}));
}

// Frames handle messages while they ask a server or the user about the lock.
class DataSetLockThreads : public DataSet {
protected:
    DataSetLockThreads() {
        Create();
        Save();
        frame.TakeCalls();
    }
    // Begins on another thread of the DTM, and is waited for after the test.
    HANDLE LockElsewhere() {
        return CreateThread(
            [this] {
                const ComScope com;
                // Set ahead of the call that blocks, so it says just that the thread is about to
                // ask.
                isWaiting = true;
                isLocked = dtm.GetPersistenceManager().LockDataSet() == LockAnswer::Granted;
                return 0;
            },
            nullptr);
    }
    std::atomic<bool> isWaiting = false, isLocked = false;
};

TEST_F(DataSetLockThreads, TheFrameIsAskedOnceAndOthersWaitForItsAnswer) {
    HANDLE other = nullptr;
    frame.On("IFdtContainer::LockDataSet", [&](FrameCall&) {
        // Waiting for the answer on the thread that has to give it would never end, so a nested
        // request is refused at once.
        EXPECT_FALSE(Lock()) << "its answer is what the frame is still looking for";
        other = LockElsewhere();
        EXPECT_TRUE(Await([&] { return isWaiting.load(); }));
        // The other thread must still be blocked after 20 ms, for the frame has not answered yet.
        EXPECT_FALSE(Threading::WaitForHandle(other, 20));
    });
    EXPECT_TRUE(Lock());
    EXPECT_TRUE(Threading::WaitForHandle(other, INFINITE));
    CloseHandle(other);
    EXPECT_TRUE(isLocked);
    // Returns the level of this thread. The other one's is still there, so the frame hears nothing
    // before it goes too.
    EXPECT_TRUE(Unlock());
    EXPECT_EQ(TakeCalls(), Texts{"LockDataSet"});

    frame.On("IFdtContainer::UnlockDataSet", [&](FrameCall&) {
        // The lock counts as gone before the frame is told, and a new one cannot be had until the
        // frame has answered.
        EXPECT_FALSE(dtm.GetPersistenceManager().HoldsLock());
        EXPECT_FALSE(Lock());
        EXPECT_TRUE(Unlock());
    });
    dtm.GetPersistenceManager().UnlockDataSet();
    EXPECT_EQ(TakeCalls(), Texts{"UnlockDataSet"});
}

// The frame saves as soon as it is asked to, on its own thread, whichever thread of the DTM asks.
class DataSetThreads : public DataSet {
protected:
    void SaveWhenAsked() {
        // The save clears the dirty flag during the request, so the lock can be returned in the
        // same StoreChanges and no second request follows.
        frame.On("IFdtContainer::SaveRequest", [this](FrameCall&) { saved = Save(); });
    }
    std::string saved;
};

TEST_F(DataSetThreads, SaveFromInsideTheRequest) {
    Create();
    Save();
    SaveWhenAsked();
    const auto store = [this](const OLECHAR* value) {
        dtm.first.SetValue(value);
        dtm.StoreChanges();
    };
    const Texts expected{"LockDataSet", "SaveRequest", "OnParameterChanged", "UnlockDataSet"};
    frame.TakeCalls();
    store(u"here");
    EXPECT_EQ(TakeCalls(), expected);
    EXPECT_NE(saved.find(Text("here")), saved.npos);

    const HANDLE worker = CreateThread(
        [&] {
            const ComScope com;
            store(u"there");
            return 0;
        },
        nullptr);
    // The thread uses locals of this test by reference, so the test must not go on before it has
    // ended.
    EXPECT_TRUE(Threading::WaitForHandle(worker, INFINITE));
    CloseHandle(worker);
    EXPECT_EQ(TakeCalls(), expected);
    EXPECT_NE(saved.find(Text("there")), saved.npos);
}

}  // namespace
