/*
 * Builds events, mutexes, threads and waits on the standard thread library. A wait links itself to
 * its objects and sleeps on its own condition variable; a thread that changes an object calls
 * ServeWaiters under that object's lock, which offers the object to the linked waits. A wait for
 * one object is settled by that offer, while a wait for all is merely woken and takes its objects
 * itself under all their locks. Where both are held, an object's lock is taken before a wait's
 * lock. Actions kept for a thread's end abandon its mutexes and then signal its handle.
 */
#include "platform/Synchronization.h"

#include <dlfcn.h>
#include <pthread.h>

#include <algorithm>
#include <array>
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

// An entry in the circle of those who wait for an object, or the fixed point of that circle. It belongs to
// the object's lock, and to the wait: waiting needs no memory, because destructors wait too.
struct Waiter {
    Waiter() = default;
    ~Waiter() { Unlink(); }
    Waiter(const Waiter&) = delete;
    Waiter& operator=(const Waiter&) = delete;

    // Linking before the fixed point means joining at the tail, so the walk from waiters.next
    // meets the oldest wait first. The entry must not be linked at the time.
    void LinkBefore(Waiter& other) {
        next = &other;
        previous = std::exchange(other.previous, this);
        previous->next = this;
    }
    void Unlink() {
        previous->next = next;
        next->previous = previous;
        // Pointing at itself again makes a second Unlink harmless, as when the destructor runs
        // after Withdraw.
        previous = next = this;
    }

    Waiter* previous = this;
    Waiter* next = this;
    Wait* wait = nullptr;
    DWORD index = 0;
};

using SharedObject = ComPtr<KernelObject>;

constexpr std::size_t MAXIMUM_WAIT_OBJECTS = 64;
constexpr std::size_t MAXIMUM_INTERRUPTS = 2;

}  // namespace

class KernelObject {
public:
    virtual ~KernelObject() = default;

    // These belong to the object's lock.
    virtual bool IsSignalledFor(DWORD thread) const = 0;
    // Added to an index, so it must be a bit above all of them: the highest index is 65, the flag
    // 0x80.
    virtual DWORD AbandonedFlag() const { return 0; }
    virtual void Take(DWORD) {}
    void ServeWaiters();

    // On the thread that waits: before, when it may fail, and after it took the object, when it must not.
    virtual void PrepareToTake() {}
    virtual void Taken() {}

    bool IsShared() const { return m_references > 1; }
    void AddRef() { ++m_references; }
    void Release() {
        if (--m_references == 0)
            delete this;
    }

    std::mutex lock;
    Waiter waiters;

private:
    std::atomic<ULONG> m_references = 1;
};

namespace {

// One wait of one thread. It is settled once, by whoever comes first.
class Wait final : public ClockSleeper {
public:
    Wait(std::span<const HANDLE> handles, bool waitAll, std::span<const HANDLE> interrupts)
        : m_thread(GetCurrentThreadId()), m_wanted(waitAll ? handles.size() : 0) {
        for (const auto group : {handles, interrupts}) {
            for (const HANDLE handle : group)
                m_objects[m_count++] = handle;
        }
        std::ranges::copy(handles.first(m_wanted), m_lockOrder.begin());
        // Sorted by address, so that two waits for the same objects lock them in the same order
        // and cannot block each other. Sorting also puts duplicates side by side for the check in
        // Run.
        std::ranges::sort(Wanted(), std::less<>());
    }

    DWORD Run(DWORD milliseconds) {
        // An object that is wanted twice can never be taken at once.
        if (std::ranges::adjacent_find(Wanted()) != Wanted().end())
            return WAIT_FAILED;
        // Before enlisting, since another thread may give this wait an object as soon as it is
        // linked.
        for (const SharedObject& object : Objects())
            object->PrepareToTake();
        const DWORD result = EnlistAndAwait(milliseconds);
        ReportTaken(result);
        return result;
    }

    // With the object's lock held. Gives the object to this wait if that ends it.
    void Offer(KernelObject& object, DWORD index) {
        // One signalled object does not tell whether the others are too, so the waiting thread has
        // to look at them together.
        if (index < m_wanted)
            return Wake();
        // Settle comes before Take, so a wait that has already ended uses up no auto-reset event
        // or mutex. An abandoned mutex at index 3 gives 0x83.
        if (object.IsSignalledFor(m_thread) && Settle(object.AbandonedFlag() + index))
            object.Take(m_thread);
    }

