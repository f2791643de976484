// The whole rig made larger, and its motion stretched in time.
#include <algorithm>
#include <optional>
#include <utility>
#include <vector>

#include "kavel/copypaste/copy_collections.h"
#include "kavel/engine/editing/other_figure.h"
#include "kavel/engine/editing/placed_motion.h"
#include "kavel/engine/keys/key_records.h"
#include "kavel/engine/keys/limb_parts.h"
#include "kavel/engine/keys/part_ids.h"
#include "kavel/engine/math/matrices.h"
#include "kavel/engine/math/vectors.h"
#include "kavel/engine/posture/chain_kinematics.h"
#include "kavel/engine/posture/forward_kinematics.h"
#include "kavel/engine/posture/limbs/limb_evaluation.h"
#include "kavel/engine/posture/link_dimensions.h"
#include "kavel/engine/posture/posture_evaluation.h"
#include "kavel/engine/rig/all_links.h"
#include "kavel/engine/rig/part_accessors.h"
#include "kavel/engine/rig/rig_layers.h"
#include "kavel/engine/rig/skeleton_copies.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/engine/structure/figure_pose.h"
#include "kavel/figure/node_fitting.h"
#include "kavel/keytools/motion_placement.h"
#include "kavel/mixer/mixdown.h"
#include "kavel/mixer/mixer.h"
#include "kavel/motionflow/moflow.h"
#include "kavel/motionflow/shared_flow.h"
#include "kavel/plugin/keying/key_checks.h"
#include "kavel/plugin/master/change_notification.h"
#include "kavel/plugin/master/master.h"
#include "kavel/plugin/master/motion_range.h"
#include "kavel/plugin/master/node_tables.h"
#include "kavel/plugin/master/notification_state.h"
#include "kavel/plugin/master/rig_lookup.h"
#include "kavel/plugin/modes/figure_mode.h"
#include "kavel/plugin/modes/mode_steps.h"
#include "kavel/plugin/modes/motion_modes.h"
#include "kavel/plugin/transforms/followed_nodes.h"
#include "kavel/plugin/transforms/held_keys.h"
#include "kavel/plugin/transforms/link_resizing.h"
#include "kavel/plugin/transforms/rescaling.h"
#include "kavel/plugin/transforms/shown_pose.h"
#include "kavel/plugin/undo/rig_undo.h"
#include "platform/host/controllers/part_transform_record.h"
#include "platform/host/edit/hold.h"
#include "platform/host/scene/node.h"

namespace kavel {
namespace {

// One stretch of time laid on another. What lies outside keeps its distance from the nearer end.
struct TimeStretch {
    // The ends from0 and from1 land on to0 and to1.
    int from0, from1, to0, to1;

