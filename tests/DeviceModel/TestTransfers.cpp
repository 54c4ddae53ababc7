/*
 * Runs uploads and downloads between a simulated device and the offline data set, and checks the
 * values, the progress, the device accesses and the questions to the user. TransferFixture
 * supplies the model and both transfers; a test sets the list of parameters, edits offline values
 * and may hook into device accesses to interfere in the middle of a transfer. Edits rest in a
 * working copy until they are applied, so many checks distinguish between the two buffers. The
 * last test uploads in a second thread while online values are written.
 */
#include <thread>

#include "DeviceModel/SynchroniseService.h"
#include "foundation/Conversions.h"
#include "tests/support/TransferFixture.h"

namespace {

using Calls = std::vector<std::string>;
using Progress = std::vector<std::int32_t>;

class TransferTest : public TransferFixture {
protected:
    // As the project would get it.
    std::string GetOfflineImage() { return GetOfflineImage(persistence.WriteToXML()); }
    // What precedes the offline data is cut off and takes no part in comparisons. Without that
    // element, find returns npos and substr throws.
    static std::string GetOfflineImage(const _bstr_t& stored) {
        const std::string text = stored.ToUtf8();
        return text.substr(text.find("<OfflineData>"));
    }
};

TEST_F(TransferTest, UploadMakesTheOfflineDataSetEqualToTheDevice) {
    std::vector<std::uint32_t> ids;
    for (const std::uint32_t id : model.offline.GetParameterIds()) {
        // Index 0 means that the device has no object for the parameter.
        if (GetObjectIndex(id) != 0 && id != HIDDEN_VALUE && id != RESET_COMMAND)
            ids.push_back(id);
    }
    SetList(upload, ids);
    // The device still has the stored value: the edit must not pass for what was read.
    model.device.SetBytes(GetObjectIndex(POSITION), u"00");
    Edit(model.Offline(POSITION), u"55");
    const _bstr_t stored = persistence.WriteToXML();
    // The hook runs at each device access. It makes an edit in mid-transfer and checks that a
    // project stored at that moment would still get the old data.
    model.device.SetAccessHook([&](std::uint16_t index) {
        if (index == GetObjectIndex(OFFSET))
            Edit(model.Offline(RUNNING_TIME), u"7");
        EXPECT_EQ(GetOfflineImage(), GetOfflineImage(stored)) << "half of the device is no configuration";
    });

    EXPECT_EQ(Upload(), TRANSFER_SUCCEEDED);

    for (const std::uint32_t id : ids)
        EXPECT_EQ(GetBytes(DATA_SET_OFFLINE, id), model.device.GetBytes(GetObjectIndex(id)))
            << std::hex << id;
    // The edit to 55 is gone and the value read from the device shows instead.
    EXPECT_EQ(model.Offline(POSITION).GetEngineeringValue(), u"0");
    EXPECT_EQ(model.Online(TORQUE).GetValueWrapper().GetFloat(), 123.5f) << "it is the device's";
    EXPECT_EQ(model.offline.GetModifiedParameters(), std::vector<std::uint32_t>{RUNNING_TIME});
    EXPECT_EQ(model.Offline(RUNNING_TIME).GetEngineeringValue(), u"7") << "entered meanwhile";
    // The upload is over, but the project still gets the old data until Keep is called. TakeBack
    // then restores that data together with the unapplied 55, while the edit made during the
    // upload stays.
    EXPECT_EQ(GetOfflineImage(), GetOfflineImage(stored));
    upload.Keep();
    EXPECT_NE(GetOfflineImage(), GetOfflineImage(stored));
    upload.TakeBack();
    EXPECT_EQ(GetOfflineImage(), GetOfflineImage(stored));
    EXPECT_EQ(model.Offline(POSITION).GetEngineeringValue(), u"55");
    EXPECT_EQ(model.Offline(RUNNING_TIME).GetEngineeringValue(), u"7");
}

TEST_F(TransferTest, ProgressFollowsTheList) {
    SetList(upload, {POSITION, RUNNING_TIME, STROKES, OFFSET});
    Upload();
    // The first 0 is the start. After each parameter follows the share of those before it, so the
    // four give 0, 25, 50 and 75, and 100 closes the transfer.
    EXPECT_EQ(model.notification.TakeProgress(), (Progress{0, 0, 25, 50, 75, 100}));
    SetList(upload, {});
    EXPECT_EQ(Upload(), TRANSFER_SUCCEEDED);
    EXPECT_EQ(model.notification.TakeProgress(), (Progress{0, 50, 100}));
}

TEST_F(TransferTest, BrokenUploadLeavesTheOfflineDataSetAsItWas) {
    // Returns a function instead of setting the answer at once, since the table is built before
    // the first case runs and each disturbance belongs to its own case.
    const auto answer = [this](DeviceAnswer thirdAnswer) {
        return [this, thirdAnswer] { model.device.SetAnswer(GetObjectIndex(STROKES), thirdAnswer); };
    };
    const auto cancelAtSecond = [this] {
        model.device.SetAccessHook([this](std::uint16_t index) {
            if (index == GetObjectIndex(RUNNING_TIME))
                upload.Cancel();
        });
    };
    // A wrong device is noticed before the first access. With five parameters, a failure at the
    // third leaves 20 as the last progress, reported after the second. A cancel during the second
    // read lets that read finish, prevents the third and still reports 100.
    const struct {
        const char* name;
        std::function<void()> arrange;
        TransferResult result;
        Progress progress;
        std::size_t accesses;
    } cases[] = {
        {"wrong device", [this] { identification.isExpected = false; }, TRANSFER_FAILED, {0, 100}, 0},
        {"refused", answer(ANSWER_REFUSED), TRANSFER_FAILED, {0, 0, 20}, 3},
        {"short", answer(ANSWER_SHORT), TRANSFER_FAILED, {0, 0, 20}, 3},
        {"cancelled", cancelAtSecond, TRANSFER_CANCELLED, {0, 0, 20, 100}, 2},
    };
    SetList(upload, {POSITION, RUNNING_TIME, STROKES, OFFSET, SLOPE});
    // One edit is applied and one is not, so that the value buffer and the working copy differ and
    // each has something to lose.
    Edit(model.Offline(SLOPE), u"7");
    model.offline.ApplyWorkingCopy();
    Edit(model.Offline(POSITION), u"55");
    const CBinaryBuffer values = *model.offline.GetBuffer(VALUE_BUFFER);
    const CBinaryBuffer workingCopy = *model.offline.GetBuffer(WORKING_COPY);

    for (const auto& each : cases) {
        SCOPED_TRACE(each.name);
        each.arrange();
        EXPECT_EQ(Upload(), each.result);
        EXPECT_TRUE(*model.offline.GetBuffer(VALUE_BUFFER) == values);
        EXPECT_TRUE(*model.offline.GetBuffer(WORKING_COPY) == workingCopy);
        EXPECT_EQ(model.notification.TakeProgress(), each.progress);
        EXPECT_EQ(model.device.TakeAccesses().size(), each.accesses);

        // The disturbance is removed, or it would carry over into the next case and the final
        // upload.
        identification.isExpected = true;
        model.device.SetAnswer(GetObjectIndex(STROKES), ANSWER_NORMAL);
        model.device.SetAccessHook({});
    }
    EXPECT_EQ(Upload(), TRANSFER_SUCCEEDED);
    EXPECT_EQ(model.Offline(POSITION).GetEngineeringValue(), u"50");
}

TEST_F(TransferTest, CancelEndsOnlyTheTransferThatItIsMeantFor) {
    SetList(upload, {POSITION});
    upload.Cancel();
    upload.ClearStaleCancel();
    EXPECT_EQ(Upload(), TRANSFER_SUCCEEDED);

    // A cancel given before the start stays pending unless it is cleared. It ends the next
    // transfer and is then used up, so the one after that succeeds.
    upload.Cancel();
    EXPECT_EQ(Upload(), TRANSFER_CANCELLED);
    EXPECT_EQ(Upload(), TRANSFER_SUCCEEDED);
}

TEST_F(TransferTest, DownloadEndsAtTheFirstParameterThatIsNotWritten) {
    SetList(download, {POSITION, RUNNING_TIME, STROKES, OFFSET});
    Edit(model.Offline(RUNNING_TIME), u"258");
    // The writes below carry the applied values: 258 goes out as 0102.
    model.offline.ApplyWorkingCopy();

    model.device.SetAnswer(GetObjectIndex(STROKES), ANSWER_REFUSED);
    EXPECT_EQ(download.PerformDownloadToDevice(), TRANSFER_FAILED);
    // OFFSET comes after the refused parameter and is not written.
    EXPECT_EQ(model.device.TakeAccesses(), (Calls{"write 10 00", "write 11 0102", "write 12 000000"}));
    EXPECT_EQ(model.notification.TakeProgress(), (Progress{0, 0, 25}));

    // The cancel arrives during the first write, which is completed. Unlike a cancelled upload,
    // the download reports no 100.
    model.device.SetAccessHook([this](std::uint16_t) { download.Cancel(); });
    EXPECT_EQ(download.PerformDownloadToDevice(), TRANSFER_CANCELLED);
    EXPECT_EQ(model.device.TakeAccesses().size(), 1u);
    EXPECT_EQ(model.notification.TakeProgress(), (Progress{0, 0}));

    model.device.SetAccessHook({});
    model.device.SetAnswer(GetObjectIndex(STROKES), ANSWER_NORMAL);
    EXPECT_EQ(download.PerformDownloadToDevice(), TRANSFER_SUCCEEDED);
}

TEST_F(TransferTest, DownloadOfAUnitKeepsTheValuesThatFollow) {
    SetList(download, {TORQUE_UNIT, TORQUE});
    Edit(model.Offline(TORQUE), u"1.5");
    model.offline.ApplyWorkingCopy();
    EXPECT_EQ(download.PerformDownloadToDevice(), TRANSFER_SUCCEEDED);
    // 3FC00000 is 1.5 as a single precision number. The unit is written first and must not disturb
    // the torque that waits behind it.
    EXPECT_EQ(model.device.GetBytes(GetObjectIndex(TORQUE)), u"3FC00000");
}

TEST_F(TransferTest, DownloadAsksAboutUnappliedEdits) {
    EXPECT_TRUE(download.PrepareDownload());
    EXPECT_TRUE(container.TakeQuestions().empty());

    Edit(model.Offline(POSITION), u"55");
    // A button that the question does not offer counts as a refusal, just like Cancel.
    for (const _bstr_t button : {u"buttonCancel", u"nobutton"}) {
        container.SetPressedButton(button);
        EXPECT_FALSE(download.PrepareDownload());
        EXPECT_EQ(model.Offline(POSITION).GetEngineeringValue(), u"55");
    }
    const std::string question = container.TakeQuestions().front();
    for (const char* part : {"messageQuestion", "buttonsOkCancel", "buttonCancel"})
        EXPECT_NE(question.find(part), question.npos) << question;

    container.SetPressedButton(u"buttonOk");
    // After consent no unapplied edit is left, and the preparation itself does not touch the
    // device.
    EXPECT_TRUE(download.PrepareDownload());
    EXPECT_FALSE(model.offline.HasUnappliedChanges());
    EXPECT_TRUE(model.device.TakeAccesses().empty());
}

class RecordingSynchronizer : public ISynchronizerCallback {
public:
    // Only the direction is noted and nothing is transferred, so the differences remain for the
    // next round of questions.
    void Synchronize(std::int32_t direction) override { directions.push_back(direction); }
    std::vector<std::int32_t> directions;
};

TEST_F(TransferTest, AsksOnceAboutDifferencesThatATransferWouldRemove) {
    RecordingSynchronizer synchronizer;
    CSynchroniseService service(model.parameters, container, download, upload);
    service.SetSynchronizerCallback(&synchronizer);
    container.SetPressedButton(u"buttonYes");
    // Offline is asked before online, which fixes the order of the directions below. Taking the
    // questions empties them for the next count.
    const auto count = [&] {
        service.AskOfflineSynchronization();
        service.AskOnlineSynchronization();
        return container.TakeQuestions().size();
    };
    for (const std::uint32_t id : {POSITION, RUNNING_TIME, LOCAL_NOTE})
        Edit(model.Offline(id), u"5");
    model.offline.ApplyWorkingCopy();
    EXPECT_EQ(count(), 0u);

    // Several listed parameters differ, but one question covers them.
    SetList(download, {LOCAL_NOTE, POSITION, RUNNING_TIME});
    EXPECT_EQ(count(), 1u);
    SetList(upload, {POSITION});
    EXPECT_EQ(count(), 2u);
    EXPECT_EQ(
        synchronizer.directions,
        (std::vector<std::int32_t>{SYNCHRONIZE_TO_DEVICE, SYNCHRONIZE_TO_DEVICE, SYNCHRONIZE_FROM_DEVICE}));

    // Parameters that are being refreshed are left out. LOCAL_NOTE remains in the download list
    // and raises no question.
    for (const std::uint32_t id : {POSITION, RUNNING_TIME}) {
        model.Offline(id).SetRefreshing(true);
        model.Online(id).SetRefreshing(true);
    }
    EXPECT_EQ(count(), 0u);
}

using TransferThreadsTest = TransferFixture;

TEST_F(TransferThreadsTest, OnlineWritesDuringAnUploadCarryOnlineValues) {
    SetList(upload, {RUNNING_TIME, TORQUE, DESCRIPTION});
    std::atomic<bool> isUploading = true;
    std::jthread worker([&] {
        for (int i = 0; i < 20; ++i)
            EXPECT_EQ(Upload(), TRANSFER_SUCCEEDED);
        isUploading = false;
    });
    Calls written;
    // The value runs from 1 to 100 and starts again, so it fits into one byte and the expected
    // text needs just that byte after three zero bytes.
    for (std::uint32_t value = 1; isUploading; value = value % 100 + 1) {
        model.Online(OPERATING_HOURS).GetValueWrapper().SetUInt32(value);
        model.online.ApplyWorkingCopy();
        model.device.WriteParameter(OPERATING_HOURS, false);
        written.push_back("write 13 000000" + CConversions::to_hex_string(&value, 1).ToUtf8());
    }
    worker.join();

    // The worker has ended, so the record is complete. Without the reads of the uploads, the
    // writes must match in number, order and value.
    Calls received = model.device.TakeAccesses();
    std::erase_if(received, [](const std::string& access) { return access.starts_with("read"); });
    EXPECT_EQ(received, written);
    // OPERATING_HOURS is not in the upload list, so its online values must not reach the offline
    // data set.
    EXPECT_EQ(model.Offline(OPERATING_HOURS).GetValueWrapper().GetUInt32(), 0u);
    EXPECT_EQ(model.Online(RUNNING_TIME).GetValueWrapper().GetUInt32(), 250u);
    EXPECT_EQ(GetBytes(DATA_SET_OFFLINE, RUNNING_TIME), model.device.GetBytes(GetObjectIndex(RUNNING_TIME)));
}

}  // namespace
