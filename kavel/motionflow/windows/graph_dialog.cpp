/*
 * Runs the graph window: builds the dialog with its toolbar and view, turns toolbar commands into
 * edits of the flow, and keeps buttons, title and clip places up to date. The record behind
 * GetGraphWindow is shared by all of this; Initialise fills it and Forget empties it. A command
 * reaches the flow only while the record still belongs to the dialog that got the message.
 * Fitting, loading and deleting run inside a FlowEdit, which takes the change back unless it is
 * accepted.
 */
#include "kavel/motionflow/windows/graph_dialog.h"

#include <algorithm>
#include <cmath>
#include <iterator>
#include <utility>
#include <vector>

#include "kavel/files/resources.h"
#include "kavel/motionflow/resources.h"
#include "kavel/motionflow/script_building.h"
#include "kavel/motionflow/shared_flow.h"
#include "kavel/motionflow/transition_commands.h"
#include "kavel/motionflow/windows/graph_gestures.h"
#include "kavel/motionflow/windows/graph_settings.h"
#include "kavel/motionflow/windows/graph_shapes.h"
#include "kavel/motionflow/windows/graph_view.h"
#include "kavel/motionflow/windows/script_page.h"
#include "kavel/plugin/master/master.h"
#include "kavel/plugin/master/rig_selection.h"
#include "kavel/plugin/resource_texts.h"
#include "kavel/plugin/window_helpers.h"
#include "kavel/ui/motion_page.h"
#include "kavel/ui/page_controls.h"
#include "platform/host/base/cstr.h"
#include "platform/host/panels/buttons.h"
#include "platform/host/panels/look.h"
#include "platform/windows/dialog.h"
#include "platform/windows/drawing.h"

