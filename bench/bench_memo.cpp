// How long a typed character takes in a long text: the edit, its layout and its picture. Needs a display.
#include <algorithm>
#include <cstdio>

#include "controls/text/QuickMemo.h"
#include "controls/Units.h"
#include "graphics/Units.h"
#include "Measuring.h"
#include "ui/Units.h"
#include "vcl/Forms.h"

// Shows a form with a memo and gives it texts of 10, 1000 and 10000 lines. Into each it types 200
// characters at ten places spread over the text. Update paints at once instead of at some later
// message, so a measured time covers the edit and its picture.
int main() {
    const TUnitsUser units{CoreUnits(), GraphicsUnits(), UiUnits(), ControlUnits()};
    const TOwned<TForm> form(Create<TForm>(nullptr));
    form->SetBounds(0, 0, 500, 400);
    auto* const memo = Create<TQuickMemo>(form.get());
    memo->SetParent(form.get());
    memo->SetBounds(0, 0, 480, 380);
    memo->QuickFont().SetName(L"P_Normal");
    form->Show();
    Application->ProcessMessages();
    for (const int lines : {10, 1000, 10000}) {
        String text;
        for (int i = 0; i < lines; ++i) text += L"Line " + IntToStr(i) + L" of what somebody wrote about a room\r";
        const double start = Now();
        memo->SetText(text);
        // Covers SetText alone; the Update before the first character paints the new text,
        // unmeasured.
        const double opened = Now() - start;
        double total = 0, worst = 0;
        constexpr int count = 200;
        for (int i = 0; i < count; ++i) {
            // The caret goes to 0, 1/10 and up to 9/10 of the first length, then round again. Its
            // move is painted before the clock starts.
            memo->SetCaretPos(int(text.size()) * (i % 10) / 10);
            memo->Update();
            const double begin = Now();
            // Every eighth character is a line break, 25 of the 200.
            memo->InsertText(i % 8 ? L"a" : L"\r");
            memo->Update();
            const double time = Now() - begin;
            total += time;
            worst = std::max(worst, time);
        }
        std::printf("%6d lines: set %7.1f ms, then a character %6.2f ms, at most %6.2f ms\n", lines, opened * 1000,
                    total / count * 1000, worst * 1000);
    }
    return 0;
}
