/*
 * Offers general helpers: a progress record for each thread, text and number functions, and a
 * reusable buffer. StartAllTools must succeed before progress is reported, as the records hang on
 * the slot it reserves; StopAllTools gives up both together. Reports go to the hook in the calling
 * thread's record and do nothing without one.
 */
#include "core/AllTools.h"

#include <windows.h>

#include <cmath>
#include <fstream>
#include <new>
#include <numbers>
#include <utility>

// ---- Progress

// A thread_local object with a destructor would keep the DLL loaded until its thread ends, and that is the host's. A
// slot of the system's gives the records of all threads back when it goes.
static DWORD progressSlot = FLS_OUT_OF_INDEXES;

void StartAllTools() {
    progressSlot = FlsAlloc([](void* progress) { delete static_cast<TThreadProgress*>(progress); });
    if (progressSlot == FLS_OUT_OF_INDEXES) throw EOSError(GetLastError());
}

void StopAllTools() {
    FlsFree(std::exchange(progressSlot, FLS_OUT_OF_INDEXES));
}

TThreadProgress& ThreadProgress() {
    auto* progress = static_cast<TThreadProgress*>(FlsGetValue(progressSlot));
    // A thread's record is made on first use; the slot's callback deletes it when the thread ends
    // or the slot is freed.
    if (!progress) FlsSetValue(progressSlot, progress = new TThreadProgress);
    return *progress;
}

void ReportProgress(TObject* sender, int position, int total) {
    if (const auto hook = ThreadProgress().Hook) hook(sender, position, total);
}

void ReportProgressText(TObject* sender, const String& caption, int position, int total) {
    TThreadProgress& progress = ThreadProgress();
    if (!progress.Hook) return;
    progress.Caption = caption;
    ReportProgress(sender, position, total);
}

// ---- Texts

String SplitToken(String& text) {
    const size_t comma = text.find(L',');
    String token = text.substr(0, comma);
    // Without a comma, npos itself erases the whole text; npos + 1 would be 0 and erase nothing.
    text.erase(0, comma == text.npos ? comma : comma + 1);
    return token;
}

String PadInt(int64_t value, int width, wchar_t fill) {
    String digits = IntToStr(value);
    // The sign doesn't count towards the width: -5 at width 3 with zeros gives -005.
    const bool negative = digits[0] == L'-';
    if (negative) digits.erase(0, 1);
    if (int(digits.size()) < width) digits.insert(0, size_t(width) - digits.size(), fill);
    return negative ? L"-" + digits : digits;
}

String CutComment(std::wstring_view text) {
    return String(text.substr(0, text.find(L" #")));
}

String ExtractFileNameNoExt(std::wstring_view path) {
    return ChangeFileExt(ExtractFileName(path), L"");
}

String LowerFileName(std::wstring_view path) {
    return AnsiLowerCase(ExtractFileName(path));
}

void AddTrailingBackslash(String& folder) {
    if (!folder.empty() && folder.back() != L'\\') folder += L'\\';
}
void AddTrailingBackslashA(AnsiString& folder) {
    if (!folder.empty() && folder.back() != '\\') folder += '\\';
}
void RemoveTrailingBackslash(String& folder) {
    if (!folder.empty() && folder.back() == L'\\') folder.pop_back();
}

// 75.25 gives 1:15:250 and -0.5 gives -0:500. Thousandths are cut, not rounded, so they can't
// reach 1000.
String FormatTimeText(double seconds) {
    const double time = std::abs(seconds);
    const int64_t whole = int64_t(time);
    const String thousandths = L":" + PadInt(int64_t((time - double(whole)) * 1000), 3, L'0');
    const String text = whole < 60 ? IntToStr(whole) : IntToStr(whole / 60) + L":" + PadInt(whole % 60, 2, L'0');
    return (seconds < 0 ? L"-" : L"") + text + thousandths;
}

String RoundToText(double value, int decimals) {
    if (decimals > 0) {
        const double power = std::pow(10.0f, float(decimals));
        // From 2^53 on there are no decimals left to round.
        if (std::abs(value * power) < 9007199254740992.0) value = double(Round64(value * power)) / power;
    }
    return FloatToStr(value);
}

bool OpenTextFile(std::ifstream& file, const String& fileName) {
    file.close();
    file.clear();
    file.open(fileName.c_str());
    return file.is_open();
}

// ---- Numbers

bool IsBlackKey(int note) {
    constexpr unsigned blackKeys = 1 << 1 | 1 << 3 | 1 << 6 | 1 << 8 | 1 << 10;
    // Adding 1200 keeps the remainder from going negative for notes down to -1200: -2 gives 1198 %
    // 12 = 10, a black key.
    return blackKeys >> ((note + 1200) % 12) & 1;
}

float PointAngle(float y, float x) {
    constexpr double pi = std::numbers::pi;
    const double angle = std::atan2(double(y), double(x)) + 1.5 * pi;
    // Compared as floats, so that a sum a hair above 2 pi stays there instead of dropping to
    // almost 0. For y = 1 and x = 0 the result is 2 pi, for y = 0 and x = 1 it is 1.5 pi.
    return float(float(angle) > float(2 * pi) ? angle - 2 * pi : angle);
}

void SinCosSingle(float theta, float& sin, float& cos) {
    sin = std::sin(theta);
    cos = std::cos(theta);
}

__extension__ using TInt128 = __int128;

// The 128-bit product can't overflow, but the quotient must fit 64 bits and c must not be 0.
int64_t MulDiv64(int64_t a, int64_t b, int64_t c) {
    return int64_t(TInt128(a) * b / c);
}
int64_t MulDivRound64(int64_t a, int64_t b, int64_t c) {
    // For a non-negative product and a positive c, halves go up: 5 * 2 / 4 becomes (10 + 2) / 4 =
    // 3.
    return int64_t((TInt128(a) * b + c / 2) / c);
}

// ---- TGrowBuffer

void* TGrowBuffer::Reserve(size_t bytes) {
    constexpr size_t slack = 512;  // so that slowly growing requests don't allocate every time
    // Growing loses the contents and ends the life of pointers handed out before. A first request
    // for 1000 allocates 1512, and later ones up to 1512 return the same memory.
    if (bytes > Allocated) {
        if (bytes > SIZE_MAX - slack) throw EOutOfMemory();
        Clear();  // first, so that old and new never exist together
        Bytes = std::make_unique_for_overwrite<uint8_t[]>(bytes + slack);
        Allocated = bytes + slack;
    }
    return Bytes.get();
}

void TGrowBuffer::Clear() {
    Bytes.reset();
    Allocated = 0;
}