    // With 10..20 laid on 10..30, time 15 is halfway and comes to 5 * 20 / 10 + 10 = 20, while 25
    // lies 5 past the end and comes to 35, and 5 stays 5. When from0 equals from1, one of the
    // first two cases catches each time, so the division never sees a zero. The sums are done in
    // double, which keeps the product from overflowing an int, and the result loses its fraction.
    int Map(int t) const {
        if (t <= from0) return t + (to0 - from0);
        if (t >= from1) return t + (to1 - from1);
        return int(double(t - from0) * (double(to1) - to0) / (double(from1) - from0) + to0);
    }
};

}  // namespace

// At rest the feet hold the rig up: the lowest of them, or of their toes, is what it stands on.
float GetLowestToeHeight(KavMaster& rig) {
    const int now = GetCOREInterface()->GetTime();
    std::optional<float> lowest;
    for (auto [toes, leg] : {std::pair(part::RightToes, part::RightLeg), {part::LeftToes, part::LeftLeg}}) {
        INode* node = rig.GetNode(toes, 0);
        // A rig without toe nodes is measured at the last link of its leg instead. A side with
        // neither node is passed over.
        if (!node) node = rig.GetNode(leg, GetPartLinkCount(rig, leg) - 1);
        if (!node) continue;
        const float height = node->WorldMatrix(now).Translation().z;
        lowest = lowest ? std::min(*lowest, height) : height;
    }
    // With no node on either side there is nothing to measure, and the ground counts as 0.
    return lowest.value_or(0);
}

// The header declares isKept before height, so it is set first and may decide here whether height
// is measured at all. Swapping the two members there would read isKept too early.
KeptGround::KeptGround(KavMaster& rig)
    : rig(rig), isKept(HasNoFootsteps(rig)), height(isKept ? GetLowestToeHeight(rig) : 0) {}

// Lifts or lowers the body by what the feet have lost or won. If the lowest toe was at 0 and the
// bigger legs now reach down to -5, the body goes up by 0 - (-5) = 5. The rig must still have its
// record when this runs.
KeptGround::~KeptGround() {
    if (!isKept) return;
    SkeletonRecord& record = *rig.records.record;
    RunForwardKinematics(record, true);  // the links have other sizes
    // Forward kinematics has to run first, since the height is measured on the nodes with their
    // new sizes. Up is z in the scene but y in the record, hence the second of the three offsets.
    OffsetComPosition(record, 0, height - GetLowestToeHeight(rig), 0, GetCOREInterface()->GetTime());
    // The vertical track's current value has to agree with the matrix that was just moved.
    record.verticalCurrent.comHeight = record.comMatrix.origin.y;
}

// The scale is relative to the present height: a rig of 180 with a scale of 0.5 becomes 90. The
// height and the turn are read before figure mode begins, as both may be different afterwards.
void RescaleFigure(KavMaster& rig, float scale, bool scaleStrides) {
    if (!rig.records.record) return;
    const float height = rig.GetHeight() * scale;
    const int now = GetCOREInterface()->GetTime();
    const bool keepGround = HasNoFootsteps(rig);
    const Rotation turn = rig.records.record->turnCurrent.rotation;

    {
        const BriefFigureMode mode(rig, scaleStrides);
        // Declared after the mode and so destroyed before it: the body is put back on its ground
        // while figure mode still holds.
        const KeptGround ground(rig);
        rig.SetHeight(height, 1);
    }
    RedrawNow();
    // A rig with footsteps is done here. Without them, the turn from before is given back below.
    if (!keepGround) return;

    SkeletonRecord& record = *rig.records.record;
    record.turnCurrent.rotation = turn;
    // The turn is kept both as a rotation and within the body's matrix, and the two must agree.
    // Whatever hangs from the body is then placed again on that matrix, the spine before the arms.
    SetTurn(record.comMatrix, QuatToMatrix(turn));
    EvaluateLegsInObjectSpace(record, now, LimbPass::BeforeLayerSum);
    PlaceOnComMatrix(record, record.spine);
    if (record.tailExists > 0) PlaceOnComMatrix(record, record.tail);
    EvaluateArmsInObjectSpace(record, now, LimbPass::BeforeLayerSum);
}

// Sizes are set link by link, then the base offsets, and only then the leg lengths and matrices
// that derive from them.
void ScaleFigure(SkeletonRecord& figure, float factor) {
    const int now = GetCOREInterface()->GetTime();
    std::vector<std::pair<int, Point3>> offsets;  // by part: they would follow the sizes of what carries them
    // All offsets are read before the first link changes its size. Footprints are left out, and so
    // are parts without links.
    for (int part = -1; NextPartId(figure, part);)
        if (part != part::Footprints && CountAllLinks(figure, part) > 0)
            offsets.push_back({part, GetPartBaseOffset(figure, part, 0) * factor});
    for (const auto& [part, offset] : offsets)
        for (int link = 0; link < CountAllLinks(figure, part); ++link) {
            PartTransformRecord request;
            request.InitKind2(Matrix3(), Matrix3(), GetLinkDimensions(figure, part, link) * factor, 1);
            SetLinkSize(figure, part, link, now, request, false, nullptr);
        }
    // A second round, because resizing one part can shift the base of another. Now that every size
    // is final, the offsets that were scaled at the beginning hold.
    for (const auto& [part, offset] : offsets) SetLinkBaseOffset(figure, part, 0, now, offset);
    // Scaling the body's place as well makes the figure grow about the scene's origin instead of
    // about itself.
    for (Point* place : {&figure.comOffset, &figure.comMatrix.origin})
        for (int i = 0; i < 3; ++i) (*place)[i] *= factor;
    ComputeLegLengths(figure);
    RunForwardKinematics(figure, true);
}

// Of the body at the start of its motion.
static Point GetStart(SkeletonRecord& record, int time) {
    // This leaves the record posed at the given time, so callers mustn't count on the posture they
    // had before.
    EvaluatePosture(record, time);
    return record.comMatrix.origin + record.comOffset;
}

namespace {

// While it lives, the rig shows its own motion. Afterwards flow and mix play on the new figure.
class OwnMotion {
  public:
    // Both modes are noted before either is left, since leaving them changes the flags that are
    // read here.
    explicit OwnMotion(KavMaster& rig)
        : rig(rig), flows(rig.modes.motionFlowMode), mixes(rig.modes.mixerMode) {
        const SuspendedHold noStep;
        if (flows) ExitMotionFlowMode(rig);
        if (mixes) ExitMixerMode(rig, false);
    }
    ~OwnMotion() {
        // Going out of the modes and into them again is a detour that undo shouldn't record.
        const SuspendedHold noStep;
        if (flows) EnterMotionFlowMode(rig);
        if (mixes) EnterMixerMode(rig, false);
    }
    OwnMotion(const OwnMotion&) = delete;
    OwnMotion& operator=(const OwnMotion&) = delete;

