/*
 * Checks the conversions between the FDT numbers and their words. A table drives the
 * number-to-word functions at both ends of their range and one step beyond it; the reverse
 * functions are tried with single words. Unknown input raises no error but yields a word or number
 * fixed for the function concerned.
 */
#include <gtest/gtest.h>

#include "foundation/FdtEnumerations.h"

namespace {

TEST(FdtEnumerations, GiveAWordForEveryNumber) {
    struct Case {
        _bstr_t (*toString)(std::int32_t);
        std::int32_t first;
        const OLECHAR* firstWord;
        std::int32_t last;
        const OLECHAR* lastWord;
        // The answer to a number outside first to last. For message types, -1 and 4 both give
        // messageInformation.
        const OLECHAR* other;
    };
    // A word added at the end of an enumeration needs a new last and lastWord here, because last +
    // 1 is expected to give other.
    const Case cases[] = {
        {FdtCommunicationErrorToString, 1, u"abort", 11, u"sequenceTimeExpired", u""},
        {FdtMessageTypeToString, 0, u"messageExclamation", 3, u"messageStop", u"messageInformation"},
        {FdtMessageButtonsToString, 0, u"buttonsAbortRetryIgnore", 5, u"buttonsYesNoCancel", u"buttonsOk"},
        {FdtButtonToString, 0, u"buttonAbort", 6, u"buttonNo", u""},
        {FdtOperationPhaseToString, 0, u"notSupported", 4, u"service", u"notSupported"},
        {FdtUserLevelToString, 0, u"observer", 3, u"planningEngineer", u"observer"},
        {FdtDataSetStateToString, 0, u"default", 3, u"allDataLoaded", u"default"},
        {FdtVersionToString, 0, u"Fdt 1.2", 1, u"Fdt 1.2.1", u"Fdt 1.2"},
        {FdtIconKindToString, 0, u"device", 2, u"oem", u""},
        {FdtDocumentClassificationToString, 0, u"help", 3, u"miscellaneous", u""},
        {FdtCommunicationTypeToString, 0, u"supported", 1, u"required", u""},
        {FdtLevelOfSupportToString, 0, u"full", 1, u"partial", u""},
        {FdtApplicationIdToString, 1, u"fdtAdjustSetValue", 16, u"fdtNetworkManagement", u""},
        {FdtDataTypeToString, 1, u"byte", 20, u"dtmSpecific", u""},
        {FdtStatusFlagToString, 1, u"ok", 4, u"invalid", u""},
    };
    for (const Case& expected : cases) {
        EXPECT_EQ(expected.toString(expected.first), expected.firstWord);
        EXPECT_EQ(expected.toString(expected.last), expected.lastWord);
        EXPECT_EQ(expected.toString(expected.first - 1), expected.other);
        EXPECT_EQ(expected.toString(expected.last + 1), expected.other);
    }
}

TEST(FdtEnumerations, ReadWordsExactly) {
    EXPECT_EQ(FdtUserLevelFromString(u"maintenance"), 2);
    // A word that is not matched exactly falls to a default without an error: 0 is the number of
    // observer.
    EXPECT_EQ(FdtUserLevelFromString(u"Operator"), 0);
    EXPECT_EQ(FdtOperationPhaseFromString(u"service"), 4);
    EXPECT_EQ(FdtDataSetStateFromString(u"allDataLoaded"), 3);
    EXPECT_EQ(LogLevelFromString(u"LOG_LEVEL_TRACE"), 4);
    EXPECT_EQ(LogLevelFromString(u""), 1);
}

// Reading keeps 0 for no button and so counts the buttons from 1, while FdtButtonToString counts
// from 0. The number 4 is buttonOk in one direction and buttonCancel in the other, so a result
// must not be passed straight back.
TEST(FdtEnumerations, CountPressedButtonsFromOne) {
    EXPECT_EQ(FdtButtonFromString(u"nobutton"), 0);
    EXPECT_EQ(FdtButtonFromString(u"buttonOk"), 4);
    EXPECT_EQ(FdtButtonToString(4), u"buttonCancel");
}

}  // namespace
