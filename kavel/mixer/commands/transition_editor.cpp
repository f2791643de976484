/*
 * Adds to the common transition window what a rig's mix needs: a turning angle, a focus, kept
 * height, a looping or stopped range preview and two ghosts that show a frame of either clip. Base
 * class code drives it through the hooks, and spinner and command messages come here first and go
 * on to the base when they are not its own. The ghosts follow the scene's time on each refresh
 * until a spinner sets one apart, and the frame set there can be taken over as the start of the
 * transition. Free functions at the end choose between this window and the one for host objects,
 * and keep open windows in step with the selection.
 */
#include "kavel/mixer/commands/transition_editor.h"

#include <algorithm>
#include <tuple>

#include "kavel/hostmixer/host_transition_editor.h"
#include "kavel/mixer/mixer.h"
#include "kavel/mixer/resources.h"
#include "kavel/mixer/window/mixer_main.h"
#include "kavel/mixer/window/mixer_selection.h"
#include "kavel/motionflow/resources.h"
#include "kavel/motionflow/windows/focus_list.h"
#include "kavel/plugin/resource_texts.h"
#include "kavel/plugin/window_helpers.h"
#include "kavel/ui/page_controls.h"
#include "kavel/ui/range_preview.h"
#include "kavel/ui/spinner_edit.h"
#include "platform/host/base/cstr.h"
#include "platform/host/core/scene_time.h"
#include "platform/host/panels/buttons.h"
#include "platform/host/panels/spinner.h"
#include "platform/windows/controls.h"
#include "platform/windows/dialog.h"

