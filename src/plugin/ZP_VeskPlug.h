#pragma once
// The base of plug-ins that have an editor window: what every instance keeps beside its sound (host texts, hints,
// progress, the lock around the edited data) and the list of instances that live in this process. UI thread only.
#include <vector>

#include "core/Units.h"
#include "dsp/SoundProcs_Renderer.h"
#include "plugin/HostLink.h"
#include "vcl/SyncObjs.h"

class TVeskZumblyPlug;

// The instances of this process, in creation order. Touched on the host's UI thread only.
struct TPlugHelper {
    std::vector<TVeskZumblyPlug*> Instances;
    std::vector<TVeskZumblyPlug*> ShownEditors;
    void* HostMainWindow = nullptr;

    void GetMainWindow(HWND& window) { window = HWND(HostMainWindow); }  // dialogs open above it
    void Idle(TObject* sender, bool& done);  // while a dialog of ours runs, the host goes on with its own idle work
};
TPlugHelper& PlugHelper();

// Keeps the host from rendering this plug-in while it lives. Always the first lock taken.
class THostLock {
public:
    explicit THostLock(TZumblyPlugHost& host) : Host(host) { Host.LockProcessing(); }
    THostLock(const THostLock&) = delete;
    THostLock& operator=(const THostLock&) = delete;
    ~THostLock() { Host.UnlockProcessing(); }

private:
    TZumblyPlugHost& Host;
};

class TVeskZumblyPlug : public TZumblyPlug {
public:
    TVeskZumblyPlug(int64_t tag, TZumblyPlugHost* host);
    TVeskZumblyPlug(const TVeskZumblyPlug&) = delete;
    TVeskZumblyPlug& operator=(const TVeskZumblyPlug&) = delete;

    intptr_t HandleHostMessage(int32_t id, intptr_t index, intptr_t value) override;
    void ReservedCall2() override {}
    intptr_t ReceiveEvent(int32_t id, int32_t value) override;

    // These follow the host's operations in the table; their order is part of the interface too.
    virtual void SendHint(const String& text);
    virtual String GetPlugFolderName();
    virtual void EditorTick() {}  // once per animation frame while the editor is shown

    void SendIdle() { Link.Call(pmIdle, 0, 0); }
    void ShowProgress(TObject* sender, int position, int total);  // of a long operation on the UI thread

protected:
    ~TVeskZumblyPlug();
    void LeaveHost();  // it hears nothing more of this plug-in

private:
    const TUnitsUser Units;  // keeps what the entry point has started; first here, so that it goes last

protected:
    THostLink Link;
    TAudioRenderer AudioRenderer;
    String HostFolder;  // holds "Data", ends with a separator

private:
    int32_t EventValue = 0;  // of the last event with id 1
};

// A text in a stream: UTF-8 behind a length byte, or behind 255 and a 32-bit length.
void WriteStreamString(TStream& stream, const String& text);
String ReadStreamString(TStream& stream);  // raises EStreamError when the stream holds less than the length says
