#pragma once
// What all fonts of the process share: the font library, the folders with font files and the presets.
//
// The presets are made at start-up and never change: "P_SmallBold", "P_Small", "P_Tiny", "P_Tiny2", "P_Normal",
// "P_NormalLight", "P_NormalBold", "P_Large", "P_LargeBold", "P_TitleBar", "P_LargeTitleBar", "P_DigitWheel",
// "P_Monospaced", and the symbols "P_CvGlyphs" and "P_WebSymbols". UI thread only.
#include "glintory/FontCache.h"
#include "vcl/SysUtils.h"

struct HINSTANCE__;  // Windows' own name behind HMODULE
class TQuickFont;

void InitQuickFont();  // once; tells the user when the library is missing, and then all works but no text is drawn
void DoneQuickFont();

// ---- The library. It holds more than fonts, which other units look up.
void LoadFontCacheLibrary();
HINSTANCE__* FontCacheLibrary();                                                         // null when it is missing
IFontCacheFont* AcquireFontObject(const String& fileName, const TQFFontParams& params);  // may be null
void ReleaseFontObject(IFontCacheFont*& font);

// ---- Folders: Windows' own, then the one that comes with the library
void AddFontFolder(const String& path);
String FontFolder(size_t index);             // with its final "\"; empty past the last one
String ResolveFontFile(const String& name);  // a name without a folder or extension is looked for; empty stays empty

// ---- Presets, found by their names in any letter case
int FindFontPreset(const String& name);           // -1: none
const TQuickFont* FontPreset(int index);          // null for -1
void RegisterFontPreset(const TQuickFont& font);  // a copy, in place of one with the same name
