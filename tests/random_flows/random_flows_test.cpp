// Random motion flows as animators build them: a few clips in a row, for one rig or for three of other sizes
// that share them. While they play, feet that stand keep their place, and nothing jumps where one clip goes
// over into the next. Unified into keys, edited and taken back, saved and opened, the rigs move as they did.
//
// The project's tests play a few, always the same. See `../play_random`.
#include <algorithm>
#include <array>
#include <cmath>
#include <map>
#include <random>
#include <sstream>
#include <string>
#include <vector>

#include "kavel/engine/clips/transition_search.h"
#include "kavel/engine/clips/whole_motion.h"
#include "kavel/engine/keys/footstep_timing.h"
#include "kavel/engine/math/vectors.h"
#include "kavel/engine/posture/forward_kinematics.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/files/motions/motion_loading.h"
#include "kavel/footsteps/motion_unification.h"
#include "kavel/motionflow/moflow.h"
#include "kavel/motionflow/script_timeline.h"
#include "kavel/motionflow/shared_flow.h"
#include "kavel/motionflow/shared_flows.h"
#include "kavel/plugin/class_descriptors.h"
#include "kavel/plugin/master/rig_lookup.h"
#include "kavel/plugin/modes/motion_modes.h"
#include "platform/host/core/class_desc.h"
#include "platform/host/core/scene_time.h"
#include "platform/host/script/parser.h"
#include "platform/host/script/script_error.h"
#include "tests/fixtures/random_rows.h"
#include "tests/fixtures/rig_test.h"
#include "tests/fixtures/tilted_footsteps.h"

namespace {

using namespace kavel;

constexpr const char* kClipFiles = R"(
rig = (kavel.createNew 180 0 [0, 0, 0]).controller
slope = 0
function steps gait count bend rise file {
    kavel.clearAllAnimation rig
    rig.footstepMode = true
    row = kavel.getMultipleFSParams gait
    row.numFootsteps = count
    row.actualStrideHeight1 = rise
    row.actualStrideHeight2 = rise
    kavel.addMultipleFootprints rig row
    row.actualStrideHeight1 = 0
    row.actualStrideHeight2 = 0
    kavel.newFootprintKeys rig
    if bend != 0 {
        kavel.selectKeys (kavel.getNode rig #footprints).controller
        kavel.bendFootprints rig bend
    }
    if slope != 0 { tilt (kavel.getNode rig #footprints).controller slope }
    rig.footstepMode = false
    kavel.saveKavFile rig (folder + file)
}
steps #walk 8 0 0 "walk.kav"
steps #walk 10 -10 0 "right.kav"
steps #walk 8 14 0 "left.kav"
steps #walk 8 0 12 "stairs.kav"
steps #walk 8 0 -12 "down.kav"
slope = 0.17
steps #walk 8 0 0 "slope.kav"
slope = -0.17
steps #run 8 0 0 "downhill.kav"
slope = 0
steps #jump 6 0 0 "jump.kav"
steps #run 10 8 0 "bow.kav"
steps #run 10 0 0 "run.kav"
kavel.convertToFreeForm rig keyPerFrame:false
kavel.saveKavFile rig (folder + "free.kav")
kavel.clearAllAnimation rig
function move part by {
    within animate:true time:30f {
        hand = kavel.getNode rig part link:4
        place = kavel.getTransform hand #pos
        kavel.setTransform hand #pos [place[1] + by[1], place[2] + by[2], place[3] + by[3]] true
    }
}
for time in #[0f, 30f, 60f] {
    within animate:true time:time {
        for part in #[#larm, #rarm, #spine, #pelvis, #head, #vertical, #horizontal, #turn] {
            kavel.setKey (kavel.getNode rig part) true true true
        }
        for part in #[#lleg, #rleg] { kavel.setPlantedKey (kavel.getNode rig part link:3) }
    }
}
move #larm [25, 10, 50]
move #rarm [20, -10, 20]
kavel.saveKavFile rig (folder + "wave.kav")
function keyFeet time planted {
    within animate:true time:time {
        for part in #[#lleg, #rleg] {
            foot = kavel.getNode rig part link:3
            if planted { kavel.setPlantedKey foot } else { kavel.setFreeKey foot }
        }
    }
}
function turnOver x y file {
    kavel.clearAllAnimation rig
    body = kavel.getNode rig #vertical
    place = kavel.getTransform body #pos
    for i in range 1 6 {
        keyFeet (10 * i - 10) false
        within animate:true time:(10 * i - 10) {
            for part in #[#larm, #rarm, #spine, #pelvis, #head, #vertical, #horizontal, #turn] {
                kavel.setKey (kavel.getNode rig part) true true true
            }
        }
    }
    for i in range 1 6 {
        way = #[0, 0, 40, 80, 120, 120][i]
        turn = #[0, 0, 0.866, 0.866, 0, 0][i]
        within animate:true time:(10 * i - 10) {
            kavel.setTransform body #pos [place[1] + way * y, place[2] + way * x, place[3] + 70 * turn] true
            kavel.setTransform body #rotation (quat (turn * x) (turn * y) 0 #[1, 1, 0.5, -0.5, 1, 1][i]) true
        }
    }
    for time in #[0, 10, 40, 50] { keyFeet time true }
    kavel.saveKavFile rig (folder + file)
}
turnOver 0 1 "somersault.kav"
turnOver 1 0 "cartwheel.kav"
kavel.clearAllAnimation rig
kavel.loadMocapFile rig (folder + "person.bvh")
kavel.saveKavFile rig (folder + "person.kav")
rig = (kavel.createNew 230 0 [0, 0, 0] legLinks:4 tailLinks:4 spineLinks:2 fingers:2).controller
steps #walk 8 0 0 "giant.kav"
rig = (kavel.createNew 120 0 [0, 0, 0] arms:false).controller
steps #run 8 0 0 "chick.kav"
rig = (kavel.createNew 180 0 [0, 0, 0]).controller
)";

