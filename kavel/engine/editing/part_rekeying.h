// Keys set again from the posture that the rig has at them.
#pragma once

#include <functional>

#include "kavel/engine/keys/number_set.h"

class Interval;

namespace kavel {

struct KeyTrack;
struct SkeletonRecord;

// Before links with tracks of their own join: every key gets the link tracks that `wanted` names for it, as
// the motion has them there. Where a limb is held, its keys only get their poses: they are keyed as a whole.
void RekeyPartAtOwnKeys(SkeletonRecord& record, int part, const std::function<LinkTrackSet(int key)>& wanted);

// The same figure, rotation modes and footsteps, but no keys: for those of every frame.
void CopyWithoutKeys(SkeletonRecord& destination, const SkeletonRecord& source);
// Gives a part a key in every frame of a time, or from the first to the last of other keys: as `poseAt`
// answers it. Nothing holds a limb there.
void KeyPartInEveryFrame(SkeletonRecord& keyed, int part, const Interval& times,
                         const std::function<const SkeletonRecord&(int time)>& poseAt);
void KeyPartInEveryFrame(SkeletonRecord& keyed, int part, const KeyTrack& keys,
                         const std::function<const SkeletonRecord&(int time)>& poseAt);

}  // namespace kavel
