// The small parts that plug-ins and files meet.
#include <gtest/gtest.h>

#include "hosting/vst3/ChunkStream.h"
#include "hosting/vst3/VST3Changes.h"
#include "hosting/vst3/VST3Messages.h"
#include "hosting/vst3/VST3Streams.h"
#include "hosting/vst3/VSTPresetFile.h"
#include "support/GuardedBytes.h"

using namespace vst3;

TEST(VST3Changes, KeepPointsInOrderAndReuseTheirQueues) {
    const auto changes = NewHostObject<TVST3ParameterChanges>();
    const ParamID ids[] = {5, 9, 5};
    int32_t indexes[3];
    // The second 5 finds the queue made for the first, so the indexes are 0, 1, 0 and only two
    // queues exist.
    for (int i = 0; i < 3; ++i) changes->addParameterData(&ids[i], &indexes[i]);
    EXPECT_TRUE(indexes[0] == 0 && indexes[1] == 1 && indexes[2] == 0 && changes->getParameterCount() == 2);
    IParamValueQueue* const queue = changes->getParameterData(0);
    // Points arrive out of order and come out sorted by offset. The second one at 64 replaces the
    // value 1 with 4 instead of adding a fourth point.
    for (const auto& [offset, value] : {std::pair(64, 1.0), {0, 2.0}, {32, 3.0}, {64, 4.0}})
        queue->addPoint(offset, value, nullptr);
    std::vector<std::pair<int32_t, double>> points(3);
    for (int i = 0; i < 3; ++i) queue->getPoint(i, &points[size_t(i)].first, &points[size_t(i)].second);
    EXPECT_EQ(points, (std::vector<std::pair<int32_t, double>>{{0, 2}, {32, 3}, {64, 4}}));
    // An index past the end is refused before the null targets are touched.
    EXPECT_EQ(queue->getPoint(3, nullptr, nullptr), ResultFalse);
    changes->Clear();
    EXPECT_EQ(changes->getParameterData(0), nullptr);
    // Parameter 9 may now get a queue that was used before, so it must come without old points.
    // The index target may be null.
    EXPECT_EQ(changes->addParameterData(&ids[1], nullptr)->getPointCount(), 0);
}

TEST(VST3Messages, KeepOneValueUnderAKey) {
    void* object = nullptr;
    const auto message = NewHostObject<TVST3Message>();
    EXPECT_EQ(message->queryInterface(IAttributeList::Iid, &object), ResultFalse);
    IAttributeList& list = *message->getAttributes();
    int64_t number;
    wchar_t text[3] = {L'-', L'-', L'-'};
    list.setInt("x", 3);
    // Keys are compared without regard to case.
    ASSERT_EQ(list.getInt("X", &number), ResultOk);
    EXPECT_EQ(number, 3);
    // One key holds one value of one type, so the string drives out the number.
    list.setString("x", L"abc");
    EXPECT_EQ(list.getInt("x", &number), ResultFalse);
    // The size counts bytes: 4 of them hold two wide characters, so "ab" is copied without a
    // terminator and the last dash stays.
    EXPECT_EQ(list.getString("x", text, 4), ResultOk);
    EXPECT_EQ(std::wstring_view(text, 3), L"ab-");
    const void* data;
    uint32_t size;
    list.setBinary("b", "data", 4);
    ASSERT_EQ(list.getBinary("b", &data, &size), ResultOk);
    EXPECT_EQ(std::string_view(static_cast<const char*>(data), size), "data");
}

TEST(VST3Streams, StayInsideTheirData) {
    TMemoryStream source;
    source.WriteBuffer("0123456789ABCDEFGHIJ", 20);
    // A window on bytes 5 to 14 of the source, which its reader sees as positions 0 to 9.
    const auto part = NewHostObject<TBStream>(source, 5, 10, true);
    char buffer[21] = {};
    int32_t done;
    // Asking for 20 bytes where 10 are left is no error; the count tells. The source's own
    // position stays at 20, so reading through the window does not disturb its owner.
    EXPECT_EQ(part->read(buffer, 20, &done), ResultOk);
    EXPECT_EQ(done, 10);
    EXPECT_STREQ(buffer, "56789ABCDE");
    EXPECT_EQ(source.GetPosition(), 20);
    EXPECT_EQ(part->write(buffer, 1, nullptr), NotImplemented);
    int64_t position;
    // Each seek starts where the one before ended and lands within 0 to 10. The last begins at 0,
    // but INT64_MAX added to the window's start at 5 would overflow, so the limit has to be
    // applied before such a sum.
    for (const auto& [offset, mode, expected] : {std::tuple(int64_t(-5), SeekSet, 0),
                                                 {5, SeekEnd, 10},
                                                 {INT64_MIN, SeekCurrent, 0},
                                                 {INT64_MAX, SeekCurrent, 10}}) {
        EXPECT_EQ(part->seek(offset, mode, &position), ResultOk);
        EXPECT_EQ(position, expected);
    }
    // After Detach a holder of the window gets an error instead of a read from a source that may
    // be gone.
    part->Detach();
    EXPECT_EQ(part->read(buffer, 1, nullptr), Unexpected);

    const auto memory = NewHostObject<TVST3BStream>();
    memory->write(buffer, 10, nullptr);
    memory->seek(-4, SeekEnd, &position);
    EXPECT_EQ(position, 6);
    memory->seek(INT64_MIN, SeekCurrent, nullptr);
    memory->tell(&position);
    EXPECT_EQ(position, 0);
}

