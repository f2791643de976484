/*
 * Fills arrays of curve samples by evaluating one part's keys at the time of each sample.
 * PartAtTimes lets the engine interpolate into the part's current pose in the live record, reads
 * that pose through ShownValues, and puts the former one back when it is destroyed. While it
 * lives, the record can therefore hold the pose of another time, and it has to outlast the Fill
 * that uses it. A leg that a layer moves by its end is posed in a copy of the layers instead, and
 * its difference from the layer below is sampled. Hands and feet held in object space go without
 * PartAtTimes and follow their limb target.
 */
#include "kavel/curves/track_evaluators.h"

#include <algorithm>
#include <cstdint>
#include <functional>
#include <optional>

#include "kavel/curves/shown_values.h"
#include "kavel/engine/keys/key_records.h"
#include "kavel/engine/math/host_points.h"
#include "kavel/engine/posture/centre_of_mass_keys.h"
#include "kavel/engine/posture/chain_kinematics.h"
#include "kavel/engine/posture/forward_kinematics.h"
#include "kavel/engine/posture/head_keys.h"
#include "kavel/engine/posture/limbs/hand_foot_evaluation.h"
#include "kavel/engine/posture/limbs/limb_evaluation.h"
#include "kavel/engine/posture/limbs/limb_key_evaluation.h"
#include "kavel/engine/posture/posture_evaluation.h"
#include "kavel/engine/posture/prop_keys.h"
#include "kavel/engine/posture/turn_keys.h"
#include "kavel/engine/rig/part_accessors.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/motionflow/moflow.h"
#include "kavel/plugin/controllers/slave_control.h"
#include "kavel/plugin/master/master.h"
#include "kavel/plugin/master/rig_lookup.h"
#include "kavel/plugin/transforms/followed_nodes.h"
#include "kavel/plugin/transforms/present_pose.h"
#include "kavel/plugin/undo/rig_snapshot.h"
#include "kavel/workbench/sample_arrays.h"
#include "platform/host/scene/node.h"

