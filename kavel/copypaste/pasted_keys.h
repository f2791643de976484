// How the rig moves through the keys that a paste sets: which tension, bias, continuity and eases they get.
#pragma once

#include <vector>

#include "kavel/copypaste/pasted_part.h"
#include "kavel/engine/keys/key_track.h"
#include "kavel/plugin/keying/key_working_set.h"

namespace kavel {

class CopyInfo;
struct SkeletonRecord;

enum PasteMode : int {
    DefaultKeys,       // smooth ones without eases
    CopiedKeys,        // as the copied parts moved; limbs are held as they were in the copy
    InterpolatedKeys,  // new keys as their neighbours, others stay
};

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
