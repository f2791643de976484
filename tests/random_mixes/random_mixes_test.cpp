// Random mixes, as animators make them. What a mix is made into plays as it did, at every frame; what doesn't
// is shortened to the fewest lines and printed. The project's tests play a few, always the same. See
// `../play_random`; WATCH below.
#include <algorithm>
#include <array>
#include <cmath>
#include <cstdlib>
#include <cstring>
#include <functional>
#include <map>
#include <random>
#include <regex>
#include <sstream>

#include "kavel/engine/clips/transition_feet.h"
#include "kavel/engine/clips/transition_search.h"
#include "kavel/engine/clips/whole_motion.h"
#include "kavel/engine/keys/part_ids.h"
#include "kavel/engine/math/matrices.h"
#include "kavel/engine/math/vectors.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/files/motions/motion_loading.h"
#include "kavel/hostmixer/tavo_mixer_manager.h"
#include "kavel/mixer/mixer.h"
#include "kavel/plugin/extra_tracks/sub_anim_evaluation.h"
#include "kavel/plugin/master/rig_lookup.h"
#include "kavel/plugin/modes/motion_modes.h"
#include "platform/host/core/scene_time.h"
#include "platform/host/edit/hold.h"
#include "platform/host/script/parser.h"
#include "platform/host/script/script_error.h"
#include "tests/fixtures/random_rows.h"
#include "tests/fixtures/rig_test.h"
#include "tests/fixtures/tilted_footsteps.h"

