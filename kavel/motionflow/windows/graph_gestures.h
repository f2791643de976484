// What the mouse does in the view of the graph; it depends on the graph's mode.
#pragma once

#include "platform/windows/handles.h"

namespace kavel {

class MoFlow;

void OnGraphMouse(MoFlow& flow, unsigned message, WPARAM wParam, LPARAM lParam);
void DropGraphGesture();  // takes back what it did

}  // namespace kavel
