// Undo of motion flows: the clips with all the scripts that play them, before and after the edit, or only
// where the active script begins.
#include <cstdint>
#include <utility>

#include "kavel/engine/rig/skeleton_copies.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/motionflow/flow_copy.h"
#include "kavel/motionflow/flow_records.h"
#include "kavel/motionflow/moflow.h"
#include "kavel/motionflow/script_building.h"
#include "kavel/motionflow/shared_flow.h"
#include "kavel/motionflow/windows/graph_dialog.h"
#include "kavel/motionflow/windows/graph_settings.h"
#include "kavel/motionflow/windows/script_page.h"
#include "kavel/plugin/master/change_notification.h"
#include "kavel/plugin/master/master.h"
#include "kavel/plugin/master/rig_lookup.h"
#include "kavel/plugin/undo/rig_snapshot.h"
#include "kavel/plugin/undo/rig_undo.h"
#include "kavel/ui/mode_buttons.h"
#include "platform/host/edit/hold.h"
#include "platform/host/files/scene_stream.h"

namespace kavel {
namespace {

// The way through the active script.
struct FlowPaths {
    explicit FlowPaths(const KavMaster* rig = nullptr) {
        const SkeletonRecord* record = rig ? GetOwnRecord(*rig) : nullptr;
        if (!record) return;
        samples = record->flowPath;
        source = record->flowPathSource;
        ofClips = record->clipPath;
        redirected = record->redirectedPath;
    }
    void GiveBack(KavMaster& rig) const {
        SkeletonRecord* record = GetOwnRecord(rig);
        if (!record) return;
        record->flowPath = samples;
        record->flowPathSource = source;
        record->clipPath = ofClips;
        record->redirectedPath = redirected;
        rig.sources.moflow->UpdateScriptListBox(true, true);
    }

    std::vector<FlowPathSample> samples;
    std::uint64_t source = 0;
    HorizontalKeyList ofClips, redirected;
};

// What one rig has of a flow.
struct RigFlowSnapshot {
    // The copied scripts are bound to the list in copies, so that list must be filled first and
    // live as long as this snapshot.
    void Take(MoFlow& flow, const ClipList& copies);
    void GiveBack(MoFlow& flow) const;

    WeakReference rig;
    std::vector<std::unique_ptr<Script>> scripts;
    int activeScript = 0;       // id
    std::vector<int> selected;  // ids
    int editing = 0, graphEdit = 0, editItem = -1, editClip = 0;
    std::unique_ptr<LayersCopy> editedMotion;  // for the pose of tracks without keys, which the script takes
    FlowPaths paths;
};

void RigFlowSnapshot::Take(MoFlow& flow, const ClipList& copies) {
    rig = WeakReference(flow.master);
    CopyScripts(scripts, flow.scripts, copies);
    activeScript = flow.activeScript ? flow.activeScript->id : 0;
    for (const auto& clip : flow.Clips())
        if (flow.IsSnippetSelected(clip.get())) selected.push_back(clip->id);
    editing = flow.editing;
    graphEdit = flow.graphEdit;
    editItem = flow.editItem;
    editClip = flow.editClip ? flow.editClip->id : 0;
    if (flow.editClip) editedMotion = std::make_unique<LayersCopy>(*flow.editClip->motion);
    paths = FlowPaths(flow.master);
}

// The flow must have its clips back and no clip edit running, as Apply sees to: scripts, selection
// and the edited clip are all looked up among flow.Clips().
void RigFlowSnapshot::GiveBack(MoFlow& flow) const {
    CopyScripts(flow.scripts, scripts, flow.Clips());
    flow.activeScript = nullptr;
    for (const auto& script : flow.scripts)
        if (script->id == activeScript) flow.activeScript = script.get();
    // The selection has a bit for each index, and indices may have shifted since the ids were
    // saved. With clips of ids 5, 7 and 9 in the flow, a saved 7 sets bit 1.
    BitArray selection(flow.NumSnippets());
    for (int id : selected) selection.Set(flow.GetSnippetIndex(flow.Clips().GetSnippetById(id)));
    flow.SetSelSnippets(selection);
    Snippet* clip = editing ? flow.Clips().GetSnippetById(editClip) : nullptr;
    // An edit begun in the graph has no item of a script, so graphEdit 1 with editItem 3 resumes
    // with -1, while graphEdit 0 resumes with 3.
    if (clip) flow.EditClip(*clip, graphEdit ? -1 : editItem);
    if (flow.editing) editedMotion->PoseLayersOf(*flow.editClip->motion);
}

// Whose clips they are: a rig's, or those that several share.
class ClipOwner {
  public:
    explicit ClipOwner(MoFlow& flow) : owner(flow.master), isShared(false) {}
    explicit ClipOwner(GlobalMoFlow& flow) : owner(&flow), isShared(true) {}

