#pragma once
// The small routines that every unit uses: texts, whole numbers, memory, a scratch buffer, progress reports.
#include <array>
#include <atomic>
#include <cstdint>
#include <cstring>
#include <iosfwd>
#include <memory>
#include <utility>

#include "vcl/Classes.h"

// ---- Progress of long operations
//
// Code that takes long reports to its own thread and never needs to know whether anyone listens. A plug-in instance
// listens on the UI thread and passes on to the host; reports from other threads go nowhere.
struct TThreadProgress {
    // (Sender, Position, Total). Sender may be null; without a positive Total there is only the caption to show.
    TMethod<void(TObject*, int, int)> Hook;
    String Caption;  // what is being done: "Filtering..."
};
TThreadProgress& ThreadProgress();  // the calling thread's own record

// Work that comes in the midst of other work tells nobody how far it is: who listens may end the other one.
class TNoProgress {
public:
    TNoProgress() : Outer(std::exchange(ThreadProgress(), {})) {}
    TNoProgress(const TNoProgress&) = delete;
    TNoProgress& operator=(const TNoProgress&) = delete;
    ~TNoProgress() { ThreadProgress() = Outer; }

private:
    const TThreadProgress Outer;
};

void ReportProgress(TObject* sender, int position, int total);
void ReportProgressText(TObject* sender, const String& caption, int position, int total);

// ---- Texts
String SplitToken(String& text);                        // cuts off and returns what stands before the first ","
String PadInt(int64_t value, int width, wchar_t fill);  // -5, 3, '0' gives "-005"
String CutComment(std::wstring_view text);              // what stands before " #"
String ExtractFileNameNoExt(std::wstring_view path);    // neither folder nor extension
String LowerFileName(std::wstring_view path);           // without folder, lower case
void AddTrailingBackslash(String& folder);              // an empty text stays empty
void AddTrailingBackslashA(AnsiString& folder);
void RemoveTrailingBackslash(String& folder);
String FormatTimeText(double seconds);                           // "5:250", "1:05:250": minutes, seconds, thousandths
String RoundToText(double value, int decimals);                  // no more decimals than needed
bool OpenTextFile(std::ifstream& file, const String& fileName);  // False when it can't be read

// The index of the element that equals the text exactly, or -1.
template <class Texts>
int IndexOfText(std::wstring_view text, const Texts& values) {
    int index = 0;
    for (const auto& value : values) {
        if (text == value) return index;
        ++index;
    }
    return -1;
}

// ---- Numbers
constexpr double InvSqrt2 = 0.70710678118654752440;
constexpr double InvSqrt3 = 0.57735026918962576451;

constexpr std::array<const wchar_t*, 12> NoteNames = {L"C",  L"C#", L"D",  L"D#", L"E",  L"F",
                                                      L"F#", L"G",  L"G#", L"A",  L"A#", L"B"};
bool IsBlackKey(int note);  // MIDI notes from -1200 up

float PointAngle(float y, float x);  // in (0, 2 pi]: up is 2 pi, right 3/2 pi, down pi, left 1/2 pi
void SinCosSingle(float theta, float& sin, float& cos);

constexpr bool InRangeInt64(int64_t v, int64_t min, int64_t max) {
    return v >= min && v <= max;
}
constexpr int64_t MinInt64(int64_t a, int64_t b) {
    return a < b ? a : b;
}
constexpr int64_t EnsureRangeInt64(int64_t v, int64_t lo, int64_t hi) {
    return MinInt64(v < lo ? lo : v, hi);
}
int64_t MulDiv64(int64_t a, int64_t b, int64_t c);       // a * b / c with a 128-bit product, truncated
int64_t MulDivRound64(int64_t a, int64_t b, int64_t c);  // the same, halves rounded up
constexpr uint32_t DivModU(uint32_t a, uint32_t b, uint32_t& remainder) {
    remainder = a % b;
    return a / b;
}
constexpr int64_t ShiftRight64(int64_t a, int n) {
    return a >> (n & 63);
}
constexpr float MinSingle(float a, float b) {
    return a < b ? a : b;
}
constexpr float Min3Single(float a, float b, float c) {
    return MinSingle(MinSingle(a, b), c);
}
constexpr float Max3Single(float a, float b, float c) {
    const float ab = a > b ? a : b;
    return ab > c ? ab : c;
}

// Counters and flags that threads share. The first two return the new value, the exchange the old one.
inline int LockedIncrement(std::atomic<int>& x) {
    return x.fetch_add(1) + 1;
}
inline int LockedDecrement(std::atomic<int>& x) {
    return x.fetch_sub(1) - 1;
}
inline int LockedExchange(std::atomic<int>& x, int value) {
    return x.exchange(value);
}

// ---- Memory
inline void MoveMem(const void* source, void* dest, size_t count) {  // the ranges may overlap
    if (count) std::memmove(dest, source, count);
}
inline void ZeroMem(void* dest, size_t count) {
    if (count) std::memset(dest, 0, count);
}

// Scratch memory that only ever grows. Growing loses the contents.
class TGrowBuffer {
public:
    void* Reserve(size_t bytes);
    void Clear();
    void* Data() const { return Bytes.get(); }
    size_t Size() const { return Allocated; }

private:
    std::unique_ptr<uint8_t[]> Bytes;
    size_t Allocated = 0;
};

void StartAllTools();
void StopAllTools();
