// The stream record: what projects and curve files hold.
#include <gtest/gtest.h>
#include <objbase.h>

#include <cmath>
#include <cstring>
#include <filesystem>
#include <random>

#include "dsp/DSP_MEnvelopeKinds.h"
#include "support/GuardedBytes.h"

namespace {

// Writes the values in order, each with the width of its own type, so callers cast wherever a
// record holds a byte or a float: 0.5 takes eight bytes, 0.5f four.
template <class... Values>
TMemoryStream& Put(TMemoryStream& stream, Values... values) {
    (stream.WriteValue(values), ...);
    return stream;
}

// Requires the record to be used up exactly, so a reader that takes one field too few or too many
// fails even if the curve looks right.
template <class T>
void Load(T& envelope, TMemoryStream& stream) {
    stream.SetPosition(0);
    ASSERT_TRUE(envelope.StreamData(stream, false));
    EXPECT_EQ(stream.Remaining(), 0);
}

std::unique_ptr<TMEnvelope> MakeEnvelope() {
    auto envelope = CreateEnvelope<TMEnvelope>();
    envelope->AddPoint(0.5, 0.25f, -0.5f);
    envelope->AddPoint(1.5, 0.75f, 1);
    envelope->Points[2].Shape = esPulse;
    envelope->Points[1].StepMark = 2;
    envelope->Parameters[1] = 64;
    // The start takes the end's value, so point 1 is saved with 0.75 and not the 0.25 given above.
    envelope->SetLoop(1, 2);
    envelope->AttackEnd = 1;
    envelope->Prepare();
    return envelope;
}

// The form of std::equal with both ends also compares the number of points. Parameters are not
// compared, so tests that care check them on their own.
bool Same(const TCustomMEnvelope& a, const TCustomMEnvelope& b) {
    const auto equal = [](auto& x, auto& y) { return x.Equals(y); };
    return std::equal(a.Points.begin(), a.Points.end(), b.Points.begin(), b.Points.end(), equal) &&
           a.AttackEnd == b.AttackEnd && a.LoopStart == b.LoopStart && a.LoopEnd == b.LoopEnd && a.Enabled == b.Enabled;
}

}  // namespace

TEST(MEnvelopeStream, RecordsOfEveryVersionAreRead) {
    for (int version = 0; version <= 3; ++version)
        for (int kind : {2, 6}) {
            TMemoryStream stream;
            Put(stream, kind, version, 2);
            for (double time : {0.0, 1.0}) {
                // The layout grew with the versions: kind 6 has double times throughout, kind 2
                // from version 2 on; values became doubles in version 2, and the four bytes after
                // the tension came with version 1.
                if (version >= 2 || kind == 6)
                    Put(stream, time);
                else
                    Put(stream, float(time));
                if (version >= 2)
                    Put(stream, 0.5 + time / 4);
                else
                    Put(stream, float(0.5 + time / 4));
                Put(stream, -0.25f);
                if (version >= 1) Put(stream, uint8_t(esWave), uint8_t(3), uint8_t(9), int8_t(-1));
            }
            Put(stream, 1, -1, 1, 0, 1);
            if (kind == 2) Put(stream, 40000, -64, 32, 16);
            // A quarter of the 32-bit circle, read back below as a start phase of 0.25. Older
            // records have no such field and give 0.
            if (kind == 2 && version == 3) Put(stream, 0x40000000u);

            TMLFO lfo;
            TMMap map;
            lfo.Create();
            map.Create();
            // A plain map reads kind 3, so the kind must be set before loading or the record would
            // be refused.
            map.KindId = 6;
            TCustomMEnvelope& envelope = kind == 2 ? static_cast<TCustomMEnvelope&>(lfo) : map;
            Load(envelope, stream);
            ASSERT_EQ(envelope.Count(), 2);
            const TMEnvPoint& point = envelope.Points[1];
            EXPECT_EQ(point.Delta, 1);
            EXPECT_EQ(point.Value, 0.75f);
            EXPECT_EQ(point.Tension, -0.25f);
            EXPECT_EQ(point.Shape, version ? esWave : esSingleCurve);
            // Both kinds are given step mark 3, loop end 1 and attack end 1. The LFO keeps the
            // mark and the loop, the map drops them, and neither takes the attack end.
            EXPECT_EQ(point.StepMark, version && kind == 2 ? 3 : 0);
            EXPECT_EQ(point.Reserved, version ? 9 : 0);
            EXPECT_EQ(envelope.SettingsFlags, 1);
            EXPECT_EQ(envelope.LoopEnd, kind == 2 ? 1 : -1);
            EXPECT_EQ(envelope.AttackEnd, -1);
            if (kind == 2) {
                EXPECT_EQ(lfo.Speed, 40000);
                EXPECT_EQ(lfo.PulseWidth, 16);
                EXPECT_EQ(lfo.GetStartPhase(), version == 3 ? 0.25 : 0);
            }
        }
}

