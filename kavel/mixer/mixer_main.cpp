/*
 * Gives the mixer editor its lifetime and ties it to scene time: it is made on first use, listens
 * to the host from construction to destruction, and moves its time cursor when the time changes.
 * Options are reset here too, and panes are marked for repainting if they have a window.
 */
#include "kavel/mixer/mixer_main.h"

#include "kavel/files/settings_file.h"
#include "kavel/mixer/mixer_options.h"
#include "kavel/mixer/picking.h"
#include "kavel/workbench/workbench_settings.h"
#include "platform/windows/window.h"

namespace kavel {

MixerMain::MixerMain() {
    GetCOREInterface()->RegisterTimeChangeCallback(this);
    RegisterMixerView();
}

MixerMain::~MixerMain() {
    GetCOREInterface()->UnRegisterTimeChangeCallback(this);
}

MixerMain& GetMixerMain() {
    static MixerMain mixer;
    return mixer;
}

// An open window stays open.
void MixerMain::ResetOptions() {
    EndDrag();
    mixerOptions = {};
    const MixdownOptions usual;
    // Field by field, because the knee angle, continuity range and leg filter keep their present
    // values.
    mixdownOptions.keyPerFrame = usual.keyPerFrame;
    mixdownOptions.preserveIK = usual.preserveIK;
    mixdownOptions.showMixdownOpts = usual.showMixdownOpts;
    view = {};
    tools = {};
    windows.floatingRect = MixerWindows().floatingRect;
    SetWorkbenchSettingDefaults();
    // Has to come after the defaults, which would otherwise overwrite what the file sets.
    LoadSettingsFile();
    windows.zoomExtentsPending = true;
    UpdateLayout(true);
    UpdateToolbar();
}

void MixerMain::TimeChanged(int t) {
    if (!windows.window) return;
    const int x = TimeToScreenX(t);
    if (x != view.timeCursorX) {
        // Exclusive-or drawing: this call erases the old line, so it must run before the field
        // takes the new x.
        DrawTimeCursor(view.timeCursorX);
        DrawTimeCursor(x);
        view.timeCursorX = x;
    }
    UpdateAtTime();
    UpdateTransitionEditors(false);
}

void MixerMain::InvalidateTrackPane() {
    if (windows.trackPane) InvalidateRect(windows.trackPane, nullptr, 0);
}

void MixerMain::InvalidateRuler() {
    if (windows.timeRuler) InvalidateRect(windows.timeRuler, nullptr, 0);
}

void MixerMain::InvalidateSidePanes() {
    for (HWND pane : {windows.leftPane, windows.rightPane})
        if (pane) InvalidateRect(pane, nullptr, 0);
}

}  // namespace kavel
