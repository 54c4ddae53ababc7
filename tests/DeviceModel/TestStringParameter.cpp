/*
 * Checks how string parameters turn entered text into bytes in memory and back into shown text,
 * and which texts, lengths and defaults they refuse. Tables of cases drive the two larger tests,
 * with a fresh parameter for each row. The stored bytes are read from a hex image of the whole
 * memory.
 */
#include "tests/support/ParameterTest.h"

namespace {

constexpr const OLECHAR* TOO_LONG = u"EDMERROR_ENGINEERING_VALUE_STRING_LENGTH_EXCEEDED";

class StringParameter : public ParameterTest {
protected:
    // The message gets a known wording here, so that a test can compare the complete text with the
    // limit filled in.
    StringParameter() { GetLanguageSupport().SetText(TOO_LONG, u"At most %d"); }

    CParameterFactory m_factory{memory, nullptr};
};

TEST_F(StringParameter, TextsBecomeBytesAndTextsAgain) {
    struct Case {
        DataType type;
        std::uint32_t size;
        _bstr_t text;
        const OLECHAR* bytes;
        const OLECHAR* shown;
    };
    std::uint32_t id = 0;
    // Packed ASCII is upper case, padded with spaces, and puts four 6-bit codes into three bytes:
    // A, B, C and a space are 01, 02, 03 and 20, which gives 0420E0. ASCII is padded with zero
    // bytes and loses trailing white space when shown. Bit strings count their size in bits, where
    // 17 still gives two bytes, and octet strings count in bytes.
    for (const Case& test : {
             Case{TYPE_PACKED_ASCII, 8, u"abc", u"0420E0820820", u"ABC"},
             Case{TYPE_PACKED_ASCII, 8, u"", u"820820820820", u""},
             Case{TYPE_PACKED_ASCII, 4, u"_ 9?", u"7E0E7F", u"_ 9?"},
             Case{TYPE_ASCII, 4, u"AB", u"41420000", u"AB"},
             Case{TYPE_ASCII, 4, u"°C \t", u"B0432009", u"°C"},
             Case{TYPE_BIT_STRING, 16, u"0x1a2B", u"1A2B", u"0x1A2B"},
             Case{TYPE_BIT_STRING, 17, u"1A2B", u"1A2B", u"0x1A2B"},
             Case{TYPE_OCTET_STRING, 2, u"ab12", u"AB12", u"AB12"},
         }) {
        // The image grows with each new parameter, so its length before the creation marks where
        // the bytes of this one begin.
        const std::size_t begin = GetValues().length();
        CStringParameter& parameter = *m_factory.CreateStringParameter(++id, {}, test.type, test.size);
        EnterText(parameter, test.text, nullptr);
        EXPECT_EQ(GetValues().str().substr(begin), test.bytes) << test.text;
        EXPECT_EQ(parameter.GetEngineeringValue(), test.shown);
    }
}

TEST_F(StringParameter, RefusesWhatCannotBeStored) {
    struct Case {
        DataType type;
        std::uint32_t size;
        const OLECHAR* tooLong;
        const OLECHAR* invalid;
        const OLECHAR* invalidKey;
    };
    std::uint32_t id = 0;
    // U+00FF is refused although it would fit into one byte. An octet string does not take the 0x
    // prefix that a bit string accepts. The three digits 1A2 are refused for a 16-bit string with
    // the length message too.
    for (const Case& test : {
             Case{TYPE_PACKED_ASCII, 4, u"ABCDE", u"a{", u"EDMERROR_INVALID_PACKED_ASCII_STRING"},
             Case{TYPE_ASCII, 4, u"ABCDE", u"A\u0141", u"EDMERROR_INVALID_ASCII_STRING"},
             Case{TYPE_ASCII, 4, u"ABCDE", u"A\u00FFB", u"EDMERROR_INVALID_ASCII_STRING"},
             Case{TYPE_BIT_STRING, 16, u"1A2", u"1A2G", u"EDMERROR_INVALID_BIT_STRING_FORMAT"},
             Case{TYPE_OCTET_STRING, 2, u"ab123", u"0x12", u"FF_OCTET_PARAMETER_INVALID_FORMAT"},
         }) {
        CStringParameter& parameter = *m_factory.CreateStringParameter(++id, {}, test.type, test.size);
        EnterText(parameter, test.invalid, test.invalidKey);
        _bstr_t error;
        EXPECT_FALSE(parameter.SetFromEngineeringValue(test.tooLong, error));
        EXPECT_EQ(error, u"At most " + _bstr_t::FromUtf8(std::to_string(test.size)));
        // The same text makes the value wrapper throw, while the engineering value returns false
        // and a message.
        EXPECT_THROW(parameter.GetValueWrapper().SetValueFromText(test.tooLong), std::exception);
    }
}

// An empty text that was entered is stored as spaces and shows as nothing, so the question marks
// tell the two states apart.
TEST_F(StringParameter, PackedTextThatWasNeverWrittenShowsQuestionMarks) {
    EXPECT_EQ(m_factory.CreateStringParameter(1, {}, TYPE_PACKED_ASCII, 8)->GetEngineeringValue(),
              u"????????");
}

TEST_F(StringParameter, ImpossibleLengthReservesNothing) {
    // Six characters of 6 bits make 36 bits, which do not fill whole bytes.
    EXPECT_THROW(m_factory.CreateStringParameter(1, {}, TYPE_PACKED_ASCII, 6), std::range_error);
    EXPECT_EQ(GetValues(), u"");
}

TEST_F(StringParameter, DefaultsAreChecked) {
    CStringParameter& octets = *m_factory.CreateStringParameter(1, {}, TYPE_OCTET_STRING, 2);
    EXPECT_EQ(octets.GetDefaultValue(), u"0000");
    // A default must already be in upper case, whereas an entered ab12 is accepted and converted.
    EXPECT_THROW(octets.SetDefaultValue(u"ab12"), std::invalid_argument);
    octets.SetDefaultValue(u"AB12");
    octets.ApplyDefaultValue();
    EXPECT_EQ(octets.GetEngineeringValue(), u"AB12");
}

}  // namespace
