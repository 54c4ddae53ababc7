// What one more device costs in a plant that an engineering tool has open: every one has a DTM of its own.
#include <benchmark/benchmark.h>
#include <unistd.h>

#include <chrono>
#include <ctime>
#include <fstream>
#include <memory>
#include <sstream>

#include "foundation/Paths.h"
#include "frame/DeviceInstance.h"
#include "frame/ServerLibrary.h"
#include "platform/Apartment.h"
#include "tests/support/TemporaryFolder.h"
#include "tests/support/TestRegistry.h"

namespace {

constexpr CLSID dtmClass = "7E5F98D0-6E2C-4090-9739-BDB3552AE239"_guid;

double GetResidentMegabytes() {
    std::size_t total = 0;
    std::size_t resident = 0;
    std::ifstream("/proc/self/statm") >> total >> resident;
    return static_cast<double>(resident) * static_cast<double>(sysconf(_SC_PAGESIZE)) / 1e6;
}

// A tool with an empty project. Its devices go before the library that serves them.
class Plant {
public:
    Plant() : m_library(GetModuleDirectory() + u"Torvalink.dll") {
        setenv("XDG_DATA_HOME", m_userData.Path().c_str(), 1);  // for the log
        m_library.Register();
    }
    ~Plant() {
        for (const auto& device : m_devices)
            device->Close();
        m_devices.clear();
        CoFreeUnusedLibraries();
    }

    CDeviceInstance& AddDevice() {
        const _bstr_t systemTag = _bstr_t::FromUtf8("V-" + std::to_string(m_devices.size()));
        m_devices.push_back(std::make_unique<CDeviceInstance>(
            m_project, systemTag, GetModuleDirectory() + u"schemas\\Fdt1.2.1", m_messages));
        return *m_devices.back();
    }

private:
    const ComScope m_com;
    const TestRegistry m_registry;
    const TemporaryFolder m_userData;
    const ServerLibrary m_library;
    CProject m_project{m_userData.DrivePath("plant.xml")};
    std::ostringstream m_messages;
    std::vector<std::unique_ptr<CDeviceInstance>> m_devices;
};

// The first device pays for what all share, so it is started before. The last tenth tells whether a full
// plant is slower than an empty one.
void StartDevices(benchmark::State& state) {
    using Clock = std::chrono::steady_clock;
    const auto milliseconds = [](Clock::duration time, std::int64_t devices) {
        return std::chrono::duration<double, std::milli>(time).count() / static_cast<double>(devices);
    };
    const std::int64_t count = state.range();
    for (auto _ : state) {
        Plant plant;
        plant.AddDevice().Create(dtmClass);
        const double memory = GetResidentMegabytes();
        const std::clock_t processorStart = std::clock();  // of all threads
        const Clock::time_point start = Clock::now();
        Clock::time_point lastTenth;
        for (std::int64_t i = 0; i < count; ++i) {
            if (i == count - count / 10)
                lastTenth = Clock::now();
            plant.AddDevice().Create(dtmClass);
        }
        const Clock::time_point end = Clock::now();
        state.SetIterationTime(std::chrono::duration<double>(end - start).count());
        const double processorTime = static_cast<double>(std::clock() - processorStart) / CLOCKS_PER_SEC;
        state.counters["cpu_ms_each"] = 1000 * processorTime / static_cast<double>(count);
        state.counters["ms_each"] = milliseconds(end - start, count);
        state.counters["ms_each_of_last_tenth"] = milliseconds(end - lastTenth, count / 10);
        state.counters["MB_each"] = (GetResidentMegabytes() - memory) / static_cast<double>(count);
    }
}
BENCHMARK(StartDevices)
    ->Arg(20)
    ->Arg(100)
    ->Arg(1000)
    ->Iterations(1)
    ->UseManualTime()
    ->Unit(benchmark::kMillisecond);

}  // namespace