  private:
    KavMaster& rig;
    const bool flows, mixes;
};

// Keys of limbs that follow objects hold places there. These grow like all else, whether the objects have
// grown already or are about to: solved in between, the limbs would reach for places that are far away.
class GrownHolds {
  public:
    // Collects the key lists of such limbs on each layer and scales the kept records, not those in
    // the rig. Restore lays them over whatever the solving has made of the keys in between.
    GrownHolds(KavMaster& rig, SkeletonRecord& record, float factor) {
        for (SkeletonRecord& layer : LayersOf(record))
            for (int part : kLimbs)
                if (PartExists(layer, part) && GetIKObject(rig, part)) {
                    LimbKeyList& keys = GetLimbRecordOfPart(layer, part)->keys;
                    holds.push_back({keys, keys.records});
                }
        for (auto& [keys, records] : holds)
            for (std::size_t i = 0; i < records.size(); ++i) {
                LimbKeyRecord& key = records.Edit(i);
                for (Point* place : {&key.endPosition, &key.ikTarget, &key.firstPivot, &key.secondPivot})
                    *place *= factor;
            }
    }
    void Restore() {
        // A list whose number of keys has changed since then is left alone, because the kept
        // records no longer match it one to one.
        for (auto& [keys, records] : holds)
            if (keys.records.size() == records.size()) keys.records = records;
    }

