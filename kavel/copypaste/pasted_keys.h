// The keys that a paste sets: of which parts, and with which tension, bias, continuity and eases.
#pragma once

#include <vector>

#include "kavel/copypaste/pasted_part.h"
#include "kavel/engine/keys/key_track.h"
#include "kavel/plugin/keying/key_working_set.h"

namespace kavel {

class CopyInfo;
class KavMaster;
struct SkeletonRecord;

// A layer sets no keys of limbs that it keeps in their place. The user is told; the others are returned.
PartFlags LeaveOutLockedLimbs(KavMaster& rig, std::vector<PastedPart>& parts);

// What a key at the time would get from its neighbours. excludeKeyAtTime: a key that lies there counts for
// nothing.
TCBParams GetKeyParamsAtTime(const KeyTrack& track, int time, int linkTrack, bool excludeKeyAtTime);

// The link tracks of pasted links that have a key at the time.
LinkTrackMasks RecordExistingKeys(const SkeletonRecord& record, const std::vector<PastedPart>& parts,
                                  int time);

// After the keys were set. `existing` is what was recorded before.
void ApplyPastedKeyParams(SkeletonRecord& record, const std::vector<PastedPart>& parts,
                          const LinkTrackMasks& existing, const CopyInfo& copy, int pasteMode, int time);

}  // namespace kavel
