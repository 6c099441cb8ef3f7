#pragma once
// The state of a plug-in in a host as data that can be read and changed: for tests and benchmarks.
#include "plugin/PlugState.h"
#include "support/PlugHost.h"

inline TPlugState StateOf(TPlugHost& host) {
    TMemoryStream stream(host.SaveState());
    return ReadPlugState(stream);
}

inline void SetState(TPlugHost& host, const TPlugState& state) {
    TMemoryStream stream;
    WritePlugState(stream, state);
    host.LoadState(stream.Contents());
}

// With an equaliser curve through the values, at equal distances.
inline TPlugState WithEQ(TPlugState state, std::initializer_list<float> values) {
    const auto curve = CreateEnvelope<TMMap>();
    curve->ClearPoints();
    for (const float value : values) curve->AddPoint(curve->Count() ? 1.0 / double(values.size() - 1) : 0, value, 0);
    curve->Prepare();
    TMemoryStream record;
    curve->StreamData(record, true);
    state.Curves[3].assign(record.Contents().begin(), record.Contents().end());
    return state;
}
