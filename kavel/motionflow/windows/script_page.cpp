/*
 * Runs the motion panel's page for one flow: it fills the toolbars and spinners, carries out their
 * commands and enables those that make sense at the moment. MoFlowRolloutDlgProc finds the master
 * of a message and passes it on to OnPlace, OnScriptBox or Command, which change the flow, mostly
 * its active script. Methods that show something ask GetFlowPage first and do nothing if the page
 * is closed or shows another flow. What can be pressed follows from the active script, the
 * selected rows, and whether a clip is edited or a script defined, so the buttons must be
 * refreshed after any of these changes.
 */
#include "kavel/motionflow/windows/script_page.h"

#include <algorithm>

#include "kavel/copypaste/resources.h"
#include "kavel/footsteps/motion_unification.h"
#include "kavel/motionflow/random_motion.h"
#include "kavel/motionflow/resources.h"
#include "kavel/motionflow/script_building.h"
#include "kavel/motionflow/shared_flows.h"
#include "kavel/motionflow/windows/clip_dialog.h"
#include "kavel/motionflow/windows/flow_file_dialogs.h"
#include "kavel/motionflow/windows/flow_windows.h"
#include "kavel/motionflow/windows/graph_dialog.h"
#include "kavel/motionflow/windows/transition_editor.h"
#include "kavel/plugin/master/change_notification.h"
#include "kavel/plugin/master/master.h"
#include "kavel/plugin/resource_texts.h"
#include "kavel/plugin/resources.h"
#include "kavel/ui/held_control.h"
#include "kavel/ui/mode_buttons.h"
#include "kavel/ui/motion_page.h"
#include "kavel/ui/page_controls.h"
#include "kavel/ui/panel_refresh.h"
#include "kavel/ui/resources.h"
#include "kavel/ui/spinner_edit.h"
#include "kavel/ui/typed_name.h"
#include "platform/host/base/cstr.h"
#include "platform/host/panels/buttons.h"
#include "platform/host/panels/look.h"
#include "platform/host/panels/spinner.h"
#include "platform/windows/controls.h"
#include "platform/windows/dialog.h"
#include "platform/windows/drawing.h"

