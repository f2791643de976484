// The view of the graph window: clips as boxes, transitions as arrows.
#pragma once

#include "platform/windows/handles.h"

namespace kavel {

class MoFlow;

void UpdateMotionFlowGraph();         // draws it anew, if it is open
void ShowGraphProgress(int percent);  // of long work on clips; -1: it is done
void DrawGraph(MoFlow& flow, HDC dc);
LRESULT GraphViewProc(HWND view, unsigned message, WPARAM wParam, LPARAM lParam);

}  // namespace kavel
