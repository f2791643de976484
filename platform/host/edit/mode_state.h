// What command modes, tools, picking and sub-object levels know of each other.
#pragma once

#include "platform/host/edit/command_modes.h"

// The standard tool of an id of `Interface::SetTool`; null for an unknown one.
CommandMode* StandardTool(int id);

// The mode that the present sub-object level has for a tool; null at level 0 and for a tool that is not
// offered.
CommandMode* LevelMode(int tool);

// A mode goes away: no level offers it any more.
void ForgetLevelMode(CommandMode* mode);

// The edited object leaves the panel, and its levels with it.
void ClearLevels();

// The controller whose sub-objects are edited; null without levels.
Control* LevelOwner();

// The modes of the tools have changed: enters the present tool's anew, unless another mode lies on top of it.
void RefreshToolMode();

// The nearest node under the mouse that the filter takes; the view's ClosestHit then gives the same node.
INode* NodeUnderMouse(ViewExp* view, IPoint2 mouse, PickNodeCallback* filter);

// A test's user aims at a node: until EndAim a click hits that node wherever it shows in the view, though
// others lie before it, or nothing for null. EndAim tells whether it was hit.
void AimAt(INode* node);
bool EndAim();
