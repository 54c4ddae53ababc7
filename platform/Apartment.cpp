/*
 * Gives each thread that initializes COM an apartment, and lets other threads call its objects
 * without touching them. ExportInterface wraps an object in an ExportedObject that knows only its
 * key; ImportInterface turns this back into the object on its own thread and into a proxy
 * elsewhere. Calls from elsewhere travel through the queue of the owning thread and find the
 * object there by its key. The global table keeps such wrapped objects under cookies. The thread's
 * current apartment is null outside CoInitialize and CoUninitialize, and what needs one checks for
 * that first.
 */
#include "platform/Apartment.h"

#include <map>
#include <optional>

#include "platform/InterfaceTable.h"
#include "platform/Proxy.h"
#include "platform/ThreadQueue.h"

namespace {

// The COM side of one thread; nobody else touches it. It keeps the objects that other apartments know of.
class Apartment {
public:
    using Key = std::uint64_t;

    // The endpoint is opened on the queue, so m_queue has to stay declared before m_endpoint.
    Apartment() : m_queue(ThreadQueue::OfCurrentThread().shared_from_this()), m_endpoint(m_queue->Open()) {}
    ~Apartment() {
        // An object that initializes and uninitializes COM while it is released takes the count
        // from 1 to 2 and back, never to 0.
        initializations = 1;  // so that no object ends it again while it goes
        m_queue->Close(m_endpoint);
        while (!m_objects.empty())  // releasing one may bring new ones
            Forget(m_objects.begin()->first);
    }

    // Keys start at 1 and are not reused within an apartment, so an old key cannot find a newer
    // object.
    Key GetFreeKey() { return ++m_lastKey; }
    void Keep(Key key, IUnknown* object) { m_objects.emplace(key, object); }
    // The entry goes first: the object may call back while it is released.
    void Forget(Key key) { m_objects.extract(key); }
    // Returns a reference of its own, which keeps the object alive even if its entry is forgotten
    // during a call.
    ComPtr<IUnknown> Find(Key key) const {
        const auto found = m_objects.find(key);
        return found != m_objects.end() ? found->second : nullptr;
    }
    const std::shared_ptr<ThreadQueue>& GetQueue() const { return m_queue; }
    ThreadQueue::Endpoint GetEndpoint() const { return m_endpoint; }

    int initializations = 0;

private:
    const std::shared_ptr<ThreadQueue> m_queue;
    const ThreadQueue::Endpoint m_endpoint;
    std::map<Key, ComPtr<IUnknown>> m_objects;
    Key m_lastKey = 0;
};

thread_local Apartment* t_apartment = nullptr;

void EndApartment() {
    delete t_apartment;  // still the current one while its objects go
    t_apartment = nullptr;
}

// Registers once for each thread, however often COM is started and ended on it. If the apartment
// is already gone by then, EndApartment deletes a null pointer, which does nothing.
void WatchThreadEnd() {
    thread_local bool isWatched = false;
    if (!isWatched)
        AtThreadEnd(&EndApartment);
    isWatched = true;
}

std::optional<ErrorInfo> TakeErrorInfo() {
    ErrorInfo info;
    return TakeThreadErrorInfo(info) ? std::optional(std::move(info)) : std::nullopt;
}

void PutErrorInfo(const std::optional<ErrorInfo>& info) {
    if (info)
        SetThreadErrorInfo(*info);
}

// Stands for an object of one apartment on any thread. It holds the key and no reference, so the
// object itself is used and released only where it lives.
class ExportedObject final : public Counted<RemoteObject> {
public:
    // Needs an apartment on the calling thread, which ExportInterface checks. The call that
    // forgets the object is prepared here and takes the key by value, because it may run after
    // this wrapper is gone. The initializers use earlier members, so the order of declaration
    // matters.
    explicit ExportedObject(IUnknown* object)
        : m_queue(t_apartment->GetQueue()),
          m_endpoint(t_apartment->GetEndpoint()),
          m_key(t_apartment->GetFreeKey()),
          m_forget(ThreadQueue::Prepare(m_endpoint, [key = m_key] { t_apartment->Forget(key); })) {
        t_apartment->Keep(m_key, object);
    }

    HRESULT Run(const std::function<HRESULT(IUnknown*)>& call) override {
        if (IsLocal())
            return RunHere(call);
        return t_apartment != nullptr ? RunThere(call) : CO_E_NOTINITIALIZED;
    }

