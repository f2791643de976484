// Which pages the motion panel has. The host says when it begins and ends to edit a node of a rig; modes,
// undo and new motion rebuild the pages in between.
#include <optional>
#include <utility>

#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/engine/structure/figure_pose.h"
#include "kavel/figure/display_options.h"
#include "kavel/figure/motion_pages.h"
#include "kavel/figure/panel_editing.h"
#include "kavel/figure/panel_refresh.h"
#include "kavel/figure/structure_pages.h"
#include "kavel/footsteps/footstep_activation.h"
#include "kavel/keytools/host_tool.h"
#include "kavel/keytools/key_tool_options.h"
#include "kavel/keytools/local_coordinates.h"
#include "kavel/keytools/selected_part.h"
#include "kavel/motionflow/moflow.h"
#include "kavel/plugin/controllers/part_controls.h"
#include "kavel/plugin/keying/multiple_keys_dialog.h"
#include "kavel/plugin/master/change_notification.h"
#include "kavel/plugin/master/master.h"
#include "kavel/plugin/master/master_references.h"
#include "kavel/plugin/master/rig_lookup.h"
#include "kavel/plugin/master/rig_selection.h"
#include "kavel/plugin/resource_texts.h"
#include "kavel/ui/editing_aids.h"
#include "kavel/ui/floaters.h"
#include "kavel/ui/mode_steps.h"
#include "kavel/ui/playback.h"
#include "platform/host/controllers/control.h"
#include "platform/windows/dialog.h"

namespace kavel {
namespace {

// Bit 1 has two meanings, so CREATE_PANEL is to be tested in BeginEditParams and REMOVE_PAGES in
// EndEditParams. OTHER_PANELS covers the bits 4 and 8.
enum EditFlags : unsigned {
    CREATE_PANEL = 1,  // at the beginning
    REMOVE_PAGES = 1,  // at the end
    MOTION_PANEL = 2,
    OTHER_PANELS = 12,
};

void DropKeyframingPages(PageUse use = PageUse::Remove) {
    DropPages({PageCOMTracks, PageEuler, PageTwistPoses, PageLinkModes, PageKeyInfo, PageKeyframingTools,
               PageCopyPaste, PageLayers, PageMotionCapture, PageDynamics},
              use);
}

// PageDynamics is in this list and in that of the keyframing pages, so dropping either group takes
// it away. It must be shown after the drops.
void DropFootstepPages(PageUse use = PageUse::Remove) {
    DropPages({PageFootstepCreation, PageFootstepOperations, PageDynamics}, use);
}

// Leaves the pages for centre-of-mass tracks, link modes and copy and paste alone, because figure
// mode shows them too.
void DropNonFigurePages() {
    DropPages({PageEuler, PageTwistPoses, PageKeyInfo, PageKeyframingTools, PageLayers, PageMotionCapture});
    DropFootstepPages();
    DropPages({PageMotionFlow, PageMixerMode});
}

// While a clip is edited, a rig in motion flow mode gets the keyframing pages instead of the
// motion flow page.
bool IsEditingClip(const KavMaster& master) {
    return master.modes.motionFlowMode && master.sources.moflow->editing;
}

void ShowFootstepPages(KavMaster& master) {
    for (MotionPage page : {PageFootstepCreation, PageFootstepOperations, PageDynamics})
        ShowPage(page, master);
}

// While the panel is shown the host's setting is off.
struct HostSetting {
    void SwitchOff(Interface* host) {
        // Just the first call stores the value. If the setting was 1, a second call would read the
        // 0 set here, and the 1 would be lost.
        if (!former) former = host->PanelSetting();
        host->SetPanelSetting(0);
    }
    void PutBack(Interface* host) {
        if (former) host->SetPanelSetting(*former);
        // Emptied so that the next SwitchOff reads the host's setting afresh; a second PutBack
        // then does nothing.
        former.reset();
    }

