// The stretch of time that a rig's keys and footsteps take.
#pragma once

class Interval;

namespace kavel {

class KavMaster;

Interval GetFootstepRange(KavMaster& rig);  // unless it was set by hand, from the first to the last one
void ExtendAnimRangeToMotion(KavMaster& rig);
bool HasNoFootsteps(KavMaster& rig);
bool HasFootstepBeforeZero(KavMaster& rig);
bool HasKeyBeforeZero(KavMaster& rig);
void SyncLinkKeyTimes(KavMaster& rig);
void SyncLinkTrackCounts(KavMaster& rig);
void ClearKeyTrackCopiedFlags(KavMaster& rig);

}  // namespace kavel
