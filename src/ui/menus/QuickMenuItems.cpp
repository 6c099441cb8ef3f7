// Items of quick menus, and menus made from lists of texts.
#include <algorithm>

#include "ui/menus/QuickPopupMenu.h"
#include "vcl/StringList.h"

wchar_t MenuPathSeparator = L'\\';

TMenuCaptionKind MenuCaptionKind(const String& caption) {
    // "-" alone is a separator and "-Files" a heading; an empty caption is normal.
    if (caption.empty() || caption[0] != L'-') return mckNormal;
    return caption.size() == 1 ? mckSeparator : mckHeading;
}

TQuickMenuItemFlags MenuItemFlags(const TMenuItem* item) {
    const auto* quick = dynamic_cast<const TQuickMenuItem*>(item);
    return quick ? quick->Flags : TQuickMenuItemFlags();
}

bool CanSelectItem(const TMenuItem* item) {
    return item && item->Visible() && item->Enabled() && !item->IsLine();
}

wchar_t CaptionGlyphOf(const TMenuItem& item) {
    // The glyph sits in the upper 16 bits. The unsigned cast makes the shift fill with zeros, so
    // an ImageIndex of -1 gives 0xFFFF.
    const uint32_t glyph = uint32_t(item.ImageIndex) >> 16;
    return glyph == NoMenuGlyph ? 0 : wchar_t(glyph);
}

// ---- TQuickMenuItem

bool TQuickMenuItem::IsLine() const {
    // The flag lets a caption that starts with a dash belong to an ordinary item.
    return !Flags.Has(qmfNormalCaption) && MenuCaptionKind(Caption()) != mckNormal;
}

bool TQuickMenuItem::CanRunByShortCut() const {
    if (!Flags.Has(qmfClickIfInvisible)) return TMenuItem::CanRunByShortCut();
    // Hidden parents don't matter here, but a disabled one stops the walk and leaves menu
    // non-null.
    const TMenuItem* menu = Parent();
    while (menu && menu->Enabled()) menu = menu->Parent();
    return !menu;
}

void TQuickMenuItem::Click() {
    // A radio item that is already checked ignores the click.
    if (!RadioItem || !Checked()) TMenuItem::Click();
}

void TQuickMenuItem::MoveTo(TMenuItem* newParent, int index, bool changeOwner) {
    if (changeOwner && Owner()) Owner()->RemoveComponent(this);
    // Removed before the insertion, so index counts without the item: B moved to 3 within A, B, C,
    // D gives A, C, D, B.
    if (Parent()) Parent()->Remove(this);
    newParent->Insert(index, this);
    if (changeOwner && newParent->Owner()) newParent->Owner()->InsertComponent(this);
}

TQuickMenuItem* AddQuickMenuItem(TMenuItem* parent, int index, const String& caption, const TNotifyEvent& onClick) {
    auto* const item = Create<TQuickMenuItem>(parent);
    item->SetCaption(caption);
    item->OnClick = onClick;
    parent->Insert(index < 0 ? parent->Count() : index, item);
    return item;
}

// ---- Groups

namespace {

struct TPlaceInMenu {
    TMenuItem* Parent;
    int Index;
};

// Gives the place of the first line at or after index, or the end of the menu.
int EndOfSection(const TMenuItem* parent, int index) {
    index = std::min(index, parent->Count());
    while (index < parent->Count() && !parent->Items(index)->IsLine()) ++index;
    return index;
}

// Skips the run of sub-menus that starts at index.
int EndOfSubMenus(const TMenuItem* parent, int index) {
    index = std::min(index, parent->Count());
    while (index < parent->Count() && parent->Items(index)->Count() > 0) ++index;
    return index;
}

// Walks down a path of groups and makes those that aren't there yet.
class TGroupFinder {
public:
    TGroupFinder(TMenuItem* root, int style, int start)
        : Style(style), Parent(root), Start(start), IsSection(style != TQuickMenuItem::gsSubMenus) {}

