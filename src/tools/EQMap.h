#pragma once
// The curve that the equaliser tools draw: values over frequencies.
//
// While a dialog edits it, its times are positions 0..1 on the dialog's frequency axis. In files, and between dialogs,
// they are frequencies in Hz, so that a curve suits every sample rate and every bend of the axis.
#include "dsp/DSP_MEnvelopeKinds.h"
#include "dsp/SoundProcs_Values.h"

class TMEQMap : public TMMap {
public:
    TMEQMap();

    double SampleRate = 0;  // position 1 is half of it; 0: the times are frequencies, and stay so
    TValueMapping Mapping;  // the axis
    // Moves the points to an axis for that rate, bent from 0 (even) to 1 (like notes). They keep their frequencies;
    // those beyond the axis go.
    void ShowOnAxis(double sampleRate, double bend);
    void ToFrequencies();
    void ToPositions(bool trim);
    void Detach();  // from its axis: frequencies, until the next dialog

    double PositionOf(double frequency) const { return Mapping.FromValue(frequency); }
    double FrequencyAt(double position) const { return Mapping.ToValue(position); }

    double DefaultValue() const override { return 0.5; }
    void Assign(const TCustomMEnvelope& source) override;  // keeps this curve's axis

protected:
    std::unique_ptr<TCustomMEnvelope> NewInstance() const override;
    void PointsToWrite(TMEnvPoints& points) const override;
    void PointsRead() override;

private:
    template <class Convert>
    static void ConvertTimes(TMEnvPoints& points, Convert&& convert);
    void Trim();
};
