/*
 * Checks how time parameters convert between text and six bytes in three forms: a date with time,
 * a time of day and a duration. The first test enters text and compares the bytes and the text
 * shown afterwards; the second starts from raw bytes that no accepted text would produce.
 */
#include "tests/support/ParameterTest.h"

namespace {

class TimeParameter : public ParameterTest {
protected:
    CParameterFactory m_factory{memory, nullptr};
};

TEST_F(TimeParameter, TextsBecomeBytesAndTextsAgain) {
    struct Case {
        TimeForm form;
        _bstr_t text;
        const OLECHAR* bytes;  // null when the text is refused
    };
    std::uint32_t id = 0;
    // The first four bytes hold the milliseconds since midnight, the last two the days, counted
    // from 1984-01-01 in a date. One second past midnight on 1984-01-02 is thus 000003E8 and 0001.
    // 2163-06-06 is day 65535, the last that fits into 16 bits. The count 4294967296 is 2 to the
    // power of 32 and would wrap to zero in 32 bits. The milliseconds are mandatory in a date.
    for (const Case& test : {
             Case{TIME_FORM_DATE_AND_TIME, u"1984-01-01 00:00:00.250", u"000000FA0000"},
             Case{TIME_FORM_DATE_AND_TIME, u"1984-01-02 00:00:01.000", u"000003E80001"},
             Case{TIME_FORM_DATE_AND_TIME, u"2024-07-15 12:00:00.000", u"02932E0039D6"},  // no summer time
             Case{TIME_FORM_DATE_AND_TIME, u"2163-06-06 23:59:59.999", u"05265BFFFFFF"},
             Case{TIME_FORM_DATE_AND_TIME, u"2163-06-07 00:00:00.000", nullptr},
             Case{TIME_FORM_DATE_AND_TIME, u"1983-12-31 23:59:59.999", nullptr},
             Case{TIME_FORM_DATE_AND_TIME, u"2169-01-01 00:00:00.250", nullptr},
             Case{TIME_FORM_DATE_AND_TIME, u"1985-02-29 12:00:00.250", nullptr},
             Case{TIME_FORM_DATE_AND_TIME, u"1985-02-28 12:00:00", nullptr},
             Case{TIME_FORM_TIME_OF_DAY, u"13:05:09.250", u"02CED4820000"},
             Case{TIME_FORM_TIME_OF_DAY, u"24:00:00.250", nullptr},
             Case{TIME_FORM_TIME_OF_DAY, u"12:60:00.250", nullptr},
             Case{TIME_FORM_TIME_OF_DAY, u"12:00:00.-25", nullptr},
             Case{TIME_FORM_DURATION, u"3Days-01:00:00.250", u"0036EF7A0003"},
             Case{TIME_FORM_DURATION, u"65536Days-00:00:00.250", nullptr},
             Case{TIME_FORM_DURATION, u"4294967296Days-00:00:00.250", nullptr},
             Case{TIME_FORM_DURATION, u"-1Days-00:00:00.250", nullptr},
             Case{TIME_FORM_DURATION, u"0Days-25:00:00.250", nullptr},
         }) {
        // Refused rows create a parameter as well, so the start has to be taken anew in each
        // round.
        const std::size_t begin = GetValues().length();
        CTimeParameter& parameter = *m_factory.CreateTimeParameter(++id, {}, test.form);
        EnterText(parameter, test.text,
                  test.bytes != nullptr ? nullptr : u"TIMEPARAMETER_INVALID_TIME_FORMAT");
        // A refused text has no bytes to compare.
        if (test.bytes == nullptr)
            continue;
        EXPECT_EQ(GetValues().str().substr(begin), test.bytes) << test.text;
        EXPECT_EQ(parameter.GetEngineeringValue(), test.text);
    }
}

// A device may send more milliseconds than a day has.
TEST_F(TimeParameter, SurplusMillisecondsBecomeDaysOnlyInDates) {
    const std::uint8_t bytes[] = {0x0A, 0x4C, 0xB8, 0x01, 0, 1};  // 2 days and 1 ms, and another day
    const auto show = [&](TimeForm form) {
        // The form doubles as the id, which keeps the three parameters apart in one memory.
        CTimeParameter& parameter =
            *m_factory.CreateTimeParameter(static_cast<std::uint32_t>(form), {}, form);
        parameter.SetRawValue(bytes);
        return parameter.GetEngineeringValue();
    };
    // The two surplus days and the day field add up to three days after 1984-01-01. The time of
    // day ignores the day field and lets the hours run past 24, and the duration shows both parts
    // as they were sent.
    EXPECT_EQ(show(TIME_FORM_DATE_AND_TIME), u"1984-01-04 00:00:00.001");
    EXPECT_EQ(show(TIME_FORM_TIME_OF_DAY), u"48:00:00.001");
    EXPECT_EQ(show(TIME_FORM_DURATION), u"1Days-48:00:00.001");
}

}  // namespace
