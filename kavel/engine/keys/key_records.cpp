/*
 * Assignment for the records whose members must not all be copied blindly. A chain takes over only
 * the links in use, while vertical and turn records leave their spare fields as they were.
 */
#include "kavel/engine/keys/key_records.h"

#include <algorithm>

namespace kavel {

// Links that only this one had come to rest: a chain may have more of them than its keys.
ChainKeyRecord& ChainKeyRecord::operator=(const ChainKeyRecord& other) {
    // Both counts are clamped so that a bad one cannot run past the arrays. Going from 9 values to
    // 6 clears eulers 6 to 8 and resets rotation 2.
    const int former = std::clamp(valueCount, 0, 3 * kMaxChainLinks);
    valueCount = std::clamp(other.valueCount, 0, 3 * kMaxChainLinks);
    std::copy_n(other.eulers, valueCount, eulers);
    std::copy_n(other.rotations, valueCount / 3, rotations);
    if (former > valueCount) {
        std::fill(eulers + valueCount, eulers + former, 0.0f);
        std::fill(rotations + valueCount / 3, rotations + former / 3, Rotation());
    }
    base = other.base;
    return *this;
}

// The copy constructor, being the default one, does bring the spares along.
VerticalKeyRecord& VerticalKeyRecord::operator=(const VerticalKeyRecord& other) {
    for (int leg = 0; leg < 2; ++leg) {
        reach[leg] = other.reach[leg];
        phase[leg] = other.phase[leg];
    }
    comHeight = other.comHeight;
    height = other.height;
    heightFraction = other.heightFraction;
    legFraction = other.legFraction;
    ballisticTension = other.ballisticTension;
    dynamicsBlend = other.dynamicsBlend;
    return *this;
}

TurnKeyRecord& TurnKeyRecord::operator=(const TurnKeyRecord& other) {
    rotation = other.rotation;
    relativeRotation = other.relativeRotation;
    std::copy_n(other.eulers, 4, eulers);
    support = other.support;
    return *this;
}

}  // namespace kavel
