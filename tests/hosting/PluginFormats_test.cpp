#include "hosting/PluginFormats.h"

#include <gtest/gtest.h>

namespace {

class TFileFormat : public TPluginFormat {
public:
    TFileFormat() {
        Id = 7;
        Flags = pfoFiles;
    }
    bool OwnsFormat(int id) const override { return id == 7 || id == 8; }
    std::vector<TDefaultPluginSearchPathInfo> GetDefaultSearchPaths() override { return {}; }
    bool Matches(TPluginFileInfo&, TPluginFileInfo&, uint8_t) override { return false; }
    void ScanFolder(const String&, int, std::vector<TPluginFileInfo>&) override {}
};

}  // namespace

TEST(PluginFormats, FindsTheFormatThatOwnsAnId) {
    TPluginFormatList formats;
    formats.Add(std::make_unique<TFileFormat>());
    EXPECT_EQ(formats.FindFormat(7), formats.FindFormat(8));
    EXPECT_NE(formats.FindFormat(7), nullptr);
    for (int id : {-1, 0, 1, 2, 9}) EXPECT_EQ(formats.FindFormat(id), nullptr) << id;
}

TEST(PluginFormats, RecognisesTheSamePluginByWhatBothEntriesKnow) {
    const TFileFormat format;
    TPluginFileInfo effect, instrument;
    effect.Format = 7;
    instrument.Format = 8;
    effect.FileName = L"C:\\Plug-ins\\Echo.vst3";
    EXPECT_TRUE(format.IsSamePlugin(effect, instrument));
    instrument.FileName = L"c:\\plug-ins\\ECHO.vst3";
    EXPECT_TRUE(format.IsSamePlugin(effect, instrument));
    effect.ClassID.Data1 = 1;
    EXPECT_TRUE(format.IsSamePlugin(effect, instrument));
    instrument.ClassID.Data1 = 2;
    EXPECT_FALSE(format.IsSamePlugin(effect, instrument));
}

TEST(PluginFormats, MissingFilesHaveNoDateAndNoSize) {
    const TFileFormat format;
    TPluginFileInfo info;
    info.FileName = L"C:\\no such folder\\Echo.vst3";
    EXPECT_FALSE(format.PluginExists(info));
    EXPECT_EQ(format.GetFileSize(info), 0);
    EXPECT_EQ(format.GetFileDate(info).dwHighDateTime, 0u);
}

TEST(PluginFormats, NamesLoseOneBitnessSuffix) {
    const std::pair<const wchar_t*, const wchar_t*> names[] = {
        {L"C:\\Plugins\\Reverb (x64).dll", L"C:\\Plugins\\Reverb.dll"},
        {L"Synth_64bit.vst3", L"Synth.vst3"},
        {L"Delay 32.dll", L"Delay.dll"},
        {L"Comp64.dll", L"Comp.dll"},
        {L"Plain.dll", L"Plain.dll"},
        {L"64 Voices.dll", L"64 Voices.dll"},
        {L"Echo (x64) (x64).dll", L"Echo (x64).dll"},
        {L"64.dll", L"64.dll"},
    };
    for (const auto& [name, stripped] : names) EXPECT_EQ(StripBitnessSuffix(name), stripped);
}

TEST(PluginFormats, PluginsWithANumberGetAClassIdOfNameAndNumber) {
    TPluginFileInfo info;
    info.Format = 0;
    info.Name = L"Abc";
    EXPECT_EQ(info.GetClassID(), GUID{});
    info.UniqueID = 0x12345678;
    const GUID expected{0x56535412, 0x3456, 0x7861, {0x62, 0x63, 0, 0, 0, 0, 0, 0}};
    EXPECT_EQ(info.GetClassID(), expected);
    EXPECT_EQ(MakeOwnClassID(L"ABCdefghi and more", 1, false), MakeOwnClassID(L"abcdefghi", 1, false));

    TPluginFileInfo other;
    other.Format = 7;
    other.Name = L"Abc";
    other.UniqueID = 1;
    EXPECT_EQ(other.GetClassID(), GUID{});
}
