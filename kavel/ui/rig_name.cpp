// The name of a rig: that of its centre of mass, from which the names of all its nodes are made.
#include "kavel/figure/node_names.h"
#include "kavel/motionflow/moflow.h"
#include "kavel/plugin/master/master.h"
#include "kavel/plugin/undo/rig_undo.h"
#include "kavel/ui/page_controls.h"
#include "kavel/ui/resources.h"
#include "platform/host/scene/node.h"

namespace kavel {

const char* KavMaster::GetRootName() {
    INode* centre = records.record ? GetNode(part::Horizontal, 0) : nullptr;
    return centre ? centre->Name() : nullptr;
}

void KavMaster::SetRootName(const char* name, bool renameNodes) {
    INode* centre = records.record ? GetNode(part::Horizontal, 0) : nullptr;
    if (!centre || !name) return;
    const RigEdit step(*this, text::Rename);
    centre->SetName(name);
    if (sources.moflow->master) sources.moflow->UpdateGraphTitleAfterRename();
    if (renameNodes) RenameAllNodes(*this);
    ShowText(PageMain, main_page::NameField, name);
    NotifyDependents(Interval::AllTime(), PART_ALL, MESSAGE_NAME_CHANGED);
}

}  // namespace kavel
