// What the rigs' function curves show, in the workbench and in every other curve editor. Not kept with the
// scene.
#pragma once

#include "platform/host/scene/references.h"

class INode;

namespace kavel {

enum CurveKind {
    CURVES_ROTATION = 0,
    CURVES_ANGULAR_SPEED = 1,
    CURVES_ANGULAR_ACCELERATION = 2,
    CURVES_ANGULAR_JERK = 3,
    CURVES_POSITION = 4,
    CURVES_POSITION_SPEED = 5,
    CURVES_POSITION_ACCELERATION = 6,
    CURVES_POSITION_JERK = 7,
};

enum PositionSpace { SPACE_WORLD = 0, SPACE_RIG_ROOT = 1, SPACE_NODE = 2 };

struct CurveDisplay {
    int curveKind = CURVES_ROTATION;
    int rotationOrder = 5;  // XYZ, XZY, YXZ, YZX, ZXY, ZYX
    int positionSpace = SPACE_WORLD;
    WeakReference referenceNode;  // of SPACE_NODE
    bool showX = true, showY = true, showZ = true;
    bool drawDuringMove = true;  // the rig follows each step of a drag
    bool layerEdit = false;
    bool Limit180 = false;  // angles jump at 180 degrees instead of going on

    INode* ReferenceNode() const;  // null without one
};

inline CurveDisplay curveDisplay;

constexpr bool IsPositionalCurveKind(int curveKind) {
    return curveKind >= CURVES_POSITION;
}
bool IsComPositionPart(int part);  // height and place of the centre of mass

}  // namespace kavel
