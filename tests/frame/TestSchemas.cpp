/*
 * Feeds small XML documents to the schema loader and compares what it says of them, once for each
 * folder of schemas. A table holds valid documents, each with one change of its text that must
 * make it invalid and a piece of the reason that must then be given. Three of the tests take their
 * documents from this table and vary them by searching for exact text, so its wording is shared
 * between them. Check turns the verdict of the loader into a string that is empty for a valid
 * document.
 */
#include <gtest/gtest.h>

#include "foundation/Paths.h"
#include "foundation/XMLLoader.h"
#include "foundation/XMLUtilities.h"

namespace {

// A document of one kind, and a change that spoils it.
struct Kind {
    // Has to be valid with both folders of schemas, since the same table serves both.
    std::string document;
    // Must occur in the document, or the test fails; of several places the last one is changed.
    std::string part;
    // Takes the place of the part. When empty, the part is cut out, as with fdt:id='7', whose
    // absence must be reported.
    std::string spoiled;
    // A piece of the message is enough: "nodeId must be" leaves open how the loader words the
    // permitted range.
    std::string reason;
};

// The rest starts inside the root tag, which is still open, so it may bring attributes first and
// has to close the tag itself. With "DTMState" and a rest of "><DtmStateTransition>...", the
// default namespace becomes x-schema:DTMStateSchema.xml and the leading > ends the tag.
std::string Root(const std::string& schema, const std::string& rest) {
    return "<FDT xmlns='x-schema:" + schema + "Schema.xml' xmlns:fdt='x-schema:FDTDataTypesSchema.xml' " +
           "xmlns:fftypes='x-schema:FdtFFDataTypesSchema.xml' xmlns:fms='x-schema:FdtFFFmsSchema.xml' " +
           "xmlns:appId='x-schema:FDTApplicationIdSchema.xml' xmlns:func='x-schema:DTMFunctionsSchema.xml' " +
           "xmlns:ops='x-schema:FDTOperationPhaseSchema.xml' "
           "xmlns:dtmInfo='x-schema:DTMInformationSchema.xml' " +
           rest + "</FDT>";
}

// Strings at this level are built in the order of their definitions, so the fragments have to stay
// above kinds, which joins them while it is built. The additions test looks for subDeviceType='',
// path='a.ico' and the end tag exactly as they are written here.
const std::string deviceType =
    "<fdt:DtmDeviceType subDeviceType='' deviceTypeId='7'><fdt:VersionInformation name='Actuator' vendor='' "
    "version='1.0' date=''/><fdt:BusCategories><fdt:BusCategory "
    "busCategory='036D1691-387B-11D4-86E1-00E0987270B9' "
    "busCategoryName='FF H1'><fdt:CommunicationTypeEntry communicationType='required'/></fdt:BusCategory>"
    "</fdt:BusCategories><fdt:DeviceIcon path='a.ico'/></fdt:DtmDeviceType>";

// The first variable holds a text, the second a number with unit, range and status. The table cuts
// out the StringData of the first: its Variant is then empty, and the reason has to list what
// could stand there.
const std::string variables =
    "<ExportedVariables><fdt:DtmVariables name='DTM Variables'>"
    "<fdt:DtmVariable name='Vfd.0.PdTag'><fdt:Value><fdt:Variant dataType='ascii'><fdt:StringData string=''/>"
    "</fdt:Variant></fdt:Value></fdt:DtmVariable>"
    "<fdt:DtmVariable name='Torque'><fdt:Value><fdt:Variant dataType='float' byteLength='4'>"
    "<fdt:NumberData number='12.5'/></fdt:Variant></fdt:Value>"
    "<fdt:Unit><fdt:EnumeratorVariable><fdt:Variable><fdt:EnumeratorEntry index='1' "
    "name='Nm'/></fdt:Variable>"
    "</fdt:EnumeratorVariable></fdt:Unit>"
    "<fdt:Ranges><fdt:Range><fdt:LowerRange><fdt:NumberData number='0'/></fdt:LowerRange>"
    "<fdt:UpperRange><fdt:NumberData number='100'/></fdt:UpperRange></fdt:Range></fdt:Ranges>"
    "<fdt:StatusInformation readAccess='1' writeAccess='0'><fdt:EnumeratorEntry index='0' name=''/>"
    "</fdt:StatusInformation></fdt:DtmVariable></fdt:DtmVariables></ExportedVariables>";

// Starts with the > that closes the tag left open by Root. The additions test puts
// defaultFunctionId='2' in front of it, which makes that an attribute of FDT. Just the second
// function has functionId='10', so cutting out this text leaves the first one whole.
const std::string functions =
    "><Functions label='---' fdt:name='' help=''>"
    "<StandardFunction fdt:name='2' help='' printableStandardFunction='1' functionId='2'>"
    "<Status toggle='0' checked='0' hidden='0' enabled='1' separator='0'/>"
    "<appId:ApplicationId applicationId='fdtOfflineParameterize'/></StandardFunction>"
    "<Function fdt:name='10' help='' printable='0' label='About' hasGUI='1' resizable='1' functionId='10'>"
    "<Status toggle='0' checked='0' hidden='0' enabled='1' separator='0'/></Function></Functions>";

// Also serves as the part of one entry, which cuts the whole element out of a query, so that
// SmQueryFB comes where an address is expected.
const std::string address = "<fftypes:DataLinkAddress linkId='0' nodeId='20' selector='0'/>";

// Other tests reach the first four entries by index: 0 is the device information, 1 the full
// parameters, 2 the parameters of an empty device, 3 the functions. New entries therefore belong
// behind these. Many changes are small on purpose: nodeId 65536 is one more than 16 bits can hold,
// 'Online' differs from 'online' by its case alone, and func:functionId without its prefix is a
// different attribute, because a default namespace does not apply to attributes.
const Kind kinds[] = {
    {Root("DTMInformation",
          "><DtmInfo><fdt:VersionInformation name='DTM'/><FDTVersion major='1' minor='2'/>"
          "<DtmDeviceTypes>" +
              deviceType + "</DtmDeviceTypes></DtmInfo>"),
     "major='1'", "major='one'", "major must be"},
    {Root("DTMParameter",
          "fdt:storageState='persistent' fdt:dataSetState='default'>" + deviceType +
              "<DtmDevice fdt:tag='{P-101}'><fdt:ChannelReferences><fdt:ChannelReference idref='7'/>"
              "</fdt:ChannelReferences><BusInformation><SlaveAddress slaveAddress='5'/>"
              "</BusInformation>" +
              variables + "</DtmDevice>"),
     "<fdt:StringData string=''/>", "", "expected: NumberData StringData"},
    {Root("DTMParameter",
          "fdt:storageState='transient' fdt:dataSetState='validModified'><fdt:DtmDeviceType/>"
          "<DtmDevice fdt:tag=''/>"),
     "validModified", "modified", "fdt:dataSetState must be"},
    {Root("DTMFunctions", functions), "functionId='10'", "", "functionId is missing"},
    {Root("DTMFunctionCall",
          "><FDTFunctionCall func:functionId='2' ops:operationPhase='notSupported'>"
          "<appId:ApplicationId applicationId='fdtOnlineParameterize'/></FDTFunctionCall>"),
     "func:functionId", "functionId", "functionId is not allowed"},
    {Root("DTMDocumentation",
          "title=''><fdt:VersionInformation name='' vendor='' version='' date=''/>"
          "<DocumentVariables fdt:name=''><DocumentVariables fdt:name='Torque'/>"
          "<DocumentVariable fdt:name='Tag' fdt:display='M1' fdt:statusFlag='ok'/>"
          "</DocumentVariables>"),
     "fdt:display='M1'", "", "fdt:display is missing"},
    {Root("DTMProtocols", "><fdt:BusCategories><fdt:BusCategory busCategory='1'/></fdt:BusCategories>"),
     "busCategory=", "category=", "category is not allowed"},
    {Root("DTMDeviceList", "><DeviceList><Device fdt:tag='M1'/><Device/></DeviceList>"), "<Device/>",
     "<Devices/>", "Devices is not allowed here; expected: Device"},
    {Root("DTMState",
          "><DtmStateTransition><PreviousState fdt:dtmStateMachine='online'/><CurrentState "
          "fdt:dtmStateMachine='communicationSet'/><fdt:CommunicationError communicationError='abort' "
          "tag='M1'/></DtmStateTransition>"),
     "'online'", "'Online'", "dtmStateMachine must be"},
    {Root("FDTUserInformation", "><FDTUserInformation userLevel='maintenance' administrator='1'/>"),
     "maintenance", "Maintenance", "must be one of observer operator maintenance planningEngineer"},
    {Root("FDTUserMessage",
          "><FDTUserMessage messageType='messageQuestion' messageButtons='buttonsOkCancel' "
          "messageDefault='buttonCancel' title=''><TextLine fdt:string='Go on?'/></FDTUserMessage>"),
     "buttonCancel", "nobutton", "messageDefault must be"},
    {Root("FDTOperationPhase", "><FDTOperationPhase operationPhase='service'/>"), "service", "repair",
     "operationPhase must be"},
    {Root("FDTConnectResponse", "><ParentVersion><dtmInfo:FDTVersion major='0' minor='0'/></ParentVersion>"),
     "minor='0'", "", "minor is missing"},
    {Root("FDTBasicChannelParameter",
          "><FDTChannelType><fdt:VersionInformation name=''/></FDTChannelType>"
          "<FDTBasicChannel fdt:tag='T' fdt:id='7'/>"),
     "fdt:id='7'", "", "fdt:id is missing"},
    {Root("FdtFFChannelParameter",
          "><FDTChannelType><fdt:VersionInformation name='N'/></FDTChannelType>"
          "<FDTChannel fdt:tag='T' fdt:id='7' protectedByChannelAssignment='0' number='1' "
          "dataType='FloatingPoint' fdt:signalType='output'/>"),
     "FloatingPoint", "float", "dataType must be"},
    {Root("FDTFailSafeData", ">"), "></FDT>", ">0</FDT>", "cannot hold text"},
    {Root("FdtFFH1Communication", "><SmFindTagQuery fftypes:communicationReference='c'>" + address +
                                      "<SmQueryFB fdt:tag='FB' elementID='7'/></SmFindTagQuery>"),
     address, "", "expected: fftypes:DataLinkAddress"},
    {Root("FdtFFH1Communication",
          "><fms:FmsInitiateRequest connectOption='NMAAccess' "
          "fftypes:communicationReference='c' fdt:tag='M1'>" +
              address + "<fftypes:VfdTag vfdTag=''/></fms:FmsInitiateRequest>"),
     "nodeId='20'", "nodeId='65536'", "nodeId must be"},
    {Root("FdtFFH1Communication",
          "><fms:FmsWriteRequest fftypes:communicationReference='c'>"
          "<fms:AccessSpecificationVar><fftypes:Index fdt:index='1010'/>"
          "</fms:AccessSpecificationVar><fftypes:SubIndex subIndex='3'/>"
          "<fdt:CommunicationData byteArray='12AB'/></fms:FmsWriteRequest>"),
     "<fdt:CommunicationData byteArray='12AB'/>", "", "expected: fdt:CommunicationData"},
    {Root("FdtFFH1Communication",
          "><fms:FmsGetOdRequest fftypes:communicationReference='c' allAttributes='1' "
          "startFlag='0'><fms:AccessSpecificationOd><fms:StartIndex fdt:index='0'/>"
          "</fms:AccessSpecificationOd></fms:FmsGetOdRequest>"),
     "startFlag='0'", "startFlag='no'", "startFlag must be"},
    {"<TopologyScan xmlns='x-schema:DTMTopologyScanSchema.xml'/>", "/>", ">1</TopologyScan>",
     "cannot hold text"},
    {"<FDT><CommunicationError xmlns='x-schema:FDTDataTypesSchema.xml' communicationError='abort' "
     "tag='M1'/></FDT>",
     "abort", "aborted", "communicationError must be"},
};

std::string Replace(std::string text, const std::string& part, const std::string& replacement) {
    const std::size_t place = text.rfind(part);
    EXPECT_NE(place, text.npos) << part;
    // EXPECT_NE does not leave the function, and replace would throw for a place beyond the end,
    // so a text without the part is returned unchanged.
    return place == text.npos ? text : text.replace(place, part.size(), replacement);
}

// GoogleTest makes a new fixture for each test and each folder, so no test sees the loader or the
// schemas of another one.
class FrameSchemas : public testing::TestWithParam<const OLECHAR*> {
protected:
    FrameSchemas() {
        EXPECT_TRUE(
            loader.CreateSchemaCacheFromFolder(GetModuleDirectory() + u"schemas\\" + GetParam(), true));
    }

