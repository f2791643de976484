/*
 * Runs the window for one transition of a mix, on top of TransitionDialog, which gets the controls
 * and commands not dealt with here. Two ghosts hold the inspected times, index 0 for the clip that
 * is left and 1 for the one that is entered; they are set from the scene's time or a spinner, and
 * can be taken over as the transition's start. Playback goes through the shared range preview,
 * whose range is worked out again after edits. The free functions at the end choose between this
 * window and the one for host mixers by the mixer's dynamic type.
 */
#include "kavel/mixer/transition_editor.h"

#include <algorithm>

#include "kavel/engine/keys/footstep_timing.h"
#include "kavel/figure/page_controls.h"
#include "kavel/hostmixer/host_transition_editor.h"
#include "kavel/mixer/mixer.h"
#include "kavel/mixer/mixer_main.h"
#include "kavel/mixer/mixer_selection.h"
#include "kavel/motionflow/focus_list.h"
#include "kavel/plugin/master/master.h"
#include "kavel/plugin/resource_texts.h"
#include "kavel/ui/mode_steps.h"
#include "kavel/ui/motion_page.h"
#include "kavel/ui/range_preview.h"
#include "platform/host/base/cstr.h"
#include "platform/host/core/scene_time.h"
#include "platform/host/panels/buttons.h"
#include "platform/host/panels/look.h"
#include "platform/host/panels/spinner.h"
#include "platform/windows/controls.h"
#include "platform/windows/dialog.h"

