/*
 * Sets keys on a figure, evaluates the posture between them and checks that the curves neither
 * stray nor overshoot. The figure's current posture is both input and output: SetProgress writes
 * it, KeyAllParts makes keys of it, EvaluatePosture overwrites it and Measure reads it. A result
 * therefore has to be measured before the next pose is set. The first tests move many parts at
 * once, the last ones a single knee.
 */
#include "kavel/engine/structure/key_tangents.h"

#include <gtest/gtest.h>

#include "kavel/engine/keying/key_setting.h"
#include "kavel/engine/keys/part_ids.h"
#include "kavel/engine/math/matrices.h"
#include "kavel/engine/posture/posture_evaluation.h"
#include "kavel/engine/rig/key_track_setup.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/engine/structure/chain_sizes.h"
#include "platform/host/controllers/key_defaults.h"
#include "tests/fixtures/figure.h"

namespace kavel {
namespace {

// Tests count in frames and multiply by this to get key times.
constexpr int kFrame = 160;

// A pose in which everything grows with the progress.
void SetProgress(SkeletonRecord& figure, float progress) {
    figure.comMatrix.origin.x = 100 * progress;
    figure.comMatrix.origin.y = 200 + 10 * progress;
    figure.comMatrix.origin.z = -70 * progress;
    // The turn is about one axis only, so that Measure can read its angle back.
    const EulerAngles turn = {0.3f * progress, 0, 0};
    figure.pelvisCurrent.rotation = EulerToQuat(turn);
    figure.spine.current.rotations[2] = EulerToQuat(turn);
    figure.headCurrent.rotation = EulerToQuat(turn);
    // Only the limbs at index 0 move, and Measure looks at no others.
    for (LimbRecord* limb : {&figure.legs[0], &figure.arms[0]}) {
        limb->current.joint[ElbowOrKnee] = 2 + progress / 2;
        limb->current.clavicle[0] = -0.2f * progress;
        limb->current.clavicle[1] = 0.3f * progress;
        limb->current.upperRotation = EulerToQuat(turn);
        limb->current.pose.digits[1].links[0].rotation = EulerToQuat(turn);
    }
}

// A failure reports an index into this list.
std::vector<float> Measure(const SkeletonRecord& figure) {
    const auto turn = [](const Rotation& q) { return 2 * std::atan2(-q.x, q.w); };
    const LimbKeyRecord &leg = figure.legs[0].current, &arm = figure.arms[0].current;
    return {figure.comMatrix.origin.x,
            figure.comMatrix.origin.y,
            figure.comMatrix.origin.z,
            turn(figure.pelvisCurrent.rotation),
            turn(figure.spine.current.rotations[2]),
            turn(figure.headCurrent.rotation),
            leg.joint[ElbowOrKnee],
            arm.joint[ElbowOrKnee],
            arm.clavicle[0],
            arm.clavicle[1],
            turn(leg.upperRotation),
            turn(arm.upperRotation),
            turn(arm.pose.digits[1].links[0].rotation)};
}

// Even motion stays even in every curve, whatever the Euler order; so handles lie with their values.
TEST(KeyTangents, LeadSmoothlyThroughEvenMotion) {
    // Six Euler orders, as handles are laid on angles whose meaning depends on the order.
    for (int order = 0; order <= 5; ++order) {
        SCOPED_TRACE(order);
        const auto figure = KeylessFigure();
        SetRotationMode(*figure, order);
        // The key at 10 comes last but one and lands between 0 and 20, so the tangents of its
        // neighbours have to follow.
        for (const int frame : {0, 20, 10, 40}) {  // also between others
            SetProgress(*figure, float(frame) / 40);
            KeyAllParts(*figure, frame * kFrame);
        }
        for (const int frame : {3, 10, 13, 18, 30, 37}) {
            SCOPED_TRACE(frame);
            // Frame 10 lies on a key, the others between keys. Frame 13, for example, is progress
            // 0.325, so x should be 32.5.
            EvaluatePosture(*figure, frame * kFrame);
            const std::vector<float> found = Measure(*figure);
            SetProgress(*figure, float(frame) / 40);
            const std::vector<float> wanted = Measure(*figure);
            for (std::size_t i = 0; i < found.size(); ++i) EXPECT_NEAR(found[i], wanted[i], 1e-3f) << i;
        }
    }
}

// Keys that were posed alike differ by their last digits, now this way and now that.
TEST(KeyTangents, LeaveALevelStretchTheSameWayWhateverItsLastDigits) {
    const auto poseAfterStretch = [](float progress) {
        const auto figure = KeylessFigure();
        SetRotationMode(*figure, 0);
        // The first 20 frames are level but for a millionth, which leads slightly up in one call
        // and slightly down in the other. Frame 25, just behind the stretch, would differ visibly
        // if the tangents took that sign seriously.
        for (const auto& [frame, reached] : {std::pair{0, 0.5f}, {20, progress}, {40, 1.0f}}) {
            SetProgress(*figure, reached);
            KeyAllParts(*figure, frame * kFrame);
        }
        EvaluatePosture(*figure, 25 * kFrame);
        return Measure(*figure);
    };
    const std::vector<float> more = poseAfterStretch(0.500001f), less = poseAfterStretch(0.499999f);
    for (std::size_t i = 0; i < more.size(); ++i) EXPECT_NEAR(more[i], less[i], 1e-3f) << i;
}

// Over standing feet it would first go back, on the parabola through its keys, and where it stops too far.
TEST(KeyTangents, KeepABodyThatStandsFromDrawingBack) {
    // Pairs of frame and progress: a slow start that turns quick, then a stop with a long, nearly
    // level stretch behind it.
    const std::vector<std::pair<int, float>> ways[] = {
        {{0, 0.0f}, {24, 0.08f}, {30, 0.26f}, {36, 0.44f}, {60, 0.5f}},
        {{0, 0.0f}, {16, 0.5f}, {96, 0.499f}, {120, 0.5f}},
    };
    for (const auto& way : ways) {
        const auto figure = KeylessFigure();
        SetRotationMode(*figure, 0);
        for (const auto& [frame, progress] : way) {
            SetProgress(*figure, progress);
            KeyAllParts(*figure, frame * kFrame);
        }
        for (int frame = 0; frame <= way.back().first; ++frame) {
            SCOPED_TRACE(frame);
            EvaluatePosture(*figure, frame * kFrame);
            // The keys take x from 0 to 50 and z from 0 to -35. So x may draw back by 2 and
            // overshoot by 7, and z may draw back by 1.6.
            EXPECT_GT(figure->comMatrix.origin.x, -2);
            EXPECT_LT(figure->comMatrix.origin.x, 57);
            EXPECT_LT(figure->comMatrix.origin.z, 1.6f);
        }
    }
}

// Three keys lie on one parabola; so does the motion between them, over its peak and at its ends: of a knee,
// a horse's ankle, and the place where an extra chain begins.
TEST(KeyTangents, FollowTheParabolaOfAPeak) {
    const auto figure = KeylessFigure();
    // The extra link gives the leg its horse ankle. It and the chain must be there before the
    // tracks are created, as those are sized by the structure.
    for (LimbRecord& leg : figure->legs) leg.hasExtraLink = 1;
    figure->xtras.push_back(std::make_unique<XtraRecord>());
    InitChainRecord(*figure->xtras[0], 3, 10, 10, 10);
    CreateAllKeyTracks(*figure);
    SetRotationMode(*figure, 0);
    LimbKeyRecord& leg = figure->legs[0].current;
    Point& start = figure->xtras[0]->current.base;

    // The peak of 0.8 lies at frame 11, between the keys at 10 and 24, so the curve has to rise
    // above both. The keys have 0.5975, 0.7975 and 0.3775.
    const auto parabola = [](int frame) { return 0.8f - float((frame - 11) * (frame - 11)) / 400; };
    for (const int frame : {2, 10, 24}) {
        leg.joint[ElbowOrKnee] = 1.7f + parabola(frame);
        leg.joint[HorseAnkle] = start.x = parabola(frame);
        start.z = -start.x;
        KeyAllParts(*figure, frame * kFrame);
    }
    // The tangents are worked out anew with all three keys in place.
    for (const int part : {int(part::RightLeg), XtraIndexToId(0)})
        RecomputePartTangents(*figure, part, false);
    for (const int frame : {3, 6, 9, 11, 16, 22}) {
        SCOPED_TRACE(frame);
        EvaluatePosture(*figure, frame * kFrame);
        EXPECT_NEAR(leg.joint[ElbowOrKnee], 1.7f + parabola(frame), 2e-3f);
        EXPECT_NEAR(leg.joint[HorseAnkle], parabola(frame), 2e-3f);
        EXPECT_NEAR(start.x, parabola(frame), 2e-3f);
        EXPECT_NEAR(start.z, -parabola(frame), 2e-3f);
    }
}

class KneeCurve : public testing::Test {
  protected:
    KneeCurve() { SetRotationMode(*figure, 0); }

