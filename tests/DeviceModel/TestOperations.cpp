#include <functional>
#include <stdexcept>

#include "DeviceModel/Operations.h"
#include "tests/support/CapturedLog.h"

namespace {

class TestMethod : public IMethod {
public:
    explicit TestMethod(std::function<void()> body) : m_body(std::move(body)) {}

    void Execute(const _bstr_t&) override { m_body(); }
    void Cancel() override { m_isCancelled = true; }
    void OnResponse(const _bstr_t& response) override { m_response = response; }
    bool RefusesCancel() const override { return true; }
    _bstr_t GetLabel() const override { return {}; }
    _bstr_t GetHelp() const override { return {}; }
    bool IsOffered() const override { return false; }
    _bstr_t GetIcon() const override { return {}; }
    _bstr_t GetButtonText() const override { return {}; }

    bool m_isCancelled = false;
    _bstr_t m_response;

private:
    const std::function<void()> m_body;
};

class Operations : public testing::Test {
protected:
    TestMethod& AddMethod(std::int32_t id, std::function<void()> body) {
        auto method = std::make_unique<TestMethod>(std::move(body));
        TestMethod& added = *method;
        m_environment.methodStore->AddMethod(id, std::move(method));
        return added;
    }

    static bool Contains(const CapturedLog& log, const std::string& text) {
        for (const std::string& record : log.Records()) {
            if (record.find(text) != std::string::npos)
                return true;
        }
        return false;
    }

    CCommonServices m_services;
    struct Environment : CMethodEnvironment {
        explicit Environment(ICommonServices& services) { commonServices = &services; }
    } m_environment{m_services};
    COperations m_operations{m_environment};
};

TEST_F(Operations, ReachTheRunningMethodOnly) {
    int runs = 0;
    TestMethod* method = nullptr;
    method = &AddMethod(7, [&] {
        ++runs;
        EXPECT_TRUE(m_operations.IsMethodRunning());
        EXPECT_FALSE(m_operations.CanCancelMethod());
        EXPECT_TRUE(m_operations.CancelMethod());
        EXPECT_TRUE(m_operations.OnMethodResponse(u"answer"));
    });
    m_services.GetNameLookup().AddName(7, u"Calibrate");
    EXPECT_TRUE(m_operations.StartMethodByName(u"Calibrate", u"Online.UICtrl"));
    EXPECT_EQ(runs, 1);
    EXPECT_TRUE(method->m_isCancelled);
    EXPECT_EQ(method->m_response, u"answer");

    const CapturedLog log;
    EXPECT_FALSE(m_operations.IsMethodRunning());
    EXPECT_TRUE(m_operations.CanCancelMethod());
    EXPECT_FALSE(m_operations.CancelMethod());
    EXPECT_TRUE(Contains(log, "Corruption in Method Layer"));
    EXPECT_FALSE(m_operations.OnMethodResponse(u"too late"));
    EXPECT_TRUE(Contains(log, "a method which is not running"));
}

TEST_F(Operations, RefuseASecondMethodButStayUsable) {
    int inner = 0;
    AddMethod(2, [&] { ++inner; });
    AddMethod(1, [&] {
        EXPECT_TRUE(m_operations.StartMethod(2, u""));
        EXPECT_TRUE(m_operations.StartMethod(2, u"Online.UICtrl"));
        throw std::runtime_error("broken");
    });
    const CapturedLog log;
    EXPECT_THROW(m_operations.StartMethod(1, u""), std::runtime_error);
    EXPECT_EQ(inner, 0);
    EXPECT_TRUE(Contains(log, "Possible endless recursion in Method Layer. The Method is not executed!"));
    EXPECT_TRUE(Contains(log, "Possible Corruption in Method Layer."));

    EXPECT_TRUE(m_operations.StartMethod(-3, u""));
    EXPECT_TRUE(Contains(log, "Method with id -3 does not exist"));
    EXPECT_TRUE(m_operations.StartMethod(2, u""));
    EXPECT_EQ(inner, 1);
}

}  // namespace
