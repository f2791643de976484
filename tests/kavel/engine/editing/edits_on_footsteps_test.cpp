// Whatever changes a motion on footsteps leaves it on them, and notes where each key lies there. A place that
// wasn't noted shows at the next edit: something is elsewhere once footsteps were moved away and back.
//
// A new row is one entry: its name, a motion of `ada`, and what is done to it, in the lines of random edits.
#include <gtest/gtest.h>

#include <algorithm>
#include <ostream>
#include <string>

#include "tests/fixtures/people.h"
#include "tests/fixtures/random_rows.h"
#include "tests/random_gaits/played_gaits.h"

namespace {

// Poses lie beside what the footsteps alone give, so that a lost place is seen.
const Lines kWalk = {"addRow ada #walk 10 0.75 0.75 0", "makeMotion ada",
                     "move (kavel.getNode ada #vertical) [0, 10, -5] 50f",
                     "move (kavel.getNode ada #rleg link:3) [5, -10, 15] 70f"};
// Without poses of its own. The rows that move a footstep far away start from this one.
const Lines kPlainWalk = {"addRow ada #walk 10 0.75 0.75 0", "makeMotion ada"};
const Lines kRun = {"addRow ada #run 10 1.4 1.4 0", "makeMotion ada",
                    "move (kavel.getNode ada #vertical) [0, 10, -5] 48f"};
const Lines kJumps = {"addRow ada #jump 8 1.4 1.4 0", "makeMotion ada"};
const Lines kStairs = {"addRow ada #walk 10 0.75 0.75 15", "makeMotion ada"};
// The leg is copied while the run still exists. Then the run is cleared and a walk made, so that
// `leg` holds keys whose times and places were made for other footsteps. The row that uses this
// pastes them.
const Lines kWalkAndTheLegOfARun = {
    "addRow ada #run 10 1.4 1.4 0",
    "makeMotion ada",
    "copies = kavel.createCopyCollection ada \"Legs\"",
    "leg = kavel.copyKavTrack ada copies #[kavel.getNode ada #lleg] #snapNone",
    "kavel.clearAllAnimation ada",
    "addRow ada #walk 10 0.75 0.75 0",
    "makeMotion ada",
};

// An empty `edit` skips the check that something changed, and an empty `back` the check that all
// is as before. A row needs at least one of them, or it tests nothing beyond the lines in `made`.
struct Row {
    const char* name;
    Lines made;
    Lines edit;       // which is seen
    Lines back = {};  // leads back to the motion, or leaves it as it is
};

// Names become names of tests, so they must differ from each other and hold nothing but letters,
// digits and spaces. Where `back` undoes a factor it uses the inverse, as in 1.2 and then (1 /
// 1.2), because the lines work on the figure as the edit left it.
const Row kRows[] = {
    // Footsteps
    {"gravity is halved under jumps",
     kJumps,
     {"ada.gravAccel = ada.gravAccel / 2"},
     {"ada.gravAccel = ada.gravAccel * 2"}},
    {"a flight becomes free form", kRun, {"gap ada 40"}, {"gap ada 40"}},
    {"a walk goes on while a hand holds a box",
     kWalk,
     {"hand = kavel.getNode ada #larm link:4", "box = newBox [10, 10, 10]",
      "within time:60f { box.position = hand.position }", "click ada 0.3", "ada.osObject = box",
      "for t in #[60f, 75f] { within animate:true time:t { kavel.setPlantedKey hand } }",
      "addRow ada #walk 4 0.75 0.75 0", "makeMotion ada"}},
    {"footsteps are deleted at both ends and in between",
     kWalk,
     {"for i in #[10, 9, 6, 1] { delete (kavel.getKey (stepsOf ada) i) }"}},
    {"somebody taller walks on footsteps of a file",
     kWalk,
     {"kavel.saveStpFile ada \"way.stp\"", "grow ada 1.2 3", "kavel.loadStpFile ada \"way.stp\""}},
    {"footsteps are pasted behind the others", kWalk, {"paste ada 4 5 10"}},
    {"footsteps are pasted between others", kWalk, {"paste ada 3 6 7"}},

    // Keys
    {"a point of the path is dragged", kWalk, {"point ada 7 0 15 0"}},
    {"the path is bent",
     kWalk,
     {"panel motion", "click ada 13.0", "kavel.selectKeys (kavel.getHorizontalControl ada) 70f 90f",
      "spin 138 1435 20"}},
    {"the path is blurred", kWalk, {"KavFilter.posBlurring #[ada.rootNode] 15 1 (interval 60f 150f)"}},
    {"a foot lands earlier", kWalk, {"keys ada 5.2 10 -3"}},
    {"a foot is let go before it leaves",
     kWalk,
     {"within animate:true time:86f { kavel.setFreeKey (kavel.getNode ada #rleg link:3) }"}},
    {"a swing loses its keys", kWalk, {"section ada 5.2 thin 64 10"}},
    {"a pose over stairs is deleted",
     kStairs,
     {},
     {"move (kavel.getNode ada #rleg link:3) [5, 0, 15] 70f", "section ada 5.2 thin 70 1"}},
    {"a walk gets the leg of a run",
     kWalkAndTheLegOfARun,
     {"kavel.pasteKavTrack ada leg false false false false"}},

    // Layers
    {"a crouch on a layer is collapsed", kWalk, {"lowerOnLayer ada 80f 15", "kavel.collapseAtLayer ada 0"}},
    {"a layer is collapsed that lasts longer than the walk",
     kWalk,
     {"swayOnLayer ada 80f 10", "kavel.setCurrentLayer ada 1", "move ada.rootNode [0, 0, -10] 200f",
      "kavel.setCurrentLayer ada 0", "kavel.collapseAtLayer ada 0"}},

    // Free form
    {"a walk gets its footsteps back",
     kWalk,
     {},
     {"kavel.convertToFreeForm ada", "kavel.convertToFootSteps ada"}},
    {"a run is posed in free form",
     kRun,
     {"kavel.convertToFreeForm ada", "move ada.rootNode [0, -10, -5] 78f", "kavel.convertToFootSteps ada"}},
    {"stairs become level", kStairs, {"kavel.convertToFreeForm ada", "kavel.convertToFootSteps ada"}},

    // Recordings
    {"a recording brings footsteps", kWalk, {"record ada 1"}},
    {"a recording with few keys is put on the ground",
     kWalk,
     {"mocap.fsConversionMode = 1; mocap.fsUseFlatten = true", "record ada 1",
      "mocap.fsConversionMode = 0; mocap.fsUseFlatten = false"}},
    {"a recording goes on footsteps that are there", kWalk, {"record ada 2"}},
    {"a recording comes again where its footsteps were moved",
     {"record ada 1"},
     {"step ada 0 move 50 50 0", "ada.footstepMode = false", "record ada 2"}},

    // Figures
    {"a figure grows", kWalk, {"grow ada 1.2 3"}, {"grow ada (1 / 1.2) 3"}},
    {"legs get another link", kWalk, {"grow ada 1 4"}, {"grow ada 1 3"}},
    {"feet become thicker",
     kWalk,
     {"reshape ada #[#lleg, #rleg] 3 1.5 1 1"},
     {"reshape ada #[#lleg, #rleg] 3 (1 / 1.5) 1 1"}},

    // The whole motion
    {"a walk is mirrored", kWalk, {"kavel.mirror ada"}, {"kavel.mirror ada"}},
    {"a scene is opened", kWalk, {}, {"fetch"}},
    {"a motion is loaded", kWalk, {}, {"reload ada"}},
    {"the frame rate changes", kWalk, {"rate 25"}, {"rate 30"}},

    // The body comes down to where its legs reach a footstep, but only for as long as that is far away.
    {"a figure changes while a footstep is far away",
     kPlainWalk,
     {"step ada 6 move 30 30 0", "grow ada 1.1 4", "grow ada (1 / 1.1) 3"},
     {"step ada 6 move -30 -30 0"}},
    {"a motion is loaded while a footstep is far away",
     kPlainWalk,
     {"step ada 6 move 30 30 0", "ada.footstepMode = false", "reload ada"},
     {"step ada 6 move -30 -30 0"}},
    {"hips are keyed while a footstep is far away",
     kPlainWalk,
     {"step ada 6 move 30 30 0", "ada.footstepMode = false",
      "within time:80f { kavel.setKey (kavel.getNode ada #pelvis) false false false }"},
     {"step ada 6 move -30 -30 0"}},
};

// gtest finds this function by the type of its argument and shows the name when a row fails, in
// place of the bytes of the struct.
void PrintTo(const Row& row, std::ostream* out) {
    *out << row.name;
}

// DoAll runs script lines and Edit adds two checks to them: the gait has no faults, and the keys
// find back to their places after a footstep was moved. The test itself compares the motions that
// Edit returns with the one that it started from.
class EditsOnFootsteps : public PanelTest, public testing::WithParamInterface<Row> {
  protected:
    // A static local is made once and lasts until the program ends, so a repeated suite goes on
    // with the same folder.
    static void SetUpTestSuite() { static const OwnFolder files; }  // the host stays in its first one

