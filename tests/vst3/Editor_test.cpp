#include "hosting/vst3/VST3Editor.h"

#include "HostedPlugin.h"
#include "support/RealInput.h"

using namespace vst3;

class VST3Editing : public VST3Plugin {
protected:
    void SetUp() override {
        Window = CreateWindowExW(0, L"STATIC", L"", WS_POPUP | WS_VISIBLE | WS_CLIPCHILDREN, 100, 100, 500, 300,
                                 nullptr, nullptr, GetModuleHandleW(nullptr), nullptr);
    }
    void TearDown() override {
        Plugin.reset();
        DestroyWindow(Window);
    }
    TBaseAudioPluginEditor& Editor() { return *Plugin->Editors(0); }
    HWND Window = nullptr;
};

TEST_F(VST3Editing, TheEditorAnswersMouseKeysAndWheel) {
    Load().SetActive(true);
    ASSERT_TRUE(Editor().Open(nullptr, Window, 20, 10, false));
    EXPECT_TRUE(Editor().Width == 200 && Editor().Height == 100);
    Pump(100);
    EXPECT_EQ(uint32_t(ScreenPixel(130, 120)), uint32_t(RGB(30, 90, 160)));
    ClickAt(100 + 20 + 150, 150);
    ASSERT_EQ(Report().Clicks, 1);
    EXPECT_EQ(Host.Changes, (std::vector{std::pair(0, 0.75f)}));
    EXPECT_EQ(Process()[0], 0.75f);

    EXPECT_TRUE(Plugin->KeyDown(VK_LEFT, 0));
    EXPECT_EQ(Report().KeyCode, 11);
    EXPECT_TRUE(Plugin->MouseWheel(240));
    EXPECT_EQ(Report().Wheel, 2);
    const HWND text =
        CreateWindowExW(0, L"EDIT", L"", WS_CHILD | WS_VISIBLE, 0, 200, 50, 20, Window, nullptr, nullptr, nullptr);
    SetFocus(text);
    EXPECT_FALSE(Plugin->KeyDown(VK_RIGHT, 0));  // Windows gives it to the text field
    EXPECT_EQ(Report().KeyCode, 11);
}

TEST_F(VST3Editing, BothSidesChangeTheSize) {
    Load();
    ASSERT_TRUE(Editor().Open(nullptr, Window, 0, 0, false));
    const auto panelSize = [&] {
        RECT r;
        GetWindowRect(Editor().GetWindowHandle(), &r);
        return TPoint{r.right - r.left, r.bottom - r.top};
    };
    ClickAt(110, 110, TButton::Right);  // the view grows by 50 and 20
    EXPECT_EQ(panelSize(), (TPoint{250, 120}));
    EXPECT_TRUE(Editor().Width == 250 && Editor().Height == 120);
    Plugin->EditorIdle();
    EXPECT_EQ(std::exchange(Host.Notices, {}), std::vector{0});
    int width = 50, height = 80;
    Editor().SetBounds(20, 10, width, height);
    EXPECT_EQ(uint32_t(ScreenPixel(121, 111)), uint32_t(RGB(30, 90, 160))) << "the view fills its panel";
    Plugin->EditorIdle();
    EXPECT_TRUE(Host.Notices.empty()) << "the host did that itself";
    EXPECT_EQ(width, 100);  // its least
    EXPECT_EQ(panelSize(), (TPoint{100, 80}));
    MoveWindow(Editor().GetWindowHandle(), 0, 0, 130, 90, TRUE);  // somebody else does
    Plugin->EditorIdle();
    EXPECT_EQ(Host.Notices, std::vector{0});
    Load(ResizesAlways);
    ASSERT_TRUE(Editor().Open(nullptr, Window, 0, 0, false));
    Editor().SetBounds(0, 0, width, height);
    EXPECT_EQ(panelSize(), (TPoint{100, 80}));
}

TEST_F(VST3Editing, AnEditorOpensAgainOrSaysThatItDoesNot) {
    Load();
    for (int i = 0; i < 5; ++i) {
        ASSERT_TRUE(Editor().Open(nullptr, Window, 0, 0, false));
        if (i % 2) Editor().Close();
    }
    Plugin.reset();
    EXPECT_EQ(GetWindow(Window, GW_CHILD), nullptr);
    Load(AttachFails);
    EXPECT_FALSE(Editor().Open(nullptr, Window, 0, 0, false));
    EXPECT_FALSE(Editor().IsOpen);
    EXPECT_FALSE(Load(NoView).HasEditor);
    EXPECT_EQ(GetWindow(Window, GW_CHILD), nullptr);
    // The host's window went first.
    Load();
    ASSERT_TRUE(Editor().Open(nullptr, Window, 0, 0, false));
    DestroyWindow(Window);
    Pump();
    Plugin.reset();
}

