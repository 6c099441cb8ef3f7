#pragma once
// The system clipboard.
#include "vcl/Classes.h"

class EClipboardException : public Exception {
public:
    using Exception::Exception;
};

// Open and Close may be nested; only the outermost pair reaches the system. The first thing added between them empties
// the clipboard, so several formats can go on it together. UI thread only.
class TClipboard {
public:
    void Open();  // raises EClipboardException while another program holds the clipboard
    void Close();
    void Clear();
    void Adding();  // to be called before SetClipboardData while it is open

    bool HasFormat(unsigned format) const;
    String GetAsText();
    void SetAsText(const String& text);

private:
    int OpenCount = 0;
    bool Emptied = false;
    void* Owner = nullptr;  // a window that lives while it is open: the system takes data only from one
};
TClipboard& Clipboard();

// Keeps the clipboard open for a scope.
class TOpenClipboard {
public:
    TOpenClipboard() { Clipboard().Open(); }
    TOpenClipboard(const TOpenClipboard&) = delete;
    TOpenClipboard& operator=(const TOpenClipboard&) = delete;
    ~TOpenClipboard() { Clipboard().Close(); }
};
