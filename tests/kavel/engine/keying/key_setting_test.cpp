/*
 * Checks that keys set on a figure without footsteps give back the posture they were set from, and
 * that a removal takes what it should and nothing else. The helpers build variants of a figure,
 * with more parts, separate link tracks or limbs held in some space. The usual course of a test is
 * to change the current posture, write it into keys, evaluate at that or another time, and
 * compare. Evaluation writes over the current posture, so an edit has to come after it and be
 * keyed before the next one.
 */
#include <gtest/gtest.h>

#include <array>
#include <cmath>
#include <random>

#include "kavel/engine/keying/key_setting.h"
#include "kavel/engine/keys/limb_parts.h"
#include "kavel/engine/keys/part_ids.h"
#include "kavel/engine/math/euler_angles.h"
#include "kavel/engine/math/matrices.h"
#include "kavel/engine/math/quaternions.h"
#include "kavel/engine/math/scalars.h"
#include "kavel/engine/math/vectors.h"
#include "kavel/engine/posture/forward_kinematics.h"
#include "kavel/engine/posture/limbs/limb_kinematics.h"
#include "kavel/engine/posture/limbs/limb_pivots.h"
#include "kavel/engine/posture/posture_evaluation.h"
#include "kavel/engine/posture/prop_keys.h"
#include "kavel/engine/rig/adapt_locks.h"
#include "kavel/engine/rig/key_track_setup.h"
#include "kavel/engine/rig/link_tracks.h"
#include "kavel/engine/rig/part_accessors.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/engine/structure/chain_sizes.h"
#include "kavel/engine/structure/key_tangents.h"
#include "kavel/engine/structure/structure_changes.h"
#include "tests/fixtures/figure.h"

