/*
 * Runs the window that shows a flow's clips and transitions as a graph, with a toolbar above the
 * drawing view. One GraphWindow record holds the window, its view, buffer and flow; it is filled
 * when the dialog initialises and emptied by Forget, so opening another graph first closes the
 * former. Toolbar commands either change the mode or labels in moflowGraphSettings, or run an edit
 * of the flow as one undo step. Check marks and enabled buttons are set afterwards from the
 * settings and the flow, not by the click itself.
 */
#include "kavel/motionflow/graph_dialog.h"

#include <algorithm>
#include <iterator>
#include <utility>

#include "kavel/figure/page_controls.h"
#include "kavel/motionflow/clip_dialog.h"
#include "kavel/motionflow/graph_gestures.h"
#include "kavel/motionflow/graph_settings.h"
#include "kavel/motionflow/graph_shapes.h"
#include "kavel/motionflow/graph_view.h"
#include "kavel/motionflow/script_building.h"
#include "kavel/motionflow/script_page.h"
#include "kavel/motionflow/shared_flow.h"
#include "kavel/motionflow/transition_commands.h"
#include "kavel/motionflow/transition_editor.h"
#include "kavel/plugin/master/master.h"
#include "kavel/plugin/master/rig_selection.h"
#include "kavel/plugin/resource_texts.h"
#include "kavel/ui/mode_steps.h"
#include "kavel/ui/motion_page.h"
#include "platform/host/base/cstr.h"
#include "platform/host/panels/buttons.h"
#include "platform/host/panels/look.h"
#include "platform/windows/dialog.h"
#include "platform/windows/drawing.h"

