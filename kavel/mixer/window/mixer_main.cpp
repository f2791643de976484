/*
 * Keeps the one mixer editor in step with the host. Its construction registers for notifications,
 * time changes and the viewport view, and its destruction takes the first two back. A notification
 * empties the reservoir and closes dialogs or the window, prepares the displayed rigs for saving,
 * refits the view or just repaints. A change of time moves the inverted cursor line between
 * paints, which works as long as view.timeCursorX is where that line was drawn last.
 */
#include "kavel/mixer/window/mixer_main.h"
#include "kavel/mixer/window/dragged_pane.h"
#include "kavel/mixer/window/mixer_layout.h"

#include "kavel/files/settings_file.h"
#include "kavel/mixer/commands/mixer_menus.h"
#include "kavel/mixer/commands/structure_commands.h"
#include "kavel/mixer/commands/transition_editor.h"
#include "kavel/mixer/mixer_options.h"
#include "kavel/mixer/sources/reservoir.h"
#include "kavel/mixer/window/displayed_rigs.h"
#include "kavel/mixer/window/mixer_painting.h"
#include "kavel/mixer/window/mixer_window.h"
#include "kavel/mixer/window/picking.h"
#include "kavel/mixer/window/right_pane.h"
#include "kavel/mixer/window/time_view.h"
#include "kavel/workbench/workbench_settings.h"
#include "platform/host/core/notify.h"
#include "platform/windows/window.h"

namespace kavel {

namespace {

constexpr int NOTIFICATIONS[] = {NOTIFY_TIME_FORMAT, NOTIFY_ANIM_RANGE,   NOTIFY_TICKS_PER_FRAME,
                                 NOTIFY_BEFORE_NEW,  NOTIFY_BEFORE_RESET, NOTIFY_BEFORE_OPEN,
                                 NOTIFY_BEFORE_SAVE, NOTIFY_AFTER_OPEN,   NOTIFY_AFTER_MERGE};

// The parameter is the this pointer that the constructor registered, so it has to be cast back to
// MixerMain itself and not to one of its bases.
void OnNotification(void* parameter, NotifyRecord* record) {
    auto& editor = *static_cast<MixerMain*>(parameter);
    switch (record->code) {
        case NOTIFY_BEFORE_NEW: GetReservoir().Clear(); return CloseDialogs(editor, true);
        case NOTIFY_BEFORE_RESET:
        case NOTIFY_BEFORE_OPEN: GetReservoir().Clear(); return CloseMixerWindow(editor, true);
        case NOTIFY_BEFORE_SAVE:
            MarkDisplayedKavels(editor);
            RenumberDisplayedKavels(editor);
            return;
        case NOTIFY_AFTER_OPEN:
        case NOTIFY_AFTER_MERGE: return FitViewToRange(editor);
        // A new time format, animation range or frame rate changes how times are drawn but no mix,
        // so a repaint is enough.
        default: InvalidateTrackPane(editor); InvalidateRuler(editor);
    }
}

}  // namespace

MixerMain::MixerMain() {
    for (const int code : NOTIFICATIONS) RegisterNotification(OnNotification, this, code);
    GetCOREInterface()->RegisterTimeChangeCallback(this);
    RegisterMixerView();
}

MixerMain::~MixerMain() {
    UnRegisterNotification(OnNotification, this);
    GetCOREInterface()->UnRegisterTimeChangeCallback(this);
}

MixerMain& GetMixerMain() {
    static MixerMain mixer;
    return mixer;
}

// An open window stays open.
void ResetOptions(MixerMain& editor) {
    // Comes first, so that no drag goes on with a view and tools that are replaced below.
    EndDrag(editor);
    mixerOptions = {};
    const MixdownOptions usual;
    mixdownOptions.keyPerFrame = usual.keyPerFrame;
    mixdownOptions.preserveIK = usual.preserveIK;
    mixdownOptions.showMixdownOpts = usual.showMixdownOpts;
    editor.view = {};
    editor.tools = {};
    // Just this member goes back to its default of four times -1. Assigning a whole new
    // MixerWindows would lose the handles of a window that is open.
    editor.windows.floatingRect = MixerWindows().floatingRect;
    SetWorkbenchSettingDefaults();
    LoadSettingsFile();
    editor.windows.zoomExtentsPending = true;
    UpdateLayout(editor, true);
    UpdateToolbar(editor);
}

void MixerMain::Notify() {
    DeleteSelection(*this);
}

void MixerMain::TimeChanged(int t) {
    if (!windows.window) return;
    // At 0.00625 pixels a tick and no scrolling, ticks 0 and 16 both give floor(0.1 + 0.5) = 0, so
    // the line stays and isn't inverted twice for nothing. What depends on the time is still
    // updated below.
    const int x = TimeToScreenX(t);
    if (x != view.timeCursorX) {
        DrawTimeCursor(*this, view.timeCursorX);
        DrawTimeCursor(*this, x);
        view.timeCursorX = x;
    }
    UpdateAtTime(*this);
    UpdateTransitionEditors(*this, false);
}

void InvalidateTrackPane(MixerMain& editor) {
    if (editor.windows.trackPane) InvalidateRect(editor.windows.trackPane, nullptr, 0);
}

void InvalidateRuler(MixerMain& editor) {
    if (editor.windows.timeRuler) InvalidateRect(editor.windows.timeRuler, nullptr, 0);
}

void InvalidateSidePanes(MixerMain& editor) {
    for (HWND pane : {editor.windows.leftPane, editor.windows.rightPane})
        if (pane) InvalidateRect(pane, nullptr, 0);
}

}  // namespace kavel
