// Leg keys that follow their footsteps. Before footsteps change, every key stores where the foot is relative
// to its footstep frame; afterwards the keys are made anew from that.
//
// Sides count from the right leg. Times are ticks, both ends of a range included.
#pragma once

#include <array>

#include "kavel/engine/math/values.h"

namespace kavel {

struct FootprintTrack;
struct LimbKeyList;
struct LimbKeyRecord;
struct LimbRecord;
struct SkeletonRecord;

// Between a key's place in the world (pivot and foot rotation) and the one relative to its footstep, which is
// counted in leg lengths.
void FootstepKeyToWorld(LimbKeyRecord& key, const FootprintTrack& track, int side, float legLength, int time);
void FootstepKeyFromWorld(LimbKeyRecord& key, const FootprintTrack& track, int side, float legLength,
                          int time);
// Where a foot in the air belongs by that, in the world.
Point GetKeyedPlace(const LimbKeyRecord& key, const FootprintTrack& track, int side, float legLength,
                    int time);

// Between a key's place in the body and in the world. Positions change only in the air and off the IK.
void UpdateLegKeyWorldFromBody(SkeletonRecord& record, int side, int key);
void UpdateLegKeyBodyRotation(SkeletonRecord& record, int side, int key);  // turns no foot over in the air

// Every key of a range: store before an edit, adapt after it.
void UpdateLegKeysFromFootsteps(SkeletonRecord& record, int from, int to);
void StoreLegKeyOnFootsteps(SkeletonRecord& record, int side, int key);  // the same for one
void StoreLegKeysOnFootsteps(SkeletonRecord& record);  // and for all, on those footsteps that have keys
// A key that an edit inserts leads where the keys beside it lead, also when the footsteps are changed back.
void StoreLegKeyBetweenOthers(SkeletonRecord& record, int side, int key);
void AdaptLegKeysToFootsteps(SkeletonRecord& record, int from, int to);
bool IsLegLocked(int side);  // its keys in the air stay as they are
void AdaptLegKeyToFootsteps(SkeletonRecord& record, int side, int key);

// Whether a posed foot that turns about the point on which it stood at the key before turns into the ground:
// the heel about the toes, or they about it. A foot that was keyed a little too low stays there.
bool SinksAboutFormerPivot(const LimbRecord& leg, int key, const Point& ownPlace);

// After other footsteps came or went, which the footsteps' frames depend on: where and how a foot was keyed
// on the former ones stays its place, however it was lifted or rolled to fit the body's motion.
void KeepKeyedFeet(SkeletonRecord& record, const std::array<LimbKeyList, 2>& formerKeys,
                   const FootprintTrack& former);

// True when the foot is held by IK at a time: the touch-down key before it says so.
bool LegKeyHasIKBlend(const SkeletonRecord& record, int side, int time);

}  // namespace kavel
