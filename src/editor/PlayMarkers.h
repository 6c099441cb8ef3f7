#pragma once
// Where something plays: the markers in the editor's view, the play cursor with its trail, and the view's following it.
#include <vector>

#include "graphics/DIB.h"

class TMEnvEditor;

struct TPlayMarker {
    static constexpr int Cursor = 3;
    double Pos1 = 0, Pos2 = 0;  // times; levels for kinds above 255
    int Kind = 0;               // 0 a line, Cursor the play cursor with its trail, others bands
    int Key = 0;                // whose it is; -1 for the play cursor
    int Colour = -1;            // -1: the editor's own
    int Backwards = 0;
    bool operator==(const TPlayMarker&) const = default;
};

class TPlayMarkers {
public:
    explicit TPlayMarkers(TMEnvEditor& editor) : Editor(editor) {}

    std::vector<TPlayMarker> List;
    void Set(const TPlayMarker& marker);  // moves the one with the same key
    void Remove(int key);
    void Clear();

    std::vector<TColor> CursorTrail{0};  // behind the play cursor, the newest last
    float TrailFactor = 0.5f;
    void ShowCursor(double position, TColor colour);
    void Follow(double position, bool centred);
    bool CanFollow() const;  // not while anything of the editor holds the mouse

    TRect GetRect(const TPlayMarker& marker) const;
    void Paint(const TPlayMarker& marker, TDIB& dib, TRect rect);  // rect: GetRect's, moved

private:
    void Invalidate(const TPlayMarker& marker);

    TMEnvEditor& Editor;
};
