// The data set of a DTM on its way into the project of an engineering tool and back.
#include <algorithm>

#include "foundation/GIT.h"
#include "foundation/Threading.h"
#include "tests/support/FaultyStream.h"
#include "tests/support/InstalledDtm.h"
#include "tests/support/StoredBytes.h"

namespace {

using Texts = std::vector<std::string>;

// Save turns a DTM into bytes and Open makes a new object out of them, so a test can compare what
// two objects in a row hold. The frame records the calls on its container, which show when the
// data set is locked, saved and unlocked.
class DtmDataSet : public InstalledDtm {
protected:
    static std::string Save(const ComPtr<IDtm>& dtm) {
        const ComPtr<IStream> stream = CreateStreamWith("");
        // The true asks the DTM to clear its changed state, so a successful Save also counts as
        // the project's own.
        EXPECT_EQ(S_OK, dtm.Query<IPersistStreamInit>()->Save(stream.Get(), true));
        return ReadWholeStream(stream);
    }
    ComPtr<IDtm> Open(const std::string& bytes) {
        ComPtr<IDtm> dtm = Create();
        EXPECT_EQ(S_OK, dtm.Query<IPersistStreamInit>()->Load(CreateStreamWith(bytes).Get()));
        // S_FALSE means unchanged. It is asked right after Load, before Environment and Configure
        // can have any influence.
        EXPECT_EQ(S_FALSE, dtm.Query<IPersistStreamInit>()->IsDirty());
        EXPECT_TRUE(Ask(*dtm, &IDtm::Environment, _bstr_t(u"SYS"), frame.GetContainer()).value);
        EXPECT_TRUE(Configure(dtm, u"operator"));
        return dtm;
    }
    // Only the data set's own traffic.
    Texts TakeCalls() {
        Texts calls = frame.TakeCalls();
        std::erase_if(calls, [](const std::string& call) { return !call.starts_with("IFdtContainer::"); });
        return calls;
    }
};

using DtmDataSetThreads = DtmDataSet;

}  // namespace

TEST_F(DtmDataSet, KeepsATagForTheNextObject) {
    ComPtr<IDtm> dtm = CreateConfigured();
    // Contains the characters that XML has to escape, so a tag that is escaped twice or not at all
    // does not come back equal.
    const _bstr_t tag = u"{P-101} <&'\">";
    EXPECT_TRUE(SetTag(dtm, tag));
    EXPECT_EQ(tag, GetTag(dtm));
    const std::string stored = Save(dtm);
    const _bstr_t parameters = GetParameters(dtm)->xml();
    Release(dtm);

    dtm = Open(stored);
    EXPECT_EQ(parameters, GetParameters(dtm)->xml());
    // The bytes have to be identical, so nothing that differs from one object to the next may
    // enter the stream.
    EXPECT_EQ(stored, Save(dtm));
    Release(dtm);
}

TEST_F(DtmDataSet, IsNotChangedByObservers) {
    ComPtr<IDtm> dtm = CreateInFrame();
    EXPECT_TRUE(Ask(*dtm, &IDtm::InitNew, GetDeviceType(dtm)).value);
    EXPECT_TRUE(Configure(dtm, u"observer"));
    const _bstr_t before = GetTag(dtm);
    EXPECT_FALSE(SetTag(dtm, u"P-101"));
    EXPECT_EQ(before, GetTag(dtm));
    Release(dtm);
}

TEST_F(DtmDataSet, IsOpenedAsEveryEarlierVersionStoredIt) {
    const std::string deviceType = Text(
        "<fdt:DtmDeviceType xmlns:fdt='x-schema:FDTDataTypesSchema.xml'>"
        "<fdt:VersionInformation name='Valve Actuator FF H1'/></fdt:DtmDeviceType>");
    const std::string tag = Text("P-101");
    // The oldest form has no header and begins with the device type at once. The later ones have a
    // header whose first number rises from 1 to 4, and they put none, one, two and three numbers
    // before the tag.
    const std::string versions[] = {
        deviceType + tag + Text("") + Text(""),
        DataSetHeader(1, 1) + deviceType + tag,
        DataSetHeader(2, 1) + deviceType + Number(1) + tag,
        DataSetHeader(3, 1) + deviceType + Number(1) + Number(1) + tag,
        DataSetHeader(4, 1) + deviceType + Number(1) + Number(1) + Number(0) + tag,
    };
    for (const std::string& version : versions) {
        ComPtr<IDtm> dtm = Open(version);
        EXPECT_EQ(u"P-101", GetTag(dtm));
        Release(dtm);
    }
}

TEST_F(DtmDataSet, StaysLockedWhenTheDiskIsFull) {
    ComPtr<IDtm> dtm = CreateConfigured();
    // Settles what the creation left unsaved, so that the calls taken later belong to the change
    // of the tag alone.
    Save(dtm);
    TakeCalls();
    EXPECT_TRUE(SetTag(dtm, u"P-101"));
    const ComPtr<IStream> fullDisk = CreateFaultyStream(CreateStreamWith(""), {}, {100, S_OK});
    EXPECT_EQ(E_FAIL, dtm.Query<IPersistStreamInit>()->Save(fullDisk.Get(), true));
    // A failed Save must leave the DTM changed and the lock held, even though it was asked to
    // clear the state. The next Save that succeeds gives the lock back, exactly once.
    EXPECT_EQ(S_OK, dtm.Query<IPersistStreamInit>()->IsDirty());
    EXPECT_EQ(0, std::ranges::count(TakeCalls(), "IFdtContainer::UnlockDataSet(SYS)"));
    Save(dtm);
    EXPECT_EQ(Texts{"IFdtContainer::UnlockDataSet(SYS)"}, TakeCalls());
    Release(dtm);
}

// The change may also come from another thread of the tool.
TEST_F(DtmDataSetThreads, SaveFromInsideTheRequest) {
    ComPtr<IDtm> dtm = CreateConfigured();
    Save(dtm);
    std::string tag;
    std::string saved;
    frame.On("IFdtContainer::SaveRequest", [&](FrameCall&) { saved = Save(dtm); });
    // Looks at the saved bytes at the moment of unlocking. As change() empties them first, a lock
    // that goes back before the save finds no tag and fails here.
    frame.On("IFdtContainer::UnlockDataSet",
             [&](FrameCall&) { EXPECT_NE(saved.npos, saved.find(Text(tag))); });
    // The DTM is a parameter because the worker has to use the pointer that it got from the table,
    // not the one of the test's thread.
    const auto change = [&](const ComPtr<IDtm>& changed, const std::string& newTag) {
        tag = newTag;
        saved.clear();
        TakeCalls();
        EXPECT_TRUE(SetTag(changed, _bstr_t::FromUtf8(tag)));
        EXPECT_EQ((Texts{"IFdtContainer::LockDataSet(SYS)", "IFdtContainer::SaveRequest(SYS)",
                         "IFdtContainer::UnlockDataSet(SYS)"}),
                  TakeCalls());
    };
    change(dtm, "P-101");

    const DWORD cookie = GetGIT().RegisterInterface(dtm.Get(), IDtm::iid);
    const HANDLE worker = CreateThread(
        [&] {
            // Declared first so that COM is left last, after the temporary pointer from the table
            // has been released.
            const ComScope com;
            change(GetGIT().GetInterfaceFromGlobal<IDtm>(cookie), "P-102");
            return 0;
        },
        nullptr);
    EXPECT_TRUE(Threading::WaitForHandle(worker, INFINITE));
    CloseHandle(worker);
    GetGIT().RevokeInterface(cookie);
    Release(dtm);
}
