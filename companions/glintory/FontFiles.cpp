/*
 * Maps font files into memory, opens them with FreeType and falls back to other files when one
 * can't be used. Find and FindWith both go through TFontFiles::Open, whose list remembers each
 * path with its font or with null. The first Find starts FreeType; before that FindWith gets
 * nothing. The list owns the fonts, so pointers that were handed out last as long as it does.
 */
#include "glintory/FontFiles.h"

#include "glintory/OwnFolder.h"

// ---- One file

std::unique_ptr<TFontFile> TFontFile::Open(FT_Library library, const std::wstring& path) {
    const HANDLE file = CreateFileW(path.c_str(), GENERIC_READ, FILE_SHARE_READ | FILE_SHARE_DELETE, nullptr,
                                    OPEN_EXISTING, FILE_ATTRIBUTE_NORMAL, nullptr);
    if (file == INVALID_HANDLE_VALUE) return nullptr;
    std::unique_ptr<TFontFile> font(new TFontFile);
    LARGE_INTEGER size{};
    GetFileSizeEx(file, &size);
    const HANDLE mapping = CreateFileMappingW(file, nullptr, PAGE_READONLY, 0, 0, nullptr);
    // The mapping keeps the file open, and the view below keeps the mapping, so both handles can
    // go at once.
    CloseHandle(file);
    if (!mapping) return nullptr;
    font->View = MapViewOfFile(mapping, FILE_MAP_READ, 0, 0, 0);
    CloseHandle(mapping);
    // FT_Long has 32 bits on Windows. From here on, each early return leaves the cleaning up to
    // the destructor of "font".
    if (!font->View || size.QuadPart > INT32_MAX) return nullptr;
    if (FT_New_Memory_Face(library, static_cast<const FT_Byte*>(font->View), FT_Long(size.QuadPart), 0, &font->Face))
        return nullptr;
    if (!FT_IS_SCALABLE(font->Face)) return nullptr;
    // Symbol fonts may have their characters in a page of private ones only.
    if (!font->Face->charmap && font->Face->num_charmaps > 0) FT_Set_Charmap(font->Face, font->Face->charmaps[0]);
    return font;
}

// FreeType reads from the view as long as the face exists, so the face goes first.
TFontFile::~TFontFile() {
    if (Face) FT_Done_Face(Face);
    if (View) UnmapViewOfFile(View);
}

// ---- All of them

void TFontFiles::Start() {
    if (FT_Init_FreeType(&Library)) Library = nullptr;
    OwnFolder = FolderOfThisLibrary() + L"Artwork\\Fonts\\";
    wchar_t windows[MAX_PATH];
    WindowsFolder = std::wstring(windows, GetWindowsDirectoryW(windows, MAX_PATH)) + L"\\Fonts\\";
}

TFontFiles::~TFontFiles() {
    // Closing FreeType frees the faces that are left, so the files must give theirs back before.
    Files.clear();
    if (Library) FT_Done_FreeType(Library);
}

TFontFile* TFontFiles::Open(const std::wstring& path) {
    if (!Library) return nullptr;
    for (const auto& file : Files)
        if (_wcsicmp(file.first.c_str(), path.c_str()) == 0) return file.second.get();
    // The list may move its entries when it grows, but the fonts lie behind pointers and stay
    // where they are.
    Files.emplace_back(path, TFontFile::Open(Library, path));
    return Files.back().second.get();
}

TFontFile* TFontFiles::Find(const char* path, bool symbols) {
    if (!Library) Start();
    wchar_t wide[1024];
    if (MultiByteToWideChar(CP_ACP, 0, path, -1, wide, 1024) == 0) return nullptr;
    if (TFontFile* file = Open(wide)) return file;
    std::wstring name(wide);
    // Without a separator find_last_of gives npos, and npos + 1 is 0: nothing is erased.
    name.erase(0, name.find_last_of(L"\\/:") + 1);
    if (TFontFile* file = Open(OwnFolder + name)) return file;
    if (symbols) return nullptr;
    CharLowerW(name.data());
    for (const wchar_t* monospaced : {L"consola", L"lucon", L"cour", L"mono"})
        if (name.find(monospaced) != name.npos) return Open(OwnFolder + L"DejaVuSansMono.ttf");
    return Open(OwnFolder + L"OpenSans-Regular.ttf");
}

TFontFile* TFontFiles::FindWith(char32_t character) {
    const auto has = [&](TFontFile* file) { return file && FT_Get_Char_Index(file->Face, character) != 0; };
    if (TFontFile* file = Open(OwnFolder + L"OpenSans-Regular.ttf"); has(file)) return file;
    // Windows' own for the world's scripts, and for pictures.
    for (const wchar_t* name :
         {L"segoeui.ttf", L"tahoma.ttf", L"seguisym.ttf", L"msyh.ttc", L"simsun.ttc", L"YuGothR.ttc", L"msgothic.ttc",
          L"malgun.ttf", L"msjh.ttc", L"Nirmala.ttf", L"LeelawUI.ttf", L"ebrima.ttf", L"gadugi.ttf", L"arialuni.ttf"})
        if (TFontFile* file = Open(WindowsFolder + name); has(file)) return file;
    if (TFontFile* file = Open(OwnFolder + L"DejaVuSansMono.ttf"); has(file)) return file;
    return nullptr;
}
