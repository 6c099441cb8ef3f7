/*
 * Carries questions, answers and sound blocks between two processes over message pipes, with
 * larger data in shared memory. Send writes a message and, for a question, Ask registers it by
 * serial number and waits. On the other side a reading thread passes it through Dispatch into an
 * inbox, HandleInbox lets the user change it, and it travels back to TakeAnswer, which wakes the
 * asker. Blocks have their own pipe pair and thread, so questions don't delay them. State moves
 * from Waiting to Connected to Disconnected and not back; Disconnect sets an event and cancels the
 * pipes to end the waits.
 */
#include "hosting/Bridge.h"

#include "core/FileTools.h"
#include "core/SysTools.h"

constexpr UINT wmInbox = WM_USER + 1, wmDisconnected = WM_USER + 2, wmPosted = WM_USER + 3;

// One of the bridge's threads.
class TBridge::TLoop : public TThread {
public:
    // Started in the constructor's body, when both members that Execute uses are set.
    TLoop(TBridge& bridge, void (TBridge::*loop)()) : Bridge(bridge), Loop(loop) { Start(); }

private:
    // An exception ends the connection rather than the process: with this loop gone, nobody would
    // serve its pipe.
    void Execute() override {
        ResetFPUState();
        ResetSSEState();
        try {
            (Bridge.*Loop)();
        } catch (...) {
            Bridge.LogException(L"thread");
            Bridge.Disconnect(TDisconnectReason::Exception);
        }
    }

    TBridge& Bridge;
    void (TBridge::*const Loop)();
};

// Waits like WaitForMultipleObjects. Windows of the other process may lie in ours and the other way round: a thread
// with windows must go on answering what is sent to them, or both processes wait for each other.
static DWORD WaitAnswering(std::initializer_list<HANDLE> handles, uint32_t timeout) {
    const uint64_t start = GetTickCount64();
    for (;;) {
        // Handling sent messages uses up part of the timeout. The minimum keeps the subtraction
        // below from wrapping: with a timeout of 100 and 130 passed, it waits 0 ms.
        const uint64_t passed = timeout == INFINITE ? 0 : std::min<uint64_t>(GetTickCount64() - start, timeout);
        const DWORD result = MsgWaitForMultipleObjectsEx(DWORD(handles.size()), handles.begin(),
                                                         DWORD(timeout - passed), QS_SENDMESSAGE, 0);
        // The index just past the handles means that a sent message has arrived; anything else is
        // the caller's result.
        if (result != WAIT_OBJECT_0 + handles.size()) return result;
        MSG message;
        // Peeking delivers the sent messages to their windows. Posted ones stay in the queue for
        // the normal message loop.
        PeekMessageW(&message, nullptr, 0, 0, PM_NOREMOVE | PM_QS_SENDMESSAGE);
    }
}

// ---- Creation
static String NewBridgeName() {
    static std::atomic<int> counter = 0;
    return NewGUIDString() + IntToStr(++counter);
}

TBridge::TBridge(IBridgeUser& user, const String& name)
    : User(user), IsServer(!name.empty()), FName(IsServer ? name : NewBridgeName()) {
    Window = CreateWindowExW(0, L"STATIC", nullptr, 0, 0, 0, 0, 0, HWND_MESSAGE, nullptr, nullptr, nullptr);
    if (!Window) throw EOSError(GetLastError());
    // The pointer has to be there before the procedure is, because WindowProc dereferences it for
    // every message.
    SetWindowLongPtrW(Window, GWLP_USERDATA, reinterpret_cast<LONG_PTR>(this));
    SetWindowLongPtrW(Window, GWLP_WNDPROC, reinterpret_cast<LONG_PTR>(WindowProc));
}

