// Finds and opens font files. Each is opened once and stays mapped into memory.
#pragma once
#include <ft2build.h>
#include FT_FREETYPE_H

#include <memory>
#include <string>
#include <vector>

class TFontFile {
public:
    static std::unique_ptr<TFontFile> Open(FT_Library library, const std::wstring& path);  // null when it can't be read
    TFontFile(const TFontFile&) = delete;
    TFontFile& operator=(const TFontFile&) = delete;
    ~TFontFile();

    FT_Face Face = nullptr;

private:
    TFontFile() = default;
    const void* View = nullptr;
};

class TFontFiles {
public:
    TFontFiles() = default;
    TFontFiles(const TFontFiles&) = delete;
    TFontFiles& operator=(const TFontFiles&) = delete;
    ~TFontFiles();

    // The file, or the one of that name that came with this library, or for letters the most similar of those. May be
    // null.
    TFontFile* Find(const char* path, bool symbols);
    // One with a character that the wanted font lacks; null when there is none.
    TFontFile* FindWith(char32_t character);

private:
    void Start();  // not when the library is loaded: too much work for that moment
    TFontFile* Open(const std::wstring& path);

    FT_Library Library = nullptr;
    // With those that could not be opened, so that nobody tries again.
    std::vector<std::pair<std::wstring, std::unique_ptr<TFontFile>>> Files;
    std::wstring OwnFolder, WindowsFolder;
};
