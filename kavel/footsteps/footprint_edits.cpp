// The end of a drag of footsteps, in the track view or in a viewport: its steps only moved them, now the rig
// follows. An edit that the rig can't follow is taken back.
#include <algorithm>
#include <optional>
#include <utility>

#include "kavel/engine/editing/footstep_changes.h"
#include "kavel/engine/rig/adapt_locks.h"
#include "kavel/engine/rig/part_accessors.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/engine/structure/kept_posture.h"
#include "kavel/engine/structure/layers.h"
#include "kavel/footsteps/footprint_control.h"
#include "kavel/footsteps/footstep_activation.h"
#include "kavel/footsteps/footstep_copy.h"
#include "kavel/footsteps/resources.h"
#include "kavel/keytools/resources.h"
#include "kavel/plugin/controllers/part_controls.h"
#include "kavel/plugin/keying/key_checks.h"
#include "kavel/plugin/keying/key_selection.h"
#include "kavel/plugin/keying/node_keys.h"
#include "kavel/plugin/master/change_notification.h"
#include "kavel/plugin/master/master.h"
#include "kavel/plugin/master/motion_range.h"
#include "kavel/plugin/master/rig_lookup.h"
#include "kavel/plugin/resource_texts.h"
#include "kavel/plugin/resources.h"
#include "kavel/plugin/transforms/followed_nodes.h"
#include "kavel/plugin/undo/rig_snapshot.h"
#include "kavel/plugin/undo/rig_undo.h"
#include "kavel/plugin/window_helpers.h"
#include "kavel/ui/motion_page.h"
#include "kavel/ui/motion_panel.h"
#include "kavel/ui/page_controls.h"
#include "kavel/ui/spinner_edit.h"
#include "platform/host/panels/look.h"
#include "platform/host/panels/spinner.h"
#include "platform/windows/dialog.h"

namespace kavel {
namespace {

// False when none of them has motion.
bool ShrinkToActive(const FootprintTrack& track, ChangedFootsteps& changed) {
    // The binding is by reference, so the caller's range itself shrinks. Inactive footsteps are
    // dropped from both ends, but those between two active ones stay in: of 2 to 6 with only 3 and
    // 5 active, 3 to 5 is left. With none active, first runs past last and the range is spent.
    auto& [first, last] = changed;
    while (first <= last && !track.activeSteps.Test(first)) ++first;
    while (last >= first && !track.activeSteps.Test(last)) --last;
    return first <= last;
}

// Another footstep lies so near that the user may mean that one.
bool IsTargetUnclear(KavMaster& master) {
    // Only the first pasted footstep is compared, and only with footsteps of its own foot. The
    // present target is left out, since being near that one is what the user wants. Near means
    // within a third of the reach along each axis, a box and not a sphere.
    const FootprintTrack& own = master.records.record->footsteps;
    const FootprintTrack& placed = GetFootstepCopy().placement->footsteps;
    const float reach = own.refReach / 3;
    const Point3 place = placed.matrices[0].Translation();
    // The rig's own places are taken through this frame before the comparison; the pasted place is
    // used as it stands.
    const Matrix3 frame = GetRigFrame(master);
    for (int i = 0; i < own.count; ++i) {
        if (i == GetFootstepCopy().pasteTarget || own.sides[i] != placed.sides[0]) continue;
        const Point3 offset = own.matrices[i].Translation() * frame - place;
        if (std::abs(offset.x) <= reach && std::abs(offset.y) <= reach && std::abs(offset.z) <= reach)
            return true;
    }
    return false;
}

LRESULT PasteTargetProc(HWND dialog, unsigned message, WPARAM wParam, LPARAM) {
    // A reference into the shared footstep copy, so the dialog leaves its answer there and not in
    // its return value. -1 means that the user gave up.
    int& target = GetFootstepCopy().pasteTarget;
    switch (message) {
        case WM_INITDIALOG: {
            SetDlgFont(dialog);
            // The upper limit is no real one. Whether the number names a footstep of the rig is
            // checked by AskForPasteTarget after the dialog has closed.
            SetUpSpinner(dialog, paste_footsteps_dialog::FootstepSpinner,
                         paste_footsteps_dialog::FootstepEdit, 0, 1e30, 1, SPINNER_INT);
            ShowSpinner(dialog, paste_footsteps_dialog::FootstepSpinner, target);
            return 1;
        }
        case WM_COMMAND:
            if (LOWORD(wParam) == IDCANCEL) target = -1;
            if (LOWORD(wParam) == IDOK || LOWORD(wParam) == IDCANCEL) EndDialog(dialog, LOWORD(wParam));
            return 1;
        // Closing the window counts as cancelling, so the target has to be cleared here too.
        case WM_CLOSE:
            target = -1;
            EndDialog(dialog, IDCANCEL);
            return 1;
        default: {
            if (!IsSpinnerMessage(message)) return 0;
            const int spinner = paste_footsteps_dialog::FootstepSpinner;
            EditBySpinner(message, wParam,
                          {.finish = [&] { target = ReadWholeSpinner(dialog, spinner); },
                           .show = [&] { ShowSpinner(dialog, spinner, target); }});
            return 1;
        }
    }
}

// Until the user names a footstep of the same foot, or gives up.
void AskForPasteTarget(const KavMaster& master) {
    const FootprintTrack& own = master.records.record->footsteps;
    int& target = GetFootstepCopy().pasteTarget;
    // The dialog writes over the target, so the proposal is kept to offer it again after a wrong
    // answer.
    const int side = GetFootstepCopy().placement->footsteps.sides[0], proposed = target;
    const auto ask = [](int dialog) {
        DialogBoxParam(resourceLibrary, dialog, GetCOREInterface()->MainWindow(), PasteTargetProc, 0);
    };
    ask(paste_footsteps_dialog::Dialog);
    // The bounds are tested before the side, which is read by that index. With 8 footsteps an
    // answer of 12 is out of range: the target returns to the proposal and the second dialog asks
    // again. -1 ends the loop.
    while (target != -1 && (target < 0 || target >= own.count || own.sides[target] != side)) {
        target = proposed;
        ask(paste_other_footstep_dialog::Dialog);
    }
}

// In figure mode the rig poses as its figure, but the motion goes on following its footsteps.
class MotionBehindFigure {
  public:
    // Members are set up in the order of their declaration: the posture is kept while figure mode
    // is still on, and then the mode is switched off.
    explicit MotionBehindFigure(SkeletonRecord& record)
        : record(record), figure(record), figureMode(std::exchange(record.figureMode, 0)) {}
    // The mode is back before the members are destroyed, so the kept posture ends in figure mode,
    // as it began.
    ~MotionBehindFigure() { record.figureMode = figureMode; }
    MotionBehindFigure(const MotionBehindFigure&) = delete;
    MotionBehindFigure& operator=(const MotionBehindFigure&) = delete;

