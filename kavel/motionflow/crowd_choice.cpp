/*
 * Decides which transition a crowd-driven rig takes out of the last clip of its active script.
 * UpdateCrowdScript turns away the moments at which there is nothing to choose, then lets a
 * short-lived Choice price the clip's transitions by turn, stop, speed and preference. The lowest
 * price wins, and the script grows by the clip it leads to. Choice reads the path and the explored
 * list in the shared crowdSearch, and extends that path while the rig backtracks, so rigs have to
 * be searched one after another.
 */
#include "kavel/motionflow/crowd_choice.h"

#include <algorithm>
#include <cmath>
#include <cstring>
#include <utility>

#include "kavel/engine/clips/flow_path.h"
#include "kavel/engine/math/scalars.h"
#include "kavel/engine/math/vectors.h"
#include "kavel/engine/posture/forward_kinematics.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/motionflow/crowd_paths.h"
#include "kavel/motionflow/moflow.h"
#include "kavel/motionflow/preferred_clips.h"
#include "kavel/motionflow/random_scripts.h"
#include "kavel/motionflow/script_timeline.h"
#include "kavel/plugin/master/master.h"
#include "kavel/plugin/modes/motion_modes.h"
#include "platform/host/core/scene_time.h"
#include "platform/host/edit/hold.h"

namespace kavel {
namespace {

constexpr int kAvoid = -100;  // probability of a preferred clip that isn't wanted

float ShortestAngle(float from, float to) {
    // The result lies between -pi and pi: from 3 to -3 the plain difference of 6 becomes 6 - 6.28,
    // about -0.28.
    return std::remainder(from - to, 2 * 3.14159265f);
}

float CurrentSpeed(const Script& script, const SkeletonRecord& record, int pathTime) {
    const int last = int(script.items.size()) - 1;
    // The transition into the last clip has a measured speed already. A script with a single clip
    // has no such transition, so the speed along the path stands in.
    if (const Transition* before = last > 0 ? script.GetTransitionFrom(last - 1) : nullptr)
        return before->crowd.fastest.speed;
    const Point velocity = GetFlowPathVelocity(record, pathTime);
    return Length(velocity);
}

class Choice {
  public:
    Choice(SkeletonRecord& record, const Script& script, const Snippet& clip, int clipTime, int pathTime)
        : record(record), script(script), clip(clip), clipTime(clipTime), pathTime(pathTime) {}

    const Transition* Choose() {
        ComputeLegLengths(record);
        std::strncpy(record.currentClipName, clip.clipName.c_str(), sizeof record.currentClipName - 1);
        // Higher than both fixed prices in CostOf, so that even a blocked transition at 5,000,000
        // is taken when no other is left.
        float least = 1e7f;
        int best = 0;
        for (int i = 0; i < int(clip.transitions.size()); ++i) {
            const Transition& transition = *clip.transitions[i];
            if (!transition.toSnippet) continue;
            // Priced before the time test, because CostOf also enters unwanted ways in the
            // explored list, and does so for transitions that are already past.
            const float cost = CostOf(transition, i);
            record.lastTransitionTurn = transition.crowd.turn;
            if (cost >= least || clipTime > transition.tranInfos[0].sourceStart) continue;
            least = cost;
            best = i;
        }
        crowdSearch.path.options = int(clip.transitions.size());
        const Transition* chosen = least < 1e7f ? clip.transitions[best].get() : nullptr;
        // The best one may come later: then the choice is made again.
        if (!chosen || chosen->tranInfos[0].sourceStart != clipTime) return nullptr;
        // Reached only when the transition is taken at this very time; a best one that still lies
        // ahead must not lengthen the path yet.
        if (record.backtracking) crowdSearch.path = ExtendPath(crowdSearch.path, best);
        record.lastTransitionTurn = chosen->crowd.turn;
        return chosen;
    }

