#pragma once
// The reverb's knobs. A new one is a row here, and what it does: in TTestPlug::TurnParam for a parameter of the host,
// in TTestPlug::ImpulseKnobChanged for one that changes the impulse. Projects keep it without more.
#include <array>
#include <cmath>
#include <cstdint>

enum class TKnob { Dry, Wet, InputWidth, WetWidth, Tab, PreDelay, SelfConv, Stretch, EQMix, Count };
constexpr int NumKnobs = int(TKnob::Count);
constexpr int NumParams = 4;                     // the first knobs are the host's parameters
constexpr int NumStored = NumKnobs - NumParams;  // the others, as the project keeps them

enum class TKnobLook { None, Level, Width, Ratio };

struct TKnobRow {
    TKnob Knob;
    int Since;  // the first version of the project's block (PlugState.h) that holds it; a new knob takes a new version
    int Min, Max, Default;
    TKnobLook Look;
    int Left;  // in the window, at 96 pixels per inch
    const wchar_t* ControlName;
    const char* Name;            // as the host shows it, and the knob's hint
    const wchar_t *Text, *Mark;  // written below it
};

// clang-format off
constexpr TKnobRow KnobRows[] = {
    {TKnob::Dry,        10,     0, 1000, 1000, TKnobLook::Level,  15, L"DryWheel",         "^b^aDry level",               L"dry",       L"\uF048"},
    {TKnob::Wet,        10,     0, 1000,  500, TKnobLook::Level, 135, L"WetWheel",         "^b^aWet level",               L"wet",       L"\uF048"},
    {TKnob::InputWidth, 10, -1000, 1000,    0, TKnobLook::Width,  90, L"FWidthWheel",      "^b^aInput stereo separation", L"in",        L"\uF09F"},
    {TKnob::WetWidth,   10, -1000, 1000,    0, TKnobLook::Width, 189, L"CircleWheel",      "^b^aWet stereo separation",   L"wet",       L"\uF09F"},
    {TKnob::Tab,        10,     0,    1,    0, TKnobLook::None,    0, L"TabSel",           "",                            L"",          L""},
    {TKnob::PreDelay,   10,     0, 1000,    0, TKnobLook::Level, 255, L"DelWheel",         "Pre-delay time",              L"delay",     L"u \uF048"},
    {TKnob::SelfConv,   10,     0, 1000,    0, TKnobLook::Level, 313, L"SelfConvWheel",    "Self-convolution amount",     L"self-conv", L"\uF0BF"},
    {TKnob::Stretch,    10, -1000, 1000,    0, TKnobLook::Ratio, 371, L"ResampleMulWheel", "Stretching (resampling) ratio", L"stretch",   L"\uF0C8"},
    {TKnob::EQMix,      11,     0, 1000, 1000, TKnobLook::Level, 429, L"EQMixWheel",       "Equalizer mix",               L"eq",        L"\uF0B4"},
};
// clang-format on
static_assert([] {
    for (int i = 0; i < NumKnobs; ++i)
        if (KnobRows[i].Knob != TKnob(i)) return false;
    return std::size(KnobRows) == size_t(NumKnobs);
}());

struct TKnobSetting {
    TKnob Knob;
    int Value;
};

constexpr const TKnobRow& RowOf(TKnob knob) {
    return KnobRows[int(knob)];
}

constexpr int NewestKnob() {  // the version it came with
    int version = 0;
    for (const TKnobRow& row : KnobRows) version = row.Since > version ? row.Since : version;
    return version;
}

constexpr TKnob StoredKnob(size_t index) {
    return TKnob(NumParams + index);
}
constexpr std::array<int32_t, NumStored> StoredDefaults() {
    std::array<int32_t, NumStored> values{};
    for (size_t i = 0; i < values.size(); ++i) values[i] = RowOf(StoredKnob(i)).Default;
    return values;
}

inline float WetLevel(int value) {  // the gain that the knob stands for
    return float((std::pow(1001, value * 0.001) - 1) / 1000);
}
