// Keys of a part, a link or the selection, from the posture that the rig shows: what may be keyed, undo, and
// telling everybody.
#include <algorithm>
#include <iterator>
#include <optional>

#include "kavel/engine/gait/key_setting.h"
#include "kavel/engine/keys/limb_parts.h"
#include "kavel/engine/posture/forward_kinematics.h"
#include "kavel/engine/posture/link_transforms.h"
#include "kavel/engine/posture/posture_arithmetic.h"
#include "kavel/engine/posture/posture_evaluation.h"
#include "kavel/engine/posture/prop_keys.h"
#include "kavel/engine/rig/part_accessors.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/keytools/key_tool_options.h"
#include "kavel/keytools/key_working_set.h"
#include "kavel/plugin/controllers/part_controls.h"
#include "kavel/plugin/extra_tracks/sub_anim_evaluation.h"
#include "kavel/plugin/resource_texts.h"
#include "kavel/plugin/transforms/edited_posture.h"
#include "kavel/plugin/transforms/followed_nodes.h"
#include "kavel/plugin/undo/rig_undo.h"
#include "platform/host/scene/node.h"

namespace kavel {
namespace {

constexpr int IN_FIGURE_MODE = 152, INACTIVE_FOOTSTEPS = 156, IN_MOTION_FLOW = 270;
constexpr int REMOVE_KEY_UNDO = 93, SET_KEY_UNDO = 94, SNAP_KEY_UNDO = 307;

// What one command keys.
struct KeyRequest {
    PartFlags parts;
    LinkTrackMasks masks;
};

// A negative part stands for the selection, a negative link for the chosen links. False: nothing is selected.
bool CollectRequest(KavMaster& master, int part, int link, KeyRequest& request) {
    if (part < 0 && !master.CollectSelectedParts(request.parts)) return false;
    if (part >= 0) {
        if (int* flag = request.parts.Of(part)) *flag = 1;
    }
    if (part < 0 || link < 0)
        master.BuildSelectedLinkMasks(request.masks);
    else if (LinkTrackSet* mask = request.masks.Of(part))
        *mask = LinkTrackBit(GetLinkTrackIndex(*master.records.record, part, link, true)) |
                GetAlsoEditedLinkTracks(*master.records.record, part, link);
    return true;
}

bool MayRemoveKeys(KavMaster& master) {
    const SkeletonRecord& record = *master.records.record;
    const int refusal = master.IsDrivenByMotionFlow()             ? IN_MOTION_FLOW
                        : record.figureMode                       ? IN_FIGURE_MODE
                        : record.footsteps.HasInactiveFootsteps() ? INACTIVE_FOOTSTEPS
                                                                  : 0;
    if (refusal) ShowResourceMessage(refusal, AS_WARNING);
    return !refusal;
}

void TakeExtraTracksOff(KavMaster& master, const PartFlags& parts, int t) {
    for (int part = -1; NextPartId(*master.records.record, part);)
        if (parts.Has(part)) kavel::TakeExtraTracksOff(master, part, t);
}

// A limb that is solved when the layers are summed is keyed as it stands.
bool HasRetargetedLimb(KavMaster& master, const PartFlags& parts) {
    return std::any_of(kLimbs.begin(), kLimbs.end(), [&](int limb) {
        return parts.Has(limb) && GetIKObject(master, limb) && master.GetLimbRetargetState(limb);
    });
}

void Evaluate(SkeletonRecord& record, int t) {
    EvaluatePosture(record, t, 1);
    RunForwardKinematics(record, true);
    if (record.footsteps.count == 0) ComputeGroundLevel(record, t);  // of the layers together
}

void TellKeysChanged(KavMaster& master, int t, const KeyRequest& request, int part, int link) {
    if (t != master.evaluation.evalTime) master.evaluation.evalValid = 0;  // the record shows the key's time
    master.NotifyDependents(Interval::AllTime(), PART_ALL, MESSAGE_CHANGED);
    master.UpdateDependentIKObjectKeys(0, true);
    master.UpdateTrajectoriesAroundTime(t);
    master.RefreshKeyInfoUI();
    master.RefreshAllKeyInfo();
    master.InvalidateCurveKeysAt(t, request.parts, request.masks, part, link);
}

bool HasAnyIKObject(const KavMaster& master) {
    for (INode* object : master.ik.ikObjects)
        if (object) return true;
    return false;
}

}  // namespace

int KavMaster::SetPartKey(int t, bool removes, bool layerAware, bool undo, int part, int link, bool refresh) {
    if (!records.record || IsBaseWithLayersAndSwitches()) return 0;
    SkeletonRecord& record = *records.record;
    if (removes ? !MayRemoveKeys(*this) : !MayKeyAtTimeWithFootsteps(t, true)) return 1;
    KeyRequest request;
    if (!CollectRequest(*this, part, link, request)) return 1;
    if (!FilterKeyableParts(request.parts, true, true)) return 1;

    std::optional<RigEdit> step;
    if (undo) step.emplace(*this, removes ? REMOVE_KEY_UNDO : SET_KEY_UNDO);
    if (!removes && HasNoFootsteps()) EnterFreeForm();
    const bool hasExtraTracks = !record.extraTrackEffects.empty();
    if (!removes) TakeExtraTracksOff(*this, request.parts, t);
    if (layerAware && record.layerBelow) {
        for (int i = 0; i < 3; ++i)
            if (record.propExists[i]) ComputePropParentOffsets(record, record.props[i].current);
        if (!HasRetargetedLimb(*this, request.parts))
            DiffSkeletonPostures(record, *record.layerBelow, record);
    }
    SetKeysOnParts(t, removes ? RemoveKey : SetKeyAndUpdate, request.parts, request.masks);
    Evaluate(record, t);
    if (record.layerBelow && HasAnyIKObject(*this)) {
        UpdateIKObjectMatrices(t);
        Evaluate(record, t);
    }
    if (hasExtraTracks) evaluation.evalValid = 0;  // they are to be added again
    step.reset();
    if (refresh) TellKeysChanged(*this, t, request, part, link);
    return 1;
}

int KavMaster::SetPartKeyNow(bool removes, bool layerAware, bool undo, int part, int link) {
    const int now = GetCOREInterface()->GetTime();
    const int result = SetPartKey(now, removes, layerAware, undo, part, link, true);
    GetCOREInterface()->Redraw(now);
    return result;
}

int KavMaster::KeySelectedParts(bool useCurrentTime, int t, int part, int link) {
    edits.editedDuringDrag = 0;
    if (useCurrentTime) t = GetCOREInterface()->GetTime();
    KeyRequest request;
    if (!MayKeyAtTimeWithFootsteps(t, true) || !CollectRequest(*this, part, link, request) ||
        !FilterKeyableParts(request.parts, true, true))
        return 0;
    SkeletonRecord& record = *records.record;
    if (HasNoFootsteps()) EnterFreeForm();
    if (LinkTrackSet* mask = request.masks.Of(part)) {
        *mask = link < 0 ? GetSelectedLinkMask(part, false, 1)
                         : LinkTrackBit(kavel::GetLinkTrackIndex(record, part, link, false));
    }
    const bool hasExtraTracks = !record.extraTrackEffects.empty();
    TakeExtraTracksOff(*this, request.parts, t);
    if (record.layerBelow) DiffSkeletonPostures(record, *record.layerBelow, record);
    SetKeysOnParts(t, SetKeyAndUpdate, request.parts, request.masks);
    Evaluate(record, t);
    if (hasExtraTracks) evaluation.evalValid = 0;
    TellKeysChanged(*this, t, request, -1, -1);
    if (useCurrentTime) GetCOREInterface()->Redraw(t);
    return 1;
}

int KavMaster::SetKey(int t, INode* node, int horizontal, int vertical, int turn) {
    if (MayKeyAtTimeWithFootsteps(t, false)) PoseRigAt(*this, t);
    const auto setKey = [&](int part, int link) {
        return SetPartKey(t, false, true, true, part, link, true);
    };
    if (!node) return setKey(-1, -1);
    int part = 0, link = 0;
    if (!GetNodePartLink(node, part, link)) return 0;
    if (!IsBodyTrackPartId(part)) return setKey(part, link);
    const OneStep step;
    int result = 0;
    if (horizontal) result = setKey(part::Horizontal, 0);
    if (vertical) result = setKey(part::Vertical, 0);
    if (turn) result = setKey(part::Turn, 0);
    return result;
}

void KavMaster::SetSnapKey(int, INode* node) {
    if (!records.record || !records.record->layerBelow) return;
    RigEdit step(*this, SNAP_KEY_UNDO);
    ResetSkeletonPosture(*records.record);
    int part = -1, link = -1;
    if (!node || (GetNodePartLink(node, part, link) && IsStandardPartId(part)))
        SetPartKeyNow(false, false, false, part, link);
    evaluation.evalValid = 0;  // without a key the rig shows its own posture again
}

bool KavMaster::GetNodePartLink(INode* node, int& part, int& link) {
    if (!node) return false;
    const auto searchRows = [&](auto& rows, int firstId) {
        for (int row = 0; row < static_cast<int>(std::size(rows)); ++row) {
            const auto found = std::find(std::begin(rows[row]), std::end(rows[row]), node);
            if (found == std::end(rows[row])) continue;
            part = firstId + row;
            link = static_cast<int>(found - std::begin(rows[row]));
            return true;
        }
        return false;
    };
    if (searchRows(nodes.partNodes, 0) || searchRows(nodes.dummyNodes, part::FirstDummy) ||
        searchRows(nodes.twistNodes, part::FirstTwist))
        return true;
    for (int i = 0; i < GetXtraNodeCount(); ++i) {
        const XtraNodeRecord& xtra = nodes.xtras[i];
        const auto found = std::find(std::begin(xtra.linkNodes), std::end(xtra.linkNodes), node);
        const bool isBase = xtra.baseNode == node;
        if (found == std::end(xtra.linkNodes) && !isBase) continue;
        part = isBase ? XtraIndexToBaseId(i) : XtraIndexToId(i);
        link = isBase ? 0 : static_cast<int>(found - std::begin(xtra.linkNodes));
        return true;
    }
    return false;
}

void KavMaster::BuildLinkSelectionMasks(const int (&selection)[part::StandardCount][kMaxLinks],
                                        LinkTrackSet (&masks)[part::StandardCount]) {
    for (int part = 0; part < part::StandardCount; ++part) {
        masks[part] = GetFlaggedLinkMask(part, selection);
        if (keyToolOptions.keyParentLinks && part <= part::RightToes)
            masks[part] = ExtendMaskToParentLinks(masks[part]);
    }
}

// ---- Which of several selected nodes carries an edit.

bool KavMaster::IsSoleFlaggedNode(int part, int link) {
    const INode* edited = GetNode(part, link);
    bool isSole = true;
    ForEachLink(*this, [&](int ofPart, int ofLink) {
        const INode* node = GetNode(ofPart, ofLink);
        if (node && node != edited && ofPart != part::Footprints && node->IsActive()) isSole = false;
    });
    return isSole;
}

bool KavMaster::IsLinkEditRoot(int part, int link) {
    if (edits.justCloned) return part == part::Horizontal || part == part::Vertical;
    const INode* node = GetNode(part, link);
    if (!node || !records.record) return false;
    for (const INode* above = node->Parent(); above; above = above->Parent())
        if (above->Selected()) return false;
    if (records.record->figureMode || records.record->talentFigMode || !IsDigitPartId(part)) return true;
    for (int lower = 0; lower < link; ++lower) {
        const INode* other = GetNode(part, lower);
        if (other && other->Selected()) return false;
    }
    return true;
}

bool KavMaster::AreBothSidesSelected() {
    constexpr int LEFT_PARTS[] = {part::LeftArm, part::LeftFingers, part::LeftLeg, part::LeftToes};
    for (int left : LEFT_PARTS) {
        for (int link = 0, count = CountAllLinks(*this, left); link < count; ++link) {
            const INode *a = GetNode(left, link), *b = GetNode(GetOppositePartId(left), link);
            if (a && b && a->Selected() && b->Selected()) return true;
        }
    }
    return false;
}

}  // namespace kavel
