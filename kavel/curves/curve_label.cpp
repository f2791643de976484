/*
 * Joins the shown text, a linking text and the node's name with single spaces.
 */
#include "kavel/curves/curve_label.h"

#include "kavel/curves/resources.h"
#include "kavel/plugin/controllers/slave_control.h"
#include "kavel/plugin/resource_texts.h"
#include "platform/host/base/cstr.h"
#include "platform/host/scene/node.h"

namespace kavel {

std::string MakeCurveLabel(KavSlaveControl& track, int shown) {
    INode* node = track.GetNode();
    if (!node) return "";
    // The first text becomes a std::string because + cannot join two char pointers.
    return std::string(LoadResourceCStr(shown).Data()) + " " + LoadResourceCStr(text::Of).Data() + " " +
           node->Name();
}

}  // namespace kavel