namespace {

using namespace kavel;

// What the generated lines call. `mixed` appends a trackgroup and sets the first track of the last
// one, so its callers have to count groups in the order they make them. `repeat` numbers clips
// from 1 and so wants an empty track. `stairs` and `gait` enter footstep mode and leave it again,
// as keys are made from the steps in between.
constexpr const char* kFunctions = R"(
function gait rig kind steps {
    rig.footstepMode = true
    row = kavel.getMultipleFSParams kind
    row.numFootsteps = steps
    kavel.addMultipleFootprints rig row
    kavel.newFootprintKeys rig
    rig.footstepMode = false
}
function move node by frame {
    within animate:true time:frame {
        p = kavel.getTransform node #pos
        kavel.setTransform node #pos [p[1] + by[1], p[2] + by[2], p[3] + by[3]] true
    }
}
function turn node by frame {
    within animate:true time:frame { kavel.setTransform node #rotation by true }
}
function wave rig {
    for frame in #[0f, 30f, 60f] {
        within animate:true time:frame {
            for part in #[#larm, #rarm, #lleg, #rleg, #spine, #pelvis, #head, #vertical, #horizontal, #turn] {
                kavel.setKey (kavel.getNode rig part) true true true
            }
        }
    }
    move (kavel.getNode rig #rarm link:4) [20, -10, 60] 30f
    move (kavel.getNode rig #larm link:4) [25, 10, 30] 30f
    turn (kavel.getNode rig #spine link:2) (quat 0.1 0.1 0.1 0.98) 30f
}
function spread rig {
    plain = newBox [1, 1, 1]
    kavel.createPosSubAnims rig plain.controller[1] false
    kavel.createRotSubAnims rig plain.controller[2] false
    kavel.createScaleSubAnims rig plain.controller[3] false
    delete plain
    by = 0
    for frame in #[0f, 20f, 40f] {
        within animate:true time:frame {
            kavel.setPosSubAnim rig [by, 2, 0] (kavel.getNode rig #spine) false
            kavel.setScaleSubAnim rig [1.1, 1, 1] (kavel.getNode rig #lleg)
            kavel.setRotSubAnim rig (quat (by / 50) 0 0 0.99) (kavel.getNode rig #rarm link:3) false
        }
        by = 5 - by
    }
}
function stairs rig steps height {
    rig.footstepMode = true
    row = kavel.getMultipleFSParams #walk
    row.numFootsteps = steps
    row.actualStrideHeight1 = height
    row.actualStrideHeight2 = height
    kavel.addMultipleFootprints rig row
    row.actualStrideHeight1 = 0
    row.actualStrideHeight2 = 0
    kavel.newFootprintKeys rig
    rig.footstepMode = false
}
function box name side {
    node = newBox [side, side, 10]
    node.name = name
    node
}
function push cart load speed side {
    for frame in #[0, 15, 40] {
        within animate:true time:(frame * 1f) {
            turned = speed * frame / 200
            cart.transform = matrix3 [1, turned, 0] [-turned, 1, 0] [0, 0, 1] [speed * frame, side, 5]
            load.position = [speed * frame, side, 15 + frame]
        }
    }
}
function layer rig node by frame {
    kavel.createLayer rig (kavel.numLayers rig + 1) "above"
    move node by frame
}
function resize rig height {
    rig.figureMode = true
    rig.height = height
    rig.figureMode = false
}
function moveMix rig by turned {
    rig.mixerMode = true
    rig.moveAllMode = true
    body = kavel.getNode rig #vertical
    within time:10f {
        p = body.position
        kavel.setTransform body #pos [p[1] + by[1], p[2] + by[2], p[3] + by[3]] false
        kavel.setTransform body #rotation turned false
    }
    rig.moveAllMode = false
}
function repeat track file first length times {
    clips = #[]
    for i in range 1 times {
        appendClip track file true 0f
        clip = getClip track i
        clip.trimend = first + length
        clip.trimstart = first
    }
}
function track rig group { getTrack (getTrackgroup rig.mixer group) 1 }
function mixed rig parts kind {
    appendTrackgroup rig.mixer
    group = getTrackgroup rig.mixer rig.mixer.numTrackgroups
    for part in parts { setFilter group part false }
    (getTrack group 1).tracktype = kind
}
lower = #[#lftLeg, #rgtLeg, #lftFoot, #rgtFoot, #horizontal, #vertical, #rotation, #pelvis]
allButArm = #[#lftLeg, #rgtLeg, #lftFoot, #rgtFoot, #horizontal, #vertical, #rotation, #pelvis, #spine, #head, #tail, #lftArm, #lftHand]
)";

// Motions of several figures.
constexpr const char* kFiles = R"(
rig = (kavel.createNew 180 0 [0, 0, 0]).controller
gait rig #walk 8
kavel.saveKavFile rig "walk.kav"
for frame in #[10f, 20f] { within animate:true time:frame { kavel.setPlantedKey (kavel.getNode rig #rarm link:4) } }
kavel.saveKavFile rig "holding.kav"
kavel.clearAllAnimation rig
gait rig #run 8
kavel.saveKavFile rig "run.kav"
kavel.clearAllAnimation rig
gait rig #jump 6
kavel.saveKavFile rig "jump.kav"
kavel.clearAllAnimation rig
stairs rig 7 14
kavel.saveKavFile rig "stairs.kav"
kavel.clearAllAnimation rig
stairs rig 7 (-14)
kavel.saveKavFile rig "down.kav"
kavel.clearAllAnimation rig
gait rig #walk 8
rig.footstepMode = true
tilt (kavel.getNode rig #footprints).controller 0.17
rig.footstepMode = false
kavel.saveKavFile rig "slope.kav"
kavel.convertToFreeForm rig keyPerFrame:false
kavel.saveKavFile rig "free.kav"
kavel.clearAllAnimation rig
wave rig
kavel.saveKavFile rig "wave.kav"
kavel.loadMocapFile rig "person.bvh"
kavel.saveKavFile rig "recorded.kav"
tall = (kavel.createNew 230 0 [0, 0, 0] tailLinks:4 legLinks:4 spineLinks:3 fingers:2).controller
gait tall #walk 6
kavel.saveKavFile tall "tall.kav"
kavel.createLayer tall 1 "up"
move (kavel.getNode tall #rarm link:4) [0, 0, 30] 20f
kavel.saveKavFile tall "layered.kav"
child = (kavel.createNew 110 0 [0, 0, 0] arms:false spineLinks:2 toes:1 toeLinks:1).controller
gait child #run 6
kavel.saveKavFile child "child.kav"
resetScene()
cart = box "cart" 40
load = box "load" 10
attach load cart
push cart load 2 10
saveAnimation "slow.tva" #[cart, load]
push cart load -3 40
saveAnimation "back.tva" #[cart, load]
resetScene()
rig = (kavel.createNew 180 0 [0, 0, 0]).controller
gait rig #walk 8
for frame in #[10f, 20f] { within animate:true time:frame { kavel.setPlantedKey (kavel.getNode rig #rarm link:4) } }
spread rig
kavel.saveKavFile rig "spread.kav" #saveSubAnimControllers
)";

// The plain figure stands here twice, so it is drawn half of the time. Each line sets `rig`, the
// name that all later lines use.
const std::vector<std::string> kRigs = {
    "rig = (kavel.createNew 180 0 [0, 0, 0]).controller",
    "rig = (kavel.createNew 180 0 [0, 0, 0]).controller",
    "rig = (kavel.createNew 150 40 [50, 20, 0] tailLinks:3 ponytail1Links:2 prop1Exists:true).controller",
    "rig = (kavel.createNew 220 0 [0, 0, 0] legLinks:4 spineLinks:2 neckLinks:2 toes:1 "
    "toeLinks:1).controller",
};

// What a line asks of things that other lines didn't make is left out.
std::string Do(const std::string& line) {
    // A refused line gives its message back instead of throwing. So the lines behind it are still
    // played, also when shortening has taken away what it needs.
    try {
        run_script(line.c_str());
    } catch (const ScriptError& error) {
        return error.text();
    }
    return "";
}

// ---- What is seen

struct Frames {
    int start, step;  // ticks
    std::vector<std::string> names;
    std::vector<std::vector<Point3>> places;  // by time, then by node

    int TimeOf(size_t i) const { return start + int(i) * step; }
    // Whole division with the frame rate of the moment. Times between two frames get the number of
    // the one nearer to zero, and after a change of rate the same time gets another number.
    int FrameOf(size_t i) const { return TimeOf(i) / GetTicksPerFrame(); }
    size_t NodeCalled(const char* ending) const {
        // The first name with this ending counts. If there is none, the result is the number of
        // names, which is no valid index, so callers have to ask for nodes that the figure has.
        return size_t(
            std::ranges::find_if(names, [&](const std::string& name) { return name.ends_with(ending); }) -
            names.begin());
    }
};

// Poses the scene at each step of the range, its end included, and keeps where nodes are. Nodes
// come in a fixed order, parts with their links and then the objects, so that two looks at the
// same scene can be compared by index alone.
Frames See(KavMaster& rig, const Interval& range, int step = GetTicksPerFrame()) {
    Frames seen{range.Start(), step, {}, {}};
    std::vector<INode*> nodes;
    for (int part = 0; part < part::StandardCount; ++part)
        for (int link = 0; link < 32 && part != part::Footprints; ++link)
            if (INode* node = rig.GetNode(part, link)) {
                // Name and node are added together, since `places` is read with the index of the
                // name. Links that a figure lacks give no node and are passed over; footprints are
                // left out altogether.
                nodes.push_back(node);
                seen.names.push_back(node->Name());
            }
    for (const char* object : {"cart", "load"})
        if (INode* node = GetCOREInterface()->FindNode(object)) {
            nodes.push_back(node);
            seen.names.push_back(object);
        }
    for (int t = range.Start(); t <= range.End(); t += step) {
        std::vector<Point3> places;
        for (INode* node : nodes) places.push_back(node->WorldMatrix(t).Translation());
        seen.places.push_back(places);
    }
    return seen;
}

// WATCH='Left Calf:27-33' prints where a node is in these frames, whenever the rig is looked at.
void PrintWatched(const char* what, const Frames& seen) {
    const char* const watched = std::getenv("WATCH");
    char name[100] = "";
    int from = 0, to = 0;
    // All three values have to be read, else nothing is printed. The width of 99 leaves room for
    // the closing zero in `name`.
    if (!watched || sscanf(watched, "%99[^:]:%d-%d", name, &from, &to) != 3) return;
    for (size_t n = 0; n < seen.names.size(); ++n) {
        if (!seen.names[n].ends_with(name)) continue;
        for (size_t i = 0; i < seen.places.size(); ++i) {
            const int frame = seen.FrameOf(i);
            const Point3& place = seen.places[i][n];
            if (frame >= from && frame <= to)
                printf("%-15s %4d %8.2f %8.2f %8.2f\n", what, frame, place.x, place.y, place.z);
        }
    }
}

// The place that is farthest off. What moves may be early or late by a share of its way to the next place.
// Knees go farther than what bends them.
std::string Compare(const Frames& mix, const Frames& result, float tolerance, float late) {
    float farthest = tolerance;
    size_t node = 0, frame = 0;
    int count = 0;
    // Two looks may hold different numbers of times, so only those that both have are compared.
    const size_t last = std::min(mix.places.size(), result.places.size());
    for (size_t i = 0; i < last; ++i) {
        bool differs = false;
        for (size_t n = 0; n < mix.names.size(); ++n) {
            const auto wayTo = [&](size_t k) { return Length(mix.places[i][n] - mix.places[k][n]); };
            // The longer of the ways to the place before and the place behind. At either end the
            // index stays on `i`, which gives a way of 0 there instead of reading outside the
            // list.
            const float way = std::max(wayTo(i - (i > 0)), wayTo(i + (i + 1 < last)));
            const float bends = mix.names[n].ends_with("Calf") ? 1.5f : 1;
            // With `late` at 0.5, a node that goes 10 to its next place and is 9 off counts as 4
            // off. One that stands gets nothing taken off. A calf that is 9 off counts as 6 before
            // that.
            const float away = Length(mix.places[i][n] - result.places[i][n]) / bends - late * way;
            // The test is turned round so that a place that isn't a number counts as different,
            // too.
            differs = differs || !(away < tolerance);
            if (!(away <= farthest)) farthest = away, node = n, frame = i;
        }
        // Frames are counted here, not nodes: a frame in which ten nodes are off adds one.
        count += differs;
    }
    if (!count) return "";
    std::ostringstream text;
    text << mix.names[node] << " is " << farthest << " away at frame " << mix.FrameOf(frame) << ", " << count
         << " of " << mix.places.size() << " frames differ";
    return text.str();
}

// Which foot a body follows through a transition may hang by a hair. It then goes on beside where it was. So
// does a foot that stands as far out as its leg reaches, or takes a step.
void FollowBody(const Frames& mix, float farthest, Frames& result) {
    // Moves the named nodes of `result` level with the ground by as much as the leading node is
    // off, but by no more than `farthest`. Height stays as it is, so a body that is too high or
    // low is still found.
    const auto follow = [&](const char* leading, const std::regex& others) {
        const size_t leader = mix.NodeCalled(leading);
        for (size_t i = 0; i < std::min(mix.places.size(), result.places.size()); ++i) {
            // Taken before the loop below, because the leader is mostly among the nodes that are
            // moved.
            Point3 way = mix.places[i][leader] - result.places[i][leader];
            way.z = 0;
            // With `farthest` at 16, a leader that is 40 off gives a share of 0.4 and a shift of
            // 16; one that is 8 off gives a share of 1 and is met fully. The 0.001 keeps a way of
            // nothing from dividing by zero.
            way *= std::min(farthest / std::max(Length(way), 0.001f), 1.0f);
            for (size_t n = 0; n < mix.names.size(); ++n)
                if (std::regex_search(mix.names[n], others)) result.places[i][n] += way;
        }
    };
    // The order matters. The whole figure goes with the pelvis first, and then each foot is
    // measured from where that has brought it, so a foot may be shifted twice. Cart and load don't
    // hang on the body and stay.
    follow("Pelvis", std::regex("^(?!cart$|load$)"));
    follow("Left Foot", std::regex("Left (Foot|Toe)"));
    follow("Right Foot", std::regex("Right (Foot|Toe)"));
}

// Clips of a layer track begin and end at once, and so do those whose transition would end before it begins.
// Those that stand still in a transition stop or begin at once, and so does what is weighted anew from one
// frame to the next.
bool MayJumpAt(const BaseMixer& mixer, int t) {
    bool may = false;
    // A cut excuses jumps up to two frames before and behind it, since a jump shows between frames
    // and may be seen from either side.
    const int frame = GetTicksPerFrame(), near = 2 * frame;
    const auto allow = [&](int cut) { may = may || std::abs(cut - t) <= near; };
    const auto allowWeights = [&](const WeightCurve& weights, int start) {
        constexpr float kSudden = 0.25f;
        // Weights of a clip are counted from its own start, hence `start`; those of a track from
        // 0. A weight that goes from 0 to 1 in five frames changes by 0.2 a frame and excuses
        // nothing, while in three frames it changes by 0.33 and does.
        for (int at = t - near - start; at < t + near - start; at += frame)
            may =
                may || std::abs(weights.GetWeightAtTime(at + frame) - weights.GetWeightAtTime(at)) > kSudden;
    };
    mixer.ForEachTrack([&](const MXtrack& track) {
        allowWeights(track.weightCurve, 0);
        track.ForEachClip(
            [&](const MXclip& clip) {  // a time warp may have it rush from one frame to the next
                allowWeights(clip.weightCurve, clip.globstart);
                // How much of the source passes in this one frame of the mix. Above two frames'
                // worth, a quick way is the clip's own.
                const int way = clip.GlobalToSourceTime(t).time - clip.GlobalToSourceTime(t - frame).time;
                may = may || way > 2 * frame;
            });
        // Looks at neighbours in pairs. Adding to `i` instead of taking from the size keeps an
        // empty list from wrapping round.
        for (size_t i = 0; i + 1 < track.transitions.size(); ++i) {
            MXclip &from = *track.transitions[i].clip, &to = *track.transitions[i + 1].clip;
            const ClipTransitionTimes times(from, to);
            // A transition of five frames or fewer excuses both of its ends. A longer one excuses
            // an end only where the clip on that side stands still there, or where that clip
            // doesn't reach through the transition.
            const bool isBrief = times.length <= 5 * frame;  // no time for a step
            if (isBrief || !from.transRolling) allow(times.start);
            if (from.globend < times.start + times.length) allow(from.globend);
            if (isBrief || !to.prevTransRolling || to.globstart >= times.start + times.length)
                allow(times.start + times.length);
        }
        if (track.transitions.size() > 1) {  // the mix stands still before and behind them
            allow(track.transitions.front().clip->globstart);
            allow(track.transitions.back().clip->globend);
            // This leaves the function for this track only; the next track is still looked at.
            return;
        }
        // Without two clips that go over into each other, each clip stands for itself, so each
        // start and end may be sudden.
        track.ForEachClip([&](const MXclip& clip) {
            for (int edge : {clip.globstart, clip.globend}) allow(edge);
        });
    });
    return may;
}

// Tells the worst sudden step of the mix, or nothing. A node's step into a frame is held against
// the two steps before and the two behind it, so quick motion is no jump as long as its neighbours
// are quick as well.
std::string FindJump(KavMaster& rig, const Frames& mix) {
    bool hasJumps = false;  // recordings have some of their own
    rig.sources.mixer->ForEachClip(
        [&](const MXclip& clip) { hasJumps |= clip.source->name.find("recorded") == 0; });
    if (hasJumps) return "";
    // Lengths are given for a figure of 180 and grow with it: at a height of 240, what is 3 there
    // becomes 4.
    const float size = rig.GetHeight() / 180;
    std::string found;
    float farthest = 0;
    for (size_t n = 0; n < mix.names.size(); ++n) {
        if (std::regex_search(mix.names[n], std::regex("Toe|Finger"))) continue;
        const auto way = [&](size_t i) { return mix.places[i][n] - mix.places[i - 1][n]; };
        const auto step = [&](size_t i) { return Length(way(i)); };
        // The step into frame `i - 2` needs the place at `i - 3`, and the last step looked at is
        // the one into `i + 2`. Mixes of fewer than six frames have nothing to compare.
        for (size_t i = 3; i + 2 < mix.places.size(); ++i) {
            const float usual = std::max({step(i - 2), step(i - 1), step(i + 1), step(i + 2)});
            const bool isBody = mix.names[n].ends_with("Pelvis");
            // The sum of two ways is longer than their difference when they point the same way,
            // more or less. Only then is a body that halts in between a fault, as it may well halt
            // where it turns back.
            const bool goesOn = isBody && Length(way(i - 1) + way(i + 1)) > Length(way(i - 1) - way(i + 1));
            // A body that goes 10 before and 8 behind but only 1 in this frame has 8 / 2 - 1 - 1 =
            // 2 left over at a size of 1, and that is told as a halt.
            const float stop = goesOn ? std::min(step(i - 1), step(i + 1)) / 2 - step(i) - size : 0;
            // Where the quickest neighbour goes 5, a step of 13 is just allowed at a size of 1. A
            // step of 20 leaves 20 - 10 - 3 = 7.
            const float jump = std::max(step(i) - 2 * usual - 3 * size, stop);
            const bool isObject = mix.names[n] == "cart" || mix.names[n] == "load";
            // Cart and load are moved by their own mixer, so its cuts have to excuse them and not
            // those of the figure. The cast gives both sides the type they share.
            const BaseMixer& mixer =
                isObject ? static_cast<const BaseMixer&>(*TheTavoMixerManager.GetNthTavoMixer(0))
                         : *rig.sources.mixer;
            // The comparison stands first, so the mixer is searched only for a jump that is worse
            // than the one found so far.
            if (jump <= farthest || MayJumpAt(mixer, mix.TimeOf(i))) continue;
            farthest = jump;
            std::ostringstream text;
            text << mix.names[n] << " goes " << step(i) << " to frame " << mix.FrameOf(i) << ", else "
                 << usual;
            found = text.str();
        }
    }
    return found;
}

// Where one clip plays alone, feet go as far as they do in the clip: those that stand there stand, and one
// that was held elsewhere is on its way back. A foot that stands on while one clip goes over into the next
// keeps its place, too; of two such the body follows one.
std::string FindSlip(KavMaster& rig, const Frames& mix) {
    // Holds the feet of the mix against those of its clips, in the first track of the first group.
    // It tells the first fault that it meets and then stops, so a later and worse one shows only
    // when that is gone.
    const Mixer& mixer = *rig.sources.mixer;
    const MXtrack& track = *mixer.trackgroups.at(0)->tracks[0];
    // Another group that has the left leg, or that plays solo, may lay other feet over those of
    // the first track. Its clips then say nothing of the mix.
    const bool isCovered = std::any_of(
        mixer.trackgroups.begin() + 1, mixer.trackgroups.end(),
        [](const auto& group) { return group->filter.Get(part::LeftLeg) || group->tracks[0]->solo; });
    if (isCovered || track.mute || track.transitions.size() < 2 || HasExtraTracks(rig)) return "";
    using Feet = std::array<Point, 2>;
    // Ankles in the clip's own space. Only lengths of ways are taken from them, so it doesn't
    // matter where the mix has put and turned the clip.
    const auto ankles = [](const MXclip& clip, int time) {
        const SkeletonRecord& posture = PoseWholeMotion(clip.Motion(), time);
        return Feet{posture.legs[0].baseWorld * posture.legs[0].current.endPosition,
                    posture.legs[1].baseWorld * posture.legs[1].current.endPosition};
    };
    const auto balls = [](const MXclip& clip, int time) {  // about which a foot turns that stands
        Feet feet;
        GetFootPivotPositions(clip.Motion(), time, feet.data());
        return feet;
    };
    const auto waysOf = [](const Feet& from, const Feet& to) {
        return std::array{float(Distance(from[0], to[0])), float(Distance(from[1], to[1]))};
    };
    // The order has to be that of `legs` and of the pivots, as one index is used for all of them.
    const char* const feet[] = {"Right Foot", "Left Foot"};
    const char* const toes[] = {"Right Toe0", "Left Toe0"};
    const auto wayInMix = [&](size_t i, const char* node) {
        const size_t n = mix.NodeCalled(node);
        return mix.places[i][n] - mix.places[i - 1][n];
    };
    const float size = rig.GetHeight() / 180, stands = 0.02f * size, slides = 1 * size;
    // It takes a step to where the next clip has it, or that one is held in the middle of a jump.
    const auto isLifted = [&](size_t i, const char* node) {
        const size_t n = mix.NodeCalled(node), around = 10;
        float lowest = INFINITY;
        // Both ends are kept inside the mix. `i` has no sign, so taking 10 from 4 would wrap
        // round; here 4 is taken and the search begins at 0.
        for (size_t k = i - std::min(i, around); k <= std::min(i + around, mix.places.size() - 1); ++k)
            lowest = std::min(lowest, mix.places[k][n].z);
        return mix.places[i][n].z > lowest + slides || std::abs(wayInMix(i, node).z) > slides;
    };
    const auto tell = [&](const char* what, float way, size_t i, const char* than, float own) {
        std::ostringstream text;
        text << what << " goes " << way << " to frame " << mix.FrameOf(i) << ", " << than << " " << own;
        return text.str();
    };
    for (size_t i = 1; i < mix.places.size(); ++i) {
        const int t = mix.TimeOf(i);
        const TransitionState before = track.GetTransitionStateAtTime(t - GetTicksPerFrame()),
                              now = track.GetTransitionStateAtTime(t);
        // In the frame where a clip or transition begins or ends, the two states speak of
        // different clips, and a way between them means nothing.
        if (before.from != now.from || before.to != now.to) continue;
        if (now.from == now.to) {
            // How far the source goes in one frame of the mix. For a clip that plays at half its
            // speed this is 80 ticks where a frame has 160, so ways in clip and mix cover the same
            // time.
            const int frame = now.fromTime.time - before.fromTime.time;
            const auto placesAt = [&](int k) { return ankles(*now.from, now.fromTime.time + k * frame); };
            // One way leads to this frame and one away from it. A foot counts as standing only
            // when it keeps its place over both.
            const auto from = waysOf(placesAt(-1), placesAt(0)), next = waysOf(placesAt(0), placesAt(1));
            const TransitionState last = track.GetTransitionStateAtTime(t - 2 * GetTicksPerFrame());
            for (int foot : {0, 1}) {
                Point3 gone = wayInMix(i, feet[foot]);
                if (last.from != last.to) gone.z = 0;  // a step ends in the frame behind a transition
                const float way = Length(gone);
                const bool standsOn =
                    from[foot] < stands && next[foot] < stands;  // else it may leave between frames
                if (!standsOn && way < from[foot]) continue;     // held farther ahead, it waits in the air
                // A foot that stands may be off by 0.15. One that goes 10 in the clip and 16 in
                // the mix is 6 off, with 0.5 + 8 = 8.5 allowed; at 24 it is 14 off, with 12.5
                // allowed, and is told.
                const float allowed =
                    standsOn ? 0.15f * size : 0.5f * size + 0.5f * std::max(way, from[foot]);
                if (std::abs(way - from[foot]) >= allowed)
                    return tell(feet[foot], way, i, "in the clip", from[foot]);
            }
            continue;
        }
        if (t <= now.to->globstart && now.weight > 0.5f) continue;  // the body gets going for it
        // A clip that is held may be held in the middle of a jump.
        const auto ownWays = [&](const MXclip& clip, const SourceTime& at) {
            return waysOf(balls(clip, at.before), balls(clip, at.time));
        };
        const auto from = ownWays(*now.from, now.fromTime), to = ownWays(*now.to, now.toTime);
        // Stays infinite when no foot stands in both clips, and then nothing is told below.
        float least = INFINITY;
        const size_t last = mix.places.size() - 1;
        for (int foot : {0, 1}) {
            const Point3 way = wayInMix(i, toes[foot]);
            // A foot that is in the air two frames on is about to leave the ground and may already
            // move. The frame is kept within the mix.
            const bool steps = isLifted(i, toes[foot]) || isLifted(std::min(i + 2, last), toes[foot]);
            // The lesser way of the two feet counts: while one keeps its place the other may
            // slide, as the body can follow only one of them. Height is left out.
            if (std::max(from[foot], to[foot]) < stands && !steps)
                least = std::min(least, std::hypot(way.x, way.y));
        }
        // The body goes on where a clip is held. A foot that it leaves behind has to come along by and by.
        const bool isHeld =
            now.fromTime.time == before.fromTime.time || now.toTime.time == before.toTime.time;
        const Point3 body = wayInMix(i, "Pelvis");
        // While a clip is held and the body goes 6, a foot may come along by 3 instead of the
        // usual 1.
        const float allowed = std::max(slides, isHeld ? 0.5f * std::hypot(body.x, body.y) : 0);
        if (now.from->transFocus == 0 && least < INFINITY && least > allowed)
            return tell("A foot that stands in both clips", least, i, "from", 0);
    }
    return "";
}

// ---- The rules

using Tell = std::function<void(const std::string& rule, const std::string& detail)>;

// What is known of a mix is brought up to date by each edit.
void SeeMixWhileItIsMade() {
    // Outside mixer mode, or with no figure or several, there is no single mix to look at. Many
    // lines are therefore played without a look in between.
    if (CollectSceneRigs().size() != 1 || !CollectSceneRigs()[0]->modes.mixerMode) return;
    KavMaster& rig = *CollectSceneRigs()[0];
    Interval range;
    rig.sources.mixer->ComputeInterval(range, true);
    if (range.IsEmpty()) return;
    // Nothing is done with the matrices. Asking for them has the mix worked out between two edits,
    // so that anything kept from an earlier state would show when the finished mix is examined.
    for (const int t : {range.Start(), (range.Start() + range.End()) / 2, range.End()})
        rig.GetNode(part::Head, 0)->WorldMatrix(t);
}

// One look at the mix is the measure for everything behind it. The order matters: what only looks
// comes first, then what replaces the mix by its file, its mixdown, a reopened scene and at last
// plain keys. Each stage goes on with what the one before has left. With `wanted` set, it returns
// as soon as the stage of that rule is through.
void Examine(const std::string& wanted, const Tell& tell) {
    if (CollectSceneRigs().size() != 1) return;
    KavMaster* rig = CollectSceneRigs()[0];
    Mixer* mixer = rig->sources.mixer.get();
    Interval range;
    mixer->ComputeInterval(range, true);
    // Empty mixes have nothing to show, and those of more than 1000 frames are passed over, since
    // each rule poses all of their frames again.
    if (range.IsEmpty() || range.End() - range.Start() > 1000 * GetTicksPerFrame()) return;
    const float unit = rig->GetHeight() / 180, few = 4 * unit;
    // Extra tracks move the centre of mass, and with it a body that is balanced on its own keys.
    const float exact = (HasExtraTracks(*rig) ? 0.3f : 0.02f) * unit;
    // Beside the mix the rig's extra tracks go on, while the keys of feet that they move have ended.
    const int beside = HasExtraTracks(*rig) ? 0 : 3 * GetTicksPerFrame();
    // Three frames on either side are looked at as well, so that what the figure does where the
    // mix has ended is compared, too.
    range = Interval(range.Start() - beside, range.End() + beside);
    EnterMixerMode(*rig, true);
    const Frames mix = See(*rig, range);
    PrintWatched("mix", mix);
    // A rule is also played when its name begins the wanted one: for "mixdown opened", "mixdown"
    // is compared as well.
    const auto isWanted = [&](const std::string& rule) { return wanted.empty() || wanted.find(rule) == 0; };
    // Takes `rig` and `range` by reference, so that after a scene is opened again it looks at the
    // new figure.
    const auto compare = [&](const char* rule, float tolerance) {
        if (!isWanted(rule)) return;
        const Frames seen = See(*rig, range);
        PrintWatched(rule, seen);
        // Where `few` is allowed, keys lie apart and motion between them may be early or late by
        // half a step. All other rules want each place at its own time.
        const std::string difference = Compare(mix, seen, tolerance, tolerance == few ? 0.5f : 0);
        if (!difference.empty()) tell(rule, difference);
    };
    compare("seen again", exact);
    if (isWanted("other rate")) {  // whose frames mostly lie between those of the other
        constexpr int kRate = 30, kOther = 25, kShared = 960;
        // Times that are frames at both rates. With 160 ticks to a frame at 30 and 192 at 25, 960
        // is six frames of the one and five of the other. The start goes up to the next multiple,
        // from 100 to 960 for example.
        const Interval shared((range.Start() / kShared + 1) * kShared, range.End());
        const Frames frames = See(*rig, shared, kShared);
        PrintWatched("at 30", frames);
        SetFrameRate(kOther);
        Frames others = See(*rig, shared, kShared);
        // Set back before anything is printed or told, so that the frame numbers of both looks are
        // those at 30.
        SetFrameRate(kRate);
        FollowBody(frames, 4 * few, others);
        PrintWatched("at 25", others);
        // Places lie 960 ticks apart here, six frames at 30. Being late by one frame is thus a
        // sixth of the way to the next place.
        constexpr float kLate = 160.0f / kShared;  // a frame
        const std::string difference = Compare(frames, others, 3 * few, kLate);
        if (!difference.empty()) tell("other rate", difference);
        if (wanted == "other rate") return;
    }
    const std::string jump = FindJump(*rig, mix);
    if (!jump.empty()) tell("jump", jump);
    const std::string slip = FindSlip(*rig, mix);
    if (!slip.empty()) tell("slip", slip);
    if (wanted == "jump" || wanted == "slip" || wanted == "seen again") return;

    int undone = 0;
    while (undone < 4 && theHold.Undo()) ++undone;
    // Undoing may have taken away the figure itself, so it is looked up again. The look in between
    // has the undone state worked out before the edits come back.
    if (!CollectSceneRigs().empty()) See(*CollectSceneRigs()[0], range);
    // Redoes as many edits as were undone, or fewer when redoing is refused. All the work is done
    // in the condition.
    while (undone-- > 0 && theHold.Redo()) {
    }
    compare("redone", exact);
    mixer->SaveMixFile("own.mix");
    mixer->ClearMixer();
    const Matrix place = *mixer->Places()[0];
    // The mixer was cleared before, so what is compared next can come only from the file.
    if (!mixer->LoadMixFile("own.mix", 0)) return tell("mix file", "refused");
    *mixer->Places()[0] = place;  // files leave it out
    // The place was written straight into the mixer, which has to be told that what it worked out
    // before is out of date.
    mixer->SetDirty(true);
    compare("mix file", exact);
    if (wanted == "redone" || wanted == "mix file") return;

    Interface& core = *GetCOREInterface();
    // Resetting the scene ends the old figure and its mixer, so both pointers have to be fetched
    // again before they are used.
    const auto reopen = [&] {
        core.SaveScene("mix.scene");
        core.ResetScene();
        core.OpenScene("mix.scene");
        rig = CollectSceneRigs().at(0);
        mixer = rig->sources.mixer.get();
    };
    bool slides = false;  // feet go with the body: held ones would be elsewhere
    mixer->ForEachClip([&](const MXclip& clip) { slides = slides || clip.transFocus == NoFootPlants; });
    // The sparse mixdown comes first and that of every frame last, so the latter is what the
    // following stages save, open and copy.
    for (const int everyFrame : {0, 1}) {
        if (wanted == "few keys" && everyFrame) return;
        // Has the mix itself playing while a mixdown is made. The second round would else begin
        // with the first mixdown on show.
        mixer->SetMode(Mixer::RawMix);
        const int holdsFeet = !everyFrame && !slides;  // as the options have it at first
        if (!mixer->Mixdown(everyFrame, holdsFeet, 6, 0, 2.9f)) return tell("mixdown", "refused");
        mixer->SetMode(Mixer::MixdownMode);
        compare(everyFrame ? "mixdown" : "few keys", everyFrame ? exact : few);
    }
    if (wanted == "mixdown") return;
    reopen();
    compare("mixdown opened", exact);
    // The scene was saved while the mixdown played. Going back shows whether the mix beneath it
    // was kept in the file as well.
    mixer->SetMode(Mixer::RawMix);
    compare("mix opened", exact);
    // From here on the figure plays its own keys, which the copy fills with the mixdown. So the
    // looks that follow see keys and no mixer.
    ExitMixerMode(*rig, true);
    mixer->CopyMixdownToKavel();
    compare("copied", exact);
    rig->SaveKavFile("copied.kav", false, false, nullptr, nullptr);
    // Loaded onto the same figure, whose keys are already those of the mix. A file that is refused
    // ends the examination, as the rules below would tell nothing of it.
    if (!LoadMotionFile(*rig, "copied.kav", {.options = {.ZeroFootHeight = 0}, .promptMode = ReportNothing}))
        return tell("motion", "refused");
    compare("motion", exact);
    // The keys beneath have been replaced by now, and the mix must not change with them.
    EnterMixerMode(*rig, true);
    compare("mixed again", exact);
    ExitMixerMode(*rig, true);
    reopen();
    compare("copy opened", exact);
    // Comes last, since the mixer of the objects is gone afterwards. Cart and load then have to
    // keep moving as they did in the mix.
    if (!TheTavoMixerManager.NumTavoMixers()) return;
    TheTavoMixerManager.RemoveNthTavoMixer(0, 1, 0);
    compare("objects baked", exact);
}

// ---- Random mixes

class Generator {
  public:
    explicit Generator(unsigned seed) : random(seed) {}

    // Writes lines in the order they depend on each other: the figure, its own motion and layer,
    // groups with their clips, edits of these, then objects and settings of the whole. Lines are
    // only written here and played elsewhere, so some may name things that don't exist.
    Lines Mix() {
        lines = {Any(kRigs)};
        if (!Pick(4)) lines.push_back("gait rig #walk 4");
        if (!Pick(8))
            lines.push_back("layer rig (kavel.getNode rig " +
                            Any({"#rarm link:4", "#spine", "#lleg link:3"}) + ") [0, 5, 10] " + Frame(0, 40));
        for (int group = 1, groups = 1 + Pick(3); group <= groups; ++group) {
            // The first group has the whole body, so a mix has something for every part. Later
            // ones mostly cover a share of it.
            const bool isWhole = group == 1 || !Pick(4);
            const bool hasTransitions = Pick(3) > 0;
            lines.push_back("mixed rig " +
                            (isWhole ? std::string("#[]") : Any({"lower", "lower", "allButArm"})) +
                            (hasTransitions ? " #transtrack" : " #layertrack"));
            const std::string track = "(track rig " + std::to_string(group) + ")";
            const int clips = 1 + Pick(isWhole ? 3 : 2);
            // Mixer mode may begin before, between or after the clips are made. Edits behind this
            // line are looked at one by one while the mix plays.
            if (!Pick(3)) lines.push_back("rig.mixerMode = true");
            if (hasTransitions && !Pick(5)) {
                lines.push_back("repeat " + track + " \"" +
                                Any({"walk", "run", "free", "walk24", "walk60", "recorded"}) + ".kav\" " +
                                Frame(30, 45) + " " + Any({"30f", "30f", "29f", "31f", "60f"}) + " " +
                                std::to_string(2 + Pick(3)));
                lines.push_back("optimizeTransitions " + track + " 15 true 0 0");
                // Half of the time the repeated clips are all there is in the track. Else more are
                // added, and since clips are counted from the first of the track, the edits below
                // then change the repeated ones.
                if (!Pick(2)) continue;
            }
            for (int clip = 1; clip <= clips; ++clip) {
                // Walk, run and wave stand here twice and so come twice as often, 2 times in 21
                // each. Every name needs a file that `RandomMixes` has saved before.
                const std::string file =
                    Any({"walk",    "walk",     "run",  "run",     "jump",   "wave",   "wave",
                         "holding", "recorded", "tall", "layered", "spread", "stairs", "child",
                         "down",    "slope",    "free", "walk24",  "run24",  "walk60", "run60"});
                lines.push_back("appendClip " + track + " \"" + file + ".kav\" " +
                                Any({"true", "true", "false"}) + " " + Any({"0f", "0f", "10f"}));
            }
            // All clips are there before the first is edited, so an edit meets neighbours on both
            // sides.
            for (int clip = 1; clip <= clips; ++clip)
                EditClip("(getClip " + track + " " + std::to_string(clip) + ")", group > 1);
            if (hasTransitions && clips > 1) {
                if (!Pick(3)) lines.push_back("optimizeTransitions " + track + " 15 true 0 0");
                if (!Pick(5)) lines.push_back(track + ".transPreserveHgt = true");
            }
            // Only a track above the first fades in. The frames of its two weights come from
            // ranges that don't overlap, so the 0 lies ahead of the other weight.
            if (hasTransitions && group > 1 && !Pick(2)) {
                lines.push_back("SetWeightAtTime " + track + " " + Frame(0, 30) + " 0.0");
                lines.push_back("SetWeightAtTime " + track + " " + Frame(31, 90) + " " + Part());
            }
        }
        if (!Pick(6)) MixObjects();
        // May name a second group where there is only one. That line is refused when it is played,
        // and the rest goes on.
        ChangeWhole("(track rig " + std::to_string(1 + Pick(2)) + ")");
        return lines;
    }

  private:
    // Gives 0 to `count - 1`, so `!Pick(6)` holds about one time in six, and `count` must not be
    // 0. The remainder is taken by hand because the standard's distributions may draw other
    // numbers with another library.
    int Pick(int count) { return int(random() % unsigned(count)); }
    std::string Any(const Lines& choice) { return choice[size_t(Pick(int(choice.size())))]; }
    // Both ends are included: `Frame(3, 20)` gives "3f" to "20f".
    std::string Frame(int low, int high) { return std::to_string(low + Pick(high - low + 1)) + "f"; }
    // Full weight half of the time, else one of 0.1 to 0.9.
    std::string Part() { return Pick(2) ? "1.0" : "0." + std::to_string(1 + Pick(9)); }

    void ChangeWhole(const std::string& track) {
        if (!Pick(6)) lines.push_back("rig.mixer.balancePropagation = " + Part());
        if (!Pick(6)) lines.push_back("rig.mixer.balanceLateralRatio = " + Part());
        if (!Pick(10)) lines.push_back("rig.mixer.balanceMute = true");
        if (!Pick(10)) lines.push_back(track + Any({".mute", ".solo"}) + " = true");
        if (!Pick(6)) lines.push_back("resize rig " + Any({"120", "170", "240"}));
        if (!Pick(5)) lines.push_back("moveMix rig [60, -30, " + Any({"0", "15"}) + "] (quat 0 0 0.5 0.87)");
    }

    // The objects and their names have to come first: the mixer takes them as nodes, the saved
    // animations were made with the same names, and `See` finds them by name.
    void MixObjects() {
        for (const char* line : {"cart = box \"cart\" 40", "load = box \"load\" 10", "attach load cart"})
            lines.push_back(line);
        lines.push_back("themixer.addTavoMixer #[cart, load] \"props\"");
        for (int group = 1, groups = 1 + Pick(2); group <= groups; ++group) {
            const std::string track =
                "(getTrack (getTrackgroup (themixer.getTavoMixer 1) " + std::to_string(group) + ") 1)";
            // Only groups behind the first are appended, since a new mixer of objects is taken to
            // have one. The line has to precede all that use `track`.
            if (group > 1) lines.push_back("appendTrackgroup (themixer.getTavoMixer 1)");
            if (Pick(3)) lines.push_back(track + ".tracktype = #transtrack");
            const int clips = 1 + Pick(3);
            for (int clip = 1; clip <= clips; ++clip)
                lines.push_back("appendTavoClip " + track + " \"" + Any({"slow", "back"}) + ".tva\" " +
                                Any({"0f", "10f"}));
            for (int clip = 1; clip <= clips; ++clip) {
                const std::string name = "(getClip " + track + " " + std::to_string(clip) + ")";
                EditClip(name, group > 1);
                if (!Pick(3))
                    lines.push_back(name + ".velocityBlends = #[" + Any({"cart", "load", "cart, load"}) +
                                    "]");
                if (!Pick(4)) lines.push_back(name + ".subBlendNodes = #[load]");
            }
        }
    }

    // Each edit is drawn on its own, so a clip may get none or several. Clips above the first
    // group are moved half of the time, others one time in eight.
    void EditClip(const std::string& clip, bool isAbove) {
        if (!Pick(4)) lines.push_back(clip + ".trimstart = " + Frame(3, 20));
        if (!Pick(4)) lines.push_back(clip + ".trimend = " + clip + ".trimend - " + Frame(3, 20));
        if (!Pick(4)) lines.push_back("scaleClip " + clip + " " + Any({"0.7", "0.85", "1.2", "1.5", "2.0"}));
        if (!Pick(isAbove ? 2 : 8)) lines.push_back("moveClip " + clip + " " + Frame(0, 40));
        if (!Pick(6)) lines.push_back(clip + ".transAngle = " + Any({"20", "45", "-90"}));
        if (!Pick(6))
            lines.push_back(clip + ".transFocus = " + Any({"#focusCom", "#focusLftFoot", "#focusBthFeet"}));
        if (!Pick(8)) lines.push_back(clip + ".transRolling = false");
        if (!Pick(8)) {
            // The warp has to be switched on before one can be inserted, and inserted before it
            // can be moved. Its new time may be earlier or later, so the clip is hurried or
            // slowed.
            lines.push_back("ActivateTimeWarp " + clip);
            lines.push_back("InsertWarpAtOrgTime " + clip + " " + Frame(20, 25));
            lines.push_back("SetTwWarpTime " + clip + " 2 " + Frame(15, 30));
        }
        // These times count from the start of the clip. As the ranges lie apart, the three weights
        // stay in order: nothing at first, then two that may rise or fall.
        if (isAbove && Pick(3)) {
            lines.push_back("SetWeightAtTime " + clip + " 0f 0.0");
            lines.push_back("SetWeightAtTime " + clip + " " + Frame(5, 15) + " " + Part());
            lines.push_back("SetWeightAtTime " + clip + " " + Frame(25, 40) + " " + Part());
        }
    }

    std::mt19937 random;
    Lines lines;
};

// `OwnFolder` is the first base and so is set up before `RigTest` and before the constructor saves
// its files.
class RandomMixes : OwnFolder, public RigTest {
  protected:
    RandomMixes() {
        // The order matters: the lines of `kFiles` call the functions that the scripts before it
        // define.
        run_script(kTiltFootsteps);
        run_script(kFunctions);
        run_script(kFiles);
        // The last figure of `kFiles` has extra tracks from `spread`, so the gaits below are made
        // on a plain one.
        run_script("rig = (kavel.createNew 180 0 [0, 0, 0]).controller");
        for (const char* rate : {"24", "60"}) {
            // The rate is set before the gait is made, so that its keys lie on frames of that rate
            // and fall between those of the mix at 30.
            SetFrameRate(std::atoi(rate));
            for (const char* gait : {"walk", "run"}) {
                run_script("kavel.clearAllAnimation rig");
                run_script((std::string("gait rig #") + gait + " 8").c_str());
                run_script((std::string("kavel.saveKavFile rig \"") + gait + rate + ".kav\"").c_str());
            }
        }
        // Everything behind this counts on 30 frames a second, `Examine` above all, which sets the
        // rate back to 30 itself.
        SetFrameRate(30);
        ResetHost();
    }
};

TEST_F(RandomMixes, PlayAsTheyDidWhateverTheyAreMadeInto) {
    const auto play = [](const Lines& lines, const std::string& wanted) {
        return PlayApart([&](Findings& findings) {
            for (const std::string& line : lines) {
                // A refused line is printed and passed over. The mix is then examined as the other
                // lines have made it.
                const std::string refused = Do(line);
                if (!refused.empty()) printf("%s: %s\n", line.c_str(), refused.c_str());
                SeeMixWhileItIsMade();
            }
            // Findings are kept by rule, so a rule that fails at two places is listed once, with
            // the later detail.
            Examine(wanted,
                    [&](const std::string& rule, const std::string& detail) { findings[rule] = detail; });
        });
    };
    // A seed gives the same lines each time, so a mix that fails can be made again.
    PlayRandomRows({[](unsigned seed) { return Generator(seed).Mix(); }, play, 1}, 3, 8);
}

}  // namespace