    // The reason against the document; empty when it is valid.
    std::string Check(const std::string& xml) {
        if (loader.IsValid({}, _bstr_t::FromUtf8(xml), true))
            return {};
        // Belongs to the check just made, so it is fetched before the loader is used again.
        return loader.GetLastErrorText().ToUtf8();
    }

    CXMLLoaderImpl loader;
};

TEST_P(FrameSchemas, AcceptEveryKindOfDocumentAndRefuseItSpoiled) {
    for (const Kind& kind : kinds) {
        // The unchanged document comes first: once it is valid, a refusal of the spoiled one can
        // only come from the change.
        EXPECT_EQ(Check(kind.document), "") << kind.document;
        const std::string reason = Check(Replace(kind.document, kind.part, kind.spoiled));
        EXPECT_NE(reason.find(kind.reason), reason.npos) << kind.reason << "\n" << reason;
    }
}

TEST_P(FrameSchemas, KnowTheAdditionsOnlyFromVersion121On) {
    const std::string& information = kinds[0].document;
    const std::string& parameters = kinds[1].document;
    // Each document has one addition, beside the name that the older schemas must give in their
    // refusal. Where just a value is new, as with fdtIdentify, this is the name of its attribute.
    // SlaveAddress is in the unchanged parameters as well; new is the second entry beside it.
    const std::pair<std::string, const char*> additions[] = {
        {Replace(information, "minor='2'", "minor='2' release='1'"), "release"},
        {Replace(information, "<DtmDeviceTypes>",
                 "<DtmSchemaPaths><DtmSchemaPath fdt:busCategory='1' "
                 "fdt:path='p'/></DtmSchemaPaths><DtmDeviceTypes>"),
         "DtmSchemaPaths"},
        {Replace(information, "path='a.ico'", "path='a.ico' deviceGraphicState='oem'"), "deviceGraphicState"},
        {Replace(information, "subDeviceType=''", "dtmDevTypeID='1'"), "dtmDevTypeID"},
        {Replace(information, "subDeviceType=''", "classificationId='controlValve'"), "classificationId"},
        {Replace(
             information, "</fdt:DtmDeviceType>",
             "<fdt:DtmDocuments><fdt:DtmDocument label='' documentClassification='help'><fdt:DocumentUrl "
             "url=''/>"
             "</fdt:DtmDocument></fdt:DtmDocuments><fdt:DeviceBitmap path='' deviceGraphicState='device'/>"
             "<fdt:DataSetFormats><fdt:Current dataSetID='1'/></fdt:DataSetFormats></fdt:DtmDeviceType>"),
         "DtmDocuments"},
        {Replace(parameters, "fdt:storageState", "fdt:modifiedInDevice='0' fdt:storageState"),
         "modifiedInDevice"},
        {Replace(parameters, "idref='7'/>",
                 "idref='7'><fdt:ChannelInformation><fdt:ChannelModes><fdt:ChannelMode "
                 "channelMode='processValue'/>"
                 "</fdt:ChannelModes></fdt:ChannelInformation></fdt:ChannelReference>"),
         "ChannelInformation"},
        {Replace(parameters, "<SlaveAddress", "<UserDefinedBus/><SlaveAddress"), "SlaveAddress"},
        {Replace(kinds[3].document, "><Functions", " defaultFunctionId='2'><Functions"), "defaultFunctionId"},
        {Replace(kinds[3].document, "fdtOfflineParameterize", "fdtIdentify"), "applicationId"},
    };
    // The string view makes this a comparison of characters; two plain pointers would be compared
    // by their addresses.
    const bool isKnown = GetParam() == std::u16string_view(u"Fdt1.2.1");
    for (const auto& [document, addition] : additions) {
        const std::string reason = Check(document);
        EXPECT_EQ(reason.empty(), isKnown) << document << "\n" << reason;
        // With Fdt1.2.1 there is no reason to search. With Fdt1.2 it has to name the addition, so
        // a document refused for something else does not pass.
        EXPECT_TRUE(isKnown || reason.find(addition) != reason.npos) << reason;
    }
}

TEST_P(FrameSchemas, TellTheirCommunicationVersion) {
    // The text has no schemaVersion, so the value has to be added while loading. Both folders must
    // give 1.21, whatever their own name says.
    const XMLDocumentPtr document =
        loader.LoadFromString(u"<FDT xmlns='x-schema:FdtFFH1CommunicationSchema.xml'><ConnectRequest/></FDT>",
                              true, g_nullNamespaceManager);
    EXPECT_EQ(CXMLUtilities::GetAttributeValue(document, u"//FDT", u"schemaVersion"), u"1.21");
}

TEST_P(FrameSchemas, AcceptTheBusManagementTemplate) {
    // This path depends on the current directory, unlike that of the schemas, which starts from
    // the directory of the module.
    const XMLDocumentPtr bus =
        loader.LoadFromFile(u".\\XML\\FdtFFH1ManagementTemplate.xml", false, g_nullNamespaceManager);
    // Reads the bus anew with every call, so a change made to it in between shows in the next
    // document.
    const auto inParameterDocument = [&] {
        // The empty device of entry 2 is opened up to take the BusInformation. The xml text has
        // its attributes in double quotes, which is why the list below is searched for with them.
        return Replace(kinds[2].document, "<DtmDevice fdt:tag=''/>",
                       "<DtmDevice fdt:tag=''>" + bus->selectSingleNode(u"//BusInformation")->xml().ToUtf8() +
                           "</DtmDevice>");
    };
    EXPECT_EQ(Check(inParameterDocument()), "");
    // Without a device the entries of a list stay empty.
    EXPECT_EQ(Check(Replace(inParameterDocument(), "<ListOfFbStartEntries fftypes:listCount=\"0\"/>",
                            "<ListOfFbStartEntries fftypes:listCount='1'><FbStartEntry>"
                            "<StartTimeOffset startTimeOffset=''/><FbObjectIndex fdt:index=''/>"
                            "<fftypes:VfdRef vfdRef=''/></FbStartEntry></ListOfFbStartEntries>")),
              "");
    // Comes last because it changes the loaded template itself. With T2 gone, T3 follows too early
    // and must be refused at that place.
    CXMLUtilities::RemoveXMLElement(bus->selectSingleNode(u"//SMIB/SmAgent/T2"));
    EXPECT_NE(Check(inParameterDocument()).find("T3 is not allowed here; expected: T2"), std::string::npos);
}

// These are names of folders below schemas. The additions test compares with the second one, so
// both places have to change together.
INSTANTIATE_TEST_SUITE_P(Versions, FrameSchemas, testing::Values(u"Fdt1.2", u"Fdt1.2.1"));

}  // namespace
