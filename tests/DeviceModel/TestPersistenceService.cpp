#include "DeviceModel/PersistenceService.h"

#include <regex>

#include "foundation/CatchLadder.h"
#include "foundation/LanguageSupport.h"
#include "tests/support/TransferFixture.h"

namespace {

struct StoredText : IPersistence {
    void ReadFromXML(const _bstr_t& text) override { value = text; }
    _bstr_t WriteToXML() override { return value; }
    bool IsModified() override { return false; }
    void ResetModified() override {}

    _bstr_t value;
};

class PersistenceTest : public TransferFixture {
protected:
    static std::vector<_bstr_t> GetTexts(TestDeviceModel& source) {
        std::vector<_bstr_t> texts;
        for (CVirtualMemory* const dataSet : {&source.offline, &source.online}) {
            for (const std::uint32_t id : dataSet->GetReadableParameters())
                texts.push_back(dataSet->GetPrimitiveParameter(id).GetEngineeringValue());
        }
        return texts;
    }

    // What the user is told.
    static _bstr_t GetError(const std::function<void()>& body) {
        return CatchFailure("PersistenceTest", body).GetMessage();
    }

    CPersistenceService persistence{model.parameters};
};

TEST_F(PersistenceTest, StoredValuesReturnInAnotherModel) {
    const std::vector<std::uint32_t> ids{POSITION, TORQUE, TORQUE_UNIT, DESCRIPTION, LAST_SERVICE};
    SetList(upload, ids);
    ASSERT_EQ(Upload(), TRANSFER_SUCCEEDED);
    model.device.ReadParameter(SERIAL_NUMBER);
    const _bstr_t stored = persistence.WriteToXML();

    TestDeviceModel second;
    Edit(second.Offline(POSITION), u"7");
    CPersistenceService reader(second.parameters);
    reader.ReadFromXML(stored);
    EXPECT_EQ(GetTexts(second), GetTexts(model));
    EXPECT_NE(GetTexts(second), GetTexts(*std::make_unique<TestDeviceModel>()));
    EXPECT_EQ(reader.WriteToXML(), stored);
    EXPECT_FALSE(reader.IsModified());
    for (CVirtualMemory* const dataSet : {&second.offline, &second.online})
        EXPECT_TRUE(dataSet->GetModifiedParameters().empty());
}

class PositionCopier : public CUpdaterBase {
public:
    using CUpdaterBase::CUpdaterBase;
    void Update() override {
        const std::uint8_t position = m_memory.GetPrimitiveParameter(POSITION).GetValueWrapper().GetUInt8();
        m_memory.GetPrimitiveParameter(RUNNING_TIME).GetValueWrapper().SetUInt16(position);
    }
};

TEST_F(PersistenceTest, ValuesDerivedFromStoredOnesAreNoEdits) {
    Edit(model.Online(POSITION), u"7");
    model.online.ApplyWorkingCopy();
    const _bstr_t stored = persistence.WriteToXML();
    model.Online(POSITION).AddUpdater(std::make_unique<PositionCopier>(model.online, nullptr));
    persistence.ReadFromXML(stored);
    EXPECT_EQ(GetBytes(DATA_SET_ONLINE, RUNNING_TIME), u"0007");
    EXPECT_TRUE(model.online.GetModifiedParameters().empty());
}

TEST_F(PersistenceTest, DataThatDoNotFitChangeNothing) {
    Edit(model.Offline(POSITION), u"7");
    Edit(model.Online(POSITION), u"8");
    model.offline.ApplyWorkingCopy();
    const std::string good = persistence.WriteToXML().ToUtf8();
    Edit(model.Offline(POSITION), u"9");
    model.online.DiscardWorkingCopy();
    const std::vector<_bstr_t> texts = GetTexts(model);

    const OLECHAR* const loadingError = u"PERSISTENCE_SERVICE_ERROR_LOADING_DATA";
    const struct {
        const char* part;
        const char* replacement;
        const OLECHAR* error;
    } cases[] = {
        {"version=\"1\"", "version=\"2\"", u"PERSISTENCE_SERVICE_ERROR_DATA_VERSION_MISMATCH"},
        {"version=\"1\"", "", loadingError},
        {"<OfflineData>07", "<OfflineData>", loadingError},
        {"<OfflineData>07", "<OfflineData>0", loadingError},
        {"<OfflineData>07", "<OfflineData>XY", loadingError},
        {"OfflineData", "Other", loadingError},
        {"OnlineData>", "Other>", loadingError},
        {"<DeviceModel", "", loadingError},
    };
    for (const auto& each : cases) {
        const std::string text = std::regex_replace(good, std::regex(each.part), each.replacement);
        ASSERT_NE(text, good) << each.part;
        EXPECT_EQ(GetError([&] { persistence.ReadFromXML(_bstr_t::FromUtf8(text)); }), Translate(each.error))
            << each.replacement;
        EXPECT_EQ(GetTexts(model), texts) << each.replacement;
    }
    EXPECT_NO_THROW(persistence.ReadFromXML({}));
    EXPECT_EQ(GetTexts(model), texts);
}

TEST_F(PersistenceTest, EditsCountOnceTheyAreApplied) {
    const _bstr_t before = persistence.WriteToXML();
    const auto edit = [this] {
        _bstr_t error;
        Edit(model.Offline(POSITION), u"42");
        Edit(model.Offline(DESCRIPTION), u"INLET");
        EXPECT_FALSE(model.Offline(POSITION).SetFromEngineeringValue(u"101", error));
        EXPECT_FALSE(error.empty());
    };
    edit();
    EXPECT_EQ(persistence.WriteToXML(), before);
    model.offline.DiscardWorkingCopy();
    EXPECT_EQ(model.Offline(POSITION).GetEngineeringValue(), u"0");

    edit();
    EXPECT_FALSE(persistence.IsModified());
    EXPECT_EQ(GetBytes(DATA_SET_OFFLINE, POSITION), u"00");
    EXPECT_TRUE(model.offline.ApplyWorkingCopy());
    EXPECT_TRUE(persistence.IsModified());
    EXPECT_EQ(GetBytes(DATA_SET_OFFLINE, POSITION), u"2A");
    EXPECT_NE(persistence.WriteToXML(), before);
}

TEST_F(PersistenceTest, KeepsTheTextsOfOtherObjects) {
    StoredText first;
    StoredText second;
    first.value = u"<a b='\"'/>";
    // The name is that of an attribute elsewhere in the document.
    persistence.RegisterAdditionalData(first, u"version");
    persistence.RegisterAdditionalData(second, u"version");
    EXPECT_EQ(persistence.GetAdditionalData(u"version"), &first);
    EXPECT_EQ(persistence.GetAdditionalData(u"other"), nullptr);
    const _bstr_t stored = persistence.WriteToXML();
    first.value = {};
    persistence.ReadFromXML(stored);
    EXPECT_EQ(first.value, u"<a b='\"'/>");

    persistence.RegisterAdditionalData(second, u"no name");
    EXPECT_EQ(GetError([&] { persistence.WriteToXML(); }),
              Translate(u"PERSISTENCE_SERVICE_ERROR_SAVING_DATA"));
}

}  // namespace
