#include "dtm/DeviceWorker.h"

CDeviceWorker::CDeviceWorker(CAwaitedThreads& threads, Queue::Handler handler)
    : m_threads(threads), m_handler([&threads, handler = std::move(handler)](CommandRequest& request) {
          const CAwaitedThreads::Work work(threads);
          handler(request);
      }) {}

CDeviceWorker::~CDeviceWorker() {
    const CClosure closure(*this);
    LogFailure("CDeviceWorker::~CDeviceWorker", {}, [this] { Finish(); });
}

bool CDeviceWorker::Start() {
    const std::scoped_lock guard(m_lock);
    if (m_closures != 0)
        return false;
    m_queue.Start(m_handler);
    return true;
}

bool CDeviceWorker::Post(CommandRequest request) {
    const std::scoped_lock guard(m_lock);
    if (m_closures != 0)
        return false;
    m_queue.Start(m_handler);
    auto posted = std::make_unique<CommandRequest>(std::move(request));
    if (posted->place == QueuePlace::End)
        return m_queue.Post(std::move(posted));
    // Urgent requests keep their order: a download that overtook an upload would overwrite what that was to
    // save.
    return m_queue.PostBefore(std::move(posted),
                              [](const CommandRequest& waiting) { return waiting.place == QueuePlace::End; });
}

std::optional<_bstr_t> CDeviceWorker::Ask(CommandRequest request) {
    if (!m_threads.CanWaitForResult())
        return std::nullopt;
    struct Answer {
        const HandleOwner isGiven{CreateEventW(true, false)};
        _bstr_t text;
    };
    const auto answer = std::make_shared<Answer>();
    // The end of the request ends the wait: after the work, or because the request was dropped.
    request.answer = {&answer->text, [answer](_bstr_t*) { SetEvent(answer->isGiven.Get()); }};
    if (!Post(std::move(request)))
        return std::nullopt;
    Threading::WaitForHandle(answer->isGiven.Get(), INFINITE);
    return answer->text;
}

CDeviceWorker::CClosure::CClosure(CDeviceWorker& worker) : m_worker(worker) {
    const std::scoped_lock guard(m_worker.m_lock);
    ++m_worker.m_closures;
}

CDeviceWorker::CClosure::~CClosure() {
    const std::scoped_lock guard(m_worker.m_lock);
    --m_worker.m_closures;
}

void CDeviceWorker::Finish(const std::function<void()>& hurry) {
    m_queue.Flush([](const CommandRequest&) { return true; });
    m_queue.Stop(hurry);
}

CDeviceWorker::CPause::CPause(CDeviceWorker& worker, DWORD milliseconds)
    : m_queue(worker.m_queue),
      m_isReached(worker.m_threads.CanWaitForResult() && m_queue.Pause(milliseconds)) {
    if (m_isReached)
        m_claim.emplace(worker.m_threads);
}

CDeviceWorker::CPause::~CPause() {
    if (m_isReached)
        m_queue.Resume();
}
