/*
 * Ties a rig to its scene nodes through the host's references, and empties its node tables when
 * one of those nodes is deleted. References 0 and 1 are the parameter blocks, 2 is the node of the
 * rig to retarget from, and node monitors follow from 3 on. A monitor that is set, or that gets
 * its node, writes the node into the tables. RebuildNodeRefs goes the other way, from tables to
 * monitors, and keeps nodeRefsReady at 0 meanwhile so that the monitors' messages change nothing.
 * The parameter blocks are also what the rig offers as sub-animations.
 */
#include "kavel/plugin/master/master_references.h"

#include <algorithm>

#include "kavel/engine/rig/part_accessors.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/figure/node_names.h"
#include "kavel/keytools/pages/key_info_dialog.h"
#include "kavel/mixer/mixer.h"
#include "kavel/mixer/window/mixer_main.h"
#include "kavel/motionflow/moflow.h"
#include "kavel/motionflow/shared_flow.h"
#include "kavel/plugin/class_descriptors.h"
#include "kavel/plugin/controllers/part_controls.h"
#include "kavel/plugin/master/master.h"
#include "kavel/plugin/master/node_tables.h"
#include "kavel/plugin/master/rig_lookup.h"
#include "kavel/plugin/modes/mode_steps.h"
#include "kavel/plugin/resource_texts.h"
#include "kavel/plugin/resources.h"
#include "kavel/plugin/undo/rig_undo.h"
#include "kavel/workbench/workbench_rigs.h"
#include "platform/host/core/class_desc.h"
#include "platform/host/scene/node.h"
#include "platform/host/scene/node_monitor.h"
#include "platform/host/scene/param_block.h"