// ---- Lines: scripts, and
//
//     share              all rigs share a flow from now on
//     optimise 1 15      the transitions' best moments, in whole clips or not, for that length
//     rate 24, units 0.01, edit 0     the scene's, and a clip that is edited in place without a change
//
// What begins with "then" edits a flow that plays already.

class Generator {
  public:
    // All draws come from this one engine, so a seed stands for one sequence of lines. A draw put
    // in or taken out changes what comes after it.
    explicit Generator(unsigned seed) : random(seed) {}

    // Builds the lines in the order in which they can work: the rate, the rigs, the shared flow,
    // clips, scripts, transitions, start, and motion flow mode last. To be called once for each
    // Generator, as lines and clips are kept in it.
    Lines Sequence() {
        // Three times out of four rate stays empty and the scene keeps its 30 frames. Change looks
        // at this later.
        if (Pick(4) == 0) Add("rate " + (rate = OneOf({"24", "25", "60"})));
        const bool isShared = Pick(3) == 0;
        const Lines rigs = isShared ? Lines{"ada", "bo", "cy"} : Lines{"ada"};
        const std::string structure = OneOf({"", "", " legLinks:4", " toes:1 toeLinks:1"});
        // Such different sizes can share the same limits because distances are measured in legs of
        // the rig. A rig of 1.8 has to pass like one of 180.
        const Lines heights =
            isShared ? Lines{"180", "120", "230"} : Lines{OneOf({"180", "120", "230", "1.8"})};
        for (std::size_t i = 0; i < rigs.size(); ++i)
            Add(rigs[i] + " = (kavel.createNew " + heights[i] + " 0 [0, " + Number(150 * int(i)) + ", 0]" +
                structure + ").controller");
        if (Pick(5) == 0) Add("kavel.createLayer ada 1 \"up\"; kavel.setCurrentLayer ada 0");
        // Has to come after the rigs, because it takes in those that are in the scene by then, and
        // before the clips: these are added to ada's flow alone, while bo and cy pick them by
        // number from their own motionFlow.
        if (isShared) Add("share");
        clips = 1 + Pick(4);
        // The same file may be drawn twice and then makes two clips. Files whose names end in 24
        // or 60 were made at that frame rate, so clips of several rates can meet in one flow.
        for (int i = 0; i < clips; ++i)
            Add("newSnippet ada.motionFlow (folder + \"" +
                OneOf({"walk",  "walk",       "run",       "run",    "left",  "right",  "bow",    "stairs",
                       "down",  "slope",      "downhill",  "jump",   "free",  "wave",   "person", "giant",
                       "chick", "somersault", "cartwheel", "walk24", "run24", "walk60", "run60"}) +
                ".kav\") [" + Number(20 + 90 * i) + ", 20]");
        for (const std::string& rig : rigs) {
            const std::string flow = rig + ".motionFlow";
            Add(flow + ".activeScript = addScript " + flow + " \"way\"");
            // Two to five clips for each rig that shares, three to eight for one alone. A clip may
            // follow itself, and with a single clip it has to.
            for (int i = isShared ? 2 + Pick(4) : 3 + Pick(6); i > 0; --i)
                Add("addSnippet " + flow + ".activeScript " + flow + ".snippets[" + Number(1 + Pick(clips)) +
                    "]");
        }
        // Comes after the scripts and before the settings, so that a setting drawn below isn't
        // written over by the search for the best moments.
        if (Pick(2)) Add("optimise " + Number(Pick(2)) + " " + Number(10 + 5 * Pick(3)));
        for (int i = Pick(3); i > 0; --i) Add(Setting());
        for (const std::string& rig : rigs) {
            const std::string script = rig + ".motionFlow.activeScript.";
            if (Pick(2))
                Add(script + "startPos = [" + Number(Pick(300)) + ", " + Number(Pick(300)) + ", " +
                    OneOf({"0", "0", "40"}) + "]");
            if (Pick(2)) Add(script + "startRot = " + Number(Pick(360) - 180));
            if (Pick(3) == 0) Add(script + "startFrame = " + Number(Pick(30)) + "f");
            // Run gives up without a finding if a rig isn't in this mode after these lines.
            Add(rig + ".motionMode = true");
        }
        // The prefix keeps these lines back until the flow has been played and checked. Run cuts
        // it off again.
        for (int i = 1 + Pick(2); i > 0; --i) Add("then " + Change());
        return lines;
    }

