// Motion made from footsteps: the legs. First the poses at gait events, then the keys between them, then what
// is done to all leg keys.
#pragma once

#include "kavel/engine/math/values.h"

namespace kavel {

struct LimbKeyList;
struct SkeletonRecord;

// At a gait event. mode: the segment's flight mark.
// How far the body leans over a leg, from the hip to the foot.
float ComputeTransitionLean(const SkeletonRecord& record, int segment, int side, const Vec& a, const Vec& b,
                            int mode);
// The pitch of the direction from b to a, seen in the frame of a heading and a lean.
float GetDirectionAngleInFrame(const Vec& a, const Vec& b, float heading, float lean);
// The leg's phase, and in the air its target half-way to the point.
void SetLegStateFromTransition(SkeletonRecord& record, int segment, int side, const Point& point, int mode);
// Lifts the heel until the leg reaches its footstep.
void FitLegReachAtTransition(SkeletonRecord& record, int side, int time, float scale);

// Keys between the events.
void InsertMidSwingLegKeys(SkeletonRecord& record, int from, int to);
void InsertLegKeysAfterTouchDown(SkeletonRecord& record, int from, int to);

// All leg keys.
void ShapeSwingLegKeys(SkeletonRecord& record);  // feet that swing are lifted, the more the faster
void UpdatePlantedFootHeadings(SkeletonRecord& record, int from, int to);
void UpdateLegKeyWorldTargets(SkeletonRecord& record, int from, int to);
void CurlToesForLowFeet(SkeletonRecord& record);
void RecomputeLegKeyKneeAngles(SkeletonRecord& record);
// A figure's knees may bend back, as a bird's seem to. The keys of one whose knees do, or don't, come to bend
// as this one's.
void FlipLegKeysToKneeDirection(SkeletonRecord& record, bool bendBack);
bool DoFiguresKneesBendBack(const SkeletonRecord& record);
// Told by the first ones, of somebody who stands upright.
bool DoLegKeysBendBack(const SkeletonRecord& record);

// Run it after leg keys were deleted: a foot swings from one footstep to the next, plainly when none of its
// own keys there is left. It would slide over the ground. Where footsteps lie closer together than that, in
// leg lengths, it stays down: keys that go on holding it make one footstep of them.
void RenewLostSwings(SkeletonRecord& record, float stays = 0);

// The lift-off key before and the touch-down key after a key; without one the first or last key.
void FindSwingKeyRange(const LimbKeyList& list, int key, int* first, int* last);
int FindFootstepStartKey(const LimbKeyList& list, int key);

bool IsFacingTravelAfter(const SkeletonRecord& record, int time);  // by the next key of the body

}  // namespace kavel
