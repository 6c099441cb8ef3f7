#include "sample/EditVol.h"

#include <algorithm>

#include "core/AllTools.h"

void TEditVol::CreateMaps(double length) {
    if (HasMaps()) return;
    for (int i = 0; i < NumMaps; ++i) {
        auto map = CreateEnvelope<TVolMap>();
        map->KindId = ekVolumeMap;
        map->SetBipolar(i == 0 || i == 2);
        Maps.push_back(std::move(map));
    }
    ResetMaps(length, 15);
}

void TEditVol::ResetMaps(double length, int mask) {
    for (size_t i = 0; i < Maps.size(); ++i)
        if (mask >> i & 1) {
            Maps[i]->FixedLength = length;
            Maps[i]->Clear();
            Maps[i]->Prepare();
        }
}

int TEditVol::NeutralState(int mask) const {
    int state = 2;
    for (size_t i = 0; i < Maps.size(); ++i) {
        if (!(mask >> i & 1)) continue;
        if (!Maps[i]->IsDefault()) return 0;
        if (Maps[i]->Points.size() != 2) state = 1;
    }
    return state;
}

void TEditVol::Assign(const TEditVol& other) {
    if (!other.HasMaps()) return FreeMaps();
    CreateMaps(other.Maps[0]->FixedLength);
    for (size_t i = 0; i < Maps.size(); ++i) {
        Maps[i]->FixedLength = other.Maps[i]->FixedLength;
        Maps[i]->Assign(*other.Maps[i]);
    }
}

void TEditVol::SetPoints(TEditVolStates& states) const {
    for (size_t i = 0; i < states.size(); ++i) Maps[i]->StartScan(states[i]);
}

TStereoMatrix TEditVol::Advance(TEditVolStates& states, double step) const {
    for (size_t i = 0; i < states.size(); ++i) Maps[i]->AdvanceScan(states[i], step);
    TStereoMatrix gains;
    gains.SetPanSeparation(float(2 * states[0].Value), float(2 * states[1].Value), float(2 * states[2].Value), false);
    return gains;
}

void TEditVol::ApplyToSample(TWAVSample& sample, int first, int spanFrames) const {
    if (NeutralState(7) > 0 || sample.IsEmpty()) return;
    ThreadProgress().Caption = L"Processing amp envelopes...";
    TEditVolStates states;
    SetPoints(states);
    if (!sample.EnsureInMemory()) return;
    sample.ConvertFormat(Maps[0]->IsDefault() ? sample.Channels : 2, sfFloat32);
    const double step = Maps[0]->FixedLength / spanFrames;
    if (first > 0) Advance(states, first * step);
    for (int i = 0; i < sample.Length; ++i) {
        const TStereoMatrix gains = Advance(states, step);
        float* frame = sample.FloatPtr(i);
        if (sample.Channels == 2)
            MatrixStereo(frame, frame, 1, gains);
        else
            *frame *= gains.LL;
        if (i % 65536 == 0) ReportProgress(nullptr, i, sample.Length - 1);
    }
    sample.Changed(false);
    ThreadProgress().Caption.clear();
}
