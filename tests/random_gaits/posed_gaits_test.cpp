// Poses, falls and other edits in gaits that once went wrong there.
#include <array>
#include <cmath>
#include <utility>

#include "kavel/engine/gait/key_posers.h"
#include "kavel/engine/keys/footstep_timing.h"
#include "kavel/engine/math/vectors.h"
#include "kavel/engine/posture/forward_kinematics.h"
#include "kavel/engine/posture/posture_evaluation.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "tests/fixtures/random_rows.h"
#include "tests/random_edits/commands.h"
#include "tests/random_gaits/edits.h"
#include "tests/random_gaits/played_gaits.h"

namespace {

// Where the next landing comes nearer for a while.
TEST_F(ChosenGaits, KeepAHandWhereItWasPosed) {
    Play({"ada = (kavel.createNew 180 0 [0, 0, 0]).controller", "addRow ada #walk 4 0.75 0.75 0",
          "addRow ada #jump 4 1.2 1.2 0", "addRow ada #walk 2 0.75 0.75 0", "addRow ada #run 4 1.4 1.4 0",
          "makeMotion ada"},
         "");
    DoLine(
        "function move node way { p = kavel.getTransform node #pos; "
        "kavel.setTransform node #pos [p[1] + way[1], p[2] + way[2], p[3] + way[3]] true }");
    DoLine("within animate:true time:113f { move (kavel.getNode ada #larm link:4) [15, 20, 60] }");
    DoLine("within animate:true time:114f { move ada.rootNode [0, 0, -12] }");
    const auto getHand = [] {
        EvaluatePosture(*Record(), 113 * 160, 1);
        RunForwardKinematics(*Record(), true);
        return Record()->arms[1].hand.worldMatrix.origin - Record()->comMatrix.origin;
    };
    const Vec posed = getHand();
    for (const char* longer : {"step ada 7 end 8", "step ada 7 end -8"}) DoLine(longer);
    EXPECT_LT(Distance(getHand(), posed), 3);
}

// All keys of some strides are moved in time, track by track, and back.
TEST_F(ChosenGaits, RunOnWhereKeysOfBodyAndLegsWereMoved) {
    Play({"ada = (kavel.createNew 180 0 [0, 0, 0]).controller", "addRow ada #run 12 1.4 1.4 0",
          "makeMotion ada"},
         "");
    const auto getHeights = [] {
        std::vector<float> heights;
        for (int frame = 60; frame < 115; ++frame) {
            EvaluatePosture(*Record(), frame * 160, 1);
            heights.push_back(Record()->comMatrix.origin.y);
        }
        return heights;
    };
    const std::vector<float> before = getHeights();
    DoLine(
        "tracks = #[kavel.getVerticalControl ada, kavel.getHorizontalControl ada, kavel.getTurnControl ada, "
        "(kavel.getNode ada #lleg).controller, (kavel.getNode ada #rleg).controller]; "
        "for t in tracks { kavel.deselectKeys t; kavel.selectKeys t 70f 100f }");
    for (const char* way : {"5f", "-5f"})
        DoLine(std::string("for t in tracks { kavel.moveKeys t ") + way + " #selection }");
    const std::vector<float> after = getHeights();
    for (std::size_t i = 0; i < before.size(); ++i) EXPECT_NEAR(after[i], before[i], 1) << i;
}

// A foot that an animator lifts or puts aside on its way stays there.
TEST_F(ChosenGaits, KickAsPosedWhereOtherFootstepsMove) {
    struct Kick {
        const char *place, *edit;
        int frame;  // after the edit
    };
    constexpr int kKicked = 99;
    const Kick kicks[] = {
        {"[p[1] + 25, p[2], p[3] + 30]", "step ada 7 move 20 0 0", kKicked},
        {"[p[1], p[2] - 30, p[3] + 25]", "step ada 7 move 40 0 0", kKicked},
        {"[p[1] + 25, p[2], p[3] + 40]", "closeGap ada 3 2", kKicked - 30},
    };
    const auto footAt = [](int frame) {
        EvaluatePosture(*Record(), frame * GetTicksPerFrame(), 1);
        RunForwardKinematics(*Record(), true);
        return Vec(Record()->legs[0].hand.worldMatrix.origin);
    };
    for (const auto& [place, edit, frame] : kicks) {
        SCOPED_TRACE(edit);
        Play({"ada = (kavel.createNew 180 0 [0, 0, 0]).controller", "addRow ada #walk 12 0.7 0.7 0",
              "makeMotion ada",
              "within animate:true time:99f { foot = kavel.getNode ada #rleg link:3; p = foot.position; "
              "kavel.setTransform foot #pos " +
                  std::string(place) + " true }"},
             "");
        const Vec before = footAt(kKicked);
        DoLine(edit);
        const Vec after = footAt(frame);
        const double near = 0.1 * Record()->legs[0].totalLength;
        EXPECT_NEAR(after.y, before.y, near);
        EXPECT_NEAR(after.z, before.z, near);
    }
}

// A former motion file doesn't tell whose a foot's way from its last footstep is. The body stands still
// meanwhile.
TEST_F(ChosenGaits, KickInLoadedMotionsSoonAfterTheLastFootstep) {
    for (const char* const gait : {"#walk 6 0.75 0.75 0", "#run 6 1.2 1.2 0"}) {
        SCOPED_TRACE(gait);
        Play({"ada = (kavel.createNew 180 0 [0, 0, 0]).controller", std::string("addRow ada ") + gait,
              "step ada 6 end 30", "makeMotion ada"},
             "");
        const int side = Record()->footsteps.sides[4];
        const int kicked = Record()->footsteps.EntryOf(4).End() + 10 * GetTicksPerFrame();
        DoLine("within animate:true time:" + std::to_string(kicked) + "t { foot = kavel.getNode ada " +
               (side ? "#lleg" : "#rleg") + " link:3; p = foot.position; " +
               "kavel.setTransform foot #pos [p[1] + 35, p[2], p[3] + 35] true }");
        const auto getFoot = [=] {  // beside the body, which walks on now
            EvaluatePosture(*Record(), kicked, 1);
            RunForwardKinematics(*Record(), true);
            return Record()->legs[side].hand.worldMatrix.origin - Record()->comMatrix.origin;
        };
        const Vec before = getFoot();
        ForgetPosers(*Record());
        for (const char* const line : {"reload ada", "addRow ada #walk 4 0.75 0.75 0", "makeMotion ada"})
            DoLine(line);
        EXPECT_LT(Distance(getFoot(), before), 0.1 * Record()->legs[0].totalLength);
    }
}

// A key of the gait lies a frame or two beside the pose. Hips leapt back from it by up to a quarter of a leg.
TEST_F(ChosenGaits, GoAsideAndBackEvenlyWhereFootstepsComeBeforeThat) {
    constexpr double kTurned = 5.5;  // from one frame to the next: 3 as posed
    for (const char* pose : {"68f [0, 12, 0]", "83f [0, 12, 0]", "85f [12, 0, 0]"})
        for (const std::string edit : {"insertSteps ada 4 2", "moveStepsFrom ada 6 5f [0, 0, 0]"}) {
            SCOPED_TRACE(pose + (", " + edit));
            Play({"ada = (kavel.createNew 180 0 [0, 0, 0]).controller", "addRow ada #walk 12 0.75 0.75 0",
                  "makeMotion ada",
                  "function pose frame way { within animate:true time:frame { p = kavel.getTransform "
                  "ada.rootNode #pos; kavel.setTransform ada.rootNode #pos [p[1] + way[1], p[2] + way[2], "
                  "p[3]] true } }",
                  std::string("pose ") + pose, edit, "makeMotion ada"},
                 "");
            std::vector<Vec> places;
            for (int frame = 55; frame < 130; ++frame) {
                EvaluatePosture(*Record(), frame * GetTicksPerFrame(), 1);
                places.push_back(Record()->comMatrix.origin);
            }
            for (std::size_t i = 2; i < places.size(); ++i)
                EXPECT_LT(Length(places[i] - places[i - 1] * 2 + places[i - 2]), kTurned) << 54 + i;
        }
}

// The gait has a key at 69, where the body would be on its way again.
TEST_F(ChosenGaits, StayAsideFromOnePoseToTheNext) {
    for (const auto& [first, second] : {std::pair{67, 71}, {66, 70}, {68, 73}}) {
        SCOPED_TRACE(first);
        Lines lines = {"ada = (kavel.createNew 180 0 [0, 0, 0]).controller", "addRow ada #walk 8 0.75 0.75 0",
                       "makeMotion ada"};
        for (const int frame : {first, second})
            lines.push_back("within animate:true time:" + std::to_string(frame) +
                            "f { p = kavel.getTransform ada.rootNode #pos; "
                            "kavel.setTransform ada.rootNode #pos [p[1], 10, p[3]] true }");
        Play(lines, "");
        for (int frame = first; frame <= second; ++frame) {
            EvaluatePosture(*Record(), frame * GetTicksPerFrame(), 1);
            EXPECT_NEAR(std::abs(Record()->comMatrix.origin.z), 10, 2) << frame;
        }
    }
}

// Also where the keys that hold it were those of its swing.
TEST_F(ChosenGaits, HoldOnWithAHandWhenFootstepsComeBeforeThat) {
    Play({"ada = (kavel.createNew 180 0 [0, 0, 0]).controller", "addRow ada #walk 8 0.75 0.75 0",
          "makeMotion ada", "within time:90f { kavel.setPlantedKey (kavel.getNode ada #rarm link:3) }",
          "within time:105f { kavel.setPlantedKey (kavel.getNode ada #rarm link:3) }", "insertSteps ada 3 2",
          "makeMotion ada"},
         "");
    const LimbKeyList& arm = Record()->arms[0].keys;
    std::vector<int> held;
    for (std::size_t k = 0; k < arm.records.size(); ++k)
        if (arm.records[k].ikBlend > 0) held.push_back(arm.track->keys[k].time / GetTicksPerFrame());
    EXPECT_EQ(held, (std::vector{120, 135}));
}

// The flight that a runner raises his hand in ends sooner, or is gone, as the footstep before it lasts
// longer.
TEST_F(ChosenGaits, RaiseAHandInTimeWhereAFootstepLastsLonger) {
    constexpr double kFastest = 20;  // in a frame: 10 as posed
    for (const char* longer : {"4", "7", "14"}) {
        SCOPED_TRACE(longer);
        Play({"ada = (kavel.createNew 180 0 [0, 0, 0]).controller", "addRow ada #run 14 1.1 1.1 0",
              "makeMotion ada", "hand = kavel.getNode ada #rarm link:4",
              "kavel.selectKeys hand.controller 70f 130f; kavel.deleteKeys hand.controller #selection",
              "for t in #[70f, 130f] { within animate:true time:t { kavel.setKey hand true true true } }",
              "for t in #[80f, 87f] { within animate:true time:t { p = hand.position; "
              "kavel.setTransform hand #pos [p[1] + 10, p[2], p[3] + 70] true } }",
              std::string("step ada 6 end ") + longer},
             "");
        const auto getHeight = [](int frame) {
            EvaluatePosture(*Record(), frame * GetTicksPerFrame(), 1);
            RunForwardKinematics(*Record(), true);
            return Record()->arms[0].hand.worldMatrix.origin.y - Record()->comMatrix.origin.y;
        };
        EXPECT_GT(getHeight(82), 60);
        for (int frame = 60; frame < 85; ++frame)
            EXPECT_LT(getHeight(frame + 1) - getHeight(frame), kFastest) << "at frame " << frame;
    }
}

// With a key in each frame the way to a pose is as much the animator's as the pose itself.
TEST_F(ChosenGaits, RaiseAHandAsRecordedWhateverTheFootstepsDo) {
    const auto getFastest = [] {
        double fastest = 0;
        Vec former;
        for (int frame = 0; frame * GetTicksPerFrame() <= Record()->footsteps.GetEndTime(); ++frame) {
            EvaluatePosture(*Record(), frame * GetTicksPerFrame(), 1);
            RunForwardKinematics(*Record(), true);
            const Vec hand = Record()->arms[0].hand.worldMatrix.origin - Record()->comMatrix.origin;
            if (frame > 0) fastest = std::max(fastest, Distance(hand, former));
            former = hand;
        }
        return fastest;
    };
    for (const char* edit : {"closeGap ada 4 2", "insertSteps ada 3 2; makeMotion ada",
                             "for i in range 4 10 { step = kavel.getKey (stepsOf ada) i; m = step.transform; "
                             "step.transform = matrix3 m[1] m[2] m[3] [m[4][1], m[4][2], (i - 3) * 15] }"}) {
        SCOPED_TRACE(edit);
        Play({"ada = (kavel.createNew 180 0 [0, 0, 0]).controller", "addRow ada #walk 10 0.75 0.75 0",
              "makeMotion ada", "hand = kavel.getNode ada #rarm link:4",
              "kavel.selectKeys hand.controller 71f 87f; kavel.deleteKeys hand.controller #selection",
              "within animate:true time:79f { p = kavel.getTransform hand #pos; "
              "kavel.setTransform hand #pos [p[1] + 12, p[2] - 20, p[3] + 60] true }",
              "kavel.convertToFreeForm ada keyPerFrame:true", "kavel.convertToFootSteps ada"},
             "");
        const double recorded = getFastest();
        DoLine(edit);
        EXPECT_LT(getFastest(), recorded + 1);
    }
}

// Recorded arms swing on evenly into strides that are put in, also with few keys: hands jerked at both ends
// of these.
TEST_F(ChosenGaits, SwingRecordedArmsOnWhereStridesArePutIn) {
    constexpr double kJerks = 0.03;  // leg lengths that a hand's way changes by within a frame
    Begin();
    for (const char* line :
         {"ada = (kavel.createNew 180 0 [0, 0, 0]).controller",
          "tolerance = mocap.fsExtractionTol; mocap.fsExtractionTol = 0.3; mocap.fsExtractionMode = 1",
          "kavel.loadMocapFile ada \"person.bvh\"",
          "mocap.fsExtractionMode = 0; mocap.fsExtractionTol = tolerance", "insertSteps ada 2 2",
          "makeMotion ada"})
        DoLine(line);
    const auto handAt = [](int side, int frame) {
        EvaluatePosture(*Record(), frame * GetTicksPerFrame(), 1);
        RunForwardKinematics(*Record(), true);
        return Record()->arms[side].hand.worldMatrix.origin - Record()->comMatrix.origin;
    };
    const int end = Record()->footsteps.GetEndTime() / GetTicksPerFrame();
    for (int side = 0; side < 2; ++side)
        for (int frame = 1; frame + 1 < end; ++frame)
            EXPECT_LT(Length(handAt(side, frame - 1) + handAt(side, frame + 1) - handAt(side, frame) * 2),
                      kJerks * Record()->legs[0].totalLength)
                << "side " << side << " at frame " << frame;
}

// Bodies whose keys others made than the gait go evenly also where these come nearer to each other.
TEST_F(ChosenGaits, GoUpAndDownEvenlyWhereRecordingsGetShorter) {
    constexpr double kMostEven = 0.06;  // leg lengths that its way changes by within a frame
    const Lines motions[] = {
        // The body is higher in a run's flight than in the walk that is behind the cut.
        {"addRow ada #run 5 1.13 1.13 0", "addRow ada #walk 5 0.76 0.76 0", "makeMotion ada",
         "kavel.convertToFreeForm ada keyPerFrame:true", "kavel.convertToFootSteps ada", "closeGap ada 4 2"},
        // Frames of the way down into a crouch come to lie less than a frame apart.
        {"addRow ada #walk 10 0.62 0.62 0", "makeMotion ada",
         "for t in #[43f, 82f] { within animate:true time:t { kavel.setKey (kavel.getNode ada #vertical) "
         "true "
         "true true } }",
         "v = kavel.getVerticalControl ada; kavel.selectKeys v 44f 81f; kavel.deleteKeys v #selection",
         "within animate:true time:55f { p = ada.rootNode.position; "
         "kavel.setTransform ada.rootNode #pos [p[1], p[2], p[3] - 22] true }",
         "kavel.convertToFreeForm ada keyPerFrame:true", "kavel.convertToFootSteps ada",
         "s = kavel.getKey (stepsOf ada) 5; s.time = s.time - 4f"},
        // A high jump comes before the cut, and a hop behind it.
        {"addRow ada #jump 8 1.3 1.3 0", "makeMotion ada",
         "s = kavel.getKey (stepsOf ada) 6; s.time = s.time + 5f",
         "kavel.convertToFreeForm ada keyPerFrame:false", "kavel.convertToFootSteps ada", "closeGap ada 3 4"},
        // A foot pushes off together with the other one, where it did so earlier.
        {"addRow ada #jump 8 1.3 1.3 0", "makeMotion ada",
         "s = kavel.getKey (stepsOf ada) 4; s.duration = s.duration - 2f",
         "kavel.convertToFreeForm ada keyPerFrame:true", "kavel.convertToFootSteps ada",
         "s = kavel.getKey (stepsOf ada) 4; s.duration = s.duration + 2f"},
    };
    const auto getHeight = [](int frame) {
        EvaluatePosture(*Record(), frame * GetTicksPerFrame(), 1);
        return double(Record()->comMatrix.origin.y);
    };
    for (const Lines& motion : motions) {
        SCOPED_TRACE(motion.front());
        Play({"ada = (kavel.createNew 180 0 [0, 0, 0]).controller"}, "");
        for (const auto& line : motion) DoLine(line);
        for (int frame = 10; frame < 60; ++frame)
            EXPECT_LT(std::abs(getHeight(frame - 1) + getHeight(frame + 1) - 2 * getHeight(frame)),
                      kMostEven * Record()->legs[0].totalLength)
                << "at frame " << frame;
    }
}

// A body that was recorded behind its feet comes over them on the last footstep, which now lasts longer.
TEST_F(ChosenGaits, ComeToRestLittleByLittle) {
    constexpr double kMostEven = 5;
    Play({"ada = (kavel.createNew 180 0 [0, 0, 0]).controller", "addRow ada #walk 8 0.75 0.75 0",
          "makeMotion ada"},
         "");
    for (int frame = 10; frame < 150; frame += 10)
        DoLine("within animate:true time:" + std::to_string(frame) +
               "f { p = ada.rootNode.position; "
               "kavel.setTransform ada.rootNode #pos [p[1] - 10, p[2], p[3]] true }");
    DoLine("kavel.convertToFreeForm ada keyPerFrame:true");
    DoLine("kavel.convertToFootSteps ada");
    DoLine("s = kavel.getKey (stepsOf ada) (keyCount (stepsOf ada)); s.duration = s.duration + 3f");
    const auto getPlace = [](int frame) {
        EvaluatePosture(*Record(), frame * GetTicksPerFrame(), 1);
        return double(Record()->comMatrix.origin.x);
    };
    for (int frame = 80; (frame + 1) * GetTicksPerFrame() < Record()->footsteps.GetEndTime(); ++frame)
        EXPECT_LT(std::abs(getPlace(frame - 1) + getPlace(frame + 1) - 2 * getPlace(frame)), kMostEven)
            << "at frame " << frame;
}

TEST_F(ChosenGaits, SwingOnIntoAnotherGait) {
    constexpr double kFastest = 0.2;  // leg lengths in a frame
    struct Joint {
        Lines lines;
        int first, last;
    };
    const Joint joints[] = {
        // Where half a jump is gone, the arms swing otherwise a moment behind their pose.
        {{"addRow ada #walk 4 0.7 0.7 0", "addRow ada #jump 4 1.2 1.2 0", "addRow ada #walk 4 0.7 0.7 0",
          "makeMotion ada",
          "for p in #[#larm, #rarm] { within animate:true time:82f { kavel.setKey (kavel.getNode ada p) true "
          "true true } }",
          "closeGap ada 4 2"},
         45,
         65},
        // A recorded foot that gets little time for its swing is no reason to swing anew with all else.
        {{"addRow ada #run 5 1.39 1.39 0", "addRow ada #walk 5 0.8 0.8 0", "makeMotion ada",
          "kavel.convertToFreeForm ada keyPerFrame:true", "kavel.convertToFootSteps ada",
          "s = kavel.getKey (stepsOf ada) 5; s.time = s.time + 3f",
          "choose ada 6 10; kavel.moveKeys (stepsOf ada) -6f #selection"},
         26,
         46},
    };
    for (const auto& [lines, first, last] : joints) {
        SCOPED_TRACE(lines.front());
        Play({"ada = (kavel.createNew 180 0 [0, 0, 0] legLinks:4).controller"}, "");
        for (const auto& line : lines) DoLine(line);
        std::array<Vec, 2> former;
        for (int frame = first; frame <= last; ++frame) {
            EvaluatePosture(*Record(), frame * GetTicksPerFrame(), 1);
            RunForwardKinematics(*Record(), true);
            for (int side = 0; side < 2; ++side) {
                const Vec hand = Record()->arms[side].hand.worldMatrix.origin - Record()->comMatrix.origin;
                const double way = frame > first ? Distance(hand, former[side]) : 0;
                EXPECT_LT(way, kFastest * Record()->legs[0].totalLength) << "at frame " << frame;
                former[side] = hand;
            }
        }
    }
}

// Arms that are keyed as the feet leave for a jump swing back until they land, also when that is sooner.
TEST_F(ChosenGaits, SwingBackInAJumpThatGetsShorter) {
    Play({"ada = (kavel.createNew 180 0 [0, 0, 0]).controller", "addRow ada #walk 3 0.75 0.75 0",
          "addRow ada #jump 4 1.1 1.1 0", "addRow ada #walk 3 0.75 0.75 0", "makeMotion ada",
          "for p in #[#larm, #rarm] { within animate:true time:69f { kavel.setKey (kavel.getNode ada p) true "
          "true true } }"},
         "");
    const auto getHandsAtLanding = [] {
        EvaluatePosture(*Record(), Record()->footsteps.EntryOf(5).start, 1);
        RunForwardKinematics(*Record(), true);
        std::array<float, 2> ahead;
        for (int side = 0; side < 2; ++side)
            ahead[side] = Record()->arms[side].hand.worldMatrix.origin.x - Record()->comMatrix.origin.x;
        return ahead;
    };
    const std::array<float, 2> before = getHandsAtLanding();
    DoLine("moveStepsFrom ada 6 -4f [0, 0, 0]; ada.footstepMode = false");
    const std::array<float, 2> after = getHandsAtLanding();
    for (int side = 0; side < 2; ++side) EXPECT_NEAR(after[side], before[side], 5);
}

// A motion file doesn't tell who posed its keys. However little they lie beside the gait, poses stay in it.
TEST_F(ChosenGaits, KeepSmallPosesOfLoadedMotions) {
    const char* const poses[] = {
        "n = kavel.getNode ada #rleg link:3; p = n.position; kavel.setTransform n #pos [p[1], p[2], p[3] + "
        "2.5] true",
        "n = kavel.getNode ada #rtoes link:1; q = kavel.getTransform n #rotation; c = 0.9659; s = 0.2588\n"
        "kavel.setTransform n #rotation (quat (c * q[1] + s * q[3]) (c * q[2] - s * q[4]) (c * q[3] - s * "
        "q[1]) "
        "(c * q[4] + s * q[2])) true",
        "n = kavel.getNode ada #vertical; p = kavel.getTransform n #pos\n"
        "kavel.setTransform n #pos [p[1], p[2] + 3, p[3]] true",
    };
    const std::pair<const char*, int> edits[] = {{"closeGap ada 3 2", 69}, {"insertSteps ada 3 2", 129}};
    // Of the foot beside the body, its toes and the body.
    const auto placesAfter = [](const std::string& pose, const std::string& edit, int frame) {
        Play({"ada = (kavel.createNew 180 0 [0, 0, 0] toes:1 toeLinks:1).controller",
              "addRow ada #walk 12 0.7 0.7 0", "makeMotion ada",
              "within animate:true time:99f { " + pose + " }"},
             "");
        ForgetPosers(*Record());  // as in former files
        for (const std::string& line : {std::string("reload ada"), edit}) DoLine(line);
        EvaluatePosture(*Record(), frame * GetTicksPerFrame(), 1);
        RunForwardKinematics(*Record(), true);
        const HandFootRecord& foot = Record()->legs[0].hand;
        const Vec body = Record()->comMatrix.origin;
        return std::array{foot.worldMatrix.origin - body, Vec(foot.digits[0].linkEnd.x) * 10, body};
    };
    for (const auto& [edit, frame] : edits) {
        const std::array plain = placesAfter("1", edit, frame);
        for (const std::string pose : poses) {
            SCOPED_TRACE(pose + "; " + edit);
            const std::array posed = placesAfter(pose, edit, frame);
            double farthest = 0;
            for (std::size_t i = 0; i < plain.size(); ++i)
                farthest = std::max<double>(farthest, Distance(posed[i], plain[i]));
            EXPECT_GT(farthest, 2);
        }
    }
}

// Motion files tell who posed each key, also where a pose lies near the gait's own, or in a last flight.
TEST_F(ChosenGaits, KeepPosesOfLoadedMotionsOnFiguresOfAnySize) {
    const Lines rows[] = {
        {"addRow ada #walk 8 1.06 1.06 0", "crouch 37f 2", "bendPath ada 2 3 -5"},
        {"addRow ada #walk 6 1.08 1.08 0", "crouch 38f 2", "scalePath ada 2 3 92"},
        {"addRow ada #jump 6 1.1 1.1 0", "kick #rleg 36f", "step ada 4 end -4"},
        {"addRow ada #run 5 1.48 1.48 0", "kick #rleg 39f", "bendPath ada 2 3 -12"},
    };
    const auto create = [](int height) {
        Begin();
        DoLine("ada = (kavel.createNew " + std::to_string(height) + " 0 [0, 0, 0]).controller");
    };
    const auto getPlaces = [] {  // of the body and its feet, in leg lengths
        std::vector<Vec> places;
        SkeletonRecord& rig = *Record();
        for (int time = 0; time < rig.footsteps.GetEndTime(); time += GetTicksPerFrame()) {
            EvaluatePosture(rig, time, 1);
            RunForwardKinematics(rig, true);
            const float scale = 1 / rig.legs[0].totalLength;
            places.push_back(Vec{0, rig.comMatrix.origin.y, 0} * scale);
            for (const LimbRecord& leg : rig.legs)
                places.push_back((leg.hand.worldMatrix.origin - rig.comMatrix.origin) * scale);
        }
        return places;
    };
    for (const Lines& row : rows) {
        create(180);
        DoLine(
            "function lift node way { p = node.position; kavel.setTransform node #pos [p[1], p[2], p[3] + "
            "way] "
            "true }");
        DoLine(
            "function crouch frame way { within animate:true time:frame { lift ada.rootNode (0 - way) } }");
        DoLine(
            "function kick leg frame { within animate:true time:frame { lift (kavel.getNode ada leg link:3) "
            "25 } }");
        for (const std::string& line : {row[0], std::string("makeMotion ada"), row[1],
                                        std::string("kavel.saveKavFile ada \"posed.kav\""), row[2]})
            DoLine(line);
        const std::vector<Vec> wanted = getPlaces();
        for (const int height : {180, 120, 240}) {
            SCOPED_TRACE(row[0] + " at height " + std::to_string(height));
            create(height);
            for (const std::string& line : {std::string("kavel.loadKavFile ada \"posed.kav\""), row[2]})
                DoLine(line);
            const std::vector<Vec> found = getPlaces();
            ASSERT_EQ(found.size(), wanted.size());
            double farthest = 0;
            for (std::size_t i = 0; i < found.size(); ++i)
                farthest = std::max(farthest, Distance(found[i], wanted[i]));
            EXPECT_LT(farthest, 0.03);
        }
    }
}

// Where a figure falls, keys may hold its feet on the ground. Copied along with footsteps they hold them
// there.
TEST_F(ChosenGaits, HoldFeetWhereTheirCopyFalls) {
    Play({"ada = (kavel.createNew 180 0 [0, 0, 0]).controller", "addRow ada #run 4 1.51 1.51 0",
          "addRow ada #jump 6 2.13 2.13 0", "makeMotion ada", "fall ada 40f 81",
          "delete (kavel.getKey (stepsOf ada) 4)"},
         "");
    const FootprintTrack& track = Record()->footsteps;
    const auto footFromBody = [](int time) {
        EvaluatePosture(*Record(), time, 1);
        RunForwardKinematics(*Record(), true);
        return Record()->legs[0].hand.worldMatrix.origin - Record()->comMatrix.origin;
    };
    const int held = 33 * GetTicksPerFrame(), copied = track.EntryOf(2).start,
              target = track.EntryOf(7).start;
    const Vec before = footFromBody(held);
    DoLine("paste ada 3 4 8");
    EXPECT_LT(Distance(footFromBody(held + target - copied), before), 0.1 * Record()->legs[0].totalLength);
}

// The feet of a jump seldom land in one frame, and a step before a fall may end a frame earlier.
TEST_F(ChosenGaits, GoTheSameWayWhereAFootIsAMomentLate) {
    const std::pair<Lines, const char*> edits[] = {
        {{"ada = (kavel.createNew 180 0 [0, 0, 0]).controller", "addRow ada #jump 6 1.16 1.16 0",
          "makeMotion ada"},
         "step ada 3 time 1"},
        {{"ada = (kavel.createNew 250 0 [0, 0, 0]).controller", "addRow ada #walk 5 0.76 0.76 11.2",
          "makeMotion ada", "fall ada 34f 16.9"},
         "step ada 3 time -1"},
        {{"ada = (kavel.createNew 180 0 [0, 0, 0]).controller", "addRow ada #jump 6 1.16 1.16 0",
          "for i in #[2, 4, 6] { k = kavel.getKey (stepsOf ada) i; p = k.transform[4]\n"
          "k.transform = matrix3 [1, 0, 0] [0, 1, 0] [0, 0, 1] [p[1], p[2] - 25, 0] }",
          "makeMotion ada"},
         "step ada 3 time 1"},
    };
    for (const auto& [lines, edit] : edits) {
        SCOPED_TRACE(lines[1]);
        Play(lines, "");
        const auto bodyAt = [](int frame) {
            EvaluatePosture(*Record(), frame * GetTicksPerFrame(), 1);
            return Vec(Record()->comMatrix.origin);
        };
        const Vec before = bodyAt(30);
        DoLine(edit);
        EXPECT_LT(Distance(bodyAt(30), before), 0.15 * Record()->legs[0].totalLength);
    }
}

// Where footsteps beside a fall go and the gap closes, a foot that swings into the poses of the fall, or out
// of them, has other keys and times around it.
TEST_F(ChosenGaits, SwingNoFasterIntoFallsThatComeNearer) {
    constexpr double kFastest = 0.3;  // leg lengths in a thirtieth of a second
    const Lines rows[] = {
        {"ada = (kavel.createNew 180 0 [0, 0, 0]).controller", "addRow ada #walk 14 0.75 0.75 0",
         "makeMotion ada", "fall ada 120f 16", "closeGap ada 4 4"},
        {"ada = (kavel.createNew 180 90 [0, 0, 0]).controller", "addRow ada #walk 11 0.75 0.75 0",
         "makeMotion ada", "fall ada 109f 25", "closeGap ada 4 4"},
        {"ada = (kavel.createNew 1.8 0 [0, 0, 0]).controller", "addRow ada #run 9 1.2 1.2 0",
         "makeMotion ada", "fall ada 67f 0.23", "closeGap ada 4 2"},
        {"ada = (kavel.createNew 60 90 [0, 0, 0]).controller", "addRow ada #walk 4 0.54 0.54 0",
         "addRow ada #run 2 1.71 1.71 0", "makeMotion ada", "fall ada 48f 6.4", "closeGap ada 2 4"},
        {"rate 24", "ada = (kavel.createNew 180 -35 [0, 0, 0]).controller", "addRow ada #walk 12 0.75 0.75 0",
         "makeMotion ada", "fall ada 85f 19", "closeGap ada 3 4"},
        {"rate 24", "ada = (kavel.createNew 1.8 0 [0, 0, 0] legLinks:4).controller",
         "addRow ada #walk 12 0.75 0.75 0", "makeMotion ada", "fall ada 78f 0.1995", "closeGap ada 3 4"},
        // A footstep comes into the lie.
        {"ada = (kavel.createNew 180 0 [0, 0, 0]).controller", "addRow ada #run 9 1.2 1.2 0",
         "makeMotion ada", "fall ada 61f 22", "addRowAt ada #walk 1 88f", "makeMotion ada"},
    };
    for (const Lines& lines : rows) {
        SCOPED_TRACE(testing::PrintToString(lines));
        Play(lines, "");
        const FootprintTrack& track = Record()->footsteps;
        const double farthest = kFastest * Record()->legs[0].totalLength * GetTicksPerFrame() / kGaitFrame;
        std::array<Vec, 2> former;
        for (int time = track.GetStartTime(); time <= track.GetEndTime(); time += GetTicksPerFrame()) {
            EvaluatePosture(*Record(), time, 1);
            RunForwardKinematics(*Record(), true);
            for (int side = 0; side < 2; ++side) {
                const Vec place = Record()->legs[side].hand.worldMatrix.origin;
                const double way = time > track.GetStartTime() ? Distance(place, former[side]) : 0;
                EXPECT_LT(way, farthest) << "side " << side << " at frame " << time / GetTicksPerFrame();
                former[side] = place;
            }
        }
    }
}

// The foot that was in the air as the fall began is now the last one to leave the ground.
TEST_F(ChosenGaits, SinkNoDeeperAsTheyFallFromALongerFootstep) {
    constexpr double kDeeper = 0.1;  // leg lengths
    const auto getLowestFoot = [] {
        double lowest = INFINITY;
        for (int time = 0; time <= Record()->footsteps.GetEndTime(); time += GetTicksPerFrame()) {
            EvaluatePosture(*Record(), time, 1);
            RunForwardKinematics(*Record(), true);
            for (const LimbRecord& leg : Record()->legs)
                lowest = std::min(lowest, double(leg.hand.worldMatrix.origin.y) / leg.totalLength);
        }
        return lowest;
    };
    Lines lines = {"ada = (kavel.createNew 180 0 [0, 0, 0]).controller", "addRow ada #run 6 1.5 1.5 0",
                   "addRow ada #walk 6 0.75 0.75 0", "makeMotion ada", "fall ada 70f 16"};
    Play(lines, "");
    const double before = getLowestFoot();
    lines.push_back("step ada 6 end 5");
    Play(lines, "");
    EXPECT_GT(getLowestFoot(), before - kDeeper);
}

// Between a footstep and a lie, also where the gap before the fall closes.
TEST_F(ChosenGaits, GoOverTheGroundBetweenFootstepsAndALie) {
    constexpr double kDeepest = 0.25;  // leg lengths; it lies nearly as deep
    Play({"ada = (kavel.createNew 180 0 [0, 0, 0]).controller", "addRow ada #walk 8 0.75 0.75 0",
          "makeMotion ada", "fall ada 62f 22"},
         "");
    run_script("closeGap ada 3 2");
    for (int time = 0; time <= Record()->footsteps.GetEndTime(); time += GetTicksPerFrame()) {
        EvaluatePosture(*Record(), time, 1);
        RunForwardKinematics(*Record(), true);
        for (const LimbRecord& leg : Record()->legs)
            ASSERT_GT(leg.hand.worldMatrix.origin.y, -kDeepest * leg.totalLength)
                << "at frame " << time / GetTicksPerFrame();
    }
}

// A foot that stood at the start and comes down later now is on its way until then: dragged along as it
// lands, it would get a footstep there once these are found anew.
TEST_F(ChosenGaits, SwingToAFirstFootstepThatComesLater) {
    const Lines edits[] = {
        {"step ada 2 start 12"},
        {"step ada 2 start 2", "step ada 2 start 5"},
        {"fall ada 20f 22", "step ada 2 time 12"},
        {"fall ada 20f 22", "moveStepsFrom ada 2 4800t [135, 0, 0]"},
    };
    for (const Lines& edit : edits) {
        SCOPED_TRACE(testing::PrintToString(edit));
        Play({"ada = (kavel.createNew 180 0 [0, 0, 0]).controller", "addRow ada #walk 7 0.75 0.75 0",
              "makeMotion ada"},
             "");
        for (const std::string& line : edit) DoLine(line);
        const FootprintTrack before = Record()->footsteps;
        for (const char* line : {"kavel.convertToFreeForm ada", "kavel.convertToFootSteps ada"}) DoLine(line);
        ASSERT_EQ(Record()->footsteps.count, before.count);
        for (int i = 0; i < before.count; ++i)
            EXPECT_NEAR(Record()->footsteps.EntryOf(i).start, before.EntryOf(i).start, GetTicksPerFrame());
    }
}

// Who begins with the other foot, and is edited likewise, moves the same on the other side.
TEST_F(ChosenGaits, GoTheSameWayWhicheverFootBegins) {
    const std::array<const char*, 3> edits[] = {
        {"addRow ada #walk 6 0.6 0.6 0", "bendPath ada 1 6 14", "bendPath ada 1 6 -14"},
        {"addRow ada #run 6 1.4 1.4 0", "step ada 2 time 5", "step ada 2 time 5"},
        {"addRow ada #run 6 1.4 1.4 0", "step ada 2 start 2", "step ada 2 start 2"},
        {"addRow ada #jump 6 1.5 1.5 0", "step ada 3 time 5", "step ada 3 time 5"},
    };
    for (const auto& [row, edit, mirrored] : edits) {
        std::vector<Vec> places[2];  // of the body and the hands
        for (const int first : {0, 1}) {
            Play({"ada = (kavel.createNew 180 0 [0, 0, 0]).controller",
                  "ada.footstepMode = true; kavel.fsAddSide = " + std::to_string(first), row,
                  "makeMotion ada", first ? mirrored : edit},
                 "");
            for (int frame = 0; frame <= 60; ++frame) {
                EvaluatePosture(*Record(), frame * GetTicksPerFrame(), 1);
                RunForwardKinematics(*Record(), true);
                places[first].push_back(Record()->comMatrix.origin);
                for (const int side : {first, 1 - first})
                    places[first].push_back(Record()->arms[side].hand.worldMatrix.origin);
            }
        }
        for (size_t i = 0; i < places[0].size(); ++i) {
            const Vec& place = places[1][i];
            EXPECT_LT(Distance(places[0][i], Vec{place.x, place.y, -place.z}),
                      0.04 * Record()->legs[0].totalLength)
                << row << ", " << edit << " at frame " << i / 3;
        }
    }
}

}  // namespace
