/*
 * Puts the state of rigs into the host's undo steps and brings it back. SaveUndo has to run before
 * an edit, since the record that it puts into the hold takes its snapshot at once; a flag on the
 * rig keeps a second call in the same step from adding another. Restore and Redo write the
 * snapshots and enter the rig in a common list. When the records of the step have run,
 * FinishRestoring goes through that list, settles modes and poses, tells dependents and refreshes
 * what is shown. RigEdit and EditOrTakeBack wrap an edit in a step of its own.
 */
#include "kavel/plugin/undo/rig_undo.h"

#include <algorithm>
#include <utility>
#include <vector>

#include "kavel/copypaste/copy_undo.h"
#include "kavel/curves/value_curve_undo.h"
#include "kavel/engine/rig/motion_changes.h"
#include "kavel/engine/rig/rig_layers.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/engine/structure/layers.h"
#include "kavel/figure/display_settings.h"
#include "kavel/footsteps/footprint_control.h"
#include "kavel/footsteps/footstep_creation.h"
#include "kavel/keytools/selected_part.h"
#include "kavel/motionflow/moflow.h"
#include "kavel/plugin/command_texts.h"
#include "kavel/plugin/controllers/part_controls.h"
#include "kavel/plugin/controllers/slave_control.h"
#include "kavel/plugin/extra_tracks/sub_anim_options.h"
#include "kavel/plugin/layers/layer_queries.h"
#include "kavel/plugin/master/change_notification.h"
#include "kavel/plugin/master/master.h"
#include "kavel/plugin/master/notification_state.h"
#include "kavel/plugin/modes/editing_aids.h"
#include "kavel/plugin/modes/mode_steps.h"
#include "kavel/plugin/resource_texts.h"
#include "kavel/plugin/resources.h"
#include "kavel/plugin/transforms/held_keys.h"
#include "kavel/plugin/transforms/present_pose.h"
#include "kavel/plugin/transforms/shown_pose.h"
#include "kavel/plugin/undo/rig_snapshot.h"
#include "kavel/ui/panel_editing.h"
#include "kavel/ui/panel_refresh.h"
#include "platform/host/edit/scripted_change.h"
#include "platform/host/scene/node.h"

namespace kavel {
namespace {

// Which layer is current.
class LayerStepRest : public RestoreObj {
  public:
    LayerStepRest(KavMaster& master) : master(&master), before(master.records.record->layerNumber) {}

    void Restore(int isUndo) override {
        // The layer to redo to is read at the undo itself. A cancelled step doesn't need it, and a
        // rig without a record falls back on the former number.
        if (isUndo) after = Record() ? Record()->layerNumber : before;
        GoTo(before);
    }
    void Redo() override { GoTo(after); }

  private:
    SkeletonRecord* Record() const {
        auto* rig = static_cast<KavMaster*>(master.Get());
        return rig ? rig->records.record : nullptr;
    }
    void GoTo(int number) {
        if (!Record()) return;
        auto& rig = *static_cast<KavMaster*>(master.Get());
        LeaveLayer(rig);
        // The numbered layer may be gone by now, so the nearest one is taken.
        rig.records.record = &GetNearestLayer(*Record(), number);
        TellRigChanged(rig, RigChange::Structure);
    }

    WeakReference master;
    int before;
    int after = 0;
};

// What the panel and the track view show differently for the rig.
struct Look {
    explicit Look(const KavMaster& master)
        : motionFlowMode(master.modes.motionFlowMode), mixerMode(master.modes.mixerMode) {
        const SkeletonRecord* record = master.records.record;
        // Without a record the fields below keep their zeros, so such a rig can still be compared.
        if (!record) return;
        figureMode = record->figureMode;
        freeForm = record->freeForm;
        std::copy(std::begin(record->separateTracks), std::end(record->separateTracks), separateTracks);
    }
    bool HasOtherPages(const Look& other) const {
        return figureMode != other.figureMode || freeForm != other.freeForm || mixerMode != other.mixerMode ||
               motionFlowMode != other.motionFlowMode;
    }
    bool HasOtherTracks(const Look& other) const {
        return !std::equal(std::begin(separateTracks), std::end(separateTracks), other.separateTracks);
    }

