#include "kavel/engine/editing/other_figure.h"

#include <algorithm>
#include <climits>
#include <optional>
#include <vector>

#include "kavel/engine/editing/footstep_reshaping.h"
#include "kavel/engine/editing/footstep_update.h"
#include "kavel/engine/editing/former_figure.h"
#include "kavel/engine/gait/body/com_generation.h"
#include "kavel/engine/gait/body/footstep_com_keys.h"
#include "kavel/engine/gait/body/vertical_key_heights.h"
#include "kavel/engine/gait/footstep_generation.h"
#include "kavel/engine/gait/footstep_keys.h"
#include "kavel/engine/gait/footsteps_from_keys.h"
#include "kavel/engine/gait/legs/footstep_leg_keys.h"
#include "kavel/engine/gait/legs/leg_generation.h"
#include "kavel/engine/gait/settled_motion.h"
#include "kavel/engine/gait/upper_body_generation.h"
#include "kavel/engine/keying/prop_hand_switches.h"
#include "kavel/engine/keys/file_reading.h"
#include "kavel/engine/keys/part_ids.h"
#include "kavel/engine/math/matrices.h"
#include "kavel/engine/math/vectors.h"
#include "kavel/engine/posture/forward_kinematics.h"
#include "kavel/engine/posture/limbs/limb_kinematics.h"
#include "kavel/engine/posture/limbs/limb_target.h"
#include "kavel/engine/posture/limbs/planted_pivot.h"
#include "kavel/engine/posture/posture_evaluation.h"
#include "kavel/engine/posture/prop_keys.h"
#include "kavel/engine/rig/footprint_geometry.h"
#include "kavel/engine/rig/footstep_phases.h"
#include "kavel/engine/rig/keyed_footsteps.h"
#include "kavel/engine/rig/part_accessors.h"
#include "kavel/engine/rig/rig_layers.h"
#include "kavel/engine/rig/skeleton_copies.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/engine/rig/structure_params.h"
#include "kavel/engine/structure/key_tangents.h"
#include "kavel/engine/structure/part_keys.h"
#include "kavel/engine/structure/rotation_mode.h"
#include "kavel/engine/structure/skeleton_structure.h"

namespace kavel {
namespace {

// The foot's place in a key, from the hip. A leg hangs along x.
void ScaleReach(SkeletonRecord& record, const LimbRecord& leg, LimbKeyRecord& key, int time, float ratio,
                bool scaleAll) {
    if (scaleAll) {
        key.endPosition *= ratio;
        return;
    }
    if (key.footstepPhase >= InAir) {
        key.endPosition.x *= ratio;
        return;
    }
    // Feet on the ground keep their distance from each other: only the height of the hip changes.
    EvaluateComAndSpine(record, time);
    const Matrix base = record.comMatrix * leg.baseInBody;
    const Vec up = {base.x.y, base.y.y, base.z.y};
    const float height = float(Dot(up, key.endPosition));
    for (int i = 0; i < 3; ++i) key.endPosition[i] += up[i] * height * (ratio - 1);
}

// Keys that hold the foot in place do so from the new posture on.
class LegKeysRefit {
  public:
    explicit LegKeysRefit(SkeletonRecord& record) : record_(record), byAngles_(record) {}

    void Scale(float ratio, bool scaleAll) {
        for (LimbRecord& leg : record_.legs) {
            for (std::size_t k = 0; k < leg.keys.records.size(); ++k) {
                LimbKeyRecord key = leg.keys.records[k];
                ClampPivot(leg, key);
                ScaleReach(record_, leg, key, leg.keys.track->keys[k].time, ratio, scaleAll);
                leg.current = key;
                SolveLimbIK(leg);
                leg.keys.records.Edit(k) = leg.current;
            }
        }
    }

    void Finish() {
        for (int side = 0; side < 2; ++side) {
            LimbRecord& leg = record_.legs[side];
            for (std::size_t k = 0; k < leg.keys.records.size(); ++k) {
                EvaluatePosture(record_, leg.keys.track->keys[k].time);
                LimbKeyRecord& key = leg.keys.records.Edit(k);
                const bool isOnObject = key.ikSpace == kObjectSpace && HasLimbIKObjectMatrix(leg);
                if (!isOnObject)
                    key.ikTarget = leg.baseWorld * key.endPosition;  // else the object carries it
            }
            leg.keys.EnforceQuatContinuity();
            leg.keys.EnforceLinkQuatContinuity();
        }
        byAngles_.reset();
    }

