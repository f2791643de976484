// Where many footsteps were deleted people walk on in the air, which is then posed freely, but by nobody.
#pragma once

#include <vector>

namespace kavel {

struct GaitTransition;
struct SkeletonRecord;

// Whether the upper body moves on between two times as in a gait. Somebody who sits or kneels may do so, too.
bool GoesOnAsInGait(const SkeletonRecord& record, int start, int end);

// Whether that is all that they do between two times. Whoever ducked over footsteps that are gone meanwhile
// still walks there.
bool WalksInAir(const SkeletonRecord& record, int start, int end);

// Over a gap between two footsteps that lasts so long.
bool IsTooLongToJump(const SkeletonRecord& record, int duration);

// Footsteps that are made so have people jump higher. Nobody who walks on over deleted ones wants to.
bool IsLeap(const SkeletonRecord& record, int duration);

// When the footsteps around it, or new ones, come so near that a jump leads there, it is one.
// Where a jump led there formerly the user poses that freely, and still does.
void EndWalksInAir(SkeletonRecord& record, const std::vector<GaitTransition>& former = {});

}  // namespace kavel
