// The library's only entry: the host calls it for every instance that a user puts into a project.
#include <windows.h>

#include "controls/Units.h"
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

// Null when no instance can be made; the host has been told why.
extern "C" __declspec(dllexport) TZumblyPlug* CreatePlugInstance(TZumblyPlugHost* host, int64_t tag) {
    try {
        const TUnitsUser units{CoreUnits(),    FormatUnits(), GraphicsUnits(), UiUnits(),     ControlUnits(),
                               HostingUnits(), EditorUnits(), ToolUnits(),     PluginUnits(), WindowUnits()};
        return new TTestPlug(tag, host, CreateSynthWindow);
    } catch (const Exception& error) {
        Report(*host, tag, error.Message());
    } catch (const std::exception& error) {
        Report(*host, tag, Utf8ToString(error.what()));
    }
    return nullptr;
}