    void Wake() override {
        const std::scoped_lock guard(m_lock);
        // Stays set until the next TakeResult, so a wake that comes before the thread sleeps is
        // not lost.
        m_lookAgain = true;
        m_wake.notify_one();
    }

private:
    std::span<const SharedObject> Objects() const { return std::span(m_objects).first(m_count); }
    std::span<KernelObject*> Wanted() { return std::span(m_lockOrder).first(m_wanted); }

    bool Settle(DWORD result) {
        const std::scoped_lock guard(m_lock);
        if (m_result)
            return false;
        m_result = result;
        m_wake.notify_one();
        return true;
    }

    // Nobody may offer anything to a wait that is gone, however it ended.
    DWORD EnlistAndAwait(DWORD milliseconds) {
        struct Enlistment {
            explicit Enlistment(Wait& enlisted) : wait(enlisted) {}
            ~Enlistment() { wait.Withdraw(); }
            Wait& wait;
        } const enlistment(*this);
        Enlist();
        return AwaitResult(milliseconds);
    }

    void Enlist() {
        // Going by index lets the lowest one win among objects that are signalled already. Linking
        // and offering under one lock leaves no gap in which a change could go unnoticed.
        for (DWORD index = 0; index < m_count; ++index) {
            KernelObject& object = *m_objects[index];
            Waiter& waiter = m_waiters[index];
            waiter.wait = this;
            waiter.index = index;
            const std::scoped_lock guard(object.lock);
            waiter.LinkBefore(object.waiters);
            Offer(object, index);
        }
    }

    void Withdraw() {
        // Taking the lock also waits for an Offer under way on that object, after which its circle
        // no longer leads to this wait.
        for (std::size_t index = 0; index < m_count; ++index) {
            const std::scoped_lock guard(m_objects[index]->lock);
            m_waiters[index].Unlink();
        }
    }

    DWORD AwaitResult(DWORD milliseconds) {
        const std::uint64_t deadline = milliseconds == INFINITE ? UINT64_MAX : ClockNow() + milliseconds;
        for (;;) {
            // The result is looked at before the time, so a wait of 0 milliseconds still gets an
            // object that is signalled already.
            if (const auto result = TakeResult())
                return *result;
            if (m_wanted != 0 && TryTakeAll())
                continue;
            // An offer may win against the timeout; the next round then returns the offer's
            // result.
            if (milliseconds == 0 || ClockNow() >= deadline)
                Settle(WAIT_TIMEOUT);
            else
                Sleep(deadline);
        }
    }

    std::optional<DWORD> TakeResult() {
        const std::scoped_lock guard(m_lock);
        // Cleared before TryTakeAll looks, so a change during or after that look causes another
        // round.
        m_lookAgain = false;
        return m_result;
    }

    bool TryTakeAll() {
        for (KernelObject* object : Wanted())
            object->lock.lock();
        const bool isTried = TakeAllLocked();
        for (KernelObject* object : Wanted())
            object->lock.unlock();
        return isTried;
    }

    bool TakeAllLocked() {
        DWORD abandoned = 0;
        for (const KernelObject* object : Wanted()) {
            if (!object->IsSignalledFor(m_thread))
                return false;
            abandoned |= object->AbandonedFlag();
        }
        // An interrupt has ended the wait already: nothing is taken, and true sends the caller
        // back to fetch that result.
        if (!Settle(WAIT_OBJECT_0 + abandoned))
            return true;
        for (KernelObject* object : Wanted())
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
        // With an alarm set, Wake is relied on to end the sleep, so there is no time limit here.
        // An alarm that is not set is replaced by the remaining milliseconds.
        if (!alarm || alarm->IsSet())
            m_wake.wait(guard, isWoken);
        else
            m_wake.wait_for(guard, std::chrono::milliseconds(left), isWoken);
    }

