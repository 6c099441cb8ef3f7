#pragma once
// The root class, method references and streams.
#include <cstddef>
#include <cstdint>
#include <functional>
#include <memory>
#include <span>
#include <vector>

#include "vcl/SysUtils.h"

// The root of the classes that are handled through a common base (list entries, event senders, editor objects).
// Ask for the real class with dynamic_cast.
class TObject {
public:
    TObject() = default;
    TObject(const TObject&) = delete;
    TObject& operator=(const TObject&) = delete;
    virtual ~TObject() = default;
};

// A method bound to an object, the form of every event and hook: TMethod<void(int)>::Bind<&TForm::Click>(form).
// Two references are equal when they call the same method of the same object. Empty ones must not be called.
template <class Signature>
class TMethod;

template <class Result, class... Args>
class TMethod<Result(Args...)> {
public:
    TMethod() = default;

    template <auto Method, class Object>
    static TMethod Bind(Object* object) {
        TMethod result;
        // Bound as the class that has the method, whatever the object was passed as: equal methods compare equal.
        result.Code = Call<Method>;
        result.Data = static_cast<decltype(OwnerOf(Method))*>(object);
        return result;
    }

    Result operator()(Args... args) const { return Code(Data, static_cast<Args&&>(args)...); }
    explicit operator bool() const { return Code != nullptr; }
    bool operator==(const TMethod& other) const { return Code == other.Code && Data == other.Data; }
    void* Object() const { return Data; }

private:
    template <class Owner, class Member>
    static Owner OwnerOf(Member Owner::*);
    template <auto Method>
    static Result Call(void* data, Args... args) {
        return (static_cast<decltype(OwnerOf(Method))*>(data)->*Method)(static_cast<Args&&>(args)...);
    }

    Result (*Code)(void*, Args...) = nullptr;
    void* Data = nullptr;
};

class EStreamError : public Exception {
public:
    using Exception::Exception;
};

enum class TSeekOrigin { Beginning, Current, End };

// A sequence of bytes with a position. Read and Write move what they can and say how much that was;
// ReadBuffer and WriteBuffer move everything or raise.
class TStream : public TObject {
public:
    virtual size_t Read(void* buffer, size_t count) = 0;
    virtual size_t Write(const void* buffer, size_t count) = 0;
    virtual int64_t Seek(int64_t offset, TSeekOrigin origin) = 0;
    virtual int64_t GetSize();
    virtual void SetSize(int64_t size);  // raises where a stream has a fixed size

    int64_t GetPosition() { return Seek(0, TSeekOrigin::Current); }
    void SetPosition(int64_t position) { Seek(position, TSeekOrigin::Beginning); }
    int64_t Remaining() { return GetSize() - GetPosition(); }

    void ReadBuffer(void* buffer, size_t count);
    void WriteBuffer(const void* buffer, size_t count);
    // Copies Count bytes from the source's position, or the whole source from its start when Count is 0.
    int64_t CopyFrom(TStream& source, int64_t count);

    // A plain value as it lies in memory (little-endian).
    template <class T>
    T ReadValue() {
        static_assert(std::is_trivially_copyable_v<T>);
        T value;
        ReadBuffer(&value, sizeof value);
        return value;
    }
    template <class T>
    void WriteValue(const T& value) {
        static_assert(std::is_trivially_copyable_v<T>);
        WriteBuffer(&value, sizeof value);
    }
};

class TMemoryStream : public TStream {
public:
    TMemoryStream() = default;
    explicit TMemoryStream(std::span<const uint8_t> contents) : Bytes(contents.begin(), contents.end()) {}
    size_t Read(void* buffer, size_t count) override;
    size_t Write(const void* buffer, size_t count) override;
    int64_t Seek(int64_t offset, TSeekOrigin origin) override;
    int64_t GetSize() override { return int64_t(Bytes.size()); }
    void SetSize(int64_t size) override;

