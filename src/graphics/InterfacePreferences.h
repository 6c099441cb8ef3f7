#pragma once
// What the display settings change in the controls and menus above this folder. They implement it and set the pointer
// before InitDisplayMetrics reads the settings; until then nothing is changed.
class IInterfacePreferences {
public:
    virtual void SetFancyAnimationLevel(int level) = 0;
    virtual void SetUISmoothingFactor(int factor) = 0;
    virtual void SetMenuTransparency(bool enabled) = 0;
    virtual void ResetMenuLook() = 0;  // the shared look of popup menus, when it exists, goes back to its defaults

protected:
    ~IInterfacePreferences() = default;
};
extern IInterfacePreferences* InterfacePreferences;