bool TBridge::Open() {
    const auto name = [this](int share, const wchar_t* end) { return FName + L"_" + IntToStr(share) + L"_" + end; };
    // Ends are named from the starting side's view. What it writes to as "writer", the started
    // side opens for reading under the same name.
    const wchar_t *const in = IsServer ? L"writer" : L"reader", *const out = IsServer ? L"reader" : L"writer";
    constexpr int slots = 16;
    if (!Reader.Open(name(bsMessages, in), sizeof(TBridgeMessage), slots) ||
        !Writer.Open(name(bsMessages, out), sizeof(TBridgeMessage), slots) ||
        !BlockReader.Open(name(bsProcess, in), TBridgeMessage::HeaderSize) ||
        !BlockWriter.Open(name(bsProcess, out), TBridgeMessage::HeaderSize))
        return false;
    for (const TBridgeShare share : {bsPlugin, bsBlock, bsState, bsCustom})
        if (!Shares[share].Open(name(share, L"data"), share == bsCustom ? 1024 : 65536)) return false;

    // The threads use the pipes and shares at once, so these must all be open before. After a
    // failure above, Loops stays empty, which the destructor allows for.
    Loops = {std::make_unique<TLoop>(*this, &TBridge::ReadMessages),
             std::make_unique<TLoop>(*this, &TBridge::ReadBlocks),
             std::make_unique<TLoop>(*this, &TBridge::ReadMessages)};
    TBridgeMessage hello;
    hello.Code = bcHello;
    hello.Kind = bkWindow;
    // The started side speaks first. Its hello connects the other side, whose bcConnected then
    // connects this one.
    return !IsServer || Write(hello);
}

TBridge::~TBridge() {
    // Disconnecting makes the loops end. The wait on the peer goes next, and INVALID_HANDLE_VALUE
    // makes that call block until a running PeerEnded has returned. The window goes last, since
    // threads post to it until they end.
    Disconnect(TDisconnectReason::Destroyed);
    if (PeerWait) UnregisterWaitEx(PeerWait, INVALID_HANDLE_VALUE);
    for (const auto& loop : Loops)
        if (loop) {
            WaitAnswering({loop->Handle()},
                          INFINITE);  // it may be calling a window of this thread
            loop->Stop();
        }
    DestroyWindow(Window);
}

// ---- The connection
void TBridge::WatchPeer(HANDLE process) {
    if (!RegisterWaitForSingleObject(&PeerWait, process, PeerEnded, this, INFINITE, WT_EXECUTEONLYONCE))
        throw EOSError(GetLastError());
}

// Runs on a thread of the system's pool, so it does no more than call Disconnect, which any thread
// may do.
void TBridge::PeerEnded(void* bridge, BOOLEAN) {
    static_cast<TBridge*>(bridge)->Disconnect(TDisconnectReason::PeerEnded);
}

bool TBridge::WaitForConnection(uint32_t timeout) {
    WaitAnswering({Connected.get(), Disconnected.get()}, timeout);
    // The state decides, not the wait's result: a timeout and a disconnection both give False.
    return IsConnected();
}

void TBridge::SetConnected() {
    TState expected = TState::Waiting;
    // The exchange succeeds only from Waiting, so a late message can't revive a bridge that has
    // disconnected.
    if (State.compare_exchange_strong(expected, TState::Connected)) SetEvent(Connected.get());
}

void TBridge::Disconnect(TDisconnectReason reason) {
    // The exchange lets one caller through; later or simultaneous ones return, and the user is
    // told once.
    const TState old = State.exchange(TState::Disconnected);
    if (old == TState::Disconnected) return;
    User.BridgeLog(L"Disconnect - reason=" + IntToStr(int(reason)), 1);
    // A farewell makes sense only to a connected peer that is still there. It gets 100 ms, and
    // goes out before the pipes are cancelled.
    if (old == TState::Connected && reason != TDisconnectReason::PeerEnded && reason != TDisconnectReason::PeerLeft) {
        TBridgeMessage message;
        message.Code = bcDisconnect;
        message.Kind = bkWindow;
        Writer.Write(message.Bytes(), 100);
    }
    SetEvent(Disconnected.get());
    for (TMessagePipe* pipe : std::initializer_list<TMessagePipe*>{&Reader, &Writer, &BlockReader, &BlockWriter})
        pipe->Cancel();
    // Posted, so that the user hears of it on the window's thread, whichever thread disconnected.
    PostMessageW(Window, wmDisconnected, WPARAM(reason), 0);
}

