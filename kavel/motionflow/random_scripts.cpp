/*
 * Builds scripts by chance from the clips of a motion flow and the transitions between them.
 * CreateRandomScript takes a start clip, or a way on from an existing script, and then follows
 * random transitions until the script is long enough or nothing leads on. Both choices are
 * weighted by probability through PickShare. CheckRandomMotionReady tells beforehand whether there
 * is anything to start or go on with, and keeps nothing of what it draws.
 */
#include "kavel/motionflow/random_scripts.h"

#include <algorithm>
#include <cstdlib>
#include <utility>
#include <vector>

#include "kavel/motionflow/moflow.h"
#include "platform/host/core/scene_time.h"

namespace kavel {
namespace {

bool IsStartClip(const Snippet& clip) {
    return clip.randomStart && clip.randomStartProbability > 0;
}

// The place of one share, each as likely as it is large; -1 without any.
int PickShare(const std::vector<int>& shares) {
    double all = 0;
    for (int share : shares) all += share;
    if (all <= 0) return -1;
    // The draw is one of 0 to 0.99 times the sum, so it stays below the sum. With shares 30 and
    // 70, a draw of 29 takes the first and one of 30 the second.
    const double drawn = std::rand() % 100 / 100.0 * all;
    double sum = 0;
    for (std::size_t i = 0; i < shares.size(); ++i) {
        sum += shares[i];
        if (drawn < sum) return int(i);
    }
    return int(shares.size()) - 1;
}

// None where nothing leads on, also behind a clip that is gone.
Snippet* PickContinuation(const Script& script, int& alternative) {
    // The script must have items, which both callers check first.
    const Snippet* const last = script.items.back().snippet;
    return last ? PickRandomTransition(*last, alternative) : nullptr;
}

void AppendClip(Script& script, Snippet& clip, int alternative) {
    // The way out belongs to the clip that is left, so it is set before the new clip becomes the
    // last. For a first clip the value is unused.
    if (!script.items.empty()) script.items.back().tranIndex = alternative;
    script.AddSnippet(&clip);
}

}  // namespace

Script* FindScriptByName(const MoFlow& flow, const std::string& name) {
    for (const auto& script : flow.scripts)
        if (script->name == name) return script.get();
    return nullptr;
}

RandomMotionStatus CheckRandomMotionReady(MoFlow& flow, bool append, const std::string& name) {
    int alternative = 0;
    const Script* const script = append ? FindScriptByName(flow, name) : nullptr;
    if (script && !script->items.empty() && !PickContinuation(*script, alternative))
        return RandomMotionStatus::NoContinuation;
    // Begins with the worst answer and improves: a start clip without loaded motion changes it,
    // and the first loaded one ends the search.
    RandomMotionStatus status = RandomMotionStatus::NoStartClip;
    for (const auto& clip : flow.Clips()) {
        if (!IsStartClip(*clip)) continue;
        if (clip->loaded) return RandomMotionStatus::Ready;
        status = RandomMotionStatus::StartClipsNotLoaded;
    }
    return status;
}

Snippet* PickRandomStartClip(MoFlow& flow) {
    std::vector<Snippet*> clips;
    std::vector<int> shares;
    for (const auto& clip : flow.Clips())
        if (IsStartClip(*clip) && clip->loaded) {
            clips.push_back(clip.get());
            shares.push_back(clip->randomStartProbability);
        }
    // Both lists are filled together, so the place of the share is also that of the clip.
    const int chosen = PickShare(shares);
    return chosen < 0 ? nullptr : clips[chosen];
}

// Each alternative of a transition is a choice of its own, so a clip that several lead to has the
// sum of their chances. The number of the alternative is written only if a clip is found.
Snippet* PickRandomTransition(const Snippet& clip, int& alternative) {
    struct Way {
        Snippet* clip;
        int alternative;
    };
    std::vector<Way> ways;
    std::vector<int> shares;
    for (const auto& transition : clip.transitions)
        for (std::size_t i = 0; transition->toSnippet && i < transition->tranInfos.size(); ++i)
            if (transition->tranInfos[i].probability > 0) {
                ways.push_back({transition->toSnippet, int(i)});
                shares.push_back(transition->tranInfos[i].probability);
            }
    const int chosen = PickShare(shares);
    if (chosen < 0) return nullptr;
    alternative = ways[chosen].alternative;
    return ways[chosen].clip;
}

bool CreateRandomScript(MoFlow& flow, const std::string& name, int startTime, int length, bool append) {
    Script* script = FindScriptByName(flow, name);
    const bool goesOn = append && script && !script->items.empty();
    int alternative = 0;
    Snippet* clip = goesOn ? PickContinuation(*script, alternative) : PickRandomStartClip(flow);
    // Leaves before a script is added or emptied, so a failure changes nothing in the flow.
    if (!clip) return false;
    if (!script) script = flow.GetScript(flow.AddScript(name.c_str(), 1));
    flow.activeScript = script;
    if (!goesOn) {
        // A script of that name which isn't continued is used again and loses its clips.
        script->items.clear();
        script->startFrame = startTime;
    }
    // The length counts from here, so for a script that goes on it is the length of what is added.
    const int former = goesOn ? flow.GetEndFrame() : startTime;
    // The length is in frames, the ends are in ticks: 300 frames at 160 ticks are 48000. Double
    // keeps a large length from overflowing.
    const double wanted = double(length) * GetTicksPerFrame();
    // A clip that is left early and one that is entered late can end before the clip alone would. Others
    // never bring more time: they can't be played, or the way round takes none.
    constexpr std::size_t kMostClipsWithoutGain = 20;
    std::size_t withoutGain = 0;
    int farthest = former;
    do {
        AppendClip(*script, *clip, alternative);
        // Keeps the farthest end so far, as a new clip can pull the end back, and hands out the
        // one before it to see whether this clip gained time.
        const int before = std::exchange(farthest, std::max(farthest, flow.GetEndFrame()));
        withoutGain = farthest > before ? 0 : withoutGain + 1;
        clip = clip->IsUsable() ? PickRandomTransition(*clip, alternative) : nullptr;
    } while (clip && withoutGain < kMostClipsWithoutGain && double(farthest) - former < wanted);
    // Clips at the end that gained nothing are taken off again, but one is left in any case. Of 25
    // items with the last 20 in vain, 5 remain.
    script->items.resize(std::max<std::size_t>(script->items.size() - withoutGain, 1));
    flow.MarkActiveTransitions(0);
    // Computed after the cut, so that the animation fits the clips that are left.
    flow.ComputeAnimation(0, 0);
    return true;
}

}  // namespace kavel
