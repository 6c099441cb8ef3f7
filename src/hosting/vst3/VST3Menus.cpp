/*
 * Builds the menu of a parameter for a plug-in through two interfaces that work alike. A handler
 * looks up the list for the parameter's id or makes one, FillHostMenuItems adds the host's items,
 * and the popup call gives the list to the host's ShowMenu. In the first interface the plug-in can
 * add items of its own behind the host's. Handlers hold plain pointers to their lists and lists
 * point back to their handler, so each side has to cut the link when it goes first.
 */
#include "hosting/vst3/VST3Menus.h"

#include <algorithm>

#include "hosting/vst3/VST3Plugin.h"

using namespace vst3;

// A menu's caption marks its key with "&"; plug-ins get it without.
static void SetPlainTitle(String128& title, String caption) {
    // The caption is a copy, so the item itself keeps its "&" for the host's menu: "&Learn" stays
    // there and the plug-in reads "Learn".
    std::erase(caption, L'&');
    SetFixedText(title, caption);
}

static void FillHostMenuItems(TMenuItemList& list, TVST3Plugin& plugin, ParamID id) {
    constexpr int mostItems = 1000;
    const int param = plugin.IndexOfParamId(id);
    TPluginMenuItem item;
    // In the host's flags 1 means disabled and 2 checked, so 3 gives an item with miChecked but
    // without miEnabled. The limit ends the loop for a host that never runs out of items.
    for (int i = 0; i < mostItems && plugin.Host().GetMenuItem(param, i, item); ++i)
        list.AddItem(param, i, item.Text,
                     miHostItem | (item.Flags & 1 ? 0 : miEnabled) | (item.Flags & 2 ? miChecked : 0) |
                         (item.Text == L"-" ? miSeparator : 0));
}

// Coordinates of a plug-in begin at its editor.
static TPoint EditorOrigin(const TVST3Plugin& plugin) {
    // With the editor at 100, 50 a plug-in's point 20, 30 becomes 120, 80. Without an editor the
    // point stays as it is.
    return plugin.EditorCount() ? TPoint{plugin.Editors(0)->X, plugin.Editors(0)->Y} : TPoint{};
}

// ---- IComponentHandler3
void TVST3MenuItemList::ItemAdded(int, TParamMenuInfo& added) {
    auto& item = static_cast<TVST3ParamMenuInfo&>(added);
    SetPlainTitle(item.Item.Name, item.Caption);
    item.Item.Tag = item.Index;
    item.Item.Flags = (item.Flags & miEnabled ? 0 : MenuDisabled) | (item.Flags & miChecked ? MenuChecked : 0) |
                      (item.Flags & miSeparator ? MenuSeparator : 0);
    // An item of the plug-in gets its target afterwards, in addItem.
    if (!(item.Flags & miHostItem)) return;
    // TPluginRef takes over a reference that was already counted and gives it back with the item,
    // so it needs one of its own.
    Menu.Target().addRef();
    item.Target = TPluginRef<IContextMenuTarget>(&Menu.Target());
}

TResult TVST3ContextMenuTarget::executeMenuItem(int32_t tag) {
    if (!Menu || !Menu->Plugin()) return ResultFalse;
    for (int i = 0; i < Menu->Items.Count(); ++i) {
        const TParamMenuInfo& item = *Menu->Items[i];
        // The plug-in picks the tags of its own items and may use the same numbers, so only the
        // host's items are compared.
        if (!(item.Flags & miHostItem) || item.Index != tag) continue;
        return AnswerPlugin([&] { Menu->Plugin()->Host().MenuItemChosen(item.Tag, tag, 0); });
    }
    return ResultFalse;
}

void TVST3ComponentHandler3::Detach() {
    TVST3HostObject::Detach();
    // Menus is emptied and each menu loses its handler before the releases, so no destructor
    // erases from a vector that is being walked. The inner loop gives back all references that are
    // left, the plug-in's too.
    for (TVST3ContextMenu* const menu : std::exchange(Menus, {})) {
        menu->Detach();
        while (menu->release()) {
        }
    }
}

