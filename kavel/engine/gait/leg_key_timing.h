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

// Whether a leg key is elsewhere in time than when that was recorded.
bool IsMovedInTime(const Key& key);

// Run it after that, with the same footsteps in the lists.
void RetimeLegKeysToFootsteps(SkeletonRecord& record);

// After keys of landings and lift-offs were moved, before the footsteps take these times: the other keys of a
// swing keep their places in it. Where they stayed the foot would dash past them, or kick. Without the time
// to swing at all, the footstep at the other end begins later, or ends earlier.
void RetimeSwingsToMovedKeys(SkeletonRecord& record);

}  // namespace kavel
