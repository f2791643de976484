// The motion panel's pages. One set exists at a time. It shows and edits the rig that the host has its user
// edit, and no other: who that is, is said here alone.
#pragma once

#include "platform/host/core/core_interface.h"

namespace kavel {

class KavMaster;

enum MotionPage : int {
    PageCreationStructure,
    PageFigureStructure,
    PageApplications,
    PageMain,
    PageMixerMode,
    PageMotionFlow,
    PageCOMTracks,
    PageEuler,
    PageTwistPoses,
    PageLinkModes,
    PageKeyInfo,
    PageKeyframingTools,
    PageCopyPaste,
    PageLayers,
    PageMotionCapture,
    PageDynamics,
    PageFootstepCreation,
    PageFootstepOperations,
    MotionPageCount
};

struct MotionPanel {
    MotionPanel();
    void ResetOpenPages();  // at a scene reset
    // Whoever changes the selection himself says before what will be selected: a kind of rig_selection.h.
    void AnnounceSelection(int kind);
    int ShownKind() const;  // the kind whose pages belong to the selection

    struct Page {
        HWND window = nullptr;  // null while the page is absent
        int open = 0;           // whether it is added open
    };

    IObjParam* panelInterface = nullptr;  // null when no panel is shown
    KavMaster* panelMaster = nullptr;  // the rig of all pages, from its BeginEditParams to its EndEditParams
    Page pages[MotionPageCount];
    int footstepsSelected = 0;   // the footsteps node is the selection
    int beginKindOverride = -1;  // kinds set by who changes the selection himself, for one use
    int endKindOverride = -1;
};

MotionPanel& GetMotionPanel();  // made on first use
bool IsInPanel(const KavMaster& rig);

// Whether each page is open, so that pages that are made anew come back as they were.
void SaveRolloutOpenStates();
void ApplyRolloutOpenStates();

}  // namespace kavel
