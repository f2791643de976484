// Leg keys follow the footsteps of their own foot: a key in the middle of a footstep stays there when the
// footstep moves or changes its length.
#pragma once

#include <array>
#include <optional>
#include <vector>

#include "kavel/engine/keys/step_lists.h"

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

// When a leg key was when that was recorded, and whether it is elsewhere in time now.
int GetFormerTime(const Key& key);
bool IsMovedInTime(const Key& key);
std::array<std::vector<int>, 2> GetTimesOfMovedKeys(const SkeletonRecord& record);  // by side

// When a foot stands by its landings and lift-offs, after keys were moved: these follow one another as
// before. One that was moved past another that stayed counts as if it had stayed, too; all other keys of the
// leg have no say. Nothing where keys of landings or lift-offs are gone.
std::optional<StepList> FindStepsOfMovedKeys(const SkeletonRecord& record, int side);

// Nobody kicks his foot forward within a frame: where a lift-off comes so late, the next landing does, too,
// and a foot that lands so early leaves earlier. Both were moved where they should be.
void LeaveTimeToSwing(const SkeletonRecord& record, int side, StepList& steps);

// Keys that weren't moved keep their places on these footsteps and between them. Where they stayed the foot
// would dash past them, or kick.
void RetimeLegKeysToMovedOnes(SkeletonRecord& record, int side, const FootprintTrack& footsteps);

}  // namespace kavel
