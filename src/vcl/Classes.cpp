#include "vcl/Classes.h"

#include <windows.h>

#include <algorithm>
#include <cstring>
#include <utility>

// ---- TStream

int64_t TStream::GetSize() {
    const int64_t position = GetPosition();
    const int64_t size = Seek(0, TSeekOrigin::End);
    SetPosition(position);
    return size;
}

void TStream::SetSize(int64_t) {
    throw EStreamError(L"This stream has a fixed size");
}

void TStream::ReadBuffer(void* buffer, size_t count) {
    for (size_t done = 0; done < count;) {
        const size_t part = Read(static_cast<uint8_t*>(buffer) + done, count - done);
        if (part == 0) throw EStreamError(L"Stream read error");
        done += part;
    }
}

void TStream::WriteBuffer(const void* buffer, size_t count) {
    for (size_t done = 0; done < count;) {
        const size_t part = Write(static_cast<const uint8_t*>(buffer) + done, count - done);
        if (part == 0) throw EStreamError(L"Stream write error");
        done += part;
    }
}

int64_t TStream::CopyFrom(TStream& source, int64_t count) {
    if (count <= 0) {
        source.SetPosition(0);
        count = source.GetSize();
    }
    std::vector<uint8_t> block(size_t(std::min<int64_t>(count, 65536)));
    for (int64_t left = count; left > 0;) {
        const size_t part = size_t(std::min<int64_t>(left, int64_t(block.size())));
        source.ReadBuffer(block.data(), part);
        WriteBuffer(block.data(), part);
        left -= int64_t(part);
    }
    return count;
}

// ---- TMemoryStream

size_t TMemoryStream::Read(void* buffer, size_t count) {
    if (Position >= GetSize()) return 0;
    count = std::min(count, size_t(GetSize() - Position));
    std::memcpy(buffer, Bytes.data() + Position, count);
    Position += int64_t(count);
    return count;
}

size_t TMemoryStream::Write(const void* buffer, size_t count) {
    if (count == 0) return 0;
    const size_t end = size_t(Position) + count;
    if (end > Bytes.size()) {
        if (end > Bytes.capacity()) Bytes.reserve(std::max(end, Bytes.capacity() * 2));
        Bytes.resize(end);
    }
    std::memcpy(Bytes.data() + Position, buffer, count);
    Position = int64_t(end);
    return count;
}

int64_t TMemoryStream::Seek(int64_t offset, TSeekOrigin origin) {
    const int64_t base = origin == TSeekOrigin::Beginning ? 0 : origin == TSeekOrigin::Current ? Position : GetSize();
    return Position = std::max<int64_t>(0, base + offset);
}

void TMemoryStream::SetSize(int64_t size) {
    Bytes.resize(size_t(size));
    Position = std::min(Position, size);
}

void TMemoryStream::Clear() {
    Bytes = {};
    Position = 0;
}

std::vector<uint8_t> TMemoryStream::TakeContents() {
    Position = 0;
    return std::exchange(Bytes, {});
}

void TMemoryStream::LoadFromFile(const String& fileName) {
    TFileStream file(fileName, fmOpenRead | fmShareDenyWrite);
    std::vector<uint8_t> bytes(size_t(file.GetSize()));
    file.ReadBuffer(bytes.data(), bytes.size());
    Bytes = std::move(bytes);
    Position = 0;
}

void TMemoryStream::SaveToFile(const String& fileName) const {
    TSafeFileStream file(fileName);
    file.WriteBuffer(Bytes.data(), Bytes.size());
    file.Commit();
}

// ---- TFileStream

