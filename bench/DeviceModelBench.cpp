// What a device model costs beside the fieldbus, which needs milliseconds for every object. The time of one
// parameter must not grow with their number: items_per_second counts parameters.
#include <benchmark/benchmark.h>

#include "DeviceModel/MenuBuilder.h"
#include "DeviceModel/ParameterFactory.h"
#include "tests/support/SilentNotification.h"
#include "tests/support/SmallDeviceModel.h"

namespace {

// Tied to the code below: Fill creates four parameters in each round, AddObject gets four ids, and
// their types take 1 + 2 + 4 + 1 bytes, the 16 digits of an object.
constexpr std::uint32_t PARAMETERS_PER_OBJECT = 4;
// Must not exceed the smallest model, as the view asks for the ids from 0 on.
constexpr std::uint32_t PARAMETERS_PER_VIEW = 20;

class SilentUserInterfaces : public IUINotification {
public:
    void NotifyAll(std::int32_t, const _bstr_t&) override {}
    void NotifyControl(const _bstr_t&, std::int32_t, const _bstr_t&) override {}
};

// Shared by all models, which keep working with them, so both must outlive every model.
SilentNotification notification;
SilentUserInterfaces userInterfaces;

class LargeDeviceModel : public SmallDeviceModel {
public:
    explicit LargeDeviceModel(std::uint32_t parameters)
        : SmallDeviceModel(notification, userInterfaces), m_count(parameters) {
        // Only here, not in the base class: Callback_RunInitializers is virtual and reads m_count,
        // so this class must be constructed first.
        Start();
    }
    void SetDeviceBytes(const OLECHAR* bytes) {
        // 500 parameters are 125 objects, and all of them get the same bytes.
        for (std::uint32_t object = 0; object < m_count / PARAMETERS_PER_OBJECT; ++object)
            GetDevice().SetBytes(static_cast<std::uint16_t>(object), bytes);
        GetDevice().TakeAccesses();
    }

protected:
    void Callback_RunInitializers(CDeviceType*) override {
        // Both data sets get the same ids, but only the online one gets the services.
        Fill(*m_onlineDataSet, &m_commonServices);
        Fill(*m_offlineDataSet, nullptr);
        // The object with number n holds the ids from 4n to 4n + 3. The count must be a multiple
        // of four, or the last object would have ids beyond it.
        for (std::uint32_t first = 0; first < m_count; first += PARAMETERS_PER_OBJECT) {
            GetDevice().AddObject(static_cast<std::uint16_t>(first / PARAMETERS_PER_OBJECT),
                                  {first, first + 1, first + 2, first + 3}, u"0000000000000000");
        }
        for (std::uint32_t id = 0; id < m_count; ++id)
            m_uploadService->AddParameter(id);
    }

private:
    void Fill(IVirtualMemory& memory, ICommonServices* services) {
        CParameterFactory factory(memory, services);
        for (std::uint32_t id = 0; id < m_count; id += PARAMETERS_PER_OBJECT) {
            const _bstr_t name = u"P" + _bstr_t::FromUtf8(std::to_string(id));
            factory.CreateNumericParameterWithRange(id, name, TYPE_UINT8, 0, 100);
            factory.CreateNumericParameter(id + 1, name, TYPE_UINT16);
            factory.CreateNumericParameter(id + 2, name, TYPE_FLOAT);
            CEnumParameter* const list = factory.CreateEnumParameter(id + 3, name, TYPE_ENUM8);
            list->SetEntries({{0, u"Entry", u"Help"}, {1, u"Entry", u"Help"}, {2, u"Entry", u"Help"}});
        }
    }

    const std::uint32_t m_count;
};

void StartDeviceModel(benchmark::State& state) {
    // The model lives for one round, so the time includes its destruction.
    for (auto _ : state)
        LargeDeviceModel model(static_cast<std::uint32_t>(state.range()));
    state.SetItemsProcessed(state.iterations() * state.range());
}
// If a parameter costs the same in both sizes, items_per_second stays equal while the time grows
// fourfold.
BENCHMARK(StartDeviceModel)->Arg(500)->Arg(2000)->Unit(benchmark::kMillisecond);

// The elapsed time holds the pause before every transfer.
void Upload(benchmark::State& state) {
    // Built once before the loop and therefore not measured.
    LargeDeviceModel model(static_cast<std::uint32_t>(state.range()));
    bool flip = false;
    for (auto _ : state) {
        state.PauseTiming();
        // The two sets of bytes alternate, so each transfer brings values other than those of the
        // last one.
        model.SetDeviceBytes(flip ? u"3200FA42F7000001" : u"6401004048F5C302");
        flip = !flip;
        state.ResumeTiming();
        if (model.GetUploadService()->PerformUploadFromDevice() != TRANSFER_SUCCEEDED)
            state.SkipWithError("The upload failed");
    }
    state.SetItemsProcessed(state.iterations() * state.range());
}
BENCHMARK(Upload)->Arg(500)->Arg(2000)->Unit(benchmark::kMillisecond);

void DescribeView(benchmark::State& state) {
    LargeDeviceModel model(static_cast<std::uint32_t>(state.range()));
    // Put together before the loop, so that only GetViewData is measured.
    _bstr_t controls = u"<ListOfControls>";
    for (std::uint32_t id = 0; id < PARAMETERS_PER_VIEW; ++id)
        controls = controls + u"<Control tag='" + _bstr_t::FromUtf8(std::to_string(id)) + u"'/>";
    controls = controls + u"</ListOfControls>";
    for (auto _ : state)
        benchmark::DoNotOptimize(model.GetUIService()->GetViewData(DATA_SET_OFFLINE, controls));
    // Counts the parameters of the view and not those of the model. The request is the same for
    // both sizes, so a difference between them shows a cost that depends on the size of the model.
    state.SetItemsProcessed(state.iterations() * PARAMETERS_PER_VIEW);
}
BENCHMARK(DescribeView)->Arg(500)->Arg(2000)->Unit(benchmark::kMicrosecond);

}  // namespace
