/*
 * Keeps a table of the fonts that the Windows registry lists and finds the file of a family in it.
 * Loading splits registry entries into family names and style bits; lookups then search that table
 * alone. The table has no lock, so loading and clearing must not overlap a lookup on another
 * thread.
 */
#include "graphics/QuickFont_Util.h"

#include <windows.h>

#include <algorithm>
#include <cstdlib>

static TFontArray InstalledFonts;

bool RemoveSubString(String& text, const String& sub) {
    const size_t at = text.find(sub);
    if (at == String::npos) return false;
    text.erase(at, sub.size());
    return true;
}

// "Arial Bold Italic (TrueType)" becomes the family "Arial" with style 3. Entries of other file
// types, or with neither suffix, add nothing.
void AddFontEntries(TFontArray& table, String name, const String& file) {
    const String extension = LowerCase(ExtractFileExt(file));
    if (extension != L".ttf" && extension != L".ttc" && extension != L".otf") return;
    if (!RemoveSubString(name, L"(TrueType)") && !RemoveSubString(name, L"(OpenType)")) return;
    // The last part ends where the text ends, which puts begin one past the size and stops the
    // loop.
    for (size_t begin = 0; begin <= name.size();) {  // a collection names several families
        const size_t end = std::min(name.find(L'&', begin), name.size());
        String family = name.substr(begin, end - begin);
        begin = end + 1;
        uint8_t style = 0;
        if (RemoveSubString(family, L" Bold")) style |= fsfBold;
        if (RemoveSubString(family, L" Italic")) style |= fsfItalic;
        if (RemoveSubString(family, L" Underline")) style |= fsfUnderline;
        if (RemoveSubString(family, L" Strikeout")) style |= fsfStrikeout;
        table.push_back({Trim(family), file, style});
    }
}

void LoadInstalledFonts() {
    InstalledFonts.clear();
    HKEY key;
    if (RegOpenKeyExW(HKEY_LOCAL_MACHINE, L"Software\\Microsoft\\Windows NT\\CurrentVersion\\Fonts", 0, KEY_READ,
                      &key) != ERROR_SUCCESS)
        return;
    wchar_t name[512], file[1024];
    for (DWORD index = 0;; ++index) {
        // The size leaves out one character, since registry text may come without its closing zero
        // and one is appended below.
        DWORD nameLength = 512, size = sizeof file - sizeof(wchar_t), type = 0;
        const LSTATUS status =
            RegEnumValueW(key, index, name, &nameLength, nullptr, &type, reinterpret_cast<BYTE*>(file), &size);
        if (status == ERROR_MORE_DATA) continue;  // no font has such a name
        if (status != ERROR_SUCCESS) break;
        if (type != REG_SZ) continue;
        file[size / sizeof(wchar_t)] = 0;
        AddFontEntries(InstalledFonts, {name, nameLength}, file);
    }
    RegCloseKey(key);
}

void ClearInstalledFonts() {
    InstalledFonts = {};
}

// Bold and italic weigh 1 each, underline and strikeout nothing. Without an exact match an equal
// weight wins, then a plain font, then the smallest difference: asked for bold italic with only
// regular and bold present, it gives regular.
int FindFontFile(const TFontArray& table, const String& name, uint8_t style, String& fileName, uint8_t& foundStyle) {
    const auto weight = [](uint8_t s) { return (s & fsfBold ? 1 : 0) + (s & fsfItalic ? 1 : 0); };
    const TFontRecord *nearest = nullptr, *plain = nullptr;
    int distance = INT32_MAX;
    const auto answer = [&](const TFontRecord& font, int result) {
        fileName = font.FileName;
        foundStyle = font.Style;
        return result;
    };
    for (const TFontRecord& font : table) {
        if (font.Name != name) continue;
        if (font.Style == style) return answer(font, 1);
        if (weight(font.Style) == 0) plain = &font;
        const int d = std::abs(weight(font.Style) - weight(style));
        if (d < distance) {
            distance = d;
            nearest = &font;
        }
    }
    fileName.clear();
    foundStyle = 0;
    if (!nearest) return 0;
    return answer(distance > 0 && plain ? *plain : *nearest, 2);
}

int FindInstalledFontFile(const String& name, uint8_t style, String& fileName, uint8_t& foundStyle) {
    return FindFontFile(InstalledFonts, name, style, fileName, foundStyle);
}
