// Where a hand or foot is held, and how it and its digits are turned there.
//
// A limb may follow an IK object. Its target, pivots and rotations are then kept in the object's space; the
// frame passed to these functions is the rig's placement. Without an object that space is the world.
#pragma once

#include "kavel/engine/math/values.h"

namespace kavel {

struct HandFootPose;
struct LimbKeyRecord;
struct LimbRecord;

bool HasLimbIKObjectMatrix(const LimbRecord& limb);
// The key's hand or foot is where the object is. Footsteps don't move such a foot.
bool IsHeldByIKObject(const LimbRecord& limb, const LimbKeyRecord& key);

// A world point in IK-object space, and back.
Point LimbPointToLocal(const LimbRecord& limb, const Matrix& frame, const Point& point);
Point LimbPointFromLocal(const LimbRecord& limb, const Matrix& frame, const Point& point);
Rotation LimbRotationToLocal(const LimbRecord& limb, const Matrix& frame, const Rotation& rotation);

// Refreshes the IK target from the end position, then gives target, first pivot and orientation of the
// current posture in IK-object space.
void ConvertLimbKeyToObjectSpace(LimbRecord& limb, Point& target, Point& pivot, Rotation& orientation,
                                 const Matrix& frame);

// Into the current posture: how the hand or foot is turned in the world, as forward kinematics left it.
void TakeEndOrientation(LimbRecord& limb);

// After the hand's or foot's own rotation was changed from the former one: it turns as much in its own axes,
// wherever that is measured from.
void TurnOrientationAlong(const LimbRecord& limb, const Rotation& former, HandFootPose& pose);

// Turns the hand or foot relative to what carries it, so that it keeps its orientation; with ease only as
// far as the limb's IK blend says.
void UpdateLimbTargetRotation(LimbRecord& limb, const Matrix& carrier, const Matrix& frame, bool ease);

// Mirrors the hand's rotation; its orientation follows, seen through m.
void MirrorHandRotation(LimbRecord& limb, const Matrix& m);

// Between the digits' rotations relative to the hand or foot and those in IK-object space.
void ComputeDigitRotations(LimbRecord& limb, const Matrix& frame);
void ComputeLimbLinkRelativeRotations(LimbRecord& limb, const Matrix& frame, float weight = 1);

// How a hand or foot is mounted on its limb, and from there to the frame of older files.
Matrix HandKindMatrix(const LimbRecord& limb);
Matrix ComputeHandOffsetMatrix(const LimbRecord& limb);

}  // namespace kavel
