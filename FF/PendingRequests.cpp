/*
 * Keeps a request from Add until one caller takes it out under the lock. That caller ends it, and
 * End wakes the thread that sits in WaitForEnd. Since a request leaves the map when it is taken,
 * an answer and an abort cannot both end it.
 */
#include "FF/PendingRequests.h"

#include "foundation/StringUtilities.h"
#include "platform/Apartment.h"

CPendingRequest::CPendingRequest(RequestKind kind) : m_kind(kind) {
    m_ended.Create(true, false);
}

void CPendingRequest::End(RequestEnd end, _bstr_t response) noexcept {
    m_end = end;
    m_response = std::move(response);
    // Comes last, so that the thread it wakes finds the end and the response in place.
    m_ended.Set();
}

bool CPendingRequest::WaitForEnd(DWORD milliseconds, bool dispatchMessages) {
    const HANDLE ended = m_ended.GetHandle();
    if (dispatchMessages)
        return Threading::WaitForHandle(ended, milliseconds);
    DWORD index = 0;
    return CoWaitForMultipleHandles(0, milliseconds, {&ended, 1}, &index) == S_OK;
}

CPendingRequests::Request CPendingRequests::Add(const _bstr_t& invokeId, RequestKind kind) {
    auto request = std::make_shared<CPendingRequest>(kind);
    const std::scoped_lock guard(m_lock);
    m_requests[CStringUtilities::ToLower(invokeId)] = request;
    return request;
}

CPendingRequests::Requests CPendingRequests::Take(const _bstr_t& invokeId, RequestKind kind) {
    const _bstr_t key = CStringUtilities::ToLower(invokeId);
    Requests taken;
    const std::scoped_lock guard(m_lock);
    // A request of another kind stays in the list and goes on waiting.
    if (const auto found = m_requests.find(key);
        found != m_requests.end() && found->second->GetKind() == kind)
        taken.insert(m_requests.extract(found));
    return taken;
}

CPendingRequests::Requests CPendingRequests::TakeAll() noexcept {
    const std::scoped_lock guard(m_lock);
    return std::exchange(m_requests, {});
}
