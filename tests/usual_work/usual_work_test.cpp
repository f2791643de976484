// An animator's usual work, and what anybody would see go wrong in it. Each row is played from its first
// click to its last, then the whole motion is looked at.
//
// A new row is one entry: its name, how people move in it, and a script for `ada`, who stands there already.
// What a second script does must not be seen.
#include <gtest/gtest.h>

#include <algorithm>
#include <string>

#include "tests/fixtures/gait_functions.h"
#include "tests/fixtures/people.h"
#include "tests/fixtures/plugin_test.h"
#include "tests/fixtures/random_rows.h"

namespace {

// The floor of a recording rises by 6 in 90 frames. In 60 of them one sees that.
constexpr People kDriftingFloor = {.legs = kWalking.legs, .body = kWalking.body, .flight = 60, .pace = 2};

// Who walks on over a gap hops.
constexpr People kHopping = {
    .legs = kWalking.legs, .body = kWalking.body, .flight = kRunning.flight, .pace = 2};
// From a leap onto one foot.
constexpr People kLanding = {
    .legs = kRunning.legs, .body = 8 * kGravity, .flight = kRunning.flight, .pace = 2};

// Who rises by 27 is in the air for 14 frames.
constexpr People kJumping = {.legs = kRunning.legs, .body = kRunning.body, .flight = 14, .pace = 2};

// One row of the table. The test takes it apart with a structured binding that goes by position,
// so a field that is added, removed or moved here has to be followed there. The rows in `kDay`
// fill the fields in this order too, without naming them.
struct Work {
    // Becomes the last part of the test's name, with underscores for spaces. GoogleTest accepts
    // only letters, digits and underscores there, and no name twice, so keep to words and spaces
    // and make it unique in the table.
    const char* name;
    // The limits by which the motion is judged, not the gait that is played. "two keys hold a
    // crouch in a walk" walks but is measured with `kRunning`. `legs`, `body` and `flight` are
    // upper limits, `pace` is a lower one.
    People people;
    // Runs when the functions of `kTools` exist and the global `ada` is set. It may put another
    // figure into `ada`, as the row with the bow does after it has reset the scene; what follows
    // then works on that one.
    const char* script;
    // Runs between the two looks at the motion. It may change how the motion is stored, such as
    // mirroring it twice or collapsing a layer, as long as the figure ends up moving as before.
    // Rows without such a step leave it out.
    const char* unseen = "";
};

// Shorthand for the rows, all of it working on the global `ada`. `go` appends footsteps and makes
// their motion at once, so two calls in a row give one longer path. `turn` multiplies the node's
// rotation a by b, as the quaternion product a*b with w as fourth element; (0.2588 0 0 0.9659) is
// 30 degrees about x, and the same with -0.2588 takes it back. `finish` saves and then clears, so
// the next `go` starts from nothing. `mix` returns its track, so that a row can go on to change
// the track or its clips.
constexpr const char* kTools = R"(
function go gait count {
    ada.footstepMode = true
    row = kavel.getMultipleFSParams gait
    row.numFootsteps = count
    kavel.addMultipleFootprints ada row
    makeMotion ada
}
function hand side { kavel.getNode ada side link:4 }
function foot side { kavel.getNode ada side link:3 }
function turn node b frame {
    within animate:true time:frame {
        a = kavel.getTransform node #rotation
        x = b[4]*a[1] + a[4]*b[1] + a[2]*b[3] - a[3]*b[2]
        y = b[4]*a[2] + a[4]*b[2] + a[3]*b[1] - a[1]*b[3]
        z = b[4]*a[3] + a[4]*b[3] + a[1]*b[2] - a[2]*b[1]
        kavel.setTransform node #rotation (quat x y z (a[4]*b[4] - a[1]*b[1] - a[2]*b[2] - a[3]*b[3])) true
    }
}
function finish file {
    kavel.saveKavFile ada file
    kavel.clearAllAnimation ada
}
function clip file { newSnippet ada.motionFlow file [20, 20] }
function flow clips {
    way = addScript ada.motionFlow "way"
    ada.motionFlow.activeScript = way
    for each in clips { addSnippet way each }
    ada.motionMode = true
    computeAnimation ada.motionFlow
}
function mix files {
    appendTrackgroup ada.mixer
    track = getTrack (getTrackgroup ada.mixer 1) 1
    track.tracktype = #transtrack
    for file in files { appendClip track file true 0f }
    ada.mixerMode = true
    track
}
)";

