// Reads and writes places, rotations and sizes of a rig's nodes.
#pragma once

#include "kavel/plugin/master/master.h"

namespace kavel {

void ScaleNode(KavMaster& rig, const Point3& factors, int t, INode* node);

void GetNodeLinkPosition(KavMaster& rig, Point3& position, int t, INode* node);
void GetNodeLinkRotation(KavMaster& rig, Quat& rotation, int t, INode* node);
void SetLimbOrComPosition(KavMaster& rig, const Point3& position, int t, INode* node);
void SetNodeRotation(KavMaster& rig, const Quat& rotation, int t, INode* node, bool apply);
void SetNodeWorldRotation(KavMaster& rig, const Quat& rotation, int t, INode* node, bool key, bool refresh);
void SetLinkWorldRotation(KavMaster& rig, const Quat& rotation, int t, int part, int link, bool apply,
                          bool key, bool compensate, bool refresh);
void SetLinkWorldRotationAndKey(KavMaster& rig, const Quat& rotation, int t, int part, int link);
void SetLinkValue(KavMaster& rig, PartTransformRecord& record, int t, int part, int link, bool setKey,
                  bool update);
void SetNodePosition(KavMaster& rig, const Point3& position, int t, INode* node, bool setKey, bool update);
void SetPartPositionAtTime(KavMaster& rig, const Point3& position, int t, int part, int link);

}  // namespace kavel
