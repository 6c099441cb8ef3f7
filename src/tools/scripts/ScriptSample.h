#pragma once
// What scripts see of the editor: TSample, TRegion and TEditor, thin wrappers whose ranges may reach anywhere.
//
// A script works on a copy of the editor's sample (ScriptTool.h), and may make samples of its own. Each region has one
// TRegion, which follows it through the list. After every call that may change the list, those of regions that are gone
// are freed, and a script that still has one gets an error.
#include <memory>
#include <vector>

#include "formats/LoadResult.h"
#include "tools/scripts/ScriptRun.h"

namespace scripting {

class TSample;

class TRegion : public TScriptObject {
public:
    TRegion();  // by the script: bound to none, only values
    TRegion(TSample& owner, int index) : Owner(&owner) { Bind(index); }

    ~TRegion() override;

    void Bind(int index);  // takes over the region's values
    int Index = -1;        // in the sample's list

    void Copy(TRegion* source);
    int GetSampleStart() const { return Data.SampleStart; }
    void SetSampleStart(int value);
    int GetSampleEnd() const { return Data.SampleEnd; }
    void SetSampleEnd(int value);  // MarkerEnd: a marker
    std::string GetName() const { return Data.Name; }
    void SetName(const std::string& value);
    std::string GetInfo() const { return Data.Info; }
    void SetInfo(const std::string& value);
    float GetTime() const { return float(Data.Time); }
    void SetTime(float value);
    int GetKeyNum() const { return Data.KeyNum; }
    void SetKeyNum(int value);

private:
    void Store();
    int Limited(int position) const;

    TWAVRegion Data;  // as the script has set it: for a while a region may end before it starts
    TSample* const Owner = nullptr;
    int Length = INT32_MAX;  // without a sample: that of the one where its values came from
};

class TSample : public TScriptObject {
public:
    TSample();  // empty, mono, with the rate of the editor's sample
    explicit TSample(TWAVSample& sample);
    ~TSample() override;

    void Assign(TSample* source);
    void SetSampleAt(int position, int channel, float value) {
        if (position < 0 || position >= Sample->Length || !IsReady()) return;
        CheckValue(value);
        Written = true;
        const size_t at = IndexOf(position, channel);
        if (Sample->Format == sfInt16)
            Sample->Int16Ptr()[at] = ToInt16(value);
        else
            Sample->FloatPtr()[at] = value;
    }
    float GetSampleAt(int position, int channel) {
        if (!Sample->Length || !IsReady()) return 0;
        const size_t at = IndexOf(std::clamp(position, 0, Sample->Length - 1), channel);
        return Sample->Format == sfInt16 ? float(Sample->Int16Ptr()[at]) / 32768 : Sample->FloatPtr()[at];
    }

    // Ranges of frames, both ends included
    void CenterFromTo(int x1, int x2);
    float NormalizeFromTo(int x1, int x2, float volume, bool onlyIfAbove);  // the level that it had
    void AmpFromTo(int x1, int x2, float volume);
    void ReverseFromTo(int x1, int x2);
    void ReversePolarityFromTo(int x1, int x2);
    void SwapChannelsFromTo(int x1, int x2);
    void InsertSilence(int x1, int x2);
    void SilenceFromTo(int x1, int x2);
    void NoiseFromTo(int x1, int x2, int mode, float volume);
    void SineFromTo(int x1, int x2, double frequency, double phase, float volume);
    void PasteFromTo(TSample* source, int& x1, int& x2, int mode);  // x2: where it ends
    void DeleteFromTo(int x1, int x2, bool copy);
    void TrimFromTo(int x1, int x2);

    void LoadFromClipboard();
    void LoadFromFile(const std::string& fileName);
    void LoadFromFile_Ask();
    double MsToSamples(double time) const { return Sample->MsToFrames(time); }
    double SamplesToMS(double time) const { return Sample->FramesToMs(time); }
    void NormalizeFormat(TSample* source, int mode);

    int GetLength() const { return Sample->Length; }
    void SetLength(int value);
    int GetNumChans() const { return Sample->Channels; }
    void SetNumChans(int value);
    int GetSamplerate() const;
    void SetSamplerate(int value);

    int GetRegionCount() const { return int(Regions.size()); }
    TRegion* GetRegion(int index) const;  // null when there is none
    int AddRegion(const std::string& name, int start, int end);
    void DeleteRegion(int index);

private:
    enum TFormatParts { NF_NumChans = 1, NF_Format = 2, NF_SmpRate = 4, NF_All = 7 };
    friend void RegisterSampleClasses(TScriptManager& manager);
    friend class TRegion;

    static void CheckValue(double value) {
        if (!std::isfinite(value)) throw Exception(L"A sample can't hold this value: it is no number, or infinite");
    }

    size_t IndexOf(int position, int channel) const {
        const int channels = Sample->Channels;
        return size_t(position) * size_t(channels) + size_t(channel >= 0 && channel < channels ? channel : 0);
    }
    static int16_t ToInt16(float value);
    bool IsReady() { return Sample->IsInMemory() || Sample->EnsureInMemory(); }

    // Runs a change of the sample, then brings the regions up to date.
    template <class Change>
    void Edit(const Change& change);
    template <class Change>
    void EditRange(int x1, int x2, const Change& change);
    template <class Change>
    void ProcessRange(int x1, int x2, const Change& change);  // one that leaves length and regions alone
    void Settle();
    void SyncRegions();
    void SortRegions();
    void Load(TLoadResult result, TWAVSample&& loaded, const String& what);

    std::unique_ptr<TWAVSample> Own;
    TWAVSample* const Sample;
    std::vector<std::unique_ptr<TRegion>> Regions;
    bool Written = false;   // by SetSampleAt, which is too quick to tell the sample each time
    bool IsSorted = false;  // the list of regions; AddRegion needn't look at all of them then
};

class TEditor : public TScriptObject {
public:
    TEditor(TMEnvEditor& frame, TWAVSample& sample) : Frame(frame), Sample(sample) {}
    TSample* GetSample() { return &Sample; }
    bool GetSelectionS(int& x1, int& x2);         // frames; without a selection the whole sample
    bool GetSelectionMS(double& x1, double& x2);  // in the editor's unit of time

    std::vector<TRegion*> LooseRegions;  // made by the script, which may forget them

    ~TEditor() override;

private:
    TMEnvEditor& Frame;
    TSample Sample;
};

void RegisterSampleClasses(TScriptManager& manager);

}  // namespace scripting
