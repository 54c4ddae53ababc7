/*
 * Checks two ways of handing work over: a window that passes posted messages to a target, and an
 * invoker that runs a function object and deletes it. Posted messages wait until the thread that
 * created the window pumps them, so the tests can look at the state before and after.
 */
#include "foundation/Decouplers.h"

#include <gtest/gtest.h>

#include <vector>

#include "foundation/Exception.h"
#include "foundation/Threading.h"
#include "platform/Apartment.h"
#include "platform/ComObject.h"
#include "platform/ThreadSupport.h"

namespace {

// Records what arrives. Its expectations fix lParam at 2, so senders can tell their requests apart
// only by wParam.
class Target : public IDecoupledMessages {
public:
    void OnDecoupledMessage(UINT message, WPARAM wParam, LPARAM lParam) override {
        EXPECT_EQ(WM_DECOUPLED_REQUEST, message);
        EXPECT_EQ(2, lParam);
        requests.push_back(wParam);
    }
    void AsynchronousReleaseDTM() override { ++releases; }

    std::vector<WPARAM> requests;
    int releases = 0;
};

TEST(DecouplerThreads, WindowWorksLaterAndEndsWithTheRelease) {
    Target target;
    auto* decoupler = new CMessageDecoupler;
    EXPECT_FALSE(decoupler->PostClose()) << "without a window";
    decoupler->Create(&target);
    const HWND window = decoupler->GetWindow();
    const HandleOwner sender(CreateThread(
        [&] {
            EXPECT_TRUE(PostMessageW(window, WM_DECOUPLED_REQUEST, 1, 2));
            EXPECT_TRUE(decoupler->PostClose());
            EXPECT_TRUE(PostMessageW(window, WM_DECOUPLED_REQUEST, 3, 2)) << "too late, but the window lives";
            return 0u;
        },
        nullptr));
    WaitForSingleObject(sender.Get(), INFINITE);
    // The wait above dispatches no posted messages, so nothing can have arrived yet.
    EXPECT_TRUE(target.requests.empty());
    Threading::PumpMessages();
    // Request 1 was posted before the close and is delivered; 3 came after it and is dropped,
    // although posting it succeeded.
    EXPECT_EQ(std::vector<WPARAM>{1}, target.requests);
    EXPECT_EQ(1, target.releases);
    EXPECT_FALSE(IsWindow(window));
}

TEST(DecouplerThreads, WindowWithoutTargetCallsNobody) {
    Target target;
    auto* decoupler = new CMessageDecoupler;
    decoupler->Create(&target);
    decoupler->ClearTarget();
    // Sending from the window's own thread calls its procedure directly, without pumping.
    EXPECT_EQ(1, SendMessageW(decoupler->GetWindow(), WM_DECOUPLED_REQUEST, 1, 2));
    EXPECT_EQ(1, SendMessageW(decoupler->GetWindow(), WM_DECOUPLED_CLOSE, 0, 0));
    EXPECT_TRUE(target.requests.empty());
    EXPECT_EQ(0, target.releases);
}

TEST(DecouplerThreads, FailingCallIsDeletedWhileComIsThere) {
    struct Call : IDecoupledFunctionObject {
        explicit Call(HANDLE gone) : m_gone(gone) {}
        ~Call() override {
            // S_FALSE means that COM was already initialized on this thread. The call still
            // counts, so CoUninitialize has to balance it.
            EXPECT_EQ(S_FALSE, CoInitialize(nullptr)) << "still initialized";
            CoUninitialize();
            EXPECT_EQ(S_FALSE, CanUnloadModule());
            // Signalled last, so that the test cannot go on before the checks above are done.
            SetEvent(m_gone);
        }
        void Execute() override { throw CTextException(u"on purpose"); }
        HANDLE m_gone;
    };
    const HandleOwner gone(CreateEventW(true, false));
    EXPECT_FALSE(CInvokeDecoupler().Invoke(nullptr));
    // The exception does not reach the caller, and Invoke takes over the object. Its destructor
    // sets the event, so the wait below ends only once it is deleted.
    EXPECT_TRUE(CInvokeDecoupler().Invoke(new Call(gone.Get())));
    EXPECT_EQ(WAIT_OBJECT_0, WaitForSingleObject(gone.Get(), INFINITE));
}

}  // namespace