namespace kavel {
namespace {

constexpr PageButton kButtons[] = {
    {graph_window::NewClips, BUTTON_CHECK, 0, text::NewClip},
    {graph_window::LoadClips, BUTTON_PUSH, 18, text::LoadClips},
    {graph_window::LinkFrom, BUTTON_CHECK, 12, text::LinkFromSelectedClips},
    {graph_window::LinkTo, BUTTON_CHECK, 28, text::LinkToSelectedClips},
    {graph_window::Connect, BUTTON_PUSH, 20, text::ConnectSelectedClips},
    {graph_window::Delete, BUTTON_PUSH, 6, text::DeleteFromGraph},
    {graph_window::Select, BUTTON_CHECK, 4, text::SelectInGraph, true},
    {graph_window::Move, BUTTON_CHECK, 2, text::MoveClipsInGraph},
    {graph_window::Pan, BUTTON_CHECK, 32, text::Pan},
    {graph_window::Zoom, BUTTON_CHECK, 34, text::Zoom},
    {graph_window::ZoomToRectangle, BUTTON_CHECK, 36, text::ZoomToRectangle},
    {graph_window::Fit, BUTTON_PUSH, 38, text::FitGraph},
    {graph_window::SaveClips, BUTTON_PUSH, 30, text::SaveSelectedClips, true},
    {graph_window::EditClip, BUTTON_CHECK, 10, text::EditClip},
    {graph_window::ScriptsOfSelection, BUTTON_PUSH, 8, text::ScriptsOfSelection},
    {graph_window::RandomStarts, BUTTON_CHECK, 14, text::RandomStarts},
    {graph_window::Chances, BUTTON_CHECK, 16, text::ShowChances},
    {graph_window::OptimiseSelected, BUTTON_PUSH, 24, text::OptimiseSelectedTransitions},
    {graph_window::Costs, BUTTON_CHECK, 22, text::ShowCosts},
    {graph_window::Check, BUTTON_PUSH, 26, text::CheckTransitions}};
struct ModeButton {
    int id, mode;
};
// Command searches this table before its switch. PickClips has no button, so during it ShowMode
// leaves all of these unchecked. Chances and Costs are missing because they change the labels, not
// the mode.
constexpr ModeButton kModes[] = {{graph_window::NewClips, CreateClip},
                                 {graph_window::Select, SelectClips},
                                 {graph_window::Move, MoveClips},
                                 {graph_window::LinkFrom, LinkFromSelected},
                                 {graph_window::RandomStarts, MarkRandomStarts},
                                 {graph_window::LinkTo, LinkToSelected},
                                 {graph_window::Pan, PanGraph},
                                 {graph_window::Zoom, ZoomGraph},
                                 {graph_window::ZoomToRectangle, ZoomToRectangle}};

HIMAGELIST Images() {
    static const HIMAGELIST images = LoadButtonImages(16, 15, 40, strip::Graph, strip::GraphMask);
    return images;
}

// The other modes are passing ones. SetGraphMode does not remember them, so that a right click
// after panning or zooming can lead back to the mode used before.
bool IsOrdinary(int mode) {
    return mode != PickClips && mode != PanGraph && mode != ZoomGraph && mode != ZoomToRectangle;
}

void ShowMode() {
    const HWND dialog = GetGraphWindow().window;
    if (!dialog) return;
    for (const ModeButton& button : kModes)
        ShowToolbarCheck(dialog, graph_window::Toolbar, button.id,
                         button.mode == moflowGraphSettings.editingMode);
    ShowToolbarCheck(dialog, graph_window::Toolbar, graph_window::Chances,
                     moflowGraphSettings.displayMode == ProbabilityLabels);
    ShowToolbarCheck(dialog, graph_window::Toolbar, graph_window::Costs,
                     moflowGraphSettings.displayMode == CostLabels);
}

// Asking for the labels that are shown switches them off: with costs shown, CostLabels gives
// NoLabels, while ProbabilityLabels replaces the costs by the chances.
void SwitchLabels(MoFlow& flow, int labels) {
    int& shown = moflowGraphSettings.displayMode;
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
    MoveWindow(graph.view, 0, kToolbarHeight, area.right, std::max(area.bottom - kToolbarHeight, 0), 1);
    RECT view = {};
    GetClientRect(graph.view, &view);
    const HDC dc = GetDC(graph.view);
    graph.buffer.Resize(dc, std::max(view.right, kLeastWidth), std::max(view.bottom, kLeastHeight));
    ReleaseDC(graph.view, dc);
    graph.buffer.FillBackground(GetColorManager()->Brush(COLOUR_PANEL));
    UpdateMotionFlowGraph();
}

// Where it was; the first time over the upper half of the viewports, not too wide.
void Place(HWND dialog, MoFlow& flow) {
    int(&place)[4] = flow.graphRect;
    if (place[0] < 0) {
        constexpr float kWidest = 1.5f;
        RECT panel = {};
        GetWindowRect(GetCOREInterface()->ViewPanel(), &panel);
        const int height = (panel.bottom - panel.top) / 2;
        // For a panel of 1200 by 600 the height is 300, and the width is held at 450.
        const int width = std::min(panel.right - panel.left, int(kWidest * float(height)));
        const int former[] = {panel.left, panel.top, panel.left + width, panel.top + height};
        std::copy(std::begin(former), std::end(former), place);
    }
    MoveWindow(dialog, place[0], place[1], place[2] - place[0], place[3] - place[1], 0);
}

void StorePlace(HWND dialog, MoFlow& flow) {
    // A maximised or minimised window leaves the stored place alone, so the next opening uses the
    // one from before.
    if (flow.graphZoomed) return;
    RECT area = {};
    GetWindowRect(dialog, &area);
    const int place[] = {area.left, area.top, area.right, area.bottom};
    std::copy(std::begin(place), std::end(place), flow.graphRect);
}

// Puts a box around all clips, widens it and has FitClipsToRect scale the clips' places. Boxes
// keep their size when places are scaled, so the width of the rightmost box and one box height are
// taken off the rectangle and passed as margins instead.
void FitGraphToWindow(MoFlow& flow) {
    constexpr float kMargin = 0.07f;
    if (flow.NumSnippets() == 0) return;
    FlowEdit step(flow);
    const Snippet& first = *flow.GetSnippet(0);
    RECT all = GetClipBox(first);
    int widthAtRight = first.boxWidth;
    for (const auto& clip : flow.Clips()) {
        const RECT box = GetClipBox(*clip);
        // Compares with the former right edge, so it has to come before the union below.
        if (box.right > all.right) widthAtRight = clip->boxWidth;
        all = {std::min(all.left, box.left), std::min(all.top, box.top), std::max(all.right, box.right),
               std::max(all.bottom, box.bottom)};
    }
    // Boxes from 100 to 1100, the rightmost 100 wide, give a dx of 70: the rectangle then goes
    // from 30 to 1070, with 100 kept free at the right of the view.
    const int dx = int(float(all.right - all.left) * kMargin),
              dy = int(float(all.bottom - all.top) * kMargin);
    FitClipsToRect(
        flow, {all.left - dx, all.top - dy, all.right + dx - widthAtRight, all.bottom + dy - kClipBoxHeight},
        widthAtRight, kClipBoxHeight);
    step.Accept(text::FitGraph);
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
    const int former = flow.NumSnippets();
    FlowEdit step(flow);
    flow.AddSnippetsFromFiles();
    // Leaving without Accept lets the destructor of the step cancel it, so that no empty undo step
    // stays when no clip was added.
    if (flow.NumSnippets() == former) return;
    step.Accept(text::LoadFileUndo);
    flow.RefreshDialogs();
}

void Command(MoFlow& flow, int id) {
    for (const ModeButton& button : kModes) {
        if (button.id != id) continue;
        // Marking random starts brings up the chances. SwitchLabels toggles, so without the test
        // it would hide them when they are shown already.
        if (id == graph_window::RandomStarts && moflowGraphSettings.displayMode != ProbabilityLabels)
            SwitchLabels(flow, ProbabilityLabels);
        return SetGraphMode(flow, button.mode, true);
    }
    switch (id) {
        case graph_window::LoadClips: return LoadNewClips(flow);
        case graph_window::Connect: return CreateTransitionsBetweenSelected(flow);
        case graph_window::Delete: return flow.DeleteGraphSelection();
        case graph_window::Fit: return FitGraphToWindow(flow);
        case graph_window::SaveClips: return flow.SaveSelectedClipsToFolder();
        case graph_window::EditClip:
            flow.editing ? flow.EndGraphClipEdit(true, false) : flow.BeginGraphClipEdit(nullptr);
            return flow.UpdateGraphButtons();
        case graph_window::ScriptsOfSelection: return ReportScripts(flow);
        case graph_window::Chances: return SwitchLabels(flow, ProbabilityLabels);
        case graph_window::Costs: return SwitchLabels(flow, CostLabels);
        case graph_window::OptimiseSelected: return OptimizeSelectedTransitions(flow);
        case graph_window::Check: return CheckTransitions(flow);
        default: return;
    }
}

// Everything but the window itself, which may close later.
void Forget(HWND dialog) {
    GraphWindow& graph = GetGraphWindow();
    // After a posted close this runs a second time, from WM_DESTROY. The record is empty by then,
    // or belongs to a newer dialog, and must not be touched.
    if (!dialog || graph.window != dialog) return;
    MoFlow* flow = graph.flow.Get();
    if (flow) StorePlace(dialog, *flow);
    graph.window = graph.view = nullptr;
    // An open gesture holds an undo step that no release of the button could finish any more; this
    // cancels it.
    DropGraphGesture();
    graph.buffer.Release();
    graph.showsLinkLines = false;
    if (flow && IsDefiningScript()) EndScriptDefinition(*flow, true);
    // Otherwise the first click after the next opening would make a clip.
    if (moflowGraphSettings.editingMode == CreateClip) moflowGraphSettings.editingMode = SelectClips;
    if (!flow) return;
    // Comes before the flow is cleared: UpdateDeleteKeyState answers NoChange for a flow that the
    // window does not show, and the Delete key could not be given up.
    UpdateMoFlowDeleteUser(*flow->master);
    graph.flow = {};
    flow->UpdateRolloutButtons();
    flow->RefreshRolloutButtons();
}

// The window and the flow go into the record first, because SetGraphMode, UpdateGraphButtons and
// SetGraphTitle read them from there. The view has to exist before Layout moves it and sizes the
// buffer after it.
void Initialise(HWND dialog, MoFlow& flow) {
    GraphWindow& graph = GetGraphWindow();
    graph.window = dialog;
    graph.flow = FlowReference(flow);
    SetDlgFont(dialog);
    FillPageToolbar(GetDlgItem(dialog, graph_window::Toolbar), Images(), kButtons, {16, 16, 24, 23, 20});
    HighlightToolbarButton(dialog, graph_window::Toolbar, graph_window::EditClip, RGB(240, 240, 128));
    graph.view = CreateDialogParam(resourceLibrary, graph_view::Dialog, dialog, GraphViewProc, 0);
    SetGraphMode(flow, moflowGraphSettings.editingMode, false);
    flow.MarkActiveTransitions(0);
    Place(dialog, flow);
    Layout(dialog);
    flow.UpdateGraphButtons();
    SetGraphTitle();
    GetCOREInterface()->AddDialogWindow(dialog);
}

LRESULT GraphDialogProc(HWND dialog, unsigned message, WPARAM wParam, LPARAM lParam) {
    if (message == WM_INITDIALOG) {
        // The plain pointer serves during creation only; later messages get the flow from the weak
        // reference, as the rig may go.
        Initialise(dialog, *reinterpret_cast<MoFlow*>(lParam));
        return 0;
    }
    if (message == WM_CLOSE || (message == WM_SYSCOMMAND && wParam == SC_CLOSE)) return DestroyWindow(dialog);
    if (message == WM_DESTROY) {
        GetCOREInterface()->RemoveDialogWindow(dialog);
        Forget(dialog);
        return 0;
    }
    // A dialog whose close was posted may still get messages. It no longer matches the record, so
    // they have no effect.
    MoFlow* flow = GetGraphWindow().window == dialog ? GetGraphWindow().flow.Get() : nullptr;
    if (!flow) return 0;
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
    // Not posted, so that the record is free before Initialise fills it for the new dialog.
    CloseGraphDialog(false);
    const HWND page = GetFlowPage(flow);
    CreateDialogParam(resourceLibrary, graph_window::Dialog, page ? page : GetCOREInterface()->MainWindow(),
                      GraphDialogProc, reinterpret_cast<LPARAM>(&flow));
    flow.UpdateRolloutButtons();
    UpdateMoFlowDeleteUser(*flow.master);
}

void CloseGraphDialog(bool post) {
    const HWND dialog = GetGraphWindow().window;
    if (!dialog) return;
    // The window lives on until the posted close arrives. Forgetting it now lets another graph be
    // opened in the meantime.
    if (post) Forget(dialog);
    CloseDialog(dialog, post);
}

void SetGraphMode(MoFlow& flow, int mode, bool endPickFirst) {
    // Ended before the new mode is set, so that whatever mode this leaves behind is overwritten.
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
        flow->sharedFlow
            ? LoadResourceCStr(text::TitleOfSharedFlow).Data() + flow->sharedFlow->GetName()
            : std::string(LoadResourceCStr(text::TitleOfFlow).Data()) + flow->master->GetRootName();
    SetWindowText(dialog, title.c_str());
}

void MoFlow::UpdateGraphTitleAfterRename() {
    const HWND dialog = GetGraphWindow().window;
    if (!dialog || GetGraphWindow().flow.Get() != this || sharedFlow) return;
    SetWindowText(dialog, LoadResourceText(text::TitleOfRenamedFlow, master->GetRootName()).c_str());
}

void ScaleGraph(MoFlow& flow, const std::function<POINT(const Snippet&)>& placeOf, float scale, float x,
                float y) {
    constexpr float kFarthest = 1e6f;
    // New places are collected first and set after the loop, so a return from within it leaves no
    // clip moved.
    std::vector<POINT> places;
    for (const auto& clip : flow.Clips()) {
        const POINT place = placeOf(*clip);
        const float newX = float(place.x) * scale + x, newY = float(place.y) * scale + y;
        // The negated form refuses a NaN too, for which both comparisons are false. What passes
        // can be converted to int without overflow.
        if (!(std::abs(newX) < kFarthest && std::abs(newY) < kFarthest)) return;
        places.push_back({int(newX), int(newY)});
    }
    for (std::size_t i = 0; i < places.size(); ++i) flow.GetSnippet(int(i))->SetPos(places[i].x, places[i].y);
}

void FitClipsToRect(MoFlow& flow, const RECT& area, int marginX, int marginY) {
    const HWND view = GetGraphWindow().view;
    const float width = float(area.right - area.left), height = float(area.bottom - area.top);
    // With neither width nor height, as for a single place, there is no scale to be had and the
    // division would be by zero.
    if (!view || (width <= 0 && height <= 0)) return;
    RECT client = {};
    GetClientRect(view, &client);
    const float roomX = float(client.right - marginX), roomY = float(client.bottom - marginY);
    // A row or a column of clips has one extent only.
    const float scale = width <= 0    ? roomY / height
                        : height <= 0 ? roomX / width
                                      : std::min(roomX / width, roomY / height);
    const auto placeInArea = [&area](const Snippet& clip) {
        return POINT{clip.posX - area.left, clip.posY - area.top};
    };
    // Centres the rectangle in the room beside the margins. For room of 800 by 600 and an area of
    // 400 by 200 the scale is min(2, 3) = 2; x is 400 - 400 = 0 and y is 300 - 200 = 100, which
    // leaves 100 pixels above and below.
    ScaleGraph(flow, placeInArea, scale, roomX / 2 - width / 2 * scale, roomY / 2 - height / 2 * scale);
}

void MoFlow::UpdateGraphButtons() {
    const HWND dialog = GetGraphWindow().window;
    if (dialog && GetGraphWindow().flow.Get() == this) {
        const int clips = NumSelSnippets();
        const bool hasTransition = HasSelectedTransition(*this), hasAny = clips > 0 || hasTransition;
        bool isLoaded = false;
        // Becomes true only with exactly one clip selected, and that one loaded with a motion.
        for (const auto& clip : Clips())
            if (clips == 1 && IsSnippetSelected(clip.get())) isLoaded = clip->loaded && clip->motion;
        const auto enable = [dialog](int button, bool on) {
            EnableToolbarButton(dialog, graph_window::Toolbar, button, on);
        };
        enable(graph_window::Delete, !editing && hasAny);
        enable(graph_window::SaveClips, !editing && clips > 0);
        enable(graph_window::OptimiseSelected, !editing && hasTransition);
        enable(graph_window::ScriptsOfSelection, hasAny);
        enable(graph_window::Connect, clips > 0);
        // During an edit the button serves to end it, which is possible here only while graphEdit
        // is set.
        enable(graph_window::EditClip, editing ? graphEdit != 0 : isLoaded);
        ShowToolbarCheck(dialog, graph_window::Toolbar, graph_window::EditClip, editing != 0);
    }
    if (master) UpdateMoFlowDeleteUser(*master);
}

// Tells what changed since the last call; hasDeleteKey keeps the former answer. With the window
// open and no edit running, selecting a clip gives Take once, further calls give NoChange, and
// clearing the selection gives GiveUp.
int MoFlow::UpdateDeleteKeyState() {
    enum { NoChange, Take, GiveUp };
    GraphWindow& graph = GetGraphWindow();
    if (graph.flow.Get() != this) return NoChange;
    const bool wants = graph.window && !editing && (NumSelSnippets() > 0 || HasSelectedTransition(*this));
    if (std::exchange(graph.hasDeleteKey, wants) == wants) return NoChange;
    return wants ? Take : GiveUp;
}

void MoFlow::DeleteGraphSelection() {
    if (IsDefiningScript()) EndScriptDefinition(*this, true);
    if (sharedFlow) return sharedFlow->DeleteGraphSelection();
    if (editing) return;
    const std::vector<bool> marked = CountScriptsUsingSelection();
    if (!ConfirmScriptsUsingSelection(marked, 1)) return;
    // Opened after the question, so that a refusal leaves nothing to take back.
    FlowEdit step(*this, true);
    DeleteAffectedScripts(marked, 1);
    DeleteSelectedSnippets();
    for (const auto& clip : Clips()) clip->DeleteSelectedTransitions(this);
    MarkActiveTransitions(0);
    ShowChangedScript(*this);
    // Comes after the script is shown again, so that what this changes belongs to the same undo
    // step.
    step.Accept(text::Delete);
    RefreshDialogs();
}

}  // namespace kavel
