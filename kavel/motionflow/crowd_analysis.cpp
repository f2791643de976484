// What crowds must know of a flow before they drive a rig through it: how the motion goes on from each
// transition, and how far each clip is from a stop and from itself.
#include <cmath>
#include <utility>

#include "kavel/engine/clips/flow_path.h"
#include "kavel/engine/clips/redirected_path.h"
#include "kavel/engine/math/vectors.h"
#include "kavel/engine/posture/forward_kinematics.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/motionflow/crowd_choice.h"
#include "kavel/motionflow/moflow.h"
#include "kavel/motionflow/shared_flow.h"
#include "kavel/plugin/master/master.h"
#include "platform/host/core/scene_time.h"

namespace kavel {
namespace {

constexpr float kFar = 10'000, kNowhere = 1e7f;
constexpr float kStraight = 0.2617994f;  // 15 degrees: who turns less goes on

// The motion on the flow path from the start on. Returns its greatest speed.
float MeasureMotion(SkeletonRecord& record, int length, int start, CrowdMeasures& measures) {
    constexpr int kEndFrames = 10, kShortestStop = 161;
    constexpr float kStandingShareOfLeg = 0.01f;
    measures = {};
    measures.turn = GetAngleToPathEnd(record, start);
    if (record.flowPath.empty()) return 0;
    const int frame = GetTicksPerFrame(), end = int(record.flowPath.size()) * frame;
    const float standing = kStandingShareOfLeg * ComputeLegLengths(record);
    const int frames = (end - start) / frame;
    const Point from = GetFlowPathPosition(record, start);
    const Point to = GetFlowPathPosition(record, end);
    measures.distanceToEnd = Distance(from, to);
    measures.slowest.speed = 1e6f;
    for (int t = start; frames > 0 && t < end; t += frame) {
        const Point velocity = GetFlowPathVelocity(record, t);
        const Point position = GetFlowPathPosition(record, t);
        const float speed = Length(velocity), distance = Distance(from, position);
        measures.pathLength += speed;
        measures.averageSpeed += speed / float(frames);
        if (speed > measures.fastest.speed) measures.fastest = {speed, t, distance};
        if (speed < measures.slowest.speed) measures.slowest = {speed, t, distance};
        const bool isEnd = end - t < kEndFrames * frame;
        if (measures.stops || speed >= standing || !isEnd || length < kShortestStop) continue;
        measures.stops = 1;
        measures.stopTime = t;
        measures.stopDistance = distance;
    }
    return measures.fastest.speed;
}

// The way from a clip to the next one that ends in a stop. Clips that were looked at lead nowhere else.
float MinDistanceToStop(Snippet& clip) {
    if (std::exchange(clip.searchMark, 1)) return kFar;
    if (clip.transitions.empty()) return 0;
    float least = kNowhere;
    for (const auto& transition : clip.transitions) {
        const CrowdMeasures& measures = transition->crowd;
        float distance = kFar;
        if (measures.stops) {
            distance = measures.distanceToEnd;
        } else if (transition->toSnippet && std::fabs(measures.turn) < kStraight) {
            distance = MinDistanceToStop(*transition->toSnippet) + measures.distanceToEnd;
        }
        least = std::min(least, distance);
    }
    return least < kNowhere ? least : 0;
}

float PlayedShare(const Snippet& clip, const Transition& leaving, const Transition* entering) {
    const int played = entering ? clip.end - entering->tranInfos[0].destStart : 0;
    return played > 0 ? float(clip.end - leaving.tranInfos[0].sourceStart) / float(played) : 0;
}

// The way from a clip straight ahead back to itself. rest: what share of the last motion isn't played, since
// the next transition leaves it before.
float MinLoopDistance(Snippet& clip, const Transition* entering, float& rest) {
    enum { New, Seen, Start };
    if (entering && clip.searchMark == Start) {
        float most = 0;
        for (const auto& transition : clip.transitions)
            most = std::max(most, PlayedShare(clip, *transition, entering));
        if (most > 0) rest = most;
        return 0;
    }
    if (entering && clip.searchMark != New) return kFar;
    clip.searchMark = entering ? Seen : Start;
    float least = kNowhere;
    for (const auto& transition : clip.transitions) {
        float distance = kFar;
        if (transition->toSnippet && std::fabs(transition->crowd.turn) < kStraight) {
            const float beyond = MinLoopDistance(*transition->toSnippet, transition.get(), rest);
            distance = beyond + transition->crowd.distanceToEnd * (1 - rest);
        }
        if (distance >= least) continue;
        least = distance;
        rest = PlayedShare(clip, *transition, entering);
    }
    return least < kNowhere ? least : 0;
}

void ClearSearchMarks(const ClipList& clips) {
    for (const auto& clip : clips) clip->searchMark = 0;
}

// Each transition in a script of its own, with both of its clips.
void MeasureTransitions(MoFlow& flow) {
    Script* former = flow.activeScript;
    Script pair;
    flow.activeScript = &pair;
    SkeletonRecord& record = *flow.master->records.record;
    for (const auto& clip : flow.Clips())
        for (const auto& transition : clip->transitions) {
            pair.items.clear();
            pair.AddSnippet(clip.get());
            pair.AddSnippet(transition->toSnippet);
            flow.ComputeScriptAnimation();
            const TranInfo& way = transition->tranInfos[0];
            flow.maxSpeed =
                MeasureMotion(record, way.length, way.sourceStart - clip->start, transition->crowd);
        }
    flow.activeScript = former;
}

}  // namespace

float AnalyzeTransitionsForCrowd(MoFlow& flow) {
    GlobalMoFlow* shared = flow.sharedFlow;
    if (shared && shared->crowdClips == shared->clips.GetFingerprint()) return shared->crowdSpeed;
    MeasureTransitions(flow);
    for (const auto& clip : flow.Clips()) {
        float rest = 0;
        ClearSearchMarks(flow.Clips());
        clip->distanceToStop = MinDistanceToStop(*clip);
        ClearSearchMarks(flow.Clips());
        clip->loopDistance = MinLoopDistance(*clip, nullptr, rest);
    }
    if (shared) {
        shared->crowdClips = shared->clips.GetFingerprint();
        shared->crowdSpeed = flow.maxSpeed;
    }
    return flow.maxSpeed;
}

}  // namespace kavel
