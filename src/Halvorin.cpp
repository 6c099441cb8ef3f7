// The library's only entry: the host calls it for every instance that a user puts into a project.
#include <windows.h>

#include "controls/Units.h"
#include "core/DSP_IPP.h"
#include "editor/Units.h"
#include "formats/Units.h"
#include "graphics/Units.h"
#include "hosting/Units.h"
#include "plugin/TestPlug.h"
#include "plugin/Units.h"
#include "tools/Units.h"
#include "ui/Units.h"
#include "window/SynthWindow.h"
#include "window/Units.h"

static void Report(TZumblyPlugHost& host, int64_t tag, const String& text) {
    const std::string message = StringToUtf8(L"Error|Halvorin can't start. " + text);
    host.HandlePlugMessage(tag, pmShowMessage, reinterpret_cast<intptr_t>(message.c_str()), MB_ICONERROR);
}

// Nothing works without it. The units after it may tell of libraries that are missing, too: this comes first, and
// alone.
static void RequireSignalLibrary() {
    if (BindIppFunctions()) return;
    throw Exception(GetIppLibraryHandle()
                        ? L"Its signal library, Kelvara_x64.dll, is of another version: functions are missing. "
                          L"Register.exe, which came with the plug-in, brings the right one."
                        : L"Its signal library, Kelvara_x64.dll, can't be found. Register.exe, which came with the "
                          L"plug-in, tells it where its libraries are.");
}
static constexpr TUnit SignalLibrary[] = {{RequireSignalLibrary, nullptr}};

// Null when no instance can be made; the host has been told why.
extern "C" __declspec(dllexport) TZumblyPlug* CreatePlugInstance(TZumblyPlugHost* host, int64_t tag) {
    try {
        const TUnitsUser units{CoreUnits(), SignalLibrary,  FormatUnits(),  GraphicsUnits(),
                               UiUnits(),   ControlUnits(), HostingUnits(), EditorUnits(),
                               ToolUnits(), PluginUnits(),  WindowUnits()};
        return new TTestPlug(tag, host, CreateSynthWindow);
    } catch (const Exception& error) {
        Report(*host, tag, error.Message());
    } catch (const std::exception& error) {
        Report(*host, tag, Utf8ToString(error.what()));
    }
    return nullptr;
}
