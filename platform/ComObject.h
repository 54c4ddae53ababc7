/* Objects that answer COM interfaces, and the servers that create them.

       class CCounter : public ComObjectRoot, public ICounter, public IPersist {
       public:
           using Interfaces = InterfaceMap<ICounter, IPersist>;
           HRESULT Increment() override;
           ...
       };
       ComPtr<ICounter> counter = MakeComObject<CCounter>();

   The class leaves out the methods of IUnknown; ComObject adds them. */
#pragma once

#include <atomic>
#include <memory>
#include <span>

#include "platform/Classes.h"

// Counts whatever keeps the module loaded that this code is part of: objects, class factories, threads. The
// loader would otherwise give several modules one common count.
[[gnu::visibility("hidden")]] inline std::atomic<ULONG> moduleLocks{0};

class ModuleLock {
public:
    [[gnu::visibility("hidden")]] ModuleLock() { ++moduleLocks; }
    [[gnu::visibility("hidden")]] ~ModuleLock() { --moduleLocks; }
    ModuleLock(const ModuleLock&) = delete;
    ModuleLock& operator=(const ModuleLock&) = delete;
};

// Answers a query for one interface with another one that is derived from it.
template <class Interface, class Answer>
struct AnsweredBy {
    static constexpr IID iid = Interface::iid;
    template <class C>
    static void* Cast(C& object) {
        return static_cast<Interface*>(static_cast<Answer*>(&object));
    }
};

// The interfaces of a class, in the order in which a query looks through them.
template <class... Entries>
struct InterfaceMap {
    template <class C>
    static void* Find(C& object, const IID& iid) {
        void* found = nullptr;
        (void)(... || (found = Match<Entries>(object, iid)));
        return found;
    }

private:
    template <class Entry, class C>
    static void* Match(C& object, const IID& iid) {
        if (iid != Entry::iid)
            return nullptr;
        if constexpr (requires { Entry::Cast(object); }) {
            return Entry::Cast(object);
        } else {
            return static_cast<Entry*>(&object);
        }
    }
};

// The base of every class that ComObject completes.
class ComObjectRoot {
public:
    // The object that the outside sees: the outer one when this one is aggregated.
    IUnknown* GetControllingUnknown() const { return m_controllingUnknown; }

    // May fail, and may already use the object's own interfaces.
    HRESULT FinalConstruct() { return S_OK; }
    // Runs once before the destructor, also after a failed FinalConstruct.
    void FinalRelease() {}

protected:
    [[gnu::visibility("hidden")]] ComObjectRoot() {}
    [[gnu::visibility("hidden")]] ~ComObjectRoot() {}

    IUnknown* m_controllingUnknown = nullptr;

private:
    ModuleLock m_moduleLock;  // here, because it must outlive the destructors of the derived classes
};

// A counted object of the class C, alone or as part of an outer object. It begins with one reference.
template <class C>
class ComObject final : public C {
public:
    template <class... Arguments>
    explicit ComObject(IUnknown* outer, Arguments&&... arguments)
        : C(std::forward<Arguments>(arguments)...), m_identity(*this) {
        this->m_controllingUnknown = outer != nullptr ? outer : &m_identity;
    }

    HRESULT QueryInterface(const IID& iid, void** object) override {
        return this->m_controllingUnknown->QueryInterface(iid, object);
    }
    ULONG AddRef() override { return this->m_controllingUnknown->AddRef(); }
    ULONG Release() override { return this->m_controllingUnknown->Release(); }

    IUnknown& GetIdentity() { return m_identity; }
    // Whatever references are left: for an object that was never given out.
    void Destroy() {
        // References that the last steps take and give back must not end the object a second time.
        m_identity.m_references = 0x40000000;
        this->FinalRelease();
        delete this;
    }

private:
    // The object's own IUnknown, which an outer object holds while all other interfaces lead to the outer
    // one.
    class Identity final : public IUnknown {
    public:
        explicit Identity(ComObject& object) : m_object(object) {}

