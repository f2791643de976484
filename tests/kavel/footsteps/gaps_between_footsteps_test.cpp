// Where footsteps are missing the rig gets over a gap, and goes on as before once that is closed.
#include <algorithm>
#include <cmath>

#include "kavel/engine/rig/footstep_frames.h"
#include "kavel/engine/rig/leg_length.h"
#include "kavel/footsteps/footstep_commands.h"
#include "platform/host/script/parser.h"
#include "tests/kavel/footsteps/walking_rig.h"

namespace kavel {
namespace {

// It can't leap over all of them.
TEST_F(WalkingRig, GoesOnAsPosedWhereManyFootstepsGo) {
    // Three places are stored for each frame, in the order body, left foot, right foot. Entry i
    // therefore belongs to frame i / 3 and node i % 3, as the message below has it.
    const auto places = [&] {
        std::vector<Point3> places;
        for (int t = 0; t <= Track().GetEndTime(); t += FRAME)
            for (auto [part, link] :
                 {std::pair(part::Horizontal, 0), {part::LeftLeg, 2}, {part::RightLeg, 2}})
                places.push_back(rig.GetNode(part, link)->WorldMatrix(t).Translation());
        return places;
    };
    const std::vector<Point3> before = places();
    // Four of ten footsteps go. The last three keep their times, so the motion ends when it did
    // and both lists can be compared entry by entry.
    Select(3, 6);
    ExpectStepUndoable(rig, [&] { DeleteFootsteps(rig, SelectedFootsteps); });
    EXPECT_EQ(Track().count, 6);
    const std::vector<Point3> after = places();
    for (size_t i = 0; i < before.size(); ++i)
        EXPECT_LT(Length(after[i] - before[i]), 5) << "frame " << i / 3 << ", node " << i % 3;
}

// With nothing that holds its feet on the ground.
TEST_F(WalkingRig, BendsItsKneesWhereItDucksOverAGap) {
    constexpr int FIRST = 5, LAST = 7;
    INode* const body = rig.GetNode(part::Horizontal, 0);
    // Both times are read before anything is deleted, as the numbers of later footsteps change
    // with that. They reach from the first footstep that goes to the first that remains.
    const int start = Track().EntryOf(FIRST).start, end = Track().EntryOf(LAST + 1).start;
    const int ducks = start + 7 * FRAME;
    // The body is lowered while the footsteps are still there, seven frames into the first of
    // them. The low pose is then in the keys when the gap is made.
    rig.SetKavelPosition(body->WorldMatrix(ducks).Translation() - Point3(0, 0, 25), ducks, body, 1);
    Select(FIRST, LAST);
    DeleteFootsteps(rig, SelectedFootsteps);
    for (int t = start; t <= end; t += FRAME)
        for (const int toes : {part::LeftToes, part::RightToes})
            EXPECT_GT(rig.GetNode(toes, 0)->WorldMatrix(t).Translation().z, -4)
                << "part " << toes << " at frame " << t / FRAME;

    // Nothing is left of that when it rises again.
    rig.SetKavelPosition(body->WorldMatrix(ducks).Translation() + Point3(0, 0, 25), ducks, body, 1);
    for (const int toes : {part::LeftToes, part::RightToes})
        EXPECT_LT(rig.GetNode(toes, 0)->WorldMatrix(ducks).Translation().z, 16) << "part " << toes;
}

// No time is left for the steps on those that are gone.
TEST_F(WalkingRig, WalksOnWhereFootstepsMoveIntoAGap) {
    // The way from footstep 5 to the place of footstep 3, read while both still exist.
    const Point3 gap = ToHostPoint(Track().positions[3]) - ToHostPoint(Track().positions[5]);
    // The script below moves the keys by a fixed 30 frames, which closes the gap only if this
    // holds.
    ASSERT_EQ(Track().EntryOf(5).start - Track().EntryOf(3).start, 30 * FRAME);
    Select(3, 4);
    DeleteFootsteps(rig, SelectedFootsteps);
    // After the deletion the former 5 to 9 are 3 to 7. They move as a whole, first in time and
    // then in place.
    Select(3, 7);
    run_script(
        "kavel.moveKeys (kavel.getNode (findNode \"Kavel01\").controller #footprints).controller -30f "
        "#selection");
    Drag(Interface::TOOL_MOVE, gap);
    ExpectSoundGait(*rig.records.record);
    ExpectToWalkStraightOn();
}

// A little less time than somebody could just leap over leaves him on his way: he rose by two metres.
TEST_F(WalkingRig, GoesOnOverAGapBesideWhichAFootstepIsRetimed) {
    constexpr int FIRST = 5, LAST = 6;
    RunInstead(10);
    const auto highest = [&] {
        float height = 0;
        for (int t = 0; t < Track().GetEndTime(); t += FRAME)
            height = std::max(height, rig.GetNode(part::Horizontal, 0)->WorldMatrix(t).Translation().z);
        return height;
    };
    // The height of the run before anything is deleted is the measure. Getting over the gap may
    // add less than 10 to it.
    const float running = highest();
    Select(FIRST, LAST);
    DeleteFootsteps(rig, SelectedFootsteps);
    // The second shift starts from the result of the first, so the footstep before the gap is
    // tried 3 frames late and then at its old time again.
    for (const int by : {3, -3}) {
        Select(FIRST - 1, FIRST - 1);
        HostUser::DragKeys(&Control(), {by * FRAME});
        EXPECT_LT(highest(), running + 10) << "by " << by;
    }
}

// The first of them lies far ahead of the next one until that follows. The foot that sets off from it over
// the gap swings as in any other stride.
TEST_F(WalkingRig, KicksNoFootWhereFootstepsBeforeAGapMoveOnOneByOne) {
    constexpr float kKick = 16;
    // Key 7 is deleted four times, because the next one moves up into its number, so 7 to 10 of
    // the 16 go. Everything from key 5 on is then put 30 frames later at once, but moved 135 ahead
    // one by one. In the rounds between, a footstep already moved lies far from the next one that
    // is not.
    run_script(R"(
        rig = (kavel.createNew 180 0 [0, 0, 0]).controller
        rig.footstepMode = true
        row = kavel.getMultipleFSParams #walk
        row.numFootsteps = 16
        row.paramStrideLength1 = 0.5
        row.paramStrideLength2 = 0.5
        kavel.addMultipleFootprints rig row
        kavel.newFootprintKeys rig
        steps = (kavel.getNode rig #footprints).controller
        for i in range 1 4 { delete (kavel.getKey steps 7) }
        for i in range 1 (keyCount steps) { (kavel.getKey steps i).selected = i >= 5 }
        kavel.moveKeys steps 30f #selection
        for i in range 5 (keyCount steps) {
            step = kavel.getKey steps i
            m = step.transform
            step.transform = matrix3 m[1] m[2] m[3] [m[4][1] + 135, m[4][2], m[4][3]]
        })");
    // The script counts links from 1, so its link 3 is the foot that the tests in C++ fetch as
    // link 2.
    for (const char* const name : {"kavel.getNode rig #lleg link:3", "kavel.getNode rig #rleg link:3"}) {
        INode* const foot = run_script(name)->as_node();
        const auto footAt = [&](int t) { return foot->WorldMatrix(t).Translation(); };
        for (int t = FRAME; t < 270 * FRAME; t += FRAME)
            EXPECT_LT(Length(footAt(t + FRAME) + footAt(t - FRAME) - footAt(t) * 2), kKick)
                << name << ", frame " << t / FRAME;
    }
}

// The walk's own keys are squeezed together there.
TEST_F(WalkingRig, KeepsItsPosesBesideAGapThatIsClosed) {
    constexpr int POSED = 69 * FRAME;
    // The products in turnedBy multiply the node's rotation by the quaternion (0, y, 0, w), which
    // turns by twice the arcsine of y: 0.34 makes about 40 degrees, 0.2 about 23. Footstep mode is
    // off while the poses are set and on again for the edits.
    run_script(R"(
        rig = (findNode "Kavel01").controller
        rig.footstepMode = false
        function turnedBy node y w {
            q = kavel.getTransform node #rotation
            turned = quat (w*q[1] - y*q[3]) (w*q[2] + y*q[4]) (w*q[3] + y*q[1]) (w*q[4] - y*q[2])
            within animate:true time:69f { kavel.setTransform node #rotation turned true }
        }
        within time:69f {
            turnedBy (kavel.getNode rig #spine link:1) (0 - 0.2) 0.98
            turnedBy (kavel.getNode rig #rarm link:2) 0.34 0.94
            turnedBy (kavel.getNode rig #larm link:2) 0.3 0.954
        }
        rig.footstepMode = true)");
    // Places are taken relative to the body. That leaves out how far the whole rig has got, which
    // may change when the gap is closed.
    const auto fromBody = [&](int part, int link) {
        const auto placeAt = [&](int p, int l) {
            return rig.GetNode(p, l)->WorldMatrix(POSED).Translation();
        };
        return placeAt(part, link) - placeAt(part::Horizontal, 0);
    };
    const Point3 head = fromBody(part::Head, 0), hand = fromBody(part::RightArm, 3),
                 otherHand = fromBody(part::LeftArm, 3);
    // Footstep 9 has to begin when 5 did. The time is read before the deletion and divided into
    // frames, because the script below is given it in frames.
    const int time = (Track().EntryOf(9).start - Track().EntryOf(5).start) / FRAME;
    Select(5, 8);
    DeleteFootsteps(rig, SelectedFootsteps);
    // The former footstep 9 is number 5 now. It is moved in time only.
    Select(5, 5);
    run_script(("kavel.moveKeys (kavel.getNode rig #footprints).controller -" + std::to_string(time) +
                "f #selection")
                   .c_str());
    EXPECT_LT(Length(fromBody(part::Head, 0) - head), 3);
    EXPECT_LT(Length(fromBody(part::RightArm, 3) - hand), 8);
    EXPECT_LT(Length(fromBody(part::LeftArm, 3) - otherHand), 8) << "no farther ahead than it swings";
}

// From a walk to a run the strides differ. The foot has as much time for its kick as it had, and those
// behind it may come one by one.
TEST_F(WalkingRig, KicksBesideAGapThatIsClosedWhereItBeginsToRun) {
    // In closeGap the footstep behind the gap takes over time and place of the first one deleted:
    // with 7 and 4, key 11 goes to where key 7 was. Both differences are worked out before the
    // loop deletes anything. With atOnce all times change in one edit and the places follow one by
    // one. Without it each footstep gets its time and place before the next is touched.
    run_script(R"(
        function walkAndRun {
            rig = (kavel.createNew 180 0 [0, 0, 0]).controller
            rig.footstepMode = true
            for gait in #[#walk, #run] {
                row = kavel.getMultipleFSParams gait
                row.numFootsteps = 6
                row.paramStrideLength1 = if gait == #run { 1.2 } else { 0.75 }
                row.paramStrideLength2 = row.paramStrideLength1
                kavel.addMultipleFootprints rig row
            }
            kavel.newFootprintKeys rig
            rig.footstepMode = false
            return rig
        }
        function kick foot time {
            within animate:true time:time {
                p = foot.position
                kavel.setTransform foot #pos [p[1] + 20, p[2], p[3] + 25] true
            }
        }
        function closeGap rig first count atOnce {
            rig.footstepMode = true
            steps = (kavel.getNode rig #footprints).controller
            from = kavel.getKey steps (first + count)
            to = kavel.getKey steps first
            time = to.time - from.time
            way = to.transform[4][1] - from.transform[4][1]
            for i in range 1 count { delete (kavel.getKey steps first) }
            for i in range 1 (keyCount steps) { (kavel.getKey steps i).selected = i >= first }
            if atOnce { kavel.moveKeys steps time #selection }
            for i in range first (keyCount steps) {
                step = kavel.getKey steps i
                if not atOnce { step.time = step.time + time }
                m = step.transform
                step.transform = matrix3 m[1] m[2] m[3] [m[4][1] + way, m[4][2], m[4][3]]
            }
            rig.footstepMode = false
        })");
    const struct {
        const char* name;
        const char* foot;
        // The frame at which the foot is kicked, and the one at which that pose is looked for once
        // the gap is closed. Before the gap they are the same. Behind it the pose comes 60 frames
        // earlier, as the footsteps do.
        int kick, now;  // frames
        const char* close;
    } kicks[] = {
        {"before it", "kavel.getNode rig #lleg link:3", 90, 90, "closeGap rig 7 4 true"},
        {"behind it", "kavel.getNode rig #rleg link:3", 169, 109, "closeGap rig 7 4 false"},
    };
    for (const auto& kick : kicks) {
        SCOPED_TRACE(kick.name);
        // Each round begins with a new rig, so the first kick and its closed gap have no part in
        // the second.
        run_script("rig = walkAndRun()");
        INode* const body = run_script("kavel.getNode rig #horizontal")->as_node();
        INode* const foot = run_script(kick.foot)->as_node();
        const auto fromBody = [&](int frame) {
            return foot->WorldMatrix(frame * FRAME).Translation() -
                   body->WorldMatrix(frame * FRAME).Translation();
        };
        run_script(("kick (" + std::string(kick.foot) + ") " + std::to_string(kick.kick) + "f").c_str());
        // It has to be read after the kick and before the gap is closed, as the pose that must be
        // kept.
        const Point3 kicked = fromBody(kick.kick);
        run_script(kick.close);
        EXPECT_LT(Length(fromBody(kick.now) - kicked), 3);
    }
}

// Defines script functions that work on the global rig, which a test has to set before it calls
// them. Footsteps from addRow have no keys at first. So closeGap, rest, pose and leap begin by
// making them, and several rows can be added in a row before that. Footsteps are counted from 1.
void DefineEditsOfRows() {
    // Here closeGap also takes over the height, for rows on stairs. With rest 4 60f the footsteps
    // from 4 on come 60 frames later, while 3 and 2 last 60 frames longer, so that the rig stands
    // in between. And leap takes footsteps out and draws the later ones nearer in time, but leaves
    // their places alone, so there is a wide gap to cross.
    run_script(R"(
        function addRow count gait stride rise {
            rig.footstepMode = true
            row = kavel.getMultipleFSParams gait
            row.numFootsteps = count
            row.paramStrideLength1 = stride
            row.paramStrideLength2 = stride
            row.actualStrideHeight1 = rise
            row.actualStrideHeight2 = rise
            kavel.addMultipleFootprints rig row
        }
        function closeGap first count {
            kavel.newFootprintKeys rig
            steps = (kavel.getNode rig #footprints).controller
            from = kavel.getKey steps (first + count)
            to = kavel.getKey steps first
            time = to.time - from.time
            way = [to.transform[4][1] - from.transform[4][1], 0, to.transform[4][3] - from.transform[4][3]]
            for i in range 1 count { delete (kavel.getKey steps first) }
            for i in range 1 (keyCount steps) { (kavel.getKey steps i).selected = i >= first }
            kavel.moveKeys steps time #selection
            for i in range first (keyCount steps) {
                step = kavel.getKey steps i
                m = step.transform
                step.transform = matrix3 m[1] m[2] m[3] [m[4][1] + way[1], m[4][2], m[4][3] + way[3]]
            }
            rig.footstepMode = false
        }
        function putOff first time {
            steps = (kavel.getNode rig #footprints).controller
            for i in range 1 (keyCount steps) { (kavel.getKey steps i).selected = i >= first }
            kavel.moveKeys steps time #selection
        }
        function rest first time {
            kavel.newFootprintKeys rig
            putOff first time
            steps = (kavel.getNode rig #footprints).controller
            for i in #[first - 1, first - 2] {
                step = kavel.getKey steps i
                step.duration = step.duration + time
            }
        }
        function pose time aside down {
            kavel.newFootprintKeys rig
            rig.footstepMode = false
            within animate:true time:time {
                p = rig.rootNode.position
                kavel.setTransform rig.rootNode #pos [p[1], p[2] + aside, p[3] - down] true
            }
            rig.footstepMode = true
        }
        function leap first count time {
            kavel.newFootprintKeys rig
            for i in range 1 count { delete (kavel.getKey (kavel.getNode rig #footprints).controller first) }
            putOff first (0f - time)
            rig.footstepMode = false
        })");
}

// They come one by one, and far from the others until then.
TEST_F(WalkingRig, StaysUprightWhereGapsAreClosed) {
    DefineEditsOfRows();
    const struct {
        const char* name;
        const char* edit;
        float lowest;  // of the body over the lower footsteps, in its height at the start
    } gaps[] = {
        {"between walking and running", "addRow 9 #walk 0.77 0; addRow 6 #run 1.2 0; closeGap 4 4", 0.8f},
        {"between jumps", "addRow 12 #jump 1.0 0; closeGap 6 6", 0.8f},
        {"before stairs", "addRow 6 #walk 0.75 0; addRow 4 #walk 0.5 18; closeGap 5 2", 0.85f},
        {"on stairs", "addRow 5 #walk 0.5 (0 - 18); addRow 6 #walk 0.6 0; closeGap 4 2", 0.85f},
        {"in a run beside a rest", "addRow 10 #run 1.33 0; rest 4 60f; closeGap 3 2", 0.8f},
        {"in time alone", "addRow 5 #run 1.44 0; addRow 5 #walk 0.66 0; leap 5 2 20f", 0.6f},
        {"behind a pose", "addRow 12 #walk 0.75 0; pose 50f 10 0; closeGap 5 4", 0.85f},
        {"with poses over them", "addRow 12 #walk 0.75 0; pose 50f 0 30; pose 62f 0 3; closeGap 4 2", 0.85f},
        {"in a run beside a pose", "addRow 10 #run 1.33 0; pose 74f 10 0; closeGap 5 2", 0.8f},
    };
    for (const auto& gap : gaps) {
        SCOPED_TRACE(gap.name);
        // Each edit gets a rig of its own. The rig of the fixture isn't the one that is tested
        // here, so the record is fetched through a node of the new one.
        run_script("rig = (kavel.createNew 180 0 [0, 0, 0]).controller");
        run_script(gap.edit);
        INode* const body = run_script("kavel.getNode rig #horizontal")->as_node();
        SkeletonRecord& record = *GetNodeMaster(body)->records.record;
        const auto bodyAt = [&](int t) { return body->WorldMatrix(t).Translation(); };
        for (int t = 0; t <= record.footsteps.GetEndTime(); t += FRAME) {
            // The ground is the lower footstep at that time, not zero, since on stairs the body
            // may well go down with the footsteps.
            const float ground = GetLowerFootstepHeightAt(record.footsteps, t, GetLegLength(record));
            // With 0.8 a body that starts at a height of 100 has to stay more than 80 above the
            // ground. The crossing in time alone is allowed to go down to 0.6.
            EXPECT_GT(bodyAt(t).z - ground, gap.lowest * bodyAt(0).z) << "frame " << t / FRAME;
            // The walk starts near zero and goes toward greater x, so a body farther back than
            // this was thrown backwards.
            EXPECT_GT(bodyAt(t).x, -10) << "frame " << t / FRAME;
            // As above, the change of speed between two frames, which is large where the body
            // jerks.
            EXPECT_LT(Length(bodyAt(t + FRAME) + bodyAt(t - FRAME) - bodyAt(t) * 2), 10)
                << "frame " << t / FRAME;
        }
    }
}

// There is no time to go through all of them. Behind the gap nothing brings a ponytail back.
TEST_F(WalkingRig, GoesOnFromTheLastOfItsPosesOverAGapThatIsClosed) {
    DefineEditsOfRows();
    // The hand is raised twice, at frames 50 and 64, each time from where it is by then. The hair
    // is set to two rotations that lie about 74 degrees apart. Closing the gap at footstep 4
    // squeezes the time in which such poses would be passed.
    run_script(R"(
        rig = (kavel.createNew 180 0 [0, 0, 0] ponytail1Links:2).controller
        addRow 12 #walk 0.75 0
        kavel.newFootprintKeys rig
        rig.footstepMode = false
        hand = kavel.getNode rig #rarm link:4
        hair = kavel.getNode rig #pony1 link:1
        function raise time turn {
            within animate:true time:time {
                p = hand.position
                kavel.setTransform hand #pos [p[1] + 10, p[2], p[3] + 40] true
                kavel.setTransform hair #rotation turn true
            }
        }
        raise 50f (quat 0 0 0 1)
        raise 64f (quat 0 0.6 0 0.8)
        rig.footstepMode = true
    )");
    INode* const hand = run_script("hand")->as_node();
    KavMaster& walker = *GetNodeMaster(hand);
    const auto placeAt = [](INode* node, int t) { return node->WorldMatrix(t).Translation(); };
    // The end is read at each call, because closing the gap makes the motion shorter. The hair is
    // measured from the head, so that the shorter way of the rig doesn't count.
    const auto hairAtEnd = [&] {
        const int end = walker.records.record->footsteps.GetEndTime();
        return placeAt(walker.GetNode(part::Pony1, 1), end) - placeAt(walker.GetNode(part::Head, 0), end);
    };
    const Point3 posed = hairAtEnd();
    run_script("closeGap 4 2");
    EXPECT_LT(Length(hairAtEnd() - posed), 1);
    // It starts at frame 1, as each check looks one frame back and one ahead.
    for (int t = FRAME; t < 100 * FRAME; t += FRAME)
        EXPECT_LT(Length(placeAt(hand, t + FRAME) + placeAt(hand, t - FRAME) - placeAt(hand, t) * 2), 10)
            << "frame " << t / FRAME;
}

// Also from the file of a figure that has other parts.
TEST_F(WalkingRig, SwaysATailFromAFileAsEvenlyOverAGapThatIsClosed) {
    DefineEditsOfRows();
    // This figure has a tail but no arms. Its motion is saved and then loaded into one that has
    // both, so the parts in the file and those of the rig don't match.
    run_script(R"(
        rig = (kavel.createNew 180 0 [0, 0, 0] tailLinks:5 arms:false).controller
        addRow 12 #walk 0.75 0
        kavel.newFootprintKeys rig
        rig.footstepMode = false
    )");
    // The quotation marks belong to the string, since the path is pasted into the script as a
    // literal.
    const std::string file = "\"" + testing::TempDir() + "tail.kav\"";
    run_script(("kavel.saveKavFile rig " + file).c_str());
    // The name rig goes over to the new figure here, so that the load and closeGap work on that
    // one.
    run_script("rig = (kavel.createNew 180 0 [0, 0, 0] tailLinks:5).controller");
    run_script(("kavel.loadKavFile rig " + file).c_str());
    run_script("rig.footstepMode = true; closeGap 4 2");
    INode* const tip = run_script("kavel.getNode rig #tail link:5")->as_node();
    const auto placeAt = [&](int t) { return tip->WorldMatrix(t).Translation(); };
    for (int t = FRAME; t < 100 * FRAME; t += FRAME)
        EXPECT_LT(Length(placeAt(t + FRAME) + placeAt(t - FRAME) - placeAt(t) * 2), 5)
            << "frame " << t / FRAME;
}

TEST_F(WalkingRig, GetsMotionForNewFootstepsAfterOthersMovedIntoAGap) {
    Select(3, 4);
    DeleteFootsteps(rig, SelectedFootsteps);
    // Taken after the deletion and before the new row is added, so that the selection below takes
    // in the old footsteps and leaves out the new ones.
    const int last = Track().count - 1;
    rig.AddMultipleFootprints(*GetMultFprintParams(Walking));
    Select(3, last);
    run_script(
        "kavel.moveKeys (kavel.getNode (findNode \"Kavel01\").controller #footprints).controller -30f "
        "#selection");
    // The keys are made only now, when the footsteps before the new ones have already moved by 30
    // frames.
    rig.NewFootprintKeys();
    const Point3 body = rig.GetNode(part::Horizontal, 0)->WorldMatrix(Track().GetEndTime()).Translation();
    const Point3 footstep = ToHostPoint(Track().positions[Track().count - 1]);
    // Only the distance over the ground counts, so the height is left out.
    EXPECT_LT(std::hypot(body.x - footstep.x, body.y - footstep.y), 30);
}

// The feet would go on as far as they did on the way to those that are gone.
TEST_F(WalkingRig, WalksOnWhereLaterFootstepsTakeThePlaceOfOthers) {
    const int count = Track().count;
    // The script below inserts its row at frame 49, a fixed time that fits the gap only if its
    // first footstep began at frame 45.
    ASSERT_EQ(Track().EntryOf(3).start, 45 * FRAME);
    Select(3, 5);
    DeleteFootsteps(rig, SelectedFootsteps);
    // Key 3 of the script is the last footstep before the gap. The new row starts with the other
    // side, 1 for left and 0 for right. Inserting in time is on for this row alone and is switched
    // off before the keys are made.
    run_script(
        "com = (findNode \"Kavel01\").controller; com.footstepMode = true\n"
        "last = kavel.getKey (kavel.getNode com #footprints).controller 3\n"
        "kavel.fsAddSide = if last.side == #right { 1 } else { 0 }\n"
        "row = kavel.getMultipleFSParams #walk; row.numFootsteps = 3; row.multiInsertInTime = true\n"
        "within time:49f { kavel.addMultipleFootprints com row }; row.multiInsertInTime = false\n"
        "kavel.newFootprintKeys com; com.footstepMode = false");
    // Three were deleted and three put in, so a different count would mean that the row was not
    // inserted as planned.
    ASSERT_EQ(Track().count, count);
    ExpectToWalkStraightOn();
}

}  // namespace
}  // namespace kavel
