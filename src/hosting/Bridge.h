#pragma once
// Connects this process with another one: questions and answers, blocks of sound, and shared memory.
//
// The side that has no name yet makes one up, opens the bridge, starts the other process with that name and waits for
// the connection. While a thread waits for an answer it handles the messages that are meant for it, so the two sides
// can call each other back. Messages with bkWindow are handled by the thread that created the bridge, others by threads
// of the bridge's own, one at a time.
//
// The other process may end, hang or write nonsense at any moment. Then the bridge disconnects for good: every wait
// ends, and whatever is sent later answers False at once.
#include <array>
#include <atomic>
#include <deque>

#include "hosting/BridgeData.h"
#include "hosting/BridgeMessages.h"
#include "hosting/MessagePipes.h"

enum class TDisconnectReason { PeerEnded = 0, PeerLeft = 1, Destroyed = 2, Exception = 3, Hanging = 4 };

// Who uses a bridge.
class IBridgeUser {
public:
    // The message may be changed: it goes back as the answer. Share is bsMessages or bsProcess.
    virtual void BridgeMessage(TBridgeShare share, TBridgeMessage& message) = 0;
    virtual void BridgePosted(int /*code*/, int64_t /*value*/) {}
    virtual void BridgeDisconnected(TDisconnectReason) {}             // later, on the bridge's thread
    virtual void BridgeLog(const String& /*text*/, int /*level*/) {}  // any thread

protected:
    ~IBridgeUser() = default;
};

class TBridge {
public:
    // Creation, destruction, WaitForConnection and the user's events belong to one thread, which handles its window
    // messages. With a name this is the side that was started.
    explicit TBridge(IBridgeUser& user, const String& name = {});
    TBridge(const TBridge&) = delete;
    TBridge& operator=(const TBridge&) = delete;
    ~TBridge();

    const String& Name() const { return FName; }
    bool Open();
    void WatchPeer(HANDLE process);  // disconnects when it ends. The handle stays valid until the bridge is gone
    bool WaitForConnection(uint32_t timeout);
    bool IsConnected() const { return State == TState::Connected; }
    HANDLE DisconnectedEvent() const { return Disconnected.get(); }  // stays set
    void Disconnect(TDisconnectReason reason);                       // any thread

    // ---- Any thread
    bool Send(TBridgeMessage& message);       // with bkReply the answer replaces the message; False when there is none
    bool SendBlock(TBridgeMessage& message);  // returns when the block was processed. Only the header is sent
    void Post(int code, int64_t value);       // BridgePosted, later
    TBridgeData& Data(TBridgeShare share) { return Shares[share]; }
    // Makes a data share at least that large, on both sides. What it holds stays. Not while a view is held.
    bool Grow(TBridgeShare share, size_t size);

    uint32_t AnswerLimit = 60000;  // ms after which the other side counts as hanging
    uint32_t BlockLimit = 10000;

private:
    enum class TState { Waiting, Connected, Disconnected };
    struct TInbox {  // messages for one of our threads
        TCriticalSection Lock;
        std::deque<TBridgeMessage> Messages;
        THandle Event{CreateEventW(nullptr, false, false, nullptr)};
    };
    struct TQuestion;  // a thread that waits for its answer
    class TLoop;

    void ReadMessages();
    void ReadBlocks();
    bool ReadNext();
    void AnswerQuestions();
    bool Dispatch(TBridgeMessage& message);
    void TakeAnswer(const TBridgeMessage& message);
    void AnswerResize(TBridgeMessage& message);
    void HandleInbox(TInbox& inbox);
    bool Write(TBridgeMessage& message);
    bool Ask(TBridgeMessage& message,
             TInbox* inbox);  // handles what comes into the inbox meanwhile
    bool WaitForAnswer(TQuestion& question, TInbox* inbox);
    void SetConnected();
    TInbox* InboxOfThread();
    void LogException(const wchar_t* where);
    static LRESULT CALLBACK WindowProc(HWND window, UINT message, WPARAM wParam, LPARAM lParam);
    static void CALLBACK PeerEnded(void* bridge, BOOLEAN);

    IBridgeUser& User;
    const bool IsServer;
    const String FName;
    const DWORD OwnerThread = GetCurrentThreadId();
    HWND Window = nullptr;
    std::atomic<TState> State = TState::Waiting;
    THandle Connected{CreateEventW(nullptr, true, false, nullptr)};
    THandle Disconnected{CreateEventW(nullptr, true, false, nullptr)};

    TMultiMessageReader Reader;
    TMultiMessageWriter Writer;
    TSingleMessageReader BlockReader;
    TSingleMessageWriter BlockWriter;
    std::array<TBridgeData, 8> Shares;

    TCriticalSection ReadLock;
    std::deque<TBridgeMessage> Answers;  // of the reading thread, until there is room for them
    TInbox OwnerInbox, ThreadInbox;
    std::atomic<bool> OwnerNotified = false;
    TCriticalSection QuestionLock;
    std::vector<TQuestion*> Questions;
    std::vector<THandle> SpareEvents;
    int LastSerial = 0;

    std::array<std::unique_ptr<TLoop>, 3> Loops;
    std::atomic<DWORD> HandlingThread = 0;  // which empties ThreadInbox
    std::atomic<uint64_t> LastHandled = 0;  // when it was done with that
    HANDLE PeerWait = nullptr;
};
