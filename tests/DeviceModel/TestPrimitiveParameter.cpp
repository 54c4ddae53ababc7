/*
 * Checks how parameters in a virtual memory react to received values, edits, units, edit actions
 * and index lookups. The fixture creates them through a factory bound to the memory of
 * ParameterTest, and the tests watch them from outside, through notices, counts of updater runs,
 * recorded method calls and returned texts. Taking the notices also empties them, so the order of
 * the checks within a test matters.
 */
#include "DeviceModel/HARTIndexArray.h"
#include "DeviceModel/IOperations.h"
#include "tests/support/CapturedLog.h"
#include "tests/support/ExpectError.h"
#include "tests/support/ParameterTest.h"

namespace {

using Notices = std::vector<std::string>;

class CountingUpdater : public CUpdaterBase {
public:
    // The parameter takes ownership of the updater, so the count stays with the test and is only
    // referred to here. It must outlive the last update.
    CountingUpdater(IVirtualMemory& memory, int& runs) : CUpdaterBase(memory, nullptr), m_runs(runs) {}
    void Update() override { ++m_runs; }

private:
    int& m_runs;
};

// Method 1 succeeds, 2 answers false and 3 fails.
class SimulatedOperations : public IOperations {
public:
    bool StartMethod(std::int32_t id, const _bstr_t& context) override {
        // The call is recorded before the outcome is chosen, so a method that throws appears in
        // m_calls too.
        m_calls.push_back(std::to_string(id) + " " + context.ToUtf8());
        if (id == 3)
            throw std::runtime_error("broken");
        return id == 1;
    }
    bool StartMethodByName(const _bstr_t&, const _bstr_t&) override { return false; }
    bool CancelMethod() override { return false; }
    bool CanCancelMethod() override { return false; }
    bool OnMethodResponse(const _bstr_t&) override { return false; }
    IMethod* GetMethod(std::int32_t) override { return nullptr; }
    IMethod* GetMethodByName(const _bstr_t&) override { return nullptr; }
    bool IsMethodRunning() override { return false; }

    std::vector<std::string> m_calls;
};

class PrimitiveParameter : public ParameterTest {
protected:
    CNumericParameter& Create(std::uint32_t id, std::int32_t type = TYPE_UINT8) {
        return *m_factory.CreateNumericParameter(id, {}, type);
    }