  private:
    // From 0 to count - 1, and count must not be 0. The remainder is used rather than a standard
    // distribution, whose results may differ from one library to another for the same seed.
    int Pick(int count) { return int(random() % unsigned(count)); }
    // The caller has built all the texts before one is chosen, so draws inside the texts that
    // aren't taken are used up as well.
    std::string OneOf(const Lines& texts) { return texts[std::size_t(Pick(int(texts.size())))]; }
    static std::string Number(int value) { return std::to_string(value); }
    void Add(const std::string& line) { lines.push_back(line); }
    // Counts from 1, as scripts do, and needs clips to be set. The "edit" line counts from 0
    // instead.
    std::string Clip() { return "ada.motionFlow.snippets[" + Number(1 + Pick(clips)) + "]"; }
    // The ranges keep a clip's start, 0 to 19, below its end, 50 to 79, even if both are drawn.
    // Angles go from -60 to 59 degrees and lengths from 8 to 27.
    std::string Setting() {  // some find no transition there
        const std::string way = Clip() + ".transitions[1].tranInfos[1].";
        return OneOf({way + "angle = " + Number(Pick(120) - 60), way + "sourceState = false",
                      way + "destState = false", way + "length = " + Number(8 + Pick(20)),
                      way + "easeFrom = 0.0", way + "easeTo = 0.0",
                      way + "sourceStart = " + Number(40 + Pick(30)), Clip() + ".start = " + Number(Pick(20)),
                      Clip() + ".end = " + Number(50 + Pick(30))});
    }
    // The rate is changed only in a scene that runs at 30, because the function that carries the
    // change out counts the frames before it as 30 to a second and sets 30 again afterwards. Other
    // scenes get one more setting instead.
    std::string Change() {
        return OneOf({rate.empty() ? "rate " + OneOf({"24", "25", "60", "15"}) : Setting(),
                      "units " + OneOf({"0.01", "2.5"}), "edit " + Number(Pick(clips)),
                      "ada.figureMode = true; ada.height = ada.height * 0.8; ada.figureMode = false",
                      Clip() + ".fileName = folder + \"run.kav\"; loadSnippetFiles ada.motionFlow",
                      "insertSnippet ada.motionFlow.activeScript " + Clip() + " 1",
                      "deleteSnippet ada.motionFlow.activeScript 2", "deleteSnippet ada.motionFlow " + Clip(),
                      Setting()});
    }

    std::mt19937 random;
    Lines lines;
    int clips = 0;
    std::string rate;  // other than 30
};

// ---- Motions

constexpr struct {
    int part, link;
    const char* name;
} kSeen[] = {{part::RightToes, 0, "right toes"}, {part::LeftToes, 0, "left toes"},
             {part::RightLeg, 2, "right foot"},  {part::LeftLeg, 2, "left foot"},
             {part::Pelvis, 0, "pelvis"},        {part::Head, 0, "head"},
             {part::RightArm, 3, "right hand"},  {part::LeftArm, 3, "left hand"}};
// Both count on the order of kSeen, as does CheckFlow, which finds the toes of a side at side and
// the ankle at side + 2: for the left, side 1, that is 1 and 3.
constexpr int kLegParts = 4, kPelvis = 4;

