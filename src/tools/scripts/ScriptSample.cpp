#include "tools/scripts/ScriptSample.h"

#include <algorithm>
#include <numeric>

#include "core/AllTools.h"
#include "editor/EditorFiles.h"
#include "formats/SmpLoader.h"
#include "formats/WAVFiles.h"
#include "ui/forms/FavOpenDialog.h"
#include "vcl/Building.h"

namespace scripting {

// ---- TRegion

TRegion::TRegion() {
    if (CurrentScriptEditor) CurrentScriptEditor->LooseRegions.push_back(this);
}

TRegion::~TRegion() {
    if (CurrentScriptEditor && !Owner) std::erase(CurrentScriptEditor->LooseRegions, this);
}

void TRegion::Bind(int index) {
    Index = index;
    Data = *Owner->Sample->GetRegion(index);
}

// Turns the ends of a region to the frames that lie in the sample between them, in their order.
static void FitIntoSample(TWAVRegion& region, const TWAVSample& sample) {
    const int last = sample.Length - 1;
    region.SampleStart = std::min(region.SampleStart, last);
    if (region.IsMarker()) return;
    region.SampleEnd = std::min(region.SampleEnd, last);
    if (region.SampleEnd < region.SampleStart) std::swap(region.SampleStart, region.SampleEnd);
}

void TRegion::Store() {
    if (Index < 0) return;
    TWAVRegion& region = *Owner->Sample->GetRegion(Index);
    const uint8_t kind = region.Kind;
    const int start = region.SampleStart;
    region = Data;
    region.Kind = kind;
    FitIntoSample(region, *Owner->Sample);
    if (region.SampleStart == start) return;
    const TWAVRegions& list = Owner->Sample->Regions;
    const auto first = list.begin() + std::max(Index - 1, 0),
               end = list.begin() + std::min<ptrdiff_t>(Index + 2, std::ssize(list));
    if (!std::ranges::is_sorted(first, end, {}, &TWAVRegion::SampleStart)) Owner->IsSorted = false;
}

void TRegion::Copy(TRegion* source) {
    if (!source) return;
    const uint8_t kind = Data.Kind;
    Data = source->Data;
    Data.Kind = kind;
    if (!Owner) Length = source->Owner ? source->Owner->GetLength() : source->Length;
    Store();
}

int TRegion::Limited(int position) const {
    const int length = Owner ? Owner->GetLength() : Length;
    return std::clamp(position, 0, std::max(length, 0));
}

void TRegion::SetSampleStart(int value) {
    Data.SampleStart = Limited(value);
    Store();
}
void TRegion::SetSampleEnd(int value) {
    Data.SampleEnd = value == MarkerEnd ? value : Limited(value);
    Store();
}
void TRegion::SetName(const std::string& value) {
    Data.Name = value;
    Store();
}
void TRegion::SetInfo(const std::string& value) {
    Data.Info = value;
    Store();
}
void TRegion::SetTime(float value) {
    Data.Time = value;
    Store();
}
void TRegion::SetKeyNum(int value) {
    Data.KeyNum = std::max(value, -1);
    Store();
}

// ---- TSample

static std::vector<const TWAVSample*> Made;  // by the script
constexpr int64_t MostBytes = int64_t(4) << 30;

TSample::TSample() : Own(std::make_unique<TWAVSample>()), Sample(Own.get()) {
    Sample->SetFormat(1, sfFloat32);
    if (CurrentScriptEditor) Sample->SetSampleRate(std::round(CurrentScriptEditor->GetSample()->Sample->SampleRate), 0);
    Made.push_back(Sample);
    if (CurrentScriptManager) CurrentScriptManager->TrackObject(this);
}
TSample::TSample(TWAVSample& sample) : Sample(&sample) {
    SyncRegions();
}
TSample::~TSample() {
    std::erase(Made, Own.get());
}

int16_t TSample::ToInt16(float value) {
    return int16_t(std::clamp(std::nearbyint(value * 32768), -32768.0f, 32767.0f));
}

// What was derived from the frames is dropped before anybody asks for it.
void TSample::Settle() {
    if (std::exchange(Written, false)) Sample->Changed(false);
}

template <class Change>
void TSample::Edit(const Change& change) {
    Settle();
    SortRegions();  // as the change may do
    try {
        change();
    } catch (...) {
        SyncRegions();
        throw;
    }
    SyncRegions();
    const auto add = [](int64_t sum, const TWAVSample* sample) { return sum + sample->DataSize(); };
    if (std::accumulate(Made.begin(), Made.end(), int64_t(0), add) <= MostBytes) return;
    if (Own) Own->SetLength(0);  // or a script that goes on all the same would soon have everything
    throw Exception(L"The samples that the script has made need too much memory");
}
template <class Change>
void TSample::ProcessRange(int x1, int x2, const Change& change) {
    const int last = Sample->Length - 1;
    if (last < 0) return;
    Settle();
    const int from = std::clamp(x1, 0, last);
    change(from, std::clamp(x2, from, last));
}
template <class Change>
void TSample::EditRange(int x1, int x2, const Change& change) {
    ProcessRange(x1, x2, [&](int first, int last) { Edit([&] { change(first, last); }); });
}

void TSample::Assign(TSample* source) {
    if (!source || source == this) return;
    source->Settle();
    Edit([&] {
        Sample->Assign(*source->Sample, spAll);
        if (Sample->Length != source->Sample->Length) throw EOutOfMemory();
    });
}

// ---- Ranges

void TSample::CenterFromTo(int x1, int x2) {
    ProcessRange(x1, x2, [&](int first, int last) { Sample->RemoveDCOffset(first, last); });
}
float TSample::NormalizeFromTo(int x1, int x2, float volume, bool onlyIfAbove) {
    float level = 0;
    CheckValue(volume);
    ProcessRange(
        x1, x2, [&](int first, int last) { level = Sample->Normalize(first, last, volume, onlyIfAbove, false, true); });
    return level;
}
void TSample::AmpFromTo(int x1, int x2, float volume) {
    CheckValue(volume);
    ProcessRange(x1, x2, [&](int first, int last) { Sample->Amplify(first, last, volume); });
}
void TSample::ReverseFromTo(int x1, int x2) {
    EditRange(x1, x2, [&](int first, int last) { Sample->Reverse(first, last); });
}
void TSample::ReversePolarityFromTo(int x1, int x2) {
    ProcessRange(x1, x2, [&](int first, int last) { Sample->Invert(first, last); });
}
void TSample::SwapChannelsFromTo(int x1, int x2) {
    ProcessRange(x1, x2, [&](int first, int last) { Sample->SwapChannels(first, last); });
}
void TSample::InsertSilence(int x1, int x2) {
    EditRange(x1, x2, [&](int first, int last) { Sample->InsertSilence(first, last); });
}
void TSample::SilenceFromTo(int x1, int x2) {
    ProcessRange(x1, x2, [&](int first, int last) { Sample->ClearRange(first, last); });
}
void TSample::NoiseFromTo(int x1, int x2, int mode, float volume) {
    CheckValue(volume);
    ProcessRange(x1, x2, [&](int first, int last) {
        Sample->GenerateNoise(first, last, mode != 0, volume, TWAVSample::AnySeed);
    });
}
void TSample::SineFromTo(int x1, int x2, double frequency, double phase, float volume) {
    if (x2 < x1) return;
    for (const double value : {frequency, phase, double(volume)}) CheckValue(value);
    ProcessRange(x1, x2, [&](int first, int last) { Sample->GenerateTone(first, last, frequency, phase, volume); });
}
void TSample::DeleteFromTo(int x1, int x2, bool copy) {
    EditRange(x1, x2, [&](int first, int last) {
        if (copy) CopyToClipboard(*Sample, first, last);
        Sample->DeleteFrames(first, last);
    });
}
void TSample::TrimFromTo(int x1, int x2) {
    EditRange(x1, x2, [&](int first, int last) { Sample->Crop(first, last); });
}

// Pasting brings both samples to the same format: the source stays as it was.
void TSample::PasteFromTo(TSample* source, int& x1, int& x2, int mode) {
    if (!source) return;
    source->Settle();
    Edit([&] {
        TWAVSample copy(*source->Sample, true);
        Sample->PasteSample(copy, x1, x2, TPasteMode(std::clamp(mode, 0, 2)));
    });
}

// ---- From elsewhere

// The old sound stays when there is no new one.
void TSample::Load(TLoadResult result, TWAVSample&& loaded, const String& what) {
    if (result == lrNoMemory) throw EOutOfMemory();
    if (result != lrOk) throw Exception(LoadFailure(result, what + L" can't be loaded."));
    if (!loaded.EnsureInMemory()) throw EOutOfMemory();
    Edit([&] { Sample->Assign(std::move(loaded), spReplacement); });
}
void TSample::LoadFromClipboard() {
    if (!ClipboardHasAudio()) return;
    TWAVSample loaded;
    const TLoadResult result = PasteWAVFromClipboard(loaded);
    Load(result, std::move(loaded), L"The sound on the clipboard");
}
void TSample::LoadFromFile(const std::string& fileName) {
    const String name = Utf8ToString(fileName);
    if (!FileExists(name)) return;
    TWAVSample loaded;
    const TLoadResult result = LoadSampleFile(loaded, name);
    Load(result, std::move(loaded), L"\"" + name + L"\"");
}

void TSample::LoadFromFile_Ask() {
    const TOwned<TFavOpenDialog> dialog(Create<TFavOpenDialog>(nullptr));
    OfferSampleFiles(*dialog);
    const bool chosen = dialog->Execute();
    CheckEditor();
    if (chosen) LoadFromFile(StringToUtf8(dialog->FileName));
}

// ---- Format

void TSample::NormalizeFormat(TSample* source, int mode) {
    if (!source || source == this) return;
    source->Edit([&] { Edit([&] { Sample->MatchFormat(*source->Sample, mode & NF_All); }); });
}
void TSample::SetLength(int value) {
    Edit([&] { Sample->SetLength(std::max(value, 0)); });
}
void TSample::SetNumChans(int value) {
    Edit([&] { Sample->ConvertFormat(std::clamp(value, 1, 2), Sample->Format); });
}
int TSample::GetSamplerate() const {
    return int(std::lround(Sample->SampleRate));
}
void TSample::SetSamplerate(int value) {
    constexpr int quality = 9;
    const int rate = std::clamp(value, MinSampleRate, 999999);
    ThreadProgress().Caption = L"Resampling to " + IntToStr(rate) + L"Hz";
    Edit([&] { Sample->SetSampleRate(rate, quality); });
}

// ---- Regions

void TSample::SyncRegions() {
    std::vector<std::unique_ptr<TRegion>> now(size_t(Sample->RegionCount()));
    for (std::unique_ptr<TRegion>& region : Regions)
        if (size_t(region->Index) < now.size()) now[size_t(region->Index)] = std::move(region);
    for (size_t i = 0; i < now.size(); i++) {
        if (now[i])
            now[i]->Bind(int(i));
        else
            now[i] = std::make_unique<TRegion>(*this, int(i));
    }
    Regions = std::move(now);
    IsSorted = false;
}

TRegion* TSample::GetRegion(int index) const {
    return index >= 0 && index < GetRegionCount() ? Regions[size_t(index)].get() : nullptr;
}

// The script may have put them out of order.
void TSample::SortRegions() {
    if (std::exchange(IsSorted, true)) return;
    std::ranges::stable_sort(Regions, {}, [&](const auto& r) { return Sample->GetRegion(r->Index)->SampleStart; });
    Sample->SortRegions();
    for (int i = 0; i < GetRegionCount(); i++) Regions[size_t(i)]->Index = i;
}

int TSample::AddRegion(const std::string& name, int start, int end) {
    if (Sample->IsEmpty()) return -1;
    SortRegions();
    TWAVRegion region = {.SampleStart = std::max(start, 0), .SampleEnd = std::max(end, 0), .Name = name};
    FitIntoSample(region, *Sample);
    TWAVRegions& list = Sample->Regions;
    const auto place = std::ranges::upper_bound(list, region.SampleStart, {}, &TWAVRegion::SampleStart);
    const int index = int(place - list.begin());
    list.insert(place, std::move(region));
    Regions.insert(Regions.begin() + index, std::make_unique<TRegion>(*this, index));
    for (int i = index + 1; i < GetRegionCount(); i++) Regions[size_t(i)]->Index = i;
    return index;
}

void TSample::DeleteRegion(int index) {
    if (!GetRegion(index)) return;
    Sample->DeleteRegion(index);
    Regions.erase(Regions.begin() + index);
    for (int i = index; i < GetRegionCount(); i++) Regions[size_t(i)]->Index = i;
}

// ---- TEditor

TEditor::~TEditor() {
    while (!LooseRegions.empty()) {
        TRegion* const region = LooseRegions.back();
        LooseRegions.pop_back();
        delete region;
    }
}

bool TEditor::GetSelectionS(int& x1, int& x2) {
    const int last = std::max(Sample.GetLength() - 1, 0);
    const bool selected = Frame.GetSelectionFrames(x1, x2);
    x1 = selected ? std::min(x1, last) : 0;
    x2 = selected ? std::min(x2, last) : last;
    return selected;
}

bool TEditor::GetSelectionMS(double& x1, double& x2) {
    const bool selected = Frame.HasSelection();
    x1 = selected ? Frame.SelStart : 0;
    x2 = selected ? Frame.SelEnd : 0;
    return selected;
}

// ---- What scripts know

void RegisterSampleClasses(TScriptManager& manager) {
    using script::Construct, script::Destroy, script::Native;
    TScriptCompiler& compiler = manager.Compiler;
    int type = 0;
    const auto add = [&](const char* name) {
        type = compiler.RegisterClassType(0, name);
        manager.AddName(name, type);
    };
    const auto method = [&](const char* header, const script::NativeRoutine& routine) {
        compiler.RegisterHeader(type, header, routine);
    };
    const auto property = [&](const char* name, const script::NativeRoutine& get,
                              const script::NativeRoutine& set = {}) {
        compiler.RegisterProperty(type, name, get, set);
    };

    compiler.RegisterConstant(0, "NF_NumChans", TSample::NF_NumChans);
    compiler.RegisterConstant(0, "NF_Format", TSample::NF_Format);
    compiler.RegisterConstant(0, "NF_SmpRate", TSample::NF_SmpRate);
    compiler.RegisterConstant(0, "NF_All", TSample::NF_All);

    add("TRegion");
    method("constructor Create;", Native<&Construct<TRegion>>());
    method("procedure Free;", Native<&Destroy<TRegion>>());
    method("procedure Copy(Source: TRegion);", Native<&TRegion::Copy>());
    property("SampleStart: integer", Native<&TRegion::GetSampleStart>(), Native<&TRegion::SetSampleStart>());
    property("SampleEnd: integer", Native<&TRegion::GetSampleEnd>(), Native<&TRegion::SetSampleEnd>());
    property("Name: string", Native<&TRegion::GetName>(), Native<&TRegion::SetName>());
    property("Info: string", Native<&TRegion::GetInfo>(), Native<&TRegion::SetInfo>());
    property("Time: single", Native<&TRegion::GetTime>(), Native<&TRegion::SetTime>());
    property("KeyNum: integer", Native<&TRegion::GetKeyNum>(), Native<&TRegion::SetKeyNum>());

    add("TSample");
    method("constructor Create;", Native<&Construct<TSample>>());
    method("procedure Free;", Native<&Destroy<TSample>>());
    method("procedure Assign(Source: TSample);", Native<&TSample::Assign>());
    method("procedure SetSampleAt(Position, Channel: integer; Value: single);", Native<&TSample::SetSampleAt>());
    method("function GetSampleAt(Position, Channel: integer): single;", Native<&TSample::GetSampleAt>());
    method("procedure CenterFromTo(x1, x2: integer);", Native<&TSample::CenterFromTo>());
    method("function NormalizeFromTo(x1, x2: integer; Vol: single; OnlyIfAbove: boolean = FALSE): single;",
           Native<&TSample::NormalizeFromTo>());
    method("procedure AmpFromTo(x1, x2: integer; Vol: single);", Native<&TSample::AmpFromTo>());
    method("procedure ReverseFromTo(x1, x2: integer);", Native<&TSample::ReverseFromTo>());
    method("procedure ReversePolarityFromTo(x1, x2: integer);", Native<&TSample::ReversePolarityFromTo>());
    method("procedure SwapChannelsFromTo(x1, x2: integer);", Native<&TSample::SwapChannelsFromTo>());
    method("procedure InsertSilence(x1, x2: integer);", Native<&TSample::InsertSilence>());
    method("procedure SilenceFromTo(x1, x2: integer);", Native<&TSample::SilenceFromTo>());
    method("procedure NoiseFromTo(x1, x2: integer; Mode: integer = 1; Vol: single = 1);",
           Native<&TSample::NoiseFromTo>());
    method("procedure SineFromTo(x1, x2: integer; Freq, Phase: double; Vol: single = 1);",
           Native<&TSample::SineFromTo>());
    method("procedure PasteFromTo(WAVSample: TSample; var x1, x2: integer; Mode: integer = 0);",
           Native<&TSample::PasteFromTo>());
    method("procedure LoadFromClipboard;", Native<&TSample::LoadFromClipboard>());
    method("procedure DeleteFromTo(x1, x2: integer; Copy: boolean = FALSE);", Native<&TSample::DeleteFromTo>());
    method("procedure TrimFromTo(x1, x2: integer);", Native<&TSample::TrimFromTo>());
    method("function MsToSamples(Time: double): double;", Native<&TSample::MsToSamples>());
    method("function SamplesToMS(Time: double): double;", Native<&TSample::SamplesToMS>());
    method("procedure LoadFromFile(const Filename: AnsiString);", Native<&TSample::LoadFromFile>());
    method("procedure LoadFromFile_Ask;", Native<&TSample::LoadFromFile_Ask>());
    method("procedure SetSamplerate(NewValue: integer);", Native<&TSample::SetSamplerate>());
    method("procedure NormalizeFormat(Source: TSample; Mode: integer = 7);", Native<&TSample::NormalizeFormat>());
    method("function GetRegion(Index: integer): TRegion;", Native<&TSample::GetRegion>());
    method("function AddRegion(const SetName: AnsiString; SampleStart: integer; SampleEnd: integer = MaxInt): integer;",
           Native<&TSample::AddRegion>());
    method("procedure DeleteRegion(Index: integer);", Native<&TSample::DeleteRegion>());
    property("Length: integer", Native<&TSample::GetLength>(), Native<&TSample::SetLength>());
    property("NumChans: integer", Native<&TSample::GetNumChans>(), Native<&TSample::SetNumChans>());
    property("Samplerate: integer", Native<&TSample::GetSamplerate>(), Native<&TSample::SetSamplerate>());
    property("RegionCount: integer", Native<&TSample::GetRegionCount>());

    add("TEditor");
    method("function GetSelectionS(var x1, x2: integer): boolean;", Native<&TEditor::GetSelectionS>());
    method("function GetSelectionMS(var x1, x2: double): boolean;", Native<&TEditor::GetSelectionMS>());
    property("Sample: TSample", Native<&TEditor::GetSample>());
}

}  // namespace scripting
