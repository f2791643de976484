/*
 * Runs the motion flow page of the motion panel. MoFlowRolloutDlgProc finds the rig that a message
 * is meant for and hands the message to OnPlace for spinners, OnScriptBox for the script list, or
 * Command for toolbar buttons, and these work on the rig's MoFlow. The other way round, a flow
 * that has changed reaches its controls through GetFlowPage, which gives null unless the page
 * shows that very rig. Which items are selected is kept in the list box alone, so it is read anew
 * whenever it is needed, and the list must be up to date before the buttons are.
 */
#include "kavel/motionflow/script_page.h"

#include <algorithm>

#include "kavel/figure/page_controls.h"
#include "kavel/figure/panel_refresh.h"
#include "kavel/footsteps/motion_unification.h"
#include "kavel/motionflow/clip_dialog.h"
#include "kavel/motionflow/flow_file_dialogs.h"
#include "kavel/motionflow/flow_windows.h"
#include "kavel/motionflow/graph_dialog.h"
#include "kavel/motionflow/graph_settings.h"
#include "kavel/motionflow/random_motion.h"
#include "kavel/motionflow/script_building.h"
#include "kavel/motionflow/shared_flow.h"
#include "kavel/motionflow/shared_flows.h"
#include "kavel/motionflow/transition_editor.h"
#include "kavel/plugin/master/master.h"
#include "kavel/plugin/resource_texts.h"
#include "kavel/ui/mode_buttons.h"
#include "kavel/ui/mode_steps.h"
#include "kavel/ui/motion_page.h"
#include "platform/host/base/cstr.h"
#include "platform/host/panels/buttons.h"
#include "platform/host/panels/look.h"
#include "platform/host/panels/spinner.h"
#include "platform/windows/controls.h"
#include "platform/windows/dialog.h"
#include "platform/windows/drawing.h"

