/*
 * Checks the FF parameter classes with text as a user enters it and bytes as a device sends them.
 * The fixture's factory puts the parameters into one memory, whose stored bytes GetValues returns
 * as hex in the order of creation. Once a test has called CreateWorkingCopy, entered text is an
 * edit kept apart from the device's value, so GetEngineeringValue and GetRawValue may differ until
 * Receive or a discard brings them together.
 */
#include "FF/FFParameterFactory.h"
#include "foundation/DateTimeFormat.h"
#include "tests/support/ExpectError.h"
#include "tests/support/ParameterTest.h"

namespace {

class FFParameters : public ParameterTest {
protected:
    // Bytes are passed in the order of the wire. Numbers are turned into the byte order of memory,
    // which is why GetValues can show them reversed.
    static void Receive(CPrimitiveParameter& parameter, std::vector<std::uint8_t> bytes) {
        parameter.SetRawValue(bytes);
    }

    CFFParameterFactory m_factory{memory, nullptr};
};

TEST_F(FFParameters, VisibleStringsTakePrintableCharactersOnly) {
    GetLanguageSupport().SetText(u"EDMERROR_ENGINEERING_VALUE_STRING_LENGTH_EXCEEDED", u"At most %d");
    CStringParameter& parameter = *m_factory.CreateStringParameter(1, {}, TYPE_FF_VISIBLE_STRING, 4);
    EnterText(parameter, u"ABCD", nullptr);
    EnterText(parameter, u"AB", nullptr);
    // The shorter text replaces all four bytes: 41 42 for AB, then zeros, so no C or D of the
    // entry before is left.
    EXPECT_EQ(GetValues(), u"41420000");
    // U+0141 has the low byte 0x41, so a check made after cutting it down to one byte would take
    // it for an A. U+00B0 fits into one byte but lies outside ASCII.
    for (const OLECHAR* text : {u"A\t", u"\u0141", u"\u00B0"})
        EnterText(parameter, text, u"FF_VISIBLE_STRING_PARAMETER_INVALID_FORMAT");
    _bstr_t error;
    EXPECT_FALSE(parameter.SetFromEngineeringValue(u"ABCDE", error));
    EXPECT_EQ(error, u"At most 4");
    EXPECT_THROW(parameter.SetDefaultValue(u"ABCDE"), std::invalid_argument);
    EXPECT_NE(m_factory.CreateStringParameter(2, {}, TYPE_ASCII, 4), nullptr);
}

TEST_F(FFParameters, DatesAreCountedFrom1972) {
    // One count is 1/32 ms, so a day has 86400000 * 32 = 2764800000 counts.
    constexpr std::int64_t DAY = 2764800000;
    for (const auto& [count, text] : std::initializer_list<std::pair<std::int64_t, const OLECHAR*>>{
             {0, u"1972-01-01 00:00:00.000"},
             {32, u"1972-01-01 00:00:00.001"},
             {31 * DAY, u"1972-02-01 00:00:00.000"},
             {366 * DAY - 32, u"1972-12-31 23:59:59.999"},
             {10286 * DAY + DAY / 2, u"2000-02-29 12:00:00.000"},
         }) {
        // Each pair is checked in both directions. 1972 is a leap year, so 366 days less 32 counts
        // is its last millisecond. 10286 days are 28 years with 7 leap days (10227) plus 59 days,
        // which leads to 29 February 2000.
        EXPECT_EQ(CDateTimeFormat::FromFFTime(count).Format(), text);
        EXPECT_EQ(CDateTimeFormat::Parse(text).ToFFTime(), count);
    }
    EXPECT_EQ(CDateTimeFormat::FromFFTime(31).Format(), u"1972-01-01 00:00:00.000");
    EXPECT_EQ(CDateTimeFormat::FromFFTime(-32).Format(), u"1971-12-31 23:59:59.999");
    // Whatever a device sends, it is shown at once.
    EXPECT_EQ(CDateTimeFormat::FromFFTime(std::numeric_limits<std::int64_t>::max()).year, 9135629);
    // The last field is a number of milliseconds, not a decimal fraction: .6 means 6 ms, not 600.
    EXPECT_EQ(CDateTimeFormat::Parse(u"2020-1-2 3:4:5.6").Format(), u"2020-01-02 03:04:05.006");
    for (const OLECHAR* text :
         {u"2020-01-02T03:04:05.006", u"2020-01-02 03:04:05", u"2001-02-29 12:00:00.000"})
        EXPECT_THROW(CDateTimeFormat::Parse(text), CBaseException) << _bstr_t(text);
}

TEST_F(FFParameters, TimesTravelMostSignificantByteFirst) {
    CFFTimeValueParameter& parameter = *m_factory.CreateTimeValueParameter(1, {});
    EXPECT_EQ(parameter.GetValueWrapper().GetValueAsText(), u"+0");
    memory.CreateWorkingCopy();
    // 0xA4CB8020 is one day (0xA4CB8000) plus 32 counts, hence 2 January and 1 ms.
    Receive(parameter, {0, 0, 0, 0, 0xA4, 0xCB, 0x80, 0x20});
    EXPECT_EQ(parameter.GetEngineeringValue(), u"1972-01-02 00:00:00.001");
    EXPECT_EQ(GetValues(), u"2080CBA400000000");

    // An edit is neither sent before it is applied, nor taken for the value of the device.
    EnterText(parameter, u"1972-01-01 00:00:00.008", nullptr);
    EXPECT_EQ(parameter.GetRawValue(), (std::vector<std::uint8_t>{0, 0, 0, 0, 0xA4, 0xCB, 0x80, 0x20}));
    // The device now reports the time that was edited: 8 ms * 32 = 256 = 0x0100.
    Receive(parameter, {0, 0, 0, 0, 0, 0, 1, 0});
    EXPECT_EQ(GetValues(), u"0001000000000000");

    _bstr_t error;
    // A time before 1972 can be formatted, as FromFFTime(-32) shows, but it cannot be entered.
    EXPECT_FALSE(parameter.SetFromEngineeringValue(u"1971-12-31 23:59:59.999", error));
    EXPECT_FALSE(error.empty());
    EXPECT_THROW(parameter.GetValueWrapper().SetValueFromText(u"soon"), std::exception);
}

TEST_F(FFParameters, BooleansAreZeroOr255) {
    CFmsBooleanParameter& parameter = *m_factory.CreateFmsBooleanParameter(1, {});
    Receive(parameter, {1});
    // The text shown is not one that can be entered: a received 1 reads as true, while an entry
    // must be 0 or 255.
    EXPECT_EQ(parameter.GetEngineeringValue(), u"true");
    EnterText(parameter, u"0", nullptr);
    EXPECT_EQ(parameter.GetEngineeringValue(), u"false");
    for (const OLECHAR* text : {u"1", u"true", u"256"})
        EnterText(parameter, text, u"EDMERROR_INVALID_NUMBER_FORMAT");
    EnterText(parameter, u"255", nullptr);
    EXPECT_EQ(GetValues(), u"FF");
}

TEST_F(FFParameters, ArraysAreEnteredByElement) {
    m_factory.CreateNumericParameter(2, {}, TYPE_UINT16);
    CFFValueArray& array = *m_factory.CreateValueArrayParameter(1, {}, 2, 3);
    array.SetElement(0, std::vector<std::uint8_t>{0x0A, 0x1B}, u"First");
    struct Case {
        _bstr_t text;
        bool isTaken;
        const OLECHAR* value;
    };
    // The cases share one array, so a value carries over to the next case. The text is a count
    // followed by index:hex pairs, each closed by a semicolon. Malformed hex is found before
    // anything is stored, whereas an index out of range is met on the way: 2;0:0003;5:0002; fails
    // with element 0 already set to 0003.
    for (const Case& test : {
             Case{u"0;", true, u"0A1B00000000"},
             Case{u"-1;", true, u"0A1B00000000"},
             Case{u"abc", false, u"0A1B00000000"},
             Case{u"1;0:FFFF", false, u"0A1B00000000"},
             Case{u"1;0:0A1;", false, u"0A1B00000000"},
             Case{u"1;0:0A;", false, u"0A1B00000000"},
             Case{u"2;0:0001;1:xxxx;", false, u"0A1B00000000"},
             Case{u"2;0:0001;2:ab02;", true, u"00010000AB02"},
             Case{u"2;0:0003;5:0002;", false, u"00030000AB02"},
         }) {
        _bstr_t error;
        EXPECT_EQ(array.SetFromEngineeringValue(test.text, error), test.isTaken) << test.text;
        EXPECT_EQ(error, test.isTaken ? u"" : u"Invalid value string!");
        EXPECT_EQ(array.GetEngineeringValue(), test.value) << test.text;
    }
    EXPECT_EQ(array.GetElementDescription(0), u"First");
    EXPECT_EQ(array.GetElement(2), u"AB02");
    EXPECT_THROW(array.GetElement(3), std::exception);
}

TEST_F(FFParameters, ParametersOfTheElementsFollowTheirArray) {
    CNumericParameter& first = *m_factory.CreateNumericParameter(11, {}, TYPE_UINT16);
    m_factory.CreateNumericParameter(12, {}, TYPE_UINT8);
    CFFValueArray& array = *m_factory.CreateValueArrayParameter(10, {}, 11, 3);
    // This one only borrows the size; what follows it belongs to others.
    CFFValueArray& borrower = *m_factory.CreateValueArrayParameter(13, {}, 11, 4);
    Receive(array, {0x12, 0x34, 0x56, 0x78, 0x9A, 0xBC});
    EXPECT_EQ(array.GetEngineeringValue(), u"123456789ABC");
    EXPECT_EQ(first.GetValueWrapper().GetUInt16(), 0x1234);
    EXPECT_TRUE(first.IsKnown() && array.IsKnown());
    EXPECT_EQ(TakeNotices(), std::vector<std::string>{"Page 100 11"});

    Receive(borrower, {0, 1, 0, 2, 0, 3, 0, 4});
    // In order of creation these are 3412 and 00 for parameters 11 and 12, then the two arrays.
    // Element 0 of the borrower is 0001, yet parameter 11 still holds the 0x1234 that came with
    // its own array.
    EXPECT_EQ(GetValues(), u"341200123456789ABC0001000200030004");
    EXPECT_THROW(Receive(array, {1, 2}), std::exception);
}

TEST_F(FFParameters, AnElementThatWasWrittenLeavesTheEditsOfOthers) {
    m_factory.CreateNumericParameter(2, {}, TYPE_UINT8);
    CFFValueArray& array = *m_factory.CreateValueArrayParameter(3, {}, 2, 3);
    memory.CreateWorkingCopy();
    EnterText(array, u"2;0:11;1:22;", nullptr);
    // Storing element 1 ends the edit of that element alone. The next Receive shows the
    // difference: the 1 for element 0 stays hidden behind the edit 0x11, while 2 and 3 come
    // through.
    array.StoreElement(1, std::vector<std::uint8_t>{0x22});
    EXPECT_EQ(array.GetRawValue(), (std::vector<std::uint8_t>{0, 0x22, 0}));
    EXPECT_EQ(array.GetEngineeringValue(), u"112200");
    Receive(array, {1, 2, 3});
    EXPECT_EQ(array.GetEngineeringValue(), u"110203");
}

}  // namespace
