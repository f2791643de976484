// Clips and the sources that they play.
#pragma once

#include <memory>

#include "kavel/mixer/clip.h"

namespace kavel {

class MXtrack;

// There is none, or it could not be read.
inline bool LacksSource(const MXclip& clip) {
    return !clip.source || clip.source->unloaded;
}

// A new clip behind those of the track, as an undo step. On transition tracks the gap has no effect.
void AppendClipWithGap(MXtrack& track, std::shared_ptr<BaseRsvrClip> source, int gap);
int UsualClipGap();

}  // namespace kavel