TEST(MEnvelopeStream, WrittenRecordsKeepTheirLayout) {
    const auto envelope = MakeEnvelope();
    TMemoryStream written, expected;
    envelope->StreamData(written, true);
    // Kind, version and number of points, then the points, then settings, enabled, attack end,
    // loop start, loop end and the four parameters. Saved curves depend on this order and these
    // widths.
    Put(expected, 1, 3, 3);
    Put(expected, 0.0, 1.0, 0.0f, uint8_t(0), uint8_t(0), uint8_t(0), int8_t(2));
    Put(expected, 0.5, 0.75, -0.5f, uint8_t(0), uint8_t(2), uint8_t(0), int8_t(-1));
    Put(expected, 1.5, 0.75, 1.0f, uint8_t(5), uint8_t(0), uint8_t(0), int8_t(1));
    Put(expected, 0, -1, 1, 1, 2, 128, 64, 0, 128);
    ASSERT_EQ(written.GetSize(), expected.GetSize());
    EXPECT_EQ(std::memcmp(written.Memory(), expected.Memory(), size_t(expected.GetSize())), 0);

    TMEnvelope copy;
    copy.Create();
    Load(copy, written);
    EXPECT_TRUE(Same(*envelope, copy));
    EXPECT_EQ(copy.Parameters[1], 64);
    copy.Parameters[1] = 5;
    // Without this flag the attack end and the parameters are read but not taken: the 5 stays, yet
    // Load still demands that the stream is used up.
    copy.Flags &= ~TCustomMEnvelope::efAttackEnd;
    Load(copy, written);
    EXPECT_EQ(copy.Parameters[1], 5);
    EXPECT_EQ(copy.AttackEnd, -1);
}

TEST(MEnvelopeStream, AnotherKindOrANewerVersionChangesNothing) {
    const auto envelope = MakeEnvelope(), before = MakeEnvelope();
    // Read is the number of bytes taken before refusing: a wrong kind stops after the first
    // integer, a version above 3 or below 0 after the second.
    const struct { int Kind, Version, Read; } cases[] = {{2, 3, 4}, {1, 4, 8}, {1, -1, 8}};
    for (const auto& c : cases) {
        TMemoryStream stream;
        Put(stream, c.Kind, c.Version, 1, 0).SetPosition(0);
        EXPECT_FALSE(envelope->StreamData(stream, false));
        EXPECT_EQ(stream.GetPosition(), c.Read);
        EXPECT_TRUE(Same(*envelope, *before));
    }
}

TEST(MEnvelopeStream, ValuesThatNoCurveCanHoldBecomeDefaults) {
    TMemoryStream stream;
    Put(stream, 1, 3, 3);
    // A time of NaN becomes 0, an infinite value 1, and a tension of 7 is limited to 1.
    Put(stream, double(NAN), double(INFINITY), 7.0f, uint8_t(0), uint8_t(0), uint8_t(0), int8_t(0));
    // A negative time becomes 0, since points may not run backwards, and a tension of NaN becomes
    // 0.
    Put(stream, -1.0, 0.5, float(NAN), uint8_t(1), uint8_t(0), uint8_t(0), int8_t(0));
    // The unknown shape also costs the point its tension: -0.5 reads as 0.
    Put(stream, 1.0, 1e300, -0.5f, uint8_t(255), uint8_t(0), uint8_t(0), int8_t(0));
    // With three points the highest index is 2, so 3, -7 and 1000000 all become -1, meaning no
    // marker.
    Put(stream, 0, -1, 3, -7, 1000000, 128, 128, 0, 128);
    TMEnvelope envelope;
    envelope.Create();
    Load(envelope, stream);
    const float expected[][3] = {{0, 1, 1}, {0, 0.5f, 0}, {1, 1, 0}};
    for (int i = 0; i < 3; ++i) {
        EXPECT_EQ(float(envelope.Points[i].Delta), expected[i][0]);
        EXPECT_EQ(envelope.Points[i].Value, expected[i][1]);
        EXPECT_EQ(envelope.Points[i].Tension, expected[i][2]);
    }
    EXPECT_EQ(envelope.AttackEnd, -1);
    EXPECT_EQ(envelope.LoopStart, -1);
    EXPECT_EQ(envelope.LoopEnd, -1);

    TMemoryStream empty;
    // A record without points leaves the map with two points instead of an empty list.
    Put(empty, 3, 3, 0, 0, -1, -1, -1, -1);
    TMMap map;
    map.Create();
    Load(map, empty);
    EXPECT_EQ(map.Count(), 2);
}

