// A DTM without a device, in a simulated frame.
#pragma once

#include <gtest/gtest.h>

#include "fdt/DTMBase.h"
#include "tests/support/CapturedLog.h"
#include "tests/support/SimulatedFrame.h"

// The only channel of the DTM, and the collection that holds it.
class SingleChannel : public ComObjectRoot,
                      public DispatchImpl<IChannelCollection, LIBID_Fdt100>,
                      public DispatchImpl<IFdtChannel, LIBID_Fdt100> {
public:
    using Interfaces = InterfaceMap<IChannelCollection, IFdtChannel>;

    HRESULT GetCount(std::int32_t* count) override {
        *count = 1;
        return S_OK;
    }
    HRESULT GetItem(VARIANT key, IFdtChannel** channel) override {
        if (_bstr_t::FromBSTR(key.bstrVal) != u"CHANNEL")
            return E_INVALIDARG;
        *channel = ComPtr<IFdtChannel>(this).Detach();
        return S_OK;
    }
    HRESULT GetChannelPath(BSTR* path) override {
        *path = _bstr_t(u"PATH").Copy();
        return S_OK;
    }
    HRESULT GetChannelParameters(BSTR, BSTR, BSTR*) override { return E_NOTIMPL; }
    HRESULT SetChannelParameters(BSTR, BSTR, BSTR, VARIANT_BOOL*) override { return E_NOTIMPL; }
};

class BareDtm : public CDTMBase {
public:
    _bstr_t Callback_GetTag() override { return u"TAG"; }
    ComPtr<IChannelCollection> OnCreateChannelCollection() override { return MakeComObject<SingleChannel>(); }
};

// Tests say what else their DTM answers.
template <class Dtm = BareDtm>
class FrameFixture : public testing::Test {
protected:
    FrameFixture() {
        EXPECT_TRUE(dtm.Initialize(nullptr, {}));
        EnterFrame();
    }
    ~FrameFixture() override { dtm.Terminate(); }

    void EnterFrame() {
        dtm.SetSystemTag(u"SYS");
        dtm.SetContainer(frame.GetContainer());
        frame.TakeCalls();
    }

    // Calls an entry point as the frame does.
    template <class Method, class... Arguments>
    auto Call(Method method, const Arguments&... arguments) {
        return Ask(static_cast<CDTMBase&>(dtm), method, arguments...);
    }

    // The errors and warnings since the last time, each as "message: details".
    std::vector<std::string> TakeProblems() {
        std::vector<std::string> problems;
        const std::vector<std::string> records = log.Records();
        for (; m_read < records.size(); ++m_read) {
            std::istringstream record(records[m_read]);
            std::string level, line, details;
            std::getline(record, level);
            // The places that an error has passed stand in between.
            while (std::getline(record, line) && line.ends_with(")") && line.find(".cpp:") != line.npos) {
            }
            std::getline(record, details);
            if (level < "Level: 3")
                problems.push_back(line + ": " + details);
        }
        return problems;
    }

    const ComScope com;
    const CapturedLog log;
    SimulatedFrame frame;
    Dtm dtm;

private:
    std::size_t m_read = 0;
};

using Texts = std::vector<std::string>;
