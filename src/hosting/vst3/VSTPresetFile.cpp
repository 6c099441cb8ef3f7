/*
 * Reads a preset in two stages: the header and the list of chunks are copied into memory, then
 * single chunks are looked up there and lent to the plug-in as a read-only part of the same
 * stream. Until the list is read, no chunk is found. LoadVSTPreset runs the whole sequence and
 * compares the class before it touches the plug-in.
 */
#include "hosting/vst3/VSTPresetFile.h"

#include <algorithm>

#include "hosting/vst3/VST3Calls.h"
#include "hosting/vst3/VST3Streams.h"

using namespace vst3;

using TChunkId = std::array<char, 4>;
// Indexed by TVSTPresetChunk, so the order has to follow the enumerators.
static constexpr TChunkId ChunkIds[] = {{'V', 'S', 'T', '3'}, {'C', 'o', 'm', 'p'}, {'C', 'o', 'n', 't'},
                                        {'P', 'r', 'o', 'g'}, {'I', 'n', 'f', 'o'}, {'L', 'i', 's', 't'}};
static constexpr const TChunkId& IdOf(TVSTPresetChunk chunk) {
    return ChunkIds[size_t(chunk)];
}

template <class T>
static bool ReadWhole(TStream& stream, T& value) {
    return stream.Read(&value, sizeof value) == sizeof value;
}

bool TVSTPresetFile::ReadChunkList() {
    constexpr int mostEntries = 128;
    Entries.clear();
    Stream.SetPosition(0);
    TChunkId magic;
    std::array<char, 32> classId;
    int32_t version, count;
    int64_t listOffset;
    if (!ReadWhole(Stream, magic) || magic != IdOf(TVSTPresetChunk::Header) || !ReadWhole(Stream, version) ||
        !ReadWhole(Stream, classId) || !ReadWhole(Stream, listOffset))
        return false;
    if (listOffset <= 0 || listOffset >= Stream.GetSize()) return false;
    // FromString leaves the id alone when the length is wrong, so that of an earlier read has to
    // go first.
    Id = FUID();
    // An id that fills all 32 bytes has no zero; the search then stops at the end and the length
    // is 32.
    Id.FromString({classId.data(), size_t(std::find(classId.begin(), classId.end(), '\0') - classId.begin())});
    Stream.SetPosition(listOffset);
    if (!ReadWhole(Stream, magic) || magic != IdOf(TVSTPresetChunk::List) || !ReadWhole(Stream, count)) return false;
    // A negative count gives no pass, and a list that breaks off keeps the entries read whole.
    // Fields are read one by one because the 20 bytes in the file lack the padding of TEntry.
    for (int i = 0; i < std::min(count, mostEntries); ++i) {
        TEntry entry;
        if (!ReadWhole(Stream, entry.Id) || !ReadWhole(Stream, entry.Offset) || !ReadWhole(Stream, entry.Size)) break;
        Entries.push_back(entry);
    }
    return !Entries.empty();
}

std::optional<TVSTPresetFile::TEntry> TVSTPresetFile::FindChunk(TVSTPresetChunk id) const {
    const auto found = std::find_if(Entries.begin(), Entries.end(), [&](const TEntry& e) { return e.Id == IdOf(id); });
    return found == Entries.end() ? std::nullopt : std::optional(*found);
}

template <class TRestore>
bool TVSTPresetFile::Restore(TVSTPresetChunk id, TRestore&& restore) {
    const auto chunk = FindChunk(id);
    const int64_t fileSize = Stream.GetSize();
    // The offset is known to lie in 0..fileSize before the subtraction, so nothing overflows: with
    // 1000 bytes, offset 900 and size 200, 200 > 100 refuses.
    if (!chunk || chunk->Offset < 0 || chunk->Offset > fileSize || chunk->Size < 0 ||
        chunk->Size > fileSize - chunk->Offset)
        return false;
    const auto part = NewHostObject<TBStream>(Stream, chunk->Offset, chunk->Size, true);
    const TResult result = AskPlugin(InternalError, [&] { return restore(part.get()); });
    part->Detach();
    // A plug-in that doesn't implement the call doesn't make the preset fail.
    return result == ResultOk || result == NotImplemented;
}

bool TVSTPresetFile::RestoreComponentState(IComponent& component) {
    return Restore(TVSTPresetChunk::Component, [&](IBStream* state) { return component.setState(state); });
}

bool TVSTPresetFile::RestoreControllerComponentState(IEditController& controller) {
    return Restore(TVSTPresetChunk::Component, [&](IBStream* state) { return controller.setComponentState(state); });
}

bool TVSTPresetFile::RestoreControllerState(IEditController& controller) {
    return Restore(TVSTPresetChunk::Controller, [&](IBStream* state) { return controller.setState(state); });
}

bool LoadVSTPreset(TStream& stream, const GUID& classId, IComponent& component, IEditController* controller) {
    TVSTPresetFile file(stream);
    if (!file.ReadChunkList() || !file.ClassID().IsEqual(classId) || !file.RestoreComponentState(component))
        return false;
    if (!controller) return true;
    // The controller gets the component's state before its own. A missing chunk of its own is
    // fine; a refused one fails, and what was restored before stays.
    return file.RestoreControllerComponentState(*controller) &&
           (!file.HasChunk(TVSTPresetChunk::Controller) || file.RestoreControllerState(*controller));
}
