/*
 * Checks the filters that take out of a document what the FDT 1.2 schemas refuse, with one table
 * row each for parameters, information and functions. Every row goes through two extenders: that
 * of 1.2.1 must leave the text alone, that of 1.2 must turn it into exactly the expected text.
 * Schema checks before and after show that the change was needed and is enough. Two further tests
 * look at the log and at a text that cannot be parsed.
 */
#include <sstream>

#include "fdt/FdtVersionExtender.h"
#include "tests/support/CapturedLog.h"
#include "tests/support/SchemaTest.h"
#include "tests/support/TestDtm.h"

namespace {

// One row of the table: a filter method, the schema of the document it works on, and the document
// before and after the filter of 1.2.
struct FilterCase {
    const char* name;
    // Points to a member of the base class, so that the same row can be applied to the filters of
    // both versions. The method changes the text in place.
    void (CXMLTagFilterBase::*filter)(_bstr_t&);
    // The file name alone; Document makes it the default namespace of the root.
    const OLECHAR* schema;
    // Each from the attributes of the root on.
    const OLECHAR* before;
    // Both texts go through Document, so their indentation here plays no part in the comparison.
    const OLECHAR* after;
};

// Parameters: the first of two BusInformation elements stays, and an upper range with TimeData
// stays as an empty element. Information: of the icons a (oem), b and c only b stays; of a
// (device) and b (oem) only a, without its state. Functions: the standard function for fdtIdentify
// becomes a Function labelled with that id, and its printableStandardFunction becomes printable,
// while fdtDiagnosis stays a standard function. Function 3 loses fdtMainOperation but keeps
// fdtForce. StandardFunctions groups become Functions labelled with their own application id.
const FilterCase cases[] = {
    {"Parameters", &CXMLTagFilterBase::FilterParameterDocument, u"DTMParameterSchema.xml",
     uR"( fdt:storageState='persistent' fdt:dataSetState='default' fdt:modifiedInDevice='0'>
        <fdt:DtmDeviceType classificationId='controlValve'/>
        <DtmDevice fdt:tag='T'>
            <fdt:ChannelReferences><fdt:ChannelReference idref='1'>
                <fdt:ChannelInformation><fdt:ChannelModes/></fdt:ChannelInformation>
            </fdt:ChannelReference></fdt:ChannelReferences>
            <BusInformation fdt:busCategory='X'>
                <fdt:BusRedundancy/><SlaveAddress slaveAddress='5'/><UserDefinedBus/>
            </BusInformation>
            <BusInformation><UserDefinedBus/></BusInformation>
            <ExportedVariables><fdt:DtmVariables name='V'><fdt:DtmVariable name='v'>
                <fdt:Value><fdt:Variant dataType='float'><fdt:NumberData number='1'/></fdt:Variant></fdt:Value>
                <fdt:Ranges><fdt:Range>
                    <fdt:LowerRange><fdt:NumberData number='0'/></fdt:LowerRange>
                    <fdt:UpperRange><fdt:TimeData time='t'/></fdt:UpperRange>
                    <fdt:LowerRawValue/><fdt:UpperRawValue/>
                </fdt:Range></fdt:Ranges>
                <fdt:SemanticInformation/><fdt:SemanticInformation/>
            </fdt:DtmVariable></fdt:DtmVariables></ExportedVariables>
        </DtmDevice></FDT>)",
     uR"( fdt:storageState='persistent' fdt:dataSetState='default'>
        <fdt:DtmDeviceType/>
        <DtmDevice fdt:tag='T'>
            <fdt:ChannelReferences><fdt:ChannelReference idref='1'/></fdt:ChannelReferences>
            <BusInformation><SlaveAddress slaveAddress='5'/></BusInformation>
            <ExportedVariables><fdt:DtmVariables name='V'><fdt:DtmVariable name='v'>
                <fdt:Value><fdt:Variant dataType='float'><fdt:NumberData number='1'/></fdt:Variant></fdt:Value>
                <fdt:Ranges><fdt:Range>
                    <fdt:LowerRange><fdt:NumberData number='0'/></fdt:LowerRange><fdt:UpperRange/>
                </fdt:Range></fdt:Ranges>
            </fdt:DtmVariable></fdt:DtmVariables></ExportedVariables>
        </DtmDevice></FDT>)"},