namespace kavel {
namespace {

constexpr PageButton kFileButtons[] = {{motion_flow_page::LoadFlow, BUTTON_PUSH, 0, text::LoadMotionFlow},
                                       {motion_flow_page::AppendFlow, BUTTON_PUSH, 4, text::AppendMotionFlow},
                                       {motion_flow_page::SaveFlow, BUTTON_PUSH, 2, text::SaveMotionFlow},
                                       {motion_flow_page::ShowGraph, BUTTON_CHECK, 6, text::ShowGraph},
                                       {motion_flow_page::ShareFlow, BUTTON_PUSH, 8, text::SharedMotionFlow}};
// Shares its pictures with kItemButtons, as both toolbars are filled from ScriptImages: the
// numbers run from 0 to 8 here and from 10 to 20 there.
constexpr PageButton kScriptButtons[] = {
    {motion_flow_page::DefineScript, BUTTON_CHECK, 0, text::DefineScript},
    {motion_flow_page::RandomMotion, BUTTON_PUSH, 2, text::RandomMotion},
    {motion_flow_page::DeleteScript, BUTTON_PUSH, 4, text::DeleteScript},
    {motion_flow_page::UnifyMotion, BUTTON_PUSH, 6, text::UnifyMotion},
    {motion_flow_page::GoToItem, BUTTON_PUSH, 8, text::GoToClip}};
constexpr PageButton kItemButtons[] = {{motion_flow_page::CutItems, BUTTON_PUSH, 10, text::CutClips},
                                       {motion_flow_page::CopyItems, BUTTON_PUSH, 12, text::CopyUndo},
                                       {motion_flow_page::PasteItems, BUTTON_PUSH, 14, text::PasteClips},
                                       {motion_flow_page::EditClip, BUTTON_CHECK, 16, text::EditClip},
                                       {motion_flow_page::ClipProperties, BUTTON_PUSH, 18, text::Clip},
                                       {motion_flow_page::EditTransition, BUTTON_PUSH, 20, text::Transition}};
constexpr COLORREF kEditing = RGB(240, 240, 128);

// A spinner with its edit field, the kind of value it shows and the step by which it moves.
struct PlaceSpinner {
    int id, edit, kind;
    float step;
};
// Used twice: Initialise sets the spinners up from it, and RefreshRolloutButtons enables or
// disables them all by it.
constexpr PlaceSpinner kPlaceSpinners[] = {
    {motion_flow_page::StartXSpinner, motion_flow_page::StartXEdit, SPINNER_LENGTH, 0.01f},
    {motion_flow_page::StartYSpinner, motion_flow_page::StartYEdit, SPINNER_LENGTH, 0.01f},
    {motion_flow_page::StartZSpinner, motion_flow_page::StartZEdit, SPINNER_LENGTH, 0.01f},
    {motion_flow_page::StartRotationSpinner, motion_flow_page::StartRotationEdit, SPINNER_FLOAT, 0.1f},
    {motion_flow_page::StartTimeSpinner, motion_flow_page::StartTimeEdit, SPINNER_TIME, 10}};

// Loaded at the first call and kept for later openings of the page, as are the two lists below.
HIMAGELIST FileImages() {
    static const HIMAGELIST images = LoadButtonImages(16, 15, 10, strip::FlowFiles, strip::FlowFilesMask);
    return images;
}

HIMAGELIST SharedImages() {
    static const HIMAGELIST images = LoadButtonImages(24, 23, 2, strip::FlowScripts, strip::FlowScriptsMask);
    return images;
}

HIMAGELIST ScriptImages() {
    static const HIMAGELIST images = LoadButtonImages(16, 15, 22, strip::FlowItems, strip::FlowItemsMask);
    return images;
}

// The toolbars are filled first, since the highlight needs the button of EditClip to be there.
// RefreshDialogs comes last, when all controls can take their values.
void Initialise(HWND page, MoFlow& flow) {
    FillPageToolbar(GetDlgItem(page, motion_flow_page::FileToolbar), FileImages(), kFileButtons);
    FillPageToolbar(GetDlgItem(page, motion_flow_page::ScriptToolbar), ScriptImages(), kScriptButtons);
    FillPageToolbar(GetDlgItem(page, motion_flow_page::ItemToolbar), ScriptImages(), kItemButtons);
    HighlightToolbarButton(page, motion_flow_page::ItemToolbar, motion_flow_page::EditClip, kEditing);
    for (const PlaceSpinner& place : kPlaceSpinners) {
        const bool isTime = place.id == motion_flow_page::StartTimeSpinner;
        // A start time runs from 0 to 99999999 and so can't be negative; position and rotation are
        // practically unbounded.
        SetUpSpinner(page, place.id, place.edit, isTime ? 0 : -1e30, isTime ? 99999999 : 1e30, place.step,
                     place.kind);
    }
    flow.RefreshDialogs();
}

// The clips of a shared flow can't be replaced by those of one rig.
bool MayReplaceClips(MoFlow& flow) {
    if (!flow.sharedFlow) return true;
    const int answer =
        MessageBox(GetCOREInterface()->MainWindow(), LoadResourceCStr(text::LeaveSharedFlow).Data(),
                   LoadResourceCStr(text::Title).Data(), MB_OKCANCEL | MB_ICONQUESTION);
    // Closing the box by Escape counts as Cancel, so the clips stay.
    return answer == IDOK;
}

// Asks about the shared flow before it shows the file dialog, for appending as well as for
// loading. If either question is declined, nothing is refreshed.
void Load(MoFlow& flow, bool append) {
    if (!MayReplaceClips(flow) || !LoadMoFlowFileWithDialog(flow, append)) return;
    flow.RefreshDialogs();
    UpdateModeButtons();
}

void DeleteScriptOfPage(MoFlow& flow) {
    if (!flow.activeScript) return;
    // A running definition and this flow's transition editor are ended while the script still
    // exists; after RemoveScript they would be working on one that is gone. An editor that is open
    // for another flow is left alone.
    if (IsDefiningScript()) EndScriptDefinition(flow, true);
    if (GetTransitionEditor().flow.Get() == &flow) CloseTransitionDialog(false);
    flow.RemoveScript(flow.activeScript);
    ShowChangedScript(flow);
    flow.RefreshDialogs();
    UpdateModeButtons();
}

// Toggling may come to nothing, so the state before and after is compared; if it is the same, the
// step is left without Accept. The undo text depends on the new state: one for beginning a
// definition, another for ending it.
void SwitchDefinition(MoFlow& flow) {
    FlowEdit step(flow);
    const bool wasDefining = IsDefiningScript();
    ToggleScriptDefinition(flow, false);
    if (wasDefining == IsDefiningScript()) return;  // the user changed his mind
    step.Accept(IsDefiningScript() ? text::DefineScriptUndo : text::EndOfScriptDefinition);
}

// Carries out a toolbar button. Buttons that open and close something, such as ShowGraph or
// EditClip, decide by the present state of the window or flow and not by how the button looks.
void Command(KavMaster& master, HWND page, int id) {
    MoFlow& flow = *master.sources.moflow;
    const HWND owner = GetCOREInterface()->MainWindow();
    switch (id) {
        case motion_flow_page::LoadFlow:
        case motion_flow_page::AppendFlow: Load(flow, id == motion_flow_page::AppendFlow); break;
        case motion_flow_page::SaveFlow: SaveMoFlowFileWithDialog(flow); break;
        case motion_flow_page::ShowGraph:
            GetGraphWindow().window ? CloseGraphDialog(false) : OpenGraphDialog(flow);
            break;
        case motion_flow_page::ShareFlow: ShowSharedMoFlowDialog(); break;
        case motion_flow_page::DefineScript: SwitchDefinition(flow); break;
        case motion_flow_page::RandomMotion: RunRandomMotionDialog(master, owner); break;
        case motion_flow_page::DeleteScript: DeleteScriptOfPage(flow); break;
        case motion_flow_page::UnifyMotion: UnifyMotion(master, 0, flow.GetEndFrame(), false); break;
        case motion_flow_page::GoToItem: GoToSelectedItem(flow); break;
        case motion_flow_page::CutItems: DeleteSelectedScriptItems(flow); break;
        case motion_flow_page::CopyItems: CopySelectedScriptItems(flow); break;
        case motion_flow_page::PasteItems: {
            FlowEdit step(flow);
            // Accepted only if something was pasted.
            if (PasteScriptItems(flow)) step.Accept(text::PasteClips);
            break;
        }
        case motion_flow_page::EditClip:
            flow.editing ? flow.EndClipEdit(true, false) : flow.BeginClipEdit(false);
            break;
        case motion_flow_page::ClipProperties: OpenClipDialogForSelectedItem(flow, page); break;
        case motion_flow_page::EditTransition: OpenTransitionDialogForSelectedItem(flow, page); break;
        // Leaves without the refresh below, as ids that are no command of the page also end up
        // here.
        default: return;
    }
    // The first call sets the file toolbar, the second the other two and the spinners. Check
    // buttons thereby return to the true state even when the command was cancelled.
    flow.UpdateRolloutButtons();
    flow.RefreshRolloutButtons();
    RedrawNow();
}

// Makes the script at this index the active one as a single undo step. An index without a script,
// as when the box has no selection, changes nothing.
void ChooseScript(MoFlow& flow, int index) {
    Script* script = flow.GetScript(index);
    if (!script) return;
    // Both belong to the script that was active until now, so they are ended before it is
    // replaced.
    if (IsDefiningScript()) EndScriptDefinition(flow, true);
    if (GetTransitionEditor().item >= 0) CloseTransitionDialog(false);
    theHold.Begin();
    flow.SetActiveScript(script);
    AcceptUndo(text::ChooseScript);
    flow.UpdateGraph();
    RedrawNow();
}

// The box serves as a list to choose from and as a field to rename the active script, so its
// notifications fall into these two groups.
void OnScriptBox(MoFlow& flow, HWND box, int notification) {
    // Start and end are both 0, so the caret goes to the front and no text is marked.
    const auto selectNothing = [box] { SendMessage(box, CB_SETEDITSEL, 0, 0); };
    switch (notification) {
        case CBN_SELCHANGE:
            ChooseScript(flow, int(SendMessage(box, CB_GETCURSEL, 0, 0)));
            EndTypedName();
            return selectNothing();
        case CBN_EDITUPDATE: {
            // Room for the longest name and its terminating zero; GetWindowText cuts off what goes
            // beyond.
            char name[kMaxScriptNameLength + 1] = "";
            GetWindowText(box, name, sizeof name);
            // Filling the box again also throws away the typed text.
            if (!flow.activeScript) return flow.UpdateScriptCombo();  // there is nothing to name
            TakeTypedName(box, text::Rename, [&] {
                flow.PutUndo(false, 0);
                flow.activeScript->name = name;
            });
            return AskPanelRefresh();  // the list has it, too
        }
        // Shortcuts of the host are off while the box has the focus, or letters of a name would
        // set them off; CBN_KILLFOCUS must turn them on again.
        case CBN_SETFOCUS: EndTypedName(); return DisableAccelerators();
        case CBN_KILLFOCUS: return EnableAccelerators();
        // Filled just before it drops down, so that it shows the present names and scripts.
        case CBN_DROPDOWN: return flow.UpdateScriptCombo();
        case CBN_CLOSEUP: return selectNothing();
        default: return;
    }
}

// The script moves with the spinner; when it begins is told in the end only.
void OnPlace(MoFlow& flow, HWND page, unsigned message, WPARAM wParam) {
    const int id = LOWORD(wParam);
    if (!flow.activeScript) return;
    const bool isTime = id == motion_flow_page::StartTimeSpinner;
    // Writes the one value whose spinner moved, then computes the animation anew, so that the rig
    // follows while the user drags.
    const auto place = [&] {
        Script& script = *flow.activeScript;
        const float value = ReadSpinner(page, id);
        if (id == motion_flow_page::StartXSpinner) script.startPos.x = value;
        if (id == motion_flow_page::StartYSpinner) script.startPos.y = value;
        if (id == motion_flow_page::StartZSpinner) script.startPos.z = value;
        if (id == motion_flow_page::StartRotationSpinner) script.startRot = value;
        flow.ComputeAnimation(1, 0);
        RedrawNow();
    };
    // Reads the spinner as whole frames. A new start shifts the script in time, so the graph is
    // brought up to date too.
    const auto begin = [&] {
        flow.activeScript->startFrame = ReadWholeSpinner(page, id);
        ShowChangedScript(flow);
        flow.UpdateGraph();
    };
    // The lambdas refer to locals of this call, so edit is of use only until OnPlace returns.
    SpinnerEdit edit = {.save = [&] { flow.PutUndo(0, !isTime); },
                        .undoText = text::MoveScript,
                        .show = [] { RefreshFlowPage(), RedrawNow(); }};
    // Just one of the two is set: the start time acts at the end of the edit, the others at each
    // change.
    if (isTime)
        edit.finish = begin;
    else
        edit.change = place;
    EditBySpinner(message, wParam, edit);
}

// The last item has none, as nothing follows it: of three items, 0 and 1 may have a transition,
// but 2 fails at 3 < 3.
bool HasTransitionFrom(const Script& script, int item) {
    return item + 1 < int(script.items.size()) && script.GetTransitionFrom(item);
}

}  // namespace

// Lives as long as the program and starts with both marks at -1. All flows share it, so the marks
// hold for the one that the page shows.
ScriptPage& GetScriptPage() {
    static ScriptPage page;
    return page;
}

HWND GetFlowPage(const MoFlow& flow) {
    const HWND page = GetMotionPanel().pages[PageMotionFlow].window;
    return page && flow.master && IsInPanel(*flow.master) ? page : nullptr;
}

// Asks for the number of rows first, to size the vector for LB_GETSELITEMS. This needs a list of
// multiple selection: for another kind LB_GETSELCOUNT returns -1, which is no size.
std::vector<int> GetSelectedItems(const MoFlow& flow) {
    const HWND page = GetFlowPage(flow);
    if (!page) return {};
    const HWND list = GetDlgItem(page, motion_flow_page::ItemList);
    std::vector<int> rows(std::size_t(SendMessage(list, LB_GETSELCOUNT, 0, 0)));
    if (!rows.empty()) SendMessage(list, LB_GETSELITEMS, rows.size(), reinterpret_cast<LPARAM>(rows.data()));
    return rows;
}

void SelectItem(const MoFlow& flow, int item) {
    const HWND page = GetFlowPage(flow);
    if (!page) return;
    const HWND list = GetDlgItem(page, motion_flow_page::ItemList);
    // LB_SETSEL adds to the selection of such a list, so the old rows are deselected one by one.
    // The new item must be a real row, as -1 would select them all.
    for (int row : GetSelectedItems(flow)) SendMessage(list, LB_SETSEL, 0, row);
    SendMessage(list, LB_SETSEL, 1, item);
    // Leaves three rows above it: item 7 puts row 4 on top, item 2 gives row 0.
    SendMessage(list, LB_SETTOPINDEX, WPARAM(std::max(item - 3, 0)), 0);
}

void RefreshFlowPage() {
    KavMaster* master = GetMotionPanel().panelMaster;
    if (!master || !GetMotionPanel().pages[PageMotionFlow].window) return;
    // The list comes first: it puts the selection back, and the buttons are enabled by the
    // selected rows.
    master->sources.moflow->UpdateScriptListBox(true, true);
    master->sources.moflow->RefreshRolloutButtons();
}

// Whether a command would do anything now.
void MoFlow::RefreshRolloutButtons() {
    const HWND page = GetFlowPage(*this);
    if (!page) return;
    const std::vector<int> rows = GetSelectedItems(*this);
    const bool isFree = activeScript && !editing, isDefining = IsDefiningScript();
    // Guards each items[rows[0]] below. The row is compared with the items because the list may
    // still show more lines than the script now has.
    const bool hasOne = isFree && rows.size() == 1 && rows[0] < int(activeScript->items.size());
    const auto enable = [page](int bar, int button, bool on) { EnableToolbarButton(page, bar, button, on); };
    enable(motion_flow_page::ItemToolbar, motion_flow_page::CutItems, isFree && !rows.empty());
    enable(motion_flow_page::ItemToolbar, motion_flow_page::CopyItems, isFree && !rows.empty());
    // Allowed with one selected row or with none, but not with several.
    enable(motion_flow_page::ItemToolbar, motion_flow_page::PasteItems,
           isFree && rows.size() <= 1 && !copiedItems.empty());
    // An edit begun on this page. Its button stays enabled and checked, as pressing it again is
    // what ends the edit; an edit from the graph leaves it unchecked.
    const bool editsItem = editing && !graphEdit;
    ShowToolbarCheck(page, motion_flow_page::ItemToolbar, motion_flow_page::EditClip, editsItem);
    enable(motion_flow_page::ItemToolbar, motion_flow_page::EditClip,
           editsItem || (hasOne && activeScript->items[rows[0]].snippet));
    enable(motion_flow_page::ItemToolbar, motion_flow_page::ClipProperties,
           hasOne && activeScript->items[rows[0]].snippet);
    enable(motion_flow_page::ItemToolbar, motion_flow_page::EditTransition,
           hasOne && HasTransitionFrom(*activeScript, rows[0]));
    ShowToolbarCheck(page, motion_flow_page::ScriptToolbar, motion_flow_page::DefineScript,
                     !editing && isDefining);
    // A script is made of clips, so without any there is nothing to define. The button stays
    // enabled during a definition, which it also ends.
    enable(motion_flow_page::ScriptToolbar, motion_flow_page::DefineScript, !editing && NumSnippets() > 0);
    enable(motion_flow_page::ScriptToolbar, motion_flow_page::GoToItem, hasOne);
    enable(motion_flow_page::ScriptToolbar, motion_flow_page::RandomMotion, !editing && !isDefining);
    enable(motion_flow_page::ScriptToolbar, motion_flow_page::DeleteScript, isFree && !isDefining);
    enable(motion_flow_page::ScriptToolbar, motion_flow_page::UnifyMotion, isFree && !isDefining);
    for (const PlaceSpinner& place : kPlaceSpinners) EnableControl(page, place.id, isFree);
}

// While a clip is edited in place, its flow stays as it is.
void MoFlow::UpdateRolloutButtons() {
    const HWND page = GetFlowPage(*this);
    if (!page) return;
    ShowToolbarCheck(page, motion_flow_page::FileToolbar, motion_flow_page::ShowGraph,
                     GetGraphWindow().window != nullptr);
    // The graph can be closed or opened during an edit that was begun there, but not during one
    // begun on this page.
    EnableToolbarButton(page, motion_flow_page::FileToolbar, motion_flow_page::ShowGraph,
                        !editing || graphEdit);
    for (int button : {motion_flow_page::LoadFlow, motion_flow_page::AppendFlow, motion_flow_page::ShareFlow})
        EnableToolbarButton(page, motion_flow_page::FileToolbar, button, !editing);
}

void MoFlow::UpdateSharedButtonImage() {
    const HWND page = GetFlowPage(*this);
    const HeldControl<ICustToolbar> bar(page, motion_flow_page::FileToolbar);
    if (!bar) return;
    if (const HeldControl<ICustButton> button{bar->Button(motion_flow_page::ShareFlow)}) {
        // All four states of the button get the same picture, so it tells just whether the flow is
        // shared (0) or not (1).
        const int image = sharedFlow ? 0 : 1;
        button->SetImages(SharedImages(), image, image, image, image, 24, 23);
    }
}

// Returns 1 for messages it has dealt with and 0 for the rest, which the dialog manager then
// handles.
LRESULT MoFlowRolloutDlgProc(HWND page, unsigned message, WPARAM wParam, LPARAM lParam) {
    // Comes before GetMasterForMessage, as OpenMotionPage is what opens the page for its master.
    if (message == WM_INITDIALOG) {
        KavMaster& master = OpenMotionPage(PageMotionFlow, page);
        Initialise(page, *master.sources.moflow);
        return 1;
    }
    KavMaster* master = GetMasterForMessage(PageMotionFlow, page, message, wParam, lParam);
    if (!master) return 0;
    MoFlow& flow = *master->sources.moflow;
    const int id = LOWORD(wParam);
    if (IsSpinnerMessage(message)) {
        OnPlace(flow, page, message, wParam);
    } else if (message == WM_COMMAND && id == motion_flow_page::ScriptBox) {
        OnScriptBox(flow, GetDlgItem(page, id), HIWORD(wParam));
    } else if (message == WM_COMMAND && id == motion_flow_page::ItemList) {
        // The selection may have changed, and most buttons depend on it.
        flow.RefreshRolloutButtons();
    } else if (message == WM_COMMAND) {
        Command(*master, page, id);
    } else {
        return 0;
    }
    return 1;
}

}  // namespace kavel
