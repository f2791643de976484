// Draws the keys of a rig, in rows of the track view and on curves. It lives for one paint.
//
// Keys of limbs and digits have a colour for how they hold the hand or foot; keys that footsteps made have a
// mark.
#pragma once

#include "kavel/plugin/drawing_object.h"

namespace kavel {

class KavSlaveControl;
struct Key;

class KavKeyPainter {
  public:
    KavKeyPainter(HDC dc, const KavSlaveControl& track);
    ~KavKeyPainter();

    void DrawKey(int x, int y, const Key& key, bool isSelected);

    // Pen and brush for a key on a curve; the caller draws its shape.
    enum CurveKeyState { SELECTED = WHITE_BRUSH, UNSELECTED = GRAY_BRUSH, RESTING = BLACK_BRUSH };
    void SelectCurveKeyPen(CurveKeyState state, const Key& key);

  private:
    // A colour of its own for a key's mark.
    struct Mark {
        explicit Mark(COLORREF colour)
            : pen(CreatePen(PS_SOLID, 1, colour)), brush(CreateSolidBrush(colour)) {}
        Drawing<HPEN> pen;
        Drawing<HBRUSH> brush;
    };
    const Mark* HoldMark(const Key& key) const;  // null for a key that holds nothing
    void Use(const Mark& mark);

    HDC dc;
    bool isPale;          // there are footsteps without keys: these come first
    bool showsHoldMarks;  // a limb, or digits that are keyed with one
    Mark footstep, sliding, planted, bodySpace;
    Drawing<HPEN> grey;
    Drawing<HBRUSH> pale;
    HGDIOBJ outline, unselected, penBefore, brushBefore;
};

}  // namespace kavel
