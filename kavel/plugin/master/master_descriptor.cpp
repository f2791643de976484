/*
 * Serves the host's questions about the master's class and puts the settings shared by all rigs
 * back to their defaults. The host asks for a new master, for the category text and for the two
 * action tables through the descriptor. A reset writes straight into the global records of many
 * subjects, such as modes, key selection, twist poses, footsteps and the mixer, and touches no
 * single rig. A new shared setting therefore needs its line in the reset, or its value survives
 * from one scene to the next.
 */
#include "kavel/plugin/master/master_descriptor.h"

#include <algorithm>
#include <string>

#include "kavel/copypaste/copy_paste_options.h"
#include "kavel/copypaste/layer_display.h"
#include "kavel/engine/rig/adapt_locks.h"
#include "kavel/engine/rig/structure_params.h"
#include "kavel/figure/display_options.h"
#include "kavel/figure/xtra_list.h"
#include "kavel/files/dialogs/file_dialogs.h"
#include "kavel/files/motions/motion_save_options.h"
#include "kavel/footsteps/creation_settings.h"
#include "kavel/keytools/pages/key_info_selection.h"
#include "kavel/keytools/twist_pose_defaults.h"
#include "kavel/mixer/window/mixer_main.h"
#include "kavel/mocap/mocap_import.h"
#include "kavel/motionflow/windows/graph_settings.h"
#include "kavel/plugin/extra_tracks/sub_anim_options.h"
#include "kavel/plugin/keying/key_tool_options.h"
#include "kavel/plugin/master/master.h"
#include "kavel/plugin/master/notification_state.h"
#include "kavel/plugin/modes/mode_switches.h"
#include "kavel/plugin/resource_texts.h"
#include "kavel/plugin/resources.h"
#include "kavel/ui/general_actions.h"
#include "kavel/ui/motion_panel.h"
#include "kavel/ui/pivot_floater.h"
#include "kavel/workbench/curve_actions.h"

namespace kavel {

// Also for loaded rigs: they need the same notifications.
ReferenceTarget* KavMasterClassDesc::Create(int) {
    // The argument of the host is left aside, because a 1 handed on would make a work area instead
    // of a rig for the scene.
    return new KavMaster(0);
}

// The host gets a plain pointer, so the text has to outlive the call and is kept in a static
// string. It is loaded at the first call and again later as long as it is empty.
const char* KavMasterClassDesc::Category() {
    static std::string text;
    if (text.empty()) text = LoadResourceCStr(text::Category).Data();
    return text.c_str();
}

HMODULE KavMasterClassDesc::HInstance() {
    return resourceLibrary;
}

// Any index but 0 gives the curve table. The descriptor reports two tables, so a third needs a new
// case here as well as a higher count.
ActionTable* KavMasterClassDesc::ActionTableAt(int i) {
    return i == 0 ? GeneralActionTable() : CurveActionTable();
}

void KavMasterClassDesc::ResetClassParams(int) {
    structureParams = StructureParams();
    XtraList& xtras = GetXtraList();
    xtras.xtras.clear();
    xtras.current = -1;

    modeSwitches.rubberBandMode = 0;
    modeSwitches.bufferMode = 0;
    modeSwitches.chainLinkMode = 0;
    modeSwitches.moveAllMode = 0;
    modeSwitches.ScaleStrideMode = 1;
    modeSwitches.resumeSubAnims = modeSwitches.resumeManipulation = 0;
    GetMotionPanel().footstepsSelected = 0;
    keyToolOptions.keyParentLinks = 0;
    // OnSceneClosing sets this to 1 and OnSceneReady back to 0; the reset clears it without
    // waiting for either.
    notificationState.notifying = 0;

    subAnimOptions.enableSubAnims = 1;
    subAnimOptions.manipSubAnims = 0;

    // -1 stands for no selection, since 0 is itself a valid index.
    keyInfoSelection.selectedPart = -1;
    keyInfoSelection.selectedLink = -1;
    keyInfoSelection.selectedLinkTrack = -1;
    keyInfoSelection.selectedGroupPart = -1;

    std::fill(std::begin(adaptLocks), std::end(adaptLocks), 0);

    // The built-in poses are copied, so later changes to lastUsed leave them intact for the next
    // reset. std::copy does not check the room at the target: lastUsed and biases must be at least
    // as long as their sources.
    TwistPoseDefaults& poses = GetTwistPoseDefaults();
    std::copy(std::begin(poses.builtIn), std::end(poses.builtIn), std::begin(poses.lastUsed));
    std::copy(std::begin(kTwistBiases), std::end(kTwistBiases), std::begin(poses.biases));

    ResetFootstepTimings();
    GetFootstepCreationSettings().Reset();

    displayOptions.trajectoriesShown = 0;
    GetMotionPanel().ResetOpenPages();
    layerDisplay = LayerDisplay();
    motionSaveOptions.SegmentStart = motionSaveOptions.SegmentEnd = 0;
    motionSaveOptions.SegmentOption = motionSaveOptions.RangeFromAnimationOnce = 1;
    copyPasteOptions.Reset();
    PivotFloater::ForgetPlace();

    ResetCurrentFileName();
    GetMocapImport().SetDefaults();
    moflowGraphSettings.editingMode = 2;
    ResetOptions(GetMixerMain());
}

}  // namespace kavel
