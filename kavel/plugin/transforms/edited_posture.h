// What the edits of a rig's posture have in common.
//
// An edit changes the current posture of the record and nothing else; keys are made from it afterwards. The
// scene shows the edited posture until it asks for another time.
#pragma once

#include "kavel/engine/keys/key_records.h"
#include "kavel/engine/keys/number_set.h"
#include "platform/host/base/matrix3.h"

class INode;
struct PartTransformRecord;
struct Point3;
struct Quat;

namespace kavel {

class KavMaster;
struct LimbRecord;
struct SkeletonRecord;

// Before an edit: the posture, and the rig's place in the scene, of the time that is edited.
void PoseRigAt(KavMaster& master, int t);
void PoseRigNow(KavMaster& master);
// After it: the matrices of all nodes.
void ShowEditedPosture(KavMaster& master);

// The hand or foot is kept in its place.
bool IsHeld(const LimbRecord& limb);
// An object would pull the limb back at once, so the scene shows what was edited as it is.
void ShowEditOfLimb(KavMaster& master, int part);
// After a turn of the body, its pelvis or its spine; other parts leave it as it is. The body balances against
// the bend of its spine, and the node of its centre stays where it is. Held limbs stay too.
void BalanceEditedBody(SkeletonRecord& record, int part, int t);
// A held limb is held where it was put, though no key has it there yet.
void HoldWhereItIs(SkeletonRecord& record, LimbRecord& limb);
// The time whose keys count for a limb: an anchored one keeps to that of its anchor.
int GetLimbTime(const LimbRecord& limb, int t);

// A move or turn of a request as the rig's record sees it, in host axes.
Matrix3 WorldToPosture(const KavMaster& master);  // a figure in figure mode stands where its record has it
Point3 GetMoveInRig(const KavMaster& master, const PartTransformRecord& request);
Quat GetTurnInRig(const KavMaster& master, const Quat& turn, const Matrix3& axes);

// In local coordinates both sides of the body are edited as mirror images. This part is the one that does
// what its partner is told.
bool IsMirroredEdit(KavMaster& master, int part);

// An edit by key while the host animates: the mode, the footsteps and the layer may forbid it.
bool MayKeyEdit(KavMaster& master, int part, int t);
// A script is told so, and the part stays where it is.
bool IsScriptedEditRefused(KavMaster& master, int part, int t);
LinkTrackSet GetEditedLinkTracks(KavMaster& master, int part, int link);  // that such an edit keys
// Of the links that the edit changed beside its own. Without keys they would fall back.
LinkTrackSet GetAlsoEditedLinkTracks(const SkeletonRecord& record, int part, int link);
// Keys an edited part from the current posture, which stays as it is.
void KeyEditedPart(KavMaster& master, int part, int t, LinkTrackSet linkTracks);

// While one of these lives, an edit notes which links it changes.
class ChangedLinksScope {
  public:
    ChangedLinksScope();
    ~ChangedLinksScope();
    ChangedLinksScope(const ChangedLinksScope&) = delete;
    ChangedLinksScope& operator=(const ChangedLinksScope&) = delete;
};

// The host's notifications of an edit don't make the rig throw away what it knows.
class EditScope {
  public:
    EditScope();
    ~EditScope();
    EditScope(const EditScope&) = delete;
    EditScope& operator=(const EditScope&) = delete;

  private:
    int former;
};

}  // namespace kavel
