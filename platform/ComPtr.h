// A counted reference. Using an empty one raises the COM error E_POINTER instead of crashing.
#pragma once

#include <concepts>
#include <cstddef>
#include <utility>

#include "platform/ComError.h"

template <class T>
class ComPtr {
public:
    ComPtr() = default;
    ComPtr(std::nullptr_t) {}
    ComPtr(T* object) : m_object(object) {
        if (m_object != nullptr)
            m_object->AddRef();
    }
    ComPtr(const ComPtr& other) : ComPtr(other.m_object) {}
    ComPtr(ComPtr&& other) noexcept : m_object(std::exchange(other.m_object, nullptr)) {}
    template <class U>
    requires std::convertible_to<U*, T*> ComPtr(const ComPtr<U>& other)
        : ComPtr(static_cast<T*>(other.Get())) {}
    ~ComPtr() { Reset(); }

    ComPtr& operator=(ComPtr other) noexcept {
        std::swap(m_object, other.m_object);
        return *this;
    }

    // Takes over a reference that the caller already owns.
    static ComPtr Attach(T* object) {
        ComPtr pointer;
        pointer.m_object = object;
        return pointer;
    }
    // Gives the reference to the caller.
    T* Detach() { return std::exchange(m_object, nullptr); }
    void Reset() {
        if (T* object = Detach())
            object->Release();
    }

    T* Get() const { return m_object; }
    T* operator->() const { return &**this; }
    T& operator*() const {
        if (m_object == nullptr)
            throw _com_error(E_POINTER);
        return *m_object;
    }
    explicit operator bool() const { return m_object != nullptr; }
    friend bool operator==(const ComPtr& a, const ComPtr& b) { return a.m_object == b.m_object; }
    friend bool operator==(const ComPtr& a, std::nullptr_t) { return a.m_object == nullptr; }

    // For [out] arguments: releases what is held and offers the empty place.
    T** Out() {
        Reset();
        return &m_object;
    }
    void** OutVoid() { return reinterpret_cast<void**>(Out()); }

    // The interface I of the same object, or an empty pointer when it has none.
    template <class I>
    ComPtr<I> Query() const {
        ComPtr<I> result;
        if (m_object != nullptr)
            m_object->QueryInterface(I::iid, result.OutVoid());
        return result;
    }

private:
    T* m_object = nullptr;
};
