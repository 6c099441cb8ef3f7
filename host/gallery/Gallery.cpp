// gallery [PAGE]                        the window
// gallery --picture FILE PAGE [SCALE]   one page as a PNG file; SCALE 2 as on a screen with 192 pixels per inch
#include "gallery/Gallery.h"

#include <algorithm>
#include <cstdio>
#include <cstdlib>

#include "controls/Units.h"
#include "core/Units.h"
#include "editor/Units.h"
#include "graphics/Units.h"
#include "ui/Units.h"
#include "vcl/Forms.h"

// Pages register from constructors of global objects, whose order across source files isn't
// defined. A static inside a function is created on first use, so the list exists whichever page
// comes first.
static std::vector<const TGalleryPage*>& Pages() {
    static std::vector<const TGalleryPage*> pages;
    return pages;
}

// Keeps the bare pointer, so a page has to live as long as the program, as the global ones do.
TGalleryPage::TGalleryPage(const wchar_t* name, void (*build)(TGalleryPanel& page)) : Name(name), Build(build) {
    Pages().push_back(this);
}

namespace {

class TGalleryText : public TQuickGraphicControl {
public:
    void Init() override {
        TQuickGraphicControl::Init();
        SetQuickFlags(QuickFlags() | qfTransparent | qfDIBOnly);
        QuickFont().SetName(L"P_Normal");
    }
    void Paint() override {
        TRect r = {0, 0, Width(), Height()};
        QuickCanvas().DIB->DrawText(QuickFont(), Caption(), r, 0x18, TPixel(0xFFE0E0E0), 256);
    }
};

// The name of a page at the window's left side.
class TPageTab : public TGalleryText {
public:
    bool IsChosen = false;
    void Paint() override {
        if (IsChosen) QuickCanvas().DIB->FillRect({0, 0, Width(), Height()}, TPixel(0xFF5A6A78));
        TRect r = {Metrics().Scale(12), 0, Width(), Height()};
        QuickCanvas().DIB->DrawText(QuickFont(), Caption(), r, 0x18, TPixel(0xFFF0F0F0), 256);
    }
    void Choose(bool value) {
        IsChosen = value;
        Invalidate();
    }
};

// Tabs, Panels and Pages() share one index. A panel stays null until its page is first shown, and
// is then kept, so what was changed on it is still there on return.
class TGalleryForm : public TForm {
public:
    void Build() override {
        SetCaption(L"Gallery");
        SetClientSize(920, 560);
        Position = poScreenCenter;
        Root = Make<TWPControl>(this, L"Root", {0, 0, 920, 560});
        Root->SetAlign(alClient);
        Root->SetColor(0x34302C);
        SetBufferRoot(Root, true);
        int top = 12;
        for (const TGalleryPage* page : Pages()) {
            auto* tab = Make<TPageTab>(this, Root, page->Name, {0, top, 140, 24});
            tab->SetCaption(page->Name);
            tab->OnClick = Bind<&TGalleryForm::TabClick>(this);
            // Taken before the tab is added, so the first tab gets 0.
            tab->Tag = intptr_t(Tabs.size());
            Tabs.push_back(tab);
            Panels.push_back(nullptr);
            top += 26;
        }
    }

    void MouseWheelHandler(TMessage& message) override { ForwardMouseToDragTarget(this, message, true); }

    void TabClick(TObject* sender) { ShowPage(size_t(static_cast<TPageTab*>(sender)->Tag)); }