  private:
    SkeletonRecord& record;
    const KeptPosture figure;
    const int figureMode;
};

}  // namespace

void FootprintControl::MouseCycleCompleted(int t) {
    // The pending move is taken out before it runs, so a call that comes back here through it
    // can't run it twice. It goes first, while the rest of the unfinished edit is still in place.
    if (const auto move = std::exchange(unfinished.moveLayers, nullptr); move && Track()) move();
    // Emptied before the returns below, so that whichever is taken, the next drag starts with
    // nothing left over.
    const UnfinishedEdit edit = std::exchange(unfinished, {});
    if (!Track()) return;
    std::optional<OtherRecord> onBase;
    // The steps of the drag changed the base layer's footsteps, so the checks and the following
    // below have to work on that layer too, not on the current one.
    if (edit.isOfBase) onBase.emplace(*master, GetBaseLayer(*master->records.record));
    if (master->records.record->freeForm) return;
    if (master->footsteps.footstepsChanged && GetFootstepCopy().pasteTarget != -1) return FinishPasteDrag();
    if (edit.arePlacesChanged) FollowPlaces();
    switch (edit.areTimesChanged ? FollowTimes(edit) : Outcome::NothingToDo) {
        case Outcome::NothingToDo: return;
        case Outcome::Refused: return RestoreRig();
        case Outcome::Done:
            onBase.reset();  // whoever hears of it asks for the current layer's places
            TellRigChanged(*master, RigChange::Motion);
    }
}

void FootprintControl::FinishPasteDrag() {
    if (IsTargetUnclear(*master)) AskForPasteTarget(*master);
    // Asked again because the dialog may just have cleared the target. Without one the drag ends
    // as a plain move of the footsteps.
    if (GetFootstepCopy().pasteTarget != -1) return CommitFootstepPaste(*master);
    ApplyPendingFootstepChanges(*master);
    TellChanged(this);
    if (GetMotionPanel().panelInterface) GetCOREInterface()->Redraw(GetCOREInterface()->GetTime());
}

void FootprintControl::FollowPlaces() {
    if (master->footsteps.footstepsChanged) return;
    const FootprintTrack& track = *Track();
    ChangedFootsteps moved;
    // The span runs from the first to the last selected footstep, including unselected ones
    // between them.
    if (!track.GetSelectedSpan(&moved.first, &moved.last) || !ShrinkToActive(track, moved)) return;
    const WaitCursor wait;
    FollowMovedFootsteps(*master->records.record, moved.first, moved.last);
    TellRigChanged(*master, RigChange::Motion);
}

FootprintControl::Outcome FootprintControl::FollowTimes(const UnfinishedEdit& edit) {
    constexpr int OF_EDIT = 3;
    // The refusals up to here come before the rig is touched. The caller answers each of them with
    // RestoreRig, which also takes back the times that the drag has moved.
    if (!IsSelectionUnmixed(*master)) {
        ShowResourceMessage(text::KeysOrFootsteps, AS_INFORMATION);
        return Outcome::Refused;
    }
    if (HasFootstepBeforeZero(*master)) {
        ShowResourceMessage(text::NothingBeforeTimeZero, AS_WARNING);
        return Outcome::Refused;
    }
    FootprintTrack& track = *Track();
    track.SnapTimes();  // keys of the motion lie on whole frames, and have to fit in between
    if (!CheckFootstepSides(*master, OF_EDIT)) return Outcome::Refused;
    track.StoreFreeFormPeriods();
    // Edits of a stretch of time note whatever they touched. A drag of selected edges knows just
    // the new places, so the range is widened by the old ones.
    ChangedFootsteps changed = edit.isRangeComplete ? edit.changed : WidenToFormerPlaces(edit.changed);
    if (changed.first < 0 || !ShrinkToActive(track, changed)) return Outcome::NothingToDo;

    const WaitCursor wait;
    const bool isApplied = ApplyTimes(changed, edit);
    // The check has to see the rig after it has followed, so the result of that is stored first.
    // Here a nonzero answer means refusal, whereas CheckFootstepSides refuses with false.
    return !CheckFootstepsAndKeys(*master, OF_EDIT, 0) && isApplied ? Outcome::Done : Outcome::Refused;
}

void FootprintControl::FollowWritten(bool areTimesChanged) {
    SkeletonRecord& record = *master->records.record;
    if (record.freeForm || !ShrinkToActive(record.footsteps, written)) return;
    if (areTimesChanged) {
        // Copied before the times are snapped, so a failure puts back the unsnapped times as well.
        const LayersCopy unfollowed(record);
        record.footsteps.SnapTimes();
        if (!ApplyTimes(written, {})) master->records.record = &CopyAllLayers(record, *unfollowed.current);
    }
    // The record is looked up anew, since after a failure the master holds the copy and not the
    // one referred to above. Places are followed even then.
    FollowMovedFootsteps(*master->records.record, written.first, written.last);
}

bool FootprintControl::ApplyTimes(ChangedFootsteps changed, const UnfinishedEdit& edit) {
    SkeletonRecord& record = *master->records.record;
    std::optional<MotionBehindFigure> motion;
    if (record.figureMode) motion.emplace(record);
    // Keys that were mapped with the footsteps follow them whatever the lock says.
    const AdaptLockScope times(AdaptLockTime, adaptLocks[AdaptLockTime] && !edit.isKeyedMotionMoved);
    // Both scopes above last until this call has returned; then the lock and figure mode are as
    // before.
    return FollowRetimedFootsteps(record, changed.first, changed.last);
}

// Over the places of the moved footsteps before and after the drag.
ChangedFootsteps FootprintControl::WidenToFormerPlaces(ChangedFootsteps changed) const {
    const SkeletonRecord* before = master->Flags() & FLAG_RECORDED ? master->records.savedRecord : nullptr;
    const FootprintTrack& track = *Track();
    int first = 0, last = 0;
    if (!before || changed.first < 0 || !before->footsteps.GetSelectedSpan(&first, &last)) return changed;
    // Times are compared, not indices, as a footstep may have changed its index in the drag. One
    // moved from 100-130 to 200-230 gives 100 to 230, which takes in a footstep at 140-170 that it
    // passed.
    const int from = std::min(before->footsteps.EntryOf(first).start, track.EntryOf(changed.first).start);
    const int to = std::max(before->footsteps.EntryOf(last).End(), track.EntryOf(changed.last).End());
    // Without a break the loop ends with the lowest index that reaches into the stretch, even if
    // an earlier footstep ends later than its follower. The loop below finds the highest in the
    // same way.
    for (int i = track.count - 1; i >= 0; --i)
        if (track.EntryOf(i).End() >= from) changed.first = i;
    for (int i = 0; i < track.count; ++i)
        if (track.EntryOf(i).start <= to) changed.last = i;
    return changed;
}

void FootprintControl::RestoreRig() {
    // Without a record, an older copy would take back more than this drag.
    if (master->Flags() & FLAG_RECORDED) RestoreSavedRecord(*master, false);
    // Sent even when nothing could be restored, since the drag itself has changed what is shown.
    TellChanged(this);
    TellChanged(GetNodeControl(*master, part::Horizontal, 0));
}

}  // namespace kavel
