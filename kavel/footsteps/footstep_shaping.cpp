// Stretches of footsteps that are bent or scaled.
#include <algorithm>
#include <cmath>
#include <vector>

#include "kavel/engine/editing/footstep_reshaping.h"
#include "kavel/engine/editing/footstep_update.h"
#include "kavel/engine/math/scalars.h"
#include "kavel/engine/rig/footprint_geometry.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/footsteps/creation_settings.h"
#include "kavel/footsteps/footstep_commands.h"
#include "kavel/footsteps/resources.h"
#include "kavel/plugin/controllers/part_controls.h"
#include "kavel/plugin/keying/node_keys.h"
#include "kavel/plugin/master/change_notification.h"
#include "kavel/plugin/master/master.h"
#include "kavel/plugin/transforms/held_keys.h"
#include "kavel/plugin/undo/rig_undo.h"
#include "kavel/plugin/window_helpers.h"
#include "platform/host/controllers/control.h"

namespace kavel {
namespace {

// Selected footsteps in a row. One by itself only counts at the end. useSaved: the first one.
template <typename Action>
bool ForEachSelectedRun(const FootprintTrack& track, Action action) {
    // With six footsteps of which 0, 1, 3 and 5 are selected, the action gets (0, 1, true) and (5,
    // 5, false); 3 stands alone before the end and is skipped. The result tells whether the action
    // ran at all.
    bool any = false;
    for (int first = 0; first < track.count; ++first) {
        if (!track.IsSelected(first)) continue;
        int last = first;
        while (last + 1 < track.count && track.IsSelected(last + 1)) ++last;
        if (last > first || last == track.count - 1) {
            action(first, last, !any);
            any = true;
        }
        // The loop goes on behind the run, so no footstep is handled twice.
        first = last;
    }
    return any;
}

// A script's factor can send footsteps where no motion can be computed.
bool AreWithinReach(const FootprintTrack& track) {
    constexpr float FARTHEST = 1e9f;
    // Written as "less than" so that NaN fails as well: a comparison with NaN is false, just as it
    // is for an infinite coordinate.
    return std::all_of(track.positions.begin(), track.positions.end(), [](const Point& place) {
        return std::abs(place.x) < FARTHEST && std::abs(place.y) < FARTHEST && std::abs(place.z) < FARTHEST;
    });
}

// The matrices are rebuilt from the moved footsteps before dependents are told and the view is
// drawn, so neither meets the former places. The motion of the body is not computed here; that is
// left to FinishFootstepShaping.
void ShowMovedFootsteps(KavMaster& master) {
    SkeletonRecord& record = *master.records.record;
    RebuildFootstepMatrices(record.footsteps);
    Control* control = GetNodeControl(master, part::Footprints, 0);
    if (control) control->NotifyDependents(Interval::AllTime(), PART_VALUE, MESSAGE_CHANGED);
    UpdateDependentIKObjectKeys(master);
    GetCOREInterface()->Redraw(GetCOREInterface()->GetTime(), Interface::REDRAW_CHANGE_ENDED, control);
}

}  // namespace

// The angle is in radians. Without a record, with an angle that is not finite or without a run to
// bend, nothing is changed or redrawn. Headings are unwrapped once, after all runs are bent.
void BendSelectedFootsteps(KavMaster& master, float angle) {
    if (!master.records.record || !std::isfinite(angle)) return;
    SkeletonRecord& record = *master.records.record;
    const auto bend = [&](int first, int last, bool useSaved) {
        BendFootstepRange(record, first, last, angle, useSaved);
    };
    if (!ForEachSelectedRun(record.footsteps, bend)) return;
    record.footsteps.UnwrapHeadings();
    ShowMovedFootsteps(master);
}

// A factor near zero is refused, since it would draw the footsteps of a run together. The creation
// settings choose whether length, width or both take the factor.
void ScaleSelectedFootsteps(KavMaster& master, float factor) {
    if (!master.records.record || !std::isfinite(factor) || IsNearZero(factor)) return;
    SkeletonRecord& record = *master.records.record;
    const FootstepCreationSettings& settings = GetFootstepCreationSettings();
    const auto scale = [&](int first, int last, bool useSaved) {
        ScaleFootsteps(record, first, last, factor, factor, settings.scaleLength != 0,
                       settings.scaleWidth != 0, useSaved, FootstepScaling::ByUser);
    };
    // Copied before the first run is scaled, because the check for reach comes after all of them:
    // one place too far off brings back the positions of the whole track.
    const std::vector<Point> former = record.footsteps.positions;
    if (!ForEachSelectedRun(record.footsteps, scale)) return;
    if (!AreWithinReach(record.footsteps)) record.footsteps.positions = former;
    ShowMovedFootsteps(master);
}

bool HasSelectedFootsteps(const KavMaster& master) {
    const SkeletonRecord* record = master.records.record;
    return record && (record->footsteps.startSelected.AnySet() || record->footsteps.endSelected.AnySet());
}

// Needs a record, which callers make sure of through HasSelectedFootsteps. The inner block ends
// the wait cursor before the redraw.
void FinishFootstepShaping(KavMaster& master) {
    SkeletonRecord& record = *master.records.record;
    Interface& host = *GetCOREInterface();
    {
        const WaitCursor wait;
        UpdateFootstepMotion(record);
        TellRigChanged(master, RigChange::Motion);
    }
    host.Redraw(host.GetTime());
}

// The whole edit in one call: undo step, saved offsets, bend, new motion. The offsets must be
// saved before the footsteps move. A spinner drag goes through the same stages, spread over its
// messages.
void KavMaster::BendFootprints(float angle) {
    if (!HasSelectedFootsteps(*this)) return;
    const RigEdit step(*this, text::BendFootsteps);
    SaveFootstepComOffsets(*records.record);
    BendSelectedFootsteps(*this, angle);
    FinishFootstepShaping(*this);
}

void KavMaster::ScaleFootprints(float factor) {
    if (!HasSelectedFootsteps(*this)) return;
    const RigEdit step(*this, text::ScaleFootsteps);
    SaveFootstepComOffsets(*records.record);
    ScaleSelectedFootsteps(*this, factor);
    FinishFootstepShaping(*this);
}

}  // namespace kavel
