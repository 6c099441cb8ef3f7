/*
 * Fills and empties the two lists. The shell list owns its records through the plain pointers
 * stored beside the names, so Clear has to delete them before it drops the names; the menu list
 * leaves that to unique_ptr.
 */
#include "hosting/PluginLists.h"

TShellPluginInfo* TShellPluginInfoList::AddOrUpdate(const String& name, int id, int kind, const GUID& classID,
                                                    int valueA, int valueB) {
    // An unknown name gives an index outside the list and thus null. A known one keeps its record,
    // so pointers to it stay valid while the values change.
    TShellPluginInfo* info = (*this)[IndexOf(name)];
    if (!info) {
        auto added = std::make_unique<TShellPluginInfo>(id);
        if (Names.AddObjectSorted(name, added.get()) < 0) return nullptr;  // a plug-in without a name can't be chosen
        info = added.release();
        info->Name = name;
    }
    info->Id = id;
    info->Kind = kind;
    info->ClassID = classID;
    info->ValueA = valueA;
    info->ValueB = valueB;
    return info;
}

void TShellPluginInfoList::Clear() {
    for (int i = 0; i < Count(); ++i) delete Names.GetObject(i);
    Names.Clear();
}

TShellPluginInfo* TShellPluginInfoList::operator[](int index) const {
    return index >= 0 && index < Count() ? static_cast<TShellPluginInfo*>(Names.GetObject(index)) : nullptr;
}

int TMenuItemList::AddItem(int tag, int index, const String& caption, int flags) {
    auto item = CreateItem();
    if (!item) return -1;
    item->Tag = tag;
    item->Index = index;
    item->Caption = caption;
    item->Flags = flags;
    Items.push_back(std::move(item));
    // Called once the item is filled in and stored, so an override can already find it at this
    // position.
    ItemAdded(Count() - 1, *Items.back());
    return Count() - 1;
}

void TMenuItemList::Delete(int position) {
    if (position >= 0 && position < Count()) Items.erase(Items.begin() + position);
}