    int motionFlowMode;
    int mixerMode;
    int figureMode = 0;
    int freeForm = 0;
    int separateTracks[9] = {};
};

// False for a rig whose creation was undone.
bool IsShown(KavMaster* master) {
    INode* centre = master && master->records.record ? master->GetNode(part::Horizontal, 0) : nullptr;
    return centre && centre->InScene();
}

// What was to be done about keys with new times belongs to a state that is gone.
void DropRetimedMarks(KavMaster& master) {
    // These marks would otherwise apply to the restored keys, which they were not made for.
    master.edits.linksSynced = 0;
    if (auto* steps = static_cast<FootprintControl*>(GetNodeControl(master, part::Footprints, 0)))
        steps->unfinished = {};
    ForEachLink(master, [&master](int part, int link) {
        if (KavSlaveControl* control = GetTrackControl(master, part, link)) control->ForgetRetimedKeys();
    });
}

// The same for all that drags left to be done.
void DropPendingEdits(KavMaster& master) {
    PendingEdits& edits = master.edits;
    edits.moveRecorded = edits.editedDuringDrag = edits.comRefitPending = 0;
    DropRetimedMarks(master);
}

// A rig that the running step has given another state. Others are told when all records have run: until then
// what the rig follows may still have its new place, and whoever poses the rig spoils what was restored.
struct RestoredRig {
    enum Cause { Undone, Redone, Cancelled };

    KavMaster* Master() const { return static_cast<KavMaster*>(master.Get()); }

