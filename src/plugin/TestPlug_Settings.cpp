// What belongs to an impulse beside its sound: the settings that it was made for, and its levels.
//
// A recording with its click, or an equaliser turned into an impulse, would be far too soft or loud at the knobs of
// another one, and so would a preset's. So the undo steps of those hold the settings, and undo and redo exchange them
// with the sound. And no level is heard before the impulse that it was set for.
#include <algorithm>
#include <array>
#include <cmath>
#include <mutex>
#include <optional>
#include <utility>

#include "plugin/TestPlug.h"

constexpr size_t NormalizeButton = NumKnobs, NumSettings = NumKnobs + 1;

struct TOwnerSettings {
    std::array<std::optional<int>, NumSettings> Values;  // by TKnob; what isn't there stays as it is
    std::vector<uint8_t> Equaliser;                      // its curve; empty: the same
    uint32_t Turn = 0;                                   // what the host has automated since stays, too
};

int TTestPlug::SettingValue(size_t setting) const {
    if (setting == NormalizeButton) return Window->IsDown(TPlugButton::Normalize);
    return setting < NumParams ? Params[setting] : Window->KnobValue(TKnob(setting));
}

bool TTestPlug::IsAutomatedSince(size_t setting, uint32_t turn) const {
    return setting < NumParams && AutomatedTurn[setting] >= turn;
}

std::shared_ptr<const TOwnerSettings> TTestPlug::GetSettings() {
    auto settings = std::make_shared<TOwnerSettings>();
    for (size_t i = 0; i < NumSettings; ++i)
        if (i != size_t(TKnob::Tab)) settings->Values[i] = SettingValue(i);
    settings->Equaliser = CurveRecord(EQMap);
    settings->Turn = ++SettingsTurn;
    return settings;
}

void TTestPlug::SetSettings(const TOwnerSettings& settings) {
    BeginLevels();
    ImpulseWanted = true;
    const TFlagScope settingUp(SettingUp);
    for (size_t i = 0; i < NumSettings; ++i) {
        const std::optional<int>& value = settings.Values[i];
        if (!value || *value == SettingValue(i) || IsAutomatedSince(i, settings.Turn)) continue;
        if (i == NormalizeButton) {
            Window->SetDown(TPlugButton::Normalize, *value, true);
        } else {
            Window->SetKnob(TKnob(i), *value, false);
            KnobMoved(TKnob(i));
        }
    }
    if (settings.Equaliser.empty() || settings.Equaliser == CurveRecord(EQMap)) return;
    TMemoryStream curve(settings.Equaliser);
    EQMap.StreamData(curve, false);
    Window->EqualizerReplaced();
}

// The same for a state that waits.
void TTestPlug::PutSettings(TPlugState& state, const TOwnerSettings& settings) const {
    for (size_t i = 0; i < NumKnobs; ++i) {
        const std::optional<int>& value = settings.Values[i];
        if (!value || IsAutomatedSince(i, settings.Turn)) continue;
        (i < NumParams ? state.Params[i] : state.Knobs[i - NumParams]) = *value;
    }
    if (settings.Values[NormalizeButton]) state.Flags.Normalize = *settings.Values[NormalizeButton];
}

void TTestPlug::EndSettings() {
    if (const auto former = Window->Origin().Replaced) SetSettings(*former);
}

// A project keeps the levels that were set for its impulse, but not those from before.
std::shared_ptr<const TOwnerSettings> TTestPlug::ReplacedBy(const TPlugState& state, const TWAVSample& impulse) {
    if (state.Flags.Normalize || impulse.Comment.find(MadeHere) == String::npos) return nullptr;
    auto settings = std::make_shared<TOwnerSettings>();
    settings->Turn = ++SettingsTurn;
    settings->Values[NormalizeButton] = true;
    for (const TKnob knob : {TKnob::Wet, TKnob::PreDelay}) settings->Values[size_t(knob)] = RowOf(knob).Default;
    // What was an equaliser stood in place of the dry sound. Beside a room this is as the user wants it: off on a send.
    if (impulse.Comment.find(FromEqualizer) != String::npos)
        settings->Values[size_t(TKnob::Dry)] = RowOf(TKnob::Dry).Default;
    return settings;
}

void TTestPlug::SetForImpulse(bool normalize, std::initializer_list<TKnobSetting> knobs) {
    EndSettings();
    TOwnerSettings settings;
    settings.Turn = UINT32_MAX;
    settings.Values[NormalizeButton] = normalize;
    for (const TKnobSetting& knob : knobs) settings.Values[size_t(knob.Knob)] = knob.Value;
    auto former = std::make_shared<TOwnerSettings>();
    former->Turn = ++SettingsTurn;
    for (size_t i = 0; i < NumSettings; ++i) {
        if (!settings.Values[i]) continue;
        if (i < NumParams) AutomatedTurn[i] = 0;  // what the host has automated makes room, too
        // A dry level that stays as it is remains the user's: on a send he turns it off next.
        if (i != size_t(TKnob::Dry) || settings.Values[i] != SettingValue(i)) former->Values[i] = SettingValue(i);
    }
    SetSettings(settings);
    Window->SetOrigin({.Modified = true, .IsOwn = true, .Replaced = std::move(former)});
}

// ---- Levels

// Those that are set from now on belong to the impulse that is asked for next.
void TTestPlug::BeginLevels() {
    const std::lock_guard lock(HandoverLock);
    ++LevelTurn;
}

// By the user's hand they are heard at once, unless such an impulse is on its way. One that failed doesn't come.
void TTestPlug::LevelsChanged() {
    if (!SettingUp && !Recording && UpdateRequests == 0) HeardTurn = LevelTurn.load();
    SendLevel();
}

// Any thread. The knob may move meanwhile: the last one to get the lock sends its latest position.
void TTestPlug::SendLevel() {
    const std::lock_guard lock(HandoverLock);
    if (HeardTurn == LevelTurn) Engine.SetLevel(WetGain);
}

// Inside the host's lock, or on the audio thread. While an impulse is recorded, the one before isn't heard.
void TTestPlug::TakeLevels() {
    if (HeardTurn != LevelTurn && !Recording) return;
    if (DryTarget != Levels.Dry) {
        constexpr float least = 0.001f;  // smaller steps would get lost in rounding
        DryStep = AudioRenderer.GainStep * std::max(std::abs(Levels.Dry - DryCurrent), least);
        DryTarget = Levels.Dry;
    }
    InputMatrix.Target = Levels.Input;
    WetMatrix.Target = Levels.Wet;
}
