/*
 * Checks how a data set keeps received values apart from the user's edits, and how several data
 * sets are held together. Small one-byte parameters are added to a memory, values arrive through
 * Receive as if from a device, and edits go through the value wrapper. The buffers are then
 * compared as hex text, two digits a parameter in the order of adding. CreateWorkingCopy is the
 * turning point: edits are kept apart and pages are notified from then on. Updaters and a
 * recording sink show which reactions a change sets off.
 */
#include <gtest/gtest.h>

#include <thread>

#include "DeviceModel/NumericParameter.h"
#include "DeviceModel/Parameters.h"
#include "DeviceModel/VirtualMemory.h"
#include "tests/support/CapturedLog.h"
#include "tests/support/TestDeviceModel.h"

namespace {

// Writes another parameter whenever its own one changes.
class CopyUpdater : public CUpdaterBase {
public:
    CopyUpdater(IVirtualMemory& memory, std::uint32_t source, std::uint32_t target)
        : CUpdaterBase(memory, nullptr), m_source(source), m_target(target) {}
    void Update() override {
        m_memory.GetPrimitiveParameter(m_target).GetValueWrapper().SetUInt8(
            m_memory.GetPrimitiveParameter(m_source).GetValueWrapper().GetUInt8());
    }

private:
    const std::uint32_t m_source;
    const std::uint32_t m_target;
};

// Tells whether the memory's lock is free while an updater runs. The attempt is made on a second
// thread because a lock already held by the calling thread could not be judged from that thread.
class LockUpdater : public CUpdaterBase {
public:
    LockUpdater(IVirtualMemory& memory, bool& isFree) : CUpdaterBase(memory, nullptr), m_isFree(isFree) {}
    void Update() override {
        // Joining before the return makes sure that the result is written before the test reads
        // it, and that the references are still valid.
        std::thread([this] {
            m_isFree = m_memory.GetLock().try_lock();
            if (m_isFree)
                m_memory.GetLock().unlock();
        }).join();
    }

private:
    bool& m_isFree;
};

using Notices = std::vector<std::string>;
using Ids = std::vector<std::uint32_t>;

class VirtualMemory : public testing::Test {
protected:
    VirtualMemory() {
        // The memory is given a plain pointer, so the recorder is declared before it and outlives
        // it.
        m_memory.SetNotificationSink(&m_notices);
        m_memory.AddUserInterfaceName(u"Page");
    }

    CUInt8Parameter& Add(std::uint32_t id) { return Add(m_memory, id); }
    static CUInt8Parameter& Add(IVirtualMemory& memory, std::uint32_t id) {
        auto parameter = std::make_unique<CUInt8Parameter>(memory, id, _bstr_t());
        // Taken before the pointer is moved away. The parameter stays at its place on the heap, so
        // the reference is good for as long as the memory keeps it.
        CUInt8Parameter& result = *parameter;
        memory.AddParameter(std::move(parameter));
        return result;
    }
    CValueWrapper& Value(std::uint32_t id) { return m_memory.GetPrimitiveParameter(id).GetValueWrapper(); }
    // Stands for a value from the device, in contrast to an edit through Value().
    void Receive(std::uint32_t id, std::uint8_t value) { m_memory.StoreRawValue(id, {&value, 1}); }
    _bstr_t Values(BufferKind which) { return m_memory.GetBuffer(which)->ToHexText(); }

