/*
 * Runs a fixer, filter or key reducer over a list of tracks as a single undoable edit. A RepairRun
 * on the stack opens the edit and sets the shared progress counters, which ShowRepairProgress
 * turns into a percentage. Fixing and filtering collect the tracks for which the tool returned
 * true and settle their rigs once at the end. As the counters are one global, runs must not nest.
 */
#include "kavel/workbench/track_repairs.h"

#include <map>
#include <set>

#include "kavel/curves/curve_handler.h"
#include "kavel/plugin/controllers/slave_control.h"
#include "kavel/plugin/resource_texts.h"
#include "kavel/plugin/window_helpers.h"
#include "kavel/workbench/fixer_undo.h"
#include "kavel/workbench/key_reducer.h"
#include "kavel/workbench/resources.h"
#include "platform/host/base/cstr.h"
#include "platform/host/core/core_interface.h"

namespace kavel {
namespace {

struct RunProgress {
    int tracks = 0;  // of the run in hand
    int done = 0;
    int textId = 0;
    bool isShown = false;
};
RunProgress progress;

// Gathers the parts by rig first, so that a rig with several tracks is settled once with all its
// parts. The second loop follows the track list instead of the map, whose order depends on pointer
// values; extract finds nothing for a rig already settled. Tracks of rigs A, B, A settle A and
// then B.
void SettleRigsOf(const std::vector<KavSlaveControl*>& filtered) {
    std::map<KavMaster*, std::set<int>> parts;
    for (const KavSlaveControl* track : filtered) parts[track->master].insert(track->part);
    for (const KavSlaveControl* track : filtered)
        if (const auto rig = parts.extract(track->master)) SettleFilteredRig(*rig.key(), rig.mapped());
}

// One undo step, the wait cursor and, for long work, a progress display.
class RepairRun {
  public:
    RepairRun(int textId, size_t tracks) : step(textId) { progress = {int(tracks), 0, textId, false}; }
    ~RepairRun() {
        if (progress.isShown) GetCOREInterface()->EndProgress();
        progress = {};
    }
    // Does not open the display itself: a run in which nothing calls ShowRepairProgress stays
    // without one.
    void TrackDone() {
        ++progress.done;
        if (progress.isShown) ShowRepairProgress(0);
    }

  private:
    // Declared before step and so destroyed after it: the wait cursor lasts until the edit has
    // been closed.
    WaitCursor wait;
    WorkbenchEdit step;
};

unsigned DoNothing(void*) {
    return 0;
}

}  // namespace

void ShowRepairProgress(float fraction) {
    if (progress.tracks == 0) return;
    Interface* host = GetCOREInterface();
    const CStr title = LoadResourceCStr(progress.textId);
    if (!progress.isShown) host->StartProgress(title.Data(), true, DoNothing, nullptr);
    progress.isShown = true;
    // With 2 of 5 tracks done and the third half way, 100 * 2.5 / 5 gives 50.
    host->UpdateProgress(int(100 * (progress.done + fraction) / progress.tracks), true, title.Data());
}

void FixTracks(BaseFixer& fixer, const std::vector<MarkedTrack>& tracks) {
    if (tracks.empty()) return;
    RepairRun run(text::Fix, tracks.size());
    std::vector<KavSlaveControl*> filtered;
    for (const MarkedTrack& marked : tracks) {
        TVCurveHandler& handler = *marked.track->curveHandler;
        // Goes in before Fix changes the track, and also for tracks with no marks to mend.
        if (theHold.Holding() && handler.GetAnalysisResult()) theHold.Put(new FixerUndoRedo(*marked.track));
        if (!marked.marks.empty()) {
            if (fixer.Fix(*marked.track, marked.marks)) filtered.push_back(marked.track);
            handler.CreateGhostCurves();
        }
        run.TrackDone();
    }
    SettleRigsOf(filtered);
}

void FilterTracks(BaseFilter& filter, const std::vector<KavSlaveControl*>& tracks, const Interval* range) {
    if (tracks.empty()) return;
    RepairRun run(text::FilterTracks, tracks.size());
    std::vector<KavSlaveControl*> filtered;
    for (KavSlaveControl* track : tracks) {
        if (range ? filter.Filter(*track, *range) : filter.FilterTrack(*track, false))
            filtered.push_back(track);
        track->curveHandler->CreateGhostCurves();
        run.TrackDone();
    }
    SettleRigsOf(filtered);
}

void ReduceTracks(KeyReducerFilter& reducer, const std::vector<KavSlaveControl*>& tracks,
                  const Interval* range) {
    if (tracks.empty()) return;
    const RepairRun run(text::FilterTracks, tracks.size());
    range ? reducer.ReduceRange(tracks, *range) : reducer.ReduceAll(tracks);
    for (KavSlaveControl* track : tracks) track->curveHandler->CreateGhostCurves();
}

}  // namespace kavel
