/*
 * Lets the user add nodes of the scene to the table through the host's list of names.
 * PickHostObjects puts the nodes already listed into the exclusion, the host asks Filter about
 * each node and hands the choice to Result, and the chosen ones join the table as free objects.
 */
#include "kavel/files/host_objects/host_object_picking.h"

#include <algorithm>

#include "kavel/files/host_objects/host_object_anims.h"
#include "kavel/keytools/resources.h"
#include "kavel/plugin/master/rig_lookup.h"
#include "kavel/plugin/resource_texts.h"
#include "platform/host/base/cstr.h"
#include "platform/host/base/tab.h"
#include "platform/host/core/core_interface.h"

namespace kavel {
namespace {

bool IsIn(const std::vector<INode*>& nodes, const INode* node) {
    return std::find(nodes.begin(), nodes.end(), node) != nodes.end();
}

}  // namespace

const char* SelectTAVOObjectsF::Title() {
    // Kept in a member because the returned pointer must outlive this call.
    title = LoadResourceCStr(text::Select).Data();
    return title.c_str();
}

bool SelectTAVOObjectsF::Filter(INode* node) {
    if (excludeListed && IsIn(exclusion, node)) return false;
    // Rigs offers only nodes that lead to a master, OrdinaryNodes only those outside rigs,
    // AllNodes everything.
    return mode == Rigs ? GetComNodeMaster(node) != nullptr : mode != OrdinaryNodes || !IsRigNode(node);
}

void SelectTAVOObjectsF::Result(INodeTab& nodes) {
    result.assign(nodes.begin(), nodes.end());
}

bool SelectTAVOObjectsF::Highlight(INode* node) {
    return highlightResult && IsIn(result, node);
}

void HostObjectAnims::PickHostObjects() {
    SelectTAVOObjectsF choice;
    choice.mode = SelectTAVOObjectsF::OrdinaryNodes;
    for (const Object& object : objects) choice.exclusion.push_back(object.node);
    if (!GetCOREInterface()->SelectByName(&choice)) return;
    for (INode* node : choice.result) objects.push_back({node, FreeObject()});
}

}  // namespace kavel
