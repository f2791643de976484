// A key that is set in a walk keeps the figure on its footsteps.
#include <gtest/gtest.h>

#include <optional>
#include <random>

#include "kavel/engine/editing/footstep_update.h"
#include "kavel/engine/gait/body/footstep_com_keys.h"
#include "kavel/engine/gait/footstep_generation.h"
#include "kavel/engine/keying/key_setting.h"
#include "kavel/engine/keys/limb_parts.h"
#include "kavel/engine/keys/part_ids.h"
#include "kavel/engine/math/matrices.h"
#include "kavel/engine/math/quaternions.h"
#include "kavel/engine/math/vectors.h"
#include "kavel/engine/posture/forward_kinematics.h"
#include "kavel/engine/posture/limbs/limb_kinematics.h"
#include "kavel/engine/posture/link_transforms.h"
#include "kavel/engine/posture/posture_evaluation.h"
#include "kavel/engine/rig/adapt_locks.h"
#include "kavel/engine/rig/footprint_geometry.h"
#include "kavel/engine/rig/footstep_phases.h"
#include "kavel/engine/rig/part_accessors.h"
#include "kavel/engine/rig/skeleton_copies.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/engine/structure/key_tangents.h"
#include "kavel/engine/structure/rotation_mode.h"
#include "tests/fixtures/figure.h"
#include "tests/fixtures/gait_checks.h"
#include "tests/fixtures/gaits.h"

