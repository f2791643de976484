/*
 * Tries pairs of leaving and entering times, a frame apart, and keeps the pair whose tracks differ
 * least over the transition's length. ComparedTracks settles beforehand which tracks count. For
 * each pair the differences are gathered in fresh sums, which MeanDifference turns into one number
 * to compare. SearchProgress shows how far the search is and lets the user stop it; the caller's
 * times are written just at the end.
 */
#include "kavel/hostmixer/host_transition_search.h"

#include <algorithm>
#include <limits>

#include "kavel/engine/clips/transition_search.h"
#include "kavel/hostmixer/blend_slaves.h"
#include "kavel/hostmixer/clip_association.h"
#include "kavel/hostmixer/resources.h"
#include "kavel/hostmixer/track_controllers.h"
#include "kavel/mixer/clip.h"
#include "kavel/motionflow/resources.h"
#include "kavel/plugin/resource_texts.h"
#include "platform/host/base/tab.h"
#include "platform/host/core/core_interface.h"
#include "platform/host/core/scene_time.h"
#include "platform/windows/dialog.h"

namespace kavel {
namespace {

// Both are set in the pairs that ComparedTracks returns; they are borrowed from the clips.
struct TrackPair {
    Control *from, *to;
};

const MasterTavoClip* MasterOf(const MXclip& clip) {
    return clip.source && clip.source->hostClip ? clip.source->hostClip->Master() : nullptr;
}

// The tracks that both clips move.
std::vector<TrackPair> ComparedTracks(const MasterTavoClip& master, const MXclip& from, const MXclip& to) {
    const ClipTransitionSettings& settings = from.settings;
    // Nodes to leave out, by their place in the mixer. The settings are those of the clip that is
    // left. A sub blend node whose parent is -1 isn't added, so its tracks are still compared.
    std::vector<int> left = settings.velocityBlends;
    for (std::size_t i = 0; i < settings.subBlendNodes.size(); ++i)
        if (settings.FindSubBlendParent(i) != -1) left.push_back(settings.subBlendNodes[i]);
    std::vector<const SlaveControl*> others;
    INodeTab nodes;
    if (const ClipAssociation* group = master.Association()) group->GetNodes(nodes);
    for (const int index : left) {
        if (index < 0 || index >= nodes.Count() || !nodes[index]) continue;
        const BlendSlaves slaves = CollectBlendSlaves(master, *nodes[index]);
        others.insert(others.end(), slaves.positions.begin(), slaves.positions.end());
        others.insert(others.end(), slaves.rotations.begin(), slaves.rotations.end());
    }
    std::vector<TrackPair> pairs;
    // The same slave can have a different track number in each clip. Both clips need a source
    // here, which FindBestHostTransition has checked.
    const auto trackOf = [&](const SlaveControl& slave, const MXclip& clip) {
        const int index = clip.source->HostClipIndex();
        const TavoClip* const source = master.Clip(index);
        return source ? source->Track(slave.TrackInClip(index)) : nullptr;
    };
    for (const SlaveControl* slave : master.slaves) {
        if (!slave || std::find(others.begin(), others.end(), slave) != others.end()) continue;
        const TrackPair pair = {trackOf(*slave, from), trackOf(*slave, to)};
        if (pair.from && pair.to) pairs.push_back(pair);
    }
    return pairs;
}

// The host's progress bar, which the user can cancel.
class SearchProgress {
  public:
    SearchProgress() : title(LoadResourceCStr(text::Optimise).Data()) {
        host.StartProgress(
            title.c_str(), true, [](void*) { return 0u; }, nullptr);
    }
    ~SearchProgress() { host.EndProgress(); }
    // A copy would end the progress bar a second time.
    SearchProgress(const SearchProgress&) = delete;
    SearchProgress& operator=(const SearchProgress&) = delete;

    void Show(int percent) { host.UpdateProgress(percent); }
    bool IsStopped() {
        if (!host.ProgressCancelled()) return false;
        const std::string question = LoadResourceCStr(text::StopSearch).Data();
        if (MessageBox(host.MainWindow(), question.c_str(), title.c_str(), MB_YESNO | MB_ICONQUESTION) ==
            IDYES)
            return true;
        // Without this reset the next pair of times would ask the question again.
        host.SetProgressCancelled(0);
        return false;
    }

  private:
    Interface& host = *GetCOREInterface();
    const std::string title;
};

// Of numbers, places and rotations one mean each, all added up.
double MeanDifference(const DifferenceSums& sums) {
    // A kind without values counts 0 instead of dividing by zero. Number sums of 6 over 3 and
    // place sums of 4 over 2, with no rotations, give 2 + 2 + 0 = 4, so many tracks of one kind
    // don't outweigh the others.
    const auto mean = [](double sum, int count) { return count > 0 ? sum / count : 0; };
    return mean(sums.floatSum, sums.floatCount) + mean(sums.pointSum, sums.pointCount) +
           mean(sums.rotationSum, sums.rotationCount);
}

}  // namespace

bool FindBestHostTransition(MXclip& from, MXclip& to, const TransitionWindow& window, int length, int& leave,
                            int& enter) {
    const MasterTavoClip* const master = MasterOf(from);
    if (!master || !to.source) return true;
    const std::vector<TrackPair> tracks = ComparedTracks(*master, from, to);
    // Part of a frame is dropped: at 160 ticks a frame, 850 ticks give 5 frames.
    const int frame = GetTicksPerFrame(), frames = length / frame;
    SearchProgress progress;
    double best = std::numeric_limits<double>::max();
    int bestLeave = leave, bestEnter = enter;
    // The high ends are not tried themselves. An empty window skips the loops, so the times passed
    // in stay and the division below never meets a zero width.
    for (int a = window.sourceLow; a < window.sourceHigh; a += frame) {
        progress.Show(int(100.0 * (a - window.sourceLow) / (window.sourceHigh - window.sourceLow)));
        for (int b = window.destinationLow; b < window.destinationHigh; b += frame) {
            if (progress.IsStopped()) return false;
            DifferenceSums sums;
            for (int k = 0; k < frames; ++k) {
                const int fromTime = from.GlobalToSourceTime(a + k * frame).time;
                const int toTime = to.GlobalToSourceTime(b + k * frame).time;
                for (const TrackPair& pair : tracks)
                    AccumulateControllerDifference(*pair.from, fromTime, *pair.to, toTime, sums);
            }
            const double difference = MeanDifference(sums);
            // Of equally good pairs the first one found stays.
            if (difference >= best) continue;
            best = difference;
            bestLeave = a;
            bestEnter = b;
        }
    }
    leave = bestLeave;
    enter = bestEnter;
    return true;
}

}  // namespace kavel