    GlobalMoFlow* Shared() const { return isShared ? static_cast<GlobalMoFlow*>(owner.Get()) : nullptr; }
    std::vector<KavMaster*> Rigs() const {
        if (!owner.Get()) return {};
        return isShared ? Shared()->AllSharers() : std::vector{static_cast<KavMaster*>(owner.Get())};
    }
    // Null once the owner is gone. Write and FlowSnapshot::Take use the result unasked, so
    // MoFlowRest asks here before it calls them.
    ClipList* Clips() const {
        if (!owner.Get()) return nullptr;
        return isShared ? &Shared()->clips : &static_cast<KavMaster*>(owner.Get())->sources.moflow->ownClips;
    }

  private:
    WeakReference owner;
    // Tells which class the casts of owner may assume, so it has to match the constructor that was
    // used.
    bool isShared;
};

// What a scene keeps of the clips and scripts, and what is selected and edited: a step that leaves it is
// none.
std::vector<std::uint8_t> Write(const ClipOwner& owner) {
    // The bytes serve the comparison in Size and aren't read back, so values can be added to a
    // section without regard to the file version.
    ISave save;
    MFL_IOProcessor stream;
    stream.OpenForWrite(save);
    FlowWriter writer(stream);
    const auto write = [&stream](auto... values) { (stream.WriteInt(int(values)), ...); };
    const auto idOf = [](const auto* record) { return record ? record->id : 0; };
    writer.WriteSection(flowtag::Clips, [&] {
        writer.WriteClips(*owner.Clips());
        write(moflowGraphSettings.editingMode);
        for (const auto& clip : *owner.Clips()) {
            // The ids make a clip or a motion count as changed when it was replaced by another
            // with the same values.
            write(clip->id, clip->motionId, clip->loaded);
            for (const auto& way : clip->transitions)
                write(way->id, way->selected, way->currentTranInfo, idOf(way->fromSnippet),
                      idOf(way->toSnippet));
        }
    });
    for (KavMaster* rig : owner.Rigs()) {
        MoFlow& flow = *rig->sources.moflow;
        writer.WriteSection(flowtag::Scripts, [&] {
            writer.WriteScripts(flow.scripts, flow.activeScript);
            for (const auto& script : flow.scripts) write(script->id);
            for (const auto& clip : *owner.Clips()) write(flow.IsSnippetSelected(clip.get()));
            write(flow.editing, flow.graphEdit, flow.editItem, idOf(flow.editClip));
            const SkeletonRecord* record = GetOwnRecord(*rig);
            const std::uint64_t path = record ? record->flowPathSource : 0;
            // Written as two halves, because write turns each value into an int: a source of
            // 0x100000002 goes in as 2 and 1.
            write(path, path >> 32);
        });
    }
    stream.Close();
    return save.TakeBytes();
}

struct FlowSnapshot {
    void Take(const ClipOwner& owner, int parts);

    ClipList clips;
    std::vector<RigFlowSnapshot> rigs;
    std::unique_ptr<SkeletonRecord> figure;
    int graphMode = 0;
};

void FlowSnapshot::Take(const ClipOwner& owner, int parts) {
    // The clips come before the rigs, whose scripts are bound to these copies. Where motions are
    // left out, Apply still saves those of clips that go, by moving them.
    CopyClips(clips, *owner.Clips(),
              parts & GlobalMoFlow::UndoClipMotions ? ClipMotions::Copy : ClipMotions::Leave);
    // MoFlowRest takes its after state anew at each undo, so the rigs of an earlier one have to
    // go.
    rigs.clear();
    for (KavMaster* rig : owner.Rigs()) rigs.emplace_back().Take(*rig->sources.moflow, clips);
    graphMode = moflowGraphSettings.editingMode;
    // UndoFigure is for shared flows alone: Shared() is null for a rig's own clips, and the copy
    // below uses it unasked.
    if (!(parts & GlobalMoFlow::UndoFigure)) return;
    figure = std::make_unique<SkeletonRecord>(true, false);
    CopyStructureAndPosture(*figure, *owner.Shared()->figure, true);
}

// Undo goes into and out of the definition of a script.
void ShowGraphMode(MoFlow& flow, int mode) {
    const bool defines = mode == PickClips;
    // Acts only where undo crosses the border of a definition. From MoveClips back to SelectClips
    // both sides are false, and the present mode stays.
    if (defines == IsDefiningScript() || !GetFlowPage(flow)) return;
    defines ? void(BeginScriptDefinition(flow, true)) : SetGraphMode(flow, mode, false);
}

class MoFlowRest : public RestoreObj {
  public:
    // To be made before the edit, while the owner exists: the bytes and the before state are both
    // taken here.
    MoFlowRest(const ClipOwner& owner, int parts) : owner(owner), parts(parts), written(Write(owner)) {
        before.Take(owner, parts);
    }

