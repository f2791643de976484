// What the edits of a rig's posture have in common.
//
// An edit changes the current posture of the record and nothing else; keys are made from it afterwards. The
// scene shows the edited posture until it asks for another time.
#pragma once

#include <utility>
#include <vector>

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
// After it: the matrices of all nodes.
void ShowEditedPosture(KavMaster& master);

// The hand or foot is kept in its place.
bool IsHeld(const LimbRecord& limb);
// An object would pull the limb back at once, so the scene shows what was edited as it is.
void ShowEditOfLimb(KavMaster& master, int part);
// After a turn of the body, its pelvis or its spine; other parts leave it as it is. The body balances against the
// bend of its spine, and the node of its centre stays where it is. Held limbs stay too.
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
LinkTrackSet GetEditedLinkTracks(KavMaster& master, int part, int link);  // that such an edit keys
// Of the links that the edit changed beside its own. Without keys they would fall back.
LinkTrackSet GetAlsoEditedLinkTracks(const SkeletonRecord& record, int part, int link);
// Keys an edited part from the current posture, which stays as it is.
void KeyEditedPart(KavMaster& master, int part, int t, LinkTrackSet linkTracks);

// Edits of the body hold the limbs where their keys do. Those that were posed without a key are put back.
class PosedLimbs {
  public:
    PosedLimbs(SkeletonRecord& record, int editedPart, int t);
    void PutBack();

  private:
    struct Limb {
        int part;
        LimbKeyRecord pose;
        Matrix3 end;
        float hold = 1;  // how far it stays there
    };
    SkeletonRecord& record;
    std::vector<Limb> limbs;
};

// Extra tracks that move the body leave feet on their footsteps, and on their way between these: they would jump where
// they lift off and touch down. The keys of such legs know nothing of these tracks. Above the layer whose keys hold a
// limb it stays where it is held, too.
bool KeepsItsPlace(const SkeletonRecord& record, int part, int t);
// The posture that a part's keys are made from: with the extra tracks of others, if they know of these.
void EvaluateForKeysOf(int part, SkeletonRecord& record, KavMaster& master, int t);
class LimbsInPlace {
  public:
    LimbsInPlace(SkeletonRecord& record, int movedPart, int t);
    ~LimbsInPlace();
    LimbsInPlace(const LimbsInPlace&) = delete;
    LimbsInPlace& operator=(const LimbsInPlace&) = delete;

  private:
    struct Limb {
        int part;
        Matrix3 end;
        float hold;
        bool isOnFootsteps;
    };
    SkeletonRecord& record;
    std::vector<Limb> limbs;
};

// On a layer an edit leaves the body where it is, since the layer's keys add to it. Extra tracks aren't among these:
// they move it against the bend of its spine as they do without layers.
class BalancedOnLayer {
  public:
    BalancedOnLayer(SkeletonRecord& record, int movedPart, int t);
    ~BalancedOnLayer();
    BalancedOnLayer(const BalancedOnLayer&) = delete;
    BalancedOnLayer& operator=(const BalancedOnLayer&) = delete;

  private:
    SkeletonRecord& record;
    int t;
    bool isBalanced;
    Point before;
};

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
