// Who lies, sits, flies or holds on to something between footsteps does so whatever becomes of these.
#include <algorithm>
#include <array>
#include <cmath>
#include <string>
#include <vector>

#include "kavel/engine/rig/key_track_setup.h"
#include "kavel/engine/rig/leg_length.h"
#include "kavel/footsteps/footstep_commands.h"
#include "platform/host/edit/animate.h"
#include "platform/host/script/parser.h"
#include "tests/fixtures/gaits.h"
#include "tests/fixtures/seen_motion.h"
#include "tests/kavel/footsteps/walking_rig.h"

namespace kavel {
namespace {

// It has time between FALL and the next footstep.
class RestingRig : public WalkingRig {
  protected:
    // Index from 0 of the footstep before the gap, as EntryOf and Select count them.
    static constexpr int FALL = 4;

    RestingRig() {
        // Opens the gap by moving all footsteps behind FALL 80 frames later. The frames below are
        // read after the drag, since it changes where the next footstep begins.
        Select(FALL + 1, Track().count - 1);
        HostUser::DragKeys(&Control(), {80 * FRAME});
        start = Track().EntryOf(FALL).End() / FRAME, end = Track().EntryOf(FALL + 1).start / FRAME;
    }
    // Poses are keyed with this mode off and footsteps are edited with it on, so tests switch it
    // between the two kinds of edit.
    void SetFootstepMode(bool on) {
        run_script((Body() + ".controller.footstepMode = " + (on ? "true" : "false")).c_str());
    }
    std::string Body() {
        return "(findNode \"" + std::string(rig.GetNode(part::Horizontal, 0)->Name()) + "\")";
    }
    Point3 BodyAt(int frame) {
        return rig.GetNode(part::Horizontal, 0)->WorldMatrix(frame * FRAME).Translation();
    }
    // Takes a place in the world as BodyAt returns it, so one can be read, shifted and put back.
    // std::to_string writes plain decimals without an exponent, also for tiny numbers.
    void PutBody(int frame, Point3 place) {
        run_script(("within animate:true time:" + std::to_string(frame) + "f { kavel.setTransform " + Body() +
                    " #pos [" + std::to_string(place.x) + ", " + std::to_string(place.y) + ", " +
                    std::to_string(place.z) + "] true }")
                       .c_str());
    }

    // Where FALL ends and the next footstep begins, as the constructor left them. Later drags
    // don't update them: a test that moves the footsteps behind by 70 frames has to use end + 70.
    int start = 0, end = 0;  // in frames
};

// It is posed freely there.
class PosedRig : public RestingRig {
  protected:
    // Free-form mode is on just for the click on the track midway in the gap. Footstep mode is
    // left off, so a test can pose at once but has to switch it on before it edits footsteps.
    PosedRig() {
        Control().SetFreeFormMode(1);
        HostUser::ClickTrack(&Control(), (start + end) / 2 * FRAME, SELECT_ON);
        Control().SetFreeFormMode(0);
        SetFootstepMode(false);
    }
};

// It lies there on its back.
class FallingRig : public PosedRig {
  protected:
    // Height of the body's centre as it lies, which the tests use as their limit.
    static constexpr float LYING = 22;

