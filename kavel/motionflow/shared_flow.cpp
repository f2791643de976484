/*
 * Keeps a list of clips and a figure that several rigs use together, and looks after who takes
 * part. A participant's MoFlow points here, which makes Clips() give the shared list, and its node
 * stands in the kRigs table; Join and Leave change the pointer, ListParticipant and
 * RemoveParticipants the table. Scripts stay with the rigs but point to the shared clips, so
 * whoever removes clips must also delete or clear the scripts that play them.
 */
#include "kavel/motionflow/shared_flow.h"

#include <algorithm>
#include <cstring>
#include <iterator>
#include <utility>

#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/motionflow/resources.h"
#include "kavel/motionflow/windows/flow_windows.h"
#include "kavel/motionflow/windows/graph_dialog.h"
#include "kavel/motionflow/windows/script_page.h"
#include "kavel/plugin/class_descriptors.h"
#include "kavel/plugin/master/change_notification.h"
#include "kavel/plugin/master/living_masters.h"
#include "kavel/plugin/master/master.h"
#include "kavel/plugin/master/motion_range.h"
#include "kavel/plugin/master/rig_lookup.h"
#include "kavel/plugin/modes/mode_steps.h"
#include "kavel/plugin/modes/motion_modes.h"
#include "kavel/plugin/resource_texts.h"
#include "kavel/plugin/resources.h"
#include "kavel/ui/motion_panel.h"
#include "platform/host/core/class_desc.h"
#include "platform/host/scene/cloning.h"
#include "platform/host/scene/node.h"
#include "platform/host/scene/param_block.h"
#include "platform/windows/runtime.h"

