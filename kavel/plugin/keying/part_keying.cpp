// Keys of a part, a link or the selection, from the posture that the rig shows: what may be keyed, undo, and
// telling everybody.
#include <algorithm>
#include <iterator>
#include <optional>

#include "kavel/engine/keying/key_setting.h"
#include "kavel/engine/keys/limb_parts.h"
#include "kavel/engine/posture/forward_kinematics.h"
#include "kavel/engine/posture/posture_arithmetic.h"
#include "kavel/engine/posture/posture_evaluation.h"
#include "kavel/engine/posture/prop_keys.h"
#include "kavel/engine/rig/part_accessors.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/footsteps/resources.h"
#include "kavel/keytools/resources.h"
#include "kavel/plugin/controllers/part_controls.h"
#include "kavel/plugin/extra_tracks/sub_anim_evaluation.h"
#include "kavel/plugin/keying/key_tool_options.h"
#include "kavel/plugin/keying/key_working_set.h"
#include "kavel/plugin/keying/keyable_parts.h"
#include "kavel/plugin/keying/keys_on_parts.h"
#include "kavel/plugin/keying/part_keying.h"
#include "kavel/plugin/keying/selected_links.h"
#include "kavel/plugin/master/change_notification.h"
#include "kavel/plugin/master/master.h"
#include "kavel/plugin/master/motion_range.h"
#include "kavel/plugin/master/node_tables.h"
#include "kavel/plugin/modes/mode_switches.h"
#include "kavel/plugin/resource_texts.h"
#include "kavel/plugin/resources.h"
#include "kavel/plugin/transforms/edited_posture.h"
#include "kavel/plugin/transforms/followed_nodes.h"
#include "kavel/plugin/transforms/shown_pose.h"
#include "kavel/plugin/undo/rig_undo.h"
#include "platform/host/scene/node.h"