static HANDLE OpenFileFor(const String& fileName, uint16_t mode) {
    const bool creates = mode >= fmCreate;
    const int sharing = mode & 0xF0 ? mode & 0xF0 : creates ? fmShareDenyWrite : fmShareExclusive;
    const DWORD share = sharing == fmShareDenyNone    ? FILE_SHARE_READ | FILE_SHARE_WRITE
                        : sharing == fmShareDenyWrite ? FILE_SHARE_READ
                                                      : 0;
    if (creates)
        return CreateFileW(fileName.c_str(), GENERIC_READ | GENERIC_WRITE, share, nullptr, CREATE_ALWAYS,
                           mode & (fmTemporary ^ fmCreate) ? FILE_FLAG_DELETE_ON_CLOSE : FILE_ATTRIBUTE_NORMAL,
                           nullptr);
    static constexpr DWORD access[] = {GENERIC_READ, GENERIC_WRITE, GENERIC_READ | GENERIC_WRITE};
    // Who only reads doesn't mind another program that holds the file with the right to delete it.
    const bool sharesDeleting = share && (mode & 3) == fmOpenRead;
    return CreateFileW(fileName.c_str(), access[std::min(mode & 3, 2)],
                       share | (sharesDeleting ? FILE_SHARE_DELETE : 0), nullptr, OPEN_EXISTING, FILE_ATTRIBUTE_NORMAL,
                       nullptr);
}

// Call it at once: it names what the system says now.
[[noreturn]] static void RaiseWriteError() {
    throw EStreamError(L"The file can't be written. " + EOSError(GetLastError()).Message());
}

TFileStream::TFileStream(const String& fileName, uint16_t mode, const String& shownName)
    : FHandle(OpenFileFor(fileName, mode)), FFileName(fileName) {
    if (FHandle == INVALID_HANDLE_VALUE)
        throw EStreamError((mode >= fmCreate ? L"Cannot create file \"" : L"Cannot open file \"") +
                           (shownName.empty() ? fileName : shownName) + L"\". " + EOSError(GetLastError()).Message());
}

TFileStream::~TFileStream() {
    CloseHandle(FHandle);
}

// In blocks: Wine takes 20 times as long for all at once.
size_t TFileStream::Read(void* buffer, size_t count) {
    constexpr size_t block = 1 << 20;
    size_t total = 0;
    while (total < count) {
        DWORD done = 0;
        const DWORD part = DWORD(std::min(count - total, block));
        if (!ReadFile(FHandle, static_cast<uint8_t*>(buffer) + total, part, &done, nullptr)) break;
        total += done;
        if (done < part) break;
    }
    return total;
}

size_t TFileStream::Write(const void* buffer, size_t count) {
    DWORD done = 0;
    if (!WriteFile(FHandle, buffer, DWORD(std::min<size_t>(count, 1u << 30)), &done, nullptr)) RaiseWriteError();
    return done;
}

int64_t TFileStream::Seek(int64_t offset, TSeekOrigin origin) {
    LARGE_INTEGER distance, position;
    distance.QuadPart = offset;
    if (!SetFilePointerEx(FHandle, distance, &position, DWORD(origin))) throw EStreamError(L"Stream seek error");
    return position.QuadPart;
}

int64_t TFileStream::GetSize() {
    LARGE_INTEGER size;
    if (!GetFileSizeEx(FHandle, &size)) throw EStreamError(L"Stream seek error");
    return size.QuadPart;
}

void TFileStream::SetSize(int64_t size) {
    Seek(size, TSeekOrigin::Beginning);
    if (!SetEndOfFile(FHandle)) RaiseWriteError();
}

// ---- TReadAheadStream

size_t TReadAheadStream::Read(void* buffer, size_t count) {
    constexpr size_t block = 1 << 14;
    if (Position < AheadStart || Position + int64_t(count) > AheadStart + int64_t(Ahead.size())) {
        Source.SetPosition(Position);
        if (count >= block) {
            count = Source.Read(buffer, count);
            Position += int64_t(count);
            return count;
        }
        Ahead.resize(block);
        Ahead.resize(Source.Read(Ahead.data(), block));
        AheadStart = Position;
    }
    const auto at = size_t(Position - AheadStart);
    count = std::min(count, Ahead.size() - at);
    std::copy_n(Ahead.data() + at, count, static_cast<uint8_t*>(buffer));
    Position += int64_t(count);
    return count;
}