    WeakReference master;
    // Points into a snapshot that the undo record owns, so the list has to be worked off while
    // that record exists.
    const RigSnapshot* state;  // of the last record that ran
    // How the rig looked before the first record of the step ran; later records for the same rig
    // don't replace it.
    Look former;
    Cause cause;
    unsigned flags;
};

std::vector<RestoredRig>& RestoredRigs() {
    static std::vector<RestoredRig> rigs;
    return rigs;
}

// Switching the extra tracks puts back the sizes that have them in it, and poses the rig anew.
void PutState(KavMaster& master, const RestoredRig& restored, bool isSwitched) {
    // If the extra tracks stayed as they were and no mode differs, the state written by the record
    // still holds and the pose alone is put back.
    if (!isSwitched && !Look(master).HasOtherPages(restored.former))
        return restored.state->RestorePoseTo(master);
    // The record has already decided how the rig is to be shown. Restoring the full state again
    // would overwrite that, so it is kept and put back.
    const ShownSnapshot shown(master);
    restored.state->RestoreTo(master);
    shown.RestoreTo(master);
}

// Some modes are shown without extra tracks, by all rigs, as long as a rig in such a mode isn't deleted.
bool SwitchSubAnims(const std::vector<RestoredRig>& rigs) {
    // The option is shared by all rigs, so it is compared once, after each rig of the list has had
    // its say.
    const int former = subAnimOptions.enableSubAnims;
    for (const RestoredRig& rig : rigs)
        if (KavMaster* master = rig.Master()) SwitchSubAnimsForModes(*master);
    return subAnimOptions.enableSubAnims != former;
}

// Everybody who shows the rig hears that it has another state than before.
void TellRestored(KavMaster& master, const Look& former) {
    DropPendingEdits(master);
    FinishControllerMouseCycles(master);
    const Look look(master);
    const bool hasOtherPages = look.HasOtherPages(former), hasOtherTracks = look.HasOtherTracks(former);
    if (hasOtherTracks) UpdateSelectedPart(master);
    if (INode* steps = master.GetNode(part::Footprints, 0); steps && hasOtherPages) {
        steps->NotifyDependents(Interval::AllTime(), PART_NONE, MESSAGE_NAME_CHANGED);
    }
    // Other pages or tracks count as a change of structure. If only keys or poses differ, the
    // lighter notice will do.
    TellPosedRigChanged(master, hasOtherPages || hasOtherTracks ? RigChange::Structure : RigChange::Motion);
}

void TellCancelled(KavMaster& master, const RestoredRig& restored) {
    DropRetimedMarks(master);
    if (restored.flags & UNDO_CANCEL_TELLS_STEPS) TellChanged(GetNodeControl(master, part::Footprints, 0));
    // The steps of a drag tell of the change themselves.
    if (!notificationState.mouseCycleStarted) TellChanged(GetNodeControl(master, part::Horizontal, 0));
}

void ShowRestored(KavMaster& master, const RestoredRig& restored) {
    const bool hasOtherPages = Look(master).HasOtherPages(restored.former);
    // A cancelled step needs no refresh here unless it also took back a mode.
    if (restored.cause != RestoredRig::Cancelled || hasOtherPages) ShowRestoredRig(master, hasOtherPages);
    if (restored.cause == RestoredRig::Undone && restored.flags & UNDO_PROMPT_FOOTSTEP)
        ShowNextFootstepSide(false);
}

void FinishRestoring() {
    // The list is emptied before the work starts. Records that run in the meantime then begin a
    // new list and ask for a callback of their own.
    std::vector<RestoredRig> rigs = std::exchange(RestoredRigs(), {});
    // Runs before the rigs that aren't shown are taken out of the list, so those still count for
    // the modes.
    const bool isSwitched = SwitchSubAnims(rigs);
    std::erase_if(rigs, [](const RestoredRig& rig) { return !IsShown(rig.Master()); });
    // The rigs are all put in order before the first one is told of, because whoever hears of one
    // may look at another.
    for (const RestoredRig& rig : rigs) {
        PutState(*rig.Master(), rig, isSwitched);
        ShowMoveAllMode(*rig.Master());  // which is no part of undo
        ShowFootstepsNode(*rig.Master());
    }
    for (const RestoredRig& rig : rigs) {
        if (rig.cause == RestoredRig::Cancelled)
            TellCancelled(*rig.Master(), rig);
        else
            TellRestored(*rig.Master(), rig.former);
    }
    // Whoever was told has looked at other times, but edited nothing.
    for (const RestoredRig& rig : rigs) rig.state->RestorePoseTo(*rig.Master());
    // Comes last, so that the panel is refreshed from the final pose.
    for (const RestoredRig& rig : rigs) ShowRestored(*rig.Master(), rig);
}

void AddRestoredRig(RestoredRig rig) {
    std::vector<RestoredRig>& rigs = RestoredRigs();
    // Only the first entry asks for the callback; one call then serves the whole list.
    if (rigs.empty()) theHold.WhenRestored(FinishRestoring);
    const auto known = std::find_if(rigs.begin(), rigs.end(),
                                    [&](const auto& other) { return other.Master() == rig.Master(); });
    if (known == rigs.end()) return rigs.push_back(std::move(rig));
    // With several records for one rig the state of the last one counts, while look and cause stay
    // those of the first. Flags are collected, so a request made by one record isn't lost.
    known->state = rig.state;
    known->flags |= rig.flags;
}

}  // namespace

// How the rig is shown is no edit. It stays so, unless the step itself has changed it, as a loaded motion
// does.
static void RestoreRig(KavMaster& rig, const RigSnapshot& state, const NodeSnapshot& nodes,
                       const NodeSnapshot* left) {
    const ShownSnapshot shown(rig);
    state.RestoreTo(rig);
    nodes.RestoreTo(rig);
    // Left is the state at the other end of the step. If both ends show the rig alike, the present
    // display wins: footsteps shown before and after the edit but hidden since stay hidden.
    // Without a left state the snapshot's display stands.
    if (left && left->shown == nodes.shown) shown.RestoreTo(rig);
}

// Takes the snapshots during construction, so the record has to be made before the rig is changed.
// An editedMotion of 0 means that no clip was being edited.
KavMasterRest::KavMasterRest(KavMaster& master, unsigned flags)
    : master(&master),
      flags(flags),
      editedMotion(master.sources.moflow->editing ? master.sources.moflow->editClip->motionId : 0),
      before(std::make_unique<RigSnapshot>(master, flags & UNDO_MOCAP_RECORDS)),
      nodesBefore(std::make_unique<NodeSnapshot>(master)),
      curves(std::make_unique<ValueCurveUndoRedo>()) {
    curves->CaptureForUndo(master);
}

KavMasterRest::~KavMasterRest() {
    KavMaster* rig = Master();
    if (!rig) return;
    for (SkeletonRecord** saved : {&rig->records.savedRecord, &rig->records.savedRecordAlt}) {
        // The rig's saved pointers may lead into this record's snapshot and would dangle once it
        // is gone. A pointer that a later record has set is left alone.
        if (*saved == SavedRecord()) *saved = nullptr;
    }
}

KavMaster* KavMasterRest::Master() const {
    return static_cast<KavMaster*>(master.Get());
}

SkeletonRecord* KavMasterRest::SavedRecord() const {
    // Prefers the mix or clip if the rig was showing one, so the result matches the record that
    // was on view. It is null for a rig without a record.
    const LayersCopy* copy = before->shown ? before->shown.get() : before->own.get();
    return copy ? copy->current : nullptr;
}

// Its file lacks the edit, unless the clip got another one.
void KavMasterRest::MarkEditedClip(const MoFlow& flow) const {
    // The step may have ended the clip's edit or begun that of another clip, for which the saved
    // record is no measure.
    if (!flow.editing || flow.editClip->motionId != editedMotion) return;
    SkeletonRecord& motion = *flow.editClip->motion;
    if (!FindMotionChanges(*SavedRecord(), motion).empty()) motion.clipEdited = 1;
}

void KavMasterRest::Restore(int isUndo) {
    KavMaster* rig = Master();
    if (!rig) return;
    const Look former(*rig);
    // Has to come before the restore overwrites the edited state. A cancelled step isn't redone
    // and so saves nothing.
    if (isUndo) {
        after = std::make_unique<RigSnapshot>(*rig, flags & UNDO_MOCAP_RECORDS);
        curves->CaptureForRedo(*rig);
    }
    RestoreRig(*rig, *before, *nodesBefore, nodesAfter.get());
    curves->RestoreForUndo(*rig);
    AddRestoredRig({WeakReference(rig), before.get(), former,
                    isUndo ? RestoredRig::Undone : RestoredRig::Cancelled, flags});
}

void KavMasterRest::Redo() {
    KavMaster* rig = Master();
    // The state for redo comes from two places: after is filled by an undo, nodesAfter at the end
    // of the hold.
    if (!rig || !after || !nodesAfter) return;
    const Look former(*rig);
    RestoreRig(*rig, *after, *nodesAfter, nodesBefore.get());
    curves->RestoreForRedo(*rig);
    AddRestoredRig({WeakReference(rig), after.get(), former, RestoredRig::Redone, flags});
}

void KavMasterRest::EndHold() {
    KavMaster* rig = Master();
    if (!rig) return;
    AskPanelRefresh();
    // Opens the rig for a new record in the next step; while the flag is set, PutRecord refuses.
    rig->Flags() &= ~Animatable::FLAG_RECORDED;
    MarkEditedClip(*rig->sources.moflow);
    // Taken as the step ends, not at the undo. RestoreRig can thus tell what the step did to the
    // display from what the user has changed since.
    nodesAfter = std::make_unique<NodeSnapshot>(*rig);
}

static bool PutRecord(KavMaster& rig, unsigned flags) {
    // One record per rig suffices, as the first one holds the state before the whole step. The
    // refusal also ends the recursion in SaveUndoOfHoldingRigs.
    if (rig.Flags() & Animatable::FLAG_RECORDED) return false;
    auto* record = new KavMasterRest(rig, flags);
    theHold.Put(record);
    rig.Flags() |= Animatable::FLAG_RECORDED;
    // Borrowed from the record, which the hold now owns; the record's destructor clears it again.
    rig.records.savedRecord = record->SavedRecord();
    return true;
}

void BeginScriptedStep() {
    if (!theHold.Holding() && ScriptedChange::IsRunning()) theHold.Begin();
}

void SaveUndoOfHoldingRigs(KavMaster& rig) {
    if (!theHold.Holding()) return;
    // Follows the chain from rig to rig. If A and B hold on to each other, A is recorded, then B,
    // and on the way back A is refused because of its flag.
    for (KavMaster* other : CollectRigsThatHoldOn(rig))
        if (PutRecord(*other, 0)) SaveUndoOfHoldingRigs(*other);
}

// Else a pose without keys has to be kept, or the keys of those who hold on to something that moves.
static bool ChangesNothingButLayer(KavMaster& rig) {
    return !ShowsEditedPose(rig) && !rig.evaluation.presentPose && CollectRigsThatHoldOn(rig).empty();
}

void SaveUndo(KavMaster& rig, unsigned flags) {
    AskPanelRefresh();
    BeginScriptedStep();
    if (!theHold.Holding()) return;
    if (flags & UNDO_COPY_COLLECTIONS) return PutCopyCollectionsRest();
    // A mere change of layer needs just the layer's number, not a copy of all keys. If more is at
    // stake, it goes on to the full record below.
    if (flags & (UNDO_LAYER_UP | UNDO_LAYER_DOWN) && ChangesNothingButLayer(rig)) {
        if (rig.records.record) theHold.Put(new LayerStepRest(rig));
        return;
    }

    if (PutRecord(rig, flags)) SaveUndoOfHoldingRigs(rig);
    // Dropped only after the snapshot has taken its share of the pose, so that undo can bring it
    // back.
    rig.evaluation.presentPose.reset();
    if (flags & UNDO_KEEP_FOR_CLONES) rig.records.savedRecordAlt = rig.records.savedRecord;
}

bool RestoreSavedRecord(KavMaster& rig, bool beforeCloning) {
    const SkeletonRecord* saved = beforeCloning ? rig.records.savedRecordAlt : rig.records.savedRecord;
    if (!saved || !rig.records.record) return false;
    // Copies out of the saved record, which stays whole and can be used again. The pose is then
    // forgotten, as it belonged to the discarded state.
    rig.records.record = &CopyAllLayers(*rig.records.record, *saved);
    ForgetPose(rig);
    return true;
}

RefusableEdit::RefusableEdit(KavMaster& rig) : master(&rig) {
    // Applies within a step that already has a record of the rig. The saved record then stands for
    // the start of the step, and taking back this one edit needs a later state.
    if (!(rig.Flags() & Animatable::FLAG_RECORDED) || !rig.records.record) return;
    before = std::make_unique<LayersCopy>(*rig.records.record);
    // RestoreSavedRecord now returns to this point until the destructor puts the former pointer
    // back.
    former = std::exchange(rig.records.savedRecord, before->current);
}

RefusableEdit::~RefusableEdit() {
    auto* rig = static_cast<KavMaster*>(master.Get());
    // If another record has been saved in the meantime, its pointer is newer and stays.
    if (rig && before && rig->records.savedRecord == before->current) rig->records.savedRecord = former;
}

RigEdit::RigEdit(KavMaster& master, int undoName, unsigned flags)
    : undoName(undoName), isOwnStep(!theHold.Holding()) {
    if (isOwnStep) theHold.Begin();
    SaveUndo(master, flags);
}

RigEdit::~RigEdit() {
    if (isOwnStep) theHold.Accept(LoadResourceCStr(undoName).Data());
}

bool EditOrTakeBack(KavMaster& master, int undoName, unsigned flags, const std::function<bool()>& edit) {
    // Begins a level of its own even if a step is being held, so that a refused edit can be
    // cancelled by itself.
    theHold.Begin();
    SaveUndo(master, flags);
    const bool isDone = edit();
    // On refusal the cancel runs the records just put, which returns the rig to its state before
    // the edit.
    isDone ? AcceptUndo(undoName) : theHold.Cancel();
    return isDone;
}

}  // namespace kavel
