// Turn and horizontal keys that follow the footsteps. They are kept relative to the motion that the footsteps
// alone give, which is generated in the rig's scratch record: store before an edit, reapply after it.
#pragma once

class Interval;

namespace kavel {

struct FootprintTrack;
struct HorizontalKeyList;
struct HorizontalKeyRecord;
struct Point;
struct SkeletonRecord;
struct TurnKeyList;
struct TurnKeyRecord;

// Keys there stay as they are.
bool IsLockedInFreeForm(const SkeletonRecord& record, int time);
void StoreTurnKeyOffset(TurnKeyRecord& key, int time, const TurnKeyList& reference);
void StoreTurnKeyOffsets(TurnKeyList& list, const TurnKeyList& reference);
void ReapplyTurnKeys(const SkeletonRecord& record, TurnKeyList& list, const TurnKeyList& reference);
// Positions are kept as an angle against the reference heading and a distance in leg lengths.
void StoreHorizontalKeyPolar(HorizontalKeyRecord& key, int time, const HorizontalKeyList& reference,
                             float legLength, const TurnKeyList& referenceTurn);
void StoreHorizontalKeyPolars(HorizontalKeyList& list, const HorizontalKeyList& reference, float legLength,
                              const TurnKeyList& referenceTurn);
void ReapplyHorizontalKeys(const SkeletonRecord& record, HorizontalKeyList& list,
                           const HorizontalKeyList& reference, float legLength,
                           const TurnKeyList& referenceTurn);

void BuildFootstepMotionInScratch(SkeletonRecord& record);
void UpdateFootstepMotionInScratch(SkeletonRecord& record);  // unless it is there, of these footsteps

// All keys of the rig.
void RefitComKeysToFootsteps(SkeletonRecord& record);    // stores
void ReapplyComKeysToFootsteps(SkeletonRecord& record);  // reapplies
// The posed body goes from where it is at one time to the same place over the footsteps at another.
void MoveBodyAlongFootsteps(SkeletonRecord& record, int from, int to);
// Beside the path of the footsteps, as the keys around it are: recorded bodies go beside it.
void PutBesidePath(HorizontalKeyList& list, int key);
// Of a body whose keys lie beside another path than they were made for: a gait's keys tell how far that has
// moved, and what an animator posed between them goes along.
void TakePosesAlongPath(HorizontalKeyList& list);
// New keys between two times have the body on its way. Where it is posed beside that a moment before or after
// them it comes from there, or goes on there, at a pace: it would jump.
void JoinBesidePath(HorizontalKeyList& list, int from, int to);

// An animator who takes the body aside means the way there and back, too: the gait's keys right beside a
// changed pose follow it.
void FollowPosesAside(SkeletonRecord& record, const Interval& changed);

}  // namespace kavel
