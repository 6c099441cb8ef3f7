// The file dialogs: their rules for names and folders, and the real dialogs under real keys.
#include "ui/forms/FavOpenDialog.h"

#include <gtest/gtest.h>

#include <filesystem>
#include <fstream>
#include <functional>

#include "support/User.h"
#include "vcl/Forms.h"
#include "vcl/Registry.h"

namespace {

TStringList& operator<<(TStringList& list, const wchar_t* text) {
    list.Add(text);
    return list;
}

String Joined(const TStringList& list) {
    String all;
    for (int i = 0; i < list.Count(); i++) all += list[i] + L";";
    return all;
}

TEST(FavOpenDialog, KeepsTheFavouriteFolders) {
    const TOwned<TFavOpenDialog> dialog(Create<TFavOpenDialog>(nullptr)), other(Create<TFavOpenDialog>(nullptr));
    dialog->MaxCount = 3;
    dialog->SetAssociated(other.get());
    TStringList folders;
    folders << L"C:\\a" << L"C:\\b\\" << L"D:\\";
    dialog->SetFavorites(folders);
    EXPECT_EQ(Joined(dialog->Favorites()), L"C:\\a;C:\\b;D:;");
    EXPECT_EQ(Joined(other->Favorites()), L"C:\\a;C:\\b;D:;");
    dialog->AddFavorite(L"c:\\B", true);
    EXPECT_EQ(Joined(dialog->Favorites()), L"c:\\B;C:\\a;D:;") << "one entry for each folder";
    dialog->AddFavorite(L"E:\\new", false);
    EXPECT_EQ(Joined(dialog->Favorites()), L"c:\\B;C:\\a;E:\\new;");

    const String key = L"Software\\HalvorinTest\\Favorite dirs";
    dialog->FavToRegistry(HKEY_CURRENT_USER, key);
    other->SetFavorites({});
    other->FavFromRegistry(HKEY_CURRENT_USER, key);
    EXPECT_EQ(Joined(other->Favorites()), Joined(dialog->Favorites()));
    TRegistry registry;
    ASSERT_TRUE(registry.OpenKey(key, false));
    registry.WriteInteger(L"Count", INT32_MAX);
    other->FavFromRegistry(HKEY_CURRENT_USER, key);
    EXPECT_EQ(other->Favorites().Count(), 4) << "as many as there are values";
    dialog->MaxCount = 0;
    dialog->AddFavorite(L"F:\\x", true);
}

TEST(FavOpenDialog, GivesNamesTheExtensionOfTheirType) {
    const struct {
        const wchar_t *Filter, *Name;
        int Index;
        bool Append, Replace;
        const wchar_t* Expected;
        int NewIndex;
    } cases[] = {
        {L"W|*.wav", L"kick", 1, true, false, L"kick.wav", 1},
        {L"W|*.wav", L"kick.WAV", 1, true, false, L"kick.WAV", 1},
        {L"W|*.wav|A|*.aif", L"kick.aif", 1, false, false, L"kick.aif", 2},
        {L"W|*.wav|A|*.aif", L"kick.txt", 1, false, false, L"kick.txt.wav", 1},
        {L"W|*.wav|A|*.aif", L"Kick v1.2", 2, false, false, L"Kick v1.2.aif", 2},
        {L"W|*.wav|A|*.aif", L"kick.wav", 2, false, true, L"kick.aif", 2},
        {L"W|*.wav|C|*.wav|A|*.aif", L"kick", 2, false, false, L"kick.wav", 2},
        {L"W|*.wav|C|*.wav|A|*.aif", L"kick.wav", 3, false, false, L"kick.wav", 1},
        {L"All|*.wav;*.aif|A|*.aif", L"kick", 1, false, false, L"kick.flac", 1},
    };
    for (const auto& c : cases) {
        const TOwned<TFavOpenDialog> dialog(Create<TFavOpenDialog>(nullptr));
        dialog->Filter = c.Filter;
        dialog->FilterIndex = c.Index;
        dialog->DefaultExt = L".flac";
        EXPECT_EQ(dialog->FixExtension(c.Name, c.Append, c.Replace), c.Expected);
        EXPECT_EQ(dialog->FilterIndex, c.NewIndex) << c.Name;
    }
}

// A file dialog is there when its field for the name has the keyboard.
bool IsNameAsked() {
    GUITHREADINFO info{};
    info.cbSize = sizeof info;
    wchar_t name[10] = {};
    if (GetGUIThreadInfo(GetCurrentThreadId(), &info)) GetClassNameW(info.hwndFocus, name, 10);
    return String(name) == L"Edit";
}

std::function<void()> Type(const wchar_t* text) {
    return [=] { TypeText(text); };
}
std::function<void()> Press(int key) {
    return [=] { TypeKey(key); };
}

// Opens the menu of favourites, the lowest tool bar of the dialog.
void ClickFavorites() {
    RECT lowest{};
    EnumChildWindows(
        GetForegroundWindow(),
        [](HWND window, LPARAM found) -> BOOL {
            wchar_t name[40];
            GetClassNameW(window, name, 40);
            RECT r;
            GetWindowRect(window, &r);
            auto& best = *reinterpret_cast<RECT*>(found);
            if (String(name) == L"ToolbarWindow32" && r.top > best.top) best = r;
            return TRUE;
        },
        LPARAM(&lowest));
    ClickAt(int(lowest.left) + 12, int(lowest.top + lowest.bottom) / 2);
}

class FileDialogs : public testing::Test {
protected:
    void SetUp() override {
        Folder = std::filesystem::temp_directory_path() / "halvorin dialogs";
        std::filesystem::remove_all(Folder);
        std::filesystem::create_directories(Folder / "Drums");
        std::ofstream(Folder / "Kick v1.2.wav") << "old";
        std::ofstream(Folder / "Hat.aif") << "old";
        std::ofstream(Folder / "plain") << "old";
    }
    void TearDown() override { std::filesystem::remove_all(Folder); }

