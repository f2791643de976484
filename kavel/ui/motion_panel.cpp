/*
 * Holds the one MotionPanel that the pages share and sets which of them start open. GetMotionPanel
 * makes it on first use and hands out the same object afterwards, so a change made through it is
 * seen by everybody. IsInPanel compares addresses with panelMaster.
 */
#include "kavel/ui/motion_panel.h"

#include "kavel/plugin/master/master.h"
#include "kavel/plugin/master/rig_selection.h"

namespace kavel {

MotionPanel::MotionPanel() {
    for (MotionPage page : {PageCreationStructure, PageApplications, PageMain, PageMixerMode, PageMotionFlow,
                            PageCOMTracks, PageFootstepCreation, PageFootstepOperations}) {
        pages[page].open = 1;
    }
}

void MotionPanel::ResetOpenPages() {
    for (MotionPage page : {PageMain, PageMotionFlow, PageCOMTracks, PageLinkModes, PageFootstepCreation,
                            PageFootstepOperations}) {
        pages[page].open = 1;
    }
    for (MotionPage page : {PageFigureStructure, PageKeyInfo, PageKeyframingTools, PageCopyPaste, PageLayers,
                            PageMotionCapture, PageDynamics}) {
        pages[page].open = 0;
    }
}

void MotionPanel::AnnounceSelection(int kind) {
    if (!panelInterface) return;
    int comSelected = 0;
    // Asked while the old selection still stands: AnnounceSelection has to run before the
    // selection changes, or both kinds would describe the new one.
    beginKindOverride = GetSelectionKind(&comSelected);
    endKindOverride = kind;
}

int MotionPanel::ShownKind() const {
    return footstepsSelected ? FootstepNodes : BodyNodes;
}

MotionPanel& GetMotionPanel() {
    static MotionPanel panel;
    return panel;
}

bool IsInPanel(const KavMaster& rig) {
    return GetMotionPanel().panelMaster == &rig;
}

}  // namespace kavel
