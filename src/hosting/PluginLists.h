#pragma once
// Two lists that plug-ins and their users exchange: the plug-ins inside one module, and a parameter's context menu.
#include <vector>

#include "core/AbcString.h"
#include "hosting/PluginTypes.h"

class TShellPluginInfo : public TObject {
public:
    explicit TShellPluginInfo(int id) : Id(id) {}
    int Id;
    int Kind = 0;
    String Name;
    GUID ClassID{};
    int ValueA = 0, ValueB = 0;
};

// Sorted by name, without regard to case.
class TShellPluginInfoList : public TObject {
public:
    ~TShellPluginInfoList() override { Clear(); }
    TShellPluginInfo* AddOrUpdate(const String& name, int id, int kind, const GUID& classID, int valueA, int valueB);
    void Clear();
    int Count() const { return Names.Count(); }
    TShellPluginInfo* operator[](int index) const;  // null outside the list
    int IndexOf(const String& name) const { return Names.FindSorted(name); }

private:
    TAbcStringlist Names{true, true};
};

constexpr int miEnabled = 1, miSeparator = 2, miChecked = 4, miHostItem = 8, miFirstOwnItem = 16;

class TParamMenuInfo : public TObject {
public:
    int Tag = 0;    // the parameter
    int Index = 0;  // the item's number
    String Caption;
    int Flags = 0;
};

class TMenuItemList : public TObject {
public:
    int AddItem(int tag, int index, const String& caption, int flags);  // its position; -1 when there is none
    void Clear() { Items.clear(); }
    void Delete(int position);
    int Count() const { return int(Items.size()); }
    TParamMenuInfo* operator[](int position) const { return Items[size_t(position)].get(); }

protected:
    // For lists whose items carry more.
    virtual std::unique_ptr<TParamMenuInfo> CreateItem() { return std::make_unique<TParamMenuInfo>(); }
    virtual void ItemAdded(int, TParamMenuInfo&) {}

private:
    std::vector<std::unique_ptr<TParamMenuInfo>> Items;
};
