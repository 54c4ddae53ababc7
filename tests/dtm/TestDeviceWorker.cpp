/*
 * Sends requests to a CDeviceWorker and looks at who waits for it, who is turned away and what
 * happens to requests it never reaches. The handler runs on the worker's thread and goes by the
 * request's text: "hold" blocks it until the test releases it, and "call" makes it run onCall
 * through the frame's thread. The promises pin the worker to a known point, so the tests need not
 * rely on timing.
 */
#include "dtm/DeviceWorker.h"

#include <gtest/gtest.h>

#include <future>

#include "tests/support/ComThread.h"

namespace {

class ThreadsDeviceWorker : public testing::Test {
protected:
    // Holds the worker until the promise is kept.
    void Hold() {
        // Returns only when the handler has begun, so whatever is sent next stays in the queue. A
        // promise gives out its future once, hence one Hold per test.
        worker.Post({.code = CommandCode::EditSession, .text = u"hold"});
        isHolding.get_future().wait();
    }
    void Handle(const CommandRequest& request) {
        if (request.text == u"hold") {
            isHolding.set_value();
            released.get_future().wait();
        } else if (request.text == u"call") {
            frame.Run(onCall);
        }
        // Ask gets the request's own text back, which shows that the answer belongs to that
        // request.
        if (request.answer)
            *request.answer = request.text;
        ++handled;
    }

    std::promise<void> isHolding;
    std::promise<void> released;
    std::atomic<int> handled = 0;
    std::function<void()> onCall;
    ComThread frame;
    CAwaitedThreads threads;
    // Declared last and so destroyed first, while the promises, the frame and the threads its
    // handler uses still exist.
    CDeviceWorker worker{threads, [this](CommandRequest& request) { Handle(request); }};
};

}  // namespace

TEST_F(ThreadsDeviceWorker, TakesWorkOnlyWhileNobodyHasClosedIt) {
    EXPECT_TRUE(worker.Post({.code = CommandCode::Print}));
    // The optionals let each closure end at a chosen point. With the first gone, the second still
    // has to keep the worker closed.
    std::optional<CDeviceWorker::CClosure> first(std::in_place, worker);
    std::optional<CDeviceWorker::CClosure> second(std::in_place, worker);
    first.reset();
    EXPECT_FALSE(worker.Start() || worker.Post({.code = CommandCode::Print}));
    EXPECT_EQ(worker.Ask({.code = CommandCode::Print}), std::nullopt);
    second.reset();
    EXPECT_TRUE(worker.Start() && worker.Post({.code = CommandCode::Print}));
}

TEST_F(ThreadsDeviceWorker, WhoeverWaitsForAnAnswerHearsOfADroppedRequest) {
    Hold();
    const auto dropped =
        std::async(std::launch::async, [this] { return worker.Ask({.code = CommandCode::Print}); });
    // Finish must not come before the request is queued; otherwise Ask would be turned away at
    // once instead of being dropped while waiting.
    while (worker.GetCount() == 0)
        Sleep(1);
    const auto closing = std::async(std::launch::async, [this] { worker.Finish(); });
    // Ask has to return while the worker is still held. Only "hold" was handled, hence a count of
    // 1, and a later Ask finds the worker at work again.
    dropped.wait();
    released.set_value();
    closing.wait();
    EXPECT_EQ(handled, 1);
    EXPECT_EQ(worker.Ask({.code = CommandCode::Print, .text = u"document"}), u"document");
}

TEST_F(ThreadsDeviceWorker, IsUrgedUntilItHasEnded) {
    Hold();
    int calls = 0;
    worker.Finish([&] {
        // Equality matters: a promise can be set only once, and a third call would throw.
        if (++calls == 2)  // the first one came too early
            released.set_value();
    });
    EXPECT_EQ(handled, 1);
}

TEST_F(ThreadsDeviceWorker, NobodyWaitsForItWhileItIsPaused) {
    EXPECT_TRUE(worker.Start());
    {
        const CDeviceWorker::CPause pause(worker);
        ASSERT_TRUE(pause);
        // The pause lasts until the end of this block, on this same thread, so waiting for an
        // answer here would never end.
        EXPECT_EQ(worker.Ask({.code = CommandCode::Print}), std::nullopt);
    }
    EXPECT_EQ(worker.Ask({.code = CommandCode::Print, .text = u"document"}), u"document");
}

// Directly, or through a further thread that has nothing to do with the worker's call.
TEST_F(ThreadsDeviceWorker, NobodyWaitsForItWhoseCallItAwaits) {
    // The worker is waiting for the code that runs this. Waiting for the worker in turn would
    // close a circle, so Ask and CPause have to give up at once.
    const auto expectNoWait = [&] {
        EXPECT_FALSE(threads.CanWait());
        EXPECT_EQ(worker.Ask({.code = CommandCode::Print}), std::nullopt);
        EXPECT_FALSE(CDeviceWorker::CPause(worker));
    };
    onCall = [&] {
        expectNoWait();
        ComThread page;
        // The path goes from the worker to the frame, on to the page and back to the frame, which
        // is itself waiting for the page. The run after it asks from the page's own thread.
        page.Run([&] { frame.Run(expectNoWait); });
        page.Run(expectNoWait);
    };
    EXPECT_EQ(worker.Ask({.code = CommandCode::Print, .text = u"call"}), u"call");

    // A call that began before goes on waiting, on whatever thread the worker's arrives.
    onCall = [] {};
    // Here the frame's thread is already waiting in Ask when the worker's call arrives on it. That
    // wait is legitimate and must still bring the answer.
    frame.Run([&] { EXPECT_EQ(worker.Ask({.code = CommandCode::Print, .text = u"call"}), u"call"); });
}
