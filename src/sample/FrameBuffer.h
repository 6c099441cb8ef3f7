#pragma once
// The memory behind a sample's frames.
#include <cstddef>
#include <cstdint>
#include <memory>

// A block of bytes that reports a lack of memory instead of raising, and that leaves new bytes uninitialised.
// Growing it step by step, as a recording does, copies the content only now and then.
class TFrameBuffer {
public:
    TFrameBuffer() = default;
    TFrameBuffer(TFrameBuffer&& other) noexcept { *this = std::move(other); }
    TFrameBuffer& operator=(TFrameBuffer&& other) noexcept;

    // Keeps the content up to the smaller size. False: no memory, nothing has changed.
    [[nodiscard]] bool Resize(size_t size);
    void Free();

    uint8_t* Get() const { return Bytes.get(); }
    size_t Size() const { return FSize; }

private:
    std::unique_ptr<uint8_t[]> Bytes;
    size_t FSize = 0, Capacity = 0;
};
