// What belongs to an impulse beside its sound: the knobs that a command has set for it, and its levels.
//
// A recording with its click, or an equaliser turned into an impulse, would be far too soft or loud at the knobs of
// another one. So these knobs come and go with the impulse, in the history too, until the user turns them: then they
// are his. And no level is heard before the impulse that it was set for.
#include <algorithm>
#include <array>
#include <mutex>
#include <optional>
#include <utility>

#include "plugin/TestPlug.h"

constexpr size_t NormalizeButton = NumKnobs, NumSettings = NumKnobs + 1;

struct TOwnerSetup {
    struct TSetting {
        int Value, Before;  // Before: what comes back when the impulse goes
    };
    std::array<std::optional<TSetting>, NumSettings> Settings;  // by TKnob
};

void TTestPlug::SetForImpulse(bool normalize, std::initializer_list<TKnobSetting> knobs) {
    auto setup = std::make_shared<TOwnerSetup>();
    setup->Settings[NormalizeButton] = {normalize, 0};
    for (const TKnobSetting& setting : knobs) setup->Settings[size_t(setting.Knob)] = {setting.Value, 0};
    Window->SetOrigin({.Modified = true, .IsOnlyHere = true, .Setup = std::move(setup)});
}

// The edit that ends may have brought another impulse, or one back.
void TTestPlug::FollowSetup() {
    const std::shared_ptr<TOwnerSetup> old = std::exchange(Setup, Window->Origin().Setup);
    if (old == Setup) return;
    BeginLevels();
    ImpulseWanted = true;
    const TFlagScope settingUp(SettingUp);
    for (size_t i = 0; i < NumSettings; ++i) {
        const auto* const was = old && old->Settings[i] ? &*old->Settings[i] : nullptr;
        auto* const now = Setup && Setup->Settings[i] ? &*Setup->Settings[i] : nullptr;
        if (!was && !now) continue;
        const bool isButton = i == NormalizeButton;
        const int present = isButton ? Window->IsDown(TPlugButton::Normalize) : Window->KnobValue(TKnob(i));
        const int before = was ? was->Before : present;
        if (now) now->Before = before;
        const int value = now ? now->Value : before;
        if (value == present) continue;
        if (isButton)
            Window->SetDown(TPlugButton::Normalize, value, true);
        else
            Window->SetKnob(TKnob(i), value, true);
    }
}

void TTestPlug::SetByHand(size_t setting) {
    if (Setup && !SettingUp) Setup->Settings[setting].reset();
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
    DryTarget = Levels.Dry;
    InputMatrix.Target = Levels.Input;
    WetMatrix.Target = Levels.Wet;
}
