/*
 * Opens a shared block by name and exchanges it for one of another size while TResize holds the
 * lock exclusively. Close copies the bytes out, then Reopen opens the same name and puts them
 * back.
 */
#include "hosting/BridgeData.h"

#include <algorithm>

bool TBridgeData::Open(const String& name, size_t size) {
    Name = name;
    const bool result = Memory.Open(name, size);
    FSize = Memory.Bytes().size();
    return result;
}

constexpr uint64_t ViewLimit = 2000;  // ms

TBridgeData::TResize::TResize(TBridgeData& data) : Data(data) {
    const uint64_t start = GetTickCount64();
    while (!(IsLocked = TryAcquireSRWLockExclusive(&Data.Lock)) && GetTickCount64() - start < ViewLimit) Sleep(1);
}

TBridgeData::TResize::~TResize() {
    if (IsLocked) ReleaseSRWLockExclusive(&Data.Lock);
}

void TBridgeData::TResize::Close() {
    const auto bytes = Data.Memory.Bytes();
    Contents.assign(bytes.begin(), bytes.end());
    Data.Memory.Close();
}

bool TBridgeData::TResize::Reopen(size_t size) {
    const bool result = Data.Open(String(Data.Name), size);
    // Growing from 100 to 160 bytes restores all 100; shrinking to 60 restores the first 60.
    std::copy_n(Contents.begin(), std::min(Contents.size(), Data.Size()), Data.Memory.Bytes().begin());
    return result;
}