    {"Information", &CXMLTagFilterBase::FilterInformationDocument, u"DTMInformationSchema.xml",
     uR"(><DtmInfo>
        <fdt:VersionInformation name='N'/>
        <FDTVersion major='1' minor='2' release='1' build='0'/>
        <DtmSchemaPaths/>
        <DtmDeviceTypes>
            <fdt:DtmDeviceType manufacturerId='7' classificationId='actuator' deviceTypeInformationPath='p'
                               dtmDevTypeID='d' dtmDevTypeIDVersion='1'>
                <fdt:BusCategories><fdt:BusCategory busCategory='X'>
                    <fdt:CommunicationTypeEntry communicationType='required'/>
                    <fdt:PhysicalLayer/><fdt:PhysicalLayer/>
                </fdt:BusCategory></fdt:BusCategories>
                <fdt:DeviceIcon path='a' deviceGraphicState='oem'/>
                <fdt:DeviceIcon path='b'/>
                <fdt:DeviceIcon path='c'/>
                <fdt:DtmDocuments/>
                <fdt:DeviceBitmap path='a'/><fdt:DeviceBitmap path='b'/>
                <fdt:ClassificationIds/>
                <fdt:DataSetFormats><fdt:Current dataSetID='s'/></fdt:DataSetFormats>
                <fdt:DeviceTypeVariants><fdt:DeviceTypeVariant/></fdt:DeviceTypeVariants>
            </fdt:DtmDeviceType>
            <fdt:DtmDeviceType>
                <fdt:DeviceIcon path='a' deviceGraphicState='device'/>
                <fdt:DeviceIcon path='b' deviceGraphicState='oem'/>
            </fdt:DtmDeviceType>
        </DtmDeviceTypes></DtmInfo></FDT>)",
     uR"(><DtmInfo>
        <fdt:VersionInformation name='N'/>
        <FDTVersion major='1' minor='2'/>
        <DtmDeviceTypes>
            <fdt:DtmDeviceType manufacturerId='7' classificationId='actuator'>
                <fdt:BusCategories><fdt:BusCategory busCategory='X'>
                    <fdt:CommunicationTypeEntry communicationType='required'/>
                </fdt:BusCategory></fdt:BusCategories>
                <fdt:DeviceIcon path='b'/>
            </fdt:DtmDeviceType>
            <fdt:DtmDeviceType><fdt:DeviceIcon path='a'/></fdt:DtmDeviceType>
        </DtmDeviceTypes></DtmInfo></FDT>)"},

    {"Functions", &CXMLTagFilterBase::FilterFunctionsDocument, u"DTMFunctionsSchema.xml",
     uR"( defaultFunctionId='1'>
        <Functions label='L' moduleId='1'>
            <StandardFunction functionId='1' printableStandardFunction='1' resizableStandardFunction='0'>
                <Status toggle='0' checked='0' hidden='0' enabled='1' separator='0'/>
                <appId:ApplicationId applicationId='fdtIdentify'/>
            </StandardFunction>
            <StandardFunction functionId='2' printableStandardFunction='1'>
                <Status toggle='0' checked='0' hidden='0' enabled='1' separator='0'/>
                <appId:ApplicationId applicationId='fdtDiagnosis'/>
            </StandardFunction>
            <Function functionId='3' label='3'>
                <Status toggle='0' checked='0' hidden='0' enabled='1' separator='0'/>
                <appId:FDTApplicationIds>
                    <appId:ApplicationId applicationId='fdtMainOperation'/>
                    <appId:ApplicationId applicationId='fdtForce'/>
                </appId:FDTApplicationIds>
            </Function>
        </Functions>
        <StandardFunctions moduleId='2'>
            <appId:ApplicationId applicationId='fdtCalibration'/>
            <StandardFunctions help='h'>
                <appId:ApplicationId applicationId='fdtNetworkManagement'/>
                <StandardFunction functionId='4'>
                    <Status toggle='0' checked='0' hidden='0' enabled='1' separator='0'/>
                    <appId:ApplicationId applicationId='fdtCalibration'/>
                </StandardFunction>
            </StandardFunctions>
        </StandardFunctions></FDT>)",
     uR"(>
        <Functions label='L'>
            <Function functionId='1' label='fdtIdentify' printable='1' resizable='0'>
                <Status toggle='0' checked='0' hidden='0' enabled='1' separator='0'/>
            </Function>
            <StandardFunction functionId='2' printableStandardFunction='1'>
                <Status toggle='0' checked='0' hidden='0' enabled='1' separator='0'/>
                <appId:ApplicationId applicationId='fdtDiagnosis'/>
            </StandardFunction>
            <Function functionId='3' label='3'>
                <Status toggle='0' checked='0' hidden='0' enabled='1' separator='0'/>
                <appId:FDTApplicationIds><appId:ApplicationId applicationId='fdtForce'/></appId:FDTApplicationIds>
            </Function>
        </Functions>
        <Functions label='fdtCalibration'>
            <Functions help='h' label='fdtNetworkManagement'>
                <Function functionId='4' label='fdtCalibration'>
                    <Status toggle='0' checked='0' hidden='0' enabled='1' separator='0'/>
                </Function>
            </Functions>
        </Functions></FDT>)"},
};

