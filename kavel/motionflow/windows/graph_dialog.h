// The window in which a flow's clips and transitions are drawn as a graph and edited with the mouse: a
// toolbar, and the view below it.
#pragma once

#include <functional>

#include "kavel/mixer/window/offscreen_buffer.h"
#include "kavel/motionflow/windows/flow_windows.h"
#include "platform/windows/handles.h"

namespace kavel {

class Snippet;

// What the mouse does in the view, from a press of the left button on. Pixels of the view.
struct GraphGesture {
    enum Drag { None, Clips, Frame };
    bool isOpen = false;  // an undo step is, too
    bool hasMoved = false;
    Drag drag = None;
    POINT press = {}, now = {};
    POINT applied = {};      // of the way from press to now: clips have gone so far
    POINT frameCorner = {};  // of the frame that is drawn, opposite the press
};

struct GraphWindow {
    HWND window = nullptr, view = nullptr;  // null while it is closed
    FlowReference flow;
    bool hasDeleteKey = false;
    bool showsLinkLines = false;  // over a graph that is drawn already
    OffscreenBuffer buffer;
    GraphGesture gesture;
};
GraphWindow& GetGraphWindow();

void OpenGraphDialog(MoFlow& flow);
void CloseGraphDialog(bool post);  // post: once the present message is done with
void SetGraphMode(MoFlow& flow, int mode, bool endPickFirst);
void SetGraphTitle();

// A clip's new place is the given one times the scale, plus x and y. Where one would get too far away to be
// found again, all stay.
void ScaleGraph(MoFlow& flow, const std::function<POINT(const Snippet&)>& placeOf, float scale, float x,
                float y);
// Scales the clips' places so that this rectangle fills the view, but for a margin at the right and below.
void FitClipsToRect(MoFlow& flow, const RECT& area, int marginX, int marginY);

}  // namespace kavel
