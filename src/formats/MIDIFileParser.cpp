#include "formats/MIDIFileParser.h"

#include <windows.h>

// ---- Events

void TMidiEvent::SetTime(int ticks) {
    Time = ticks;
    if (OnChange) OnChange(*this);
}

void TMidiEvent::Assign(const TMidiEvent& source) {
    Time = source.Time;
    OnChange = source.OnChange;
}

void TChannelEvent::Assign(const TMidiEvent& source) {
    TMidiEvent::Assign(source);
    const auto& event = static_cast<const TChannelEvent&>(source);
    Status = event.Status;
    Channel = event.Channel;
    Data1 = event.Data1;
    Data2 = event.Data2;
    DataCount = event.DataCount;
}

void TMidiFileEvent::Assign(const TMidiEvent& source) {
    TMidiEvent::Assign(source);
    MetaType = static_cast<const TMidiFileEvent&>(source).MetaType;
    Data = static_cast<const TMidiFileEvent&>(source).Data;
}

void TSysExEvent::Assign(const TMidiEvent& source) {
    TMidiEvent::Assign(source);
    Data = static_cast<const TSysExEvent&>(source).Data;
}

void TMarkerEvent::Assign(const TMidiEvent& source) {
    TMidiEvent::Assign(source);
    Text = static_cast<const TMarkerEvent&>(source).Text;
}

// ---- TMidiParser

constexpr uint8_t SysExStart = 0xF0, SysExContinued = 0xF7, FirstRealTime = 0xF8, MetaEvent = 0xFF;
constexpr uint8_t MetaTrackName = 3, MetaInstrument = 4, MetaMarker = 6, MetaEndOfTrack = 0x2F, MetaTempo = 0x51,
                  MetaTimeSignature = 0x58;

static int DataLength(uint8_t status) {
    if (status < 0x80) return 0;
    if (status < 0xC0 || status == 0xF2) return 2;
    if (status < 0xE0 || status == 0xF3) return 1;
    return status < 0xF0 ? 2 : 0;
}

void TMidiParser::Parse() {
    while (File.Left() > 1 && State != TState::Done) ParseItem();
}

void TMidiParser::ParseItem() {
    if (State == TState::Track) return ParseTrackEvent();
    if (State == TState::Header) {
        const auto words = File.Take(6);
        if (words.size() < 6) return;
        ExpectedTracks = words[2] << 8 | words[3];
        Report({TMidiItem::Header, words});
        State = TState::Chunk;
        return;
    }
    const std::string id = File.Text(4);
    const size_t lengthAt = File.Position();
    const uint32_t length = File.Big<uint32_t>();
    const auto report = [&](TMidiItem::TKind kind) {
        File.Seek(lengthAt);
        Report({kind, File.Take(4)});
    };
    // The lengths of known chunks don't matter: a track ends with its last event, however long it says it is.
    if (id == "MThd") {
        report(TMidiItem::HeaderChunk);
        State = TState::Header;
    } else if (id == "MTrk") {
        report(TMidiItem::TrackChunk);
        State = TState::Track;
    } else {
        File.Skip(length);
    }
}

void TMidiParser::ParseTrackEvent() {
    const int delta = int(ReadVarLen());
    const uint8_t byte = File.Big<uint8_t>();
    if (byte == MetaEvent) return ParseMetaEvent(delta);
    if (byte != SysExStart && byte != SysExContinued) return ParseChannelEvent(delta, byte);
    Report({TMidiItem::SysEx, File.Take(ReadVarLen()), delta});
    RunningStatus = 0;
}

void TMidiParser::ParseMetaEvent(int delta) {
    const uint8_t type = File.Big<uint8_t>();
    const auto data = File.Take(ReadVarLen());
    const bool last = type == MetaEndOfTrack;
    Report({last ? TMidiItem::TrackEnd : TMidiItem::Meta, data, delta, type});
    if (last) State = ++EndedTracks == ExpectedTracks ? TState::Done : TState::Chunk;
}

void TMidiParser::ParseChannelEvent(int delta, uint8_t byte) {
    uint8_t data[2];
    size_t count = 0;
    if (byte & 0x80)
        RunningStatus = byte;
    else if (RunningStatus)
        data[count++] = byte;
    else
        return;  // belongs to nothing

    const size_t wanted = size_t(DataLength(RunningStatus));
    while (count < wanted) {
        const uint8_t next = File.Big<uint8_t>();
        if (next >= FirstRealTime)
            Report({TMidiItem::RealTime, {}, 0, next});
        else
            data[count++] = next;
    }
    Report({TMidiItem::Channel, {data, count}, delta, RunningStatus});
}