  private:
    float CostOf(const Transition& transition, int index) {
        constexpr float kBlocked = 5'000'000, kUnwantedStop = 10'000;
        const CrowdMeasures& measures = transition.crowd;
        const DesiredMotion& desired = record.desiredMotion;
        const bool goesBack = record.backtracking != 0, stops = measures.stops != 0;
        const char* name = transition.toSnippet->clipName.c_str();
        const int preference = FindPrefClip(record, name);
        const bool isPreferred = preference >= 0;
        const int probability = isPreferred ? GetPrefClipProb(record, preference) : 0;
        const bool isSharp =
            goesBack && std::fabs(measures.turn) > crowdSearch.detourAngle * kRadiansPerDegree;
        const crowd_script path = ExtendPath(crowdSearch.path, index);
        // Once the path is in the list, Covers finds it further down, and that is what blocks this
        // transition.
        if (probability == kAvoid || isSharp) crowdSearch.explored.AddIfNew(path);

        const int wait = transition.tranInfos[0].sourceStart - clipTime;
        // A transition that is already past has a negative wait; held at 0, it gives an empty
        // stretch of path.
        const float turnBefore = GetFlowPathHeadingChange(record, pathTime, pathTime + std::max(wait, 0));
        // What is left of the wanted turn after the transition and the path up to it: 1.0 wanted,
        // 0.7 by the transition and 0.2 by the path leave 0.1.
        float cost = std::fabs(ShortestAngle(desired.desiredTurn, measures.turn) - turnBefore);
        if (stops && !isPreferred) cost += 100;
        const bool mayStop = !goesBack && desired.stopRequest == 1 && stops && wait >= 0;
        bool isStop = false;
        if (mayStop) {
            const bool isStalled = IsFlowPathNearlyStill(record, pathTime);
            const float distance = 1.5f * measures.stopDistance;
            isStop = distance > desired.stopDistance || isStalled;
            // Replaces the price so far. For a measured distance of 100 with 120 wanted, 150 - 120
            // - 300 gives -270, far below an error of a few radians.
            if (isStop) cost = (isStalled ? measures.stopDistance : distance - desired.stopDistance) - 300;
        } else if (!goesBack && !stops) {
            cost -= SpeedBonus(measures, turnBefore);
        }
        if (isPreferred) cost -= float(probability) * 10;
        if ((goesBack || probability == kAvoid) && crowdSearch.explored.Covers(path)) cost = kBlocked;
        // Also meets a requested stop that is too short: measured 60 gives 90 against 120 wanted,
        // and unless the rig is nearly still the price is 10,000.
        if (!isStop && stops && !goesBack && !isPreferred) cost = kUnwantedStop;
        return cost;
    }

    // Who shall go faster or slower prefers such a way, where it goes straight ahead.
    float SpeedBonus(const CrowdMeasures& measures, float turnBefore) const {
        constexpr float kStraight = 0.5f, kBonus = 0.5f;
        const float factor = record.desiredMotion.speedFactor;
        if (factor <= 0 || factor == 1 || std::fabs(turnBefore) >= kStraight ||
            std::fabs(measures.turn) >= kStraight)
            return 0;
        const float now = CurrentSpeed(script, record, pathTime);
        // At speed 80 with factor 1.2, a way with speed 90 fits, and a turn error of 0.3 falls to
        // -0.2. An equal speed never fits.
        const bool fits = factor > 1 ? measures.fastest.speed > now : measures.fastest.speed < now;
        return fits ? kBonus : 0;
    }

    SkeletonRecord& record;
    const Script& script;
    const Snippet& clip;
    const int clipTime, pathTime;
};

}  // namespace

bool UpdateCrowdScript(MoFlow& flow, const ScriptMoment& at, int t) {
    SkeletonRecord& record = *flow.master->records.record;
    Script& script = *flow.activeScript;
    if (record.retrace || at.transition || at.item != int(script.items.size()) - 1) return false;
    const int pathTime = t - script.startFrame;
    const Transition* chosen = Choice(record, script, *at.from, at.fromTime, pathTime).Choose();
    if (!chosen) return false;
    // This has to be the item that is being left, so it is set before the next clip is added.
    script.items.back().tranIndex = 0;
    script.AddSnippet(chosen->toSnippet);
    flow.ContinueScriptAnimation(t);
    return true;
}

void InitializeCrowdFlow(MoFlow& flow) {
    KavMaster& master = *flow.master;
    if (!master.modes.motionFlowMode) {
        // Lives only to the end of this block, so that the hold is suspended for the change of
        // mode and not for the trimming and computing after it.
        const SuspendedHold noEdit;
        EnterMotionFlowMode(master);
    }
    flow.TrimActiveScript(0);
    flow.ComputeAnimation(1, 0);
}

bool IsNearItemStart(const MoFlow& flow, int t) {
    const int frame = GetTicksPerFrame();
    // With 160 ticks per frame, times below 800 never count, and later ones count from 1 to 2399
    // ticks after an item's start.
    if (!flow.activeScript || t < 5 * frame) return false;
    const auto& items = flow.activeScript->items;
    return std::any_of(items.begin(), items.end(), [&](const ScriptItem& item) {
        return t > item.startTime && t - item.startTime < 15 * frame;
    });
}

// Mode 0 needs an active script with at least one item, mode 1 a flow that is ready for random
// motion; other modes give 0, as does a flow without clips.
int IsReadyForCrowdComputation(KavMaster& rig, int mode) {
    enum { WithActiveScript, WithRandomScript };
    MoFlow& flow = *rig.sources.moflow;
    if (flow.NumSnippets() == 0) return 0;
    if (mode == WithRandomScript) return CheckRandomMotionReady(flow, false, "") == RandomMotionStatus::Ready;
    return mode == WithActiveScript && flow.activeScript && !flow.activeScript->items.empty();
}

}  // namespace kavel
