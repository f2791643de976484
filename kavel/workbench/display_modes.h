// The commands that choose what the curves of all rigs show. Toolbar, actions and scripts share them; the
// modes stand in curve_display.h. They work without the window, which hears of each change.
#pragma once

class INode;

namespace kavel {

class KavSlaveControl;

void ApplyDisplayModes(KavSlaveControl& track);  // its curve, if there is one, has copies of them

void ToggleShowX();
void ToggleShowY();
void ToggleShowZ();
void ToggleLayerEdit();
void ToggleDrawDuringMove();
void ToggleLimit180();

void SetCurveKind(int kind);       // CurveKind
void SetRotationOrder(int order);  // 0 to 5

// For all rigs: whether extra tracks count, and whether edits go to them.
void SwitchExtraTracks();
void SwitchExtraTrackEdits();

// What positions are measured from.
void SetPositionSpaceWorld();
void SetPositionSpaceRigRoot();
void SetPositionSpaceNode(INode* node);  // null: the scene's root

}  // namespace kavel
