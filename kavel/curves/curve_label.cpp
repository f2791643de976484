#include "kavel/curves/curve_label.h"

#include "kavel/plugin/controllers/slave_control.h"
#include "kavel/plugin/resource_texts.h"
#include "platform/host/base/cstr.h"
#include "platform/host/scene/node.h"

namespace kavel {

std::string MakeCurveLabel(KavSlaveControl& track, int shown) {
    constexpr int OF = 40384;
    INode* node = track.GetNode();
    if (!node) return "";
    return std::string(LoadResourceCStr(shown).Data()) + " " + LoadResourceCStr(OF).Data() + " " +
           node->Name();
}

}  // namespace kavel
