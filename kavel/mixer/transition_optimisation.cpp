// Moves the clips of a transition track so that each goes over into the next where their legs fit best.
#include <algorithm>

#include "kavel/engine/clips/transition_search.h"
#include "kavel/hostmixer/host_transition_search.h"
#include "kavel/mixer/mix_edit.h"
#include "kavel/mixer/mixer.h"
#include "kavel/mixer/resources.h"
#include "platform/host/core/scene_time.h"

namespace kavel {
namespace {

// Only the ends in scene time change. The transition points are kept relative to globstart, so
// they travel with the clip untouched.
void MoveWithTransitions(MXclip& clip, int offset) {
    clip.globstart += offset;
    clip.globend += offset;
}

}  // namespace

// The first clip has no transition into it, the last none out of it; their points only stay in order.
void MXtrack::ClampEndTransitionPoints(int pair) {
    // A pair goes by the index of its left clip. With just two clips in the list pair 0 is the
    // first and the last at once and both branches run; for a pair in the middle neither does.
    const int frame = GetTicksPerFrame();
    if (pair == 0) {
        MXclip& first = *transitions.front().clip;
        if (first.prevTransOutpt >= first.transInpt) first.prevTransOutpt = first.transInpt - frame;
        first.prevTransOutpt = std::max(first.prevTransOutpt, first.LocalToScaledLocal(first.trimstart));
    }
    if (pair == NumTransitions() - 2) {
        MXclip& last = *transitions.back().clip;
        if (last.transInpt <= last.prevTransOutpt) last.transInpt = last.prevTransOutpt + frame;
        last.transInpt = std::min(last.transInpt, last.LocalToScaledLocal(last.trimend));
    }
}

// Clips of one row that came to lie over each other are cut back to what their transitions need. They are
// taken in the order in which they play: a long clip that is entered late may begin before the one that it
// follows.
bool MXtrack::ResolveOverlaps() {
    const std::vector<PlayedClip> played = transitions;  // a cut may have them found anew
    bool isCut = false;
    // The first and third of three neighbours are compared. The earlier clip is needed until the
    // transition into the middle one is over, the later one is wanted from where the middle one
    // begins to go over.
    for (std::size_t i = 2; i < played.size(); ++i) {
        MXclip &clip = *played[i - 2].clip, &between = *played[i - 1].clip, &next = *played[i].clip;
        const int needed = std::max(clip.GlobalInpoint(), between.GlobalOutpoint()),
                  wanted = between.GlobalInpoint();
        // Where a clip lacks its file, its neighbours lie in two rows.
        if (played[i - 2].row != played[i].row || clip.globend < next.globstart || needed >= wanted) continue;
        // The free time is split in three, so that a gap stays between the two cuts. With needed
        // at 3000 and wanted at 6000 the margin is 1000: the earlier clip ends at 4000 and the
        // later one starts at 5000, before both are snapped to frames.
        const int margin = (wanted - needed) / 3;
        const int end = SnapTimeToFrame(needed + margin), start = SnapTimeToFrame(wanted - margin);
        if (clip.globend > end) clip.SetTrimTimes(clip.trimstart, clip.GlobalToLocal(end));
        if (next.globstart < start) next.SetTrimTimes(next.GlobalToLocal(start), next.trimend);
        isCut = true;
    }
    return isCut;
}

SearchOutcome MXtrack::Optimize(const TransitionSearchSettings& settings,
                                const std::function<bool(const MXclip&)>& isMeant) {
    // This check also has the list of transitions found, which the loops below read. Both refusals
    // come before the MixEdit is made, so a refused call opens no edit.
    if (!CanOptimize(settings)) return SearchOutcome::Refused;
    for (const ClipTransition& transition : GetTransitions())
        if (isMeant(*transition.from) && !transition.IsPlayable()) return SearchOutcome::Refused;
    const int frame = GetTicksPerFrame();
    const MixEdit edit(*mixer, text::OptimiseTransitions);
    int length = settings.preferredLength * frame;
    // The pairs are taken from left to right, because placing one moves the clips after it; the
    // next pair then reads its window from the new positions.
    for (int i = 0; i + 1 < NumTransitions(); ++i) {
        MXclip &from = *transitions[i].clip, &to = *transitions[i + 1].clip;
        if (!isMeant(from)) continue;
        TransitionWindow window =
            ComputeTransitionSearchWindow(from.globstart, from.globend, to.globstart, to.globend, length);
        // Both times start out equal. If a search leaves them so, the following clip stays where
        // it is, apart from snapping.
        int leave = from.GlobalInpoint(), enter = leave;
        if (!settings.searchEntireClip) {
            // The ranges are frames around the present transition. With 160 ticks to a frame, a
            // leave of 8000, 10 frames before and 20 after, the search runs from 6400 to 11200,
            // further narrowed by what the clips allow.
            const int low = leave - settings.rangeBefore * frame, high = leave + settings.rangeAfter * frame;
            window = {std::max(window.sourceLow, low), std::min(window.sourceHigh, high),
                      std::max(window.destinationLow, low), std::min(window.destinationHigh, high)};
        }
        if (window.sourceLow >= window.sourceHigh || window.destinationLow >= window.destinationHigh)
            continue;
        // When the host's search fails the loop ends. Pairs placed before keep their result, and
        // the overlaps are still resolved.
        if (from.IsTavoClip()) {
            if (!FindBestHostTransition(from, to, window, length, leave, enter)) break;
        } else {
            const auto timesOf = [](const MXclip& clip) {
                return [&clip](int t) { return clip.GlobalToSourceTime(t).time; };
            };
            SearchTransitionPoints(from.Motion(), to.Motion(), window, length, timesOf(from), timesOf(to),
                                   leave, enter);
        }
        from.transInpt = leave - from.globstart;
        // The clip is shifted so that enter falls on leave. A start of 9600, a leave of 8000 and
        // an enter of 10400 give a new start of 7200, an offset of -2400.
        const int offset = SnapTimeToFrame(to.globstart + leave - enter) - to.globstart;  // as its keys
        for (int later = i + 1; later < NumTransitions(); ++later)
            MoveWithTransitions(*transitions[later].clip, offset);
        // This has to follow the move, as it counts from the new globstart: 8000 + 800 - 7200 =
        // 1600 for a length of 800.
        to.prevTransOutpt = leave + length - to.globstart;
        for (int pair = i; pair < NumTransitions(); ++pair) ClampEndTransitionPoints(pair);
    }
    return ResolveOverlaps() ? SearchOutcome::ClipsCut : SearchOutcome::Done;
}

int MXtrack::OptimizeTransitions(int preferredLength, int searchEntireClip, int rangeBefore, int rangeAfter) {
    const TransitionSearchSettings settings = {searchEntireClip, preferredLength, rangeBefore, rangeAfter};
    // CanOptimize comes first in both entry points because it renews the transitions; below, the
    // index is only meaningful against the renewed list.
    if (!CanOptimize(settings)) return 0;
    bool isMissing = false;
    ForEachClip([&](const MXclip& clip) { isMissing = isMissing || !clip.IsPlayable(); });
    if (isMissing) return 0;
    return Optimize(settings, [](const MXclip&) { return true; }) != SearchOutcome::Refused;
}

int MXtrack::OptimizeClipTransition(int preferredLength, int searchEntireClip, int rangeBefore,
                                    int rangeAfter, int index) {
    const TransitionSearchSettings settings = {searchEntireClip, preferredLength, rangeBefore, rangeAfter};
    if (!CanOptimize(settings) || index < 0 || index >= NumTransitions()) return 0;
    const MXclip* const left = transitions[index].clip;
    return Optimize(settings, [left](const MXclip& clip) { return &clip == left; }) != SearchOutcome::Refused;
}

// More than a test: once the settings pass, it finds the transitions anew for the caller. The
// ranges count only when the search is not over the entire clip.
bool MXtrack::CanOptimize(const TransitionSearchSettings& settings) {
    if (tracktype != kTransitionTrack || settings.preferredLength < 0) return false;
    if (!settings.searchEntireClip && (settings.rangeBefore < 0 || settings.rangeAfter < 0)) return false;
    FindTransitions(false, true);
    return true;
}

}  // namespace kavel
