/*
 * Enters text into enumeration and bit enumeration parameters and compares the bytes they leave in
 * memory. The fixture's factory creates them on the memory that GetValues prints, so one
 * comparison at the end covers each parameter of a test. Entries are set before any text is
 * entered, because an enumeration checks the text against them.
 */
#include "tests/support/ParameterTest.h"

namespace {

constexpr const OLECHAR* EMPTY = u"ENUMPARAMETER_EMPTY_STRING";
constexpr const OLECHAR* INVALID = u"ENUMPARAMETER_INVALID_VALUE";
constexpr const OLECHAR* NOT_DEFINED = u"ENUMPARAMETER_VALUE_NOT_DEFINED";

class EntryListParameter : public ParameterTest {
protected:
    CParameterFactory m_factory{memory, nullptr};
};

TEST_F(EntryListParameter, EnumerationsTakeOnlyListedNumbers) {
    for (const std::int32_t type : {TYPE_ENUM8, TYPE_ENUM16, TYPE_ENUM24, TYPE_ENUM32}) {
        CEnumParameter& parameter =
            *m_factory.CreateEnumParameter(static_cast<std::uint32_t>(type), {}, type);
        parameter.ApplyDefaultValue();
        // Setting entries leaves the current value alone, so it has no label until the default is
        // applied again. The default is then the first entry, 4, and not the smallest.
        parameter.SetEntries({{4, u"LABEL", {}}, {1, u"LABEL", {}}, {2, u"LABEL", {}}});
        EXPECT_EQ(parameter.GetCurrentLabel(), UNKNOWN_VALUE_KEY);
        parameter.ApplyDefaultValue();
        EXPECT_EQ(parameter.GetEngineeringValue(), u"4");

        EnterText(parameter, u"2", nullptr);
        EXPECT_EQ(parameter.GetCurrentIndex(), 2u);
        EnterText(parameter, u"", EMPTY);
        for (const OLECHAR* text : {u"-1", u"1x", u"LABEL", u"4294967296"})
            EnterText(parameter, text, INVALID);
        EnterText(parameter, u"3", NOT_DEFINED);
        // 256 needs nine bits: the 8-bit type cannot hold it, while the wider types only miss it
        // in their list.
        EnterText(parameter, u"256", type == TYPE_ENUM8 ? INVALID : NOT_DEFINED);
    }
    // Refused text leaves the last accepted 2 in place. It takes 1, 2, 3 and 4 bytes, low byte
    // first: 02, 0200, 020000, 02000000.
    EXPECT_EQ(GetValues(), u"02020002000002000000");
}

TEST_F(EntryListParameter, EntriesAreCutToTheWidth) {
    CEnumParameter& parameter = *m_factory.CreateEnumParameter(1, {}, TYPE_ENUM8);
    // Cut to 8 bits, 0x1FF becomes 0xFF and equals the second entry; the first one then supplies
    // label and help.
    parameter.SetEntries({{0x1FF, u"FIRST", u"HELP"}, {0xFF, u"SECOND", {}}});
    EXPECT_EQ(parameter.GetEntryLabel(0x1FF), u"FIRST");
    EXPECT_EQ(parameter.GetEntryHelp(0xFF), u"HELP");
    EXPECT_TRUE(parameter.IsValueDefined(0xFF));
    EXPECT_FALSE(parameter.IsValueDefined(0x1FF));
}

TEST_F(EntryListParameter, BitsCombineFreely) {
    CBitEnumParameter& parameter = *m_factory.CreateBitEnumParameter(1, {}, TYPE_BIT_ENUM16);
    parameter.SetEntries({{1, u"LABEL", {}}, {2, u"LABEL", {}}, {0x8000, u"LABEL", {}}});
    // 3 joins two listed bits, 4 is not listed and 65535 sets all 16, so only the width limits the
    // number.
    for (const OLECHAR* text : {u"3", u"4", u"65535"}) {
        EnterText(parameter, text, nullptr);
        EXPECT_EQ(parameter.GetEngineeringValue(), text);
    }
    EnterText(parameter, u"65536", INVALID);
    EnterText(parameter, u"", EMPTY);
    parameter.ApplyDefaultValue();
    EXPECT_EQ(GetValues(), u"0000");

    EXPECT_EQ(parameter.GetEntryLabel(3), UNKNOWN_VALUE_KEY);
    EXPECT_THROW(parameter.GetEntryValueAt(3), std::runtime_error);
}

}  // namespace