  private:
    struct Hold {
        // A reference into the rig's record, which must outlive this object and may not have its
        // layers replaced meanwhile.
        LimbKeyList& keys;
        SharedList<LimbKeyRecord> records;
    };
    std::vector<Hold> holds;
};

}  // namespace

// No key has to be solved anew.
void RescaleMotion(SkeletonRecord& motion, float factor) {
    // The figure is scaled in a record of its own and copied back as a figure, so the motion takes
    // over the sizes without having its posture worked on.
    SkeletonRecord figure(true, false);
    CopyStructureAndPosture(figure, motion, true);
    ScaleFigure(figure, factor);
    CopyFigure(motion, figure);
    RescaleLayerKeys(motion, factor);
    // Hands have their end positions scaled here. Targets and pivots follow below for arms and
    // legs alike.
    for (LimbRecord& arm : motion.arms)
        for (LimbKeyRecord& key : arm.keys.records.EditAll()) key.endPosition *= factor;
    for (const int part : kLimbs)
        for (LimbKeyRecord& key : GetLimbRecordOfPart(motion, part)->keys.records.EditAll())
            for (Point* place : {&key.ikTarget, &key.firstPivot, &key.secondPivot}) *place *= factor;
}

// The whole scene grows about its origin, and the ways that the rig goes with it.
void KavMaster::RescaleWorldUnits(float factor) {
    // A factor of zero or less would collapse or mirror the rig, so nothing is done.
    if (!records.record || factor <= 0) return;
    const SolvingWaits
        keysStay;  // whoever holds on to this rig, or is held, has other units until it grows, too
    const KeptSubAnimOptions options(*this);
    // These guards end in reverse order: the rig returns to its flow or mix once the mixdown is
    // done with, and solving may go on again only after that.
    const OwnMotion own(*this);
    sources.mixer->ScalePlace(factor);
    const MixdownInOtherUnits mixdown(*sources.mixer, factor);
    for (const auto& script : sources.moflow->scripts) script->startPos = script->startPos * factor;
    const bool inFigureMode = records.record->figureMode;
    if (inFigureMode) ExitFigureMode(*this, false, {.withUndo = false});
    SkeletonRecord& record = GetBaseLayer(*records.record);
    const SharedList<Key>& keys = record.horizontalKeys.track->keys;
    // The first key of the body marks the start. Without keys the present time stands in for it.
    const int start = keys.empty() ? GetCOREInterface()->GetTime() : keys[0].time;
    const Point before = GetStart(record, start);
    // Copied before the figure changes, and given to every layer near the end.
    Point figurePlace = record.horizontalSecond.position;
    figurePlace *= factor;
    // Must come before the figure is rescaled, which may solve the held limbs anew.
    GrownHolds holds(*this, record, factor);
    {
        const OtherRecord onBase(*this, record);  // which the figure belongs to
        RescaleFigure(*this, factor, true);
    }

    const Point now = GetStart(record, start);
    Matrix move;
    // The start has to land on its old place times the factor. If it was at 10, the factor is 2
    // and the new figure starts at 13, the motion moves by 20 - 13 = 7.
    for (int i = 0; i < 3; ++i) move[12 + i] = before[i] * factor - now[i];
    // Without keys there is no motion to move, only the current posture.
    if (keys.empty()) {
        OffsetComPosition(record, move.origin.x, move.origin.y, move.origin.z, start);
        record.verticalCurrent.comHeight = record.comMatrix.origin.y;
    } else {
        MoveMotion(record, move);
        NoteBodyPlaces(record);
    }
    // This has to follow the move: the held places are already in the new units, and moving them
    // too would take them off their objects.
    holds.Restore();
    for (SkeletonRecord& layer : LayersOf(record)) layer.horizontalSecond.position = figurePlace;
    placement.rigFrame = GetPlacement(*records.record);
    for (Matrix3* frame : {&placement.rigFrame, &placement.axisMatrix})
        frame->SetTranslation(frame->Translation() * factor);
    // The inverse is derived, so it is computed after the frame has got its scaled place.
    placement.rigFrameInverse = Inverse(placement.rigFrame);
    PlaceRecord(*records.record, placement.rigFrame);
    ForgetPose(*this);
    if (GlobalMoFlow* shared = sources.moflow->sharedFlow) shared->RescaleWith(*this, factor);
    const std::vector<KavMaster*> rigs = CollectSceneRigs();
    // Each rig of the scene is expected to come through here, while the copies belong to them all.
    // Only the first rig scales them, else two rigs and a factor of 2 would make them four times
    // as large.
    if (!rigs.empty() && rigs.front() == this) RescaleCopies(factor);  // once for all rigs
    if (inFigureMode) EnterFigureMode(*this, false);
}

void RescaleFreeFormKeyTimes(KavMaster& rig, int from0, int from1, int to0, int to1) {
    // Only motion in free form has its keys moved like this.
    if (!rig.records.record || !GetBaseLayer(*rig.records.record).freeForm) return;
    if (from0 == EarliestTime && from1 == EarliestTime) return;
    SaveUndo(rig, 0);

    SkeletonRecord& base = GetBaseLayer(*rig.records.record);
    const TimeStretch stretch{from0, from1, to0, to1};
    for (SkeletonRecord& layer : LayersOf(base)) {
        for (int part = -1; NextPartId(layer, part);) {
            // Digits, head and footprints are skipped.
            if (IsDigitPartId(part) || part == part::Head || part == part::Footprints) continue;
            KeyTrack* track = GetPartKeyTrack(layer, part);
            if (!track) continue;
            for (int i = 0; i < track->GetNumKeys(); ++i) {
                track->SetKeyTime(i, stretch.Map(track->keys[i].time));
            }
        }
    }
    {
        const OtherRecord onBase(rig, base);
        // The checks come after the last key has its new time, since they look at the motion as a
        // whole.
        UpdateAllIKObjectKeys(rig);
        CheckFootstepsAndKeys(rig, 3, 1);
    }
    TellRigChanged(rig, RigChange::Motion);
}

}  // namespace kavel
