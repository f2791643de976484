// Which rig the motion panel shows, and with which pages. The host says when it begins and ends to edit a
// node of a rig.
#include <algorithm>
#include <optional>
#include <vector>

#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/engine/structure/figure_pose.h"
#include "kavel/figure/structure_pages.h"
#include "kavel/footsteps/creation_settings.h"
#include "kavel/footsteps/footstep_activation.h"
#include "kavel/keytools/host_tool.h"
#include "kavel/keytools/pages/key_info_dialog.h"
#include "kavel/keytools/pages/multiple_keys_dialog.h"
#include "kavel/keytools/selected_part.h"
#include "kavel/motionflow/moflow.h"
#include "kavel/plugin/keying/key_tool_options.h"
#include "kavel/plugin/master/change_notification.h"
#include "kavel/plugin/master/master.h"
#include "kavel/plugin/master/master_references.h"
#include "kavel/plugin/master/rig_lookup.h"
#include "kavel/plugin/master/rig_selection.h"
#include "kavel/plugin/modes/editing_aids.h"
#include "kavel/plugin/modes/mode_steps.h"
#include "kavel/plugin/resource_texts.h"
#include "kavel/ui/floaters.h"
#include "kavel/ui/motion_pages.h"
#include "kavel/ui/panel_editing.h"
#include "kavel/ui/panel_refresh.h"
#include "kavel/ui/playback.h"
#include "platform/host/controllers/control.h"
#include "platform/windows/dialog.h"

namespace kavel {
namespace {

// The value 1 has two meanings, one for BeginEditParams and one for EndEditParams. OTHER_PANELS
// covers the bits 4 and 8.
enum EditFlags : unsigned {
    CREATE_PANEL = 1,  // at the beginning
    REMOVE_PAGES = 1,  // at the end
    MOTION_PANEL = 2,
    OTHER_PANELS = 12,
};

// In the order in which they are added.
std::vector<MotionPage> PagesOf(const KavMaster& rig) {
    const bool isFigure = rig.records.record->figureMode, isFlow = rig.modes.motionFlowMode;
    // Comes from panel.footstepsSelected, which BeginEditParams must have set before the pages are
    // chosen.
    const bool editsFootsteps = GetMotionPanel().ShownKind() == FootstepNodes;
    std::vector<MotionPage> pages = {PageApplications, PageMain};
    const auto add = [&pages](std::initializer_list<MotionPage> more) {
        for (const MotionPage page : more) pages.push_back(page);
    };
    if (isFigure) {
        add({PageCOMTracks, PageLinkModes, PageCopyPaste, PageFigureStructure});
        return pages;
    }
    // Where it is, it stays while a clip is edited in place.
    if (isFlow && (IsDrivenByMotionFlow(rig) || IsPageShown(PageMotionFlow))) add({PageMotionFlow});
    if (rig.modes.mixerMode) add({PageMixerMode});
    // Footsteps take precedence over the modes: their pages are added in mixer mode and motion
    // flow too, while the body's pages need both to be out of the way. PageDynamics is last in
    // both sets.
    if (editsFootsteps)
        add({PageFootstepCreation, PageFootstepOperations, PageDynamics});
    else if (!rig.modes.mixerMode && !IsDrivenByMotionFlow(rig))
        add({PageCOMTracks, PageEuler, PageTwistPoses, PageLinkModes, PageKeyInfo, PageKeyframingTools,
             PageCopyPaste, PageLayers, PageMotionCapture, PageDynamics});
    return pages;
}

// While the panel is shown the host's setting is off.
struct HostSetting {
    void SwitchOff(Interface* host) {
        // Only the first call stores the setting. A second begin without an end would otherwise
        // store the 0 written below, and PutBack would leave the host switched off.
        if (!former) former = host->PanelSetting();
        host->SetPanelSetting(0);
    }
    void PutBack(Interface* host) {
        if (former) host->SetPanelSetting(*former);
        former.reset();
    }

