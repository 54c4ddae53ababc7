/*
 * Tests CDeviceType, which reads and edits one fdt:DtmDeviceType element in place. The tests build
 * it from a complete information document, so that the result can be compared as text and checked
 * against the schema. They pin down when the modified flag changes, which objects share an
 * element, which graphic or document answers a request that has no exact match, and where new
 * children go. Missing values may throw, give an empty text or be logged, depending on the method.
 */
#include "fdt/DeviceType.h"
#include "tests/support/CapturedLog.h"
#include "tests/support/ExpectError.h"
#include "tests/support/SchemaTest.h"
#include "tests/support/TemporaryFolder.h"
#include "tests/support/TestDtm.h"

namespace {

constexpr const OLECHAR* HART = u"036D1498-387B-11D4-86E1-00E0987270B9";
constexpr const OLECHAR* FIELDBUS = u"036D1691-387B-11D4-86E1-00E0987270B9";

// Passed to a device type to make it keep the path of an information file; without a status the
// file's text is kept.
class StatusOfVersion121 : public TestStatus {
public:
    FdtVersion GetFdtVersion() override { return FdtVersion::Fdt_1_2_1; }
};

class DeviceType : public SchemaTest {
protected:
    // Puts the given attributes and children into a complete document, from which the constructor
    // picks the device type.
    static _bstr_t Document(const _bstr_t& attributes, const _bstr_t& children = {}) {
        return u"<FDT xmlns='x-schema:DTMInformationSchema.xml' xmlns:fdt='x-schema:FDTDataTypesSchema.xml'>"
               u"<DtmInfo><fdt:VersionInformation name='DTM'/><FDTVersion major='1' minor='2'/>"
               u"<DtmDeviceTypes><fdt:DtmDeviceType " +
               attributes + u">" + children + u"</fdt:DtmDeviceType></DtmDeviceTypes></DtmInfo></FDT>";
    }

    // The element without its namespace declaration.
    static std::string Text(CDeviceType& type) {
        std::string text = type.WriteToXML().ToUtf8();
        const std::string declaration = " xmlns:fdt=\"x-schema:FDTDataTypesSchema.xml\"";
        const std::size_t place = text.find(declaration);
        // If the declaration is not found, the text is returned unchanged.
        return place == text.npos ? text : text.erase(place, declaration.size());
    }

