// What the motion panel shows follows its rig by itself. Whatever may change it asks for a refresh: an undo record
// that is put, undo and redo, a redraw, another time or selection, and what the user does on a page. One refresh
// answers them all, when the host delivers its messages: before the user sees the panel or acts again.
#pragma once

namespace kavel {

class KavMaster;

constexpr unsigned REFRESH_PANEL = 0x4F1;  // message to a page, which calls RefreshPanel

void AskPanelRefresh();
// At once: the pages of the rig's present mode, and what they show. Leaves the rig as it is.
void RefreshPanel();

void UpdateFootstepCreationButtons(KavMaster& rig);
void UpdateFootstepSelectionButtons(KavMaster& rig);

}  // namespace kavel
