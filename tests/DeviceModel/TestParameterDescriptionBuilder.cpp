#include "DeviceModel/ParameterDescriptionBuilder.h"

#include <stdexcept>

#include "foundation/LanguageSupport.h"
#include "platform/Clock.h"
#include "tests/support/CapturedLog.h"
#include "tests/support/TestDeviceModel.h"

namespace {

class BrokenValidator : public CValidatorBase {
public:
    bool Validate(CPrimitiveParameter&, _bstr_t&) override { throw std::runtime_error("broken"); }
};

class ParameterDescriptionBuilder : public testing::Test {
protected:
    std::string Describe(std::uint32_t id) {
        std::int32_t type = 0;
        return m_builder.GetParameterDescription(m_model.offline, id, type).ToUtf8();
    }
    // The value of an attribute of the online parameter; "-" when there is none.
    std::string GetAttribute(std::uint32_t id, const _bstr_t& name) {
        CXMLDocumentWriter writer;
        m_builder.GetParameterDescription(m_model.online, id, true, writer);
        const XMLNodePtr attribute = writer.GetDocument()->documentElement()->getAttributeNode(name);
        return attribute ? attribute->text().ToUtf8() : "-";
    }

    TestDeviceModel m_model;
    CParameterDescriptionBuilder m_builder;
};

TEST_F(ParameterDescriptionBuilder, DescribesEveryKind) {
    _bstr_t error;
    m_model.Offline(POSITION).SetFromEngineeringValue(u"50", error);
    m_model.Offline(POSITION).SetHelp(u"MODE");
    m_model.Offline(MODE).SetFromEngineeringValue(u"1", error);
    m_model.Offline(PASSWORD).SetFromEngineeringValue(u"1234", error);
    auto& alarms = dynamic_cast<CBitEnumParameter&>(m_model.Offline(ALARMS));
    PossibleEnumValues bits = alarms.GetEntries();
    bits[1].status = 6;
    alarms.SetEntries(bits);
    dynamic_cast<CNumericParameter&>(m_model.Offline(PASSWORD)).SetDisplayFormat(u"%.1f");
    dynamic_cast<CNumericParameter&>(m_model.Offline(TORQUE)).SetRange({0, 100});

    const struct {
        std::uint32_t id;
        const char* description;  // behind the identifiers
    } cases[] = {
        // clang-format off
        {POSITION, R"(name="POSITION" label="position" value="50" unit="percent" tooltip="mode" modified="1" handling="ParameterHandlingBoth" visible="1" valueType="EUInt8" min="0" max="100" editFormat="%u" available="1" isUserPasswordParameter="0"><Validator type="numericRange" min="0" max="100"/></ControlData>)"},
        {TORQUE, R"(name="TORQUE" label="torque" value="0.00" unit="torque_unit_0" modified="0" handling="ParameterHandlingBoth" visible="1" valueType="EFloat" min="0.00" max="100.00" editFormat="%.2f" available="1" isUserPasswordParameter="0"><Validator type="numericRange_double" min="0.00" max="100.00"/></ControlData>)"},
        {PASSWORD, R"(name="PASSWORD" label="password" value="1234.0" unit="" modified="1" handling="ParameterHandlingBoth" visible="1" valueType="EUInt16" min="0" max="65535" editFormat="%.1f" available="1" isUserPasswordParameter="1"><Validator type="numericRange_double" min="0" max="65535"/></ControlData>)"},
        {FIRMWARE, R"(name="FIRMWARE" label="firmware" value="0" unit="" modified="0" handling="ParameterHandlingRead" enabled="0" visible="1" valueType="EUInt16" min="0" max="65535" editFormat="%u" available="1" isUserPasswordParameter="0"><Validator type="numericRange" min="0" max="65535"/></ControlData>)"},
        {RESET_COMMAND, R"(name="RESET_COMMAND" label="reset_command" value="" unit="" modified="0" handling="ParameterHandlingWrite" visible="1" valueType="EUInt8" min="0" max="255" editFormat="%u" available="1" isUserPasswordParameter="0"><Validator type="numericRange" min="0" max="255"/></ControlData>)"},
        {MODE, R"(name="MODE" label="mode" value="1" unit="" modified="1" handling="ParameterHandlingBoth" visible="1" valueType="EEnum16" available="1" isUserPasswordParameter="0"><ChoiceCollection selectedIndex="1"><Choice caption="mode_0" tag="0"/><Choice caption="mode_1" tag="1"/><Choice caption="mode_2" tag="2"/></ChoiceCollection></ControlData>)"},
        {ALARMS, R"(name="ALARMS" label="alarms" value="0" unit="" modified="0" handling="ParameterHandlingBoth" visible="1" valueType="EBitEnum16" available="1" isUserPasswordParameter="0"><BitEnumeratorList><BitEnumerator label="alarms_1" value="1" tooltip="alarms_1" status="ok"/><BitEnumerator label="alarms_2" value="2" tooltip="alarms_2" status="function_check"/><BitEnumerator label="alarms_4" value="4" tooltip="alarms_4" status="ok"/></BitEnumeratorList></ControlData>)"},
        {SERIAL_NUMBER, R"(name="SERIAL_NUMBER" label="serial_number" value="00000000" unit="hex" modified="0" handling="ParameterHandlingBoth" visible="1" valueType="EOctetString" stringLength="8" available="1" isUserPasswordParameter="0"/>)"},
        {INPUTS, R"(name="INPUTS" label="inputs" value="0x0000" unit="" modified="0" handling="ParameterHandlingBoth" visible="1" valueType="EBitString" stringLength="16" available="1" isUserPasswordParameter="0"/>)"},
        {LOCAL_NOTE, R"(name="LOCAL_NOTE" label="local_note" value="" unit="" modified="0" handling="ParameterHandlingBoth" visible="1" valueType="EAscii" stringLength="10" available="1" isDeviceParameter="0" isUserPasswordParameter="0"/>)"},
        // clang-format on
    };
    for (const auto& expected : cases) {
        const std::string id = std::to_string(expected.id);
        EXPECT_EQ(Describe(expected.id),
                  "<ControlData tag=\"" + id + "\" parameterID=\"" + id + "\" " + expected.description);
    }
}

TEST_F(ParameterDescriptionBuilder, NamesThePathOfAPicture) {
    GetLanguageSupport().SetText(u"PICTURE_PATH", u"C:\\picture.png");
    auto& picture = dynamic_cast<CImageParameter&>(*m_model.offline.FindParameter(PICTURE));
    for (const OLECHAR* path : {u"PICTURE_PATH", u"C:\\picture.png"}) {
        picture.SetImagePath(path);
        EXPECT_EQ(Describe(PICTURE), "<ControlData tag=\"" + std::to_string(PICTURE) +
                                         R"(" imagePath="C:\picture.png" available="1" )"
                                         R"(isUserPasswordParameter="0"/>)");
    }
    EXPECT_EQ(Describe(1), "<ControlData/>");
}