void TVST3ComponentHandler3::ClearMenus() {
    // With an item the plug-in may give up the menu itself.
    const std::vector<TVST3ContextMenu*> menus = Menus;
    // A menu's destructor takes it out of Menus, hence the copy; the extra reference keeps the
    // menu alive until its Clear is done.
    for (TVST3ContextMenu* const menu : menus) menu->addRef();
    for (TVST3ContextMenu* const menu : menus) {
        menu->Items.Clear();
        menu->release();
    }
}

IContextMenu* TVST3ComponentHandler3::createContextMenu(IPlugView* view, const ParamID* id) {
    if (!view || !id || !Owner) return nullptr;
    TVST3ContextMenu* menu = nullptr;
    AnswerPlugin([&] {
        const auto found =
            std::find_if(Menus.begin(), Menus.end(), [&](const auto* known) { return known->ParamId() == *id; });
        if (found != Menus.end()) {
            menu = *found;
            // The caller gets a reference of its own each time; Menus itself counts none.
            menu->addRef();
        } else {
            // Room is made first, so push_back can't fail after the menu was created and leave it
            // without an entry.
            Menus.reserve(Menus.size() + 1);
            Menus.push_back(menu = new TVST3ContextMenu(*this, *id));
        }
        // This clears the list, so a menu that is asked for again starts without the items that
        // the plug-in added before.
        menu->FillWithHostItems();
    });
    return menu;
}

TVST3ContextMenu::~TVST3ContextMenu() {
    // The plug-in may still hold the target, which then answers ResultFalse.
    HostTarget->Detach();
    if (Handler) std::erase(Handler->Menus, this);
}

void TVST3ContextMenu::FillWithHostItems() {
    Items.Clear();
    FillHostMenuItems(Items, *Plugin(), Id);
    HostItemCount = Items.Count();
}

TResult TVST3ContextMenu::queryInterface(const GUID&, void** object) {
    SetIfWanted(object, static_cast<void*>(nullptr));
    return ResultFalse;
}

TResult TVST3ContextMenu::getItem(int32_t index, ContextMenuItem* item, IContextMenuTarget** target) {
    if (item) *item = {};
    if (target) *target = nullptr;
    if (!item || index < 0 || index >= Items.Count()) return InvalidArgument;
    const auto& found = static_cast<TVST3ParamMenuInfo&>(*Items[index]);
    *item = found.Item;
    // The pointer is lent without a new reference and holds as long as the item keeps its target.
    if (target) *target = found.Target.Get();
    return ResultOk;
}

TResult TVST3ContextMenu::addItem(const ContextMenuItem* item, IContextMenuTarget* target) {
    if (!item || !Plugin()) return InvalidArgument;
    return AnswerPlugin([&] {
        // The first item behind the host's gets miFirstOwnItem: with 5 host items the first call
        // finds 5 in the list and sets it, the next finds 6 and doesn't.
        const int flags = (item->Flags & MenuDisabled ? 0 : miEnabled) | (item->Flags & MenuChecked ? miChecked : 0) |
                          (item->Flags & MenuSeparator ? miSeparator : 0) |
                          (Items.Count() == HostItemCount ? miFirstOwnItem : 0);
        const int position = Items.AddItem(Plugin()->IndexOfParamId(Id), item->Tag, GetFixedText(item->Name), flags);
        // The target is stored only after its addRef worked, or the item would later give back a
        // reference that it never had.
        if (position < 0 || !target || CallPlugin([&] { target->addRef(); })) return;
        static_cast<TVST3ParamMenuInfo&>(*Items[position]).Target = TPluginRef<IContextMenuTarget>(target);
    });
}

