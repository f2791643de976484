/*
 * Paints the graph of one MoFlow into a buffer and handles the messages of its view. A change goes
 * through UpdateGraph, which invalidates the view; the next WM_PAINT then redraws the whole graph
 * with DrawGraph and presents the buffer. DrawGraph also measures the box widths on which arrows
 * and hit tests depend, so these are as fresh as the last drawing. The label mode and the bars'
 * positions are kept in moflowGraphSettings, while the window, the buffer and the flag for link
 * lines belong to the GraphWindow.
 */
#include "kavel/motionflow/windows/graph_view.h"

#include <string>
#include <utility>

#include "kavel/footsteps/resources.h"
#include "kavel/motionflow/resources.h"
#include "kavel/motionflow/windows/graph_dialog.h"
#include "kavel/motionflow/windows/graph_gestures.h"
#include "kavel/motionflow/windows/graph_settings.h"
#include "kavel/motionflow/windows/graph_shapes.h"
#include "kavel/plugin/master/rig_selection.h"
#include "kavel/plugin/resource_texts.h"
#include "kavel/ui/scroll_bars.h"
#include "platform/host/base/cstr.h"
#include "platform/host/panels/look.h"
#include "platform/windows/controls.h"
#include "platform/windows/drawing.h"
#include "platform/windows/window.h"

namespace kavel {
namespace {

constexpr COLORREF kWhite = RGB(255, 255, 255), kBlack = RGB(0, 0, 0), kActive = RGB(255, 0, 0),
                   kUsed = RGB(0, 0, 128), kIdle = RGB(128, 128, 0), kRandomStart = RGB(128, 0, 128),
                   kEdited = RGB(0, 255, 0), kHatch = RGB(200, 200, 200), kCost = RGB(0, 128, 0);

// Selected into the device context as long as it lives.
class Selected {
  public:
    Selected(HDC dc, HGDIOBJ object) : dc(dc), object(object), former(SelectObject(dc, object)) {}
    ~Selected() {
        // The former object has to go back first: GDI doesn't delete a pen, brush or font that is
        // still selected.
        SelectObject(dc, former);
        DeleteObject(object);  // those of the system stay
    }
    // A copy would restore and delete the same object a second time.
    Selected(const Selected&) = delete;
    Selected& operator=(const Selected&) = delete;