    void Restore(int isUndo) override {
        if (!owner.Clips()) return;
        // Redo needs the state that is about to be left. With isUndo 0 nothing is taken, and Apply
        // then finds no clips in after to hand motions to.
        if (isUndo) after.Take(owner, parts);
        Apply(before, after);
    }
    void Redo() override {
        if (owner.Clips()) Apply(after, before);
    }
    int Size() override {
        // 0 means that nothing changed. The figure isn't among the bytes, so a record with
        // UndoFigure counts as a change, and so does one whose owner is gone, which must be asked
        // before Write.
        return parts & GlobalMoFlow::UndoFigure || !owner.Clips() || Write(owner) != written;
    }

  private:
    // Clips that go keep their motion for the way back.
    void Apply(const FlowSnapshot& state, FlowSnapshot& left) {
        const std::vector<KavMaster*> rigs = owner.Rigs();
        // Edits end while their clips still exist; GiveBack resumes those that the state knows of.
        for (KavMaster* rig : rigs) rig->sources.moflow->EndAnyClipEdit();
        ClipList& clips = *owner.Clips();
        const auto gone = CopyClips(clips, state.clips, ClipMotions::Leave);
        // Undoing the creation of a clip moves its motion into after, from where redo copies it
        // into the clip made anew. That saves copying motions when the step is recorded.
        for (const auto& clip : gone)
            if (Snippet* copy = left.clips.GetSnippetById(clip->id)) {
                copy->motion = std::move(clip->motion);
                copy->motionId = clip->motionId;
            }
        // The clips now have the ids of state.clips, so each lookup finds its counterpart.
        for (const auto& clip : clips) CopyClipMotion(*clip, *state.clips.GetSnippetById(clip->id));
        if (state.figure) CopyStructureAndPosture(*owner.Shared()->figure, *state.figure, true);
        for (const RigFlowSnapshot& saved : state.rigs)
            if (auto* rig = static_cast<KavMaster*>(saved.rig.Get())) saved.GiveBack(*rig->sources.moflow);
        for (KavMaster* rig : rigs) ShowGraphMode(*rig->sources.moflow, state.graphMode);
        // A loop of its own, once all scripts and the graph mode are back, so that the saved paths
        // replace whatever those steps have computed.
        for (const RigFlowSnapshot& saved : state.rigs)
            if (auto* rig = static_cast<KavMaster*>(saved.rig.Get())) saved.paths.GiveBack(*rig);
        for (const RigFlowSnapshot& saved : left.rigs)  // their edits ended before the clips had their motion
            if (auto* rig = static_cast<KavMaster*>(saved.rig.Get()); rig && saved.editing)
                TellMotionSourceChanged(*rig);
        if (GlobalMoFlow* shared = owner.Shared()) shared->CheckFigures(true);
        for (KavMaster* rig : rigs) rig->sources.moflow->RefreshDialogs();
        UpdateModeButtons();
    }

    const ClipOwner owner;
    const int parts;
    const std::vector<std::uint8_t> written;
    FlowSnapshot before, after;
};

struct Placement {
    Point3 position;
    float heading = 0;
    // Exact comparison, without a tolerance: the smallest move counts as a change. The != in Size
    // is derived from this operator.
    bool operator==(const Placement& other) const {
        return position == other.position && heading == other.heading;
    }
};

Placement PlacementOf(const MoFlow& flow) {
    const Script* script = flow.activeScript;
    return script ? Placement{script->startPos, script->startRot} : Placement();
}

class PlacementRest : public RestoreObj {
  public:
    explicit PlacementRest(MoFlow& flow)
        : master(flow.master), before(PlacementOf(flow)), pathBefore(flow.master) {}

