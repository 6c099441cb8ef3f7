#pragma once
// The fonts that are installed in Windows: which file holds a family in a style.
#include <vector>

#include "vcl/SysUtils.h"

constexpr uint8_t fsfBold = 1, fsfItalic = 2, fsfUnderline = 4, fsfStrikeout = 8;

struct TFontRecord {
    String Name, FileName;  // the file mostly without its folder
    uint8_t Style = 0;
    bool operator==(const TFontRecord&) const = default;
};
using TFontArray = std::vector<TFontRecord>;

void LoadInstalledFonts();  // once, at start-up; an unreadable registry leaves the table empty
void ClearInstalledFonts();

// 1: found in that style, 2: in the nearest one, 0: no such family. Names are compared exactly.
int FindInstalledFontFile(const String& name, uint8_t style, String& fileName, uint8_t& foundStyle);

// ---- Its parts
void AddFontEntries(TFontArray& table, String name, const String& file);  // as the registry names them
int FindFontFile(const TFontArray& table, const String& name, uint8_t style, String& fileName, uint8_t& foundStyle);
bool RemoveSubString(String& text, const String& sub);  // the first occurrence
