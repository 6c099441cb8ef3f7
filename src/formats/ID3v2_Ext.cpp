#include "formats/ID3v2_Ext.h"

#include <windows.h>

#include <algorithm>
#include <vector>

#include "formats/ByteReader.h"

static constexpr size_t HeaderSize = 10;
static constexpr size_t LongestText = 250;

int64_t ID3v2Size(std::span<const uint8_t> head, int64_t fileSize) {
    if (head.size() < HeaderSize || head[0] != 'I' || head[1] != 'D' || head[2] != '3') return 0;
    int64_t size = 0;
    for (const uint8_t byte : head.subspan(6, 4)) size = size << 7 | (byte & 0x7F);
    size += HeaderSize;
    return size <= fileSize ? size : 0;
}

// ---- Texts

static AnsiString TrimRight(const AnsiString& text) {
    const auto blank = [](char c) { return uint8_t(c) <= ' '; };
    return {text.begin(), std::find_if_not(text.rbegin(), text.rend(), blank).base()};
}

static AnsiString TrimBoth(const AnsiString& text) {
    const AnsiString end = TrimRight(text);
    return {std::find_if(end.begin(), end.end(), [](char c) { return uint8_t(c) > ' '; }), end.end()};
}

// Behind an encoding byte, up to a zero character. Some frames have a language and a description first.
static AnsiString FrameText(std::span<const uint8_t> data, bool withLanguage, bool withDescription) {
    if (data.empty()) return {};
    const bool wide = data[0] == 1;
    const size_t unit = wide ? 2 : 1;
    const auto isZero = [&](size_t at) { return data[at] == 0 && data[at + unit - 1] == 0; };
    size_t at = 1;
    if (withLanguage) at += 3;
    if (withDescription) {
        while (at + unit <= data.size() && !isZero(at)) at += unit;
        at += unit;
    }
    if (!wide) {
        const auto begin = data.begin() + ptrdiff_t(std::min(at, data.size()));
        return {begin, std::find(begin, data.end(), 0)};
    }
    bool bigEndian = false;
    String text;
    for (; at + 2 <= data.size() && !isZero(at); at += 2) {
        const auto character = wchar_t(bigEndian ? data[at] << 8 | data[at + 1] : data[at] | data[at + 1] << 8);
        if (character == 0xFFFE)
            bigEndian = !bigEndian;
        else if (character != 0xFEFF)
            text += character;
    }
    return StringToAnsi(text);
}

static uint8_t ExtractTrack(const AnsiString& text) {  // "7/12"
    return uint8_t(StrToIntDef(AnsiToString(text.substr(0, text.find('/'))), 0));
}

static AnsiString ExtractGenre(const AnsiString& text) {  // "(17)Rock"
    return TrimBoth(text.substr(text.rfind(')') + 1));
}

// ---- Reading

void TID3v2::ResetData() {
    Exists = false;
    Version = Track = 0;
    Size = 0;
    for (AnsiString* text : {&Title, &Artist, &Album, &Year, &Genre, &Comment, &Link, &Encoder, &BPM}) text->clear();
}

bool TID3v2::ReadFromFile(const String& fileName) try {
    ResetData();
    TFileStream file(fileName, fmOpenRead | fmShareDenyNone);
    std::vector<uint8_t> tag(HeaderSize);
    file.ReadBuffer(tag.data(), HeaderSize);
    tag.resize(size_t(std::max<int64_t>(HeaderSize, ID3v2Size(tag, file.GetSize()))));
    file.ReadBuffer(tag.data() + HeaderSize, tag.size() - HeaderSize);
    ReadFromBytes(tag);
    return true;
} catch (const std::exception&) {
    return false;
}

void TID3v2::ReadFromBytes(std::span<const uint8_t> file) {
    ResetData();
    constexpr uint8_t ExtendedHeader = 0x40, Experimental = 0x20;
    TByteReader reader(file);
    if (reader.Text(3) != "ID3") return;
    const auto version = reader.Big<uint8_t>();
    reader.Skip(1);
    if (reader.Big<uint8_t>() & (ExtendedHeader | Experimental)) return;
    Exists = true;
    Version = version;
    Size = int(ID3v2Size(file, int64_t(file.size())));
    if ((Version != 2 && Version != 3) || Size == 0) return;

    TByteReader frames(file.subspan(HeaderSize, size_t(Size) - HeaderSize));
    const size_t idSize = Version == 2 ? 3 : 4;
    while (frames.Left() > 0) {
        const std::string id = frames.Text(idSize);
        if (id[0] < 'A' || id[0] > 'Z') return;  // the padding behind the last frame
        const size_t size = Version == 2 ? frames.Big<uint32_t, 3>() : frames.Big<uint32_t>();
        if (Version == 3) frames.Skip(2);
        if (size > frames.Left()) return;
        const auto data = frames.Take(size);
        SetFrame(id, data.first(std::min(size, LongestText)));
    }
}

