// Random figures lose footsteps, and the gaps are closed: the gaits that once went wrong there.
#include <array>
#include <cmath>
#include <cstdlib>
#include <utility>

#include "kavel/engine/keys/footstep_timing.h"
#include "kavel/engine/math/vectors.h"
#include "kavel/engine/posture/forward_kinematics.h"
#include "kavel/engine/posture/posture_evaluation.h"
#include "kavel/engine/rig/footstep_phases.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "tests/fixtures/random_rows.h"
#include "tests/random_edits/commands.h"
#include "tests/random_gaits/edits.h"
#include "tests/random_gaits/played_gaits.h"

namespace {

// While its footsteps come nearer one by one, strides are as long as the whole gap.
TEST_F(ChosenGaits, GoOnAsHighWhereAGapWasClosed) {
    const std::pair<Lines, const char*> gaps[] = {
        {{"rate 25", "ada = (kavel.createNew 180 0 [0, 0, 0]).controller", "addRow ada #run 14 1.44 1.44 0",
          "makeMotion ada"},
         "closeGap ada 3 4"},
        {{"ada = (kavel.createNew 180 0 [0, 0, 0]).controller", "addRow ada #run 14 1.45 1.45 0",
          "makeMotion ada"},
         "closeGap ada 4 6"},
        // An arm that is posed there makes no pose of the whole walk.
        {{"ada = (kavel.createNew 180 0 [0, 0, 0]).controller", "addRow ada #run 14 1.5 1.5 0",
          "makeMotion ada",
          "within animate:true time:60f { kavel.setTransform (kavel.getNode ada #rarm link:4) #pos "
          "[480, -40, 150] true }"},
         "closeGap ada 5 4"},
        // Feet that are out of reach of their footsteps meanwhile stand on them again.
        {{"ada = (kavel.createNew 180 0 [0, 0, 0]).controller", "addRow ada #walk 10 0.77 0.77 0",
          "addRow ada #walk 6 0.7 0.7 18", "addRow ada #run 5 1.2 1.2 0", "makeMotion ada"},
         "closeGap ada 11 4"},
        // On a bend the body leans, but falls nowhere.
        {{"ada = (kavel.createNew 180 0 [0, 0, 0]).controller", "addRow ada #run 14 1.43 1.43 0",
          "bendPath ada 1 14 -14", "makeMotion ada", "closeGap ada 3 2"},
         "closeGap ada 3 2"},
    };
    struct Heights {
        double lowestBody = INFINITY, highestFoot = 0;
    };
    const auto measure = [] {
        Heights heights;
        for (int time = 0; time <= Record()->footsteps.GetEndTime(); time += GetTicksPerFrame()) {
            EvaluatePosture(*Record(), time, 1);
            RunForwardKinematics(*Record(), true);
            heights.lowestBody = std::min<double>(heights.lowestBody, Record()->comMatrix.origin.y);
            for (const LimbRecord& leg : Record()->legs)
                heights.highestFoot = std::max<double>(heights.highestFoot, leg.hand.worldMatrix.origin.y);
        }
        return heights;
    };
    for (const auto& [lines, edit] : gaps) {
        SCOPED_TRACE(edit);
        Play(lines, "");
        const Heights before = measure();
        DoLine(edit);
        const Heights after = measure();
        const double near = 0.15 * Record()->legs[0].totalLength;
        EXPECT_GT(after.lowestBody, before.lowestBody - near);
        EXPECT_LT(after.highestFoot, before.highestFoot + near);
        EXPECT_FALSE(Record()->footsteps.freeFormSteps.AnySet());
    }
}

// Once footsteps were found in a motion its heights are keyed, also over those that are gone later.
TEST_F(ChosenGaits, JumpOnceOverAGapThatCloses) {
    constexpr double kBobs = 0.03;  // leg lengths
    const std::string bitByBit =
        "steps = stepsOf ada; a = kavel.getKey steps 3; b = kavel.getKey steps 5; later = a.time - b.time; "
        "way = a.transform[4][1] - b.transform[4][1]; for i in range 1 2 { delete (kavel.getKey steps 3) }\n"
        "for i in range 1 5 { moveStepsFrom ada 3 (later / 5) [way / 5, 0, 0] }";
    for (const std::string row : {"#jump 8 1.62 1.62", "#run 8 1.5 1.5"})
        for (const std::string& edit : {std::string("closeGap ada 3 4"), bitByBit}) {
            SCOPED_TRACE(row + " " + edit);
            Play({"ada = (kavel.createNew 180 0 [0, 0, 0]).controller", "addRow ada " + row + " 0",
                  "makeMotion ada", "kavel.convertToFreeForm ada", "kavel.convertToFootSteps ada", edit},
                 "");
            const FootprintTrack& track = Record()->footsteps;
            double lowest = INFINITY;  // since it came down
            float former = INFINITY;
            for (int time = 0; time <= track.GetEndTime(); time += GetTicksPerFrame()) {
                EvaluatePosture(*Record(), time, 1);
                const float height = Record()->comMatrix.origin.y;
                const bool flies = track.GetPhaseAt(0, time) == InAir && track.GetPhaseAt(1, time) == InAir;
                if (!flies)
                    lowest = INFINITY;
                else if (height < former)
                    lowest = std::min<double>(lowest, height);
                EXPECT_LT(height, lowest + kBobs * Record()->legs[0].totalLength)
                    << "at frame " << time / GetTicksPerFrame();
                former = height;
            }
        }
}

// Where a gap gets shorter, but stays one, he would fly at his former pace and dash over the next footstep.
TEST_F(ChosenGaits, GoEvenlyOverAGapThatGetsShorter) {
    constexpr double kFastest = 0.2;  // leg lengths a frame: he has to go at 0.15
    Play({"ada = (kavel.createNew 180 0 [0, 0, 0] legLinks:4).controller", "addRow ada #walk 5 0.75 0.75 0",
          "addRow ada #run 9 1.78 1.78 0", "makeMotion ada"},
         "");
    for (const char* line : {"delete (kavel.getKey (stepsOf ada) 7)", "delete (kavel.getKey (stepsOf ada) 7)",
                             "moveStepsFrom ada 7 (0f - 11f) [0, 0, 0]"})
        DoLine(line);
    const SkeletonRecord& record = *Record();
    Point former;
    for (int time = 0; time <= record.footsteps.GetEndTime(); time += GetTicksPerFrame()) {
        EvaluatePosture(*Record(), time, 1);
        const Point place = record.comMatrix.origin;
        if (time > 0) {
            EXPECT_LT(Length(Level(place - former)), kFastest * record.legs[0].totalLength)
                << "at frame " << time / GetTicksPerFrame();
        }
        former = place;
    }
}

// Whoever hardly rises between his strides doesn't leap over the gap either.
TEST_F(ChosenGaits, FlyAsTheyRanOverAGapThatCloses) {
    constexpr float kRises = 0.3f, kHigher = 0.02f;  // of a new run's flights; leg lengths
    Begin();
    for (const char* line : {"ada = (kavel.createNew 180 0 [0, 0, 0]).controller",
                             "addRow ada #run 8 1.5 1.5 0", "makeMotion ada", "kavel.convertToFreeForm ada"})
        DoLine(line);
    SkeletonRecord& record = *Record();
    const float level = record.verticalKeys.records[0].comHeight;
    for (VerticalKeyRecord& key : record.verticalKeys.records.EditAll()) {
        const float lower = (level - key.comHeight) * (1 - kRises);
        key.comHeight += lower;
        key.height += lower;
    }
    DoLine("kavel.convertToFootSteps ada");
    const auto getHighest = [&record] {
        float highest = 0;
        for (int time = 0; time <= record.footsteps.GetEndTime(); time += GetTicksPerFrame()) {
            EvaluatePosture(record, time, 1);
            highest = std::max(highest, record.comMatrix.origin.y);
        }
        return highest;
    };
    const float before = getHighest();
    DoLine("closeGap ada 3 2");
    EXPECT_LT(getHighest(), before + kHigher * record.legs[0].totalLength);
}

// The arms have no time for the jumps that are gone, also where a foot is posed, or where one jump lands with
// the footsteps of two.
TEST_F(ChosenGaits, SwingArmsAnewWhereAGapBetweenJumpsWasClosed) {
    const char* closings[] = {
        "closeGap ada 3 2",
        "a = kavel.getKey (stepsOf ada) 4; b = kavel.getKey (stepsOf ada) 6; later = a.time - b.time; "
        "way = a.transform[4][1] - b.transform[4][1]; "
        "for i in range 1 2 { delete (kavel.getKey (stepsOf ada) 4) }\n"
        "moveStepsFrom ada 4 0f [way, 0, 0]\nmoveStepsFrom ada 4 later [0, 0, 0]\nada.footstepMode = false",
    };
    for (const char* closing : closings) {
        SCOPED_TRACE(closing);
        Play({"ada = (kavel.createNew 180 0 [0, 0, 0]).controller", "addRow ada #jump 8 1 1 0",
              "makeMotion ada", "foot = kavel.getNode ada #rleg link:3",
              "within animate:true time:51f { p = kavel.getTransform foot #pos; "
              "kavel.setTransform foot #pos [p[1], p[2] - 6, p[3] + 6] true }"},
             "");
        DoLine(closing);
        const StepList& steps = Record()->footsteps.sideLists[0];
        for (const LimbRecord& arm : Record()->Arms())
            for (const Key& key : arm.keys.track->keys)
                EXPECT_TRUE(std::ranges::any_of(steps, [&key](const StepEntry& step) {
                    return key.time == step.start || key.time == step.End();
                })) << key.time;
    }
}

struct Unevenness {
    double hands = 0, feet = 0;  // how much they change their way within a frame
};

Unevenness MeasureUnevenness() {
    Unevenness largest;
    std::vector<std::array<Vec, 4>> places;
    for (int time = 30 * 160; time <= 130 * 160; time += 160) {
        EvaluatePosture(*Record(), time, 1);
        RunForwardKinematics(*Record(), true);
        const Point body = Record()->comMatrix.origin;
        places.push_back({Record()->arms[0].hand.worldMatrix.origin - body,
                          Record()->arms[1].hand.worldMatrix.origin - body,
                          Record()->legs[0].hand.worldMatrix.origin - body,
                          Record()->legs[1].hand.worldMatrix.origin - body});
    }
    for (std::size_t i = 2; i < places.size(); ++i)
        for (int part = 0; part < 4; ++part) {
            const Vec way = places[i][part] - places[i - 1][part];
            double& most = part < 2 ? largest.hands : largest.feet;
            most = std::max(most, Distance(way, places[i - 1][part] - places[i - 2][part]));
        }
    return largest;
}

// A gap closes, with what an animator did over the footsteps that are gone: hands would leap through all of
// it.
TEST_F(ChosenGaits, GoOnWithoutPosesOverFootstepsThatAreGone) {
    for (const std::string row : {"#walk 14 0.75 0.75", "#run 14 1.4 1.4"}) {
        SCOPED_TRACE(row);
        Play({"ada = (kavel.createNew 180 0 [0, 0, 0]).controller", "addRow ada " + row + " 0",
              "makeMotion ada"},
             "");
        const Unevenness before = MeasureUnevenness();
        DoLine(
            "a = (kavel.getKey (stepsOf ada) 7).time; length = (kavel.getKey (stepsOf ada) 9).time - a; "
            "hand = kavel.getNode ada #larm link:4; "
            "for i in range 1 3 { within animate:true time:(a + length * i / 4) { "
            "p = kavel.getTransform hand #pos; "
            "kavel.setTransform hand #pos [p[1] + 10, p[2] + 20, p[3] + 50] true } }");
        DoLine("closeGap ada 7 2");
        EXPECT_LT(MeasureUnevenness().hands, before.hands + 6);
    }
}

// Between two footsteps that are gone a foot is let go of: held by the first of them until the second, it
// would leap there.
TEST_F(ChosenGaits, SwingEvenlyWhereJumpsAreGone) {
    constexpr double kLeap = 15;
    Play({"ada = (kavel.createNew 180 0 [0, 0, 0]).controller", "addRow ada #walk 4 0.75 0.75 0",
          "addRow ada #jump 4 1.1 1.1 0", "addRow ada #walk 5 0.75 0.75 0", "makeMotion ada",
          "closeGap ada 3 4"},
         "");
    EXPECT_LT(MeasureUnevenness().feet, kLeap);
}

// A gap closes bit by bit, as animators drag it. Neither the arms' swings over it nor what the feet did on
// its footsteps is squeezed into what is left, also where a foot or a hand is posed over it, or before it.
TEST_F(ChosenGaits, GoEvenlyWhereAGapClosesBitByBit) {
    const auto pose = [](const std::string& node, const std::string& time, const std::string& way) {
        return "node = kavel.getNode ada " + node + "; within animate:true time:" + time +
               " { p = kavel.getTransform node #pos; w = " + way +
               "\nkavel.setTransform node #pos [p[1] + w[1], p[2] + w[2], p[3] + w[3]] true }";
    };
    const std::string poses[] = {"", pose("#rleg link:3", "71f", "[0, -8, 14]"),
                                 pose("#lleg link:3", "84f", "[0, 8, 14]"),
                                 pose("#rarm link:4", "106f", "[10, -20, 30]")};
    for (const std::string row : {"#walk 14 0.75 0.75", "#run 14 1.2 1.2", "#jump 16 1.2 1.2"})
        for (const std::string& posed : poses) {
            SCOPED_TRACE(row + " " + posed);
            Play({"ada = (kavel.createNew 180 0 [0, 0, 0]).controller", "addRow ada " + row + " 0",
                  "makeMotion ada"},
                 "");
            const Unevenness before = MeasureUnevenness();
            DoLine(
                "steps = stepsOf ada; a = kavel.getKey steps 7; b = kavel.getKey steps 9; "
                "later = a.time - b.time; way = a.transform[4][1] - b.transform[4][1]");
            if (!posed.empty()) DoLine(posed);
            DoLine("for i in range 1 2 { delete (kavel.getKey steps 7) }");
            for (int i = 0; i < 5; ++i) DoLine("moveStepsFrom ada 7 (later / 5) [way / 5, 0, 0]");
            const Unevenness after = MeasureUnevenness();
            EXPECT_LT(after.hands, before.hands + 15);
            EXPECT_LT(after.feet, 2 * before.feet + 12);
        }
}

// Who raises an arm and a knee with each step goes on so: poses of two strides were pressed into one, and
// arms fell out of step.
TEST_F(ChosenGaits, KeepTheirRhythmWhereStridesAreCutOut) {
    constexpr int kLanding = 120, kEarlier = 30;  // of the next footstep
    Play({"ada = (kavel.createNew 180 0 [0, 0, 0]).controller", "addRow ada #walk 14 0.75 0.75 0",
          "makeMotion ada"},
         "");
    DoLine(
        "function raise node frame up { within animate:true time:frame { p = kavel.getTransform node #pos; "
        "kavel.setTransform node #pos [p[1] + 10, p[2], p[3] + up] true } }\n"
        "for i in range 4 14 { s = kavel.getKey (stepsOf ada) i; left = s.side == #left; "
        "raise (kavel.getNode ada (if left { #rarm } else { #larm }) link:4) s.time 40; "
        "raise (kavel.getNode ada (if left { #lleg } else { #rleg }) link:3) (s.time - 6f) 30 }");
    const auto getHeights = [](int from) {
        std::vector<float> heights;
        for (int frame = from; frame < from + 60; ++frame) {
            EvaluatePosture(*Record(), frame * GetTicksPerFrame(), 1);
            RunForwardKinematics(*Record(), true);
            for (const LimbRecord* limb :
                 {&Record()->arms[0], &Record()->arms[1], &Record()->legs[0], &Record()->legs[1]})
                heights.push_back(limb->hand.worldMatrix.origin.y);
        }
        return heights;
    };
    const std::vector<float> before = getHeights(kLanding);
    DoLine("closeGap ada 7 2");
    const std::vector<float> after = getHeights(kLanding - kEarlier);
    for (std::size_t i = 0; i < before.size(); ++i)
        EXPECT_NEAR(after[i], before[i], i % 4 < 2 ? 3 : 15) << "value " << i;  // a swing is made anew
}

// A foot whose next footsteps go is posed soon after it left the last one, and still is, or stands until just
// before the end, and stays there: it kicked, or was dragged back. One that is posed behind its last
// footstep, which lasts longer now, still comes to its end: it hung in the air.
TEST_F(ChosenGaits, EndWithAFootWhereItWasOnceFootstepsGo) {
    struct Ending {
        const char *row, *edit, *close;
        int before, after;  // frames
    };
    const Ending endings[] = {
        {"#walk 9 0.75 0.75 0",
         "foot = kavel.getNode ada #rleg link:3; within animate:true time:96f { p = kavel.getTransform foot "
         "#pos; kavel.setTransform foot #pos [p[1] + 15, p[2], p[3] + 10] true }",
         "closeGap ada 7 2", 96, 96},
        {"#jump 8 1 1 0",
         "ada.footstepMode = true; s = kavel.getKey (stepsOf ada) 5; s.duration = s.duration + 4f; "
         "ada.footstepMode = false",
         "closeGap ada 6 2", 48, 56},
        {"#walk 9 0.75 0.75 0",
         "foot = kavel.getNode ada #rleg link:3; within animate:true time:129f { p = kavel.getTransform foot "
         "#pos; kavel.setTransform foot #pos [p[1] - 15, p[2], p[3] + 20] true }",
         "ada.footstepMode = true; s = kavel.getKey (stepsOf ada) 8; s.duration = s.duration + 6f; "
         "ada.footstepMode = false",
         138, 138},
    };
    for (const Ending& ending : endings) {
        SCOPED_TRACE(ending.row);
        Play({"ada = (kavel.createNew 180 0 [0, 0, 0]).controller", std::string("addRow ada ") + ending.row,
              "makeMotion ada"},
             "");
        const auto getFoot = [](int frame) {
            EvaluatePosture(*Record(), frame * GetTicksPerFrame(), 1);
            RunForwardKinematics(*Record(), true);
            return Vec(Record()->legs[0].hand.worldMatrix.origin);
        };
        DoLine(ending.edit);
        const Vec before = getFoot(ending.before);
        DoLine(ending.close);
        EXPECT_LT(std::abs(getFoot(ending.after).x - before.x), 5);
        EXPECT_LT(Distance(getFoot(ending.after), before), 12);
    }
}

// A runner puts his foot down just before he lands on it. Where a footstep far away went that became one,
// too.
TEST_F(ChosenGaits, MakeNoFootstepsFarFromThoseThatGo) {
    Play({"ada = (kavel.createNew 180 0 [0, 0, 0]).controller", "addRow ada #run 12 1.5 1.5 0",
          "makeMotion ada",
          "within animate:true time:66f { kavel.setPlantedKey (kavel.getNode ada #lleg link:3) }"},
         "");
    const std::vector<GaitTransition> before = Record()->footsteps.transitions;
    DoLine("ada.footstepMode = true; delete (kavel.getKey (stepsOf ada) 11)");
    const std::vector<GaitTransition>& after = Record()->footsteps.transitions;
    for (std::size_t i = 0; i < before.size() && before[i].time < 110 * kGaitFrame; ++i)
        EXPECT_EQ(after.at(i).time, before[i].time);
}

// Who leans ahead or back on his way to a footstep leans as far where those before it are cut out: it was
// twice as far, or the other way.
TEST_F(ChosenGaits, LeanAsFarBehindFootstepsThatAreGone) {
    struct Lean {
        const char* row;
        int ahead, frame;  // that it comes to
    };
    for (const Lean& lean : {Lean{"#walk 12 0.92 0.92 0", -13, 53}, {"#run 12 1.3 1.3 0", 10, 38}}) {
        SCOPED_TRACE(lean.row);
        const auto getPlace = [&lean](int ahead) {
            Play({"ada = (kavel.createNew 180 0 [0, 0, 0]).controller", std::string("addRow ada ") + lean.row,
                  "makeMotion ada"},
                 "");
            if (ahead != 0)
                DoLine(
                    "within animate:true time:((kavel.getKey (stepsOf ada) 6).time + 8f) { "
                    "p = ada.rootNode.position; kavel.setTransform ada.rootNode #pos [p[1] + (" +
                    std::to_string(ahead) + "), p[2], p[3]] true }");
            DoLine("closeGap ada 5 2");
            EvaluatePosture(*Record(), lean.frame * GetTicksPerFrame(), 1);
            return Record()->comMatrix.origin.x;
        };
        EXPECT_NEAR(getPlace(lean.ahead) - getPlace(0), lean.ahead, 3);
    }
}

// Who sat over two feet for long stays over the one that is left: he went ahead of it, until it left the
// ground, and back.
TEST_F(ChosenGaits, SitOnWhereOneFootIsLeft) {
    const Lines lines = {
        "ada = (kavel.createNew 180 0 [0, 0, 0]).controller",
        "addRow ada #walk 10 0.75 0.75 0",
        "makeMotion ada",
        "ada.footstepMode = true; choose ada 7 10; kavel.moveKeys (stepsOf ada) 60f #selection; "
        "for i in range 5 6 { s = kavel.getKey (stepsOf ada) i; s.duration = s.duration + 60f }; "
        "ada.footstepMode = false",
        "function put frame place { "
        "within animate:true time:frame { kavel.setTransform ada.rootNode #pos place true } }",
        "p = 0; within time:95f { p = kavel.getTransform ada.rootNode #pos }",
        "for f in #[80f, 140f] { within time:f { put f ada.rootNode.position } }",
        "for f in #[95f, 125f] { put f [p[1] - 8, 0, p[3] - 15] }",
        "for t in #[kavel.getVerticalControl ada, kavel.getHorizontalControl ada] { "
        "kavel.selectKeys t 81f 94f; kavel.selectKeys t 96f 124f; kavel.selectKeys t 126f 139f; "
        "kavel.deleteKeys t #selection }",
        "for i in range 1 2 { delete (kavel.getKey (stepsOf ada) 6) }; "
        "moveStepsFrom ada 6 (-30f) [-130, 0, 0]; ada.footstepMode = false",
    };
    for (const auto& [rule, detail] : Play(lines, "")) ADD_FAILURE() << rule << ": " << detail;
    EXPECT_EQ(Record()->footsteps.EntryOf(4).duration, 78 * GetTicksPerFrame());
}

// Scripts move footsteps one by one: some lie far from the others until the last one is in its place. The
// feet then go as in a new gait: neither through a stair nor ahead of the body, behind it or aside.
TEST_F(ChosenGaits, SwingAsNewWhereFootstepsWereMovedOneByOne) {
    const auto move = [](const std::string& range, const std::string& footstep, const std::string& way) {
        return "for i in range " + range + " { k = kavel.getKey (stepsOf ada) (" + footstep +
               "); m = k.transform; p = m[4]; w = " + way +
               "\nk.transform = matrix3 m[1] m[2] m[3] [p[1] + w[1], p[2] + w[2], p[3]] }";
    };
    const std::pair<Lines, Lines> rows[] = {
        {{"addRow ada #run 14 1.2 1.2 0"}, {move("1 14", "i", "[0, 200]")}},
        {{"addRow ada #run 12 1.2 1.2 0"},
         {move("7 12", "i", "[200, 0]"), move("7 12", "19 - i", "[-200, 0]")}},
        {{"addRow ada #walk 14 0.51 0.51 0"},
         {move("5 14", "i", "[197, -223]"), move("5 14", "i", "[-197, 223]")}},
        {{"addRow ada #walk 10 0.77 0.77 0", "addRow ada #walk 6 0.7 0.7 18", "addRow ada #run 5 1.2 1.2 0"},
         {"closeGap ada 13 2"}},
        {{"addRow ada #walk 5 0.77 0.77 0", "addRow ada #walk 8 0.7 0.7 18"}, {"closeGap ada 6 2"}},
        {{"addRow ada #walk 5 0.77 0.77 0", "addRow ada #walk 8 0.7 0.7 -18"}, {"closeGap ada 7 2"}},
        // On the way to its next footstep the foot only had to be lifted a little.
        {{"addRow ada #walk 4 -0.44 -0.44 0", "addRow ada #walk 7 0.68 0.68 0"}, {"closeGap ada 3 2"}},
        // The last foot comes up beside the other one.
        {{"addRow ada #walk 6 0.5 0.5 25"}, {move("3 6", "i", "[40, 0]")}},
        {{"addRow ada #walk 6 0.35 0.35 25"}, {move("3 6", "i", "[100, 0]")}},
    };
    const auto feetFromHips = [] {
        std::vector<Vec> feet;
        for (int time = 0; time <= Record()->footsteps.GetEndTime(); time += GetTicksPerFrame()) {
            EvaluatePosture(*Record(), time, 1);
            RunForwardKinematics(*Record(), true);
            for (const LimbRecord& leg : Record()->legs)
                feet.push_back(leg.hand.worldMatrix.origin - leg.baseWorld.origin);
        }
        return feet;
    };
    for (auto [lines, edits] : rows) {
        SCOPED_TRACE(lines.back() + "; " + edits.back());
        lines.insert(lines.begin(), "ada = (kavel.createNew 180 0 [0, 0, 0]).controller");
        lines.push_back("makeMotion ada");
        Play(lines, "");
        for (const std::string& edit : edits) ASSERT_FALSE(DoLine(edit).refused) << edit;
        const std::vector<Vec> edited = feetFromHips();
        Renew(1, Record()->footsteps.count);
        const std::vector<Vec> made = feetFromHips();
        ASSERT_EQ(edited.size(), made.size());
        double farthest = 0;
        for (std::size_t i = 0; i < made.size(); ++i)
            farthest = std::max(farthest, Distance(edited[i], made[i]));
        EXPECT_LT(farthest, 0.22 * Record()->legs[0].totalLength);
    }
}

// Also where a foot stands until just before it lands on the next stair, or lands a moment after the other
// one and far below it.
TEST_F(ChosenGaits, GoEvenlyUpAndDownStairs) {
    constexpr double kHardest = 0.095;  // leg lengths and frames of a gait
    const Lines rows[] = {
        {"addRow ada #walk 8 0.75 0.75 18", "makeMotion ada", "step ada 4 end 10"},
        {"addRow ada #walk 8 0.75 0.75 -25", "makeMotion ada", "step ada 4 end 10"},
        {"rate 25", "addRow ada #run 4 1.75 1.75 0", "addRow ada #walk 5 0.44 0.44 -27", "makeMotion ada"},
    };
    for (Lines lines : rows) {
        SCOPED_TRACE(testing::PrintToString(lines));
        lines.insert(lines.begin(), "ada = (kavel.createNew 180 0 [0, 0, 0] legLinks:4).controller");
        Play(lines, "");
        const int frame = GetTicksPerFrame();
        const double frames = double(frame) / kGaitFrame;
        const auto heightAt = [](int time) {
            EvaluatePosture(*Record(), time, 1);
            return double(Record()->comMatrix.origin.y);
        };
        for (int time = frame; time < Record()->footsteps.GetEndTime(); time += frame) {
            const double turn = heightAt(time + frame) - 2 * heightAt(time) + heightAt(time - frame);
            EXPECT_LT(std::abs(turn) / (frames * frames), kHardest * Record()->legs[0].totalLength)
                << "at frame " << time / frame;
        }
    }
}

// Who deletes two footsteps and moves the others up has a shorter walk, whichever way they came there.
TEST_F(ChosenGaits, WalkAsMadeAnewWhereFootstepsWereMovedUpOneByOne) {
    const std::string later = "k = kavel.getKey s i; k.time = k.time - time\n";
    const std::string nearer =
        "k = kavel.getKey s i; m = k.transform; p = m[4]\n"
        "k.transform = matrix3 m[1] m[2] m[3] [p[1] - way, p[2], p[3]]\n";
    const std::string next = "}\nfor i in range first 11 {\n";
    struct Pose {
        Vec body;
        std::array<double, 2> knees;
    };
    const auto measure = [] {
        std::vector<Pose> poses;
        for (int time = 0; time <= Record()->footsteps.GetEndTime(); time += GetTicksPerFrame()) {
            EvaluatePosture(*Record(), time, 1);
            const auto kneeOf = [](int side) { return Record()->legs[side].current.joint[ElbowOrKnee]; };
            poses.push_back({Record()->comMatrix.origin, {kneeOf(0), kneeOf(1)}});
        }
        return poses;
    };
    const auto fastestKnee = [](const std::vector<Pose>& poses) {
        double fastest = 0;
        for (std::size_t i = 1; i < poses.size(); ++i)
            for (int side = 0; side < 2; ++side)
                fastest = std::max(fastest, std::abs(poses[i].knees[side] - poses[i - 1].knees[side]));
        return fastest;
    };
    for (const auto& [first, moves] : {std::pair{5, later + next + nearer}, std::pair{6, later + nearer}}) {
        SCOPED_TRACE(moves);
        Play({"ada = (kavel.createNew 180 0 [0, 0, 0]).controller", "addRow ada #walk 13 0.75 0.75 0",
              "makeMotion ada"},
             "");
        DoLine("first = " + std::to_string(first) +
               "; s = stepsOf ada; a = kavel.getKey s first; b = kavel.getKey s (first + 2)\n"
               "time = b.time - a.time; way = b.transform[4][1] - a.transform[4][1]\n"
               "ada.footstepMode = true; for i in range 1 2 { delete (kavel.getKey s first) }\n"
               "for i in range first 11 {\n" +
               moves + "}\nada.footstepMode = false");
        const std::vector<Pose> moved = measure();
        Renew(1, 11);
        const std::vector<Pose> anew = measure();
        ASSERT_EQ(moved.size(), anew.size());
        double elsewhere = 0;
        for (std::size_t i = 0; i < moved.size(); ++i)
            elsewhere = std::max<double>(elsewhere, Distance(moved[i].body, anew[i].body));
        EXPECT_LT(elsewhere, 0.05 * Record()->legs[0].totalLength);
        EXPECT_LT(fastestKnee(moved), 1.5 * fastestKnee(anew));
    }
}

// The body of a recorded person is as high as he was, whatever becomes of his footsteps. It sank to half its
// height where it was taken too far ahead of the feet, and a little whenever a foot rolled over its toes: up
// to a second beside the edit, where it leapt back.
TEST_F(ChosenGaits, GoAsHighAsRecordedOverEditedFootsteps) {
    const auto getLowest = [] {
        float lowest = INFINITY;
        for (int time = 0; time < Record()->footsteps.GetEndTime(); time += GetTicksPerFrame()) {
            EvaluatePosture(*Record(), time, 1);
            lowest = std::min(lowest, Record()->comMatrix.origin.y);
        }
        return lowest;
    };
    const Lines person = {
        "ada = (kavel.createNew 180 0 [0, 0, 0]).controller",
        "tolerance = mocap.fsExtractionTol; mocap.fsExtractionTol = 0.3",
        "mocap.fsExtractionMode = 1; mocap.loop = true; mocap.loopFrameCount = 2",
        "kavel.loadMocapFile ada \"person.bvh\"",
        "mocap.fsExtractionMode = 0; mocap.loop = false; mocap.fsExtractionTol = tolerance"};
    struct Edit {
        Lines lines;
        double sinks;  // at most, in leg lengths
    };
    const Edit edits[] = {
        {{"closeGap ada 2 4"}, 0.03},
        {{"steps = stepsOf ada; a = kavel.getKey steps 4; b = kavel.getKey steps 6; later = a.time - b.time; "
          "way = a.transform[4][2] - b.transform[4][2]; for i in range 1 2 { delete (kavel.getKey steps 4) }",
          "for i in range 1 5 { moveStepsFrom ada 4 (later / 5) [0, way / 5, 0] }"},
         0.08},
        {{"s = kavel.getKey (stepsOf ada) 8; s.duration = s.duration - 8f"}, 0.01},
    };
    for (const auto& [lines, sinks] : edits) {
        SCOPED_TRACE(lines.back());
        Begin();
        for (const std::string& line : person) DoLine(line);
        const float lowest = getLowest();
        for (const std::string& line : lines) DoLine(line);
        EXPECT_GT(getLowest(), lowest - sinks * Record()->legs[0].totalLength);
    }
}

// How much a foot's way changes within a frame at most, in leg lengths.
double GetHardestKick() {
    const auto feetAt = [](int time) {
        EvaluatePosture(*Record(), time, 1);
        RunForwardKinematics(*Record(), true);
        return std::array<Vec, 2>{Record()->legs[0].hand.worldMatrix.origin,
                                  Record()->legs[1].hand.worldMatrix.origin};
    };
    const int frame = GetTicksPerFrame(), end = Record()->footsteps.GetEndTime();
    double hardest = 0;
    for (int time = frame; time < end; time += frame) {
        const std::array<Vec, 2> last = feetAt(time - frame), now = feetAt(time),
                                 following = feetAt(time + frame);
        for (int side = 0; side < 2; ++side)
            hardest = std::max(hardest, Length(last[side] + following[side] - now[side] * 2));
    }
    return hardest / Record()->legs[0].totalLength;
}

// Where recorded footsteps are gone, and the others come nearer, each foot stayed where it had stood or went
// along with the body, whichever its key did: it leapt by most of a leg's length from one to the next.
TEST_F(ChosenGaits, GoEvenlyOverGapsInRecordingsThatGetShorter) {
    constexpr double kKick = 0.15;  // in leg lengths
    for (const int first : {3, 6}) {
        SCOPED_TRACE(first);
        Begin();
        const std::string step = std::to_string(first), next = std::to_string(first + 3);
        for (const std::string& line : {
                 std::string("ada = (kavel.createNew 180 0 [0, 0, 0]).controller"),
                 std::string("tolerance = mocap.fsExtractionTol; mocap.fsExtractionTol = 0.3"),
                 std::string("mocap.fsExtractionMode = 1; mocap.loop = true; mocap.loopFrameCount = 2"),
                 std::string("kavel.loadMocapFile ada \"person.bvh\""),
                 std::string("mocap.fsExtractionMode = 0; mocap.loop = false; "
                             "mocap.fsExtractionTol = tolerance"),
                 "steps = stepsOf ada; a = (kavel.getKey steps " + step +
                     ").transform[4]; b = (kavel.getKey steps " + next + ").transform[4]",
                 "for i in range 1 3 { delete (kavel.getKey steps " + step + ") }",
                 "moveStepsFrom ada " + step + " 0t [a[1] - b[1], a[2] - b[2], 0]",
             })
            DoLine(line);
        EXPECT_LT(GetHardestKick(), kKick);
    }
}

// A foot whose footsteps are all gone goes along with the body. Where it had stood on them it stayed behind
// when the others came nearer, and leapt by more than a leg's length.
TEST_F(ChosenGaits, GoOnOneFootWhereTheOtherHasLostItsFootsteps) {
    constexpr double kLeap = 0.2;  // in leg lengths, beside the hip in a frame
    const Lines rows[] = {
        {"ada = (kavel.createNew 180 0 [0, 0, 0]).controller",
         "tolerance = mocap.fsExtractionTol; last = mocap.endFrame; mocap.fsExtractionTol = 0.3",
         "mocap.fsExtractionMode = 1; mocap.loop = false; mocap.endFrame = 89f",
         "kavel.loadMocapFile ada \"person.bvh\"",
         "mocap.fsExtractionMode = 0; mocap.fsExtractionTol = tolerance; mocap.endFrame = last",
         "for i in range 1 5 { delete (kavel.getKey (stepsOf ada) 2) }",
         "moveStepsFrom ada 2 0t [0, 270, 0]"},
        {"rate 25", "ada = (kavel.createNew 1.8 0 [0, 0, 0]).controller", "addRow ada #jump 4 1.2 1.2 0",
         "makeMotion ada", "delete (kavel.getKey (stepsOf ada) 2)", "delete (kavel.getKey (stepsOf ada) 3)",
         "moveStepsFrom ada 2 -7f [0, 0, 0]"},
    };
    for (const Lines& row : rows) {
        SCOPED_TRACE(row[1]);
        Begin();
        for (const std::string& line : row) DoLine(line);
        SkeletonRecord& rig = *Record();
        ASSERT_EQ(rig.footsteps.count, 2);
        const LimbRecord& leg = rig.legs[rig.footsteps.sideLists[0].empty() ? 0 : 1];
        ASSERT_TRUE(rig.footsteps.sideLists[&leg - rig.legs].empty());
        const auto footAt = [&](int time) {
            EvaluatePosture(rig, time, 1);
            RunForwardKinematics(rig, true);
            return leg.hand.worldMatrix.origin - leg.baseWorld.origin;
        };
        double farthest = 0;
        const int frame = GetTicksPerFrame();
        for (int time = rig.footsteps.GetStartTime() + frame; time <= rig.footsteps.GetEndTime();
             time += frame)
            farthest = std::max(farthest, Distance(footAt(time), footAt(time - frame)));
        EXPECT_LT(farthest, kLeap * leg.totalLength);
    }
}

}  // namespace