    StatusOfVersion121 m_status;
};

TEST_F(DeviceType, RefusesEverythingWhileEmpty) {
    CDeviceType type;
    DtmDocument document;
    // An object that has read nothing already counts as modified.
    EXPECT_TRUE(type.IsModified());
    EXPECT_ERROR(type.WriteToXML(), ERROR_NOT_INITIALIZED, u"");
    EXPECT_ERROR(type.GetNode(), ERROR_NOT_INITIALIZED, u"");
    EXPECT_ERROR(type.GetVerInfo_Vendor(), ERROR_NOT_INITIALIZED, u"");
    EXPECT_ERROR(type.HasProtocol(HART), ERROR_NOT_INITIALIZED, u"");
    // These log every other failure.
    EXPECT_ERROR(type.GetCurrentDataSetFormat(), ERROR_NOT_INITIALIZED, u"");
    EXPECT_ERROR(type.GetDeviceIcon(GRAPHIC_STATE_OEM), ERROR_NOT_INITIALIZED, u"");
    EXPECT_ERROR(type.GetDtmDocument(DOCUMENT_HELP, 0, document), ERROR_NOT_INITIALIZED, u"");
    EXPECT_ERROR(type.SetDtmDevTypeID(u"1"), ERROR_NOT_INITIALIZED, u"");
    EXPECT_ERROR(type.SetDeviceTypeInformationFromFile(u"x"), ERROR_NOT_INITIALIZED, u"");
    EXPECT_ERROR(type.AddBusCategory(HART, {}, COMMUNICATION_BOTH), ERROR_NOT_INITIALIZED, u"");
}

TEST_F(DeviceType, KeepsItsElementWhenANewTextHasNone) {
    CDeviceType type(Document(u"subDeviceType='A'"), nullptr);
    EXPECT_TRUE(type.IsModified());
    // Prefix and name are right but the namespace is not, so no device type is found. The error
    // carries the refused text.
    const _bstr_t foreign = u"<fdt:DtmDeviceType xmlns:fdt='other'/>";
    EXPECT_ERROR(type.ReadFromXML(foreign), ERROR_INVALID_XML_FORMAT, foreign);
    EXPECT_EQ(Text(type), "<fdt:DtmDeviceType subDeviceType=\"A\"/>");
    // Construction sets the flag and a failed read leaves it alone; the successful read below
    // clears it.
    EXPECT_TRUE(type.IsModified());
    type.ReadFromXML(type.WriteToXML());
    EXPECT_FALSE(type.IsModified());
}

TEST_F(DeviceType, ReadsItsValues) {
    CDeviceType type(Document(u"manufacturerId='4294967295' deviceTypeId='-5' dtmDevTypeID='ID'",
                              u"<fdt:VersionInformation vendor='V' date='2024-05-31'/>"),
                     nullptr);
    // The largest unsigned 32-bit number still fits, while -5 is refused, and so is a version that
    // is absent.
    EXPECT_EQ(type.GetManufacturerId(), 4294967295u);
    EXPECT_THROW(type.GetDeviceTypeId(), std::exception);
    EXPECT_THROW(type.GetDtmDevTypeIDVersion(), std::exception);
    EXPECT_EQ(type.GetDtmDevTypeID(), u"ID");
    EXPECT_EQ(type.GetVerInfo_Vendor(), u"V");
    // A missing version is an empty text, but a missing name is an error that states the path
    // searched.
    EXPECT_EQ(type.GetVerInfo_Version(), u"");
    EXPECT_ERROR(type.GetVerInfo_Name(), ERROR_INVALID_XPATH, u"fdt:VersionInformation/@name");
    EXPECT_EQ(type.GetVerInfo_Date(false), u"2024-05-31");
    EXPECT_EQ(type.GetVerInfo_Date(true), u"5/31/2024");
    // The setter takes any text. 2023 has no 29 February, so the date fails just when it is asked
    // for in its formatted form.
    type.SetVersionInfo(u"N", {}, {}, u"2023-02-29");
    EXPECT_THROW(type.GetVerInfo_Date(true), _com_error);
    EXPECT_EQ(type.GetVerInfo_Name(), u"N");
}

TEST_F(DeviceType, CopiesShareTheElement) {
    CDeviceType type(Document(u""), nullptr);
    type.ResetModified();
    CDeviceType copy;
    // The copy gets the same element but keeps its own modified flag, so a change through it is
    // visible here without marking this object.
    type.CopyTo(copy);
    copy.SetSubDeviceType(u"A");
    EXPECT_EQ(type.GetSubDeviceType(), u"A");
    EXPECT_TRUE(type.IsEqual(copy));
    EXPECT_TRUE(copy.IsModified());
    EXPECT_FALSE(type.IsModified());

    // GetNode hands out a separate node: the B set on it does not reach the device type.
    type.GetNode()->asElement()->setAttribute(u"subDeviceType", u"B");
    EXPECT_EQ(type.GetSubDeviceType(), u"A");
}

TEST_F(DeviceType, TellsProtocolsByWhetherTheyAreRequired) {
    CDeviceType type(Document(u"",
                              u"<fdt:BusCategories><fdt:BusCategory busCategory='1'/>"
                              u"<fdt:BusCategory busCategory='abc'/></fdt:BusCategories>"),
                     nullptr);
    type.ResetModified();
    // Checks the extracted protocols against the schema and lists their ids in document order,
    // each followed by a space.
    const auto tell = [](const _bstr_t& protocols) {
        EXPECT_EQ(Check(protocols), "");
        std::string ids;
        for (const XMLNodePtr id : GetXMLLoader()
                                       .LoadFromString(protocols, false, g_nullNamespaceManager)
                                       ->selectNodes(u"//fdt:BusCategory/@busCategory"))
            ids += id->text().ToUtf8() + " ";
        return ids;
    };
    // The complete id has to match, but not its case: "ABC" finds "abc", "AB" does not.
    EXPECT_TRUE(type.HasProtocol(u"ABC"));
    EXPECT_FALSE(type.HasProtocol(u"AB"));
    // A category without a communication type counts as required, not as supported, so both given
    // ones appear in the second list and none in the first.
    EXPECT_ERROR(type.ExtractSupportedProtocols(), ERROR_NO_PROTOCOLS_AVAILABLE, u"");
    EXPECT_EQ(tell(type.ExtractRequiredProtocols()), "1 abc ");
    EXPECT_FALSE(type.IsModified());
    // Extracting has added the missing entry to both categories, without setting the modified
    // flag.
    EXPECT_EQ(type.GetElement()->selectNodes(u".//fdt:CommunicationTypeEntry")->length(), 2);

    type.AddBusCategory(HART, u"HART", COMMUNICATION_SUPPORTED);
    // A category for both directions is in both lists. New categories go to the front, so this one
    // precedes HART, and both precede the given ones.
    type.AddBusCategory(FIELDBUS, {}, COMMUNICATION_BOTH);
    EXPECT_EQ(tell(type.ExtractSupportedProtocols()), (_bstr_t(FIELDBUS) + u" " + HART + u" ").ToUtf8());
    EXPECT_EQ(tell(type.ExtractRequiredProtocols()), _bstr_t(FIELDBUS).ToUtf8() + " 1 abc ");
    EXPECT_ERROR(CDeviceType(Document(u""), nullptr).ExtractRequiredProtocols(), ERROR_NO_PROTOCOLS_AVAILABLE,
                 u"");
}

TEST_F(DeviceType, FindsGraphicsByState) {
    CDeviceType type(Document(u"", u"<fdt:DeviceIcon path='general'/>"), nullptr);
    // While it is the only icon, the one without a state answers for another state as well.
    EXPECT_EQ(type.GetDeviceIcon(GRAPHIC_STATE_DIAGNOSIS), u"general");
    EXPECT_EQ(type.GetDeviceBitmap(GRAPHIC_STATE_DIAGNOSIS), u"");

    // Icons with a state pile up and the newest one answers. One without a state replaces its
    // predecessor, so "changed" takes the place of "general" and three remain.
    type.AddDeviceIcon(GRAPHIC_STATE_DIAGNOSIS, u"old");
    type.AddDeviceIcon(GRAPHIC_STATE_DIAGNOSIS, u"new");
    type.AddDeviceIcon(GRAPHIC_STATE_NONE, u"changed");
    EXPECT_EQ(type.GetElement()->selectNodes(u"fdt:DeviceIcon")->length(), 3);
    // With several icons present, the one without a state no longer stands in.
    EXPECT_EQ(type.GetDeviceIcon(GRAPHIC_STATE_DEVICE), u"");
    EXPECT_EQ(type.GetDeviceIcon(GRAPHIC_STATE_DIAGNOSIS), u"new");
    EXPECT_EQ(type.GetDeviceIcon(GRAPHIC_STATE_NONE), u"changed");

    type.AddDeviceBitmap(GRAPHIC_STATE_NONE, u"bitmap");
    EXPECT_EQ(type.GetDeviceBitmap(GRAPHIC_STATE_NONE), u"bitmap");
    // Bitmaps have no such fallback, even if there is just one.
    EXPECT_EQ(type.GetDeviceBitmap(GRAPHIC_STATE_OEM), u"");
}

TEST_F(DeviceType, FindsDocumentsByClassificationAndLanguage) {
    CDeviceType type(Document(u""), nullptr);
    type.AddDtmDocument(DOCUMENT_HELP, 0, {u"Help", DOCUMENT_URL, u"http://x", {}});
    DtmDocument found;
    found.parameters = u"kept";
    // The only help document answers for any language asked here. A URL has no parameters, so that
    // field keeps what the caller put in.
    EXPECT_TRUE(type.GetDtmDocument(DOCUMENT_HELP, 1031, found));
    EXPECT_EQ(found.label, u"Help");
    EXPECT_EQ(found.kind, DOCUMENT_URL);
    EXPECT_EQ(found.target, u"http://x");
    EXPECT_EQ(found.parameters, u"kept");

    type.AddDtmDocument(DOCUMENT_HELP, 1033, {u"Tool", DOCUMENT_EXE, u"x.exe", u"-a"});
    // Once there are two help documents, the language has to match. The classification has to
    // match in any case.
    EXPECT_FALSE(type.GetDtmDocument(DOCUMENT_HELP, 1031, found));
    EXPECT_FALSE(type.GetDtmDocument(DOCUMENT_TECHNICAL, 0, found));
    EXPECT_TRUE(type.GetDtmDocument(DOCUMENT_HELP, 1033, found));
    EXPECT_EQ(found.target, u"x.exe");
    EXPECT_EQ(found.parameters, u"-a");
}

TEST_F(DeviceType, BuildsItsChildrenInTheOrderOfTheSchema) {
    CDeviceType type(Document(u"", u"<fdt:ClassificationIds/>"), nullptr);
    type.ResetModified();
    const CapturedLog log;
    // A supported format needs a current one before it. Without it the call does not throw; it
    // writes one log record and changes nothing.
    type.AddSupportedDataSetFormat(u"0", SUPPORT_FULL, {});
    EXPECT_FALSE(type.IsModified());
    ASSERT_EQ(log.Records().size(), 1u);
    EXPECT_NE(log.Records()[0].find("You should call CDeviceType::AddCurrentDataSetFormat first."),
              std::string::npos);

    // Called in an order unlike that of the schema, to show that each child finds its own place
    // around the existing ClassificationIds. Supported formats keep the order of the calls.
    type.AddCurrentDataSetFormat(u"1", {});
    type.AddSupportedDataSetFormat(u"2", SUPPORT_PARTIAL, {});
    type.AddSupportedDataSetFormat(u"3", SUPPORT_FULL, u"old");
    type.AddDeviceBitmap(GRAPHIC_STATE_DEVICE, u"b");
    type.AddDtmDocument(DOCUMENT_MISCELLANEOUS, 7, {u"L", DOCUMENT_FILE, u"f", u"unused"});
    type.AddDeviceIcon(GRAPHIC_STATE_NONE, u"i");
    type.AddBusCategory(u"B", u"Bus", COMMUNICATION_BOTH);
    type.SetVersionInfo(u"N", u"V", u"1", {});
    // Empty dates and descriptions are written as empty attributes. A bus for both directions gets
    // two entries, and the parameters of a plain file are left out.
    EXPECT_EQ(Text(type),
              "<fdt:DtmDeviceType>"
              "<fdt:VersionInformation name=\"N\" vendor=\"V\" version=\"1\" date=\"\"/>"
              "<fdt:BusCategories><fdt:BusCategory busCategory=\"B\" busCategoryName=\"Bus\">"
              "<fdt:CommunicationTypeEntry communicationType=\"supported\"/>"
              "<fdt:CommunicationTypeEntry communicationType=\"required\"/>"
              "</fdt:BusCategory></fdt:BusCategories>"
              "<fdt:DeviceIcon path=\"i\"/>"
              "<fdt:DtmDocuments><fdt:DtmDocument label=\"L\" documentClassification=\"miscellaneous\" "
              "documentLanguageId=\"7\"><fdt:DocumentFile file=\"f\"/></fdt:DtmDocument></fdt:DtmDocuments>"
              "<fdt:DeviceBitmap deviceGraphicState=\"device\" path=\"b\"/>"
              "<fdt:ClassificationIds/>"
              "<fdt:DataSetFormats><fdt:Current dataSetID=\"1\"/>"
              "<fdt:Supported dataSetID=\"2\" levelOfSupport=\"partial\" description=\"\"/>"
              "<fdt:Supported dataSetID=\"3\" levelOfSupport=\"full\" description=\"old\"/>"
              "</fdt:DataSetFormats></fdt:DtmDeviceType>");
    // Checks the owning document, since the children were added inside it.
    EXPECT_EQ(Check(type.GetElement()->ownerDocument()->xml()), "");
    EXPECT_EQ(type.GetCurrentDataSetFormat(), u"1");
}

TEST_F(DeviceType, TakesItsInformationFromAFile) {
    const TemporaryFolder folder;
    // The explicit length keeps the zero byte and the four characters behind it in the file.
    // Reading stops at the zero, so "text" is what arrives.
    const _bstr_t file = folder.Write("type.txt", std::string("text\0rest", 9));
    CDeviceType type(Document(u""), nullptr);
    type.SetDeviceTypeInformationFromFile(file);
    EXPECT_EQ(Text(type), "<fdt:DtmDeviceType deviceTypeInformation=\"text\"/>");

    const _bstr_t empty = folder.Write("empty.txt", "");
    // With this status the path is stored, even for an empty file, and the text already there
    // stays.
    CDeviceType later(Document(u"deviceTypeInformation='old'"), &m_status);
    later.SetDeviceTypeInformationFromFile(empty);
    EXPECT_EQ(later.GetDeviceTypeInformation(), u"old");
    EXPECT_EQ(later.GetDeviceTypeInformationPath(), empty);

    const CapturedLog log;
    later.SetDeviceTypeInformationFromFile(folder.DrivePath("missing"));
    // A missing file is logged, not thrown, and the earlier path survives.
    EXPECT_EQ(later.GetDeviceTypeInformationPath(), empty);
    ASSERT_EQ(log.Records().size(), 1u);
    EXPECT_NE(log.Records()[0].find("Missing File"), std::string::npos);
}

}  // namespace