    std::optional<int> former;
};

HostSetting hostSetting;

// Pending changes are applied before the centre of mass is reported as changed and the view is
// redrawn, so that both see the new footsteps.
void FinishFootstepChanges(KavMaster& master) {
    if (!master.footsteps.footstepsChanged) return;
    ApplyPendingFootstepChanges(master);
    TellCentreOfMassChanged(master);
    RedrawNow();
}

void ReleaseFootsteps(KavMaster& master) {
    constexpr int UNREGISTER = 2;
    SetFootstepDeleteUser(master, UNREGISTER);
    master.modes.footstepMode = 0;
}

// Acts just when BeginEditParams found footsteps selected. The flag is cleared at the end, so a
// second call does nothing.
void LeaveFootstepEditing(KavMaster& master) {
    MotionPanel& panel = GetMotionPanel();
    if (!panel.footstepsSelected) return;
    GetCOREInterface()->SetLevel(0);
    ReleaseFootsteps(master);
    panel.footstepsSelected = 0;
}

// Two separate questions. The editor windows stay open just if the same rig goes on in motion flow
// mode; the page stays if the next rig is in that mode, whichever it is. From one rig in motion
// flow to another, the windows of the first close and the page remains for the second.
void LeaveFlowPage(KavMaster& master, Control* next, PageUse use) {
    const KavMaster* nextRig = GetControllerMaster(next);
    const bool goesOn = nextRig && nextRig->modes.motionFlowMode;
    if (master.modes.motionFlowMode && !(goesOn && nextRig == &master)) {
        master.sources.moflow->CloseEditorWindows(true);
        UpdateMoFlowDeleteUser(master);
    }
    if (!goesOn) DropPages({PageMotionFlow}, use);
}

// Playback and the Move All mode end just when the pages are removed, not when they are merely
// unbound. The motion flow page isn't in these lists because LeaveFlowPage decides about it.
void LeaveAllPages(KavMaster& master, PageUse use) {
    CloseMultipleKeysDialog();
    if (use == PageUse::Remove) StopRealTimePlayback();
    DropPages({PageMain, PageApplications}, use);
    DropKeyframingPages(use);
    DropFootstepPages(use);
    DropPages({PageMixerMode, PageFigureStructure}, use);
    if (use == PageUse::Remove) ExitMoveAllMode(master);
}

void EndCreatePanel(KavMaster& master, PageUse use) {
    DropPages({PageCreationStructure}, use);
    // Unbound pages will be used again, so the node references and the figure pose are settled
    // just when the page is really removed.
    if (use == PageUse::Unbind || !master.records.record) return;
    RebuildNodeRefs(master);
    StoreFigurePose(*master.records.record);
}

void ReportMissingResources() {
    MessageBox(GetCOREInterface()->MainWindow(), "Unable to load Kavel resources.", "Kavel",
               MB_ICONINFORMATION);
}

bool IsAnyPageShown() {
    for (const MotionPanel::Page& page : GetMotionPanel().pages)
        if (page.window) return true;
    return false;
}

// The page has to exist before its contents can be refreshed.
void BeginCreatePanel(KavMaster& master) {
    ShowPage(PageCreationStructure, master);
    RefreshStructureRollout(master);
    GetMotionPanel().panelMaster = &master;
}

// Figure mode gets three pages, ordinary motion and an edited clip get ten, and motion flow
// without an edited clip gets none.
void AddKeyframingRollouts(KavMaster& rig, IObjParam*) {
    if (!rig.records.record) return;
    if (rig.records.record->figureMode) {
        for (MotionPage page : {PageCOMTracks, PageLinkModes, PageCopyPaste}) ShowPage(page, rig);
    } else if (!rig.modes.motionFlowMode || IsEditingClip(rig)) {
        for (MotionPage page :
             {PageCOMTracks, PageEuler, PageTwistPoses, PageLinkModes, PageKeyInfo, PageKeyframingTools,
              PageCopyPaste, PageLayers, PageMotionCapture, PageDynamics})
            ShowPage(page, rig);
    }
}

}  // namespace

// Does nothing while the creation page is shown or without a record. Pages that don't suit the
// mode and selection are dropped first, then the suitable ones shown, then their contents
// refreshed. With rebind, the main and applications pages are shown again even if they are open,
// which is needed when they served another rig.
void AddMotionPanelRollouts(KavMaster& rig, IObjParam* ip, int selectionKind, bool rebind,
                            bool refreshKeyInfo) {
    if (IsPageShown(PageCreationStructure) || !rig.records.record) return;
    // The open states are read while the old pages still exist, so this comes before the drops.
    SaveRolloutOpenStates();
    const bool isFigure = rig.records.record->figureMode != 0;
    const bool isFlow = rig.modes.motionFlowMode && !IsEditingClip(rig);
    // In the mixer, or in motion flow without an edited clip, the keyframing pages are kept away
    // even if body nodes are selected.
    const bool hasOwnKeys = !rig.modes.mixerMode && !isFlow;
    if (isFigure) {
        DropNonFigurePages();
    } else {
        DropPages({PageFigureStructure});
        if (!rig.modes.motionFlowMode) DropPages({PageMotionFlow});
        if (!rig.modes.mixerMode) DropPages({PageMixerMode});
        if (selectionKind == FootstepNodes || !hasOwnKeys) DropKeyframingPages();
        if (selectionKind == BodyNodes) DropFootstepPages();
    }

    for (MotionPage page : {PageApplications, PageMain})
        if (rebind || !IsPageShown(page)) ShowPage(page, rig);
    if (isFigure) {
        AddKeyframingRollouts(rig, ip);
        ShowPage(PageFigureStructure, rig);
    } else {
        if (isFlow) ShowPage(PageMotionFlow, rig);
        if (rig.modes.mixerMode) ShowPage(PageMixerMode, rig);
        if (selectionKind == FootstepNodes)
            ShowFootstepPages(rig);
        else if (selectionKind == BodyNodes && hasOwnKeys)
            AddKeyframingRollouts(rig, ip);
    }
    RefreshRollouts(rig, rebind, refreshKeyInfo);
    // Taken from the page itself, not from the mode, so it also holds when the page stays away.
    rig.sources.moflow->uiShown = IsPageShown(PageMotionFlow);
}

// Without resources there is just a message. The creation panel takes a short way with one page;
// the motion panel looks at the selection, registers its callbacks and then builds pages to suit.
void KavMaster::BeginEditParams(IObjParam* ip, unsigned flags, Animatable* previous) {
    MotionPanel& panel = GetMotionPanel();
    if (!resourceLibrary) {
        ReportMissingResources();
        panel.panelInterface = ip;
        return;
    }
    // Flags of 1 or 2 go on; 0 returns, and so does a value with bit 4 or 8, such as 6.
    if (flags & OTHER_PANELS || !(flags & (CREATE_PANEL | MOTION_PANEL))) return;
    life.panelOpen = 1;
    panel.panelInterface = ip;
    if (flags & CREATE_PANEL) return BeginCreatePanel(*this);

    UpdateLocalCoordsFlagFromSelection(*this);
    ApplyLocalCoordsFlag();
    panel.beginKindOverride = -1;
    int comSelected = 0;
    const int kind = GetSelectionKind(&comSelected);
    UpdateSelectedPart(*this);
    // Sets the panel's flag and the rig's together. LeaveFootstepEditing later reads the panel's.
    panel.footstepsSelected = modes.footstepMode = kind == FootstepNodes;
    if (kind == NoRigNodes) {
        // Pages left from before are removed by way of EndEditParams. The interface was set above,
        // since EndEditParams returns early without one and the pages would stay.
        if (IsAnyPageShown()) EndEditParams(ip, REMOVE_PAGES, nullptr);
        life.panelOpen = 0;
        panel.panelInterface = nullptr;
        return;
    }

    panel.panelMaster = this;
    // These three are undone one by one in EndEditParams; a callback added here needs its
    // counterpart there.
    ip->RegisterTimeChangeCallback(this);
    ip->AddModeChangedCallback(this);
    ip->AddAxisChangeCallback(this);
    UpdateMoFlowDeleteUser(*this);
    // True when the previous controller didn't belong to this rig, so that open pages are bound
    // anew. Between two parts of the same rig it is false.
    const bool isOther = GetControllerMaster(dynamic_cast<Control*>(previous)) != this;
    SyncFloatersToSelection();
    AddMotionPanelRollouts(*this, ip, kind, isOther, false);
    hostSetting.SwitchOff(ip);
    if (modes.motionFlowMode) sources.moflow->ActivateTransitions();
}

// Where the selection goes next decides which pages survive. Footsteps keep the footstep pages, a
// body part keeps the keyframing pages, and anything else takes them all away.
void KavMaster::EndEditParams(IObjParam* ip, unsigned flags, Animatable* next) {
    MotionPanel& panel = GetMotionPanel();
    if (!resourceLibrary) {
        UpdateMoFlowDeleteUser(*this);
        panel.panelInterface = nullptr;
        return;
    }
    life.panelOpen = 0;
    // Another rig may have taken over the panel already; its entry must not be cleared.
    if (panel.panelMaster == this) panel.panelMaster = nullptr;
    const PageUse use = flags & REMOVE_PAGES ? PageUse::Remove : PageUse::Unbind;
    if (IsPageShown(PageCreationStructure)) {
        EndCreatePanel(*this, use);
        panel.panelInterface = nullptr;
        return;
    }
    ip->UnRegisterTimeChangeCallback(this);
    ip->RemoveModeChangedCallback(this);
    ip->RemoveAxisChangeCallback(this);
    // The interface is null if BeginEditParams found no rig nodes or if editing has ended before.
    // The callbacks above are removed even then, but the pages have been dealt with.
    if (!panel.panelInterface) return;

    hostSetting.PutBack(ip);
    auto* nextControl = dynamic_cast<Control*>(next);
    // What was announced may not have come: then the pages would outlive the rig.
    panel.endKindOverride = -1;
    const int nextKind = GetControllerKind(nextControl);
    if (nextKind != OtherController)
        UpdateLocalCoordsFlagFromSelection(*this);
    else
        keyToolOptions.localCoordinates = 0;
    ApplyLocalCoordsFlag();
    // Has to come before the pages below are dropped, as their open states can't be read
    // afterwards.
    SaveRolloutOpenStates();
    LeaveFlowPage(*this, nextControl, use);
    DropOwnCommandMode();
    if (nextKind == FootstepController) {
        const bool isFigure = records.record && records.record->figureMode;
        // In figure mode these pages stay, even when the selection moves to footsteps.
        if (!isFigure) DropKeyframingPages(use);
        // Going on to the footsteps of another rig ends footstep mode for this one; within the
        // same rig it lasts.
        if (GetControllerMaster(nextControl) != this) ReleaseFootsteps(*this);
    } else {
        LeaveFootstepEditing(*this);
        nextKind == BodyPartController ? DropFootstepPages(use) : LeaveAllPages(*this, use);
    }
    // A paste floats as long as the footsteps of its rig are edited.
    if (nextKind != FootstepController || GetControllerMaster(nextControl) != this)
        FinishFootstepChanges(*this);
    UpdateMoFlowDeleteUser(*this);
    SyncFloatersToSelection();
    panel.panelInterface = nullptr;
    sources.moflow->uiShown = IsPageShown(PageMotionFlow);
}

// For changes while the panel stays open; without an interface there is nothing to rebuild. Own
// command mode, playback and pending footsteps are finished before the pages change. The rig
// remains the same, so rebind is false.
void RebuildMotionPanel(KavMaster& rig) {
    MotionPanel& panel = GetMotionPanel();
    if (!panel.panelInterface) return;
    DropOwnCommandMode();
    StopRealTimePlayback();
    FinishFootstepChanges(rig);
    AddMotionPanelRollouts(rig, panel.panelInterface, panel.ShownKind(), false, false);
    // Motion flow without an edited clip has no key info page, so the dialogs that belong to it
    // are closed too.
    if (rig.modes.motionFlowMode && !IsEditingClip(rig)) CloseKeyInfoDialogs(rig);
    UpdateMoFlowDeleteUser(rig);
}

}  // namespace kavel
