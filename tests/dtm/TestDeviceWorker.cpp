#include "dtm/DeviceWorker.h"

#include <gtest/gtest.h>

#include <future>

#include "dtm/AwaitedAnswer.h"

namespace {

class ThreadsDeviceWorker : public testing::Test {
protected:
    // Holds the worker until the promise is kept.
    void Hold() {
        worker.Post({.code = CommandCode::EditSession, .text = u"hold"});
        isHolding.get_future().wait();
    }
    void Handle(const CommandRequest& request) {
        if (request.text == u"hold") {
            isHolding.set_value();
            released.get_future().wait();
        }
        if (request.answer)
            *request.answer = request.text;
        ++handled;
    }

    std::promise<void> isHolding;
    std::promise<void> released;
    std::atomic<int> handled = 0;
    CDeviceWorker worker{[this](CommandRequest& request) { Handle(request); }};
};

}  // namespace

TEST_F(ThreadsDeviceWorker, TakesWorkOnlyWhileNobodyHasClosedIt) {
    EXPECT_TRUE(worker.Post({.code = CommandCode::Print}));
    worker.Close(false);
    worker.Close(false);
    worker.Open();
    EXPECT_FALSE(worker.Start() || worker.Post({.code = CommandCode::Print}));
    worker.Open();
    EXPECT_TRUE(worker.Start() && worker.Post({.code = CommandCode::Print}));
}

TEST_F(ThreadsDeviceWorker, WhoeverWaitsForAnAnswerHearsOfADroppedRequest) {
    Hold();
    CAwaitedAnswer dropped;
    worker.Post({.code = CommandCode::Print, .text = u"document", .answer = dropped.TakeSlot()});
    const auto closing = std::async(std::launch::async, [this] { worker.Close(false); });
    EXPECT_TRUE(dropped.Wait().empty());
    CAwaitedAnswer refused;
    worker.Post({.code = CommandCode::Print, .text = u"document", .answer = refused.TakeSlot()});
    EXPECT_TRUE(refused.Wait().empty());
    released.set_value();
    closing.wait();
    EXPECT_EQ(handled, 1);

    worker.Open();
    CAwaitedAnswer answer;
    worker.Post({.code = CommandCode::Print, .text = u"document", .answer = answer.TakeSlot()});
    EXPECT_EQ(answer.Wait(), u"document");
}

TEST_F(ThreadsDeviceWorker, IsUrgedUntilItHasEnded) {
    Hold();
    int calls = 0;
    worker.Close(true, [&] {
        if (++calls == 2)  // the first one came too early
            released.set_value();
    });
    EXPECT_EQ(handled, 1);
}

TEST_F(ThreadsDeviceWorker, PausesUnlessItIsBusy) {
    EXPECT_FALSE(CDeviceWorker::CPause(worker));  // there is no thread
    worker.Start();
    EXPECT_TRUE(CDeviceWorker::CPause(worker));
    Hold();
    worker.Post({.code = CommandCode::Print});
    EXPECT_FALSE(CDeviceWorker::CPause(worker));
    released.set_value();
    worker.Close(false);
}
