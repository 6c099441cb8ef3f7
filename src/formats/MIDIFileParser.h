#pragma once
// Standard MIDI files: TMidiStream holds a file's tracks with their events, and its tempos and time signatures.
// All times are in ticks since the beginning, Division of them to a quarter note.
#include <functional>
#include <memory>
#include <span>
#include <vector>

#include "formats/ByteReader.h"
#include "vcl/Classes.h"

// ---- Events

enum TMidiEventKind : uint8_t { meChannel = 0, meMeta = 1, meSysEx = 2, meMarker = 4 };

class TMidiEvent : public TObject {
public:
    explicit TMidiEvent(TMidiEventKind kind) : Kind(kind) {}
    virtual void Assign(const TMidiEvent& source);  // of the same kind
    void SetTime(int ticks);

    const TMidiEventKind Kind;
    int Time = 0;
    TMethod<void(TMidiEvent&)> OnChange;
};

// A note, a controller and the like; also a system message, whose status is a whole byte then.
class TChannelEvent : public TMidiEvent {
public:
    TChannelEvent() : TMidiEvent(meChannel) {}
    void Assign(const TMidiEvent& source) override;

    uint8_t Status = 0;   // 0x90 is note-on
    uint8_t Channel = 0;  // 0..15
    uint8_t Data1 = 0, Data2 = 0;
    int DataCount = 1;
};

class TMidiFileEvent : public TMidiEvent {
public:
    TMidiFileEvent() : TMidiEvent(meMeta) {}
    void Assign(const TMidiEvent& source) override;

    uint8_t MetaType = 0;
    std::vector<uint8_t> Data;
};

class TSysExEvent : public TMidiEvent {
public:
    TSysExEvent() : TMidiEvent(meSysEx) {}
    void Assign(const TMidiEvent& source) override;

    std::vector<uint8_t> Data;
};

class TMarkerEvent : public TMidiEvent {
public:
    TMarkerEvent() : TMidiEvent(meMarker) {}
    void Assign(const TMidiEvent& source) override;

    AnsiString Text;
};

// ---- Tracks and time lists

class TMidiTrack : public TObject {
public:
    int EventCount() const { return int(Events.size()); }
    TMidiEvent& GetEvent(int index) const { return *Events[size_t(index)]; }
    template <class TEvent>
    TEvent& AddEvent() {  // at the time of the last one
        auto event = std::make_unique<TEvent>();
        if (!Events.empty()) event->Time = Events.back()->Time;
        Events.push_back(std::move(event));
        return static_cast<TEvent&>(*Events.back());
    }

    uint32_t ChunkLength = 0;
    AnsiString Name, Instrument;

private:
    std::vector<std::unique_ptr<TMidiEvent>> Events;
};

struct TMidTempo {
    int Time = 0;
    int Tempo = 0;  // beats per minute
};
struct TMidTimeSig {
    int Time = 0;
    uint8_t Numerator = 4, Denominator = 4;
    uint8_t ClocksPerClick = 24, ThirtySecondsPerQuarter = 8;
};

// What changes in the course of a file, sorted by time, one entry for each.
template <class TEntry>
class TMIDList {
public:
    int Count() const { return int(Entries.size()); }
    const TEntry& operator[](int index) const { return Entries[size_t(index)]; }
    const TEntry* Find(int time) const {  // null when there is none at exactly this time
        const auto entry = std::lower_bound(Entries.begin(), Entries.end(), time, Before);
        return entry != Entries.end() && entry->Time == time ? &*entry : nullptr;
    }
    TEntry& InsertAt(int time) {  // the one that is there, or a new one
        auto entry = std::lower_bound(Entries.begin(), Entries.end(), time, Before);
        if (entry == Entries.end() || entry->Time != time) {
            entry = Entries.insert(entry, TEntry());
            entry->Time = time;
        }
        return *entry;
    }
    void Clear() { Entries.clear(); }

private:
    static bool Before(const TEntry& entry, int time) { return entry.Time < time; }
    std::vector<TEntry> Entries;
};

// ---- The parser

// What the parser reports, in the order of the file.
struct TMidiItem {
    enum TKind { HeaderChunk = 1, Header, TrackChunk, TrackEnd, SysEx, Meta, Channel, RealTime };
    TKind Kind;
    std::span<const uint8_t> Data;  // for the two chunk kinds their length, for Header its three words
    int Delta = 0;                  // ticks since the item before
    uint8_t Status = 0;             // or the type of a meta event
};

// Walks the bytes of a file. Never raises and always ends: what isn't there reads as zero, and no length is believed
// beyond the end of the data.
class TMidiParser {
public:
    using TCallback = std::function<void(const TMidiItem&)>;
    TMidiParser(std::span<const uint8_t> file, TCallback callback) : File(file), Report(std::move(callback)) {}
    void Parse();

private:
    enum class TState { Chunk, Header, Track, Done };
    void ParseItem();
    void ParseTrackEvent();
    void ParseMetaEvent(int delta);
    void ParseChannelEvent(int delta, uint8_t byte);
    uint32_t ReadVarLen();

    TByteReader File;
    TCallback Report;
    TState State = TState::Chunk;
    int ExpectedTracks = -1, EndedTracks = 0;
    uint8_t RunningStatus = 0;
};

class TMidiStream : public TObject {
public:
    TMidiStream() { TimeSigs.InsertAt(0); }

    // Replaces the tracks; tempos and time signatures add up over several loads. Damaged data gives what can be read of
    // it, an unreadable file raises.
    void LoadFromFile(const String& fileName);
    void LoadFromStream(TStream& stream);
    void Clear() { Tracks.clear(); }

    int TrackCount() const { return int(Tracks.size()); }
    TMidiTrack& GetTrack(int index) const { return *Tracks[size_t(index)]; }

    int Format = 0;  // 0 one track, 1 tracks that play together, 2 independent ones
    int Division = 0;
    TMIDList<TMidTempo> Tempos;
    TMIDList<TMidTimeSig> TimeSigs;

private:
    void HandleParseItem(const TMidiItem& item);
    void HandleMetaEvent(const TMidiItem& item);
    int Advance(int delta);

    int CurrentTime = 0;
    std::vector<std::unique_ptr<TMidiTrack>> Tracks;
};

void RegisterMidiClipboardFormat();  // "Standard MIDI File"
