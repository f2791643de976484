/*
 * Lays the clips of a script end to end in scene time and tells what is on at a given time.
 * ScriptWalk steps from item to item, carrying scene time and clip time along. FindScriptMoment
 * walks until the wanted time falls into a solo stretch or a transition, and the queries for items
 * and names read its result. ComputeItemStartTimes does its sums in a loop of its own, so a change
 * to the timing rules concerns both.
 */
#include "kavel/motionflow/script_timeline.h"

#include <algorithm>

#include "kavel/motionflow/moflow.h"
#include "kavel/motionflow/windows/transition_editor.h"
#include "platform/host/core/scene_time.h"

namespace kavel {
namespace {

Snippet* UsableClip(const Script& script, int item) {
    if (item < 0 || item >= int(script.items.size())) return nullptr;
    Snippet* clip = script.items[item].snippet;
    return clip && clip->IsUsable() ? clip : nullptr;
}

// Scripts that go on longer end there: their path has a place for each frame.
constexpr int kLatestScriptTime = 2 * 3600 * TicksPerSecond;

// Time in the incoming clip when the transition is over: with destStart 10 and length 20 it is 30
// if that clip runs meanwhile, and still 10 if it stands.
int TimeAfter(const TranInfo& transition) {
    return transition.destStart + (transition.destState ? transition.length : 0);
}

// Of the last clip, which may have been cut where the one before goes over into it.
int GetLastTime(const Snippet& clip, int entered) {
    return std::max(clip.end, entered);
}

}  // namespace

bool ScriptWalk::Next() {
    Snippet* clip = UsableClip(script, next);
    if (!clip || (next > 0 && !segment.next)) return false;
    if (next == 0) {
        segment.sceneTime = script.startFrame;
        segment.start = clip->start;
    } else {
        // Must come before segment.start and segment.next change, since Length() and the
        // transition are still those of the item being left. From scene time 0, a clip played from
        // 0 to 100 and a transition of 20 put the next item at 120.
        segment.sceneTime += segment.Length() + segment.next->length;
        segment.start = TimeAfter(*segment.next);
    }
    segment.item = next;
    segment.clip = clip;
    segment.next = UsableClip(script, next + 1) ? script.GetTranInfoFrom(next) : nullptr;
    if (segment.next) {
        segment.end = segment.next->sourceStart;
        // Added up as double because an int could overflow before the limit is checked. A
        // transition that would end too late is dropped, and the clip then plays to its own end.
        const double time = double(segment.sceneTime) + segment.Length() + segment.next->length;
        if (time > kLatestScriptTime) segment.next = nullptr;
    }
    if (!segment.next) segment.end = GetLastTime(*clip, segment.start) + GetTicksPerFrame();
    ++next;
    return true;
}

int GetOutgoingTime(const TranInfo& transition, int elapsed) {
    return transition.sourceStart + (transition.sourceState ? elapsed : 0);
}

int GetIncomingTime(const TranInfo& transition, int elapsed) {
    return transition.destStart + (transition.destState ? elapsed : 0);
}

ScriptMoment FindScriptMoment(const Script& script, int t) {
    t = std::max(t, script.startFrame);
    ScriptWalk walk(script);
    while (walk.Next()) {
        const ScriptSegment& segment = walk.Segment();
        ScriptMoment moment;
        moment.item = segment.item;
        moment.from = moment.to = segment.clip;
        const int end = segment.sceneTime + segment.Length();
        // The last segment ends one frame behind its clip, so that frame is taken off again where
        // the scene time stops.
        moment.sceneTime = segment.next ? t : std::min(t, end - GetTicksPerFrame());
        const int alone = t - segment.sceneTime;
        if (alone < segment.Length()) {
            moment.fromTime = moment.toTime = segment.start + std::max(alone, 0);
            moment.plays = true;
            return moment;
        }
        if (!segment.next) {
            moment.fromTime = moment.toTime = GetLastTime(*segment.clip, segment.start);
            return moment;
        }
        const TranInfo& transition = *segment.next;
        moment.elapsed = alone - segment.Length();
        // The last tick still counts as transition, with elapsed equal to length; the incoming
        // time is then the one at which the next segment starts.
        if (moment.elapsed > transition.length) continue;
        moment.transition = &transition;
        moment.nextItem = segment.item + 1;
        moment.to = script.items[moment.nextItem].snippet;
        moment.fromTime = GetOutgoingTime(transition, moment.elapsed);
        moment.toTime = GetIncomingTime(transition, moment.elapsed);
        return moment;
    }
    // Reached if the first clip can't be played: a segment with a transition has a usable clip
    // behind it, so the walk goes on after the continue.
    return {};
}

int MoFlow::GetEndFrame() {
    if (!activeScript) return 0;
    int end = 0;
    for (ScriptWalk walk(*activeScript); walk.Next();)
        end = walk.Segment().sceneTime + walk.Segment().Length();
    return end;
}

// A clip that can't be played ends the script: all behind it begin with it.
int MoFlow::ComputeItemStartTimes() {
    if (!activeScript) return 0;
    int time = activeScript->startFrame;
    bool ended = false;
    const TranInfo* before = nullptr;
    for (int i = 0; i < int(activeScript->items.size()); ++i) {
        ScriptItem& item = activeScript->items[i];
        item.startTime = time;
        std::fill_n(item.footPlantStart, 2, -1);
        std::fill_n(item.footPlantEnd, 2, -1);
        ended = ended || !UsableClip(*activeScript, i);
        if (ended) continue;
        const TranInfo* next = activeScript->GetTranInfoFrom(i);
        // Clip time where the transition into the item begins, which is also where its startTime
        // lies. A clip that stands during the transition is reckoned as if it had run: destStart
        // 10 and length 20 give -10, so that 10 is reached when the transition is over.
        const int start =
            !before ? item.snippet->start : before->destStart - (before->destState ? 0 : before->length);
        if (time > kLatestScriptTime) return time;
        const int entered = before ? TimeAfter(*before) : start;
        time += (next ? next->sourceStart : GetLastTime(*item.snippet, entered) + GetTicksPerFrame()) - start;
        before = next;
        ended = !next;
    }
    return time;
}

void MoFlow::GetItemsAtTime(int t, int& item, int& next) {
    if (!activeScript || activeScript->items.empty()) return;
    ScriptMoment moment = FindScriptMoment(*activeScript, t);
    // On the last tick the next item already counts as playing alone, and next becomes -1.
    if (moment.transition && moment.elapsed == moment.transition->length) moment = {moment.nextItem};
    item = moment.item;
    next = moment.nextItem;
}

const char* MoFlow::GetClipNameAt(int t) {
    if (!activeScript) return "";
    const ScriptMoment moment = FindScriptMoment(*activeScript, t);
    return moment.from ? moment.from->clipName.c_str() : "";
}

std::vector<ScriptClip> MoFlow::GetScriptClips() {
    UpdatePath();
    std::vector<ScriptClip> clips;
    if (!activeScript) return clips;
    for (const ScriptItem& item : activeScript->items) {
        // An item without a clip gets an entry too, so the editor's item index fits this list.
        ScriptClip& clip = clips.emplace_back();
        clip.motion = item.snippet ? item.snippet->motion.get() : nullptr;
        clip.pivot = item.clipStartPos;
        clip.offset = item.startPos;
        clip.angle = item.heading;
        clip.strides = item.strides;
    }
    const TransitionEditor& editor = GetTransitionEditor();
    if (editor.flow.Get() == this && editor.item >= 0 && editor.item + 1 < int(clips.size())) {
        clips[editor.item].highlight = 1;
        clips[editor.item + 1].highlight = 2;
    }
    return clips;
}

}  // namespace kavel
