/*
 * Checks Ask, which calls a COM method with ordinary C++ values and returns the method's last,
 * outgoing parameter as value beside the result. Frame and the relay play the called object, so
 * the tests see both what arrives and what comes back.
 */
#include <gtest/gtest.h>

#include "platform/ComCall.h"
#include "tests/support/Relay.h"

namespace {

// Answers as a frame application might.
struct Frame {
    HRESULT Lock(BSTR tag, VARIANT_BOOL* locked) {
        *locked = answer;
        this->tag = _bstr_t::FromBSTR(tag);
        return S_OK;
    }
    HRESULT Dialog(BSTR tag, VARIANT_BOOL modal, BSTR* response) {
        *response = (_bstr_t::FromBSTR(tag) + (modal == VARIANT_TRUE ? u"!" : u"?")).Copy();
        return result;
    }

    VARIANT_BOOL answer = VARIANT_TRUE;
    HRESULT result = S_OK;
    _bstr_t tag;
};

}  // namespace

TEST(ComCall, PassesTextsAndFlagsAndReturnsTheAnswer) {
    Frame frame;
    EXPECT_TRUE(Ask(frame, &Frame::Lock, u"P-101").value);
    EXPECT_EQ(frame.tag, u"P-101");
    EXPECT_EQ(Ask(frame, &Frame::Dialog, _bstr_t(u"sure"), true).value, u"sure!");

    frame.result = E_FAIL;
    EXPECT_EQ(Ask(frame, &Frame::Dialog, u"sure", false).result, E_FAIL);
}

TEST(ComCall, OnlyVariantTrueIsAYes) {
    Frame frame;
    // VARIANT_TRUE is -1, so 1 is neither of the two defined answers.
    frame.answer = 1;
    EXPECT_FALSE(Ask(frame, &Frame::Lock, u"").value);
}

TEST(ComCall, AnErrorBringsNoInformationOfAnEarlierOne) {
    Frame frame;
    frame.result = E_FAIL;
    // Left over from earlier. Unless Ask clears it, ThrowIfFailed would put this text into the new
    // error.
    SetThreadErrorInfo({GUID_NULL, u"source", u"why nobody asked"});
    const HRESULT result = Ask(frame, &Frame::Dialog, u"sure", false).result;
    try {
        ThrowIfFailed(result);
        ADD_FAILURE();
    } catch (const _com_error& error) {
        EXPECT_EQ(error.Description(), u"");
    }
}

TEST(ComCall, ReferencesAreCountedOnce) {
    bool isGone = false;
    const ComPtr<IRelay> relay = Relay::Create([](LONG) { return S_OK; });
    {
        const ComPtr<IRelay> given = Relay::Create({}, [&] { isGone = true; });
        EXPECT_FALSE(Ask(*relay, &IRelay::Exchange, given).value);
        // Takes the interface out of the relay again. One reference too many anywhere would keep
        // the object alive beyond the block.
        EXPECT_EQ(Ask(*relay, &IRelay::Exchange, ComPtr<IRelay>()).value, given);
    }
    EXPECT_TRUE(isGone);
}
