#include <algorithm>
#include <atomic>
#include <thread>

#include "DeviceModel/DocumentationService.h"
#include "DeviceModel/MenuBuilder.h"
#include "fdt/DeviceType.h"
#include "foundation/Paths.h"
#include "foundation/XMLLoader.h"
#include "foundation/XMLUtilities.h"
#include "platform/Numbers.h"
#include "tests/support/CapturedLog.h"
#include "tests/support/TestDeviceModel.h"
#include "tests/support/TestDtm.h"

namespace {

using Texts = std::vector<std::string>;

constexpr std::int32_t OFFLINE_FUNCTION = 2;
constexpr std::int32_t ONLINE_FUNCTION = 3;
constexpr std::int32_t SECTIONS = 4;
constexpr const OLECHAR* PROG_ID = u"Test.UICtrl";

class TestFunctions : public IFunctionInformation {
public:
    void CheckFunctionAvailable(std::int32_t id, bool) override {
        if (id != ONLINE_FUNCTION)
            throw CBaseException(CLocation("TestFunctions"), ERROR_FUNCTION_NOT_FOUND);
    }
    _bstr_t BuildFunctionCall(std::int32_t, bool, std::int32_t, std::int32_t) override { return u"call"; }
    _bstr_t FindActiveXProgId(const _bstr_t&) override { return PROG_ID; }
};

// The lists and variables of a documentation, in their order: "list{variable=value variable=value unit
// 0..9}".
std::string Summarize(const XMLNodePtr& list) {
    std::string text = CXMLUtilities::GetAttributeValue(list, {}, u"fdt:name").ToUtf8() + "{";
    for (const XMLNodePtr node : list->childNodes()) {
        if (text.back() != '{')
            text += " ";
        if (node->nodeName() == u"DocumentVariables") {
            text += Summarize(node);
            continue;
        }
        text += CXMLUtilities::GetAttributeValue(node, {}, u"fdt:name").ToUtf8() + "=";
        text += CXMLUtilities::GetAttributeValue(node, {}, u"fdt:display").ToUtf8();
        if (const XMLNodePtr unit = node->selectSingleNode(u".//fdt:EnumeratorEntry/@name"))
            text += " " + unit->text().ToUtf8();
        if (const XMLNodePtr ranges = node->selectSingleNode(u"fdt:Ranges"))
            text += " " + CXMLUtilities::GetNodeValue(ranges, u".//fdt:LowerRange/*/@number").ToUtf8() +
                    ".." + CXMLUtilities::GetNodeValue(ranges, u".//fdt:UpperRange/*/@number").ToUtf8();
    }
    return text + "}";
}

class DocumentationService : public testing::Test {
protected:
    DocumentationService() {
        GetXMLLoader().CreateSchemaCacheFromFolder(GetModuleDirectory() + u"schemas\\Fdt1.2.1", true);
        m_interfaces.notification = &m_model.notification;
        m_interfaces.userInterfaces = &m_model.userInterfaces;
        m_interfaces.deviceType = &m_deviceType;
        m_interfaces.functionManager = &m_functions;
        m_interfaces.status = &m_status;

        m_menus.StartMenuTree(PROG_ID, false);
        IMenuBuilder& menus = m_menus;
        menus.BeginMenu(u"{POSITION}");
        for (const std::uint32_t id : {POSITION, PASSWORD, HIDDEN_VALUE, PICTURE})
            menus.AddParameter(id);
        for (const std::uint32_t bit : {1, 2, 4})
            menus.AddBitParameter(ALARMS, bit);
        menus.BeginMenu(u"{CYCLES_OPEN}");
        for (const std::uint32_t id : {CYCLES_OPEN, MODE, TORQUE, CYCLES_CLOSE})
            menus.AddParameter(id);
        menus.EndMenu();
        menus.EndMenu();
        m_service.SetUIService(&m_menus);
        m_service.RegisterUserInterfaceDocumentation(OFFLINE_FUNCTION, DATA_SET_OFFLINE, u"Offline", u"");
        m_service.RegisterUserInterfaceDocumentation(ONLINE_FUNCTION, DATA_SET_ONLINE, u"Online", u"");
    }
    ~DocumentationService() override { GetXMLLoader().ReleaseSchemaCache(); }

