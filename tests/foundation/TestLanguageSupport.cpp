/*
 * Checks the texts that are looked up by key in a chosen language. They come from an XML file,
 * picked by exact or by closest language number, or from a binary file, and serve GetText, error
 * messages and the translation of attributes in braces. A key without a text in the chosen
 * language falls back to English, then to the key behind a marker. The tests on error words and on
 * translation go through the shared GetLanguageSupport object and must clear it at their end; the
 * others fill objects of their own.
 */
#include <gtest/gtest.h>

#include <filesystem>
#include <functional>
#include <random>
#include <regex>

#include "foundation/ErrorTexts.h"
#include "foundation/Exception.h"
#include "foundation/LanguageSupportImpl.h"
#include "foundation/XMLLoader.h"
#include "platform/Clock.h"
#include "platform/Files.h"
#include "tests/support/TemporaryFolder.h"

namespace {

// STROKE and ERROR_TEXT_587 have no German text, so a German lookup of them shows whether the
// fallback to English works.
constexpr const char* twoLanguages = R"(<texts>
  <languages><language lcid="1033" code="en"/><language lcid="1031" code="de"/></languages>
  <text key="ERROR_TEXT_525"><locale code="en">Rejected</locale><locale code="de">Abgelehnt</locale></text>
  <text key="ERROR_TEXT_587"><locale code="en">Model</locale></text>
  <text key="TORQUE"><locale code="en">Torque</locale><locale code="de">Drehmoment</locale></text>
  <text key="STROKE"><locale code="en">Stroke</locale></text>
</texts>)";

// Returns what the body throws, or an error that is not set when nothing is thrown. Exceptions of
// other types pass through and fail the test.
CBaseException ErrorOf(const std::function<void()>& body) {
    try {
        body();
        return {};
    } catch (const CBaseException& error) {
        return error;
    }
}

class LanguageSupport : public testing::Test {
protected:
    // Must stay in front of m_file, whose initializer already writes into this folder.
    TemporaryFolder m_folder;
    _bstr_t m_file = m_folder.Write("Language.xml", twoLanguages);
    CLanguageSupportImpl m_texts;
};

TEST_F(LanguageSupport, AnswersInTheChosenLanguageThenInEnglish) {
    m_texts.SetLanguageFromFile(m_file, u"1033", false);
    m_texts.SetLanguageFromFile(m_file, u"1031", false);
    EXPECT_EQ(m_texts.GetLcid(), u"1031");
    EXPECT_EQ(m_texts.GetText(u"TORQUE"), u"Drehmoment");
    EXPECT_EQ(m_texts.GetText(u"STROKE"), u"Stroke");
    // HasText looks at the chosen language alone, so it says no although GetText has just found
    // the English word.
    EXPECT_FALSE(m_texts.HasText(u"STROKE"));
    EXPECT_EQ(m_texts.GetText(u"VALVE"), u"##VALVE");
    m_texts.SetMissingTextMarker(u"?");
    EXPECT_EQ(m_texts.GetText(u"VALVE"), u"?VALVE");

    // Marks the loaded texts: a second reading of the file would bring Drehmoment back.
    m_texts.SetText(u"TORQUE", u"changed");
    m_texts.SetLanguageFromFile(m_file, u"1031", false);
    EXPECT_EQ(m_texts.GetText(u"TORQUE"), u"changed") << "the same language is not loaded again";
}

TEST_F(LanguageSupport, ReadsTheFileOnlyForAnotherLanguage) {
    EXPECT_TRUE(m_texts.SetClosestLanguage(m_file, u"1031"));
    EXPECT_EQ(m_texts.GetText(u"TORQUE"), u"Drehmoment");
    EXPECT_EQ(m_texts.GetText(u"STROKE"), u"Stroke");
    // With the file gone, a call that returns normally proves that nothing was read. Asking for
    // 1033 does need the file, so it throws, and the German texts stay in place.
    std::filesystem::remove(NativePath(m_file));
    EXPECT_FALSE(m_texts.SetClosestLanguage(m_file, u"1031"));
    EXPECT_EQ(ErrorOf([&] { m_texts.SetClosestLanguage(m_file, u"1033"); }).GetCode(),
              ERROR_MISSING_RESOURCE);
    EXPECT_EQ(m_texts.GetText(u"TORQUE"), u"Drehmoment");
}

