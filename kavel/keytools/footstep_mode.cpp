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

void Leave(KavMaster& master) {
    const RigEdit step(master, text::SelectUndo);
    LeaveFootsteps(master);
    SetCOMTrackLevel(master, PRESENT_TRACKS);
    RedrawNow();
}

void Enter(KavMaster& master, INode* node) {
    constexpr int FOOTSTEP_LEVEL = 1;
    LeavePivots();
    if (master.records.record->figureMode) ExitFigureMode(master, true);
    LeaveTalentFigureMode(master);

    const RigEdit step(master, text::SelectUndo);
    Interface* host = GetCOREInterface();
    if (host->SelectionLocked()) host->LockSelection(false);
    if (node->Frozen()) node->SetFrozen(false);
    GetMotionPanel().AnnounceSelection(FootstepNodes);
    host->Select(node);
    host->SetLevel(FOOTSTEP_LEVEL);
    RedrawNow();
    SetFootstepMode(master, true);
    SetDisplayFootsteps(master, 1);
    RefreshDisplayButtons(master);
}

}  // namespace

void ToggleFootstepMode(KavMaster& master) {
    INode* footsteps = master.GetNode(part::Footprints, 0);
    if (!master.records.record || !footsteps) return;
    master.modes.footstepMode ? Leave(master) : Enter(master, footsteps);
}

}  // namespace kavel
