// The way of a rig's body through the clips of a transition track.
//
// It is put together from stretches: a transition, and what the entered clip then plays alone. Each is worked
// out as if it began at the origin and looked ahead.
#include "kavel/mixer/track_path.h"

#include <algorithm>
#include <array>
#include <utility>
#include <vector>

#include "kavel/engine/clips/flow_path.h"
#include "kavel/engine/clips/held_feet.h"
#include "kavel/engine/clips/path_steps.h"
#include "kavel/engine/clips/transition_feet.h"
#include "kavel/engine/keys/footstep_timing.h"
#include "kavel/engine/keys/limb_parts.h"
#include "kavel/engine/keys/part_ids.h"
#include "kavel/engine/math/matrices.h"
#include "kavel/engine/math/quaternions.h"
#include "kavel/engine/math/vectors.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/mixer/mixer.h"
#include "platform/host/core/scene_time.h"

namespace kavel {
namespace {

// While it lives, nothing of what lies below the track is seen through it.
class FullWeight {
  public:
    explicit FullWeight(MXtrack& track)
        : track(track), weights(std::exchange(track.weightCurve, WeightCurve())) {}
    ~FullWeight() { track.weightCurve = std::move(weights); }
    FullWeight(const FullWeight&) = delete;
    FullWeight& operator=(const FullWeight&) = delete;

  private:
    MXtrack& track;
    WeightCurve weights;
};

// Feet are kept in place as long as an entered clip is held, which may begin after the transition.
int GetHoldEnd(int transitionEnd, const MXclip& entered) {
    return std::max(transitionEnd, entered.globstart);
}

// Who is held in a clip that has ended, or is still to begin, comes to a stand, and doesn't glide on.
float GetStridesBeyond(int ticks) {
    constexpr float kStop = 10 * kGaitFrame;
    return std::clamp(1 - ticks / kStop, 0.0f, 1.0f);
}

// A transition and the clip behind it. Times count from the transition's start.
struct PathStretch {
    std::vector<FlowPathSample> path;  // frame by frame; feet that stand stay in place
    FootSlide slide;
    float into = 0;  // frame in which the transition begins
    int plantStart[2] = {-1, -1};
    int plantEnd[2] = {-1, -1};
};

class PathBuilding {
  public:
    PathBuilding(Mixer& mixer, SkeletonRecord& mix, MXtrackgroup& trackgroup, MXtrack& track)
        : mixer(mixer),
          mix(mix),
          trackgroup(trackgroup),
          track(track),
          start(track.transitions.front().clip->globstart),
          frames((track.transitions.back().clip->globend - start + frame - 1) / frame + 1),
          staysOnStairs(track.transitions.front().clip->preserveHeight == 2) {}

    void Run() {
        const FullWeight feetAlone(track);  // what lies below is of another time here
        mix.flowPath.assign(frames, FlowPathSample());
        track.heldFeet.reset();
        held = std::make_shared<HeldFeet>();
        std::vector<FlowPathSample> path;
        path.reserve(frames);
        float heading = 0;
        for (std::size_t i = 0; i < track.transitions.size(); ++i) {
            Enter(i);
            Append(Measure(), heading, path);
            if (i > 0) heading += turn;
            entered->headingOffset = heading;
        }
        mix.flowPath = std::move(path);
        AlignFlowSampleRotations(mix);
        PlaceClips();
        track.path = std::exchange(mix.flowPath, {});
        track.heldFeet = std::move(held);
    }

  private:
    // The stretch that begins with the transition into the clip.
    void Enter(std::size_t i) {
        const auto& clips = track.transitions;
        entered = clips[i].clip;
        left = i > 0 ? clips[i - 1].clip : entered;
        first = end;
        const auto frameAt = [&](int t) { return std::clamp((t - start) / frame, first, frames); };
        end = i + 1 < clips.size() ? frameAt(entered->GlobalInpoint()) : frames;
        entering = first;
        turn = 0;
        entered->pathOffset.y = i > 0 ? left->pathOffset.y : 0;
        if (i == 0) return;
        const ClipTransitionTimes times(*left, *entered);
        into = times.start;
        length = times.length;
        entering = std::min(frameAt(into + length + frame - 1) + 1, frames);
        const int goesOn = entered->GlobalToSourceTime(std::max(into, entered->globstart)).time;
        turn = ComputeTransitionHeading(
            {&left->Motion(), left->GlobalToSourceTime(into).time, 0, 0},
            {&entered->Motion(), entered->prevTransRolling ? goesOn : times.toEnd, 0, 0}, left->transAngle);
        if (!staysOnStairs) return;
        const TransitionState halfway = track.GetTransitionStateAtTime(into + length / 2);
        entered->pathOffset.y += MeasureStairsUp(halfway.from->Motion(), halfway.fromTime.time,
                                                 halfway.to->Motion(), halfway.toTime.time, true);
    }

