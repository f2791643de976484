// How a rig's nodes show their objects and bones, by the choice for the whole rig.
#pragma once

#include "platform/host/scene/node.h"

namespace kavel {

struct NodeDisplay {
    int boneDisplay = INode::BONE_OFF;
    bool hidden = false;
};

constexpr bool AreObjectsShown(int boneDisplay) {
    return boneDisplay == 1 || boneDisplay == 3;
}
constexpr bool AreBonesShown(int boneDisplay) {
    return boneDisplay == 2 || boneDisplay == 3;
}

constexpr NodeDisplay NodeDisplayForBody(bool bonesShown, bool objectsShown) {
    if (bonesShown) return {objectsShown ? INode::BONE_WITH_OBJECT : INode::BONE_ONLY, false};
    return {INode::BONE_OFF, !objectsShown};
}

// The ends of chains have nothing to show but their bones.
constexpr NodeDisplay NodeDisplayForDummy(bool bonesShown, bool objectsShown) {
    return bonesShown ? NodeDisplay{INode::BONE_ONLY, false} : NodeDisplay{INode::BONE_OFF, true};
}

}  // namespace kavel