    void Restore(int isUndo) override {
        auto* rig = static_cast<KavMaster*>(master.Get());
        if (rig && isUndo) {
            after = PlacementOf(*rig->sources.moflow);
            pathAfter = FlowPaths(rig);
        }
        Place(before, pathBefore);
    }
    void Redo() override { Place(after, pathAfter); }
    int Size() override {
        auto* rig = static_cast<KavMaster*>(master.Get());
        // 0 if the start is where it was, as after a spinner was pressed and not moved. Without a
        // rig there is nothing to compare, and the record counts.
        return !rig || PlacementOf(*rig->sources.moflow) != before;
    }

  private:
    void Place(const Placement& placement, const FlowPaths& path) {
        auto* rig = static_cast<KavMaster*>(master.Get());
        if (!rig || !rig->sources.moflow->activeScript) return;
        MoFlow& flow = *rig->sources.moflow;
        // Leaves the path alone too, so a path that changed without the start being moved isn't
        // given back here.
        if (PlacementOf(flow) == placement) return;
        flow.activeScript->startPos = placement.position;
        flow.activeScript->startRot = placement.heading;
        flow.ComputeAnimation(0, 0);
        path.GiveBack(*rig);  // a crowd may have changed it
    }

    WeakReference master;
    Placement before, after;
    FlowPaths pathBefore, pathAfter;
};

// Whose clips a rig shares. Clips and scripts have records of their own.
class SharingRest : public RestoreObj {
  public:
    explicit SharingRest(MoFlow& flow) : master(flow.master), before(flow.sharedFlow) {}

    void Restore(int isUndo) override {
        auto* rig = static_cast<KavMaster*>(master.Get());
        if (rig && isUndo) after = rig->sources.moflow->sharedFlow;
        Share(before);
    }
    void Redo() override { Share(after); }

  private:
    void Share(GlobalMoFlow* shared) {
        auto* rig = static_cast<KavMaster*>(master.Get());
        if (!rig) return;
        rig->sources.moflow->Share(shared);
        // Clips and scripts come back through other records of the same step, so the dialogs wait
        // until all are restored. The weak reference is captured, not the pointer, since the rig
        // may be gone by then.
        theHold.WhenRestored([master = master] {
            auto* rig = static_cast<KavMaster*>(master.Get());
            if (rig) rig->sources.moflow->RefreshDialogs();
        });
    }

    WeakReference master;
    SharedFlowReference before, after;
};

// A rig that shows the flow, or one of its clips, has a record of its own, which brings its pose back and
// tells of it: it may have no keys. That is undone first, and so knows the pose that redo brings back.
void SaveUndoOfPlayedFlow(KavMaster& rig) {
    rig.modes.motionFlowMode ? SaveUndo(rig, 0) : SaveUndoOfHoldingRigs(rig);
}

}  // namespace

// The clips of a shared flow are in the scripts of other rigs too.
void MoFlow::PutUndo(int keepClipMotion, int placementOnly) {
    if (!master) return;
    BeginScriptedStep();
    if (!theHold.Holding()) return;
    const int parts = GlobalMoFlow::UndoScripts | (keepClipMotion ? GlobalMoFlow::UndoClipMotions : 0);
    // The cheap case: start and path are recorded without copying clips or scripts, and
    // keepClipMotion has no effect.
    if (placementOnly) {
        theHold.Put(new PlacementRest(*this));
    } else if (GlobalMoFlow* shared = sharedFlow) {
        // This also saves the poses of the participants; the call at the end then covers this rig,
        // whether or not it is one of them.
        shared->PutUndo(parts);
    } else {
        theHold.Put(new MoFlowRest(ClipOwner(*this), parts));
    }
    SaveUndoOfPlayedFlow(*master);
}

void MoFlow::Share(GlobalMoFlow* shared) {
    // Recorded before the assignment, since SharingRest reads the former flow from sharedFlow.
    // Sharing the same flow again records nothing but still clears the selection.
    if (master && sharedFlow != shared && theHold.Holding()) theHold.Put(new SharingRest(*this));
    sharedFlow = shared;
    copiedItems.clear();
    // Has to follow the assignment, so that the size fits the new clips. The bits stand for
    // indices, and one kept from the former flow would select an unrelated clip.
    selectedClips.Resize(NumSnippets());
    selectedClips.ClearAll();
}

void GlobalMoFlow::PutUndo(int parts) {
    if (!theHold.Holding() || undoSuppressed) return;
    theHold.Put(new MoFlowRest(ClipOwner(*this), parts));
    // The scripts recorded above are those of AllSharers(), the poses those of Participants().
    // Pose records are put after the flow's, as their undo has to come first.
    for (KavMaster* rig : Participants()) SaveUndoOfPlayedFlow(*rig);
}

}  // namespace kavel