    int TimeOf(int k) const { return start + k * frame; }
    // A third clip may reach in, where there is no room between two transitions.
    float HeadingOf(const MXclip& clip) const {
        return &clip == left ? 0 : &clip == entered ? turn : clip.headingOffset - left->headingOffset;
    }
    BlendedClips ClipsAt(int t) const {
        const TransitionState at = track.GetTransitionStateAtTime(t);
        return {{&at.from->Motion(), at.fromTime.time, at.fromTime.before, HeadingOf(*at.from),
                 GetStridesBeyond(at.from->transRolling ? t - at.from->globend : 0)},
                {&at.to->Motion(), at.toStep.time, at.toStep.before, HeadingOf(*at.to),
                 GetStridesBeyond(at.to->prevTransRolling ? at.to->globstart - t : 0)},
                at.weight};
    }

    // A clip that is entered before it begins stands there, though the body comes up to its speed.
    BlendedClips PosesAt(int t) const {
        const TransitionState at = track.GetTransitionStateAtTime(t);
        BlendedClips clips = ClipsAt(t);
        clips.to.time = at.toTime.time;
        clips.to.before = at.toTime.before;
        return clips;
    }

    PathStretch Measure() {
        PathStretch stretch;
        Walk(stretch);
        if (left != entered) HoldFeet(stretch);
        stretch.path.resize(end - first);  // the next transition may begin before this one ends
        return stretch;
    }

    void Walk(PathStretch& stretch) {
        std::vector<FlowPathSample> waiting = std::exchange(mix.flowPath, {});
        mix.horizontalCurrent.position = Point();
        mix.turnCurrent.rotation = Rotation();
        // The first frame of a path has no way behind it.
        const int before = first == 0 ? 0 : 1;
        if (before) StoreFlowSample(mix, 0, {0, 0, 0}, Rotation());
        for (int k = first; k < std::max(entering, end); ++k) {
            const auto [from, to, weight] = ClipsAt(TimeOf(k));
            IntegrateFlowStep(mix, k - first + before, from, to, weight);
        }
        stretch.path.assign(mix.flowPath.begin() + std::min<std::size_t>(before, mix.flowPath.size()),
                            mix.flowPath.end());
        mix.flowPath = std::move(waiting);
    }

    void HoldFeet(PathStretch& stretch) {
        TransitionFeet feet;
        feet.start = into;
        feet.end = GetHoldEnd(into + length, *entered);
        feet.focus = left->transFocus;
        for (int k = first; k < entering; ++k) {
            const BlendedClips at = PosesAt(TimeOf(k));
            if (at.weight <= 0 || at.weight >= 1) continue;
            const std::array<bool, 2> stands = GetPlantedFeet(clipFeet, PosesAt(TimeOf(k - 1)), at);
            for (int foot = 0; foot < 2; ++foot) {
                int &from = feet.plantStart[foot], &until = feet.plantEnd[foot];
                if (stands[foot]) {
                    if (from == -1) from = TimeOf(k);
                } else if (from != -1 && until == -1) {
                    until = TimeOf(k);
                }
            }
        }
        for (int foot = 0; foot < 2; ++foot) {
            stretch.plantStart[foot] = feet.plantStart[foot] == -1 ? -1 : feet.plantStart[foot] - into;
            stretch.plantEnd[foot] = feet.plantEnd[foot] == -1 ? -1 : feet.plantEnd[foot] - into;
        }
        std::copy(stretch.path.begin(), stretch.path.end(), mix.flowPath.begin() + first);
        const auto pose = [&](int t) { mixer.EvaluateTransitionTrack(t, trackgroup, track, mix, false); };
        stretch.slide = MeasureFootSlide(
            mix, feet, TimeOf(end), pose, [&](int t) { return PosesAt(t); }, clipFeet);
        stretch.into = float(into - TimeOf(first)) / frame;
        const std::vector<Point>& way = stretch.slide.body;
        for (std::size_t k = 0; k < stretch.path.size() && !way.empty(); ++k) {
            const float at = std::clamp(float((TimeOf(first + int(k)) - into) / stretch.slide.frame), 0.0f,
                                        float(way.size() - 1));
            const std::size_t before = std::size_t(at);
            stretch.path[k].position +=
                Lerp(way[before], way[std::min(before + 1, way.size() - 1)], at - before);
        }
    }

