// The window in which a flow's clips and transitions are drawn and edited as a graph.
#pragma once

namespace kavel {

void UpdateMotionFlowGraph();  // draws it anew, if it is open

}  // namespace kavel
