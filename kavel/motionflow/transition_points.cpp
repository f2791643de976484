// Where a transition leaves its source and enters its destination.
#include <algorithm>
#include <cmath>
#include <numeric>
#include <utility>

#include "kavel/engine/clips/transition_search.h"
#include "kavel/engine/keys/key_track.h"
#include "kavel/engine/math/vectors.h"
#include "kavel/engine/posture/forward_kinematics.h"
#include "kavel/engine/rig/part_accessors.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/motionflow/clip_files.h"
#include "kavel/motionflow/clip_list.h"
#include "kavel/motionflow/edited_clips.h"
#include "kavel/motionflow/resources.h"
#include "kavel/plugin/command_texts.h"
#include "kavel/plugin/window_helpers.h"
#include "platform/host/core/core_interface.h"
#include "platform/host/core/scene_time.h"

namespace kavel {
namespace {

// Two results that are no costs. The negative one says that a file or motion is missing and the
// points are untouched; the large one says that they were set by rule, without a search.
// RecomputeAlternatives and WasMissed read the large one as a mark.
constexpr float kNoFile = -1, kPlacedWithoutSearch = 1e8f;

// Which feet on the ground both clips may have in common there.
enum SearchMode {
    StandingOnly = 1304,
    LeftFootOnly = 1305,
    NoSearch = 1306,
    InAirOnly = 1307,
    AnySingle = 1303
};

int SupportAt(const SkeletonRecord& motion, int time) {
    int slots[2], steps[2], support = 0;
    motion.footsteps.FindSegmentAtBoth(time, slots, steps, &support);
    return support;
}

bool IsSearched(int support, int mode) {
    switch (mode) {
        case StandingOnly: return support == 1;
        case LeftFootOnly: return support == 2;
        case InAirOnly: return support == 0;
        // Takes support 0, 1 and 2 and leaves out 3. ComputeTransitionPoints returns early for
        // NoSearch, so that mode does not get here from it.
        case AnySingle: return support < 3;
    }
    return true;
}

// The first frame of the last stretch with this support that begins before the time.
int FindStretchBackwards(const SkeletonRecord& motion, int support, int time) {
    // Goes back to a frame with the wanted support, then on to where its stretch begins. With the
    // support on frames 4 to 6 and a start at 9, this reaches 6 and then 4. A support that is not
    // found ends at 0 or just below.
    const int frame = GetTicksPerFrame();
    while (time > 0 && SupportAt(motion, time) != support) time -= frame;
    while (time > frame && SupportAt(motion, time - frame) == support) time -= frame;
    return time;
}

// Gives the time itself if the support is there already. If it is not found, the result is not
// before the end, which the caller refuses as too late.
int FindStretchForwards(const SkeletonRecord& motion, int support, int time, int end) {
    while (time < end && SupportAt(motion, time) != support) time += GetTicksPerFrame();
    return time;
}

// A clip without its file stands as the figure does.
bool HasFootsteps(const Snippet& clip) {
    return !clip.motion->freeForm && GetMotionStartTime(*clip.motion) < GetMotionEndTime(*clip.motion);
}

// Clips of another frame rate may end between two frames. Files keep whole ones.
void PutOnFrames(Transition& transition) {
    for (int* time : {&transition.sourceStart, &transition.destStart, &transition.length})
        *time = RoundToFrame(*time);
}

}  // namespace

// Sets the three times first by rule: the blend fills the end of the source and begins with the
// destination. Then it looks, support by support, for places where both clips have the same one,
// and takes the pair that cuts the least from the clips. The result is 0 after such a search, even
// when no pair fitted and the first places stand. Storing into an alternative is left to the
// caller.
float Snippet::ComputeTransitionPoints(Transition* transition, Snippet* source, Snippet* destination,
                                       int mode, int) {
    constexpr double kShare = 0.4;
    constexpr int kLongestFrames = 25;
    if (!source->fileName || !destination->fileName || !source->motion || !destination->motion)
        return kNoFile;
    const KeptClipPoses poses(*source, *destination);
    const int shorter =
        std::max(std::min(source->end - source->start, destination->end - destination->start), 0);
    // A shorter clip of 50 frames gives 20; one of 80 would give 32 and is held to 25.
    const int length = std::min(RoundToFrame(int(kShare * shorter)), kLongestFrames * GetTicksPerFrame());
    transition->sourceStart = source->end - length;
    transition->destStart = destination->start;
    transition->length = length;
    PutOnFrames(*transition);
    if (mode == NoSearch || length == 0 || !HasFootsteps(*source) || !HasFootsteps(*destination))
        return kPlacedWithoutSearch;

    // Clips are entered in their first half and left in the second one, so that they can follow each other.
    const int sourceMiddle = std::midpoint(source->start, source->end),
              destinationMiddle = std::midpoint(destination->start, destination->end);
    int leastSkipped = 100000;
    for (int support = 0; support < 4; ++support) {
        if (!IsSearched(support, mode)) continue;
        const int leave = FindStretchBackwards(*source->motion, support, source->end - length);
        const int enter =
            FindStretchForwards(*destination->motion, support, destination->start, destination->end);
        // What is lost in playing: the tail of the source and the head of the destination. Leaving
        // at 80 of 100 and entering 6 frames in loses 26. On a tie the lower support stays.
        const int skipped = source->end - leave + enter - destination->start;
        if (skipped >= leastSkipped || leave < sourceMiddle || enter > destinationMiddle - length / 2)
            continue;
        if (source == destination && leave == enter) continue;
        leastSkipped = skipped;
        transition->sourceStart = leave;
        transition->destStart = enter;
    }
    // With a destination from frame 0 to 50 and a length of 20, entry is allowed up to frame 15.
    // Entering there cuts the blend to 10 frames, so that it ends at the middle.
    transition->length =
        std::min({length, source->end - transition->sourceStart, destinationMiddle - transition->destStart});
    // Within one clip the blend must end before the clip is left again. Entered at 15 for 10
    // frames and left at 25, it would end just there, so it is cut to 25 - 15 - 1 = 9.
    if (source == destination && transition->length + transition->destStart >= transition->sourceStart)
        transition->length =
            std::max(transition->sourceStart - transition->destStart - GetTicksPerFrame(), 0);
    PutOnFrames(*transition);
    return 0;
}

float Snippet::ComputeOptimalTransitionPoints(int searchEntireClip, int preferredLength, int rangeBefore,
                                              int rangeAfter, Transition* transition, Snippet* source,
                                              Snippet* destination) {
    if (!source->fileName || !destination->fileName || !source->motion || !destination->motion)
        return kNoFile;
    const KeptClipPoses poses(*source, *destination);
    const int frame = GetTicksPerFrame();
    int length = preferredLength * frame;
    TransitionWindow window = ComputeTransitionSearchWindow(source->start, source->end, destination->start,
                                                            destination->end, length);
    // The window can shrink around the present place but not grow: 50 to 90, with the source left
    // at 60, 5 frames before and 10 after, becomes 55 to 70.
    if (!searchEntireClip) {
        const auto narrow = [&](int& low, int& high, int time) {
            low = std::max(low, time - rangeBefore * frame);
            high = std::min(high, time + rangeAfter * frame);
        };
        narrow(window.sourceLow, window.sourceHigh, transition->sourceStart);
        narrow(window.destinationLow, window.destinationHigh, transition->destStart);
    }
    const float best = SearchTransitionPoints(*source->motion, *destination->motion, window, length, {}, {},
                                              transition->sourceStart, transition->destStart);
    transition->length = std::max(std::min(length, source->end - transition->sourceStart), 0);
    PutOnFrames(*transition);
    // The cost is spread over length, not over the transition's own length that was cut above, and
    // is kept whole: 130.7 over 25 frames gives 650 / 25 = 26. A length below one frame would
    // divide by zero, hence the mark.
    return length < frame ? kPlacedWithoutSearch : float(int(best) * 5 / (length / frame));
}

namespace {

void RecomputeAlternatives(Transition& transition, Snippet& source, Snippet& destination) {
    if (!source.loaded || !destination.loaded) return;
    const int current = transition.currentTranInfo;
    for (int i = 0; i < int(transition.tranInfos.size()); ++i) {
        // The transition itself serves as the workbench. Loading must come first, because storing
        // also writes focus, probability and note, and would otherwise carry those of one
        // alternative into the next. Edits that were not stored before are lost.
        transition.InfoToTransition(i);
        const float cost = source.ComputeTransitionPoints(&transition, &source, &destination, AnySingle, 0);
        transition.TransitionToInfo(i);
        float& formerCost = transition.tranInfos[i].cost;
        // The mark goes once the places could be searched. Real costs and -1 stay as they are.
        if (formerCost < kPlacedWithoutSearch || cost >= kPlacedWithoutSearch) continue;
        formerCost = -1;
        // Assignment leaves out the cost, so the transition's own copy is cleared separately.
        if (i == current) transition.cost = -1;
    }
    transition.InfoToTransition(current);
}

// True for a transition that still stands where the rule put it: marked by its cost, with a single
// alternative, at the end of the source and the start of the destination. Those that were moved or
// have several ways are thus not overwritten. Both clip pointers must be set.
bool WasMissed(const Transition& transition) {
    const Snippet &source = *transition.fromSnippet, &destination = *transition.toSnippet;
    return source.loaded && destination.loaded && HasFootsteps(source) && HasFootsteps(destination) &&
           transition.cost >= kPlacedWithoutSearch && transition.tranInfos.size() == 1 &&
           transition.sourceStart + transition.length >= RoundToFrame(source.end) &&
           transition.destStart <= RoundToFrame(destination.start);
}

}  // namespace

// Takes the transitions that leave this clip. RecomputeTransitionsOfClips also takes those that
// enter a changed one.
void Snippet::RecomputeTransitions() {
    for (const auto& transition : transitions)
        if (transition->toSnippet) RecomputeAlternatives(*transition, *this, *transition->toSnippet);
}

void ComputeMissedTransitions(const ClipList& clips) {
    for (const auto& clip : clips)
        for (const auto& transition : clip->transitions)
            if (transition->toSnippet && WasMissed(*transition))
                RecomputeAlternatives(*transition, *clip, *transition->toSnippet);
}

// A transition between two changed clips is computed once, as the loop goes over transitions and
// not over the changed clips.
void RecomputeTransitionsOfClips(const ClipList& clips, const std::vector<const Snippet*>& changed) {
    const auto isChanged = [&changed](const Snippet* clip) { return std::ranges::count(changed, clip) > 0; };
    const WaitCursor wait;
    Interface* host = GetCOREInterface();
    ShowPromptString(text::ComputingTransitions, host, false);
    for (const auto& other : clips)
        for (const auto& transition : other->transitions)
            if (transition->toSnippet && (isChanged(transition->toSnippet) || isChanged(other.get())))
                RecomputeAlternatives(*transition, *other, *transition->toSnippet);
    host->PopPrompt();
}

}  // namespace kavel
