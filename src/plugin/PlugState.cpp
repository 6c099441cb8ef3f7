#include "plugin/PlugState.h"

#include <algorithm>
#include <cmath>

#include "plugin/ZP_VeskPlug.h"

// The latency came with version 15, the knobs with those that stand in their rows.
static constexpr int LatencyVersion = 15, NewestVersion = std::max(LatencyVersion, NewestKnob());
// The high word counts. Blocks of the first versions hold the plain number.
static constexpr uint32_t CurrentVersion = uint32_t(NewestVersion) << 16 | 3;

static int VersionOf(uint32_t stored) {
    const uint32_t version = stored >= 0x10000 ? stored >> 16 : stored;
    if (stored > CurrentVersion || version < 10 || version > uint32_t(NewestVersion))
        throw Exception(L"This project was saved by another version of the plug-in.");
    return int(version);
}

std::vector<uint8_t> CurveRecord(TMMap& curve) {
    TMemoryStream stream;
    curve.StreamData(stream, true);
    return stream.TakeContents();
}

void WritePlugState(TStream& stream, const TPlugState& state) {
    stream.WriteValue(CurrentVersion);
    stream.WriteValue(state.Params);
    stream.WriteValue(uint8_t(state.ByReference));
    WriteStreamString(stream, state.FileName);
    if (!state.ByReference) {
        stream.WriteValue(uint32_t(state.Impulse.size()));
        stream.WriteBuffer(state.Impulse.data(), state.Impulse.size());
    }
    const TSavedView& view = state.View;
    for (const double time : {view.SelStart, view.SelEnd, view.ViewStart, view.ViewEnd}) stream.WriteValue(time);
    stream.WriteValue(view.EnvDisplayLevel);
    for (const auto& curve : state.Curves) stream.WriteBuffer(curve.data(), curve.size());
    stream.WriteValue(state.Flags);
    stream.WriteValue(state.LatencyFrames);
    stream.WriteValue(state.Knobs);
}

static std::vector<uint8_t> ReadBytes(TStream& stream, int64_t count) {
    if (count < 0 || count > stream.Remaining()) throw EStreamError(L"Stream read error");
    std::vector<uint8_t> bytes(size_t(count), 0);
    stream.ReadBuffer(bytes.data(), bytes.size());
    return bytes;
}

// A curve's record says nothing about its length: read it into a curve of the same kind, then take the bytes.
static std::vector<uint8_t> ReadCurve(TStream& stream, int kind) {
    const auto map = CreateEnvelope<TMMap>();
    map->KindId = kind;
    const int64_t start = stream.GetPosition();
    if (!map->StreamData(stream, false)) return {};
    const int64_t end = stream.GetPosition();
    stream.SetPosition(start);
    return ReadBytes(stream, end - start);
}

static TSavedView ReadView(TStream& stream) {
    TSavedView view;
    for (double* time : {&view.SelStart, &view.SelEnd, &view.ViewStart, &view.ViewEnd}) {
        const double value = stream.ReadValue<double>();
        if (std::isfinite(value)) *time = value;
    }
    const float level = stream.ReadValue<float>();
    if (std::isfinite(level)) view.EnvDisplayLevel = level;
    return view;
}

static TPlugFlags ReadFlags(TStream& stream) {
    const auto bytes = stream.ReadValue<std::array<uint8_t, 4>>();
    return {bytes[0] != 0, bytes[1] != 0, bytes[2] != 0, bytes[3] != 0};
}

TPlugState ReadPlugState(TStream& stream) {
    TPlugState state;
    const int version = VersionOf(stream.ReadValue<uint32_t>());
    const auto readKnob = [&](TKnob knob) {
        const TKnobRow& row = RowOf(knob);
        return version >= row.Since ? std::clamp(stream.ReadValue<int32_t>(), row.Min, row.Max) : row.Default;
    };
    for (size_t i = 0; i < state.Params.size(); ++i) state.Params[i] = readKnob(TKnob(i));
    state.ByReference = stream.ReadValue<uint8_t>() != 0;
    state.FileName = ReadStreamString(stream);
    if (!state.ByReference) state.Impulse = ReadBytes(stream, stream.ReadValue<uint32_t>());  // may be over 2 GB
    state.View = ReadView(stream);
    for (size_t i = 0; i < state.Curves.size(); ++i) {
        state.Curves[i] = ReadCurve(stream, i < 3 ? ekVolumeMap : ekMap);
        if (state.Curves[i].empty()) {
            state.IsCutShort = true;
            return state;
        }
    }
    state.Flags = ReadFlags(stream);
    if (version >= LatencyVersion) state.LatencyFrames = stream.ReadValue<int32_t>();
    for (size_t i = 0; i < state.Knobs.size(); ++i) state.Knobs[i] = readKnob(StoredKnob(i));
    return state;
}