// What a rig does until its script has ended.
struct Motion {
    // Three frames more than the script has, so that CheckFlow can look at the neighbours of a
    // frame near the end. An end at frame 100 gives the frames 0 to 103.
    explicit Motion(KavMaster& rig)
        : Motion(rig, rig.sources.moflow->GetEndFrame() / GetTicksPerFrame() + 3) {}
    // Poses the rig at each frame of the scene's present rate, last included, and keeps plain
    // numbers. So it can still be compared after the rig was changed, or replaced by opening a
    // scene.
    Motion(KavMaster& rig, int last) : name(rig.GetRootName()), leg(rig.records.record->legs[0].totalLength) {
        for (int frame = 0; frame <= last; ++frame) {
            auto& now = frames.emplace_back();
            for (const auto& seen : kSeen)
                now.push_back(
                    rig.GetNode(seen.part, seen.link)->WorldMatrix(frame * GetTicksPerFrame()).Translation());
            auto& bends = knees.emplace_back();
            for (int side : {0, 1}) {
                // Subtracting the side works because the left leg's part number is one below the
                // right one's.
                const auto bone = [&](int link) {  // the right leg first
                    return rig.GetNode(part::RightLeg - side, link)
                        ->WorldMatrix(frame * GetTicksPerFrame())
                        .Row(0);
                };
                // The angle between the first axes of the two upper links, 0 for a stretched leg.
                // Rounding can bring the product of two unit axes just past 1, where acos would
                // give NaN, hence the clamp.
                bends[side] = std::acos(std::clamp(Dot(bone(0), bone(1)), -1.0f, 1.0f)) * 57.3;
            }
        }
    }
    std::string PlaceOf(std::size_t frame, std::size_t k) const {
        return name + ", frame " + std::to_string(frame) + ", " + kSeen[k].name;
    }

    std::string name;
    // Distances are divided by this, so that one set of limits fits rigs of any size and any
    // units.
    double leg;
    // By frame, then by the index in kSeen, in world space.
    std::vector<std::vector<Point3>> frames;
    std::vector<std::array<double, 2>> knees;  // degrees
};

// Motions are matched to rigs by their index only, so the order of CollectSceneRigs has to be the
// same whenever two of these lists are compared.
std::vector<Motion> SeeAll() {
    std::vector<Motion> all;
    for (KavMaster* rig : CollectSceneRigs()) all.emplace_back(*rig);
    return all;
}

struct Fault {
    std::string where;
    double size = 0;  // in legs, or right angles of a knee
};

// Empty if nothing went wrong. Naming a kind with [] is enough to report it, as Run does for a
// file that isn't loaded; it then has size 0 and no place.
class Faults : public std::map<std::string, Fault> {  // the worst of each kind
  public:
    // Both comparisons are written so that NaN, which is not <= anything, counts as a fault and is
    // kept rather than passed over. With a limit of 0.01, sizes of 0.02, 0.05 and 0.03 leave 0.05
    // and its place.
    void Check(const std::string& what, double size, double limit, const std::string& where) {
        if (size <= limit) return;
        Fault& fault = (*this)[what];
        if (!(size <= fault.size)) fault = {where, size};
    }
    // All rigs move as they did.
    void Compare(const std::vector<Motion>& before, const std::string& when, double limit = 0.001,
                 double limitOfLegs = 0.001) {
        // Looked up anew at each call, because opening a scene makes other objects. There must be
        // at least as many rigs as there were before.
        const std::vector<KavMaster*> rigs = CollectSceneRigs();
        for (std::size_t i = 0; i < before.size(); ++i) {
            // Takes as many frames as were seen before, wherever the flow ends now, so that the
            // two lists can be walked together. A rig that now plays from keys is seen in the same
            // way.
            const Motion now(*rigs[i], int(before[i].frames.size()) - 1);
            for (std::size_t frame = 0; frame < now.frames.size(); ++frame)
                for (std::size_t k = 0; k < std::size(kSeen); ++k)
                    Check(when, Length(now.frames[frame][k] - before[i].frames[frame][k]) / now.leg,
                          k < kLegParts ? limitOfLegs : limit, now.PlaceOf(frame, k));
        }
    }
    void CheckFlow(KavMaster& rig, const Motion& motion);
};

// Gives for instance "ada, frame 42, clip 2 run 5 > walk 12, 3 of 15": the clip's place in the
// script from 1, its own frame, and in a transition the next clip with its frame and how far it
// has come. Needs a moment with a clip, which CheckFlow makes sure of by leaving out those with an
// item below 0.
std::string Describe(const Motion& motion, const ScriptMoment& at) {
    const auto frames = [](int t) { return std::to_string(t / GetTicksPerFrame()); };
    std::string text = motion.name + ", frame " + frames(at.sceneTime) + ", clip " +
                       std::to_string(at.item + 1) + " " + at.from->clipName + " " + frames(at.fromTime);
    if (at.transition)
        text += " > " + at.to->clipName + " " + frames(at.toTime) + ", " + frames(at.elapsed) + " of " +
                frames(at.transition->length);
    return text;
}

