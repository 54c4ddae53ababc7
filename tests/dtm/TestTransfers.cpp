/*
 * Takes uploads and downloads from acceptance to their end and checks values, stored data and
 * notices. Accept announces a transfer and holds users off the data set, and Run carries it out;
 * one that is let go without having run is reported as failed. Pages hear of it through the user
 * interfaces and the frame through the Listener, which TakeEnd joins into one list. Storing goes
 * through the persistence manager, whose lock can outlast a transfer.
 */
#include "dtm/Transfers.h"

#include "dtm/ParameterEdits.h"
#include "fdt/DataSetChange.h"
#include "tests/support/FrameFixture.h"
#include "tests/support/TestServices.h"
#include "tests/support/TransferFixture.h"

namespace {

using Values = std::vector<std::uint8_t>;

// Writes down what the frame would hear, in the order of the calls, so that a test can compare it
// as text.
class Listener : public SilentNotification {
public:
    void SignalError(const _bstr_t& text) override { heard.push_back("error: " + text.ToUtf8()); }
    void SignalProgress(const _bstr_t&, std::int32_t percentage, bool show) override {
        // Thrown before anything is noted, so a broken progress call leaves no entry in the list.
        if (isProgressBroken)
            throw _com_error(E_FAIL);
        heard.push_back("progress " + std::to_string(percentage) + (show ? "" : " hidden"));
    }
    void SignalUploadFinished(const _bstr_t& invokeId, bool success) override {
        heard.push_back("upload " + invokeId.ToUtf8() + (success ? " done" : " failed"));
    }
    void SignalDownloadFinished(const _bstr_t& invokeId, bool success) override {
        heard.push_back("download " + invokeId.ToUtf8() + (success ? " done" : " failed"));
    }
    bool isProgressBroken = false;
    Texts heard;
};

class Transfers : public TransferFixture {
protected:
    Transfers() {
        services.upload = &upload;
        services.download = &download;
        SetList(upload, {POSITION, RUNNING_TIME});
        // FIRMWARE is only in the download list, as a parameter that is sent and not taken.
        SetList(download, {POSITION, RUNNING_TIME, FIRMWARE});
        EXPECT_TRUE(dtm.Initialize(nullptr, {}));
        dtm.SetSystemTag(u"SYS");
        dtm.SetContainer(frame.GetContainer());
        dtm.SetDeviceType(CDeviceType(u"<t:DtmDeviceType xmlns:t='x-schema:FDTDataTypesSchema.xml'/>", &dtm));
        dtm.SetState(DTMState::Configured, true);
        // Drops whatever the setup has caused, so that each test begins with empty lists.
        TakeEnd();
    }
    ~Transfers() override {
        dtm.GetPersistenceManager().GiveBackLock();
        dtm.Terminate();
    }

    // The transfer lives only until the end of this statement, so its end has been reported when
    // the function returns. Without an id it is a synchronisation nobody waits for.
    void Transfer(TransferDirection direction, const std::optional<_bstr_t>& invokeId = u"id") {
        transfers.Run(*transfers.Accept(direction, invokeId));
    }
    // What pages and the frame have heard of transfers since the last call.
    Texts TakeEnd() {
        // The pages' notices come first and the frame's after them, whatever their real order was.
        // The expected lists say nothing about the order between the two.
        Texts heard = model.userInterfaces.Take();
        std::erase_if(heard, [](const std::string& notice) { return !notice.starts_with("all 50"); });
        std::ranges::move(std::exchange(listener.heard, {}), std::back_inserter(heard));
        return heard;
    }

    const ComScope com;
    SimulatedFrame frame;
    BareDtm dtm;
    Listener listener;
    TestServices services{model};
    CTransfers transfers{services, dtm.GetPersistenceManager(), dtm, listener, model.userInterfaces};
};

}  // namespace

TEST_F(Transfers, WhatHasPassedIsAlsoTheOnlineValue) {
    // One edit is on a parameter that the upload reads, the other on one outside its list. Both
    // have to survive as edits, although the value beneath the first is replaced.
    Edit(model.Online(RUNNING_TIME), u"42");
    Edit(model.Online(SLOPE), u"43");
    Transfer(TransferDirection::FromDevice);
    EXPECT_EQ(TakeEnd(), (Texts{"all 501 ", "all 503 Success", "upload id done"}));
    EXPECT_EQ(model.Online(POSITION).GetRawValue(), model.Offline(POSITION).GetRawValue());
    // Two untouched values would be equal too; this shows that something has really arrived.
    EXPECT_NE(model.Online(POSITION).GetRawValue(), Values{0});
    EXPECT_EQ(model.Online(RUNNING_TIME).GetRawValue(), model.Offline(RUNNING_TIME).GetRawValue());
    EXPECT_EQ(model.online.GetModifiedParameters(), (std::vector<std::uint32_t>{RUNNING_TIME, SLOPE}));
    EXPECT_EQ(model.Online(RUNNING_TIME).GetEngineeringValue(), u"42");

    Edit(model.Offline(POSITION), u"44");
    // The download sends the offline value, not its working copy, so the edit has to be applied
    // first.
    model.offline.ApplyWorkingCopy();
    Transfer(TransferDirection::ToDevice);
    EXPECT_EQ(TakeEnd(), (Texts{"all 500 ", "all 502 Success", "download id done"}));
    // 44 is 2C in hexadecimal. What the device has taken is now the online value as well.
    EXPECT_EQ(model.device.GetBytes(GetObjectIndex(POSITION)), u"2C");
    EXPECT_EQ(model.Online(POSITION).GetRawValue(), Values{44});
    EXPECT_FALSE(model.Online(FIRMWARE).IsKnown()) << "the device does not take it";
}

