// Undo of motion flows: the whole flow before and after the edit, or only where the active script begins.
#include <utility>

#include "kavel/motionflow/flow_copy.h"
#include "kavel/motionflow/graph_dialog.h"
#include "kavel/motionflow/graph_settings.h"
#include "kavel/motionflow/moflow.h"
#include "kavel/motionflow/script_building.h"
#include "kavel/motionflow/script_page.h"
#include "kavel/plugin/master/master.h"
#include "kavel/ui/mode_buttons.h"
#include "platform/host/edit/hold.h"

namespace kavel {
namespace {

struct FlowSnapshot {
    void Take(MoFlow& flow, bool keepMotions);
    ClipList clips;
    std::vector<std::unique_ptr<Script>> scripts;
    int activeScript = 0;       // id
    std::vector<int> selected;  // ids
    int graphMode = 0;
    int editing = 0, graphEdit = 0, editItem = -1, editClip = 0;
};

void FlowSnapshot::Take(MoFlow& flow, bool keepMotions) {
    CopyClips(clips, flow.Clips(), keepMotions ? ClipMotions::Copy : ClipMotions::Leave);
    CopyScripts(scripts, flow.scripts, clips);
    activeScript = flow.activeScript ? flow.activeScript->id : 0;
    selected.clear();
    for (const auto& clip : flow.Clips())
        if (flow.IsSnippetSelected(clip.get())) selected.push_back(clip->id);
    graphMode = moflowGraphSettings.editingMode;
    editing = flow.editing;
    graphEdit = flow.graphEdit;
    editItem = flow.editItem;
    editClip = flow.editClip ? flow.editClip->id : 0;
}

struct Placement {
    Point3 position;
    float heading = 0;
    bool operator==(const Placement& other) const {
        return position == other.position && heading == other.heading;
    }
};

Placement PlacementOf(const Script& script) {
    return {script.startPos, script.startRot};
}

class MoFlowRest : public RestoreObj {
  public:
    MoFlowRest(MoFlow& flow, bool keepMotions, bool placementOnly)
        : master(flow.master), keepMotions(keepMotions), placementOnly(placementOnly) {
        if (!placementOnly) {
            before.Take(flow, keepMotions);
        } else if (flow.activeScript) {
            placedBefore = PlacementOf(*flow.activeScript);
        }
    }

    void Restore(int isUndo) override {
        MoFlow* flow = FindFlow();
        if (!flow) return;
        if (placementOnly) {
            if (isUndo && flow->activeScript) placedAfter = PlacementOf(*flow->activeScript);
            Place(*flow, placedBefore);
            return;
        }
        if (isUndo) after.Take(*flow, keepMotions);
        Apply(*flow, before, after);
    }
    void Redo() override {
        MoFlow* flow = FindFlow();
        if (!flow) return;
        placementOnly ? Place(*flow, placedAfter) : Apply(*flow, after, before);
    }

  private:
    MoFlow* FindFlow() {
        auto* rig = static_cast<KavMaster*>(master.Get());
        return rig ? rig->sources.moflow.get() : nullptr;
    }

    static void Place(MoFlow& flow, const Placement& placement) {
        if (!flow.activeScript || PlacementOf(*flow.activeScript) == placement) return;
        flow.activeScript->startPos = placement.position;
        flow.activeScript->startRot = placement.heading;
        flow.ComputeAnimation(0, 1);
    }

    // Clips that go keep their motion for the way back.
    static void Apply(MoFlow& flow, const FlowSnapshot& state, FlowSnapshot& left) {
        if (flow.editing) flow.graphEdit ? flow.EndGraphClipEdit(true, true) : flow.EndClipEdit(true, true);
        for (auto& gone : CopyClips(flow.Clips(), state.clips, ClipMotions::Leave))
            if (Snippet* copy = left.clips.GetSnippetById(gone->id)) copy->motion = std::move(gone->motion);
        for (const auto& clip : flow.Clips()) {
            const Snippet& saved = *state.clips.GetSnippetById(clip->id);
            if (saved.motion) CopyClipMotion(*clip, saved);
        }
        CopyScripts(flow.scripts, state.scripts, flow.Clips());
        flow.activeScript = nullptr;
        for (const auto& script : flow.scripts)
            if (script->id == state.activeScript) flow.activeScript = script.get();
        BitArray selection(flow.NumSnippets());
        for (int id : state.selected) selection.Set(flow.GetSnippetIndex(flow.Clips().GetSnippetById(id)));
        flow.SetSelSnippets(selection);
        if (state.editing) {
            Snippet* clip = flow.Clips().GetSnippetById(state.editClip);
            if (clip) flow.EditClip(*clip, state.graphEdit ? -1 : state.editItem);
        }
        ShowGraphMode(flow, state.graphMode);
        flow.ComputeAnimation(0, 1);
        flow.RefreshDialogs();
        UpdateModeButtons();
    }

    // Undo goes into and out of the definition of a script.
    static void ShowGraphMode(MoFlow& flow, int mode) {
        const bool defines = mode == PickClips;
        if (defines == IsDefiningScript() || !GetFlowPage(flow)) return;
        defines ? void(BeginScriptDefinition(flow, true)) : SetGraphMode(flow, mode, false);
    }

    WeakReference master;
    const bool keepMotions, placementOnly;
    FlowSnapshot before, after;
    Placement placedBefore, placedAfter;
};

}  // namespace

void MoFlow::PutUndo(int keepClipMotion, int placementOnly) {
    if (master && theHold.Holding()) theHold.Put(new MoFlowRest(*this, keepClipMotion, placementOnly));
}

}  // namespace kavel