// Clips have jerks of their own: a transition may have half as much again.
void Faults::CheckFlow(KavMaster& rig, const Motion& motion) {
    // In legs, and those for ways are for one frame: with a leg of 90, a foot that moves less than
    // 0.27 in the plane can count as standing, and one that stands may end up 7.2 higher or lower.
    // Only kSnap is in degrees.
    constexpr double kJerk = 0.12, kStill = 0.003, kSlide = 0.01, kSlideInTransition = 0.04, kRise = 0.08,
                     kFall = 0.015, kSnap = 30;  // degrees
    const int frame = GetTicksPerFrame(), count = int(motion.frames.size());
    MoFlow& flow = *rig.sources.moflow;
    if (!flow.activeScript || flow.activeScript->items.empty()) return;
    // Two frames are left out at either end, since isBrokenNear looks at the frame before and that
    // one in turn at the one before it. For a script that starts at 0 the first check is at frame
    // 2 and reads back to moment 0.
    const int start = flow.activeScript->startFrame / frame + 2, end = flow.GetEndFrame() / frame - 2;
    std::vector<ScriptMoment> moments;
    // One moment for each frame of the motion, so both lists take the same index.
    for (int t = 0; t < count; ++t) moments.push_back(FindScriptMoment(*flow.activeScript, t * frame));
    // As the user wants: a clip that is left before all of it came in, or one that is cut in.
    const auto isBrokenAt = [&](int t) {
        const ScriptMoment &before = moments[t - 1], &at = moments[t];
        // More than one clip further within a single frame means that a whole clip was passed
        // over, as from item 1 to item 3.
        if (at.item > before.item + 1) return true;
        if (!at.transition) return false;
        // A transition that begins within its clip is at most a frame old when the script gets to
        // that clip. If it is older, it began while the clip was still coming in.
        const bool isLeftEarly = at.item != before.item && at.elapsed > frame;
        const TranInfo& way = *at.transition;
        return isLeftEarly || way.length <= frame;
    };
    // Feet are followed across that in frames that may be longer than the scene's.
    const auto isBrokenNear = [&](int t) { return isBrokenAt(t - 1) || isBrokenAt(t) || isBrokenAt(t + 1); };
    // A clip that is held in its transition stops at once, also in the air. So does the way from one clip to
    // the other where it doesn't ease out.
    const auto speedLost = [&](int t, std::size_t k) {
        const ScriptMoment& at = moments[t];
        if (!at.transition) return 0.0;
        const TranInfo& way = *at.transition;
        // A part that stops dead has a jerk as large as its last step: if a hand went 0.2 legs in
        // the frame before and is then held, 0.2 is allowed on top. The second case is the last
        // frame before the end, such as 14 of 15.
        const bool isStopped =
            (!way.sourceState && at.elapsed == 0) || (way.easeTo == 0 && at.elapsed + frame == way.length);
        return isStopped ? Length(motion.frames[t][k] - motion.frames[t - 1][k]) / motion.leg : 0;
    };
    // A body that is turned over in one of the clips only has to get up or over in the time that there is.
    const auto hasToTurn = [&](int t, std::size_t k) {
        const ScriptMoment& at = moments[t];
        // Also keeps the number of frames below from being 0, as it is divided by its square.
        if (!at.transition || at.transition->length < frame) return 0.0;
        const Vec from = PoseWholeMotion(*at.from->motion, at.fromTime).comMatrix.y,
                  to = PoseWholeMotion(*at.to->motion, at.toTime).comMatrix.y;
        const double reach = Length(motion.frames[t][k] - motion.frames[t][kPelvis]) / motion.leg,
                     frames = double(at.transition->length) / frame;
        // Easing by 3s² - 2s³ has an acceleration of at most 6, which over n frames is 6 / n² for
        // each frame. For a part one leg from the pelvis, between axes that point opposite ways, a
        // distance of 2, in 15 frames: 6 * 1 * 2 / 225, about 0.053.
        return 6 * reach * Length(to - from) / (frames * frames);  // eased in and out
    };
    // The change of speed from one frame to the next, in legs: 0 for steady motion however fast,
    // and 1 for places at 0, 1 and 3. It reads the frames on both sides of t.
    const auto jerkAt = [&](int t, std::size_t k) {
        return Length(motion.frames[t + 1][k] - 2 * motion.frames[t][k] + motion.frames[t - 1][k]) /
               motion.leg;
    };
    // The strongest jerk of each part while a clip plays through three frames in a row. If there
    // are no such frames it stays 0, and only the fixed limit is left.
    double usual[std::size(kSeen)] = {};
    for (int t = start; t < end; ++t)
        if (moments[t - 1].plays && moments[t].plays && moments[t + 1].plays)
            for (std::size_t k = 0; k < std::size(kSeen); ++k) usual[k] = std::max(usual[k], jerkAt(t, k));

    const auto bendAt = [&](int t, int side) {
        return std::abs(motion.knees[t][side] - motion.knees[t - 1][side]);
    };
    // Clips bend them by themselves, also where one goes over into the next.
    const auto bendIn = [&](const Snippet& clip, int time, int side) {
        // Taken from the clip's own motion and not from the rig, at the time that the clip has
        // reached. The step is a frame of the scene, so that it compares with bendAt.
        const auto kneeAt = [&](int t) {
            return PoseWholeMotion(*clip.motion, t).legs[side].current.joint[ElbowOrKnee];
        };
        return std::abs(kneeAt(time) - kneeAt(time - frame)) * 57.3;
    };
    // One value for both knees. Frames of a transition don't lend their own bend, which is what is
    // to be judged, but what each of the two clips does at that moment.
    double usualBend = 0;
    for (int t = start; t < end; ++t)
        for (int side : {0, 1})
            usualBend = moments[t - 1].plays && moments[t].plays
                            ? std::max(usualBend, bendAt(t, side))
                            : std::max({usualBend, bendIn(*moments[t].from, moments[t].fromTime, side),
                                        bendIn(*moments[t].to, moments[t].toTime, side)});
    // The last place of each toe and ankle before it came to stand. It moves along with the foot
    // until then and stays while it stands.
    std::vector<Point3> standsAt = motion.frames[start];
    // A small rig lifts its feet and sets them down as high as the figure whose clips it shares.
    const double heights = flow.sharedFlow
                               ? std::max(motion.leg, double(ComputeLegLengths(*flow.sharedFlow->figure)))
                               : motion.leg;

    for (int t = start; t < end; ++t) {
        const ScriptMoment &before = moments[t - 1], &at = moments[t];
        if (at.item < 0) continue;
        const std::string where = Describe(motion, at);
        for (int side : {0, 1}) {
            const Point3 now = motion.frames[t][side];
            const Point3 way = (now - motion.frames[t - 1][side]) / float(motion.leg);
            // Not while it comes straight down, which takes more of the shorter frames.
            const float time = std::min(float(frame) / kGaitFrame, 1.0f);
            // A frame half as long as kGaitFrame halves both limits, and a longer one doesn't
            // raise them. Ways in the plane are measured by the rig's own leg, heights by the
            // larger figure's if it shares a flow.
            const bool stands = std::hypot(way.x, way.y) < kStill * time &&
                                std::abs(way.z) * motion.leg < kFall * time * heights;
            // One that comes down on its heel or is lifted from its toes stands on these.
            const int toes = side, ankle = side + 2;
            // A break in the flow sets a new place too, since a foot may rightly stand elsewhere
            // after it.
            for (int k : {toes, ankle})
                if (!stands || isBrokenAt(t)) standsAt[k] = motion.frames[t][k];
            const auto rise = [&](int k) {
                return std::abs(motion.frames[t][k].z - standsAt[k].z) / heights;
            };
            // The place is kept over many frames, so this finds a slow drift that no single frame
            // shows: 0.01 legs a frame is still standing, but after nine frames the foot is 0.09
            // off. The lesser of toes and ankle counts, because the other may turn about it.
            Check("stands higher or lower", std::min(rise(toes), rise(ankle)), kRise, where);
            // In right angles. If the clips bend a knee by 12 degrees a frame at most, 30 are
            // allowed; if by 24, then 36, which is 0.4.
            if (!isBrokenAt(t))
                Check("a knee snaps", bendAt(t, side) / 90, std::max(kSnap, 1.5 * usualBend) / 90, where);
        }
        // The clips' share is taken off first: with a usual jerk of 0.1, one of 0.25 leaves 0.10
        // and passes, while one of 0.3 leaves 0.15 and is reported unless the part had to stop or
        // turn.
        for (std::size_t k = 0; k < std::size(kSeen) && !isBrokenNear(t); ++k)
            Check(std::string("jumps: ") + kSeen[k].name, jerkAt(t, k) - 1.5 * usual[k],
                  kJerk + speedLost(t, k) + hasToTurn(t, k), where);
        // A slide is the way between two frames, so both have to come from the same clips.
        if (before.from != at.from || before.to != at.to || isBrokenNear(t)) continue;
        // Of two feet that stand in both clips one may have to slide, or to take a step.
        const auto isLifted = [&](int foot) {
            // The height of the ground isn't known, as there are stairs and slopes among the
            // clips. The foot is compared with its own lowest place within 15 frames to either
            // side, cut off at the ends of the motion.
            constexpr int kStep = 15;
            double lowest = INFINITY;
            for (int near = std::max(t - kStep, 0); near <= std::min(t + kStep, count - 1); ++near)
                lowest = std::min(lowest, double(motion.frames[near][foot].z));
            return motion.frames[t][foot].z - lowest > kSlide * motion.leg;
        };
        // Stays infinite if no foot has to stand, and nothing is checked then. Otherwise it is the
        // way of the foot that slides less.
        double slide = INFINITY;
        for (int foot = 0; foot < 2; ++foot) {
            const auto wayIn = [&](Snippet& clip, int time) {
                // The same index means the same foot in these pairs and among the toes in kSeen.
                Point earlier[2], now[2];
                GetFootPivotPositions(*clip.motion, time - frame, earlier);
                GetFootPivotPositions(*clip.motion, time, now);
                return Distance(earlier[foot], now[foot]) / motion.leg;
            };
            const Point3 way = motion.frames[t][foot] - motion.frames[t - 1][foot];
            // A foot has to keep its place only if it rests in both clips at this moment. While
            // one clip steps with it, the blend may move it.
            if (std::max(wayIn(*at.from, at.fromTime), wayIn(*at.to, at.toTime)) < kStill && !isLifted(foot))
                slide = std::min(slide, std::hypot(way.x, way.y) / motion.leg);
        }
        if (slide < INFINITY) Check("slides", slide, at.transition ? kSlideInTransition : kSlide, where);
    }
}

