// Extra chains for other plug-ins and scripts, which know them by their nodes. What isn't possible gives null
// or false.
#include <algorithm>

#include "kavel/copypaste/layer_commands.h"
#include "kavel/engine/rig/part_accessors.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/figure/node_names.h"
#include "kavel/figure/xtra_chains.h"
#include "kavel/figure/xtra_list.h"
#include "kavel/figure/xtra_names.h"
#include "kavel/figure/xtras_panel.h"
#include "kavel/plugin/master/change_notification.h"
#include "kavel/plugin/master/master.h"
#include "kavel/plugin/master/rig_lookup.h"
#include "kavel/plugin/modes/figure_mode.h"
#include "kavel/plugin/modes/mode_switches.h"
#include "kavel/plugin/undo/rig_undo.h"
#include "kavel/ui/motion_panel.h"

namespace kavel {
namespace {

// Lets outside code make, mirror, delete, attach and name extra chains through their scene nodes.
// Calls that take a node turn it into an index in the current record, and -1 ends them early.
// Mirroring, deleting and attaching also need MayShapeFigure. SortXtras can reorder the chains, so
// an index found before it must not be used after it; the node stays good.
struct XtraLink {
    int index = -1;
    int link = 0;
};

// A node of another rig, a part that is no extra chain, or a chain the record lacks gives index
// -1. Test the index, since link is 0 then as well as for a first node.
XtraLink FindXtraLink(KavMaster& master, INode* node) {
    int part = 0, link = 0;
    if (GetMasterPartLink(node, &part, &link) != &master || !IsXtraId(part)) return {};
    return master.records.record && HasXtra(*master.records.record, XtraIdToIndex(part))
               ? XtraLink{XtraIdToIndex(part), link}
               : XtraLink{};
}

// By its first node.
int FindXtra(KavMaster& master, INode* node) {
    const XtraLink found = FindXtraLink(master, node);
    return found.link == 0 ? found.index : -1;
}

bool MayShapeFigure(KavMaster& master) {
    // The record is tested first, since callers go on to dereference it once this is true.
    return master.records.record && (master.records.record->figureMode || master.IsBeingCreated());
}

void RefreshXtraLists(KavMaster& master) {
    const MotionPanel& panel = GetMotionPanel();
    if (panel.pages[PageCreationStructure].window || panel.pages[PageFigureStructure].window)
        FillXtraListBox(master);
}

}  // namespace

INode* KavMaster::CreateXtra(int links, const char* name) {
    INode* node = AddXtraChain(*this, links, part::Horizontal, 0);
    if (node) SetXtraName(node, name);
    return node;
}

INode* KavMaster::CreateXtraOpposite(INode* node, bool withChildren) {
    if (!MayShapeFigure(*this)) return nullptr;
    // Any link of the chain will do here, unlike in DeleteXtra, which wants the first node.
    const int first = FindXtraLink(*this, node).index;
    if (first < 0) return nullptr;
    const SkeletonRecord& record = *records.record;
    if (!withChildren && GetXtra(record, first)->side) return nullptr;
    SaveUndo(*this, 0);
    const int level = GetXtra(record, first)->treeLevel;
    const int count = withChildren ? GetXtraCount(record) : first + 1;  // new ones come after these
    bool isMade = false;
    // Runs once without children. With them it goes on while chains lie deeper than the first:
    // levels 1, 2, 3, 1 take three chains and stop at the fourth. This relies on children standing
    // right after their parent.
    for (int i = first; i < count && (i == first || GetXtra(record, i)->treeLevel > level); ++i)
        isMade |= AddOppositeXtra(*this, i);
    SortXtras(*this);
    TellRigChanged(*this, RigChange::Structure);
    RefreshXtraLists(*this);
    return isMade ? GetXtraOpposite(node) : nullptr;
}

INode* KavMaster::GetXtraOpposite(INode* node) {
    const XtraLink found = FindXtraLink(*this, node);
    const XtraRecord* xtra = found.index >= 0 ? GetXtra(*records.record, found.index) : nullptr;
    // Gives the link of the same number over there, so link 2 leads to link 2. A chain whose side
    // is 0 gives null.
    return xtra && xtra->side ? GetNode(XtraIndexToId(xtra->oppositeIndex), found.link) : nullptr;
}

bool KavMaster::DeleteXtra(INode* node) {
    const int index = MayShapeFigure(*this) ? FindXtra(*this, node) : -1;
    if (index < 0 || !RemoveXtra(*this, index, true)) return false;
    SortXtras(*this);
    XtraList& list = GetXtraListOf(*this);
    const bool anySelected =
        std::any_of(list.xtras.begin(), list.xtras.end(), [](const auto& entry) { return entry.selected; });
    // Choosing anew is needed only when neither a current nor a selected entry is left. An empty
    // list has no entry 0 to write to.
    if (list.current == -1 && !anySelected && !list.xtras.empty()) {
        list.current = 0;
        list.xtras[0].selected = true;
    }
    TellRigChanged(*this, RigChange::Structure);
    RefreshXtraLists(*this);
    return true;
}

bool KavMaster::AttachXtra(INode* node, INode* parent) {
    const int index = MayShapeFigure(*this) ? FindXtra(*this, node) : -1;
    // Checked before SaveUndo, so that a refused attachment saves nothing.
    if (index < 0 || !CanAttachXtraToNode(*this, XtraIndexToId(index), parent)) return false;
    SaveUndo(*this, 0);
    AttachXtraToNode(*this, index, parent, GetXtraList().resetOrientation, true);
    return true;
}

void KavMaster::SetXtraName(INode* node, const char* name) {
    const int index = FindXtra(*this, node);
    if (index < 0) return;
    SaveUndo(*this, 0);
    // The name is set in each collected layer, so that they agree on it; null becomes an empty
    // name.
    for (SkeletonRecord* layer : CollectLayers(*this)) SetXtraRecordName(*layer, index, name ? name : "");
    RenameXtraNodes(*this, index);
    // Clips go by number. In figure mode they wait until it ends.
    if (SortXtras(*this) && !records.record->figureMode)
        RefitClipsToFigure(*this, modeSwitches.ScaleStrideMode);
    RefreshXtraLists(*this);
}

const char* KavMaster::GetXtraName(INode* node) {
    const int index = FindXtra(*this, node);
    // The text isn't copied for the caller, who shouldn't keep the pointer over a rename or a
    // sort.
    return index >= 0 ? GetXtra(*records.record, index)->name : nullptr;
}

}  // namespace kavel