namespace kavel {
namespace {

// What one command keys.
struct KeyRequest {
    PartFlags parts;
    LinkTrackMasks masks;
};

bool IsChainModeActive() {
    return modeSwitches.chainLinkMode != SingleLinks;
}

// False: nothing is selected.
bool CollectRequest(KavMaster& rig, const KeyCommand& command, KeyRequest& request) {
    // A negative part stands for the selection, and a negative link for the selected links of the
    // part. False comes back only when the selection is asked for and is empty; the others are
    // then not looked at.
    const int part = command.part, link = command.link;
    if (part < 0 && !CollectSelectedParts(rig, request.parts)) return false;
    if (part < 0 || link < 0)
        BuildSelectedLinkMasks(rig, request.masks, command.wholeChains || IsLinkSpreadModeActive());
    // The part and the others share the same link. Each call overwrites flag and mask, so a part
    // that is named twice gives the same request as one named once.
    const auto add = [&](int id) {
        if (int* flag = request.parts.Of(id)) *flag = 1;
        LinkTrackSet* mask = link < 0 ? nullptr : request.masks.Of(id);
        if (mask)
            *mask = LinkTrackBit(GetLinkTrackIndex(*rig.records.record, id, link, true)) |
                    GetAlsoEditedLinkTracks(*rig.records.record, id, link);
    };
    if (part >= 0) add(part);
    for (int other : command.others) add(other);
    return true;
}

bool MayRemoveKeys(KavMaster& rig) {
    const SkeletonRecord& record = *rig.records.record;
    // The first condition that holds decides the message: in mixer mode with figure mode on, the
    // mixer is named. Zero stands for no refusal.
    const int refusal = IsDrivenByMotionFlow(rig)                 ? text::LeaveMotionFlowFirst
                        : rig.modes.mixerMode                     ? text::MixerMovesRig
                        : record.figureMode                       ? text::LeaveFigureModeFirst
                        : record.footsteps.HasInactiveFootsteps() ? text::KeysForNewFootstepsFirst
                                                                  : 0;
    if (refusal) ShowResourceMessage(refusal, AS_WARNING);
    return !refusal;
}

void TakeExtraTracksOff(KavMaster& rig, const PartFlags& parts, int t) {
    std::vector<int> ids;
    // NextPartId moves part on by itself, starting from -1. The qualified call below reaches the
    // function of the enclosing namespace, which takes a list of ids instead of flags.
    for (int part = -1; NextPartId(*rig.records.record, part);)
        if (parts.Has(part)) ids.push_back(part);
    kavel::TakeExtraTracksOff(rig, ids, t);
}

// A limb that is solved when the layers are summed is keyed as it stands.
bool HasRetargetedLimb(KavMaster& rig, const PartFlags& parts) {
    return std::any_of(kLimbs.begin(), kLimbs.end(), [&](int limb) {
        return parts.Has(limb) && GetIKObject(rig, limb) && rig.GetLimbRetargetState(limb);
    });
}

void Evaluate(SkeletonRecord& record, int t) {
    EvaluatePosture(record, t);
    RunForwardKinematics(record, true);
}

void TellKeysChanged(KavMaster& rig, int t) {
    if (t != rig.evaluation.evalTime) ForgetPose(rig);  // the record shows the key's time
    TellPosedRigChanged(rig, RigChange::Motion);
}

// The posture that is keyed now. Somebody may have asked since where a node is at another time.
void ShowPostureOf(KavMaster& rig, int now) {
    // A rig that already stands at this time is not posed again, so a posture that was edited but
    // not yet keyed is still there to be read.
    if (rig.records.record && !rig.records.record->figureMode && rig.evaluation.evalTime != now)
        PoseRigAt(rig, now);
}

bool HasAnyIKObject(const KavMaster& rig) {
    for (INode* object : rig.ik.ikObjects)
        if (object) return true;
    return false;
}

}  // namespace

// Not a silent query: it shows a warning whenever it returns true, so call it only where an edit
// is really being refused.
bool IsMovedByMixer(const KavMaster& rig) {
    if (rig.modes.mixerMode) ShowResourceMessage(text::MixerMovesRig, AS_WARNING);
    return rig.modes.mixerMode;
}

// Sets, snaps or removes keys in a fixed order: check, collect, prepare the posture in the record,
// write the keys, then evaluate the record from them again. False means that the command was
// refused or no requested part can be keyed.
bool SetPartKey(KavMaster& rig, int t, const KeyCommand& command) {
    if (!rig.records.record || rig.IsBaseWithLayersAndSwitches()) return false;
    SkeletonRecord& record = *rig.records.record;
    const bool removes = command.removes;
    const bool isAllowed = removes ? MayRemoveKeys(rig) : MaySetKeys(rig, t);
    if (!isAllowed) return false;
    KeyRequest request;
    // An empty selection counts as done: the result is true, but there is no undo step and nobody
    // is told.
    if (!CollectRequest(rig, command, request)) return true;
    if (!FilterKeyableParts(rig, request.parts)) return false;

    // The undo step opens only after the checks, so a refused command leaves none behind, and
    // before EnterFreeForm, so that this switch belongs to the step.
    std::optional<RigEdit> step;
    if (command.withUndo)
        step.emplace(rig, removes ? text::DeleteKeyUndo : command.snaps ? text::SnapKey : text::SetKeyUndo);
    if (!removes && HasNoFootsteps(rig)) EnterFreeForm(rig);
    // Asked before the extra tracks are taken off, since that may change the list. They must be
    // off while keys are set, or their effect would go into the keys and then be added once more.
    const bool hasExtraTracks = !record.extraTrackEffects.empty();
    if (!removes) TakeExtraTracksOff(rig, request.parts, t);
    if (command.snaps) {
        ResetSkeletonPosture(record);
    } else if (!removes && record.layerBelow) {
        // On a layer the keys hold the difference from the layer below. The prop offsets are
        // computed first, while the record still has the whole posture, because the difference is
        // written over it. A single retargeted limb in the request leaves the difference out for
        // the whole record.
        for (int i = 0; i < 3; ++i)
            if (record.propExists[i]) ComputePropParentOffsets(record, record.props[i].current);
        if (!HasRetargetedLimb(rig, request.parts)) DiffSkeletonPostures(record, *record.layerBelow, record);
    }
    SetKeysOnParts(rig, t, removes ? RemoveKey : SetKeyAndUpdate, request.parts, request.masks,
                   command.wholeChains || IsChainModeActive());
    Evaluate(record, t);
    // The matrices of the IK objects are updated from the newly keyed posture, and the second
    // evaluation takes them in. Without it the record would still show limbs solved with the
    // former matrices.
    if (record.layerBelow && HasAnyIKObject(rig)) {
        UpdateIKObjectMatrices(rig, t);
        Evaluate(record, t);
    }
    if (hasExtraTracks) ForgetPose(rig);  // they are to be added again
    // Ends the undo step before others are told, so that it covers the edit alone and not what
    // listeners do in answer.
    step.reset();
    if (command.tells) TellKeysChanged(rig, t);
    return true;
}

// Redraws even when the command was refused, as the rig may have been posed anew before the
// attempt. KeySelectedParts redraws only after keys were set.
bool SetPartKeyNow(KavMaster& rig, const KeyCommand& command) {
    const int now = GetCOREInterface()->GetTime();
    ShowPostureOf(rig, now);
    const bool isKeyed = SetPartKey(rig, now, command);
    GetCOREInterface()->Redraw(now);
    return isKeyed;
}

// A shorter way than SetPartKey: it opens no undo step, always tells of the change, and returns
// false for an empty selection. The drag mark is cleared even if keying is then refused.
bool KeyPartsAt(KavMaster& rig, int t, int part, int link) {
    rig.edits.editedDuringDrag = 0;
    KeyRequest request;
    if (!MaySetKeys(rig, t) || !CollectRequest(rig, {part, link}, request) ||
        !FilterKeyableParts(rig, request.parts))
        return false;
    SkeletonRecord& record = *rig.records.record;
    if (HasNoFootsteps(rig)) EnterFreeForm(rig);
    // Replaces the mask that CollectRequest made for a named part. Without a link the selected
    // links are asked for again; with one, the index is looked up with false as its last argument,
    // where CollectRequest passes true.
    if (LinkTrackSet* mask = request.masks.Of(part)) {
        *mask = link < 0 ? GetSelectedLinkMask(rig, part, false, 1)
                         : LinkTrackBit(kavel::GetLinkTrackIndex(record, part, link, false)) |
                               GetAlsoEditedLinkTracks(record, part, link);
    }
    const bool hasExtraTracks = !record.extraTrackEffects.empty();
    TakeExtraTracksOff(rig, request.parts, t);
    if (record.layerBelow) DiffSkeletonPostures(record, *record.layerBelow, record);
    SetKeysOnParts(rig, t, SetKeyAndUpdate, request.parts, request.masks, IsChainModeActive());
    Evaluate(record, t);
    if (hasExtraTracks) ForgetPose(rig);
    TellKeysChanged(rig, t);
    return true;
}

bool KeySelectedParts(KavMaster& rig, int part, int link) {
    const int now = GetCOREInterface()->GetTime();
    ShowPostureOf(rig, now);
    if (!KeyPartsAt(rig, now, part, link)) return false;
    GetCOREInterface()->Redraw(now);
    return true;
}

int KavMaster::SetKey(int t, INode* node, int horizontal, int vertical, int turn) {
    if (IsMovedByMixer(*this)) return 0;
    // Posing is skipped when this time cannot be keyed; the refusal itself comes from the checks
    // in SetPartKey.
    if (MayKeyAtTimeWithFootsteps(*this, t, false)) PoseRigAt(*this, t);
    KeyCommand command{.withUndo = true};
    if (node && !GetNodePartLink(*this, node, command.part, command.link)) return 0;
    if (IsBodyTrackPartId(command.part)) {
        // The three flags choose among the tracks of the body. With only vertical and turn set,
        // others holds both and the part becomes Vertical; that it is named twice does no harm.
        // With no flag set there is nothing to key.
        std::vector<int>& tracks = command.others;
        if (horizontal) tracks.push_back(part::Horizontal);
        if (vertical) tracks.push_back(part::Vertical);
        if (turn) tracks.push_back(part::Turn);
        if (tracks.empty()) return 0;
        command.part = tracks[0];
    }
    return SetPartKey(*this, t, command);
}

// The time passed in is not used: the key goes to the current time. For the body all three tracks
// are keyed together.
void KavMaster::SetSnapKey(int, INode* node) {
    KeyCommand command{.snaps = true, .withUndo = true};
    if (!IsUpperLayerActive() || (node && !GetNodePartLink(*this, node, command.part, command.link))) return;
    if (IsBodyTrackPartId(command.part)) command.others = {part::Horizontal, part::Vertical, part::Turn};
    SetPartKeyNow(*this, command);
}

bool GetNodePartLink(KavMaster& rig, INode* node, int& part, int& link) {
    if (!node) return false;
    // The row gives the part and the column the link: a node at row 2, column 1 of dummyNodes
    // becomes part FirstDummy + 2, link 1. Both outputs are written only when the node is found.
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
    if (searchRows(rig.nodes.partNodes, 0) || searchRows(rig.nodes.dummyNodes, part::FirstDummy) ||
        searchRows(rig.nodes.twistNodes, part::FirstTwist))
        return true;
    for (int i = 0; i < GetXtraNodeCount(rig); ++i) {
        const XtraNodeRecord& xtra = rig.nodes.xtras[i];
        const auto found = std::find(std::begin(xtra.linkNodes), std::end(xtra.linkNodes), node);
        // A base node has an id of its own and link 0; it is tested first, so it wins over a place
        // among the link nodes.
        const bool isBase = xtra.baseNode == node;
        if (found == std::end(xtra.linkNodes) && !isBase) continue;
        part = isBase ? XtraIndexToBaseId(i) : XtraIndexToId(i);
        link = isBase ? 0 : static_cast<int>(found - std::begin(xtra.linkNodes));
        return true;
    }
    return false;
}

void BuildLinkSelectionMasks(KavMaster& rig, const int (&selection)[part::StandardCount][kMaxLinks],
                             LinkTrackSet (&masks)[part::StandardCount]) {
    for (int part = 0; part < part::StandardCount; ++part) {
        masks[part] = GetFlaggedLinkMask(rig, part, selection);
        // Relies on the order of the part ids: parts after RightToes keep just their flagged
        // links.
        if (keyToolOptions.keyParentLinks && part <= part::RightToes)
            masks[part] = ExtendMaskToParentLinks(masks[part]);
    }
}

// ---- Which of several selected nodes carries an edit.

bool IsLinkEditRoot(KavMaster& rig, int part, int link) {
    // Right after cloning the selection does not count: the horizontal and vertical tracks alone
    // carry the edit.
    if (rig.edits.justCloned) return part == part::Horizontal || part == part::Vertical;
    const INode* node = rig.GetNode(part, link);
    if (!node || !rig.records.record) return false;
    for (const INode* above = node->Parent(); above; above = above->Parent())
        if (above->Selected()) return false;
    if (rig.records.record->figureMode || rig.records.record->talentFigMode || !IsDigitPartId(part))
        return true;
    // Digits of one part need not be parents of each other, so the lowest selected link carries
    // the edit for the part. With links 3 and 6 selected and no selected parent, 3 is the root and
    // 6 is not. In the figure modes each of them is a root.
    for (int lower = 0; lower < link; ++lower) {
        const INode* other = rig.GetNode(part, lower);
        if (other && other->Selected()) return false;
    }
    return true;
}

bool AreBothSidesSelected(KavMaster& rig) {
    constexpr int LEFT_PARTS[] = {part::LeftArm, part::LeftFingers, part::LeftLeg, part::LeftToes};
    for (int left : LEFT_PARTS) {
        for (int link = 0, count = CountAllLinks(rig, left); link < count; ++link) {
            // Only equal link numbers make a pair: link 1 of the left arm with link 2 of the right
            // arm does not count.
            const INode *a = rig.GetNode(left, link), *b = rig.GetNode(GetOppositePartId(left), link);
            if (a && b && a->Selected() && b->Selected()) return true;
        }
    }
    return false;
}

}  // namespace kavel
