// The extra tracks of a whole rig, as scripts use them.
#include "kavel/plugin/extra_tracks/rig_extra_tracks.h"

#include <algorithm>
#include <utility>

#include "kavel/engine/keys/limb_parts.h"
#include "kavel/engine/rig/part_accessors.h"
#include "kavel/engine/rig/skeleton_copies.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/engine/structure/work_records.h"
#include "kavel/plugin/controllers/part_controls.h"
#include "kavel/plugin/controllers/rig_tracks.h"
#include "kavel/plugin/controllers/slave_control.h"
#include "kavel/plugin/extra_tracks/extra_track_edits.h"
#include "kavel/plugin/extra_tracks/extra_track_lists.h"
#include "kavel/plugin/extra_tracks/sub_anim_evaluation.h"
#include "kavel/plugin/extra_tracks/sub_anim_options.h"
#include "kavel/plugin/extra_tracks/sub_anims.h"
#include "kavel/plugin/extra_tracks/track_queries.h"
#include "kavel/plugin/keying/keyable_parts.h"
#include "kavel/plugin/master/master.h"
#include "kavel/plugin/master/notification_state.h"
#include "kavel/plugin/master/rig_lookup.h"
#include "kavel/plugin/resource_texts.h"
#include "kavel/plugin/resources.h"
#include "kavel/plugin/transforms/edited_posture.h"
#include "kavel/plugin/transforms/followed_nodes.h"
#include "kavel/plugin/transforms/held_keys.h"
#include "kavel/plugin/transforms/post_mat_manager.h"
#include "kavel/plugin/transforms/present_pose.h"
#include "kavel/plugin/transforms/shown_pose.h"
#include "kavel/plugin/undo/rig_undo.h"
#include "platform/host/edit/animate.h"
#include "platform/host/edit/scripted_change.h"
#include "platform/host/scene/node.h"

