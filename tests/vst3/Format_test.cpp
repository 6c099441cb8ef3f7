#include "hosting/vst3/VST3Format.h"

#include "core/FileTools.h"
#include "HostedPlugin.h"

TEST(VST3Format, OwnsEffectsAndInstruments) {
    EXPECT_EQ(PluginFormats.FindFormat(7), PluginFormats.FindFormat(8));
    ASSERT_NE(PluginFormats.FindFormat(7), nullptr);
    EXPECT_EQ(PluginFormats.FindFormat(0), nullptr);
}

TEST(VST3Format, FindsModulesInsideBundles) {
    TPluginFormatVST3 format;
    std::vector<TPluginFileInfo> found;
    format.ScanFolder(SharedFolder::Beside(L"vst3"), 7, found);
    ASSERT_EQ(found.size(), 2u);
    const TPluginFileInfo& single = found[found[0].Name == L"Single" ? 0 : 1];
    EXPECT_EQ(single.Name, L"Single");
    EXPECT_EQ(single.Architecture, TBridgeMode::Bits64);
    EXPECT_GT(single.FileSize, 1000);
    // By its name alone, wherever it lies now.
    const String folders[] = {SharedFolder::Beside(L"Artwork"), SharedFolder::Beside(L"vst3")};
    TPluginFileLocation location;
    TPluginFileInfo wanted = single;
    wanted.FileName = L"C:\\Old place\\Single";
    EXPECT_TRUE(SameText(format.FindPluginFile(folders, wanted, location), single.FileName));
    EXPECT_EQ(location.BridgeMode, TBridgeMode::Bits64);
    EXPECT_TRUE(SameText(format.FindPluginFile({}, wanted, location), single.FileName));  // where the last one was
    wanted.Architecture = TBridgeMode::Bits32;
    EXPECT_EQ(format.FindPluginFile(folders, wanted, location), L"");
    EXPECT_EQ(location.Format, NoPluginFormat);
}

TEST(VST3Format, MatchesPluginsOfOlderFormatsOnlyWhenAsked) {
    TPluginFormatVST3 format;
    TPluginFileInfo older;
    older.Format = 0;
    older.Name = L"Abc";
    older.UniqueID = 0x12345678;
    older.Flags = fiFactoryClass;
    older.Vendor = L"WAVES";
    TPluginFileInfo newer;
    newer.Format = 7;
    newer.Flags = fiFactoryClass;
    newer.ClassID = older.GetClassID();
    EXPECT_FALSE(format.Matches(newer, older, 0));
    EXPECT_TRUE(format.Matches(newer, older, 2));
    EXPECT_TRUE(format.Matches(newer, older, 4));
    older.Vendor = L"Others";
    EXPECT_FALSE(format.Matches(newer, older, 4));
}
