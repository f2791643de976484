/*
 * Starts a limb in a preset pose, with its first joint one radian short of a half turn, about
 * 2.14.
 */
#include "kavel/engine/rig/limb_record.h"

#include <algorithm>

#include "kavel/engine/math/scalars.h"

namespace kavel {

LimbRecord::LimbRecord() {
    constexpr float kUpperRotation[4] = {-0.012077f, 0.043774f, 0.971209f, -0.233861f};
    current.joint[ElbowOrKnee] = kPi - 1;
    current.joint[HorseAnkle] = 0.3f;
    current.upperRotation = LoadRotation(kUpperRotation);
    current.pole = {0, 0, 1, 0};
}

}  // namespace kavel