    static void DoAll(const Lines& lines) {
        for (const std::string& line : lines) {
            const Outcome outcome = DoLine(line);
            // A line that was refused or that asked something fails the test with its answer, but
            // the lines behind it still run. The first message is therefore the one to look at,
            // since later ones may follow from it.
            EXPECT_FALSE(outcome.refused || outcome.asked) << line << ": " << outcome.answer;
        }
    }

    // And looks at it.
    static Motion Edit(const Lines& lines) {
        DoAll(lines);
        // A fault of size 1 is just at its limit, so this lets faults pass that are up to five
        // percent beyond it.
        constexpr double kSeen = 1.05;  // of what is allowed
        for (const GaitFault& fault : FaultsNow()) EXPECT_LT(fault.size, kSeen) << Told(fault);

        // Constructing a Motion takes the motion as it is at this moment. This one has to be taken
        // before the footstep moves, as it is both what the next check compares with and what the
        // caller gets.
        const Motion motion;
        // The two moves add up to nothing, but each makes the keys follow. A key whose place on
        // the footsteps was noted comes back to where it was, while one with a wrong place ends up
        // elsewhere.
        DoAll({"step ada 0 move 0 10 0", "step ada 0 move 0 -10 0"});
        const Sight moved = Motion().ChangeSince(motion);
        EXPECT_LE(moved.size, kUnseen) << "once footsteps are back, at frame " << moved.frame;
        // What is returned is from before the two moves, so a small rest that they leave doesn't
        // enter the comparisons of the caller.
        return motion;
    }
};

TEST_P(EditsOnFootsteps, LeaveTheMotionOnThem) {
    const auto& [name, made, edit, back] = GetParam();
    Begin();
    // The lines of all rows speak of `ada`, so this has to come before any of them.
    run_script("ada = (kavel.createNew 180 0 [0, 0, 0]).controller");
    DoAll(made);
    // Taken once the motion is made, since both comparisons below refer to it.
    const Motion before;
    if (!edit.empty()) {
        // An edit without effect would pass all other checks, so the change has to be large enough
        // to be seen.
        EXPECT_GT(Edit(edit).ChangeSince(before).size, kUnseen) << "nothing happens";
    }
    if (!back.empty()) {
        // These lines run on top of the edit, if there was one, and have to undo it. With an empty
        // edit they have to leave the motion as it was made, as when a scene is fetched or a
        // motion reloaded.
        const Sight changed = Edit(back).ChangeSince(before);
        EXPECT_LE(changed.size, kUnseen) << "once all is as before, at frame " << changed.frame;
    }
}

// gtest takes no spaces in names of tests, so "the path is bent" becomes the_path_is_bent.
INSTANTIATE_TEST_SUITE_P(Rows, EditsOnFootsteps, testing::ValuesIn(kRows), [](const auto& info) {
    std::string name = info.param.name;
    std::ranges::replace(name, ' ', '_');
    return name;
});

}  // namespace