    void ReportTaken(DWORD result) {
        if (result == WAIT_TIMEOUT)
            return;
        // A wait for all of 2 objects ends with 0, or 0x80 if one was abandoned, and reports both.
        // Its first interrupt gives 2, which is not below m_wanted, and is reported alone.
        if (m_wanted != 0 && (result & ~WAIT_ABANDONED_0) < m_wanted) {
            for (KernelObject* object : Wanted())
                object->Taken();
            return;
        }
        m_objects[result & ~WAIT_ABANDONED_0]->Taken();
    }

    const DWORD m_thread;
    const std::size_t m_wanted;  // the first objects, of which all are wanted at once
    std::size_t m_count = 0;
    std::array<SharedObject, MAXIMUM_WAIT_OBJECTS + MAXIMUM_INTERRUPTS> m_objects;
    std::array<Waiter, MAXIMUM_WAIT_OBJECTS + MAXIMUM_INTERRUPTS> m_waiters;
    std::array<KernelObject*, MAXIMUM_WAIT_OBJECTS> m_lockOrder{};
    std::mutex m_lock;
    std::condition_variable m_wake;
    std::optional<DWORD> m_result;
    bool m_lookAgain = false;
};

class Event final : public KernelObject {
public:
    Event(bool manualReset, bool initialState) : m_manualReset(manualReset), m_isSet(initialState) {}
    bool IsSignalledFor(DWORD) const override { return m_isSet; }
    // An auto-reset event is used up by the wait that takes it; a manual one stays set.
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
        // The same three steps as in a wait. No lock is needed, as no other thread knows the mutex
        // yet.
        Mutex::PrepareToTake();
        Take(GetCurrentThreadId());
        Mutex::Taken();
    }
    bool IsSignalledFor(DWORD thread) const override { return m_owner == 0 || m_owner == thread; }
    DWORD AbandonedFlag() const override { return m_isAbandoned ? WAIT_ABANDONED_0 : 0; }
    void Take(DWORD thread) override {
        m_owner = thread;
        // Only the first owner after an abandonment is told; Offer and TakeAllLocked read the flag
        // before they call Take.
        m_isAbandoned = false;
        ++m_recursion;
    }
    void PrepareToTake() override;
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
    explicit Thread(LoadedModule module) : m_module(std::move(module)) {}
    bool IsSignalledFor(DWORD) const override { return m_hasEnded; }
    void LeaveModule() { FreeLibraryLater(std::move(m_module)); }
    void End() {
        const std::scoped_lock guard(lock);
        m_hasEnded = true;
        ServeWaiters();
    }

private:
    LoadedModule m_module;  // holds the code that the thread runs
    bool m_hasEnded = false;
};

// What a thread has to do at its end. Kept behind a key of the thread library, because that one is looked at
// only after every thread-local object has gone.
using EndActions = std::vector<std::function<void()>>;

void RunEndActions(void* pointer) {
    const std::unique_ptr<EndActions> actions(static_cast<EndActions*>(pointer));
    // The last action in the list runs first. CreateThread puts its own action in at the start, so
    // that one runs after the thread's mutexes have been abandoned.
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
    if (owned == nullptr)
        return;
    for (const auto& mutex : *owned)
        mutex->Abandon();
}

void Mutex::PrepareToTake() {
    if (t_ownedMutexes == nullptr) {
        // Registered before the list exists: should the allocation fail, the action finds null and
        // does nothing.
        AtThreadEnd(&AbandonOwnedMutexes);
        t_ownedMutexes = new OwnedMutexes;
    }
    // A single wait can take at most 64 mutexes, so Taken never has to allocate after the mutex
    // has changed hands.
    t_ownedMutexes->reserve(t_ownedMutexes->size() + MAXIMUM_WAIT_OBJECTS);
}

void Mutex::Taken() {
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
    // Outside the lock, since dropping the entry's reference must not destroy a mutex whose lock
    // is held.
    std::erase_if(*t_ownedMutexes, [this](const auto& mutex) { return mutex.Get() == this; });
    return true;
}

void Mutex::Abandon() {
    const std::scoped_lock guard(lock);
    m_owner = 0;
    m_recursion = 0;
    // Set before the waiters are served, so the next one to take the mutex gets the flag in its
    // result.
    m_isAbandoned = true;
    ServeWaiters();
}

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
    // The table holds one reference of its own. With no other, the old object is replaced and the
    // arguments count again; otherwise they are ignored.
    if (!entry || !entry->IsShared())  // the name alone keeps no object in use
        entry = SharedObject::Attach(new Object(arguments...));
    // The copy carries the caller's own reference. A name in use for another kind of object gives
    // null.
    return As<Object>(entry.Get()) != nullptr ? SharedObject(entry).Detach() : nullptr;
}

