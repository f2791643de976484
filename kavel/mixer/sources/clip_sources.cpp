/*
 * Appends a clip to a track as one undo step and moves it when the wanted gap differs from the
 * usual one.
 */
#include "kavel/mixer/sources/clip_sources.h"

#include <algorithm>
#include <utility>

#include "kavel/mixer/mix_edit.h"
#include "kavel/mixer/resources.h"
#include "kavel/mixer/track.h"
#include "platform/host/core/scene_time.h"

namespace kavel {

int UsualClipGap() {
    constexpr int kFrames = 5;
    // With 160 ticks per frame this is 800 ticks.
    return kFrames * GetTicksPerFrame();
}

void AppendClipWithGap(MXtrack& track, std::shared_ptr<BaseRsvrClip> source, const ReservoirState& former,
                       int gap) {
    const MixEdit edit(*track.mixer, text::AddClip, &former);
    MXclip& clip = track.AppendClipFromSource(std::move(source));
    // The first clip has no neighbour to keep a gap from.
    if (track.tracktype == kLayerTrack && track.rowA.size() > 1 && gap != UsualClipGap()) {
        clip.TakeSnapshot();
        // Only the difference is shifted: with a usual gap of 800, a gap of 1000 moves the clip by
        // 200, and 0 or less by -800.
        clip.ShiftBy(std::max(gap, 0) - UsualClipGap());
    }
}

}  // namespace kavel
