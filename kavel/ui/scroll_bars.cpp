/*
 * Works out a new position from a scroll message; setting the bar to it is left to the caller.
 */
#include "kavel/ui/scroll_bars.h"

#include <algorithm>

#include "platform/windows/controls.h"
#include "platform/windows/window.h"

namespace kavel {

int ScrolledTo(int position, int last, WPARAM wParam) {
    // A step that is too long is dropped whole, not shortened: with last 25, a page down from 20
    // stays at 20.
    const auto by = [&](int step) {
        return position + step >= 0 && position + step <= last ? position + step : position;
    };
    switch (LOWORD(wParam)) {
        case SB_LINEUP: return by(-1);
        case SB_LINEDOWN: return by(1);
        case SB_PAGEUP: return by(-10);
        case SB_PAGEDOWN: return by(10);
        case SB_THUMBTRACK:
        // The high word has 16 bits, so a thumb can't report positions above 65535.
        case SB_THUMBPOSITION: return std::clamp(HIWORD(wParam), 0, last);
        case SB_TOP: return 0;
        case SB_BOTTOM: return last;
        default: return position;
    }
}

}  // namespace kavel
