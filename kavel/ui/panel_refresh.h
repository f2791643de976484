// What the motion panel, key dialogs and the workbench show follows the rigs by itself. Whatever may change
// it asks for a refresh: a track that tells of a change, an undo record that is put, undo and redo, a redraw,
// another time or selection, and what the user does on a page. One refresh answers them all, when the host
// delivers its messages: before the user sees the windows or acts again.
#pragma once

namespace kavel {

class KavMaster;

constexpr unsigned REFRESH_PANEL = 0x4F1;  // message to one of these windows, which calls AnswerPanelRefresh

void AskPanelRefresh();
void AnswerPanelRefresh();
// At once: the pages of the rig's present mode, and what they show. Leaves the rig as it is.
void RefreshPanel();

void UpdateFootstepCreationButtons(KavMaster& rig);
void UpdateFootstepSelectionButtons(KavMaster& rig);

}  // namespace kavel