namespace kavel {
namespace {

// The numbers are the ids in the description below; kFigureLoaded is repeated as a constant in
// shared_figure.cpp.
enum Parameter { kName, kFigureLoaded, kRigs };

// The graph's title shows the name.
class GMFLnameAccessor : public PBAccessor {
  public:
    void Set(Value&, ReferenceMaker*, int, int) override { SetGraphTitle(); }
} nameAccessor;

ParamBlockDesc2 description(0, "SharedMoflowParams", 0, ClassDescriptor(PluginClass::GlobalMoFlow),
                            ParamBlockDesc2::AUTO_CONSTRUCT, 0,
                            {
                                {.id = kName,
                                 .name = "name",
                                 .type = ParamType::Text,
                                 .textId = text::MotionParameters,
                                 .accessor = &nameAccessor},
                                {.id = kFigureLoaded,
                                 .name = "figFileLoaded",
                                 .type = ParamType::OnOff,
                                 .flags = ParamDef::RESET_TO_DEFAULT,
                                 .textId = text::MotionParameters},
                                {.id = kRigs,
                                 .name = "Kavels",
                                 .type = ParamType::NodeTable,
                                 .flags = ParamDef::VARIABLE_SIZE,
                                 .textId = text::MotionParameters},
                            });

MoFlow& FlowOf(KavMaster& master) {
    return *master.sources.moflow;
}

// Many rigs change, and the views show it once.
class OneRedraw {
  public:
    OneRedraw() { GetCOREInterface()->HoldRedraw(); }
    // Runs when the caller's scope ends, thus after its AcceptUndo, and shows the finished state.
    ~OneRedraw() {
        RedrawNow();
        GetCOREInterface()->ReleaseRedraw();
    }
    OneRedraw(const OneRedraw&) = delete;
    OneRedraw& operator=(const OneRedraw&) = delete;
};

}  // namespace

// ---- A rig's view of it

SharedFlowReference& SharedFlowReference::operator=(GlobalMoFlow* shared) {
    flow = WeakReference(shared);
    return *this;
}

SharedFlowReference::operator GlobalMoFlow*() const {
    return static_cast<GlobalMoFlow*>(flow.Get());
}

// Looked up at each call: a reference kept from before the rig joined or left would still mean the
// other list.
ClipList& MoFlow::Clips() {
    GlobalMoFlow* shared = sharedFlow;
    return shared ? shared->clips : ownClips;
}

std::vector<MoFlow*> MoFlow::Sharers() {
    std::vector<MoFlow*> flows = {this};
    if (const GlobalMoFlow* shared = sharedFlow)
        for (KavMaster* rig : shared->Participants())
            if (&FlowOf(*rig) != this) flows.push_back(&FlowOf(*rig));
    return flows;
}

// ---- Scene object

GlobalMoFlow::GlobalMoFlow() : figure(std::make_unique<SkeletonRecord>(true, false)) {
    // Making the object's own parameters is no step to undo. The block has to exist before
    // SetName, which does nothing without one.
    const SuspendedHold noEdit;
    ClassDescriptor(PluginClass::GlobalMoFlow)->MakeAutoParamBlocks(this);
    SetName(LoadResourceCStr(text::SharedFlowName).Data());
}

GlobalMoFlow::~GlobalMoFlow() {
    // Goes first, as Participants() reads the table in the parameter block, which is a reference
    // that the next line drops.
    for (KavMaster* master : Participants()) Leave(*master);
    DeleteAllRefsFromMe();
}

std::string GlobalMoFlow::GetName() const {
    return parameters ? parameters->Text(kName) : "";
}

void GlobalMoFlow::SetName(const char* name) {
    if (parameters) parameters->Set(kName, name);
}

void GlobalMoFlow::GetClassName(CStr& name) {
    name = LoadResourceCStr(text::SharedMotionFlowClass);
}

// Rigs that are gone leave the list; undo brings them back.
int GlobalMoFlow::NotifyRefChanged(Interval, ReferenceTarget* target, unsigned, int message) {
    if (message != MESSAGE_CHANGED || !parameters) return REFERENCE_SUCCEEDED;
    // While undo or redo runs, its records restore the table, so nothing is taken out here. The
    // loop goes backward: removing entry 1 moves entry 2 into its place, where a forward loop
    // would skip it.
    if (target == parameters && parameters->LastChanged() == kRigs && !theHold.RunningRecords())
        for (int i = parameters->Count(kRigs) - 1; i >= 0; --i)
            if (!parameters->Node(kRigs, i)) parameters->Remove(kRigs, i, 1);
    ClassDescriptor(PluginClass::GlobalMoFlow)->InvalidateUI(&description);
    return REFERENCE_SUCCEEDED;
}

// Clips aren't copied.
ReferenceTarget* GlobalMoFlow::Clone(RemapDir& remap) {
    auto* copy = new GlobalMoFlow;
    copy->ReplaceReference(0, remap.CloneRef(parameters));
    BaseClone(this, copy, remap);
    return copy;
}

// ---- Participants

std::vector<KavMaster*> GlobalMoFlow::Participants() const {
    // A fresh vector, so callers may change the table while they loop over it. Nodes without a
    // master are passed over, so an index here need not be one in kRigs.
    std::vector<KavMaster*> rigs;
    for (int i = 0; parameters && i < parameters->Count(kRigs); ++i)
        if (KavMaster* master = GetComNodeMaster(parameters->Node(kRigs, i))) rigs.push_back(master);
    return rigs;
}

std::vector<KavMaster*> GlobalMoFlow::AllSharers() const {
    std::vector<KavMaster*> rigs;
    // Asks the living rigs instead of the table, as a deleted rig has left the table but may still
    // point here.
    std::ranges::copy_if(LivingMasters(), std::back_inserter(rigs),
                         [this](KavMaster* master) { return FlowOf(*master).sharedFlow == this; });
    return rigs;
}

void GlobalMoFlow::Join(KavMaster& master) {
    FlowOf(master).Share(this);
}

// Leaves the entry in kRigs alone; RemoveParticipants takes that out. The scripts are deleted
// while the rig still shares the flow, because they play its clips.
void GlobalMoFlow::Leave(KavMaster& master) {
    MoFlow& flow = FlowOf(master);
    if (flow.sharedFlow != this) return;
    EndClipEditing(master);
    flow.DeleteAllScripts();
    flow.Share(nullptr);
}

void GlobalMoFlow::ListParticipant(KavMaster& master) {
    INode* node = master.GetNode(part::Horizontal, 0);
    if (!parameters || !node || std::ranges::count(Participants(), &master) > 0) return;
    int place = 0;
    // Goes behind equal names. strcmp puts capitals first: with A and C in the table, B gets place
    // 1 and b gets place 2.
    while (place < parameters->Count(kRigs) &&
           std::strcmp(parameters->Node(kRigs, place)->Name(), node->Name()) <= 0)
        ++place;
    parameters->Insert(kRigs, place, 1, &node);
}

void GlobalMoFlow::AddParticipants(const std::vector<KavMaster*>& rigs, bool checkFigures) {
    if (rigs.empty() || !parameters) return;
    theHold.Begin();
    // Asked before the loop fills the table. The first rigs may bring their figure, to which the
    // clips are then refitted, so figure and clip motions are saved.
    const bool isFirst = Participants().empty();
    if (isFirst) PutUndo(UndoFigure | UndoClipMotions);
    for (KavMaster* master : rigs) {
        INode* node = master->GetNode(part::Horizontal, 0);
        MoFlow& flow = FlowOf(*master);
        if (!node || flow.sharedFlow == this) continue;
        if (flow.sharedFlow) flow.sharedFlow->RemoveParticipant(*master);
        flow.EndAnyClipEdit();
        // Saved before the rig's scripts and clips go. They must go before Join, after which
        // Clips() means the shared list and no longer the rig's own.
        flow.PutUndo(1, 0);
        flow.DeleteAllScripts();
        flow.DeleteAllSnippets();
        Join(*master);
        ListParticipant(*master);
        flow.ComputeAnimation(0, 0);
        flow.RefreshDialogs();
    }
    // The first by name gives the figure, not the first in rigs. The table can still be empty here
    // if the loop passed over every rig.
    if (checkFigures && isFirst && !Participants().empty()) TakeFigureFrom(*Participants().front());
    AcceptUndo(text::AddRigsToSharedFlow);
    // Comes after AcceptUndo, so that the hold isn't open while the message box waits.
    if (checkFigures) CheckFigures(false);
}

void GlobalMoFlow::RemoveParticipants(const std::vector<KavMaster*>& rigs) {
    if (rigs.empty() || !parameters) return;
    theHold.Begin();
    PutUndo(UndoScripts);
    for (KavMaster* master : rigs) {
        if (FlowOf(*master).sharedFlow != this) continue;
        Leave(*master);
        for (int i = parameters->Count(kRigs) - 1; i >= 0; --i)
            if (GetComNodeMaster(parameters->Node(kRigs, i)) == master) parameters->Remove(kRigs, i, 1);
        FlowOf(*master).ComputeAnimation(0, 0);
        FlowOf(*master).RefreshDialogs();
    }
    AcceptUndo(text::RemoveRigsFromSharedFlow);
}

void GlobalMoFlow::UpdateParticipants() {
    for (KavMaster* master : Participants())
        if (!master->records.record->figureMode) FlowOf(*master).ComputeScriptAnimation();
}

void GlobalMoFlow::EnterMotionFlowModeAll() {
    const OneRedraw redraw;
    theHold.Begin();
    for (KavMaster* master : Participants()) EnterMotionFlowMode(*master);
    AcceptUndo(text::AllIntoMotionFlowMode);
}

void GlobalMoFlow::ExitMotionFlowModeAll() {
    const OneRedraw redraw;
    theHold.Begin();
    for (KavMaster* master : Participants())
        if (!IsInPanel(*master)) ExitMotionFlowMode(*master);
    AcceptUndo(text::AllOutOfMotionFlowMode);
}

// Takes the first participant that is in motion flow mode and has a flow page; null if there is
// none, so callers check.
MoFlow* GlobalMoFlow::FindEditor() const {
    for (KavMaster* master : Participants())
        if (master->modes.motionFlowMode && GetFlowPage(FlowOf(*master))) return &FlowOf(*master);
    return nullptr;
}

// ---- Clips

void GlobalMoFlow::ShareClips(const MoFlow& editor) {
    const auto isGone = [this](const Snippet* clip) { return clip && clips.GetSnippetIndex(clip) < 0; };
    // Includes deleted rigs, since undo may bring them back with scripts that point to clips no
    // longer in the list. A script item keeps its place with a null snippet, where UsableClip ends
    // the script; copied items are dropped.
    for (KavMaster* master : AllSharers()) {
        MoFlow& flow = FlowOf(*master);
        if (&flow == &editor) continue;
        flow.selectedClips = editor.selectedClips;
        std::erase_if(flow.copiedItems, [&](const ScriptItem& item) { return isGone(item.snippet); });
        for (const auto& script : flow.scripts)
            for (ScriptItem& item : script->items)
                if (isGone(item.snippet)) item.snippet = nullptr;
    }
}

void GlobalMoFlow::EndClipEdits() {
    for (KavMaster* master : Participants()) FlowOf(*master).EndAnyClipEdit();
}

// All participants lose their scripts, which play clips that are no more.
void GlobalMoFlow::ReplaceClips(std::vector<std::unique_ptr<Snippet>> list) {
    // Assign replaces the clips, so open edits and the scripts that point to the old ones go
    // first.
    EndClipEdits();
    for (KavMaster* master : AllSharers()) FlowOf(*master).DeleteAllScripts();
    clips.Assign(std::move(list));
    clips.ClearActiveTransitions();
    for (KavMaster* master : AllSharers()) Join(*master);
}

// ---- The graph's selection, which is that of the rig in the motion panel

std::vector<std::vector<bool>> GlobalMoFlow::MarkScriptsUsingSelection(const MoFlow& editor) {
    std::vector<std::vector<bool>> marked;
    for (KavMaster* master : Participants()) {
        MoFlow& flow = FlowOf(*master);
        // The count below takes no argument and goes by the flow's own selection, so the editor's
        // has to be copied over before it.
        if (&flow != &editor) flow.selectedClips = editor.selectedClips;
        // Rows follow the order of Participants(). AskAboutScripts and DeleteGraphSelection pair
        // them by index, so the participants must stay the same in between.
        marked.push_back(flow.CountScriptsUsingSelection());
    }
    return marked;
}

// ask: whether they may be deleted.
bool GlobalMoFlow::AskAboutScripts(const std::vector<std::vector<bool>>& marked, bool ask) const {
    std::string names;
    const std::vector<KavMaster*> rigs = Participants();
    for (std::size_t i = 0; i < rigs.size(); ++i)
        if (std::find(marked[i].begin(), marked[i].end(), true) != marked[i].end())
            names += std::string(rigs[i]->GetRootName()) + ": " +
                     FlowOf(*rigs[i]).FormatAffectedScriptNames(marked[i]);
    return TellScriptsUsingSelection(names, ask);
}

void GlobalMoFlow::ReportScriptsUsingSelection() {
    if (const MoFlow* editor = FindEditor()) AskAboutScripts(MarkScriptsUsingSelection(*editor), false);
}

void GlobalMoFlow::DeleteGraphSelection() {
    MoFlow* editor = FindEditor();
    if (!editor || editor->editing) return;
    const std::vector<std::vector<bool>> marked = MarkScriptsUsingSelection(*editor);
    // Asked before the hold opens, so a refusal leaves no undo step.
    if (!AskAboutScripts(marked, true)) return;
    theHold.Begin();
    PutUndo(UndoClipMotions | UndoScripts);
    // PutUndo has saved the clips and the scripts as a whole, so the steps below need to add
    // nothing. No return may come before the flag is cleared again, or later edits would go
    // unsaved.
    undoSuppressed = true;
    EndClipEdits();
    const std::vector<KavMaster*> rigs = Participants();
    // Scripts go before the clips they play. ShareClips then clears what other sharers still hold
    // of those clips, and the paths are computed after that, from the scripts that remain.
    for (std::size_t i = 0; i < rigs.size(); ++i) FlowOf(*rigs[i]).DeleteAffectedScripts(marked[i], 0);
    editor->DeleteSelectedSnippets();
    for (const auto& clip : clips) clip->DeleteSelectedTransitions(editor);
    ShareClips(*editor);
    editor->MarkActiveTransitions(0);
    UpdateParticipants();
    ExtendAnimRangeToMotion(*editor->master);
    undoSuppressed = false;
    AcceptUndo(text::Delete);
    editor->RefreshDialogs();
    RedrawNow();
}

}  // namespace kavel