// The online values belong to it as well, and for what users apply the same holds.
TEST_F(Transfers, WhatHasPassedIsStoredOrTakenBack) {
    // Fails as soon as it is to be written. Its text, "no memory", comes back in the error the
    // frame hears.
    struct BrokenText : CStringObject {
        _bstr_t WriteToXML() override { throw CBaseException(u"BrokenText", u"no memory", {}); }
    } broken;
    dtm.GetPersistenceManager().RegisterPersistenceObject(persistence);
    _bstr_t stored;
    // Keeps what would be stored at the moment of the request. Comparing it later shows that
    // nothing was changed after the save.
    frame.On("IFdtContainer::SaveRequest", [&](FrameCall&) { stored = persistence.WriteToXML(); });
    // Two different values, so that the second round cannot pass with what the first has stored.
    // 4C is also what the failures below have to return to.
    for (const OLECHAR* inDevice : {u"4B", u"4C"}) {
        model.device.SetBytes(GetObjectIndex(POSITION), inDevice);
        Transfer(TransferDirection::FromDevice);
        EXPECT_EQ(stored, persistence.WriteToXML());
        EXPECT_EQ(dtm.GetDataSetState(), DataSetState::AllDataLoaded);
    }

    // Differs from the state a successful upload leaves, so the check below can tell a restored
    // state from a new one.
    dtm.SetDataSetState(DataSetState::ValidModified);
    TakeEnd();
    // From here on values still pass from the device, but storing them fails, so 32 must not
    // remain in the data set.
    dtm.GetPersistenceManager().RegisterPersistenceObject(broken);
    model.device.SetBytes(GetObjectIndex(POSITION), u"32");
    Transfer(TransferDirection::FromDevice);
    EXPECT_EQ(TakeEnd(), (Texts{"all 501 ", "all 503 Failed", "error: no memory", "progress 100 hidden",
                                "error: Upload parameters failed.", "upload id failed"}));
    EXPECT_EQ(model.Offline(POSITION).GetRawValue(), Values{0x4C});
    EXPECT_EQ(dtm.GetDataSetState(), DataSetState::ValidModified);

    Edit(model.Offline(POSITION), u"44");
    CParameterEdits edits(services, dtm.GetPersistenceManager(), dtm, container);
    // The user's own changes go the same way: the value returns to 4C, and the entry stays a
    // pending edit instead of being lost.
    EXPECT_TRUE(CatchFailure("Transfers", [&] { edits.ApplyOfflineEdits(); }).IsSet());
    EXPECT_EQ(model.Offline(POSITION).GetRawValue(), Values{0x4C});
    EXPECT_EQ(model.offline.GetModifiedParameters(), std::vector<std::uint32_t>{POSITION});
}

TEST_F(Transfers, UsersWaitForAcceptedOnes) {
    // Tries to begin a change as a user would and ends it at once, so the question itself leaves
    // nothing open.
    const auto canChange = [this] {
        return !CatchFailure("Transfers", [this] {
                    CDataSetChange(dtm.GetPersistenceManager(), dtm, CDataSetChange::Origin::User);
                }).IsSet();
    };
    EXPECT_TRUE(canChange());
    std::shared_ptr<CTransfer> transfer = transfers.Accept(TransferDirection::ToDevice, u"id");
    EXPECT_FALSE(canChange());
    // The transfer object still exists here; the cancellation alone has to let users in again.
    transfers.Cancel(u"id");
    EXPECT_TRUE(canChange()) << "it will not begin";
    // The new transfer is accepted before the assignment lets go of the cancelled one, whose end
    // must not lift the new one's hold.
    transfer = transfers.Accept(TransferDirection::ToDevice, u"id");
    EXPECT_FALSE(canChange());
    // Dropping a transfer that never ran has to let users in, too.
    transfer.reset();
    EXPECT_TRUE(canChange());
}

