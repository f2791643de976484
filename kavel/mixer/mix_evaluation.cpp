// From the tracks of a mix to the posture at a time. Every track blends its clips into the parts that its
// trackgroup drives; later tracks blend over the result of earlier ones.
#include <algorithm>
#include <cmath>
#include <optional>
#include <utility>

#include "kavel/engine/clips/held_feet.h"
#include "kavel/engine/clips/posture_blending.h"
#include "kavel/engine/clips/whole_motion.h"
#include "kavel/engine/keys/part_ids.h"
#include "kavel/engine/math/matrices.h"
#include "kavel/engine/math/quaternions.h"
#include "kavel/engine/math/vectors.h"
#include "kavel/engine/posture/chain_keys.h"
#include "kavel/engine/posture/chain_kinematics.h"
#include "kavel/engine/posture/forward_kinematics.h"
#include "kavel/engine/posture/key_marks.h"
#include "kavel/engine/posture/limbs/limb_evaluation.h"
#include "kavel/engine/posture/limbs/limb_kinematics.h"
#include "kavel/engine/posture/posture_evaluation.h"
#include "kavel/engine/rig/rig_layers.h"
#include "kavel/engine/rig/skeleton_copies.h"
#include "kavel/engine/structure/part_copies.h"
#include "kavel/engine/structure/work_records.h"
#include "kavel/keytools/motion_baking.h"
#include "kavel/mixer/mixer.h"
#include "kavel/mixer/sizes_of_mix.h"
#include "kavel/mixer/track_path.h"
#include "kavel/plugin/extra_tracks/sub_anim_evaluation.h"
#include "kavel/plugin/master/master.h"
#include "kavel/plugin/modes/record_placement.h"
#include "kavel/plugin/transforms/followed_nodes.h"
#include "kavel/plugin/transforms/post_mat_manager.h"

namespace kavel {

// What the tracks have done so far: what the trackgroup that drives the body left, and how the others lean.
struct Mixer::Balance {
    TrackgroupFilter::Parts posed;

    Rotation tilt;
    Point offset;
    ChainKeyRecord spine;
    bool hasBody[3] = {false, false, false};  // height, place, heading
    bool hasSpineAbove = false;               // a later trackgroup drives it
    bool isSpineLent = false;                 // the body's clips have it, but don't drive it

    void See(const TrackgroupFilter::Parts& parts) {
        const int body[3] = {part::Vertical, part::Horizontal, part::Turn};
        for (int i = 0; i < 3; ++i) hasBody[i] = hasBody[i] || parts.test(body[i]);
        hasSpineAbove = hasSpineAbove || parts.test(part::Spine);
    }
    // True for a track that has the body, but no spine. One that drives the spine has no lent one below it.
    bool LendSpine(const MXtrackgroup& trackgroup) {
        if (isSpineLent) posed.reset(part::Spine);
        const bool isDriven = trackgroup.filter.Get(part::Spine) || posed.test(part::Spine);
        const bool lends = !isDriven && trackgroup.filter.Get(part::Turn);
        if (lends && isSpineLent) posed.set(part::Spine);  // it goes over from one body to the next
        isSpineLent = !isDriven && (lends || isSpineLent);
        return lends;
    }
};

namespace {

// Ahead, up and sideways, as a body stands.
Matrix GetHeading(const Matrix& matrix) {
    Matrix heading;
    const Vec ahead = {matrix.x.x, 0, matrix.x.z}, up = {0, 1, 0};
    heading.x = ahead;
    heading.x = Unit(heading.x);
    heading.y = up;
    heading.z = Cross(heading.x, up);
    return heading;
}

// How a body leans, without its heading.
Rotation GetTilt(const Matrix& matrix) {
    const Matrix rest = InverseRigid(GetHeading(matrix)) * matrix;
    return MatrixToQuat(rest);
}

// How far its parts draw a body over the ground, as much of it as counts sideways and ahead.
Point GetBalancedOffset(const SkeletonRecord& body, float lateralRatio) {
    const Matrix heading = GetHeading(body.comMatrix);
    Point way = InverseRigid(heading) * body.comOffset;
    way.x *= std::min(2 * (1 - lateralRatio), 1.0f);
    way.y = 0;
    way.z *= std::min(2 * lateralRatio, 1.0f);
    return heading * way;
}

// Where feet are depends on all of these.
bool HaveLowerBody(const TrackgroupFilter::Parts& parts) {
    constexpr int kLowerBody[] = {part::Vertical, part::Turn, part::Pelvis, part::LeftLeg, part::RightLeg};
    return std::all_of(std::begin(kLowerBody), std::end(kLowerBody),
                       [&](int part) { return parts.test(part); });
}

template <class Action>
void ForEachPartBodyFirst(const SkeletonRecord& record, Action action) {
    for (int part : {part::Vertical, part::Horizontal, part::Turn}) action(part);
    for (int part = -1; NextPartId(record, part);)
        if (part != part::Vertical && part != part::Horizontal && part != part::Turn) action(part);
}

SkeletonRecord& CopyPosture(SkeletonRecord& copy, const SkeletonRecord& record) {
    CopyStructureAndPosture(copy, record, true);
    CopyPostureKeys(copy, record);
    copy.balanceFactor = record.balanceFactor;
    copy.balanceVector = record.balanceVector;
    return copy;
}

// A body is balanced with the spine of its own clips until a track above it brings another one. While this
// lives, its trackgroup drives the spine too.
class LentSpine {
  public:
    LentSpine(TrackgroupFilter& filter, bool isLent) : filter(filter), isLent(isLent) {
        if (isLent) filter.Set(part::Spine, 1);
    }
    ~LentSpine() {
        if (isLent) filter.Set(part::Spine, 0);
    }
    LentSpine(const LentSpine&) = delete;
    LentSpine& operator=(const LentSpine&) = delete;