namespace kavel {
namespace {

// Times are counted in units of which 160 make a frame, so a frame number has to be multiplied by
// this before it is used as a time: frame 50 is time 8000.
constexpr int kFrame = 160;

// What the animator keys in a walk stays when its footsteps are gone through again, and elsewhere the walk
// goes on as before.
TEST(KeySetting, KeysInAWalkOutliveItsFootsteps) {
    constexpr int kEdited = 50 * kFrame, kLater = 130 * kFrame;
    const auto figure = KeylessFigure();
    figure->footsteps.allFreeForm = 0;
    SetFootsteps(*figure, Walking, 10);
    GenerateFootstepAnimation(*figure);
    // The reference far behind the edit has to be taken now, while the figure has just the gait's
    // own keys. The last loop compares with it to show that the edit stays local.
    const std::vector<Matrix3> later = SnapshotAt(*figure, kLater);

    // Called for its side effect: it leaves the figure in the posture of frame 50, from which the
    // changes below start. The matrices it returns are dropped.
    SnapshotAt(*figure, kEdited);
    std::mt19937 random(9);
    for (Rotation& link : figure->spine.current.rotations) link = RandomTurn(random, 0.1f);
    figure->arms[1].current.joint[ElbowOrKnee] -= 0.3f;
    LimbForwardKinematics(figure->arms[1]);
    figure->turnCurrent.rotation = RandomTurn(random, 0.1f);
    SetTurn(figure->comMatrix, QuatToMatrix(figure->turnCurrent.rotation));
    OffsetComPosition(*figure, 6, -5, 4, kEdited);
    // Takes whichever leg swings at this time. If neither did, side would be 1 with a planted
    // foot, and the assertion below stops the test before that leg is bent.
    const int side = figure->legs[0].current.footstepPhase == InAir ? 0 : 1;
    LimbRecord& leg = figure->legs[side];
    ASSERT_EQ(leg.current.footstepPhase, InAir);
    leg.current.joint[ElbowOrKnee] -= 0.2f;
    LimbForwardKinematics(leg);
    RunForwardKinematics(*figure, true);
    const Matrix body = figure->comMatrix;
    const int legPart = GetLimbPartId(*figure, leg);
    const std::pair<int, int> nodes[] = {{part::Head, 0}, {part::LeftArm, 3}, {legPart, 1}, {legPart, 2}};
    std::vector<Matrix3> keyed;
    for (const auto& [id, link] : nodes) GetLinkTransform(*figure, id, link, keyed.emplace_back());
    // The pose is kept in a second figure, because setting a key with an update can move the first
    // one. Copying it back before each key makes the later parts be keyed from the wanted pose and
    // not from what the earlier keys made of it.
    const auto pose = KeylessFigure();
    CopyStructureAndPosture(*pose, *figure, true);
    for (int id : {int(part::Spine), int(part::LeftArm), int(part::Vertical), int(part::Horizontal),
                   int(part::Turn), legPart}) {
        CopyStructureAndPosture(*figure, *pose, true);
        SetPartKeyAtTime(*figure, id, kEdited, SetKeyAndUpdate, GetPartAllLinkTracksMask(*figure, id));
    }

    // The order of the passes matters: the first sees the motion as the keys left it, the second
    // after the footsteps were worked through anew. Both have to give back the edited body and
    // links, and the later posture from before the edit.
    for (const bool updated : {false, true}) {
        SCOPED_TRACE(updated ? "after an update of all footsteps" : "at once");
        if (updated) UpdateFootstepMotion(*figure);
        SnapshotAt(*figure, kEdited);
        for (int i = 0; i < 16; ++i) EXPECT_NEAR(figure->comMatrix[i], body[i], 0.05f) << i;
        for (std::size_t i = 0; i < keyed.size(); ++i) {
            Matrix3 found;
            GetLinkTransform(*figure, nodes[i].first, nodes[i].second, found);
            EXPECT_TRUE(found.Equals(keyed[i], 0.5f))
                << i << " " << Length(found.Translation() - keyed[i].Translation());
        }
        const std::vector<Matrix3> now = SnapshotAt(*figure, kLater);
        for (std::size_t i = 0; i < now.size(); ++i) EXPECT_TRUE(now[i].Equals(later[i], 0.5f)) << i;
    }
}

// Also where the leg has no key that could lift it.
TEST(KeySetting, ASwingingFootStaysAboveTheGroundUnderALoweredBody) {
    for (int frame = 48; frame <= 60; frame += 2) {
        SCOPED_TRACE(frame);
        SkeletonRecord figure(true, false);
        SetFootsteps(figure, Walking, 6);
        GenerateFootstepAnimation(figure);
        SnapshotAt(figure, frame * kFrame);
        OffsetComPosition(figure, 0, figure.legs[0].totalLength * -0.08f, 0, frame * kFrame);
        // Just the body's height gets a key. Nothing is set on the legs, so the update has to keep
        // the swinging foot off the ground by itself.
        SetPartKeyAtTime(figure, part::Vertical, frame * kFrame, SetKeyAndUpdate, LinkTrackBit(0));
        ExpectSoundGait(figure);
    }
}

// The hips give way to the chest, also away from a foot that comes down ahead. With the posture the body's
// height comes back.
TEST(KeySetting, FeetReachTheGroundHoweverTheTrunkBends) {
    constexpr int kTouchDown = 60 * kFrame;
    for (const int part : {part::Spine, part::Pelvis})
        for (int axis = 0; axis < 3; ++axis)
            for (const float angle : {-0.7f, 0.7f}) {
                SCOPED_TRACE("part " + std::to_string(part) + ", axis " + std::to_string(axis) +
                             (angle < 0 ? " back" : " forth"));
                SkeletonRecord figure(true, false);
                SetFootsteps(figure, Walking, 6);
                GenerateFootstepAnimation(figure);
                SnapshotAt(figure, kTouchDown);
                const float height = figure.comMatrix.origin.y;
                Rotation& trunk =
                    part == part::Spine ? figure.spine.current.rotations[0] : figure.pelvisCurrent.rotation;
                // This has to be a copy: trunk refers to the current posture, which each
                // evaluation writes over.
                const Rotation upright = trunk;
                Vec bend = {};
                bend[axis] = angle;
                const auto key = [&](const Rotation& rotation) {
                    trunk = rotation;
                    SetPartKeyAtTime(figure, part, kTouchDown, SetKeyAndUpdate,
                                     GetPartAllLinkTracksMask(figure, part));
                };
                key(QuatRotateByEuler(upright, {bend.x, bend.y, bend.z}));
                ExpectSoundGait(figure);
                SnapshotAt(figure, kTouchDown);
                // The trunk is keyed upright at the same time and not freed of its key. The height
                // therefore has to come from the posture as it now is, and not stay where the bend
                // had put it.
                key(upright);
                SnapshotAt(figure, kTouchDown);
                EXPECT_NEAR(figure.comMatrix.origin.y, height, 0.005f * height);
            }
}

// The body gives way to each of them, and the feet reach the ground.
TEST(KeySetting, KeysSetTogetherMoveAWalkAsOneAfterTheOther) {
    std::vector<Matrix3> motions[2];
    for (const bool together : {false, true}) {
        SkeletonRecord figure(true, false);
        SetFootsteps(figure, Walking, 8);
        GenerateFootstepAnimation(figure);
        SnapshotAt(figure, 0);
        const Rotation upright = figure.spine.current.rotations[0];
        {
            // An empty optional leaves the keys to act one by one, so that one loop serves both
            // cases. The object, where there is one, lives up to the closing brace, and the motion
            // is measured after it is gone.
            std::optional<KeysSetTogether> all;
            if (together) all.emplace(figure);
            for (const int frame : {40, 60, 100}) {
                SnapshotAt(figure, frame * kFrame);
                figure.spine.current.rotations[0] =
                    QuatRotateByEuler(upright, {0, 0, frame == 60 ? 0.7f : 0});
                SetPartKeyAtTime(figure, part::Spine, frame * kFrame, SetKeyAndUpdate,
                                 GetPartAllLinkTracksMask(figure, part::Spine));
            }
        }
        ExpectSoundGait(figure);
        for (int frame = 0; frame < 140; ++frame)
            for (const Matrix3& place : SnapshotAt(figure, frame * kFrame))
                motions[together].push_back(place);
    }
    double farthest = 0;
    for (std::size_t i = 0; i < motions[0].size(); ++i)
        farthest =
            std::max(farthest, double(Length(motions[0][i].Translation() - motions[1][i].Translation())));
    EXPECT_LT(farthest, 0.5);
}

// A key of the gait a frame from the pose would draw the body back at once, also where a second key holds it.
TEST(KeySetting, ABodyGoesToAPoseAndBackOverSomeFrames) {
    // The limit holds from one frame to the next. A way of 0.4 at less than 0.12 a frame takes at
    // least four frames, so a jump to the pose within one or two fails.
    constexpr float kFastest = 0.12f;  // in leg lengths
    constexpr int kHeld = 5;
    const struct {
        int part, axis;
        float way;  // in leg lengths
        std::vector<int> frames;
    } cases[] = {{part::Vertical, 1, -0.4f, {58, 59, 61, 62, 64}},
                 {part::Horizontal, 2, 0.25f, {53, 55, 56}}};
    for (const auto& [part, axis, way, frames] : cases) {
        for (const int frame : frames)
            for (const bool isHeld : {false, true}) {
                SCOPED_TRACE(testing::Message()
                             << "part " << part << " at " << frame << (isHeld ? ", held" : ""));
                SkeletonRecord figure(true, false);
                SetFootsteps(figure, Walking, 7);
                GenerateFootstepAnimation(figure);
                const float leg = figure.legs[0].totalLength;
                const auto placeAt = [&](int at) {
                    SnapshotAt(figure, at * kFrame);
                    return figure.comMatrix.origin[axis];
                };
                // One fixed place serves for both keys. Adding the way again at the second key
                // would build on a body that the first had already moved.
                const float posed = placeAt(frame) + way * leg;
                const int last = isHeld ? frame + kHeld : frame;
                // Without the second key last equals frame and the loop runs once. Held, a pose at
                // 58 is keyed at 58 and 63.
                for (int at = frame; at <= last; at += kHeld) {
                    placeAt(at);
                    figure.comMatrix.origin[axis] = posed;
                    SetPartKeyAtTime(figure, part, at * kFrame, SetKeyAndUpdate, LinkTrackBit(0));
                }
                for (const int at : {frame, last}) EXPECT_NEAR(placeAt(at), posed, 0.01f * leg);
                for (int i = frame - 10; i < last + 10; ++i)
                    EXPECT_LT(std::abs(placeAt(i + 1) - placeAt(i)), kFastest * leg) << i;
            }
    }
}

// Where he clears the gait's keys for it, the ones that he set to hold the rest make up for keys that are
// gone.
TEST(KeySetting, ABodyGoesEvenlyToAPoseBetweenKeysThatHoldTheRest) {
    constexpr float kEven = 0.045f;  // by which its speed changes in a frame, in leg lengths
    constexpr int kPose = 16, kEnd = 36;
    for (int first = 60; first < 70; ++first) {
        SCOPED_TRACE(first);
        SkeletonRecord figure(true, false);
        SetFootsteps(figure, Walking, 10);
        GenerateFootstepAnimation(figure);
        const float leg = figure.legs[0].totalLength;
        const auto edit = [&](int frame, int setting, float way = 0) {
            SnapshotAt(figure, frame * kFrame);
            OffsetComPosition(figure, 0, way * leg, 0, frame * kFrame);
            SetPartKeyAtTime(figure, part::Vertical, frame * kFrame, setting, LinkTrackBit(0));
        };
        // The two keys at the ends have to stand before those between them are removed, so that
        // the walk outside them keeps its place.
        for (const int frame : {first, first + kEnd}) edit(frame, SetKeyAndUpdate);
        // Tries each frame strictly between the two, from 35 down to 1 after the first. A frame
        // without a key gives back false, which is ignored.
        for (int i = first + kEnd - 1; i > first; --i) edit(i, RemoveKey);
        edit(first + kPose, SetKeyAndUpdate, -0.33f);
        std::vector<float> heights;
        for (int i = first - 2; i <= first + kEnd + 2; ++i) {
            SnapshotAt(figure, i * kFrame);
            heights.push_back(figure.comMatrix.origin.y);
        }
        // The second difference is the change of speed. Heights of 100, 98 and 92 give 100 + 92 -
        // 2 * 98 = -4, as the body's speed goes from -2 to -6 a frame.
        for (std::size_t i = 1; i + 1 < heights.size(); ++i)
            EXPECT_LT(std::abs(heights[i - 1] + heights[i + 1] - 2 * heights[i]), kEven * leg) << i;
    }
}

// So does a foot that is lifted higher while it swings. Without the pose it swings as before.
TEST(KeySetting, AFootGoesToAPoseInItsSwingAndBackOverSomeFrames) {
    constexpr float kFastest = 0.55f;  // a knee within a frame; people's turn by half of that
    SkeletonRecord figure(true, false);
    SetFootsteps(figure, Walking, 7);
    GenerateFootstepAnimation(figure);
    LimbRecord& leg = figure.legs[0];
    const StepList& steps = figure.footsteps.sideLists[0];
    // The swing between the second and the third step of this side. The divisions round down to
    // whole frames, and the poses are later found by their distance from liftOff.
    const int liftOff = steps[1].End() / kFrame, touchDown = steps[2].start / kFrame;
    struct Pose {
        Vec ankle;
        float knee;
    };
    const auto getSwing = [&] {
        std::vector<Pose> poses;
        for (int i = liftOff; i <= touchDown; ++i) {
            SnapshotAt(figure, i * kFrame);
            poses.push_back({leg.hand.worldMatrix.origin, leg.current.joint[ElbowOrKnee]});
        }
        return poses;
    };
    const std::vector<Pose> before = getSwing();
    for (int frame = liftOff + 3; frame <= touchDown - 3; ++frame) {
        SCOPED_TRACE(frame);
        SnapshotAt(figure, frame * kFrame);
        // Moves just the goal of the leg's end. The solver then bends the joints towards it, and
        // the kinematics bring the world matrix up to date that posed is read from.
        leg.current.endPosition.x -= 0.15f * leg.totalLength;
        SolveLimbIK(leg);
        RunForwardKinematics(figure, true);
        const Vec posed = leg.hand.worldMatrix.origin;
        const auto edit = [&](int setting) {
            SetPartKeyAtTime(figure, part::RightLeg, frame * kFrame, setting, LinkTrackSet::All());
        };
        // Has to be asked before the key is set, for afterwards there is one in either case.
        const bool isNew = !leg.keys.track->HasKeyAtTime(frame * kFrame);
        edit(SetKeyAndUpdate);
        const std::vector<Pose> now = getSwing();
        EXPECT_LT(Distance(now[frame - liftOff].ankle, posed), 0.01f * leg.totalLength);
        EXPECT_LT(Distance(now.back().ankle, before.back().ankle), 0.01f * leg.totalLength);
        for (std::size_t i = 1; i < now.size(); ++i)
            EXPECT_LT(std::abs(now[i].knee - now[i - 1].knee), kFastest) << i;
        // A key that the gait had here has been overwritten, so its removal would not bring the
        // old swing back. The figure is shared by the passes, so the loop has to end here.
        if (!isNew) break;
        edit(RemoveKey);
        const std::vector<Pose> without = getSwing();
        for (std::size_t i = 0; i < without.size(); ++i)
            EXPECT_LT(Distance(without[i].ankle, before[i].ankle), 0.01f * leg.totalLength) << i;
    }
}

// Keys that followed the pose beside them would go the way once more, and so on.
TEST(KeySetting, ARecordingGoesAsFarAsEachOfItsKeysIsMoved) {
    constexpr int kFrom = 50, kTo = 80;
    const struct {
        int part, axis;
        float way;  // in leg lengths
    } cases[] = {{part::Vertical, 1, -0.13f}, {part::Horizontal, 2, 0.1f}};
    for (const auto& [part, axis, way] : cases)
        for (const bool isForwards : {true, false}) {
            SCOPED_TRACE(testing::Message() << "part " << part << (isForwards ? " forwards" : " backwards"));
            SkeletonRecord figure(true, false);
            SetFootsteps(figure, Walking, 7);
            GenerateFootstepAnimation(figure);
            const float moved = way * figure.legs[0].totalLength;
            // The shift is added to where the body is at that frame now, with the keys set so far.
            // If a key dragged its neighbours along, their own shift would come on top.
            const auto key = [&](int frame, float by) {
                SnapshotAt(figure, frame * kFrame);
                figure.comMatrix.origin[axis] += by;
                SetPartKeyAtTime(figure, part, frame * kFrame, SetKeyAndUpdate, LinkTrackBit(0));
            };
            const auto getPlaces = [&] {
                std::vector<float> places;
                for (int i = kFrom; i <= kTo; ++i) {
                    SnapshotAt(figure, i * kFrame);
                    places.push_back(figure.comMatrix.origin[axis]);
                }
                return places;
            };
            // First every frame from 50 to 80 gets a key without a shift. The second pass then
            // replaces keys and adds none, as when a recording is gone over.
            for (int i = kFrom; i <= kTo; ++i) key(i, 0);
            const std::vector<float> before = getPlaces();
            for (int i = kFrom; i <= kTo; ++i) key(isForwards ? i : kFrom + kTo - i, moved);
            const std::vector<float> after = getPlaces();
            // With a shift of -13 a frame has to end between 11.7 and 14.3 lower. A drag that
            // added up from key to key would soon leave that range.
            for (std::size_t i = 0; i < before.size(); ++i)
                EXPECT_NEAR(after[i] - before[i], moved, 0.1f * std::abs(moved)) << kFrom + int(i);
        }
}

// The body is raised by a key at a moment of touch-down, and the spine is then keyed as it stands.
// The update that comes with the spine's key has to leave the height to the key that set it.
TEST(KeySetting, ARaisedBodyStaysUpWhenTheSpineIsKeyed) {
    constexpr int kTouchDown = 60 * kFrame;
    SkeletonRecord figure(true, false);
    SetFootsteps(figure, Walking, 6);
    GenerateFootstepAnimation(figure);
    SnapshotAt(figure, kTouchDown);
    const float height = figure.comMatrix.origin.y + 3;
    OffsetComPosition(figure, 0, 3, 0, kTouchDown);
    SetPartKeyAtTime(figure, part::Vertical, kTouchDown, SetKeyAndUpdate, LinkTrackBit(0));
    SnapshotAt(figure, kTouchDown);
    SetPartKeyAtTime(figure, part::Spine, kTouchDown, SetKeyAndUpdate,
                     GetPartAllLinkTracksMask(figure, part::Spine));
    SnapshotAt(figure, kTouchDown);
    EXPECT_NEAR(figure.comMatrix.origin.y, height, 0.1f);
}

// Its keys say how high the body is, without any gravity. One more must not let it fly off from there.
TEST(KeySetting, ARecordedFlightGoesAsBeforeWithOneKeyMore) {
    SkeletonRecord jump(true, false);
    SetFootsteps(jump, Jumping, 4);
    GenerateFootstepAnimation(jump);
    for (VerticalKeyRecord& key : jump.verticalKeys.records.EditAll()) key.dynamicsBlend = 0;
    // From the end of the first step to the start of the second on one side. The samples begin at
    // liftOff itself and go on a frame at a time, whether or not it falls on a whole frame.
    const int liftOff = jump.footsteps.sideLists[0][0].End(), landing = jump.footsteps.sideLists[0][1].start;
    const auto getHeights = [&] {
        std::vector<float> heights;
        for (int time = liftOff; time <= landing; time += kFrame) {
            EvaluatePosture(jump, time);
            heights.push_back(jump.comMatrix.origin.y);
        }
        return heights;
    };
    const std::vector<float> before = getHeights();
    // The keys stay in from pass to pass, one at each fourth frame, while the reference stays the
    // same. A small drift at each of them would add up and fail.
    for (int time = liftOff + kFrame; time < landing; time += 4 * kFrame) {
        EvaluatePosture(jump, time);
        SetPartKeyAtTime(jump, part::Vertical, time, SetKeyAndUpdate, LinkTrackSet::All());
        const std::vector<float> now = getHeights();
        for (std::size_t i = 0; i < now.size(); ++i)
            EXPECT_NEAR(now[i], before[i], 0.01f * jump.legs[0].totalLength)
                << i << ", key " << time / kFrame;
    }
}

// A key of the body goes with the footsteps from where it was set, whatever was done to them before.
TEST(KeySetting, BodyKeysStartFromTheFootstepsAsTheyAre) {
    constexpr int kEdited = 50 * kFrame;
    const auto figure = KeylessFigure();
    figure->footsteps.allFreeForm = 0;
    SetFootsteps(*figure, Walking, 6);
    GenerateFootstepAnimation(*figure);
    const HorizontalKeyList& list = figure->horizontalKeys;
    // Both passes use one figure. In the second the steps are moved by 50 without an update of the
    // motion, so the body keys from before no longer fit the steps when the new key is set.
    for (const float moved : {0.0f, 50.0f}) {
        for (Point& position : figure->footsteps.positions) position.x += moved;
        SnapshotAt(*figure, kEdited);
        SetPartKeyAtTime(*figure, part::Horizontal, kEdited, SetKeyAndUpdate, LinkTrackBit(0));
        const int key = list.track->FindKeyAtOrBeforeTime(kEdited);
        // A copy, since the next call can write to the record. A key that counted from the unmoved
        // steps would be carried along by the 50 there.
        const Point set = list.records[key].position;
        ReapplyComKeysToFootsteps(*figure);
        EXPECT_NEAR(list.records[key].position.x, set.x, 0.01f) << moved;
        EXPECT_NEAR(list.records[key].position.z, set.z, 0.01f) << moved;
    }
}

// Between footsteps that leave a free-form period open, the animator decides on the height and the legs, also
// on feet below the ground.
TEST(KeySetting, PostureInAFreeFormPeriodOutlivesItsFootsteps) {
    constexpr int kBefore = 4;
    const auto figure = KeylessFigure();
    FootprintTrack& track = figure->footsteps;
    track.allFreeForm = 0;
    SetFootsteps(*figure, Running, 6);
    track.freeFormSteps.Set(kBefore);
    GenerateFootstepAnimation(*figure);
    // Four frames after the end of step 4. The assertion guards the choice, as the rest of the
    // test means nothing outside the period.
    const int time = track.EntryOf(kBefore).End() + 4 * kFrame;
    ASSERT_TRUE(track.IsInFreeFormPeriod(time));

    EvaluatePosture(*figure, time);
    const float height = figure->comMatrix.origin.y - 60;
    OffsetComPosition(*figure, 0, -60, 0, time);
    SetPartKeyAtTime(*figure, part::Vertical, time, SetKeyAndUpdate, LinkTrackBit(0));
    EvaluatePosture(*figure, time);
    LimbRecord& leg = figure->legs[0];
    leg.current.endPosition *= 0.6f;
    SolveLimbIK(leg);
    SetPartKeyAtTime(*figure, part::RightLeg, time, SetKeyAndUpdate,
                     GetPartAllLinkTracksMask(*figure, part::RightLeg));
    EvaluatePosture(*figure, time);
    const float knee = figure->legs[0].current.joint[ElbowOrKnee];
    UpdateFootstepMotion(*figure);
    EvaluatePosture(*figure, time);
    EXPECT_NEAR(figure->comMatrix.origin.y, height, 0.1f);
    EXPECT_NEAR(figure->legs[0].current.joint[ElbowOrKnee], knee, 0.01f);

    // The lock is a global that other tests see too. It is put back right after the update, and
    // nothing in between leaves the test early.
    adaptLocks[AdaptLockFreeForm] = 1;
    // Raises the steps behind step 4 and leaves those before the open period. The matrices are
    // derived from the positions and have to be rebuilt before the update uses them.
    for (int i = kBefore + 1; i < track.count; ++i) track.positions[i].y += 40;
    RebuildFootstepMatrices(track);
    UpdateFootstepMotion(*figure, kBefore + 1, track.count - 1);
    adaptLocks[AdaptLockFreeForm] = 0;
    EvaluatePosture(*figure, time);
    EXPECT_NEAR(figure->comMatrix.origin.y, height, 0.1f) << "locked, while the footsteps behind it rise";
}

}  // namespace
}  // namespace kavel
