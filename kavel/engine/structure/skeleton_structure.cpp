/*
 * Builds a figure in two stages: BuildStructure writes counts and sizes as multiples of one unit,
 * then SetupLimbsAndRestPose derives matrices from them and ends in SetRestPose, which places the
 * body over the ground. Everything works in place on one SkeletonRecord, so later steps read what
 * earlier ones left there. The measures stored with the footsteps are taken from the sizes once
 * these are complete. Props come after the arms, because two of the three hang from the hands.
 */
#include "kavel/engine/structure/skeleton_structure.h"

#include <algorithm>

#include "kavel/engine/keys/part_ids.h"
#include "kavel/engine/math/matrices.h"
#include "kavel/engine/math/vectors.h"
#include "kavel/engine/posture/chain_kinematics.h"
#include "kavel/engine/posture/forward_kinematics.h"
#include "kavel/engine/posture/limbs/hand_foot_pose.h"
#include "kavel/engine/posture/limbs/limb_evaluation.h"
#include "kavel/engine/posture/limbs/limb_kinematics.h"
#include "kavel/engine/posture/posture_evaluation.h"
#include "kavel/engine/posture/prop_keys.h"
#include "kavel/engine/rig/footprint_geometry.h"
#include "kavel/engine/rig/footstep_phases.h"
#include "kavel/engine/rig/part_accessors.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/engine/structure/chain_sizes.h"
#include "kavel/engine/structure/digit_layout.h"
#include "platform/host/core/scene_time.h"

