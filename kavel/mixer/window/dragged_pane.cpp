/*
 * Turns the mouse and paint messages of a pane into calls of the functions in a DraggedPane, and
 * keeps the button state and the undo step of a drag in editor.drag. HandlePane first drops a drag
 * whose items are gone, then reads the mouse, then calls the pane. A left press captures the mouse
 * until LetGo or EndDrag releases it. BeginDragStep opens a hold that is later accepted by
 * EndDragStep or undone by CancelDragStep, and the holds flag keeps either from acting twice.
 */
#include "kavel/mixer/window/dragged_pane.h"

#include <utility>

#include "kavel/keytools/resources.h"
#include "kavel/mixer/commands/editor_step.h"
#include "kavel/mixer/commands/mixer_undo.h"
#include "kavel/mixer/resources.h"
#include "kavel/mixer/window/named_selections.h"
#include "kavel/mixer/window/pane_editor.h"
#include "kavel/plugin/command_texts.h"
#include "platform/host/edit/hold.h"
#include "platform/windows/window.h"

namespace kavel {
namespace {

void LetGo(MixerMain& editor) {
    editor.drag.buttonDown = false;
    ReleaseCapture();
}

// The first release ends a drag that was cancelled, the second one counts for nothing.
void Release(const DraggedPane& pane, MixerMain& editor, unsigned message, POINT point, unsigned held) {
    if (editor.drag.buttonState == SwallowRelease) {
        editor.drag.buttonState = NormalButtons;
    } else if (editor.drag.buttonState == CancelledByButton) {
        editor.drag.buttonState = SwallowRelease;
        LetGo(editor);
        pane.cancel(editor, point);
    } else if (message == WM_LBUTTONUP && editor.drag.buttonDown) {
        LetGo(editor);
        pane.release(editor, point, held);
    }
}

}  // namespace

LRESULT HandlePane(const DraggedPane& pane, HWND window, unsigned message, WPARAM wParam, LPARAM lParam) {
    MixerMain* const found = PaneEditor(window, message, lParam, pane.window);
    if (!found) return 0;
    MixerMain& editor = *found;
    if (message == WM_PAINT) return pane.paint(editor), 1;
    if (message != WM_MOUSEMOVE && message != WM_LBUTTONDOWN && message != WM_LBUTTONUP &&
        message != WM_RBUTTONDOWN && message != WM_RBUTTONUP)
        return message == WM_INITDIALOG;

    // This has to come before the mouse state is made: it may end the drag and clear buttonDown,
    // and then the left button is no longer reported as held.
    ForgetLostItems(editor);
    POINT point;
    const unsigned held = MakeMouseState(editor, wParam, lParam, point);
    switch (message) {
        case WM_MOUSEMOVE: pane.move(editor, point, held); return 1;
        case WM_LBUTTONDOWN:
            editor.drag.buttonState = NormalButtons;
            editor.drag.buttonDown = true;
            SetCapture(window);
            pane.press(editor, point, held);
            break;
        case WM_RBUTTONDOWN:
            // Nothing is cancelled at this press. The drag ends when the first of the two buttons
            // comes up, in Release.
            editor.drag.buttonState = wParam & MK_LBUTTON ? CancelledByButton : NormalButtons;
            if (editor.drag.buttonState == CancelledByButton) break;
            LetGo(editor);
            pane.menu(editor, point);
            break;
        default: Release(pane, editor, message, point, held);
    }
    SyncSelectionCombo(editor);
    return 1;
}

unsigned MakeMouseState(const MixerMain& editor, WPARAM keys, LPARAM position, POINT& point) {
    point = {GET_X_LPARAM(position), GET_Y_LPARAM(position)};
    unsigned held = GetKeyState(VK_MENU) < 0 ? MouseAlt : 0;
    if (keys & MK_CONTROL) held |= MouseCtrl;
    if (keys & MK_SHIFT) held |= MouseShift;
    // A button counts as held only if the press came to this pane, not if it was pressed elsewhere
    // and moved in.
    if (editor.drag.buttonDown && keys & MK_LBUTTON) held |= MouseLeft;
    if (editor.drag.buttonDown && keys & MK_MBUTTON) held |= MouseMiddle;
    return held;
}

void BeginDragStep(MixerMain& editor, bool withSources) {
    // A step that is still open is accepted first, so two drags can't share one hold.
    EndDragStep(editor, text::Select);
    theHold.Begin();
    PutMixMainRest(editor, withSources ? UndoSources : UndoMixes);
    editor.drag.holds = true;
}

void EndDragStep(MixerMain& editor, int textId) {
    if (std::exchange(editor.drag.holds, false)) AcceptUndo(textId);
}

void CancelDragStep(MixerMain& editor) {
    if (std::exchange(editor.drag.holds, false)) theHold.Cancel();
}

void EndDrag(MixerMain& editor) {
    CancelDragStep(editor);
    // The flag is read before the drag is reset in the next line, otherwise the mouse would stay
    // captured.
    if (editor.drag.buttonDown) ReleaseCapture();
    editor.drag = {};
    editor.hit = {};
}

}  // namespace kavel
