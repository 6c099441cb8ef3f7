/*
 * Declares the calls and records through which the host runs the sounding half of a plug-in.
 * IComponent describes the buses, switches them and carries the state; IAudioProcessor is set up
 * with a ProcessSetup and then gets one ProcessData for each block. That record leads to the audio
 * buffers, events, parameter changes and time of the block. Both sides read the same memory, so no
 * field may move; the assertions guard the sizes.
 */
#pragma once
// The part of a plug-in that makes the sound.
#include "hosting/vst3/api/Base.h"

namespace vst3 {

constexpr int32_t MediaAudio = 0, MediaEvent = 1;
constexpr int32_t DirectionInput = 0, DirectionOutput = 1;
constexpr uint32_t BusDefaultActive = 1;

// Three numbers, 256 bytes of name and two more numbers: 12 + 256 + 8 = 276, without padding.
struct BusInfo {
    int32_t MediaType, Direction, ChannelCount;
    String128 Name;
    int32_t BusType;
    uint32_t Flags;
};
static_assert(sizeof(BusInfo) == 276);

struct RoutingInfo {
    int32_t MediaType, BusIndex, Channel;
};

class IComponent : public IPluginBase {
public:
    static constexpr FUID Iid{0xE831FF31, 0xF2D54301, 0x928EBBEE, 0x25697802};
    virtual TResult getControllerClassId(GUID* classId) = 0;
    virtual TResult setIoMode(int32_t mode) = 0;
    // Buses are counted apart for each media type and direction, so an index means nothing without
    // both.
    virtual int32_t getBusCount(int32_t mediaType, int32_t direction) = 0;
    virtual TResult getBusInfo(int32_t mediaType, int32_t direction, int32_t index, BusInfo* info) = 0;
    virtual TResult getRoutingInfo(RoutingInfo* input, RoutingInfo* output) = 0;
    virtual TResult activateBus(int32_t mediaType, int32_t direction, int32_t index, TBool active) = 0;
    virtual TResult setActive(TBool active) = 0;
    // The preset reader detaches its stream as soon as this returns, so a pointer kept for later
    // no longer reaches the file.
    virtual TResult setState(IBStream* state) = 0;
    virtual TResult getState(IBStream* state) = 0;

protected:
    ~IComponent() = default;
};

// ---- Events and parameter changes, each with the frame of the block at which it happens

constexpr uint16_t EventNoteOn = 0, EventNoteOff = 1, EventIsLive = 1;

struct NoteOnEvent {
    int16_t Channel, Pitch;
    float Tuning, Velocity;  // in cents; 0..1
    int32_t Length, NoteId;
};
struct NoteOffEvent {
    int16_t Channel, Pitch;
    float Velocity;
    int32_t NoteId;
    float Tuning;
};
// The head takes 20 bytes; the pointer in Data aligns the union to 8, hence offset 24. The 20
// bytes of NoteOn are rounded up to 24, which makes 48.
struct Event {
    int32_t BusIndex, SampleOffset;
    double QuarterNotes;
    uint16_t Flags, Type;
    // Type tells which member holds: NoteOn for 0, NoteOff for 1.
    union {
        NoteOnEvent NoteOn;
        NoteOffEvent NoteOff;
        struct {
            uint32_t Size, Type;
            const void* Bytes;
        } Data;  // stands for all that this host doesn't look at
    };
};
static_assert(sizeof(Event) == 48 && offsetof(Event, NoteOn) == 24 && offsetof(Event, Data) == 24);

class IEventList : public FUnknown {
public:
    static constexpr FUID Iid{0x3A2C4214, 0x346349FE, 0xB2C4F397, 0xB9695A44};
    virtual int32_t getEventCount() = 0;
    virtual TResult getEvent(int32_t index, Event* event) = 0;
    virtual TResult addEvent(Event* event) = 0;

protected:
    ~IEventList() = default;
};

// The changes of one parameter within a block: offset is a frame of the block, value is normalized
// to 0..1.
class IParamValueQueue : public FUnknown {
public:
    static constexpr FUID Iid{0x01263A18, 0xED074F6F, 0x98C9D356, 0x4686F9BA};
    virtual ParamID getParameterId() = 0;
    virtual int32_t getPointCount() = 0;
    virtual TResult getPoint(int32_t index, int32_t* offset, double* value) = 0;
    virtual TResult addPoint(int32_t offset, double value, int32_t* index) = 0;

protected:
    ~IParamValueQueue() = default;
};

class IParameterChanges : public FUnknown {
public:
    static constexpr FUID Iid{0xA4779663, 0x0BB64A56, 0xB44384A8, 0x466FEB9D};
    virtual int32_t getParameterCount() = 0;
    virtual IParamValueQueue* getParameterData(int32_t index) = 0;
    // Takes the id by pointer, returns the queue itself and gives its place through index.
    virtual IParamValueQueue* addParameterData(const ParamID* id, int32_t* index) = 0;

protected:
    ~IParameterChanges() = default;
};

// ---- Processing

constexpr int32_t ProcessRealtime = 0, ProcessOffline = 2;
constexpr int32_t Sample32 = 0, Sample64 = 1;
// One bit for each speaker, so the number of set bits is the number of channels: 3 has two,
// 0x80000 has one.
constexpr uint64_t SpeakersMono = 0x80000, SpeakersStereo = 3;

// Three 4-byte numbers end at 12; the double starts at 16, which makes 24.
struct ProcessSetup {
    int32_t ProcessMode, SampleSize, MaxFrames;
    double SampleRate;
};
static_assert(sizeof(ProcessSetup) == 24);

// Channels leads to ChannelCount pointers, one buffer for each channel. SilenceFlags of 2 says
// that channel 1 is silent and channel 0 isn't.
struct AudioBusBuffers {
    int32_t ChannelCount;
    uint64_t SilenceFlags;  // bit c: channel c is silent
    float** Channels;
};
static_assert(sizeof(AudioBusBuffers) == 24);

// The first two are states; the others say which fields of ProcessContext may be read. With 0x402
// the transport plays and Tempo holds, but the time signature doesn't.
constexpr uint32_t ContextPlaying = 0x2, ContextCycleActive = 0x4, ContextSystemTimeValid = 0x100,
                   ContextQuarterNotesValid = 0x200, ContextTempoValid = 0x400, ContextBarPositionValid = 0x800,
                   ContextCycleValid = 0x1000, ContextTimeSignatureValid = 0x2000, ContextClockValid = 0x8000,
                   ContextContinuousTimeValid = 0x20000;

// Four bytes of padding follow State. The last field ends at 108, rounded up to 112 for the 8-byte
// fields.
struct ProcessContext {
    uint32_t State;
    double SampleRate;
    int64_t ProjectTime;     // in frames
    int64_t SystemTime;      // in nanoseconds
    int64_t ContinuousTime;  // in frames, never jumps
    double QuarterNotes, BarPosition, CycleStart, CycleEnd, Tempo;
    int32_t TimeSignatureNumerator, TimeSignatureDenominator;
    uint8_t Chord[4];
    int32_t SmpteOffset;
    uint32_t FramesPerSecond, FrameRateFlags;
    int32_t FramesToNextClock;
};
static_assert(sizeof(ProcessContext) == 112 && offsetof(ProcessContext, FramesToNextClock) == 104);

// Five numbers take 20 bytes, padded to 24; seven pointers of 8 bytes bring it to 80, so the
// layout holds for 64-bit code.
struct ProcessData {
    int32_t ProcessMode, SampleSize, Frames, InputCount, OutputCount;
    AudioBusBuffers *Inputs, *Outputs;
    IParameterChanges *InputChanges, *OutputChanges;
    IEventList *InputEvents, *OutputEvents;
    ProcessContext* Context;
};
static_assert(sizeof(ProcessData) == 80);

// setupProcessing comes while the component is inactive; then follow IComponent::setActive,
// setProcessing and process.
class IAudioProcessor : public FUnknown {
public:
    static constexpr FUID Iid{0x42043F99, 0xB7DA453C, 0xA569E79D, 0x9AAEC33D};
    // Each array has one set of speaker bits for each bus.
    virtual TResult setBusArrangements(uint64_t* inputs, int32_t inputCount, uint64_t* outputs,
                                       int32_t outputCount) = 0;
    virtual TResult getBusArrangement(int32_t direction, int32_t index, uint64_t* arrangement) = 0;
    virtual TResult canProcessSampleSize(int32_t sampleSize) = 0;
    virtual uint32_t getLatencySamples() = 0;
    virtual TResult setupProcessing(ProcessSetup* setup) = 0;
    virtual TResult setProcessing(TBool on) = 0;
    virtual TResult process(ProcessData* data) = 0;
    virtual uint32_t getTailSamples() = 0;

protected:
    ~IAudioProcessor() = default;
};

class IAudioPresentationLatency : public FUnknown {
public:
    static constexpr FUID Iid{0x309ECE78, 0xEB7D4FAE, 0x8B2225D9, 0x09FD08B6};
    virtual TResult setAudioPresentationLatencySamples(int32_t direction, int32_t busIndex, uint32_t latency) = 0;

protected:
    ~IAudioPresentationLatency() = default;
};

}  // namespace vst3
