/*
 * Takes bus information objects through creation by bus category, reading, writing, cloning and
 * comparing. CreateBusInformation picks the class, ReadFromXML or Parse fills the object from a
 * text, and WriteToXML gives a text that must match character by character. The modified flag runs
 * through the tests: it is set in a new object, cleared by ReadFromXML and set by Parse. HART
 * keeps its address as text and Profibus as a number, which decides what is written and what
 * counts as equal.
 */
#include "fdt/HART/SlaveAddressInfo.h"
#include "fdt/Profibus/MasterSlaveBusInfo.h"
#include "tests/support/CapturedLog.h"
#include "tests/support/ExpectError.h"

namespace {

constexpr const OLECHAR* PROFIBUS = u"036D1499-387B-11D4-86E1-00E0987270B9";
constexpr const OLECHAR* HART = u"036d1498-387b-11d4-86e1-00e0987270b9";

_bstr_t Wrap(const _bstr_t& element) {
    return u"<BusInformation xmlns='x-schema:DTMParameterSchema.xml' "
           u"xmlns:fdt='x-schema:FDTDataTypesSchema.xml' >\n" +
           element + u"\n</BusInformation>";
}

_bstr_t Hart(const _bstr_t& attributes) {
    return Wrap(u"<SlaveAddress " + attributes + u"/>");
}

_bstr_t Profibus(const _bstr_t& attributes) {
    return Wrap(u"<MasterSlaveBus " + attributes + u"/>");
}

TEST(BusInformation, IsMadeByBusCategory) {
    EXPECT_NE(dynamic_cast<CSlaveAddressInfo*>(CreateBusInformation(HART).get()), nullptr);
    EXPECT_NE(dynamic_cast<CMasterSlaveBusInfo*>(CreateBusInformation(PROFIBUS).get()), nullptr);
    EXPECT_EQ(CreateBusInformation(u"{036D1498-387B-11D4-86E1-00E0987270B9}"), nullptr);

    // A category added to the global table is found by its exact spelling, so OTHER gives null.
    // The table is cleared at the end because the entry would otherwise still be there for later
    // tests.
    g_busInformationPrototypes[u"Other"] = CreateBusInformation(HART);
    EXPECT_NE(CreateBusInformation(u"Other"), nullptr);
    EXPECT_EQ(CreateBusInformation(u"OTHER"), nullptr);
    g_busInformationPrototypes.clear();
}

TEST(BusInformation, WritesWhatItRead) {
    struct Case {
        const OLECHAR* category;
        _bstr_t text;
        _bstr_t written;
    };
    // HART writes 007 back as it came, Profibus writes the number 7. Special characters come out
    // as numeric references, an ampersand as 38. The third, fifth and sixth texts hold nothing the
    // object can use, which gives empty attributes and no error.
    const Case cases[] = {
        {HART, Hart(u"slaveAddress='007'"), Hart(u"slaveAddress='007' ")},
        {HART, Hart(u"fdt:writeAccess='&amp;&#10;&apos;&lt;' slaveAddress='5' fdt:readAccess='1'"),
         Hart(u"slaveAddress='5' fdt:readAccess='1' fdt:writeAccess='&#38;&#10;&#39;&#60;' ")},
        {HART, Profibus(u"busAddress='5'"), Hart(u"slaveAddress='' ")},
        {PROFIBUS, Profibus(u"busAddress='007' busMasterConfigurationPart='\"x>'"),
         Profibus(u"busAddress='7' busMasterConfigurationPart='\"x&#62;' ")},
        {PROFIBUS, u"<FDT/>", Profibus(u"busAddress='' busMasterConfigurationPart='' ")},
        // Stored by a device that had none.
        {PROFIBUS, u"", Profibus(u"busAddress='' busMasterConfigurationPart='' ")},
    };
    for (const Case& example : cases) {
        const std::unique_ptr<CBusInformation> information = CreateBusInformation(example.category);
        EXPECT_TRUE(information->IsModified());
        information->ReadFromXML(example.text);
        EXPECT_EQ(information->WriteToXML(), example.written);
        EXPECT_FALSE(information->IsModified());

        // A clone starts as modified even when its source is not. It still is after its own
        // WriteToXML, so it was ReadFromXML that cleared the flag of the source.
        const std::unique_ptr<CBusInformation> clone = information->Clone();
        EXPECT_EQ(clone->WriteToXML(), example.written);
        EXPECT_TRUE(clone->IsModified());
    }
}

TEST(BusInformation, RefusesTextsWithoutAnAddress) {
    struct Case {
        const OLECHAR* category;
        _bstr_t text;
        ErrorCode error;
        const OLECHAR* details;
    };
    // The Profibus address is converted before the configuration part is looked for: 4294967296,
    // one more than 32 unsigned bits can hold, is reported as out of range although that part is
    // missing as well.
    const Case cases[] = {
        {HART, Hart(u""), ERROR_INVALID_XPATH, u"//BusInformation/SlaveAddress/@slaveAddress"},
        {HART, Hart(u"slaveAddress=''"), ERROR_STANDARD_EXCEPTION, u"Input is empty"},
        {HART, Hart(u"slaveAddress='-1'"), ERROR_STANDARD_EXCEPTION, u"Input format is not valid"},
        {PROFIBUS, Hart(u"slaveAddress='1'"), ERROR_INVALID_XPATH,
         u"//BusInformation/MasterSlaveBus/@busAddress"},
        {PROFIBUS, Profibus(u"busAddress='1'"), ERROR_INVALID_XPATH,
         u"//BusInformation/MasterSlaveBus/@busMasterConfigurationPart"},
        {PROFIBUS, Profibus(u"busAddress='4294967296'"), ERROR_STANDARD_EXCEPTION, u"Value is out of range"},
    };
    for (const Case& example : cases) {
        const std::unique_ptr<CBusInformation> information = CreateBusInformation(example.category);
        // Cleared first because a new object counts as modified; otherwise the check below could
        // not show that a failed read leaves the flag alone.
        information->ResetModified();
        EXPECT_ERROR(information->ReadFromXML(example.text), example.error, example.details);
        EXPECT_FALSE(information->IsModified());
    }
}

TEST(BusInformation, IsEqualWhenItLeadsToTheSameDevice) {
    const auto make = [](const OLECHAR* category, const _bstr_t& text) {
        std::unique_ptr<CBusInformation> information = CreateBusInformation(category);
        information->ResetModified();
        information->Parse(text);
        EXPECT_TRUE(information->IsModified());
        return information;
    };
    // HART compares addresses as text, so 5 and 05 differ, while Profibus compares numbers and
    // finds them equal. Access rights do not count, but the case of the configuration part does.
    const auto hart = make(HART, Hart(u"slaveAddress='5'"));
    const auto bus = make(PROFIBUS, Profibus(u"busAddress='5' busMasterConfigurationPart='a'"));
    EXPECT_TRUE(hart->IsEqual(*make(HART, Hart(u"slaveAddress='5' fdt:readAccess='1'"))));
    EXPECT_FALSE(hart->IsEqual(*make(HART, Hart(u"slaveAddress='05'"))));
    EXPECT_TRUE(bus->IsEqual(*make(PROFIBUS, Profibus(u"busAddress='05' busMasterConfigurationPart='a'"))));
    EXPECT_FALSE(bus->IsEqual(*make(PROFIBUS, Profibus(u"busAddress='5' busMasterConfigurationPart='A'"))));

    const CapturedLog log;
    EXPECT_FALSE(hart->IsEqual(*bus));
    EXPECT_FALSE(bus->IsEqual(*hart));
    // Parse takes 300 but IsEqual does not, so this object is not even equal to itself. The three
    // refused comparisons leave three log records.
    const auto tooLarge = make(PROFIBUS, Profibus(u"busAddress='300' busMasterConfigurationPart='a'"));
    EXPECT_FALSE(tooLarge->IsEqual(*tooLarge));
    EXPECT_EQ(log.Records().size(), 3u);
}

TEST(BusInformation, GivesAwayCopiesOfItsElement) {
    const std::unique_ptr<CBusInformation> information = CreateBusInformation(HART);
    const XMLNodePtr node = information->GetClonedNode();
    ASSERT_TRUE(node);
    EXPECT_EQ(node->nodeName(), u"BusInformation");
    EXPECT_FALSE(node->parentNode());
    node->removeChild(node->selectSingleNode(u"SlaveAddress"));
    EXPECT_TRUE(information->GetClonedNode()->selectSingleNode(u"SlaveAddress"));
}

}  // namespace
