// The window that shows and edits one transition of a mix of host objects. It names the nodes that go over by
// their speed, and those that stay beside them.
#pragma once

#include <vector>

#include "kavel/mixer/commands/transition_dialog.h"

class INode;

namespace kavel {

struct ClipTransitionSettings;

class HostTransitionEditor : public TransitionDialog {
  public:
    HostTransitionEditor();

  private:
    void SetUp() override;
    void ShowNothing() override;
    void Fill(const EditorPlace& at) override;
    void Change(const EditorPlace& at, int control, double value) override;
    bool OnCommand(const EditorPlace& at, int control, int notification) override;
    LRESULT OnOther(unsigned message, WPARAM wParam, LPARAM lParam) override;
    bool OnSwitch(const EditorPlace& at, int control);

    // The lists of nodes.
    void EnableNodeCommands(bool on);
    void FillNodeLists(const EditorPlace& at);
    bool OnNodeCommand(const EditorPlace& at, int control);
    void PickFocusNodes(const EditorPlace& at);
    void PickVelocityBlends(const EditorPlace& at);
    void RemoveVelocityBlends(const EditorPlace& at);
    void PickSubBlendNodes(const EditorPlace& at);
    void RemoveSubBlendNodes(const EditorPlace& at);
    // This part of the transition's settings becomes that of all others in the mix.
    void GiveToAll(const EditorPlace& at,
                   void (ClipTransitionSettings::*copy)(const ClipTransitionSettings&));
    std::vector<int> SelectedEntries(int list) const;  // by their position in the settings
};
HostTransitionEditor& GetHostTransitionEditor();

}  // namespace kavel
