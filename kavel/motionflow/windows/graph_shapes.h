// The shapes of the graph, for drawing and for the mouse. Pixels of the view.
#pragma once

#include <vector>

#include "platform/windows/handles.h"

namespace kavel {

class MoFlow;
struct Snippet;
struct Transition;

constexpr int kClipBoxHeight = 18;
RECT GetClipBox(const Snippet& clip);
POINT GetClipCentre(const Snippet& clip);

// The line of a transition from clip to clip, without its ends inside the boxes, or the loop of one that goes
// back into its clip. The arrow's head lies at the last point.
struct TransitionArrow {
    explicit TransitionArrow(const Transition& transition);
    std::vector<POINT> points;  // from the centre of the source
    POINT leaves = {};          // where the line comes out of the source's box
    bool isLoop = false;
    bool isPair = false;  // there is one the other way, too: both keep to their right
};

std::vector<POINT> GetArrowHead(POINT tip, POINT from);
POINT ClipLineToBox(POINT from, const RECT& box, POINT through);  // where it meets the border

Snippet* FindClipAtPoint(MoFlow& flow, POINT point);
Transition* FindTransitionAtPoint(MoFlow& flow, POINT point);
bool IsClipCaught(const Snippet& clip, const RECT& area);  // by its border
bool IsTransitionCaught(const Transition& transition, const RECT& area);

}  // namespace kavel
