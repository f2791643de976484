// What a rig follows in the scene: the IK objects of its limbs, the target of its head and the parent of its
// centre of mass. The rig engine cannot see the scene, so their places are brought into the rig's record.
#pragma once

class INode;
class Interval;
class Matrix3;
struct Point3;

namespace kavel {

class KavMaster;
struct SkeletonRecord;

// The place of an arm or leg among the master's IK objects; -1 for every other part.
int GetIKObjectIndex(int part);
INode* GetIKObject(const KavMaster& master, int part);  // null without one
// By its current posture the limb is held to its IK object.
bool IsHeldByObject(const KavMaster& master, int part);

// The rig that moves a node: its own or that of a node above it, also through the targets of a constraint.
KavMaster* FindRigMasterAbove(INode* node);
KavMaster* FindCarrier(KavMaster& rig);  // the rig that it hangs from; null without one
constexpr int MOST_CARRIERS = 8;         // of each other; rigs may also hang from one another in a circle

// What in-place mode takes out of the travel of the centre of mass, along x, y or both.
bool IsShownOnSpot(const KavMaster& master, int axis);
Point3 GetInPlaceOffset(const KavMaster& master);

// The rig's placement in the scene, which all layers share. False when it was there already.
bool PlaceRecord(SkeletonRecord& record, const Matrix3& world);
Matrix3 GetPlacement(const SkeletonRecord& record);
Matrix3 GetPlacementAt(KavMaster& rig, int t);  // the parent that carries the rig may move
// Before the record is placed anew: the parent that carries the rig is where it was when the rig was posed
// last.
void PlaceOnCarrier(KavMaster& master, const Matrix3& world);
bool IsCarriedByParent(KavMaster& master);
Matrix3 GetOwnPlacement(KavMaster& master);  // beside the parent that carries the rig; else in the scene
// From the rig's record to the scene, where the current posture is shown. Figures are edited without it.
Matrix3 GetRigFrame(KavMaster& master);
Matrix3 GetMotionFrame(KavMaster& rig, int t);  // to where the motion is at the time, shown or not

// A link's world matrix without asking the nodes above, as the host wants it. False, and nothing done, for a
// rig that follows others or is carried: the nodes above bring that in, and may hang from this rig in turn.
bool GetPlaceOfLinkAlone(KavMaster& master, int t, INode* node, Matrix3& world, int part, int link);

// Rigs may follow each other in a circle, as two dancers do who hold each other's hands: what follows is a
// limb or a head, and none of these follows itself. A rig that is asked for a place while it asks for one
// itself brings in only what moves the part that is asked.
bool IsAskingForPlaces(const KavMaster& master);
bool IsAskedByRig();  // some rig does: whatever rig is asked now is asked by it
bool IsMovedByLimb(int part, int limb);

// A rig that waits for who asks can't tell a place. What was worked out without it must not be kept.
class AskedPlaces {
  public:
    AskedPlaces();
    bool WereKnown() const;  // all since then
    // What was solved without them counts as solved until the rigs that ask are done: it isn't tried again
    // for each place that they ask for.
    void LetWait(Interval& solved) const;

  private:
    unsigned unanswered;
};

// Brings in what has moved since the rig was posed, for a node that is asked next. The posture stays
// otherwise.
void FollowMovedNodes(KavMaster& master, int t, int part, int link);
void ReadFollowedNodes(KavMaster& master, int t);  // all of it, before the rig is posed
// As the rig's own motion begins. Who needs that is posing the rig: what follows the rig itself has no place
// then. Its limbs stay as their keys bend them, as if they carried what they hold, and its head looks
// nowhere.
void ReadNodesFollowedAtStart(KavMaster& master);
// The same for what moves a part.
void ReadNodesFollowedBy(KavMaster& master, int t, int part);

// What the rig follows: IK objects, head target, the parent of its centre of mass.
void GetIKObjectTM(KavMaster& rig, int t, int part);  // into the limb's record
void UpdateIKObjectMatrices(KavMaster& rig, int t);
void UpdateLimbFromIKObject(KavMaster& rig, int part, int t);
// For a rig that shows clips when what it follows has moved. An edited pose stays.
void PlayClipsAnew(KavMaster& rig);
// A limb or the head no longer follows what it did, in the rig's own motion and in the mix or clip that it
// may show.
void LetGoOfFollowedNode(KavMaster& rig, int part, bool hasNext = false);
int SetPlacementParent(KavMaster& rig, int t, const Matrix3& oldParent, const Matrix3& newParent,
                       const Matrix3& node);
void UpdatePlacementFromParent(KavMaster& rig, int t);

}  // namespace kavel
