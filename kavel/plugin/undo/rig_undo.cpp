#include "kavel/plugin/undo/rig_undo.h"

#include <algorithm>

#include "kavel/copypaste/copy_collection.h"
#include "kavel/copypaste/copy_collections.h"
#include "kavel/copypaste/layers_page.h"
#include "kavel/curves/value_curve_undo.h"
#include "kavel/engine/rig/part_accessors.h"
#include "kavel/engine/rig/rig_layers.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/engine/structure/layers.h"
#include "kavel/figure/motion_panel.h"
#include "kavel/figure/panel_editing.h"
#include "kavel/figure/panel_refresh.h"
#include "kavel/figure/structure_pages.h"
#include "kavel/footsteps/creation_settings.h"
#include "kavel/keytools/host_tool.h"
#include "kavel/keytools/key_info_dialog.h"
#include "kavel/keytools/local_coordinates.h"
#include "kavel/keytools/selected_part.h"
#include "kavel/keytools/twist_pose_page.h"
#include "kavel/plugin/controllers/part_controls.h"
#include "kavel/plugin/controllers/slave_control.h"
#include "kavel/plugin/master/change_notification.h"
#include "kavel/plugin/master/notification_state.h"
#include "kavel/plugin/resource_texts.h"
#include "kavel/plugin/resources.h"
#include "kavel/plugin/trajectories/trajectories.h"
#include "kavel/plugin/transforms/shown_pose.h"
#include "kavel/plugin/undo/rig_snapshot.h"
#include "kavel/ui/mode_steps.h"
#include "platform/host/edit/scripted_change.h"
#include "platform/host/scene/node.h"

namespace kavel {
namespace {

// Which copies of the scene's collections there are.
class CopyCollectionsRest : public RestoreObj {
  public:
    void Restore(int isUndo) override {
        if (isUndo) after = State();
        before.Apply();
    }
    void Redo() override { after.Apply(); }

  private:
    struct State {
        State() : active(GetCopyCollections().activeCollection) {
            RestoreList(collections, GetCopyCollections().copyCollections);
        }
        void Apply() const {
            CopyCollections& scene = GetCopyCollections();
            RestoreList(scene.copyCollections, collections);
            scene.activeCollection = active;
            AskPanelRefresh();
        }

        std::vector<std::unique_ptr<CopyCollection>> collections;
        int active;
    };
    State before;
    State after;
};

// Which layer is current.
class LayerStepRest : public RestoreObj {
  public:
    LayerStepRest(KavMaster& master) : master(&master), before(master.records.record->layerNumber) {}

