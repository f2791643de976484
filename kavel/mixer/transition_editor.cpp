#include "kavel/mixer/transition_editor.h"

#include <algorithm>

#include "kavel/engine/editing/transition_feet.h"
#include "kavel/engine/keys/footstep_timing.h"
#include "kavel/figure/page_controls.h"
#include "kavel/mixer/editor_step.h"
#include "kavel/mixer/mixer.h"
#include "kavel/mixer/mixer_main.h"
#include "kavel/motionflow/transition_search_dialog.h"
#include "kavel/plugin/command_texts.h"
#include "kavel/plugin/master/master.h"
#include "kavel/plugin/resource_texts.h"
#include "kavel/plugin/window_helpers.h"
#include "kavel/ui/mode_steps.h"
#include "kavel/ui/motion_page.h"
#include "kavel/ui/range_preview.h"
#include "platform/host/base/cstr.h"
#include "platform/host/core/scene_time.h"
#include "platform/host/edit/hold.h"
#include "platform/host/panels/buttons.h"
#include "platform/host/panels/look.h"
#include "platform/host/panels/spinner.h"
#include "platform/windows/controls.h"
#include "platform/windows/dialog.h"

namespace kavel {
namespace {

constexpr int kDialog = 585, kChangeTransition = 223;

enum Control {
    StartInFrom = 1153,
    StartInTo = 1155,
    Length = 1199,
    EaseIn = 1147,
    EaseOut = 1201,
    Angle = 1205,
    InspectFrom = 1218,
    InspectTo = 1220,
    FromPlays = 1293,
    FromHolds = 1294,
    ToPlays = 1295,
    ToHolds = 1296,
    Focus = 1596,
    PreserveHeight = 1597,
    RangeOfFrom = 1202,
    RangeOfTo = 1203,
    Start = 1206,
    LegsOfFrom = 1226,
    LegsOfTo = 1090
};
enum Button { TakeFromFrame = 1227, TakeToFrame = 1228, GoToStartButton = 1289, OptimizeButton = 1229, Preview = 1230, Next = 2101, Previous = 2102 };

struct ToolButton {
    int bar;
    PageButton button;
};
constexpr ToolButton kButtons[] = {
    {1227, {TakeFromFrame, BUTTON_PUSH, 18, 242}},   {1228, {TakeToFrame, BUTTON_PUSH, 18, 242}},
    {1289, {GoToStartButton, BUTTON_PUSH, 16, 243}}, {1289, {OptimizeButton, BUTTON_PUSH, 14, 245}},
    {1230, {Preview, BUTTON_CHECK, 20, 434}},        {1229, {Previous, BUTTON_PUSH, 10, 246}},
    {1229, {Next, BUTTON_PUSH, 12, 247}}};

struct EditorSpinner {
    int id, edit, kind;
    float step;
};
constexpr EditorSpinner kSpinners[] = {
    {StartInFrom, 1152, SPINNER_TIME, 10},        {StartInTo, 1154, SPINNER_TIME, 10},
    {Length, 1193, SPINNER_TIME, 10},             {EaseIn, 1146, SPINNER_POSITIVE_FLOAT, 0.01f},
    {EaseOut, 1200, SPINNER_POSITIVE_FLOAT, 0.01f}, {Angle, 1194, SPINNER_FLOAT, 0.1f},
    {InspectFrom, 1217, SPINNER_TIME, 10},        {InspectTo, 1219, SPINNER_TIME, 10}};

constexpr int kPlainControls[] = {FromPlays, FromHolds, ToPlays, ToHolds, PreserveHeight, Focus};

std::string Text(int id) {
    return LoadResourceCStr(id).Data();
}

void ShowSpinnerInRange(HWND dialog, int id, double low, double high, double value) {
    ISpinnerControl* spinner = GetISpinner(GetDlgItem(dialog, id));
    if (!spinner) return;
    spinner->Enable();
    spinner->SetNoValue(false);
    spinner->SetRange(low, std::max(low, high), 0);
    spinner->ShowValue(value);
    ReleaseISpinner(spinner);
}

int LengthOf(const EditorPlace& at) {
    return at.next->GlobalOutpoint() - at.clip->GlobalInpoint();
}

int StartOfTo(const EditorPlace& at) {
    return at.next->GlobalToScaledLocal(at.clip->GlobalInpoint());
}

Interval PreviewRange(const EditorPlace& at) {
    const RangePreview& preview = GetRangePreview();
    return Interval(at.clip->GlobalInpoint() - preview.TimeBefore(), at.next->GlobalOutpoint() + preview.TimeAfter());
}

std::vector<ClipTransition> TransitionsOf(const EditorPlace& at) {
    return at.track->GetTransitions();
}

}  // namespace

MixTransitionEditor& GetMixTransitionEditor() {
    static MixTransitionEditor editor;
    return editor;
}

EditorPlace MixTransitionEditor::Shown() const {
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

bool MixTransitionEditor::IsTransitionShown(const MXclip& left, const MXclip& entered) const {
    return window && left.id == from && entered.id == to;
}

// ---- The window

LRESULT MixTransitionDlgProc(HWND dialog, unsigned message, WPARAM wParam, LPARAM lParam) {
    MixTransitionEditor& editor = GetMixTransitionEditor();
    if (message == WM_INITDIALOG) {
        editor.SetUp(dialog);
        return 1;
    }
    if (editor.window != dialog) return 0;
    if (message == WM_CLOSE) return DestroyWindow(dialog);
    if (message == WM_DESTROY) {
        GetCOREInterface()->RemoveDialogWindow(dialog);
        editor.Forget();
        return 1;
    }
    const int id = LOWORD(wParam);
    if (message == WM_COMMAND && (id == IDOK || id == IDCANCEL)) return DestroyWindow(dialog);
    const EditorPlace at = editor.Shown();
    if (!at.mixer) return 0;
    if (message == SPINNER_BUTTON_DOWN || message == SPINNER_CHANGED || message == SPINNER_BUTTON_UP) {
        editor.OnSpinner(at, id, message, HIWORD(wParam) != 0);
        return 1;
    }
    return message == WM_COMMAND && editor.OnCommand(at, id, HIWORD(wParam));
}

void MixTransitionEditor::Show(HWND parent, const EditorPlace& transition) {
    const bool isSame = transition.clip && IsTransitionShown(*transition.clip, *transition.next);
    from = transition.mixer ? transition.clip->id : 0;
    to = transition.mixer ? transition.next->id : 0;
    if (!window && from) {
        CreateDialogParam(resourceLibrary, kDialog, parent, MixTransitionDlgProc, 0);
    } else if (window) {
        Refresh(true);
    }
    if (window && from && !isSame) GoToStart(transition);
    GetMixerMain().InvalidateTrackPane();
}

void MixTransitionEditor::SetUp(HWND dialog) {
    window = dialog;
    const HIMAGELIST images = LoadButtonImages(16, 15, 26, 280, 281);
    for (const ToolButton& tool : kButtons)
        FillPageToolbar(GetDlgItem(dialog, tool.bar), images, std::span(&tool.button, 1));
    for (const EditorSpinner& field : kSpinners) {
        ISpinnerControl* spinner = GetISpinner(GetDlgItem(dialog, field.id));
        if (!spinner) continue;
        spinner->AttachEdit(GetDlgItem(dialog, field.edit), field.kind);
        spinner->SetStep(field.step);
        if (field.id == Angle) spinner->SetAutoStep();
        ReleaseISpinner(spinner);
    }
    GetRangePreview().InitControls(dialog);
    if (GetRangePreview().HasStopped()) EndPreview();
    Refresh(true);
    PlaceWindowNearCursor(dialog);
    GetCOREInterface()->AddDialogWindow(dialog);
}

void MixTransitionEditor::Close(bool post) {
    if (!window) return;
    post ? PostMessage(window, WM_CLOSE, 0, 0) : DestroyWindow(window);
}

void MixTransitionEditor::Forget() {
    if (isDragging) theHold.Cancel();
    isDragging = false;
    EndPreview();
    GetRangePreview().ReleaseControls();
    const EditorPlace at = Shown();
    window = nullptr;
    from = to = 0;
    for (Ghost& ghost : ghosts) ghost.motion = nullptr;
    if (at.mixer) NotifyRig(at);
    GetMixerMain().InvalidateTrackPane();
}

// ---- What it shows

void MixTransitionEditor::Refresh(bool notifyRig) {
    if (!window) return;
    const EditorPlace at = Shown();
    if (!at.mixer) {
        ShowNothing();
        return;
    }
    FillFields(at);
    SyncInspectedTimes(at);
    if (notifyRig) NotifyRig(at);
    ShowLegStates(at);
    ShowStart(at);
}

void MixTransitionEditor::ShowNothing() {
    constexpr int kTitle = 40281, kAutomatic = 40404;
    SetWindowText(window, Text(kTitle).c_str());
    for (const EditorSpinner& field : kSpinners) {
        ShowNoValue(window, field.id);
        EnableControl(window, field.id, false);
        EnableControl(window, field.edit, false);
    }
    for (int control : kPlainControls) EnableControl(window, control, false);
    for (const ToolButton& tool : kButtons) EnableToolbarButton(window, tool.bar, tool.button.id, false);
    for (int status : {RangeOfFrom, RangeOfTo, Start, LegsOfFrom, LegsOfTo}) ShowText(window, status, "");
    ShowCheck(window, PreserveHeight, false);
    const HWND list = GetDlgItem(window, Focus);
    SendMessage(list, CB_RESETCONTENT, 0, 0);
    SendMessage(list, CB_ADDSTRING, 0, reinterpret_cast<LPARAM>(Text(kAutomatic).c_str()));
    SendMessage(list, CB_SETCURSEL, 0, 0);
}

void MixTransitionEditor::FillFields(const EditorPlace& at) {
    constexpr double kLast = 99999999;
    MXclip &left = *at.clip, &entered = *at.next;
    const auto nameOf = [](const MXclip& clip) { return clip.source ? clip.source->name : std::string(); };
    SetWindowText(window, (nameOf(left) + " -> " + nameOf(entered)).c_str());
    for (const EditorSpinner& field : kSpinners) EnableControl(window, field.edit, true);
    for (int control : kPlainControls) EnableControl(window, control, true);
    for (const ToolButton& tool : kButtons) EnableToolbarButton(window, tool.bar, tool.button.id, true);
    const std::vector<ClipTransition> transitions = TransitionsOf(at);
    EnableToolbarButton(window, 1229, Previous, transitions.front().from != at.clip);
    EnableToolbarButton(window, 1229, Next, transitions.back().from != at.clip);

    const auto rangeOf = [](const MXclip& clip) {
        return TimeToString(clip.trimstart) + " - " + TimeToString(clip.trimend);
    };
    ShowText(window, RangeOfFrom, rangeOf(left).c_str());
    ShowText(window, RangeOfTo, rangeOf(entered).c_str());
    ShowSpinnerInRange(window, StartInFrom, left.prevTransOutpt, kLast, left.transInpt);
    ShowSpinnerInRange(window, StartInTo, -9999999, entered.prevTransOutpt, StartOfTo(at));
    ShowSpinnerInRange(window, Length, 0, entered.GlobalInpoint() - left.GlobalInpoint(), LengthOf(at));
    ShowSpinnerInRange(window, EaseIn, 0, 1 - left.transEaseout, left.transEasein);
    ShowSpinnerInRange(window, EaseOut, 0, 1 - left.transEasein, left.transEaseout);
    ShowSpinnerInRange(window, Angle, -1e30, 1e30, left.transAngle);
    CheckRadioButton(window, FromPlays, FromHolds, left.transRolling ? FromPlays : FromHolds);
    CheckRadioButton(window, ToPlays, ToHolds, entered.prevTransRolling ? ToPlays : ToHolds);
    ShowCheck(window, PreserveHeight, left.preserveHeight == 2);
    FillFocusList(at);
}

// The first line tells what the mixer chooses by itself.
void MixTransitionEditor::FillFocusList(const EditorPlace& at) {
    constexpr int kAutomatic = 40404, kLines[] = {40280, 40277, 40278, 40279};
    const int end = at.next->GlobalOutpoint();
    int planted[2];
    for (int i = 0; i < 2; ++i) planted[i] = at.clip->footPlantStart[i] == -1 ? end : at.clip->footPlantStart[i];
    const int kind = int(GetTransitionKind(at.clip->GlobalInpoint(), end, planted[0], planted[1]));
    const HWND list = GetDlgItem(window, Focus);
    SendMessage(list, CB_RESETCONTENT, 0, 0);
    const std::string automatic = Text(kAutomatic) + " (" + Text(kLines[std::clamp(kind, 1, 4) - 1]) + ")";
    SendMessage(list, CB_ADDSTRING, 0, reinterpret_cast<LPARAM>(automatic.c_str()));
    for (int line : kLines) SendMessage(list, CB_ADDSTRING, 0, reinterpret_cast<LPARAM>(Text(line).c_str()));
    const int focus = at.clip->transFocus;
    SendMessage(list, CB_SETCURSEL, focus >= 0 && focus <= 4 ? focus : 1, 0);
}

void MixTransitionEditor::ShowStart(const EditorPlace& at) {
    ShowText(window, Start, TimeToString(at.clip->GlobalInpoint()).c_str());
}

void MixTransitionEditor::GoToStart(const EditorPlace& at) {
    Interface& host = *GetCOREInterface();
    const int t = at.clip->GlobalInpoint();
    const Interval range = host.GetAnimRange();
    if (t < range.Start() || t > range.End())
        host.SetAnimRange(Interval(std::min(t, range.Start()), std::max(t, range.End())));
    host.SetTime(t);
}

// The ghosts follow the scene's time until the user stops one at a frame of its own.
void MixTransitionEditor::SyncInspectedTimes(const EditorPlace& at) {
    const int t = GetCOREInterface()->GetTime();
    const MXclip* clips[] = {at.clip, at.next};
    const bool isAvailable[] = {t >= at.clip->globstart, t <= at.next->globend};
    constexpr int kInspect[] = {InspectFrom, InspectTo}, kTake[] = {TakeFromFrame, TakeToFrame};
    for (int i = 0; i < 2; ++i) {
        ghosts[i].follows = true;
        ghosts[i].time = t - clips[i]->globstart;
        if (isAvailable[i]) {
            ShowSpinnerInRange(window, kInspect[i], i == 0 ? at.clip->prevTransOutpt : -99999999,
                               i == 0 ? 99999999 : at.next->prevTransOutpt, ghosts[i].time);
        } else {
            ShowNoValue(window, kInspect[i]);
        }
        EnableToolbarButton(window, kTake[i], kTake[i], isAvailable[i]);
    }
}

// ---- Edits

void MixTransitionEditor::BeginEdit(const EditorPlace& at) {
    theHold.Begin();
    GetMixerMain().PutMixMainRest(UndoMixes);
    at.track->ForEachClip([](MXclip& clip) { clip.TakeSnapshot(); });
}

void MixTransitionEditor::EndEdit(const EditorPlace& at) {
    AcceptUndo(kChangeTransition);
    at.mixer->SetDirty(true);
    GetMixerMain().ShowChangedMixes();
    GetRangePreview().RestartWithRange(PreviewRange(at));
    RedrawNow();
}

// From where they were when the edit began.
void MixTransitionEditor::ShiftClipsAfter(const EditorPlace& at, int offset) {
    at.track->ForEachClip([&](MXclip& clip) {
        if (&clip == at.clip || clip.snapshot.globstart <= at.clip->snapshot.globstart) return;
        clip.globstart = clip.snapshot.globstart + offset;
        clip.globend = clip.snapshot.globend + offset;
    });
}

void MixTransitionEditor::Change(const EditorPlace& at, int control, double value) {
    MXclip &left = *at.clip, &entered = *at.next;
    const int time = int(value);
    switch (control) {
        case StartInFrom:  // what comes later moves along, so the transition keeps its length
            left.transInpt = time;
            ShiftClipsAfter(at, time - left.snapshot.transInpt);
            break;
        case StartInTo:
            ShiftClipsAfter(at, left.GlobalInpoint() - entered.snapshot.globstart - time);
            break;
        case Length:
            entered.prevTransOutpt += time - LengthOf(at);
            break;
        case EaseIn:
            left.transEasein = float(std::clamp(value, 0.0, 1.0 - left.transEaseout));
            break;
        case EaseOut:
            left.transEaseout = float(std::clamp(value, 0.0, 1.0 - left.transEasein));
            break;
        case Angle:
            left.transAngle = float(value);
            break;
    }
    GetMixerMain().InvalidateTrackPane();
}

void MixTransitionEditor::OnSpinner(const EditorPlace& at, int control, unsigned message, bool accepted) {
    RangePreview& preview = GetRangePreview();
    if (RangePreview::IsSpinnerId(control)) {
        preview.OnSpinnerChange(control);
        if (message != SPINNER_BUTTON_DOWN) preview.RestartWithRange(PreviewRange(at));
        return;
    }
    const double value = control == EaseIn || control == EaseOut || control == Angle
                             ? ReadSpinner(window, control)
                             : ReadWholeSpinner(window, control);
    if (control == InspectFrom || control == InspectTo) {
        if (message != SPINNER_CHANGED) return;
        Ghost& ghost = ghosts[control == InspectTo];
        ghost.follows = false;
        ghost.time = int(value);
        EnableToolbarButton(window, control == InspectTo ? TakeToFrame : TakeFromFrame,
                            control == InspectTo ? TakeToFrame : TakeFromFrame, true);
        NotifyRig(at);
        ShowLegStates(at);
        return;
    }
    if (message == SPINNER_BUTTON_DOWN) {
        isDragging = true;
        BeginEdit(at);
    } else if (message == SPINNER_CHANGED) {
        if (!isDragging) BeginEdit(at);
        Change(at, control, value);
        if (!isDragging) EndEdit(at);
    } else if (isDragging) {
        isDragging = false;
        if (accepted) {
            Change(at, control, value);
            EndEdit(at);
        } else {
            theHold.Cancel();
            GetMixerMain().ShowChangedMixes();
        }
    }
}

void MixTransitionEditor::TakeInspectedFrame(const EditorPlace& at, bool ofEntered) {
    const int frame = RoundToFrame(ghosts[ofEntered].time), length = LengthOf(at);
    BeginEdit(at);
    if (ofEntered) {
        Change(at, StartInTo, frame);
        at.next->prevTransOutpt = StartOfTo(at) + length;
    } else {
        Change(at, StartInFrom, frame);
    }
    EndEdit(at);
    GoToStart(at);
}

void MixTransitionEditor::SetRolling(const EditorPlace& at, int MXclip::*rolling, MXclip& clip, int on) {
    BeginEdit(at);
    clip.*rolling = on;
    EndEdit(at);
}

bool MixTransitionEditor::OnCommand(const EditorPlace& at, int control, int notification) {
    switch (control) {
        case FromPlays:
        case FromHolds:
            SetRolling(at, &MXclip::transRolling, *at.clip, control == FromPlays);
            return true;
        case ToPlays:
        case ToHolds:
            SetRolling(at, &MXclip::prevTransRolling, *at.next, control == ToPlays);
            return true;
        case PreserveHeight:
            BeginEdit(at);
            at.track->SetTransPreserveHgt(IsDlgButtonChecked(window, PreserveHeight) != 0);
            EndEdit(at);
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
            GoToStart(at);
            return true;
        case OptimizeButton:
            Optimize(at);
            return true;
        case Preview:
            SwitchPreview(at);
            return true;
        case Next:
        case Previous:
            Step(at, control == Next ? 1 : -1);
            return true;
    }
    return GetRangePreview().OnCommand(window, control) != 0;
}

void MixTransitionEditor::OnFocusList(const EditorPlace& at, int notification) {
    if (notification == CBN_SETFOCUS) DisableAccelerators();
    if (notification == CBN_KILLFOCUS) EnableAccelerators();
    if (notification != CBN_SELCHANGE) return;
    const int chosen = int(SendMessage(GetDlgItem(window, Focus), CB_GETCURSEL, 0, 0));
    BeginEdit(at);
    at.clip->transFocus = chosen >= 0 && chosen <= 4 ? chosen : 1;
    EndEdit(at);
}

void MixTransitionEditor::Optimize(const EditorPlace& at) {
    constexpr int kDone = 40417, kImpossible = 40418;
    if (!AskTransitionSearch(transitionSearch)) return;
    const std::vector<ClipTransition> transitions = TransitionsOf(at);
    const auto place = std::find_if(transitions.begin(), transitions.end(),
                                    [&](const ClipTransition& other) { return other.from == at.clip; });
    BeginEdit(at);
    const WaitCursor wait;
    const TransitionSearchSettings& settings = transitionSearch;
    if (!at.track->OptimizeClipTransition(settings.preferredLength, settings.searchEntireClip, settings.rangeBefore,
                                          settings.rangeAfter, int(place - transitions.begin()))) {
        theHold.Cancel();
        ShowResourceMessage(kImpossible, 1);
        return;
    }
    EndEdit(at);
    ShowResourceMessage(kDone, 1);
}

void MixTransitionEditor::Step(const EditorPlace& at, int by) {
    const std::vector<ClipTransition> transitions = TransitionsOf(at);
    for (int i = 0; i < int(transitions.size()); ++i) {
        if (transitions[i].from != at.clip || i + by < 0 || i + by >= int(transitions.size())) continue;
        const ClipTransition& other = transitions[i + by];
        if (GetRangePreview().IsPlaying()) EndPreview();
        at.track->ForEachClip([](MXclip& clip) { clip.transitionSelected = 0; });
        other.from->transitionSelected = 1;
        Show(nullptr, {at.mixer, at.trackgroup, at.track, other.from, other.to});
        return;
    }
}

void MixTransitionEditor::SwitchPreview(const EditorPlace& at) {
    auto* mixer = dynamic_cast<Mixer*>(at.mixer);
    if (GetRangePreview().IsPlaying() || !mixer) {
        EndPreview();
        return;
    }
    GetRangePreview().Begin(PreviewRange(at), *mixer->master);
    ShowToolbarCheck(window, 1230, Preview, true);
}

void MixTransitionEditor::EndPreview() {
    GetRangePreview().End();
    ShowToolbarCheck(window, 1230, Preview, false);
}

// ---- From the mixer editor

void MixerMain::OpenTransitionEditor() {
    const EditorPlace place = FindSelectedTransition(true);
    if (dynamic_cast<Mixer*>(place.mixer))
        GetMixTransitionEditor().Show(windows.window ? windows.window : GetCOREInterface()->MainWindow(), place);
}

// It follows the selection, and keeps what it shows when that says nothing. Without rebuild only the time changed.
void MixerMain::UpdateTransitionEditors(bool rebuild) {
    MixTransitionEditor& editor = GetMixTransitionEditor();
    if (!editor.IsOpen()) return;
    if (!rebuild) {
        editor.Refresh(false);
        return;
    }
    const EditorPlace selected = FindSelectedTransition(false);
    const bool isClear = CountSelectedTransitions() == 1 && dynamic_cast<Mixer*>(selected.mixer);
    if (isClear && !editor.IsTransitionShown(*selected.clip, *selected.next)) {
        editor.Show(windows.window, selected);
    } else {
        editor.Refresh(true);
    }
}

void MixerMain::CloseTransitionEditors(bool post) {
    GetMixTransitionEditor().Close(post);
}

bool MixerMain::IsTransitionShown(const MXtrack&, const MXclip& from, const MXclip& to) const {
    return GetMixTransitionEditor().IsTransitionShown(from, to);
}

}  // namespace kavel