// An editor that nobody here wrote, where somebody has built one.
TEST_F(VST3Editing, AForeignKnobTurns) {
    TPluginCreateInfo info;
    SetFixedText(info.FileName, ForeignModule());
    if (!DirectoryExists(ForeignModule())) GTEST_SKIP() << NoForeignModule;
    Plugin = std::make_unique<TVST3Plugin>(&Host, &info, TPluginSettings());
    ASSERT_TRUE(Plugin->Loaded && Editor().Open(nullptr, Window, 0, 0, false));
    Pump(300);
    for (int x = 40; x < Editor().Width && Host.Changes.empty(); x += 40)
        for (int y = 40; y < Editor().Height && Host.Changes.empty(); y += 20)
            DragMouse({100 + x, 100 + y}, {100 + x, 100 + y - 30}, 3);
    ASSERT_FALSE(Host.Changes.empty());
    const auto [index, value] = Host.Changes.back();
    EXPECT_NEAR(Plugin->GetParamValue(index), value, 1e-6);
}

// ---- Context menus
class TTarget final : public TVST3Object<IContextMenuTarget> {
public:
    explicit TTarget(int& chosen) : Chosen(chosen) {}
    TResult executeMenuItem(int32_t tag) override {
        Chosen = tag;
        return ResultOk;
    }
    int& Chosen;
};

TEST_F(VST3Editing, AParametersMenuHoldsItemsOfBothSides) {
    Load();
    ASSERT_TRUE(Editor().Open(nullptr, Window, 20, 10, false));
    void* found = nullptr;
    ASSERT_EQ(Plugin->QueryHostInterface(IComponentHandler3::Iid, &found), ResultOk);
    const THostRef<IComponentHandler3> handler(static_cast<IComponentHandler3*>(found));
    const ParamID id = ProgramParam;
    EXPECT_EQ(handler->createContextMenu(nullptr, &id), nullptr);
    auto* const view = reinterpret_cast<IPlugView*>(1);  // isn't looked at
    const THostRef<IContextMenu> menu(handler->createContextMenu(view, &id));
    ASSERT_EQ(menu->getItemCount(), 3);
    ContextMenuItem item;
    IContextMenuTarget* target;
    ASSERT_EQ(menu->getItem(0, &item, &target), ResultOk);
    EXPECT_STREQ(item.Name, L"Link");
    EXPECT_EQ(target->executeMenuItem(2), ResultOk);
    EXPECT_EQ(Host.Chosen.back(), (std::array{1, 2, 0}));
    menu->getItem(1, &item, &target);
    EXPECT_EQ(item.Flags, MenuSeparator);
    menu->getItem(2, &item, &target);
    EXPECT_EQ(item.Flags, MenuDisabled | MenuChecked);
    EXPECT_EQ(menu->getItem(-1, &item, &target), InvalidArgument);
    EXPECT_EQ(item.Name[0], 0);

    int chosen = 0;
    const auto own = NewHostObject<TTarget>(chosen);
    item = {L"Randomise", 42, 0};
    menu->addItem(&item, own.get());
    menu->popup(5, 6);
    ASSERT_NE(Host.Menu, nullptr);
    EXPECT_EQ(Host.MenuPlace, (TPoint{25, 16}));
    EXPECT_EQ((*Host.Menu)[3]->Flags, miEnabled | miFirstOwnItem);
    Plugin->MenuItemChosen(*Host.Menu, 3, 0);
    EXPECT_EQ(chosen, 42);
    EXPECT_EQ(menu->removeItem(&item, own.get()), ResultOk);
    EXPECT_EQ(menu->getItemCount(), 3);

    ASSERT_EQ(Plugin->QueryHostInterface(IHostCommandHandler::Iid, &found), ResultOk);
    const THostRef<IHostCommandHandler> commandHandler(static_cast<IHostCommandHandler*>(found));
    ICommandList* const commands = commandHandler->createParamCommands(GainParam);
    CommandInfo command;
    ASSERT_EQ(commands->getCommandInfo(0, &command), ResultOk);
    EXPECT_STREQ(command.Title, L"Link");
    EXPECT_EQ(command.Flags, CommandEnabled);
    EXPECT_EQ(commandHandler->popupCommandMenu(commands, 5, 6, true), ResultOk);
    EXPECT_EQ(Host.MenuPlace, (TPoint{5, 6}));
    Plugin->MenuItemChosen(*Host.Menu, 0, 9);
    EXPECT_EQ(Host.Chosen.back(), (std::array{0, 0, 9}));
}
