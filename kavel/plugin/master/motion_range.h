#pragma once

#include "kavel/plugin/master/master.h"

namespace kavel {

// Queries about keys and footsteps, and ranges of time.
void GetFootstepRange(KavMaster& rig, Interval& range);
void ExtendAnimRangeToMotion(KavMaster& rig);
bool HasNoFootsteps(KavMaster& rig);
bool HasFootstepBeforeZero(KavMaster& rig);
bool HasKeyBeforeZero(KavMaster& rig);
void SyncLinkKeyTimes(KavMaster& rig);
void SyncLinkTrackCounts(KavMaster& rig);
void ClearKeyTrackCopiedFlags(KavMaster& rig);

}  // namespace kavel
