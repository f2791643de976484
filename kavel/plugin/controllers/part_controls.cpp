/*
 * Finds controllers through the master's node table and tells their class by ClassID before
 * casting. GetTrackControl does the work for GetPartController, which first turns away parts
 * without a track of their own.
 */
#include "kavel/plugin/controllers/part_controls.h"

#include "kavel/engine/rig/all_links.h"
#include "kavel/plugin/controllers/body_control.h"
#include "kavel/plugin/controllers/slave_control.h"
#include "kavel/ui/panel_refresh.h"
#include "platform/host/scene/node.h"

namespace kavel {

Control* GetNodeControl(KavMaster& master, int part, int link) {
    INode* node = master.GetNode(part, link);
    return node ? node->Controller() : nullptr;
}

KavSlaveControl* GetTrackControl(KavMaster& master, int part, int link) {
    Control* control = GetNodeControl(master, part, link);
    if (!control) return nullptr;
    if (control->ClassID() == SLAVE_CONTROL_CLASS_ID) return static_cast<KavSlaveControl*>(control);
    if (control->ClassID() != BODY_CONTROL_CLASS_ID) return nullptr;
    auto* body = static_cast<KavBodyControl*>(control);
    // The three tracks share one node, so the part decides which is meant; a part that is neither
    // Vertical nor Turn gets the horizontal one.
    return part == part::Vertical ? body->vertical : part == part::Turn ? body->turn : body->horizontal;
}

KavSlaveControl* GetPartController(KavMaster& master, int part, int link) {
    return IsStandardPartId(part) || IsXtraId(part) ? GetTrackControl(master, part, link) : nullptr;
}

int CountAllLinks(KavMaster& master, int part) {
    // Without a record the count is 0, so loops over the links do not run.
    return master.records.record ? CountAllLinks(*master.records.record, part) : 0;
}

void TellChanged(Control* control) {
    AskPanelRefresh();
    if (control) control->NotifyDependents(Interval::AllTime(), PART_ALL, MESSAGE_CHANGED);
}

}  // namespace kavel