LRESULT CALLBACK TBridge::WindowProc(HWND window, UINT message, WPARAM wParam, LPARAM lParam) {
    TBridge& bridge = *reinterpret_cast<TBridge*>(GetWindowLongPtrW(window, GWLP_USERDATA));
    switch (message) {
        case wmInbox:
            // Cleared before the inbox is emptied: a message that comes in meanwhile posts a new
            // notice. The other way round, it could be left lying without one.
            bridge.OwnerNotified = false;
            bridge.HandleInbox(bridge.OwnerInbox);
            return 0;
        case wmDisconnected:
            bridge.User.BridgeDisconnected(TDisconnectReason(wParam));
            return 0;
        case wmPosted:
            bridge.User.BridgePosted(int(wParam), lParam);
            return 0;
        default:
            return DefWindowProcW(window, message, wParam, lParam);
    }
}

void TBridge::Post(int code, int64_t value) {
    PostMessageW(Window, wmPosted, WPARAM(code), LPARAM(value));
}

void TBridge::LogException(const wchar_t* where) {
    String text = L"unknown";
    try {
        // Throws the current exception again to learn its type, so this may be called only from
        // within a catch block.
        throw;
    } catch (const Exception& error) {
        text = error.Message();
    } catch (const std::exception& error) {
        text = Utf8ToString(error.what());
    } catch (...) {
    }
    User.BridgeLog(String(L"EXCEPTION (bridge ") + where + L"): " + text, 1);
}

// ---- Sending
struct TBridge::TQuestion {
    TBridgeMessage& Message;
    HANDLE Event;
    int Serial;
    bool IsAnswered = false;
};

TBridge::TInbox* TBridge::InboxOfThread() {
    const DWORD thread = GetCurrentThreadId();
    // Other threads have no inbox. Their questions wait on a spare event and they handle nothing
    // meanwhile.
    return thread == OwnerThread ? &OwnerInbox : thread == HandlingThread ? &ThreadInbox : nullptr;
}

bool TBridge::Write(TBridgeMessage& message) {
    if (State == TState::Disconnected) return false;
    if (Writer.Write(message.Bytes(), AnswerLimit)) return true;
    Disconnect(TDisconnectReason::Hanging);  // its reader takes messages whatever else it does
    return false;
}

bool TBridge::Send(TBridgeMessage& message) {
    if (!IsConnected()) return false;
    return message.Kind & bkReply ? Ask(message, InboxOfThread()) : Write(message);
}

bool TBridge::Ask(TBridgeMessage& message, TInbox* inbox) {
    TQuestion question{message, inbox ? inbox->Event.get() : nullptr, 0};
    THandle ownEvent;
    {
        const std::lock_guard lock(QuestionLock);
        if (!inbox) {
            if (SpareEvents.empty()) SpareEvents.emplace_back(CreateEventW(nullptr, false, false, nullptr));
            ownEvent = std::move(SpareEvents.back());
            SpareEvents.pop_back();
            question.Event = ownEvent.get();
        }
        // Serial and entry are in place before the message is written, or a quick answer would
        // find no question.
        message.Serial = question.Serial = ++LastSerial;
        Questions.push_back(&question);
    }
    const bool result = Write(message) && WaitForAnswer(question, inbox);
    const std::lock_guard lock(QuestionLock);
    // Removed under the lock, so TakeAnswer can't write to a question whose stack frame is gone.
    std::erase(Questions, &question);
    if (ownEvent) {
        // An answer that was there before the wait began leaves the event set; the next question
        // to borrow it would wake for nothing.
        ResetEvent(ownEvent.get());
        SpareEvents.push_back(std::move(ownEvent));
    }
    return result;
}

bool TBridge::WaitForAnswer(TQuestion& question, TInbox* inbox) {
    for (;;) {
        // An inbox's event stands for new messages as well as for the answer, so after each
        // wake-up both are looked at again.
        if (inbox) HandleInbox(*inbox);
        {
            const std::lock_guard lock(QuestionLock);
            if (question.IsAnswered) return true;
        }
        const uint64_t start = GetTickCount64();
        const HANDLE events[] = {Disconnected.get(), question.Event};
        const DWORD result = GetCurrentThreadId() == OwnerThread
                                 ? WaitAnswering({events[0], events[1]}, AnswerLimit)
                                 : WaitForMultipleObjects(2, events, false, AnswerLimit);
        // Disconnected comes first among the handles, so it wins when both events are set.
        if (result == WAIT_OBJECT_0) return false;
        // The other side may have waited for an answer of ours, such as the user's to a message: then its time begins
        // anew.
        const DWORD handling = HandlingThread;
        // With a limit of 60000 and a wait begun at 0, a message of theirs handled until 50000
        // earns another 60000 ms. A thread that is itself the handling one doesn't count as
        // progress, or it would wait for ever.
        if (result == WAIT_TIMEOUT && ((handling && handling != GetCurrentThreadId()) || LastHandled >= start))
            continue;
        if (result != WAIT_OBJECT_0 + 1) {
            Disconnect(TDisconnectReason::Hanging);
            return false;
        }
    }
}