TEST_F(LanguageSupport, ChoosesTheClosestLanguage) {
    const _bstr_t file = m_folder.Write("Common.xml", R"(<texts><languages>
        <language lcid="1033" code="en"/><language lcid="9" code="en"/><language lcid="7" code="de"/>
        <language lcid="2055" code="ch"/></languages></texts>)");
    // An exact match wins, so 2055 does not become 7. Otherwise the low ten bits, the primary
    // language, are tried: 3079 is 3072 + 7 and gives 7. For 1036 that would be 12, which is not
    // listed, so neutral English, 9, is taken, as it is for text that is no language number.
    const std::pair<const OLECHAR*, const OLECHAR*> cases[] = {
        {u"2055", u"2055"}, {u"3079", u"7"}, {u"1036", u"9"}, {u"-1", u"9"}, {u"' or '1'='1", u"9"}};
    for (const auto& [wanted, closest] : cases) {
        m_texts.SetClosestLanguage(file, wanted);
        EXPECT_EQ(m_texts.GetLcid(), closest);
    }
}

TEST_F(LanguageSupport, ReadsAFileAgainThatWasAwayWhenItWasChosen) {
    SteppedClock clock;
    // This gives a path but creates no file, so the first choice fails.
    const _bstr_t file = m_folder.DrivePath("Late.xml");
    EXPECT_EQ(ErrorOf([&] { m_texts.SetClosestLanguage(file, u"1031"); }).GetCode(), ERROR_MISSING_RESOURCE);
    m_folder.Write("Late.xml", twoLanguages);
    clock.Step(1000);
    // The failed choice is remembered: GetText reads the file by itself once the clock has moved
    // on, with no second call of SetClosestLanguage.
    EXPECT_EQ(m_texts.GetText(u"TORQUE"), u"Drehmoment");
}

TEST_F(LanguageSupport, GivesErrorsTheirWords) {
    const CBaseException rejected(u"Here", ERROR_REJECTED_BY_STATE_MACHINE);
    EXPECT_EQ(rejected.GetMessage(), u"Operation rejected by the state machine");
    GetLanguageSupport().SetLanguageFromFile(m_file, u"1033", false);
    GetLanguageSupport().SetLanguageFromFile(m_file, u"1031", false);
    // The words are looked up when GetMessage is called, not when the error is made, so an error
    // that already exists changes its language too.
    EXPECT_EQ(rejected.GetMessage(), u"Abgelehnt");
    EXPECT_EQ(CBaseException(u"Here", ERROR_DEVICE_MODEL).GetMessage(), u"Model");
    // The file has no text for this code in either language, so the built-in words remain.
    EXPECT_EQ(CBaseException(u"Here", ERROR_DTM_BUSY).GetMessage(), u"DTM is busy");
    // The object is shared by the whole program; without this, later tests would get German
    // messages.
    GetLanguageSupport().Clear();
}

TEST_F(LanguageSupport, KeepsItsTextsWhenALanguageCannotBeLoaded) {
    m_texts.SetLanguageFromFile(m_file, u"1033", false);
    const _bstr_t damaged = m_folder.Write("Damaged.xml", "<texts>");
    struct Case {
        std::function<void()> load;
        std::uint16_t code;
        const char* details;
    };
    // Here 1036 is refused and named in the details, where SetClosestLanguage would have settled
    // for another language. Broken XML counts as a missing resource when it comes from a file and
    // as a COM error when it comes from a string. The absent binary file gives 2, the system's
    // number for a file that is not found.
    const Case cases[] = {
        {[&] { m_texts.SetLanguageFromFile(m_file, u"1036", false); }, ERROR_LANGUAGE_NOT_SUPPORTED, "1036"},
        {[&] { m_texts.SetLanguageFromFile(m_file, u"' or '1'='1", false); }, ERROR_LANGUAGE_NOT_SUPPORTED,
         "' or '1'='1"},
        {[&] { m_texts.SetLanguageFromFile(damaged, u"1033", false); }, ERROR_MISSING_RESOURCE, "Error #: "},
        {[&] { m_texts.SetLanguageFromString(u"<texts>", u"1033", false); }, ERROR_COM_EXCEPTION, "Report:"},
        {[&] { m_texts.SetLanguageFromBinaryFile(m_folder.DrivePath("none"), false); }, 2, ""},
    };
    for (const Case& expected : cases) {
        const CBaseException error = ErrorOf(expected.load);
        EXPECT_EQ(error.GetCode(), expected.code);
        EXPECT_TRUE(error.GetDetails().ToUtf8().starts_with(expected.details)) << error.GetDetails();
        // Checked after each failure: a load must not drop the old texts before the new ones are
        // complete.
        EXPECT_EQ(m_texts.GetText(u"TORQUE"), u"Torque");
    }
}