    CCommonServices m_services;
    RecordingUserInterfaces m_notices;
    CVirtualMemory m_memory{m_services, u"OnlineParameters", true};
};

// Takes two edits through all their ways out: a single copy to the values, a discard and an apply.
// The ids are added as 9, 5, 7, so in each hex text the first byte is 9, the second 5 and the
// third 7, whereas lists of modified parameters come sorted by id.
TEST_F(VirtualMemory, EditsStayInTheWorkingCopyUntilApplied) {
    for (const std::uint32_t id : {9, 5, 7})
        Add(id);
    Value(5).SetUInt8(1);
    // There is no working copy yet, so there is nothing to discard or apply, and both say so by
    // returning false.
    EXPECT_FALSE(m_memory.DiscardWorkingCopy());
    EXPECT_FALSE(m_memory.ApplyWorkingCopy());
    m_memory.CreateWorkingCopy();
    EXPECT_FALSE(m_memory.HasUnappliedChanges());

    Value(9).SetUInt8(0x11);
    Value(7).SetUInt8(0x22);
    // Parameter 5 was not edited, so the received 3 shows up in both buffers: 000300 and 110322.
    Receive(5, 3);
    EXPECT_EQ(Values(VALUE_BUFFER), u"000300");
    EXPECT_EQ(Values(WORKING_COPY), u"110322");
    EXPECT_EQ(m_memory.GetModifiedParameters(), (Ids{7, 9}));
    // Parameter 7 was edited, so the received 8 reaches the values while the working copy keeps
    // 22.
    Receive(7, 8);
    EXPECT_EQ(Values(VALUE_BUFFER), u"000308");
    EXPECT_EQ(Values(WORKING_COPY), u"110322") << "the edit may be about to be written";

    // This settles the edit of 7 alone. The discard that follows takes back 9 and leaves the 22 in
    // place, which gives 000322.
    Value(7).CopyWorkingCopyToValues();
    EXPECT_EQ(m_memory.GetModifiedParameters(), (Ids{9}));
    EXPECT_TRUE(m_memory.DiscardWorkingCopy());
    EXPECT_EQ(Values(WORKING_COPY), u"000322");
    EXPECT_FALSE(m_memory.IsModified());

    Value(9).SetUInt8(4);
    EXPECT_TRUE(m_memory.ApplyWorkingCopy());
    // The second call finds no difference and returns false, yet the data set still counts as
    // modified by the first.
    EXPECT_FALSE(m_memory.ApplyWorkingCopy());
    EXPECT_TRUE(m_memory.IsModified());
    EXPECT_EQ(Values(VALUE_BUFFER), u"040322");
}

TEST_F(VirtualMemory, AppliesSingleEdits) {
    for (const std::uint32_t id : {5, 7, 9})
        Add(id);
    m_memory.CreateWorkingCopy();
    for (const std::uint32_t id : {5, 7, 9})
        Value(id).SetUInt8(0x11);

    const Ids applied{5, 7};
    EXPECT_TRUE(m_memory.ApplyParameters(applied));
    // Both edits are already in the values, so a repeat changes nothing and returns false.
    // Parameter 9 was not named and stays pending.
    EXPECT_FALSE(m_memory.ApplyParameters(applied));
    EXPECT_TRUE(m_memory.IsModified());
    EXPECT_EQ(Values(VALUE_BUFFER), u"111100");
    EXPECT_EQ(m_memory.GetModifiedParameters(), (Ids{9}));
}

// A notice is recorded as the page, a number for the kind of change and the id of the parameter.
// Here 110 follows a new label and 100 a received value.
TEST_F(VirtualMemory, TellsPagesWhatChanged) {
    CUInt8Parameter& unit = Add(5);
    CUInt8Parameter& level = Add(7);
    unit.AddRelatedParameter(level);
    m_memory.AddUserInterfaceName(u"Other");
    // Page hears of every parameter and Other of 7 alone, so the filter is visible in each list of
    // notices.
    m_memory.SetNotificationFilter(
        [](std::uint32_t id, const _bstr_t& page) { return id == 7 || page == u"Page"; });

    level.SetLabel(u"LEVEL");
    EXPECT_EQ(m_notices.Take(), Notices{}) << "the data set is still being filled";
    m_memory.CreateWorkingCopy();
    // Setting the label it already has is no change and must stay silent.
    level.SetLabel(u"LEVEL");
    EXPECT_EQ(m_notices.Take(), Notices{});
    level.SetLabel(u"HEIGHT");
    EXPECT_EQ(m_notices.Take(), (Notices{"Page 110 7", "Other 110 7"}));

    // The value is the same as before: the parameter itself is reported, but its related one is
    // not.
    Receive(5, 0);
    EXPECT_EQ(m_notices.Take(), (Notices{"Page 100 5"}));
    Receive(5, 1);
    const Notices changed = m_notices.Take();
    // With a real change the related parameter 7 is reported too, once for each page. Counting
    // leaves the order of the notices open but catches doubled ones.
    EXPECT_EQ(std::count(changed.begin(), changed.end(), "Page 100 7"), 1);
    EXPECT_EQ(std::count(changed.begin(), changed.end(), "Other 100 7"), 1);
}

// The updaters form a chain, 9 to 5 and 5 to 7, so an edit of 9 has to travel two steps.
TEST_F(VirtualMemory, UpdatersFollowEditsAndDiscards) {
    CUInt8Parameter& limit = Add(9);
    limit.SetMutual(true);
    Add(5).AddUpdater(std::make_unique<CopyUpdater>(m_memory, 5, 7));
    Add(7);
    limit.AddUpdater(std::make_unique<CopyUpdater>(m_memory, 9, 5));
    limit.SetUpdateOrder(1);
    Receive(9, 80);
    m_memory.CreateWorkingCopy();
    EXPECT_EQ(m_memory.GetUpdatedParameters(), (Ids{5, 9}));
    // Drops what was recorded during the set-up, so that the next list holds the notices of the
    // edit alone.
    m_notices.Take();

    Value(9).SetUInt8(101);
    EXPECT_EQ(Value(7).GetUInt8(), 101);
    // Three values changed. 9 is mutual and 7 has no updater, which leaves 5 as the one to report.
    EXPECT_EQ(m_notices.Take(), (Notices{"Page 2100 5"})) << "neither a mutual value nor one without hooks";

    EXPECT_TRUE(m_memory.DiscardWorkingCopy());
    // With the edit gone, 9 is 80 again, and the values derived from it must follow, down to the
    // end of the chain.
    EXPECT_EQ(Value(7).GetUInt8(), 80);
}

// They may call back into somebody who waits for the lock.
TEST_F(VirtualMemory, UpdatersOfReceivedValuesRunOutsideTheLock) {
    bool isFree = false;
    Add(5).AddUpdater(std::make_unique<LockUpdater>(m_memory, isFree));
    m_memory.CreateWorkingCopy();
    Receive(5, 1);
    EXPECT_TRUE(isFree);
}

// Adding an id twice makes the later parameter the one that is found, with one record in the log.
// The first must stay alive and readable, since others may hold references to it.
TEST_F(VirtualMemory, KeepsParametersWhoseIdentifierIsTakenOver) {
    const CapturedLog log;
    const CUInt8Parameter& first = Add(5);
    const CUInt8Parameter& second = Add(5);
    EXPECT_EQ(m_memory.FindParameter(5), &second);
    EXPECT_EQ(first.GetValueWrapper().GetUInt8(), 0);
    EXPECT_EQ(m_memory.GetParameterIds(), (Ids{5, 5}));
    EXPECT_EQ(log.Records().size(), 1u);

    // Three ways to ask for an unknown id: FindParameter returns null in silence, GetParameter
    // returns null and logs, GetPrimitiveParameter logs and throws. That makes three records
    // together with the one for the doubled id.
    EXPECT_EQ(m_memory.FindParameter(6), nullptr);
    EXPECT_EQ(log.Records().size(), 1u);
    EXPECT_EQ(m_memory.GetParameter(6), nullptr);
    EXPECT_THROW(m_memory.GetPrimitiveParameter(6), std::exception);
    EXPECT_EQ(log.Records().size(), 3u);
    EXPECT_NE(log.Records().back().find("Access violation!"), std::string::npos);
}

TEST_F(VirtualMemory, TakesOnlyValuesOfItsOwnLength) {
    Add(5);
    Add(6);
    m_memory.CreateWorkingCopy();
    CBinaryBuffer good;
    good.AssignFromHexText(u"0102");
    // Two parameters of one byte make a length of two. The texts have zero, one and three bytes,
    // and each is tried in both places of ReplaceBuffers, so that a good partner does not hide a
    // bad one.
    for (const OLECHAR* const text : {u"", u"01", u"010203"}) {
        CBinaryBuffer bad;
        bad.AssignFromHexText(text);
        EXPECT_THROW(m_memory.ReplaceBuffers(good, bad), std::exception);
        EXPECT_THROW(m_memory.ReplaceBuffers(bad, good), std::exception);
        EXPECT_THROW(m_memory.CopyValuesFrom(bad), std::exception);
        EXPECT_THROW(m_memory.SetBuffer(bad), std::exception);
    }
    EXPECT_EQ(Values(VALUE_BUFFER), u"0000");
    // The copied bytes land in the working copy, as an edit would, and the values stay as they
    // were.
    m_memory.CopyValuesFrom(good);
    EXPECT_EQ(Values(VALUE_BUFFER), u"0000");
    EXPECT_EQ(Values(WORKING_COPY), u"0102");
}

TEST_F(VirtualMemory, ValuesRefuseForeignBytes) {
    Add(5);
    Add(6);
    Receive(6, 9);
    const std::uint8_t bytes[2] = {1, 2};
    EXPECT_THROW(Value(5).SetRawData(bytes, 0), std::exception);
    EXPECT_THROW(Value(5).SetRawData({}), std::exception);
    // Two bytes are offered to a parameter of one. The first is stored, and the second must not
    // spill over into the neighbour 6, whose 9 remains: 0109.
    Value(5).SetRawData(bytes);
    EXPECT_EQ(Values(VALUE_BUFFER), u"0109");
    EXPECT_THROW(Value(5).GetFloat(), std::exception);
}

// Two data sets that share the ids 6 and 7 but hold them at different places, while 5 and 8 exist
// in one of them each.
class Parameters : public VirtualMemory {
protected:
    Parameters() {
        for (const std::uint32_t id : {5, 6, 7})
            Add(m_memory, id);
        for (const std::uint32_t id : {7, 6, 8})
            Add(m_offline, id);
        m_parameters.AddVirtualMemory(m_offline, DATA_SET_OFFLINE);
        m_parameters.AddVirtualMemory(m_memory, DATA_SET_ONLINE);
        m_parameters.SelectVirtualMemory(DATA_SET_ONLINE);
    }

