// Each allocation of a short call fails once, one after the other.
#include "tests/memory/FailingAllocation.h"
#include "tests/support/InstalledDtm.h"

namespace {

constexpr std::uint64_t NEVER = UINT64_MAX;

class FailingCall : public InstalledDtm {};

}  // namespace

// Number 1 fails the first allocation of the driver, number 2 a later one, and so on. The first
// number that the call does not reach leaves HasFailed false and ends the loop.
TEST_F(FailingCall, ADtmThatIsToldToGoGoes) {
    bool hasFailed = true;
    for (std::uint64_t number = 1; hasFailed; ++number) {
        ComPtr<IDtm> dtm = CreateConfigured();
        FailingAllocation::Set(number);
        int notices = 0;
        frame.On("IDtmEvents::OnPreparedToRelease", [&](FrameCall&) { ++notices; });
        const bool isAccepted = Ask(*dtm, &IDtm::PrepareToRelease).value;
        DeliverMessages();
        hasFailed = FailingAllocation::HasFailed();
        // Disarmed before the second request and the cleanup, which have to succeed.
        FailingAllocation::Set(NEVER);
        // A frame that is refused asks again.
        EXPECT_TRUE(isAccepted || Ask(*dtm, &IDtm::PrepareToRelease).value) << "allocation " << number;
        dtm.Reset();
        DeliverMessages();
        // One notice is due whether the first request or the second was accepted.
        EXPECT_EQ(notices, 1) << "allocation " << number;
        ASSERT_FALSE(library.IsInUse()) << "allocation " << number;
    }
}

TEST_F(FailingCall, CreatingAnObjectAnswersWithAResult) {
    HRESULT result = E_OUTOFMEMORY;
    // Ends with the first answer other than E_OUTOFMEMORY, which must be the usual one for a class
    // that nobody registered.
    for (std::uint64_t number = 1; result == E_OUTOFMEMORY; ++number) {
        ComPtr<IDtm> dtm;
        FailingAllocation::Set(number, FailingAllocation::Whose::Anybodys);
        result = CoCreateInstance("00000000-0000-0000-0000-000000000001"_guid, dtm);
        FailingAllocation::Set(NEVER);
    }
    EXPECT_EQ(result, REGDB_E_CLASSNOTREG);
}
