#include "hosting/AudioPlugin.h"

#include <gtest/gtest.h>

namespace {

struct TPlugin : TBaseAudioPlugin {
    TPlugin() : TBaseAudioPlugin(nullptr, nullptr, {}) {}
    void ProcessMidiMessage(int, uint32_t message, int) override { Message = message; }
    using TBaseAudioPlugin::InstallDllHooks;
    using TBaseAudioPlugin::RemoveDllHooks;
    uint32_t Message = 0;
};

struct TEditor : TBaseAudioPluginEditor {
    using TBaseAudioPluginEditor::TBaseAudioPluginEditor;
    void Idle() override { ++Idled; }
    int Idled = 0;
};

}  // namespace

TEST(AudioPlugin, NotesBecomeMidiMessagesWithinTheirRange) {
    TPlugin plugin;
    plugin.NoteOn(0, 0, 200.7f, 100, 3, 0, false, 0);
    EXPECT_EQ(plugin.Message, 0x647F93u);
    plugin.NoteOff(0, 0, -3, 0, 0, false, 0);
    EXPECT_EQ(plugin.Message, 0x000080u);
}

TEST(AudioPlugin, OptionsChangeOnlyWithinTheMask) {
    TPlugin plugin;
    const uint32_t before = plugin.GetOptions();
    EXPECT_EQ(before, 0x306u);
    plugin.SetOptions(0, ~0u);
    EXPECT_EQ(plugin.GetOptions(), before);
    plugin.SetOptions(~0u, 0x2AA);
    EXPECT_EQ(plugin.GetOptions(), 0x2AAu);
}

TEST(AudioPlugin, ATempoOrTimeFormatOfZeroKeepsTheLastValidOne) {
    TPlugin plugin;
    plugin.SetTimeFormat(16, 4, 96);
    plugin.SetTempo(120);
    const double expected = 44100.0 * 15 / (120 * 24);
    EXPECT_EQ(plugin.SamplesPerTick, expected);
    plugin.SetTempo(0);
    plugin.SetTimeFormat(16, 0, 96);
    EXPECT_EQ(plugin.SamplesPerTick, expected);
}

TEST(AudioPlugin, SomeEditorsAreIdledOnlyWithAllOthers) {
    TPlugin plugin;
    for (bool withAll : {true, false}) {
        auto editor = std::make_unique<TEditor>(plugin);
        editor->IdleWithAllOnly = withAll;
        plugin.AddEditor(std::move(editor));
    }
    plugin.IdleEditors(false);
    plugin.IdleEditors(true);
    EXPECT_EQ(static_cast<TEditor*>(plugin.Editors(0))->Idled, 1);
    EXPECT_EQ(static_cast<TEditor*>(plugin.Editors(1))->Idled, 2);
}

// The compiler may keep the address of an imported function from one call to the next, but not from one caller to
// the next.
[[gnu::noinline]] static UINT ChangeErrorMode(UINT mode) {
    return SetErrorMode(mode);
}

// Two plug-ins with hooks: neither may take away the other's, and the real functions are back afterwards. This program
// stands in for a plug-in's module.
TEST(AudioPlugin, HooksSilenceAModuleUntilTheyAreRemoved) {
    const HMODULE self = GetModuleHandleW(nullptr);
    const UINT mode = SetErrorMode(SEM_FAILCRITICALERRORS);
    {
        TDllHooks hooks(self, true);
        EXPECT_EQ(MessageBoxW(nullptr, L"nobody sees this", L"", MB_OK), 0);
        EXPECT_EQ(ChangeErrorMode(0), 0u);
        EXPECT_EQ(GetErrorMode(), UINT(SEM_FAILCRITICALERRORS));
        const HMODULE other = LoadLibraryW(L"Pellwick_x64.dll");
        { const TDllHooks others(other, true); }
        if (other) FreeLibrary(other);
        EXPECT_EQ(MessageBoxW(nullptr, L"nor this", L"", MB_OK), 0);
    }
    EXPECT_EQ(ChangeErrorMode(mode), UINT(SEM_FAILCRITICALERRORS));
    TApiHook absent("KERNEL32.DLL", "NoSuchFunction", self);
    EXPECT_FALSE(absent.Hook(nullptr));
}
