#include "kavel/plugin/master.h"
#include "kavel/plugin/slave_control.h"
#include "platform/host/scene/node.h"

namespace kavel {

// The centre of mass has none of its own: its controller holds three.
Control* KavMaster::GetPartController(int part, int link) {
    if (!IsStandardPartId(part) && !IsXtraId(part)) return nullptr;
    INode* node = GetNode(part, link);
    Control* control = node ? node->Controller() : nullptr;
    return control && control->ClassID() == SLAVE_CONTROL_CLASS_ID ? control : nullptr;
}

}  // namespace kavel