    // Also checks the document as the frame does.
    std::string Document(std::int32_t functionId, bool online) {
        const _bstr_t text = m_service.GetDocumentation(functionId, online);
        const XMLDocumentPtr document =
            GetXMLLoader().LoadFromString(text, true, g_fdtCommonNamespaceManager);
        m_title = CXMLUtilities::GetAttributeValue(document, u"/FDT", u"title").ToUtf8();
        return Summarize(document->selectSingleNode(u"/FDT/DocumentVariables"));
    }

    TestDeviceModel m_model;
    CDeviceType m_deviceType{
        u"<fdt:DtmDeviceType xmlns:fdt='x-schema:FDTDataTypesSchema.xml'><fdt:VersionInformation "
        u"name='Drive' vendor='Maker' version='1.2' date='2024-05-31'/></fdt:DtmDeviceType>",
        nullptr};
    TestFunctions m_functions;
    TestStatus m_status;
    CBaseLibraryInterfaces m_interfaces;
    CMenuBuilder m_menus{m_model.parameters, m_model.services, nullptr};
    CDocumentationService m_service{m_model.services, m_model.parameters, m_model.device, m_interfaces};
    std::string m_title;
};

TEST_F(DocumentationService, ReadsAndShowsTheParametersOfTheMenus) {
    EXPECT_EQ(Document(ONLINE_FUNCTION, true),
              "{position{cycles_open{cycles_open=10 mode=mode_2 torque=123.50 torque_unit_1 cycles_close=11} "
              "position=50 percent 0..100 password=*** alarms=alarms_1 | alarms_2}}");
    EXPECT_EQ(m_title, "Online");
    const Texts accesses = m_model.device.TakeAccesses();
    EXPECT_EQ(std::ranges::count(accesses, "read 39"), 1);
    EXPECT_EQ(m_model.notification.TakeProgress(), (std::vector<std::int32_t>{0, 100}));

    EXPECT_EQ(Document(OFFLINE_FUNCTION, true),
              "{position{cycles_open{cycles_open=0 mode=mode_0 torque=0.00 torque_unit_0 cycles_close=0} "
              "position=0 percent 0..100 password=*** alarms=}}");
    Document(ONLINE_FUNCTION, false);
    EXPECT_EQ(m_model.device.TakeAccesses(), Texts{});
}

TEST_F(DocumentationService, GoesOnWithoutTheDeviceAfterAFailure) {
    m_model.device.SetAnswer(GetObjectIndex(PASSWORD), ANSWER_SILENT);
    m_model.device.ReadParameter(MODE);
    m_model.device.TakeAccesses();
    EXPECT_EQ(Document(ONLINE_FUNCTION, true),
              "{position{cycles_open{cycles_open=not read mode=mode_2 torque=not read cycles_close=not read} "
              "position=50 percent 0..100 password=not read alarms=not read}}");
    EXPECT_EQ(m_model.device.TakeAccesses(), (Texts{"read 10", "read 35"}));
    EXPECT_EQ(m_model.notification.TakeErrors().back(),
              "Not all values could be read from the device. The documentation is not up to date.");
}

TEST_F(DocumentationService, ShowsRegisteredSections) {
    EXPECT_TRUE(m_service.RegisterDocumentation(SECTIONS, u"", u"Main"));
    EXPECT_FALSE(m_service.RegisterDocumentation(SECTIONS, u"", u"Other"));
    EXPECT_TRUE(m_service.AddParameterToSection(POSITION, SECTIONS, 0));
    EXPECT_EQ(Document(SECTIONS, false), "Main{position=0 percent 0..100}");
    EXPECT_EQ(m_title, "Drive 1.2");

    m_service.SetRootSectionName(u"", SECTIONS);
    EXPECT_TRUE(m_service.AddSection(7, u"Seven", SECTIONS));
    EXPECT_TRUE(m_service.AddSection(3, u"Three", SECTIONS));
    EXPECT_FALSE(m_service.AddSection(3, u"Again", SECTIONS));
    for (const std::uint32_t id : {MODE, FIRMWARE, MODE})
        m_service.AddParameterToSection(id, SECTIONS, 7);
    EXPECT_TRUE(m_service.RemoveParameterFromSection(MODE, SECTIONS, 7));
    EXPECT_TRUE(m_service.AddParameterToSection(MODE, SECTIONS, 99));
    EXPECT_EQ(Document(SECTIONS, false), "{General{position=0 percent 0..100} Seven{firmware=0} Three{}}");
    EXPECT_TRUE(m_service.RemoveSection(0, SECTIONS));
    EXPECT_EQ(Document(SECTIONS, false), "{Seven{firmware=0} Three{}}");

    EXPECT_FALSE(m_service.AddSection(1, u"", 99));
    EXPECT_FALSE(m_service.AddParameterToSection(MODE, 99, 0));
    EXPECT_FALSE(m_service.RemoveParameterFromSection(MODE, SECTIONS, 99));
}

TEST_F(DocumentationService, TakesARegisteredTextForTheNextDocument) {
    for (const OLECHAR* text : {u"old", u"no document"})
        m_service.RegisterFunctionDocumentation(SECTIONS, text);
    const CapturedLog log;
    EXPECT_EQ(m_service.GetDocumentation(SECTIONS, true), u"no document");
    EXPECT_TRUE(std::ranges::any_of(log.Records(), [](const std::string& record) {
        return record.find("Failed to validate user documentation XML") != std::string::npos;
    }));
    EXPECT_EQ(m_service.GetDocumentation(SECTIONS, true), u"");
    m_service.RegisterFunctionDocumentation(ONLINE_FUNCTION, u"<Text/>");
    EXPECT_EQ(m_service.GetDocumentation(u"<FDT xmlns='x-schema:DTMFunctionCallSchema.xml' "
                                         u"xmlns:func='x-schema:DTMFunctionsSchema.xml'>"
                                         u"<FDTFunctionCall func:functionId='3'/></FDT>",
                                         true),
              u"<Text/>");
}

TEST_F(DocumentationService, ReportsWhatItCannotBuild) {
    m_service.SetUIService(nullptr);
    EXPECT_EQ(m_service.GetDocumentation(ONLINE_FUNCTION, false), u"");
    EXPECT_EQ(m_model.notification.TakeErrors(), Texts{"The documentation could not be built"});
    EXPECT_EQ(m_service.GetDocumentation(u"<no call", false), u"");
    EXPECT_EQ(m_model.notification.TakeErrors(), Texts{});
}

TEST_F(DocumentationService, TellsWhatIsMissing) {
    IMenuBuilder& menus = m_menus;
    menus.BeginMenu(u"{MODE}");
    menus.AddParameter(MODE);
    menus.AddParameter(99);
    menus.EndMenu();
    menus.BeginMenu(u"{SLOPE}");
    menus.AddParameter(SLOPE);
    menus.EndMenu();
    EXPECT_TRUE(Document(OFFLINE_FUNCTION, false).ends_with(" mode{} slope{slope=0}}"));
    EXPECT_EQ(m_model.notification.TakeErrors(),
              Texts{"Parts of the documentation could not be built and are missing in it"});
}

using DocumentationServiceThreads = DocumentationService;

TEST_F(DocumentationServiceThreads, PrintWhileControlsAskForTheirViews) {
    const auto ask = [&] {
        const _bstr_t list =
            u"<ListOfControls><Control tag='" + NumberText(std::uint32_t{TORQUE}) + u"'/></ListOfControls>";
        return Texts{
            m_menus.GetLayoutDescription(nullptr, PROG_ID, DATA_SET_OFFLINE).ToUtf8(),
            m_menus.GetLayoutDescriptionEx(nullptr, PROG_ID, DATA_SET_OFFLINE, 1000001).ToUtf8(),
            m_menus.GetViewData(DATA_SET_OFFLINE, list).ToUtf8(),
        };
    };
    const std::string document = Document(ONLINE_FUNCTION, true);
    const Texts answers = ask();
    std::atomic<bool> isPrinting = true;
    std::thread worker([&] {
        for (int i = 0; i < 10; ++i)
            EXPECT_EQ(Document(ONLINE_FUNCTION, true), document);
        isPrinting = false;
    });
    while (isPrinting)
        EXPECT_EQ(ask(), answers);
    worker.join();
}

}  // namespace