TEST_F(Transfers, EverybodyHearsOfAFailure) {
    const struct {
        TransferDirection direction;
        Texts end;
        std::string finished;
        std::string refusedLock;
    } cases[] = {
        {TransferDirection::FromDevice,
         {"all 501 ", "all 503 Failed", "progress 100 hidden", "error: Upload parameters failed."},
         "upload id failed",
         "error: The stored data are locked by someone else. Nothing was read from the device."},
        {TransferDirection::ToDevice,
         {"all 500 ", "all 502 Error", "progress 100 hidden"},
         "download id failed",
         "error: The stored data are locked by someone else. Nothing was written to the device."},
    };
    for (const auto& each : cases) {
        model.device.SetAnswer(GetObjectIndex(RUNNING_TIME), ANSWER_REFUSED);
        // The empty id leaves out only the last notice; the error and the hidden progress still
        // come.
        Transfer(each.direction, {});
        EXPECT_EQ(TakeEnd(), each.end) << "nobody waits for a synchronisation";
        Texts end = each.end;
        end.push_back(each.finished);
        Transfer(each.direction);
        EXPECT_EQ(TakeEnd(), end);
        // The device answers normally again, so the failures that follow cannot come from it.
        model.device.SetAnswer(GetObjectIndex(RUNNING_TIME), ANSWER_NORMAL);

        // The result is thrown away, so the transfer ends without having run and is reported like
        // one that failed.
        transfers.Accept(each.direction, u"id");
        EXPECT_EQ(TakeEnd(), end) << "the worker has dropped it";

        // A lock still held would not be asked for again, and the refusal below would have no
        // effect.
        dtm.GetPersistenceManager().GiveBackLock();
        frame.Refuse("IFdtContainer::LockDataSet");
        // After the two notices of the pages, so the reason is the first thing the frame hears.
        end.insert(end.begin() + 2, each.refusedLock);
        Transfer(each.direction);
        EXPECT_EQ(TakeEnd(), end);
        // Lets the frame grant the lock again; otherwise the second direction would fail for the
        // wrong reason.
        frame.On("IFdtContainer::LockDataSet", [](FrameCall&) {});
    }
}

TEST_F(Transfers, AreCancelledByTheirOwnId) {
    const auto first = transfers.Accept(TransferDirection::FromDevice, u"first");
    const auto second = transfers.Accept(TransferDirection::FromDevice, u"second");
    TakeEnd();
    transfers.Cancel(u"second");
    // Already cancelled, so running it must not touch the device. There is no "upload second
    // failed" either, as the frame itself has cancelled it.
    transfers.Run(*second);
    EXPECT_EQ(model.device.TakeAccesses(), Texts{});
    EXPECT_EQ(TakeEnd(), (Texts{"all 503 Canceled", "all 503 Canceled", "progress 100 hidden"}));

    // Cancels in the middle of the first access. That access is completed, but no second one
    // follows, although the list has two parameters.
    model.device.SetAccessHook([&](std::uint16_t) { transfers.Cancel(u"first"); });
    transfers.Run(*first);
    EXPECT_EQ(model.device.TakeAccesses().size(), 1u);
    EXPECT_EQ(TakeEnd(), (Texts{"all 503 Canceled", "all 503 Canceled", "progress 100 hidden"}));

    model.device.SetAccessHook({});
    // Ids of finished transfers and an empty one find nothing to cancel, and the upload below
    // shows that nothing is kept for later transfers.
    transfers.Cancel(u"first");
    transfers.Cancel(u"second");
    transfers.Cancel(u"");
    EXPECT_EQ(TakeEnd(), Texts{}) << "over";
    Transfer(TransferDirection::FromDevice);
    EXPECT_EQ(TakeEnd(), (Texts{"all 501 ", "all 503 Success", "upload id done"}));
}

// The end of the connection cancels the upload itself. The frame has not, and waits for its end.
TEST_F(Transfers, AnUploadThatIsBrokenOffHasFailed) {
    // Stops the upload service directly instead of going through the transfers, hence "Failed"
    // instead of "Canceled" and a final notice to the frame.
    model.device.SetAccessHook([&](std::uint16_t) { upload.Cancel(); });
    Transfer(TransferDirection::FromDevice);
    EXPECT_EQ(TakeEnd(), (Texts{"all 501 ", "all 503 Failed", "progress 100 hidden",
                                "error: Upload parameters failed.", "upload id failed"}));
}

TEST_F(Transfers, TheEndIsReportedWhateverFailsBefore) {
    transfers.Accept(TransferDirection::ToDevice, u"id");
    TakeEnd();
    listener.isProgressBroken = true;
    // The end is reported while the dropped transfer is being released, where an exception that
    // got out would end the program. The hidden progress is missing, but the final notice still
    // comes.
    transfers.Accept(TransferDirection::ToDevice, u"id");
    EXPECT_EQ(TakeEnd(), (Texts{"all 500 ", "all 502 Error", "download id failed"}));
}