        HRESULT QueryInterface(const IID& iid, void** object) override {
            if (object == nullptr)
                return E_POINTER;
            *object = iid == IUnknown::iid ? this : C::Interfaces::Find(static_cast<C&>(m_object), iid);
            if (*object == nullptr)
                return E_NOINTERFACE;
            static_cast<IUnknown*>(*object)->AddRef();
            return S_OK;
        }
        ULONG AddRef() override { return ++m_references; }
        ULONG Release() override {
            const ULONG left = --m_references;
            if (left == 0)
                m_object.Destroy();
            return left;
        }

        std::atomic<ULONG> m_references{1};

    private:
        ComObject& m_object;
    };

    ~ComObject() = default;

    Identity m_identity;
};

// Releases an object that was never given out.
struct ComObjectDestroyer {
    template <class C>
    void operator()(ComObject<C>* object) const {
        object->Destroy();
    }
};
template <class C>
using NewComObject = std::unique_ptr<ComObject<C>, ComObjectDestroyer>;

// Creates an object as a class factory does.
template <class C>
HRESULT CreateComObject(IUnknown* outer, const IID& iid, void** object) {
    if (object == nullptr)
        return E_POINTER;
    *object = nullptr;
    if (outer != nullptr && iid != IUnknown::iid)
        return CLASS_E_NOAGGREGATION;
    return AnswerFailure([&] {
        NewComObject<C> created(new ComObject<C>(outer));
        HRESULT result = created->FinalConstruct();
        if (FAILED(result))
            return result;
        IUnknown& identity = created.release()->GetIdentity();
        result = identity.QueryInterface(iid, object);
        identity.Release();
        return result;
    });
}

// Creates an object for the system's own use.
template <class C, class... Arguments>
ComPtr<ComObject<C>> MakeComObject(Arguments&&... arguments) {
    NewComObject<C> created(new ComObject<C>(nullptr, std::forward<Arguments>(arguments)...));
    ThrowIfFailed(created->FinalConstruct());
    return ComPtr<ComObject<C>>::Attach(created.release());
}

// The one factory of a class. A reference to it keeps the module loaded.
template <class C>
class ClassFactory final : public IClassFactory {
public:
    HRESULT QueryInterface(const IID& iid, void** object) override {
        if (object == nullptr)
            return E_POINTER;
        const bool isKnown = iid == IUnknown::iid || iid == IClassFactory::iid;
        *object = isKnown ? this : nullptr;
        if (isKnown)
            AddRef();
        return isKnown ? S_OK : E_NOINTERFACE;
    }
    [[gnu::visibility("hidden")]] ULONG AddRef() override { return ++moduleLocks; }
    [[gnu::visibility("hidden")]] ULONG Release() override { return --moduleLocks; }
    HRESULT CreateInstance(IUnknown* outer, const IID& iid, void** object) override {
        return CreateComObject<C>(outer, iid, object);
    }
    HRESULT LockServer(bool lock) override {
        lock ? AddRef() : Release();
        return S_OK;
    }
};

struct ServedClass {
    CLSID clsid;
    IClassFactory& factory;
};

// The answer of DllGetClassObject for a module that serves these classes.
inline HRESULT GetServedClassObject(std::span<const ServedClass> classes, const CLSID& clsid, const IID& iid,
                                    void** factory) {
    if (factory == nullptr)
        return E_POINTER;
    *factory = nullptr;
    for (const ServedClass& served : classes) {
        if (served.clsid == clsid)
            return served.factory.QueryInterface(iid, factory);
    }
    return CLASS_E_CLASSNOTAVAILABLE;
}

// The answer of DllCanUnloadNow.
[[gnu::visibility("hidden")]] inline HRESULT CanUnloadModule() {
    return moduleLocks == 0 ? S_OK : S_FALSE;
}