namespace kavel {
namespace {

constexpr Vec kTailCurvature = {-0.17f, 0, 0};  // also of ponytails and Xtras

// Writes as many floats as the list has and leaves the rest of the array alone; the array must
// have room for them.
void SetSizes(float sizes[], std::initializer_list<float> units, float unit) {
    for (float size : units) *sizes++ = size * unit;
}

// The third length is stored in any case but counts only with an extra link. A leg is 80 + 80 + 40
// = 200 units long with one and 100 + 100 = 200 without, so both kinds stand equally high. An arm
// comes to 120, without its 30.
void SetLimbLinks(LimbRecord& limb, float unit, float upper, float horse, int linkCount) {
    SetSizes(limb.linkLength, {upper, upper, horse}, unit);
    for (int k = 0; k < linkCount; ++k) limb.links[k].width = limb.links[k].depth = limb.linkLength[k];
    limb.boxLinkCount = limb.hasExtraLink ? 4 : 2;
    limb.totalLength = (2 * upper + (limb.hasExtraLink ? horse : 0)) * unit;
    limb.heightOffset = 15 * unit;
}

void BuildLeg(LimbRecord& leg, float unit, const StructureCounts::Side& counts) {
    leg.hasExtraLink = counts.hasExtraLink;
    SetLimbLinks(leg, unit, leg.hasExtraLink ? 80 : 100, 40, 3);
    SetSizes(leg.hand.size, {29, 23, 19, 8}, unit);
    leg.hand.digitCount = std::clamp(counts.toes, 0, kMaxDigits);
    // Digits beyond digitCount get sizes as well, so that raising the count later finds usable
    // ones. The links grow from toe to toe, from 3 units for the first to 3.8 for the fifth.
    for (int d = 0; d < kMaxDigits; ++d) {
        DigitChain& toe = leg.hand.digits[d];
        toe.linkCount = std::clamp(counts.toeLinks, 0, kMaxDigitLinks);
        for (DigitLink& link : toe.links) link.length = link.width = link.depth = (3 + 0.2f * d) * unit;
    }
}

void BuildArm(SkeletonRecord& record, int i, float unit, const StructureCounts::Side& counts) {
    LimbRecord& arm = record.arms[i];
    arm.hasExtraLink = 0;
    SetLimbLinks(arm, unit, 60, 30, 2);
    SetSizes(arm.baseSize, {26, 65, 50}, unit);
    SetSizes(arm.baseOffset.Floats(), {0, 0, 7}, unit);
    if (record.knuckles)
        SetSizes(arm.hand.size, {5, 12.5f, 12.5f, 0}, unit);
    else
        SetSizes(arm.hand.size, {25, 25, 25, 0}, unit);
    for (int d = 0; d < kMaxDigits; ++d) {
        DigitChain& finger = arm.hand.digits[d];
        finger.linkCount = std::clamp(counts.fingerLinks, 0, kMaxDigitLinks);
        for (int k = 0; k < 3; ++k) {
            DigitLink& link = finger.links[k];
            float length, width;
            GetDigitLinkSizeFactors(record, i, d, k, &length, &width);
            link.length = length * unit;
            link.width = link.depth = width * unit;
        }
    }
}

// A chain that hangs from the figure; more links make it longer.
void BuildHangingChain(ChainRecord& chain, int links, float unit, float x, float y) {
    // Chains count three values per link, hence the factor; four links make 12 entries.
    InitChainRecord(chain, 3 * links, 26 * unit, 26 * unit, 26 * unit);
    SetSizes(chain.baseOffset.origin.Floats(), {x, y}, unit);
}

// The left limbs mirror the right ones: the base of their matrices is a mirror image.
void MirrorBase(LimbRecord& limb) {
    limb.baseInBody.z *= -1;
}

// Without layoutDigits the toes stay as they are and only the foot's base matrix is renewed. Both
// legs are set up alike except for the sign of the hip offset, and the left one's base is mirrored
// at the end.
void SetupLeg(SkeletonRecord& record, int i, bool layoutDigits) {
    LimbRecord& leg = record.legs[i];
    const HandFootKind kind = i == 0 ? HandFootKind::RightFoot : HandFootKind::LeftFoot;
    leg.baseWorld = Matrix();
    InitLimbPose(leg, i == 0 ? record.pelvisDims[CentreToHip] : -record.pelvisDims[CentreToHip], 0);
    if (layoutDigits)
        SetupHandFoot(record, leg.hand, kind);
    else
        UpdateHandFootBaseMatrix(leg.hand, record.scaledDisplay);
    SetHandFootKind(leg, kind);
    leg.baseInBody.origin.y = 0;
    if (i == 1) MirrorBase(leg);
}

void SetupArm(SkeletonRecord& record, int i, bool layoutDigits) {
    LimbRecord& arm = record.arms[i];
    HandFootRecord& hand = arm.hand;
    arm.baseWorld = Matrix();
    InitLimbPose(arm, i == 0 ? arm.baseSize[0] : -arm.baseSize[0], 0);
    UpdateHandFootBaseMatrix(hand, record.scaledDisplay);
    // A hand without fingers has no first finger worth asking, so three links are passed instead.
    if (layoutDigits)
        LayoutDigits(record, hand, hand.digitCount, hand.digitCount ? hand.digits[0].linkCount : 3);
    SetHandFootKind(arm, i == 0 ? HandFootKind::RightHand : HandFootKind::LeftHand);
    if (i == 1) MirrorBase(arm);
}

// Half a turn about one axis. Only the turning part of the matrix is replaced; the origin that
// BuildHangingChain set stays.
void TurnDown(ChainRecord& chain) {
    SetTurn(chain.baseOffset, EulerToMatrix(0, kPi, 0));
}

// The curvature has to be set first, because the link values are worked out from it, and the
// centre follows from those values.
void RestChain(ChainRecord& chain) {
    chain.curvature = kTailCurvature;
    SetAllChainValuesFromSizes(chain);
    UpdateChainCentre(chain);
}

}  // namespace

// Undoes the proportions: the body without neck is 400 units high and each neck link adds 15. A
// height of 830 with one neck link gives 830 / 415 = 2.
float GetGravityBaseForHeight(float height, int neckLinks) {
    return height / (15 * neckLinks + 400);
}

// Counts are clamped here, so callers may pass anything. Sizes go in before
// InitGravityAndReferences, which measures the figure made from them. Existing Xtras are removed.
void BuildStructure(SkeletonRecord& record, float unit, const StructureCounts& counts) {
    const auto links = [](int count) { return std::clamp(count, 0, kMaxChainLinks); };
    record.kneeDirection = 0;
    record.legCount = 2;
    record.armCount = counts.armCount ? 2 : 0;
    record.tailExists = counts.tailLinks > 0;
    record.pony1Exists = counts.pony1Links > 0;
    record.pony2Exists = counts.pony2Links > 0;
    record.xtras.clear();
    SetSizes(record.pelvisDims, {8, 47, 43.5f, 47, 50, 50, 20}, unit);
    const float head = record.pelvisDims[HeadLength];
    for (PropRecord& prop : record.props) SetSizes(prop.size, {0.25f, 4, 0.25f}, head);

    // At least one link, as the spine's length is divided by the count. The spine stays 104 units
    // long however many links it has, four of 26 or eight of 13, whereas the neck grows with its
    // links.
    const int spineLinks = std::max(links(counts.spineLinks), 1);
    const float spineLink = float(unit * 104.0 / spineLinks);
    InitChainRecord(record.spine, 3 * spineLinks, spineLink, spineLink, spineLink);
    record.spine.baseOffset.origin.y = 23 * unit;
    InitChainRecord(record.neck, 3 * links(counts.neckLinks), 15 * unit, 26 * unit, 26 * unit);
    BuildHangingChain(record.tail, links(counts.tailLinks), unit, -15, -15);
    BuildHangingChain(record.ponytails[0], links(counts.pony1Links), unit, -15, 15);
    BuildHangingChain(record.ponytails[1], links(counts.pony2Links), unit, -15, 15);

    // The sizes of fingers depend on their number.
    for (int i = 0; i < 2; ++i) {
        // This loop runs over both arms before any finger is sized, hence the two loops instead of
        // one.
        LimbRecord& arm = record.arms[i];
        arm.hand.digitCount = std::clamp(counts.sides[i].fingers, 0, kMaxDigits);
        arm.current.clavicle[0] = 0;
        arm.current.clavicle[1] = 0.2f;
        arm.second.clavicle[0] = arm.second.clavicle[1] = 0;
    }
    for (int i = 0; i < 2; ++i) {
        BuildLeg(record.legs[i], unit, counts.sides[i]);
        BuildArm(record, i, unit, counts.sides[i]);
    }
    ResetLimbSidesAndDigits(record);
    InitGravityAndReferences(record);
}

// Goes from the chains to the limbs and then to the pose: link matrices first, then the limbs'
// bases, boxes and finger curl, and last SetRestPose, which relies on all of them.
void SetupLimbsAndRestPose(SkeletonRecord& record, bool layoutDigits) {
    for (LimbRecord& leg : record.legs) leg.hand.kind = 1;
    for (LimbRecord& arm : record.arms) arm.hand.kind = 0;
    for (ChainRecord* chain :
         {&record.spine, &record.tail, &record.neck, &record.ponytails[0], &record.ponytails[1]})
        RebuildChainLinkMatrices(*chain, record.scaledDisplay);
    for (const auto& xtra : record.xtras) RebuildChainLinkMatrices(*xtra, record.scaledDisplay);

    for (int i = 0; i < 2; ++i) SetupLeg(record, i, layoutDigits);
    for (int i = 0; i < 2; ++i) SetupArm(record, i, layoutDigits);
    UpdateLimbLinkBoxes(record);
    SetDefaultFingerCurl(record);
    if (record.tailExists) TurnDown(record.tail);
    if (record.pony1Exists) TurnDown(record.ponytails[0]);
    if (record.pony2Exists) TurnDown(record.ponytails[1]);
    SetRestPose(record);
}

// The 0.1 radians are added to the rotation that the arms already have, so a second call spreads
// them further. The clavicles come first, as the arms start from them.
void SpreadNewArms(SkeletonRecord& record) {
    UpdateClavicleMatrices(record);
    for (LimbRecord& arm : record.arms) {
        const EulerAngles outwards = {0, -0.1f, 0};
        arm.current.upperRotation = QuatRotateByEuler(arm.current.upperRotation, outwards);
        LimbForwardKinematics(arm);
        UpdateArmWorldBase(record, arm);
    }
}

// The right leg is solved first because its reach decides how high the body stands. Then the hips
// follow the body, the legs follow the hips, and the chains, arms and props come after them.
void SetRestPose(SkeletonRecord& record) {
    LimbForwardKinematics(record.legs[0]);
    const LimbRecord& support = record.legs[0];
    // Ground level plus the leg's reach along its x axis plus the ankle's height above the sole.
    // With 10, 190 and 20 the centre of mass lies at 220.
    record.comMatrix.origin.y =
        record.comScaleMatrix.origin.z + support.current.endPosition.x + support.hand.size[AnkleHeight];
    record.pelvisCurrent.rotation = Rotation();
    UpdateHipAttachPoints(record);
    for (LimbRecord& leg : record.legs) {
        leg.current.footstepPhase = InAir;
        // The world base has to follow the moved hips before it carries the leg's end into the
        // world as the target. An old base would leave the target where the foot was before.
        UpdateLegWorldBase(record, leg);
        LimbForwardKinematics(leg);
        leg.current.ikTarget = AffineTransformPoint(leg.current.endPosition, leg.baseWorld);
    }

    UpdateSpineCentre(record);
    if (record.tailExists) {
        TurnDown(record.tail);
        PlaceOnComMatrix(record, record.tail);
        RestChain(record.tail);
    }
    if (record.pony1Exists) RestChain(record.ponytails[0]);
    if (record.pony2Exists) RestChain(record.ponytails[1]);
    for (const auto& xtra : record.xtras) RestChain(*xtra);
    record.headCurrent.neck = record.neck.current;

    SpreadNewArms(record);
    record.headLink.local = record.spine.endWorld;

    // Props need the hands in their place.
    for (int prop = 0; prop < 3; ++prop)
        if (record.propExists[prop]) AttachNewProp(record, prop);
}

// Side 0 is right and side 1 left. Toes only lose their bend angles, while fingers have full
// rotations as well, and both are reset.
void ResetLimbSidesAndDigits(SkeletonRecord& record) {
    for (int i = 0; i < 2; ++i) {
        for (LimbRecord* limb : {&record.legs[i], &record.arms[i]}) {
            limb->limbSide = i;
            for (DigitChain& digit : limb->hand.digits)
                for (DigitLink& link : digit.links) UpdateLinkBoxMatrix(link, record.scaledDisplay);
        }
        for (DigitRecord& toe : record.legs[i].current.pose.digits)
            for (int k = 0; k < kMaxDigitLinks; ++k) toe.SetBendAngle(k, 0);
        for (DigitRecord& finger : record.arms[i].current.pose.digits) {
            finger.ResetRotations();
            finger.ResetAngles();
        }
    }
}

void SetDefaultFingerCurl(SkeletonRecord& record) {
    for (LimbRecord& arm : record.arms)
        CurlDigits(arm, record.foreFeet ? 0 : 0.7f, record.knuckles ? 0.2f : 0);
}

void StoreMeasures(SkeletonRecord& record) {
    FootprintTrack& track = record.footsteps;
    track.refLegLength = ComputeLegLengths(record);
    track.refHeight = ComputeFigureHeight(record);
    track.refPelvisWidth = record.pelvisDims[CentreToHip];
    track.refGravity = record.gravity;
}

// Measured on the right foot alone, which stands for both.
float GetFootReach(const SkeletonRecord& record) {
    const float* foot = record.legs[0].hand.size;
    return 1.33f * foot[FrontLength] + foot[HeelLength];
}

void InitGravityAndReferences(SkeletonRecord& record) {
    constexpr float kGravity = 2.6f;
    FootprintTrack& track = record.footsteps;
    // Gives the height that the gravity below is worked out from. It also copies the gravity from
    // before into refGravity, which is why that is set again at the end.
    StoreMeasures(record);
    track.refReach = GetFootReach(record);
    const int neckLinks = GetLinkCount(record, part::Neck);
    // Gravity is 2.6 per figure unit: a figure 415 high with one neck link gets 2.6, one of 830
    // gets 5.2.
    record.gravity = track.refGravity = kGravity * GetGravityBaseForHeight(track.refHeight, neckLinks);
}

// Replaces all footsteps by two, which lie halfWidth to either side of the given point, across the
// heading. With heading 0 the sine is 0, so side 0 lies at z + halfWidth and side 1 at z -
// halfWidth.
void CreateInitialFootsteps(SkeletonRecord& record, float x, float height, float z, float heading,
                            float halfWidth, bool firstIsSide0) {
    constexpr int kFrames = 5;
    FootprintTrack& track = record.footsteps;
    track.Clear();
    track.SetCount(2);
    for (int side = 0; side < 2; ++side) {
        // Which side comes first only decides the indices: without firstIsSide0, side 0 gets
        // footstep 1 and side 1 gets footstep 0. Each side's list refers to its footstep by this
        // index.
        const int i = (side == 0) == firstIsSide0 ? 0 : 1;
        const float offset = side == 0 ? halfWidth : -halfWidth;
        track.positions[i] = {x + offset * std::sin(heading), height, z + offset * std::cos(heading), 1};
        track.headings[i] = heading;
        track.sideLists[side] = {{0, kFrames * GetTicksPerFrame(), i}};
    }
    // Needs both side lists filled, so it can't move into the loop.
    track.RebuildSideIndex();
    track.refLegLength = ComputeLegLengths(record);
    track.refPelvisWidth = record.pelvisDims[CentreToHip];
    track.refGravity = record.gravity;
    RebuildFootstepMatrices(track);
}

// Props 0 and 1 sit in the right and left hand, prop 2 a head's length from the centre of mass.
// The turn follows the centre of mass for all three. For the left hand the parent is 3, so points
// 3 and 5 are cleared.
void AttachNewProp(SkeletonRecord& record, int prop) {
    enum Parent { ComParent = 1, RightHandParent, LeftHandParent };
    constexpr Parent kPositionParents[3] = {RightHandParent, LeftHandParent, ComParent};
    PropKeyRecord& pose = record.props[prop].current;
    const int parent = kPositionParents[prop];
    pose.posSpace = parent;
    pose.rotSpace = ComParent;
    pose.points[parent] = Point();
    if (parent == ComParent)
        pose.points[parent].x = record.pelvisDims[HeadLength];
    else
        pose.points[parent + 2] = Point();  // seen from the centre of mass
    // Parents and prop have to be in place before the offsets between them are computed.
    RunForwardKinematics(record, true);
    ComputePropParentOffsets(record, pose);
}

// Outside figure mode this poses the whole rig at time 0 and leaves it so; a caller that shows
// another time has to evaluate that again.
void InitPropRecords(SkeletonRecord& record) {
    if (!record.figureMode) EvaluatePosture(record, 0);
    for (int prop = 0; prop < 3; ++prop) {
        if (!record.propExists[prop]) continue;
        AttachNewProp(record, prop);
        record.props[prop].second = record.props[prop].current;
    }
}

// InitPropRecords overwrites the figure poses with the new ones, so they are saved before and put
// back after it. What remains changed is the current pose.
void HangPropsOnParents(SkeletonRecord& record) {
    PropKeyRecord figurePoses[3];
    for (int i = 0; i < 3; ++i) figurePoses[i] = record.props[i].second;
    InitPropRecords(record);
    for (int i = 0; i < 3; ++i) record.props[i].second = figurePoses[i];
}

}  // namespace kavel