namespace kavel {
namespace {

constexpr int FIRST_MONITOR = 3;  // its reference number

// Callers take null to mean that the target is no monitor.
NodeMonitor* AsMonitor(ReferenceTarget* target) {
    return target ? static_cast<NodeMonitor*>(target->GetInterface(NodeMonitor::INTERFACE_ID)) : nullptr;
}

// Called for each change message, so it first makes sure that the change came from the random
// motion block and concerned its node list. The block test matters because path motion uses the
// same id for something else.
void RemoveEmptyRandMotionNodes(KavMaster& rig, ReferenceTarget* changed) {
    constexpr int NODE_LIST = 9;
    IParamBlock2* block = rig.life.randMotionParams;
    if (!block || changed != block || block->LastChanged() != NODE_LIST) return;
    for (int i = 0; i < block->Count(NODE_LIST);) {
        if (block->Node(NODE_LIST, i)) {
            ++i;
        } else {
            // The index stays, since the next entry moves into this place. From A, null, null, B
            // both nulls go at index 1, then B is met there and the loop ends with two entries.
            block->Remove(NODE_LIST, i, 1);
        }
    }
}

void InvalidateParamUI(KavMaster& rig) {
    for (IParamBlock2* block : {rig.life.randMotionParams, rig.life.pathMotionParams}) {
        if (block) {
            ClassDescriptor(PluginClass::Master)
                ->InvalidateUI(block->Description(), block->LastChanged(), true);
        }
    }
}

// Finds the node's place from the node itself, so monitors can report in any order. A node without
// a link to a part is ignored.
void RegisterNodeInTables(KavMaster& rig, INode* node) {
    int id = -1, link = 0;
    if (!GetMasterPartLink(node, &id, &link)) return;
    if (IsBodyTrackPartId(id)) {
        // One node carries all three body tracks, so whichever of them it reports, it is entered
        // under each. CollectSystemNodes relies on that when it skips two of them.
        for (int track : {part::Vertical, part::Horizontal, part::Turn}) SetNode(rig, track, link, node);
    } else if (IsDummyPartId(id) || IsXtraBaseId(id)) {
        SetDummyNode(rig, id, link, node);
    } else {
        SetNode(rig, id, link, node);
    }
}

bool IsInNodeTables(const KavMaster& rig, const INode* node) {
    const auto isIn = [node](const auto& row) { return std::ranges::find(row, node) != std::end(row); };
    const auto& nodes = rig.nodes;
    return std::ranges::any_of(nodes.partNodes, isIn) || std::ranges::any_of(nodes.dummyNodes, isIn) ||
           std::ranges::any_of(nodes.twistNodes, isIn) ||
           std::ranges::any_of(nodes.xtras, [&](const XtraNodeRecord& xtra) {
               return xtra.baseNode == node || isIn(xtra.linkNodes);
           });
}

// While the monitors are rebuilt the tables are the source, and must not be written from here.
void RegisterMonitoredNode(KavMaster& rig, ReferenceTarget* monitor) {
    if (!rig.nodes.nodeRefsReady) return;
    NodeMonitor* watching = AsMonitor(monitor);
    INode* node = watching ? watching->Watched() : nullptr;
    if (node) RegisterNodeInTables(rig, node);
}

}  // namespace

// The first three references count even when they are null, so the result is at least 3.
int KavMaster::NumRefs() {
    return FIRST_MONITOR + static_cast<int>(nodes.extraRefs.size());
}

ReferenceTarget* KavMaster::GetReference(int i) {
    switch (i) {
        case 0: return life.randMotionParams;
        case 1: return life.pathMotionParams;
        case 2: return retarget.retargetReference;
        default: return i >= FIRST_MONITOR && i < NumRefs() ? nodes.extraRefs[i - FIRST_MONITOR] : nullptr;
    }
}

// What a scene file refers to may be of another kind.
void KavMaster::SetReference(int i, ReferenceTarget* target) {
    if (i == 0) {
        life.randMotionParams = dynamic_cast<IParamBlock2*>(target);
    } else if (i == 1) {
        life.pathMotionParams = dynamic_cast<IParamBlock2*>(target);
    } else if (i == 2) {
        retarget.retargetReference = dynamic_cast<INode*>(target);
        // Kept beside the node and always derived from it: a null node or one of another kind must
        // not leave the former rig here.
        retarget.retargetMaster = GetNodeMaster(retarget.retargetReference);
    } else if (i >= FIRST_MONITOR) {
        // A reference past the end is appended at the next free place, whatever its number: with
        // two monitors NumRefs is 5, and a target for 7 becomes reference 5. Null past the end is
        // dropped, whereas null within the list empties its place without moving the others.
        if (i < NumRefs()) {
            nodes.extraRefs[i - FIRST_MONITOR] = target;
        } else if (target) {
            nodes.extraRefs.push_back(target);
        }
        RegisterMonitoredNode(*this, target);
    }
}

int KavMaster::NotifyRefChanged(Interval, ReferenceTarget* target, unsigned, int message) {
    switch (message) {
        case MESSAGE_MONITOR_NODE_SET: RegisterMonitoredNode(*this, target); return REFERENCE_SUCCEEDED;
        case MESSAGE_MONITOR_NODE_DELETED:
            // A rig that this one refers to passes on what its own monitors say.
            if (!nodes.nodeRefsReady || !AsMonitor(target)) return REFERENCE_SUCCEEDED;
            // Once one deletion has cleared the tables, a message about another node of the rig
            // ends here, so the work below is done once.
            if (!IsInNodeTables(*this, AsMonitor(target)->LastWatched())) return REFERENCE_SUCCEEDED;
            CloseKeyInfoDialogs(*this);
            // So that the tables are empty again when the deletion is redone. Nodes that an undone edit had
            // made die once it can't be redone any more: nobody can have them back.
            {
                // Asked before the tables are cleared, because ClearNodeTables deletes the
                // reference to this very monitor.
                const bool isUndoable = AsMonitor(target)->LastWatched()->InScene();
                if (isUndoable) SaveUndo(*this, 0);
                ClearNodeTables(*this);
                if (isUndoable) SwitchSubAnimsForModes(*this);  // others needn't do without theirs any longer
            }
            return REFERENCE_SUCCEEDED;
        case MESSAGE_TARGET_DELETED:
            if (!target || target != retarget.retargetReference) return REFERENCE_STOP;
            retarget.retargetReference = nullptr;
            retarget.retargetMaster = nullptr;
            return REFERENCE_SUCCEEDED;
        case MESSAGE_CHANGED:
            // Comes before the refresh, so that the dialog is drawn from the list without its
            // empty entries.
            RemoveEmptyRandMotionNodes(*this, target);
            InvalidateParamUI(*this);
            return REFERENCE_SUCCEEDED;
        default: return REFERENCE_SUCCEEDED;
    }
}

int KavMaster::NumSubs() {
    return 2;
}

Animatable* KavMaster::SubAnim(int i) {
    return ParamBlockAt(i);
}

CStr KavMaster::SubAnimName(int i) {
    constexpr int NAMES[] = {text::RandomMotionParameters, text::PathMotionParameters};
    return i >= 0 && i < NumSubs() ? LoadResourceCStr(NAMES[i]) : CStr();
}

int KavMaster::ParamBlockCount() {
    return 2;
}

// Goes by position, not by id: position 0 is the random motion block, whose id is 1. SubAnim uses
// the same order, and the names in SubAnimName must keep to it.
IParamBlock2* KavMaster::ParamBlockAt(int i) {
    return i == 0 ? life.randMotionParams : i == 1 ? life.pathMotionParams : nullptr;
}

IParamBlock2* KavMaster::ParamBlockById(int id) {
    for (IParamBlock2* block : {life.pathMotionParams, life.randMotionParams}) {
        if (block && block->BlockId() == id) return block;
    }
    return nullptr;
}

// Goes down to reference 0, so the parameter blocks and the retarget reference are let go too,
// unlike in RebuildNodeRefs. The list may be cleared only afterwards, since NumRefs and
// GetReference look the monitors up in it. Xtra records stay and lose only their nodes.
void ClearNodeTables(KavMaster& rig) {
    for (int i = rig.NumRefs() - 1; i >= 0; --i) rig.DeleteReference(i);
    rig.nodes.extraRefs.clear();
    for (auto& row : rig.nodes.partNodes) std::fill(std::begin(row), std::end(row), nullptr);
    for (auto& row : rig.nodes.dummyNodes) std::fill(std::begin(row), std::end(row), nullptr);
    for (auto& row : rig.nodes.twistNodes) std::fill(std::begin(row), std::end(row), nullptr);
    for (XtraNodeRecord& xtra : rig.nodes.xtras) {
        xtra.baseNode = nullptr;
        std::fill(std::begin(xtra.linkNodes), std::end(xtra.linkNodes), nullptr);
    }
}

void RebuildNodeRefs(KavMaster& rig) {
    rig.nodes.nodeRefsReady = 0;
    // Stops at the first monitor, so that the parameter blocks and the retarget reference survive.
    for (int i = rig.NumRefs() - 1; i >= FIRST_MONITOR; --i) rig.DeleteReference(i);
    rig.nodes.extraRefs.clear();
    // Empty slots and all three entries of the centre-of-mass node are passed on as well;
    // AddNodeMonitor decides what to do with them.
    for (auto& row : rig.nodes.partNodes) {
        for (INode* node : row) AddNodeMonitor(rig, node);
    }
    for (auto& row : rig.nodes.dummyNodes) {
        for (INode* node : row) AddNodeMonitor(rig, node);
    }
    for (auto& row : rig.nodes.twistNodes) {
        for (INode* node : row) AddNodeMonitor(rig, node);
    }
    for (XtraNodeRecord& xtra : rig.nodes.xtras) {
        for (INode* node : xtra.linkNodes) AddNodeMonitor(rig, node);
        AddNodeMonitor(rig, xtra.baseNode);
    }
    rig.nodes.nodeRefsReady = 1;
}

// Needs the mixer and the motion flow to exist already; only the shared flow may be missing. The
// rig is registered with the mixer before its sources are resolved, and the monitors are made
// last, from the finished tables.
void FinishNodeSetup(KavMaster& rig) {
    RenameAllNodes(rig);
    rig.edits.justCloned = 0;
    RegisterKavelWithMixer(rig);
    rig.sources.mixer->ResolveSources();
    if (GlobalMoFlow* shared = rig.sources.moflow->sharedFlow) shared->ListParticipant(rig);
    AddRigToWorkbench(rig, true);
    RebuildNodeRefs(rig);
}

void KavMaster::CollectSystemNodes(INodeTab& all, int) {
    auto append = [&all](INode* node) {
        if (node) all.Append(1, &node);
    };
    auto appendLinks = [&](int id) {
        for (int link = 0, links = CountAllLinks(*this, id); link < links; ++link) append(GetNode(id, link));
    };

    for (int id = 0; id < part::StandardCount; ++id) {
        if (id != part::Vertical && id != part::Turn) appendLinks(id);  // they share a node with Horizontal
    }
    constexpr int DIGITS_OF_DUMMY[] = {part::RightFingers, part::LeftFingers, part::LeftToes,
                                       part::RightToes};
    for (int row = 0; row < kDummyParts; ++row) {
        // The first four rows hold one dummy for each finger or toe, the others a single one.
        // DIGITS_OF_DUMMY must keep the order of those rows, in which the left toes precede the
        // right ones.
        const int count = row < 4 ? GetPartDigitCount(*this, DIGITS_OF_DUMMY[row]) : 1;
        for (int i = 0; i < count; ++i) append(GetDummyNode(*this, part::FirstDummy + row, i));
    }
    for (int row = 0; row < kTwistParts; ++row) appendLinks(part::FirstTwist + row);
    for (int i = 0; i < GetXtraNodeCount(*this); ++i) {
        appendLinks(XtraIndexToId(i));
        append(GetDummyNode(*this, XtraIndexToBaseId(i), 0));
    }
}

bool KavMaster::PartHasSharedTrack(int part) {
    return records.record && SharesLimbTrack(*records.record, part);
}

// PartHasSharedTrack also vouches for the record that is dereferenced here. A part without a
// shared track and a key outside the track both give 0: with three keys, key 3 does.
int KavMaster::SharedTrackKeyIKKind(int part, int key) {
    const KeyTrack* track = PartHasSharedTrack(part) ? GetPartKeyTrack(*records.record, part) : nullptr;
    return track && key >= 0 && key < static_cast<int>(track->keys.size()) ? track->keys[key].ikKind : 0;
}

}  // namespace kavel
