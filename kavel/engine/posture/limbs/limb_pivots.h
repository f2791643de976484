// The point about which a held hand or foot turns: one of seven points of its palm or sole, or the end of a
// digit's link.
//
// Sole pivots: 0 the ankle or wrist, 1 to 3 the back edge, 4 to 6 the front edge. Keys keep pivots in the
// space of the limb's IK object.
#pragma once

#include "kavel/engine/math/values.h"

namespace kavel {

struct LimbKeyRecord;
struct LimbRecord;
struct SkeletonRecord;

// The key holds its hand or foot, at least partly.
bool IsHeld(const LimbKeyRecord& key);

// The last link of an arm, which carries its hand: the world matrix only.
void PlaceForearm(LimbRecord& arm);

// In the frame of the foot, whose x axis points down to the sole and whose y axis points to the toes, or of
// the hand, whose x axis points to the fingers and whose z axis points through the palm.
Point SolePivot(const LimbRecord& limb, int pivot);

// In the world, as forward kinematics left the limb. What the limb does not have is replaced by the nearest
// it has.
Point GetFootPivotPosition(LimbRecord& limb, int solePivot, int digit, int digitLink, bool onDigit);
Point GetPivotOf(LimbRecord& limb, const LimbKeyRecord& key);

// The pivot of the current posture, after forward kinematics; offset leads from it to the limb's end.
void GetLimbPivotWorldPosition(SkeletonRecord& record, LimbRecord& limb, Point& pivot, Vec& offset);

// Moves the limb's end until its pivot lies at a point of IK-object space. Run forward kinematics afterwards.
// With hasLinks the matrices of the limb's links are up to date already.
void PlaceLimbPivotAt(SkeletonRecord& record, LimbRecord& limb, const Point& point, bool hasLinks = false);

// Takes the pivot of the key at or before the time and holds the limb there.
void SetLimbPivotFromKey(SkeletonRecord& record, LimbRecord& limb, int time, bool hasLinks = false);

// The pivots and the target that a key at the time has to store. One that joins the pivot of the key before
// it keeps the hand or foot where it is.
void ComputeLimbPivotAtTime(SkeletonRecord& record, LimbRecord& limb, int time);

// A planted limb stays where the key before it holds it, also where it can't reach for a moment.
bool StaysPlanted(const LimbRecord& limb, int key);
// Whether the limb, as it is posed for the key, is stretched to it. The hand goes on holding it, and the foot
// goes on standing there: the figure may grow again, what it holds come nearer, or the hips be lowered.
bool HoldsOutOfReach(const LimbRecord& limb, int key);

// Whether the limb, as it is posed, has its pivot where the key holds it.
bool IsWhereKeyHoldsIt(const SkeletonRecord& record, LimbRecord& limb, const LimbKeyRecord& key);

// A key knows where the pivot of the one before it lies. When that is another key, because one in between was
// taken out, it has to be found anew; and a key can't join a pivot that lies elsewhere.
void FollowFormerPivot(SkeletonRecord& record, LimbRecord& limb, int key);

// What lay at the time of an anchor, apart from its own key.
enum KeyUnderAnchor : int { NoKey, SlidingUnderAnchor, PlantedUnderAnchor, FreeUnderAnchor };
KeyUnderAnchor GetKeyUnderAnchor(const LimbKeyRecord& key);
// An anchor holds the limb by the key at its time, and frees the one behind it from the pivot before. They
// hold it as before again; one joins a pivot that is still there.
void GiveBackAnchoredKeys(const SkeletonRecord& record, LimbRecord& limb);

// Between keys the knee follows its own curve while the pivot of the foot stays in place. The leg's base in
// the world is up to date.
void KeepLegPivotContinuous(SkeletonRecord& record, int time, int leg);

// There a foot that rolls as on level ground would sink into it or leave it.
bool IsOnTiltedFootstep(const SkeletonRecord& record, int leg, int time);

}  // namespace kavel
