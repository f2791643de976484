/*
 * Turns the mouse messages of the graph view into edits of a flow, where a left press and all that
 * follows up to the release make one undo step. OnGraphMouse has BeginGesture open the step, the
 * editing mode decides what press, move and release do, and FinishGesture accepts it; with
 * PickClips that happens at the press already. A right press meanwhile, or the closing of the
 * window, cancels the step through DropGraphGesture. The gesture record carries the points and the
 * kind of drag from one message to the next.
 */
#include "kavel/motionflow/windows/graph_gestures.h"

#include <cstdlib>
#include <utility>

#include "kavel/keytools/resources.h"
#include "kavel/motionflow/resources.h"
#include "kavel/motionflow/script_building.h"
#include "kavel/motionflow/shared_flow.h"
#include "kavel/motionflow/windows/clip_dialog.h"
#include "kavel/motionflow/windows/graph_dialog.h"
#include "kavel/motionflow/windows/graph_settings.h"
#include "kavel/motionflow/windows/graph_shapes.h"
#include "kavel/motionflow/windows/graph_view.h"
#include "kavel/motionflow/windows/script_page.h"
#include "kavel/motionflow/windows/transition_editor.h"
#include "kavel/plugin/master/master.h"
#include "kavel/plugin/resource_texts.h"
#include "kavel/ui/areas.h"
#include "platform/windows/drawing.h"
#include "platform/windows/window.h"

