/*
 * Runs the modeless window that edits one transition of a motion flow, opened either for an item
 * of the active script or from the graph. One shared editor state holds the flow, the transition's
 * id, the item and both ghosts, and it is filled before the window is created because initialising
 * already reads it. Later messages look the transition up again by id and go to a handler.
 * Handlers for edits change the transition's own fields, copy them into its current way with
 * TransitionToInfo and then refresh the window, the preview and the graph.
 */
#include "kavel/motionflow/windows/transition_editor.h"

#include <algorithm>
#include <string>

#include "kavel/engine/rig/part_accessors.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/mixer/resources.h"
#include "kavel/motionflow/resources.h"
#include "kavel/motionflow/transition_commands.h"
#include "kavel/motionflow/windows/focus_list.h"
#include "kavel/motionflow/windows/script_page.h"
#include "kavel/motionflow/windows/transition_search_dialog.h"
#include "kavel/plugin/master/change_notification.h"
#include "kavel/plugin/master/motion_range.h"
#include "kavel/plugin/resource_texts.h"
#include "kavel/plugin/window_helpers.h"
#include "kavel/ui/held_control.h"
#include "kavel/ui/motion_page.h"
#include "kavel/ui/page_controls.h"
#include "kavel/ui/range_preview.h"
#include "kavel/ui/spinner_edit.h"
#include "platform/host/base/cstr.h"
#include "platform/host/core/scene_time.h"
#include "platform/host/panels/buttons.h"
#include "platform/host/panels/fields.h"
#include "platform/host/panels/look.h"
#include "platform/host/panels/spinner.h"
#include "platform/windows/controls.h"
#include "platform/windows/dialog.h"

