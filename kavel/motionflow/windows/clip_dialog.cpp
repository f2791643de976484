/*
 * Runs the one window that shows a clip and lets the user change its name, file, range, start
 * weight and use. GetClipDialog keeps the window, the flow and the clip's id, from which the clip
 * is looked up again for a message, so one that has gone is noticed. ClipDlgProc passes the
 * message to a handler, which changes the clip within an undo step and then brings the dialog, the
 * graph and other views up to date.
 */
#include "kavel/motionflow/windows/clip_dialog.h"

#include <utility>

#include "kavel/engine/rig/part_accessors.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/files/dialogs/file_dialogs.h"
#include "kavel/files/dialogs/motion_open_dialogs.h"
#include "kavel/files/motions/motion_load_options.h"
#include "kavel/files/resources.h"
#include "kavel/mixer/resources.h"
#include "kavel/motionflow/clip_files.h"
#include "kavel/motionflow/resources.h"
#include "kavel/motionflow/windows/graph_settings.h"
#include "kavel/motionflow/windows/script_page.h"
#include "kavel/motionflow/windows/transition_editor.h"
#include "kavel/plugin/resource_texts.h"
#include "kavel/plugin/window_helpers.h"
#include "kavel/ui/motion_page.h"
#include "kavel/ui/page_controls.h"
#include "kavel/ui/spinner_edit.h"
#include "platform/host/base/cstr.h"
#include "platform/host/core/scene_time.h"
#include "platform/host/panels/fields.h"
#include "platform/host/panels/look.h"
#include "platform/host/panels/spinner.h"
#include "platform/windows/controls.h"
#include "platform/windows/dialog.h"

