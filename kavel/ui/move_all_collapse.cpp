// The user, or a script, puts the placement of a rig in move-all mode into its keys.
#include "kavel/ui/move_all_collapse.h"
#include "kavel/copypaste/resources.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/keytools/motion_placement.h"
#include "kavel/mixer/mixer.h"
#include "kavel/plugin/command_texts.h"
#include "kavel/plugin/master/change_notification.h"
#include "kavel/plugin/master/master.h"
#include "kavel/plugin/modes/mode_switches.h"
#include "kavel/plugin/resource_texts.h"
#include "kavel/plugin/undo/rig_undo.h"
#include "kavel/plugin/window_helpers.h"
#include "kavel/ui/move_all_dialog.h"
#include "kavel/ui/resources.h"
#include "platform/host/edit/hold.h"

namespace kavel {

// Only while the rig shows keys that can take the placement, and all of them: its own, or those of a mixdown.
bool CanCollapseMoveAll(KavMaster& rig) {
    constexpr int OTHER_MOTION = ModeFigure | ModeMotionFlow | ModeInPlace | ModeInPlaceX | ModeInPlaceY;
    const SkeletonRecord* record = rig.records.record;
    if (rig.modes.mixerMode && !rig.sources.mixer->IsPlayingMixdown()) return false;
    return record && !record->layerBelow && !record->talentFigMode && !(rig.GetActiveModes() & OTHER_MOTION);
}

int KavMaster::CollapseMoveAllMode(int showMessage) {
    if (!CanCollapseMoveAll(*this)) {
        if (showMessage) ShowResourceMessage(text::CantPlaceNow, 1);
        return 0;
    }
    constexpr float SAME_PLACE = 1e-5f;
    if (placement.rigFrame.Equals(Matrix3(), SAME_PLACE)) return 1;  // its keys have the whole placement
    theHold.Begin();
    {
        const WaitCursor wait;
        SaveUndo(*this, 0);
        kavel::CollapseMoveAllMode(*this);
    }
    AcceptUndo(text::Collapse);
    TellRigChanged(*this, RigChange::Motion);
    UpdateMoveAllDialog(*this);
    return 1;
}

}  // namespace kavel
