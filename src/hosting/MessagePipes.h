#pragma once
// One-way pipes for messages between two processes. One process opens the writing end, the other the reading end, both
// under the same name.
//
// Several threads may share an end. Whatever the other process does to the shared memory, an end stays within it: its
// own positions are kept here, and what the other one writes there is checked. Cancel ends all waits, now and later.
#include <span>

#include "hosting/SharedMemory.h"
#include "vcl/SyncObjs.h"

// What both kinds share: a mapping, an event to wait for, one to set, and one that cancels.
class TMessagePipe {
public:
    TMessagePipe(const TMessagePipe&) = delete;
    TMessagePipe& operator=(const TMessagePipe&) = delete;
    void Cancel() { SetEvent(CancelEvent.get()); }
    // Also when the other side has written nonsense.
    bool IsCancelled() const { return WaitForSingleObject(CancelEvent.get(), 0) == WAIT_OBJECT_0; }

protected:
    TMessagePipe() = default;
    bool Open(const String& name, size_t size, const wchar_t* waitName, const wchar_t* signalName);
    bool Wait(uint32_t timeout);  // False when time ran out, or the pipe was cancelled

    TSharedMemory Memory;
    THandle WaitEvent, SignalEvent;
    THandle CancelEvent{CreateEventW(nullptr, true, false, nullptr)};
};

// A ring with room for several messages, each of at most MessageSize bytes. One slot always stays free.
class TMessageRing : public TMessagePipe {
protected:
    struct THeader;
    struct TSlot;
    bool Open(const String& name, size_t messageSize, int count, bool reader);
    THeader& Header() const;
    TSlot& Slot() const;  // at this end's position
    int After(int position) const { return position < Count - 1 ? position + 1 : 0; }
    bool IsFree(int position, int32_t& limit) const;
    virtual bool IsReady() const = 0;  // the slot can be read or written
    bool Claim(uint32_t timeout);      // waits until it is, and then holds the lock
    int Advance(int32_t& claimed, int32_t& finished);
    void Finish(bool wakeOtherSide);  // gives up the lock

    size_t MessageSize = 0;
    int Position = 0;

private:
    int Count = 0;
    int Waiting = 0;  // threads of this end
    TCriticalSection Lock;
};

class TMultiMessageReader : public TMessageRing {
public:
    bool Open(const String& name, size_t messageSize, int count) {
        return TMessageRing::Open(name, messageSize, count, true);
    }
    size_t Read(std::span<uint8_t> buffer,
                uint32_t timeout = INFINITE);  // 0: no message

private:
    bool IsReady() const override;
};

class TMultiMessageWriter : public TMessageRing {
public:
    bool Open(const String& name, size_t messageSize, int count) {
        return TMessageRing::Open(name, messageSize, count, false);
    }
    size_t Write(std::span<const uint8_t> message,
                 uint32_t timeout = INFINITE);  // 0: not written

private:
    bool IsReady() const override;
};

// One message at a time: Write returns when the reader has acknowledged it.
class TSingleMessageReader : public TMessagePipe {
public:
    bool Open(const String& name, size_t size) {
        return TMessagePipe::Open(name, size, L"_evt_reader", L"_evt_writer");
    }
    size_t Read(std::span<uint8_t> buffer,
                uint32_t timeout = INFINITE);            // 0: no message
    void Acknowledge() { SetEvent(SignalEvent.get()); }  // after each message
};

class TSingleMessageWriter : public TMessagePipe {
public:
    bool Open(const String& name, size_t size) {
        return TMessagePipe::Open(name, size, L"_evt_writer", L"_evt_reader");
    }
    size_t Write(std::span<const uint8_t> message,
                 uint32_t timeout = INFINITE);  // 0: not acknowledged in time

private:
    bool AnswerDue = false;  // the reader still holds a message that ran out of time
};
