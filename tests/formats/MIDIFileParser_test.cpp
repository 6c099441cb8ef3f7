#include "formats/MIDIFileParser.h"

#include <gtest/gtest.h>

#include "formats/FileBytes.h"

static void Load(TMidiStream& midi, const std::vector<uint8_t>& file) {
    TMemoryStream stream(file);
    midi.LoadFromStream(stream);
}

// "90/0:60,100@201": status, channel, data and time of the channel events.
static std::string Notes(const TMidiTrack& track) {
    std::string text;
    for (int i = 0; i < track.EventCount(); ++i)
        if (const auto* event = dynamic_cast<const TChannelEvent*>(&track.GetEvent(i))) {
            char item[40];
            std::snprintf(item, sizeof item, "%02X/%d:%d,%d@%d ", event->Status, event->Channel, event->Data1,
                          event->Data2, event->Time);
            text += item;
        }
    return text;
}

TEST(MidiFiles, TracksTemposAndNotesOfAnotherProgram) {
    TMidiStream midi;
    Load(midi, MidiFile);
    EXPECT_EQ(midi.Format, 1);
    EXPECT_EQ(midi.Division, 480);
    ASSERT_EQ(midi.TrackCount(), 2);
    const TMidiTrack& track = midi.GetTrack(1);
    EXPECT_EQ(track.Name, "Keys");
    EXPECT_EQ(Notes(track), "C0/2:5,0@1 90/0:60,100@201 90/0:62,101@502 90/0:60,0@522 ");
    EXPECT_EQ(track.GetEvent(0).Kind, meSysEx);
    EXPECT_EQ(static_cast<const TSysExEvent&>(track.GetEvent(0)).Data.size(), 5u);
    EXPECT_EQ(static_cast<const TMarkerEvent&>(track.GetEvent(3)).Text, "here");

    ASSERT_EQ(midi.Tempos.Count(), 2);
    EXPECT_EQ(midi.Tempos[0].Tempo, 120);
    EXPECT_EQ(midi.Tempos.Find(960)->Tempo, 90);
    EXPECT_EQ(midi.Tempos.Find(480), nullptr);
    ASSERT_EQ(midi.TimeSigs.Count(), 1);
    EXPECT_EQ(midi.TimeSigs[0].Numerator, 6);
    EXPECT_EQ(midi.TimeSigs[0].Denominator, 8);
}

TEST(MidiFiles, OddEventsLeaveTheNotesAroundThemIntact) {
    const struct {
        std::vector<uint8_t> Events;
        const char* Notes;
    } cases[] = {
        {{0, 0x90, 60, 0xF8, 100}, "F8/0:0,0@0 90/0:60,100@0 "},      // a clock within a note
        {{0, 0xF7, 2, 0xF3, 1, 5, 0x90, 60, 100}, "90/0:60,100@5 "},  // an escape
        {{0, 0xF0, 1, 0x42, 0, 60, 0, 0x90, 61, 1}, "90/0:61,1@0 "},  // no running status after it
        {{0, 0xC0, 5, 1, 6, 0, 0xF6, 1, 0xD1, 7}, "C0/0:5,0@0 C0/0:6,0@1 F0/6:0,0@1 D0/1:7,0@2 "},
        {{0x81, 0x80, 0x80, 0, 0x90, 60, 1}, "90/0:60,1@2097152 "},
    };
    for (const auto& test : cases) {
        TFileBytes file;
        file.Text("MThd").Big<4>(6).Big<2>(0, 1, 96).Chunk("XFIH", TFileBytes().Zeros(6)).Text("MTrk").Big<4>(0);
        file.Bytes.insert(file.Bytes.end(), test.Events.begin(), test.Events.end());
        file.Big<1>(0, 0xFF, 0x2F, 0).Text("MTrk").Zeros(20);  // behind the announced last track
        TMidiStream midi;
        Load(midi, file);
        ASSERT_EQ(midi.TrackCount(), 1);
        EXPECT_EQ(Notes(midi.GetTrack(0)), test.Notes);
    }
}
