// Random figures lose footsteps, and the gaps are closed: arms that waved there, and bodies that crouched and
// leant, once went wrong.
#include <array>
#include <cmath>
#include <cstdlib>
#include <utility>
#include <vector>

#include "kavel/engine/posture/forward_kinematics.h"
#include "kavel/engine/posture/posture_evaluation.h"
#include "tests/fixtures/random_rows.h"
#include "tests/random_edits/commands.h"
#include "tests/random_gaits/edits.h"
#include "tests/random_gaits/played_gaits.h"

namespace {

// How much the body and the feet change their way within a frame.
void ExpectEvenWays(SkeletonRecord& record, double body, double feet) {
    std::vector<std::array<Vec, 3>> places;
    for (int time = 0; time <= record.footsteps.GetEndTime(); time += GetTicksPerFrame()) {
        EvaluatePosture(record, time, 1);
        RunForwardKinematics(record, true);
        places.push_back({record.comMatrix.origin, record.legs[0].hand.worldMatrix.origin,
                          record.legs[1].hand.worldMatrix.origin});
    }
    for (std::size_t i = 2; i < places.size(); ++i)
        for (int part = 0; part < 3; ++part)
            EXPECT_LT(
                Distance(places[i][part] - places[i - 1][part], places[i - 1][part] - places[i - 2][part]),
                part == 0 ? body : feet)
                << "part " << part << " at frame " << i;
}

// An arm that is raised over the gap, up to the landing behind it, is still raised there: it fell within a
// frame. It comes up in the time that is left.
TEST_F(ChosenGaits, RaiseArmsUpToALandingWhereAGapBeforeItCloses) {
    constexpr int kLanding = 135, kEarlier = 30, kFastest = 45;
    Play({"ada = (kavel.createNew 180 0 [0, 0, 0]).controller", "addRow ada #walk 14 0.75 0.75 0",
          "makeMotion ada", "hand = kavel.getNode ada #larm link:4",
          "for t in #[123f, 149f] { within animate:true time:t { kavel.setKey hand true true true } }",
          "kavel.selectKeys hand.controller 124f 148f; kavel.deleteKeys hand.controller #selection",
          "within animate:true time:135f { p = kavel.getTransform hand #pos; "
          "kavel.setTransform hand #pos [p[1], p[2], p[3] + 80] true }"},
         "");
    const auto getHeight = [](int frame) {
        EvaluatePosture(*Record(), frame * GetTicksPerFrame(), 1);
        RunForwardKinematics(*Record(), true);
        return Record()->arms[1].hand.worldMatrix.origin.y - Record()->comMatrix.origin.y;
    };
    const float raised = getHeight(kLanding);
    DoLine(
        "ada.footstepMode = true; steps = stepsOf ada; choose ada 8 9; kavel.deleteKeys steps #selection\n"
        "for i in range 8 12 { k = kavel.getKey steps i; m = k.transform; p = m[4]; "
        "k.transform = matrix3 m[1] m[2] m[3] [p[1] - 130, p[2], p[3]] }\n"
        "choose ada 8 12; kavel.moveKeys steps (-30f) #selection; ada.footstepMode = false");
    EXPECT_NEAR(getHeight(kLanding - kEarlier), raised, 3);
    for (int frame = kLanding - kEarlier - 20; frame < kLanding - kEarlier + 10; ++frame)
        EXPECT_LT(std::abs(getHeight(frame + 1) - getHeight(frame)), kFastest) << "at frame " << frame;
}

// A wave over it is played in the time that is left, not in a moment of that.
TEST_F(ChosenGaits, WaveEvenlyOverAGapThatCloses) {
    const Findings findings =
        Play({"ada = (kavel.createNew 180 0 [0, 0, 0]).controller", "addRow ada #run 10 1.5 1.5 0",
              "makeMotion ada", "hand = kavel.getNode ada #larm link:4",
              "kavel.selectKeys hand.controller 15f 39f", "kavel.deleteKeys hand.controller #selection",
              "for f in #[22f, 27f, 32f] { within animate:true time:f { p = kavel.getTransform hand #pos; "
              "kavel.setTransform hand #pos [p[1] + 12, p[2] + 20, p[3] + 60] true } }",
              "closeGap ada 3 1"},
             "");
    for (const auto& [kind, told] : findings) ADD_FAILURE() << told;
}

// A hand that waves behind it goes on as before, also where the wave ends just before a landing, and comes
// down as slowly.
TEST_F(ChosenGaits, WaveAsBeforeBehindAGapThatCloses) {
    struct Wave {
        const char *row, *clear, *poses, *close;
        int from, earlier;  // frames
    };
    const Wave waves[] = {
        {"#walk 10 0.65 0.65 0", "83f 107f", "90f, 95f, 100f", "closeGap ada 4 2", 100, 30},
        {"#run 12 1.3 1.3 0", "81f 111f", "88f, 96f, 104f", "closeGap ada 4 4", 93, 60},
    };
    for (const Wave& wave : waves) {
        SCOPED_TRACE(wave.row);
        Play({"ada = (kavel.createNew 180 0 [0, 0, 0]).controller", std::string("addRow ada ") + wave.row,
              "makeMotion ada", "hand = kavel.getNode ada #rarm link:4",
              std::string("kavel.selectKeys hand.controller ") + wave.clear +
                  "; kavel.deleteKeys hand.controller #selection",
              std::string("for f in #[") + wave.poses +
                  "] { within animate:true time:f { p = kavel.getTransform hand #pos; "
                  "kavel.setTransform hand #pos [p[1] + 12, p[2] - 20, p[3] + 60] true } }"},
             "");
        const auto getHeights = [&](int from) {
            std::vector<float> heights;
            for (int frame = from; frame < from + 15; ++frame) {
                EvaluatePosture(*Record(), frame * GetTicksPerFrame(), 1);
                RunForwardKinematics(*Record(), true);
                heights.push_back(Record()->arms[0].hand.worldMatrix.origin.y - Record()->comMatrix.origin.y);
            }
            return heights;
        };
        const std::vector<float> before = getHeights(wave.from);
        DoLine(wave.close);
        const std::vector<float> after = getHeights(wave.from - wave.earlier);
        for (std::size_t i = 0; i < before.size(); ++i) EXPECT_NEAR(after[i], before[i], 3) << i;
    }
}

// Who leans aside before a gap, or behind it, still does so once that is closed, and a foot that is lifted
// before it is still lifted.
TEST_F(ChosenGaits, StayPosedBesideAGapThatCloses) {
    const auto measure = [](int time) {
        EvaluatePosture(*Record(), time * 160, 1);
        RunForwardKinematics(*Record(), true);
        return std::pair(Record()->comMatrix.origin.z, Record()->legs[1].hand.worldMatrix.origin.y);
    };
    Play({"ada = (kavel.createNew 180 0 [0, 0, 0]).controller", "addRow ada #walk 14 0.75 0.75 0",
          "makeMotion ada"},
         "");
    const auto [aside, height] = measure(84);
    const float asideBehind = measure(129).first;
    for (const char* time : {"84f", "129f"})
        DoLine("within animate:true time:" + std::string(time) +
               " { p = ada.rootNode.position; "
               "kavel.setTransform ada.rootNode #pos [p[1], p[2] + 12, p[3]] true }");
    DoLine(
        "foot = kavel.getNode ada #lleg link:3; within animate:true time:84f { "
        "p = kavel.getTransform foot #pos; kavel.setTransform foot #pos [p[1], p[2], p[3] + 14] true }");
    const auto [posedAside, posedHeight] = measure(84);
    DoLine("closeGap ada 7 2");
    const auto [asideNow, heightNow] = measure(84);
    EXPECT_GT(std::abs(asideNow - aside), 0.7 * std::abs(posedAside - aside));
    EXPECT_GT(heightNow - height, 0.7 * (posedHeight - height));
    EXPECT_GT(std::abs(measure(99).first - asideBehind), 0.7 * std::abs(posedAside - aside));
}

// Who kicks on his way to a footstep that goes, or from one to the next behind it, kicks as high on the way
// that is left, whether the others come earlier or nearer first, and also where he hops over the gap now.
TEST_F(ChosenGaits, KickBesideAGapThatCloses) {
    struct Kick {
        const char *row, *foot;
        int frame, after;
        const char *next = "6", *earlier = "30f";
    };
    const Kick kicks[] = {
        {"#run 12 1.4 1.4 0", "#rleg", 26, 26},
        {"#run 12 1.4 1.4 0", "#rleg", 57, 27},
        {"#run 12 1.4 1.4 0", "#lleg", 73, 43},
        {"#walk 12 0.6 0.6 14", "#rleg", 42, 42},
        {"#run 12 1.4 1.4 0", "#rleg", 28, 28, "7", "45f"},
        {"#run 12 1.4 1.4 0", "#lleg", 26, 26, "7", "45f"},
        {"#run 12 1.4 1.4 0", "#rleg", 28, 28, "5", "15f"},
    };
    const char* closings[] = {
        "moveStepsFrom ada 4 (0f - earlier) [0, 0, 0]\nmoveStepsFrom ada 4 0f way",
        "moveStepsFrom ada 4 0f way\nmoveStepsFrom ada 4 (0f - earlier) [0, 0, 0]",
    };
    for (const Kick& kick : kicks)
        for (const char* closing : closings) {
            SCOPED_TRACE(testing::Message() << kick.row << " " << kick.frame << " " << closing);
            const std::string frame = std::to_string(kick.frame) + "f";
            Play({"ada = (kavel.createNew 180 0 [0, 0, 0]).controller", std::string("addRow ada ") + kick.row,
                  "makeMotion ada"},
                 "");
            DoLine(std::string("foot = kavel.getNode ada ") + kick.foot +
                   " link:3; within animate:true time:" + frame + " { p = kavel.getTransform foot #pos; " +
                   "kavel.setTransform foot #pos [p[1] + 6, p[2], p[3] + 25] true }");
            const int side = kick.foot == std::string("#lleg");
            const auto getFoot = [side](int time) {
                EvaluatePosture(*Record(), time * GetTicksPerFrame(), 1);
                RunForwardKinematics(*Record(), true);
                return Vec(Record()->legs[side].hand.worldMatrix.origin - Record()->comMatrix.origin);
            };
            const Vec kicked = getFoot(kick.frame);
            DoLine(std::string("next = ") + kick.next + "; earlier = " + kick.earlier);
            DoLine(std::string("a = (kavel.getKey (stepsOf ada) 4).transform[4]; "
                               "b = (kavel.getKey (stepsOf ada) next).transform[4]; "
                               "way = [a[1] - b[1], a[2] - b[2], a[3] - b[3]]; "
                               "for i in range 5 next { delete (kavel.getKey (stepsOf ada) 4) }\n") +
                   closing + "\nada.footstepMode = false");
            EXPECT_LT(Distance(getFoot(kick.after), kicked), 9);
        }
}

// Several poses in a row lay at one time where he hops over the gap, and the edit was refused.
TEST_F(ChosenGaits, HopOverAGapWithSeveralPosesInARow) {
    for (const char* frames : {"24 27", "26 28", "38 39"}) {
        SCOPED_TRACE(frames);
        Play({"ada = (kavel.createNew 180 0 [0, 0, 0]).controller", "addRow ada #run 12 1.4 1.4 0",
              "makeMotion ada", "foot = kavel.getNode ada #lleg link:3"},
             "");
        DoLine(std::string("for f in range ") + frames +
               " { within animate:true time:(f * 1f) { p = kavel.getTransform foot #pos; "
               "kavel.setTransform foot #pos [p[1] + 6, p[2], p[3] + 15 + f] true } }");
        const int end = Record()->footsteps.GetEndTime();
        DoLine("delete (kavel.getKey (stepsOf ada) 4)\nmoveStepsFrom ada 4 -15f [0, 0, 0]");
        EXPECT_EQ(Record()->footsteps.GetEndTime(), end - 15 * GetTicksPerFrame());
    }
}

// So does who sits down and leans over footsteps that go, or one of them, on those that take their place.
TEST_F(ChosenGaits, StayPosedOverAGapThatCloses) {
    const Lines walk = {"ada = (kavel.createNew 180 0 [0, 0, 0]).controller",
                        "addRow ada #walk 10 0.75 0.75 0", "makeMotion ada"};
    const std::pair<const char*, int> edits[] = {
        // and when the pose is then
        {"closeGap ada 4 2", 50},
        {"closeGap ada 5 2", 63},
        {"closeGap ada 6 2", 75},
    };
    const auto pose = [](int frame) {
        EvaluatePosture(*Record(), frame * GetTicksPerFrame(), 1);
        RunForwardKinematics(*Record(), true);
        return Vec(Record()->comMatrix.origin);
    };
    for (const auto& [edit, frame] : edits) {
        SCOPED_TRACE(edit);
        Play(walk, "");
        DoLine(edit);
        const Vec walking = pose(frame);
        Play(walk, "");
        DoLine(
            "within animate:true time:80f { p = ada.rootNode.position; "
            "kavel.setTransform ada.rootNode #pos [p[1] - 20, p[2] + 15, p[3] - 35] true }");
        DoLine(edit);
        const Vec posed = pose(frame) - walking;
        EXPECT_NEAR(posed.x, -20, 5);
        EXPECT_NEAR(posed.y, -35, 5);
        EXPECT_NEAR(std::abs(posed.z), 15, 3);
        pose(frame + 2);  // it gets up
        for (const LimbRecord& leg : Record()->legs)
            EXPECT_LT(leg.hand.worldMatrix.origin.y, 0.3 * leg.totalLength);
    }
}

// Who crouches over a gap gets up behind it in his time, also where that closed.
TEST_F(ChosenGaits, GetUpFromACrouchWhereAGapCloses) {
    Play({"ada = (kavel.createNew 180 0 [0, 0, 0]).controller", "addRow ada #walk 9 0.8 0.8 0",
          "makeMotion ada"},
         "");
    DoLine(
        "v = kavel.getVerticalControl ada; for i in range 1 (keyCount v) { k = kavel.getKey v i; "
        "if k.time > 30f and k.time < 70f { k.z = k.z - 24 } }");
    DoLine("closeGap ada 4 2");
    const auto height = [](int frame) {
        EvaluatePosture(*Record(), frame * GetTicksPerFrame(), 1);
        return Record()->comMatrix.origin.y;
    };
    EXPECT_LT(height(45), 65);
    for (int frame = 45; frame < 60; ++frame) EXPECT_LT(height(frame + 1) - height(frame), 7) << frame;
}

// Footsteps around a crouch go, or behind a rest, and those behind them come nearer: also where they can't
// come earlier, or only one jump is left. Hips fell by a quarter of a leg within a frame, feet leapt by a
// whole one.
TEST_F(ChosenGaits, GoEvenlyWhereFootstepsAroundACrouchOrARestGo) {
    const std::string begin = "ada = (kavel.createNew 180 0 [0, 0, 0]).controller";
    const auto crouch = [](const char* frame, const char* height) {
        return std::string("within animate:true time:") + frame + " { p = ada.rootNode.position; " +
               "kavel.setTransform ada.rootNode #pos [p[1], p[2], " + height + "] true }";
    };
    const std::pair<Lines, const char*> gaps[] = {
        {{"addRow ada #walk 14 0.4 0.4 16", "makeMotion ada",
          "v = kavel.getVerticalControl ada; kavel.selectKeys v 62f 103f; kavel.deleteKeys v #selection",
          crouch("75f", "106"), crouch("90f", "106")},
         "first = 5; next = 7"},
        {{"addRow ada #walk 6 0.6 0.6 0", "addRow ada #jump 2 1.2 1.2 0", "addRow ada #run 6 1.1 1.1 0",
          "makeMotion ada", crouch("124f", "p[3] - 25")},
         "first = 7; next = 11"},
        {{"addRow ada #walk 5 0.7 0.7 0", "addRow ada #jump 2 1.1 1.1 0", "addRow ada #walk 6 0.7 0.7 0",
          "makeMotion ada", crouch("129f", "p[3] - 25")},
         "first = 8; next = 11"},
        // A level crouch on stairs stays level, and of two poses that come together one is left.
        {{"addRow ada #walk 14 0.4 0.4 -5.4", "makeMotion ada",
          "v = kavel.getVerticalControl ada; kavel.selectKeys v 55f 140f; kavel.deleteKeys v #selection",
          crouch("60f", "37"), crouch("135f", "37")},
         "first = 4; next = 6"},
        {{"addRow ada #walk 14 0.53 0.53 13.5", "makeMotion ada",
          "v = kavel.getVerticalControl ada; kavel.selectKeys v 40f 95f; kavel.deleteKeys v #selection",
          crouch("45f", "90"), crouch("90f", "90")},
         "first = 6; next = 8"},
        {{"addRow ada #run 9 1.45 1.45 0", "makeMotion ada",
          "choose ada 7 9; kavel.moveKeys (stepsOf ada) 60f #selection; "
          "for i in #[6, 5] { k = kavel.getKey (stepsOf ada) i; k.duration = k.duration + 60f }"},
         "first = 6; next = 8"},
    };
    for (auto [lines, gap] : gaps) {
        SCOPED_TRACE(lines.front() + "; " + gap);
        lines.insert(lines.begin(), begin);
        Play(lines, "");
        DoLine(gap);
        DoLine(
            "steps = stepsOf ada; from = kavel.getKey steps next; to = kavel.getKey steps first; "
            "later = to.time - from.time; a = from.transform[4]; b = to.transform[4]; "
            "choose ada first (next - 1); kavel.deleteKeys steps #selection\n"
            "for i in range first (keyCount steps) { k = kavel.getKey steps i; m = k.transform; p = m[4]; "
            "k.transform = matrix3 m[1] m[2] m[3] [p[1] + b[1] - a[1], p[2], p[3] + b[3] - a[3]] }\n"
            "choose ada first (keyCount steps); kavel.moveKeys steps later #selection; ada.footstepMode = "
            "false");
        ExpectEvenWays(*Record(), 9, 20);
    }
}

// A foot that was held in the air before footsteps came nearer leapt by a third of a leg for a frame.
TEST_F(ChosenGaits, HoldFeetInTheAirWhereFootstepsComeNearer) {
    Begin();
    run_script(R"(
        ada = (kavel.createNew 180 0 [0, 0, 0]).controller
        addRow ada #run 10 1.1 1.1 0
        makeMotion ada
        kavel.convertToFreeForm ada keyPerFrame:true
        kavel.convertToFootSteps ada keyPerFrame:true
        ada.footstepMode = true
        for i in range 1 10 {
            step = kavel.getKey (stepsOf ada) (11 - i)
            time = step.time
            duration = step.duration
            step.time = time * 1.2
            step.duration = duration * 1.2
        }
        choose ada 5 6
        kavel.deleteKeys (stepsOf ada) #selection
        moveStepsFrom ada 5 0f [-110, 0, 0]
        ada.footstepMode = false)");
    ExpectEvenWays(*Record(), 15, 30);
}

// Who leans far over such a gap leans as far as his legs allow, and sinks no deeper for that: his hips were
// half a leg lower where the footsteps behind came up one by one.
TEST_F(ChosenGaits, SinkNoDeeperWhereWhoLeansFarClosesAGap) {
    for (const auto& [frame, way] : {std::pair{"72f", "-25"}, {"88f", "25"}}) {
        SCOPED_TRACE(frame);
        Play({"ada = (kavel.createNew 180 0 [0, 0, 0]).controller", "addRow ada #walk 10 0.75 0.75 0",
              "makeMotion ada"},
             "");
        DoLine(std::string("within animate:true time:") + frame + " { p = ada.rootNode.position; " +
               "kavel.setTransform ada.rootNode #pos [p[1] + (" + way + "), p[2], p[3]] true }");
        DoLine("closeGap ada 5 2");
        float lowest = INFINITY;
        for (int time = 0; time <= Record()->footsteps.GetEndTime(); time += GetTicksPerFrame()) {
            EvaluatePosture(*Record(), time, 1);
            lowest = std::min<float>(lowest, Record()->comMatrix.origin.y);
        }
        EXPECT_GT(lowest, 0.85 * Record()->legs[0].totalLength);
    }
}

// What somebody does just as a foot lands goes along with that footstep when others are to come before it.
TEST_F(ChosenGaits, TakePosesAtALandingAlongWithIt) {
    for (const char* row : {"#walk 8 0.75 0.75 0", "#run 8 1.5 1.5 0"}) {
        SCOPED_TRACE(row);
        Play({"ada = (kavel.createNew 180 0 [0, 0, 0]).controller", std::string("addRow ada ") + row,
              "makeMotion ada"},
             "");
        const int landing = Record()->footsteps.EntryOf(4).start, later = 30 * GetTicksPerFrame();
        DoLine(
            "within animate:true time:(kavel.getKey (stepsOf ada) 5).time { p = ada.rootNode.position; "
            "kavel.setTransform ada.rootNode #pos [p[1], p[2] + 10, p[3] - 10] true; "
            "kavel.setTransform (kavel.getNode ada #rarm link:2) #rotation (quat 0 0 0.7 0.7) true }");
        DoLine("moveStepsFrom ada 5 30f [60, 0, 0]; ada.footstepMode = false");
        for (const KeyTrack* track : {&*Record()->arms[0].keys.track, &*Record()->verticalKeys.track,
                                      &*Record()->horizontalKeys.track}) {
            ASSERT_TRUE(track->HasKeyAtTime(landing + later));
            EXPECT_EQ(track->keys[track->FindKeyAtOrBeforeTime(landing + later)].posedBy, PosedBy::Animator);
        }
    }
}

}  // namespace
