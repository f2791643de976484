/*
 * Lists a rig's track controllers, first the fixed parts in RIG_TRACK_ORDER and then the Xtras,
 * leaving out links without a node or controller and, if asked, those whose node isn't selected.
 */
#include "kavel/curves/rig_tracks.h"

#include "kavel/plugin/master.h"
#include "kavel/plugin/slave_control.h"
#include "platform/host/scene/node.h"

namespace kavel {

std::vector<KavSlaveControl*> CollectRigPartControllers(KavMaster& master, bool selectedOnly) {
    std::vector<KavSlaveControl*> controllers;
    const auto collect = [&](int id) {
        const int digits = IsDigitPartId(id) ? master.GetPartDigitCount(id) : 1;
        // Links of digits are numbered on from one digit to the next: 5 digits of 3 links run from
        // 0 to 14.
        for (int link = 0; link < master.GetPartLinkCount(id) * digits; ++link) {
            INode* node = master.GetNode(id, link);
            if (!node || (selectedOnly && !node->Selected())) continue;
            if (Control* control = master.GetPartController(id, link))
                controllers.push_back(static_cast<KavSlaveControl*>(control));
        }
    };
    for (int id : RIG_TRACK_ORDER) collect(id);
    for (int i = 0; i < master.GetXtraNodeCount(); ++i) collect(XtraIndexToId(i));
    return controllers;
}

}  // namespace kavel
