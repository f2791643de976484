// From a part of the rig to the controller that has its keys.
#include "kavel/plugin/body_control.h"
#include "kavel/plugin/master.h"
#include "kavel/plugin/slave_control.h"
#include "platform/host/scene/node.h"

namespace kavel {

Control* KavMaster::GetPartController(int part, int link) {
    if (!IsStandardPartId(part) && !IsXtraId(part)) return nullptr;
    INode* node = GetNode(part, link);
    Control* control = node ? node->Controller() : nullptr;
    if (!control) return nullptr;
    if (!IsBodyTrackPartId(part)) return control->ClassID() == SLAVE_CONTROL_CLASS_ID ? control : nullptr;
    if (!(control->ClassID() == BODY_CONTROL_CLASS_ID)) return nullptr;
    auto* body = static_cast<KavBodyControl*>(control);
    return part == part::Vertical ? body->vertical : part == part::Horizontal ? body->horizontal : body->turn;
}

}  // namespace kavel
