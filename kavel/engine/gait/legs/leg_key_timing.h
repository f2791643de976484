// Leg keys follow the footsteps of their own foot: a key in the middle of a footstep stays there when the
// footstep moves or changes its length.
#pragma once

namespace kavel {

struct FootprintTrack;
struct Key;
struct SkeletonRecord;

// What a stored fraction may lack of a tick. A key in a stretch that stayed must not creep back.
constexpr double kRoundingError = 0.01;

// Run it before the times of footsteps change.
void RecordLegKeyTiming(SkeletonRecord& record);
void RecordLegKeyTiming(const FootprintTrack& footsteps, int side, Key& key, int lastKeyTime);  // of one

// Run it after that, with the same footsteps in the lists.
void RetimeLegKeysToFootsteps(SkeletonRecord& record);

bool IsFootstepEdge(const Key& key);  // it comes down there, or leaves

// When a leg key was when its place was recorded, and whether it is elsewhere in time now.
int GetFormerTime(const Key& key);
bool IsMovedInTime(const Key& key);

}  // namespace kavel
