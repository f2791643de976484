// Footsteps come and go, and the motion with them.
#pragma once

#include <functional>

class BitArray;

namespace kavel {

struct FootstepSearchSettings;
struct SkeletonRecord;

// Limbs may hold on to objects of the scene, which the engine can't see: whoever calls it has them come to
// where they are at a time.
using BringObjects = std::function<void(int time)>;

// Those that have none get it, joined to that of the footsteps around them. A rig that was posed freely walks
// on its footsteps from now on.
void MakeMotionForNewFootsteps(SkeletonRecord& record, const BringObjects& bringObjectsTo);

// A file brought these footsteps, and nothing else. With adapt they are fitted to the figure.
void WalkOnReadFootsteps(SkeletonRecord& record, bool adapt);

// The doomed ones go. The motion ends with those that are left; over gaps between them people jump, or are
// posed freely.
void RemoveFootsteps(SkeletonRecord& record, const BitArray& doomed, const FootstepSearchSettings& search,
                     const BringObjects& bringObjectsTo);

}  // namespace kavel
