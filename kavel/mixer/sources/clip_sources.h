// Clips and the sources that they play.
#pragma once

#include <memory>

#include "kavel/mixer/clip.h"

namespace kavel {

class MXtrack;
class ReservoirState;

// There is none, or it could not be read.
inline bool LacksSource(const MXclip& clip) {
    return !clip.source || clip.source->unloaded;
}

// A new clip behind those of the track, as an undo step, with the reservoir as it was before the source was
// found. On transition tracks the gap has no effect.
void AppendClipWithGap(MXtrack& track, std::shared_ptr<BaseRsvrClip> source, const ReservoirState& former,
                       int gap);
int UsualClipGap();

}  // namespace kavel
