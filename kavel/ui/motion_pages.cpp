/*
 * Adds the pages of the motion panel to the host's command panel and removes them, and carries
 * their open or closed state from one showing to the next. A page's window in the panel's state
 * tells whether it is shown: ShowPage fills it from the table of dialogs, and RemovePage empties
 * it. The open state is kept apart from the window and outlives it, but RemovePage doesn't record
 * it, so SaveRolloutOpenStates has to run while the pages still stand.
 */
#include "kavel/ui/motion_pages.h"

#include "kavel/copypaste/copy_page.h"
#include "kavel/copypaste/copy_pictures.h"
#include "kavel/copypaste/layers_page.h"
#include "kavel/copypaste/resources.h"
#include "kavel/figure/resources.h"
#include "kavel/figure/structure_pages.h"
#include "kavel/footsteps/footstep_pages.h"
#include "kavel/footsteps/resources.h"
#include "kavel/keytools/chain_twist.h"
#include "kavel/keytools/com_track_selection.h"
#include "kavel/keytools/followed_node_picks.h"
#include "kavel/keytools/pages/dynamics_page.h"
#include "kavel/keytools/pages/key_pages.h"
#include "kavel/keytools/resources.h"
#include "kavel/mixer/resources.h"
#include "kavel/mocap/capture_page.h"
#include "kavel/mocap/resources.h"
#include "kavel/motionflow/resources.h"
#include "kavel/motionflow/windows/script_page.h"
#include "kavel/plugin/resource_texts.h"
#include "kavel/plugin/resources.h"
#include "kavel/ui/euler_settings.h"
#include "kavel/ui/main_page.h"
#include "kavel/ui/panel_refresh.h"
#include "kavel/ui/resources.h"
#include "platform/host/base/cstr.h"
#include "platform/host/panels/command_panel.h"
#include "platform/windows/resources.h"
#include "platform/windows/window.h"

namespace kavel {
namespace {

struct PageKind {
    int dialog, title;
    DLGPROC procedure;
};

// Indexed by MotionPage, so the rows must keep the order of that enum. A page added to the enum
// without a row at the end would compile and get zeros: no dialog, no title and no procedure.
constexpr PageKind PAGES[MotionPageCount] = {
    {new_structure_page::Dialog, text::StructureOfNewRigs,
     CreateStructureRolloutProc},                                           // PageCreationStructure
    {structure_page::Dialog, text::Structure, FigureStructureRolloutProc},  // PageFigureStructure
    {windows_page::Dialog, text::Windows, ToolWindowsRolloutProc},          // PageApplications
    {main_page::Dialog, text::Title, MainRolloutProc},                      // PageMain
    {mixer_page::Dialog, text::MotionMixerTitle, MixerRolloutProc},         // PageMixerMode
    {motion_flow_page::Dialog, text::MotionFlow, MoFlowRolloutDlgProc},     // PageMotionFlow
    {tracks_page::Dialog, text::Tracks, COMTrackRolloutProc},               // PageCOMTracks
    {rotation_keys_page::Dialog, text::RotationKeys, EulerRolloutProc},     // PageEuler
    {twist_poses_page::Dialog, text::TwistPoses, TwistPoseRolloutProc},     // PageTwistPoses
    {chains_page::Dialog, text::Chains, ChainTwistRolloutProc},             // PageLinkModes
    {key_info_page::Dialog, text::KeyInfo, KeyInfoRolloutProc},             // PageKeyInfo
    {keyframing_tools_page::Dialog, text::KeyframingTools,
     KeyframingToolsRolloutProc},                                                   // PageKeyframingTools
    {copy_page::Dialog, text::CopyAndPaste, CopyPasteRolloutProc},                  // PageCopyPaste
    {layers_page::Dialog, text::Layers, LayersRolloutProc},                         // PageLayers
    {capture_page::Dialog, text::MotionCapture, MocapRolloutDlgProc},               // PageMotionCapture
    {dynamics_page::Dialog, text::DynamicsAndAdaptation, DynamicsRolloutDlgProc},   // PageDynamics
    {new_footsteps_page::Dialog, text::NewFootsteps, FootstepCreationRolloutProc},  // PageFootstepCreation
    {footsteps_page::Dialog, text::FootstepsPage, FootstepOperationsRolloutProc},   // PageFootstepOperations
};

// The shortcuts of the page on which footsteps are created.
HACCEL FootstepKeys() {
    // Loaded at the first call and kept from then on, even when loading fails; both callers
    // therefore test for null before they use the table.
    static const HACCEL keys = LoadAccelerators(resourceLibrary, footstep_actions::Keys);
    return keys;
}

bool IsOpen(HWND page) {
    RollupPages* pages = GetCOREInterface()->RollupWindow();
    return pages->IsRollupPanelOpen(pages->PageIndex(page));
}

}  // namespace

bool IsPageShown(MotionPage page) {
    return GetMotionPanel().pages[page].window != nullptr;
}

// Showing a page twice is harmless, as the second call returns at once. If the host can't create
// the page, the window stays null and a later call tries again.
void ShowPage(MotionPage page) {
    MotionPanel::Page& shown = GetMotionPanel().pages[page];
    if (shown.window) return;
    const PageKind& kind = PAGES[page];
    // The page for the structure of new rigs opens unfolded whatever was saved; the others follow
    // their saved state, so open = 0 gives a closed page.
    const bool isClosed = page != PageCreationStructure && !shown.open;
    Interface* host = GetCOREInterface();
    shown.window = host->AddPage(resourceLibrary, kind.dialog, kind.procedure,
                                 LoadResourceCStr(kind.title).Data(), 0, isClosed);
    if (!shown.window) return;
    host->AddDialogWindow(shown.window);
    if (page == PageFootstepCreation && FootstepKeys()) host->AddKeyTable(shown.window, FootstepKeys());
    if (page == PageMain) SetMainRolloutExpanded(shown.window);
    if (page == PageCopyPaste) ApplyThumbnailLayout(shown.window);
}

// Undoes ShowPage: the shortcuts and the dialog registration need the window's handle, so they go
// before the page itself.
void RemovePage(MotionPage page) {
    // A reference into the panel's state, not a copy. Destroying the page can already clear it
    // through GetMasterForMessage, so nothing after the host's RemovePage may rely on the handle.
    HWND& window = GetMotionPanel().pages[page].window;
    if (!window) return;
    EndNodePick();
    Interface* host = GetCOREInterface();
    if (page == PageFootstepCreation && FootstepKeys()) host->RemoveKeyTable(window, FootstepKeys());
    host->RemoveDialogWindow(window);
    host->RemovePage(window);
    window = nullptr;
    AskPanelRefresh();  // key dialogs may wait for one that this page was to answer
}

// Pages that aren't shown keep the state saved earlier. Without a panel nothing is read, and all
// saved states stay.
void SaveRolloutOpenStates() {
    if (!GetMotionPanel().panelInterface) return;
    for (MotionPanel::Page& page : GetMotionPanel().pages)
        if (page.window) page.open = IsOpen(page.window);
}

void ApplyRolloutOpenStates() {
    RollupPages* pages = GetCOREInterface()->RollupWindow();
    // Touches just the shown pages whose state differs from the saved one. The index is looked up
    // from the window each time, since a page's place in the rollup depends on which others are
    // there. Unlike ShowPage, this makes no exception for the page of new rigs.
    for (const MotionPanel::Page& page : GetMotionPanel().pages)
        if (page.window && IsOpen(page.window) != (page.open != 0))
            pages->SetPanelOpen(pages->PageIndex(page.window), page.open != 0);
}

}  // namespace kavel