    // Two equal poses, 20 frames inside either end of the gap, keep it down between them. Footstep
    // mode is on again afterwards, unlike in the base class.
    FallingRig() {
        for (const int frame : {start + 20, end - 20}) LieDown(frame);
        SetFootstepMode(true);
    }
    void LieDown(int frame) {
        const Point3 place = BodyAt(frame);
        // A quarter turn about the Y axis: 0.7071 is both the sine and the cosine of 45 degrees,
        // half the angle. The place was read before this, so the body keeps its x and y and just
        // its height changes.
        run_script(("within animate:true time:" + std::to_string(frame) + "f { kavel.setTransform " + Body() +
                    " #rotation (quat 0 -0.7071 0 0.7071) true }")
                       .c_str());
        PutBody(frame, {place.x, place.y, LYING});
    }
    // Searches the whole motion at whole frames. The record's motionEndFrame counts ticks, not
    // frames, hence the steps of FRAME and the division for BodyAt.
    float LowestHeight() {
        float lowest = INFINITY;
        for (int t = 0; t < rig.records.record->motionEndFrame; t += FRAME)
            lowest = std::min(lowest, BodyAt(t / FRAME).z);
        return lowest;
    }
};

// The feet that swing beside it come along at once, not only when another footstep is edited. Neither that
// nor new footsteps change how it begins.
TEST_F(FallingRig, KeepsWhatIsPosedBetweenFootsteps) {
    // Compares from 10 frames before the fall up to the next footstep. Both edits below are made
    // at the far end of the walk, so nothing in this window may change.
    const int last = Track().count - 1, first = start - 10, frames = end - first;
    const SeenMotion posed(rig, first, frames);
    Select(last, last);
    HostUser::DragKeys(&Control(), {4 * FRAME});
    ExpectScaled(SeenMotion(rig, first, frames), posed, 1, 0.5f);
    Matrix3 place = Track().matrices[last];
    place.SetTranslation(place.Translation() + Point3(60, 0, 0));
    // Sides are 0 and 1, so 1 - side is the other foot.
    SetFSAddSide(1 - Track().sides[last]);
    ASSERT_TRUE(rig.AddFootprint(place.Translation(), 0, place, 1));
    rig.NewFootprintKeys();
    ExpectScaled(SeenMotion(rig, first, frames), posed, 1, 0.5f);
}

TEST_F(FallingRig, LiesOnTheGroundHoweverLongTheFallLasts) {
    const float lowest = LowestHeight();
    // The drags add up: the period first lasts 30 frames less than the fixture made it, then 40
    // frames more.
    for (const int later : {-30, 70}) {
        Select(FALL + 1, Track().count - 1);
        HostUser::DragKeys(&Control(), {later * FRAME});
        EXPECT_NEAR(LowestHeight(), lowest, 1) << later;
    }
}

TEST_F(FallingRig, LiesOnTheGroundWhicheverFootLeavesTheGroundLast) {
    // Besides lying down at some time, the body may not rise more than 10 above its height at
    // frame 0 from the moment FALL is stepped on, so it can't be thrown up on its way down.
    const auto expectLie = [&](const char* edit) {
        SCOPED_TRACE(edit);
        EXPECT_LT(LowestHeight(), LYING);
        const int standing = Track().EntryOf(FALL).start / FRAME;
        for (int frame = standing; frame < end; frame += 5)
            EXPECT_LT(BodyAt(frame).z, BodyAt(0).z + 10) << frame;
    };
    FootstepKey other;
    Control().ReadKey(FALL - 1, &other);
    // Sets the duration so that this footstep ends at frame start + 2, two frames after FALL. The
    // foot of FALL - 1 is then the last to leave the ground, and the free-form mark has to be on
    // that footstep.
    other.duration = (start + 2) * FRAME - other.time;
    Control().WriteKey(FALL - 1, &other);
    EXPECT_TRUE(Track().freeFormSteps.Test(FALL - 1));
    expectLie("The other foot stands longer, by a script.");
    Select(FALL, Track().count - 1);
    // Two drags of 5 frames bring the end of FALL to start + 10, past the start + 2 of the other
    // foot, so the mark has to go back to FALL.
    for (int i = 0; i < 2; ++i) HostUser::DragKeys(&Control(), {5 * FRAME});
    EXPECT_TRUE(Track().freeFormSteps.Test(FALL));
    expectLie("All behind it comes later.");
}

// It is down before and behind that, and until its new footstep has motion it lies there as it did.
TEST_F(FallingRig, StandsUpOnAFootstepThatComesThere) {
    Select(FALL + 1, Track().count - 1);
    HostUser::DragKeys(&Control(), {70 * FRAME});
    // The middle of the lengthened gap: start is still right, but the next footstep now begins at
    // end + 70.
    const int middle = (start + end + 70) / 2;
    SetFootstepMode(false);
    LieDown(middle);
    SetFootstepMode(true);
    const float lying = BodyAt(middle + 5).z;
    // The footstep is created at the current time, so time and setting have to be in place before
    // AddFootprint.
    core->SetTime(middle * FRAME);
    GetFootstepCreationSettings().createAtCurrentTime = true;
    Matrix3 place = Track().matrices[FALL + 1];
    SetFSAddSide(1 - Track().sides[FALL]);
    ASSERT_TRUE(rig.AddFootprint(place.Translation(), 0, place, 0));
    // The footstep alone changes nothing yet; the motion is made by NewFootprintKeys below.
    EXPECT_NEAR(BodyAt(middle + 5).z, lying, 0.1f);
    ExpectUndoable(rig, [&] { rig.NewFootprintKeys(); });
    const auto lowestFrom = [&](int first, int last) {
        float height = INFINITY;
        for (int frame = first; frame <= last; ++frame) height = std::min(height, BodyAt(frame).z);
        return height;
    };
    // Down before the new footstep, upright on it and down again behind it. The head is checked as
    // well as the body, because a body at leg height could still be lying in the air. Measuring by
    // the leg keeps the limits right for a rig of another size.
    EXPECT_LT(lowestFrom(start, middle), LYING + 1);
    const float leg = rig.records.record->legs[0].totalLength;
    EXPECT_GT(BodyAt(middle).z, 0.9f * leg);
    EXPECT_GT(rig.GetNode(part::Head, 0)->WorldMatrix(middle * FRAME).Translation().z, 1.4f * leg);
    EXPECT_LT(lowestFrom(middle + 5, end + 70), LYING + 1);
}

TEST_F(FallingRig, LiesAsItDidWhenTheFootstepsAroundItGetNewMotion) {
    const float lowest = LowestHeight();
    const int lastOfAll = Track().count - 1;
    // The ranges grow from the two footsteps beside the fall to the whole walk. Each round works
    // on the motion the one before left, yet is compared with the first height, so a small drift
    // per round would add up and show.
    for (const auto& [first, last] : {std::pair{FALL, FALL + 1}, {FALL, lastOfAll}, {0, lastOfAll}}) {
        Select(first, last);
        // NewFootprintKeys makes motion for footsteps that have none, so these have to lose theirs
        // first.
        DeactivateFootsteps(rig);
        rig.NewFootprintKeys();
        EXPECT_NEAR(LowestHeight(), lowest, 1) << "from " << first << " to " << last;
    }
}

TEST_F(FallingRig, GetsUpWhereItDidWhenItFallsElsewhere) {
    // FALL alone is moved, 30 to the side. The frame where the next footstep begins belongs to
    // that one and must stay.
    const Point3 before = BodyAt(end);
    Select(FALL, FALL);
    Drag(Interface::TOOL_MOVE, Point3(0, 30, 0));
    EXPECT_LT(Length(BodyAt(end) - before), 1);
}

// Also on another point than where it left its footstep.
TEST_F(PosedRig, StandsWhereAFootIsPlantedWhenTheBodyIsLowered) {
    const bool isRight = Track().sides[FALL] == kLeftSide;  // the foot that isn't on that footstep
    INode* const foot = rig.GetNode(isRight ? part::RightLeg : part::LeftLeg, 2);
    INode* const toes = rig.GetNode(isRight ? part::RightToes : part::LeftToes, 0);
    INode* const body = rig.GetNode(part::Vertical, 0);
    // The foot is planted one frame into the gap and again at 30 frames. The body is lowered by 20
    // three frames before the second key, where the bending leg could pull the foot away.
    const int first = (start + 1) * FRAME, planted = (start + 30) * FRAME, lowered = planted - 3 * FRAME;
    for (const int time : {first, planted}) rig.SetPlantedKey(time, foot);
    const AnimateScope animate(true);
    rig.SetKavelPosition(rig.GetKavelPosition(lowered, body) - Point3(0, 0, 20), lowered, body, 1);
    const auto placeAt = [&](int time) { return toes->WorldMatrix(time).Translation(); };
    EXPECT_LT(Length(placeAt(planted) - placeAt(first)), 2);
}

// It stays planted at its next keys, wherever the footsteps beside the period go.
TEST_F(PosedRig, StandsWhereAFootIsPlantedWhenAFootstepIsMoved) {
    // A side other than 0 is the right foot, so this picks the foot that isn't on FALL.
    INode* const foot = rig.GetNode(Track().sides[FALL] ? part::LeftLeg : part::RightLeg, 2);
    for (const int frame : {start + 10, start + 20, start + 30}) rig.SetPlantedKey(frame * FRAME, foot);
    SetFootstepMode(true);
    Select(FALL, FALL);
    Drag(Interface::TOOL_MOVE, Point3(0, 30, 0));
    const auto placeAt = [&](int frame) { return foot->WorldMatrix(frame * FRAME).Translation(); };
    // A foot that leaps into its planted key shows as a distance to the frame before. The first
    // key isn't checked, as the foot still comes there from elsewhere.
    for (const int frame : {start + 20, start + 30})
        EXPECT_LT(Length(placeAt(frame) - placeAt(frame - 1)), 1) << "at frame " << frame;
}

// Also when it goes on standing on another point of its sole.
TEST_F(PosedRig, SitsWithItsFootWhereItIsPlantedWhenAFootstepIsMoved) {
    INode* const foot = rig.GetNode(Track().sides[FALL] ? part::LeftLeg : part::RightLeg, 2);
    const int planted = start + 40, next = start + 45;
    for (const int frame : {start + 1, planted, next}) rig.SetPlantedKey(frame * FRAME, foot);
    // The body sits 20 further back and 30 lower at both frames, so it is down while the foot is
    // planted at start + 40 and start + 45.
    for (const int frame : {start + 11, next}) PutBody(frame, BodyAt(start) - Point3(20, 0, 30));
    SetFootstepMode(true);
    Select(FALL, FALL);
    Drag(Interface::TOOL_MOVE, Point3(0, 30, 0));
    const auto placeAt = [&](int frame) { return foot->WorldMatrix(frame * FRAME).Translation(); };
    EXPECT_LT(Length(placeAt(next) - placeAt(planted)), 3);  // the ankle turns about that point
}

// Also the foot that is still on its way from the footstep before.
// On a chair behind it, with both feet on their footsteps.
TEST_F(RestingRig, SitsWhereItWasPosedWhenAFootstepBesideItIsRetimed) {
    for (const int i : {FALL - 1, FALL}) {
        FootstepKey step;
        Control().ReadKey(i, &step);
        // As long as the later footsteps were put off by the constructor, so both feet stay down
        // while it sits.
        step.duration += 80 * FRAME;
        Control().WriteKey(i, &step);
    }
    SetFootstepMode(false);
    const int sits = start + 15, rises = start + 45;
    // Keys the body as it is at start and at start + 60, so that the seat between them doesn't
    // change the way there and on.
    PutBody(start, BodyAt(start));
    PutBody(rises + 15, BodyAt(rises + 15));
    const Point3 seat = BodyAt(sits) + Point3(-35, 0, -45);
    for (const int frame : {sits, rises}) PutBody(frame, seat);
    SetFootstepMode(true);
    // The second drag undoes the first, and the seat has to hold after both.
    for (const int later : {8, -8}) {
        Select(FALL - 2, FALL - 2);
        HostUser::DragKeys(&Control(), {later * FRAME});
        for (const int frame : {sits, rises}) EXPECT_LT(Length(BodyAt(frame) - seat), 5) << frame;
    }
}

// Posed by its height alone, it still doesn't walk on over a gap.
TEST_F(PosedRig, SitsBetweenFootstepsThatMoveApart) {
    constexpr float kWay = 60;
    // Shifts all footsteps behind the gap along the walk. It leaves footstep mode on, so it has to
    // be switched off before the next pose.
    const auto moveOn = [this](float way) {
        SetFootstepMode(true);
        Select(FALL + 1, Track().count - 1);
        Drag(Interface::TOOL_MOVE, Point3(way, 0, 0));
    };
    moveOn(-45);  // it gets up about where it sat down
    SetFootstepMode(false);
    for (const int frame : {start + 20, end - 20}) PutBody(frame, BodyAt(frame) + Point3(25, 0, -45));
    std::vector<Point3> former;
    for (int frame = start; frame <= end; ++frame) former.push_back(BodyAt(frame));
    moveOn(kWay);
    // The body may follow the moved footsteps by their 60 at most; more would mean that it walks
    // on by itself. Moving them back has to restore the old places, so nothing may be lost on the
    // way.
    for (int frame = start; frame <= end; ++frame)
        EXPECT_LT(Length(BodyAt(frame) - former[frame - start]), kWay + 2) << "at frame " << frame;
    moveOn(-kWay);
    for (int frame = start; frame <= end; ++frame)
        EXPECT_LT(Length(BodyAt(frame) - former[frame - start]), 1) << "back again at frame " << frame;
}

TEST_F(PosedRig, HoldsItsFeetFromTheSameMomentWhenItLastsLonger) {
    const std::array feet = {rig.GetNode(part::LeftLeg, 2), rig.GetNode(part::RightLeg, 2)};
    for (INode* foot : feet) rig.SetPlantedKey((start + 1) * FRAME, foot);
    const auto placesAt = [&](int frame) {
        return std::array{feet[0]->WorldMatrix(frame * FRAME).Translation(),
                          feet[1]->WorldMatrix(frame * FRAME).Translation()};
    };
    const auto before = placesAt(start + 1);
    SetFootstepMode(true);
    Select(FALL + 1, Track().count - 1);
    HostUser::DragKeys(&Control(), {40 * FRAME});
    // The period got 40 frames longer behind these keys. If they were stretched along with it, the
    // feet would be planted later and still be on their way in these first frames.
    for (const int frame : {start, start + 1, start + 2, start + 3})
        for (int i = 0; i < 2; ++i)
            EXPECT_LT(Length(placesAt(frame)[i] - before[i]), 10)
                << "foot " << i << " at frame " << frame - start;
}

// However soon after it was lifted off its last footstep, and wherever others go then. Of motions from files
// nobody knows who posed the foot.
TEST_F(WalkingRig, KicksBehindItsLastFootstepAsFarAsItIsPosed) {
    constexpr int MOVED = 2;
    const Point3 kick(65, 0, 50);
    // The very last footstep is the other foot's, so this foot doesn't come down again after the
    // one before it.
    const int last = Track().count - 2, side = Track().sides[last];
    INode* const foot = rig.GetNode(side ? part::LeftLeg : part::RightLeg, 2);
    for (const int frames : {2, 6, 9})
        for (const PosedBy poser : {PosedBy::Animator, PosedBy::Unknown}) {
            SCOPED_TRACE(testing::Message() << frames << " frames later, posed by " << int(poser));
            // The steps made from here on are counted and undone at the end of the round, so all
            // six cases start from the same motion.
            const unsigned former = theHold.StepsMade();
            const int time = Track().EntryOf(last).End() + frames * FRAME;
            const Point3 place = rig.GetKavelPosition(time, foot) + kick;
            theHold.Begin();
            rig.SetKavelPosition(place, time, foot, true);
            // Finds the key that the kick just made by its time and overwrites who posed it, as
            // the kick itself can't be made by an unknown poser.
            KeyTrack& keys = *rig.records.record->legs[side].keys.track;
            keys.keys.Set(keys.FindKeyAtOrBeforeTime(time), &Key::posedBy, poser);
            theHold.Accept("Kick");
            EXPECT_LT(Length(rig.GetKavelPosition(time, foot) - place), 1);
            Select(MOVED, MOVED);
            Drag(Interface::TOOL_MOVE, {0, 5, 0});
            EXPECT_LT(Length(rig.GetKavelPosition(time, foot) - place), 1) << "another footstep moved";
            for (unsigned steps = theHold.StepsMade() - former; steps > 0; --steps) theHold.Undo();
        }
}

}  // namespace
}  // namespace kavel