uint32_t TMidiParser::ReadVarLen() {
    uint32_t value = 0;
    uint8_t byte;
    do {
        byte = File.Big<uint8_t>();
        value = value << 7 | (byte & 0x7F);
    } while (byte & 0x80);
    return value;
}

// ---- TMidiStream

void TMidiStream::LoadFromFile(const String& fileName) {
    TMemoryStream file;
    file.LoadFromFile(fileName);
    LoadFromStream(file);
}

void TMidiStream::LoadFromStream(TStream& stream) {
    Clear();
    std::vector<uint8_t> bytes(size_t(stream.GetSize()));
    stream.SetPosition(0);
    stream.ReadBuffer(bytes.data(), bytes.size());
    TMidiParser(bytes, [this](const TMidiItem& item) { HandleParseItem(item); }).Parse();
}

int TMidiStream::Advance(int delta) {
    return CurrentTime = int(uint32_t(CurrentTime) + uint32_t(delta));
}

void TMidiStream::HandleParseItem(const TMidiItem& item) {
    TByteReader data(item.Data);
    switch (item.Kind) {
        case TMidiItem::HeaderChunk:
            break;
        case TMidiItem::Header:
            Format = data.Big<uint16_t>();
            data.Skip(2);
            Division = data.Big<uint16_t>();
            break;
        case TMidiItem::TrackChunk:
            Tracks.push_back(std::make_unique<TMidiTrack>());
            Tracks.back()->ChunkLength = data.Big<uint32_t>();
            CurrentTime = 0;
            break;
        case TMidiItem::TrackEnd:
            Advance(item.Delta);
            break;
        case TMidiItem::SysEx: {
            auto& event = Tracks.back()->AddEvent<TSysExEvent>();
            event.Data.assign(item.Data.begin(), item.Data.end());
            event.SetTime(Advance(item.Delta));
            break;
        }
        case TMidiItem::Meta:
            HandleMetaEvent(item);
            break;
        case TMidiItem::Channel:
        case TMidiItem::RealTime: {
            auto& event = Tracks.back()->AddEvent<TChannelEvent>();
            event.SetTime(Advance(item.Delta));
            event.DataCount = int(item.Data.size());
            event.Data1 = data.Big<uint8_t>();
            event.Data2 = data.Big<uint8_t>();
            event.Status = item.Status;
            if (item.Kind == TMidiItem::RealTime) break;
            event.Status &= 0xF0;
            event.Channel = item.Status & 0x0F;
            break;
        }
    }
}

void TMidiStream::HandleMetaEvent(const TMidiItem& item) {
    TMidiTrack& track = *Tracks.back();
    const int time = Advance(item.Delta);
    const AnsiString text(item.Data.begin(), item.Data.end());
    switch (item.Status) {
        case MetaTrackName:
            track.Name = text;
            break;
        case MetaInstrument:
            track.Instrument = text;
            break;
        case MetaMarker: {
            auto& event = track.AddEvent<TMarkerEvent>();
            event.Text = text;
            event.SetTime(time);
            break;
        }
        case MetaTempo: {
            uint32_t microseconds = 0;  // to a quarter note
            for (const uint8_t byte : item.Data) microseconds = microseconds << 8 | byte;
            if (microseconds) Tempos.InsertAt(time).Tempo = Round(60000000.0 / microseconds);
            break;
        }
        case MetaTimeSignature: {
            if (item.Data.size() < 4 || item.Data[1] > 7) break;
            TMidTimeSig& signature = TimeSigs.InsertAt(time);
            signature.Numerator = item.Data[0];
            signature.Denominator = uint8_t(1 << item.Data[1]);
            signature.ClocksPerClick = item.Data[2];
            signature.ThirtySecondsPerQuarter = item.Data[3];
            break;
        }
        default: {
            auto& event = track.AddEvent<TMidiFileEvent>();
            event.MetaType = item.Status;
            event.Data.assign(item.Data.begin(), item.Data.end());
            event.SetTime(time);
        }
    }
}

void RegisterMidiClipboardFormat() {
    RegisterClipboardFormatW(L"Standard MIDI File");
}
