#include "kavel/workbench/curve_display.h"

#include "kavel/engine/keys/part_ids.h"
#include "platform/host/scene/node.h"

namespace kavel {

INode* CurveDisplay::ReferenceNode() const {
    return static_cast<INode*>(referenceNode.Get());
}

bool IsComPositionPart(int part) {
    return part == part::Vertical || part == part::Horizontal;
}

}  // namespace kavel
