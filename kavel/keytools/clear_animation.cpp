// Takes the animation away from a rig, or from its selected nodes. Both work on the current layer.
#include <vector>

#include "kavel/copypaste/retargeting.h"
#include "kavel/engine/editing/changed_keys.h"
#include "kavel/engine/editing/former_figure.h"
#include "kavel/engine/keys/limb_parts.h"
#include "kavel/engine/posture/forward_kinematics.h"
#include "kavel/engine/posture/posture_evaluation.h"
#include "kavel/engine/rig/part_accessors.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/engine/structure/figure_pose.h"
#include "kavel/engine/structure/object_space_keys.h"
#include "kavel/engine/structure/own_figure.h"
#include "kavel/engine/structure/part_keys.h"
#include "kavel/keytools/resources.h"
#include "kavel/keytools/shown_motion.h"
#include "kavel/mocap/mocap_import.h"
#include "kavel/plugin/controllers/part_controls.h"
#include "kavel/plugin/controllers/slave_control.h"
#include "kavel/plugin/extra_tracks/rig_extra_tracks.h"
#include "kavel/plugin/extra_tracks/sub_anims.h"
#include "kavel/plugin/keying/chosen_com_tracks.h"
#include "kavel/plugin/keying/part_keying.h"
#include "kavel/plugin/modes/record_placement.h"
#include "kavel/plugin/transforms/edited_posture.h"
#include "kavel/plugin/transforms/followed_nodes.h"
#include "kavel/plugin/undo/rig_undo.h"
#include "platform/host/scene/node.h"

namespace kavel {
namespace {

void DropFollowedNodes(KavMaster& rig) {
    constexpr int TARGET_REFERENCE = 1;
    const auto drop = [&](int part) {
        if (Control* control = GetNodeControl(rig, part, 0)) control->DeleteReference(TARGET_REFERENCE);
    };
    for (int limb : kLimbs)
        if (GetIKObject(rig, limb)) drop(limb);
    if (rig.ik.headTarget) drop(part::Head);
}

void ClearLink(SkeletonRecord& record, int part, int link) {
    if (part != part::Horizontal) return ClearPartAnimation(record, part, link);
    ForEachChosenCOMTrack([&record](int track) { ClearPartAnimation(record, track, 0); });
}

bool HasSelectedLink(KavMaster& rig) {
    bool any = false;
    ForEachLink(rig, [&](int part, int link) {
        const INode* node = rig.GetNode(part, link);
        any |= node && node->Selected();
    });
    return any;
}

// False when none was selected.
bool ClearSelectedLinks(KavMaster& rig, int part) {
    bool any = false;
    for (int link = 0, count = CountAllLinks(rig, part); link < count; ++link) {
        const INode* node = rig.GetNode(part, link);
        if (!node) break;
        if (!node->Selected()) continue;
        any = true;
        // The tracks first: as long as they move the link, it gets keys when it has none.
        KavSlaveControl* control = GetTrackControl(rig, part, link);
        if (control && control->subAnims) control->subAnims->ClearTrackKeys();
        ClearLink(*rig.records.record, part, link);
    }
    return any;
}

// A limb that a layer lets follow the motion below does so again.
void FollowMotionBelow(KavMaster& rig) {
    SkeletonRecord& layer = *rig.records.record;
    if (!layer.layerBelow) return;
    for (auto limbs : {layer.Legs(), layer.Arms()}) {
        for (const LimbRecord& limb : limbs)
            if (limb.retargetState && limb.keys.records.empty()) return void(Retarget(rig));
    }
}

}  // namespace

// A layer that is cleared adds nothing. What the rig follows, and its extra tracks, belong to the base layer.
void KavMaster::ClearAllAnimation() {
    if (!records.record || IsMovedByMixer(*this)) return;
    SkeletonRecord& record = *records.record;
    const RigEdit step(*this, text::ClearAllAnimation);
    if (!record.layerBelow)
        ClearAllSubAnimKeys(*this);  // first: parts that they move get keys when they have none
    ClearPartAnimation(record, part::Footprints, 0);
    if (record.layerBelow) {
        ResetUnkeyedPartPostures(record);
        FollowMotionBelow(*this);
    } else {
        if (record.figureMode) StoreFigurePose(record);  // as it has been shaped
        // Like a new rig it doesn't balance. Where the body is in its pose depends on that.
        record.balanceFactor = record.horizontalSecond.balanceFactor = 0;
        RestoreFigurePose(record);
        RunForwardKinematics(record, true);
        if (modes.motionFlowMode) KeepOwnPosture(*this);  // the flow's clips leave some parts to it
        DropFollowedNodes(*this);
        record.freeForm = record.footsteps.allFreeForm = 0;
    }
    ShowChangedMotion(*this);
}

void KavMaster::ClearSelectedAnimation() {
    if (!records.record || !HasSelectedLink(*this) || IsMovedByMixer(*this)) return;
    SkeletonRecord& record = *records.record;
    PoseRigNow(*this);  // what has no keys stays as it is now
    const RigEdit step(*this, text::ClearSelectedAnimation);
    const KeptFigure shaped(record);
    std::vector<int> cleared;
    for (int part = -1; NextPartId(record, part);) {
        if (part == part::Footprints || part == part::Vertical || part == part::Turn ||
            !ClearSelectedLinks(*this, part))
            continue;
        if (part == part::Horizontal)
            ForEachChosenCOMTrack([&cleared](int track) { cleared.push_back(track); });
        else
            cleared.push_back(part);
    }
    FollowMotionBelow(*this);
    {
        const OnFormerFigure former(record, figure.former.get());
        FreeUnkeyedLimbs(record);
        UpdateFootstepsAfterTrackEdit(record, GetMocapImport(), cleared);
    }
    ShowChangedMotion(*this);
}

}  // namespace kavel