namespace kavel {
namespace {

// These are toolbar button ids and, at the same time, the ids that Command switches on.
// DefineScript, ShowGraph and PasteItems appear beside them in the tables and the switch without
// being declared in this enum, so a new value has to differ from those as well.
enum Button {
    LoadFlow = 2073,
    AppendFlow = 2144,
    SaveFlow = 2074,
    ShareFlow = 2141,
    RandomMotion = 2132,
    DeleteActiveScript = 2079,
    Unify = 2138,
    GoToItem = 2095,
    CutItems = 1210,
    CopyItems = 1208,
    EditClipInPlace = 2094,
    ClipProperties = 2077,
    EditTransition = 2090,
};
constexpr PageButton kFileButtons[] = {{LoadFlow, BUTTON_PUSH, 0, 248},
                                       {AppendFlow, BUTTON_PUSH, 4, 40052},
                                       {SaveFlow, BUTTON_PUSH, 2, 249},
                                       {ShowGraph, BUTTON_CHECK, 6, 250},
                                       {ShareFlow, BUTTON_PUSH, 8, 452}};
constexpr PageButton kScriptButtons[] = {{DefineScript, BUTTON_CHECK, 0, 251},
                                         {RandomMotion, BUTTON_PUSH, 2, 431},
                                         {DeleteActiveScript, BUTTON_PUSH, 4, 259},
                                         {Unify, BUTTON_PUSH, 6, 444},
                                         {GoToItem, BUTTON_PUSH, 8, 258}};
constexpr PageButton kItemButtons[] = {
    {CutItems, BUTTON_PUSH, 10, 252},       {CopyItems, BUTTON_PUSH, 12, 253},
    {PasteItems, BUTTON_PUSH, 14, 254},     {EditClipInPlace, BUTTON_CHECK, 16, 257},
    {ClipProperties, BUTTON_PUSH, 18, 255}, {EditTransition, BUTTON_PUSH, 20, 256}};
constexpr int kTitle = 12, kSelectScriptUndo = 226, kBeginDefineUndo = 227, kEndDefineUndo = 228,
              kPasteUndo = 254, kPlacementUndo = 269, kLeaveSharedFlow = 454;
constexpr COLORREF kEditing = RGB(240, 240, 128);

struct PlaceSpinner {
    int id, edit, kind;
    float step;
};
// Initialise and RefreshRolloutButtons loop over this table, so a new row is set up and greyed out
// with the rest. OnPlace names each id itself and needs a line of its own for it.
constexpr PlaceSpinner kPlaceSpinners[] = {{StartX, 1301, SPINNER_LENGTH, 0.01f},
                                           {StartY, 1304, SPINNER_LENGTH, 0.01f},
                                           {StartZ, 1306, SPINNER_LENGTH, 0.01f},
                                           {StartRotation, 1308, SPINNER_FLOAT, 0.1f},
                                           {StartTime, 1310, SPINNER_TIME, 10}};

// The list is loaded at the first call and then kept, so pages that are opened later share it. The
// same goes for the two functions below.
HIMAGELIST FileImages() {
    static const HIMAGELIST images = LoadButtonImages(16, 15, 10, 346, 347);
    return images;
}

HIMAGELIST SharedImages() {
    static const HIMAGELIST images = LoadButtonImages(24, 23, 2, 339, 340);
    return images;
}

HIMAGELIST ScriptImages() {
    static const HIMAGELIST images = LoadButtonImages(16, 15, 22, 262, 263);
    return images;
}

void Initialise(HWND page, MoFlow& flow) {
    FillPageToolbar(GetDlgItem(page, FileBar), FileImages(), kFileButtons);
    FillPageToolbar(GetDlgItem(page, ScriptBar), ScriptImages(), kScriptButtons);
    FillPageToolbar(GetDlgItem(page, ItemBar), ScriptImages(), kItemButtons);
    HighlightToolbarButton(page, ItemBar, EditClipInPlace, kEditing);
    for (const PlaceSpinner& place : kPlaceSpinners) {
        const bool isTime = place.id == StartTime;
        // The start time runs from 0 to 99999999, while places and rotation are practically
        // unbounded: a rotation isn't wrapped at 360 degrees.
        SetUpSpinner(page, place.id, place.edit, isTime ? 0 : -1e30, isTime ? 99999999 : 1e30, place.step,
                     place.kind);
    }
    flow.RefreshDialogs();
}

// The clips of a shared flow can't be replaced by those of one rig.
bool MayReplaceClips(MoFlow& flow) {
    if (!flow.sharedFlow) return true;
    const int answer = MessageBox(GetCOREInterface()->MainWindow(), LoadResourceCStr(kLeaveSharedFlow).Data(),
                                  LoadResourceCStr(kTitle).Data(), MB_OKCANCEL | MB_ICONQUESTION);
    if (answer != IDOK) return false;
    // The rig leaves the shared flow here, before Load opens the file dialog, so leaving doesn't
    // depend on which file is chosen there.
    flow.sharedFlow->RemoveParticipant(*flow.master);
    return true;
}

void Load(MoFlow& flow, bool append) {
    if (!MayReplaceClips(flow)) return;
    LoadMoFlowFileWithDialog(flow, append);
    flow.RefreshDialogs();
    UpdateModeButtons();
}

void DeleteScriptOfPage(MoFlow& flow) {
    if (!flow.activeScript) return;
    // Both the definition and the transition dialog may still refer to the script, so they end
    // before it is removed. A dialog that belongs to another flow stays open.
    if (IsDefiningScript()) EndScriptDefinition(flow, true);
    if (GetTransitionEditor().flow.Get() == &flow) CloseTransitionDialog(false);
    flow.RemoveScript(flow.activeScript);
    ShowChangedScript(flow);
    flow.RefreshDialogs();
    UpdateModeButtons();
}

void SwitchDefinition(MoFlow& flow) {
    FlowEdit step(flow);
    // ToggleScriptDefinition doesn't tell whether it did anything, so the state before and after
    // is compared. Without a change the step is left unaccepted; otherwise the new state decides
    // whether the undo entry speaks of a beginning or an end.
    const bool wasDefining = IsDefiningScript();
    ToggleScriptDefinition(flow, false);
    if (wasDefining == IsDefiningScript()) return;  // the user changed his mind
    step.Accept(IsDefiningScript() ? kBeginDefineUndo : kEndDefineUndo);
}

void Command(KavMaster& master, HWND page, int id) {
    MoFlow& flow = *master.sources.moflow;
    const HWND owner = GetCOREInterface()->MainWindow();
    switch (id) {
        case LoadFlow:
        case AppendFlow:
            Load(flow, id == AppendFlow);
            break;
        case SaveFlow:
            SaveMoFlowFileWithDialog(flow);
            break;
        case ShowGraph:
            // Whether the window exists decides, not the check mark of the button, which
            // UpdateRolloutButtons sets from the same window afterwards.
            GetGraphWindow().window ? CloseGraphDialog(false) : OpenGraphDialog(flow);
            break;
        case ShareFlow:
            ShowSharedMoFlowDialog();
            break;
        case DefineScript:
            SwitchDefinition(flow);
            break;
        case RandomMotion:
            RunRandomMotionDialog(master, owner);
            break;
        case DeleteActiveScript:
            DeleteScriptOfPage(flow);
            break;
        case Unify:
            UnifyMotion(master, 0, flow.GetEndFrame(), false);
            break;
        case GoToItem:
            GoToSelectedItem(flow);
            break;
        case CutItems:
            DeleteSelectedScriptItems(flow);
            break;
        case CopyItems:
            CopySelectedScriptItems(flow);
            break;
        case PasteItems: {
            FlowEdit step(flow);
            // The step is opened before pasting, so that it covers the change, and accepted only
            // if something was pasted.
            if (PasteScriptItems(flow)) step.Accept(kPasteUndo);
            break;
        }
        case EditClipInPlace:
            flow.editing ? flow.EndClipEdit(true, false) : flow.BeginClipEdit(false);
            break;
        case ClipProperties:
            OpenClipDialogForSelectedItem(flow, page);
            break;
        case EditTransition:
            OpenTransitionDialogForSelectedItem(flow, page);
            break;
        default:
            // Ids that aren't commands, such as those of edit fields, leave without the refresh
            // below.
            return;
    }
    // A click alters a check button by itself, and a command may fail or be cancelled, so checks
    // and greying are set again from the real state.
    flow.UpdateRolloutButtons();
    flow.RefreshRolloutButtons();
}

void ChooseScript(MoFlow& flow, int index) {
    Script* script = flow.GetScript(index);
    if (!script) return;
    // The definition and the dialog belong to the script that is left. They end before the hold
    // begins, so that what they do isn't part of the undo step for the selection.
    if (IsDefiningScript()) EndScriptDefinition(flow, true);
    if (GetTransitionEditor().item >= 0) CloseTransitionDialog(false);
    theHold.Begin();
    flow.SetActiveScript(script);
    AcceptUndo(kSelectScriptUndo);
    flow.UpdateGraph();
    RefreshRollouts(*flow.master, false, true);
    RedrawNow();
}

void OnScriptBox(MoFlow& flow, HWND box, int notification) {
    // A combo box marks its whole text once an entry is chosen or the list closes, and the next
    // key would then replace the name. An empty range at 0 takes the mark away.
    const auto selectNothing = [box] { SendMessage(box, CB_SETEDITSEL, 0, 0); };
    switch (notification) {
        case CBN_SELCHANGE:
            ChooseScript(flow, int(SendMessage(box, CB_GETCURSEL, 0, 0)));
            return selectNothing();
        case CBN_EDITUPDATE: {
            // One character more than the longest name, for the terminating null: GetWindowText
            // cuts longer text to fit. The script is renamed with each change of the text, and an
            // emptied field gives an empty name.
            char name[kMaxScriptNameLength + 1] = "";
            GetWindowText(box, name, sizeof name);
            if (flow.activeScript) flow.activeScript->name = name;
            return;
        }
        case CBN_SETFOCUS:
            // Otherwise letters typed into the name would set off the host's keyboard shortcuts.
            // Each disabling needs its enabling when the focus goes.
            return DisableAccelerators();
        case CBN_KILLFOCUS:
            return EnableAccelerators();
        case CBN_DROPDOWN:
            return flow.UpdateScriptCombo();
        case CBN_CLOSEUP:
            return selectNothing();
        default:
            return;
    }
}

// The script moves with the spinner; when it begins is told in the end only.
void OnPlace(MoFlow& flow, HWND page, unsigned message, WPARAM wParam) {
    // It outlives the single call because a drag is spread over several messages. One is enough
    // for all pages, as there is one mouse.
    static SpinnerDrag drag;
    const int id = LOWORD(wParam);
    if (!flow.activeScript) return;
    drag.Handle(flow, message, wParam, id != StartTime, kPlacementUndo, [&](bool isFinal) {
        Script& script = *flow.activeScript;
        const float value = ReadSpinner(page, id);
        // startPos is in scene axes with z upwards. ComputePath turns it into the rig's own, (x,
        // z, -y): a start at (1, 2, 3) becomes (1, 3, -2).
        if (id == StartX) script.startPos.x = value;
        if (id == StartY) script.startPos.y = value;
        if (id == StartZ) script.startPos.z = value;
        if (id == StartRotation) script.startRot = value;
        if (id != StartTime) {
            // The 0 limits the work to this flow and to sharers whose path is out of date. It runs
            // for each step of a drag, not just the last, so the rig follows the spinner.
            flow.ComputeAnimation(1, 0);
            return RedrawNow();
        }
        if (!isFinal) return;
        // Despite its name startFrame counts ticks: the path code divides t - startFrame by
        // GetTicksPerFrame() to get a frame.
        script.startFrame = ReadWholeSpinner(page, id);
        ShowChangedScript(flow);
        flow.UpdateGraph();
    });
}

bool HasTransitionFrom(const Script& script, int item) {
    // The last item has nothing to go over into: with 3 items, item 2 fails at 3 < 3, and
    // GetTransitionFrom isn't asked.
    return item + 1 < int(script.items.size()) && script.GetTransitionFrom(item);
}

}  // namespace

ScriptPage& GetScriptPage() {
    static ScriptPage page;
    return page;
}

HWND GetFlowPage(const MoFlow& flow) {
    const HWND page = GetMotionPanel().pages[PageMotionFlow].window;
    // Null if the page is closed, the flow has no rig or the page shows another one. Callers then
    // do nothing, so they may be called for flows that aren't on show.
    return page && flow.master && GetPageMaster(page) == flow.master ? page : nullptr;
}

std::vector<int> GetSelectedItems(const MoFlow& flow) {
    const HWND page = GetFlowPage(flow);
    if (!page) return {};
    const HWND list = GetDlgItem(page, ItemList);
    // The list has to allow multiple selection: for a single-selection one LB_GETSELCOUNT answers
    // -1, which is no size for a vector.
    std::vector<int> rows(std::size_t(SendMessage(list, LB_GETSELCOUNT, 0, 0)));
    if (!rows.empty()) SendMessage(list, LB_GETSELITEMS, rows.size(), reinterpret_cast<LPARAM>(rows.data()));
    return rows;
}

void SelectItem(const MoFlow& flow, int item) {
    const HWND page = GetFlowPage(flow);
    if (!page) return;
    const HWND list = GetDlgItem(page, ItemList);
    for (int row : GetSelectedItems(flow)) SendMessage(list, LB_SETSEL, 0, row);
    // The item must be a real row, since LB_SETSEL takes -1 for all rows. Selecting by message
    // sends no LBN_SELCHANGE, so the buttons aren't refreshed by this.
    SendMessage(list, LB_SETSEL, 1, item);
    // Three rows stay visible above the item where there are as many: item 10 puts row 7 at the
    // top, item 2 puts row 0 there.
    SendMessage(list, LB_SETTOPINDEX, WPARAM(std::max(item - 3, 0)), 0);
}

void RefreshFlowPage() {
    const HWND page = GetMotionPanel().pages[PageMotionFlow].window;
    KavMaster* master = page ? GetPageMaster(page) : nullptr;
    if (!master) return;
    // The list comes first, because the buttons depend on the rows selected in it.
    master->sources.moflow->UpdateScriptListBox(true, true);
    master->sources.moflow->RefreshRolloutButtons();
}

// Whether a command would do anything now.
void MoFlow::RefreshRolloutButtons() {
    const HWND page = GetFlowPage(*this);
    if (!page) return;
    const std::vector<int> rows = GetSelectedItems(*this);
    const bool isFree = activeScript && !editing, isDefining = IsDefiningScript();
    // A selected row needn't be an item: with 3 items, row 3 fails here. Each use of
    // items[rows[0]] below stands behind hasOne, which also guards against a missing script.
    const bool hasOne = isFree && rows.size() == 1 && rows[0] < int(activeScript->items.size());
    const auto enable = [page](int bar, int button, bool on) { EnableToolbarButton(page, bar, button, on); };
    enable(ItemBar, CutItems, isFree && !rows.empty());
    enable(ItemBar, CopyItems, isFree && !rows.empty());
    enable(ItemBar, PasteItems, isFree && rows.size() <= 1 && !copiedItems.empty());
    const bool editsItem = editing && !graphEdit;
    ShowToolbarCheck(page, ItemBar, EditClipInPlace, editsItem);
    // During an edit in place isFree is false, and so is hasOne. Without editsItem the button
    // would be greyed out and couldn't end the edit it began.
    enable(ItemBar, EditClipInPlace, editsItem || (hasOne && activeScript->items[rows[0]].snippet));
    enable(ItemBar, ClipProperties, hasOne && activeScript->items[rows[0]].snippet);
    enable(ItemBar, EditTransition, hasOne && HasTransitionFrom(*activeScript, rows[0]));
    ShowToolbarCheck(page, ScriptBar, DefineScript, !editing && isDefining);
    // It stays enabled while a script is being defined, as the same button ends the definition.
    enable(ScriptBar, DefineScript, !editing && NumSnippets() > 0);
    enable(ScriptBar, GoToItem, hasOne);
    enable(ScriptBar, RandomMotion, !editing && !isDefining);
    enable(ScriptBar, DeleteActiveScript, isFree && !isDefining);
    enable(ScriptBar, Unify, isFree && !isDefining);
    for (const PlaceSpinner& place : kPlaceSpinners)
        for (int control : {place.id, place.edit}) EnableControl(page, control, isFree);
}

// While a clip is edited in place, its flow stays as it is.
void MoFlow::UpdateRolloutButtons() {
    const HWND page = GetFlowPage(*this);
    if (!page) return;
    ShowToolbarCheck(page, FileBar, ShowGraph, GetGraphWindow().window != nullptr);
    // An edit that was begun from the graph leaves this button usable, any other edit locks it.
    EnableToolbarButton(page, FileBar, ShowGraph, !editing || graphEdit);
    for (int button : {LoadFlow, AppendFlow, ShareFlow}) EnableToolbarButton(page, FileBar, button, !editing);
}

void MoFlow::UpdateSharedButtonImage() {
    const HWND page = GetFlowPage(*this);
    ICustToolbar* bar = page ? GetICustToolbar(GetDlgItem(page, FileBar)) : nullptr;
    if (!bar) return;
    if (ICustButton* button = bar->Button(ShareFlow)) {
        const int image = sharedFlow ? 0 : 1;
        // The four indices are for the button out and in, enabled and disabled, which all look
        // alike here. Button and toolbar are both counted interfaces that must be released after
        // use.
        button->SetImages(SharedImages(), image, image, image, image, 24, 23);
        ReleaseICustButton(button);
    }
    ReleaseICustToolbar(bar);
}

LRESULT MoFlowRolloutDlgProc(HWND page, unsigned message, WPARAM wParam, LPARAM lParam) {
    // Handled before a master is looked up, since OpenMotionPage is what opens the page for its
    // rig.
    if (message == WM_INITDIALOG) {
        KavMaster& master = OpenMotionPage(PageMotionFlow, page, lParam);
        Initialise(page, *master.sources.moflow);
        return 1;
    }
    KavMaster* master = GetMasterForMessage(PageMotionFlow, page, message, wParam, lParam);
    if (!master) return 0;
    MoFlow& flow = *master->sources.moflow;
    const int id = LOWORD(wParam);
    // The script box and the item list send WM_COMMAND too, so they are picked out before the
    // general branch, where their notifications would be taken for commands.
    if (SpinnerDrag::IsSpinnerMessage(message)) {
        OnPlace(flow, page, message, wParam);
    } else if (message == WM_COMMAND && id == ScriptBox) {
        OnScriptBox(flow, GetDlgItem(page, id), HIWORD(wParam));
    } else if (message == WM_COMMAND && id == ItemList) {
        flow.RefreshRolloutButtons();
    } else if (message == WM_COMMAND) {
        Command(*master, page, id);
    } else {
        return 0;
    }
    return 1;
}

}  // namespace kavel