    void Restore(int isUndo) override {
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
        rig.records.record = &GetNearestLayer(*Record(), number);
        InvalidatePart(rig, part::Horizontal, 0);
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

// What was to be done about keys with new times belongs to a state that is gone.
void DropRetimedMarks(KavMaster& master) {
    master.edits.linksSynced = 0;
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

void ShowInPanel(KavMaster& master, bool withOtherPages) {
    if (!IsInPanel(master)) return;
    if (withOtherPages) RebuildMotionPanel(master);
    RefreshStructureRollout(master);
    UpdateLocalCoordsFlagFromSelection(master);
    ApplyLocalCoordsFlag();
    AskPanelRefresh();
}

// Some modes are shown without extra tracks. Switching these puts back the sizes that have them in it and poses
// the rig anew: it gets its state after that.
void RestoreExtraTracks(KavMaster& master, const RigSnapshot& state, const Look& former) {
    if (!Look(master).HasOtherPages(former)) return;
    SwitchSubAnimsForModes(master);
    state.RestoreTo(master);
}

// The rig has another state than before: everybody who shows it hears of that.
void TellRestored(KavMaster& master, const Look& former) {
    if (!master.records.record) return;
    const ShownPose shown(master);
    DropPendingEdits(master);
    FinishControllerMouseCycles(master);

    const Look look(master);
    const bool hasOtherPages = look.HasOtherPages(former), hasOtherTracks = look.HasOtherTracks(former);
    if (hasOtherTracks) UpdateSelectedPart(master);
    if (INode* steps = master.GetNode(part::Footprints, 0); steps && hasOtherPages) {
        steps->NotifyDependents(Interval::AllTime(), PART_NONE, MESSAGE_NAME_CHANGED);
    }
    InvalidatePart(master, part::Horizontal, 0);
    TellRigRestored(master, hasOtherPages || hasOtherTracks ? RigChange::Structure : RigChange::Motion);
    ShowInPanel(master, hasOtherPages);
    RefreshAllKeyInfo(master);
}

}  // namespace

KavMasterRest::KavMasterRest(KavMaster& master, unsigned flags)
    : master(&master),
      flags(flags),
      before(std::make_unique<RigSnapshot>(master, flags & UNDO_MOCAP_RECORDS)),
      nodesBefore(std::make_unique<NodeSnapshot>(master)),
      curves(std::make_unique<ValueCurveUndoRedo>()) {
    curves->CaptureForUndo(master);
}

KavMasterRest::~KavMasterRest() {
    KavMaster* rig = Master();
    if (!rig) return;
    for (SkeletonRecord** saved : {&rig->records.savedRecord, &rig->records.savedRecordAlt}) {
        if (*saved == SavedRecord()) *saved = nullptr;
    }
}

KavMaster* KavMasterRest::Master() const {
    return static_cast<KavMaster*>(master.Get());
}

SkeletonRecord* KavMasterRest::SavedRecord() const {
    const LayersCopy* copy = before->shown ? before->shown.get() : before->own.get();
    return copy ? copy->current : nullptr;
}

void KavMasterRest::Restore(int isUndo) {
    KavMaster* rig = Master();
    if (!rig) return;
    const Look former(*rig);
    if (isUndo) {
        after = std::make_unique<RigSnapshot>(*rig, flags & UNDO_MOCAP_RECORDS);
        curves->CaptureForRedo(*rig);
    }
    before->RestoreTo(*rig);
    nodesBefore->RestoreTo(*rig);
    curves->RestoreForUndo(*rig);
    RestoreExtraTracks(*rig, *before, former);

    if (isUndo) {
        TellRestored(*rig, former);
        if (flags & UNDO_PROMPT_FOOTSTEP && GetMotionPanel().panelInterface) {
            const char* text = GetString(GetFootstepCreationSettings().nextSide ? text::ClickLeftFootstep
                                                                                : text::ClickRightFootstep);
            GetMotionPanel().panelInterface->ReplacePrompt(text ? text : "");
        }
        return;
    }
    DropRetimedMarks(*rig);
    if (Look(*rig).HasOtherPages(former)) ShowInPanel(*rig, true);
    if (flags & UNDO_CANCEL_TELLS_STEPS) TellChanged(GetNodeControl(*rig, part::Footprints, 0));
    // The steps of a drag tell of the change themselves.
    if (!notificationState.mouseCycleStarted) TellChanged(GetNodeControl(*rig, part::Horizontal, 0));
}

void KavMasterRest::Redo() {
    KavMaster* rig = Master();
    if (!rig || !after || !nodesAfter) return;
    const Look former(*rig);
    after->RestoreTo(*rig);
    nodesAfter->RestoreTo(*rig);
    curves->RestoreForRedo(*rig);
    RestoreExtraTracks(*rig, *after, former);
    TellRestored(*rig, former);
}

void KavMasterRest::EndHold() {
    KavMaster* rig = Master();
    if (!rig) return;
    AskPanelRefresh();
    rig->Flags() &= ~Animatable::FLAG_RECORDED;
    nodesAfter = std::make_unique<NodeSnapshot>(*rig);
}

void BeginScriptedStep() {
    if (!theHold.Holding() && ScriptedChange::IsRunning()) theHold.Begin();
}

void SaveUndo(KavMaster& rig, unsigned flags) {
    AskPanelRefresh();
    BeginScriptedStep();
    if (!theHold.Holding()) return;
    if (flags & UNDO_COPY_COLLECTIONS) return theHold.Put(new CopyCollectionsRest);
    if (flags & (UNDO_LAYER_UP | UNDO_LAYER_DOWN)) {
        if (rig.records.record) theHold.Put(new LayerStepRest(rig));
        return;
    }

    if (!(rig.Flags() & Animatable::FLAG_RECORDED)) {
        auto* record = new KavMasterRest(rig, flags);
        theHold.Put(record);
        rig.Flags() |= Animatable::FLAG_RECORDED;
        rig.records.savedRecord = record->SavedRecord();
    }
    if (flags & UNDO_KEEP_FOR_CLONES) rig.records.savedRecordAlt = rig.records.savedRecord;
}

bool RestoreSavedRecord(KavMaster& rig, bool beforeCloning) {
    const SkeletonRecord* saved = beforeCloning ? rig.records.savedRecordAlt : rig.records.savedRecord;
    if (!saved || !rig.records.record) return false;
    rig.records.record = &CopyAllLayers(*rig.records.record, *saved);
    rig.evaluation.evalValid = 0;
    return true;
}

RefusableEdit::RefusableEdit(KavMaster& rig) : master(&rig) {
    if (!(rig.Flags() & Animatable::FLAG_RECORDED) || !rig.records.record) return;
    before = std::make_unique<LayersCopy>(*rig.records.record);
    former = std::exchange(rig.records.savedRecord, before->current);
}

RefusableEdit::~RefusableEdit() {
    auto* rig = static_cast<KavMaster*>(master.Get());
    if (rig && before && rig->records.savedRecord == before->current) rig->records.savedRecord = former;
}

RigEdit::RigEdit(KavMaster& master, int undoName) : undoName(undoName), isOwnStep(!theHold.Holding()) {
    if (isOwnStep) theHold.Begin();
    SaveUndo(master, 0);
}

RigEdit::~RigEdit() {
    if (isOwnStep) theHold.Accept(LoadResourceCStr(undoName).Data());
}

}  // namespace kavel
