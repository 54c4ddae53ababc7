/*
 * Lets several simulated frames work on one device. Each workplace puts handlers into its frame,
 * so that its DTM's requests to lock, unlock and save change the shared project, which keeps the
 * lock's holder, the last saved data and the list of workplaces. What happens at one workplace
 * then goes to the DTMs of the others as events, as the project's habits say.
 */
#include "tests/support/SharedProject.h"

#include <gtest/gtest.h>

#include "platform/ComCall.h"
#include "tests/support/FaultyStream.h"

namespace {

constexpr const OLECHAR* CHANGED_ELSEWHERE =
    u"Somebody else has changed the stored data. Open the device again.";

}  // namespace

Workplace::Workplace(SharedProject& project, SimulatedFrame& frame, const ComPtr<IDtm>& dtm)
    : m_project(project), m_frame(frame), m_dtm(dtm) {
    // The project keeps a bare pointer until the destructor takes it out, so it has to outlive its
    // workplaces.
    m_project.m_workplaces.push_back(this);
    const auto answer = [this](const char* method, bool (Workplace::*handle)()) {
        m_frame.On(method, [=, this](FrameCall& call) {
            call.accepted = (this->*handle)() ? VARIANT_TRUE : VARIANT_FALSE;
        });
    };
    answer("IFdtContainer::LockDataSet", &Workplace::Lock);
    answer("IFdtContainer::UnlockDataSet", &Workplace::Unlock);
    answer("IFdtContainer::SaveRequest", &Workplace::Save);
    m_frame.On("IDtmEvents::OnErrorMessage", [this](FrameCall& call) {
        // The flag never goes back to false, so once another workplace has saved, this message is
        // accepted for good.
        EXPECT_TRUE(m_isOutdated || call.arguments.back() != CHANGED_ELSEWHERE)
            << "but nobody else has saved";
    });
    m_frame.On("IDtmEvents::OnParameterChanged", [this](FrameCall&) {
        m_hasUntoldChange = true;
        if (!m_project.m_habits.tellsChangesAfterUnlock)
            TellChange();
    });
}

Workplace::~Workplace() {
    // The frame belongs to the caller and may live on; empty handlers replace those that hold this
    // pointer.
    for (const char* method :
         {"IFdtContainer::LockDataSet", "IFdtContainer::UnlockDataSet", "IFdtContainer::SaveRequest",
          "IDtmEvents::OnErrorMessage", "IDtmEvents::OnParameterChanged"})
        m_frame.On(method, [](FrameCall&) {});
    Unlock();
    std::erase(m_project.m_workplaces, this);
}

bool Workplace::Save() {
    const ComPtr<IStream> stream = CreateStreamWith("");
    if (m_dtm.Query<IPersistStreamInit>()->Save(stream.Get(), true) != S_OK) {
        // The expectation only records a failed test; the DTM still gets its refusal.
        EXPECT_TRUE(m_isOutdated) << "The DTM does not save, and nobody else has saved";
        return false;
    }
    m_project.m_dataSet = ReadWholeStream(stream);
    // Also when the content is the same: that the frame tells of a change is all that others can know.
    for (Workplace* const other : m_project.m_workplaces)
        other->m_isOutdated |= other != this;
    return true;
}

bool Workplace::Lock() {
    // Locks are not counted: the holder may lock again, and a single unlock frees the device.
    if (m_project.m_holder != nullptr)
        return m_project.m_holder == this;
    m_project.m_holder = this;
    if (m_project.m_habits.tellsLocks)
        TellOthers(
            [](IFdtEvents& events, const _bstr_t& device) {
                Tell(events, &IFdtEvents::OnLockDataSet, device, _bstr_t(u"somebody"));
            },
            m_project.m_habits.tellsOwnLocks);
    return true;
}

bool Workplace::Unlock() {
    if (m_project.m_holder != this)
        return false;
    // Freed before the others hear of it, so a DTM that answers the event with a lock request can
    // get it.
    m_project.m_holder = nullptr;
    if (m_project.m_habits.tellsLocks)
        TellOthers(
            [](IFdtEvents& events, const _bstr_t& device) {
                Ask(events, &IFdtEvents::OnUnlockDataSet, device, _bstr_t(u"somebody"));
            },
            m_project.m_habits.tellsOwnLocks);
    TellChange();
    return true;
}

void Workplace::TellChange() {
    // The flag is cleared before the calls, so several changes under one lock become one event,
    // and a nested call does not tell them again.
    if (!std::exchange(m_hasUntoldChange, false))
        return;
    const auto tell = [](IFdtEvents& events, const _bstr_t& device) {
        Tell(events, &IFdtEvents::OnParameterChanged, device, _bstr_t());
    };
    TellOthers(tell, m_project.m_habits.tellsOwnChanges);
}

template <class Call>
void Workplace::TellOthers(Call call, bool tellsOwn) const {
    const _bstr_t device = m_project.m_habits.namesDevice ? u"SYS" : u"";
    // Goes through a copy, because a workplace that joins during a call would invalidate the
    // iterators of the list itself.
    for (const Workplace* const workplace : std::vector(m_project.m_workplaces)) {
        if (workplace != this || tellsOwn)
            call(*workplace->m_dtm.Query<IFdtEvents>(), device);
    }
}