namespace kavel {
namespace {

constexpr int kTemplate = 226, kViewTemplate = 229, kToolbar = 1190;
// Numbers of texts. One of them equals kViewTemplate, which does no harm, as Windows keeps strings
// and dialog templates apart by type.
constexpr int kDeleteUndo = 229, kTitleOfRig = 346, kTitleOfShared = 460, kFitUndo = 421,
              kRenamedTitle = 40312;
enum Button {
    NewClips = 2063,
    LoadClips = 2136,
    LinkFrom = 2066,
    LinkTo = 2150,
    Connect = 2137,
    Delete = 2064,
    Select = 2072,
    Move = 2065,
    Pan = 2183,
    Zoom = 2159,
    ZoomRectangle = 2182,
    Fit = 2162,
    SaveClips = 2151,
    EditClipInPlace = 2094,
    ScriptsOfSelection = 2082,
    RandomStarts = 2134,
    Probabilities = 2135,
    OptimizeSelected = 2140,
    Costs = 2139,
    Check = 2143
};
// The rows with BUTTON_CHECK are those whose marks ShowMode and UpdateGraphButtons set. A new one
// needs its state shown in one of the two, or its mark won't follow the settings.
constexpr PageButton kButtons[] = {{NewClips, BUTTON_CHECK, 0, 264},
                                   {LoadClips, BUTTON_PUSH, 18, 442},
                                   {LinkFrom, BUTTON_CHECK, 12, 240},
                                   {LinkTo, BUTTON_CHECK, 28, 306},
                                   {Connect, BUTTON_PUSH, 20, 443},
                                   {Delete, BUTTON_PUSH, 6, 267},
                                   {Select, BUTTON_CHECK, 4, 266, true},
                                   {Move, BUTTON_CHECK, 2, 265},
                                   {Pan, BUTTON_CHECK, 32, 40224},
                                   {Zoom, BUTTON_CHECK, 34, 40225},
                                   {ZoomRectangle, BUTTON_CHECK, 36, 40227},
                                   {Fit, BUTTON_PUSH, 38, 421},
                                   {SaveClips, BUTTON_PUSH, 30, 40145, true},
                                   {EditClipInPlace, BUTTON_CHECK, 10, 257},
                                   {ScriptsOfSelection, BUTTON_PUSH, 8, 268},
                                   {RandomStarts, BUTTON_CHECK, 14, 438},
                                   {Probabilities, BUTTON_CHECK, 16, 439},
                                   {OptimizeSelected, BUTTON_PUSH, 24, 450},
                                   {Costs, BUTTON_CHECK, 22, 449},
                                   {Check, BUTTON_PUSH, 26, 40049}};
struct ModeButton {
    int id, mode;
};
// Both ShowMode and Command go by this table. PickClips is missing, so no mode button is marked
// while a script is defined.
constexpr ModeButton kModes[] = {{NewClips, CreateClip},
                                 {Select, SelectClips},
                                 {Move, MoveClips},
                                 {LinkFrom, LinkFromSelected},
                                 {RandomStarts, MarkRandomStarts},
                                 {LinkTo, LinkToSelected},
                                 {Pan, PanGraph},
                                 {Zoom, ZoomGraph},
                                 {ZoomRectangle, ZoomToRectangle}};

HIMAGELIST Images() {
    static const HIMAGELIST images = LoadButtonImages(16, 15, 40, 227, 228);
    return images;
}

// Picking clips and moving the view are passing modes; SetGraphMode doesn't remember them as the
// last ordinary one.
bool IsOrdinary(int mode) {
    return mode != PickClips && mode != PanGraph && mode != ZoomGraph && mode != ZoomToRectangle;
}

void ShowMode() {
    const HWND dialog = GetGraphWindow().window;
    if (!dialog) return;
    for (const ModeButton& button : kModes)
        ShowToolbarCheck(dialog, kToolbar, button.id, button.mode == moflowGraphSettings.editingMode);
    ShowToolbarCheck(dialog, kToolbar, Probabilities, moflowGraphSettings.displayMode == ProbabilityLabels);
    ShowToolbarCheck(dialog, kToolbar, Costs, moflowGraphSettings.displayMode == CostLabels);
}

void SwitchLabels(MoFlow& flow, int labels) {
    int& shown = moflowGraphSettings.displayMode;
    // A second press of the same button turns its labels off: with CostLabels shown, Costs gives
    // NoLabels and Probabilities gives ProbabilityLabels. The two never show together.
    shown = shown == labels ? int(NoLabels) : labels;
    ShowMode();
    flow.UpdateGraph();
}

// The view lies below the toolbar; the buffer never gets smaller than the least useful graph.
void Layout(HWND dialog) {
    constexpr int kToolbarHeight = 40, kLeastWidth = 382, kLeastHeight = 516;
    GraphWindow& graph = GetGraphWindow();
    RECT area = {};
    GetClientRect(dialog, &area);
    // A dialog lower than the toolbar would give a negative height: 30 pixels less 40 become 0
    // instead of -10.
    MoveWindow(graph.view, 0, kToolbarHeight, area.right, std::max(area.bottom - kToolbarHeight, 0), 1);
    RECT view = {};
    GetClientRect(graph.view, &view);
    const HDC dc = GetDC(graph.view);
    // The view is measured after the move. A view of 300 by 600 gets a buffer of 382 by 600, so
    // drawing goes on beyond its right edge.
    graph.buffer.Resize(dc, std::max(view.right, kLeastWidth), std::max(view.bottom, kLeastHeight));
    ReleaseDC(graph.view, dc);
    graph.buffer.FillBackground(GetColorManager()->Brush(COLOUR_PANEL));
    UpdateMotionFlowGraph();
}

// Where it was; the first time over the upper half of the viewports, not too wide.
void Place(HWND dialog, MoFlow& flow) {
    // A reference to the flow's own array, so the place worked out below is also stored there. A
    // negative left edge counts as no place yet.
    int(&place)[4] = flow.graphRect;
    if (place[0] < 0) {
        constexpr float kWidest = 1.5f;
        RECT panel = {};
        GetWindowRect(GetCOREInterface()->ViewPanel(), &panel);
        const int height = (panel.bottom - panel.top) / 2;
        // A panel of 1600 by 900 gives a height of 450 and a width of 675 rather than 1600.
        const int width = std::min(panel.right - panel.left, int(kWidest * float(height)));
        const int former[] = {panel.left, panel.top, panel.left + width, panel.top + height};
        std::copy(std::begin(former), std::end(former), place);
    }
    MoveWindow(dialog, place[0], place[1], place[2] - place[0], place[3] - place[1], 0);
}

void StorePlace(HWND dialog, MoFlow& flow) {
    // A maximised or minimised window keeps the place it had before, which is the one to open at
    // next time.
    if (flow.graphZoomed) return;
    RECT area = {};
    GetWindowRect(dialog, &area);
    const int place[] = {area.left, area.top, area.right, area.bottom};
    std::copy(std::begin(place), std::end(place), flow.graphRect);
}

void FitGraphToWindow(MoFlow& flow) {
    constexpr float kMargin = 0.07f;
    if (flow.NumSnippets() == 0) return;
    FlowEdit step(flow);
    const Snippet& first = *flow.GetSnippet(0);
    RECT all = GetClipBox(first);
    int widthAtRight = first.boxWidth;
    for (const auto& clip : flow.Clips()) {
        const RECT box = GetClipBox(*clip);
        // Has to come before all is widened, or no box would lie beyond it. The width is needed
        // because FitClipsToRect places left upper corners, not whole boxes.
        if (box.right > all.right) widthAtRight = clip->boxWidth;
        all = {std::min(all.left, box.left), std::min(all.top, box.top), std::max(all.right, box.right),
               std::max(all.bottom, box.bottom)};
    }
    const int dx = int(float(all.right - all.left) * kMargin),
              dy = int(float(all.bottom - all.top) * kMargin);
    // The area is that of the corners, hence less one box at the right and at the bottom. Boxes
    // from 0 to 380, the rightmost 80 wide, have a margin of 26 and give corners from -26 to 326.
    FitClipsToRect(
        flow, {all.left - dx, all.top - dy, all.right + dx - widthAtRight, all.bottom + dy - kClipBoxHeight},
        widthAtRight, kClipBoxHeight);
    step.Accept(kFitUndo);
    flow.UpdateGraph();
}

bool HasSelectedTransition(MoFlow& flow) {
    for (const auto& clip : flow.Clips())
        for (const auto& transition : clip->transitions)
            if (transition->selected) return true;
    return false;
}

void ReportScripts(MoFlow& flow) {
    if (flow.sharedFlow) return flow.sharedFlow->ReportScriptsUsingSelection();
    flow.ConfirmScriptsUsingSelection(flow.CountScriptsUsingSelection(), 0);
}

void LoadNewClips(MoFlow& flow) {
    constexpr int kLoadUndo = 97;
    const int former = flow.NumSnippets();
    FlowEdit step(flow);
    flow.AddSnippetsFromFiles();
    // If the number is the same, nothing was loaded, and the step is cancelled by its destructor
    // when the function returns.
    if (flow.NumSnippets() == former) return;
    step.Accept(kLoadUndo);
    flow.RefreshDialogs();
}

void Command(MoFlow& flow, int id) {
    for (const ModeButton& button : kModes) {
        if (button.id != id) continue;
        // Random starts are marked with the probabilities in sight. The test keeps SwitchLabels
        // from turning them off when they are already shown.
        if (id == RandomStarts && moflowGraphSettings.displayMode != ProbabilityLabels)
            SwitchLabels(flow, ProbabilityLabels);
        return SetGraphMode(flow, button.mode, true);
    }
    switch (id) {
        case LoadClips:
            return LoadNewClips(flow);
        case Connect:
            return CreateTransitionsBetweenSelected(flow);
        case Delete:
            return flow.DeleteGraphSelection();
        case Fit:
            return FitGraphToWindow(flow);
        case SaveClips:
            return flow.SaveSelectedClipsToFolder();
        case EditClipInPlace:
            flow.editing ? flow.EndGraphClipEdit(true, false) : flow.BeginGraphClipEdit(nullptr);
            // The click alone doesn't prove that an edit began or ended, so the mark is set again
            // from the flow's state.
            return flow.UpdateGraphButtons();
        case ScriptsOfSelection:
            return ReportScripts(flow);
        case Probabilities:
            return SwitchLabels(flow, ProbabilityLabels);
        case Costs:
            return SwitchLabels(flow, CostLabels);
        case OptimizeSelected:
            return OptimizeSelectedTransitions(flow);
        case Check:
            return CheckTransitions(flow);
        default:
            return;
    }
}

// Everything but the window itself, which may close later.
void Forget(HWND dialog) {
    GraphWindow& graph = GetGraphWindow();
    // A posted close calls this twice, at once and again on WM_DESTROY. By then the record is
    // empty or belongs to a newer window, which must not be touched.
    if (!dialog || graph.window != dialog) return;
    MoFlow* flow = graph.flow.Get();
    if (flow) StorePlace(dialog, *flow);
    // Cleared early, so that what is called below finds no open graph and doesn't draw into or
    // mark a window that is going.
    graph.window = graph.view = nullptr;
    DropGraphGesture();
    graph.buffer.Release();
    graph.showsLinkLines = false;
    if (flow && IsDefiningScript()) EndScriptDefinition(*flow, true);
    // The mode outlives the window and is taken up by the next one, which thus doesn't open ready
    // to create clips.
    if (moflowGraphSettings.editingMode == CreateClip) moflowGraphSettings.editingMode = SelectClips;
    if (!flow) return;
    // Has to come before graph.flow is emptied: UpdateDeleteKeyState answers NoChange to a flow
    // that isn't the graph's, and the key would not be given up.
    UpdateMoFlowDeleteUser(*flow->master);
    graph.flow = {};
    flow->UpdateRolloutButtons();
    flow->RefreshRolloutButtons();
}

void Initialise(HWND dialog, MoFlow& flow) {
    GraphWindow& graph = GetGraphWindow();
    // Window and flow are recorded first, since SetGraphMode, Layout and SetGraphTitle reach them
    // through the record.
    graph.window = dialog;
    graph.flow = FlowReference(flow);
    SetDlgFont(dialog);
    FillPageToolbar(GetDlgItem(dialog, kToolbar), Images(), kButtons, {16, 16, 24, 23, 20});
    HighlightToolbarButton(dialog, kToolbar, EditClipInPlace, RGB(240, 240, 128));
    graph.view = CreateDialogParam(resourceLibrary, kViewTemplate, dialog, GraphViewProc, 0);
    SetGraphMode(flow, moflowGraphSettings.editingMode, false);
    flow.MarkActiveTransitions(0);
    Place(dialog, flow);
    // Called even though Place may already have caused a WM_SIZE: Windows sends none if the size
    // stays the same, and the view would remain unplaced.
    Layout(dialog);
    flow.UpdateGraphButtons();
    SetGraphTitle();
    GetCOREInterface()->AddDialogWindow(dialog);
}

LRESULT GraphDialogProc(HWND dialog, unsigned message, WPARAM wParam, LPARAM lParam) {
    if (message == WM_INITDIALOG) {
        Initialise(dialog, *reinterpret_cast<MoFlow*>(lParam));
        return 0;
    }
    if (message == WM_CLOSE || (message == WM_SYSCOMMAND && wParam == SC_CLOSE)) return DestroyWindow(dialog);
    // Handled before the flow is looked up, because after a posted close the record no longer
    // names this window, which still has to be taken off the host's list.
    if (message == WM_DESTROY) {
        GetCOREInterface()->RemoveDialogWindow(dialog);
        Forget(dialog);
        return 0;
    }
    MoFlow* flow = GetGraphWindow().window == dialog ? GetGraphWindow().flow.Get() : nullptr;
    if (!flow) return 0;
    // Sizes that arrive before the view is created are passed over; Initialise lays the window out
    // itself.
    if (message == WM_SIZE && GetGraphWindow().view) {
        flow->graphZoomed = wParam != SIZE_RESTORED;
        Layout(dialog);
    }
    if (message == WM_COMMAND) Command(*flow, LOWORD(wParam));
    return 0;
}

}  // namespace

GraphWindow& GetGraphWindow() {
    static GraphWindow graph;
    return graph;
}

void OpenGraphDialog(MoFlow& flow) {
    // Closes at once, not by a posted message, so that Forget has stored the old place and emptied
    // the record before the new dialog fills it.
    CloseGraphDialog(false);
    const HWND page = GetFlowPage(flow);
    CreateDialogParam(resourceLibrary, kTemplate, page ? page : GetCOREInterface()->MainWindow(),
                      GraphDialogProc, reinterpret_cast<LPARAM>(&flow));
    flow.UpdateRolloutButtons();
    UpdateMoFlowDeleteUser(*flow.master);
}

void CloseGraphDialog(bool post) {
    const HWND dialog = GetGraphWindow().window;
    if (!dialog) return;
    if (!post) {
        DestroyWindow(dialog);
        return;
    }
    // The record is free at once, while the window stays until it handles WM_CLOSE. In between,
    // GraphDialogProc ignores its commands, as it is no longer the recorded window.
    Forget(dialog);
    PostMessage(dialog, WM_CLOSE, 0, 0);
}

void SetGraphMode(MoFlow& flow, int mode, bool endPickFirst) {
    // Comes before the mode is set, so that the wanted mode stands whatever ending the definition
    // does to it. Callers that pass false leave a running definition alone.
    if (endPickFirst && IsDefiningScript()) EndScriptDefinition(flow, false);
    moflowGraphSettings.editingMode = mode;
    if (GetGraphWindow().window && IsOrdinary(mode)) moflowGraphSettings.lastOrdinaryMode = mode;
    ShowMode();
    flow.RefreshRolloutButtons();
}

void SetGraphTitle() {
    const HWND dialog = GetGraphWindow().window;
    MoFlow* flow = dialog ? GetGraphWindow().flow.Get() : nullptr;
    if (!flow) return;
    const std::string title =
        flow->sharedFlow ? LoadResourceCStr(kTitleOfShared).Data() + flow->sharedFlow->GetName()
                         : std::string(LoadResourceCStr(kTitleOfRig).Data()) + flow->master->GetRootName();
    SetWindowText(dialog, title.c_str());
}

void MoFlow::UpdateGraphTitleAfterRename() {
    const HWND dialog = GetGraphWindow().window;
    if (!dialog || GetGraphWindow().flow.Get() != this) return;
    SetWindowText(dialog, LoadResourceText(kRenamedTitle, master->GetRootName()).c_str());
}

void FitClipsToRect(MoFlow& flow, const RECT& area, int marginX, int marginY) {
    const HWND view = GetGraphWindow().view;
    const float width = float(area.right - area.left), height = float(area.bottom - area.top);
    // A single point has no extent to scale by; leaving here keeps both divisions below from
    // dividing by zero.
    if (!view || (width <= 0 && height <= 0)) return;
    RECT client = {};
    GetClientRect(view, &client);
    // The margins are the size of a box, so that one whose corner lands at the far edge of the
    // room still fits into the view.
    const float roomX = float(client.right - marginX), roomY = float(client.bottom - marginY);
    // A row or a column of clips has one extent only.
    const float scale = width <= 0    ? roomY / height
                        : height <= 0 ? roomX / width
                                      : std::min(roomX / width, roomY / height);
    // The middle of the area goes to the middle of the room. With 400 by 200 in a room of 800 by
    // 600 the scale is 2: x of 0 and 400 become 0 and 800, y of 0 and 200 become 100 and 500. In a
    // column all x become half the room.
    for (const auto& clip : flow.Clips())
        clip->SetPos(int(float(clip->posX - area.left) * scale + roomX / 2 - width / 2 * scale),
                     int(float(clip->posY - area.top) * scale + roomY / 2 - height / 2 * scale));
}

void MoFlow::UpdateGraphButtons() {
    const HWND dialog = GetGraphWindow().window;
    if (dialog && GetGraphWindow().flow.Get() == this) {
        const int clips = NumSelSnippets();
        const bool hasTransition = HasSelectedTransition(*this), hasAny = clips > 0 || hasTransition;
        bool isLoaded = false;
        // Stays false unless exactly one clip is selected, since the edit in place works on one
        // clip and needs its motion.
        for (const auto& clip : Clips())
            if (clips == 1 && IsSnippetSelected(clip.get())) isLoaded = clip->loaded && clip->motion;
        const auto enable = [dialog](int button, bool on) {
            EnableToolbarButton(dialog, kToolbar, button, on);
        };
        enable(Delete, !editing && hasAny);
        enable(SaveClips, !editing && clips > 0);
        enable(OptimizeSelected, !editing && hasTransition);
        enable(ScriptsOfSelection, hasAny);
        enable(Connect, clips > 0);
        // During an edit the button serves to end it, but only one that was begun in the graph; an
        // edit begun from a script leaves it disabled.
        enable(EditClipInPlace, editing ? graphEdit != 0 : isLoaded);
        ShowToolbarCheck(dialog, kToolbar, EditClipInPlace, editing != 0);
    }
    // Outside the condition, so it also runs when the graph is closed or shows another flow.
    if (master) UpdateMoFlowDeleteUser(*master);
}

int MoFlow::UpdateDeleteKeyState() {
    enum { NoChange, Take, GiveUp };
    GraphWindow& graph = GetGraphWindow();
    if (graph.flow.Get() != this) return NoChange;
    const bool wants = graph.window && !editing && (NumSelSnippets() > 0 || HasSelectedTransition(*this));
    // Stores the new wish and compares it with the former, so a change is reported once and the
    // caller must act on it. Selecting a first clip gives Take, a second NoChange, and clearing
    // the selection GiveUp.
    if (std::exchange(graph.hasDeleteKey, wants) == wants) return NoChange;
    return wants ? Take : GiveUp;
}

void MoFlow::DeleteGraphSelection() {
    if (IsDefiningScript()) EndScriptDefinition(*this, true);
    if (sharedFlow) return sharedFlow->DeleteGraphSelection();
    if (editing) return;
    // Found while the selection still exists. The question comes before the step is opened, so a
    // refusal leaves nothing to take back.
    const std::vector<bool> marked = CountScriptsUsingSelection();
    if (!ConfirmScriptsUsingSelection(marked, 1)) return;
    // With true the motions are copied too, as the clips about to be deleted need them when undo
    // brings them back.
    FlowEdit step(*this, true);
    // Scripts go before the clips that their items refer to. Selected transitions are then removed
    // from the clips that remain.
    DeleteAffectedScripts(marked, 1);
    DeleteSelectedSnippets();
    for (const auto& clip : Clips()) clip->DeleteSelectedTransitions(this);
    MarkActiveTransitions(0);
    ShowChangedScript(*this);
    step.Accept(kDeleteUndo);
    RefreshDialogs();
}

}  // namespace kavel
