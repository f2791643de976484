// Each usual edit of footsteps on its own, on every gait and beside poses: feet keep to their footsteps. What
// a day's work looks like as a whole is seen in `../usual_work`.
#include <algorithm>
#include <cmath>
#include <map>
#include <span>
#include <string>

#include "tests/fixtures/random_rows.h"
#include "tests/random_gaits/edits.h"
#include "tests/random_gaits/played_gaits.h"

namespace {

// Each test line goes by the name `ada`, which this one sets, so it has to be played first on
// every fresh scene.
const Lines kFigure = {"ada = (kavel.createNew 180 0 [0, 0, 0]).controller"};

// The rows stand here without `makeMotion`, since the test adds it once behind them. So the three
// rows of the last gait become one motion together.
const std::map<std::string, Lines> kGaits = {
    {"walk", {"addRow ada #walk 10 0.75 0.75 0"}},
    {"run", {"addRow ada #run 10 1.4 1.4 0"}},
    {"jump", {"addRow ada #jump 8 1.4 1.4 0"}},
    {"walk, run and walk",
     {"addRow ada #walk 5 0.75 0.75 0", "addRow ada #run 5 1.3 1.3 0", "addRow ada #walk 4 0.75 0.75 0"}},
};

// Each pose is a single line that is played after `makeMotion`, so it changes keys of a finished
// walk: a hand, the body lowered by 22, the body shifted by 12, and a foot.
const Lines kPoses = {
    "within animate:true time:50f { h = kavel.getNode ada #rarm link:4; "
    "kavel.setTransform h #pos [h.position[1] + 20, h.position[2], h.position[3] + 60] true }",
    "within animate:true time:50f { b = kavel.getNode ada #vertical; p = kavel.getTransform b #pos; "
    "kavel.setTransform b #pos [p[1], p[2], p[3] - 22] true }",
    "within animate:true time:50f { b = kavel.getNode ada #vertical; p = kavel.getTransform b #pos; "
    "kavel.setTransform b #pos [p[1], p[2] + 12, p[3]] true }",
    "within animate:true time:70f { f = kavel.getNode ada #rleg link:3; "
    "kavel.setTransform f #pos [f.position[1] + 15, f.position[2], f.position[3] + 30] true }",
};

// An entry is one edit, and its lines belong together. Rows that are added or inserted move the
// figure only after `makeMotion`. The steps named go up to 8, so what is edited needs more steps
// than a short recording may have.
const Lines kEdits[] = {
    {"addRow ada #walk 4 0.75 0.75 0", "makeMotion ada"},
    {"addRow ada #run 4 1.3 1.3 0", "makeMotion ada"},
    {"insertSteps ada 5 2", "makeMotion ada"},
    {"step ada 5 move 0 15 0"},
    {"step ada 5 move 20 0 0"},
    {"step ada 5 move 0 0 12"},
    {"step ada 5 turn 0 0 25"},
    {"step ada 5 time 2"},
    {"step ada 5 end 3"},
    {"step ada 5 end -3"},
    {"moveStepsFrom ada 6 6f [0, 0, 0]", "ada.footstepMode = false"},
    {"delete (kavel.getKey (stepsOf ada) 5)"},
    {"closeGap ada 5 2"},
    {"paste ada 3 6 8"},
    {"bendPath ada 3 7 8"},
    {"scalePath ada 3 7 85"},
};

// The same kinds of edits with lower numbers: no line here names a step above 4.
const Lines kEditsOfShortWalks[] = {
    {"step ada 3 move 0 12 0"},
    {"step ada 3 move 12 0 0"},
    {"step ada 3 turn 0 0 20"},
    {"step ada 3 time 2"},
    {"step ada 3 time -2"},
    {"step ada 3 end 2"},
    {"step ada 3 end -2"},
    {"moveStepsFrom ada 4 5f [0, 0, 0]", "ada.footstepMode = false"},
    {"delete (kavel.getKey (stepsOf ada) 3)"},
    {"closeGap ada 3 1"},
    {"paste ada 2 3 4"},
};

class UsualEdits : public RandomGaits {
  protected:
    // Sizes of faults are shares of what is allowed, so 1.05 lets a foot or knee be 5 percent over
    // before the test fails.
    static constexpr double kSeen = 1.05;  // of what is allowed