  private:
    TrackgroupFilter& filter;
    const bool isLent;
};

// A long mix has a long path: it is lent, not copied for each frame.
class LentPath {
  public:
    LentPath(SkeletonRecord& mix, MXtrack& track) : mix(mix), track(track) {
        std::swap(mix.flowPath, track.path);
    }
    ~LentPath() { std::swap(mix.flowPath, track.path); }
    LentPath(const LentPath&) = delete;
    LentPath& operator=(const LentPath&) = delete;

  private:
    SkeletonRecord& mix;
    MXtrack& track;
};

}  // namespace

void CarryClipKeyState(const TrackgroupFilter::Parts& parts, const SkeletonRecord& clip, SkeletonRecord& mix,
                       const SourceTime& at) {
    const SkeletonRecord& posture = GetTopLayer(clip);
    for (int part = -1; NextPartId(clip, part);) {
        const KeyTrack* from = GetPartKeyTrack(clip, part);
        KeyTrack* to = GetPartKeyTrack(mix, part);
        if (!from || !to || !parts.test(part)) continue;
        MarkKeyAcrossRange(clip, part, *to, at.time, at.before);
        if (IsLimbPartId(part)) {
            const LimbRecord& source = *GetLimbRecordOfPart(clip, part);
            LimbKeyRecord& limb = GetLimbRecordOfPart(mix, part)->current;
            if (&posture != &clip || !to->keyHere)
                CarryLimbState(GetLimbRecordOfPart(posture, part)->current, limb);
            else if (!source.keys.records.empty())
                CarryLimbState(source.keys.records[source.keys.track->FindKeyAtOrBeforeTime(at.time)], limb);
        }
    }
    if (parts.test(part::Horizontal)) mix.balanceFactor = clip.balanceFactor;
    if (parts.test(part::Vertical)) {
        mix.verticalCurrent.dynamicsBlend = clip.verticalCurrent.dynamicsBlend;
        mix.verticalCurrent.ballisticTension = clip.verticalCurrent.ballisticTension;
    }
}

SkeletonRecord& Mixer::PoseClip(MXclip& clip, int sourceTime, bool withExtraTracks) {
    SkeletonRecord& motion = clip.Motion();
    if (master && !rest) FindRest();
    if (restOfClips) TakePostureWithoutKeys(*restOfClips, motion);
    std::optional<SizesOfMix> sizes;
    if (master && master->evaluation.subAnimsScaled) sizes.emplace(*master, clip, MixAnim(), sourceTime);
    SkeletonRecord& posture = PoseWholeMotion(motion, sourceTime);
    if (withExtraTracks && master) AddExtraTracks(*master, clip, sourceTime);
    return posture;
}

SourceTime Mixer::EvaluateClipAtTime(MXclip& clip, int t, bool withExtraTracks) {
    const SourceTime at = clip.GlobalToSourceTime(t);
    PoseClip(clip, at.time, withExtraTracks);
    return at;
}

void Mixer::EvaluatePosture(int t) {
    if (!IsPlayingMixdown()) return EvaluateMix(t);
    kavel::EvaluatePosture(MixdownAnim(), t);
    RunForwardKinematics(MixdownAnim(), true);
}

void Mixer::EvaluateMix(int t) {
    if (!master) return;
    const int asked = std::exchange(t, GetShownTime(t));
    const AskedPlaces places;
    SkeletonRecord& mix = MixAnim();
    const bool isStale = IsStale();
    if (isStale || !rest) FindRest();
    TrackgroupFilter::Parts driven;
    ForEachPlayedTrack([&](const MXtrackgroup& group, const MXtrack&) { driven |= group.filter.GetParts(); });
    // Frames don't depend on those that were shown before.
    mix.extraTrackEffects.clear();
    if (isStale) FindPaths(asked);
    TakePosture(
        *rest, [&](int part) { return !driven.test(part); }, mix);
    const ChainKeyRecord undrivenSpine = mix.spine.current;
    ClearKeyCrossedFlags(mix);
    Balance balance;
    ForEachPlayedTrack([&](MXtrackgroup& group, MXtrack& track) {
        const bool hasTurn = group.filter.Get(part::Turn) != 0;
        const LentSpine spine(group.filter, balance.LendSpine(group));
        const TrackgroupFilter::Parts parts = group.filter.GetParts();
        if (track.tracktype == kTransitionTrack && track.transitions.size() > 1) {
            balance.See(parts);
            const LentPath path(mix, track);
            Rotation tilt;
            EvaluateTransitionTrack(t, group, track, mix, false, tilt.Floats(), &balance.posed);
            const float weight = balance.posed.none() ? 1 : track.weightCurve.GetWeightAtTime(t);
            if (!hasTurn) balance.tilt = SlerpAligned(balance.tilt, tilt, weight);
        } else {
            EvaluateLayerTrack(t, parts, track, balance);
        }
        balance.posed |= parts;
        if (hasTurn) TakeLowerBody(balance);
    });
    const float weight = balanceWeightCurve.GetWeightAtTime(t);
    const bool isWhole =
        balance.hasBody[0] && balance.hasBody[1] && balance.hasBody[2] && balance.hasSpineAbove;
    if (isWhole && !balanceMute && !FindSoloTrack() && weight > 0) ApplyBalance(weight, balance);
    if (balance.isSpineLent || !balance.posed.test(part::Spine)) mix.spine.current = undrivenSpine;
    // The body stays, its centre follows the spine that is shown. One that no track moves isn't balanced by
    // it either.
    if (!balance.posed.test(part::Horizontal)) mix.balanceFactor = 0;
    UpdateBalanceOffset(mix);
    if (places.WereKnown()) SetUpToDate();
}

// This poses the mix at other times. Whichever is asked first, paths are the same: those of its own figure.
void Mixer::FindPaths(int asked) {
    SkeletonRecord& mix = MixAnim();
    const bool isMoved = master->evaluation.subAnimsScaled;
    if (isMoved) RestoreLinkDimensions(*master->evaluation.postMatrices, mix, *master);
    ForEachPlayedTrack([&](MXtrackgroup& group, MXtrack& track) {
        track.FindTransitions(false, true);
        if (track.transitions.size() <= 1 || !group.filter.Get(part::Turn)) return;
        const LentSpine spine(group.filter, !group.filter.Get(part::Spine));
        TakePosture(
            *rest, [](int) { return true; }, mix);
        for (const auto& played : track.transitions)  // their feet are asked for before they are posed here
            TakePostureWithoutKeys(*restOfClips, played.clip->Motion());
        BuildTrackPath(*this, mix, group, track);
    });
    if (isMoved) EvaluateSubAnims(*master, asked);
}

void Mixer::FindRest() {
    for (auto* record : {&rest, &restOfClips})
        if (!*record) *record = std::make_unique<SkeletonRecord>(true, false);
    CopyOwnStart(*master, *rest);
    CopyStructureAndPosture(*restOfClips, *rest, true);
    TakeFigurePoseOfKeyedParts(*master, *restOfClips);
}

void Mixer::EvaluateLayerTrack(int t, const TrackgroupFilter::Parts& parts, const MXtrack& track,
                               Balance& balance) {
    SkeletonRecord& mix = MixAnim();
    track.ForEachLayeredClip(t, [&](MXclip& clip, const SourceTime& at, float weight) {
        // What nothing below moves has nothing to blend with.
        const TrackgroupFilter::Parts seen = weight > 0 ? parts : parts & ~balance.posed;
        const auto weightOf = [&](int part) { return balance.posed.test(part) ? weight : 1; };
        if (seen.none()) return;
        balance.See(seen);
        SkeletonRecord& motion = PoseClip(clip, at.time, false);
        CarryClipKeyState(seen, clip.Motion(), mix, at);
        std::optional<Stance> below;
        if (weight < 1 && HaveLowerBody(seen & balance.posed)) below = MeasureStance(mix);
        if (!parts.test(part::Turn)) {
            const Rotation tilt = GetTilt(motion.comMatrix);
            balance.tilt = SlerpAligned(balance.tilt, tilt, balance.posed.none() ? 1 : weight);
        }
        ForEachPartBodyFirst(mix, [&](int part) {
            // Not even at full weight: a posture of the frame shown before would leave its last digits.
            const SkeletonRecord& under = balance.posed.test(part) ? mix : motion;
            if (seen.test(part)) BlendPartPosture(part, under, motion, weightOf(part), mix);
        });
        if (below) KeepFeetOverGround(weight, *below, MeasureStance(motion), mix);
        if (seen.test(part::Horizontal)) ApplyBalanceOffset(weightOf(part::Horizontal), mix, motion, mix);
    });
}

void Mixer::EvaluateTransitionTrack(int t, MXtrackgroup& trackgroup, MXtrack& track, SkeletonRecord& mix,
                                    bool withExtraTracks, float tilt[4],
                                    const TrackgroupFilter::Parts* posed) {
    const TransitionState at = track.GetTransitionStateAtTime(t);
    if (!at.from || !at.from->IsPlayable() || !at.to->IsPlayable()) return;
    const TrackgroupFilter::Parts parts = trackgroup.filter.GetParts();
    SkeletonRecord& first = PoseClip(*at.from, at.fromTime.time, withExtraTracks);
    CarryClipKeyState(parts, at.from->Motion(), mix, at.fromTime);
    const bool isSameMotion = &at.from->Motion() == &at.to->Motion() && at.from != at.to;
    SkeletonRecord& from = isSameMotion ? CopyPosture(GetWorkRecord(WorkRecord::ClipPosture), first) : first;
    SkeletonRecord& to = at.from != at.to ? PoseClip(*at.to, at.toTime.time, withExtraTracks) : first;
    if (at.weight > 0) {
        CarryClipKeyState(parts, at.to->Motion(), mix, at.toTime);
        for (int part : {part::LeftLeg, part::RightLeg}) {
            if (!parts.test(part)) continue;
            const auto holdOf = [part](const SkeletonRecord& clip) {
                return GetLimbRecordOfPart(clip, part)->current.ikBlend;
            };
            LimbKeyRecord& leg = GetLimbRecordOfPart(mix, part)->current;
            leg.ikBlend = std::lerp(holdOf(from), holdOf(to), at.weight);
            leg.ikJoinedPivot = 0;  // no foot goes on standing where the other clip had it
        }
    }

    const float trackWeight = track.weightCurve.GetWeightAtTime(t);
    SkeletonRecord* below = nullptr;
    if (trackWeight < 1) below = &CopyPosture(GetWorkRecord(WorkRecord::MixBelow), mix);
    const bool hasPath = trackgroup.filter.Get(part::Horizontal) && trackgroup.filter.Get(part::Turn);
    const int onPath =
        std::min(t, track.transitions.back().clip->globend) - track.transitions[0].clip->globstart;
    if (tilt) {
        const Rotation a = GetTilt(from.comMatrix);
        const Rotation b = GetTilt(to.comMatrix);
        Store(SlerpAligned(a, b, at.weight), tilt);
    }
    ForEachPartBodyFirst(mix, [&](int part) {
        if (!trackgroup.filter.Get(part)) return;
        if (hasPath && (part == part::Horizontal || part == part::Turn)) {
            SetPartFromFlowPath(part, onPath, mix);
        } else {
            BlendPartPosture(part, from, to, at.weight, mix);
        }
        if (hasPath && part == part::Vertical)
            mix.comMatrix.origin.y += std::lerp(at.from->pathOffset.y, at.to->pathOffset.y, at.weight);
    });
    if (HaveLowerBody(parts)) KeepFeetOverGround(at.weight, MeasureStance(from), MeasureStance(to), mix);
    for (int leg : {part::LeftLeg, part::RightLeg})
        if (hasPath && parts.test(leg) && track.heldFeet) track.heldFeet->Hold(leg, onPath, mix);
    if (below) {
        const TrackgroupFilter::Parts faded = posed ? parts & *posed : parts;
        const Stance above = MeasureStance(mix);
        ForEachPartBodyFirst(mix, [&](int part) {
            if (faded.test(part)) BlendPartPosture(part, *below, mix, trackWeight, mix);
        });
        if (HaveLowerBody(faded)) KeepFeetOverGround(trackWeight, MeasureStance(*below), above, mix);
    }
    if (trackgroup.filter.Get(part::Horizontal)) ApplyBalanceOffset(at.weight, from, to, mix);
}

// ---- Balance: an upper body of another clip leans over the feet of this one.

void Mixer::TakeLowerBody(Balance& balance) {
    SkeletonRecord& mix = MixAnim();
    UpdateSpineCentre(mix);
    balance.offset = GetBalancedOffset(mix, balanceLateralRatio);
    balance.tilt = GetTilt(mix.comMatrix);
    balance.spine = mix.spine.current;
    balance.hasSpineAbove = false;
}

// What no track drives keeps its posture from frame to frame: a change would add up.
void Mixer::ApplyBalance(float weight, const Balance& balance) {
    SkeletonRecord& mix = MixAnim();
    const auto isPosed = [&](const LimbRecord& limb) { return balance.posed.test(GetLimbPartId(mix, limb)); };
    // From the lean of the body to that of the clips above it.
    const Rotation own = GetTilt(mix.comMatrix);
    const Rotation turn = SlerpAligned(own, balance.tilt, weight) * Inverse(own);
    mix.spine.current.rotations[0] = turn * mix.spine.current.rotations[0];
    const int links = mix.spine.current.valueCount / 3;
    BlendChainKeysProgressive(balance.spine, mix.spine.current, links, balancePropagation);
    const Rotation back = Inverse(turn);
    for (LimbRecord& arm : mix.Arms()) {
        if (!isPosed(arm)) continue;
        arm.current.upperRotation = back * arm.current.upperRotation;
        LimbForwardKinematics(arm);
    }
    if (balance.posed.test(part::Head)) mix.headCurrent.rotation = turn * mix.headCurrent.rotation;

    UpdateBalanceOffset(mix);
    Point shift = GetBalancedOffset(mix, balanceLateralRatio) - balance.offset;
    shift.w = 0;
    for (int i : {0, 2}) mix.comMatrix[12 + i] -= shift[i];
    // The feet stay where they are. A body that is too far from them comes down.
    float stretch = -INFINITY;
    const auto reachAfter = [&](const LimbRecord& leg, Point& end) {
        const Matrix inverse = InverseRigid(leg.baseWorld);
        const Point way = inverse * shift;
        end = leg.current.endPosition + way;
        return float(Length(end) - Length(leg.current.endPosition));
    };
    for (LimbRecord& leg : mix.Legs()) {
        Point end;
        UpdateLegWorldBase(mix, leg);
        if (!isPosed(leg)) continue;
        stretch = std::max(stretch, reachAfter(leg, end));
    }
    const float drop = (stretch + float(Length(shift))) / 2;
    if (drop > 0) {
        mix.comMatrix.origin.y -= drop;
        shift.y = drop;
    }
    for (LimbRecord& leg : mix.Legs()) {
        if (!isPosed(leg)) continue;
        Point end;
        reachAfter(leg, end);
        leg.current.endPosition = Vec(end);
        SolveLimbIK(leg);
    }
}

}  // namespace kavel