    // The index has to be below the number of pages; it isn't checked here.
    TGalleryPanel* ShowPage(size_t index) {
        for (size_t i = 0; i < Panels.size(); i++) {
            Tabs[i]->Choose(i == index);
            if (Panels[i] && i != index) Panels[i]->Hide();
        }
        if (!Panels[index]) Panels[index] = MakePage(*Pages()[index]);
        Panels[index]->Show();
        return Panels[index];
    }

private:
    // Builds a page in units of 96 pixels per inch, whatever the screen has, and fits it to the
    // screen afterwards. MainMetrics must be set by then.
    TGalleryPanel* MakePage(const TGalleryPage& page) {
        auto* panel = Create<TGalleryPanel>(this);
        panel->Hide();
        panel->SetColor(0x4A443E);
        panel->SetBounds(148, 8, 764, 544);
        TLoading loading(panel);
        page.Build(*panel);
        loading.Finish();
        SetControlDispMetrics(panel, MainMetrics);
        // At 192 pixels per inch this doubles everything, so the width of 764 becomes 1528.
        if (MainMetrics.PPI != 96) panel->ScaleBy(MainMetrics.PPI, 96);
        panel->SetParent(Root);
        // Anchored last, when the bounds are scaled and there is a parent to keep the distances
        // to.
        panel->SetAnchors({akLeft, akTop, akRight, akBottom});
        return panel;
    }

    TWPControl* Root = nullptr;
    std::vector<TPageTab*> Tabs;
    std::vector<TGalleryPanel*> Panels;
};

// Keeps handling messages while it waits, as timers and painting would stand still in a plain
// Sleep. The unsigned difference stays right when the tick count wraps round to 0.
void Settle(int milliseconds) {
    for (const DWORD start = GetTickCount(); int(GetTickCount() - start) < milliseconds; Sleep(5))
        Application->ProcessMessages();
}

// Ignores case. Without a match it lists the pages and ends the program, so callers always get a
// valid index, which holds for the present order of Pages().
size_t FindPage(const char* name) {
    for (size_t i = 0; i < Pages().size(); i++)
        if (SameText(Pages()[i]->Name, Utf8ToString(name))) return i;
    std::fprintf(stderr, "gallery: there is no page \"%s\". The pages:\n", name);
    for (const TGalleryPage* page : Pages()) std::fprintf(stderr, "  %ls\n", page->Name);
    std::exit(1);
}

void SavePicture(TWinControl& panel, const String& file) {
    panel.SetBounds(0, 0, panel.Width(), panel.Height());  // a large scale may need the whole screen
    panel.BringToFront();
    // Created after SetBounds, so it has the panel's final size.
    TDIB picture(panel.Width(), panel.Height(), 32, false);
    PaintWinControlToDIB(&panel, picture, 0, 0);
    picture.SaveToPNGFile(file);
}

}  // namespace

void TGalleryPanel::Text(int left, int top, const String& text) {
    auto* line = Make<TGalleryText>(this, L"", {left, top, 400, 18});
    line->SetCaption(text);
}

int main(int argc, char** argv) {
    // Has to come before any window or measurement, or Windows would report a scaled screen.
    SetProcessDPIAware();
    // Declared before the form, so it is destroyed after it.
    const TUnitsUser units{CoreUnits(), GraphicsUnits(), UiUnits(), ControlUnits(), EditorUnits()};
    // Registration order is arbitrary. Sorting has to precede FindPage and the form, as both use
    // positions in this list.
    std::ranges::sort(Pages(), {}, [](const TGalleryPage* page) { return String(page->Name); });
    const bool isPicture = argc >= 4 && std::string_view(argv[1]) == "--picture";
    const size_t page = isPicture ? FindPage(argv[3]) : argc == 2 ? FindPage(argv[1]) : 0;
    InitDisplayMetrics();
    if (isPicture) {
        // A scale of 1.5 gives 144 pixels per inch.
        const int ppi = argc > 4 ? int(96 * std::atof(argv[4])) : 96;
        ApplyDisplayPPIs(ppi, ppi, ppi, ppi, ppi);
    }
    const TOwned<TGalleryForm> form(Create<TGalleryForm>(nullptr));
    // Has to precede ShowPage, which builds the page with these metrics.
    ApplyMainDispMetrics(form.get());
    TGalleryPanel* const panel = form->ShowPage(page);
    Application->MainForm = form.get();
    form->Show();
    if (!isPicture) {
        Application->Run();
        return 0;
    }
    Settle(800);  // until animations have arrived
    SavePicture(*panel, Utf8ToString(argv[2]));
    return 0;
}