namespace kavel {
namespace {

constexpr int kFrame = 160;

// Links and digits get keys of their own.
void SeparateAllTracks(SkeletonRecord& figure) {
    // The order matters. The first loop marks the parts, the sync brings the track counts in line
    // with the marks, and the last loop reads those counts: a track that has no link tracks stays
    // shared, and parts without a track are passed over.
    for (int id = -1; NextPartId(figure, id);) SetSeparateTracks(figure, id, true);
    SyncLinkTrackCounts(figure);
    for (int id = -1; NextPartId(figure, id);)
        if (KeyTrack* track = GetPartKeyTrack(figure, id))
            track->SetSeparateTracks(track->linkTrackCount > 0);
}

enum class Hold { Free, BodySpace, World, Object };

// The limbs stay where they are when the body moves.
void HoldLimbs(SkeletonRecord& figure, Hold hold) {
    if (hold == Hold::Free) return;
    for (const int id : kLimbs) {
        HoldEnd(figure, id);
        LimbRecord& limb = *GetLimbRecordOfPart(figure, id);
        // Body space differs from a hold in the world by this number alone; World keeps what
        // HoldEnd has set. For Object the limb's own matrix is set up as well.
        if (hold == Hold::BodySpace) limb.current.ikSpace = 0;
        if (hold != Hold::Object) continue;
        limb.limbMatrix.exists = true;
        SetTurn(limb.limbMatrix, EulerToMatrix(0.5f, 0.3f, -0.4f));
        // The assignment replaces the whole matrix, so the origin is set after it. With both the
        // root and the limb's matrix turned and shifted, a transform that is left out or applied
        // in the wrong order shows in the places.
        figure.rootMatrix = AffineRotationY(0.7f);
        limb.limbMatrix.origin.x = 40;
        figure.rootMatrix.origin.z = 25;
    }
}

// Horse links, an extra chain and props, one in each hand and one at the body.
void AddParts(SkeletonRecord& figure) {
    for (int prop : {part::Prop1, part::Prop2, part::Prop3}) ChangePartStructure(figure, prop, 1);
    for (int leg : {part::LeftLeg, part::RightLeg}) ChangePartStructure(figure, leg, 4);
    AppendXtra(figure);
    ChangePartStructure(figure, part::FirstXtra, 3);
    figure.xtras[0]->parentPart = part::Spine;
    RunForwardKinematics(figure, true);
    CreateAllKeyTracks(figure);
}

void PoseAddedParts(SkeletonRecord& figure, std::mt19937& random) {
    for (const auto& xtra : figure.xtras)
        for (int link = 0; link < 3; ++link) xtra->current.rotations[link] = RandomTurn(random, 0.5f);
    for (LimbRecord& leg : figure.legs)
        if (leg.hasExtraLink) leg.current.joint[HorseAnkle] = 0.3f + 0.1f * float(random() % 5);
    for (LimbRecord& leg : figure.legs) LimbForwardKinematics(leg);
    RunForwardKinematics(figure, true);
    for (int i = 0; i < 3; ++i) {
        if (!figure.propExists[i]) continue;
        PropKeyRecord& prop = figure.props[i].current;
        // The prop is first placed from its parents, then turned and moved, and its offsets to the
        // parents are worked out from the result. Without that last step the kinematics would put
        // it back where the parents had it.
        ComputePropFromParents(figure, prop);
        prop.rotations[0] = RandomTurn(random, 1);
        prop.points[0].x += 5;
        ComputePropParentOffsetsEx(figure, prop, true);
    }
    RunForwardKinematics(figure, true);
}

// The defaults are the plain case, and the list below fills the fields in this order: Variant{4,
// Hold::World, true, true} is rotation mode 4, limbs held in the world, separate tracks and the
// added parts.
struct Variant {
    int rotationMode = kQuaternions;
    Hold hold = Hold::Free;
    bool separateTracks = false;
    bool moreParts = false;
};

class KeySetting : public testing::TestWithParam<Variant> {};

TEST_P(KeySetting, GivesBackEveryPostureAtItsTime) {
    const auto figure = KeylessFigure();
    if (GetParam().moreParts) AddParts(*figure);
    if (GetParam().separateTracks) SeparateAllTracks(*figure);
    SetRotationMode(*figure, GetParam().rotationMode);
    std::mt19937 random(7);
    std::vector<std::pair<int, std::vector<Matrix3>>> poses;
    for (const int time : {20 * kFrame, 0, 10 * kFrame, 20 * kFrame}) {  // the last one replaces the first
        PoseAtRandom(*figure, random);
        PoseAddedParts(*figure, random);
        HoldLimbs(*figure, GetParam().hold);
        poses.emplace_back(time, Snapshot(*figure));
        KeyAllParts(*figure, time);
    }
    // Starts at 1 because the pose at index 0 was keyed at frame 20, which the last pose took
    // over.
    for (std::size_t i = 1; i < poses.size(); ++i) {
        SCOPED_TRACE(poses[i].first);
        ExpectSame(SnapshotAt(*figure, poses[i].first), poses[i].second);
    }
    // Holds a time and not a frame number: 20 * 160 = 3200.
    EXPECT_EQ(figure->motionEndFrame, 20 * kFrame);
}

// Not the full product: the rotation modes, the holds, the separate tracks and the added parts are
// each tried alone, beside a few mixtures. The last variant has them together.
INSTANTIATE_TEST_SUITE_P(
    AllVariants, KeySetting,
    testing::Values(Variant{}, Variant{0}, Variant{1}, Variant{2}, Variant{3}, Variant{4}, Variant{5},
                    Variant{kQuaternions, Hold::BodySpace}, Variant{kQuaternions, Hold::World},
                    Variant{kQuaternions, Hold::Object}, Variant{3, Hold::Object},
                    Variant{kQuaternions, Hold::Free, true}, Variant{0, Hold::Free, true},
                    Variant{kQuaternions, Hold::World, true}, Variant{kQuaternions, Hold::Free, false, true},
                    Variant{4, Hold::World, true, true}));

// A foot and a hand that hold on to their places while the body goes on.
TEST(KeySetting, PlantedLimbsKeepTheirPivot) {
    const auto figure = KeylessFigure();
    std::mt19937 random(8);
    PoseAtRandom(*figure, random);
    HoldLimbs(*figure, Hold::World);
    KeyAllParts(*figure, 0);
    EvaluatePosture(*figure, 10 * kFrame);
    OffsetComPosition(*figure, 5, -8, 3, 10 * kFrame);
    RunForwardKinematics(*figure, true);
    // Set on the second key's posture, after the evaluation that would have written over it. It
    // ties this key to the one before, so that the pivot stays put between the two.
    for (LimbRecord* limb : {&figure->legs[0], &figure->legs[1], &figure->arms[0], &figure->arms[1]})
        limb->current.ikJoinedPivot = 1;
    const std::vector<Matrix3> pose = Snapshot(*figure);
    KeyAllParts(*figure, 10 * kFrame);
    ExpectSame(SnapshotAt(*figure, 10 * kFrame), pose);

    Point before, between;
    for (LimbRecord* limb : {&figure->legs[0], &figure->legs[1], &figure->arms[0], &figure->arms[1]}) {
        Vec toEnd;
        EvaluatePosture(*figure, 0);
        GetLimbPivotWorldPosition(*figure, *limb, before, toEnd);
        EvaluatePosture(*figure, 6 * kFrame);
        GetLimbPivotWorldPosition(*figure, *limb, between, toEnd);
        EXPECT_LT(Distance(before, between), 0.05) << GetLimbPartId(*figure, *limb);
    }
}

TEST(KeySetting, RemovesOnlyWhatItMay) {
    const auto figure = KeylessFigure();
    KeyAllParts(*figure, 0);
    KeyAllParts(*figure, 10 * kFrame);
    const auto remove = [&](int id, int time) {
        return SetPartKeyAtTime(*figure, id, time, RemoveKey, LinkTrackSet::All());
    };
    EXPECT_FALSE(remove(part::Pelvis, 5 * kFrame));
    EXPECT_FALSE(remove(part::LeftForearmTwist, 0));
    figure->verticalKeys.track->keys.Edit(0).footstepLocked = 1;
    EXPECT_FALSE(remove(part::Vertical, 0));
    EXPECT_TRUE(remove(part::Vertical, 10 * kFrame));
    EXPECT_EQ(figure->verticalKeys.records.size(), 1);

    LimbRecord& leg = figure->legs[1];
    leg.keys.records.Edit(0).ikBlend = 1;
    leg.keys.records.Edit(0).ikSpace = 2;
    // The later key goes first, so the marked one is the last. Once the list is empty no key is
    // left to say whether the leg is held, so the blend and the space have to be cleared in the
    // current posture.
    EXPECT_TRUE(remove(part::LeftLeg, 10 * kFrame));
    EXPECT_TRUE(remove(part::LeftLeg, 0));
    EXPECT_TRUE(leg.keys.records.empty());
    EXPECT_EQ(leg.current.ikBlend, 0) << "nothing holds the leg any more";
    EXPECT_EQ(leg.current.ikSpace, 0);
}

using Motion = std::vector<std::vector<Matrix3>>;  // by frame

Motion GetMotion(SkeletonRecord& figure, int end) {
    Motion frames;
    for (int frame = 0; frame <= end; ++frame) frames.push_back(SnapshotAt(figure, frame * kFrame));
    return frames;
}

float FarthestApart(const Motion& a, const Motion& b) {
    float farthest = 0;
    for (std::size_t frame = 0; frame < a.size(); ++frame)
        for (std::size_t i = 0; i < a[frame].size(); ++i)
            farthest = std::max(farthest, Length(a[frame][i].Translation() - b[frame][i].Translation()));
    return farthest;
}

// Turns the arm from wherever the current posture has it, so the caller chooses the start by what
// it evaluates before. An empty turn keys the arm as it is.
void KeyTurnedArm(SkeletonRecord& figure, int frame, const EulerAngles& turn) {
    LimbRecord& arm = figure.arms[0];
    arm.current.upperRotation = QuatRotateByEuler(arm.current.upperRotation, turn);
    LimbForwardKinematics(arm);
    RunForwardKinematics(figure, true);
    SetPartKeyAtTime(figure, part::RightArm, frame * kFrame, SetKeyAndUpdate, LinkTrackSet::All());
}

TEST(KeySetting, AHandSlidesAsEvenlyWhereEachPoseIsHeldAtOnceAsWhereAllAreHeldLater) {
    constexpr int kEnd = 90;
    const int frames[] = {25, 35, 45, 55, 65};
    Motion motions[2];
    for (const bool isAtOnce : {false, true}) {
        const auto figure = KeylessFigure();
        for (const int frame : {0, kEnd}) KeyTurnedArm(*figure, frame, {0, 0.2f, frame * 0.002f});
        const auto hold = [&](int frame) {
            SnapshotAt(*figure, frame * kFrame);
            HoldEnd(*figure, part::RightArm);
            KeyTurnedArm(*figure, frame, {});
        };
        for (const int frame : frames) {
            // Starts from frame 0 each time, so the turns do not add up: frame 25 gets 0.5 about
            // the last axis and frame 65 gets 1.3.
            SnapshotAt(*figure, 0);
            KeyTurnedArm(*figure, frame, {0.3f, 0, float(frame) * 0.02f});
            if (isAtOnce) hold(frame);
        }
        // Here the five poses stand before the first is held. In the other case a pose is held
        // while those after it do not exist yet. The motion must not depend on which it was.
        if (!isAtOnce) std::ranges::for_each(frames, hold);
        motions[isAtOnce] = GetMotion(*figure, kEnd);
    }
    EXPECT_LT(FarthestApart(motions[0], motions[1]), 0.1f);
}

// Fingers with tracks of their own are keyed without the arm.
TEST(KeySetting, ALinkTurnsTheShortWayPastKeysThatOthersHave) {
    for (const int order : {kQuaternions, 0}) {
        const auto figure = KeylessFigure();
        SeparateAllTracks(*figure);
        KeyAllParts(*figure, 0);
        SetRotationMode(*figure, order);
        const auto turnBase = [&](int frame, float angle, LinkTrackSet links) {
            EvaluatePosture(*figure, frame * kFrame);
            figure->tail.current.rotations[0] = {0, std::sin(angle / 2), 0, std::cos(angle / 2)};
            SetPartKeyAtTime(*figure, part::Tail, frame * kFrame, SetKeyAndUpdate, links);
        };
        turnBase(0, 0, LinkTrackSet::First(1));
        turnBase(10, 3, LinkTrackSet::First(2));
        // Leaves a key at frame 10 that belongs to the second link alone. The first link's
        // neighbours are then frames 0 and 20.
        SetPartKeyAtTime(*figure, part::Tail, 10 * kFrame, RemoveKey,
                         LinkTrackBit(0));  // the second link's stays
        // The short way from 0 to -1.7 keeps w at cos(0.85) or above. Lined up with the pose of 3
        // at frame 10 the quaternion would change sign, as cos(1.5 + 0.85) is below zero, and the
        // link would go the long way through w = 0.
        turnBase(20, -1.7f, LinkTrackSet::First(1));
        for (int frame = 0; frame <= 20; ++frame) {
            EvaluatePosture(*figure, frame * kFrame);
            EXPECT_GE(std::abs(figure->tail.current.rotations[0].w), std::cos(0.86f))
                << order << " " << frame;
        }
    }
}

TEST(KeySetting, AWholeTurnOutlivesKeysWithinIt) {
    constexpr int kEnd = 30 * kFrame;
    const auto figure = KeylessFigure();
    KeyAllParts(*figure, 0);
    KeyAllParts(*figure, kEnd);
    SetRotationMode(*figure, 0);
    // As curves set them.
    figure->arms[0].keys.records.Edit(1).upperEuler[0] += kTwoPi;
    // A whole turn more is the same orientation, so just the angles tell it apart. That is why
    // angles and not matrices are compared below.
    figure->pelvisKeys.records.Edit(1).euler[0] += kTwoPi;
    figure->headKeys.records.Edit(1).euler[0] += kTwoPi;
    figure->tail.keys.records.Edit(1).eulers[0] += kTwoPi;
    const auto anglesAt = [&figure](int time) {
        EvaluatePosture(*figure, time);
        return std::array{figure->arms[0].current.upperEuler[0], figure->pelvisCurrent.euler[0],
                          figure->headCurrent.euler[0], figure->tail.current.eulers[0]};
    };
    for (const int part : {part::RightArm, part::Pelvis, part::Head, part::Tail})
        RecomputePartTangents(*figure, part, false);
    const auto start = anglesAt(0);
    // At two thirds an even turn has come to about 4.19, past half a turn, where the short way
    // would lead back.
    for (const int time : {kEnd * 2 / 3, kEnd}) {
        const auto wanted = anglesAt(time);
        for (const int part : {part::RightArm, part::Pelvis, part::Head, part::Tail}) {
            EvaluatePosture(*figure, time);
            SetPartKeyAtTime(*figure, part, time, SetKeyAndUpdate, GetPartAllLinkTracksMask(*figure, part));
        }
        const auto found = anglesAt(time);
        for (std::size_t i = 0; i < found.size(); ++i) {
            // Makes sure that the turn was there to begin with; otherwise the comparison below
            // could pass without one.
            EXPECT_GT(wanted[i], start[i] + kPi) << i;
            EXPECT_NEAR(found[i], wanted[i], 1e-3) << i << " at " << time;
        }
    }
}

// Upright it has angles that turn about the same axis, of which only the sum counts.
TEST(KeySetting, ABodyThatFacesAlongYBowsStraightByAngles) {
    constexpr int kEnd = 20;
    constexpr float kBow = 0.6f;
    const Rotation upright = EulerToQuatAligned({}, {0, kHalfPi, 0}, 0),
                   bowed = EulerToQuatAligned({}, {kHalfPi, kHalfPi - kBow, kHalfPi}, 0);
    const auto figure = KeylessFigure();
    for (const int frame : {0, kEnd / 4, kEnd}) {
        EvaluatePosture(*figure, frame * kFrame);
        figure->turnCurrent.rotation = frame == kEnd ? bowed : upright;
        SetPartKeyAtTime(*figure, part::Turn, frame * kFrame, SetKeyAndUpdate, LinkTrackBit(0));
    }
    SetRotationMode(*figure, 0);
    for (int frame = 0; frame <= kEnd; ++frame) {
        EvaluatePosture(*figure, frame * kFrame);
        // The dot product of two unit quaternions is the cosine of half the angle between their
        // rotations. The bow of 0.6 puts the ends 0.3 apart in these terms, and a limit of 0.33 to
        // both of them leaves little room for a detour.
        for (const Rotation& end : {upright, bowed})
            EXPECT_GT(std::abs(Dot(figure->turnCurrent.rotation, end)), std::cos(kBow * 0.55f)) << frame;
    }
}

// Retimed footsteps leave keys between frames. The part would go back to one within a frame.
TEST(KeySetting, APoseAtAFrameTakesThePlaceOfAKeyRightBesideIt) {
    // The neighbour lies at time 1550 or 1650, less than a third of a frame from the new key at
    // 1600. It has to be replaced, so three keys remain and not four.
    for (const int apart : {-50, 50}) {
        const auto figure = KeylessFigure();
        for (const int time : {0, 10 * kFrame + apart, 20 * kFrame}) KeyAllParts(*figure, time);
        EvaluatePosture(*figure, 10 * kFrame);
        figure->spine.current.rotations[0] = {0, 0, 0.6f, 0.8f};
        SetPartKeyAtTime(*figure, part::Spine, 10 * kFrame, SetKeyAndUpdate, LinkTrackBit(0));
        const KeyTrack& spine = *figure->spine.keys.track;
        ASSERT_EQ(spine.GetNumKeys(), 3) << apart;
        EXPECT_EQ(spine.keys[1].time, 10 * kFrame) << apart;
    }
}

TEST(KeySetting, KeysOneFingerAlone) {
    const auto figure = KeylessFigure();
    SeparateAllTracks(*figure);
    KeyAllParts(*figure, 0);
    KeyAllParts(*figure, 10 * kFrame);
    const std::vector<Matrix3> former = SnapshotAt(*figure, 5 * kFrame);

    constexpr int kFinger = 2, kLinksPerFinger = 3;
    Rotation& finger = figure->arms[0].current.pose.digits[kFinger].links[0].rotation;
    finger = {0, 0, 0.6f, 0.8f};
    const int linkTrack = GetLinkTrackIndex(*figure, part::RightFingers, kFinger * kLinksPerFinger, false);
    SetPartKeyAtTime(*figure, part::RightFingers, 5 * kFrame, SetKeyAndUpdate, LinkTrackBit(linkTrack));
    // Spoils the current posture outside the key. If the evaluation did not take the arm from its
    // own keys, more than the finger would differ.
    figure->arms[0].current.upperRotation = Rotation();  // not keyed
    const std::vector<Matrix3> now = SnapshotAt(*figure, 5 * kFrame);
    ASSERT_EQ(now.size(), former.size());
    int changed = 0;
    // Turning the first link carries the two behind it along, so three matrices differ.
    for (std::size_t i = 0; i < now.size(); ++i) changed += !now[i].Equals(former[i], 0.01f);
    EXPECT_EQ(changed, kLinksPerFinger);
    EXPECT_LT(figure->arms[0].current.pose.digits[kFinger].links[0].rotation.w, 0.81f);
}

// Fingers that share the only track beside an arm's separate ones can be keyed at each of them.
TEST(KeySetting, KeysAndRemovesSharedFingersAtAnyOfThem) {
    const auto figure = KeylessFigure();
    SetSeparateTracks(*figure, part::RightArm, true);
    SyncLinkTrackCounts(*figure);
    KeyTrack& track = *GetPartKeyTrack(*figure, part::RightArm);
    track.SetSeparateTracks(true);
    KeyAllParts(*figure, 0);
    KeyAllParts(*figure, 10 * kFrame);
    constexpr int kFinger = 2, kLinksPerFinger = 3;
    const LinkTrackSet finger =
        LinkTrackBit(GetLinkTrackIndex(*figure, part::RightFingers, kFinger * kLinksPerFinger, true));
    SnapshotAt(*figure, 5 * kFrame);
    figure->arms[0].current.pose.digits[kFinger].links[0].rotation = {0, 0, 0.6f, 0.8f};
    SetPartKeyAtTime(*figure, part::RightFingers, 5 * kFrame, SetKeyAndUpdate, finger);
    // Goes to another time first, so that the value read at frame 5 comes from the keys and is not
    // left over from the edit.
    SnapshotAt(*figure, 0);
    SnapshotAt(*figure, 5 * kFrame);
    EXPECT_NEAR(figure->arms[0].current.pose.digits[kFinger].links[0].rotation.z, 0.6f, 1e-4f);
    // The shared key goes as a whole when one finger asks for it, which leaves those at frames 0
    // and 10.
    EXPECT_TRUE(SetPartKeyAtTime(*figure, part::RightFingers, 5 * kFrame, RemoveKey, finger));
    EXPECT_EQ(track.GetNumKeys(), 2);
}

}  // namespace
}  // namespace kavel