TResult TVST3ContextMenu::removeItem(const ContextMenuItem* item, IContextMenuTarget*) {
    for (int i = 0; item && i < Items.Count(); ++i)
        if (Items[i]->Index == item->Tag) {
            // The count has to shrink with the host's part, or addItem would no longer see where
            // the plug-in's items begin.
            if (i < HostItemCount) --HostItemCount;
            Items.Delete(i);
            return ResultOk;
        }
    return ResultFalse;
}

TResult TVST3ContextMenu::popup(int32_t x, int32_t y) {
    TVST3Plugin* const plugin = Plugin();
    if (!plugin) return ResultFalse;
    addRef();  // until an item was chosen
    const TPoint origin = EditorOrigin(*plugin);
    return AnswerPlugin([&] { plugin->Host().ShowMenu(Items, x + origin.X, y + origin.Y); });
}

// ---- The extension
void TPresonusMenuItemList::ItemAdded(int, TParamMenuInfo& added) {
    auto& item = static_cast<TPresonusParamMenuInfo&>(added);
    SetPlainTitle(item.Command.Title, item.Caption);
    item.Command.Flags = (item.Flags & miEnabled ? CommandEnabled : 0) | (item.Flags & miChecked ? CommandChecked : 0) |
                         (item.Flags & miSeparator ? CommandSeparator : 0);
}

void TPresonusHostCommandHandler::Detach() {
    TVST3HostObject::Detach();
    for (TPresonusCommandList* const list : std::exchange(Lists, {})) {
        list->Detach();
        while (list->release()) {
        }
    }
}

ICommandList* TPresonusHostCommandHandler::createParamCommands(ParamID id) {
    if (!Owner) return nullptr;
    TPresonusCommandList* list = nullptr;
    AnswerPlugin([&] {
        const auto found =
            std::find_if(Lists.begin(), Lists.end(), [&](const auto* known) { return known->ParamId() == id; });
        if (found != Lists.end()) {
            list = *found;
            // A known list is filled anew and returned without another reference, unlike in
            // createContextMenu.
            list->Items.Clear();
        } else {
            Lists.reserve(Lists.size() + 1);
            Lists.push_back(list = new TPresonusCommandList(*this, id));
        }
        FillHostMenuItems(list->Items, *Owner, id);
    });
    return list;
}

TResult TPresonusHostCommandHandler::popupCommandMenu(ICommandList* list, int32_t x, int32_t y, int32_t absolute) {
    // Only those made here can be shown; the pointer may be anything.
    const auto found = std::find_if(Lists.begin(), Lists.end(), [&](const auto* known) { return known == list; });
    if (!Owner || found == Lists.end()) return ResultFalse;
    (*found)->addRef();  // until an item was chosen
    // With absolute set, the point is used as given, not counted from the editor.
    const TPoint origin = absolute ? TPoint{} : EditorOrigin(*Owner);
    return AnswerPlugin([&] { Owner->Host().ShowMenu((*found)->Items, x + origin.X, y + origin.Y); });
}

TPresonusCommandList::~TPresonusCommandList() {
    if (Handler) std::erase(Handler->Lists, this);
}

TResult TPresonusCommandList::getCommandInfo(int32_t index, CommandInfo* info) {
    if (!info) return InvalidArgument;
    *info = {};
    if (index < 0 || index >= Items.Count()) return ResultFalse;
    *info = static_cast<TPresonusParamMenuInfo&>(*Items[index]).Command;
    return ResultOk;
}

TResult TPresonusCommandList::executeCommand(int32_t index, int32_t, int32_t value) {
    // The index is a place in the list, while the host is told the item's own Index. The value is
    // passed on, where executeMenuItem sends 0.
    if (!Handler || !Handler->Owner || index < 0 || index >= Items.Count()) return ResultFalse;
    const TParamMenuInfo& item = *Items[index];
    return AnswerPlugin([&] { Handler->Owner->Host().MenuItemChosen(item.Tag, item.Index, value); });
}
