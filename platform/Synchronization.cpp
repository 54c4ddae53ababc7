#include "platform/Synchronization.h"

#include <dlfcn.h>
#include <pthread.h>

#include <algorithm>
#include <atomic>
#include <chrono>
#include <condition_variable>
#include <cstdlib>
#include <map>
#include <memory>
#include <optional>
#include <system_error>
#include <thread>
#include <typeinfo>
#include <vector>

#include "platform/Clock.h"
#include "platform/ComPtr.h"
#include "platform/Modules.h"
#include "platform/ThreadSupport.h"

// There is no lock around all waits: each object guards its own state and knows who waits for it. Whoever
// changes an object settles the waits that this ends, in the order in which they began.

namespace {

class Wait;

struct Waiter {
    Wait* wait;
    DWORD index;
};

using SharedObject = ComPtr<KernelObject>;

}  // namespace

class KernelObject {
public:
    virtual ~KernelObject() = default;

    // These belong to the object's lock.
    virtual bool IsSignalledFor(DWORD thread) const = 0;
    virtual DWORD AbandonedFlag() const { return 0; }
    virtual void Take(DWORD) {}
    void ServeWaiters();

    // On the thread whose wait took the object.
    virtual void Taken() {}

    bool IsShared() const { return m_references > 1; }
    void AddRef() { ++m_references; }
    void Release() {
        if (--m_references == 0)
            delete this;
    }

    std::mutex lock;
    std::vector<Waiter> waiters;

private:
    std::atomic<ULONG> m_references = 1;
};

namespace {

// One wait of one thread. It is settled once, by whoever comes first.
class Wait final : public ClockSleeper {
public:
    Wait(std::span<const HANDLE> handles, bool waitAll, std::span<const HANDLE> interrupts)
        : m_thread(GetCurrentThreadId()), m_wanted(waitAll ? handles.size() : 0) {
        for (const auto group : {handles, interrupts})
            m_objects.insert(m_objects.end(), group.begin(), group.end());
        m_lockOrder.assign(m_objects.begin(), m_objects.begin() + static_cast<std::ptrdiff_t>(m_wanted));
        std::ranges::sort(m_lockOrder, std::less<>(), &SharedObject::Get);
    }

    DWORD Run(DWORD milliseconds) {
        // An object that is wanted twice can never be taken at once.
        if (std::ranges::adjacent_find(m_lockOrder) != m_lockOrder.end())
            return WAIT_FAILED;
        Enlist();
        const DWORD result = AwaitResult(milliseconds);
        Withdraw();
        ReportTaken(result);
        return result;
    }

    // With the object's lock held. Gives the object to this wait if that ends it.
    void Offer(KernelObject& object, DWORD index) {
        if (index < m_wanted)
            return Wake();
        if (object.IsSignalledFor(m_thread) && Settle(object.AbandonedFlag() + index))
            object.Take(m_thread);
    }

    void Wake() override {
        const std::scoped_lock guard(m_lock);
        m_lookAgain = true;
        m_wake.notify_one();
    }

private:
    bool Settle(DWORD result) {
        const std::scoped_lock guard(m_lock);
        if (m_result)
            return false;
        m_result = result;
        m_wake.notify_one();
        return true;
    }

    void Enlist() {
        for (DWORD index = 0; index < m_objects.size(); ++index) {
            KernelObject& object = *m_objects[index];
            const std::scoped_lock guard(object.lock);
            object.waiters.push_back({this, index});
            Offer(object, index);
        }
    }

    void Withdraw() {
        for (const SharedObject& object : m_objects) {
            const std::scoped_lock guard(object->lock);
            std::erase_if(object->waiters, [&](const Waiter& waiter) { return waiter.wait == this; });
        }
    }

    DWORD AwaitResult(DWORD milliseconds) {
        const std::uint64_t deadline = milliseconds == INFINITE ? UINT64_MAX : ClockNow() + milliseconds;
        for (;;) {
            if (const auto result = TakeResult())
                return *result;
            if (m_wanted != 0 && TryTakeAll())
                continue;
            if (milliseconds == 0 || ClockNow() >= deadline)
                Settle(WAIT_TIMEOUT);
            else
                Sleep(deadline);
        }
    }

