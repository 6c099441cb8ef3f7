#include "sample/WAV_Streaming.h"

#include <windows.h>

#include <algorithm>
#include <mutex>

#include "core/SysTools.h"
#include "vcl/SyncObjs.h"

class TWAVStreamingThread : public TThread {
public:
    TWAVStreamingThread() { Priority = THREAD_PRIORITY_BELOW_NORMAL; }

    TCriticalSection Lock;  // guards the list; held for one pass at a time
    std::vector<TWAVStreaming*> Streams;

protected:
    void Execute() override {
        ResetFPUState();
        ResetSSEState();
        while (!Terminated())
            if (!ReadOneWindow()) Wake.WaitFor(100);
    }
    void TerminatedSet() override { Wake.SetEvent(); }

private:
    bool ReadOneWindow() {
        std::lock_guard lock(Lock);
        return std::any_of(Streams.rbegin(), Streams.rend(), [](TWAVStreaming* stream) { return stream->ReadAhead(); });
    }

    TEvent Wake;
};

// Held while streams come and go, so that samples of several threads share one thread. The thread never takes it.
static std::mutex RegistrationLock;
static std::unique_ptr<TWAVStreamingThread> StreamingThread;

TWAVStreaming::TWAVStreaming(const TWAVSample& sample)
    : Sample(sample), Span(Round(std::clamp(sample.MsToFrames(10000), 1024.0, 1048576.0))) {
    std::lock_guard registration(RegistrationLock);
    if (!StreamingThread) {
        auto thread = std::make_unique<TWAVStreamingThread>();
        thread->Start();
        StreamingThread = std::move(thread);
    }
    std::lock_guard lock(StreamingThread->Lock);
    StreamingThread->Streams.push_back(this);
}

TWAVStreaming::~TWAVStreaming() {
    std::lock_guard registration(RegistrationLock);
    {
        std::lock_guard lock(StreamingThread->Lock);
        std::erase(StreamingThread->Streams, this);
    }
    if (!StreamingThread->Streams.empty()) return;
    StreamingThread->Stop();
    StreamingThread.reset();
}

bool TWAVStreaming::ReadAhead() {
    const int first = PlayPos.load(std::memory_order_relaxed);
    return View.ReadAhead(Sample, first, int(std::min<int64_t>(int64_t(first) + Span, Sample.Length)));
}

bool IsWAVStreamingThreadRunning() {
    std::lock_guard registration(RegistrationLock);
    return StreamingThread != nullptr;
}

void TWAVSample::StartStreaming() {
    if (SourceFile) Streamer = std::make_unique<TWAVStreaming>(*this);
}

void TWAVSample::StopStreaming() {
    Streamer.reset();
}