namespace kavel {
namespace {

// Appends a copy of the controller to that track of every node.
void AppendToTracks(KavMaster& master, ExtraTrack kind, Control* controller, bool onlyIfMissing) {
    // The check comes before anything is changed, so a wrong controller leaves all nodes as they
    // were.
    if (!IsSubAnimControllerAllowed(kind, controller)) {
        ShowResourceMessage(text::WrongExtraTrack, AS_WARNING);
        return;
    }
    {
        // The inner block ends the wait before the rig is posed below; the keys come last, since
        // KeyPartsWithExtraTracks does nothing for a rig without extra tracks.
        const SolvingWaits untilAllAreThere;
        for (KavSlaveControl* control : CollectRigPartControllers(master))
            AppendExtraTrack(*control, kind, *controller, onlyIfMissing);
    }
    UpdateDependentIKObjectKeys(master);
    PoseRigNow(master);  // which solves its own
    KeyPartsWithExtraTracks(master);
}

// If the entry is set, the tracks are too, so callers test the entry alone.
struct EntryToSet {
    KavelSubAnims* tracks = nullptr;
    Control* entry = nullptr;
};

// Of a node of the rig but for its centre of mass. Scripts hear where there is none.
EntryToSet FindEntry(KavMaster& master, INode* node, Control* KavelSubAnims::*list) {
    int part = 0, link = 0;
    // A node of another rig fails here just as one without tracks does, and both end with a null
    // entry.
    const bool hasTracks = GetMasterPartLink(node, &part, &link) == &master && !IsBodyTrackPartId(part);
    const auto* control = hasTracks ? GetPartController(master, part, link) : nullptr;
    KavelSubAnims* tracks = control ? control->subAnims : nullptr;
    Control* entry = tracks ? KeyableEntry(tracks->*list) : nullptr;
    if (!entry && ScriptedChange::IsRunning()) ShowResourceMessage(text::NoExtraTrack, AS_WARNING);
    return {tracks, entry};
}

void SetEntry(Control& entry, int t, void* value) {
    {
        // The scope ends before the redraw, so animating is switched on for this one value only.
        // The redraw is for the time the user is at, which may not be t.
        AnimateScope animate(true);
        entry.SetValue(t, value, 1, METHOD_ABSOLUTE);
    }
    GetCOREInterface()->Redraw(GetCOREInterface()->GetTime());
}

// Poses the rig without the track that is set, for the answer.
template <class Switch, class Setter, class Answer>
auto Without(KavelSubAnims& tracks, Switch isOn, Setter setOn, INode* node, int t, Answer answer) {
    // Declared first, so that it ends last, after the track has its former state again.
    const SolvingWaits untilItIsBack;
    const bool wasOn = (tracks.*isOn)();
    (tracks.*setOn)(false);
    // The answer is worked out while the track is still off, and may pose the rig itself. It is
    // kept by value, since switching the track back changes the pose it came from.
    const auto result = answer(node->WorldMatrix(t));
    (tracks.*setOn)(wasOn);
    return result;
}

void CollapseNode(KavMaster& master, INode* node, int bodyTrack, ExtraTrack kind, bool perFrame, bool keep) {
    int part = 0, link = 0;
    if (GetMasterPartLink(node, &part, &link) != &master) return;
    // The body has several tracks on one node, so the node can't tell which is meant. The caller
    // names it: the horizontal one for positions, the turn for rotations.
    if (IsBodyTrackPartId(part)) part = bodyTrack;
    if (auto* control = GetPartController(master, part, link))
        CollapseExtraTrack(*control, kind, perFrame, keep);
}

}  // namespace

void KavMaster::CreatePosSubAnims(Control* controller, bool onlyIfMissing) {
    AppendToTracks(*this, ExtraTrack::Position, controller, onlyIfMissing);
}

void KavMaster::CreateRotSubAnims(Control* controller, bool onlyIfMissing) {
    AppendToTracks(*this, ExtraTrack::Rotation, controller, onlyIfMissing);
}

void KavMaster::CreateScaleSubAnims(Control* controller, bool onlyIfMissing) {
    AppendToTracks(*this, ExtraTrack::Scale, controller, onlyIfMissing);
}

void KavMaster::SetPosSubAnim(const Point3& position, int t, INode* node, bool world) {
    const auto [tracks, entry] = FindEntry(*this, node, &KavelSubAnims::positionTrack);
    if (!entry) return;
    // Undo is saved only once an entry is found, so a call that sets nothing leaves no step
    // behind.
    SaveUndo(*this, 0);
    Point3 value = position;
    if (world) {
        // The track has to supply what is missing from the place the node has without it. If x 50
        // is asked for and the node stands at 42 with the track off, GetExtraMove is given a
        // difference of 8 to convert for that link.
        value =
            Without(*tracks, &KavelSubAnims::GetPosSubAnimParam, &KavelSubAnims::SetPosSubAnimParam, node, t,
                    [&](const Matrix3& place) {
                        const KavSlaveControl& owner = *tracks->Owner();
                        return GetExtraMove(*this, owner.part, owner.link, position - place.Translation());
                    });
    }
    SetEntry(*entry, t, &value);
}

void KavMaster::SetRotSubAnim(const Quat& rotation, int t, INode* node, bool world) {
    const auto [tracks, entry] = FindEntry(*this, node, &KavelSubAnims::rotationTrack);
    if (!entry) return;
    SaveUndo(*this, 0);
    Quat value = rotation;
    if (world) {
        // The matrix is not needed here, but GetExtraRotation has to run while the track is off,
        // as it is given the node itself.
        value =
            Without(*tracks, &KavelSubAnims::GetRotSubAnimParam, &KavelSubAnims::SetRotSubAnimParam, node, t,
                    [&](const Matrix3&) { return GetExtraRotation(*tracks->Owner(), *node, rotation, t); });
    }
    SetEntry(*entry, t, &value);
}

void KavMaster::SetScaleSubAnim(const ScaleValue& scale, int t, INode* node) {
    const auto [tracks, entry] = FindEntry(*this, node, &KavelSubAnims::scaleTrack);
    if (!entry) return;
    SaveUndo(*this, 0);
    // SetEntry takes a pointer to something that may be changed, so it gets a copy, not the
    // caller's constant.
    ScaleValue value = scale;
    SetEntry(*entry, t, &value);
}

// Returns 0 only for a rig without extra tracks; otherwise it is at least the limb's length, even
// if nothing moves.
float GetWayOfExtraTracks(KavMaster& rig, int limb, int t) {
    if (!HasExtraTracks(rig)) return 0;
    const SkeletonRecord& record = *rig.records.record;
    float way = GetLimbRecordOfPart(record, limb)->totalLength;  // they may turn it
    INode* end = rig.GetNode(limb, GetLinkCount(record, limb) - 1);
    for (const KavSlaveControl* control : CollectRigPartControllers(rig)) {
        Control* track = control->subAnims ? control->subAnims->positionTrack : nullptr;
        INode* node = rig.GetNode(control->part, control->link);
        // Only the end itself and the nodes above it can carry it along. Without an end node every
        // track is passed over and the limb's length remains.
        if (!track || !node || !end || (node != end && !end->IsBelow(node))) continue;
        Point3 move(0, 0, 0);
        Interval valid = Interval::AllTime();
        track->GetValue(t, &move, valid, METHOD_ABSOLUTE);
        // Lengths are added, not vectors, so moves that cancel each other still count in full: a
        // limb of 90 with moves of 3 and -4 gives 97.
        way += Length(move);
    }
    return way;
}

void KeyPartsWithExtraTracks(KavMaster& rig) {
    if (!(rig.Flags() & Animatable::FLAG_RECORDED) || !MayKeyInCurrentMode(rig, false) ||
        !HasExtraTracks(rig))
        return;
    // Keys may not be possible at the current time, so the test and the new keys both use the
    // nearest time that takes them.
    const int t = GetNearestKeyableTime(rig, GetCOREInterface()->GetTime());
    const auto lacksKeys = [&rig, t](KavSlaveControl* control) {
        // The horizontal controller answers for the vertical keys as well: the body lacks keys as
        // soon as either list is empty.
        const bool hasNone = control->NumKeys() == 0 || (control->part == part::Horizontal &&
                                                         rig.records.record->verticalKeys.records.empty());
        return hasNone && control->subAnims && MovesNode(*control, t);
    };
    // If nothing lacks keys, the pose is left alone; otherwise it is forgotten first, so that
    // posing at t really evaluates the rig.
    if (std::ranges::none_of(CollectRigPartControllers(rig), lacksKeys)) return;
    ForgetPose(rig);
    const SolvingWaits untilAllAreThere;
    PoseRigAt(rig, t);  // which keys them where the tracks are seen
    if (subAnimOptions.enableSubAnims) return;
    // With extra tracks switched off, posing doesn't show what they move, so those parts are keyed
    // here, and the pose made before these keys is forgotten.
    KeyPartsThatTracksMove(rig, t);
    ForgetPose(rig);
}

void RescaleExtraWays(KavMaster& rig, float growth) {
    // Only positions are measured in scene units, so rotation and scale lists stay as they are. A
    // growth of 2 turns a move of 3 into 6.
    for (KavSlaveControl* control : CollectRigPartControllers(rig))
        if (control->subAnims && control->subAnims->positionTrack)
            control->subAnims->positionTrack->RescaleWorldUnits(growth);
}

void ClearAllSubAnimKeys(KavMaster& rig) {
    for (KavSlaveControl* control : CollectRigPartControllers(rig)) {
        // For the body, the vertical and turn controllers are passed over, which leaves the
        // horizontal one to clear.
        if (control->subAnims && control->part != part::Vertical && control->part != part::Turn)
            control->subAnims->ClearTrackKeys();
    }
}

static void CollapseAll(KavMaster& rig, ExtraTrack kind, bool perFrame, bool keep) {
    // The choice is complete before the first collapse, so what one collapse changes can't affect
    // which others take part. CollapseNode goes without this choice.
    for (KavSlaveControl* control : ChooseTracksToCollapse(CollectRigPartControllers(rig)))
        CollapseExtraTrack(*control, kind, perFrame, keep);
}

void KavMaster::CollapseAllPosSubAnims(bool perFrame, bool keep) {
    CollapseAll(*this, ExtraTrack::Position, perFrame, keep);
}

void KavMaster::CollapseAllRotSubAnims(bool perFrame, bool keep) {
    CollapseAll(*this, ExtraTrack::Rotation, perFrame, keep);
}

void KavMaster::CollapsePosSubAnims(bool perFrame, bool keep, INode* node) {
    CollapseNode(*this, node, part::Horizontal, ExtraTrack::Position, perFrame, keep);
}

void KavMaster::CollapseRotSubAnims(bool perFrame, bool keep, INode* node) {
    CollapseNode(*this, node, part::Turn, ExtraTrack::Rotation, perFrame, keep);
}

void ShowExtraTracks(KavMaster& master, bool on) {
    EvaluationState& evaluation = master.evaluation;
    SkeletonRecord& record = *master.records.record;
    // The time the rig was last posed for, which may differ from the scene's current one.
    const int t = evaluation.evalTime;
    const bool isShown = evaluation.evalValid && !record.figureMode;
    if (isShown && !evaluation.subAnimsScaled && !ShowsEditedPose(master)) {
        ForgetPose(master);  // the keys tell it
        PoseRigAt(master, t);
    } else if (isShown && !evaluation.subAnimsScaled) {
        // An edited posture isn't in the keys, and posing anew would lose it. So the tracks are
        // added to or taken off the posture as it stands.
        const int posed = evaluation.evalValid;
        const bool wasBeingPosed = std::exchange(evaluation.beingPosed, true);
        if (on) {
            EvaluateSubAnims(master, t);
            // EvaluateSubAnims can set the flag tested above, so it is read again here; the
            // matrices are then updated below instead.
            if (!evaluation.subAnimsScaled) ApplySubAnimsToPosture(master, t);
        } else {
            TakeAllExtraTracksOff(master, t);
        }
        evaluation.beingPosed = wasBeingPosed;
        evaluation.evalValid = posed;  // both count as edits
    }
    if (!isShown || evaluation.subAnimsScaled) UpdatePostMatrices(master, record);
}

std::unique_ptr<SkeletonRecord> CopyWithoutExtraTracks(KavMaster& master, int now, bool withKeys) {
    SkeletonRecord& record = *master.records.record;
    SkeletonRecord& shown = GetWorkRecord(WorkRecord::ShownPosture);
    const bool hasExtraTracks = !record.extraTrackEffects.empty();
    if (hasExtraTracks) {
        // The tracks come off the rig's own record, since that is what TakeAllExtraTracksOff works
        // on. The shown posture waits in a work record, which must not be used for anything else
        // until it is copied back.
        CopyStructureAndPosture(shown, record, true);
        TakeAllExtraTracksOff(master, now);
    }
    auto copy = std::make_unique<SkeletonRecord>(true, false);
    CopyStructureAndPosture(*copy, record, true);
    if (withKeys) CopySkeletonRecord(*copy, record);
    for (int limb : kLimbs) GetLimbRecordOfPart(*copy, limb)->holdFlag = 0;  // it does what its keys say
    // The copy is finished by now, so the rig gets back the posture it showed before the call.
    if (hasExtraTracks) CopyStructureAndPosture(record, shown, true);
    // Only the copy has its link dimensions restored; the rig's own record keeps those it has.
    if (master.evaluation.subAnimsScaled)
        RestoreLinkDimensions(*master.evaluation.postMatrices, *copy, master);
    return copy;
}

}  // namespace kavel