    std::optional<DWORD> TakeResult() {
        const std::scoped_lock guard(m_lock);
        m_lookAgain = false;
        return m_result;
    }

    bool TryTakeAll() {
        std::vector<std::unique_lock<std::mutex>> guards;
        for (const SharedObject& object : m_lockOrder)
            guards.emplace_back(object->lock);
        DWORD abandoned = 0;
        for (const SharedObject& object : m_lockOrder) {
            if (!object->IsSignalledFor(m_thread))
                return false;
            abandoned |= object->AbandonedFlag();
        }
        if (!Settle(WAIT_OBJECT_0 + abandoned))
            return true;
        for (const SharedObject& object : m_lockOrder)
            object->Take(m_thread);
        return true;
    }

    void Sleep(std::uint64_t deadline) {
        std::optional<ClockAlarm> alarm;
        std::uint64_t left = 0;
        if (deadline != UINT64_MAX) {
            alarm.emplace(*this, deadline);
            const std::uint64_t now = ClockNow();
            if (now >= deadline)
                return;
            left = deadline - now;
        }
        const auto isWoken = [this] { return m_result || m_lookAgain; };
        std::unique_lock guard(m_lock);
        if (!alarm || alarm->IsSet())
            m_wake.wait(guard, isWoken);
        else
            m_wake.wait_for(guard, std::chrono::milliseconds(left), isWoken);
    }

    void ReportTaken(DWORD result) {
        if (result == WAIT_TIMEOUT)
            return;
        if (m_wanted != 0 && (result & ~WAIT_ABANDONED_0) < m_wanted) {
            for (const SharedObject& object : m_lockOrder)
                object->Taken();
            return;
        }
        m_objects[result & ~WAIT_ABANDONED_0]->Taken();
    }

    const DWORD m_thread;
    const std::size_t m_wanted;  // the first objects, of which all are wanted at once
    std::vector<SharedObject> m_objects;
    std::vector<SharedObject> m_lockOrder;
    std::mutex m_lock;
    std::condition_variable m_wake;
    std::optional<DWORD> m_result;
    bool m_lookAgain = false;
};

class Event final : public KernelObject {
public:
    Event(bool manualReset, bool initialState) : m_manualReset(manualReset), m_isSet(initialState) {}
    bool IsSignalledFor(DWORD) const override { return m_isSet; }
    void Take(DWORD) override { m_isSet = m_manualReset; }