// A record cut off anywhere, or with changed bytes, raises or gives a curve that plays.
TEST(MEnvelopeStream, DamagedRecordsDoNoHarm) {
    const auto good = MakeEnvelope();
    TMemoryStream record;
    good->StreamData(record, true);
    const GuardedAllocations guard;
    for (int64_t size = 0; size < record.GetSize(); ++size) {
        const auto envelope = MakeEnvelope();
        // Makes the curve differ from the record (point 1 goes from 0.75 to 0.25), so a partly
        // applied load would show.
        envelope->InvertValues();
        const auto before = envelope->Points[1].Value;
        TMemoryStream cut;
        cut.WriteBuffer(record.Memory(), size_t(size));
        cut.SetPosition(0);
        // Tried for every length short of the whole, so the reader must finish reading before it
        // changes the curve.
        EXPECT_THROW(envelope->StreamData(cut, false), EStreamError);
        EXPECT_EQ(envelope->Points[1].Value, before);
    }
    std::mt19937 random(5);
    for (int round = 0; round < 1000; ++round) {
        TMemoryStream damaged;
        damaged.WriteBuffer(record.Memory(), size_t(record.GetSize()));
        for (int i = 0; i < 3; ++i) {
            const uint8_t values[] = {0, 1, 127, 128, 255, uint8_t(random())};
            // Starts behind kind and version, because damage there would mostly be refused at once
            // and test nothing further. The byte values favour the edges of signed and unsigned
            // ranges.
            damaged.Memory()[8 + random() % (damaged.GetSize() - 8)] = values[random() % 6];
        }
        damaged.SetPosition(0);
        TMEnvelope envelope;
        envelope.Create();
        // Raising and loading are both allowed; in either case the curve must then play with
        // finite values through growing steps, a release, rendering and decimation.
        try {
            envelope.StreamData(damaged, false);
        } catch (const EStreamError&) {
        }
        TMEnvPlayState state;
        envelope.StartPlay(state);
        for (int i = 0; i < 40; ++i) {
            envelope.Advance(state, 0.13 * i);
            ASSERT_TRUE(std::isfinite(state.Value));
            if (i == 30) envelope.Release(state);
        }
        std::vector<double> values(50);
        envelope.RenderDoubles(values.data(), 50, 0.07);
        for (double value : values) ASSERT_TRUE(std::isfinite(value));
        envelope.Decimate(0.01f);
    }
}

TEST(MEnvelopeStream, AFailedSaveOrLoadIsToldAndLosesNothing) {
    wchar_t folder[300];
    ASSERT_TRUE(GetTempPathW(300, folder));
    // GetTempPathW ends the folder with a backslash, so the name can follow directly.
    const String name = String(folder) + L"halvorin_envelope.znv";
    const auto envelope = MakeEnvelope(), copy = CreateEnvelope<TMEnvelope>();
    ASSERT_TRUE(envelope->StreamFile(name, true));
    EXPECT_TRUE(copy->StreamFile(name, false));
    EXPECT_TRUE(Same(*envelope, *copy));
    EXPECT_FALSE(envelope->StreamFile(String(folder) + L"no such folder\\a.znv", true));
    EXPECT_FALSE(copy->StreamFile(String(folder) + L"no such file.znv", false));

    TMemoryStream cut;
    cut.LoadFromFile(name);
    // One missing byte must make the load fail, and the copy must keep what the earlier load gave
    // it.
    cut.SetSize(cut.GetSize() - 1);
    cut.SaveToFile(name);
    EXPECT_FALSE(copy->StreamFile(name, false));
    EXPECT_TRUE(Same(*envelope, *copy));
    std::filesystem::remove(name);
}

TEST(MEnvelopeStream, TheHostsStreamCarriesRecordsOneAfterTheOther) {
    IStream* stream;
    // TRUE ties the memory to the stream, so the Release at the end frees both.
    ASSERT_EQ(CreateStreamOnHGlobal(nullptr, TRUE, &stream), S_OK);
    const auto first = MakeEnvelope(), second = MakeEnvelope(), copy = CreateEnvelope<TMEnvelope>();
    second->InvertValues();
    first->StreamIStream(stream, true);
    second->StreamIStream(stream, true);
    // There is one rewind for two loads: the first must stop exactly at the end of its record, or
    // the second would start in the wrong place.
    stream->Seek({}, STREAM_SEEK_SET, nullptr);
    EXPECT_TRUE(copy->StreamIStream(stream, false));
    EXPECT_TRUE(Same(*copy, *first));
    EXPECT_TRUE(copy->StreamIStream(stream, false));
    EXPECT_TRUE(Same(*copy, *second));
    stream->Release();
}