// ---- Preset files, from bytes that nobody can trust

namespace {
class TPresetTaker : public TVST3Object<IComponent> {
public:
    TResult initialize(FUnknown*) override { return ResultOk; }
    TResult terminate() override { return ResultOk; }
    TResult getControllerClassId(GUID*) override { return ResultFalse; }
    TResult setIoMode(int32_t) override { return ResultFalse; }
    int32_t getBusCount(int32_t, int32_t) override { return 0; }
    TResult getBusInfo(int32_t, int32_t, int32_t, BusInfo*) override { return ResultFalse; }
    TResult getRoutingInfo(RoutingInfo*, RoutingInfo*) override { return ResultFalse; }
    TResult activateBus(int32_t, int32_t, int32_t, TBool) override { return ResultFalse; }
    TResult setActive(TBool) override { return ResultFalse; }
    // Keeps the stream, as plug-ins may, and reads all of it.
    TResult setState(IBStream* state) override {
        state->addRef();
        Kept.reset(state);
        char buffer[64];
        int32_t done = 0;
        // The end shows as a successful read of 0 bytes, not as a failure.
        do {
            if (state->read(buffer, sizeof buffer, &done) != ResultOk) return ResultFalse;
            Got.append(buffer, size_t(done));
        } while (done);
        return Answer;
    }
    TResult getState(IBStream*) override { return ResultFalse; }
    std::string Got;
    TResult Answer = ResultOk;
    THostRef<IBStream> Kept;
};

struct TEntry {
    char Id[5];
    int64_t Offset, Size;
};

// Builds a preset file: 8 bytes of header, 32 of class id and 8 of list offset make 48, then come
// 5 bytes of data, so the list starts at 53. The count is written as given, whatever the number of
// entries, so a test can make it lie.
std::vector<uint8_t> MakePreset(const char* classId, int32_t count, std::vector<TEntry> entries) {
    TMemoryStream stream;
    stream.WriteBuffer("VST3\1\0\0\0", 8);
    stream.WriteBuffer(classId, 32);
    stream.WriteValue(int64_t(48 + 5));
    stream.WriteBuffer("STATE", 5);
    stream.WriteBuffer("List", 4);
    stream.WriteValue(count);
    for (const TEntry& entry : entries) {
        stream.WriteBuffer(entry.Id, 4);
        stream.WriteValue(entry.Offset);
        stream.WriteValue(entry.Size);
    }
    return {stream.Contents().begin(), stream.Contents().end()};
}
}  // namespace

TEST(VSTPresetFile, OnlyWholeChunksForTheRightPluginAreLoaded) {
    static constexpr char id[] = "00112233445566778899AABBCCDDEEFF";
    FUID classId;
    ASSERT_TRUE(classId.FromString(id));
    EXPECT_EQ(classId.Long2(), 0x44556677u);
    EXPECT_FALSE(FUID().FromString(std::string_view(id, 31)));
    const auto load = [&](const std::vector<uint8_t>& bytes, TResult answer = ResultOk) {
        TMemoryStream stream(bytes);
        const auto component = NewHostObject<TPresetTaker>();
        component->Answer = answer;
        const bool isLoaded = LoadVSTPreset(stream, classId, *component, nullptr);
        char byte;
        // A component that kept the stream past the load must find it detached. If setState was
        // not called, nothing was kept.
        EXPECT_TRUE(!component->Kept || component->Kept->read(&byte, 1, nullptr) == Unexpected);
        return std::pair(isLoaded, component->Got);
    };
    using TResultPair = std::pair<bool, std::string>;
    const TEntry whole = {"Comp", 48, 5};
    EXPECT_EQ(load(MakePreset(id, 1, {whole})), TResultPair(true, "STATE"));
    // NotImplemented counts as taken, ResultFalse as refused. The bytes were read in both cases.
    EXPECT_EQ(load(MakePreset(id, 1, {whole}), NotImplemented), TResultPair(true, "STATE"));
    EXPECT_EQ(load(MakePreset(id, 1, {whole}), ResultFalse), TResultPair(false, "STATE"));
    EXPECT_EQ(load(MakePreset(id, 1000, {{"Info", 48, 5}, whole})), TResultPair(true, "STATE"));  // the list ends early
    EXPECT_EQ(load(MakePreset("10112233445566778899AABBCCDDEEFF", 1, {whole})), TResultPair(false, ""));
    const std::vector<uint8_t> good = MakePreset(id, 1, {whole});
    // Every proper prefix fails, even one with complete data that lacks only the end of the list,
    // and the component sees no byte of it.
    for (size_t size = 0; size < good.size(); ++size)
        EXPECT_EQ(load({good.begin(), good.begin() + ptrdiff_t(size)}), TResultPair(false, "")) << size;
    // Negative numbers, sums such as 48 + INT64_MAX that overflow, ranges past the end, and a file
    // without a "Comp" entry: each fails without a byte for the component.
    for (const TEntry& bad : {TEntry{"Comp", -1, 5},
                              {"Comp", 48, -5},
                              {"Comp", 48, INT64_MAX},
                              {"Comp", INT64_MAX, 1},
                              {"Comp", 48, 1000},
                              {"Cont", 48, 5}})
        EXPECT_EQ(load(MakePreset(id, 1, {bad})), TResultPair(false, "")) << bad.Offset << " " << bad.Size;
}