TEST_F(ParameterDescriptionBuilder, NamesTheTypeOfTheParameter) {
    const struct {
        std::uint32_t id;
        std::int32_t type;
    } cases[] = {
        {POSITION, PARAMETER_NUMBER}, {TORQUE, PARAMETER_NUMBER}, {MODE, PARAMETER_LIST},
        {ALARMS, PARAMETER_BIT_LIST}, {INPUTS, PARAMETER_TEXT},   {LAST_SERVICE, PARAMETER_DATE_OR_TIME},
        {PICTURE, PARAMETER_OTHER},   {1, PARAMETER_UNSPECIFIED},
    };
    for (const auto& expected : cases) {
        std::int32_t type = -1;
        m_builder.GetParameterDescription(m_model.online, expected.id, type);
        EXPECT_EQ(type, expected.type) << expected.id;
    }
}

TEST_F(ParameterDescriptionBuilder, ShowsOldOnlineValuesAsNotAvailable) {
    for (const std::uint32_t id : {POSITION, HIDDEN_VALUE})
        m_model.online.StoreRawValue(id, std::vector<std::uint8_t>{1});
    EXPECT_EQ(GetAttribute(POSITION, u"available"), "1");
    EXPECT_EQ(GetAttribute(HIDDEN_VALUE, u"available"), "1");
    SteppedClock().Step(100'000);
    EXPECT_EQ(GetAttribute(POSITION, u"available"), "0");
    EXPECT_EQ(GetAttribute(RESET_COMMAND, u"available"), "1");
    EXPECT_EQ(GetAttribute(LOCAL_NOTE, u"available"), "1");
    EXPECT_TRUE(GetParameterState(m_model.offline, m_model.Offline(POSITION)).isAvailable);

    EXPECT_EQ(GetAttribute(HIDDEN_VALUE, u"available"), "0");
    m_model.Online(HIDDEN_VALUE).SetHandling(HANDLING_NONE);
    EXPECT_EQ(GetAttribute(HIDDEN_VALUE, u"available"), "1");

    m_model.online.SetValueAgeLimit(300);
    EXPECT_EQ(GetAttribute(POSITION, u"available"), "1");
    m_model.Online(POSITION).Forget();
    EXPECT_EQ(GetAttribute(POSITION, u"available"), "0");
}

TEST_F(ParameterDescriptionBuilder, TellsOfEditsAndBadValues) {
    EXPECT_EQ(GetAttribute(POSITION, u"modified"), "0");
    EXPECT_EQ(GetAttribute(POSITION, u"semanticError"), "-");
    m_model.Online(POSITION).GetValueWrapper().SetUInt8(101);
    EXPECT_EQ(GetAttribute(POSITION, u"modified"), "1");
    EXPECT_EQ(GetAttribute(POSITION, u"semanticError"),
              dynamic_cast<CNumericParameter&>(m_model.Online(POSITION)).GetOutOfRangeText().ToUtf8());
}

TEST_F(ParameterDescriptionBuilder, KeepsTheDocumentWholeAfterAFailure) {
    m_model.Online(POSITION).SetValidator(std::make_unique<BrokenValidator>());
    const CapturedLog log;
    CXMLDocumentWriter writer;
    writer.AddElement(u"ViewData");
    m_builder.GetParameterDescription(m_model.online, POSITION, true, writer);
    EXPECT_EQ(log.Records().size(), 1u);
    EXPECT_TRUE(writer.GetDocument()->selectSingleNode(u"/ViewData/ControlData[@available='0']"));
    m_builder.GetParameterDescription(m_model.online, PICTURE, false, writer);
    EXPECT_EQ(writer.GetDocument()->selectNodes(u"/ViewData/ControlData")->length(), 2);
    EXPECT_TRUE(writer.GetDocument()->selectSingleNode(u"/ViewData/ControlData[@enabled='0']"));
}

}  // namespace
