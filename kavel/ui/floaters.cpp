/*
 * Keeps the move-all and pivot windows in step with the selection, and gives such windows their
 * place on screen. FloaterPlace::Open and Close must be paired, as they add the window to the
 * host's dialogs and take it out again.
 */
#include "kavel/ui/floaters.h"

#include "kavel/plugin/keying/chosen_com_tracks.h"
#include "kavel/plugin/master/master.h"
#include "kavel/plugin/master/rig_lookup.h"
#include "kavel/plugin/window_helpers.h"
#include "kavel/ui/move_all_dialog.h"
#include "kavel/ui/pivot_floater.h"
#include "platform/host/core/core_interface.h"
#include "platform/windows/window.h"

namespace kavel {

void SyncFloatersToSelection() {
    if (comTrackSelection.selectingParts || (!IsMoveAllDialogOpen() && !PivotFloater::IsOpen())) return;
    Interface* host = GetCOREInterface();
    KavMaster* shown = nullptr;
    bool isMixed = false;
    for (int i = 0; i < host->SelectedCount(); ++i) {
        int part = 0, link = 0;
        KavMaster* rig = GetMasterPartLink(host->SelectedNode(i), &part, &link);
        if (!rig) continue;
        if (!shown) shown = rig;
        // Once true it stays true: nodes of rigs A, B, A still count as mixed.
        isMixed |= rig != shown;
    }
    if (!shown || isMixed) {
        CloseMoveAllDialog(true);
        PivotFloater::Close(true);
    } else {
        UpdateMoveAllDialog(*shown);
        PivotFloater::SetMaster(*shown);
        PivotFloater::Update(false);
    }
}

void FloaterPlace::Open(HWND window) const {
    // The initial -1 means that no place has been stored yet.
    if (area.left < 0)
        PlaceWindowNearCursor(window);
    else
        MoveWindow(window, area.left, area.top, area.right - area.left, area.bottom - area.top, 1);
    GetCOREInterface()->AddDialogWindow(window);
}

void FloaterPlace::Close(HWND window) {
    GetCOREInterface()->RemoveDialogWindow(window);
    // Read while the window still exists; the next Open uses it.
    GetWindowRect(window, &area);
}

}  // namespace kavel
