#pragma once
// Preferences that the whole user interface follows, shared with the maker's host application through the registry.
// They are read at any time and changed through the setters, which also refresh what was computed from them. The
// smoothing of knobs and scroll bars stands with the animation clock. UI thread only.

extern bool GlobalHighVisibility;  // buttons light more readily, and menus hint at their items' full captions
extern int FancyAnimationLevel;    // 2 at first; 0 or less: no animations; from 3 on also the costly ones
extern bool MenuTransparency;

void SetFancyAnimationLevel(int value);
void SetMenuTransparency(bool value);
void LoadHighVisibility();

// Menus, which lie above this unit, put their own routines here. The first runs after a change of the fancy-animation
// level or of the transparency, the second when their shared look goes back to its defaults.
extern void (*OnMenuSettingsChange)();
extern void (*OnResetMenuLook)();

void StartInterfaceSettings();