    HRESULT Query(const IID& iid, void** object) override {
        *object = nullptr;
        ComPtr<RemoteObject> found;
        // Runs on the owning thread. The interface found is exported there, since an export
        // belongs to the apartment that is current; the proxy is then made back on the caller's
        // thread. A failed query leaves nothing to export.
        const HRESULT result = Run([&](IUnknown* owned) {
            ComPtr<IUnknown> other;
            const HRESULT queried = owned->QueryInterface(iid, other.OutVoid());
            found = ExportInterface(other.Get());
            return queried;
        });
        if (FAILED(result))
            return result;
        *object = ImportInterface(found, iid);
        return *object != nullptr ? S_OK : E_NOINTERFACE;
    }

    // The queue belongs to the thread and not to the apartment, so the endpoint must match too:
    // the thread may have ended one apartment and begun another.
    bool IsLocal() const {
        return t_apartment != nullptr && t_apartment->GetQueue() == m_queue &&
               t_apartment->GetEndpoint() == m_endpoint;
    }
    // Only for the owning thread, after IsLocal has said so. The result is null once the apartment
    // has forgotten the key.
    ComPtr<IUnknown> GetLocal() const { return t_apartment->Find(m_key); }

private:
    // On a foreign thread the prepared call goes to the owner, so that the last release of the
    // object happens there.
    ~ExportedObject() {
        if (IsLocal())
            t_apartment->Forget(m_key);
        else
            m_queue->RunLater(std::move(m_forget));
    }

    HRESULT RunHere(const std::function<HRESULT(IUnknown*)>& call) const {
        const ComPtr<IUnknown> object = GetLocal();
        return object ? call(object.Get()) : RPC_E_DISCONNECTED;
    }

    HRESULT RunThere(const std::function<HRESULT(IUnknown*)>& call) const {
        // Stands as the answer if the queue does not get to run the call.
        HRESULT result = RPC_E_DISCONNECTED;
        std::optional<ErrorInfo> error;
        // The function works on locals of this frame, so Run must not return while it can still
        // run.
        m_queue->Run(m_endpoint, [&] {
            // The owner may be in the middle of work with error information of its own. That is
            // set aside, the call's is taken out for the caller, and the owner's is put back.
            const auto interrupted = TakeErrorInfo();
            result = RunHere(call);
            error = TakeErrorInfo();
            PutErrorInfo(interrupted);
        });
        // Drops what an earlier failure left on the calling thread, so that a call without error
        // information does not seem to have some.
        TakeErrorInfo();
        PutErrorInfo(error);
        return result;
    }

    const std::shared_ptr<ThreadQueue> m_queue;
    const ThreadQueue::Endpoint m_endpoint;
    const Apartment::Key m_key;
    ThreadQueue::Calls m_forget;
};

class GlobalInterfaceTable final : public IGlobalInterfaceTable {
public:
    HRESULT RegisterInterfaceInGlobal(IUnknown* object, const IID& iid, DWORD* cookie) override {
        if (object == nullptr || cookie == nullptr)
            return E_INVALIDARG;
        *cookie = 0;
        ComPtr<IUnknown> wanted;
        if (const HRESULT result = object->QueryInterface(iid, wanted.OutVoid()); FAILED(result))
            return result;
        // Exported before the lock is taken, as is the query above, so no foreign code runs while
        // the table is locked.
        auto remote = ExportInterface(wanted.Get());
        if (!remote)
            return CO_E_NOTINITIALIZED;
        const std::scoped_lock guard(m_lock);
        // After the highest cookie the counter wraps to 0, which is skipped, as is any cookie
        // still in use.
        do {
            ++m_lastCookie;
        } while (m_lastCookie == 0 || m_entries.contains(m_lastCookie));
        m_entries[m_lastCookie] = {std::move(remote), iid};
        *cookie = m_lastCookie;
        return S_OK;
    }

    HRESULT RevokeInterfaceFromGlobal(DWORD cookie) override {
        std::unique_lock guard(m_lock);
        const auto entry = m_entries.extract(cookie);
        guard.unlock();  // before the object is released
        return entry.empty() ? E_INVALIDARG : S_OK;
    }

