/*
 * Draws keys as small ellipses through GDI and picks pen and brush for keys on curves. The
 * constructor creates the colours, selects the plain outline and fill and remembers what was
 * selected before; the destructor puts that back. DrawKey and SelectCurveKeyPen both ask HoldMark
 * for the colour of a hold, but only the first draws anything.
 */
#include "kavel/plugin/controllers/key_painter.h"

#include "kavel/engine/keys/key_track.h"
#include "kavel/engine/rig/part_accessors.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/plugin/controllers/slave_control.h"
#include "kavel/plugin/master/master.h"

namespace kavel {
namespace {

constexpr COLORREF GREY = 0x808080, LIGHT_GREY = 0xC0C0C0;
// A COLORREF has its bytes as blue, green, red: 0x0080FF is red 255, green 128, blue 0.
constexpr COLORREF RED = 0x0000FF, LIGHT_RED = 0x8080FF, YELLOW = 0x00E5E2, ORANGE = 0x0080FF,
                   LIGHT_BLUE = 0xFFAF4B;

bool ShowsHoldMarks(const SkeletonRecord& record, int part) {
    return IsLimbPartId(part) || (IsDigitPartId(part) && !GetSeparateTracks(record, part));
}

}  // namespace

// The track needs a master with a record. Members are set in the order of their declaration, so
// isPale, grey and pale must stay declared before the members that use them.
KavKeyPainter::KavKeyPainter(HDC dc, const KavSlaveControl& track)
    : dc(dc),
      isPale(track.master->records.record->footsteps.HasInactiveFootsteps()),
      showsHoldMarks(ShowsHoldMarks(*track.master->records.record, track.part)),
      footstep(isPale ? LIGHT_RED : RED),
      sliding(YELLOW),
      planted(ORANGE),
      bodySpace(LIGHT_BLUE),
      grey(CreatePen(PS_SOLID, 1, GREY)),
      pale(CreateSolidBrush(LIGHT_GREY)),
      outline(isPale ? HGDIOBJ(HPEN(grey)) : GetStockObject(BLACK_PEN)),
      unselected(isPale ? HGDIOBJ(HBRUSH(pale)) : GetStockObject(GRAY_BRUSH)),
      penBefore(SelectObject(dc, outline)),
      brushBefore(SelectObject(dc, unselected)) {}

KavKeyPainter::~KavKeyPainter() {
    // This runs before the members are destroyed, because GDI does not delete a pen or brush that
    // is still selected.
    SelectObject(dc, penBefore);
    SelectObject(dc, brushBefore);
}

const KavKeyPainter::Mark* KavKeyPainter::HoldMark(const Key& key) const {
    // The index is ikKind: 1 sliding, 2 planted, 3 bodySpace. The range test keeps other values
    // out of the table.
    const Mark* const marks[] = {nullptr, &sliding, &planted, &bodySpace};
    return showsHoldMarks && key.ikKind > 0 && key.ikKind < 4 ? marks[key.ikKind] : nullptr;
}

void KavKeyPainter::Use(const Mark& mark) {
    SelectObject(dc, HGDIOBJ(HPEN(mark.pen)));
    SelectObject(dc, HGDIOBJ(HBRUSH(mark.brush)));
}

void KavKeyPainter::DrawKey(int x, int y, const Key& key, bool isSelected) {
    const auto drawMark = [&](int width, int height) {
        Ellipse(dc, x - width, y - height, x + width, y + height);
        // Use changes the pen, so each mark leaves the outline selected for the next key.
        SelectObject(dc, outline);
    };
    SelectObject(dc, isSelected ? GetStockObject(WHITE_BRUSH) : unselected);
    drawMark(4, 5);
    if (key.footstepLocked) {
        Use(footstep);
        isSelected ? drawMark(2, 3) : drawMark(1, 2);
    }
    if (const Mark* hold = HoldMark(key)) {
        Use(*hold);
        drawMark(2, 3);
    }
}

void KavKeyPainter::SelectCurveKeyPen(CurveKeyState state, const Key& key) {
    const Mark* hold = HoldMark(key);
    SelectObject(dc,
                 GetStockObject((key.footstepLocked || hold) && state == SELECTED ? WHITE_PEN : BLACK_PEN));
    if (key.footstepLocked) {
        if (state == UNSELECTED) SelectObject(dc, HGDIOBJ(HPEN(grey)));
        SelectObject(dc, HGDIOBJ(HBRUSH(footstep.brush)));
    } else {
        // The states are themselves numbers of stock brushes, so one can be passed on directly.
        SelectObject(dc, hold ? HGDIOBJ(HBRUSH(hold->brush)) : GetStockObject(state));
    }
}

}  // namespace kavel
