// How host objects go over into the next clip, taken from another one.
#include <algorithm>

#include "kavel/mixer/clip.h"

namespace kavel {

// Copies every setting but isSet: with isSet 0 here and 1 in the other, the values are taken over
// and isSet stays 0.
void ClipTransitionSettings::Assign(const ClipTransitionSettings& other) {
    const int wasSet = isSet;
    *this = other;
    isSet = wasSet;
}

// Gives the place in velocityBlends of the parent noted for this sub-blend, or -1 when it isn't
// among them. The index isn't checked, so it must be below the size of subBlendNodesParents.
int ClipTransitionSettings::FindSubBlendParent(std::size_t subBlend) const {
    const auto place =
        std::find(velocityBlends.begin(), velocityBlends.end(), subBlendNodesParents[subBlend]);
    return place == velocityBlends.end() ? -1 : int(place - velocityBlends.begin());
}

// Unlike Assign, this turns isSet on. The sub-blends stay as they were, so their parents may be
// missing from the new list.
void ClipTransitionSettings::CopyVelocityBlendsFrom(const ClipTransitionSettings& other) {
    isSet = 1;
    velocityBlends = other.velocityBlends;
    rotation = other.rotation;
    position = other.position;
    std::copy_n(other.angles, 3, angles);
    blendPositionsBefore = other.blendPositionsBefore, blendPositionsAfter = other.blendPositionsAfter;
    blendRotationsBefore = other.blendRotationsBefore, blendRotationsAfter = other.blendRotationsAfter;
}

// Nodes and parents are taken together, since FindSubBlendParent looks a parent up by the
// sub-blend's index.
void ClipTransitionSettings::CopySubBlendsFrom(const ClipTransitionSettings& other) {
    isSet = 1;
    subBlendNodes = other.subBlendNodes;
    subBlendNodesParents = other.subBlendNodesParents;
}

void ClipTransitionSettings::CopyFocusFrom(const ClipTransitionSettings& other) {
    isSet = 1;
    focusNodes = other.focusNodes;
}

}  // namespace kavel
