#include "formats/ID3v1.h"

#include <algorithm>
#include <string_view>

#include "formats/ByteReader.h"

// clang-format off
static constexpr std::string_view Genres[] = {
    "Blues", "Classic Rock", "Country", "Dance", "Disco", "Funk", "Grunge", "Hip-Hop", "Jazz", "Metal", "New Age",
    "Oldies", "Other", "Pop", "R&B", "Rap", "Reggae", "Rock", "Techno", "Industrial", "Alternative", "Ska",
    "Death Metal", "Pranks", "Soundtrack", "Euro-Techno", "Ambient", "Trip-Hop", "Vocal", "Jazz+Funk", "Fusion",
    "Trance", "Classical", "Instrumental", "Acid", "House", "Game", "Sound Clip", "Gospel", "Noise", "AlternRock",
    "Bass", "Soul", "Punk", "Space", "Meditative", "Instrumental Pop", "Instrumental Rock", "Ethnic", "Gothic",
    "Darkwave", "Techno-Industrial", "Electronic", "Pop-Folk", "Eurodance", "Dream", "Southern Rock", "Comedy",
    "Cult", "Gangsta", "Top 40", "Christian Rap", "Pop/Funk", "Jungle", "Native American", "Cabaret", "New Wave",
    "Psychadelic", "Rave", "Showtunes", "Trailer", "Lo-Fi", "Tribal", "Acid Punk", "Acid Jazz", "Polka", "Retro",
    "Musical", "Rock & Roll", "Hard Rock", "Folk", "Folk-Rock", "National Folk", "Swing", "Fast Fusion", "Bebob",
    "Latin", "Revival", "Celtic", "Bluegrass", "Avantgarde", "Gothic Rock", "Progressive Rock", "Psychedelic Rock",
    "Symphonic Rock", "Slow Rock", "Big Band", "Chorus", "Easy Listening", "Acoustic", "Humour", "Speech", "Chanson",
    "Opera", "Chamber Music", "Sonata", "Symphony", "Booty Bass", "Primus", "Porn Groove", "Satire", "Slow Jam",
    "Club", "Tango", "Samba", "Folklore", "Ballad", "Power Ballad", "Rhythmic Soul", "Freestyle", "Duet", "Punk Rock",
    "Drum Solo", "A capella", "Euro-House", "Dance Hall",
};
// clang-format on
static_assert(std::size(Genres) == 126);

static constexpr int TagSize = 128;

static AnsiString TrimmedText(TByteReader& tag, size_t width) {
    AnsiString text = tag.Text(width);
    text = text.substr(0, text.find('\0'));
    text.erase(0, text.find_first_not_of(' '));
    text.erase(text.find_last_not_of(' ') + 1);
    return text;
}

void TID3Tag::Set(AnsiString& field, const AnsiString& value) {
    if (field == value) return;
    field = value;
    Modified = true;
}

void TID3Tag::SetFileName(const String& name) {
    if (name == FileName) return;
    FileName = name;
    if (FileExists(name)) ReadTag();
}

void TID3Tag::ReadTag() {
    TFileStream file(FileName, fmOpenRead | fmShareDenyNone);
    const int64_t size = file.GetSize();
    uint8_t bytes[TagSize] = {};
    if (size >= TagSize) {
        file.SetPosition(size - TagSize);
        file.ReadBuffer(bytes, TagSize);
    }
    TByteReader tag(bytes);
    const bool found = tag.Text(3) == "TAG";
    TagOffset = uint32_t(found ? size - TagSize : size);
    if (!found) tag.Skip(TagSize);
    Title = TrimmedText(tag, 30);
    Artist = TrimmedText(tag, 30);
    Album = TrimmedText(tag, 30);
    Year = TrimmedText(tag, 4);
    Comment = TrimmedText(tag, 30);
    const uint8_t genre = found ? tag.Big<uint8_t>() : 255;
    Genre = genre < std::size(Genres) ? Genres[genre] : "Unknown";
}

void TID3Tag::WriteTag() {
    if (!Modified) return;
    AnsiString tag = "TAG";
    const auto add = [&tag](AnsiString text, size_t width) {
        text.resize(width, ' ');
        tag += text;
    };
    add(Title, 30);
    add(Artist, 30);
    add(Album, 30);
    add(Year, 4);
    add(Comment, 30);
    const auto genre = std::find_if(std::begin(Genres), std::end(Genres), [this](std::string_view name) {
        return SameText(AnsiToString(name), AnsiToString(Genre));
    });
    tag += genre == std::end(Genres) ? char(255) : char(genre - std::begin(Genres));

    TFileStream file(FileName, fmOpenReadWrite | fmShareDenyWrite);
    file.SetPosition(TagOffset);
    file.WriteBuffer(tag.data(), tag.size());
    Modified = false;
}
