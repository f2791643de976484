// The page of the motion panel for animation layers, retargeting and layer files.
#pragma once

#include "platform/windows/handles.h"

namespace kavel {

class KavMaster;

LRESULT LayersRolloutProc(HWND page, unsigned message, WPARAM wParam, LPARAM lParam);

// What commands show on the page while they run. Nothing happens while it is closed.
void ShowLimbRetargeted(int limb, bool on);
void ShowReferencePick(bool on);

// The bar goes on from where it is.
class RetargetProgress {
  public:
    explicit RetargetProgress(int steps);
    void Advance();

  private:
    HWND bar;
    int start = 0;
    int steps;
    int done = 0;
};

// Animation layers and their files.
bool IsLayerActionEnabled(KavMaster& rig, int action);
void LayersRolloutCommand(KavMaster& rig, int control);
void UpdateLayersRollout(KavMaster& rig);

}  // namespace kavel