TEST_F(LanguageSupport, TranslatesBracedAttributes) {
    GetLanguageSupport().SetText(u"TORQUE", u"{0} Nm of {0}");
    // The argument fills the first {0} alone.
    EXPECT_EQ(TranslateWithArgument(u"TORQUE", u"7"), u"7 Nm of {0}");
    const XMLDocumentPtr foreign =
        GetXMLLoader().LoadFromString(u"<a tag='{P-101}' b='{TORQUE}'/>", false, g_nullNamespaceManager);
    // Keep leaves braces with an unknown key as they are, so a value such as {P-101} that merely
    // looks like a key survives.
    CTranslator().TranslateAttributeValues(foreign, CTranslator::UnknownKeys::Keep);
    EXPECT_EQ(foreign->documentElement()->xml(), u"<a tag=\"{P-101}\" b=\"{0} Nm of {0}\"/>");

    const XMLDocumentPtr document = GetXMLLoader().LoadFromString(
        u"<a b='{TORQUE}'><c d='{}' e='{TORQUE' f='x{TORQUE}' g='{'/></a>", false, g_nullNamespaceManager);
    // By default an unknown key is marked: the empty key in d becomes the bare marker ##. Only
    // values that are enclosed in braces as a whole are translated, so e, f and g stay.
    CTranslator().TranslateAttributeValues(document);
    EXPECT_EQ(document->documentElement()->xml(),
              u"<a b=\"{0} Nm of {0}\"><c d=\"##\" e=\"{TORQUE\" f=\"x{TORQUE}\" g=\"{\"/></a>");
    GetLanguageSupport().Clear();
}

// Appends four bytes with the lowest first: 1031 is 0x407 and becomes 07 04 00 00.
void AppendNumber(std::string& bytes, std::uint32_t number) {
    for (int shift = 0; shift < 32; shift += 8)
        bytes += static_cast<char>(number >> shift);
}

// Writes the length in characters without the terminator, then two bytes per character, low byte
// first, then two zero bytes. "A" thus takes 4 + 2 + 2 = 8 bytes.
void AppendText(std::string& bytes, std::u16string_view text) {
    AppendNumber(bytes, static_cast<std::uint32_t>(text.size()));
    for (const char16_t character : text) {
        bytes += static_cast<char>(character);
        bytes += static_cast<char>(character >> 8);
    }
    bytes.append(2, '\0');
}

std::string BinaryFile() {
    std::string bytes;
    AppendNumber(bytes, 1031);
    AppendText(bytes, u"A");
    AppendText(bytes, u"Öffnen");
    AppendText(bytes, u"B");
    AppendText(bytes, u"Schließen");
    return bytes;
}

TEST_F(LanguageSupport, ReadsBinaryFilesUpToWhereTheyEnd) {
    const std::string whole = BinaryFile();
    // The language number, the key "A" with 8 bytes and "Öffnen" with 4 + 12 + 2 = 18 bytes, so
    // the first pair ends at byte 30.
    const std::size_t endOfFirst = 4 + 8 + 18;
    // Cuts the file at each possible place, from empty to whole. A pair that is cut off is left
    // out, while the pairs in front of it remain usable.
    for (std::size_t size = 0; size <= whole.size(); ++size) {
        CLanguageSupportImpl texts;
        texts.SetLanguageFromBinaryFile(m_folder.Write("Language.bin", whole.substr(0, size)), false);
        // Four bytes hold the number completely, but it is taken only when more follows.
        EXPECT_EQ(texts.GetLcid(), size > 4 ? u"1031" : u"");
        // The last byte of a terminator may be missing.
        EXPECT_EQ(texts.GetText(u"A"), size >= endOfFirst - 1 ? u"Öffnen" : u"##A") << size;
        EXPECT_EQ(texts.GetText(u"B"), size >= whole.size() - 1 ? u"Schließen" : u"##B") << size;
    }
}