    std::optional<int> former;
};

HostSetting hostSetting;

void FinishFootstepChanges(KavMaster& master) {
    if (!master.footsteps.footstepsChanged) return;
    ApplyPendingFootstepChanges(master);
    TellCentreOfMassChanged(master);
    RedrawNow();
}

void ReleaseFootsteps(KavMaster& master) {
    constexpr int UNREGISTER = 2;
    SetFootstepDeleteUser(master, UNREGISTER);
    SetFootstepMode(master, false);
}

void LeaveFootstepEditing(KavMaster& master) {
    MotionPanel& panel = GetMotionPanel();
    if (!panel.footstepsSelected) return;
    GetCOREInterface()->SetLevel(0);
    ReleaseFootsteps(master);
    panel.footstepsSelected = 0;
}

void LeaveFlow(KavMaster& master, Control* next) {
    const KavMaster* nextRig = GetControllerMaster(next);
    // A next node of the same rig keeps the flow's editor windows open.
    if (!master.modes.motionFlowMode || nextRig == &master) return;
    master.sources.moflow->CloseEditorWindows(true);
    UpdateMoFlowDeleteUser(master);
}

void RemoveAllPages(KavMaster& master) {
    StopRealTimePlayback();
    for (int page = 0; page < MotionPageCount; ++page) RemovePage(MotionPage(page));
    ExitMoveAllMode(master);
}

void EndCreatePanel(KavMaster& master) {
    RemovePage(PageCreationStructure);
    // Without a skeleton there are no nodes to refer to and no pose to store.
    if (!master.records.record) return;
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

void BeginCreatePanel(KavMaster& master) {
    GetMotionPanel().panelMaster = &master;
    ShowPage(PageCreationStructure);
    RefreshStructureRollout(master);
}

// A display that changes may need another picture than the last one.
class RedrawListener : public RedrawViewsCallback {
  public:
    void proc(Interface*) override { AskPanelRefresh(); }
};

// One lasting object, because the host keeps the pointer and removal has to name the same one.
RedrawListener redrawListener;

// The pages are the rig's to the last: one that goes away gives up a drag that nobody saw the end of.
struct LeavingPanel {
    explicit LeavingPanel(KavMaster& rig) : rig(rig) {}
    // Runs at each return of EndEditParams, after any removal of pages, so they still find their
    // rig through panelMaster while they close. Another rig that has become panelMaster meanwhile
    // is left in place.
    ~LeavingPanel() {
        MotionPanel& panel = GetMotionPanel();
        Interface* host = GetCOREInterface();
        host->UnRegisterTimeChangeCallback(&rig);
        host->RemoveModeChangedCallback(&rig);
        host->RemoveAxisChangeCallback(&rig);
        host->RemoveRedrawCallback(&redrawListener);
        panel.panelInterface = nullptr;
        if (panel.panelMaster == &rig) panel.panelMaster = nullptr;
    }
    LeavingPanel(const LeavingPanel&) = delete;
    LeavingPanel& operator=(const LeavingPanel&) = delete;

    KavMaster& rig;
};

}  // namespace

void AddMotionPanelRollouts(KavMaster& rig) {
    if (!IsInPanel(rig) || IsPageShown(PageCreationStructure) || !rig.records.record) return;
    // Has to come before the first RemovePage, since a removed page has no window left to read its
    // state from.
    SaveRolloutOpenStates();
    const std::vector<MotionPage> pages = PagesOf(rig);
    // The page of both sets comes after the others of the one that is added.
    const auto common = std::ranges::find(pages, PageDynamics);
    // Going from body to footsteps, PageFootstepOperations stands before PageDynamics in the list
    // and isn't shown yet, so PageDynamics is removed and added again behind it. common[-1] is
    // valid because PagesOf begins with two other pages.
    if (common != pages.end() && !IsPageShown(common[-1])) RemovePage(PageDynamics);
    for (int page = 0; page < MotionPageCount; ++page)
        if (std::ranges::find(pages, MotionPage(page)) == pages.end()) RemovePage(MotionPage(page));
    // Pages already there are left alone by ShowPage, so only the difference between the sets is
    // made anew.
    for (MotionPage page : pages) ShowPage(page);
    rig.sources.moflow->uiShown = IsPageShown(PageMotionFlow);
}

void KavMaster::BeginEditParams(IObjParam* ip, unsigned flags, Animatable* previous) {
    MotionPanel& panel = GetMotionPanel();
    if (!resourceLibrary) {
        ReportMissingResources();
        panel.panelInterface = ip;
        return;
    }
    // Flags 2 go on to the motion panel and 1 to the create panel; 6 is turned away for its bit 4,
    // and 0 for having neither.
    if (flags & OTHER_PANELS || !(flags & (CREATE_PANEL | MOTION_PANEL))) return;
    panel.panelInterface = ip;
    if (flags & CREATE_PANEL) return BeginCreatePanel(*this);

    UpdateLocalCoordinates(*this);
    panel.beginKindOverride = -1;
    int comSelected = 0;
    const int kind = GetSelectionKind(&comSelected);
    UpdateSelectedPart(*this);
    panel.footstepsSelected = kind == FootstepNodes;
    // Must be asked before SetFootstepMode: it applies on entering footstep editing, not when the
    // mode was already on.
    if (panel.footstepsSelected && !modes.footstepMode) ContinueWithOtherFoot(records.record->footsteps);
    SetFootstepMode(*this, panel.footstepsSelected);
    if (kind == NoRigNodes) {
        // EndEditParams returns early without a panelInterface, so the assignment above is needed
        // for the pages to go. The line after this one covers the case where no page was shown.
        if (IsAnyPageShown()) EndEditParams(ip, REMOVE_PAGES, nullptr);
        panel.panelInterface = nullptr;
        return;
    }

    // Set before RefreshPanel, because AddMotionPanelRollouts does nothing for a rig that isn't in
    // the panel.
    panel.panelMaster = this;
    // The four registrations from here on are undone by LeavingPanel; a callback added here needs
    // its removal there.
    ip->RegisterTimeChangeCallback(this);
    ip->AddModeChangedCallback(this);
    ip->AddAxisChangeCallback(this);
    ip->AddRedrawCallback(&redrawListener);
    UpdateMoFlowDeleteUser(*this);
    SyncFloatersToSelection();
    TakeOverMultipleKeysDialog(*this);
    RefreshPanel();
    hostSetting.SwitchOff(ip);
    if (modes.motionFlowMode) sources.moflow->MarkActiveTransitions(0);
}

void KavMaster::EndEditParams(IObjParam* ip, unsigned flags, Animatable* next) {
    MotionPanel& panel = GetMotionPanel();
    // Declared this early so that its destructor cleans up on the early returns too.
    const LeavingPanel leaving(*this);
    if (!resourceLibrary) return UpdateMoFlowDeleteUser(*this);
    // Else they ignore their user until the next rig takes them over.
    const bool removesPages = flags & REMOVE_PAGES;
    if (IsPageShown(PageCreationStructure)) {
        if (removesPages) EndCreatePanel(*this);
        return;
    }
    // A second end finds the interface already cleared by LeavingPanel and stops here.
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
    SaveRolloutOpenStates();
    LeaveFlow(*this, nextControl);
    DropOwnCommandMode();
    if (nextKind == FootstepController) {
        // If footsteps of the same rig follow, its footstep mode stays on; those of another rig
        // make this one let go.
        if (GetControllerMaster(nextControl) != this) ReleaseFootsteps(*this);
    } else {
        LeaveFootstepEditing(*this);
        if (nextKind != BodyPartController) CloseMultipleKeysDialog();
        // Pages go only when the host asks for it and neither footsteps nor a body part follow.
        // Otherwise they stay for the next begin, where AddMotionPanelRollouts changes just what
        // differs.
        if (nextKind != BodyPartController && removesPages) RemoveAllPages(*this);
    }
    // A paste floats as long as the footsteps of its rig are edited.
    if (nextKind != FootstepController || GetControllerMaster(nextControl) != this)
        FinishFootstepChanges(*this);
    UpdateMoFlowDeleteUser(*this);
    SyncFloatersToSelection();
    sources.moflow->uiShown = IsPageShown(PageMotionFlow);
}

void EndPanelOf(KavMaster* rig, IObjParam* ip, unsigned flags, Animatable* next) {
    // A null rig stands for the one in the panel; with no such rig either, nothing happens.
    if (!rig) rig = static_cast<KavMaster*>(GetMotionPanel().panelMaster);
    if (rig) rig->EndEditParams(ip, flags, next);
}

void KavMaster::TimeChanged(int t) {
    if (!records.record) return;
    if (IsDrivenByMotionFlow(*this)) sources.moflow->UpdateGhosts(t);
    AskPanelRefresh();
}

static void RebuildMotionPanel(KavMaster& rig) {
    DropOwnCommandMode();
    StopRealTimePlayback();
    FinishFootstepChanges(rig);
    if (IsDrivenByMotionFlow(rig)) CloseKeyInfoDialogs(rig);
    UpdateMoFlowDeleteUser(rig);
}

// With hasOtherPages set, command mode, playback and pending footstep changes are finished first,
// so that the refresh asked for at the end shows the settled rig.
void ShowRestoredRig(KavMaster& rig, bool hasOtherPages) {
    if (!IsInPanel(rig)) return;
    if (hasOtherPages) RebuildMotionPanel(rig);
    RefreshStructureRollout(rig);
    UpdateLocalCoordinates(rig);
    AskPanelRefresh();
}

}  // namespace kavel
