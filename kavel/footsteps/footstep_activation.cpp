// Footsteps get motion, lose it, and go.
#include "kavel/footsteps/footstep_activation.h"
#include "kavel/engine/editing/former_figure.h"
#include "kavel/engine/editing/new_footsteps.h"
#include "kavel/engine/rig/part_accessors.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/footsteps/creation_settings.h"
#include "kavel/footsteps/footstep_commands.h"
#include "kavel/footsteps/footstep_copy.h"
#include "kavel/footsteps/footstep_pages.h"
#include "kavel/footsteps/resources.h"
#include "kavel/mocap/mocap_import.h"
#include "kavel/plugin/master/change_notification.h"
#include "kavel/plugin/master/master.h"
#include "kavel/plugin/resource_texts.h"
#include "kavel/plugin/transforms/followed_nodes.h"
#include "kavel/plugin/undo/rig_undo.h"
#include "kavel/plugin/window_helpers.h"
#include "kavel/ui/mode_buttons.h"
#include "kavel/ui/motion_panel.h"
#include "kavel/ui/panel_refresh.h"
#include "platform/host/scene/node.h"

namespace kavel {
namespace {

// The text of the refusal, 0 when the footsteps can go.
int FindDeletionRefusal(const KavMaster& master, const BitArray& doomed) {
    const FootprintTrack& track = master.records.record->footsteps;
    int first = 0, last = 0;
    // Asked first, so that no deletion gets through while a pasted placement still floats.
    if (master.footsteps.footstepsChanged) return text::DropPastedFootstepsFirst;
    if (!track.GetInactiveRange(&first, &last)) return 0;
    bool allInactive = true, someActive = false;
    for (int i = 0; i < track.count; ++i) {
        if (i >= first && i <= last) allInactive &= doomed.Test(i);
        someActive |= doomed.Test(i) && track.activeSteps.Test(i);
    }
    return allInactive || someActive ? text::WhichFootstepsCanGo : 0;
}

// The inner block ends the figure guard, then the edit, then the wait cursor, all before the rig's
// change is told and the panel redraws. The set has one bit per footstep of the track as it is
// before the removal.
void DeleteFromRig(KavMaster& master, const BitArray& doomed) {
    SkeletonRecord& record = *master.records.record;
    {
        const WaitCursor wait;
        const RigEdit edit(master, text::DeleteFootstepsUndo);
        const OnFormerFigure figure(record, master.figure.former.get());
        RemoveFootsteps(record, doomed, GetMocapImport(),
                        [&master](int time) { UpdateIKObjectMatrices(master, time); });
        // Needs the track as the removal has left it, so it comes after and still belongs to the
        // same edit.
        ContinueWithOtherFoot(record.footsteps);
    }
    TellRigChanged(master, RigChange::Motion);
    if (IObjParam* panel = GetMotionPanel().panelInterface) panel->Redraw(panel->GetTime());
}

}  // namespace

void KavMaster::NewFootprintKeys() {
    // Without a record, or when each footstep already has motion, this leaves before the undo
    // state is saved, so a needless call leaves no undo entry.
    if (!records.record || !records.record->footsteps.HasInactiveFootsteps()) return;
    const WaitCursor wait;
    // Has to come before the motion is made, since it keeps the state to go back to.
    SaveUndo(*this, 0);
    MakeMotionForNewFootsteps(*records.record, [this](int time) { UpdateIKObjectMatrices(*this, time); });
    TellRigChanged(*this, RigChange::Motion);
}

void DeleteFootsteps(KavMaster& master, int flags) {
    if (!master.records.record) return;
    const FootprintTrack& track = master.records.record->footsteps;
    // Only this bit of the flags is tested; with any other value the selection decides.
    const bool all = flags & AllFootsteps;
    BitArray doomed(track.count);
    for (int i = 0; i < track.count; ++i)
        if (all || track.IsSelected(i)) doomed.Set(i);
    // An empty selection gets its own text and never reaches the check. With the flag for all
    // footsteps, even an empty track goes on to it.
    const int refusal =
        all || doomed.AnySet() ? FindDeletionRefusal(master, doomed) : text::SelectFootstepsFirst;
    if (refusal)
        ShowResourceMessage(refusal, AS_INFORMATION);
    else
        DeleteFromRig(master, doomed);
}

// Shows no message itself, unlike the command for the selection: the caller gets the text's id. It
// must also see to it that the rig has a record and that the index lies below the count, as
// neither is tested here.
int DeleteFootstep(KavMaster& master, int footstep) {
    BitArray doomed(master.records.record->footsteps.count);
    doomed.Set(footstep);
    const int refusal = FindDeletionRefusal(master, doomed);
    if (!refusal) DeleteFromRig(master, doomed);
    return refusal;
}

void DeactivateFootsteps(KavMaster& master) {
    if (!master.records.record) return;
    SkeletonRecord& record = *master.records.record;
    int first = 0, last = 0;
    // The span also takes in unselected footsteps between the ends: with 2 and 5 selected, 3 and 4
    // lose their active mark too.
    if (!record.footsteps.GetSelectedSpan(&first, &last)) return;
    const RigEdit edit(master, text::DeactivateFootstepsUndo);
    for (int i = first; i <= last; ++i) record.footsteps.activeSteps.Clear(i);
    // Starts at -1 so that the first call moves on to the first part; the loop ends when there is
    // no next one. Digits, the head and parts without a key track keep their key selection.
    for (int part = -1; NextPartId(record, part);) {
        if (IsDigitPartId(part) || part == part::Head) continue;
        KeyTrack* track = GetPartKeyTrack(record, part);
        if (!track) continue;
        // A new bit array has no bit set, so one as long as the track's key count deselects all
        // its keys.
        track->SetSelection(BitArray(track->GetNumKeys()));
        track->ClearLinkTrackSelection(-1);
    }
    TellRigChanged(master, RigChange::Motion);
    GetCOREInterface()->Redraw(GetCOREInterface()->GetTime());
}

void ApplyPendingFootstepChanges(KavMaster& rig) {
    if (!rig.footsteps.footstepsChanged) return;
    // Cleared before the buttons are updated, so that they no longer find a paste under way. It
    // also makes a second call return at once. The placement record itself is kept; only the marks
    // go.
    rig.footsteps.footstepsChanged = 0;
    GetFootstepCopy().pasteState = 0;
    // The next box still takes in the placement, although it has just stopped floating.
    GetFootstepCopy().placementBoxStale = 1;
    CheckFootstepButton(footsteps_page::PasteFootsteps, false);
    UpdateFootstepCreationButtons(rig);
    UpdateFootstepSelectionButtons(rig);
    UpdateModeButtons();
}

}  // namespace kavel
