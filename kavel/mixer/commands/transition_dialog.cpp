/*
 * Runs a modeless window on one transition between two clips, remembered by the ids of the clips
 * and looked up anew in the mixes for each command or spinner message. Controls are filled from
 * the clips, and changes go back into them within an undo step that begins with a snapshot of each
 * clip on the track. Times are then worked out from those snapshots, so that clips can be moved
 * again and again during one drag. Derived windows join in through virtual hooks, which are called
 * at fixed points of opening, refreshing, editing and leaving.
 */
#include "kavel/mixer/commands/transition_dialog.h"

#include <algorithm>

#include "kavel/mixer/commands/editor_step.h"
#include "kavel/mixer/commands/mixer_commands.h"
#include "kavel/mixer/commands/mixer_undo.h"
#include "kavel/mixer/mixer.h"
#include "kavel/mixer/resources.h"
#include "kavel/mixer/window/mixer_main.h"
#include "kavel/motionflow/resources.h"
#include "kavel/motionflow/windows/transition_search_dialog.h"
#include "kavel/plugin/command_texts.h"
#include "kavel/plugin/master/change_notification.h"
#include "kavel/plugin/resource_texts.h"
#include "kavel/plugin/window_helpers.h"
#include "kavel/ui/held_control.h"
#include "kavel/ui/page_controls.h"
#include "kavel/ui/spinner_edit.h"
#include "platform/host/core/scene_time.h"
#include "platform/host/edit/hold.h"
#include "platform/host/panels/spinner.h"
#include "platform/windows/controls.h"
#include "platform/windows/dialog.h"