class TagFilter : public SchemaTest, public testing::WithParamInterface<FilterCase> {
protected:
    // Parses the text and writes it out again, so that original, filtered and expected documents
    // share one form and can be compared as strings. It needs GetParam and therefore works only
    // inside a parameterized test.
    static _bstr_t Document(const OLECHAR* content) {
        // The start tag of the root is left open: the content begins with more root attributes or
        // with the closing bracket. All three namespaces are declared even where a prefix is not
        // used, so the roots before and after differ only in what the row says. The first piece is
        // a _bstr_t because two plain character pointers cannot be added.
        const _bstr_t text = _bstr_t(u"<FDT xmlns='x-schema:") + GetParam().schema +
                             u"' xmlns:fdt='x-schema:FDTDataTypesSchema.xml' "
                             u"xmlns:appId='x-schema:FDTApplicationIdSchema.xml'" +
                             content;
        return GetXMLLoader().LoadFromString(text, false, g_nullNamespaceManager)->xml();
    }

    // Lives as long as the test and takes up the records of the filters, which this test does not
    // examine.
    const CapturedLog log;
    TestStatus status;
};

TEST_P(TagFilter, MakesWhatAnOldFrameRefusesAcceptable) {
    const FilterCase& test = GetParam();
    const _bstr_t original = Document(test.before);
    // The document has to be valid at the start; otherwise its refusal by the older schemas would
    // say nothing about the version.
    ASSERT_EQ(Check(original), "");
    // The filters work in place, so the original is kept for the comparison.
    _bstr_t document = original;
    (CFdtVersionExtender_1_2_1(status).GetTagFilter().*test.filter)(document);
    // For 1.2.1 there is nothing to take out, and the text must come back unchanged to the letter.
    EXPECT_EQ(document, original);

    // From here on Check uses the schemas of 1.2. The document must fail there first, or the row
    // would not prove that its filter is needed.
    UseSchemas(u"Fdt1.2");
    ASSERT_NE(Check(document), "");
    (CFdtVersionExtender_1_2(status).GetTagFilter().*test.filter)(document);
    // Validity alone would not do: a filter that removes too much could still leave a valid
    // document.
    EXPECT_EQ(document, Document(test.after));
    EXPECT_EQ(Check(document), "");
}

// The row's name becomes part of the test's name, so it must be unique and consist of letters and
// digits.
INSTANTIATE_TEST_SUITE_P(Documents, TagFilter, testing::ValuesIn(cases),
                         [](const auto& test) { return std::string(test.param.name); });

TEST(TagFilterLog, SaysWhatHasChanged) {
    TestStatus status;
    const CapturedLog log;
    // The filter does not depend on a valid document: this one declares no namespaces at all. Its
    // two BusInformation elements make the filter remove one.
    _bstr_t document = u"<FDT><DtmDevice><BusInformation/><BusInformation/></DtmDevice></FDT>";
    CXMLTagFilter_1_2(status).FilterParameterDocument(document);
    // Records about attributes have level 3 and those about elements level 2. Their order is
    // checked as well.
    const std::vector<std::string> expected = {
        R"(Level: 3, TAG: Removed attribute "fdt:modifiedInDevice" from node "FDT" in ParameterDocument)",
        R"(Level: 2, TAG: Removed element "BusInformation" from ParameterDocument)",
        R"(Level: 3, TAG: Removed attribute "fdt:busCategory" from node "BusInformation" in ParameterDocument)",
    };
    std::vector<std::string> records;
    for (const std::string& record : log.Records()) {
        std::istringstream lines(record);
        std::string level, location, message;
        // A record has its level, its location and its message on separate lines. Each getline
        // returns the stream, so the calls can be nested and run from the inside out. The location
        // is read only to get past it and is left out of the comparison.
        std::getline(std::getline(std::getline(lines, level), location), message);
        records.push_back(level + ": " + message);
    }
    EXPECT_EQ(records, expected);
}

TEST(TagFilterLog, HasTheFailureWhenATextCannotBeRead) {
    TestStatus status;
    const CapturedLog log;
    for (const FilterCase& test : cases) {
        // The root is never closed, so parsing fails. The filter must not throw then, and the
        // caller keeps the text as it was.
        _bstr_t document = u"<FDT>";
        (CXMLTagFilter_1_2(status).*test.filter)(document);
        EXPECT_EQ(document, u"<FDT>");
    }
    // Each failed call writes exactly one record, so three rows give three.
    EXPECT_EQ(log.Records().size(), std::size(cases));
}

}  // namespace
