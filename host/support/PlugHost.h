#pragma once
// A host for the built plug-in DLL: loads it, answers its messages and drives it through the table of operations, as
// the real host does. Nothing of the plug-in is linked in.
//
// Use one thread as the user interface's (this object's) and call Render from any one other, or from the same.
#include <chrono>
#include <functional>
#include <mutex>
#include <span>
#include <string>
#include <vector>

#include "plugin/ZP_PlugClass.h"
#include "vcl/SyncObjs.h"

struct TPlugMessage {
    int Id;
    intptr_t Index, Value;
    std::string Text;  // when the message carries one
};

class TPlugHost final : public TZumblyPlugHost {
public:
    // Folder holds "Data". Raises an Exception when the DLL can't be loaded or gives no plug-in.
    // The main window is the one that dialogs of the plug-in belong to; a host without any window has none.
    TPlugHost(const String& dll, const String& folder, void* mainWindow = nullptr);
    TPlugHost(const TPlugHost&) = delete;
    TPlugHost& operator=(const TPlugHost&) = delete;
    ~TPlugHost();

    TZumblyPlug& Plug() { return *Instance; }
    void SetSampleRate(int rate) { Plug().HandleHostMessage(hmSampleRate, 0, rate); }
    void SetParam(int index, int value) { Plug().HandleParam(index, value, pfSet | pfShowOnKnob); }
    bool LoadImpulse(const String& fileName);
    void Render(const float* source, float* dest, int frames);

    // Lets window messages arrive, as the host's main loop does.
    static void PumpMessages();

    void* const MainWindow;

    std::vector<uint8_t> SaveState();
    void LoadState(std::span<const uint8_t> state);

    std::vector<TPlugMessage> Messages;  // everything that the plug-in has said
    std::string LastHint;
    std::string LastError;  // of a message box, empty when there was none

    // What this host stores for an impulse's path, and back. As it is unless set.
    std::function<std::string(const std::string&)> PathToProject, PathFromProject;

    double LongestLock = 0;  // for how many seconds the plug-in has kept the audio thread waiting at most

    std::function<void()> OnEditorResized;  // the plug-in has given its window another size
    // Hears of every call of the plug-in's, by its TPlugMessageId or one of these. True: it has ended this object.
    enum : int { NoCall = -4, PromptCall, HintCall, ParamCall };
    std::function<bool(int id)> OnCall;
    std::string ParamMenuEntry;  // what this host adds to the menus of knobs

    // ---- The plug-in's calls
    intptr_t HandlePlugMessage(int64_t tag, int32_t id, intptr_t index, intptr_t value) override;
    void ParamChangedByUser(int64_t, int32_t index, int32_t value) override;
    void ShowHintText(int64_t, const char* text) override {
        if (!IsEndedBy(HintCall)) LastHint = text;
    }
    int32_t PromptText(int32_t, int32_t, const char*, char*) override;
    void Unused4() override {}
    void Unused5() override {}
    void Unused6() override {}
    void Unused7() override {}
    void LockProcessing() override;
    void UnlockProcessing() override;

private:
    bool IsEndedBy(int call);
    TCriticalSection Processing;
    int LockDepth = 0;
    std::chrono::steady_clock::time_point LockedAt;
    std::string Folder, Answer;
    void* Module = nullptr;
    TZumblyPlug* Instance = nullptr;
};
