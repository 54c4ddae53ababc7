/*
 * Checks how the catch helpers turn a thrown value into one CBaseException or one log record. Each
 * case holds a function that throws; it runs through CatchFailure, which returns the error,
 * WithLocation, which throws it on, and LogFailure, which ends it in the log and returns a
 * fallback value. The caller's place is put in front of a location that the error already has.
 * Further tests cover the error object itself: its COM result, its text patterns and its location.
 */
#include <gtest/gtest.h>

#include <stdexcept>

#include "foundation/CatchLadder.h"
#include "tests/support/CapturedLog.h"

namespace {

class ForeignError : public IBaseExceptionAdapter {
public:
    std::uint16_t GetErrorCode() const override { return 700; }
    _bstr_t GetSource() const override { return u"Foreign"; }
    _bstr_t GetDescription() const override { return u"It broke"; }
};

// Built from the description, the system's words for E_FAIL and the source of the _com_error
// thrown in the table below.
constexpr const char* comReport =
    "Report:\nDescription: No access\nError Message: Unspecified error\nSource: Frame\n";

struct Case {
    const char* name;
    // A plain function pointer, so the lambdas in the table can capture nothing and can be run
    // once per helper.
    void (*fail)();
    // The error that the caller of the failing function gets.
    std::uint16_t code;
    std::string location;
    std::string message;
    std::string details;
    // The record that stands in the log when the failure ends here.
    std::string record;
};

// An own error keeps its code and gets Outer in front of Inner when it is passed on, yet its log
// record names Inner alone. A foreign error keeps its code 700; its source, Foreign, appears in
// the record but not in the location.
const Case cases[] = {
    {"own error", [] { throw CBaseException(u"Inner", ERROR_DTM_BUSY, u"why"); }, ERROR_DTM_BUSY,
     "Outer (File.cpp:7)\nInner", "DTM is busy", "why", "Inner\nDTM is busy\nwhy\n"},
    {"COM error", [] { throw _com_error(E_FAIL, u"No access", u"Frame"); }, ERROR_COM_EXCEPTION,
     "Outer (File.cpp:7)", "Caught COM wrapper exception", comReport,
     std::string("Outer (File.cpp:7)\nCOM exception\n") + comReport + "\n"},
    {"text", [] { throw _bstr_t(u"Too late"); }, ERROR_NOT_SPECIFIED, "Outer (File.cpp:7)", "Too late", "",
     "Outer (File.cpp:7)\nToo late\n\n"},
    {"standard exception", [] { throw std::runtime_error("out of paper"); }, ERROR_STANDARD_EXCEPTION,
     "Outer (File.cpp:7)", "Caught standard C++ exception", "out of paper",
     "Outer (File.cpp:7)\nC++ Exception\nout of paper\n"},
    {"foreign error", [] { throw ForeignError(); }, 700, "Outer (File.cpp:7)\n", "_not_found_", "It broke",
     "Foreign\nIBaseExceptionAdapter Exception, ErrorCode=700\nIt broke\n"},
    {"anything else", [] { throw 42; }, ERROR_UNKNOWN, "Outer (File.cpp:7)", "Unknown error", "",
     "Outer (File.cpp:7)\nUnhandled Exception\n\n"},
};

void ExpectError(const CBaseException& error, const Case& expected) {
    EXPECT_TRUE(error.IsSet());
    EXPECT_EQ(error.GetCode(), expected.code);
    EXPECT_EQ(error.GetLocation().ToUtf8(), expected.location);
    EXPECT_EQ(error.GetMessage().ToUtf8(), expected.message);
    EXPECT_EQ(error.GetDetails().ToUtf8(), expected.details);
}

TEST(CatchLadder, TurnsWhateverIsThrownIntoOneKindOfErrorAndRecord) {
    const CLocation here("Outer", "File.cpp", 7);
    for (const Case& expected : cases) {
        SCOPED_TRACE(expected.name);
        ExpectError(CatchFailure(here, expected.fail), expected);
        try {
            WithLocation(here, expected.fail);
            ADD_FAILURE() << "the error was lost";
        } catch (const CBaseException& error) {
            ExpectError(error, expected);
        }
        // Created anew in each round, so the vector compared below must hold exactly this round's
        // single record.
        const CapturedLog log;
        const bool succeeded = LogFailure(here, u"Valve 7", false, [&] {
            expected.fail();
            return true;
        });
        EXPECT_FALSE(succeeded);
        EXPECT_EQ(log.Records(), std::vector{"Level: 1, Valve 7\n" + expected.record});
    }
}

// Out of memory shows like this: the error cannot even be described.
class Indescribable : public ForeignError {
public:
    _bstr_t GetDescription() const override { throw std::bad_alloc(); }
};

// Describing this error throws a second time inside the handler. GiveBack and LogFailure must let
// neither exception out, and CatchFailure must still return an error that is set.
TEST(CatchLadder, KeepsAnErrorToItselfThatCannotBeDescribed) {
    const CLocation here("Outer");
    const auto fail = [] { throw Indescribable(); };
    EXPECT_NO_THROW(GiveBack(here, fail));
    EXPECT_NO_THROW(LogFailure(here, {}, fail));
    EXPECT_TRUE(CatchFailure(here, fail).IsSet());
}

TEST(CatchLadder, LeavesSuccessAlone) {
    const CapturedLog log;
    EXPECT_EQ(WithLocation("Test", [] { return 5; }), 5);
    EXPECT_FALSE(CatchFailure("Test", [] {}).IsSet());
    // The fallback false must not replace the true that the function returns.
    EXPECT_TRUE(LogFailure("Test", {}, false, [] { return true; }));
    EXPECT_TRUE(log.Records().empty());
}

TEST(BaseException, ReachesTheComCallerAsResultAndErrorInformation) {
    const CBaseException error(u"Here", ERROR_DTM_BUSY);
    // In 0x8004021A the top bit means failure, 4 is the interface facility, and the low word
    // 0x21A, 538, is the number within it.
    EXPECT_EQ(error.SetErrorInfo(GUID_NULL, GUID_NULL), MakeResult(0x8004021A));
    ErrorInfo info;
    ASSERT_TRUE(TakeThreadErrorInfo(info));
    EXPECT_EQ(info.description, u"DTM is busy");
}

TEST(BaseException, FillsPatternsOneAfterTheOther) {
    const CBaseException error(u"Here", u"100%d", u"details");
    // The pattern becomes "Here %m %d", then "Here 100%d %d". The %d that came in with the message
    // is now the first one, so it takes the details and the pattern's own %d stays.
    EXPECT_EQ(error.Format(u"%s %m %d"), u"Here 100details %d");
    EXPECT_EQ(CBaseException(u"Here", u"message", u"details").Format(u"%s %m %d"), u"Here message details");
}

TEST(BaseException, KnowsWhereItArose) {
    const _bstr_t location = CLocation("Class::Method");
    // Only the method is given; file and line come from this statement itself. The line number is
    // left out of the comparison so that edits above do not break it, but moving the file does.
    EXPECT_TRUE(location.ToUtf8().starts_with("Class::Method (tests/foundation/TestErrors.cpp:")) << location;
}

}  // namespace
