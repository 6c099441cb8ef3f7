/*
 * Loads the font library, lends out its font objects, finds font files and keeps the named fonts
 * of the program. InitQuickFont loads the library and then builds the presets, and DoneQuickFont
 * takes both down again. Font objects are counted as they are acquired and released, which tells
 * the shutdown whether the library can be unloaded. Everything is kept in global variables without
 * a lock.
 */
#include "graphics/FontLibrary.h"

#include <windows.h>

#include <shlobj.h>

#include "core/CvLibrary.h"
#include "core/FileTools.h"
#include "core/SharedLibrary.h"
#include "core/WinTools.h"
#include "graphics/QuickFont.h"

static TSharedLibrary Library;
// Null while the library isn't loaded or lacks the function; AcquireFontObject then has no fonts
// to give.
static decltype(&FontCache_AcquireFont) AcquireFromLibrary;
static std::vector<String> Folders;
static std::vector<std::unique_ptr<TQuickFont>> Presets;
static bool Initialised;
static int ObjectsInUse;

// ---- The library

void LoadFontCacheLibrary() {
    const auto bind = [](HMODULE dll) {
        BindFunction(dll, AcquireFromLibrary, "FontCache_AcquireFont");
        return true;  // without it there are no fonts, but folders
    };
    // A failure is reported but stops nothing: the program goes on without font objects.
    if (!Library.Load(L"Glintory.dll", bind))
        ShowMessage(L"Glintory DLL not found!", L"Failed to load Glintory", MB_OK);
}

HMODULE FontCacheLibrary() {
    return Library.Module();
}

IFontCacheFont* AcquireFontObject(const String& fileName, const TQFFontParams& params) {
    if (!AcquireFromLibrary) return nullptr;
    IFontCacheFont* const font = AcquireFromLibrary(StringToAnsi(fileName).c_str(), &params);
    // Only real objects count. Each must come back through ReleaseFontObject, or the library stays
    // loaded at the end.
    if (font) ++ObjectsInUse;
    return font;
}

// Clears the caller's pointer, so that a second call does nothing and the count stays right.
void ReleaseFontObject(IFontCacheFont*& font) {
    if (!font) return;
    font->Release();
    font = nullptr;
    --ObjectsInUse;
}

// ---- Folders

void AddFontFolder(const String& path) {
    if (path.empty()) return;
    // Every folder ends in a backslash, so file names can simply be appended.
    Folders.push_back(path.back() == L'\\' ? path : path + L'\\');
}

// Past the end the result is empty, and a file name added to it stays without a folder.
String FontFolder(size_t index) {
    return index < Folders.size() ? Folders[index] : String();
}

// A name without an extension gets .ttf, and one without a path is tried in the first folder. If
// it isn't there, or not at the path given, the bare name is looked for in all folders. The result
// may name a file that doesn't exist, so callers can't take it as proof.
String ResolveFontFile(const String& name) {
    if (name.empty()) return name;
    String file = ExtractFileExt(name).empty() ? name + L".ttf" : name;
    if (ExtractFilePath(file).empty()) file = FontFolder(0) + file;
    if (FileExistsQuiet(file)) return file;
    const String bare = ExtractFileName(file);
    // From the last folder to the first, so those added later win. The test comes before the
    // decrement takes effect, which lets an unsigned index stop after 0.
    for (size_t i = Folders.size(); i-- > 0;)
        if (FileExistsQuiet(Folders[i] + bare)) return Folders[i] + bare;
    return FontFolder(0) + bare;
}

// The shared folder; a machine on which nobody registered it has the fonts where the library was found.
static String ShippedFontFolder() {
    String folder = GetSharedDllFolder();
    if (folder.empty() && Library) {
        wchar_t path[MAX_PATH];
        // The returned length bounds the string; after a failure it is 0 and the folder stays
        // empty.
        folder = ExtractFilePath({path, GetModuleFileNameW(Library.Module(), path, MAX_PATH)});
    }
    return folder + L"Artwork\\Fonts\\";
}

// ---- Presets

int FindFontPreset(const String& name) {
    for (size_t i = 0; i < Presets.size(); ++i)
        if (SameText(Presets[i]->Name(), name)) return int(i);
    return -1;
}

// Takes -1 from FindFontPreset and gives null. The pointer holds until a preset of the same name
// replaces this one or DoneQuickFont clears them.
const TQuickFont* FontPreset(int index) {
    return index < 0 ? nullptr : Presets[size_t(index)].get();
}

void RegisterFontPreset(const TQuickFont& font) {
    // Copied before anything is replaced, because the font passed in may be the very preset that
    // goes. A replacement keeps its index.
    auto copy = std::make_unique<TQuickFont>(font);
    const int index = FindFontPreset(font.Name());
    if (index < 0)
        Presets.push_back(std::move(copy));
    else
        Presets[size_t(index)] = std::move(copy);
}

