// Footstep mode: the host edits the footsteps as sub-objects of their node.
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/figure/display_buttons.h"
#include "kavel/figure/display_settings.h"
#include "kavel/keytools/com_track_selection.h"
#include "kavel/keytools/resources.h"
#include "kavel/plugin/master/change_notification.h"
#include "kavel/plugin/master/master.h"
#include "kavel/plugin/master/rig_selection.h"
#include "kavel/plugin/modes/figure_mode.h"
#include "kavel/plugin/modes/mode_steps.h"
#include "kavel/plugin/undo/rig_undo.h"
#include "kavel/ui/motion_panel.h"
#include "platform/host/scene/node.h"

namespace kavel {
namespace {

// The undo scope that step opens lasts until the function returns, so both the mode change and the
// return to the present tracks fall within it.
void Leave(KavMaster& rig) {
    const RigEdit step(rig, text::SelectUndo);
    LeaveFootsteps(rig);
    SetCOMTrackLevel(rig, PRESENT_TRACKS);
    RedrawNow();
}

// The other modes are left before step opens, so their changes lie outside this undo scope.
void Enter(KavMaster& rig, INode* node) {
    constexpr int FOOTSTEP_LEVEL = 1;
    LeavePivots();
    if (rig.records.record->figureMode) ExitFigureMode(rig, true);
    LeaveTalentFigureMode(rig);

    const RigEdit step(rig, text::SelectUndo);
    Interface* host = GetCOREInterface();
    // The lock and the frozen state go first, since either could keep Select from taking the node.
    if (host->SelectionLocked()) host->LockSelection(false);
    if (node->Frozen()) node->SetFrozen(false);
    GetMotionPanel().AnnounceSelection(FootstepNodes);
    host->Select(node);
    host->SetLevel(FOOTSTEP_LEVEL);
    RedrawNow();
    SetFootstepMode(rig, true);
    SetDisplayFootsteps(rig, 1);
    RefreshDisplayButtons(rig);
}

}  // namespace

void ToggleFootstepMode(KavMaster& rig) {
    // Without a record or a footstep node nothing changes. Otherwise the rig's own footstepMode
    // flag picks the direction, so calling twice goes in and out again.
    INode* footsteps = rig.GetNode(part::Footprints, 0);
    if (!rig.records.record || !footsteps) return;
    rig.modes.footstepMode ? Leave(rig) : Enter(rig, footsteps);
}

}  // namespace kavel
