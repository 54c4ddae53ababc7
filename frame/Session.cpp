#include "frame/Session.h"

#include <iomanip>
#include <ostream>

#include "dtm/DtmSpecific/ParameterIds.h"
#include "frame/DeviceInstance.h"
#include "frame/DocumentReport.h"
#include "frame/Page.h"
#include "platform/XmlDom.h"

namespace {

constexpr const OLECHAR* systemTag = u"Plant/Unit 1/V-101";
constexpr const OLECHAR* offlineFunction = u"2";

constexpr std::uint32_t openingTorque = TB_OPENING_TORQUE_SETTING;
constexpr std::uint32_t torquePage[] = {openingTorque, TB_CLOSING_TORQUE_SETTING,
                                        TB_CLOSE_TIGHT_TORQUE_SETTING, TB_BREAKOUT_TORQUE_SETTING,
                                        TB_CLOSING_MODE};
// Position, torque, the valve's two end positions, the motor's alarm and the picture of the status.
constexpr std::uint32_t statusPage[] = {TB_PRIMARY_VALUE_POSITION_VALUE,
                                        TB_PRIMARY_VALUE_TORQUE_VALUE,
                                        CUSTOM_VALVE_OPEN,
                                        CUSTOM_VALVE_CLOSED,
                                        TB_LOCKED_MOTOR_OPEN,
                                        NE107_IMAGE};

// Where the actuator keeps what the session changes.
constexpr std::uint16_t openingTorqueObject = 555;
constexpr std::uint16_t positionObject = 501;
constexpr std::uint16_t firstInputsObject = 503;
constexpr std::uint16_t lockedMotorObject = 517;
constexpr std::uint16_t activeFailuresObject = 449;

class CSession {
public:
    CSession(const SessionSettings& settings, const ComPtr<ComObject<CSimulatedActuator>>& actuator,
             std::ostream& output)
        : m_settings(settings), m_actuator(actuator), m_output(output) {}

    void ConfigureAndCommission();
    void Reopen();

private:
    void EditTorque(CDeviceInstance& device);
    void Observe(CDeviceInstance& device);
    void EnterRefusedValue(CDeviceInstance& device);

    void ShowConfiguration(const CDeviceInstance& device);
    void StartStep(const char* title) { m_output << "\n" << title << "\n"; }
    void Show(const CPage& page, std::span<const std::uint32_t> parameterIds);
    void ReadAndShow(CPage& page);
    void Enter(CPage& page, const _bstr_t& value);
    void Apply(CPage& page) { m_output << (page.Apply() ? "Applied\n" : "Not applied\n"); }
    void ShowTorqueOfActuator() {
        m_output << "The actuator holds " << m_actuator->GetObject("", openingTorqueObject)
                 << " as its opening torque\n";
    }

    const SessionSettings& m_settings;
    const ComPtr<ComObject<CSimulatedActuator>> m_actuator;
    std::ostream& m_output;
};

void CSession::ShowConfiguration(const CDeviceInstance& device) {
    const XMLDocumentPtr parameters = CreateDOMDocument();
    parameters->loadXML(device.GetParameters());
    for (const auto& [title, selection] :
         {std::pair("Device type", u"//fdt:DtmDeviceType/fdt:VersionInformation/@name"),
          std::pair("Tag", u"//DtmDevice/@fdt:tag"), std::pair("Address", u"//H1NmaVfd/@fftypes:nodeId"),
          std::pair("Data set", u"/FDT/@fdt:dataSetState")})
        m_output << "  " << title << ": " << parameters->selectSingleNode(selection)->text() << "\n";
}

void CSession::Show(const CPage& page, std::span<const std::uint32_t> parameterIds) {
    for (const std::uint32_t id : parameterIds) {
        const PageField field = page.Get(id);
        m_output << "  " << std::left << std::setw(40)
                 << (field.label.empty() ? "Device status" : field.label.ToUtf8()) << " " << field.text
                 << (field.isEdited ? "  (not applied)" : "") << (field.isKnown ? "" : "  (not read)")
                 << "\n";
    }
}

void CSession::Enter(CPage& page, const _bstr_t& value) {
    const _bstr_t refusal = page.Enter(openingTorque, value);
    m_output << "Opening torque " << value << ": " << (refusal.empty() ? _bstr_t(u"taken") : refusal) << "\n";
}

void CSession::EditTorque(CDeviceInstance& device) {
    CPage page(device.GetDtm(), CPage::Kind::Offline);
    Show(page, torquePage);
    Enter(page, u"75");
    Enter(page, u"30");
    Show(page, {&openingTorque, 1});
    Apply(page);
}

void CSession::ReadAndShow(CPage& page) {
    if (!page.Read(statusPage))
        throw _com_error(E_FAIL, u"The online page does not reach the device");
    Show(page, statusPage);
}

void CSession::Observe(CDeviceInstance& device) {
    CPage page(device.GetDtm(), CPage::Kind::Online);
    ReadAndShow(page);
    m_output << "The valve opens, then its motor is blocked\n";
    m_actuator->SetObject("", positionObject, "80 42C80000");
    // On the bus, bit 0 is the highest of its byte.
    m_actuator->SetObject("", firstInputsObject, "80 02");
    m_actuator->SetObject("", lockedMotorObject, "01");
    m_actuator->SetObject("", activeFailuresObject, "00004000");
    ReadAndShow(page);
}

void CSession::ConfigureAndCommission() {
    CProject project(m_settings.projectFile);
    CDeviceInstance device(project, systemTag, m_settings.schemaFolder, m_output);
    StartStep("Configuration");
    device.Create(m_settings.dtmClass);
    device.SetTagAndAddress(u"V-101", 20);
    ShowConfiguration(device);

    StartStep("Upload");
    device.Connect(m_actuator);
    device.Upload();
    StartStep("Offline page: torque");
    EditTorque(device);
    StartStep("Download");
    device.Download();
    ShowTorqueOfActuator();
    StartStep("Online page: status");
    Observe(device);

    StartStep("Documentation");
    PrintDocumentation(m_output, device.GetDocumentation(offlineFunction));
    device.Disconnect();
    if (!device.Save())
        throw _com_error(E_FAIL, u"The device cannot be saved");
    device.Close();
}

void CSession::EnterRefusedValue(CDeviceInstance& device) {
    CPage page(device.GetDtm(), CPage::Kind::Online);
    if (!page.Read({&openingTorque, 1}))
        throw _com_error(E_FAIL, u"The online page does not reach the device");
    m_actuator->SetAnswer(openingTorqueObject, ActuatorAnswer::Refused);
    Enter(page, u"80");
    Apply(page);
    Show(page, {&openingTorque, 1});
    ShowTorqueOfActuator();
    page.Discard();
}

void CSession::Reopen() {
    // What the file holds, not what is still in memory.
    CProject project(m_settings.projectFile);
    CDeviceInstance device(project, systemTag, m_settings.schemaFolder, m_output);
    StartStep("Opened again from the project");
    device.Open(m_settings.dtmClass);
    ShowConfiguration(device);
    {
        const CPage page(device.GetDtm(), CPage::Kind::Offline);
        Show(page, torquePage);
    }
    StartStep("A value that the actuator refuses");
    device.Connect(m_actuator);
    EnterRefusedValue(device);
    device.Disconnect();
    device.Close();
}

}  // namespace

void RunSession(const SessionSettings& settings, const ComPtr<ComObject<CSimulatedActuator>>& actuator,
                std::ostream& output) {
    CSession session(settings, actuator, output);
    session.ConfigureAndCommission();
    session.Reopen();
}
