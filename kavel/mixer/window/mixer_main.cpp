#include "kavel/mixer/window/mixer_main.h"
#include "kavel/mixer/window/dragged_pane.h"
#include "kavel/mixer/window/mixer_layout.h"

#include "kavel/files/settings_file.h"
#include "kavel/mixer/commands/mixer_menus.h"
#include "kavel/mixer/commands/structure_commands.h"
#include "kavel/mixer/commands/transition_editor.h"
#include "kavel/mixer/mixer_options.h"
#include "kavel/mixer/window/mixer_painting.h"
#include "kavel/mixer/window/picking.h"
#include "kavel/mixer/window/right_pane.h"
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
void ResetOptions(MixerMain& editor) {
    EndDrag(editor);
    mixerOptions = {};
    const MixdownOptions usual;
    mixdownOptions.keyPerFrame = usual.keyPerFrame;
    mixdownOptions.preserveIK = usual.preserveIK;
    mixdownOptions.showMixdownOpts = usual.showMixdownOpts;
    editor.view = {};
    editor.tools = {};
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
