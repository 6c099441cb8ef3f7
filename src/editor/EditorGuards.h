#pragma once
// What long operations of the editor hold for a scope, beside an edit (TEditorEdit) and the wait cursor (TWaitCursor).
#include "core/AllTools.h"
#include "core/WinTools.h"
#include "editor/MEnvEditor.h"

class TRedrawLock {
public:
    explicit TRedrawLock(TWinControl* control) : Control(control) { BeginRedrawLock(control); }
    TRedrawLock(const TRedrawLock&) = delete;
    TRedrawLock& operator=(const TRedrawLock&) = delete;
    ~TRedrawLock() {
        if (Control) EndRedrawLock(Control);
    }

private:
    const TWeakRef<TWinControl> Control;
};

// What the status line and the progress reports say is being done.
class TStatusText {
public:
    TStatusText(TMEnvEditor& editor, const String& text) : Editor(editor) {
        ThreadProgress().Caption = text;
        Editor.SetStatusText(text);
    }
    TStatusText(const TStatusText&) = delete;
    TStatusText& operator=(const TStatusText&) = delete;
    ~TStatusText() {
        ThreadProgress().Caption.clear();
        try {
            Editor.SetStatusText({});
        } catch (const std::exception&) {  // an old text does no harm
        }
    }

private:
    TMEnvEditor& Editor;
};
