/*
 * Replaces the global operator new and delete of the process so that one chosen allocation fails.
 * Set arms a number, and each operator new passes through MustFail, which counts it and decides
 * whether it fails. The state is atomic because allocations may come from several threads. Once
 * the failure has been given, the wanted number returns to NEVER, so later allocations succeed
 * until the next Set.
 */
#include "tests/memory/FailingAllocation.h"

#include <dlfcn.h>
#include <execinfo.h>

#include <algorithm>
#include <atomic>
#include <cstdlib>
#include <new>
#include <string_view>

namespace {

constexpr std::uint64_t NEVER = UINT64_MAX;
std::atomic<std::uint64_t> s_count = 0;
std::atomic<std::uint64_t> s_wanted = NEVER;
std::atomic<bool> s_hasFailed = false;
std::atomic<bool> s_isAnybodys = false;

std::string_view ModuleOf(const void* address) {
    Dl_info place{};
    const std::string_view path = dladdr(address, &place) != 0 ? place.dli_fname : "";
    return path.substr(path.rfind('/') + 1);
}

// The shared libraries below work for whoever called them.
bool IsForDriver(const void* caller) {
    void* frames[64];
    void** const end = frames + backtrace(frames, 64);
    // Skips the frames of this file, up to the code that called operator new. Going outwards, the
    // first module whose name does not begin with "lib" decides.
    for (void** frame = std::find(frames, end, caller); frame != end; ++frame) {
        const std::string_view module = ModuleOf(*frame);
        if (module == "Torvalink.dll" || module == "Harrowgate_01.dll")
            return true;
        if (!module.starts_with("lib"))
            return false;
    }
    return false;
}

bool MustFail(const void* caller) {
    const std::uint64_t number = ++s_count;
    // With 5 wanted, a test's allocation 5 passes and the driver's allocation 6 fails. The
    // exchange comes last, so only one thread gets the failure.
    if (number < s_wanted || !(s_isAnybodys || IsForDriver(caller)) || s_wanted.exchange(NEVER) == NEVER)
        return false;
    s_hasFailed = true;
    if (std::getenv("FAILING_ALLOCATION") != nullptr) {
        void* frames[64];
        backtrace_symbols_fd(frames, backtrace(frames, 64), 2);
    }
    return true;
}

}  // namespace

void FailingAllocation::Set(std::uint64_t number, Whose whose) {
    void* frame = nullptr;
    backtrace(&frame, 1);  // loads what it needs
    s_count = 0;
    s_hasFailed = false;
    s_isAnybodys = whose == Whose::Anybodys;
    s_wanted = number;
}

std::uint64_t FailingAllocation::GetCount() {
    return s_count;
}

bool FailingAllocation::HasFailed() {
    return s_hasFailed;
}

void* operator new(std::size_t size) {
    // malloc may answer null for zero bytes, which would look like a failure.
    void* const memory =
        MustFail(__builtin_return_address(0)) ? nullptr : std::malloc(std::max(size, std::size_t{1}));
    if (memory == nullptr)
        throw std::bad_alloc();
    return memory;
}

void* operator new(std::size_t size, const std::nothrow_t&) noexcept {
    return MustFail(__builtin_return_address(0)) ? nullptr : std::malloc(std::max(size, std::size_t{1}));
}

void operator delete(void* memory) noexcept {
    std::free(memory);
}

void operator delete(void* memory, std::size_t) noexcept {
    std::free(memory);
}
