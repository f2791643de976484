/*
 * Splits each way between neighbouring keys into its shares inside and outside the time, then
 * compares keys per tick on both sides.
 */
#include "kavel/engine/gait/key_density.h"

#include <algorithm>

#include "kavel/engine/keys/key_track.h"

namespace kavel {

void KeyDensity::Add(const KeyTrack& track) {
    const Key* last = nullptr;
    for (const Key& key : track.keys) {
        const bool isWithin = time.Start() < key.time && key.time <= time.End();
        if (!isWithin && key.posedBy == PosedBy::Animator) continue;
        // Keys at the same time would make the way zero and divide by it.
        if (last && last->time < key.time) {
            const double way = key.time - last->time;
            const double shared =
                std::max(std::min(key.time, time.End()) - std::max(last->time, time.Start()), 0);
            within += shared / way;
            beside += 1 - shared / way;
            length += shared;
            lengthBeside += way - shared;
        }
        last = &key;
    }
}

double KeyDensity::Get() const {
    // Ten ways over 100 ticks within and ten over 200 beside give 10 * 200 / (10 * 100) = 2.
    return beside > 0 && length > 0 ? within * lengthBeside / (beside * length) : 1;
}

}  // namespace kavel