namespace kavel {
namespace {

using namespace transition_editor;

// Several rows may name the same bar; Initialise hands them to it one button at a time, in table
// order.
struct ToolButtons {
    int bar;
    PageButton button;
};
constexpr ToolButtons kButtons[] = {
    {flow_transition_editor::WayToolbar, {flow_transition_editor::NewWay, BUTTON_PUSH, 2, text::NewWay}},
    {flow_transition_editor::WayToolbar,
     {flow_transition_editor::DeleteWay, BUTTON_PUSH, 4, text::DeleteWay}},
    {flow_transition_editor::WayToolbar,
     {flow_transition_editor::PreviousWay, BUTTON_PUSH, 6, text::PreviousWay}},
    {flow_transition_editor::WayToolbar, {flow_transition_editor::NextWay, BUTTON_PUSH, 8, text::NextWay}},
    {StepToolbar, {PreviousTransition, BUTTON_PUSH, 10, text::PreviousTransitionOfScript}},
    {StepToolbar, {NextTransition, BUTTON_PUSH, 12, text::NextTransitionOfScript}},
    {Toolbar, {GoToStart, BUTTON_PUSH, 16, text::GoToTransition}},
    {Toolbar, {Optimise, BUTTON_PUSH, 14, text::Optimise}},
    {PreviewToolbar, {Preview, BUTTON_CHECK, 20, text::Preview}},
    {FromToolbar, {TakeFromFrame, BUTTON_PUSH, 18, text::TakeGhostFrame}},
    {ToToolbar, {TakeToFrame, BUTTON_PUSH, 18, text::TakeGhostFrame}}};

struct EditorSpinner {
    int id, edit, kind;
    float step;
};
// A new row for a value of the transition also needs a branch in StoreValue and a line in
// FillTransitionFields. The two Inspect rows need neither, since OnSpinner sends them to
// MoveGhost.
constexpr EditorSpinner kSpinners[] = {{StartInFromSpinner, StartInFromEdit, SPINNER_TIME, 10},
                                       {StartInToSpinner, StartInToEdit, SPINNER_TIME, 10},
                                       {LengthSpinner, LengthEdit, SPINNER_TIME, 10},
                                       {EaseInSpinner, EaseInEdit, SPINNER_POSITIVE_FLOAT, 0.01f},
                                       {EaseOutSpinner, EaseOutEdit, SPINNER_POSITIVE_FLOAT, 0.01f},
                                       {AngleSpinner, AngleEdit, SPINNER_FLOAT, 0.1f},
                                       {flow_transition_editor::ProbabilitySpinner,
                                        flow_transition_editor::ProbabilityEdit, SPINNER_POSITIVE_INT, 1},
                                       {InspectFromSpinner, InspectFromEdit, SPINNER_TIME, 10},
                                       {InspectToSpinner, InspectToEdit, SPINNER_TIME, 10}};

// What belongs to each ghost.
struct GhostControls {
    // The button stands apart from the other controls because it needs a frame to take as well as
    // a ghost that is reached.
    int spinner, edit, bar, button;
    int others[3];
};
// The order must match editor.ghosts: index 0 is the clip that is left, index 1 the one that is
// entered.
constexpr GhostControls kGhosts[] = {
    {InspectFromSpinner,
     InspectFromEdit,
     FromToolbar,
     TakeFromFrame,
     {LegsOfFrom, flow_transition_editor::FromGhostLabel, flow_transition_editor::FromFeetLabel}},
    {InspectToSpinner,
     InspectToEdit,
     ToToolbar,
     TakeToFrame,
     {LegsOfTo, flow_transition_editor::ToGhostLabel, flow_transition_editor::ToFeetLabel}}};

struct Tooltip {
    int control, text;
};
constexpr Tooltip kTooltips[] = {{flow_transition_editor::WayField, text::NumberOfWay},
                                 {Start, text::WhenItBegins},
                                 {PreviewFrame, text::PreviewRange}};

HIMAGELIST Images() {
    // Loaded on the first call and then shared by every later opening of the window.
    static const HIMAGELIST images = LoadButtonImages(16, 15, 26, strip::Transition, strip::TransitionMask);
    return images;
}

void SetMotionRange(HWND dialog, int id, const Snippet* clip, int value) {
    // Without a clip or its motion both limits become 0, so the spinner has no range to move in.
    const bool hasMotion = clip && clip->motion;
    ShowSpinnerInRange(dialog, id, hasMotion ? GetMotionStartTime(*clip->motion) : 0,
                       hasMotion ? GetMotionEndTime(*clip->motion) : 0, value);
}

std::string RangeText(const Snippet* clip) {
    return clip ? TimeToString(clip->start) + " - " + TimeToString(clip->end) : "";
}

// The item that the edited transition enters; null when it was opened in the graph.
const ScriptItem* EnteredItem(const MoFlow& flow) {
    const int item = GetTransitionEditor().item;
    // Item i leaves through its transition into item i + 1, so the last item enters nothing. With
    // three items, item 1 gives items[2], while item 2 gives null because 3 >= 3.
    if (item < 0 || !flow.activeScript || item + 1 >= int(flow.activeScript->items.size())) return nullptr;
    return &flow.activeScript->items[item + 1];
}

void ShowFocus(const MoFlow& flow, const Transition& transition) {
    int automatic = 0;
    // The automatic focus depends on when the script plays the transition, so it stays 0 when the
    // window was opened in the graph.
    if (const ScriptItem* entered = EnteredItem(flow))
        automatic = FindAutomaticFocus(entered->startTime, entered->startTime + transition.length,
                                       flow.activeScript->items[GetTransitionEditor().item].footPlantStart);
    FillFocusList(GetDlgItem(GetTransitionEditor().window, Focus), transition.focus, automatic);
}

// Only reads the transition, so it can run after any change without causing another one.
void FillTransitionFields(MoFlow& flow, const Transition& transition) {
    const HWND dialog = GetTransitionEditor().window;
    const Snippet *source = transition.fromSnippet, *destination = transition.toSnippet;
    const auto nameOf = [](const Snippet* clip) { return clip ? clip->clipName : std::string(); };
    SetWindowText(dialog, (nameOf(source) + " -> " + nameOf(destination)).c_str());
    ShowText(dialog, RangeOfFrom, RangeText(source).c_str());
    ShowText(dialog, RangeOfTo, RangeText(destination).c_str());
    SetMotionRange(dialog, StartInFromSpinner, source, transition.sourceStart);
    SetMotionRange(dialog, StartInToSpinner, destination, transition.destStart);
    ShowSpinnerInRange(dialog, LengthSpinner, 0, 99999999, transition.length);
    // Each ease is limited to what the other leaves of 1. With easeTo at 0.3, easeFrom can go up
    // to 0.7, which keeps their sum within 1.
    ShowSpinnerInRange(dialog, EaseInSpinner, 0, 1 - transition.easeTo, transition.easeFrom);
    ShowSpinnerInRange(dialog, EaseOutSpinner, 0, 1 - transition.easeFrom, transition.easeTo);
    ShowSpinnerInRange(dialog, AngleSpinner, -1e30, 1e30, transition.angle);
    ShowSpinnerInRange(dialog, flow_transition_editor::ProbabilitySpinner, 0, 100, transition.probability);
    CheckRadioButton(dialog, FromPlays, FromHolds, transition.sourceState ? FromPlays : FromHolds);
    CheckRadioButton(dialog, ToPlays, ToHolds, transition.destState ? ToPlays : ToHolds);
    // Ways count from 0 and the field shows that index as it is. With three ways and way 2 shown,
    // 2 < 2 fails and Next is greyed, while Previous and Delete stay available.
    const int way = transition.currentTranInfo, ways = int(transition.tranInfos.size());
    ShowText(dialog, flow_transition_editor::WayField, std::to_string(way).c_str());
    ShowText(dialog, flow_transition_editor::NoteField, transition.note);
    EnableToolbarButton(dialog, flow_transition_editor::WayToolbar, flow_transition_editor::DeleteWay,
                        ways >= 2);
    EnableToolbarButton(dialog, flow_transition_editor::WayToolbar, flow_transition_editor::NextWay,
                        way < ways - 1);
    EnableToolbarButton(dialog, flow_transition_editor::WayToolbar, flow_transition_editor::PreviousWay,
                        way > 0);
    ShowFocus(flow, transition);
    const ScriptItem* entered = EnteredItem(flow);
    ShowText(dialog, Start, entered ? TimeToString(entered->startTime).c_str() : "");
}

void EndPreview(MoFlow& flow) {
    GetRangePreview().End();
    if (flow.master) ExtendAnimRangeToMotion(*flow.master);
    // The button is cleared here because a preview can end without a click on it, for example when
    // another way or item is shown.
    if (HWND dialog = GetTransitionEditor().window) ShowToolbarCheck(dialog, PreviewToolbar, Preview, false);
}

// Nothing without a script's item.
Interval GetTransitionPreviewRange(const MoFlow& flow, const Transition& transition) {
    const ScriptItem* entered = EnteredItem(flow);
    const RangePreview& preview = GetRangePreview();
    // An entry at 1000 with a length of 300, 100 before and 50 after gives 900 to 1350. The empty
    // interval in the other case is what SwitchPreview tests for.
    return entered ? Interval(entered->startTime - preview.TimeBefore(),
                              entered->startTime + transition.length + preview.TimeAfter())
                   : Interval();
}

// The script's item plays the way that is shown.
void UseShownWay(MoFlow& flow, const Transition& transition) {
    // Call this after the way was changed, since it copies currentTranInfo. A window opened in the
    // graph has no item, and the script then keeps the ways it had.
    if (EnteredItem(flow))
        flow.activeScript->items[GetTransitionEditor().item].tranIndex = transition.currentTranInfo;
}

// The common refresh after a change. The caller must have finished changing the transition,
// because the fields, the leg states and the preview range are all read from it here.
void ShowChangedTransition(MoFlow& flow, const Transition& transition) {
    flow.ShowChanges();
    const bool isPlayed = flow.activeScript && flow.activeScript->IncludesTransition(&transition);
    // While the preview plays, the animation range belongs to it and is left alone.
    if (isPlayed && !GetRangePreview().IsPlaying()) ExtendAnimRangeToMotion(*flow.master);
    FillTransitionFields(flow, transition);
    ShowGhostLegStates(flow);
    // The range is worked out again because the change may have altered the length or the time at
    // which the item starts.
    GetRangePreview().RestartWithRange(GetTransitionPreviewRange(flow, transition));
    flow.UpdateGraph();
    RedrawNow();
}

template <class Change>
void Edit(MoFlow& flow, Transition& transition, Change change) {
    // Opened before the change and accepted after the refresh, so the whole edit becomes one undo
    // step.
    FlowEdit step(flow);
    change(transition);
    // The transition's fields are a working copy of the current way. Without copying them back,
    // the entry in tranInfos would keep the old values.
    transition.TransitionToInfo(transition.currentTranInfo);
    ShowChangedTransition(flow, transition);
    step.Accept(text::ChangeTransition);
}

// Ways

// What a search found belongs to the way that it was made for.
void ChooseWay(Transition& transition, int way, bool storeFormer) {
    // Taken before the shift, which changes currentTranInfo. Choosing the way that is already
    // current therefore leaves the cost as it is.
    const int former = transition.currentTranInfo;
    transition.ShiftTranInfo(way, storeFormer);
    if (transition.currentTranInfo != former)
        transition.cost = transition.tranInfos[transition.currentTranInfo].cost;
}

void AddWay(MoFlow& flow, Transition& transition) {
    FlowEdit step(flow);
    // The new way's index goes straight into ChooseWay, which stores the fields of the former way
    // before leaving it.
    ChooseWay(transition, transition.NewTranInfo(), true);
    UseShownWay(flow, transition);
    ShowChangedTransition(flow, transition);
    step.Accept(text::ChangeTransition);
}

void RemoveWay(MoFlow& flow, Transition& transition) {
    // At least one way has to remain, as the lines below index tranInfos with the way that is
    // chosen next.
    if (transition.tranInfos.size() < 2) return;
    FlowEdit step(flow);
    const int deleted = transition.currentTranInfo;
    flow.DeleteTranInfo(transition, deleted);
    // The same index is kept unless the last way was deleted. Deleting way 2 of three gives min(2,
    // 1) = 1; deleting way 0 stays at 0. Nothing is stored for the former way, since its entry no
    // longer exists.
    transition.ShiftTranInfo(std::min(deleted, int(transition.tranInfos.size()) - 1), 0);
    // Copied directly instead of through ChooseWay: the index may be the same number as before and
    // yet mean another way, which a comparison of indices would miss.
    transition.cost = transition.tranInfos[transition.currentTranInfo].cost;
    UseShownWay(flow, transition);
    ShowChangedTransition(flow, transition);
    step.Accept(text::ChangeTransition);
}

void StepWay(MoFlow& flow, Transition& transition, int by) {
    // Relies on FillTransitionFields greying Previous at way 0 and Next at the last way. Unlike
    // adding or removing a way, stepping opens no undo step, although the script's item takes over
    // the way.
    ChooseWay(transition, transition.currentTranInfo + by, true);
    UseShownWay(flow, transition);
    // Ended before the refresh, so that ShowChangedTransition can fit the animation range to the
    // motion again.
    if (GetRangePreview().IsPlaying()) EndPreview(flow);
    ShowChangedTransition(flow, transition);
}

// Transitions of the script

void GoTo(const MoFlow& flow) {
    if (const ScriptItem* entered = EnteredItem(flow)) GetCOREInterface()->SetTime(entered->startTime);
}

void ShowItem(MoFlow& flow, int item) {
    if (!flow.activeScript) return;
    Transition* transition = flow.activeScript->GetTransitionFrom(item);
    if (!transition) return;
    // This is reached from the window's own buttons, so the window exists and is only refilled;
    // that is why no owner is needed.
    OpenTransitionDialog(flow, *transition, item, nullptr);
    SelectItem(flow, item);
    flow.RefreshRolloutButtons();
    GoTo(flow);
    // A running preview covers the transition that was shown before, so it is ended instead of
    // being carried over.
    if (GetRangePreview().IsPlaying()) EndPreview(flow);
}

void StepItem(MoFlow& flow, int by) {
    const int item = GetTransitionEditor().item;
    if (item < 0 || !flow.activeScript) return;
    // The last item has no transition to a next one, so the last that can be shown is size - 2.
    // With five items that is 3: Next at 3 wraps to 0 and Previous at 0 wraps to 3.
    const int last = std::max(int(flow.activeScript->items.size()) - 2, 0);
    ShowItem(flow, by > 0 ? (item >= last ? 0 : item + 1) : (item == 0 ? last : item - 1));
}

void SwitchPreview(MoFlow& flow, const Transition& transition) {
    RangePreview& preview = GetRangePreview();
    const Interval range = GetTransitionPreviewRange(flow, transition);
    // An empty range takes the same path as a running preview, because EndPreview also clears the
    // check that the click has just set.
    if (preview.IsPlaying() || range.IsEmpty()) return EndPreview(flow);
    preview.Begin(range, *flow.master);
    ShowToolbarCheck(GetTransitionEditor().window, PreviewToolbar, Preview, true);
}

void Command(MoFlow& flow, Transition& transition, HWND dialog, int id) {
    const TransitionEditor& editor = GetTransitionEditor();
    switch (id) {
        case IDOK:
            // OK closes the window only when the transition passes validation; otherwise it stays
            // open.
            if (flow.ValidateTransition(transition, true)) DestroyWindow(dialog);
            return;
        // Edits take effect as they are made, so cancelling closes the window and takes nothing
        // back.
        case IDCANCEL: DestroyWindow(dialog); return;
        case flow_transition_editor::NewWay: return AddWay(flow, transition);
        case flow_transition_editor::DeleteWay: return RemoveWay(flow, transition);
        case flow_transition_editor::PreviousWay:
        case flow_transition_editor::NextWay:
            return StepWay(flow, transition, id == flow_transition_editor::NextWay ? 1 : -1);
        case PreviousTransition:
        case NextTransition: return StepItem(flow, id == NextTransition ? 1 : -1);
        case GoToStart:
            // A preview that has stopped is ended first, so that the time is set with the
            // preview's range out of the way.
            if (GetRangePreview().HasStopped()) EndPreview(flow);
            return GoTo(flow);
        case Optimise:
            // Declining the dialog returns before Edit, which leaves the transition untouched and
            // adds no undo step.
            if (!AskTransitionSearch(transitionSearchSettings)) return;
            return Edit(flow, transition, [](Transition& edited) {
                const WaitCursor wait;
                OptimizeTransition(edited);
            });
        case Preview: return SwitchPreview(flow, transition);
        case TakeFromFrame:
            return Edit(flow, transition,
                        [&](Transition& edited) { edited.sourceStart = editor.ghosts[0].frame; });
        case TakeToFrame:
            return Edit(flow, transition,
                        [&](Transition& edited) { edited.destStart = editor.ghosts[1].frame; });
        case FromPlays:
        case FromHolds:
            // Both radio buttons of a pair arrive here; the state is true for playing and false
            // for holding, as FillTransitionFields shows it.
            return Edit(flow, transition, [&](Transition& edited) { edited.sourceState = id == FromPlays; });
        case ToPlays:
        case ToHolds:
            return Edit(flow, transition, [&](Transition& edited) { edited.destState = id == ToPlays; });
        // Whatever is not handled above is offered to the preview, which has controls of its own
        // in this window.
        default: GetRangePreview().OnCommand(dialog, id);
    }
}

// No undo step: what stays in place is tried out.
void OnFocusBox(MoFlow& flow, Transition& transition, HWND box, int notification) {
    SwitchAccelerators(notification, CBN_SETFOCUS, CBN_KILLFOCUS);
    // A selection from 0 to 0 is empty, so the text is not left highlighted once the list closes.
    if (notification == CBN_CLOSEUP) SendMessage(box, CB_SETEDITSEL, 0, 0);
    if (notification != CBN_SELCHANGE) return;
    transition.focus = ReadFocusList(box);
    // Copied into the current way as Edit does, so the choice is kept when another way is shown.
    transition.TransitionToInfo(transition.currentTranInfo);
    flow.ShowChanges();
    RedrawNow();
}

// Stores the one value that the spinner stands for and ignores other ids. It writes to whichever
// transition it is given, which lets OnSpinner try a value on a copy first.
void StoreValue(Transition& transition, HWND dialog, int id) {
    const int whole = ReadWholeSpinner(dialog, id);
    if (id == StartInFromSpinner) transition.sourceStart = whole;
    if (id == StartInToSpinner) transition.destStart = whole;
    if (id == LengthSpinner) transition.length = whole;
    if (id == flow_transition_editor::ProbabilitySpinner) transition.probability = whole;
    const float value = ReadSpinner(dialog, id);
    if (id == EaseInSpinner) transition.easeFrom = value;
    if (id == EaseOutSpinner) transition.easeTo = value;
    if (id == AngleSpinner) transition.angle = value;
}

void MoveGhost(MoFlow& flow, TransitionEditor::Ghost& ghost, HWND dialog, unsigned message, WPARAM wParam) {
    // Static because saving and restoring happen in different messages of the same drag, and a
    // local would be gone by then.
    static TransitionEditor::Ghost former;
    const auto show = [&] {
        ShowGhostFrames(flow);
        ShowGhostLegStates(flow);
        RedrawNow();
    };
    const auto move = [&] {
        ghost.frame = ReadWholeSpinner(dialog, LOWORD(wParam));
        // Choosing a frame detaches this ghost from the scene's time until UpdateGhosts attaches
        // both again.
        ghost.follows = false;
        show();
    };
    // There is no undo text, as a ghost's frame is only a matter of display and not part of the
    // transition.
    EditBySpinner(
        message, wParam,
        {.save = [&] { former = ghost; }, .change = move, .restore = [&] { ghost = former; }, .show = show});
}

void OnSpinner(MoFlow& flow, Transition& transition, HWND dialog, unsigned message, WPARAM wParam) {
    const int id = LOWORD(wParam);
    // Ghost and preview spinners are taken out first, since they change no value of the transition
    // and must not reach the undo handling below.
    for (int i = 0; i < 2; ++i)
        if (id == kGhosts[i].spinner)
            return MoveGhost(flow, GetTransitionEditor().ghosts[i], dialog, message, wParam);
    if (RangePreview::IsSpinnerId(id))
        return GetRangePreview().OnSpinner(message, wParam,
                                           [&] { return GetTransitionPreviewRange(flow, transition); });
    // The new value goes into a copy first, so it can be compared before anything is changed or
    // put up for undo.
    Transition typed;
    typed = transition;
    StoreValue(typed, dialog, id);
    // Retyping the value that is already there, such as 300 over a length of 300, ends here
    // without an undo step. A drag always goes on, because EditBySpinner has to see its messages
    // even when the value has not moved.
    if (message == SPINNER_CHANGED && !IsSpinnerDragged() && typed == transition) return;
    // While the spinner moves only the transition's fields change; the copy into the way and the
    // full refresh wait until the edit is finished.
    const auto finish = [&] {
        transition.TransitionToInfo(transition.currentTranInfo);
        ShowChangedTransition(flow, transition);
    };
    EditBySpinner(message, wParam,
                  {.save = [&] { flow.PutUndo(0, 0); },
                   .change = [&] { StoreValue(transition, dialog, id); },
                   .finish = finish,
                   .undoText = text::ChangeTransition,
                   .show = [&] { FillTransitionDialog(flow); }});
}

void TakeNote(MoFlow& flow, Transition& transition, HWND dialog) {
    Edit(flow, transition, [dialog](Transition& edited) {
        // The size of the array limits the copy, terminator included, so a longer note is cut off.
        GetWindowText(GetDlgItem(dialog, flow_transition_editor::NoteField), edited.note, sizeof edited.note);
    });
}

void Initialise(HWND dialog, MoFlow& flow) {
    // Must come first: FillTransitionDialog below returns at once while the window is null.
    GetTransitionEditor().window = dialog;
    SetDlgFont(dialog);
    for (const ToolButtons& tool : kButtons)
        if (const HeldControl<ICustToolbar> bar{dialog, tool.bar}) {
            FillPageToolbar(GetDlgItem(dialog, tool.bar), Images(), {&tool.button, 1});
        }
    for (const EditorSpinner& control : kSpinners) {
        const HeldControl<ISpinnerControl> spinner(dialog, control.id);
        if (!spinner) continue;
        spinner->AttachEdit(GetDlgItem(dialog, control.edit), control.kind);
        spinner->SetStep(control.step);
        // Only the angle lets the spinner choose its own step; the others keep the step from the
        // table.
        spinner->SetAutoStep(control.id == AngleSpinner);
    }
    GetRangePreview().InitControls(dialog);
    // Runs after the edit fields are attached and the preview has its controls, because it writes
    // to both.
    FillTransitionDialog(flow);
    PlaceWindowNearCursor(dialog);
    // Paired with RemoveDialogWindow under WM_DESTROY.
    GetCOREInterface()->AddDialogWindow(dialog);
}

// The ghosts go with their window.
void Forget(HWND dialog) {
    TransitionEditor& editor = GetTransitionEditor();
    // After a posted close the state was already given up, and a new window may be using it when
    // the old one is finally destroyed. That late call must change nothing.
    if (editor.window != dialog) return;
    MoFlow* flow = editor.flow.Get();
    // Has to run before the state is cleared, since EndPreview still looks for the window in it.
    if (flow && GetRangePreview().IsPlaying()) EndPreview(*flow);
    GetRangePreview().ReleaseControls();
    editor = {};
    RedrawNow();
}

LRESULT TellTooltip(TOOLTIPTEXT& request) {
    // Static because the tooltip control reads the text after this function has returned.
    static char text[80];
    for (const Tooltip& tooltip : kTooltips) {
        if (request.hdr.idFrom != std::uintptr_t(tooltip.control)) continue;
        request.lpszText = GetStringBuf(tooltip.text, text, sizeof text);
        return 1;
    }
    return 0;
}

LRESULT TransitionDlgProc(HWND dialog, unsigned message, WPARAM wParam, LPARAM lParam) {
    if (message == WM_INITDIALOG) {
        // The flow arrives as the last argument of CreateDialogParam and is valid here, as
        // creation happens within OpenTransitionDialog.
        Initialise(dialog, *reinterpret_cast<MoFlow*>(lParam));
        return 1;
    }
    if (message == WM_CLOSE) return DestroyWindow(dialog);
    // Handled before the transition is looked up, since the window also has to clean up when its
    // flow or transition is gone.
    if (message == WM_DESTROY) {
        GetCOREInterface()->RemoveDialogWindow(dialog);
        Forget(dialog);
        return 0;
    }
    MoFlow* flow = GetTransitionEditor().window == dialog ? GetTransitionEditor().flow.Get() : nullptr;
    Transition* transition = flow ? GetEditedTransition(*flow) : nullptr;
    // Also covers messages that arrive before WM_INITDIALOG has set the window, and those after
    // the state was given up.
    if (!transition) return 0;
    const int id = LOWORD(wParam);
    if (message == WM_NOTIFY && reinterpret_cast<NMHDR*>(lParam)->code == TTN_NEEDTEXT)
        return TellTooltip(*reinterpret_cast<TOOLTIPTEXT*>(lParam));
    if (IsSpinnerMessage(message)) {
        OnSpinner(*flow, *transition, dialog, message, wParam);
    } else if (message == EDIT_RETURN && id == flow_transition_editor::NoteField) {
        TakeNote(*flow, *transition, dialog);
    } else if (message == WM_COMMAND && id == Focus) {
        // The focus box comes before the general branch because it needs the notification code,
        // which is not 0 for its events.
        OnFocusBox(*flow, *transition, GetDlgItem(dialog, id), HIWORD(wParam));
    } else if (message == WM_COMMAND && HIWORD(wParam) == 0) {
        // Code 0 is BN_CLICKED, so notifications of the edit fields do not get here.
        Command(*flow, *transition, dialog, id);
    } else {
        return 0;
    }
    return 1;
}

}  // namespace

TransitionEditor& GetTransitionEditor() {
    // One instance serves the whole plugin, so at most one transition is edited at a time; the
    // ghost drawing reads the same state.
    static TransitionEditor editor;
    return editor;
}

Transition* GetEditedTransition(MoFlow& flow) {
    const TransitionEditor& editor = GetTransitionEditor();
    // Looked up by id each time, so a deleted transition gives null and not a stale pointer.
    return editor.flow.Get() == &flow ? flow.Clips().GetTransitionById(editor.transition) : nullptr;
}

// For an item of 0 or more the flow needs an active script that contains it; -1 stands for the
// graph.
void OpenTransitionDialog(MoFlow& flow, Transition& transition, int item, HWND owner) {
    TransitionEditor& editor = GetTransitionEditor();
    editor.flow = FlowReference(flow);
    editor.transition = transition.id;
    editor.item = editor.ghostItem = item;
    // Ghosts start afresh, without a frame and following the scene's time, so none keeps a frame
    // of the former clips.
    for (TransitionEditor::Ghost& ghost : editor.ghosts) ghost = {};
    // An item shows the way that it plays, and the graph shows way 0. Nothing is stored for the
    // way that was current before.
    ChooseWay(transition, item < 0 ? 0 : flow.activeScript->items[item].tranIndex, false);
    // An open window is used again; the owner matters only when one is created.
    if (editor.window) return FillTransitionDialog(flow);
    CreateDialogParam(resourceLibrary, flow_transition_editor::Dialog, owner, TransitionDlgProc,
                      reinterpret_cast<LPARAM>(&flow));
}

void OpenTransitionDialogForSelectedItem(MoFlow& flow, HWND owner) {
    const std::vector<int> rows = GetSelectedItems(flow);
    if (rows.size() != 1 || !flow.activeScript) return;
    Transition* transition = flow.activeScript->GetTransitionFrom(rows[0]);
    if (!transition) return;
    // Asked before opening, which sets the window. The scene's time moves only if the window was
    // open already.
    const bool isOpen = GetTransitionEditor().window != nullptr;
    OpenTransitionDialog(flow, *transition, rows[0], owner);
    if (isOpen) GoTo(flow);
}

void FillTransitionDialog(MoFlow& flow) {
    TransitionEditor& editor = GetTransitionEditor();
    const HWND dialog = editor.window;
    const Transition* transition = GetEditedTransition(flow);
    if (!dialog || !transition) return;
    FillTransitionFields(flow, *transition);
    const bool isInScript = EnteredItem(flow) != nullptr;
    EnableControl(dialog, Start, isInScript);
    EnableControl(dialog, flow_transition_editor::ScriptTimeLabel, isInScript);
    EnableToolbarButton(dialog, Toolbar, GoToStart, isInScript);
    EnableToolbarButton(dialog, PreviewToolbar, Preview, isInScript);
    for (int button : {PreviousTransition, NextTransition})
        EnableToolbarButton(dialog, StepToolbar, button, isInScript);
    // The order matters: first which ghosts the script reaches, then their frames at the present
    // time, and only then the controls that depend on both.
    UpdateGhostReach(flow);
    FollowTime(flow, GetCOREInterface()->GetTime());
    ShowGhostFrames(flow);
    ShowGhostLegStates(flow);
    if (GetRangePreview().HasStopped()) EndPreview(flow);
    // Set after a stopped preview was ended, so the button shows the final state.
    ShowToolbarCheck(dialog, PreviewToolbar, Preview, GetRangePreview().IsPlaying());
    RedrawNow();
}

void ShowGhostFrames(MoFlow& flow) {
    const TransitionEditor& editor = GetTransitionEditor();
    const Transition* transition = GetEditedTransition(flow);
    if (!editor.window || !transition) return;
    const Snippet* clips[] = {transition->fromSnippet, transition->toSnippet};
    for (int i = 0; i < 2; ++i) {
        const GhostControls& controls = kGhosts[i];
        const bool isShown = editor.item >= 0 && editor.ghosts[i].isReached;
        EnableControl(editor.window, controls.spinner, isShown);
        for (int id : controls.others) EnableControl(editor.window, id, isShown);
        EnableToolbarButton(editor.window, controls.bar, controls.button,
                            isShown && editor.ghosts[i].frame >= 0);
        if (clips[i])
            ShowSpinnerInRange(editor.window, controls.spinner, clips[i]->start, clips[i]->end,
                               editor.ghosts[i].frame);
        // Has to follow the range, which would otherwise put the missing frame's -1 into the
        // spinner as a number.
        if (editor.ghosts[i].frame < 0) ShowNoValue(editor.window, controls.spinner);
    }
}

// It may show another one than the script plays now.
void ShowTransitionAgain(MoFlow& flow) {
    const TransitionEditor& editor = GetTransitionEditor();
    if (!editor.window || editor.flow.Get() != &flow) return;
    const Transition* transition = GetEditedTransition(flow);
    // Opened in the graph, the window stays as long as the transition exists. Opened for an item,
    // that item must still lead through the same transition.
    const bool isPlayed =
        editor.item < 0 ||
        (flow.activeScript && flow.activeScript->GetTransitionFrom(editor.item) == transition);
    if (transition && isPlayed)
        FillTransitionDialog(flow);
    else
        CloseTransitionDialog(true);
}

void CloseTransitionDialog(bool post) {
    const HWND dialog = GetTransitionEditor().window;
    if (!dialog) return;
    // With post the window outlives this call, so the state is given up now and the later
    // WM_DESTROY finds nothing left to do. Otherwise WM_DESTROY does it.
    if (post) Forget(dialog);
    CloseDialog(dialog, post);
}

bool MoFlow::GetTransitionScriptRange(Interval& range) {
    const Transition* transition = GetEditedTransition(*this);
    const ScriptItem* entered = transition ? EnteredItem(*this) : nullptr;
    if (!entered) return false;
    // The end is the last frame inside the transition. A start of 1600, a length of 800 and 160
    // ticks per frame give 1600 to 2240.
    range = {entered->startTime, entered->startTime + transition->length - GetTicksPerFrame()};
    return true;
}

void Transition::UpdateUI(bool) {
    MoFlow* flow = GetTransitionEditor().flow.Get();
    // Compared by id, so changes to other transitions do not refill or close the window, while the
    // flow page is refreshed in either case.
    if (flow && GetTransitionEditor().transition == id) ShowTransitionAgain(*flow);
    RefreshFlowPage();
}

}  // namespace kavel
