#pragma once
// The tag at the beginning of MP3 files: versions 2.2 and 2.3 are read, 2.3 is written. All texts are in the system's
// code page.
#include <cstdint>
#include <span>

#include "vcl/Classes.h"

class TID3v2 : public TObject {
public:
    void ResetData();
    bool ReadFromFile(const String& fileName);  // False when there aren't even ten bytes; never raises
    void ReadFromBytes(std::span<const uint8_t> file);

    AnsiString ToBytes() const;  // as it stands in a file
    // Puts the tag in place of the file's old one. On False the file is as it was.
    bool SaveToFile(const String& fileName) const;

    void SetTitle(const AnsiString& text);
    void SetArtist(const AnsiString& text);
    void SetYear(const AnsiString& text);
    void SetGenre(const AnsiString& text);
    void SetComment(const AnsiString& text);
    void SetLink(const AnsiString& text);
    void SetEncoder(const AnsiString& text);
    void SetBPM(const AnsiString& text);

    bool Exists = false;
    uint8_t Version = 0;  // 2 for 2.2, 3 for 2.3; of other versions nothing else is read
    int Size = 0;         // with its header
    AnsiString Title, Artist, Album, Year, Genre, Comment, Link, Encoder, BPM;
    uint8_t Track = 0;

private:
    void SetFrame(std::string_view id, std::span<const uint8_t> data);
};

// How many bytes a tag takes at the beginning of a file, of which at least the first ten are given. 0 without a tag and
// when it would be longer than the file.
int64_t ID3v2Size(std::span<const uint8_t> head, int64_t fileSize);
