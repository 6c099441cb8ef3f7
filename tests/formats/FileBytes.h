#pragma once
// The files of the tests: small ones built byte by byte, and those exchanged with other programs.
#include <cstdint>
#include <cstdlib>
#include <string_view>
#include <vector>

#include "vcl/Classes.h"

class TFileBytes {
public:
    TFileBytes& Text(std::string_view text) {
        Bytes.insert(Bytes.end(), text.begin(), text.end());
        return *this;
    }
    template <int Size>
    TFileBytes& Big(auto... values) {
        return (Put<Size>(uint64_t(values), true), ..., *this);
    }
    template <int Size>
    TFileBytes& Little(auto... values) {
        return (Put<Size>(uint64_t(values), false), ..., *this);
    }
    TFileBytes& Zeros(size_t count) {
        Bytes.resize(Bytes.size() + count);
        return *this;
    }
    TFileBytes& Add(const TFileBytes& other) {
        Bytes.insert(Bytes.end(), other.Bytes.begin(), other.Bytes.end());
        return *this;
    }
    // An identifier, a big-endian size and the content, padded to an even length.
    TFileBytes& Chunk(std::string_view id, const TFileBytes& content) {
        return Text(id).template Big<4>(content.Bytes.size()).Add(content).Zeros(content.Bytes.size() % 2);
    }
    operator const std::vector<uint8_t>&() const { return Bytes; }

    std::vector<uint8_t> Bytes;

private:
    template <int Size>
    void Put(uint64_t value, bool big) {
        for (int i = 0; i < Size; ++i) Bytes.push_back(uint8_t(value >> 8 * (big ? Size - 1 - i : i)));
    }
};

inline void WriteFile(const String& name, const std::vector<uint8_t>& bytes) {
    TFileStream(name, fmCreate).WriteBuffer(bytes.data(), bytes.size());
}

// Where the scripts that exchange files with other programs keep them; empty when the test doesn't run in one.
inline String ExchangeFolder() {
    const wchar_t* folder = _wgetenv(L"HALVORIN_EXCHANGE");
    return folder ? String(folder) + L"\\" : String();
}

// ---- Samples of the formats that we only read

inline TFileBytes AIFFRate(int rate) {  // as an 80-bit float, of rates from 32768 to 65535
    return TFileBytes().Big<2>(0x400E).Big<8>(uint64_t(rate) << 48);
}

// 1000 stereo frames with a sustain loop 100..800, two more markers, a tempo and transients.
inline TFileBytes MakeAIFF() {
    TFileBytes sound;
    sound.Zeros(8);
    for (int i = 0; i < 1000; ++i) sound.Big<2>(i, -i);
    const auto marker = [](int id, int position, std::string_view name) {  // names of even length
        return TFileBytes().Big<2>(id).Big<4>(position).Big<1>(name.size()).Text(name).Zeros(1);
    };
    TFileBytes marks;
    marks.Big<2>(4)
        .Add(marker(1, 100, "ab"))
        .Add(marker(2, 800, ""))
        .Add(marker(3, 500, "hook"))
        .Add(marker(9, 200, ""));
    TFileBytes chunks;
    chunks.Text("AIFF")
        .Chunk("NAME", TFileBytes().Text("Hall"))
        .Chunk("COMM", TFileBytes().Big<2>(2).Big<4>(1000).Big<2>(16).Add(AIFFRate(48000)))
        .Chunk("MARK", marks)
        .Chunk("INST", TFileBytes().Big<1>(50, -20, 10, 90, 1, 126).Big<2>(0, 1, 1, 2).Zeros(6))
        .Chunk("basc", TFileBytes().Big<4>(1, 2).Zeros(8).Big<2>(1))
        .Chunk("trns", TFileBytes().Zeros(74).Big<2>(1).Big<2>(0).Big<4>(300).Zeros(18))
        .Chunk("SSND", sound);
    return TFileBytes().Chunk("FORM", chunks);
}

// Four slices, the last position ends the last of them.
inline TFileBytes MakeGrid(double tempo = 97.5, int bars = 2) {
    constexpr uint32_t scramble = 70001, mask = scramble * scramble;
    uint64_t bits;
    static_assert(sizeof bits == sizeof tempo);
    __builtin_memcpy(&bits, &tempo, sizeof bits);
    TFileBytes file;
    file.Little<4>(51).Text("Vodo-R Grid").Zeros(16).Little<8>(bits).Zeros(4).Little<4>(bars, scramble, 0).Zeros(9);
    file.Little<4>(4).Little<4>(900 ^ mask, 600 ^ mask, 300 ^ mask, 0 ^ mask).Zeros(5);
    return file.Little<4>(2).Little<4>(2).Text("ab").Little<4>(4).Text("c\0d ");
}

// One beat with three slices of 100 stereo frames.
inline TFileBytes MakeLoop(int channels = 2, int ppqLength = 15360) {
    TFileBytes file;
    file.Text("HalvLoop").Little<4>(channels, 48000, 3, 120000, 120000, ppqLength, 4, 4, 16);
    file.Text("Ada").Zeros(253).Text("2024").Zeros(252).Zeros(3 * 256);
    file.Little<4>(0, 100, 5120, 100, 10240, 100);
    for (int i = 0; i < 300; ++i)
        for (int c = 0; c < channels; ++c) file.Little<2>(i * 100 * (c ? -1 : 1));
    return file;
}

// Written by the Python library mido: format 1, a tempo track and a track of notes.
inline const std::vector<uint8_t> MidiFile = {
    0x4D, 0x54, 0x68, 0x64, 0x00, 0x00, 0x00, 0x06, 0x00, 0x01, 0x00, 0x02, 0x01, 0xE0, 0x4D, 0x54, 0x72,
    0x6B, 0x00, 0x00, 0x00, 0x1B, 0x00, 0xFF, 0x58, 0x04, 0x06, 0x03, 0x18, 0x08, 0x00, 0xFF, 0x51, 0x03,
    0x07, 0xA1, 0x20, 0x87, 0x40, 0xFF, 0x51, 0x03, 0x0A, 0x2C, 0x2B, 0x00, 0xFF, 0x2F, 0x00, 0x4D, 0x54,
    0x72, 0x6B, 0x00, 0x00, 0x00, 0x2C, 0x00, 0xFF, 0x03, 0x04, 0x4B, 0x65, 0x79, 0x73, 0x00, 0xF0, 0x05,
    0x7E, 0x7F, 0x09, 0x01, 0xF7, 0x01, 0xC2, 0x05, 0x81, 0x48, 0x90, 0x3C, 0x64, 0x01, 0xFF, 0x06, 0x04,
    0x68, 0x65, 0x72, 0x65, 0x82, 0x2C, 0x90, 0x3E, 0x65, 0x14, 0x3C, 0x00, 0x00, 0xFF, 0x2F, 0x00};