// ---- Playing them

class RandomFlows : OwnFolder, public RigTest {
  protected:
    RandomFlows() {
        run_script(("folder = \"" + folder + "\"").c_str());
        run_script(kTiltFootsteps);
        run_script(kClipFiles);
        // Uses the rig and the function that the script above left behind. The rate has to be set
        // before the steps are made, and 30 comes back at the end because the flows expect it.
        for (const char* rate : {"24", "60"}) {
            SetFrameRate(std::atoi(rate));
            run_script((std::string("steps #walk 8 0 0 \"walk") + rate + ".kav\"").c_str());
            run_script((std::string("steps #run 8 0 0 \"run") + rate + ".kav\"").c_str());
        }
        SetFrameRate(30);
    }

    // The first word decides, and what isn't one of the five goes to the script whole. Words that
    // aren't numbers leave 0 in first and second, which only those five use.
    static void Do(const std::string& line) {
        std::istringstream words(line);
        std::string word;
        words >> word;
        float first = 0;
        int second = 0;
        words >> first >> second;
        const std::vector<KavMaster*> rigs = CollectSceneRigs();
        if (word == "share") {
            EnsureTrackViewGlobalNodes();
            auto* shared = static_cast<GlobalMoFlow*>(ClassDescriptor(PluginClass::GlobalMoFlow)->Create());
            GetSharedFlows().Insert(*shared);
            shared->AddParticipants(rigs);
        } else if (word == "optimise") {
            for (const auto& clip : rigs[0]->sources.moflow->Clips())
                for (const auto& way : clip->transitions) {
                    clip->ComputeOptimalTransitionPoints(int(first), second, 20, 20, way.get(), clip.get(),
                                                         way->toSnippet);
                    way->TransitionToInfo(0);
                }
        } else if (word == "rate") {
            SetFrameRate(int(first));
        } else if (word == "units") {
            for (KavMaster* rig : rigs) rig->RescaleWorldUnits(first);
        } else if (word == "edit") {
            MoFlow& flow = *rigs[0]->sources.moflow;
            flow.SelectOnly(flow.GetSnippet(int(first)));
            flow.BeginGraphClipEdit(nullptr);
            flow.EndGraphClipEdit(true, false);
        } else {
            run_script(line.c_str());
        }
    }
    // Only a script's error is taken as nothing to do. Other exceptions go on to the caller.
    static bool Try(const std::string& line) {
        try {
            Do(line);
            return true;
        } catch (const ScriptError&) {
            return false;  // a random line may find nothing to change
        }
    }

