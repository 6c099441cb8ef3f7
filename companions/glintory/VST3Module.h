// The part of Glintory_x64.dll that opens VST 3 modules.
#pragma once

namespace vst3 {
class IEditController;
class IPluginFactory;
class IPluginFactory2;
class IPlugView;
}  // namespace vst3

// An open module. The order of the operations and the place of the two pointers never change.
class IVST3Module {
public:
    virtual void Release() = 0;  // gives the factories back and closes the module
    // The controller's editor with a reference added, or null.
    virtual vst3::IPlugView* CreateView(vst3::IEditController* controller) = 0;

    vst3::IPluginFactory* Factory = nullptr;
    vst3::IPluginFactory2* Factory2 = nullptr;  // may be null

protected:
    ~IVST3Module() = default;
};

// Null when the file is no VST 3 module for 64-bit programs. A folder that is a bundle stands for the module inside.
extern "C" IVST3Module* CreateVST3Instance(const wchar_t* fileName);
