#include "hosting/MessagePipes.h"

#include <algorithm>
#include <atomic>
#include <cstring>

// ---- What both kinds share
static HANDLE NamedEvent(const String& name) {
    return CreateEventW(nullptr, false, false, name.c_str());
}

bool TMessagePipe::Open(const String& name, size_t size, const wchar_t* waitName, const wchar_t* signalName) {
    WaitEvent.reset(NamedEvent(name + waitName));
    SignalEvent.reset(NamedEvent(name + signalName));
    return Memory.Open(name + L"_memory", size) && WaitEvent && SignalEvent && CancelEvent;
}

bool TMessagePipe::Wait(uint32_t timeout) {
    const HANDLE events[] = {CancelEvent.get(), WaitEvent.get()};  // a cancelled pipe has no more messages
    return WaitForMultipleObjects(2, events, false, timeout) == WAIT_OBJECT_0 + 1;
}

// ---- The ring
//
// Each side owns two of the positions. With a lock at either end it claims and finishes a slot in one go, so they are
// equal whenever nobody is copying.
struct TMessageRing::THeader {
    int32_t ReleaseCursor, ReadCursor;   // the reader's
    int32_t PublishCursor, WriteCursor;  // the writer's
};

struct TMessageRing::TSlot {
    int32_t Index, Next;
    int32_t ReadDone, WriteDone;  // stay 0
    int64_t Length;
    uint8_t* Data() { return reinterpret_cast<uint8_t*>(this + 1); }
};

TMessageRing::THeader& TMessageRing::Header() const {
    return *reinterpret_cast<THeader*>(Memory.Bytes().data());
}

TMessageRing::TSlot& TMessageRing::Slot() const {
    return *reinterpret_cast<TSlot*>(Memory.Bytes().data() + sizeof(THeader) +
                                     size_t(Position) * (sizeof(TSlot) + MessageSize));
}

bool TMessageRing::Open(const String& name, size_t messageSize, int count, bool reader) {
    static constexpr const wchar_t* events[] = {L"_evt_available", L"_evt_signal"};
    MessageSize = messageSize;
    Count = count;
    if (!TMessagePipe::Open(name, sizeof(THeader) + size_t(count) * (sizeof(TSlot) + messageSize), events[reader],
                            events[!reader]))
        return false;
    if (Memory.IsNew())
        for (Position = 0; Position < Count; ++Position) {
            Slot().Index = Position;
            Slot().Next = After(Position);
        }
    Position = 0;
    return true;
}

bool TMessageRing::Claim(uint32_t timeout) {
    const uint64_t start = GetTickCount64();
    Lock.Enter();
    while (!IsReady()) {
        const uint64_t passed = timeout == INFINITE ? 0 : std::min<uint64_t>(GetTickCount64() - start, timeout);
        ++Waiting;
        Lock.Leave();
        const bool signalled = Wait(uint32_t(timeout - passed));
        Lock.Enter();
        --Waiting;
        if (!signalled) {
            Lock.Leave();
            return false;
        }
    }
    return true;
}

// To the next slot; returns the one that is done.
int TMessageRing::Advance(int32_t& claimed, int32_t& finished) {
    const int done = Position;
    Position = After(done);
    std::atomic_ref(claimed).store(Position);
    std::atomic_ref(finished).store(Position);
    return done;
}

// The event doesn't count, so a thread that was woken passes it on while there is more.
void TMessageRing::Finish(bool wakeOtherSide) {
    if (wakeOtherSide) SetEvent(SignalEvent.get());
    if (Waiting > 0 && IsReady()) SetEvent(WaitEvent.get());
    Lock.Leave();
}

static int Load(int32_t& cursor) {
    return std::atomic_ref(cursor).load();
}

// A position that the other side can't have come to: then nothing that it says is true any more.
bool TMessageRing::IsFree(int position, int32_t& limit) const {
    const int value = Load(limit);
    if (value < 0 || value >= Count) SetEvent(CancelEvent.get());
    return value >= 0 && value < Count && value != position;
}

bool TMultiMessageReader::IsReady() const {
    return IsFree(Position, Header().PublishCursor);
}

size_t TMultiMessageReader::Read(std::span<uint8_t> buffer, uint32_t timeout) {
    if (!Claim(timeout)) return 0;
    const int64_t length = Slot().Length;
    const size_t count = length < 0 ? 0 : std::min({size_t(length), MessageSize, buffer.size()});
    std::memcpy(buffer.data(), Slot().Data(), count);
    const int done = Advance(Header().ReadCursor, Header().ReleaseCursor);
    Finish(After(Load(Header().WriteCursor)) == done);  // the ring was full
    return count;
}

bool TMultiMessageWriter::IsReady() const {
    return IsFree(After(Position), Header().ReleaseCursor);
}

size_t TMultiMessageWriter::Write(std::span<const uint8_t> message, uint32_t timeout) {
    if (message.empty() || !Claim(timeout)) return 0;
    const size_t count = std::min(message.size(), MessageSize);
    std::memcpy(Slot().Data(), message.data(), count);
    Slot().Length = int64_t(count);
    const int done = Advance(Header().WriteCursor, Header().PublishCursor);
    Finish(Load(Header().ReadCursor) == done);  // the ring was empty
    return count;
}

// ---- Single messages
size_t TSingleMessageReader::Read(std::span<uint8_t> buffer, uint32_t timeout) {
    if (!Wait(timeout)) return 0;
    const auto bytes = Memory.Bytes().first(std::min(buffer.size(), Memory.Bytes().size()));
    std::copy(bytes.begin(), bytes.end(), buffer.begin());
    return bytes.size();
}

size_t TSingleMessageWriter::Write(std::span<const uint8_t> message, uint32_t timeout) {
    // Otherwise the late answer would count for this message.
    if (AnswerDue && !Wait(timeout)) return 0;
    const auto bytes = message.first(std::min(message.size(), Memory.Bytes().size()));
    std::copy(bytes.begin(), bytes.end(), Memory.Bytes().begin());
    ResetEvent(WaitEvent.get());
    SetEvent(SignalEvent.get());
    if (Wait(timeout)) {
        AnswerDue = false;
        return bytes.size();
    }
    // The reader never sees a message that can be taken back.
    AnswerDue = WaitForSingleObject(SignalEvent.get(), 0) != WAIT_OBJECT_0;
    return 0;
}