TEST_F(LanguageSupport, SurvivesDamagedBinaryFiles) {
    const std::string whole = BinaryFile();
    // A length whose end is a small number again when it is computed in 32 bits.
    std::string wrapping = whole;
    // Overwrites the length of the first key. 0x7FFFFFFE characters are 0xFFFFFFFC bytes; added to
    // the start of the text at byte 8, this gives 4 in 32 bits, which would seem to lie within the
    // file.
    wrapping.replace(4, 4, "\xFE\xFF\xFF\x7F");
    CLanguageSupportImpl texts;
    texts.SetLanguageFromBinaryFile(m_folder.Write("Language.bin", wrapping), false);
    EXPECT_EQ(texts.GetText(u"A"), u"##A");

    // The fixed seed gives the same damage in each run, so a failure can be repeated.
    std::mt19937 random(20240501);
    for (int round = 0; round < 500; ++round) {
        std::string damaged = whole.substr(0, random() % (whole.size() + 1));
        for (std::size_t changes = random() % 6; changes > 0 && !damaged.empty(); --changes)
            damaged[random() % damaged.size()] = static_cast<char>(random());
        CLanguageSupportImpl any;
        any.SetLanguageFromBinaryFile(m_folder.Write("Language.bin", damaged), false);
        // The bound is the size of the whole file, not of the damaged one, because the answer ##A
        // is longer than a file cut to nothing.
        EXPECT_LE(any.GetText(u"A").length(), whole.size());
    }
}

class ShippedTexts : public testing::Test {
protected:
    void SetUp() override { m_texts.SetLanguageFromFile(u".\\NLS\\Language.xml", u"1033", false); }

    CLanguageSupportImpl m_texts;
};

TEST_F(ShippedTexts, HaveEveryError) {
    for (int code = 512; code <= 585; ++code) {
        const auto number = static_cast<std::uint16_t>(code);
        // The shipped English words must equal the built-in ones, so a changed wording has to be
        // changed in both places.
        EXPECT_EQ(m_texts.GetText(m_texts.GetErrorTextKey(number)), GetDefaultErrorTexts().GetText(number));
    }
    EXPECT_TRUE(m_texts.HasText(m_texts.GetErrorTextKey(ERROR_DEVICE_MODEL)));
    CLanguageSupportImpl neutral;
    // The neutral number 9 must be offered by the file as a language of its own, beside 1033.
    neutral.SetLanguageFromFile(u".\\NLS\\Language.xml", u"9", false);
    EXPECT_EQ(neutral.GetText(u"Torque_menu_Label"), u"Torque");
}

// Collects the placeholders of each text in their order and compares them as one string. Two
// limits in a text give %.10g%.10g, so a lost, added, swapped or differently typed place shows up,
// while the words around it may change freely.
TEST_F(ShippedTexts, HavePlacesForWhatIsFilledIn) {
    const std::pair<const OLECHAR*, const char*> placeholders[] = {
        {u"PARAMETER_ID_NOT_FOUND", "%u"},
        {u"PARAMETER_ID_DUPLICATE", "%u"},
        {u"EDMERROR_ENGINEERING_VALUE_STRING_LENGTH_EXCEEDED", "%d"},
        {u"EDMERROR_ENGINEERING_VALUE_OUT_OF_RANGE", "%.10g%.10g"},
        {u"UPLOAD_SERVICE_ERROR_READING_PARAM", "%s%u"},
        {u"DOWNLOAD_SERVICE_ERROR_WRITING_PARAM", "%s"},
        {u"COMMUNICATION_SERVICE_ERROR_READING_PARAM", "%s"},
        {u"ERROR_WRITING_PARAM", "%s"},
        {u"COMMUNICATION_SERVICE_PARAM_NOT_EXIST", "%u"},
        {u"FMS_READ_SERVICE_ERROR_WITHOUT_SUBINDEX", "%d%d%u"},
        {u"FMS_READ_SERVICE_ERROR_WITH_SUBINDEX", "%d%d%u%u"},
        {u"FMS_WRITE_SERVICE_ERROR_WITHOUT_SUBINDEX", "%d%d%u"},
        {u"FMS_WRITE_SERVICE_ERROR_WITH_SUBINDEX", "%d%d%u%u"},
        {u"ERROR_MISMATCH_COMMAND_1", "%X%X%X%X%X%X%X%X"},
        {u"PARAMETER_INVALID_INPUT_FORMAT", "{0}"},
        {u"DEVICE_COMMUNICATION_ERROR", ""},
    };
    // Matches a percent sign, an optional width or precision and one further character, or the
    // literal {0}.
    const std::regex placeholder(R"(%[.0-9]*.|\{0\})");
    for (const auto& [key, expected] : placeholders) {
        const std::string text = m_texts.GetText(key).ToUtf8();
        std::string found;
        for (std::sregex_iterator match(text.begin(), text.end(), placeholder), end; match != end; ++match)
            found += match->str();
        EXPECT_EQ(found, expected) << text;
    }
}

}  // namespace