    // Setting a key at a frame that has one replaces its bend, which the tests below use to move
    // keys.
    void Key(int frame, float bend) {
        leg.current.joint[ElbowOrKnee] = bend;
        SetPartKeyAtTime(*figure, part::RightLeg, frame * kFrame, SetKeyAndUpdate, LinkTrackSet::All());
    }
    // This leaves the leg in the evaluated posture; Key writes its own bend before it sets
    // anything.
    float BendAt(int frame) {
        EvaluatePosture(*figure, frame * kFrame);
        return leg.current.joint[ElbowOrKnee];
    }
    KeyTangents& TangentsOf(int key) { return *leg.keys.track->EditTangents(key, kCalf, false); }

    static constexpr int kCalf = 1;
    std::unique_ptr<SkeletonRecord> figure = KeylessFigure();
    LimbRecord& leg = figure->legs[0];
};

// The parabola through a fall beside a long rise would lead far beyond both.
TEST_F(KneeCurve, SwingsHardlyPastKeysThatLieNearEachOther) {
    // The fall takes 2 frames, between stretches of 10 and 18. The knee may pass the upper key by
    // a seventh of the step of 0.4, about 0.057, and the lower ones by next to nothing.
    const float low = 2, high = 2.4f;
    for (const auto& [frame, bend] : {std::pair{0, low}, {10, high}, {12, low}, {30, low}}) Key(frame, bend);
    for (int frame = 0; frame <= 30; ++frame) {
        EXPECT_LT(BendAt(frame), high + (high - low) / 7) << frame;
        EXPECT_GT(BendAt(frame), low - 1e-3f) << frame;
    }
}

TEST_F(KneeCurve, KeepsHandlesDrawnByHand) {
    Key(0, 2);
    Key(10, 2.2f);
    // 4 of 10 frames on the way from 2 to 2.2 give 2.08.
    EXPECT_NEAR(BendAt(4), 2.08f, 1e-4f) << "two keys make a straight line";
    Key(20, 2.1f);
    KeyTangents& drawn = TangentsOf(1);
    // The handle reaches 300 in time and 0.3 in value, a slope of 0.001. When the keys around it
    // move, its length may change but not this slope.
    drawn.outType = TANGENT_CUSTOM;
    drawn.outHandle[2][0] = 300;
    drawn.outHandle[2][1] = 0.3f;
    Key(10, 2.3f);
    Key(20, 2.4f);
    EXPECT_GT(TangentsOf(1).outHandle[2][0], 100);
    EXPECT_NEAR(TangentsOf(1).outHandle[2][1] / TangentsOf(1).outHandle[2][0], 0.001f, 1e-6f);

    // A copy, since a reference would show the handles as they are after the next key.
    const KeyTangents before = TangentsOf(0);
    // While tangents are suspended a key takes its new value but its handles stay, even though a
    // bend of 1.5 would call for others.
    figure->tangentsSuspended = 1;
    Key(0, 1.5f);
    EXPECT_EQ(TangentsOf(0).outHandle[2][1], before.outHandle[2][1]);
}

}  // namespace
}  // namespace kavel
