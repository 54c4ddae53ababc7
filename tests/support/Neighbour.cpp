/*
 * Drives a second DTM with its own frame and actuator through small jobs, and checks each outcome
 * against the actuator or a page. Work picks a job and keeps jobs from overlapping. Inside a job,
 * Require throws when a step is refused, and Work forgives that only if the clock leapt meanwhile.
 * Comparisons of values are plain expectations, so a wrong value counts even then.
 */
#include "tests/support/Neighbour.h"

#include "dtm/DtmSpecific/ParameterIds.h"
#include "frame/AnswerThread.h"
#include "platform/ComCall.h"
#include "platform/Numbers.h"
#include "tests/support/AllowedValues.h"
#include "tests/support/TestControl.h"

namespace {

constexpr std::uint32_t SETTING = TB_OPENING_TORQUE_SETTING;
constexpr std::uint16_t OBJECT = 555;

void Require(bool isDone, const OLECHAR* what) {
    if (!isDone)
        throw _com_error(E_FAIL, what);
}

}  // namespace

// The members are built in the order of their declaration, so the frame is ready first. The comma
// expression gives it its schemas before the DTM is opened in it.
Neighbour::Neighbour(const Open& open, const std::shared_ptr<CAnswerThread>& component,
                     const LeapingClock& clock)
    : m_clock(clock),
      m_actuator(MakeComObject<CSimulatedActuator>(ActuatorType::FieldDiagnostics, component)),
      m_dtm(open((m_frame.UseSchemas(u"Fdt1.2.1"), m_frame))) {
    m_frame.On("IDtmEvents::OnUploadFinished",
               [this](FrameCall& call) { m_end = call.arguments.back() == u"yes"; });
    m_frame.On("IDtmEvents::OnPreparedToReleaseCommunication", [this](FrameCall&) { m_isReleased = true; });
    EXPECT_TRUE(Ask(*m_dtm, &IDtm::SetCommunication, ComPtr<IFdtCommunication>(m_actuator.Get())).value);
    m_page.emplace(m_dtm, CPage::Kind::Online);
}

Neighbour::~Neighbour() {
    // The test's window callback goes first, so that the calls made during the shutdown no longer
    // reach it.
    m_frame.OnEvery({});
    m_page.reset();
    EXPECT_TRUE(Ask(*m_dtm, &IDtm::PrepareToReleaseCommunication).value);
    // The channel may be taken away only after the DTM's notice, which the handler from the
    // constructor records.
    EXPECT_TRUE(Await([&] { return m_isReleased; }));
    EXPECT_TRUE(Ask(*m_dtm, &IDtm::ReleaseCommunication).value);
    EXPECT_TRUE(Ask(*m_dtm, &IDtm::PrepareToRelease).value);
}

void Neighbour::Work(int kind, int value) {
    // The kind is the index into this table, so it must lie between 0 and KINDS_OF_WORK - 1.
    constexpr void (Neighbour::*works[KINDS_OF_WORK])(int) = {&Neighbour::Upload, &Neighbour::Read,
                                                              &Neighbour::Write, &Neighbour::BreakConnection};
    // A nested call leaves the flag set, since it belongs to the job that is still running.
    if (std::exchange(m_isWorking, true))
        return;
    const DWORD lead = m_clock.GetLead();
    try {
        (this->*works[kind])(value);
    } catch (const _com_error& error) {
        EXPECT_NE(m_clock.GetLead(), lead) << "The neighbour's " << error.Description();
    }
    m_isWorking = false;
}

void Neighbour::ShowWindows(const std::function<void(const _bstr_t& method)>& show) {
    m_frame.OnEvery([this, show](FrameCall& call) {
        // While a window shows, Work does nothing. The former value is put back rather than false,
        // because the frame may be called in the middle of a job.
        const bool wasWorking = std::exchange(m_isWorking, true);
        show(call.method);
        m_isWorking = wasWorking;
    });
}

void Neighbour::ChangeValve(int value) {
    m_actuator->SetObject("", OBJECT, ToDigits(static_cast<std::uint64_t>(value), 1));
}

void Neighbour::Upload(int value) {
    ChangeValve(value);
    // Without this, the end of an earlier upload would pass for the end of this one.
    m_end.reset();
    Require(Ask(*m_dtm.Query<IDtmOnlineParameter>(), &IDtmOnlineParameter::UploadRequest, _bstr_t(u"id"),
                _bstr_t())
                .value,
            u"upload was refused");
    for (int i = 0; i < 15 && !m_end; ++i)
        Await([&] { return m_end.has_value(); });
    EXPECT_TRUE(m_end) << "The neighbour's upload does not end";
    Require(m_end.value_or(false), u"upload failed");
    EXPECT_EQ(ToNumber(CPage(m_dtm, CPage::Kind::Offline).Get(SETTING)), value) << "was uploaded";
}

void Neighbour::Read(int value) {
    ChangeValve(value);
    // Drops older requests, so that a failure message lists just those of this read.
    m_actuator->TakeRequests();
    Require(m_page->Read({&SETTING, 1}), u"valve was not reached");
    const PageField field = m_page->Get(SETTING);
    Require(field.isKnown, u"value was not read");
    EXPECT_EQ(ToNumber(field), value)
        << "is shown after " << testing::PrintToString(m_actuator->TakeRequests());
}

void Neighbour::Write(int value) {
    // First brings the valve to a different value, so that the entry is a real change: for 40 it
    // starts from 41, for any other value from 40.
    Read(value == 40 ? 41 : 40);
    Require(m_page->Enter(SETTING, NumberText(value)).empty(), u"entry was refused");
    const bool isApplied = m_page->Apply();
    if (!isApplied)
        m_page->Discard();  // the page would go on showing it
    Require(isApplied, u"entry was not applied");
    EXPECT_EQ(m_actuator->GetObject("", OBJECT), ToDigits(static_cast<std::uint64_t>(value), 1))
        << "was applied";
}

void Neighbour::BreakConnection(int) {
    m_actuator->BreakConnection();
    m_actuator->GetComponent()->Run([] {});
}
