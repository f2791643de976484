// Draws up new rigs with the mouse. The press makes a whole rig, the drag gives it its height or its place,
// the release keeps it. Until the next one is begun the rig can still be reshaped from the create panel.
#pragma once

#include "kavel/engine/rig/structure_params.h"
#include "platform/host/base/points.h"
#include "platform/host/edit/command_modes.h"
#include "platform/host/scene/references.h"

class INode;
class Interface;

namespace kavel {

class KavMaster;

class KavMasterCreationManager : public MouseCallBack, public ReferenceMaker {
  public:
    void Begin(Interface* host);
    void End();

    KavMaster* master = nullptr;  // that the next click builds into, or that was just built
    int attached = 0;             // it has its nodes

    // The part's new links are part of the figure at once.
    void SetPartLinkCount(int part, int count);
    void LoadFigureFromDialog();  // the rig that was drawn up last gets another figure, where it stands

    int proc(HWND window, int message, int point, int flags, IPoint2 mouse) override;

    // The centre-of-mass node of the rig: the manager lets go of a rig that is deleted, deselected or undone.
    int NumRefs() override { return 1; }
    ReferenceTarget* GetReference(int i) override;
    void SetReference(int i, ReferenceTarget* target) override;
    int NotifyRefChanged(Interval changed, ReferenceTarget* target, unsigned part, int message) override;

  private:
    void CreateNewMaster();
    void ReleaseRig(unsigned pages = 0);  // it is finished, or given up

    int Press(HWND window, ViewExp& view, IPoint2 mouse);
    void Drag(ViewExp& view, IPoint2 mouse);
    void Release(IPoint2 mouse);
    void GiveUp();

    void BuildInitialRig();
    void LoadFigure();
    void PlaceAt(ViewExp& view, IPoint2 mouse);
    void StandOnPlace();
    void ShowRig();

    INode* node_ = nullptr;  // reference 0, without undo
    Interface* host_ = nullptr;
    IPoint2 firstClick_;
    Point3 planePoint_;  // on the construction plane
    Point3 position_;    // in the world
    float height_ = 1;
    StructureParams formerParams_;  // at the press
    bool dragging_ = false;
    bool selecting_ = false;  // the manager itself changes the selection
};

KavMasterCreationManager& GetCreationManager();  // made on first use

// The command mode of the create panel.
class KavMasterCreateMode : public CommandMode {
  public:
    int Class() override { return CLASS_CREATE; }
    int ID() override { return 0x10001; }
    MouseCallBack* MouseProc(int* points) override;
    int ChangeFG(CommandMode* oldMode) override;
    void EnterMode() override {}
    void ExitMode() override {}
};

}  // namespace kavel
