/*
 * Copies postures and tracks between two figures, straight or to the other side, and compares the
 * results. A mirrored copy is judged twice: each compared node must lie opposite its partner in
 * the frame of the centre of mass, and mirroring the copy once more must give back the original.
 * The posture tests copy part by part and then run the forward kinematics, while the track tests
 * copy whole tracks and sample both figures at the same times. With figureMode set on the
 * receiving figure, sizes travel with the posture.
 */
#include "kavel/engine/structure/part_copies.h"
#include "kavel/copypaste/track_copies.h"

#include <gtest/gtest.h>

#include <random>

#include "kavel/engine/keys/limb_parts.h"
#include "kavel/engine/keys/part_ids.h"
#include "kavel/engine/math/matrices.h"
#include "kavel/engine/posture/forward_kinematics.h"
#include "kavel/engine/posture/limbs/limb_evaluation.h"
#include "kavel/engine/posture/link_transforms.h"
#include "kavel/engine/rig/all_links.h"
#include "kavel/engine/rig/part_accessors.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "tests/fixtures/figure.h"

namespace kavel {
namespace {

// Times of the track tests are multiples of this, so 10 frames are 1600 and 20 frames are 3200.
constexpr int kFrame = 160;

// Every part; those of the centre of mass come first, since feet are turned with it.
void CopyWholePosture(SkeletonRecord& to, const SkeletonRecord& from, bool mirror) {
    // These have one link each and must be named here, because the loop below skips the body
    // track.
    for (int id : {part::Vertical, part::Horizontal, part::Turn}) CopyPartPosture(to, from, id, 0, mirror);
    for (int id = -1; NextPartId(from, id);)
        if (!IsBodyTrackPartId(id) && id != part::Footprints)
            for (int link = 0; link < CountAllLinks(from, id); ++link)
                CopyPartPosture(to, from, id, link, mirror);
    // One run after the last part is enough; until then the matrices of the copied figure don't
    // fit its new posture.
    RunForwardKinematics(to, true);
}

// Where a node lies in the frame of the centre of mass.
Point3 PlaceInBody(const SkeletonRecord& figure, int part, int link) {
    Matrix3 node;
    GetLinkTransform(figure, part, link, node);
    const Point3 place = node.Translation();
    // The node comes with z up, comMatrix has y up: (10, 20, 5) turns into (10, 5, -20). The 1 in
    // w lets the inverse apply its translation too.
    const Point world = {place.x, place.z, -place.y, 1};
    const Matrix toBody = InverseRigid(figure.comMatrix);
    const Point local = toBody * world;
    return {local.x, local.y, local.z};
}

// A copy on the other side is the mirror image: each node lies opposite to its partner.
void ExpectMirrorImage(const SkeletonRecord& a, const SkeletonRecord& b) {
    for (int id = -1; NextPartId(a, id);) {
        if (IsBodyTrackPartId(id) || id == part::Footprints || (id >= part::Prop1 && id <= part::Prop3))
            continue;
        for (int link = 0; link < CountAllLinks(a, id); ++link) {
            const Point3 here = PlaceInBody(a, id, link),
                         there = PlaceInBody(b, GetMirrorPart(a, id, -1), link);
            // Sides differ in the sign of z, so a node at z = 20 needs its partner at z = -20. The
            // bound holds for the whole distance, not for each coordinate.
            EXPECT_LT(Length(Point3(here.x, here.y, -here.z) - there), 0.05f) << id << " " << link;
        }
    }
}

TEST(PartCopies, APostureOnTheOtherSideIsItsMirrorImage) {
    std::mt19937 random(11);
    const auto original = StandingFigure(), other = StandingFigure(), back = StandingFigure();
    PoseAtRandom(*original, random);
    CopyWholePosture(*other, *original, true);
    ExpectMirrorImage(*original, *other);
    CopyWholePosture(*back, *other, true);
    ExpectSame(Snapshot(*back), Snapshot(*original));
    // This figure still holds the mirrored posture, so the straight copy must overwrite all that
    // the snapshot compares.
    CopyWholePosture(*other, *original, false);
    ExpectSame(Snapshot(*other), Snapshot(*original));
}

// Longer links and other mounts on the right side.
void ReshapeRightSide(SkeletonRecord& figure) {
    LimbRecord &leg = figure.legs[0], &arm = figure.arms[0];
    for (LimbRecord* limb : {&leg, &arm})
        for (int link = 0; link < 2; ++link) {
            // The length of a link is stored twice, in the limb and in the link itself, and both
            // must agree.
            limb->linkLength[link] *= 1.2f;
            limb->links[link].length = limb->linkLength[link];
        }
    arm.baseSize[0] = 35;
    arm.baseOffset.x = -3;
    arm.baseOffset.y = 2;
    leg.hand.size[FrontLength] = 33;
    leg.hand.digits[1].base.origin.y = 33;
    for (LimbRecord* limb : {&leg, &arm}) {
        DigitLink& link = limb->hand.digits[1].links[0];
        link.length = 9;
        // The box matrix depends on the length, so it is renewed after the length is set.
        UpdateLinkBoxMatrix(link, false);
    }
}

void LeaveFigureMode(SkeletonRecord& figure) {
    figure.figureMode = 0;
    UpdateClavicleMatrices(figure);
    RunForwardKinematics(figure, true);
}

TEST(PartCopies, InFigureModeSizesGoAlong) {
    std::mt19937 random(12);
    const auto original = StandingFigure(), other = StandingFigure(), back = StandingFigure();
    ReshapeRightSide(*original);
    PoseAtRandom(*original, random);
    // The mode is set on the figures that receive, not on the one copied from.
    other->figureMode = back->figureMode = 1;
    CopyWholePosture(*other, *original, true);
    // Comparison waits until the mode is off and the matrices are renewed, since the new sizes
    // move the nodes.
    LeaveFigureMode(*other);
    ExpectMirrorImage(*original, *other);
    CopyWholePosture(*back, *other, true);
    LeaveFigureMode(*back);
    ExpectSame(Snapshot(*back), Snapshot(*original));
}

TEST(PartCopies, DigitsStayOnAHandOrFootThatAloneTakesItsSize) {
    const auto original = StandingFigure(), other = StandingFigure();
    other->figureMode = 1;
    for (int id : {part::RightLeg, part::RightArm}) {
        LimbRecord& limb = *GetLimbRecordOfPart(*original, id);
        // The factor grows before it is used, so the sizes are multiplied by 1.4, 1.6 and so on.
        // As no two factors agree, a size copied into the wrong place would show.
        for (float factor = 1.2f; float& size : limb.hand.size) size *= factor += 0.2f;
        // Only the last link, the hand or foot, is copied. Its digits get no copy of their own,
        // yet must move to the new front edge.
        CopyPartPosture(*other, *original, id, GetLinkCount(*original, id) - 1, true);
        const LimbRecord& copy = *GetLimbRecordOfPart(*other, GetMirrorPart(*original, id, -1));
        // The front lies along y on a foot and along x on a hand.
        EXPECT_NEAR(copy.hand.digits[1].base.origin[id == part::RightLeg ? 1 : 0],
                    limb.hand.size[FrontLength], 1e-3f);
    }
}

// Each track once; limbs last, since they may be held in the world.
void CopyAllTracks(SkeletonRecord& to, const SkeletonRecord& from, bool mirror) {
    for (int id = part::Spine; id < part::StandardCount; ++id)
        if (id != part::Neck) CopyPartTrack(to, from, id, mirror, nullptr);
    for (int id : kLimbs) CopyPartTrack(to, from, id, mirror, nullptr);
}

// step: at which times the copies are looked at.
void ExpectMirroredTracks(int rotationMode, bool held, int step) {
    constexpr int kLast = 20 * kFrame;
    std::mt19937 random(13);
    const auto original = KeylessFigure(), other = KeylessFigure(), back = KeylessFigure();
    for (SkeletonRecord* figure : {&*original, &*other, &*back}) SetRotationMode(*figure, rotationMode);
    for (int time = 0; time <= kLast; time += 10 * kFrame) {
        PoseAtRandom(*original, random);
        // Ends are held before the keys are set, so that the keys record the hold.
        for (int id : kLimbs)
            if (held) HoldEnd(*original, id);
        KeyAllParts(*original, time);
    }
    CopyAllTracks(*other, *original, true);
    CopyAllTracks(*back, *other, true);
    for (int time = 0; time <= kLast; time += step) {
        SCOPED_TRACE(time);
        const std::vector<Matrix3> pose = SnapshotAt(*original, time);
        // Called for its effect: it brings the copy to this time, as the line above did with the
        // original, and the comparison then reads both figures.
        SnapshotAt(*other, time);
        ExpectMirrorImage(*original, *other);
        ExpectSame(SnapshotAt(*back, time), pose);
    }
}

TEST(PartCopies, TracksOnTheOtherSideMoveAsAMirrorImage) {
    for (int rotationMode = kQuaternions; rotationMode <= 5; ++rotationMode) {
        SCOPED_TRACE(rotationMode);
        // Keys are 10 frames apart, so a step of 5 also looks halfway between them, where the
        // interpolation of each rotation mode counts.
        ExpectMirroredTracks(rotationMode, false, 5 * kFrame);
    }
}

// Held limbs are held anew on their side of the body. Between their keys they keep to places in the world.
TEST(PartCopies, HeldLimbsChangeSidesToo) {
    // With a step of 10 frames only the keys themselves are compared.
    ExpectMirroredTracks(kQuaternions, true, 10 * kFrame);
    ExpectMirroredTracks(2, true, 10 * kFrame);
}

}  // namespace
}  // namespace kavel
