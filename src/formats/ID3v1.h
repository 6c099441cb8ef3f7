#pragma once
// The old tag of MP3 files: 128 bytes at their end, with short texts in the system's code page.
#include <cstdint>

#include "vcl/Classes.h"

// Belongs to a file from SetFileName on. Changes reach the file with WriteTag.
class TID3Tag : public TObject {
public:
    void SetFileName(const String& name);  // reads the tag of a file that exists
    void SetTitle(const AnsiString& title) { Set(Title, title); }
    void SetComment(const AnsiString& comment) { Set(Comment, comment); }
    void Refresh() { ReadTag(); }

    // Both raise when the file can't be opened.
    virtual void ReadTag();
    virtual void WriteTag();  // nothing unless something was set

    AnsiString Title, Artist, Album, Year, Comment, Genre;

private:
    void Set(AnsiString& field, const AnsiString& value);

    String FileName;
    uint32_t TagOffset = 0;  // where the tag lies or will be appended
    bool Modified = false;
};