namespace kavel {
namespace {

// Makes the part's posture that of its keys at a time, and nothing else of the rig.
void EvaluatePartKeys(SkeletonRecord& record, int part, int link, int t) {
    const auto parameter = [t](const KeyTrack& track) { return float(track.GetEasedKeyParameter(t, true)); };
    if (part == part::Head || part == part::Neck) {
        EvaluateHeadKeysAtTime(record.headKeys, t, record.headCurrent, record.neck.entryCount);
    } else if (LimbRecord* limb = GetLimbRecordOfPart(record, part)) {
        // Digits are evaluated together with the hand or foot, so they count as the end link. A
        // clavicle needs just its own scalars.
        const LinkRole role = IsDigitPartId(part) ? EndLink : GetPartLinkRole(record, part, link);
        if (role == EndLink)
            EvaluateHandOrFootAtTime(record, limb->keys, t, limb->current, !IsLegLimb(*limb),
                                     limb->hasExtraLink);
        else if (role == ClavicleLink)
            InterpolateLimbKeyScalars(limb->keys, t, limb->current.clavicle);
        else
            EvaluateLimbAtTime(record, *limb, t);
    } else if (ChainRecord* chain = GetChainRecord(record, part)) {
        InterpolateChainKeys(*chain, t, IsXtraId(part));
    } else if (part == part::Pelvis) {
        UpdatePelvisAtTime(record, t);
    } else if (part == part::Turn) {
        InterpolateRotationList(record.turnKeys, parameter(*record.turnKeys.track), record.turnCurrent, true);
    } else if (part == part::Vertical) {
        VerticalKeyRecord& pose = record.verticalCurrent;
        EvaluateVerticalPair(record.verticalKeys, parameter(*record.verticalKeys.track), &pose.comHeight,
                             &pose.height);
    } else if (part == part::Horizontal) {
        EvaluateHorizontalAtTime(record.horizontalKeys, parameter(*record.horizontalKeys.track),
                                 record.horizontalCurrent.position);
    } else if (IsPropPartId(part)) {
        PropRecord& prop = record.props[part - part::Prop1];
        EvaluatePropAtTime(prop.keys, t, prop.current);
    }
}

// How the rig stands without keys. What clips or a mix show instead depends on the time that was asked last.
SkeletonRecord& GetStance(const KavMaster& master) {
    const MoFlow& flow = *master.sources.moflow;
    const bool isKept = master.modes.motionFlowMode && flow.ownPosture;
    return isKept ? const_cast<SkeletonRecord&>(*flow.ownPosture) : *GetOwnRecord(master);  // it is only read
}

// A link without a key of its own stands by those of the others.
bool HasPartKeys(const SkeletonRecord& record, int part) {
    const KeyTrack* keys = GetPartKeyTrack(record, part);
    return keys && keys->GetNumKeys() > 0;
}

// One part of the rig at the times of its keys. The posture that the rig shows comes back at the end.
class PartAtTimes {
  public:
    // A part without keys is read from the stance. The pose kept for later is that of the master's
    // record in either case, since the evaluators write there.
    explicit PartAtTimes(KavSlaveControl& track)
        : master(*track.master),
          record(*master.records.record),
          part(track.part),
          link(track.link),
          hasKeys(HasPartKeys(record, part)),
          shown(record, part, link, GetCurrentPose(hasKeys ? record : GetStance(master), part)) {
        const auto keep = [this](auto* pose) {
            // Copies the whole pose by value, along with the place to write it back to. A null
            // pose leaves putBack empty.
            if (pose) putBack = [pose, former = *pose] { *pose = former; };
        };
        std::visit(keep, GetCurrentPose(record, part));
        if (hasKeys && IsLegMovedByItsEnd(record, part, link)) layers.emplace(record);
    }
    ~PartAtTimes() {
        if (putBack) putBack();
        // Works out the hip attach points for the pelvis pose just put back, so it has to follow
        // putBack.
        if (part == part::Pelvis) UpdateHipAttachPoints(record);
    }
    PartAtTimes(const PartAtTimes&) = delete;
    PartAtTimes& operator=(const PartAtTimes&) = delete;

    // Without keys it stands as it is, and on a layer it adds nothing to those below.
    Quat RotationAt(int t) { return AddsNothing() ? Quat() : At(t).GetRotation(); }
    Point3 AnglesAt(int t) { return AddsNothing() ? Point3() : At(t).GetAngles(); }
    Point3 PositionAt(int t) { return AddsNothing() ? Point3() : At(t).GetPosition(); }

  private:
    // Both must hold. Without keys and without a layer below, the stance is shown at every time.
    bool AddsNothing() const { return !hasKeys && record.layerBelow; }

    const ShownValues& At(int t) {
        if (layers)
            EvaluateLegOnLayer(t);
        else if (hasKeys)
            EvaluatePartKeys(record, part, link, t);
        // Holds pointers into the record, so it is built once and reads what the evaluation has
        // just written.
        return shown;
    }

    // Evaluates the whole posture in the copied record, then writes into the live leg how far its
    // links turn beyond the layer below. The values that At returns are read from there.
    void EvaluateLegOnLayer(int t) {
        SkeletonRecord& sum = *layers->current;
        // Made before posed, so it is taken before the copy comes in and is destroyed after posed.
        const ShownState asShown(master);
        const OtherRecord posed(master, sum);
        master.evaluation.evalValid =
            0;  // not yet at this time, for who is asked and holds on to the rig in turn
        UpdateIKObjectMatrices(master, t);
        EvaluatePosture(sum, t);
        RunForwardKinematics(sum, true);
        LimbRecord& leg = *GetLimbRecordOfPart(record, part);
        SetLegTurnsOnLayer(GetLimbRecordOfPart(sum, part)->current,
                           GetLimbRecordOfPart(*sum.layerBelow, part)->current, leg.keys.eulerOrder,
                           leg.current);
        asShown.PutBack(master);
    }

