#include "kavel/curves/rig_sample_cache.h"

#include "kavel/engine/keys/part_ids.h"

namespace kavel {

TrackSamples* RigSampleCache::GetSamples(int part, int link) {
    const bool hasCurves = IsStandardPartId(part) || IsXtraId(part);
    return hasCurves && link >= 0 && link < kMaxLinks ? &tracks[{part, link}] : nullptr;
}

QuatTime* RigSampleCache::GetQuatSamples(int part, int link) {
    TrackSamples* samples = GetSamples(part, link);
    return samples ? &samples->rotations : nullptr;
}

PosTime* RigSampleCache::GetPosSamples(int part, int link) {
    TrackSamples* samples = GetSamples(part, link);
    return samples ? &samples->positions : nullptr;
}

}  // namespace kavel
