// Stretches of leg and arm keys that are cut out, joined and removed.
#pragma once

#include "kavel/engine/keys/number_set.h"
#include "kavel/engine/math/values.h"

namespace kavel {

struct LimbKeyList;
struct SkeletonRecord;

// Puts the source's keys, from its first touch-down on, in place of those that follow the step at the offset.
void SpliceLimbKeysAt(const LimbKeyList& source, LimbKeyList& destination, int offset);
int FindLimbKeySpliceIndex(const LimbKeyList& list, int time);

// The keys from one time to another, which then begin at 0. Before the first time in the air only those count
// that are in the air themselves.
void ExtractLimbKeysInRange(const LimbKeyList& source, LimbKeyList& destination, int from, int firstStep,
                            int to);

// Behind the last key. The places where the limb is held move by the offset.
void AppendLimbKeysShifted(LimbKeyList& destination, const LimbKeyList& source, const Vec& offset);

// Removes the keys of some link tracks. Where IK holds the limb, all its links lose the key.
void ClearLimbLinkKeys(SkeletonRecord& record, int part, LinkTrackSet linkTracks);

}  // namespace kavel
