/*
 * Keeps one shared set of creation settings, with a row of values for each gait, and picks the
 * side of the next footstep.
 */
#include "kavel/footsteps/creation_settings.h"

#include "kavel/engine/rig/footprint_track.h"

namespace kavel {

void MultFprintParams::init(int gait) {
    // The old values are kept because the next line resets everything. A gait outside 1 to 3 gets
    // back its actual lengths and cycles, but its other values become the defaults.
    const MultFprintParams old = *this;
    *this = MultFprintParams();
    struct Stride {
        float actual, relative;
        int frames;
    };
    static constexpr Stride STRIDES[] = {{27.108f, 0.75f, 15}, {54.217f, 1.5f, 15}, {86.747f, 2.4f, 20}};
    if (gait >= 1 && gait <= 3) {
        const Stride& stride = STRIDES[gait - 1];
        actualStrideLength1 = actualStrideLength2 = stride.actual;
        paramStrideLength1 = paramStrideLength2 = stride.relative;
        cycle1 = cycle2 = stride.frames * kGaitFrame;
    } else {
        actualStrideLength1 = old.actualStrideLength1;
        actualStrideLength2 = old.actualStrideLength2;
        cycle1 = old.cycle1;
        cycle2 = old.cycle2;
    }
}

void FootstepCreationSettings::Reset() {
    gait = 1;
    for (int i = 0; i < 3; ++i) rows[i].init(i + 1);
}

FootstepCreationSettings& GetFootstepCreationSettings() {
    static FootstepCreationSettings settings;
    return settings;
}

void ContinueWithOtherFoot(const FootprintTrack& track) {
    // Sides are 0 and 1, so 1 minus the last side is the other foot: after a left one (1) comes 0.
    GetFootstepCreationSettings().nextSide = track.count > 0 ? 1 - track.sides[track.count - 1] : 1;
}

MultFprintParams* GetMultFprintParams(int gait) {
    return gait >= 1 && gait <= 3 ? &GetFootstepCreationSettings().rows[gait - 1] : nullptr;
}

}  // namespace kavel