    void Clear();
    uint8_t* Memory() { return Bytes.data(); }
    std::span<const uint8_t> Contents() const { return Bytes; }
    std::vector<uint8_t> TakeContents();  // empty afterwards
    void Reserve(size_t size) { Bytes.reserve(size); }
    void LoadFromFile(const String& fileName);
    void SaveToFile(const String& fileName) const;

private:
    std::vector<uint8_t> Bytes;
    int64_t Position = 0;
};

// How a file is opened, and what others may do with it meanwhile.
constexpr uint16_t fmOpenRead = 0, fmOpenReadWrite = 2, fmCreate = 0xFF00;
constexpr uint16_t fmTemporary = fmCreate | 1;  // goes when it is closed, also by a crash
constexpr uint16_t fmShareExclusive = 0x10, fmShareDenyWrite = 0x20, fmShareDenyNone = 0x40;

class TFileStream : public TStream {
public:
    // Raises EStreamError when the file can't be opened. The message names ShownName, if there is one.
    TFileStream(const String& fileName, uint16_t mode, const String& shownName = {});
    ~TFileStream() override;
    size_t Read(void* buffer, size_t count) override;
    size_t Write(const void* buffer, size_t count) override;
    int64_t Seek(int64_t offset, TSeekOrigin origin) override;
    int64_t GetSize() override;
    void SetSize(int64_t size) override;

    void* Handle() const { return FHandle; }
    const String& FileName() const { return FFileName; }

private:
    void* FHandle;
    String FFileName;
};

// Reads ahead for whoever takes a file in small pieces, each of which would be a call into the system.
class TReadAheadStream : public TStream {
public:
    explicit TReadAheadStream(TStream& source) : Source(source) {}
    size_t Read(void* buffer, size_t count) override;
    size_t Write(const void*, size_t) override { return 0; }
    int64_t Seek(int64_t offset, TSeekOrigin origin) override;
    int64_t GetSize() override { return Source.GetSize(); }

private:
    TStream& Source;
    int64_t Position = 0, AheadStart = 0;
    std::vector<uint8_t> Ahead;
};

// Virus scanners, the search index and synchronised folders look into files that were just written or chosen, and
// Windows lets nobody move, replace or delete them meanwhile. One of these waits a second for that, in all.
class TFilePatience {
public:
    bool Try(const std::function<bool()>& change);  // again and again. False: see GetLastError

private:
    int Pauses = 20;
};

// A new file that replaces an older one only when it is complete: it is written under the name Temporary, beside the
// old one, and Commit moves it there, in a single step unless others keep the old one open. Without Commit nothing
// changes on disk.
class TFileReplacement {
public:
    explicit TFileReplacement(const String& fileName);
    TFileReplacement(const TFileReplacement&) = delete;
    TFileReplacement& operator=(const TFileReplacement&) = delete;
    ~TFileReplacement();
    const String& Temporary() const { return FTemporary; }
    void Commit();  // the file is closed by then. Raises when it doesn't reach the disk or can't replace the old one

private:
    bool Replace();
    bool ReplaceOpenFile();

    String Target, FTemporary;
    TFilePatience Patience;
};

// The same as a stream.
class TSafeFileStream : public TStream {
public:
    explicit TSafeFileStream(const String& fileName)
        : Replacement(fileName), File(std::make_unique<TFileStream>(Replacement.Temporary(), fmCreate, fileName)) {}
    size_t Read(void* buffer, size_t count) override { return File->Read(buffer, count); }
    size_t Write(const void* buffer, size_t count) override { return File->Write(buffer, count); }
    int64_t Seek(int64_t offset, TSeekOrigin origin) override { return File->Seek(offset, origin); }
    int64_t GetSize() override { return File->GetSize(); }
    void SetSize(int64_t size) override { File->SetSize(size); }

    void Commit() {
        File.reset();
        Replacement.Commit();
    }

private:
    TFileReplacement Replacement;
    std::unique_ptr<TFileStream> File;
};
