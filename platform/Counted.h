// Counting for objects of one interface that keep no module loaded; all others are a ComObject.
#pragma once

#include <atomic>

#include "platform/Types.h"

// Begins with one reference.
template <class I>
class Counted : public I {
public:
    ULONG AddRef() override { return ++m_references; }
    ULONG Release() override {
        const ULONG left = --m_references;
        if (left == 0)
            delete this;
        return left;
    }

protected:
    virtual ~Counted() = default;

private:
    std::atomic<ULONG> m_references = 1;
};