int64_t TReadAheadStream::Seek(int64_t offset, TSeekOrigin origin) {
    const int64_t base = origin == TSeekOrigin::Beginning ? 0 : origin == TSeekOrigin::Current ? Position : GetSize();
    return Position = std::max<int64_t>(0, base + offset);
}

// ---- TFilePatience

bool TFilePatience::Try(const std::function<bool()>& change) {
    for (; !change(); --Pauses) {
        const DWORD error = GetLastError();
        if (Pauses == 0 || (error != ERROR_SHARING_VIOLATION && error != ERROR_ACCESS_DENIED)) return false;
        Sleep(50);
    }
    return true;
}

// ---- TFileReplacement

TFileReplacement::TFileReplacement(const String& fileName) : Target(fileName) {
    static volatile LONG counter = 0;
    do {
        // Short, as the file's own name may be as long as the system allows.
        FTemporary = ExtractFilePath(Target) + L"~" + IntToStr(GetCurrentProcessId()) + L"-" +
                     IntToStr(InterlockedIncrement(&counter)) + L".tmp";
    } while (GetFileAttributesW(FTemporary.c_str()) != INVALID_FILE_ATTRIBUTES);
}

TFileReplacement::~TFileReplacement() {
    if (!FTemporary.empty()) TFilePatience().Try([this] { return DeleteFileW(FTemporary.c_str()); });
}

static bool FlushFile(const String& fileName) {
    const HANDLE file = OpenFileFor(fileName, fmOpenReadWrite | fmShareDenyNone);
    if (file == INVALID_HANDLE_VALUE) return false;
    const bool isFlushed = FlushFileBuffers(file);
    CloseHandle(file);  // keeps the error
    return isFlushed;
}

void TFileReplacement::Commit() {
    if (!Patience.Try([this] { return FlushFile(FTemporary); })) RaiseWriteError();
    if (!Replace())
        throw EStreamError(L"Cannot create file \"" + Target + L"\". " + EOSError(GetLastError()).Message());
    FTemporary.clear();
}

static bool MoveFileTo(const String& target, const String& fileName, DWORD flags = 0) {
    return MoveFileExW(fileName.c_str(), target.c_str(), flags | MOVEFILE_WRITE_THROUGH);
}

bool TFileReplacement::Replace() {
    const DWORD attributes = GetFileAttributesW(Target.c_str());
    const bool isThere = attributes != INVALID_FILE_ATTRIBUTES;
    if (isThere && attributes & (FILE_ATTRIBUTE_READONLY | FILE_ATTRIBUTE_DIRECTORY)) {  // no use in waiting
        SetLastError(ERROR_ACCESS_DENIED);
        return false;
    }
    if (Patience.Try([this] { return MoveFileTo(Target, FTemporary, MOVEFILE_REPLACE_EXISTING); })) return true;
    return isThere && GetLastError() == ERROR_ACCESS_DENIED && ReplaceOpenFile();
}

// A file that is open can't be replaced, but it can have another name if whoever reads it allows that, as we do
// ourselves. It is gone when he has closed it. At every moment the user has one of the two files.
bool TFileReplacement::ReplaceOpenFile() {
    const String old = ChangeFileExt(FTemporary, L".old");
    if (!MoveFileTo(old, Target)) return false;
    TFilePatience patience;
    if (MoveFileTo(Target, FTemporary)) {
        patience.Try([&] { return DeleteFileW(old.c_str()); });
        return true;
    }
    const DWORD error = GetLastError();
    if (!patience.Try([&] { return MoveFileTo(Target, old); })) {
        const String kept = ExtractFileName(std::exchange(FTemporary, {}));
        throw EStreamError(L"Cannot create file \"" + Target + L"\". The new one is \"" + kept +
                           L"\" now, the old one \"" + ExtractFileName(old) + L"\".");
    }
    SetLastError(error);
    return false;
}
