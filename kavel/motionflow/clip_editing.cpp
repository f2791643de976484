// The motion of a clip is edited in place: the rig shows the clip's own keys, where the script plays them,
// and every tool changes them. Its own motion waits meanwhile.
#include <utility>

#include "kavel/engine/clips/posture_blending.h"
#include "kavel/engine/rig/rig_layers.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/files/dialogs/file_dialogs.h"
#include "kavel/keytools/pages/key_info_dialog.h"
#include "kavel/motionflow/clip_files.h"
#include "kavel/motionflow/moflow.h"
#include "kavel/motionflow/resources.h"
#include "kavel/plugin/command_texts.h"
#include "kavel/plugin/extra_tracks/without_extra_tracks.h"
#include "kavel/plugin/master/change_notification.h"
#include "kavel/plugin/master/master.h"
#include "kavel/plugin/master/motion_range.h"
#include "kavel/plugin/transforms/post_mat_manager.h"
#include "kavel/ui/motion_panel.h"
#include "platform/host/edit/hold.h"
#include "platform/host/files/assets.h"
#include "platform/windows/controls.h"
#include "platform/windows/runtime.h"
#include "platform/windows/window.h"

namespace kavel {
namespace {

// A step of its own, or a part of the one that the caller has open.
void BeginUndo(MoFlow& flow, int keepClipMotion) {
    theHold.Begin();
    flow.PutUndo(keepClipMotion, 0);
}

// A clip that was chosen in the graph stands at its own place.
void PlaceInScene(SkeletonRecord& motion, const ScriptItem* item) {
    for (SkeletonRecord& layer : LayersOf(motion)) {
        layer.clipEditActive = 1;
        for (int i = 0; i < 3; ++i) {
            layer.clipEditPosition[i] = item ? item->startPos[i] : 0;
            if (i != 1) layer.clipEditPivot[i] = item ? item->clipStartPos[i] : 0;
        }
        layer.clipEditAngle = item ? item->heading : 0;
    }
}

void ShowOtherKeys(KavMaster& master) {
    NotifyControllersStructureChanged(master);
    TellMotionSourceChanged(master);
}

void RefreshEditors(MoFlow& flow) {
    flow.UpdateScriptListBox(true, true);
    flow.UpdateRolloutButtons();
    flow.RefreshRolloutButtons();
    flow.UpdateGraphButtons();
}

int GetOnlySelectedRow() {
    const HWND page = GetMotionPanel().pages[PageMotionFlow].window;
    const HWND list = page ? GetDlgItem(page, motion_flow_page::ItemList) : nullptr;
    int row = -1;
    if (!list || SendMessage(list, LB_GETSELCOUNT, 0, 0) != 1) return -1;
    SendMessage(list, LB_GETSELITEMS, 1, reinterpret_cast<LPARAM>(&row));
    return row;
}

}  // namespace

void MoFlow::EditClip(Snippet& clip, int item) {
    const bool isInScript = item >= 0 && activeScript && item < int(activeScript->items.size());
    if (!master || !master->records.record || !clip.motion || editing || (item >= 0 && !isInScript)) return;
    EndEditsOf(clip);  // its motion stands where the one rig shows it
    RigRecords& records = master->records;
    records.ownRecord = std::exchange(records.record, clip.motion.get());
    PostMatManager& sizes = *master->evaluation.postMatrices;
    formerSizes = std::make_shared<PostMatManager>(sizes);
    StoreLinkDimensions(sizes, *clip.motion);
    editing = 1;
    graphEdit = !isInScript;
    editClip = &clip;
    editItem = isInScript ? item : -1;
    std::string file;
    if (!clip.fileName.FullPath(file)) file = clip.fileName.FileName();
    formerFile = std::make_shared<const CurrentFile>(SetCurrentFilePath(file));
    PlaceInScene(*clip.motion, isInScript ? &activeScript->items[item] : nullptr);
    ShowOtherKeys(*master);
    RedrawNow();
    CloseEditorWindows(true);
    RefreshEditors(*this);
    if (graphEdit) UpdateGraph();
}

void MoFlow::BeginClipEdit(bool noUndo) {
    const int row = GetOnlySelectedRow();
    if (editing || !activeScript || row < 0 || row >= int(activeScript->items.size())) return;
    Snippet* clip = activeScript->items[row].snippet;
    if (!clip || !clip->motion) return;
    if (!noUndo) BeginUndo(*this, 1);
    EditClip(*clip, row);
    if (!noUndo) AcceptUndo(text::BeginClipEdit);
}

void MoFlow::BeginGraphClipEdit(Snippet* chosen) {
    Snippet* clip = chosen;
    if (!clip && NumSelSnippets() == 1)
        for (const auto& one : Clips())
            if (IsSnippetSelected(one.get())) clip = one.get();
    if (editing || !clip || !clip->motion) return;
    if (!chosen) BeginUndo(*this, 1);
    EditClip(*clip, -1);
    if (!chosen) AcceptUndo(text::BeginClipEdit);
}

void MoFlow::EndClipEdit(bool refresh, bool noUndo) {
    if (!editing || !master) return;
    if (!noUndo) BeginUndo(*this, 1);
    // Beside extra tracks its feet were held with these. The script plays it as the file has it.
    { const KeysWithoutExtraTracks asPlayed(*master); }
    Snippet& clip = *std::exchange(editClip, nullptr);
    for (SkeletonRecord& layer : LayersOf(*clip.motion)) layer.clipEditActive = 0;
    master->records.record = std::exchange(master->records.ownRecord, nullptr);
    if (formerSizes) *master->evaluation.postMatrices = *std::exchange(formerSizes, nullptr);
    editing = graphEdit = 0;
    editItem = -1;
    if (!noUndo) {  // as it would come back from its file
        TakePostureWithoutKeys(*MakeClipMotion(*this), *clip.motion);
        clip.FitRangeIntoMotion();
    }
    clip.motionId = NewRecordId();  // it may have other keys now
    if (formerFile) RestoreCurrentFilePath(*formerFile);
    ShowOtherKeys(*master);
    ComputeAnimation(refresh, 1);
    ExtendAnimRangeToMotion(*master);
    if (refresh) {
        CloseKeyInfoDialogs(*master);
        RefreshEditors(*this);
    }
    if (!noUndo) AcceptUndo(text::EndClipEdit);
    if (refresh) RedrawNow();
}

void MoFlow::EndGraphClipEdit(bool refresh, bool noUndo) {
    EndClipEdit(refresh, noUndo);
    UpdateGraph();
}

void MoFlow::EndAnyClipEdit() {
    if (editing) graphEdit ? EndGraphClipEdit(true, true) : EndClipEdit(true, true);
}

void MoFlow::EndItemEdit() {
    if (editItem >= 0) EndAnyClipEdit();
}

void MoFlow::EndEditsOf(const Snippet& clip) {
    for (MoFlow* flow : Sharers())
        if (flow->editClip == &clip) flow->EndAnyClipEdit();
}

// Clips are known by their file's name alone when it lies in the folder of clips.
bool MoFlow::IsEditedClipFile(const char* path) {
    if (!editing || !editClip || !editClip->fileName) return false;
    std::string full;
    return _stricmp(path, editClip->fileName.FileName()) == 0 ||
           (editClip->fileName.FullPath(full) && _stricmp(path, full.c_str()) == 0);
}

void MoFlow::SetEditedClipFile(const char* path) {
    if (!editing || !editClip) return;
    editClip->fileName = IAssetManager::Get().AssetFor(path);
    Clips().NameClipFromFile(*editClip);
    editClip->UpdateUI();
}

}  // namespace kavel
