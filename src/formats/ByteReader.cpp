#include "formats/ByteReader.h"

#include "vcl/Classes.h"

std::vector<uint8_t> ReadFileBytes(const String& fileName) {
    TFileStream file(fileName, fmOpenRead | fmShareDenyNone);
    std::vector<uint8_t> bytes(size_t(file.GetSize()));
    file.ReadBuffer(bytes.data(), bytes.size());
    return bytes;
}