void TID3v2::SetFrame(std::string_view id, std::span<const uint8_t> data) {
    const auto is = [id](std::string_view version3, std::string_view version2) {
        return id == version3 || id == version2;
    };
    const bool isComment = is("COMM", "COM");
    const AnsiString text = FrameText(data, isComment, isComment || id == "WXXX");
    if (is("TIT2", "TT2")) Title = TrimBoth(text);
    if (is("TPE1", "TP1")) Artist = TrimBoth(text);
    if (is("TALB", "TAL")) Album = TrimBoth(text);
    if (is("TRCK", "TRK")) Track = ExtractTrack(text);
    if (is("TYER", "TYE")) Year = TrimBoth(text);
    if (is("TCON", "TCO")) Genre = ExtractGenre(text);
    if (isComment) {
        // Programs leave notes for themselves there, too, with a description: volumes and checksums in hexadecimal.
        const bool isDescribed = !FrameText(data, true, false).empty();
        const bool isNumbers = text.find_first_not_of("0123456789ABCDEF +") == text.npos;
        if (!isDescribed || (Comment.empty() && !isNumbers)) Comment = text;
    }
    if (id == "WXXX") Link = text;
    if (is("TENC", "TEN")) Encoder = text;
    if (is("TBPM", "TBP")) BPM = text;
}

void TID3v2::SetTitle(const AnsiString& text) {
    Title = TrimRight(text);
}
void TID3v2::SetArtist(const AnsiString& text) {
    Artist = TrimRight(text);
}
void TID3v2::SetYear(const AnsiString& text) {
    Year = TrimRight(text);
}
void TID3v2::SetGenre(const AnsiString& text) {
    Genre = TrimRight(text);
}
void TID3v2::SetComment(const AnsiString& text) {
    Comment = TrimRight(text);
}
void TID3v2::SetLink(const AnsiString& text) {
    Link = TrimBoth(text);
}
void TID3v2::SetEncoder(const AnsiString& text) {
    Encoder = TrimBoth(text);
}
void TID3v2::SetBPM(const AnsiString& text) {
    BPM = TrimBoth(text);
}

// ---- Writing

// Replaces the tag at the file's beginning. The new file takes the old one's place only when it is complete.
static bool RebuildFile(const String& fileName, const AnsiString& tag) try {
    if (!FileExists(fileName) || !SetFileAttributesW(fileName.c_str(), FILE_ATTRIBUTE_NORMAL)) return false;
    TSafeFileStream rebuilt(fileName);
    {
        TFileStream old(fileName, fmOpenRead | fmShareExclusive);
        const int64_t size = old.GetSize();
        uint8_t head[HeaderSize];
        old.ReadBuffer(head, HeaderSize);
        const int64_t oldTag = ID3v2Size(head, size);
        old.SetPosition(oldTag);
        rebuilt.WriteBuffer(tag.data(), tag.size());
        if (size > oldTag) rebuilt.CopyFrom(old, size - oldTag);
    }
    rebuilt.Commit();
    return true;
} catch (const std::exception&) {
    return false;
}

AnsiString TID3v2::ToBytes() const {
    const auto withLanguage = [](const AnsiString& text) {
        return text.empty() ? text : AnsiString("eng\0", 4) + text;
    };
    const std::pair<const char*, AnsiString> frames[] = {
        {"TIT2", Title},
        {"TPE1", Artist},
        {"TALB", Album},
        {"TRCK", Track ? std::to_string(Track) : AnsiString()},
        {"TYER", Year},
        {"TCON", Genre},
        {"COMM", withLanguage(Comment)},
        {"WXXX", withLanguage(Link)},
        {"TENC", Encoder},
        {"TBPM", BPM},
    };
    AnsiString body;
    for (const auto& [id, text] : frames) {
        if (text.empty()) continue;
        const size_t size = text.size() + 1;
        body += id;
        for (const int shift : {24, 16, 8, 0}) body += char(size >> shift);
        body += AnsiString(3, '\0');  // two bytes of flags, then the encoding: 8-bit
        body += text;
    }
    AnsiString header("ID3\3\0\0", 6);
    for (const int shift : {21, 14, 7, 0}) header += char(body.size() >> shift & 0x7F);
    return header + body;
}

bool TID3v2::SaveToFile(const String& fileName) const {
    return RebuildFile(fileName, ToBytes());
}