// Ids start at 1, because an owner of 0 means a free mutex.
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

    template <class Run>
    void Start(DWORD id, Run run) {
        JoinEnded();
        const std::scoped_lock guard(m_lock);  // the thread cannot leave before it is known
        std::thread& thread = m_running[id];
        try {
            thread = std::thread(std::move(run));
        } catch (...) {
            m_running.erase(id);
            throw;
        }
    }
    // The last thing that a thread does.
    void Leave(DWORD id) {
        const std::scoped_lock guard(m_lock);
        // A thread cannot join itself, so its std::thread moves to m_ended for another thread to
        // join. Moving the node allocates nothing.
        m_ended.insert(m_running.extract(id));
        m_left.notify_all();
    }

private:
    void JoinEnded() {
        std::map<DWORD, std::thread> ended;
        {
            const std::scoped_lock guard(m_lock);
            // Joining happens without the lock, so other threads can leave or start meanwhile.
            ended.swap(m_ended);
        }
        for (auto& [id, thread] : ended)
            thread.join();
    }
    void AwaitEnd() {
        {
            std::unique_lock guard(m_lock);
            // Threads still running after a second stay in m_running, which is never destroyed;
            // destroying a joinable std::thread would end the process through std::terminate.
            m_left.wait_for(guard, std::chrono::seconds(1), [this] { return m_running.empty(); });
        }
        JoinEnded();
    }

    std::mutex m_lock;
    std::condition_variable m_left;
    std::map<DWORD, std::thread> m_running;
    std::map<DWORD, std::thread> m_ended;
};

// Keeps the module that holds the function's code loaded.
LoadedModule HoldModule(const std::type_info& function) {
    LoadedModule module(1, nullptr);
    Dl_info place{};
    // The address of the type information tells which module the function comes from. RTLD_NOLOAD
    // loads nothing and only adds a reference to a module already loaded; otherwise the entry
    // stays null.
    if (dladdr(&function, &place) != 0)
        module.front() = static_cast<HMODULE>(dlopen(place.dli_fname, RTLD_LAZY | RTLD_NOLOAD));
    return module;
}

}  // namespace

void KernelObject::ServeWaiters() {
    // Offer unlinks nothing, so the walk is stable; waits withdraw under this same lock. An
    // auto-reset event with two waits goes to the older, after which the younger finds it cleared.
    for (const Waiter* waiter = waiters.next; waiter != &waiters; waiter = waiter->next)
        waiter->wait->Offer(*this, waiter->index);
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
    auto thread = ComPtr<Thread>::Attach(new Thread(HoldModule(entry.target_type())));
    const DWORD id = ++s_lastThreadId;
    // All that the thread needs for its end is there before it begins.
    auto actions = std::make_unique<EndActions>(1, [thread, id] {
        // The captured reference keeps the object alive when the caller closes the handle early.
        // Leave comes last, because the process may finish ending once the running threads have
        // left.
        thread->End();
        thread->LeaveModule();
        RunningThreads::Get().Leave(id);
    });
    auto run = [id, key = EndKey(), actions = std::move(actions), body = std::move(entry)]() mutable {
        t_threadId = id;
        pthread_setspecific(key, actions.release());
        // The function is moved into a temporary, so what it captured is destroyed before the end
        // actions run.
        std::exchange(body, nullptr)();
    };
    try {
        RunningThreads::Get().Start(id, std::move(run));
    } catch (const std::exception&) {
        // The end action will not run, so the module is given back here.
        thread->LeaveModule();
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
    // These limits keep the arrays in Wait from overflowing. Interrupts are numbered after the
    // handles: with 3 handles, the first interrupt gives 3.
    if (handles.size() > MAXIMUM_WAIT_OBJECTS || interrupts.size() > MAXIMUM_INTERRUPTS ||
        !std::ranges::all_of(handles, &IsHandle))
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
    // With no objects, only the deadline can end this; INFINITE never returns.
    Wait({}, false, {}).Run(milliseconds);
}