    CParameterFactory m_factory{memory, nullptr};
};

TEST_F(PrimitiveParameter, ReceivedValuesRunUpdatersWhenTheyAreNews) {
    CNumericParameter& parameter = Create(1);
    int runs = 0;
    const auto receive = [&](std::uint8_t value) {
        parameter.SetRawValue({&value, 1});
        EXPECT_TRUE(parameter.IsKnown());
    };
    EXPECT_FALSE(parameter.IsKnown());
    receive(5);
    EXPECT_EQ(TakeNotices(), Notices());
    parameter.AddUpdater(std::make_unique<CountingUpdater>(memory, runs));
    // The same byte is already stored and known, so it is no news and the updater stays idle.
    receive(5);
    EXPECT_EQ(runs, 0);
    // Round 1 forgets this parameter alone, round 2 the values of the whole memory. Afterwards the
    // same 5 counts as news, because the value was unknown, and the updater runs once per round.
    // The forgetting raises a notice, the arrival does not.
    for (const int round : {1, 2}) {
        round == 1 ? parameter.Forget() : memory.ForgetValues();
        EXPECT_FALSE(parameter.IsKnown());
        EXPECT_EQ(TakeNotices(), Notices{"Page 100 1"});
        receive(5);
        EXPECT_EQ(runs, round);
        EXPECT_EQ(TakeNotices(), Notices());
    }
    // 6 replaces a known 5, which runs the updater a third time and raises a notice as well.
    receive(6);
    EXPECT_EQ(runs, 3);
    EXPECT_EQ(TakeNotices(), Notices{"Page 2100 1"});
    EXPECT_THROW(parameter.SetRawValue({}), std::exception);
    EXPECT_EQ(parameter.GetValueWrapper().GetUInt8(), 6);
}

TEST_F(PrimitiveParameter, UnitComesFromTheKeyOrAnotherParameter) {
    CNumericParameter& torque = Create(1);
    CEnumParameter& unit = *m_factory.CreateEnumParameter(2, {}, TYPE_ENUM8);
    unit.SetEntries({{1, u"NEWTON_METRES", {}}});
    unit.AddRelatedParameter(torque);
    EXPECT_EQ(torque.GetUnitText(), u"");

    torque.SetUnitParameter(&unit);
    EXPECT_EQ(torque.GetUnitText(), u"") << "no entry has the value 0";
    // The torque has to be known first, or the check below that it was forgotten would prove
    // nothing. Entering another unit makes the related parameter unknown.
    memory.StoreRawValue(1, std::vector<std::uint8_t>{0});
    EnterText(unit, u"1", nullptr);
    EXPECT_EQ(torque.GetUnitText(), Translate(u"NEWTON_METRES"));
    EXPECT_FALSE(torque.IsKnown());

    // A numeric parameter has no entries to look up, so its value itself becomes the unit text.
    torque.SetUnitParameter(&Create(3));
    EXPECT_EQ(torque.GetUnitText(), u"0");
    // The key decides the text although a unit parameter was set before.
    torque.SetUnit(u"PERCENT");
    EXPECT_EQ(torque.GetUnitText(), Translate(u"PERCENT"));
}

TEST_F(PrimitiveParameter, EveryPostEditActionRunsWhateverTheOthersDo) {
    CNumericParameter& parameter = Create(1);
    SimulatedOperations operations;
    EXPECT_TRUE(parameter.ExecutePreEditAction());
    EXPECT_TRUE(parameter.ExecutePostEditAction());
    // Method 0 is passed over without a call. The exception from 3 and the false from 2 do not
    // stop the actions behind them, yet the overall answer is false.
    for (const std::int32_t method : {3, 0, 2, 1})
        parameter.AddPostEditAction(method, &operations);

    const CapturedLog log;
    EXPECT_FALSE(parameter.ExecutePostEditAction());
    EXPECT_EQ(operations.m_calls, (Notices{"3 Page", "2 Page", "1 Page"}));
    EXPECT_EQ(log.Records().size(), 1u);
    parameter.SetPreEditAction(3, &operations);
    EXPECT_FALSE(parameter.ExecutePreEditAction());
    // Setting replaces the earlier action: if 3 were still run, the answer would stay false.
    parameter.SetPreEditAction(1, &operations);
    EXPECT_TRUE(parameter.ExecutePreEditAction());
}

TEST_F(PrimitiveParameter, IndexesLeadThroughArraysAndCollections) {
    CNumericParameter& index = Create(1, TYPE_INT8);
    CNumericParameter& target = Create(2);
    auto array = std::make_unique<CHARTIndexArray>(memory, 3, u"");
    auto collection = std::make_unique<CStandardCollectionParameter>(memory, 4, u"");
    array->AddElement({.index = 0, .parameterId = 2, .next = {7, false}});
    // Index 0 is taken twice, and the element added first wins.
    array->AddElement({.index = 0, .parameterId = 1});
    // With true, the 1 in next is the id of the parameter that holds the next index. A 5 in
    // parameter 1 leads to member 5 of the collection, and from there to parameter 2.
    array->AddElement({.index = 1, .parameterId = 4, .kind = KIND_COLLECTION, .next = {1, true}});
    collection->AddMember(5, {.parameterId = 2});
    // The references are taken before the moves, which leave array and collection null.
    const CHARTIndexArray& start = *array;
    const CStandardCollectionParameter& nested = *collection;
    memory.AddParameter(std::move(array));
    memory.AddParameter(std::move(collection));

    EXPECT_EQ(&start.GetParameterAtIndex(0), &target);
    index.GetValueWrapper().SetInt8(5);
    EXPECT_EQ(&start.GetParameterAtIndex(1), &target);
    // -1 stops at the collection itself instead of entering it, so the index needs a signed type.
    index.GetValueWrapper().SetInt8(-1);
    EXPECT_EQ(&start.GetParameterAtIndex(1), &nested);
    index.GetValueWrapper().SetInt8(6);
    EXPECT_THROW(start.GetParameterAtIndex(1), std::exception);
    EXPECT_ERROR(start.GetParameterAtIndex(2), ERROR_NOT_SPECIFIED, u"");
}

}  // namespace