    // Every edit starts from a new scene, so no edit sees what another left. `hovering` replaces
    // the limit for feet that hover and for no other kind of fault.
    static void ExpectSoundAfterEach(std::span<const Lines> edits, const Lines& made,
                                     double hovering = kSeen) {
        for (const Lines& edit : edits) {
            SCOPED_TRACE(edit[0]);
            Begin();
            for (const Lines& lines : {kFigure, made, edit})
                for (const std::string& line : lines) DoLine(line);
            // Without a record there is nothing to measure. The assertion leaves this function, so
            // the edits behind it aren't tried either.
            ASSERT_TRUE(Record());
            for (const GaitFault& fault : FaultsNow())
                EXPECT_LT(fault.size, KindOf(fault) == "foot hovers" ? hovering : kSeen) << Told(fault);
        }
    }
};

TEST_F(UsualEdits, LeaveGaitsSound) {
    for (const auto& [name, rows] : kGaits) {
        SCOPED_TRACE(name);
        // The map is constant, so `makeMotion` goes into a copy of its rows.
        Lines made = rows;
        made.push_back("makeMotion ada");
        ExpectSoundAfterEach(kEdits, made);
    }
}

TEST_F(UsualEdits, LeaveAWalkWithAPoseSound) {
    for (const std::string& pose : kPoses) {
        SCOPED_TRACE(pose);
        ExpectSoundAfterEach(kEdits, {"addRow ada #walk 10 0.75 0.75 0", "makeMotion ada", pose});
    }
}

TEST_F(UsualEdits, LeaveARecordingSound) {
    // The body stays as high as it was recorded: a leg that is too short for its last frame leaves in it.
    constexpr double kLeaves = 2;
    ExpectSoundAfterEach(kEditsOfShortWalks, {"record ada 1"}, kLeaves);
}

// They run there as they would anywhere.
TEST_F(UsualEdits, MakeFootstepsInFrontOfAMotionFly) {
    Begin();
    // The first run is moved to 90f before the second is added at 0f, so there is room in front of
    // it. The second `makeMotion` then has to fill in the new steps beside a motion that exists.
    for (const char* line :
         {"ada = (kavel.createNew 180 0 [0, 0, 0]).controller", "addRow ada #run 6 1.4 1.4 0",
          "makeMotion ada", "moveStepsFrom ada 1 90f [900, 0, 0]", "addRowAt ada #run 6 0f",
          "makeMotion ada"})
        DoLine(line);
    // How far the body goes up and down from the start of one footstep until just before the start
    // of another. It poses the record anew at each frame, since the height is read from what was
    // evaluated last.
    const auto rise = [](int first, int last) {
        double lowest = INFINITY, highest = 0;
        for (int time = Record()->footsteps.EntryOf(first).start;
             time < Record()->footsteps.EntryOf(last).start; time += GetTicksPerFrame()) {
            EvaluatePosture(*Record(), time);
            lowest = std::min<double>(lowest, Record()->comMatrix.origin.y);
            highest = std::max<double>(highest, Record()->comMatrix.origin.y);
        }
        return highest - lowest;
    };
    // Six steps and six more. This has to hold before `rise` looks up steps as far as number 10.
    ASSERT_EQ(Record()->footsteps.count, 12);
    // Steps 2 to 5 lie in the new run and 7 to 10 in the old one. If the old body rises by 10, the
    // new one has to rise by more than 5; one that slides along level fails.
    EXPECT_GT(rise(2, 5), rise(7, 10) / 2);
}

}  // namespace
