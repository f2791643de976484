/*
 * Finds the node that positions are measured from, if it is still in the scene, and recognizes the
 * centre of mass's position parts.
 */
#include "kavel/workbench/curve_display.h"

#include "kavel/engine/keys/part_ids.h"
#include "platform/host/scene/node.h"

namespace kavel {

INode* CurveDisplay::ReferenceNode() const {
    auto* node = static_cast<INode*>(referenceNode.Get());
    return node && node->InScene() ? node : nullptr;  // undo keeps deleted ones
}

bool IsComPositionPart(int part) {
    return part == part::Vertical || part == part::Horizontal;
}

}  // namespace kavel
