// The part of the structure pages that makes, names, pairs, hangs and deletes a rig's extra chains.
#pragma once

#include "kavel/keytools/followed_node_picks.h"
#include "platform/windows/handles.h"

namespace kavel {

class KavMaster;

LRESULT XtrasPanelDlgProc(HWND panel, unsigned message, WPARAM wParam, LPARAM lParam);

// The user clicks the node that the selected Xtras hang from then on.
class ExAttachCMode : public FollowedNodePick {
  public:
    using FollowedNodePick::FollowedNodePick;
    bool Filter(INode* node) override;
    using FollowedNodePick::Filter;

  protected:
    bool Choose(KavMaster& master, INode* node) override;
    void ShowButton(bool checked) const override;
    int Prompt() const override;
};

// The Xtras panel.
void EnableXtrasPanel(KavMaster& rig, HWND window);
void FillXtraListBox(KavMaster& rig);
void SyncXtraListFromScene(KavMaster& rig);

}  // namespace kavel