    String In(const wchar_t* name) const { return (Folder / name).wstring(); }
    template <class Dialog>
    TOwned<Dialog> NewDialog() {
        TOwned<Dialog> dialog(Create<Dialog>(nullptr));
        dialog->Filter = L"WAV files|*.wav|AIFF files|*.aif";
        dialog->DefaultExt = L".wav";
        dialog->InitialDir = Folder.wstring();
        return dialog;
    }

    std::filesystem::path Folder;
};

TEST_F(FileDialogs, AskBeforeAFileIsSavedOver) {
    const auto dialog = NewDialog<TFavSaveDialog>();
    dialog->Options = {ofOverwritePrompt};
    {
        const TUser user({Type(L"Kick v1.2"), Press(VK_RETURN), Press(VK_RETURN), Press(VK_ESCAPE)}, IsNameAsked);
        EXPECT_FALSE(dialog->Execute()) << "saved over without a question";
    }
    {
        const TUser user({Type(L"Kick v1.3"), Press(VK_RETURN)}, IsNameAsked);
        EXPECT_TRUE(dialog->Execute());
        EXPECT_EQ(dialog->FileName, In(L"Kick v1.3.wav"));
    }
    dialog->FileName.clear();
    {
        const TUser user({Type(L"Hat.aif"), Press(VK_RETURN), Press(VK_RETURN), [] { TypeKey(VK_HOME, VK_SHIFT); },
                          Type(L"Snare"), Press(VK_RETURN)},
                         IsNameAsked);
        EXPECT_TRUE(dialog->Execute());
        EXPECT_EQ(dialog->FileName, In(L"Snare.wav")) << "the type of a name that was refused";
    }
    dialog->FileName.clear();
    dialog->Options = {};  // for names that are only the beginning of others
    const TUser user({Type(L"Kick v1.2"), Press(VK_RETURN)}, IsNameAsked);
    EXPECT_TRUE(dialog->Execute());
}

TEST_F(FileDialogs, OpenWhatIsThere) {
    const auto dialog = NewDialog<TFavOpenDialog>();
    dialog->AddFavorite(In(L"Drums"), false);
    const TUser user({Type(L"plain"), Press(VK_RETURN)}, IsNameAsked);
    EXPECT_TRUE(dialog->Execute());
    EXPECT_EQ(dialog->FileName, In(L"plain")) << "a name without an extension is a name";
}

// That the dialog then shows a chosen folder can't be seen here: Wine's takes a new folder only before it appears.
TEST_F(FileDialogs, TakeNewFavouritesFromTheirMenu) {
    const auto dialog = NewDialog<TFavOpenDialog>();
    dialog->AddFavorite(In(L"Drums"), false);
    {
        const TUser user({ClickFavorites, Press(VK_UP), Press(VK_RETURN), Press(VK_ESCAPE)}, IsNameAsked);
        EXPECT_FALSE(dialog->Execute());
        EXPECT_EQ(Joined(dialog->Favorites()), In(L"Drums") + L";" + Folder.wstring() + L";");
    }
    const TUser user({ClickFavorites, Press(VK_UP), Press(VK_RETURN), Press(VK_ESCAPE)}, IsNameAsked);
    dialog->Execute();
    EXPECT_EQ(Joined(dialog->Favorites()), In(L"Drums") + L";") << "the same item takes it off";
}

}  // namespace
