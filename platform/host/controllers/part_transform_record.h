// An edit of a transform controller's value: what the user did to the node, and in which frame.
#pragma once

#include "platform/host/base/matrix3.h"
#include "platform/host/base/quat.h"

// Copied as a block, and changed by the receiver: every controller gets a fresh one.
struct PartTransformRecord {
    enum Command : int { MOVE = 0, ROTATE = 1, SCALE = 2, SET = 3 };

    int command = MOVE;
    Matrix3 parent;  // world matrix of the node's parent
    Matrix3 axis;    // frame in which vector and turn are given; for SET the node's new world matrix
    Point3 point;    // move vector or scale factors
    Quat rotation;
    AngAxis angleAxis;    // the same turn as rotation
    int localOrigin = 0;  // 1: about the node's own origin, not the axis matrix's

    void InitKind0(const Matrix3& parentMatrix, const Matrix3& axisMatrix, const Point3& move) {
        command = MOVE;
        parent = parentMatrix;
        axis = axisMatrix;
        point = move;
        localOrigin = 0;
    }

    void InitKind2(const Matrix3& parentMatrix, const Matrix3& axisMatrix, const Point3& factors, int local) {
        command = SCALE;
        parent = parentMatrix;
        axis = axisMatrix;
        point = factors;
        localOrigin = local;
    }
};
