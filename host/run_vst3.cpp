// Hosts a VST 3 plug-in. "./run vst3" calls it.
//   run_vst3 MODULE --list                          what the module offers
//   run_vst3 MODULE --picture FILE.png [option...]  what its editor looks like
//   run_vst3 MODULE IN.wav OUT.wav [option...]      plays a sound through it
// Options: --class NAME, --program NUMBER, --preset FILE, --state FILE, --save-state FILE, --set PARAMETER=0..1,
// --note 0..127 (held for the first half of the sound), --block FRAMES.
#include <cstdio>
#include <cstring>

#include "controls/Units.h"
#include "formats/Units.h"
#include "formats/WAVFiles.h"
#include "graphics/DIB.h"
#include "graphics/Units.h"
#include "hosting/PluginFormats.h"
#include "hosting/Units.h"
#include "support/GLPicture.h"
#include "support/Program.h"
#include "ui/Units.h"
#include "vcl/Application.h"

namespace {

// A Note of -1 means that none is played. Settings is a list of pairs rather than a field for each
// option, so an option may be repeated, and a state can be saved between two changes.
struct TOptions {
    String Module, Input, Output, Picture, Class;
    bool IsList = false;
    int Block = 512, Note = -1;
    std::vector<std::pair<String, String>> Settings;  // in the order given
};

TOptions ParseOptions() {
    static constexpr std::wstring_view settings[] = {L"--program", L"--preset", L"--state", L"--save-state", L"--set"};
    TOptions options;
    const std::vector<String> files = ReadArguments([&](const String& option, const TTakeValue& takeValue) {
        // This is the one option without a value. It has to return before takeValue is called,
        // which would take the next argument, such as the module, for its value.
        if (option == L"--list") {
            options.IsList = true;
            return;
        }
        // Numbers for --note and --block are forgiven rather than refused: text that isn't a
        // number gives 60 or 512, and others are moved into range, so --note 200 plays 127.
        const String value = takeValue();
        if (option == L"--picture")
            options.Picture = value;
        else if (option == L"--class")
            options.Class = value;
        else if (option == L"--note")
            options.Note = std::clamp(StrToIntDef(value, 60), 0, 127);
        else if (option == L"--block")
            options.Block = std::clamp(StrToIntDef(value, 512), 1, 1 << 16);
        else if (std::find(std::begin(settings), std::end(settings), option) != std::end(settings))
            options.Settings.emplace_back(option, value);
        else
            throw Exception(L"Unknown option " + option);
    });
    // Neither a list nor a picture needs a sound, so the mode must be known before the files can
    // be counted: three to render, otherwise one.
    const bool isRender = !options.IsList && options.Picture.empty();
    if (files.size() != (isRender ? 3u : 1u))
        throw Exception(isRender ? L"A module, one input and one output file, please" : L"One module, please");
    options.Module = files[0];
    if (isRender) {
        options.Input = files[1];
        options.Output = files[2];
    }
    return options;
}

// The song stands at the start of what is rendered, and runs.
class THost final : public TBaseAudioPluginHost {
public:
    // At 44100 Hz, position 44100 is one second and so two quarter notes. The clock period is then
    // 44100 / 48 = 918.75 samples, which makes 24 clocks to a quarter note.
    void GetTimeInfo(int, TPluginTimeInfo& info) override {
        info = {};
        info.Position = Position;
        info.QuarterNotes = double(Position) / SampleRate * 2;  // at 120 beats per minute
        info.ClockPeriod = SampleRate / 48.0;
        info.Flags = ptPlaying;
    }
    // Nothing is shown while the plug-in works. The text after the first '|', or all of it if
    // there is none, is kept until Run throws it at the end. A later message replaces an earlier
    // one.
    int ShowMessage(const String& text, int) override {
        Error = text.substr(text.find(L'|') + 1);
        return 0;
    }
    void DebugText(const String& text, bool) override { std::fprintf(stderr, "%s\n", StringToUtf8(text).c_str()); }

