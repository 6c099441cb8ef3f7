/*
 * Declares what a plug-in asks of its host outside playing: objects for messages, and menus for a
 * parameter. IHostApplication makes an IMessage, whose IAttributeList carries the values, and
 * IConnectionPoint delivers it from one part of the plug-in to another. Menus come in two forms
 * with different rules: IContextMenu is filled with items and their targets, while the commands of
 * an ICommandList are run by index.
 */
#pragma once
// What a host offers beside the handlers of parameters and units: messages between the parts of a plug-in, and context
// menus for parameters.
#include "hosting/vst3/api/View.h"

namespace vst3 {

class IHostApplication : public FUnknown {
public:
    static constexpr FUID Iid{0x58E595CC, 0xDB2D4969, 0x8B6AAF8C, 0x36A664E5};
    virtual TResult getName(wchar_t* name) = 0;  // a String128
    // The first id says what to make, the second as which interface to give it.
    virtual TResult createInstance(const GUID& classId, const GUID& iid, void** object) = 0;

protected:
    ~IHostApplication() = default;
};

class IAttributeList : public FUnknown {
public:
    static constexpr FUID Iid{0x1E5F0AEB, 0xCC7F4533, 0xA2544011, 0x38AD5EE4};
    virtual TResult setInt(const char* key, int64_t value) = 0;
    virtual TResult getInt(const char* key, int64_t* value) = 0;
    virtual TResult setFloat(const char* key, double value) = 0;
    virtual TResult getFloat(const char* key, double* value) = 0;
    virtual TResult setString(const char* key, const wchar_t* text) = 0;
    // The size is in bytes, not characters: 256 for a String128.
    virtual TResult getString(const char* key, wchar_t* text, uint32_t sizeInBytes) = 0;
    virtual TResult setBinary(const char* key, const void* data, uint32_t size) = 0;
    // Gives a pointer, not a copy, so the bytes are to be used while the list still holds them.
    virtual TResult getBinary(const char* key, const void** data, uint32_t* size) = 0;

protected:
    ~IAttributeList() = default;
};

class IMessage : public FUnknown {
public:
    static constexpr FUID Iid{0x936F033B, 0xC6C047DB, 0xBB0882F8, 0x13C1E613};
    virtual const char* getMessageID() = 0;
    virtual void setMessageID(const char* id) = 0;
    virtual IAttributeList* getAttributes() = 0;

protected:
    ~IMessage() = default;
};

class IConnectionPoint : public FUnknown {
public:
    static constexpr FUID Iid{0x70A4156F, 0x6E6E4026, 0x989148BF, 0xAA60D8D1};
    // Joins one direction; for messages to run both ways, each side needs a call with the other.
    virtual TResult connect(IConnectionPoint* other) = 0;
    virtual TResult disconnect(IConnectionPoint* other) = 0;
    virtual TResult notify(IMessage* message) = 0;

protected:
    ~IConnectionPoint() = default;
};

// ---- Context menus

constexpr int32_t MenuSeparator = 1, MenuDisabled = 2, MenuChecked = 4;

// Tag is what the item's target gets in executeMenuItem, so items that share a target need
// different tags to be told apart.
struct ContextMenuItem {
    String128 Name;
    int32_t Tag, Flags;
};
static_assert(sizeof(ContextMenuItem) == 264);

class IContextMenuTarget : public FUnknown {
public:
    static constexpr FUID Iid{0x3CDF2E75, 0x85D34144, 0xBF86D36B, 0xD7C4894D};
    virtual TResult executeMenuItem(int32_t tag) = 0;

protected:
    ~IContextMenuTarget() = default;
};

class IContextMenu : public FUnknown {
public:
    static constexpr FUID Iid{0x2E93C863, 0x0C9C4588, 0x97DBECF5, 0xAD17817D};
    virtual int32_t getItemCount() = 0;
    virtual TResult getItem(int32_t index, ContextMenuItem* item, IContextMenuTarget** target) = 0;
    virtual TResult addItem(const ContextMenuItem* item, IContextMenuTarget* target) = 0;
    virtual TResult removeItem(const ContextMenuItem* item, IContextMenuTarget* target) = 0;
    virtual TResult popup(int32_t x, int32_t y) = 0;

protected:
    ~IContextMenu() = default;
};

class IComponentHandler3 : public FUnknown {
public:
    static constexpr FUID Iid{0x69F11617, 0xD26B400D, 0xA4B6B964, 0x7B6EBBAB};
    // The parameter comes by pointer here, but by value in createParamCommands.
    virtual IContextMenu* createContextMenu(IPlugView* view, const ParamID* id) = 0;

protected:
    ~IComponentHandler3() = default;
};

// ---- The same by another maker's extension

constexpr int32_t CommandEnabled = 1, CommandSeparator = 2, CommandChecked = 4;

// The flags differ from those of ContextMenuItem: 2 is a separator here and disabled there, and 0
// is a disabled command here but an ordinary item there.
struct CommandInfo {
    String128 Title;
    int32_t Flags;
};
static_assert(sizeof(CommandInfo) == 260);

class ICommandList : public FUnknown {
public:
    static constexpr FUID Iid{0xC5A687DB, 0x82F344E9, 0xB378254A, 0x47C4D712};
    virtual int32_t getCommandCount() = 0;
    virtual TResult getCommandInfo(int32_t index, CommandInfo* info) = 0;
    // Goes by the place in the list, where IContextMenuTarget goes by the tag.
    virtual TResult executeCommand(int32_t index, int32_t flags, int32_t value) = 0;

protected:
    ~ICommandList() = default;
};

class IHostCommandHandler : public FUnknown {
public:
    static constexpr FUID Iid{0xF92032CD, 0x7A84407C, 0xABE6F863, 0x058EA6C2};
    virtual ICommandList* createParamCommands(ParamID id) = 0;
    virtual TResult popupCommandMenu(ICommandList* list, int32_t x, int32_t y, int32_t absolute) = 0;

protected:
    ~IHostCommandHandler() = default;
};

}  // namespace vst3