  private:
    HDC dc;
    HGDIOBJ object, former;
};

// Starts from the system font, so fields not set here keep its values. A width of 0 lets GDI
// choose one to suit the height. The caller owns the font; DrawGraph leaves it to Selected to
// delete.
HFONT MakeLabelFont() {
    constexpr int kHeight = 14, kWeight = 1000;
    LOGFONT description = {};
    GetObject(GetStockObject(SYSTEM_FONT), sizeof description, &description);
    description.lfWidth = 0;
    description.lfHeight = kHeight;
    description.lfWeight = kWeight;
    GetStringBuf(text::LabelFont, description.lfFaceName, sizeof description.lfFaceName);
    return CreateFontIndirect(&description);
}

// Used for measuring as well as for drawing, so the box fits its text. A random start named walk
// with probability 30 reads "walk 30" while probabilities are shown.
std::string GetLabel(const Snippet& clip) {
    const bool isStart = moflowGraphSettings.displayMode == ProbabilityLabels && clip.randomStart;
    return clip.clipName + (isStart ? " " + std::to_string(clip.randomStartProbability) : "");
}

// Transitions

void DrawArrow(HDC dc, const std::vector<POINT>& points) {
    Polyline(dc, points.data(), int(points.size()));
}

void FillHead(HDC dc, const std::vector<POINT>& points) {
    // The last segment gives the direction, so at least two points are needed; a straight arrow
    // has two and a loop five.
    const std::vector<POINT> head = GetArrowHead(points.back(), points[points.size() - 2]);
    Polygon(dc, head.data(), int(head.size()));
}

// A line on each side.
void DrawOutline(HDC dc, const TransitionArrow& arrow) {
    const std::vector<POINT>& line = arrow.points;
    const int dx = line[1].x - line[0].x, dy = line[1].y - line[0].y;
    // For a loop, -1 gives the outer line and 1 the inner one: with -1, a corner at (165,41) moves
    // to (166,40). A straight line shifts across its main direction, in y if it is flat and in x
    // otherwise.
    for (int side : {-1, 1}) {
        std::vector<POINT> beside = line;
        if (arrow.isLoop) {
            beside[0].y -= side;
            beside[1] = {line[1].x - side, line[1].y - side};
            beside[2] = {line[2].x - side, line[2].y + side};
            beside[3] = {line[3].x + side, line[3].y + side};
            beside[4].x += side;
        } else {
            const bool isFlat = std::abs(dx) > std::abs(dy);
            for (POINT& point : beside) (isFlat ? point.y : point.x) += side;
        }
        DrawArrow(dc, beside);
    }
}

void DrawTransitionLabel(HDC dc, const Transition& transition, const TransitionArrow& arrow) {
    const int mode = moflowGraphSettings.displayMode;
    const int value = mode == ProbabilityLabels ? transition.probability : int(transition.cost);
    // The cost is tested before rounding as well, since one of -0.5 is cut to 0 and would pass as
    // a value.
    if (mode == NoLabels || value < 0 || (mode == CostLabels && transition.cost < 0)) return;
    const std::string text = std::to_string(value);
    const SIZE size = DLGetTextExtent(dc, text.c_str());
    SetTextColor(dc, mode == ProbabilityLabels ? kRandomStart : kCost);
    if (arrow.isLoop) {
        constexpr int kBeside = 10;
        const int middle = (arrow.points[0].y + arrow.points[2].y) / 2;
        return DLTextOut(dc, arrow.leaves.x + kBeside, middle - size.cy / 2, text.c_str());
    }
    // Each label of a pair sits a third of the way from its own source. Between x 80 and 200, one
    // is centred at 120 and the one coming back at 160.
    const int share = arrow.isPair ? 3 : 2;  // labels of a pair keep apart
    const POINT tip = arrow.points.back();
    DLTextOut(dc, arrow.leaves.x + (tip.x - arrow.leaves.x) / share - size.cx / 2,
              arrow.leaves.y + (tip.y - arrow.leaves.y) / share - size.cy / 2, text.c_str());
}

// Needs both ends, which DrawGraph checks. Active wins over selected for the line's colour; one
// that is both shows its selection by white lines on either side and a white rim on the head. The
// outline comes first so that the line lies over it.
void DrawTransition(HDC dc, const Transition& transition) {
    const TransitionArrow arrow(transition);
    const bool isBoth = transition.selected && transition.active;
    if (isBoth) {
        const Selected pen(dc, GetStockObject(WHITE_PEN));
        DrawOutline(dc, arrow);
    }
    const COLORREF colour = transition.active ? kActive : transition.selected ? kWhite : kBlack;
    {
        const Selected pen(dc, CreatePen(PS_SOLID, 1, colour));
        DrawArrow(dc, arrow.points);
    }
    const Selected pen(dc, CreatePen(PS_SOLID, 1, transition.selected ? kWhite : colour));
    // A loop that is both gets a white head, a straight arrow a red one with a white rim.
    const Selected brush(dc, CreateSolidBrush(isBoth && arrow.isLoop ? kWhite : colour));
    FillHead(dc, arrow.points);
    DrawTransitionLabel(dc, transition, arrow);
}

// Clips

// Hatched while its motion isn't there.
void FillClipBox(HDC dc, const Snippet& clip, RECT area, COLORREF colour) {
    const HBRUSH solid = CreateSolidBrush(colour);
    FillRect(dc, &area, solid);
    DeleteObject(solid);
    if (clip.loaded) return;
    // Without a pen, Rectangle adds no border of its own.
    const Selected pen(dc, GetStockObject(NULL_PEN)), brush(dc, CreateHatchBrush(HS_BDIAGONAL, kHatch));
    // In opaque mode the gaps of the hatch take the background colour, here the same as the fill.
    // The mode must go back to transparent afterwards, or the labels would be drawn on filled
    // patches.
    SetBkMode(dc, OPAQUE);
    SetBkColor(dc, colour);
    Rectangle(dc, area.left, area.top, area.right, area.bottom);
    SetBkMode(dc, TRANSPARENT);
}

void DrawGraphBox(HDC dc, MoFlow& flow, Snippet& clip) {
    const Script* script = flow.activeScript;
    const bool isStart = script && !script->items.empty() && script->items[0].snippet == &clip;
    const bool isEdited = flow.editing && flow.editClip == &clip;
    const RECT box = GetClipBox(clip);
    const COLORREF ordinary = clip.active ? kUsed : kIdle;
    const bool showsStart = moflowGraphSettings.displayMode == ProbabilityLabels && clip.randomStart;
    // Being edited outranks the other states. A random start is shown, with probabilities on, as a
    // purple field whose border of 3 pixels tells the rest: kIdle for a clip that isn't active,
    // red for an active one that begins the script. Any other active clip is purple throughout.
    if (isEdited) {
        FillClipBox(dc, clip, box, kEdited);
    } else if (showsStart) {
        constexpr int kBorder = 3;
        RECT inner = box;
        if (isStart) FillClipBox(dc, clip, box, kActive);
        if (!clip.active) FillClipBox(dc, clip, box, kIdle);
        if (isStart || !clip.active)
            inner = {box.left + kBorder, box.top + kBorder, box.right - kBorder, box.bottom - kBorder};
        FillClipBox(dc, clip, inner, kRandomStart);
    } else {
        FillClipBox(dc, clip, box, isStart ? kActive : ordinary);
    }
    // Comes after the fills, which would cover it.
    FrameRect(dc, &box, HBRUSH(GetStockObject(flow.IsSnippetSelected(&clip) ? WHITE_BRUSH : BLACK_BRUSH)));
    SetTextColor(dc, isEdited || (isStart && !showsStart) ? kBlack : kWhite);  // readable on each
    DLTextOut(dc, box.left + 5, box.top + 2, GetLabel(clip).c_str());
}

// The view

void Paint(MoFlow& flow, HWND view) {
    GraphWindow& graph = GetGraphWindow();
    PAINTSTRUCT paint;
    // BeginPaint and EndPaint run even without a buffer: they validate the view, and otherwise
    // WM_PAINT would keep coming.
    const HDC dc = BeginPaint(view, &paint);
    // While link lines are shown, the graph isn't redrawn and the buffer goes out as it stands,
    // with the overlay. UpdateMotionFlowGraph ends this state.
    if (graph.buffer.Work() && graph.showsLinkLines) {
        constexpr int kMargin = 3;
        graph.buffer.PresentWithOverlay(dc, kMargin);
    } else if (graph.buffer.Work()) {
        DrawGraph(flow, graph.buffer.Work());
        graph.buffer.Present(dc);
    }
    EndPaint(view, &paint);
}

// A bar moves the clips, not a window over them.
void Scroll(MoFlow& flow, HWND view, int bar, WPARAM wParam) {
    constexpr int kLast = 100, kStep = 10;
    int& position = moflowGraphSettings.scroll[bar];
    const int wanted = ScrolledTo(position, kLast, wParam);
    if (wanted == position) return;
    // Going from 30 to 40 gives -100, so the clips move 100 pixels left or up. The whole range of
    // a bar spans 1000 pixels.
    const int shift = (position - wanted) * kStep;
    // A reference into the settings, so a graph opened later finds its bars where they were left.
    position = wanted;
    for (const auto& clip : flow.Clips()) (bar == SB_HORZ ? clip->posX : clip->posY) += shift;
    SetScrollPos(view, bar, position, 1);
    flow.UpdateGraph();
}

}  // namespace

// Boxes are drawn last: they cover the lines that run into them.
void DrawGraph(MoFlow& flow, HDC dc) {
    constexpr int kMargins = 10;
    const Selected font(dc, MakeLabelFont());
    SetBkMode(dc, TRANSPARENT);
    // All widths come before the first arrow, because an arrow may lead to a clip further on in
    // the list. The font must be selected by then, as the extent depends on it. A label 42 wide
    // gives a box of 52, with 5 pixels on either side.
    for (const auto& clip : flow.Clips())
        clip->boxWidth = DLGetTextExtent(dc, GetLabel(*clip).c_str()).cx + kMargins;
    for (const auto& clip : flow.Clips())
        for (const auto& transition : clip->transitions)
            if (transition->fromSnippet && transition->toSnippet) DrawTransition(dc, *transition);
    for (const auto& clip : flow.Clips()) DrawGraphBox(dc, flow, *clip);
}

// Over the top of the view.
void ShowGraphProgress(int percent) {
    const HWND view = GetGraphWindow().view, bar = view ? GetDlgItem(view, graph_view::Progress) : nullptr;
    if (!bar) return;
    constexpr int kHeight = 15;
    RECT area = {};
    GetClientRect(view, &area);
    if (percent == 0) SetWindowPos(bar, nullptr, 0, 0, area.right, kHeight, SWP_SHOWWINDOW);
    SendMessage(bar, PBM_SETPOS, WPARAM(percent), 0);
    if (percent < 0) ShowWindow(bar, SW_HIDE);
}

void UpdateMotionFlowGraph() {
    GraphWindow& graph = GetGraphWindow();
    if (!graph.view) return;
    // Clearing the flag makes the next Paint draw the graph anew instead of presenting the old
    // picture with its overlay.
    if (std::exchange(graph.showsLinkLines, false)) graph.buffer.Restore();
    // The background isn't erased, which would flicker before the buffer is presented.
    InvalidateRect(graph.view, nullptr, 0);
}

void MoFlow::UpdateGraph() {
    // A flow that the graph isn't showing has nothing to repaint, so its changes end here.
    if (!GetGraphWindow().view || GetGraphWindow().flow.Get() != this) return;
    UpdateMotionFlowGraph();
    if (master) UpdateMoFlowDeleteUser(*master);
}

LRESULT GraphViewProc(HWND view, unsigned message, WPARAM wParam, LPARAM lParam) {
    GraphWindow& graph = GetGraphWindow();
    // This message and WM_CLOSE are answered before the flow is looked up, so they work without
    // one. Returning 0 here keeps the system from setting the keyboard focus.
    if (message == WM_INITDIALOG) {
        for (int bar : {SB_HORZ, SB_VERT}) {
            SetScrollRange(view, bar, 0, 100, bar == SB_VERT);
            SetScrollPos(view, bar, moflowGraphSettings.scroll[bar], 1);
        }
        return 0;
    }
    if (message == WM_CLOSE) return DestroyWindow(view);
    MoFlow* flow = graph.view == view ? graph.flow.Get() : nullptr;
    if (!flow) return 0;
    switch (message) {
        case WM_SIZE: flow->UpdateGraph(); break;
        // Returning 1 tells the dialog that painting is done; without a flow, the 0 above leaves
        // it to the default handling.
        case WM_PAINT: Paint(*flow, view); return 1;
        case WM_HSCROLL:
        case WM_VSCROLL: Scroll(*flow, view, message == WM_HSCROLL ? SB_HORZ : SB_VERT, wParam); break;
        case WM_MOUSEMOVE:
        case WM_LBUTTONDOWN:
        case WM_LBUTTONUP:
        case WM_RBUTTONDOWN: OnGraphMouse(*flow, message, wParam, lParam); break;
        default: break;
    }
    return 0;
}

}  // namespace kavel