    CVirtualMemory m_offline{m_services, u"OfflineParameters", false};
    // Refers to both memories and is declared last, so it is gone before they are.
    CParameters m_parameters;
};

TEST_F(Parameters, FindsDataSetsByKind) {
    // The kind is already taken: the call returns false and the data set registered before stays.
    EXPECT_FALSE(m_parameters.AddVirtualMemory(m_offline, DATA_SET_ONLINE));
    EXPECT_EQ(&m_parameters.GetVirtualMemory(DATA_SET_ONLINE), &m_memory);
    // An unknown kind throws and leaves the current selection alone.
    EXPECT_THROW(m_parameters.SelectVirtualMemory(3), std::exception);
    EXPECT_EQ(&m_parameters.GetCurrentVirtualMemory(), &m_memory);
    // Data sets that were added share one lock with their collection, so code that holds it is
    // shut off from changes in all of them.
    EXPECT_EQ(&m_offline.GetLock(), &m_parameters.GetLock());
    EXPECT_TRUE(m_parameters.RemoveVirtualMemory(DATA_SET_OFFLINE));
    EXPECT_THROW(m_parameters.GetVirtualMemory(DATA_SET_OFFLINE), std::exception);
}

TEST_F(Parameters, ComparesDataSets) {
    Receive(5, 1);
    Receive(7, 1);
    // Values are matched by id and not by position. 5 has no partner and is not reported, 6 is
    // equal, and 7 is 1 against 0.
    EXPECT_EQ(m_memory.GetDifferingParameters(m_offline), (Ids{7}));
}

}  // namespace