// Rows don't build on each other's files, though several use the same names: whoever reads
// "run.kav" or "walk.kav" has saved it earlier in the same script. Keep it so, or a row will
// depend on which others ran before it. Where two clips are needed, the order is go, finish, go,
// finish, since `finish` empties the figure for the next gait.
const Work kDay[] = {
    // Footsteps
    {"a walk goes on", kWalking, R"(
        go #walk 6
        go #walk 6)"},
    {"a run goes on from a jump", kJumping, R"(
        go #run 4
        go #jump 2
        go #run 4)"},
    {"footsteps are retimed while new ones wait for their motion", kWalking, R"(
        go #walk 12
        insertSteps ada 4 2
        later = kavel.getKey (stepsOf ada) 11
        later.time = later.time + 2f
        makeMotion ada)"},
    {"a gap closes beside a pose of the body", kWalking, R"(
        go #walk 12
        move ada.rootNode [0, 10, 0] 50f
        closeGap ada 5 4)"},
    {"a gap closes over two crouches", kRunning, R"(
        go #walk 12
        move ada.rootNode [0, 0, -10] 48f
        move ada.rootNode [0, 0, -5] 62f
        closeGap ada 4 2)"},
    {"a gap closes over a pose in a run", kRunning, R"(
        go #run 10
        move ada.rootNode [0, 10, 0] 74f
        closeGap ada 5 2)"},
    {"a gap closes behind a kick", kWalking, R"(
        go #walk 10
        for frame in #[54f, 57f] { move (foot #lleg) [0, 0, 8] frame }
        closeGap ada 5 2)"},
    {"a gap closes behind a kick from a layer", kRunning, R"(
        go #walk 6
        go #run 6
        kavel.createLayer ada 1 "kick"
        for frame in #[44f, 64f] { within animate:true time:frame { kavel.setKey (foot #lleg) true true true } }
        move (foot #lleg) [5, -5, 15] 54f
        kavel.collapseAtLayer ada 0
        closeGap ada 5 2)"},
    {"footsteps come later", kWalking, R"(
        go #walk 12
        for i in #[6, 12] {
            step = kavel.getKey (stepsOf ada) i
            step.time = step.time + 4f
        })"},
    {"a walk goes on where a footstep was deleted", kHopping, R"(
        go #walk 12
        delete (kavel.getKey (stepsOf ada) 6)
        (kavel.getKey (stepsOf ada) 5).duration = 23f)"},
    {"strides become longer under a pose of the body", kRunning, R"(
        go #walk 12
        move ada.rootNode [0, 0, -5] 64f
        scalePath ada 4 12 140)"},
    {"who was lifted in a run stands longer", kLanding, R"(
        go #run 8
        move (kavel.getNode ada #vertical) [0, 0, 8] 40f
        ada.footstepMode = true
        step = kavel.getKey (stepsOf ada) 4
        step.duration = step.duration + 8f
        ada.footstepMode = false)"},

    // Poses
    {"the hips sway from pose to pose over a gap that closes", kWalking, R"(
        go #walk 10
        for frame in #[50f, 57f, 64f] { move (kavel.getNode ada #horizontal) [0, 6, 0] frame }
        closeGap ada 5 2)"},
    {"two keys hold a crouch in a walk", kRunning, R"(
        go #walk 8
        for frame in #[46f, 51f] { move (kavel.getNode ada #vertical) [0, 0, -12] frame })"},
    {"the spine is posed where footsteps were retimed", kWalking, R"(
        go #walk 8
        ada.footstepMode = true
        step = kavel.getKey (stepsOf ada) 5
        step.duration = step.duration + 2f
        ada.footstepMode = false
        turn (kavel.getNode ada #spine) (quat 0 0.2588 0 0.9659) 85f)"},
    {"a pose is pasted the other way round", kWalking, R"(
        go #walk 10
        poses = kavel.createCopyCollection ada "Poses"
        within time:45f { pose = kavel.copyKavPose ada poses #snapNone }
        within animate:true time:60f { kavel.pasteKavPose ada pose true #pstDefault false false false false })"},
    {"a walk is mirrored twice", kWalking, R"(
        go #walk 10
        move (hand #rarm) [20, 0, 50] 45f)",
     R"(
        kavel.mirror ada
        kavel.mirror ada)"},
    {"a bow gets angles", kStanding, R"(
        resetScene()
        ada = (kavel.createNew 180 (-90) [0, 0, 0]).controller
        for side in #[#lleg, #rleg] { within time:0f { kavel.setSlidingKey (foot side) } }
        within time:0f { kavel.setKey ada.rootNode true true true }
        turn ada.rootNode (quat 0.2588 0 0 0.9659) 20f
        turn ada.rootNode (quat (-0.2588) 0 0 0.9659) 40f)",
     R"(
        kavel.setEulerActive ada.rootNode #xyz)"},
    {"all parts get a key while the feet are planted", kStanding, R"(
        for side in #[#lleg, #rleg] {
            within time:0f { kavel.setSlidingKey (foot side) }
            within time:60f { kavel.setPlantedKey (foot side) }
        }
        for frame in #[0f, 40f, 60f] { within time:frame { kavel.setKey ada.rootNode true true true } }
        move ada.rootNode [0, 20, 0] 20f)",
     R"(
        for part in #[#larm, #rarm, #lleg, #rleg, #spine, #head, #pelvis, #horizontal] {
            (kavel.getNode ada part).selected = true
        }
        within time:20f { kavel.setSelectedKey ada }
        kavel.mirror ada
        kavel.mirror ada)"},
    {"a foot gets a key while she rises in a walk", kRunning, R"(
        go #walk 8
        move ada.rootNode [0, 0, 8] 50f)",
     R"(
        within time:50f { kavel.setKey (foot #rleg) true true true })"},
    {"a hand holds the sword that it carries", kStanding, R"(
        ada.figureMode = true
        ada.prop1Exists = true
        ada.figureMode = false
        sword = kavel.getNode ada #prop1
        within animate:true time:0f { kavel.setKey sword true true true }
        for frame in #[0f, 30f, 60f] { within animate:true time:frame { kavel.setKey (hand #rarm) true true true } }
        move (hand #rarm) [20, 0, 60] 30f)",
     R"(
        (hand #rarm).selected = true
        ada.osObject = sword
        for frame in #[0f, 30f, 60f] { within time:frame { kavel.setPlantedKey (hand #rarm) } })"},

    // Layers
    {"a crouch on a layer is collapsed", kWalking, R"(
        go #walk 10
        kavel.createLayer ada 1 "lower"
        for frame in #[30f, 90f] { within animate:true time:frame { kavel.setKey ada.rootNode true true true } }
        move ada.rootNode [0, 0, -10] 60f
        for side in #[#lleg, #rleg] { kavel.setLimbRetargetState (foot side) true }
        kavel.RetargetToBaseLayer ada false
        kavel.collapseAtLayer ada 0)"},
    {"a run is placed elsewhere by a layer", kRunning, R"(
        go #run 8
        kavel.createLayer ada 1 "place"
        move ada.rootNode [30, 20, 0] 50f)",
     R"(
        kavel.collapseAtLayer ada 0)"},
    {"a layer is collapsed while the head glances at something", kStanding, R"(
        ball = newBox [10, 10, 10]
        ball.position = [200, 200, 160]
        head = kavel.getNode ada #head
        for frame in #[0f, 30f, 60f] { within animate:true time:frame { kavel.setKey head true true true } }
        ada.headObject = ball
        (kavel.getKey head.controller 2).headBlend = 0.7)",
     R"(
        kavel.createLayer ada 1 "hand"
        within animate:true time:20f { kavel.setKey (hand #rarm) true true true }
        kavel.collapseAtLayer ada 0)"},

    // Recordings
    {"a recorded walk is smoothed", kWalking, R"(
        record ada 1
        leg = #[kavel.getNode ada #lleg link:1, kavel.getNode ada #lleg link:2, foot #lleg]
        KavFilter.advAngSmoothing leg 7 1 (interval 0f 90f))"},
    {"a recording goes on", kWalking, R"(
        mocap.endFrame = 68f
        record ada 1
        go #walk 6)"},
    {"two steps are put into a recording", kWalking, R"(
        record ada 1
        insertSteps ada 3 2
        makeMotion ada)"},
    {"a gap closes in a recording", kWalking, R"(
        record ada 1
        closeGap ada 4 2)"},

    // Clips
    {"recordings with a drifting floor flow", kDriftingFloor, R"(
        record ada 0
        kavel.createLayer ada 1 "drift"
        for frame in #[0f, 90f] { within animate:true time:frame { kavel.setKey ada.rootNode true true true } }
        move ada.rootNode [0, 0, 6] 90f
        kavel.collapseAtLayer ada 0
        finish "person.kav"
        person = clip "person.kav"
        flow #[person, person, person, person])"},
    {"a cycle is repeated", kRunning, R"(
        go #run 12
        kavel.convertToFreeForm ada
        kavel.saveKavFileSegment ada "cycle.kav" 45f 75f
        kavel.clearAllAnimation ada
        cycle = clip "cycle.kav"
        flow #[cycle, cycle, cycle, cycle, cycle, cycle]
        again = cycle.transitions[1].tranInfos[1]
        again.sourceStart = cycle.end
        again.destStart = cycle.start
        again.length = 0
        computeAnimation ada.motionFlow)"},
    {"a short run flows between two walks", kRunning, R"(
        go #run 7
        finish "run.kav"
        go #walk 8
        finish "walk.kav"
        walk = clip "walk.kav"
        flow #[walk, clip "run.kav", walk])"},
    {"a track keeps heights", kRunning, R"(
        go #run 8
        finish "run.kav"
        (mix #["run.kav", "run.kav", "run.kav", "run.kav", "run.kav", "run.kav"]).transPreserveHgt = true)"},
    {"a clip is cut off and the next one added", kWalking, R"(
        go #walk 8
        finish "walk.kav"
        track = mix #["walk.kav"]
        first = getClip track 1
        first.trimend = first.transInpt + 3f
        appendClip track "walk.kav" true 0f)"},
    {"clips are apart", kRunning, R"(
        go #run 8
        finish "run.kav"
        go #walk 8
        finish "walk.kav"
        moveClip (getClip (mix #["walk.kav", "run.kav"]) 2) 90f)"},
    {"a mix becomes keys", kRunning, R"(
        go #run 8
        finish "run.kav"
        go #walk 8
        finish "walk.kav"
        mix #["walk.kav", "run.kav"])",
     R"(
        mixdown ada.mixer true true 0 false 166.0
        copyMixdownToKavel ada.mixer
        ada.mixerMode = false)"},

    // Files
    {"a figure is saved and loaded and its scene opened", kWalking, R"(
        go #walk 8
        move (hand #rarm) [20, 0, 50] 45f)",
     R"(
        ada.figureMode = true
        kavel.saveFigFile ada "ada.fig"
        ada.height = 150
        kavel.loadFigFile ada "ada.fig"
        ada.figureMode = false
        saveScene "ada.scene"
        openScene "ada.scene"
        ada = (findNode "Kavel01").controller)"},
};

// GoogleTest finds this by the type of its argument, so it has to stay in the namespace of `Work`.
// Without it a failing row would be printed as the raw bytes of the struct.
void PrintTo(const Work& work, std::ostream* out) {
    *out << work.name;
}

// Takes the parameter from `WithParamInterface` and everything else from `PluginTest`.
// `TestWithParam` would bring in `testing::Test` as a base of its own beside the fixture.
class UsualWork : public PluginTest, public testing::WithParamInterface<Work> {
  protected:
    // The folder is made when the suite is first set up and, being a static local, lives until the
    // program ends. A suite that is set up again, as when tests are repeated, gets the same one.
    // All rows therefore save into one folder and overwrite each other's files.
    static void SetUpTestSuite() { static const OwnFolder files; }  // the host stays in its first one
};

// Builds the figure, plays the row and looks at the motion twice, before and after the second
// script. The limits are applied to the second look, so that script must not spoil the motion
// either.
TEST_P(UsualWork, LooksRight) {
    const auto& [name, people, script, unseen] = GetParam();
    run_script(kGaitFunctions);
    // Has to come before the row's script, which calls these functions. They use `ada` only when
    // they are called, so it may be set after them.
    run_script(kTools);
    run_script("ada = (kavel.createNew 180 0 [0, 0, 0]).controller");
    run_script(script);
    // Must be taken before the second script runs; it is what the later motion is compared with.
    const Motion motion;
    run_script(unseen);
    const Motion after;

    // Equal to the limit still passes: with a flight of 14, 14 is fine and 15 fails. `EXPECT_LE`
    // doesn't end the test, so one run shows everything that is wrong with a row. As each failure
    // is reported from the same line, `what` has to tell them apart.
    const auto expect = [](const char* what, const Sight& seen, float most) {
        EXPECT_LE(seen.size, most) << what << " at frame " << seen.frame;
    };
    expect("a foot or knee jolts", after.JoltOfLegs(), people.legs);
    expect("hips or head jolt", after.JoltOfBody(), people.body);
    // From here on the limits are the same for all rows, except those for flight and pace.
    expect("a hand hangs still", after.StillHand(), kSlowStride);
    // `kDriftingFloor` allows 60 frames here. Its recording is lifted by 6 over 90 frames, which
    // at an even rise is 4 after 60.
    expect("no foot touches the ground for so long", after.Flight(), people.flight);
    expect("a foot is in the ground", after.Depth(), kSoftGround);
    expect("she glides", after.Slip(), kSlip);
    // The limit is 0, so hips that are below the height for `kBentKnees` by any amount fail.
    expect("she squats by", after.HipsBelow(kBentKnees), 0);
    // The only check that needs both looks.
    expect("something is elsewhere than before", after.ChangeSince(motion), kUnseen);
    // The one lower limit, and a plain number without a frame. A figure that had stopped walking
    // could stay below the upper limits, so it has to be caught here.
    EXPECT_GE(after.Pace(), people.pace);
}

// Makes one test of each row, called for instance Day/UsualWork.LooksRight/a_walk_goes_on, so that
// a single row can be picked with a filter.
INSTANTIATE_TEST_SUITE_P(Day, UsualWork, testing::ValuesIn(kDay), [](const auto& info) {
    std::string name = info.param.name;
    // Replaces spaces and nothing else. A comma, hyphen or apostrophe in a row's name would get
    // through and be refused by GoogleTest when the tests are registered.
    std::ranges::replace(name, ' ', '_');
    return name;
});

}  // namespace
