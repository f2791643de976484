// Copied tracks move a rig as they moved the one that they were copied from.
#include <vector>

#include "kavel/copypaste/copy_collection.h"
#include "kavel/copypaste/copy_collections.h"
#include "kavel/copypaste/copying.h"
#include "kavel/copypaste/pasting.h"
#include "kavel/engine/keys/part_ids.h"
#include "kavel/engine/math/scalars.h"
#include "kavel/engine/rig/part_accessors.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/footsteps/creation_settings.h"
#include "platform/host/controllers/control.h"
#include "platform/host/edit/animate.h"
#include "platform/host/edit/hold.h"
#include "platform/host/scene/node.h"
#include "platform/windows/runtime.h"
#include "tests/fixtures/rig_image.h"
#include "tests/fixtures/rig_test.h"
#include "tests/kavel/copypaste/pasting.h"

namespace kavel {
namespace {

// Links with keys of their own, held feet and props included. The body goes on the way that it went.
TEST_F(Pasting, ATrackOnTheOtherSideIsSeenMirroredFromTheBody) {
    // The structures include one without arms and one with a prop and more links, so calls for a
    // part that a rig lacks are made here too.
    for (const RigStructure& structure : kStructures) {
        KavMaster& rig = MakeMovingRig(structure);
        // Parts of the left side, the spine and the neck get tracks of their own, while the right
        // side is left as it is. The mirrored paste has to fit one kind onto the other.
        for (int part : {part::LeftArm, part::LeftFingers, part::LeftLeg, part::Spine, part::Neck})
            rig.SetSeparateTracks(part, 1);
        // Gives the places of the nodes in the space of the body at three times. What is compared
        // is then how the limbs move about the body, and it doesn't matter where in the world the
        // body goes.
        const auto seenFromBody = [&](bool opposite) {
            std::vector<Point3> places;
            for (int time : {0, TicksPerSecond / 2, TicksPerSecond}) {
                Matrix3 body = rig.GetNode(part::Horizontal, 0)->WorldMatrix(time);
                // The inverse of a scaled matrix would divide the distances by that scale, and the
                // limit below is meant in units of the scene.
                body.NoScale();
                for (const Point3& place : Places(rig, time, opposite)) {
                    const Point3 seen = place * Inverse(body);
                    // Places already gives the partner of a node when opposite is set, so turning
                    // the sign of y makes a true mirror image equal to the original. A left hand
                    // seen at (10, 30, 40) should become a right hand at (10, -30, 40), which is
                    // listed as (10, 30, 40) again.
                    places.push_back(Point3(seen.x, opposite ? -seen.y : seen.y, seen.z));
                }
            }
            return places;
        };
        // Has to be taken before the paste, which changes the same rig.
        const std::vector<Point3> before = seenFromBody(false);
        EXPECT_TRUE(Paste(rig, Copy(rig, TrackCopy), kOpposite));
        EXPECT_LT(FarthestApart(seenFromBody(true), before), 0.05f);
    }
}

TEST_F(Pasting, ATrackOfALayerGoesBackIntoIt) {
    KavMaster& rig = MakeMovingRig();
    // The turns below are made after the layer, so that they become keys of the layer and the copy
    // is taken from there.
    rig.CreateLayer(1, "Gesture");
    for (int time : {0, TicksPerSecond / 2})
        rig.SetKavelRotation(QFromAngAxis(1, Point3(0, 0, 1)), time, rig.GetNode(part::LeftArm, 1), true);
    const std::vector<Point3> before = Motion(rig);
    EXPECT_TRUE(Paste(rig, Copy(rig, TrackCopy)));
    EXPECT_LT(FarthestApart(Motion(rig), before), 0.01f);
    // The copy is made anew in each round. The second one therefore takes the mirrored motion, and
    // mirroring that must lead back to the start.
    for (int times = 0; times < 2; ++times) EXPECT_TRUE(Paste(rig, Copy(rig, TrackCopy), kOpposite));
    EXPECT_LT(FarthestApart(Motion(rig), before), 0.01f) << "to the other side and back";
}

TEST_F(Pasting, ATrackMovesOtherLayersAsItsOwn) {
    // Turns the same link of the left arm at 0 and at half a second, on the layer that the rig is
    // at.
    const auto turnArm = [&](KavMaster& rig, float angle) {
        for (int time : {0, TicksPerSecond / 2})
            rig.SetKavelRotation(QFromAngAxis(angle, Point3(0, 0, 1)), time, rig.GetNode(part::LeftArm, 1),
                                 true);
    };
    // With true, a track of a layer is pasted onto a rig without layers; with false, a track of
    // the base is pasted onto a layer.
    for (const bool fromLayer : {false, true}) {
        SCOPED_TRACE(fromLayer);
        const float betweenKeys = fromLayer ? 5 : 0.5f;  // offsets take another curve from key to key
        KavMaster &source = MakeMovingRig(), &rig = MakeMovingRig();
        if (fromLayer) source.CreateLayer(1, "Gesture");
        turnArm(source, 0.3f);
        if (!fromLayer) {
            // The base under the layer is turned the other way. The layer then has to make up for
            // the difference, from -0.3 to 0.3, before the rig can move as the source does; taking
            // over the copied turn as an offset would not be enough.
            turnArm(rig, -0.3f);
            rig.CreateLayer(1, "Gesture");
        }
        CopyInfo& copy = Copy(source, TrackCopy, 1);  // any link stands for its track
        const std::string file = TemporaryFolder() + "/tracks.cpy";
        // Saved before the paste, so that the same copy can be brought back from the file and
        // pasted a second time.
        ASSERT_TRUE(rig.SaveCopyPasteFile(file.c_str()));
        ExpectStepUndoable(rig, [&] { EXPECT_TRUE(Paste(rig, copy)); });
        // At these times the limit is narrow whichever way the layers go. The whole motion, with
        // the times between keys, gets the wider limit below.
        for (int time : {0, TicksPerSecond / 2, TicksPerSecond})
            EXPECT_LT(FarthestApart(Places(rig, time), Places(source, time)), 0.05f) << time;
        EXPECT_LT(FarthestApart(Motion(rig), Motion(source)), betweenKeys);
        // Takes back the first paste, which the step check leaves done. Otherwise the copy from
        // the file would find the motion already in place, and the last comparison would prove
        // nothing.
        ASSERT_TRUE(theHold.Undo());
        ASSERT_TRUE(rig.LoadCopyPasteFile(file.c_str()));
        // The copy is looked up in the collection that is active after loading, as the last of its
        // tracks. The reference from before the load is not used again.
        EXPECT_TRUE(
            Paste(rig, *GetActiveCollection()->GetCopy(TrackCopy, Collection().NumCopies(TrackCopy) - 1)));
        EXPECT_LT(FarthestApart(Motion(rig), Motion(source)), betweenKeys);
    }
}

// The speed is for postures, and its option stays on when the user goes over to tracks.
TEST_F(Pasting, ATrackTakesTheBodyOfALayerAlongWhateverItsSpeed) {
    KavMaster &source = MakeMovingRig(), &rig = MakeMovingRig();
    INode* const centre = source.GetNode(part::Horizontal, 0);
    // Puts the body of the source (20, 10, 5) away from where it went, about 23 units, which is
    // far more than the limit at the end.
    for (int time : {0, TicksPerSecond / 2})
        source.SetKavelPosition(centre->WorldMatrix(time).Translation() + Point3(20, 10, 5), time, centre,
                                true);
    rig.CreateLayer(1, "Gesture");
    CopyInfo& copy = Copy(source, TrackCopy);
    // Calls PasteCopy itself because Paste has no argument for byVelocity. If the speed were
    // followed, the body would go on from its own place and the shift of the source would be lost.
    EXPECT_TRUE(PasteCopy(rig, &copy,
                          {.horizontal = true, .vertical = true, .turn = true, .byVelocity = true}, true));
    EXPECT_LT(FarthestApart(Motion(rig), Motion(source)), 0.5f);
}

TEST_F(Pasting, ATrackKeepsLinksTheirOwnKeys) {
    for (const bool onLayer : {false, true}) {
        SCOPED_TRACE(onLayer);
        KavMaster &source = MakeMovingRig(), &rig = MakeMovingRig();
        // The source alone gets separate tracks. The other rig has to move the same way without
        // having been prepared.
        for (int part : {part::Neck, part::LeftLeg, part::LeftToes}) source.SetSeparateTracks(part, 1);
        for (KavMaster* each : {&source, &rig})
            if (onLayer) each->CreateLayer(1, "Gesture");
        // The time runs on through both loops, so the eight keys lie at eight different times from
        // 0.1 to 0.8 seconds. If keys of the neck were merged with those of the head, or those of
        // the toes with those of the leg, the motion in between would change.
        int time = 0;
        for (auto [part, link] :
             {std::pair(part::Head, 0), {part::Neck, 0}, {part::LeftLeg, 2}, {part::LeftToes, 0}})
            for (float angle : {0.2f, -0.3f})
                source.SetKavelRotation(QFromAngAxis(angle, Point3(0, 1, 0)), time += TicksPerSecond / 10,
                                        source.GetNode(part, link), true);
        // Just the head and the first link of the leg are chosen. The neck and the toes have keys
        // as well, and these must come along with the track for the motions to agree.
        INodeTab nodes;
        for (int part : {part::Head, part::LeftLeg}) {
            INode* node = source.GetNode(part, 0);
            nodes.Append(1, &node);
        }
        EXPECT_TRUE(Paste(rig, *CopyToCollection(source, Collection(), TrackCopy, &nodes, kSnapNone, false)));
        EXPECT_LT(FarthestApart(Motion(rig), Motion(source)), 0.05f);
    }
}

// With their arm or without it, which then goes on as it did, also when it follows a moving object.
TEST_F(Pasting, ATrackMovesAllFingers) {
    // Links are numbered through from finger to finger: with two links each, the first finger has
    // 0 and 1, and the second begins at 2. The number of links is thus also the index of that
    // finger.
    constexpr int kLinks = 2, kSecondFinger = kLinks;
    const int times[] = {0, TicksPerSecond / 4, TicksPerSecond / 2, TicksPerSecond * 3 / 4, TicksPerSecond};
    // Three bits give the eight combinations. 5, for example, has separate tracks and the arm, but
    // no layer.
    for (int options = 0; options < 8; ++options) {
        const bool separate = options & 1, onLayer = options & 2, withArm = options & 4;
        SCOPED_TRACE(options);
        KavMaster& rig = MakeMovingRig({.fingers = 3, .fingerLinks = kLinks});
        // The moving object is added where the arm has to keep its own motion and no layer lies
        // above it.
        if (!withArm && !onLayer) {
            INode *ball = AddBox("Ball", {0, 0, 0}), *hand = rig.GetNode(part::RightArm, 3);
            // Reference 1 of the arm's controller is the object that the arm follows.
            rig.GetNode(part::RightArm, 0)->Controller()->ReplaceReference(1, ball);
            for (int time : {0, TicksPerSecond}) rig.SetSlidingKey(time, hand);
            // The moves of the ball become keys while this lives, which is until the end of the
            // block. The keys of the fingers below are set without it.
            const AnimateScope animate(true);
            // The ball goes up and down from one time to the next. With 4800 ticks to a second the
            // heights are -4, 4, -4, 4 and -4, so an arm that lost the ball would be seen at the
            // times between its two keys.
            for (int time : times) ball->Move(time, Matrix3(), {0, 0, time % 2400 ? 4.0f : -4.0f});
            ball->Move(2 * TicksPerSecond, Matrix3(), {300, 0, 0});
            core->SetTime(2 * TicksPerSecond);  // where the hand doesn't reach it
        }
        for (int part : {part::LeftArm, part::LeftFingers}) rig.SetSeparateTracks(part, separate);
        INode* finger = rig.GetNode(part::LeftFingers, kSecondFinger);
        // Bends of 0.3, 0.6 and 0.9 at 0.2, 0.4 and 0.6 seconds. None of these is one of the
        // compared times except by interpolation, so the curve between the keys is tested too.
        for (int i = 1; i <= 3; ++i)
            rig.SetKavelRotation(QFromAngAxis(0.3f * float(i), Point3(0, 1, 0)), TicksPerSecond * i / 5,
                                 finger, true);
        INode* arm = rig.GetNode(part::LeftArm, 0);
        INodeTab nodes;
        // One link of one finger is enough to have the track of the fingers copied.
        nodes.Append(1, &finger);
        if (withArm) nodes.Append(1, &arm);
        CopyInfo& copy = *CopyToCollection(rig, Collection(), TrackCopy, &nodes, kSnapNone, false);
        // Created after copying, so the copy comes from the base and is pasted onto the layer.
        if (onLayer) rig.CreateLayer(1, "Gesture");

        // The hand on the right, which is the side that the mirrored paste goes to.
        const auto hand = [&](int time) {
            return rig.GetNode(part::RightArm, 3)->WorldMatrix(time).Translation();
        };
        // Reads the bend of the second finger on either side. The fingers are compared by this
        // angle because it doesn't depend on where the arms are.
        const auto bend = [&](int time, int fingers) {
            float angle = 0;
            rig.GetFingerVal(time, fingers, kSecondFinger, angle);
            return angle;
        };
        // Taken with the layer and the ball already there, so that a difference can come from the
        // paste alone.
        std::vector<Point3> before;
        for (int time : times) before.push_back(hand(time));
        EXPECT_TRUE(Paste(rig, copy, kOpposite));
        for (std::size_t i = 0; i < std::size(times); ++i) {
            // When the arm was copied too, the right arm takes the motion of the left one and its
            // hand may go elsewhere.
            if (!withArm) {
                EXPECT_LT(Length(hand(times[i]) - before[i]), 0.5f) << times[i];
            }
            EXPECT_NEAR(bend(times[i], part::RightFingers), bend(times[i], part::LeftFingers), 1) << times[i];
        }
    }
}

TEST_F(Pasting, FingersOfALayerLeaveTheArmOfTheBase) {
    KavMaster& rig = MakeMovingRig();
    INode *finger = rig.GetNode(part::LeftFingers, 0), *hand = rig.GetNode(part::LeftArm, 3);
    const int time = TicksPerSecond / 2;
    // Recorded before there is a layer: this is the place that the base gives the hand, and it
    // must still be there at the end.
    const Point3 place = hand->WorldMatrix(time).Translation();
    // The turn of the finger as seen from the hand, which stays the same when the arm as a whole
    // moves.
    const auto bend = [&] {
        return Quat(finger->WorldMatrix(time)) * Inverse(Quat(hand->WorldMatrix(time)));
    };
    rig.CreateLayer(1, "Gesture");
    // The arm is turned on the layer as well, though just the finger is copied. If the paste took
    // the arm along, the hand would leave its place on the base.
    for (INode* node : {finger, rig.GetNode(part::LeftArm, 1)})
        rig.SetKavelRotation(QFromAngAxis(1, Point3(0, 1, 0)), time, node, true);
    // Measured while the layer is current, since this is the bend that the copy holds.
    const Quat bent = bend();
    INodeTab nodes;
    nodes.Append(1, &finger);
    CopyInfo& copy = *CopyToCollection(rig, Collection(), TrackCopy, &nodes, kSnapNone, false);
    // The paste goes to the current layer, so the base has to be chosen first.
    rig.SetCurrentLayer(0);
    EXPECT_TRUE(Paste(rig, copy));
    EXPECT_LT(Length(hand->WorldMatrix(time).Translation() - place), 0.1f);
    // A quaternion and its negative are the same turn, hence the absolute value. A product of
    // 0.9999 leaves about 0.03 radians between the two bends.
    EXPECT_GT(std::abs(bend() % bent), 0.9999f);
}

TEST_F(Pasting, ARunFliesAsHighWithoutFootsteps) {
    KavMaster& rig = MakeRig();
    rig.SetFSGaitMode(Running);
    rig.AddMultipleFootprints(*GetMultFprintParams(Running));
    // The body gets its keys from the footprints, so they must have been added before this.
    rig.NewFootprintKeys();
    // Gets no footprints of its own, so the height of the flight has to come from the pasted keys.
    KavMaster& other = MakeRig();
    EXPECT_TRUE(Paste(other, Copy(rig, TrackCopy)));
    EXPECT_LT(FarthestApart(Motion(other), Motion(rig)), 2);
}

// Also one that begins with a foot behind the body.
TEST_F(Pasting, AWalkStandsAsFarFromTheBodyOnATallerRig) {
    KavMaster& rig = MakeWalkingRig();
    INode* const foot = rig.GetNode(part::LeftLeg, 2);
    // Moves the left foot back by 20 at the start, before copying. On the rig of twice the height
    // it should stand 40 farther back.
    rig.SetKavelPosition(foot->WorldMatrix(0).Translation() - Point3(20, 0, 0), 0, foot, 1);
    KavMaster& tall = MakeRig({.height = 360});
    EXPECT_TRUE(Paste(tall, Copy(rig, TrackCopy)));
    // The way from the body to the foot along the axes of the world, without the turn of the body.
    const auto fromBody = [](KavMaster& of, int leg, int time) {
        return of.GetNode(leg, 2)->WorldMatrix(time).Translation() -
               of.GetNode(part::Horizontal, 0)->WorldMatrix(time).Translation();
    };
    // The way on the tall rig is held against twice that on the first, since 360 is twice the
    // usual 180. The steps of an eighth of a second also fall between keys.
    for (int time = 0; time <= 2 * TicksPerSecond; time += TicksPerSecond / 8)
        for (int leg : {part::LeftLeg, part::RightLeg})
            EXPECT_LT(Length(fromBody(tall, leg, time) - fromBody(rig, leg, time) * 2), 4)
                << leg << " " << time;
}

// Its keys have a tension that keeps the rest of the run.
TEST_F(Pasting, AHandThatIsPlantedOnceGoesTheSameWayOnATallerRig) {
    KavMaster& rig = MakeRig();
    rig.SetFSGaitMode(Running);
    rig.AddMultipleFootprints(*GetMultFprintParams(Running));
    rig.NewFootprintKeys();
    const auto fromBody = [](KavMaster& of, int time) {
        return of.GetNode(part::LeftArm, 3)->WorldMatrix(time).Translation() -
               of.GetNode(part::Horizontal, 0)->WorldMatrix(time).Translation();
    };
    constexpr int kFrame = TicksPerSecond / 30;
    // A single planted key in the middle of the compared stretch, which runs from frame 0 to frame
    // 40. It shows whether the hand is led astray on the way to the key or after it.
    rig.SetPlantedKey(20 * kFrame, rig.GetNode(part::LeftArm, 3));
    KavMaster& other = MakeRig({.height = 360});
    EXPECT_TRUE(Paste(other, Copy(rig, TrackCopy)));
    for (int time = 0; time <= 40 * kFrame; time += kFrame)
        EXPECT_LT(Length(fromBody(other, time) - fromBody(rig, time) * 2), 0.5f) << time / kFrame;
}

TEST_F(Pasting, AHeldFootComesAlongToAnotherPlace) {
    KavMaster& rig = MakeMovingRig();
    for (int time : {0, TicksPerSecond}) rig.SetPlantedKey(time, rig.GetNode(part::LeftLeg, 2));
    // A posture is taken at the current time, which must be the one that footFromBody looks at.
    core->SetTime(0);
    // In the space of the body, so that the same check holds whether the body came along or stayed
    // 200 units away.
    const auto footFromBody = [](KavMaster& of) {
        Matrix3 body = of.GetNode(part::Horizontal, 0)->WorldMatrix(0);
        body.NoScale();
        return of.GetNode(part::LeftLeg, 2)->WorldMatrix(0).Translation() * Inverse(body);
    };
    for (int type : {PostureCopy, TrackCopy}) {
        for (bool withBody : {true, false}) {
            for (float height : {180.f, 360.f}) {
                // A fresh rig for each case, standing elsewhere, so that no earlier paste can have
                // put the foot right.
                KavMaster& other = MakeRig({.height = height}, {200, 0, 0});
                const AnimateScope animate(true);
                EXPECT_TRUE(PasteCopy(
                    other, &Copy(rig, type),
                    {.pasteMode = CopiedKeys, .horizontal = withBody, .vertical = withBody, .turn = withBody},
                    true));
                // The foot's place grows with the height: the factor is 1 for 180 and 2 for 360.
                // Without the body, a foot held at its old place in the world would be about 200
                // units off.
                EXPECT_LT(Length(footFromBody(other) - footFromBody(rig) * (height / 180)), 0.05f)
                    << type << " " << withBody << " " << height;
            }
        }
    }
}

// The body that it was copied from leans away for a moment, farther than it reaches.
TEST_F(Pasting, APlantedHandStaysWhereItIsOnAnotherBody) {
    KavMaster& rig = MakeRig();
    const int times[] = {0, TicksPerSecond, 2 * TicksPerSecond};
    INode *hand = rig.GetNode(part::LeftArm, 3), *body = rig.GetNode(part::Horizontal, 0);
    // Read once before the body gets keys, so that the three keys are counted from the same place.
    const Point3 start = body->WorldMatrix(0).Translation();
    // The body is 60 units farther along x at one second and back at its start at two.
    for (int time : times)
        rig.SetKavelPosition(start + Point3(time == TicksPerSecond ? 60 : 0, 0, 0), time, body, 1);
    // Planted after the body has its keys, at the same three times.
    for (int time : times) rig.SetPlantedKey(time, hand);
    KavMaster& other = MakeRig({}, {200, 0, 0});
    // None of the flags for the body is given, so the other rig stays where it stands, while the
    // keys are pasted as they were copied.
    EXPECT_TRUE(PasteCopy(other, &Copy(rig, TrackCopy), {.pasteMode = CopiedKeys}, true));
    const auto placeOf = [&](int time) {
        return other.GetNode(part::LeftArm, 3)->WorldMatrix(time).Translation();
    };
    // The first and the last time are compared, when the body of the source is at its start. The
    // middle one is left out because the hand may not reach its place then.
    EXPECT_LT(Length(placeOf(times[2]) - placeOf(times[0])), 0.1f);
}

// The other hand makes the same gesture without the object.
TEST_F(Pasting, ATrackOfAHandThatFollowsAnObjectMovesOneThatDoesNot) {
    KavMaster& rig = MakeMovingRig();
    INode* ball = AddBox("Ball", {60, 20, 120});
    {
        // Ends with the block, so that the moves of the ball become keys and the later changes to
        // the rig are not made in this mode.
        const AnimateScope animate(true);
        ball->Move(0, Matrix3(), {0, 0, 0});
        ball->Move(TicksPerSecond, Matrix3(), {-20, 10, 40});
    }
    // Comes before the planted keys, so that they are set on a hand that already follows the ball.
    rig.GetNode(part::LeftArm, 0)->Controller()->ReplaceReference(1, ball);
    for (int time : {0, TicksPerSecond}) rig.SetPlantedKey(time, rig.GetNode(part::LeftArm, 3));
    // The place of a hand in the space of the body, for either side, so that the two can be
    // compared by turning the sign of y.
    const auto fromBody = [&rig](int part, int time) {
        Matrix3 body = rig.GetNode(part::Horizontal, 0)->WorldMatrix(time);
        body.NoScale();
        return rig.GetNode(part, 3)->WorldMatrix(time).Translation() * Inverse(body);
    };
    // Halfway between the two planted keys, where the place depends on the ball and not on a key
    // alone.
    const Point3 between = fromBody(part::LeftArm, TicksPerSecond / 2);
    EXPECT_TRUE(Paste(rig, Copy(rig, TrackCopy)));
    EXPECT_LT(Length(fromBody(part::LeftArm, TicksPerSecond / 2) - between), 0.05f) << "it still follows";
    // Taken before the mirrored paste, at the two times that have keys.
    const Point3 wanted[] = {fromBody(part::LeftArm, 0), fromBody(part::LeftArm, TicksPerSecond)};
    EXPECT_TRUE(Paste(rig, Copy(rig, TrackCopy), kOpposite));
    // Compared at the keys alone, since the right hand has no ball to lead it from one to the
    // other.
    for (int i : {0, 1}) {
        const Point3 seen = fromBody(part::RightArm, i * TicksPerSecond);
        EXPECT_LT(Length(Point3(seen.x, -seen.y, seen.z) - wanted[i]), 0.05f) << i;
    }
}

}  // namespace
}  // namespace kavel