namespace kavel {
namespace {

// Alt removes from the selection, Ctrl adds to it. Mouse messages have no flag for Alt, so its
// state is asked for separately.
struct Keys {
    explicit Keys(WPARAM held)
        : shift((held & MK_SHIFT) != 0),
          removes(GetKeyState(VK_MENU) < 0),
          adds((held & MK_CONTROL) != 0),
          button((held & MK_LBUTTON) != 0) {}
    bool KeepsOthers() const { return removes || adds; }
    bool shift, removes, adds, button;
};

int Mode() {
    return moflowGraphSettings.editingMode;
}

bool IsLinking() {
    return Mode() == LinkFromSelected || Mode() == LinkToSelected;
}

void ShowHostCursor(int number) {
    SetCursor(GetCOREInterface()->HostCursor(number));
}

void ShowOwnCursor(int id) {
    SetCursor(LoadCursor(resourceLibrary, id));
}

void ShowArrow() {
    SetCursor(LoadCursor(nullptr, IDC_ARROW));
}

void Refresh(MoFlow& flow) {
    flow.UpdateGraphButtons();
    flow.UpdateGraph();
}

void ClearSelection(MoFlow& flow) {
    flow.SelectOnly(nullptr);
    flow.Clips().ClearSelectedTransitions();
}

void SelectClip(MoFlow& flow, Snippet& clip, bool on) {
    // Clips may have been added since the set was last sized, and a new one would have no bit in
    // it.
    flow.selectedClips.Resize(flow.NumSnippets(), true);
    const int place = flow.GetSnippetIndex(&clip);
    on ? flow.selectedClips.Set(place) : flow.selectedClips.Clear(place);
}

// The frame, drawn by inverting: twice is as if never.

void BeginFrame() {
    GraphGesture& gesture = GetGraphWindow().gesture;
    gesture.drag = GraphGesture::Frame;
    gesture.frameCorner = gesture.press;
}

// The first pass goes over the frame drawn last and so wipes it out, the second draws the new one.
// The corner reached is then stored, as the next call needs it for wiping.
void DrawFrame() {
    GraphWindow& graph = GetGraphWindow();
    GraphGesture& gesture = graph.gesture;
    const HDC dc = GetDC(graph.view);
    const HPEN dots = CreatePen(PS_DOT, 1, RGB(255, 255, 255));
    const HGDIOBJ pen = SelectObject(dc, dots), brush = SelectObject(dc, GetStockObject(NULL_BRUSH));
    const int mix = SetROP2(dc, R2_XORPEN);
    SetBkMode(dc, TRANSPARENT);
    for (POINT corner : {gesture.frameCorner, gesture.now}) {
        const RECT frame = AreaBetween(gesture.press, corner);
        // Right after BeginFrame the former corner is the press itself, and there is nothing to
        // wipe out. Rectangle leaves out its right and bottom edges, hence the added pixel.
        if (frame.right > frame.left || frame.bottom > frame.top)
            Rectangle(dc, frame.left, frame.top, frame.right + 1, frame.bottom + 1);
    }
    gesture.frameCorner = gesture.now;
    SetROP2(dc, mix);
    SelectObject(dc, pen);
    SelectObject(dc, brush);
    DeleteObject(dots);
    ReleaseDC(graph.view, dc);
}

// Lines from the selected clips to the mouse. The graph below them is drawn once.

void DrawLinkLines(MoFlow& flow) {
    GraphWindow& graph = GetGraphWindow();
    // The lines go on black into the spare surface while the graph stays as it is in the work
    // surface, so a move of the mouse draws no clip again.
    const HDC dc = graph.buffer.Spare();
    if (!dc) return;
    const RECT all = {0, 0, graph.buffer.Width(), graph.buffer.Height()};
    FillRect(dc, &all, HBRUSH(GetStockObject(BLACK_BRUSH)));
    const HPEN dots = CreatePen(PS_DOT, 1, RGB(255, 255, 0));
    const HGDIOBJ former = SelectObject(dc, dots);
    SetBkMode(dc, TRANSPARENT);
    for (const auto& clip : flow.Clips()) {
        if (!flow.IsSnippetSelected(clip.get())) continue;
        const POINT centre = GetClipCentre(*clip);
        MoveToEx(dc, centre.x, centre.y, nullptr);
        LineTo(dc, graph.gesture.now.x, graph.gesture.now.y);
    }
    SelectObject(dc, former);
    DeleteObject(dots);
    InvalidateRect(graph.view, nullptr, 0);
}

void BeginLinkLines(MoFlow& flow) {
    GraphWindow& graph = GetGraphWindow();
    if (!graph.buffer.Work()) return;
    graph.buffer.Restore();
    DrawGraph(flow, graph.buffer.Work());
    graph.showsLinkLines = true;
    DrawLinkLines(flow);
}

// Press

template <class Select>
void PressSelectable(MoFlow& flow, Keys keys, bool isSelected, Select select) {
    // Alt deselects in any case, and Ctrl toggles: it takes off a selected item and adds another.
    // Without either the item becomes the whole selection.
    if (keys.removes || (isSelected && keys.adds)) {
        select(false);
        ShowHostCursor(Interface::CURSOR_OVER_ITEM);
    } else {
        if (!keys.adds) ClearSelection(flow);
        select(true);
    }
    Refresh(flow);
}

void PressToSelect(MoFlow& flow, POINT point, Keys keys) {
    if (Snippet* clip = FindClipAtPoint(flow, point)) {
        PressSelectable(flow, keys, flow.IsSnippetSelected(clip),
                        [&](bool on) { SelectClip(flow, *clip, on); });
    } else if (Transition* transition = FindTransitionAtPoint(flow, point)) {
        PressSelectable(flow, keys, transition->selected, [&](bool on) { transition->selected = on; });
    } else {
        // With Alt or Ctrl the selection must survive the press, as the frame then changes only
        // what it catches.
        if (!keys.KeepsOthers()) ClearSelection(flow);
        BeginFrame();
    }
}

// Moves or links the selected clips, when the press is on one of them.
void PressToDrag(MoFlow& flow, POINT point, Keys keys) {
    Snippet* clip = FindClipAtPoint(flow, point);
    if (!clip) {
        if (!keys.KeepsOthers()) ClearSelection(flow);
        return BeginFrame();
    }
    const bool isSelected = flow.IsSnippetSelected(clip);
    if (keys.removes || (isSelected && keys.adds)) {
        SelectClip(flow, *clip, false);
        ShowHostCursor(Interface::CURSOR_OVER_ITEM);
        return Refresh(flow);
    }
    // Shift on a clip changes no selection and starts no drag of clips, so moving on beyond the
    // slack opens a frame, even from on top of a clip.
    if (keys.shift) return flow.UpdateGraphButtons();
    // A press on a selected clip keeps the others selected, so that they can be dragged together.
    if (!isSelected) {
        if (!keys.adds) ClearSelection(flow);
        SelectClip(flow, *clip, true);
    }
    GetGraphWindow().gesture.drag = GraphGesture::Clips;
    Refresh(flow);
    if (!IsLinking()) return ShowHostCursor(Interface::CURSOR_MOVE);
    ShowOwnCursor(cursor::Link);
    BeginLinkLines(flow);
}

void PressToMark(MoFlow& flow, POINT point, Keys keys) {
    Snippet* clip = FindClipAtPoint(flow, point);
    if (!clip) {
        if (!keys.KeepsOthers()) flow.Clips().ClearRandomStartFlags();
        return BeginFrame();
    }
    const bool clears = keys.removes || (clip->randomStart && keys.adds);
    if (!clears && !keys.adds) flow.Clips().ClearRandomStartFlags();
    clip->randomStart = !clears;
    Refresh(flow);
}

void OnGraphLeftPress(MoFlow& flow, POINT point, Keys keys) {
    switch (Mode()) {
        case CreateClip: flow.NewEmptySnippet(point.x, point.y, 1); return;
        case SelectClips: return PressToSelect(flow, point, keys);
        case MoveClips:
        case LinkFromSelected:
        case LinkToSelected: return PressToDrag(flow, point, keys);
        case MarkRandomStarts: return PressToMark(flow, point, keys);
        case PickClips:
            if (Snippet* clip = FindClipAtPoint(flow, point)) AddClipToActiveScript(flow, *clip);
            return;
        case PanGraph: return ShowOwnCursor(cursor::Pan);
        case ZoomGraph: return ShowOwnCursor(cursor::Zoom);
        case ZoomToRectangle: return BeginFrame();
        default: return;
    }
}

// Move

// All or the selected clips go on with the mouse.
void ShiftClips(MoFlow& flow, bool all) {
    // SetPos starts from the present place, so only the part of the way not yet gone is added.
    // Pressed at 100, now at 130 with 20 applied: the way is 30, the step 10, and applied becomes
    // 30.
    GraphGesture& gesture = GetGraphWindow().gesture;
    const POINT way = {gesture.now.x - gesture.press.x, gesture.now.y - gesture.press.y};
    const POINT step = {way.x - gesture.applied.x, way.y - gesture.applied.y};
    gesture.applied = way;
    for (const auto& clip : flow.Clips())
        if (all || flow.IsSnippetSelected(clip.get())) clip->SetPos(clip->posX + step.x, clip->posY + step.y);
}

// Scales the places saved at the press, so that the factors of successive moves do not pile up. A
// move of 50 pixels to the right gives 1.5; in a view 800 wide x is 400 - 600 = -200, and a clip
// at 400 stays at 400 * 1.5 - 200 = 400.
void ZoomClipsAboutCentre(MoFlow& flow) {
    const GraphGesture& gesture = GetGraphWindow().gesture;
    const float scale = 1 + float(gesture.now.x - gesture.press.x) * 0.01f;
    if (gesture.now.x == gesture.press.x || std::abs(scale) < 1e-4f) return;
    RECT client = {};
    GetClientRect(GetGraphWindow().view, &client);
    const float x = float(client.right) / 2, y = float(client.bottom) / 2;
    const auto placeBefore = [](const Snippet& clip) { return POINT{clip.savedPosX, clip.savedPosY}; };
    ScaleGraph(flow, placeBefore, scale, x - x * scale, y - y * scale);
}

void ShowWhatAPressDoes(MoFlow& flow, POINT point) {
    const Snippet* clip = FindClipAtPoint(flow, point);
    const bool isDraggable = clip && flow.IsSnippetSelected(const_cast<Snippet*>(clip));
    if (Mode() == MoveClips && isDraggable) return ShowHostCursor(Interface::CURSOR_MOVE);
    if (IsLinking() && isDraggable) return ShowOwnCursor(cursor::Link);
    const bool isOverItem = clip || (Mode() == SelectClips && FindTransitionAtPoint(flow, point));
    isOverItem ? ShowHostCursor(Interface::CURSOR_OVER_ITEM) : ShowArrow();
}

void Drag(MoFlow& flow) {
    constexpr int kSlack = 4;
    GraphGesture& gesture = GetGraphWindow().gesture;
    const POINT now = gesture.now;
    if (Mode() == PanGraph || Mode() == ZoomGraph) {
        Mode() == PanGraph ? ShiftClips(flow, true) : ZoomClipsAboutCentre(flow);
        gesture.hasMoved = true;
        return flow.UpdateGraph();
    }
    if (gesture.drag == GraphGesture::Frame) return DrawFrame();
    if (gesture.drag == GraphGesture::Clips) {
        gesture.hasMoved = true;
        if (!IsLinking()) {
            ShiftClips(flow, false);
            return flow.UpdateGraph();
        }
        FindClipAtPoint(flow, now) ? ShowOwnCursor(cursor::LinkTarget) : ShowArrow();
        return DrawLinkLines(flow);
    }
    // A press on an item may have begun no drag. Up to 4 pixels it still counts as a click; from 5
    // on it becomes a frame that starts at the press.
    if (std::abs(now.x - gesture.press.x) <= kSlack && std::abs(now.y - gesture.press.y) <= kSlack) return;
    ShowArrow();
    BeginFrame();
    DrawFrame();
}

void OnGraphMouseMove(MoFlow& flow, Keys keys) {
    const GraphGesture& gesture = GetGraphWindow().gesture;
    if (Mode() == CreateClip) return ShowOwnCursor(cursor::NewClip);
    if (Mode() == PanGraph) ShowOwnCursor(cursor::Pan);
    if (Mode() == ZoomGraph) ShowOwnCursor(cursor::Zoom);
    // A button held since a press elsewhere has no gesture here and must not drag.
    if (gesture.isOpen && keys.button) return Drag(flow);
    if (Mode() != PanGraph && Mode() != ZoomGraph) ShowWhatAPressDoes(flow, gesture.now);
}

// Release

void TakeFrame(MoFlow& flow, const RECT& frame, Keys keys) {
    if (Mode() == ZoomToRectangle) return FitClipsToRect(flow, frame, 0, 0);
    if (Mode() == MarkRandomStarts) {
        if (!keys.KeepsOthers()) flow.Clips().ClearRandomStartFlags();
        for (const auto& clip : flow.Clips())
            if (IsClipCaught(*clip, frame)) clip->randomStart = !keys.removes;
        return;
    }
    if (!keys.KeepsOthers()) ClearSelection(flow);
    for (const auto& clip : flow.Clips()) {
        if (IsClipCaught(*clip, frame)) SelectClip(flow, *clip, !keys.removes);
        // Outside SelectClips a frame catches clips alone, and transitions were at most deselected
        // above.
        if (Mode() != SelectClips) continue;
        for (const auto& transition : clip->transitions)
            if (IsTransitionCaught(*transition, frame)) transition->selected = !keys.removes;
    }
}

// With A and B selected and C as the target, LinkFromSelected asks for transitions from A to C and
// from B to C, LinkToSelected for those from C to A and from C to B.
void LinkSelectedClips(MoFlow& flow, Snippet& target) {
    for (const auto& clip : flow.Clips()) {
        if (!flow.IsSnippetSelected(clip.get())) continue;
        Mode() == LinkFromSelected ? clip->AddTransition(&target, 0) : target.AddTransition(clip.get(), 0);
    }
    flow.RefreshRolloutButtons();
}

void OnGraphLeftRelease(MoFlow& flow, Keys keys) {
    const GraphGesture gesture = GetGraphWindow().gesture;
    if (Mode() == CreateClip || Mode() == PanGraph || Mode() == ZoomGraph) return;
    if (gesture.drag == GraphGesture::Frame) {
        TakeFrame(flow, AreaBetween(gesture.press, gesture.now), keys);
        return Refresh(flow);
    }
    Snippet* clip = FindClipAtPoint(flow, gesture.now);
    // PressToDrag keeps a whole selection in case a drag follows. Without one, the click narrows
    // it down to the clip under the mouse.
    const bool isClick = !gesture.hasMoved && !keys.KeepsOthers();
    if (clip && isClick) {
        ClearSelection(flow);
        SelectClip(flow, *clip, true);
    }
    // After a plain click the target is the only selected clip, so the transition asked for leads
    // from the clip to itself. With Alt or Ctrl and no drag nothing is linked.
    if (clip && IsLinking() && (isClick || gesture.hasMoved)) LinkSelectedClips(flow, *clip);
    Refresh(flow);
}

// The step

int UndoText() {
    constexpr std::pair<int, int> kTexts[] = {
        {CreateClip, 219},       {SelectClips, 122},
        {MoveClips, 220},        {LinkFromSelected, 459},
        {LinkToSelected, 459},   {MarkRandomStarts, 122},
        {PickClips, 458},        {PanGraph, text::Pan},
        {ZoomGraph, text::Zoom}, {ZoomToRectangle, text::ZoomToRectangle}};
    for (const auto& [mode, text] : kTexts)
        if (mode == Mode()) return text;
    return text::SelectUndo;
}

void BeginGesture(MoFlow& flow, POINT point) {
    GraphWindow& graph = GetGraphWindow();
    graph.gesture = {};
    graph.gesture.isOpen = true;
    graph.gesture.press = graph.gesture.now = graph.gesture.frameCorner = point;
    // The hold and the undo record come before any change, so that a cancel can bring the flow
    // back to how it was at the press.
    theHold.Begin();
    constexpr int kClipsAndScripts = 6;
    if (flow.sharedFlow && Mode() == CreateClip)
        flow.sharedFlow->PutUndo(kClipsAndScripts);
    else
        flow.PutUndo(Mode() == CreateClip, 0);
    // With the capture the view gets the moves and the release outside its area as well.
    SetCapture(graph.view);
    for (const auto& clip : flow.Clips()) {
        clip->savedPosX = clip->posX;
        clip->savedPosY = clip->posY;
    }
}

void EndGesture() {
    GraphWindow& graph = GetGraphWindow();
    if (GetCapture() == graph.view) ReleaseCapture();
    graph.gesture = {};
}

void FinishGesture(MoFlow& flow, Keys keys) {
    // Reads the points and the drag from the gesture, so EndGesture has to wait. The step is
    // accepted last and includes what the release did.
    OnGraphLeftRelease(flow, keys);
    EndGesture();
    AcceptUndo(UndoText());
}

void OnGraphRightPress(MoFlow& flow, POINT point, Keys keys) {
    if (keys.shift || keys.KeepsOthers()) return;
    const HWND view = GetGraphWindow().view;
    if (Mode() == PickClips) {
        // Has the same effect as the page's own command for defining a script.
        if (HWND page = GetFlowPage(flow)) SendMessage(page, WM_COMMAND, motion_flow_page::DefineScript, 0);
        return;
    }
    if (Mode() == CreateClip) {
        SetGraphMode(flow, SelectClips, false);
        return ShowArrow();
    }
    if (flow.editing) return;
    if (Snippet* clip = FindClipAtPoint(flow, point)) return OpenClipDialog(flow, *clip, view);
    if (Transition* transition = FindTransitionAtPoint(flow, point))
        return OpenTransitionDialog(flow, *transition, -1, view);
    // Leads back from a viewing mode: after MoveClips and then ZoomGraph, a right click on empty
    // space gives MoveClips again. Where no mode was noted, SelectClips is taken.
    if (Mode() == PanGraph || Mode() == ZoomGraph || Mode() == ZoomToRectangle)
        SetGraphMode(
            flow, moflowGraphSettings.lastOrdinaryMode ? moflowGraphSettings.lastOrdinaryMode : SelectClips,
            false);
}

}  // namespace

void DropGraphGesture() {
    GraphWindow& graph = GetGraphWindow();
    // EndGesture clears isOpen, so a second call ends here and the hold is cancelled once for each
    // gesture begun.
    if (!graph.gesture.isOpen) return;
    EndGesture();
    theHold.Cancel();
    UpdateMotionFlowGraph();
}

void OnGraphMouse(MoFlow& flow, unsigned message, WPARAM wParam, LPARAM lParam) {
    GraphWindow& graph = GetGraphWindow();
    const Keys keys(wParam);
    const POINT point = {GET_X_LPARAM(lParam), GET_Y_LPARAM(lParam)};
    switch (message) {
        // Noted without a gesture too, as ShowWhatAPressDoes chooses the cursor by this point.
        case WM_MOUSEMOVE: graph.gesture.now = point; return OnGraphMouseMove(flow, keys);
        case WM_LBUTTONDOWN:
            // A second press would begin another hold inside the open one. When picking, a press
            // beside the clips opens no step, as it would hold nothing.
            if (graph.gesture.isOpen || (Mode() == PickClips && !FindClipAtPoint(flow, point))) return;
            BeginGesture(flow, point);
            OnGraphLeftPress(flow, point, keys);
            // Where a clip goes over in several ways a dialog has asked: the button came up there.
            if (Mode() == PickClips) FinishGesture(flow, keys);
            return;
        case WM_LBUTTONUP:
            // The release that follows a dropped gesture arrives here; its step is gone and must
            // not be accepted.
            if (!graph.gesture.isOpen) return;
            graph.gesture.now = point;
            return FinishGesture(flow, keys);
        case WM_RBUTTONDOWN:
            return graph.gesture.isOpen ? DropGraphGesture() : OnGraphRightPress(flow, point, keys);
        default: return;
    }
}

}  // namespace kavel