namespace kavel {
namespace {

using namespace clip_dialog;

Interval MotionRange(const Snippet& clip) {
    return clip.motion ? Interval(GetMotionStartTime(*clip.motion), GetMotionEndTime(*clip.motion))
                       : Interval(0, 0);
}

void ShowClipRange(const Snippet& clip) {
    const HWND dialog = GetClipDialog().window;
    const Interval range = MotionRange(clip);
    ShowSpinnerInRange(dialog, StartSpinner, range.Start(), range.End(), clip.start);
    ShowSpinnerInRange(dialog, EndSpinner, range.Start(), range.End(), clip.end);
    // Both ends belong to the range, so frames 0 to 30 read as 31.
    ShowText(dialog, LengthField, TimeToString(clip.end - clip.start + GetTicksPerFrame()).c_str());
}

Snippet* ShownClip(MoFlow& flow) {
    return flow.Clips().GetSnippetById(GetClipDialog().clip);
}

// What else shows the clip.
void ShowChangedClip(MoFlow& flow) {
    ShowChangedScript(flow);
    flow.UpdateGraph();
    ShowTransitionAgain(flow);
}

void SwitchActive(MoFlow& flow, Snippet& clip, bool on) {
    FlowEdit step(flow, true);
    clip.active = on;
    // A clip that was off may not be loaded yet, so its file is read now. Switching off leaves the
    // motion in place.
    if (on && !clip.loaded) {
        flow.EndEditsOf(clip);
        if (!LoadClipFile(flow.Clips(), clip, MakeClipMotion(flow).get(), AskUser))
            return step.Accept(text::LoadFileUndo);
    }
    ShowClipRange(clip);
    ShowChangedClip(flow);
    step.Accept(text::UseClip);
}

void ReplaceFile(MoFlow& flow, Snippet& clip) {
    MotionLoadOptions unused;  // clips have their own way
    const std::string path = ChooseMotionFile({.choices = unused, .rig = flow.master}, true, MotionHistory,
                                              clip.fileName ? clip.fileName.FileName() : "");
    // The file is chosen before the step opens, so cancelling leaves nothing to undo.
    if (path.empty()) return;
    FlowEdit step(flow, true);
    // LoadSnippetMotion gets its file through the clip, so the new name must go in first. If
    // loading fails, the former one comes back and the step is not accepted.
    const AssetUser former = std::exchange(clip.fileName, IAssetManager::Get().AssetFor(path.c_str()));
    if (!flow.LoadSnippetMotion(clip)) {
        clip.fileName = former;
        ShowResourceMessage(text::FileDamaged, 0);
        return;
    }
    clip.motion->clipEdited = 0;
    RefreshClipDialog();
    ShowChangedClip(flow);
    step.Accept(text::LoadFileUndo);
}

// The range never turns round: one end takes the other along.
void OnSpinner(MoFlow& flow, HWND dialog, unsigned message, WPARAM wParam) {
    const int id = LOWORD(wParam), value = ReadWholeSpinner(dialog, id);
    const Snippet& shown = *ShownClip(flow);
    const int present = id == StartSpinner ? shown.start
                        : id == EndSpinner ? shown.end
                                           : shown.randomStartProbability;
    // Outside a drag, a report of the value that the clip already has is dropped, so that no undo
    // step opens for nothing.
    if (message == SPINNER_CHANGED && !IsSpinnerDragged() && value == present) return;
    const auto take = [&] {
        Snippet& clip = *ShownClip(flow);
        if (id == StartWeightSpinner) {
            clip.randomStartProbability = value;
            return;
        }
        (id == StartSpinner ? clip.start : clip.end) = value;
        // With a range of 10 to 40, a start of 50 moves the end to 50 as well, and an end of 5
        // moves the start to 5.
        if (clip.start > clip.end) (id == StartSpinner ? clip.end : clip.start) = value;
        ShowClipRange(clip);
    };
    const auto finish = [&] {
        if (id != StartWeightSpinner) return ShowChangedClip(flow);
        // The weight does not change the range or the script's times, so the graph is redrawn just
        // when its labels show probabilities.
        if (moflowGraphSettings.displayMode == ProbabilityLabels) flow.UpdateGraph();
    };
    EditBySpinner(message, wParam,
                  {.save = [&] { flow.PutUndo(0, 0); },
                   .change = take,
                   .finish = finish,
                   .undoText = text::ChangeClip,
                   .show = RefreshClipDialog});
}

void Rename(MoFlow& flow, Snippet& clip, HWND dialog) {
    char text[kMaxClipNameLength + 1] = "";
    GetWindowText(GetDlgItem(dialog, NameField), text, sizeof text);
    // An empty or taken name is refused, and the refresh puts the present one back into the field.
    if (!*text || !flow.Clips().IsClipNameFree(clip, text)) return RefreshClipDialog();
    FlowEdit step(flow);
    clip.clipName = text;
    RefreshClipDialog();
    flow.UpdateGraph();
    flow.UpdateScriptListBox(true, true);
    ShowTransitionAgain(flow);
    step.Accept(text::ChangeClip);
}

void Initialise(HWND dialog) {
    // Must come first: RefreshClipDialog finds the window here and does nothing without it.
    GetClipDialog().window = dialog;
    SetDlgFont(dialog);
    SetUpSpinner(dialog, StartSpinner, StartEdit, 0, 0, 10, SPINNER_TIME);  // the clip gives their range
    SetUpSpinner(dialog, EndSpinner, EndEdit, 0, 0, 10, SPINNER_TIME);
    SetUpSpinner(dialog, StartWeightSpinner, StartWeightEdit, 0, 100, 1, SPINNER_POSITIVE_INT);
    RefreshClipDialog();
    PlaceWindowNearCursor(dialog);
    GetCOREInterface()->AddDialogWindow(dialog);
}

LRESULT ClipDlgProc(HWND dialog, unsigned message, WPARAM wParam, LPARAM lParam) {
    ClipDialog& shown = GetClipDialog();
    if (message == WM_INITDIALOG) {
        Initialise(dialog);
        return 1;
    }
    if (message == WM_CLOSE) return DestroyWindow(dialog);
    if (message == WM_DESTROY) {
        GetCOREInterface()->RemoveDialogWindow(dialog);
        // After CloseClipDialog the record is empty, and another dialog may have opened before a
        // posted close arrives. The old window must not wipe out the record of the new one.
        if (shown.window == dialog) shown = {};
        return 0;
    }
    // A window that the record does not name gets no flow, so late messages from it change
    // nothing.
    MoFlow* flow = shown.window == dialog ? shown.flow.Get() : nullptr;
    Snippet* clip = flow ? ShownClip(*flow) : nullptr;
    if (!clip) return 0;
    if (IsSpinnerMessage(message)) {
        OnSpinner(*flow, dialog, message, wParam);
    } else if (message == EDIT_RETURN && LOWORD(wParam) == NameField) {
        Rename(*flow, *clip, dialog);
    } else if (message == WM_COMMAND && LOWORD(wParam) == ActiveCheck) {
        SwitchActive(*flow, *clip, IsDlgButtonChecked(dialog, ActiveCheck) != 0);
    } else if (message == WM_COMMAND && LOWORD(wParam) == ChooseFile) {
        ReplaceFile(*flow, *clip);
    } else if (message == WM_COMMAND && (LOWORD(wParam) == IDOK || LOWORD(wParam) == IDCANCEL)) {
        DestroyWindow(dialog);
    } else {
        return 0;
    }
    return 1;
}

}  // namespace

ClipDialog& GetClipDialog() {
    static ClipDialog dialog;
    return dialog;
}

void OpenClipDialog(MoFlow& flow, Snippet& clip, HWND owner) {
    ClipDialog& shown = GetClipDialog();
    // Set before the window is made, because CreateDialogParam sends WM_INITDIALOG before it
    // returns, and that already fills the fields. An open window is used again and keeps its
    // owner.
    shown.flow = FlowReference(flow);
    shown.clip = clip.id;
    if (shown.window) return RefreshClipDialog();
    CreateDialogParam(resourceLibrary, clip_dialog::Dialog, owner, ClipDlgProc, 0);
}

void OpenClipDialogForSelectedItem(MoFlow& flow, HWND owner) {
    const std::vector<int> rows = GetSelectedItems(flow);
    // Exactly one row must be selected. It may lie behind the last item, and an item may have no
    // clip; both open nothing.
    if (rows.size() != 1 || !flow.activeScript || rows[0] >= int(flow.activeScript->items.size())) return;
    if (Snippet* clip = flow.activeScript->items[rows[0]].snippet) OpenClipDialog(flow, *clip, owner);
}

void RefreshClipDialog() {
    const HWND dialog = GetClipDialog().window;
    MoFlow* flow = dialog ? GetClipDialog().flow.Get() : nullptr;
    const Snippet* clip = flow ? ShownClip(*flow) : nullptr;
    // When the clip is gone the fields keep what they showed; closing the window is left to
    // ShowClipAgain.
    if (!clip) return;
    SetWindowText(dialog, clip->clipName.c_str());
    ShowText(dialog, NameField, clip->clipName.c_str());
    ShowText(dialog, FileField, clip->fileName.FileName());
    ShowSpinner(dialog, StartWeightSpinner, clip->randomStartProbability);
    ShowCheck(dialog, ActiveCheck, clip->active);
    ShowClipRange(*clip);
}

void ShowClipAgain(MoFlow& flow) {
    if (!GetClipDialog().window || GetClipDialog().flow.Get() != &flow) return;
    // Closing is posted, because this may run within a message of the dialog itself.
    ShownClip(flow) ? RefreshClipDialog() : CloseClipDialog(true);
}

void CloseClipDialog(bool post) {
    // The record is emptied first, so messages that arrive while the window closes find no clip to
    // change.
    const HWND dialog = std::exchange(GetClipDialog(), {}).window;
    if (!dialog) return;
    CloseDialog(dialog, post);
}

void Snippet::UpdateUI() {
    MoFlow* flow = GetClipDialog().flow.Get();
    // A change to another clip leaves the dialog alone, but the flow page is refreshed in either
    // case.
    if (flow && GetClipDialog().clip == id) ShowClipAgain(*flow);
    RefreshFlowPage();
}

}  // namespace kavel
