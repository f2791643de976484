// What the two panes of the mixer window have in common in which rows and clips are dragged.
#pragma once

#include "kavel/mixer/window/mixer_main.h"

namespace kavel {

// What a pane does with the mouse. `held` has flags of MouseFlag.
struct DraggedPane {
    HWND MixerWindows::*window;
    void (*paint)(MixerMain& editor);
    void (*move)(MixerMain& editor, POINT point, unsigned held);
    void (*press)(MixerMain& editor, POINT point, unsigned held);
    void (*release)(MixerMain& editor, POINT point, unsigned held);
    void (*cancel)(MixerMain& editor, POINT point);  // the other button was pressed meanwhile
    void (*menu)(MixerMain& editor, POINT point);
};

LRESULT HandlePane(const DraggedPane& pane, HWND window, unsigned message, WPARAM wParam, LPARAM lParam);
unsigned MakeMouseState(const MixerMain& editor, WPARAM keys, LPARAM position, POINT& point);  // MouseFlag

// A drag is one undo step.
void BeginDragStep(MixerMain& editor, bool withSources);
void EndDragStep(MixerMain& editor, int textId);
void CancelDragStep(MixerMain& editor);
void EndDrag(MixerMain& editor);  // as if it had not begun

}  // namespace kavel