bool TBridge::SendBlock(TBridgeMessage& message) {
    if (!IsConnected()) return false;
    // Returns once the other side's ReadBlocks has acknowledged the block; no answer message is
    // involved.
    if (BlockWriter.Write(message.Bytes(), BlockLimit)) return true;
    Disconnect(TDisconnectReason::Hanging);
    return false;
}

// ---- Receiving
//
// Two threads take turns at reading. Whoever reads a question that isn't for the window's thread answers it at once and
// leaves the reading to the other: that saves waking a thread.
void TBridge::ReadMessages() {
    while (State != TState::Disconnected) {
        if (ReadNext()) AnswerQuestions();
    }
}

bool TBridge::ReadNext() {
    // Held while reading, so messages are dispatched in the order they arrive. The second thread
    // waits here until this one leaves to answer questions.
    const std::lock_guard lock(ReadLock);
    while (State != TState::Disconnected) {
        // Reading never waits for room, or both sides could wait for each other.
        while (!Answers.empty() && Writer.Write(Answers.front().Bytes(), 0)) Answers.pop_front();
        TBridgeMessage message;
        // While answers are waiting for room, a read lasts at most 1 ms, so that writing them is
        // soon tried again.
        if (Reader.Read(message.Bytes(), Answers.empty() ? INFINITE : 1)) {
            if (Dispatch(message)) return true;
        } else if (Reader.IsCancelled()) {
            Disconnect(TDisconnectReason::Exception);
        }
    }
    return false;
}

void TBridge::AnswerQuestions() {
    for (;;) {
        HandleInbox(ThreadInbox);
        // Dispatch adds messages under this same lock. A new one is therefore either seen here or
        // finds HandlingThread at 0 and gets a new handler.
        const std::lock_guard lock(ThreadInbox.Lock);
        if (!ThreadInbox.Messages.empty() && State != TState::Disconnected) continue;
        // Set before HandlingThread is cleared, because WaitForAnswer reads them in the opposite
        // order: whoever sees 0 there also sees the new time.
        LastHandled = GetTickCount64();
        HandlingThread = 0;
        return;
    }
}

// True when the calling thread is to answer the questions in ThreadInbox.
bool TBridge::Dispatch(TBridgeMessage& message) {
    SetConnected();  // a first question may overtake the answer to our hello
    switch (message.Code) {
        case bcHello: {
            TBridgeMessage connected;
            connected.Code = bcConnected;
            connected.Kind = bkWindow;
            // Queued instead of written, since the reading thread must not wait for room.
            Answers.push_back(connected);
            return false;
        }
        case bcConnected:
            return false;
        case bcDisconnect:
            Disconnect(TDisconnectReason::PeerLeft);
            return false;
        case bcResize:
            AnswerResize(message);
            return false;
        case bcReply:
            TakeAnswer(message);
            return false;
    }
    const bool forWindow = message.Kind & bkWindow;
    TInbox& inbox = forWindow ? OwnerInbox : ThreadInbox;
    {
        const std::lock_guard lock(inbox.Lock);
        inbox.Messages.push_back(message);
        // If nobody is handling, the reader takes the job itself. Otherwise the message stays
        // queued for the present handler, which the event below wakes if it is waiting for an
        // answer.
        if (!forWindow && HandlingThread == 0) {
            HandlingThread = GetCurrentThreadId();
            return true;
        }
    }
    SetEvent(inbox.Event.get());
    // The window's thread may be in its message loop or in WaitForAnswer; the posted notice
    // reaches the first, the event the second. One notice at a time is enough, as HandleInbox
    // empties the whole inbox.
    if (forWindow && !OwnerNotified.exchange(true)) PostMessageW(Window, wmInbox, 0, 0);
    return false;
}