    // Render moves this on before each block, so that GetTimeInfo answers for the block in
    // process. It stays 0 while settings are applied and for lists and pictures.
    int64_t Position = 0;
    int SampleRate = 44100;
    String Error;
};

// A module may hold several plug-ins. The first CreatePlugin then only yields their names in
// ShellInfos, and a second one with the class ID loads the chosen plug-in. For --list the first is
// enough and is returned as it is. With an empty ShellInfos, --class has no effect.
std::unique_ptr<TBaseAudioPlugin> LoadPlugin(const TOptions& options, THost& host) {
    TPluginCreateInfo info;
    info.Format = 7;
    SetFixedText(info.FileName, options.Module);
    const TPluginSettings settings = {host.SampleRate, options.Block, 120, 16, 4, 96};
    TPluginFormat& format = *PluginFormats.FindFormat(info.Format);
    auto plugin = format.CreatePlugin(&host, &info, settings);
    if (plugin->ShellInfos.Count() && !options.IsList) {
        // Without --class the name looked for is empty, so a module with several plug-ins normally
        // ends in the message below instead of an arbitrary choice.
        const int index = plugin->ShellInfos.IndexOf(options.Class);
        if (index < 0) throw Exception(L"Which plug-in? --list shows those in the module, --class chooses one");
        // The ID is taken from the first plug-in's list, so this must come before the assignment
        // that replaces that plug-in.
        info.ClassID = plugin->ShellInfos[index]->ClassID;
        plugin = format.CreatePlugin(&host, &info, settings);
    }
    if (!plugin->Loaded) throw Exception(L"Can't load " + ExtractFileName(options.Module));
    return plugin;
}

// ---- Settings
int FindParam(TBaseAudioPlugin& plugin, const String& name) {
    // Case doesn't matter, and of several parameters with the same name the first one is found.
    for (int i = 0; i < plugin.ParamCount; ++i)
        if (SameText(plugin.GetParamName(i), name)) return i;
    throw Exception(L"There is no parameter " + name);
}

// The last branch needs no test for "--set": ParseOptions lets only five names into Settings, and
// the other four are handled before it.
void Apply(TBaseAudioPlugin& plugin, const String& option, const String& value) {
    if (option == L"--program") {
        // Text that isn't a number becomes -1 and is refused like a program out of range.
        const int program = StrToIntDef(value, -1);
        if (program < 0 || program >= plugin.ProgramCount) throw Exception(L"There is no program " + value);
        plugin.SetProgram(program);
    } else if (option == L"--preset") {
        TFileStream file(value, fmOpenRead | fmShareDenyWrite);
        plugin.LoadPreset(file);
    } else if (option == L"--state") {
        TFileStream file(value, fmOpenRead | fmShareDenyWrite);
        // False means reading. The position in the file tells whether the plug-in took the state:
        // it must have read something and left nothing over. An empty file is refused too, since
        // the position stays 0.
        plugin.SaveRestoreState(file, false);
        if (file.GetPosition() == 0 || file.Remaining()) throw Exception(L"The plug-in doesn't know this state");
    } else if (option == L"--save-state") {
        TSafeFileStream file(value);
        plugin.SaveRestoreState(file, true);
        file.Commit();
    } else {
        // The last '=' divides the two, so a parameter's name may contain one itself: "A=B=0.5"
        // sets "A=B" to 0.5.
        const size_t equals = value.rfind(L'=');
        double number;
        if (equals == String::npos || !TryStrToFloat(value.substr(equals + 1), number) || number < 0 || number > 1)
            throw Exception(L"--set needs a parameter and a number from 0 to 1, such as \"Low=0.5\"");
        plugin.SetParamValue(FindParam(plugin, value.substr(0, equals)), float(number), false);
    }
}

// A plug-in takes new values with a block of sound, and its controller when it is idle.
void ApplySettings(TBaseAudioPlugin& plugin, const TOptions& options) {
    // One silent buffer for each channel of every bus, inputs first and then outputs, in a single
    // list. With a stereo input and a stereo output, inputs is 2 and the outputs begin at
    // channels[2].
    std::vector<std::vector<float>> silence;
    std::vector<float*> channels;
    for (const auto* buses : {&plugin.InputBusInfos, &plugin.OutputBusInfos})
        for (const TPluginBusInfo& bus : *buses)
            for (int i = 0; i < bus.Channels; ++i) silence.emplace_back(size_t(options.Block));
    for (auto& channel : silence) channels.push_back(channel.data());
    size_t inputs = 0;
    for (const TPluginBusInfo& bus : plugin.InputBusInfos) inputs += size_t(bus.Channels);
    // Each setting gets its own block and idle call before the next one. A --save-state after a
    // --set therefore comes when the plug-in has had the chance to take the new value.
    for (const auto& [option, value] : options.Settings) {
        Apply(plugin, option, value);
        plugin.Process(channels.data(), channels.data() + inputs, options.Block);
        plugin.Idle();
    }
}

// ---- What it can do
void Print(const String& text) {
    std::printf("%s\n", StringToUtf8(text).c_str());
}

void List(TBaseAudioPlugin& plugin) {
    // With several plug-ins in the module, LoadPlugin has chosen none for --list, so there are
    // only names to print and no buses or parameters to ask for.
    for (int i = 0; i < plugin.ShellInfos.Count(); ++i) Print(plugin.ShellInfos[i]->Name);
    if (plugin.ShellInfos.Count()) return;
    Print(plugin.Name + L" by " + plugin.Vendor + (plugin.IsInstrument ? L" (instrument)" : L" (effect)"));
    const auto buses = [](const wchar_t* kind, const std::vector<TPluginBusInfo>& infos) {
        for (const TPluginBusInfo& bus : infos)
            Print(String(kind) + L": " + GetFixedText(bus.Name) + L", channels: " + IntToStr(bus.Channels));
    };
    buses(L"Input", plugin.InputBusInfos);
    buses(L"Output", plugin.OutputBusInfos);
    for (int i = 0; i < plugin.ParamCount; ++i)
        Print(L"Parameter: " + plugin.GetParamName(i) + L" = " + FloatToStrF(plugin.GetParamValue(i), 3) + L" (" +
              plugin.GetParamDisplay(i) + L" " + plugin.GetParamLabel(i) + L")");
    // Counted from 0, as --program expects it.
    for (int i = 0; i < plugin.ProgramCount; ++i) Print(L"Program " + IntToStr(i) + L": " + plugin.GetProgramName(i));
}

void SavePicture(TBaseAudioPlugin& plugin, const String& module, const String& file) {
    // This must exist before the editor opens, so that it catches what the editor draws with
    // OpenGL. GetModuleHandleW finds only loaded modules, which holds here because the plug-in is
    // already running.
    TGLPictures drawn(GetModuleHandleW(ExtractFileName(module).c_str()));
    const HWND window = CreateWindowExW(0, L"STATIC", L"", WS_POPUP | WS_CLIPCHILDREN, 0, 0, 100, 100, nullptr, nullptr,
                                        GetModuleHandleW(nullptr), nullptr);
    if (!plugin.EditorCount() || !plugin.Editors(0)->Open(nullptr, window, 0, 0, false))
        throw Exception(plugin.Name + L" has no editor");
    TBaseAudioPluginEditor& editor = *plugin.Editors(0);
    // The editor gets 1.5 seconds to draw itself. The difference of the unsigned ticks stays right
    // even when the counter wraps to 0. The window is fitted in each round, because the editor may
    // change its size meanwhile.
    for (const DWORD start = GetTickCount(); int(GetTickCount() - start) < 1500; Sleep(5)) {
        SetWindowPos(window, HWND_TOP, 0, 0, editor.Width, editor.Height, SWP_SHOWWINDOW | SWP_NOACTIVATE);
        Application->ProcessMessages();
        plugin.EditorIdle();
        plugin.Idle();
    }
    // From the screen: a plug-in may draw past Windows' own painting.
    TDIB picture(editor.Width, editor.Height, 32);
    // The window was put at (0, 0) and on top, so its picture is the upper left corner of the
    // screen.
    const HDC screen = GetDC(nullptr);
    BitBlt(picture.GetDC(), 0, 0, editor.Width, editor.Height, screen, 0, 0, SRCCOPY);
    ReleaseDC(nullptr, screen);
    // The OpenGL pictures go over the copy from the screen. This has to happen while the editor is
    // open, since CopyTo asks for the place and visibility of its windows.
    drawn.CopyTo(picture, window);
    editor.Close();
    DestroyWindow(window);
    picture.SaveToPNGFile(file);
}

// ---- Sound
// The first two channels of the plug-in's main buses carry it; all others are silent.
void Render(TBaseAudioPlugin& plugin, THost& host, TWAVSample& sound, int block, int note) {
    // Process gets a pointer for each channel of every bus, not just the ones in use. The buffers
    // that aren't filled below keep the zeros they start with unless the plug-in writes to them.
    const auto makeChannels = [&](const std::vector<TPluginBusInfo>& buses) {
        std::vector<std::vector<float>> channels;
        for (const TPluginBusInfo& bus : buses)
            for (int i = 0; i < bus.Channels; ++i) channels.emplace_back(size_t(block));
        return channels;
    };
    auto inputs = makeChannels(plugin.InputBusInfos), outputs = makeChannels(plugin.OutputBusInfos);
    if (outputs.empty()) throw Exception(plugin.Name + L" has no audio output");
    std::vector<float*> in, out;
    for (auto& channel : inputs) in.push_back(channel.data());
    for (auto& channel : outputs) out.push_back(channel.data());
    // An instrument may have no input at all, which gives 0 and skips the copying below. A mono
    // bus takes only the left channel.
    const size_t mainInputs = std::min<size_t>(in.empty() ? 0 : size_t(plugin.InputBusInfos[0].Channels), 2);
    const size_t mainOutputs = std::clamp<size_t>(size_t(plugin.OutputBusInfos[0].Channels), 1, 2);
    const int delay = plugin.Latency;  // the result begins that much later
    // The extra frames push the last of the sound out of the plug-in. With 1000 frames, a latency
    // of 100 and blocks of 512, blocks start at 0, 512 and 1024, the last one only for the delayed
    // rest.
    for (int64_t position = 0; position < sound.Length + delay; position += block) {
        for (size_t c = 0; c < mainInputs; ++c)
            for (int i = 0; i < block; ++i)
                in[c][i] = position + i < sound.Length ? sound.FloatPtr()[(position + i) * 2 + int64_t(c)] : 0.0f;
        host.Position = position;
        // Counted from the start of this block, so just one block has it in range. With 44100
        // frames the note ends at 22050: the block at 22016 sends it with offset 34.
        const int64_t noteEnd = sound.Length / 2 - position;
        if (note >= 0 && position == 0) plugin.NoteOn(0, 0, float(note), 100, 0, 0, false, 0);
        if (note >= 0 && noteEnd >= 0 && noteEnd < block)
            plugin.NoteOff(0, 0, float(note), 100, 0, false, int(noteEnd));
        plugin.Process(in.data(), out.data(), block);
        plugin.Idle();
        for (int i = 0; i < block; ++i) {
            // Frame position + i of the output belongs to the input frame that went in delay
            // frames earlier, and what comes before the first one is dropped. The result can
            // overwrite the sound in place, because this block's input has already been copied and
            // the target never lies after it.
            const int64_t target = position + i - delay;
            if (target < 0 || target >= sound.Length) continue;
            // A mono output goes to both sides: for c = 1 the index becomes min(1, 0) = 0.
            for (size_t c = 0; c < 2; ++c)
                sound.FloatPtr()[target * 2 + int64_t(c)] = out[std::min(c, mainOutputs - 1)][i];
        }
    }
}

void Run(const TOptions& options) {
    // Declared before the plug-in, which keeps a pointer to it, and so destroyed after it.
    THost host;
    TWAVSample sound;
    if (!options.Input.empty()) {
        LoadSound(sound, options.Input);
        // The rate must be known before LoadPlugin, which hands it to the plug-in on creation.
        host.SampleRate = Round(sound.SampleRate);
    }
    const auto plugin = LoadPlugin(options, host);
    // ApplySettings already processes sound, so the plug-in has to be active before it.
    plugin->SetActive(true);
    ApplySettings(*plugin, options);
    if (options.IsList)
        List(*plugin);
    else if (!options.Picture.empty())
        SavePicture(*plugin, options.Module, options.Picture);
    else
        Render(*plugin, host, sound, options.Block, options.Note);
    // Checked before saving, so a plug-in that complained leaves no sound file behind.
    if (!host.Error.empty()) throw Exception(host.Error);
    if (!options.Output.empty()) SaveWAVFile(sound, options.Output);
}

}  // namespace

int main() {
    return RunProgram({CoreUnits(), FormatUnits(), GraphicsUnits(), UiUnits(), ControlUnits(), HostingUnits()},
                      [] { Run(ParseOptions()); });
}
