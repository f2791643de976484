// The nodes' transforms, as forward kinematics left them, and the way back: from a node's new transform to
// the posture. Run forward kinematics after setting one.
//
// A node is a part and a link. Some nodes are mirror images of their links: their z axis is turned around
// on the way out and on the way in.
#pragma once

#include "kavel/engine/math/values.h"

class Matrix3;

namespace kavel {

struct SkeletonRecord;

// For every rig: transforms come without scale and shear.
inline bool removeNonUniformScale = false;

// The identity for a node that the rig does not have.
void GetLinkTransform(const SkeletonRecord& record, int part, int link, Matrix3& out);
// Nothing happens for a node that the rig does not have.
void SetLinkTransform(SkeletonRecord& record, int part, int link, const Matrix3& transform);
void SetLinkRotation(SkeletonRecord& record, int part, int link, const Rotation& rotation);  // in host axes
// Holds a wrist or ankle at a point in host axes. Other parts than arms and legs do nothing.
void SetLimbEndTarget(SkeletonRecord& record, int part, const Vec& point);
// Puts the whole hand or foot there, as far as the limb reaches.
void PutLimbEnd(SkeletonRecord& record, int part, const Matrix3& end);

// For drawing a unit box in place of the link.
void GetLinkDrawMatrix(const SkeletonRecord& record, int part, int link, Matrix& out);
// In engine axes.
Matrix GetLinkEngineMatrix(const SkeletonRecord& record, int part, int link);

// Size and height of the footsteps node: the footsteps' ground, or without any the lower sole.
void ComputeGroundLevel(SkeletonRecord& record, int time);

// Between a node's matrix and the host's, row by row. Axes are the same on both sides.
void MatrixToHostMatrix3(const Matrix& matrix, Matrix3& host);
Matrix HostMatrix3ToMatrix(const Matrix3& host);
void StripScale(Matrix3& out, const Matrix3& source);

}  // namespace kavel