    // Members are initialised in this order: hasKeys reads record and part, and shown reads
    // hasKeys. Keep it when adding or moving one.
    KavMaster& master;
    SkeletonRecord& record;
    int part, link;
    bool hasKeys;
    ShownValues shown;
    std::optional<LayersCopy> layers;  // of a leg whose layer says only where it ends
    std::function<void()> putBack;
};

template <class Samples, class GetValue>
void Fill(Samples& samples, const Interval& range, GetValue valueAt) {
    if (samples.samples.empty() || samples.step <= 0 || range.IsEmpty()) return;
    const int64_t count = int64_t(samples.samples.size()), step = samples.step;
    // In 64 bits, because a range may reach to the ends of int, where the subtraction would
    // overflow.
    const int64_t from = int64_t(range.Start()) - samples.start, to = int64_t(range.End()) - samples.start;
    // Division rounds towards zero: a range that ends 50 before the first sample would give -50 /
    // 160 = 0 with a step of 160, and sample 0 would be filled.
    if (to < 0) return;
    // Rounds the start up and the end down to samples inside the range. With a start of 0, a step
    // of 160 and a range of 100 to 500, first is 259 / 160 = 1 and last is 500 / 160 = 3, the
    // times 160 and 480.
    const int64_t first = from <= 0 ? 0 : (from + step - 1) / step, last = std::min(to / step, count - 1);
    for (int64_t i = first; i <= last; ++i) samples.samples[i] = valueAt(samples.TimeOf(int(i)));
}

bool HasRecord(const KavSlaveControl& track) {
    return track.master && track.master->records.record;
}

}  // namespace

void SampleEulerCurve(KavSlaveControl& track, PosTime& samples, const Interval& range) {
    if (!HasRecord(track)) return;
    PartAtTimes part(track);
    Fill(samples, range, [&part](int t) { return part.AnglesAt(t); });
}

void SampleQuatCurve(KavSlaveControl& track, QuatTime& samples, const Interval& range) {
    if (!HasRecord(track)) return;
    PartAtTimes part(track);
    Fill(samples, range, [&part](int t) { return part.RotationAt(t); });
}

void SamplePositionCurve(KavSlaveControl& track, PosTime& samples, const Interval& range) {
    if (!HasRecord(track)) return;
    PartAtTimes part(track);
    Fill(samples, range, [&part](int t) { return part.PositionAt(t); });
}

void SampleIKHandFootPosition(KavSlaveControl& track, PosTime& samples, const Interval& range) {
    if (!HasRecord(track)) return;
    SkeletonRecord& record = *track.master->records.record;
    LimbRecord* limb = GetLimbRecordOfPart(record, track.part);
    INode* node = track.GetNode();
    if (!limb || !node) return;
    const bool hasKeys = track.NumKeys() > 0;
    Fill(samples, range, [&](int t) -> Point3 {
        // A local copy, which the target's evaluation may overwrite. Without keys, or where no
        // segment is found, the sample is this present pivot.
        Point pivot = limb->current.firstPivot;
        if (KeySegment segment; hasKeys && GetLimbKeySegment(record, track.part, t, &segment)) {
            const LimbKeyList& keys = limb->keys;
            const auto isHeld = [&keys](int key) { return keys.records[key].ikSpace == kObjectSpace; };
            // Right on the first key of the segment, that key alone decides. Between keys both
            // ends must be held in object space; otherwise the place comes from the node's world
            // matrix.
            const bool isOnKey = keys.track->keys[segment.first].time == t;
            if (!isHeld(segment.first) || !(isOnKey || isHeld(segment.second)))
                return node->WorldMatrix(t).Translation();
            Point target;
            EvaluateLimbTargetAtTime(record, *limb, t, target, pivot);
        }
        return ToHostPoint(pivot);
    });
}

}  // namespace kavel