    HRESULT GetInterfaceFromGlobal(DWORD cookie, const IID& iid, void** object) override {
        if (object == nullptr)
            return E_POINTER;
        *object = nullptr;
        if (t_apartment == nullptr)
            return CO_E_NOTINITIALIZED;
        // A copy with its own reference, so another thread may revoke the cookie meanwhile.
        const Entry entry = Find(cookie);
        if (!entry.remote)
            return E_INVALIDARG;
        // Imported under the IID of the registration, and only then asked for the one the caller
        // wants. Attach takes over the reference that ImportInterface hands out.
        auto found = ComPtr<IUnknown>::Attach(ImportInterface(entry.remote, entry.iid));
        if (!found)
            return E_NOINTERFACE;
        return found->QueryInterface(iid, object);
    }

private:
    struct Entry {
        ComPtr<RemoteObject> remote;
        IID iid;
    };

    Entry Find(DWORD cookie) {
        const std::scoped_lock guard(m_lock);
        const auto found = m_entries.find(cookie);
        return found != m_entries.end() ? found->second : Entry{};
    }

    std::mutex m_lock;
    std::map<DWORD, Entry> m_entries;
    DWORD m_lastCookie = 0;
};

// The two interfaces that every other one stands on are written by hand and so described by hand.
const InterfaceDescription unknownDescription{
    u"IUnknown", IUnknown::iid, false, {}, [](ComPtr<RemoteObject> object) -> IUnknown* {
        return new ProxyRoot<IUnknown>(std::move(object));
    }};
const InterfaceDescription dispatchDescription{
    u"IDispatch", IDispatch::iid, true, {}, [](ComPtr<RemoteObject> object) -> IUnknown* {
        return new ProxyBase<IDispatch, IDispatch>(std::move(object));
    }};
// The registrations follow the descriptions because objects of one file are constructed in the
// order of their definition.
const InterfaceRegistration unknownRegistration(unknownDescription);
const InterfaceRegistration dispatchRegistration(dispatchDescription);

}  // namespace

HRESULT CoInitialize(void*) {
    if (t_apartment == nullptr) {
        WatchThreadEnd();
        t_apartment = new Apartment;
    }
    // Only the first call on a thread answers S_OK; nested ones answer S_FALSE but count as well
    // and need their own CoUninitialize.
    return ++t_apartment->initializations == 1 ? S_OK : S_FALSE;
}

void CoUninitialize() {
    if (t_apartment != nullptr && --t_apartment->initializations == 0)
        EndApartment();
}

bool IsWaitingForThisCall(DWORD threadId) {
    return ThreadQueue::IsCaller(threadId);
}

HRESULT CoWaitForMultipleHandles(DWORD flags, DWORD milliseconds, std::span<const HANDLE> handles,
                                 DWORD* index) {
    if (flags != 0 || handles.empty() || index == nullptr)
        return E_INVALIDARG;
    *index = WaitServingCalls(handles, milliseconds);
    // Failure and timeout arrive in the same variable as the index of a handle, so both are sorted
    // out before S_OK.
    if (*index == WAIT_FAILED)
        return E_INVALIDARG;
    return *index == WAIT_TIMEOUT ? RPC_S_CALLPENDING : S_OK;
}

IGlobalInterfaceTable* GetGlobalInterfaceTable() {
    // Created on first use, once even if several threads ask together, and never destroyed.
    static auto* table = new GlobalInterfaceTable;
    return table;
}

ComPtr<RemoteObject> ExportInterface(IUnknown* object) {
    if (object == nullptr)
        return nullptr;
    ComPtr<RemoteObject> remote;
    // An object that already answers for a remote one hands that out, so passing a proxy on does
    // not wrap it a second time.
    if (SUCCEEDED(object->QueryInterface(IID_RemoteObject, remote.OutVoid())))
        return remote;
    return t_apartment != nullptr ? ComPtr<RemoteObject>::Attach(new ExportedObject(object)) : nullptr;
}

// The caller owns the reference returned. At home the stored pointer comes back whatever the IID
// says, so the object must have been exported as the interface that is asked for.
IUnknown* ImportInterface(const ComPtr<RemoteObject>& object, const IID& iid) {
    if (!object)
        return nullptr;
    // The cast rests on ExportedObject being the class behind every RemoteObject that gets here.
    const auto& exported = static_cast<const ExportedObject&>(*object);
    if (exported.IsLocal())
        return exported.GetLocal().Detach();
    const InterfaceDescription* description = FindInterface(iid);
    return description != nullptr ? description->createProxy(object) : nullptr;
}
