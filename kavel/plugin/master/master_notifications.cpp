/*
 * Ties each master to the host's notifications and keeps rigs and shared state in step with the
 * scene. One table pairs codes with handlers; registering walks it with the master's address,
 * which comes back to the handlers as their parameter. Handlers run once for each registered
 * master, so those that work on shared state have to bear repetition. Closing a scene and its
 * being ready form one pair, the start and end of opening or merging another, and each pair sets
 * flags that its second half clears. A change of ticks per frame refits the base layer.
 */
#include "kavel/plugin/master/master_notifications.h"

#include <memory>
#include <string>

#include "kavel/copypaste/copy_collection.h"
#include "kavel/copypaste/copy_collections.h"
#include "kavel/copypaste/copy_page.h"
#include "kavel/copypaste/copy_paste_options.h"
#include "kavel/copypaste/copy_pictures.h"
#include "kavel/curves/curve_action_callback.h"
#include "kavel/engine/editing/placed_motion.h"
#include "kavel/engine/keys/file_reading.h"
#include "kavel/engine/rig/rig_layers.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/figure/xtra_list.h"
#include "kavel/figure/xtras_panel.h"
#include "kavel/files/dialogs/file_dialogs.h"
#include "kavel/keytools/pages/multiple_keys_dialog.h"
#include "kavel/motionflow/moflow.h"
#include "kavel/motionflow/shared_flows.h"
#include "kavel/plugin/global_holders.h"
#include "kavel/plugin/master/master.h"
#include "kavel/plugin/master/master_references.h"
#include "kavel/plugin/master/motion_range.h"
#include "kavel/plugin/master/node_tables.h"
#include "kavel/plugin/master/notification_state.h"
#include "kavel/plugin/master/rig_lookup.h"
#include "kavel/plugin/master/rig_selection.h"
#include "kavel/plugin/modes/mode_switches.h"
#include "kavel/plugin/resource_texts.h"
#include "kavel/plugin/resources.h"
#include "kavel/plugin/storage/scene_storage.h"
#include "kavel/ui/general_actions.h"
#include "kavel/ui/motion_panel.h"
#include "kavel/ui/move_all_dialog.h"
#include "kavel/ui/panel_refresh.h"
#include "kavel/ui/pivot_floater.h"
#include "kavel/ui/playback.h"
#include "kavel/ui/toolbar_icons.h"
#include "platform/host/core/actions.h"
#include "platform/host/core/notify.h"
#include "platform/host/panels/host_dialogs.h"
#include "platform/host/scene/node.h"
#include "platform/windows/dialog.h"

