#include "kavel/workbench/track_repairs.h"

#include <algorithm>
#include <set>
#include <utility>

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

struct FilteredRig {
    KavMaster* rig;
    std::set<int> parts;
};
std::vector<FilteredRig> filteredRigs;  // in the run in hand

void SettleFilteredRigs() {
    for (const auto& [rig, parts] : std::exchange(filteredRigs, {})) SettleFilteredRig(*rig, parts);
}

// One undo step, the wait cursor and, for long work, a progress display.
class RepairRun {
  public:
    RepairRun(int textId, size_t tracks) : step(textId) { progress = {int(tracks), 0, textId, false}; }
    ~RepairRun() {
        if (progress.isShown) GetCOREInterface()->EndProgress();
        progress = {};
    }
    void TrackDone() {
        ++progress.done;
        if (progress.isShown) ShowRepairProgress(0);
    }

  private:
    WaitCursor wait;
    WorkbenchEdit step;
};

unsigned DoNothing(void*) {
    return 0;
}

}  // namespace

void TellTrackFiltered(KavSlaveControl& track) {
    auto filtered = std::ranges::find(filteredRigs, track.master, &FilteredRig::rig);
    if (filtered == filteredRigs.end()) filtered = filteredRigs.insert(filtered, {track.master, {}});
    filtered->parts.insert(track.part);
}

void ShowRepairProgress(float fraction) {
    if (progress.tracks == 0) return;
    Interface* host = GetCOREInterface();
    const CStr title = LoadResourceCStr(progress.textId);
    if (!progress.isShown) host->StartProgress(title.Data(), true, DoNothing, nullptr);
    progress.isShown = true;
    host->UpdateProgress(int(100 * (progress.done + fraction) / progress.tracks), true, title.Data());
}

void FixTracks(BaseFixer& fixer, const std::vector<MarkedTrack>& tracks) {
    if (tracks.empty()) return;
    RepairRun run(text::Fix, tracks.size());
    for (const MarkedTrack& marked : tracks) {
        TVCurveHandler& handler = *marked.track->curveHandler;
        if (theHold.Holding() && handler.GetAnalysisResult()) theHold.Put(new FixerUndoRedo(*marked.track));
        if (!marked.marks.empty()) {
            fixer.Fix(*marked.track, marked.marks);
            handler.CreateGhostCurves();
        }
        run.TrackDone();
    }
    SettleFilteredRigs();
}

void FilterTracks(BaseFilter& filter, const std::vector<KavSlaveControl*>& tracks, const Interval* range) {
    if (tracks.empty()) return;
    RepairRun run(text::FilterTracks, tracks.size());
    for (KavSlaveControl* track : tracks) {
        range ? filter.Filter(*track, *range) : filter.FilterTrack(*track, false);
        track->curveHandler->CreateGhostCurves();
        run.TrackDone();
    }
    SettleFilteredRigs();
}

void ReduceTracks(KeyReducerFilter& reducer, const std::vector<KavSlaveControl*>& tracks, const Interval* range) {
    if (tracks.empty()) return;
    const RepairRun run(text::FilterTracks, tracks.size());
    range ? reducer.ReduceRange(tracks, *range) : reducer.ReduceAll(tracks);
    for (KavSlaveControl* track : tracks) track->curveHandler->CreateGhostCurves();
}

}  // namespace kavel