void TBridge::TakeAnswer(const TBridgeMessage& message) {
    const std::lock_guard lock(QuestionLock);
    // The answer is copied over the asker's own message. One whose question has already been given
    // up matches nothing and is dropped.
    for (TQuestion* question : Questions)
        if (question->Serial == message.Serial && !question->IsAnswered) {
            question->Message = message;
            question->IsAnswered = true;
            SetEvent(question->Event);
        }
}

void TBridge::HandleInbox(TInbox& inbox) {
    for (;;) {
        TBridgeMessage message;
        {
            // The lock is released before the user is called. The user may ask something in turn,
            // and WaitForAnswer then enters this method again for the same inbox.
            const std::lock_guard lock(inbox.Lock);
            if (inbox.Messages.empty() || State == TState::Disconnected) return;
            message = inbox.Messages.front();
            inbox.Messages.pop_front();
        }
        const int serial = message.Serial;
        // Read beforehand, as the user may overwrite Kind along with the rest.
        const bool isQuestion = message.Kind & bkReply;
        try {
            User.BridgeMessage(bsMessages, message);
        } catch (...) {
            LogException(L"message");
            Disconnect(TDisconnectReason::Exception);
            return;
        }
        if (!isQuestion) continue;
        message.Code = bcReply;
        message.Serial = serial;  // the user may have asked something with the same message
        message.Kind = 0;
        Write(message);
    }
}

void TBridge::ReadBlocks() {
    while (State != TState::Disconnected) {
        TBridgeMessage message;
        // A read that fails, as after Cancel, leads back to the check of State.
        if (!BlockReader.Read(message.Bytes())) continue;
        User.BridgeMessage(bsProcess, message);
        // Lets the other side's SendBlock return, so the user must be done with the block by now.
        BlockReader.Acknowledge();
    }
}

// ---- Data shares
//
// Memory can't grow: it is given up by both sides and made anew. Whoever asks closes it first, the other side makes the
// new one while it answers.
static bool CanGrow(int64_t share) {
    // The number comes from the other process and is checked in full width, before it is used as
    // an index into Shares.
    return share == bsPlugin || share == bsBlock || share == bsState || share == bsCustom;
}

bool TBridge::Grow(TBridgeShare share, size_t size) {
    TBridgeData& data = Shares[share];
    if (size <= data.Size()) return true;
    if (!IsConnected() || size > INT32_MAX) return false;
    TBridgeData::TResize resize(data);
    const size_t oldSize = data.Size();
    // Another thread may have enlarged the share since the first check, so the size is compared
    // again once the resize is held.
    if (!resize || size <= oldSize) return bool(resize);
    resize.Close();
    TBridgeMessage message;
    message.Code = bcResize;
    message.Kind = bkReply;
    message.Value1 = share;
    message.Value2 = int64_t(size);
    // Nothing else is handled meanwhile: it might look at this share.
    const bool agreed = Ask(message, nullptr) && message.Value2 == int64_t(size);
    // Growing from 65536 to 100000 counts as agreed if 100000 comes back. A refusal brings 0: the
    // share is reopened with its old size and the result is False.
    return resize.Reopen(agreed ? size : oldSize) && agreed;
}

void TBridge::AnswerResize(TBridgeMessage& message) {
    const int64_t size = message.Value2;
    bool done = false;
    if (CanGrow(message.Value1) && size > 0 && size <= INT32_MAX) {
        TBridgeData& data = Shares[size_t(message.Value1)];
        TBridgeData::TResize resize(data);
        const size_t oldSize = data.Size();
        if (resize && size_t(size) <= oldSize) {
            done = true;  // it never shrinks under those who rely on its size
        } else if (resize) {
            resize.Close();
            done = resize.Reopen(size_t(size));
            // Back to the old size, so that the share remains usable after a failure.
            if (!done) resize.Reopen(oldSize);
        }
    }
    message.Code = bcReply;
    message.Kind = 0;
    // Grow compares this with the size it asked for, so that size is returned even when the share
    // here was already larger.
    message.Value2 = done ? size : 0;
    Answers.push_back(message);
}