    // Where the one before it ends, and turned as the rig is then.
    void Append(const PathStretch& stretch, float heading, std::vector<FlowPathSample>& path) {
        const Point origin = path.empty() ? Point() : path.back().position;
        const Matrix ahead = EulerToMatrix(heading, 0, 0);
        for (const FlowPathSample& own : stretch.path) {
            FlowPathSample& sample = path.emplace_back(own);
            TurnWay(heading, sample.position);
            sample.position += origin;
            sample.rotation = MatrixMultiplyQuat(ahead, sample.rotation);
        }
        if (left != entered) held->Add(path, stretch.slide, first + stretch.into, end, heading);
        const int begin = left->GlobalInpoint();
        for (int foot = 0; foot < 2 && left != entered; ++foot) {
            const auto inScene = [&](int t) { return t == -1 ? -1 : begin + t; };
            left->footPlantStart[foot] = inScene(stretch.plantStart[foot]);
            left->footPlantEnd[foot] = inScene(stretch.plantEnd[foot]);
        }
    }

    // A clip is moved from its own way onto the path, where that is as it begins to play alone.
    void PlaceClips() {
        for (std::size_t i = 0; i < track.transitions.size(); ++i) {
            MXclip& clip = *track.transitions[i].clip;
            const int outpoint = (clip.GlobalOutpoint() - start + frame - 1) / frame;
            const int alone = i == 0 ? 0 : std::clamp(outpoint, 0, frames - 1);
            const SourceTime at =
                clip.GlobalToSourceTime(std::clamp(TimeOf(alone), clip.globstart, clip.globend));
            const ClipStep step = GetClipStep({&clip.Motion(), at.time, at.before});
            for (int axis : {0, 2}) {
                clip.entryPosition[axis] = step.position[axis];
                clip.pathOffset[axis] = mix.flowPath[alone].position[axis] - step.position[axis];
            }
            if (i + 1 < track.transitions.size()) continue;
            std::fill_n(clip.footPlantStart, 2, -1);
            std::fill_n(clip.footPlantEnd, 2, -1);
        }
    }

    Mixer& mixer;
    SkeletonRecord& mix;
    MXtrackgroup& trackgroup;
    MXtrack& track;
    const int frame = GetTicksPerFrame();
    const int start, frames;
    const bool staysOnStairs;  // who climbed them in one clip
    // The present stretch.
    MXclip *left = nullptr, *entered = nullptr;
    int first = 0, end = 0;    // frames
    int entering = 0;          // the first one behind the transition
    int into = 0, length = 0;  // of the transition: when it begins, and ticks
    float turn = 0;            // of the entered clip, against the one that is left
    std::shared_ptr<HeldFeet> held;
    ClipFeet clipFeet;
};

}  // namespace

void BuildTrackPath(Mixer& mixer, SkeletonRecord& mix, MXtrackgroup& trackgroup, MXtrack& track) {
    PathBuilding(mixer, mix, trackgroup, track).Run();
}

static std::vector<TransitionFeet> GetTransitionFeet(const MXtrack& track) {
    std::vector<TransitionFeet> transitions;
    for (std::size_t i = 0; i + 1 < track.transitions.size(); ++i) {
        MXclip &from = *track.transitions[i].clip, &to = *track.transitions[i + 1].clip;
        const ClipTransitionTimes times(from, to);
        TransitionFeet& feet = transitions.emplace_back();
        feet.start = times.start;
        feet.end = GetHoldEnd(times.start + times.length, to);
        std::copy_n(from.footPlantStart, 2, feet.plantStart);
        std::copy_n(from.footPlantEnd, 2, feet.plantEnd);
        feet.focus = from.transFocus;
    }
    return transitions;
}

std::vector<TransitionFeet> GetShownTransitionFeet(const Mixer& mixer) {
    std::vector<TransitionFeet> shown;
    const auto leave = [](TransitionFeet& feet, auto isLeft) {
        for (int foot = 0; foot < 2; ++foot)
            if (isLeft(kLegOfSide[foot])) feet.plantStart[foot] = -1;
    };
    mixer.ForEachPlayedTrack([&](const MXtrackgroup& group, const MXtrack& track) {
        const TrackgroupFilter& filter = group.filter;
        const bool movesBody =
            filter.Get(part::Vertical) || filter.Get(part::Horizontal) || filter.Get(part::Turn);
        for (TransitionFeet& feet : shown)
            if (track.IsSeenWithin(feet.start, feet.end))
                leave(feet, [&](int leg) { return movesBody || filter.Get(leg); });
        for (TransitionFeet& feet : GetTransitionFeet(track)) {
            leave(feet, [&](int leg) { return !filter.Get(leg); });
            shown.push_back(feet);
        }
    });
    return shown;
}

}  // namespace kavel
