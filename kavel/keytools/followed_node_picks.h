// Pick modes in which the user clicks the node that a limb or the head follows from then on. A click on
// nothing lets it go.
#pragma once

#include <memory>

#include "platform/host/edit/command_modes.h"
#include "platform/host/scene/references.h"

namespace kavel {

class KavMaster;

class FollowedNodePick : public PickModeCallback, public PickNodeCallback {
  public:
    explicit FollowedNodePick(KavMaster& rig);
    bool IsRunning() const { return isRunning_; }

    void EnterMode() override;
    void ExitMode() override;
    bool HitTest(HWND view, IPoint2 point, int flags) override;
    bool Pick(ViewExp* view) override;
    PickNodeCallback* Filter() override { return this; }
    bool Filter(INode* node) override;

  protected:
    KavMaster* Master() const;  // null once the rig is gone
    // False when the node was refused.
    virtual bool Choose(KavMaster& rig, INode* node) = 0;
    virtual void ShowButton(bool checked) const = 0;  // that starts and ends the mode
    virtual int Prompt() const = 0;                   // a text; 0: none

  private:
    WeakReference master_;
    bool isRunning_ = false;
};

void StartNodePick(std::unique_ptr<FollowedNodePick> pick);  // ends the one before
void EndNodePick();                                          // before the page goes that began it
bool IsPickingFor(int limb);                                 // which has no anchor meanwhile

// For the limb that the key-info page shows when it begins.
class AttachCMode : public FollowedNodePick {
  public:
    using FollowedNodePick::FollowedNodePick;
    int Limb() const { return limb_; }
    void EnterMode() override;
    void ExitMode() override;

  protected:
    bool Choose(KavMaster& rig, INode* node) override;
    void ShowButton(bool checked) const override;
    int Prompt() const override;

  private:
    int limb_ = -1;
};

class HeadTargCMode : public FollowedNodePick {
  public:
    using FollowedNodePick::FollowedNodePick;
    bool Filter(INode* node) override;
    using FollowedNodePick::Filter;

  protected:
    bool Choose(KavMaster& rig, INode* node) override;
    void ShowButton(bool checked) const override;
    int Prompt() const override;
};

// The limb that the key-info page shows, also by its digits; -1 for other parts.
int GetShownLimb();
// What SetOsObject does. False when the host refuses the node.
bool FollowIKObject(KavMaster& rig, int limb, INode* node);

}  // namespace kavel
