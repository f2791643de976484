// A node's row in the track view.
#include <cmath>

#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/footsteps/resources.h"
#include "kavel/plugin/controllers/key_painter.h"
#include "kavel/plugin/controllers/slave_control.h"
#include "kavel/plugin/controllers/track_label.h"
#include "kavel/plugin/extra_tracks/sub_anim_options.h"
#include "kavel/plugin/extra_tracks/sub_anims.h"
#include "kavel/plugin/extra_tracks/track_queries.h"
#include "kavel/plugin/keying/node_keys.h"
#include "kavel/plugin/master/master.h"

namespace kavel {

int KavSlaveControl::PaintTrack(ParamDimension*, HDC dc, const RECT& track, const RECT& paint, float zoom,
                                int scroll, unsigned flags) {
    constexpr int MARGIN = 8;
    constexpr unsigned SHOW_SELECTION = 1;
    const NodeKeys keys(*this);
    // The zoom divides below, so zero or less leaves the row empty.
    if (!keys || zoom <= 0) return 1;
    // Motion flow is asked first, so its text wins when mixer mode is on too.
    if (IsDrivenByMotionFlow(*master)) {
        DrawTrackLabel(dc, track, text::MotionFlowMovesRig);
        return 1;
    }
    if (master->modes.mixerMode) {
        DrawTrackLabel(dc, track, text::MixerMovesRig);
        return 1;
    }
    // Undoes the mapping from time to pixel used for the keys. With zoom 0.5 and scroll 20, x 30
    // gives 50 / 0.5 = time 100, and time 100 gives 50 - 20 = x 30.
    const auto timeAt = [=](int x) { return std::floor((double(x) + scroll) / zoom + 0.5); };
    // A key just outside the painted part still reaches into it, so the range is wider by the
    // margin: 16 units of time on either side at zoom 0.5.
    const double first = timeAt(paint.left - MARGIN), last = timeAt(paint.right + MARGIN);
    const int y = (track.top + track.bottom) / 2;
    KavKeyPainter painter(dc, *this);
    for (int i = 0; i < keys.track->GetNumKeys(); ++i) {
        const Key& key = keys.track->keys[i];
        const int time = keys.TimeOf(key);
        if (time <= first || time > last || !keys.Has(i)) continue;
        const int x = int(std::floor(double(time) * zoom + 0.5)) - scroll;
        painter.DrawKey(x, y, key, flags & SHOW_SELECTION && keys.IsSelected(key));
    }
    // Drawn after the keys and so on top of them, without the range check, and as selected
    // whenever the flag asks for it.
    for (const KeyClone& clone : clones)  // being dragged
        painter.DrawKey(int(std::floor(double(keys.TimeOf(clone.key)) * zoom + 0.5)) - scroll, y, clone.key,
                        flags & SHOW_SELECTION);
    return 1;
}

void KavSlaveControl::GetKeyRange(Interval& range, unsigned) {
    range.SetEmpty();
    const int count = NumKeys();
    if (count < 1) return;
    // Relies on the keys being in order of time. Animated extra tracks can only widen this range,
    // as a node without keys has already returned.
    range = {GetKeyTime(0), GetKeyTime(count - 1)};
    if (master->evaluation.extraTrackEnable && subAnimOptions.enableSubAnims && subAnims &&
        subAnims->IsAnimated())
        range += GetAnimTimeRangeRecursive(subAnims);
}

}  // namespace kavel
