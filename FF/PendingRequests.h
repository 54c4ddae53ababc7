// Requests to the frame that wait for their answers. An answer comes on another thread, and whoever takes the
// request out of the list decides alone how it ends: the answer, an abort, or the end of the time.
#pragma once

#include <map>
#include <memory>
#include <mutex>

#include "foundation/Threading.h"

enum class RequestKind { Connect, Disconnect, Transaction };

// The numbers are shown in the details of the error.
enum class RequestEnd : std::int32_t { TimeOut = 0, Cancelled = 1, Aborted = 3, Answered = 4 };

class CPendingRequest {
public:
    explicit CPendingRequest(RequestKind kind);
    CPendingRequest(const CPendingRequest&) = delete;
    CPendingRequest& operator=(const CPendingRequest&) = delete;

    RequestKind GetKind() const { return m_kind; }
    // Once, by the one who took the request.
    void End(RequestEnd end, _bstr_t response = {}) noexcept;
    // False after the time. The frame may call back before it answers, so calls are always served meanwhile;
    // window messages only when asked for.
    bool WaitForEnd(DWORD milliseconds, bool dispatchMessages);
    // Both only after the end.
    RequestEnd GetEnd() const { return m_end; }
    const _bstr_t& GetResponse() const { return m_response; }

private:
    const RequestKind m_kind;
    Threading::CEvent m_ended;
    RequestEnd m_end = RequestEnd::TimeOut;
    _bstr_t m_response;
};

// By invoke id, whatever the case of its letters.
class CPendingRequests {
public:
    using Request = std::shared_ptr<CPendingRequest>;
    // What was taken out must end, so taking needs no memory.
    using Requests = std::map<_bstr_t, Request>;

    Request Add(const _bstr_t& invokeId, RequestKind kind);
    // Empty when nobody waits for such a request any more.
    Requests Take(const _bstr_t& invokeId, RequestKind kind);
    Requests TakeAll() noexcept;

private:
    std::mutex m_lock;
    Requests m_requests;
};
