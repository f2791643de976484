// Tracks of a layer that make its rig move as a copy does.
#pragma once

#include <functional>
#include <vector>

#include "kavel/copypaste/pasted_part.h"

namespace kavel {

struct SkeletonRecord;

// A track is pasted as a whole, of which the copy may name a single link: of an arm its fingers come along,
// of the head the neck. The motion has the rig's structure.
std::vector<PastedPart> FindWholeTracks(const SkeletonRecord& layer, const SkeletonRecord& motion,
                                        const std::vector<PastedPart>& parts, bool mirrors);

// The layer gets what the motion below lacks for that, wherever one of the two has keys, and where the way
// between them would be another one. pose puts the copy's posture at a time onto the layer's record, which
// stands as the layers move it then.
void KeyOffsets(SkeletonRecord& layer, const SkeletonRecord& motion, const std::vector<PastedPart>& parts,
                const std::function<void(int time)>& pose);

}  // namespace kavel