    void Set(bool value) {
        const std::scoped_lock guard(lock);
        m_isSet = value;
        ServeWaiters();
    }

private:
    const bool m_manualReset;
    bool m_isSet;
};

class Mutex final : public KernelObject {
public:
    explicit Mutex(bool initialOwner) {
        if (!initialOwner)
            return;
        Take(GetCurrentThreadId());
        Taken();
    }
    bool IsSignalledFor(DWORD thread) const override { return m_owner == 0 || m_owner == thread; }
    DWORD AbandonedFlag() const override { return m_isAbandoned ? WAIT_ABANDONED_0 : 0; }
    void Take(DWORD thread) override {
        m_owner = thread;
        m_isAbandoned = false;
        ++m_recursion;
    }
    void Taken() override;
    bool GiveBack();
    void Abandon();

private:
    DWORD m_owner = 0;
    std::int32_t m_recursion = 0;
    bool m_isAbandoned = false;
};

class Thread final : public KernelObject {
public:
    bool IsSignalledFor(DWORD) const override { return m_hasEnded; }
    void End() {
        const std::scoped_lock guard(lock);
        m_hasEnded = true;
        ServeWaiters();
    }

private:
    bool m_hasEnded = false;
};

// What a thread has to do at its end. Kept behind a key of the thread library, because that one is looked at
// only after every thread-local object has gone.
using EndActions = std::vector<std::function<void()>>;

void RunEndActions(void* pointer) {
    const std::unique_ptr<EndActions> actions(static_cast<EndActions*>(pointer));
    while (!actions->empty()) {
        const auto action = std::move(actions->back());
        actions->pop_back();
        action();
    }
}

pthread_key_t EndKey() {
    static const pthread_key_t key = [] {
        pthread_key_t created{};
        if (const int error = pthread_key_create(&created, &RunEndActions))
            throw std::system_error(error, std::generic_category());
        return created;
    }();
    return key;
}

using OwnedMutexes = std::vector<ComPtr<Mutex>>;
thread_local OwnedMutexes* t_ownedMutexes = nullptr;

void AbandonOwnedMutexes() {
    const std::unique_ptr<OwnedMutexes> owned(std::exchange(t_ownedMutexes, nullptr));
    for (const auto& mutex : *owned)
        mutex->Abandon();
}

void Mutex::Taken() {
    if (t_ownedMutexes == nullptr) {
        t_ownedMutexes = new OwnedMutexes;
        AtThreadEnd(&AbandonOwnedMutexes);
    }
    if (std::ranges::find(*t_ownedMutexes, this, &ComPtr<Mutex>::Get) == t_ownedMutexes->end())
        t_ownedMutexes->emplace_back(this);
}

bool Mutex::GiveBack() {
    {
        const std::scoped_lock guard(lock);
        if (m_owner != GetCurrentThreadId())
            return false;
        if (--m_recursion > 0)
            return true;
        m_owner = 0;
        ServeWaiters();
    }
    std::erase_if(*t_ownedMutexes, [this](const auto& mutex) { return mutex.Get() == this; });
    return true;
}

void Mutex::Abandon() {
    const std::scoped_lock guard(lock);
    m_owner = 0;
    m_recursion = 0;
    m_isAbandoned = true;
    ServeWaiters();
}

constexpr std::size_t MAXIMUM_WAIT_OBJECTS = 64;

bool IsHandle(HANDLE handle) {
    return handle != nullptr && handle != INVALID_HANDLE_VALUE;
}

template <class Object>
Object* As(HANDLE handle) {
    return IsHandle(handle) ? dynamic_cast<Object*>(handle) : nullptr;
}

struct Names {
    std::mutex lock;
    std::map<std::u16string, SharedObject> objects;
};

Names& AllNames() {
    static auto* names = new Names;
    return *names;
}

template <class Object, class... Arguments>
HANDLE CreateObject(const OLECHAR* name, Arguments... arguments) {
    if (name == nullptr)
        return new Object(arguments...);
    const std::scoped_lock guard(AllNames().lock);
    SharedObject& entry = AllNames().objects[name];
    if (!entry || !entry->IsShared())  // the name alone keeps no object in use
        entry = SharedObject::Attach(new Object(arguments...));
    return As<Object>(entry.Get()) != nullptr ? SharedObject(entry).Detach() : nullptr;
}

std::atomic<DWORD> s_lastThreadId = 0;
thread_local DWORD t_threadId = 0;

// Threads that nobody waits for may still be at work when the process ends. The objects that they use go
// then, so they get a moment to come to their end first.
class RunningThreads {
public:
    // Never destroyed: the last threads leave while everything else is torn down.
    static RunningThreads& Get() {
        static auto* threads = new RunningThreads;
        // Registered with the first thread, and so run before the modules loaded until then lose their
        // objects.
        [[maybe_unused]] static const int registered = std::atexit([] { Get().AwaitEnd(); });
        return *threads;
    }

    void Start(DWORD id, std::function<void()> run) {
        JoinEnded();
        const std::scoped_lock guard(m_lock);  // the thread cannot leave before it is known
        m_running.emplace(id, std::thread(std::move(run)));
    }
    // The last thing that a thread does.
    void Leave(DWORD id) {
        const std::scoped_lock guard(m_lock);
        const auto thread = m_running.find(id);
        m_ended.push_back(std::move(thread->second));
        m_running.erase(thread);
        m_left.notify_all();
    }

private:
    void JoinEnded() {
        std::vector<std::thread> ended;
        {
            const std::scoped_lock guard(m_lock);
            ended.swap(m_ended);
        }
        for (std::thread& thread : ended)
            thread.join();
    }
    void AwaitEnd() {
        {
            std::unique_lock guard(m_lock);
            m_left.wait_for(guard, std::chrono::seconds(1), [this] { return m_running.empty(); });
        }
        JoinEnded();
    }