    // It goes on soundly, and its steps lead back and forth.
    // With another rate a clip that was held may go on, and a foot land, a frame sooner or later.
    static void Change(Faults& faults, const std::string& line) {
        const std::vector<Motion> before = SeeAll();
        // Together with the count before and after, this tells how many steps the line made. A
        // line of several commands may make more than one, and all have to be taken back to get to
        // the state before.
        theHold.ClearUndo();
        const unsigned made = theHold.StepsMade();
        if (!Try(line)) return;
        const unsigned steps = theHold.StepsMade() - made;
        const std::vector<Motion> after = SeeAll();
        const std::string word = line.substr(0, line.find(' '));
        if (word == "rate" || word == "units") {
            const float value = std::strtof(line.c_str() + word.size(), nullptr),
                        size = word == "units" ? value : 1;
            // Frames are compared at whole seconds, which every rate has: after a change to 24,
            // second 2 is frame 48 now and was frame 60. With other units the rate stays, and the
            // earlier places are scaled instead.
            const std::size_t second = word == "rate" ? std::size_t(value) : 30;
            for (std::size_t i = 0; i < before.size(); ++i)
                for (std::size_t t = 0;
                     30 * t < before[i].frames.size() && second * t < after[i].frames.size(); ++t)
                    for (std::size_t k = 0; k < std::size(kSeen); ++k)
                        faults.Check(
                            "other " + word,
                            Length(after[i].frames[second * t][k] - before[i].frames[30 * t][k] * size) /
                                after[i].leg,
                            word == "rate" ? std::max(9.0 / double(second), 0.3) : 0.01,
                            before[i].PlaceOf(30 * t, k));
            // The scene stays in its new units, and the changes that follow start from there.
            // Another rate, in contrast, is taken back below, and the rigs must then move exactly
            // as before.
            if (word == "units") return;
            SetFrameRate(30);
            faults.Compare(before, "after another rate");
            return;
        }
        if (word == "edit") faults.Compare(before, "after a look at a clip");
        // The flow after the change is judged by itself, as it may rightly differ from the one
        // before.
        for (std::size_t i = 0; i < after.size(); ++i) faults.CheckFlow(*CollectSceneRigs()[i], after[i]);
        for (unsigned i = 0; i < steps; ++i) theHold.Undo();
        faults.Compare(before, "undone");
        for (unsigned i = 0; i < steps; ++i) theHold.Redo();
        faults.Compare(after, "redone");
    }