namespace kavel {
namespace {

enum Control {
    Angle = 1205,
    InspectFrom = 1218,
    InspectTo = 1220,
    Focus = 1596,
    PreserveHeight = 1597,
    LegsOfFrom = 1226,
    LegsOfTo = 1090
};
// These numbers serve both as toolbar and as button ids, which is why later calls pass the same
// one twice.
enum Button { TakeFromFrame = 1227, TakeToFrame = 1228, Preview = 1230 };

constexpr TransitionDialog::ToolButton kButtons[] = {
    {1227, {TakeFromFrame, BUTTON_PUSH, 18, 242}}, {1228, {TakeToFrame, BUTTON_PUSH, 18, 242}},
    {1289, {1289, BUTTON_PUSH, 16, 243}},          {1289, {1229, BUTTON_PUSH, 14, 245}},
    {1230, {Preview, BUTTON_CHECK, 20, 434}},      {1229, {2102, BUTTON_PUSH, 10, 246}},
    {1229, {2101, BUTTON_PUSH, 12, 247}}};

constexpr TransitionDialog::Spinner kSpinners[] = {
    {1153, 1152, SPINNER_TIME, 10},
    {1155, 1154, SPINNER_TIME, 10},
    {1199, 1193, SPINNER_TIME, 10},
    {1147, 1146, SPINNER_POSITIVE_FLOAT, 0.01f},
    {1201, 1200, SPINNER_POSITIVE_FLOAT, 0.01f},
    {Angle, 1194, SPINNER_FLOAT, 0.1f, true},
    {InspectFrom, 1217, SPINNER_TIME, 10},
    {InspectTo, 1219, SPINNER_TIME, 10}};

constexpr int kPlainControls[] = {1293, 1294, 1295, 1296, PreserveHeight, Focus};

Interval PreviewRange(const EditorPlace& at) {
    // Covers both clips whole, plus the lead and tail set in the preview. With clips from 1000 to
    // 5000, 200 before and 300 after, it runs from 800 to 5300.
    const RangePreview& preview = GetRangePreview();
    return Interval(at.clip->GlobalInpoint() - preview.TimeBefore(), at.next->GlobalOutpoint() + preview.TimeAfter());
}

}  // namespace

MixTransitionEditor& GetMixTransitionEditor() {
    // Built on the first call and kept for the rest of the program, so state left in it, such as
    // the ghosts, carries over to the next opening unless it is reset.
    static MixTransitionEditor editor;
    return editor;
}

MixTransitionEditor::MixTransitionEditor()
    : TransitionDialog({585, kSpinners, kButtons, kPlainControls}, transitionSearch) {}

void MixTransitionEditor::SetUp() {
    GetRangePreview().InitControls(window);
    // A preview that has already stopped still has to be ended here, which also releases the
    // Preview button.
    if (GetRangePreview().HasStopped()) EndPreview();
}

void MixTransitionEditor::BeforeLeaving() {
    EndPreview();
}

void MixTransitionEditor::Forgotten() {
    GetRangePreview().ReleaseControls();
    // Forgets which motion was copied, so that no pointer to it is kept beyond this point.
    for (Ghost& ghost : ghosts) ghost.motion = nullptr;
}

// ---- What it shows

void MixTransitionEditor::ShowNothing() {
    constexpr int kAutomatic = 40404;
    for (int status : {LegsOfFrom, LegsOfTo}) ShowText(window, status, "");
    ShowCheck(window, PreserveHeight, false);
    const HWND list = GetDlgItem(window, Focus);
    // Without the reset, each call would add the automatic entry once more.
    SendMessage(list, CB_RESETCONTENT, 0, 0);
    SendMessage(list, CB_ADDSTRING, 0, reinterpret_cast<LPARAM>(LoadResourceCStr(kAutomatic).Data()));
    SendMessage(list, CB_SETCURSEL, 0, 0);
}

void MixTransitionEditor::Fill(const EditorPlace& at) {
    ShowSpinnerInRange(Angle, -1e30, 1e30, at.clip->transAngle);
    // Only the value 2 counts as checked; a plain test for nonzero would show other settings as
    // checked too.
    ShowCheck(window, PreserveHeight, at.clip->preserveHeight == 2);
    FillFocusList(GetDlgItem(window, Focus), at.clip->transFocus,
                  FindAutomaticFocus(at.clip->GlobalInpoint(), at.next->GlobalOutpoint(), at.clip->footPlantStart));
    SyncInspectedTimes(at);
    ShowLegStates(at);
}

// The ghosts follow the scene's time until the user stops one at a frame of its own.
void MixTransitionEditor::SyncInspectedTimes(const EditorPlace& at) {
    const int t = GetCOREInterface()->GetTime();
    const MXclip* clips[] = {at.clip, at.next};
    // Only one side of each clip is tested: the left clip counts from its start on, the entered
    // one up to its end.
    const bool isAvailable[] = {t >= at.clip->globstart, t <= at.next->globend};
    constexpr int kInspect[] = {InspectFrom, InspectTo}, kTake[] = {TakeFromFrame, TakeToFrame};
    for (int i = 0; i < 2; ++i) {
        ghosts[i].follows = true;
        // Scene time becomes time within the clip. At t = 1200, clips starting at 1000 and 1100
        // give 200 and 100. This is stored even when the spinner below shows no value.
        ghosts[i].time = t - clips[i]->globstart;
        if (isAvailable[i]) {
            // The left clip can't be inspected before the end of the transition that leads into
            // it, nor the entered clip after the end of this one. The other side of each range is
            // left practically open.
            ShowSpinnerInRange(kInspect[i], i == 0 ? at.clip->prevTransOutpt : -99999999,
                               i == 0 ? 99999999 : at.next->prevTransOutpt, ghosts[i].time);
        } else {
            ShowNoValue(window, kInspect[i]);
        }
        EnableToolbarButton(window, kTake[i], kTake[i], isAvailable[i]);
    }
}

// ---- Edits

void MixTransitionEditor::AfterEdit(const EditorPlace& at) {
    // An edit can move the clips, so the range is computed afresh instead of reusing the one the
    // preview began with.
    GetRangePreview().RestartWithRange(PreviewRange(at));
}

void MixTransitionEditor::Change(const EditorPlace& at, int control, double value) {
    // The angle is stored here because it belongs to this window; the base is still called for
    // each control, this one included.
    if (control == Angle) at.clip->transAngle = float(value);
    TransitionDialog::Change(at, control, value);
}

void MixTransitionEditor::OnSpinner(const EditorPlace& at, int control, unsigned message, bool accepted) {
    RangePreview& preview = GetRangePreview();
    if (RangePreview::IsSpinnerId(control)) {
        preview.OnSpinnerChange(control);
        // A mere press hasn't changed a value yet, so it doesn't restart playback.
        if (message != SPINNER_BUTTON_DOWN) preview.RestartWithRange(PreviewRange(at));
        return;
    }
    if (control != InspectFrom && control != InspectTo)
        return TransitionDialog::OnSpinner(at, control, message, accepted);
    if (message != SPINNER_CHANGED) return;
    // The comparison serves as the index: false is the ghost of the left clip, true that of the
    // entered one.
    Ghost& ghost = ghosts[control == InspectTo];
    // Must be cleared for the ghost to stay at the chosen frame; SyncInspectedTimes sets it again.
    ghost.follows = false;
    ghost.time = ReadWholeSpinner(window, control);
    // The button may have been disabled because the scene's time lay outside the clip. A time
    // picked by hand can be taken regardless of that.
    EnableToolbarButton(window, control == InspectTo ? TakeToFrame : TakeFromFrame,
                        control == InspectTo ? TakeToFrame : TakeFromFrame, true);
    NotifyOwner(at);
    ShowLegStates(at);
}

void MixTransitionEditor::TakeInspectedFrame(const EditorPlace& at, bool ofEntered) {
    // The length is read before any change, since it is needed once the start has moved.
    const int frame = RoundToFrame(ghosts[ofEntered].time), length = LengthOf(at);
    BeginEdit(at);
    if (ofEntered) {
        Change(at, StartInTo, frame);
        // The end in the entered clip moves along with its start, so the transition keeps its
        // length. With length 320 and a start moved to 640, the end becomes 960. For the left clip
        // only the start is written.
        at.next->prevTransOutpt = StartOfTo(at) + length;
    } else {
        Change(at, StartInFrom, frame);
    }
    EndEdit(at);
    // Comes after the edit is closed, so that it goes to the new start.
    GoToStart(at);
}

bool MixTransitionEditor::OnCommand(const EditorPlace& at, int control, int notification) {
    switch (control) {
        case PreserveHeight:
            // Goes through the track's setter instead of writing the check state to the clip,
            // where checked is stored as 2 and not 1.
            Edit(at, [&] { at.track->SetTransPreserveHgt(IsDlgButtonChecked(window, PreserveHeight) != 0); });
            return true;
        case Focus:
            OnFocusList(at, notification);
            return true;
        case TakeFromFrame:
        case TakeToFrame:
            TakeInspectedFrame(at, control == TakeToFrame);
            return true;
        case GoToStartButton:
            if (GetRangePreview().HasStopped()) EndPreview();
            // Breaks instead of returning, because the jump itself is left to the base class
            // below.
            break;
        case Preview:
            SwitchPreview(at);
            return true;
    }
    // The preview's own controls are tried only if the base didn't handle the command.
    return TransitionDialog::OnCommand(at, control, notification) || GetRangePreview().OnCommand(window, control) != 0;
}

void MixTransitionEditor::OnFocusList(const EditorPlace& at, int notification) {
    // While the list has the keyboard focus, host shortcuts are off so that typed keys reach the
    // list. Each switch-off needs the matching switch-on when the focus leaves.
    if (notification == CBN_SETFOCUS) DisableAccelerators();
    if (notification == CBN_KILLFOCUS) EnableAccelerators();
    if (notification != CBN_SELCHANGE) return;
    Edit(at, [&] { at.clip->transFocus = ReadFocusList(GetDlgItem(window, Focus)); });
}

void MixTransitionEditor::SwitchPreview(const EditorPlace& at) {
    auto* mixer = dynamic_cast<Mixer*>(at.mixer);
    // Playback needs the master that a Mixer has. For another kind of mixer, as for a preview that
    // is already playing, the button ends up released.
    if (GetRangePreview().IsPlaying() || !mixer) {
        EndPreview();
        return;
    }
    GetRangePreview().Begin(PreviewRange(at), *mixer->master);
    ShowToolbarCheck(window, 1230, Preview, true);
}

void MixTransitionEditor::EndPreview() {
    GetRangePreview().End();
    // Without this the button would stay pressed, as SwitchPreview checks it when playback begins.
    ShowToolbarCheck(window, 1230, Preview, false);
}

// ---- From the mixer editor

namespace {

TransitionDialog& EditorFor(const BaseMixer& mixer) {
    if (dynamic_cast<const Mixer*>(&mixer)) return GetMixTransitionEditor();
    return GetHostTransitionEditor();
}

}  // namespace

void OpenTransitionEditor(MixerMain& editor) {
    const EditorPlace place = FindSelectedTransition(editor, true);
    // The mixer window may not be open, in which case the host's main window is the parent.
    const HWND parent = editor.windows.window ? editor.windows.window : GetCOREInterface()->MainWindow();
    if (place.mixer) EditorFor(*place.mixer).Show(parent, place);
}

// They follow the selection, and keep what they show when that says nothing. Without rebuild only the time changed.
void UpdateTransitionEditors(MixerMain& main, bool rebuild) {
    // When only the time changed, the selection isn't looked up. The empty place makes isClear
    // false, so the loop can refresh but not switch to another transition.
    const EditorPlace selected = rebuild ? FindSelectedTransition(main, false) : EditorPlace();
    // With two transitions selected there is no single one to switch to, so open windows just
    // refresh.
    const bool isClear = selected.mixer && CountSelectedTransitions(main) == 1;
    TransitionDialog* const editors[] = {&GetMixTransitionEditor(), &GetHostTransitionEditor()};
    for (TransitionDialog* editor : editors) {
        // The host mixers' window is skipped on a mere change of time.
        const bool followsTime = editor == &GetMixTransitionEditor();
        if (!editor->IsOpen() || (!rebuild && !followsTime)) continue;
        // Show is called only for a transition the window doesn't have yet, and only in the window
        // that suits its mixer. The other open window gets a refresh.
        if (isClear && &EditorFor(*selected.mixer) == editor &&
            !editor->IsTransitionShown(*selected.clip, *selected.next)) {
            editor->Show(main.windows.window, selected);
        } else {
            editor->Refresh(rebuild);
        }
    }
}

void CloseTransitionEditors(MixerMain& editor, bool post) {
    GetMixTransitionEditor().Close(post);
    GetHostTransitionEditor().Close(post);
}

// The two clips are enough to identify a transition, so the track isn't consulted.
bool IsTransitionShown(const MixerMain& editor, const MXtrack&, const MXclip& from, const MXclip& to) {
    return GetMixTransitionEditor().IsTransitionShown(from, to) ||
           GetHostTransitionEditor().IsTransitionShown(from, to);
}

}  // namespace kavel
