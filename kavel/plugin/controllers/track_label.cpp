/*
 * Writes a line of text from the resources into a row of the track view. The font is made for the
 * first label and shared by the later ones.
 */
#include "kavel/plugin/controllers/track_label.h"

#include "kavel/footsteps/resources.h"
#include "kavel/plugin/resource_texts.h"
#include "platform/host/panels/look.h"
#include "platform/windows/drawing.h"

namespace kavel {
namespace {

// For as long as the program runs.
HFONT LabelFont() {
    static const HFONT font = [] {
        LOGFONT description = {};
        GetObject(GetStockObject(SYSTEM_FONT), sizeof description, &description);
        description.lfHeight = 2;
        // Zero leaves the width and weight to the font mapper.
        description.lfWidth = description.lfWeight = 0;
        GetStringBuf(text::LabelFont, description.lfFaceName, sizeof description.lfFaceName);
        return CreateFontIndirect(&description);
    }();
    return font;
}

}  // namespace

void DrawTrackLabel(HDC dc, const RECT& track, int textId) {
    constexpr int INDENT = 50, LONGEST = 80;
    char text[LONGEST];
    // Without a text it leaves before the device context is touched, so there is nothing to put
    // back.
    if (!GetStringBuf(textId, text, LONGEST)) return;
    const HGDIOBJ fontBefore = SelectObject(dc, LabelFont());
    const COLORREF colourBefore = SetTextColor(dc, 0);
    const int modeBefore = SetBkMode(dc, TRANSPARENT);
    DLTextOut(dc, INDENT, track.top - 1, text);
    // The host's device context outlives this call, so it gets its own settings back.
    SetBkMode(dc, modeBefore);
    SetTextColor(dc, colourBefore);
    SelectObject(dc, fontBefore);
}

}  // namespace kavel
