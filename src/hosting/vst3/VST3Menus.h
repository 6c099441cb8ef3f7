/*
 * Declares two sets of classes with the same build: a handler that the plug-in calls, a counted
 * menu or command list for one parameter, and items that carry a record ready for the plug-in.
 * TMenuItemList creates the items through CreateItem and reports them to ItemAdded, which fills in
 * that record. The links between the objects are plain pointers, and Detach sets them to null when
 * the object above goes away, so calls that come later find nothing to act on.
 */
#pragma once
// Context menus of parameters: the host's items, followed by the plug-in's own. A plug-in asks for one by the interface
// IComponentHandler3 or by another maker's extension with "commands"; the host shows both through
// TAudioPluginHostIf::ShowMenu and answers with TBaseAudioPlugin::MenuItemChosen. UI thread.
#include "hosting/PluginLists.h"
#include "hosting/vst3/VST3Calls.h"
#include "hosting/vst3/VST3HostObjects.h"

class TVST3ContextMenu;
class TPresonusCommandList;

// ---- IComponentHandler3

// What a plug-in calls to choose one of the host's items itself.
class TVST3ContextMenuTarget final : public TVST3Object<vst3::IContextMenuTarget> {
public:
    explicit TVST3ContextMenuTarget(TVST3ContextMenu& menu) : Menu(&menu) {}
    void Detach() { Menu = nullptr; }
    vst3::TResult executeMenuItem(int32_t tag) override;

private:
    // Null once the menu is destroyed; the target can live longer, since the plug-in may hold
    // references to it.
    TVST3ContextMenu* Menu;
};

class TVST3ParamMenuInfo final : public TParamMenuInfo {
public:
    vst3::ContextMenuItem Item{};
    // The menu's own target for an item of the host, the plug-in's for one that it added, or empty
    // if it gave none.
    TPluginRef<vst3::IContextMenuTarget> Target;
};

class TVST3MenuItemList final : public TMenuItemList {
public:
    explicit TVST3MenuItemList(TVST3ContextMenu& menu) : Menu(menu) {}
    TVST3ContextMenu& Menu;

protected:
    // ItemAdded and the menu cast the items of this list to TVST3ParamMenuInfo without a check,
    // which holds because no other type is made here.
    std::unique_ptr<TParamMenuInfo> CreateItem() override { return std::make_unique<TVST3ParamMenuInfo>(); }
    void ItemAdded(int position, TParamMenuInfo& item) override;
};

class TVST3ComponentHandler3 final : public TVST3HostObject<vst3::IComponentHandler3> {
public:
    using TVST3HostObject::TVST3HostObject;
    void Detach() override;
    void ClearMenus();  // of all that belongs to the plug-in
    vst3::IContextMenu* createContextMenu(vst3::IPlugView* view, const vst3::ParamID* id) override;

private:
    // The menu's destructor erases itself from Menus, and Plugin() reads the handler's protected
    // Owner.
    friend TVST3ContextMenu;
    // Not counted: a menu leaves when its last reference goes and its destructor runs.
    std::vector<TVST3ContextMenu*> Menus;  // one for each parameter that has an open one
};

class TVST3ContextMenu final : public TVST3Object<vst3::IContextMenu> {
public:
    TVST3ContextMenu(TVST3ComponentHandler3& handler, vst3::ParamID id) : Handler(&handler), Id(id) {}
    void Detach() { Handler = nullptr; }
    // Needs a handler with an owner, as it uses Plugin() without a check.
    void FillWithHostItems();
    // Null when the menu has lost its handler or the handler its plug-in, so callers test one
    // pointer for both.
    TVST3Plugin* Plugin() const { return Handler ? Handler->Owner : nullptr; }
    TVST3ContextMenuTarget& Target() { return *HostTarget; }
    vst3::ParamID ParamId() const { return Id; }
    // Gets the menu while that is still being built, so the list's constructor may only store the
    // reference.
    TVST3MenuItemList Items{*this};

    vst3::TResult queryInterface(const GUID& iid, void** object) override;  // has no other
    int32_t getItemCount() override { return Items.Count(); }
    vst3::TResult getItem(int32_t index, vst3::ContextMenuItem* item, vst3::IContextMenuTarget** target) override;
    vst3::TResult addItem(const vst3::ContextMenuItem* item, vst3::IContextMenuTarget* target) override;
    vst3::TResult removeItem(const vst3::ContextMenuItem* item, vst3::IContextMenuTarget* target) override;
    vst3::TResult popup(int32_t x, int32_t y) override;

private:
    // Private, so that a menu ends by release() and not by a delete from outside.
    ~TVST3ContextMenu() override;
    TVST3ComponentHandler3* Handler;
    const vst3::ParamID Id;
    // The host's items fill the places from 0 up to this number, the plug-in's follow. removeItem
    // keeps it right.
    int HostItemCount = 0;
    // Goes before Items, being declared later, but the items have references of their own and keep
    // the target alive until they are gone.
    const THostRef<TVST3ContextMenuTarget> HostTarget = NewHostObject<TVST3ContextMenuTarget>(*this);
};

// ---- The extension

class TPresonusParamMenuInfo final : public TParamMenuInfo {
public:
    // Filled once in ItemAdded; getCommandInfo just copies it.
    vst3::CommandInfo Command{};
};

class TPresonusMenuItemList final : public TMenuItemList {
public:
    explicit TPresonusMenuItemList(TPresonusCommandList& commands) : Commands(commands) {}
    TPresonusCommandList& Commands;

protected:
    std::unique_ptr<TParamMenuInfo> CreateItem() override { return std::make_unique<TPresonusParamMenuInfo>(); }
    void ItemAdded(int position, TParamMenuInfo& item) override;
};

class TPresonusHostCommandHandler final : public TVST3HostObject<vst3::IHostCommandHandler> {
public:
    using TVST3HostObject::TVST3HostObject;
    void Detach() override;
    vst3::ICommandList* createParamCommands(vst3::ParamID id) override;  // the host keeps the reference
    vst3::TResult popupCommandMenu(vst3::ICommandList* list, int32_t x, int32_t y, int32_t absolute) override;

private:
    friend TPresonusCommandList;
    // One list for each parameter id that was asked for, used again by the next
    // createParamCommands. popupCommandMenu shows a list only if it is in here.
    std::vector<TPresonusCommandList*> Lists;
};

class TPresonusCommandList final : public TVST3Object<vst3::ICommandList> {
public:
    TPresonusCommandList(TPresonusHostCommandHandler& handler, vst3::ParamID id) : Handler(&handler), Id(id) {}
    void Detach() { Handler = nullptr; }
    vst3::ParamID ParamId() const { return Id; }
    TPresonusMenuItemList Items{*this};

    int32_t getCommandCount() override { return Items.Count(); }
    vst3::TResult getCommandInfo(int32_t index, vst3::CommandInfo* info) override;
    vst3::TResult executeCommand(int32_t index, int32_t flags, int32_t value) override;

private:
    ~TPresonusCommandList() override;
    TPresonusHostCommandHandler* Handler;
    const vst3::ParamID Id;
};