    static Faults Run(const Lines& lines) {
        // Each run starts from an empty host, then makes the flow, plays it, unifies it twice,
        // changes it, and saves and opens it last. The stages share one Faults, so a kind that
        // turns up in several keeps its worst.
        ResetHost();
        const auto isChange = [](const std::string& line) { return line.rfind("then ", 0) == 0; };
        for (const std::string& line : lines)
            if (!isChange(line)) Try(line);
        theHold.Accept("flow");
        Faults faults;
        const std::vector<KavMaster*> rigs = CollectSceneRigs();
        // The lines found nothing to play here, which isn't a fault.
        for (const KavMaster* rig : rigs)
            if (!rig->modes.motionFlowMode) return faults;

        const std::vector<Motion> played = SeeAll();
        for (std::size_t i = 0; i < rigs.size(); ++i) faults.CheckFlow(*rigs[i], played[i]);
        // From here on the undo list holds only what unifying does, so the loop below can undo
        // until nothing is left and arrive at the flow again.
        theHold.ClearUndo();
        for (const bool inEveryFrame : {false, true}) {
            GetUnifyMotionParams().keyAllParts = inEveryFrame;
            for (KavMaster* rig : rigs) {
                UnifyMotion(*rig, 0, rig->sources.moflow->GetEndFrame(), true);
                // The rig has to leave the mode to play its new keys. Otherwise the comparison
                // would see the flow itself.
                ExitMotionFlowMode(*rig);
            }
            // Few keys leave more to interpolation, so they may be off by 0.03 legs, and feet and
            // toes by 0.06. With a key in every frame it is 0.002 and 0.03.
            inEveryFrame ? faults.Compare(played, "unified", 0.002, 0.03)
                         : faults.Compare(played, "unified into few keys", 0.03, 0.06);
            if (!inEveryFrame) {
                // The loaded file is compared with the unified motion and not with the flow, so
                // that what was lost in unifying doesn't count again.
                const std::vector<Motion> unified = SeeAll();
                for (KavMaster* rig : rigs) {
                    rig->SaveKavFile("unified.kav", false, false, nullptr, nullptr);
                    if (!LoadMotionFile(*rig, "unified.kav",
                                        {.options = {.ZeroFootHeight = 0}, .promptMode = ReportNothing}))
                        faults["isn't loaded"];
                }
                faults.Compare(unified, "saved and loaded as a motion");
            }
            while (theHold.Undo()) continue;
            // The mode is entered again only where undoing didn't bring it back. The comparison
            // needs the flow to play.
            for (KavMaster* rig : rigs)
                if (!rig->modes.motionFlowMode) EnterMotionFlowMode(*rig);
            faults.Compare(played, "no longer unified");
            theHold.ClearUndo();
        }
        for (const std::string& line : lines)
            if (isChange(line)) Change(faults, line.substr(5));
        // Seen after all the changes, so that the opened scene is compared with the state that was
        // saved.
        const std::vector<Motion> last = SeeAll();
        if (GetCOREInterface()->SaveScene("flow.scene") && GetCOREInterface()->OpenScene("flow.scene"))
            faults.Compare(last, "opened");
        else
            faults["isn't saved and opened"];
        return faults;
    }
};

TEST_F(RandomFlows, PlaySoundlyAndTheSameInEveryForm) {
    const auto play = [](const Lines& lines, const std::string&) {
        return PlayApart([&](Findings& findings) {
            // Each kind of fault becomes one finding, with the size and place of its worst case.
            for (const auto& [what, fault] : Run(lines))
                findings[what] = "by " + std::to_string(fault.size) + ": " + fault.where;
        });
    };
    PlayRandomRows({[](unsigned seed) { return Generator(seed).Sequence(); }, play}, 2, 1);
}

}  // namespace
