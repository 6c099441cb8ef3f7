#pragma once
// The small dialog that asks for a name, and on request for colours and an icon. All functions return whether the user
// accepted; what they were given stays unchanged otherwise. UI thread only.
//
//     String name = region.Name;
//     if (ShowNameEdit(-1, -1, L"Region name", name)) region.Name = name;
#include "vcl/Components.h"

// Where: the text field's left end and middle on the screen; -1, -1 opens it at the mouse.
// FontSize: the height in pixels; 0 is the usual one.
enum TNameEditFlag {
    neSearch = 0x01,     // a magnifier before the text
    neIconOnly = 0x02,   // just the menu of icons
    nePresets = 0x04,    // a menu of the names that were used last
    neColorOnly = 0x08,  // just the menu of colours
    neSecondColor = 0x10,
    neNoText = 0x20,
};
constexpr int NoNameColor = INT32_MAX, NoNameIcon = INT32_MAX;  // hide their buttons

bool ShowNameEdit(int x, int y, const String& caption, String& text, int fontSize = 0, int flags = 0);
bool ShowNameEditColor(int x, int y, const String& caption, String& text, int& color, int fontSize = 0, int flags = 0);
bool ShowNameEditEx(int x, int y, const String& caption, String& text, int& color1, int& color2, int& icon,
                    int fontSize = 0, int flags = 0);

// Asks for a number: also "1/4" or "25%", and above 1 it is a percentage. Value when cancelled or no number.
double EditAutomationValue(double value);

struct TNameColor {
    String Name;
    int Color = 0, Icon = 0;
    bool operator==(const TNameColor&) const = default;
};
constexpr int RecentCount = 10;
extern TNameColor RecentColors[RecentCount], RecentNames[RecentCount];  // the last one first; Color 0: empty
extern String PresetsFileName;  // lines of name, colour and icon for the presets menu; may be empty

void StartNameEdit();
void StopNameEdit();
