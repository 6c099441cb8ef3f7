// Shows the plug-in in a window and plays a sound through it in a loop, as a host does. "./run" calls it.
//   show [IN.wav] [--size WIDTHxHEIGHT]
//   show --picture FILE.png [--size WIDTHxHEIGHT]      only saves what the window looks like
#include <windows.h>
// after it
#include <mmreg.h>
#include <mmsystem.h>

#include <algorithm>
#include <array>
#include <atomic>
#include <cstdio>
#include <cstring>
#include <thread>
#include <vector>

#include "formats/Units.h"
#include "graphics/DIB.h"
#include "support/HostWindow.h"
#include "support/Program.h"

namespace {

struct TOptions {
    String Sound, Picture;
    int Width = 0, Height = 0;  // at 96 pixels per inch; 0: as the plug-in is
};

TOptions ParseOptions() {
    TOptions options;
    const std::vector<String> files = ReadArguments([&](const String& option, const TTakeValue& takeValue) {
        if (option == L"--picture")
            options.Picture = takeValue();
        else if (option == L"--size") {
            // The range is looked at only when both numbers have been read. Each side must be from
            // 100 to 8000.
            if (swscanf(takeValue().c_str(), L"%dx%d", &options.Width, &options.Height) != 2 || options.Width < 100 ||
                options.Height < 100 || options.Width > 8000 || options.Height > 8000)
                throw Exception(L"--size needs a width and a height, such as 900x400");
        } else
            throw Exception(L"Unknown option " + option);
    });
    // Of several files the last one counts. With none, Sound stays empty and Run takes demo.wav
    // from the program's folder.
    if (!files.empty()) options.Sound = files.back();
    return options;
}

// Plays the sound through the plug-in, round and round, on a thread of its own.
class TPlayer {
public:
    // Only references are kept, so the host and the sound must outlive the player. The thread
    // starts right here.
    TPlayer(TPlugHost& host, const TWAVSample& sound) : Host(host), Sound(sound), Thread([this] { Run(); }) {}
    TPlayer(const TPlayer&) = delete;
    TPlayer& operator=(const TPlayer&) = delete;
    // The thread must be joined, since destroying a std::thread that is still joinable ends the
    // program. Run looks at Ending after each round, so this waits only briefly.
    ~TPlayer() {
        Ending = true;
        Thread.join();
    }

private:
    // Four blocks of 1024 frames are about 93 ms of sound at 44100 Hz: that much is queued ahead,
    // and that late a change is heard.
    static constexpr int Block = 1024, Blocks = 4;

    // Copies frame by frame, 8 bytes for two floats, so that the loop can close anywhere within a
    // block: three frames play as 0, 1, 2, 0. The sound needs at least one frame, or Position
    // would run past its end.
    void Fill(float* buffer) {
        for (int i = 0; i < Block; i++) {
            std::memcpy(buffer + i * 2, Sound.FloatPtr(Position), 8);
            if (++Position == Sound.Length) Position = 0;
        }
        Host.Render(buffer, buffer, Block);
    }

    void Run() {
        const DWORD rate = DWORD(Sound.SampleRate);
        // A frame has 8 bytes, two channels of 4, which makes 352800 bytes a second at 44100 Hz.
        const WAVEFORMATEX format = {WAVE_FORMAT_IEEE_FLOAT, 2, rate, rate * 8, 8, 32, 0};
        const HANDLE event = CreateEventW(nullptr, FALSE, FALSE, nullptr);
        HWAVEOUT device = nullptr;
        const bool canPlay =
            waveOutOpen(&device, WAVE_MAPPER, &format, DWORD_PTR(event), 0, CALLBACK_EVENT) == MMSYSERR_NOERROR;
        if (!canPlay) std::fprintf(stderr, "There is no sound device; the plug-in runs silently.\n");
        std::array<std::vector<float>, Blocks> buffers;
        std::array<WAVEHDR, Blocks> headers{};
        for (int i = 0; i < Blocks; i++) {
            buffers[i].resize(Block * 2);
            headers[i].lpData = reinterpret_cast<char*>(buffers[i].data());
            headers[i].dwBufferLength = Block * 8;
            if (canPlay) waveOutPrepareHeader(device, &headers[i], sizeof(WAVEHDR));
            // Marked as done from the start, so that the first round fills and queues all four.
            // Without a device the mark stays, and each block is rendered again in turn, with a
            // pause of its own length (23 ms at 44100 Hz) to keep time.
            headers[i].dwFlags |= WHDR_DONE;
        }
        while (!Ending) {
            for (int i = 0; i < Blocks; i++) {
                if (!(headers[i].dwFlags & WHDR_DONE)) continue;
                Fill(buffers[i].data());
                if (canPlay)
                    waveOutWrite(device, &headers[i], sizeof(WAVEHDR));
                else
                    Sleep(DWORD(Block * 1000 / rate));
            }
            // The device signals the event when a block is finished. The limit of 100 ms lets the
            // loop see Ending even if no signal comes.
            if (canPlay) WaitForSingleObject(event, 100);
        }
        if (canPlay) {
            // The reset gives back the blocks still queued. Before that they can't be unprepared,
            // nor may their memory go.
            waveOutReset(device);
            for (WAVEHDR& header : headers) waveOutUnprepareHeader(device, &header, sizeof header);
            waveOutClose(device);
        }
        CloseHandle(event);
    }

    TPlugHost& Host;
    const TWAVSample& Sound;
    int Position = 0;
    std::atomic<bool> Ending = false;
    // Must stay the last member: the thread uses Position and Ending at once, and members are
    // initialized in the order of declaration.
    std::thread Thread;
};

void SavePicture(THostWindow& window, const String& file) {
    THostWindow::Pump(1200);  // until animations have arrived
    const TPoint size = window.PlugSize();
    TDIB dib(size.X, size.Y, 32);
    window.Snapshot(dib);
    dib.SaveToPNGFile(file);
}

void Run(const TOptions& options, const String& folder) {
    const TMainWindow mainWindow;
    TPlugHost host(folder + L"Halvorin_x64.dll", folder, mainWindow.Handle);
    if (!host.LastError.empty()) throw Exception(Utf8ToString(host.LastError));
    TWAVSample sound;
    LoadSound(sound, options.Sound.empty() ? folder + L"demo.wav" : options.Sound);
    host.SetSampleRate(int(sound.SampleRate));
    THostWindow window(host);
    if (options.Width) window.SetPlugSize(options.Width, options.Height);
    // Returns before there is a player, so a picture is taken without playing anything.
    if (!options.Picture.empty()) return SavePicture(window, options.Picture);
    // Destroyed first when the window closes, so the thread has ended before the window, the sound
    // and the host go.
    const TPlayer player(host, sound);
    window.Run();
}

}  // namespace

int main() {
    return RunProgram({CoreUnits(), FormatUnits()},
                      [] { Run(ParseOptions(), ExtractFilePath(ExpandFileName(ParamStr(0)))); });
}
