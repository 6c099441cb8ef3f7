#pragma once
// A sample on its way into a WAV file in a format of the platform's codecs.
#include "sample/WAV.h"

// Make it from the sample to save, let the user choose a format, for which the frames needn't be there yet, compress,
// save. The compressed data stands beside the frames: positions count frames at the codec's rate from then on.
class TCompressedWAVSample : public TWAVSample {
public:
    TCompressedWAVSample() = default;
    explicit TCompressedWAVSample(const TWAVSample& source, bool copyData = true) : TWAVSample(source, copyData) {}

    // Shows the system's dialog; with SuggestPCM only formats that this sample can be converted to. False: cancelled.
    bool ChooseFormat(bool suggestPCM);
    void SetChosenFormat(const TWaveFormat& format);
    bool Compress();  // False without a format and when no codec does it

    TWaveFormat GetWaveFormat() const override;
    TWrittenRange PrepareToWrite(int first, int last) override;  // always everything; compresses when need be
    void WriteData(TStream& stream, int first, int last) override;

private:
    int CodedLength() const;
    void MovePositions(double factor, int length);
    void DropCompressed();

    TFrameBuffer Compressed;
    TWaveFormat Chosen;
    bool HasChosen = false;
};