namespace kavel {
namespace {

// An entry is for rigs of the scene unless scratchToo is set, so a new entry that leaves it out
// does not reach the work areas.
struct Registration {
    int code;
    NotifyHandler handler;
    bool scratchToo = false;
};

// A code may stand here more than once: NOTIFY_BEFORE_OPEN leads to OnSceneClosing for rigs of the
// scene and to OnFileOpenOrMergeStart for scratch masters too. Merging is missing from the closing
// entries because the present scene stays.
constexpr Registration REGISTRATIONS[] = {
    {NOTIFY_HOST_CLOSING, OnReleaseToolObjects, true},
    {NOTIFY_HOST_READY, OnCreateToolObjects, true},
    {NOTIFY_SELECTION, OnFigureRefresh, true},
    {NOTIFY_ICONS, ReloadToolbarIcons, true},
    {NOTIFY_TICKS_PER_FRAME, OnTimeUnitsChanged},
    {NOTIFY_BEFORE_OPEN, OnSceneClosing},
    {NOTIFY_BEFORE_RESET, OnSceneClosing},
    {NOTIFY_BEFORE_NEW, OnSceneClosing},
    {NOTIFY_AFTER_OPEN, OnSceneReady},
    {NOTIFY_AFTER_RESET, OnSceneReady},
    {NOTIFY_AFTER_NEW, OnSceneReady},
    {NOTIFY_BEFORE_SAVE, OnBeforeSave},
    {NOTIFY_BEFORE_OPEN, OnFileOpenOrMergeStart, true},
    {NOTIFY_BEFORE_MERGE, OnFileOpenOrMergeStart, true},
    {NOTIFY_BEFORE_NEW, OnFileOpenOrMergeStart, true},
    {NOTIFY_AFTER_OPEN, OnFileOpenOrMergeEnd, true},
    {NOTIFY_AFTER_MERGE, OnFileOpenOrMergeEnd, true},
    {NOTIFY_PANEL_SELECTION, OnSelectionNotification},
    {NOTIFY_PANEL_TASK, OnSelectionNotification},
    {NOTIFY_ANIMATE, OnAnimateSwitched},
};

// Opening tells whether it is a scene.
bool ConcernsAnotherFile(const NotifyRecord& record) {
    // The parameter is read as an int just for the two opening codes, since other codes may carry
    // something else there. A null parameter counts as a scene.
    if (record.code != NOTIFY_BEFORE_OPEN && record.code != NOTIFY_AFTER_OPEN) return false;
    const int* type = static_cast<int*>(record.callParameter);
    return type && *type != 0;
}

std::unique_ptr<KavActionCB>& GeneralCallback() {
    static std::unique_ptr<KavActionCB> callback;
    return callback;
}

// Fits the base layer to a new frame length. With 160 saved and 200 reported by the host, a rig
// without footsteps gets a time base of 200, one with footsteps has its body places noted anew,
// and 200 is saved. While a file is being read nothing happens. The caller has to make sure that
// the record is not null.
void CheckTicksPerFrame(KavMaster& rig) {
    if (rig.evaluation.ticksCheckOff || fileReading.readingFile) return;
    const int ticks = GetTicksPerFrame();
    if (ticks == rig.evaluation.savedTicksPerFrame) return;

    if (rig.modes.motionFlowMode) {  // the flow's clips keep their times
        // The state is static and so shared by all rigs: once the user ticks the box, no rig shows
        // the message again in this session. Both returns leave savedTicksPerFrame as it was, so a
        // check after motion-flow mode has ended still finds the difference and fits the layer.
        static unsigned state = BOX_STATE_SHOW_AGAIN;
        if (!(state & BOX_STATE_SHOW_AGAIN)) return;
        const char* name = rig.GetRootName();
        const std::string text =
            std::string(name ? name : "") + ": " + LoadResourceCStr(text::ClipsKeepTimes).Data();
        TavoMsgBox(GetCOREInterface()->MainWindow(), text.c_str(), LoadResourceCStr(text::Title).Data(),
                   MB_ICONEXCLAMATION, BOX_DO_NOT_SHOW_AGAIN, &state);
        return;
    }
    SkeletonRecord& base = GetBaseLayer(*rig.records.record);
    if (HasNoFootsteps(rig))
        base.footsteps.timeBase = ticks;
    else
        NoteBodyPlaces(base);  // whose way leads from frame to frame
    rig.evaluation.savedTicksPerFrame = ticks;
}

}  // namespace

void RegisterMasterNotifications(KavMaster& master) {
    for (const Registration& entry : REGISTRATIONS) {
        if (entry.scratchToo || !IsScratchMaster(master))
            RegisterNotification(entry.handler, &master, entry.code);
    }
}

void UnregisterMasterNotifications(KavMaster& master) {
    // Goes through all entries without asking for scratchToo, and the call names no code. Handler
    // and address together mark what is removed, so the address must be the one used for
    // registering.
    for (const Registration& entry : REGISTRATIONS) UnRegisterNotification(entry.handler, &master);
}

void OnSceneClosing(void* parameter, NotifyRecord* record) {
    if (ConcernsAnotherFile(*record)) return;
    auto& master = *static_cast<KavMaster*>(parameter);
    const bool isOpen = record->code == NOTIFY_BEFORE_OPEN;

    StopRealTimePlayback();
    if (master.footsteps.footstepDeleteUser) SetFootstepDeleteUser(master, 2);
    if (record->code != NOTIFY_BEFORE_NEW) RemoveAllSharedMoFlows();
    // A reset or a new scene clears the collections in any case; the option counts for opening
    // alone.
    if (!isOpen || !copyPasteOptions.keepCollectionsOnOpen) ClearCopyCollections();
    CloseMoveAllDialog(true);
    modeSwitches.moveAllMode = 0;
    CloseMultipleKeysDialog();
    PivotFloater::Close(true);
    master.evaluation.extraTrackEnable = 0;
    if (!isOpen && master.life.actionCallback)
        GetCOREInterface()->Actions()->Deactivate(master.life.actionCallback.get(), CURVE_ACTION_TABLE);
    ClearNodeTables(master);
    // Stays 1 until OnSceneReady clears it. Both handlers pass over files that are not scenes by
    // the same test, so that the flag is not set for one and left standing.
    notificationState.notifying = 1;
}

void OnSceneReady(void*, NotifyRecord* record) {
    if (ConcernsAnotherFile(*record)) return;
    notificationState.notifying = 0;
    EnsureTrackViewGlobalNodes();
}

void OnBeforeSave(void*, NotifyRecord*) {
    // Cleared before each save, so that a mark left by the last save does not count for the next.
    sceneStorage.copyCollectionsSaved = false;
}

void OnAnimateSwitched(void*, NotifyRecord*) {
    AskPanelRefresh();  // pages offer other choices when edits set keys
}

void OnFigureRefresh(void* parameter, NotifyRecord*) {
    auto& master = *static_cast<KavMaster*>(parameter);
    const SkeletonRecord* rig = master.records.record;
    // The record is tested before figureMode is read, as a master can be without one.
    if (GetXtraList().selectNodes && IsInPanel(master) && rig && rig->figureMode)
        SyncXtraListFromScene(master);
}

void OnCreateToolObjects(void*, NotifyRecord*) {
    SetCurrentFileFolder(GetCOREInterface()->Folder(Interface::FOLDER_FILE_DIALOGS));
    EnsureTrackViewGlobalNodes();
    std::unique_ptr<KavActionCB>& callback = GeneralCallback();
    // One callback serves all masters. The first to get the notification creates and activates it,
    // and the others find it here and leave; a second activation would put the actions in twice.
    if (callback) return;
    callback = std::make_unique<KavActionCB>();
    GetCOREInterface()->Actions()->Activate(callback.get(), GENERAL_ACTION_TABLE);
}

void OnReleaseToolObjects(void*, NotifyRecord*) {
    ClearThumbnailImages();
    std::unique_ptr<KavActionCB>& callback = GeneralCallback();
    if (!callback) return;
    // Deactivated before it is destroyed, because the action table holds its raw pointer.
    GetCOREInterface()->Actions()->Deactivate(callback.get(), GENERAL_ACTION_TABLE);
    callback.reset();
}

void OnFileOpenOrMergeStart(void*, NotifyRecord* record) {
    if (ConcernsAnotherFile(*record)) return;
    sceneStorage.firstNewCollection = TakeCopyId();
    sceneStorage.sharedFlowsFound = 0;
    // A new scene does not set the wait: OnFileOpenOrMergeEnd is registered for the end of opening
    // and merging but not for NOTIFY_AFTER_NEW, so nothing there would clear it.
    notificationState.solvingWaits = record->code != NOTIFY_BEFORE_NEW;
}

void OnFileOpenOrMergeEnd(void*, NotifyRecord* record) {
    if (ConcernsAnotherFile(*record)) return;
    notificationState.solvingWaits = 0;
    EnsureTrackViewGlobalNodes();
    FinishMergedSharedFlows();
}

void OnSelectionNotification(void*, NotifyRecord*) {
    constexpr int MOTION_TASK = 4;
    Interface* panel = GetMotionPanel().panelInterface;
    if (!panel || panel->PanelTask() != MOTION_TASK) return;
    for (int i = 0; i < panel->SelectedCount(); ++i) {
        INode* node = panel->SelectedNode(i);
        // The first selected node with a controller decides, whether or not it belongs to a rig.
        // With a camera that has a controller selected before a rig's node, the loop ends at the
        // camera and the rollout stays as it is.
        if (!node->Controller()) continue;
        if (KavMaster* master = GetNodeMaster(node)) UpdateCopyPasteRollout(*master);
        return;
    }
}

void OnTimeUnitsChanged(void* parameter, NotifyRecord*) {
    auto& master = *static_cast<KavMaster*>(parameter);
    if (IsScratchMaster(master) || !master.records.record) return;
    // A rig whose centre of mass is not below the scene's root is left out, as it does not stand
    // in the scene.
    if (!IsComNodeBelow(master, GetCOREInterface()->Root())) return;
    // Comes before the check, which may return early or stop for a message; the path has to be
    // drawn anew in those cases too.
    master.sources.moflow->ShowChanges();  // its path is made of frames
    CheckTicksPerFrame(master);
}

}  // namespace kavel