namespace kavel {

// Supplies the tooltip of the start time. The buffer is static because the tooltip control reads
// the text after this call has returned.
LRESULT TransitionDialog::OnOther(unsigned message, WPARAM, LPARAM lParam) {
    if (message != WM_NOTIFY || reinterpret_cast<NMHDR*>(lParam)->code != TTN_NEEDTEXT) return 0;
    static char text[80];
    auto& request = *reinterpret_cast<TOOLTIPTEXT*>(lParam);
    if (request.hdr.idFrom == transition_editor::Start)
        request.lpszText = GetStringBuf(text::WhenItBegins, text, sizeof text);
    return 1;
}

// Searches by id and not by kept pointers, so a transition that was deleted in the meantime gives
// an empty place instead of a dangling one. A from of 0 means that nothing is shown. Callers must
// test the mixer before they use the rest.
EditorPlace TransitionDialog::Shown() const {
    EditorPlace place;
    if (!from) return place;
    GetMixerMain().ForEachMixer([&](BaseMixer& mixer) {
        for (const auto& group : mixer.trackgroups)
            for (const auto& track : group->tracks) {
                if (track->tracktype != kTransitionTrack) continue;
                for (const ClipTransition& transition : track->GetTransitions())
                    if (transition.from->id == from && transition.to->id == to)
                        place = {&mixer, group.get(), track.get(), transition.from, transition.to};
            }
    });
    return place;
}

// Needs an open window, so a closed dialog shows no transition whatever the ids are.
bool TransitionDialog::IsTransitionShown(const MXclip& left, const MXclip& entered) const {
    return window && left.id == from && entered.id == to;
}

// The transition lasts from where the first clip begins to leave until the second is fully
// entered, both in global time: from 1000 to 1400 gives 400.
int TransitionDialog::LengthOf(const EditorPlace& at) {
    return at.next->GlobalOutpoint() - at.clip->GlobalInpoint();
}

// The time within the entered clip at which the transition begins.
int TransitionDialog::StartOfTo(const EditorPlace& at) {
    return at.next->GlobalToScaledLocal(at.clip->GlobalInpoint());
}

// ---- The window

LRESULT TransitionDialog::Procedure(HWND dialog, unsigned message, WPARAM wParam, LPARAM lParam) {
    if (message == WM_INITDIALOG) {
        SetWindowLong(dialog, GWL_USERDATA, lParam);
        reinterpret_cast<TransitionDialog*>(lParam)->Open(dialog);
        return 1;
    }
    auto* const self = reinterpret_cast<TransitionDialog*>(GetWindowLong(dialog, GWL_USERDATA));
    // Before Open has stored the window, and after Forget has cleared it, messages are left
    // unhandled.
    if (!self || self->window != dialog) return 0;
    if (message == WM_CLOSE) return DestroyWindow(dialog);
    if (message == WM_DESTROY) {
        GetCOREInterface()->RemoveDialogWindow(dialog);
        self->Forget();
        return 1;
    }
    const bool isSpinner = IsSpinnerMessage(message);
    if (message != WM_COMMAND && !isSpinner) return self->OnOther(message, wParam, lParam);
    const int id = LOWORD(wParam);
    if (message == WM_COMMAND && (id == IDOK || id == IDCANCEL)) return DestroyWindow(dialog);
    // Looked up for each message, as the mix may have changed since the last one. Without a
    // transition, commands and spinners do nothing.
    const EditorPlace at = self->Shown();
    if (!at.mixer) return 0;
    if (isSpinner) {
        self->OnSpinner(at, message, wParam);
        return 1;
    }
    return self->OnCommand(at, id, HIWORD(wParam));
}

void TransitionDialog::Show(HWND parent, const EditorPlace& transition) {
    // Must be found out before the ids below are overwritten, or each transition would count as
    // the one already shown.
    const bool isSame = transition.clip && IsTransitionShown(*transition.clip, *transition.next);
    from = transition.mixer ? transition.clip->id : 0;
    to = transition.mixer ? transition.next->id : 0;
    if (!window && from) {
        // WM_INITDIALOG is handled within this call, so Open has set the window and filled it by
        // the time the call returns.
        CreateDialogParam(resourceLibrary, layout.dialog, parent, Procedure, reinterpret_cast<LPARAM>(this));
    } else if (window) {
        Refresh(true);
    }
    // Only a transition that is new to the window moves the scene's time. Showing the same one
    // again leaves the time where the user put it.
    if (window && from && !isSame) GoToStart(transition);
    InvalidateTrackPane(GetMixerMain());
}

// The window is stored first, because SetUp and Refresh work on it. SetUp comes before Refresh, so
// that a derived window has its own controls ready when Fill runs.
void TransitionDialog::Open(HWND dialog) {
    window = dialog;
    const HIMAGELIST images = LoadButtonImages(16, 15, 26, strip::Transition, strip::TransitionMask);
    // Each button is handed over as a span of one, since buttons of the same toolbar are separate
    // entries in the layout.
    for (const ToolButton& tool : layout.buttons)
        FillPageToolbar(GetDlgItem(dialog, tool.bar), images, std::span(&tool.button, 1));
    for (const Spinner& field : layout.spinners) {
        const HeldControl<ISpinnerControl> spinner(dialog, field.id);
        if (!spinner) continue;
        spinner->AttachEdit(GetDlgItem(dialog, field.edit), field.kind);
        spinner->SetStep(field.step);
        if (field.fitsStep) spinner->SetAutoStep();
    }
    SetUp();
    Refresh(true);
    PlaceWindowNearCursor(dialog);
    GetCOREInterface()->AddDialogWindow(dialog);
}

void TransitionDialog::Close(bool post) {
    if (!window) return;
    CloseDialog(window, post);
}

// Called while the window is being destroyed. BeforeLeaving still finds the window and its
// transition, and the place is looked up before the ids are cleared, since Shown depends on them.
// The owner is notified last, when the dialog already counts as closed.
void TransitionDialog::Forget() {
    BeforeLeaving();
    const EditorPlace at = Shown();
    window = nullptr;
    from = to = 0;
    Forgotten();
    if (at.mixer) NotifyOwner(at);
    InvalidateTrackPane(GetMixerMain());
}

// ---- What it shows

void TransitionDialog::Refresh(bool notifyOwner) {
    if (!window) return;
    // When the transition is gone the controls are emptied but the ids stay, so a later refresh
    // shows it again if the clips have come back, for instance through undo.
    const EditorPlace at = Shown();
    if (!at.mixer) {
        ShowNoTransition();
        ShowNothing();
        return;
    }
    FillFields(at);
    Fill(at);
    if (notifyOwner) NotifyOwner(at);
}

void TransitionDialog::ShowNoTransition() {
    SetWindowText(window, LoadResourceCStr(text::NoTransition).Data());
    for (const Spinner& field : layout.spinners) {
        ShowNoValue(window, field.id);
        EnableControl(window, field.id, false);
    }
    for (const int control : layout.others) EnableControl(window, control, false);
    for (const ToolButton& tool : layout.buttons)
        EnableToolbarButton(window, tool.bar, tool.button.id, false);
    for (const int status :
         {transition_editor::RangeOfFrom, transition_editor::RangeOfTo, transition_editor::Start})
        ShowText(window, status, "");
}

void TransitionDialog::FillFields(const EditorPlace& at) {
    constexpr double kLast = 99999999;
    MXclip &left = *at.clip, &entered = *at.next;
    const auto nameOf = [](const MXclip& clip) { return clip.source ? clip.source->name : std::string(); };
    SetWindowText(window, (nameOf(left) + " -> " + nameOf(entered)).c_str());
    for (const int control : layout.others) EnableControl(window, control, true);
    for (const ToolButton& tool : layout.buttons) EnableToolbarButton(window, tool.bar, tool.button.id, true);
    // Cannot be empty, because the place was found among these same transitions, so front and back
    // may be used below.
    const std::vector<ClipTransition> transitions = at.track->GetTransitions();
    // All buttons were enabled just above. Now the first transition of the track loses its
    // Previous button and the last one its Next button.
    for (const ToolButton& tool : layout.buttons) {
        if (tool.button.id == transition_editor::PreviousTransition)
            EnableToolbarButton(window, tool.bar, transition_editor::PreviousTransition,
                                transitions.front().from != at.clip);
        if (tool.button.id == transition_editor::NextTransition)
            EnableToolbarButton(window, tool.bar, transition_editor::NextTransition,
                                transitions.back().from != at.clip);
    }

    const auto rangeOf = [](const MXclip& clip) {
        return TimeToString(clip.trimstart) + " - " + TimeToString(clip.trimend);
    };
    ShowText(window, transition_editor::RangeOfFrom, rangeOf(left).c_str());
    ShowText(window, transition_editor::RangeOfTo, rangeOf(entered).c_str());
    ShowText(window, transition_editor::Start, TimeToString(left.GlobalInpoint()).c_str());
    // The transition may not begin before the one into this clip has ended, which is the lower
    // limit. There is no practical upper one, since later clips move along.
    ShowSpinnerInRange(transition_editor::StartInFromSpinner, left.prevTransOutpt, kLast, left.transInpt);
    ShowSpinnerInRange(transition_editor::StartInToSpinner, -9999999, entered.prevTransOutpt, StartOfTo(at));
    // At its longest the transition ends where the entered clip begins to leave again. With the
    // two inpoints at 1000 and 3000, the length can reach 2000.
    ShowSpinnerInRange(transition_editor::LengthSpinner, 0, entered.GlobalInpoint() - left.GlobalInpoint(),
                       LengthOf(at));
    // Both eases share the whole of 1: with an ease out of 0.3, the ease in can go up to 0.7.
    ShowSpinnerInRange(transition_editor::EaseInSpinner, 0, 1 - left.transEaseout, left.transEasein);
    ShowSpinnerInRange(transition_editor::EaseOutSpinner, 0, 1 - left.transEasein, left.transEaseout);
    CheckRadioButton(window, transition_editor::FromPlays, transition_editor::FromHolds,
                     left.transRolling ? transition_editor::FromPlays : transition_editor::FromHolds);
    CheckRadioButton(window, transition_editor::ToPlays, transition_editor::ToHolds,
                     entered.prevTransRolling ? transition_editor::ToPlays : transition_editor::ToHolds);
}

// Undoes what ShowNoTransition did to the spinner. A high limit below the low one is raised to it,
// so the range shrinks to a single value and is never reversed.
void TransitionDialog::ShowSpinnerInRange(int id, double low, double high, double value) {
    const HeldControl<ISpinnerControl> spinner(window, id);
    if (!spinner) return;
    spinner->Enable();
    spinner->SetNoValue(false);
    spinner->SetRange(low, std::max(low, high), 0);
    spinner->ShowValue(value);
}

// Widens the animation range only when the start lies outside it. With a range of 0 to 1600 and a
// start at 2000 it becomes 0 to 2000, so the time can be set there.
void TransitionDialog::GoToStart(const EditorPlace& at) {
    Interface& host = *GetCOREInterface();
    const int t = at.clip->GlobalInpoint();
    const Interval range = host.GetAnimRange();
    if (t < range.Start() || t > range.End())
        host.SetAnimRange(Interval(std::min(t, range.Start()), std::max(t, range.End())));
    host.SetTime(t);
}

// ---- Edits

void TransitionDialog::SaveMix(const EditorPlace& at) {
    PutMixMainRest(GetMixerMain(), UndoMixes);
    at.track->ForEachClip([](MXclip& clip) { clip.TakeSnapshot(); });
}

// The hold must be open before the mix is saved, so that the saved state belongs to this step.
// Each call needs a matching EndEdit or a cancelled hold.
void TransitionDialog::BeginEdit(const EditorPlace& at) {
    theHold.Begin();
    SaveMix(at);
}

void TransitionDialog::EndEdit(const EditorPlace& at) {
    EndEdit(at, text::ChangeTransition);
}

void TransitionDialog::EndEdit(const EditorPlace& at, int undoText) {
    at.mixer->SetDirty(true);  // still within the step: rigs may hold on to what is mixed
    AcceptUndo(undoText);
    ShowChangedMixes(GetMixerMain());
    AfterEdit(at);
    RedrawNow();
}

// All that play later, from where they were when the edit began. A clip that is entered late may lie before
// the one that it follows.
void TransitionDialog::ShiftClipsAfter(const EditorPlace& at, int offset) {
    // The offset is corrected so that the start of the entered clip lands on a frame. All the
    // other clips then move by the same corrected amount and keep their distances.
    const int start = at.next->snapshot.globstart;
    offset = SnapTimeToFrame(start + offset) - start;  // with its keys
    at.track->ForEachClip([&](MXclip& clip) {
        if (&clip != at.next && clip.snapshot.globalInpoint <= at.clip->snapshot.globalInpoint) return;
        // Counted from the snapshot, so repeated calls in one drag do not add up: an offset of 40
        // followed by one of 60 leaves the clip 60 from its old place, apart from the snapping.
        clip.globstart = clip.snapshot.globstart + offset;
        clip.globend = clip.snapshot.globend + offset;
    });
}

void TransitionDialog::Change(const EditorPlace& at, int control, double value) {
    MXclip &left = *at.clip, &entered = *at.next;
    const int time = int(value);
    switch (control) {
        case transition_editor::StartInFromSpinner:  // what comes later moves along, so the transition keeps
                                                     // its length
            left.transInpt = time;
            ShiftClipsAfter(at, time - left.snapshot.transInpt);
            break;
        case transition_editor::StartInToSpinner:
            // Puts the start of the entered clip so that its local time at the beginning of the
            // transition is the one asked for. With an inpoint of 1000, a former start of 700 and
            // a time of 200, the offset is 100 and the new start 800. The end of the transition
            // moves along with the clip, so its length changes too.
            ShiftClipsAfter(at, left.GlobalInpoint() - entered.snapshot.globstart - time);
            break;
        // Only the difference is added, since the field is a time within the clip: going from a
        // length of 300 to 500 moves it by 200.
        case transition_editor::LengthSpinner: entered.prevTransOutpt += time - LengthOf(at); break;
        case transition_editor::EaseInSpinner:
            left.transEasein = float(std::clamp(value, 0.0, 1.0 - left.transEaseout));
            break;
        case transition_editor::EaseOutSpinner:
            left.transEaseout = float(std::clamp(value, 0.0, 1.0 - left.transEasein));
            break;
    }
    InvalidateTrackPane(GetMixerMain());
}

void TransitionDialog::OnSpinner(const EditorPlace& at, unsigned message, WPARAM wParam) {
    const int control = LOWORD(wParam);
    const bool isTime = control == transition_editor::StartInFromSpinner ||
                        control == transition_editor::StartInToSpinner ||
                        control == transition_editor::LengthSpinner;
    // Change is virtual, so a derived window's own spinners arrive there as well. Times are read
    // as whole numbers, eases and the rest as fractions.
    const auto take = [&] {
        Change(at, control, isTime ? ReadWholeSpinner(window, control) : ReadSpinner(window, control));
    };
    const auto finish = [&] {
        at.mixer->SetDirty(true);
        AfterEdit(at);
    };
    EditBySpinner(message, wParam,
                  {.save = [&] { SaveMix(at); },
                   .change = take,
                   .finish = finish,
                   .undoText = text::ChangeTransition,
                   .show = [] { ShowChangedMixes(GetMixerMain()); }});
}

// True means that the control was dealt with. A derived window can handle its own ids first and
// pass the others on to this.
bool TransitionDialog::OnCommand(const EditorPlace& at, int control, int) {
    switch (control) {
        case transition_editor::FromPlays:
        case transition_editor::FromHolds:
            Edit(at, [&] { at.clip->transRolling = control == transition_editor::FromPlays; });
            return true;
        case transition_editor::ToPlays:
        case transition_editor::ToHolds:
            Edit(at, [&] { at.next->prevTransRolling = control == transition_editor::ToPlays; });
            return true;
        case transition_editor::GoToStart: GoToStart(at); return true;
        case transition_editor::Optimise: Optimize(at); return true;
        case transition_editor::NextTransition:
        case transition_editor::PreviousTransition:
            Step(at, control == transition_editor::NextTransition ? 1 : -1);
            return true;
    }
    return false;
}

void TransitionDialog::Optimize(const EditorPlace& at) {
    // Asked before the undo step begins, so declining leaves nothing to take back.
    if (!AskTransitionSearch(search)) return;
    BeginEdit(at);
    const WaitCursor wait;
    const SearchOutcome outcome =
        at.track->Optimize(search, [&](const MXclip& clip) { return &clip == at.clip; });
    // Cancelling the hold restores what the step had saved, and EndEdit must not follow.
    if (outcome == SearchOutcome::Refused) {
        theHold.Cancel();
        ShowResourceMessage(text::TransitionLacksMotion, 1);
        return;
    }
    EndEdit(at, text::OptimiseTransitions);
    if (outcome == SearchOutcome::ClipsCut) ShowResourceMessage(text::ClipsWereCut, 1);
}

// Does nothing at either end of the track: from the last of three transitions, index 2, a step of
// 1 leads to 3 and is passed over.
void TransitionDialog::Step(const EditorPlace& at, int by) {
    const std::vector<ClipTransition> transitions = at.track->GetTransitions();
    for (int i = 0; i < int(transitions.size()); ++i) {
        if (transitions[i].from != at.clip || i + by < 0 || i + by >= int(transitions.size())) continue;
        const ClipTransition& other = transitions[i + by];
        BeforeLeaving();
        at.track->ForEachClip([](MXclip& clip) { clip.transitionSelected = 0; });
        // The selection has to move along, because UpdateTransitionEditors follows it and would
        // otherwise bring back the former transition at the next rebuild.
        other.from->transitionSelected = 1;
        // No parent is needed, since the window that the button sits in is already open.
        Show(nullptr, {at.mixer, at.trackgroup, at.track, other.from, other.to});
        return;
    }
}

}  // namespace kavel