namespace kavel {
namespace {

// The dialog keeps only a span of this table and of the two below, so they must live as long as
// the editor, which is static.
constexpr TransitionDialog::ToolButton kButtons[] = {
    {transition_editor::FromToolbar,
     {transition_editor::TakeFromFrame, BUTTON_PUSH, 18, text::TakeGhostFrame}},
    {transition_editor::ToToolbar, {transition_editor::TakeToFrame, BUTTON_PUSH, 18, text::TakeGhostFrame}},
    {transition_editor::Toolbar, {transition_editor::GoToStart, BUTTON_PUSH, 16, text::GoToTransition}},
    {transition_editor::Toolbar, {transition_editor::Optimise, BUTTON_PUSH, 14, text::Optimise}},
    {transition_editor::PreviewToolbar, {transition_editor::Preview, BUTTON_CHECK, 20, text::Preview}},
    {transition_editor::StepToolbar,
     {transition_editor::PreviousTransition, BUTTON_PUSH, 10, text::PreviousTransitionOfScript}},
    {transition_editor::StepToolbar,
     {transition_editor::NextTransition, BUTTON_PUSH, 12, text::NextTransitionOfScript}}};

// The two inspect spinners are listed so that the base sets them up and blanks them, but their
// messages are handled apart in OnSpinner. The spinners of the range preview are not here, as
// InitControls takes care of them.
constexpr TransitionDialog::Spinner kSpinners[] = {
    {transition_editor::StartInFromSpinner, transition_editor::StartInFromEdit, SPINNER_TIME, 10},
    {transition_editor::StartInToSpinner, transition_editor::StartInToEdit, SPINNER_TIME, 10},
    {transition_editor::LengthSpinner, transition_editor::LengthEdit, SPINNER_TIME, 10},
    {transition_editor::EaseInSpinner, transition_editor::EaseInEdit, SPINNER_POSITIVE_FLOAT, 0.01f},
    {transition_editor::EaseOutSpinner, transition_editor::EaseOutEdit, SPINNER_POSITIVE_FLOAT, 0.01f},
    {transition_editor::AngleSpinner, transition_editor::AngleEdit, SPINNER_FLOAT, 0.1f, true},
    {transition_editor::InspectFromSpinner, transition_editor::InspectFromEdit, SPINNER_TIME, 10},
    {transition_editor::InspectToSpinner, transition_editor::InspectToEdit, SPINNER_TIME, 10}};

// The base only switches these on and off. Their values are set in FillFields, Fill and
// ShowNothing.
constexpr int kPlainControls[] = {transition_editor::FromPlays,      transition_editor::FromHolds,
                                  transition_editor::ToPlays,        transition_editor::ToHolds,
                                  transition_editor::PreserveHeight, transition_editor::Focus};

// The transition with some time on both sides: from 1000 to 1400 with 200 before and 200 after
// gives 800 to 1600.
Interval PreviewRange(const EditorPlace& at) {
    const RangePreview& preview = GetRangePreview();
    return Interval(at.clip->GlobalInpoint() - preview.TimeBefore(),
                    at.next->GlobalOutpoint() + preview.TimeAfter());
}

}  // namespace

// One editor for the whole program, made at the first call. It stays when its window is closed, so
// the window can be opened again on the same object.
MixTransitionEditor& GetMixTransitionEditor() {
    static MixTransitionEditor editor;
    return editor;
}

MixTransitionEditor::MixTransitionEditor()
    : TransitionDialog({transition_editor::Dialog, kSpinners, kButtons, kPlainControls}, transitionSearch) {}

void MixTransitionEditor::SetUp() {
    GetRangePreview().InitControls(window);
    if (GetRangePreview().HasStopped()) EndPreview();
}

// Runs while the window still exists, as EndPreview also resets the button. Step and Forget both
// call it before they let go of the transition.
void MixTransitionEditor::BeforeLeaving() {
    EndPreview();
}

// The ghosts drop their motion here, because the editor itself lives on without a window. Their
// times need no reset, since the next Fill sets them anew.
void MixTransitionEditor::Forgotten() {
    GetRangePreview().ReleaseControls();
    for (Ghost& ghost : ghosts) ghost.motion = nullptr;
}

// ---- What it shows

void MixTransitionEditor::ShowNothing() {
    for (int status : {transition_editor::LegsOfFrom, transition_editor::LegsOfTo})
        ShowText(window, status, "");
    ShowCheck(window, transition_editor::PreserveHeight, false);
    // Leaves the list with a single entry, the automatic focus, and selects it, so no focus of a
    // former transition remains visible.
    const HWND list = GetDlgItem(window, transition_editor::Focus);
    SendMessage(list, CB_RESETCONTENT, 0, 0);
    SendMessage(list, CB_ADDSTRING, 0, reinterpret_cast<LPARAM>(LoadResourceCStr(text::Automatic).Data()));
    SendMessage(list, CB_SETCURSEL, 0, 0);
}

// Runs on each refresh with a transition, also when only the time has changed. The inspected times
// must be set before the leg states, which are shown for them.
void MixTransitionEditor::Fill(const EditorPlace& at) {
    ShowSpinnerInRange(transition_editor::AngleSpinner, -1e30, 1e30, at.clip->transAngle);
    ShowCheck(window, transition_editor::PreserveHeight, at.clip->preserveHeight == 2);
    FillFocusList(
        GetDlgItem(window, transition_editor::Focus), at.clip->transFocus,
        FindAutomaticFocus(at.clip->GlobalInpoint(), at.next->GlobalOutpoint(), at.clip->footPlantStart));
    SyncInspectedTimes(at);
    ShowLegStates(at);
}

// The ghosts follow the scene's time until the user stops one at a frame of its own.
void MixTransitionEditor::SyncInspectedTimes(const EditorPlace& at) {
    const int t = GetCOREInterface()->GetTime();
    const MXclip* clips[] = {at.clip, at.next};
    // The first clip can be inspected from its start on, the second until its end. Outside of that
    // the spinner is blanked and its button disabled.
    const bool isAvailable[] = {t >= at.clip->globstart, t <= at.next->globend};
    constexpr int kInspect[] = {transition_editor::InspectFromSpinner, transition_editor::InspectToSpinner},
                  kTake[] = {transition_editor::TakeFromFrame, transition_editor::TakeToFrame};
    for (int i = 0; i < 2; ++i) {
        // Each refresh ties the ghost to the scene's time again, also one that the user had
        // stopped.
        ghosts[i].follows = true;
        // Local to the clip: at scene time 1000, a clip that starts at 700 is inspected at 300.
        ghosts[i].time = t - clips[i]->globstart;
        if (isAvailable[i]) {
            const int time = ghosts[i].time;  // which may lie where no transition can
            ShowSpinnerInRange(kInspect[i], i == 0 ? std::min(at.clip->prevTransOutpt, time) : -99999999,
                               i == 0 ? 99999999 : std::max(at.next->prevTransOutpt, time), time);
        } else {
            ShowNoValue(window, kInspect[i]);
        }
        EnableToolbarButton(window, kTake[i], kTake[i], isAvailable[i]);
    }
}

// ---- Edits

void MixTransitionEditor::AfterEdit(const EditorPlace& at) {
    GetRangePreview().RestartWithRange(PreviewRange(at));
}

void MixTransitionEditor::Change(const EditorPlace& at, int control, double value) {
    // The base does not know this control and changes nothing for it, but it is still called, as
    // it redraws the track pane.
    if (control == transition_editor::AngleSpinner) at.clip->transAngle = float(value);
    TransitionDialog::Change(at, control, value);
}

void MixTransitionEditor::OnSpinner(const EditorPlace& at, unsigned message, WPARAM wParam) {
    const int control = LOWORD(wParam);
    // The range is handed over as a function, so it is worked out from the clips when the preview
    // asks for it.
    if (RangePreview::IsSpinnerId(control))
        return GetRangePreview().OnSpinner(message, wParam, [&] { return PreviewRange(at); });
    if (control != transition_editor::InspectFromSpinner && control != transition_editor::InspectToSpinner)
        return TransitionDialog::OnSpinner(at, message, wParam);
    const bool ofEntered = control == transition_editor::InspectToSpinner;
    // The bool serves as index: 0 is the clip that is left, 1 the one that is entered.
    Ghost& ghost = ghosts[ofEntered];
    // Static because a drag arrives as several messages. The state saved at the first must still
    // be there when a later one calls for it to be restored.
    static std::pair<int, bool> former;
    const auto show = [&] {
        ShowSpinner(window, control, ghost.time);
        NotifyOwner(at);
        ShowLegStates(at);
    };
    const auto move = [&] {
        // From here the ghost keeps its own frame. Its button is enabled even if the scene's time
        // lies outside the clip, since there is now a frame to take.
        ghost.follows = false;
        ghost.time = ReadWholeSpinner(window, control);
        const int take = ofEntered ? transition_editor::TakeToFrame : transition_editor::TakeFromFrame;
        EnableToolbarButton(window, take, take, true);
        show();
    };
    // No undo text is given, as moving a ghost changes nothing in the mix.
    EditBySpinner(message, wParam,
                  {.save =
                       [&] {
                           former = {ghost.time, ghost.follows};
                       },
                   .change = move,
                   .restore = [&] { std::tie(ghost.time, ghost.follows) = former; },
                   .show = show});
}

void MixTransitionEditor::TakeInspectedFrame(const EditorPlace& at, bool ofEntered) {
    // Both are read before the edit, because Change moves the clips and with them the length.
    const int frame = RoundToFrame(ghosts[ofEntered].time), length = LengthOf(at);
    BeginEdit(at);
    if (ofEntered) {
        Change(at, transition_editor::StartInToSpinner, frame);
        // Moving the entered clip has moved the end of the transition, so its former length is put
        // back: with frame 200 and length 400 the end lies at 600 in the clip. The other branch
        // needs no such step, as later clips move along there.
        at.next->prevTransOutpt = StartOfTo(at) + length;
    } else {
        Change(at, transition_editor::StartInFromSpinner, frame);
    }
    EndEdit(at);
    GoToStart(at);
}

// Own ids are tried first, then those of the base, and last the controls of the preview.
bool MixTransitionEditor::OnCommand(const EditorPlace& at, int control, int notification) {
    switch (control) {
        case transition_editor::PreserveHeight:
            Edit(at, [&] {
                at.track->SetTransPreserveHgt(IsDlgButtonChecked(window, transition_editor::PreserveHeight) !=
                                              0);
            });
            return true;
        case transition_editor::Focus: OnFocusList(at, notification); return true;
        case transition_editor::TakeFromFrame:
        case transition_editor::TakeToFrame:
            TakeInspectedFrame(at, control == transition_editor::TakeToFrame);
            return true;
        case transition_editor::GoToStart:
            // Leaves the switch instead of returning, so the base still makes the jump, after a
            // stopped preview has been ended.
            if (GetRangePreview().HasStopped()) EndPreview();
            break;
        case transition_editor::Preview: SwitchPreview(at); return true;
    }
    return TransitionDialog::OnCommand(at, control, notification) ||
           GetRangePreview().OnCommand(window, control) != 0;
}

// Each notification is passed on, since gaining and losing the focus matter for the accelerators.
// Only a changed selection becomes an edit with an undo step.
void MixTransitionEditor::OnFocusList(const EditorPlace& at, int notification) {
    SwitchAccelerators(notification, CBN_SETFOCUS, CBN_KILLFOCUS);
    if (notification != CBN_SELCHANGE) return;
    Edit(at, [&] { at.clip->transFocus = ReadFocusList(GetDlgItem(window, transition_editor::Focus)); });
}

void MixTransitionEditor::SwitchPreview(const EditorPlace& at) {
    auto* mixer = dynamic_cast<Mixer*>(at.mixer);
    // A second press ends a playing preview. A mixer of another kind cannot be previewed, and
    // EndPreview then also takes back the check mark of the button.
    if (GetRangePreview().IsPlaying() || !mixer) {
        EndPreview();
        return;
    }
    GetRangePreview().Begin(PreviewRange(at), *mixer->master);
    ShowToolbarCheck(window, transition_editor::PreviewToolbar, transition_editor::Preview, true);
}

// May be called when nothing plays, so that button and preview agree again whoever ended it.
void MixTransitionEditor::EndPreview() {
    GetRangePreview().End();
    ShowToolbarCheck(window, transition_editor::PreviewToolbar, transition_editor::Preview, false);
}

// ---- From the mixer editor

namespace {

// The kind of mixer decides: a Mixer gets the window in this file and any other the one for host
// objects.
TransitionDialog& EditorFor(const BaseMixer& mixer) {
    if (dynamic_cast<const Mixer*>(&mixer)) return GetMixTransitionEditor();
    return GetHostTransitionEditor();
}

}  // namespace

// Does nothing without a selected transition. The window belongs to the mixer's window if that is
// open, otherwise to the host's main window.
void OpenTransitionEditor(MixerMain& editor) {
    const EditorPlace place = FindSelectedTransition(editor, true);
    const HWND parent = editor.windows.window ? editor.windows.window : GetCOREInterface()->MainWindow();
    if (place.mixer) EditorFor(*place.mixer).Show(parent, place);
}

// They follow the selection, and keep what they show when that says nothing. Without rebuild only the time
// changed.
void UpdateTransitionEditors(MixerMain& main, bool rebuild) {
    const EditorPlace selected = rebuild ? FindSelectedTransition(main, false) : EditorPlace();
    // With two or more transitions selected it is not clear which one is meant, so open windows
    // keep what they have.
    const bool isClear = selected.mixer && CountSelectedTransitions(main) == 1;
    TransitionDialog* const editors[] = {&GetMixTransitionEditor(), &GetHostTransitionEditor()};
    for (TransitionDialog* editor : editors) {
        // Only this window has ghosts that depend on the time, so the other is skipped when
        // nothing but the time has changed.
        const bool followsTime = editor == &GetMixTransitionEditor();
        if (!editor->IsOpen() || (!rebuild && !followsTime)) continue;
        if (isClear && &EditorFor(*selected.mixer) == editor &&
            !editor->IsTransitionShown(*selected.clip, *selected.next)) {
            editor->Show(main.windows.window, selected);
        } else {
            // Also reached when the selected transition is already shown or belongs to the other
            // window. Without rebuild the owner is not notified.
            editor->Refresh(rebuild);
        }
    }
}

// Close returns at once for a window that is not open, so no test is needed here.
void CloseTransitionEditors(MixerMain& editor, bool post) {
    GetMixTransitionEditor().Close(post);
    GetHostTransitionEditor().Close(post);
}

// The ids of the clips are enough to compare, which is why the track is not used.
bool IsTransitionShown(const MixerMain& editor, const MXtrack&, const MXclip& from, const MXclip& to) {
    return GetMixTransitionEditor().IsTransitionShown(from, to) ||
           GetHostTransitionEditor().IsTransitionShown(from, to);
}

}  // namespace kavel