  private:
    SkeletonRecord& record_;
    std::optional<LegsByAngles> byAngles_;
};

void ScaleHorizontalPath(SkeletonRecord& record, float ratio) {
    auto& keys = record.horizontalKeys.records;
    for (std::size_t k = 1; k < keys.size(); ++k) {
        for (int axis : {0, 2}) {
            const float start = keys[0].position[axis];
            keys.Edit(k).position[axis] = start + (keys[k].position[axis] - start) * ratio;
        }
    }
    ScalePathTangents(record, part::Horizontal, ratio);
}

// The body stays where it was when only its centre of mass was moved.
void ShiftHorizontalPath(SkeletonRecord& record, const Point& shift) {
    HorizontalKeyList& list = record.horizontalKeys;
    for (std::size_t k = 0; k < list.records.size(); ++k) {
        EvaluateComTracks(record, list.track->keys[k].time);
        Point inWorld = record.comMatrix * shift;
        for (int axis : {0, 2}) list.records.Edit(k).position[axis] += inWorld[axis];
    }
}

void SetKeyHeight(const SkeletonRecord& record, VerticalKeyRecord& key, float height) {
    key.comHeight = height;
    key.height = record.comOffset.y + height;
}

void LowerVerticalKeys(SkeletonRecord& record, float way) {
    for (VerticalKeyRecord& key : record.verticalKeys.records.EditAll())
        SetKeyHeight(record, key, key.comHeight - way);
}

void LowerBodyAndHands(SkeletonRecord& record, float way) {
    LowerVerticalKeys(record, way);
    for (LimbRecord& arm : record.Arms()) {
        for (LimbKeyRecord& key : arm.keys.records.EditAll()) {
            key.ikTarget.y -= way;
            key.firstPivot.y -= way;
        }
    }
}

// Until the lower foot is on the ground then. The other one may push off with toes that don't bend, and reach
// below it.
void DropKeysToFootLevel(SkeletonRecord& record, int time) {
    // At a key the legs are posed by themselves. Between keys nothing holds them while they are refitted.
    const LegsByAngles onObjects(record, LegsByAngles::OnObjects);
    EvaluatePosture(record, time);
    RunForwardKinematics(record, false);
    LimbRecord& lower = *std::ranges::min_element(record.legs, {}, GetSoleHeightOf);
    ChooseLowestPivot(record, lower);
    LowerBodyAndHands(record, lower.current.firstPivot.y);
}

void ScaleVerticalKeys(SkeletonRecord& record, float ratio) {
    auto& keys = record.verticalKeys.records;
    for (std::size_t k = 1; k < keys.size(); ++k) {
        const float start = keys[0].comHeight;
        SetKeyHeight(record, keys.Edit(k), start + (keys[k].comHeight - start) * ratio);
    }
    ScalePathTangents(record, part::Vertical, ratio);
}

void ScalePropKeys(SkeletonRecord& record, float ratio, int firstOffset = PropOnCentreOfMass) {
    for (int i = 0; i < 3; ++i) {
        if (!record.propExists[i]) continue;
        for (PropKeyRecord& key : record.props[i].keys.records.EditAll())
            ScalePropOffsets(key, ratio, firstOffset);
    }
}

// How far keys move the beginnings of extra chains belongs to the body's proportions.
void ScaleXtraKeys(SkeletonRecord& record, float ratio) {
    for (int i = 0; i < GetXtraCount(record); ++i) {
        for (ChainKeyRecord& key : GetXtra(record, i)->keys.records.EditAll()) key.base *= ratio;
        ScalePathTangents(record, XtraIndexToId(i), ratio);
    }
}

}  // namespace

void RescaleLayerKeys(SkeletonRecord& layer, float ratio) {
    for (LimbRecord& leg : layer.legs) {
        for (LimbKeyRecord& key : leg.keys.records.EditAll()) key.endPosition *= ratio;
    }
    for (HorizontalKeyRecord& key : layer.horizontalKeys.records.EditAll()) key.position *= ratio;
    for (VerticalKeyRecord& key : layer.verticalKeys.records.EditAll())
        SetKeyHeight(layer, key, key.comHeight * ratio);
    ScalePropKeys(layer, ratio, NoPropParent);
    ScaleXtraKeys(layer, ratio);
}

// The soles stay where they were over the footsteps: on other feet the ankle, and the toe that a foot turns
// about, have another place above them.
static void KeepSolesOnFootsteps(SkeletonRecord& record, const FormerFigure& former) {
    for (int side = 0; side < 2; ++side) {
        LimbRecord& leg = record.legs[side];
        const LimbRecord& old = former.legs[side];
        if (record.footsteps.sideLists[side].empty()) continue;
        const float ratio = RatioTo(leg.totalLength, old.totalLength);
        for (std::size_t k = 0; k < leg.keys.records.size(); ++k) {
            LimbKeyRecord& key = leg.keys.records.Edit(k);
            const int time = leg.keys.track->keys[k].time;
            Point way;
            if (key.ikSpace != 0) {
                way = WayToPivot(leg, key);
                way *= ratio;
                way -= WayToPivot(old, key);
            } else {  // the ankle is placed: higher over a thicker foot
                way = {old.hand.size[AnkleHeight] - leg.hand.size[AnkleHeight] * ratio, 0, 0, 0};
            }
            way.w = 0;  // a direction
            Point& place = key.ikSpace == 0 ? key.ikTarget : key.firstPivot;
            place += QuatToMatrix(key.pose.orientation) * way;
            FootstepKeyFromWorld(key, record.footsteps, side, old.totalLength, time);
        }
    }
}

static void BendKneesOfFigure(SkeletonRecord& record, const FormerFigure& former) {
    // Keys that were made without a horse link know nothing of it. Of older files only they tell.
    if (horseLinkAdded || (record.legs[0].hasExtraLink && !former.legs[0].hasExtraLink))
        RecomputeLegKeyKneeAngles(record);
    FlipLegKeysToKneeDirection(record, former.bendsKneesBack);
}

void FitLegKeysToLinks(SkeletonRecord& record, const FormerFigure& former) {
    if (!IsOne(LegRatio(record, former))) return;
    const SolvedLegs legs(record);
    BendKneesOfFigure(record, former);
}

void RefitAnimationToFigure(SkeletonRecord& record, const FormerFigure& former, bool scaleAll,
                            bool zeroFootHeight) {
    const SolvedLegs legs(record);
    const auto findStanding = [&] {
        const OnFormerLegs legs(record, former);
        return FindStandingTime(record);
    };
    const float ratio = LegRatio(record, former);
    const float heightRatio = RatioTo(record.footsteps.refHeight, ComputeFigureHeight(record));
    if (IsOne(ratio) && !DoLegsDiffer(record, former) && !IsRootMoved(record, former, ratio)) {
        if (ratio == 1 && zeroFootHeight) DropKeysToFootLevel(record, findStanding());
        const float legLength = record.footsteps.refLegLength;  // small changes add up to one that counts
        StoreMeasures(record);
        record.footsteps.refLegLength = legLength;
        return;
    }
    const int standing = findStanding();
    // Thick soles, and feet that are a little above their footsteps or the ground, are so in proportion.
    float formerSole, overGround = 0;
    {
        const OnFormerLegs legs(record, former);
        formerSole = GetSoleHeight(record, standing);
        const FootprintTrack& track = record.footsteps;
        const float start = track.count > 0 ? GetStartHeight(track) : formerSole;
        if (scaleAll) overGround = formerSole - GroundFor(start, track.refLegLength);
    }
    for (SkeletonRecord& layer : LayersAbove(record)) RescaleLayerKeys(layer, ratio);

    LegKeysRefit legKeys(record);
    legKeys.Scale(ratio, scaleAll);
    if (scaleAll) ScaleHorizontalPath(record, ratio);
    ShiftHorizontalPath(record, RootShift(record, former, ratio));
    ScaleVerticalKeys(record, ratio);
    ScalePropKeys(record, heightRatio);
    ScaleXtraKeys(record, heightRatio);
    BendKneesOfFigure(record, former);
    MakeRotationsContinuous(record);

    if (zeroFootHeight) {
        DropKeysToFootLevel(record, standing);
    } else {
        LowerVerticalKeys(record, GetSoleHeight(record, standing) - formerSole + overGround * (1 - ratio));
    }
    legKeys.Finish();
    StoreMeasures(record);
    UpdatePropHandSwitches(record);
}

// In the measures of the former figure. Answers how high the body belongs where its legs reach that far.
static std::vector<float> NotePlacesOnFormerLegs(SkeletonRecord& record, const FormerFigure& former,
                                                 bool scaleAll) {
    // A horse link keeps the legs bent: the body belongs lower over its footsteps than without one, and as
    // much lower between them.
    const float bend = LegReach(record.legs[0].hasExtraLink) / LegReach(former.legs[0].hasExtraLink);
    std::vector<float> wantedHeights = GetWantedHeights(record);
    {
        const OnFormerLegs legs(record, former);
        RefitComKeysToFootsteps(record);
        StoreLegKeysOnFootsteps(record);
        // Where footsteps grow with the figure, a body that came down for them stays as low in proportion.
        scaleAll || bend != 1 ? StoreVerticalKeyHeights(record) : UpdateVerticalKeyHeights(record);
    }
    const auto bent = [&](const VerticalKeyRecord& key, float height) {
        const bool isOnFoot = key.phase[0] < InAir || key.phase[1] < InAir;
        // Who stood there on straight legs stands on straight ones without the link: they reach no further.
        return isOnFoot && bend > 1 ? std::min(height * bend, std::max(height, 1.0f)) : height * bend;
    };
    for (size_t k = 0; k < wantedHeights.size(); ++k) {
        VerticalKeyRecord& key = record.verticalKeys.records.Edit(k);
        wantedHeights[k] = bent(key, wantedHeights[k]);
        key.legFraction = bent(key, key.legFraction);
    }
    KeepSolesOnFootsteps(record, former);
    for (LimbRecord& leg : record.legs)  // feet that go with the body don't come down with it
        for (LimbKeyRecord& key : leg.keys.records.EditAll()) key.keyedPosition.x *= bend;
    return wantedHeights;
}

// Each by itself, as if there were no footsteps, and these as a whole.
static void ScaleKeysAndFootsteps(SkeletonRecord& record, const FormerFigure& former, bool scaleAll,
                                  bool zeroFootHeight, WithoutNewFootsteps& own) {
    FootprintTrack& track = record.footsteps;
    FootprintTrack measures;
    CopyMeasures(measures, track);
    measures.refLegLength = ComputeLegLengths(record) / LegRatio(record, former);
    record.freeForm = track.allFreeForm = 1;
    RefitAnimationToFigure(record, former, scaleAll, false);
    record.freeForm = track.allFreeForm = 0;

    if (zeroFootHeight) {
        // The body goes down as far as the footsteps, wherever on them the feet are.
        own.ChangeAll([&record, &track] {
            LowerBodyAndHands(record, GetStartHeight(track));
            track.ZeroFirstStepHeight();
        });
    }
    if (scaleAll) {
        CopyMeasures(track, measures);
        own.ChangeAll([&record] { AdaptToProportionChange(record, true); });
    }
}

static void RefitOnFootsteps(SkeletonRecord& record, const FormerFigure& former, bool scaleAll,
                             bool zeroFootHeight) {
    if (scaleAll) {  // their path, along which they will be scaled
        const OnFormerLegs legs(record, former);
        SaveFootstepComOffsets(record);
    }
    WithoutNewFootsteps own(record);
    const std::vector<float> wantedHeights = NotePlacesOnFormerLegs(record, former, scaleAll);
    ScaleKeysAndFootsteps(record, former, scaleAll, zeroFootHeight, own);
    if (fileReading.FileVersion < FIRST_WITH_WHOLE_MOTION) return UpdateAllFootstepMotion(record);

    ReapplyComKeysToFootsteps(record);
    AdaptLegKeysToFootsteps(record, 0, INT_MAX);
    // Footsteps that stay where they are may lie too far apart for shorter legs.
    ReapplyVerticalKeyHeights(record, 0, INT_MAX,
                              scaleAll ? HeightOf::LegLengths : HeightOf::LegLengthsWithinReach);
    KeepWantedHeights(record, wantedHeights);
    AdaptLegKeysToFootsteps(record, 0, INT_MAX);  // from the new heights
    UpdateKeyFootstepPhases(record);              // those of pasted keys may be of other footsteps
    if (DoFeetStandElsewhere(record, former)) UpdateFootstepsFromLegKeys(record);

    // What came of it is where the keys lie from now on.
    StoreLegKeysOnFootsteps(record);
    RefitComKeysToFootsteps(record);
    UpdateVerticalKeyHeights(record);
    AdaptMotionToFootsteps(record, 0, INT_MAX);  // swings and the tail stay as they were keyed
}

void RefitMotionAfterFigureChange(SkeletonRecord& record, const FormerFigure& former, bool scaleAll,
                                  bool zeroFootHeight) {
    const SolvedLegs legs(record);
    {
        const QuaternionsOnly quaternions(record);
        RefitOnFootsteps(record, former, scaleAll, zeroFootHeight);
    }
    const WithoutNewFootsteps own(record);
    RefreshTurnAngles(record, 0, record.motionEndFrame);
    SettleFootstepMotion(record, 0, record.motionEndFrame);
}

void FollowNewFeet(SkeletonRecord& record, const FormerFigure& former) {
    {
        const OnFormerLegs legs(record, former);
        StoreLegKeysOnFootsteps(record);
    }
    KeepSolesOnFootsteps(record, former);
    UpdateFootstepMotion(record);
}

void SwayNewTail(SkeletonRecord& record) {
    GenerateTailSwayKeys(record);
}

}  // namespace kavel
