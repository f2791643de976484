// Reads and writes places, rotations and sizes of a rig's nodes.
#pragma once

class INode;
struct PartTransformRecord;
struct Point3;
struct Quat;

namespace kavel {

class KavMaster;

void ScaleNode(KavMaster& rig, const Point3& factors, int t, INode* node);

void GetNodeLinkPosition(KavMaster& rig, Point3& position, int t, INode* node);
void GetNodeLinkRotation(KavMaster& rig, Quat& rotation, int t, INode* node);
void SetLimbOrComPosition(KavMaster& rig, const Point3& position, int t, INode* node);
void SetNodeRotation(KavMaster& rig, const Quat& rotation, int t, INode* node, bool apply);
void SetNodeWorldRotation(KavMaster& rig, const Quat& rotation, int t, INode* node, bool key);
struct LinkTurn {
    bool setKey = true;
    bool tells = true;
};
void SetLinkWorldRotation(KavMaster& rig, const Quat& rotation, int t, int part, int link,
                          const LinkTurn& how = {});
void SetLinkWorldRotationAndKey(KavMaster& rig, const Quat& rotation, int t, int part, int link);
void SetLinkValue(KavMaster& rig, PartTransformRecord& record, int t, int part, int link, bool setKey = true);
// For extra tracks, which pose the rig in each frame: no key, nothing to undo. The rotation is that in the
// rig, the move one in the scene.
void PoseLinkTurned(KavMaster& rig, const Quat& rotation, int t, int part, int link);
void PoseLinkMoved(KavMaster& rig, const Point3& move, int t, int part, int link);
// What in-place mode shows on the spot can't be sent elsewhere: it would stay there, and its path would move.
Point3 GetMoveOffSpot(const KavMaster& rig, int part, const Point3& move);
void SetNodePosition(KavMaster& rig, const Point3& position, int t, INode* node, bool setKey);
void SetPartPositionAtTime(KavMaster& rig, const Point3& position, int t, int part, int link);

}  // namespace kavel