    // Enters each name that has a separator after it; an empty name ends the walk. With
    // gsAlternating, "Tools\Edit\" leads to the heading Tools and then to the sub-menu Edit in its
    // section.
    TPlaceInMenu Find(String path) {
        for (bool isFirst = true; !path.empty(); isFirst = false) {
            const size_t end = path.find(MenuPathSeparator);
            if (end == 0 || end == String::npos) break;
            Enter(path.substr(0, end), isFirst);
            path.erase(0, end + 1);
        }
        // With gsSubMenus new items go last; with the other styles they go before the next heading
        // or separator.
        return {Parent, Style == TQuickMenuItem::gsSubMenus ? Parent->Count() : EndOfSection(Parent, Start)};
    }

private:
    void Enter(const String& name, bool isFirst) {
        const String caption = IsSection ? L"-" + name : name;
        // At the top, groups of an earlier call lie before the start.
        int index = IndexOf(caption, Start, isFirst || IsSection ? Parent->Count() : EndOfSection(Parent, Start));
        if (index < 0 && isFirst) index = IndexOf(caption, 0, Start);
        if (index < 0) index = Add(caption);
        if (IsSection) {
            // A heading has no children here: its section is the siblings after it, up to the next
            // line.
            Start = index + 1;
        } else {
            Parent = Parent->Items(index);
            Start = 0;
        }
        if (Style == TQuickMenuItem::gsAlternating) IsSection = !IsSection;
    }

    int IndexOf(const String& caption, int from, int to) const {
        for (int i = from; i < std::min(to, Parent->Count()); i++) {
            const TMenuItem* const item = Parent->Items(i);
            // An ordinary item with the group's name is no match, since a sub-menu must have
            // children. New groups get theirs before the next search.
            if (item->Caption() == caption && (IsSection ? item->IsLine() : item->Count() > 0)) return i;
        }
        return -1;
    }

    int Add(const String& caption) {
        auto* const group = Create<TQuickMenuItem>(nullptr);
        if (!IsSection) group->Flags += qmfNormalCaption;
        group->SetCaption(caption);
        // New sections go last; new sub-menus follow the run of sub-menus at Start, ahead of the
        // plain items after it.
        const int index = IsSection ? Parent->Count() : EndOfSubMenus(Parent, Start);
        Parent->Insert(index, group);
        return index;
    }

    const int Style;
    TMenuItem* Parent;
    int Start;
    bool IsSection;
};

}  // namespace

void TQuickMenuItem::AddStrings(const TStringList& list, int groupStyle, int tagBase, const TNotifyEvent& onClick,
                                const TMethod<void(TQuickMenuItem*)>& onItem, int options) {
    const int start = Count();
    TPlaceInMenu place = {this, start};
    String lastGroup;
    for (int i = 0; i < list.Count(); i++) {
        const String& text = list[i];
        const size_t separator = MenuPathSeparator ? text.rfind(MenuPathSeparator) : String::npos;
        // Keeps the trailing separator, which Find needs: "Tools\Edit\Copy" splits into
        // "Tools\Edit\" and "Copy".
        const String group = separator == String::npos ? String() : text.substr(0, separator + 1);
        auto* const item = Create<TQuickMenuItem>(nullptr);
        item->SetCaption(text.substr(group.size()));
        item->Default = SameText(item->Caption(), L"Default");
        if (!item->IsLine()) item->Flags += qmfNormalCaption;
        item->Tag = tagBase + (options & asUseObjects ? reinterpret_cast<intptr_t>(list.GetObject(i)) : i);
        item->OnClick = onClick;
        if (onItem) onItem(item);
        // The place is looked up only when the group changes. A group that comes back later in the
        // list is found again and continued.
        if (group != lastGroup) {
            place = TGroupFinder(this, groupStyle, start).Find(group);
            lastGroup = group;
        }
        place.Parent->Insert(place.Index++, item);
    }
}