// Bold looks come from the weight; the letters then stand further apart by as much.
static void SetBoldness(TQuickFont& font, float weight) {
    font.SetWeight(weight);
    font.XSpacing = weight;
}

static void CreateFontPresets() {
    // The order matters: folder 0 must be the system's, as the tests for installed fonts below
    // look there and ResolveFontFile falls back to it.
    AddFontFolder(GetShellFolder(CSIDL_FONTS));
    AddFontFolder(ShippedFontFolder());
    // Decided once for all presets, whose weights and spacings depend on which font is found.
    const bool segoe = FileExistsQuiet(FontFolder(0) + L"segoeui.ttf");
    const wchar_t* const plain = segoe ? L"segoeui" : L"OpenSans-Regular";

    const auto add = [](const wchar_t* name, const wchar_t* source, float height, auto setUp) {
        TQuickFont font;
        // A source must have been added earlier. Height and setUp follow, so they override what it
        // brings; registering comes last, because it stores a copy.
        if (source) font.SetName(source);
        font.SetHeight(height);
        setUp(font);
        font.SetPresetName(name);
        font.RegisterAsPreset();
    };
    const auto same = [](TQuickFont&) {};

    add(L"P_SmallBold", nullptr, 9, [&](TQuickFont& font) {
        font.SetFile(plain);
        SetBoldness(font, 0.65f);
    });
    add(L"P_Small", nullptr, 9, [&](TQuickFont& font) {
        font.SetFile(plain);
        font.SetWeight(0.1f);
        font.XSpacing = segoe ? 0.1 : 0.3;
    });
    add(L"P_Tiny", nullptr, 7, [&](TQuickFont& font) {
        font.SetFile(segoe ? L"segoeui" : L"tahoma");
        font.SetWeight(segoe ? 1 : 0.7f);
        font.XSpacing = segoe ? 2 : 1.7;
        font.SetSharpness(1.5f);
        font.SetAspect(0.8f);
    });
    add(L"P_Tiny2", L"P_Tiny", 7, [](TQuickFont& font) { font.SetAspect(0.9f); });
    add(L"P_Normal", nullptr, 11, [&](TQuickFont& font) {
        font.SetFile(plain);
        if (segoe) return;
        font.SetWeight(-0.075f);
        font.SetAspect(0.96f);
    });
    add(L"P_NormalLight", L"P_Normal", 11, [](TQuickFont& font) {
        // Without the lighter font file a negative weight thins the normal one.
        if (FileExistsQuiet(FontFolder(0) + L"segoeuisl.ttf"))
            font.SetFile(L"segoeuisl");
        else
            SetBoldness(font, -0.2f);
    });
    // Used for two presets, so that normal bold text and title bars start out alike.
    const auto bold = [&](TQuickFont& font) {
        font.SetFile(plain);
        if (!segoe) font.SetAspect(0.96f);
        SetBoldness(font, 0.5f);
    };
    add(L"P_NormalBold", nullptr, 11, bold);
    add(L"P_Large", L"P_Normal", 13, same);
    add(L"P_LargeBold", L"P_NormalBold", 13, same);
    add(L"P_TitleBar", nullptr, 11, bold);
    add(L"P_LargeTitleBar", L"P_TitleBar", 13, same);
    add(L"P_DigitWheel", nullptr, 18, [](TQuickFont& font) {
        font.SetFile(L"OpenSans-CondLight");
        SetBoldness(font, 0.2f);
    });
    add(L"P_Monospaced", nullptr, 11, [&](TQuickFont& font) { font.SetFile(segoe ? L"consola" : L"lucon"); });

    const auto symbols = [](const wchar_t* file, uint32_t options) {
        // Captured by value: the function returned here runs after symbols has ended.
        return [=](TQuickFont& font) {
            font.SetFile(file);
            font.SetOptions(options);
            font.SetFilter(QFF_Sharper);
            font.SetHinting(QFH_Internal);
        };
    };
    // These names bring their extensions, so no .ttf is added to them.
    add(L"P_CvGlyphs", nullptr, 16, symbols(L"CvGlyphsEx.cvfont", QFO_Symbols));
    add(L"P_WebSymbols", nullptr, 16, symbols(L"WebSymbols-Regular.otf", QFO_Symbols | QFO_WebSymbols));
}

void InitQuickFont() {
    if (Initialised) return;
    Initialised = true;
    // The library goes first: the folder of the shipped fonts may have to be derived from its
    // path.
    LoadFontCacheLibrary();
    CreateFontPresets();
}

void DoneQuickFont() {
    if (!Initialised) return;
    Initialised = false;
    // Presets go before the count is tested, since fonts may give back their objects as they are
    // destroyed.
    Presets.clear();
    Folders.clear();
    // Later requests then get null instead of a call into a library that may be gone.
    AcquireFromLibrary = nullptr;
    if (ObjectsInUse == 0)
        Library.Free();
    else
        Library.Keep();  // some font outlives us, and its object's code must stay
}