    std::mutex m_lock;
    std::condition_variable m_left;
    std::map<DWORD, std::thread> m_running;
    std::vector<std::thread> m_ended;
};

// Keeps the module that holds the function's code loaded; null for the program itself.
HMODULE HoldModule(const std::type_info& function) {
    Dl_info place{};
    if (dladdr(&function, &place) == 0)
        return nullptr;
    return static_cast<HMODULE>(dlopen(place.dli_fname, RTLD_LAZY | RTLD_NOLOAD));
}

}  // namespace

void KernelObject::ServeWaiters() {
    for (const Waiter& waiter : waiters)
        waiter.wait->Offer(*this, waiter.index);
}

void AtThreadEnd(std::function<void()> action) {
    auto* actions = static_cast<EndActions*>(pthread_getspecific(EndKey()));
    if (actions == nullptr) {
        actions = new EndActions;
        pthread_setspecific(EndKey(), actions);
    }
    actions->push_back(std::move(action));
}

HANDLE CreateEventW(bool manualReset, bool initialState, const OLECHAR* name) {
    return CreateObject<Event>(name, manualReset, initialState);
}

HANDLE CreateMutexW(bool initialOwner, const OLECHAR* name) {
    return CreateObject<Mutex>(name, initialOwner);
}

HANDLE CreateThread(std::function<DWORD()> entry, DWORD* threadId) {
    auto thread = SharedObject::Attach(new Thread);
    const DWORD id = ++s_lastThreadId;
    HMODULE module = HoldModule(entry.target_type());
    auto run = [thread, id, module, body = std::move(entry)]() mutable {
        t_threadId = id;
        AtThreadEnd([thread, id, module] {
            static_cast<Thread*>(thread.Get())->End();
            FreeLibraryLater(module);
            RunningThreads::Get().Leave(id);
        });
        std::exchange(body, nullptr)();
    };
    try {
        RunningThreads::Get().Start(id, std::move(run));
    } catch (const std::system_error&) {
        FreeLibrary(module);
        return nullptr;
    }
    if (threadId != nullptr)
        *threadId = id;
    return thread.Detach();
}

bool CloseHandle(HANDLE handle) {
    if (!IsHandle(handle))
        return false;
    handle->Release();
    return true;
}

bool SetEvent(HANDLE event) {
    if (auto* object = As<Event>(event)) {
        object->Set(true);
        return true;
    }
    return false;
}

bool ResetEvent(HANDLE event) {
    if (auto* object = As<Event>(event)) {
        object->Set(false);
        return true;
    }
    return false;
}

bool ReleaseMutex(HANDLE mutex) {
    auto* object = As<Mutex>(mutex);
    return object != nullptr && object->GiveBack();
}

DWORD WaitForSingleObject(HANDLE handle, DWORD milliseconds) {
    return WaitForMultipleObjects({&handle, 1}, false, milliseconds);
}

DWORD WaitForMultipleObjects(std::span<const HANDLE> handles, bool waitAll, DWORD milliseconds) {
    return handles.empty() ? WAIT_FAILED : WaitWithInterrupts(handles, waitAll, {}, milliseconds);
}

DWORD WaitWithInterrupts(std::span<const HANDLE> handles, bool waitAll, std::span<const HANDLE> interrupts,
                         DWORD milliseconds) {
    if (handles.size() > MAXIMUM_WAIT_OBJECTS || !std::ranges::all_of(handles, &IsHandle))
        return WAIT_FAILED;
    return Wait(handles, waitAll, interrupts).Run(milliseconds);
}

DWORD GetCurrentThreadId() {
    if (t_threadId == 0)
        t_threadId = ++s_lastThreadId;
    return t_threadId;
}

DWORD GetTickCount() {
    return static_cast<DWORD>(ClockNow());
}

void Sleep(DWORD milliseconds) {
    if (milliseconds == 0)
        return std::this_thread::yield();
    Wait({}, false, {}).Run(milliseconds);
}
