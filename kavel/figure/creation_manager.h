// Draws up new rigs with the mouse. The rig that it has just made can still be reshaped from the create
// panel.
#pragma once

namespace kavel {

class KavMaster;

class KavMasterCreationManager {
  public:
    KavMaster* master = nullptr;  // that the next click builds into, or that was just built
    int attached = 0;             // it has its nodes

    // The part's new links are part of the figure at once.
    void SetPartLinkCount(int part, int count);
};

KavMasterCreationManager& GetCreationManager();  // made on first use

}  // namespace kavel
