// The window of move-all mode.
#pragma once

namespace kavel {

class KavMaster;

bool IsMoveAllDialogOpen();
void CloseMoveAllDialog(bool post);
void ReopenMoveAllDialog(KavMaster& master);  // while the mode is on

void UpdateMoveAllDialog(KavMaster& master);  // shows where the rig is, while it is open

}  // namespace kavel
