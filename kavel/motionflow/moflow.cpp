/*
 * Keeps the scripts and clips of a rig's flow, and changes both lists so that the pointers and
 * places which refer to them stay valid. Scripts are owned here, while clips are reached through
 * Clips(), since they may belong to a flow that several rigs share. Edits put the former state
 * into the hold before they touch a list, then mend references, selection and windows. CopyFlowOf,
 * DeleteAllScripts and DeleteAllSnippets store no undo themselves.
 */
#include "kavel/motionflow/moflow.h"

#include <algorithm>
#include <cstring>

#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/motionflow/clip_files.h"
#include "kavel/motionflow/flow_copy.h"
#include "kavel/motionflow/resources.h"
#include "kavel/motionflow/shared_flow.h"
#include "kavel/plugin/command_texts.h"
#include "kavel/plugin/master/master.h"
#include "kavel/plugin/modes/record_placement.h"
#include "kavel/plugin/undo/rig_undo.h"
#include "platform/host/edit/hold.h"
#include "platform/windows/runtime.h"

namespace kavel {
namespace {

// Joins a hold that is already open, so that nested edits become part of the caller's undo step.
void BeginHold() {
    if (!theHold.Holding()) theHold.Begin();
}

}  // namespace

MoFlow::MoFlow(KavMaster* master) : master(master) {}

MoFlow::~MoFlow() = default;

void MoFlow::AttachToMaster(KavMaster& owner) {
    master = &owner;
    SaveRecordMatrixToMaster(owner);
    editing = 0;
}

IKavMaster12* MoFlow::GetKavMaster() {
    return master;
}

// Scripts.

Script* MoFlow::GetScript(int index) {
    return index >= 0 && index < NumScripts() ? scripts[index].get() : nullptr;
}

int MoFlow::GetScriptIndex(Script* script) {
    for (int i = 0; i < NumScripts(); ++i)
        if (scripts[i].get() == script) return i;
    return -1;
}

// The share is taken first because Clips() depends on it, and the copied scripts are given that
// list for their items.
void MoFlow::CopyFlowOf(MoFlow& other) {
    sharedFlow = other.sharedFlow;
    if (!sharedFlow) CopyClips(ownClips, other.ownClips, ClipMotions::Copy);
    CopyScripts(scripts, other.scripts, Clips());
    // The other flow's pointer would name a script that it owns, so the active one is carried over
    // by place. Without one, -1 gives null.
    activeScript = GetScript(other.GetScriptIndex(other.activeScript));
}

void MoFlow::SetActiveScript(Script* script) {
    if (script != activeScript) {
        PutUndo(0, 0);
        // Must run while activeScript is still the former one, as editItem counts in its items.
        EndItemEdit();
    }
    activeScript = script;
    MarkActiveTransitions(1);
}

int MoFlow::AddScript(const char* name, int makeActive) {
    BeginHold();
    PutUndo(0, 0);
    auto script = std::make_unique<Script>();
    script->name.assign(name, strnlen(name, kMaxScriptNameLength));
    if (makeActive) activeScript = script.get();
    // Stops at the first greater name, so an equal name goes behind its likes: "B" added to "A",
    // "B", "C" gets place 2.
    const auto place = std::find_if(scripts.begin(), scripts.end(), [&](const auto& other) {
        return _mbscmp(other->name.c_str(), script->name.c_str()) > 0;
    });
    const int index = int(place - scripts.begin());
    scripts.insert(place, std::move(script));
    return index;
}

void MoFlow::DeleteScript(int index) {
    if (!GetScript(index)) return;
    BeginHold();
    PutUndo(0, 0);
    EndItemEdit();
    // Layers in other scripts may point to this one; they are cleared while it still exists to
    // compare with.
    for (const auto& script : scripts)
        for (const auto& layer : script->layers)
            if (layer->script == scripts[index].get()) layer->script = nullptr;
    scripts.erase(scripts.begin() + index);
    activeScript = GetScript(0);
    ActivateTransitions();
    UpdateGraph();
}

void MoFlow::RemoveScript(Script* script) {
    const int index = GetScriptIndex(script);
    if (index < 0) return;
    // Opened here, so that DeleteScript finds a hold and adds to it. An unknown script returns
    // earlier and leaves none open.
    theHold.Begin();
    if (master) SaveUndo(*master, 0);
    DeleteScript(index);
    AcceptUndo(text::Delete);
}

void MoFlow::DeleteAllScripts() {
    activeScript = nullptr;
    scripts.clear();
}

// Clips.

int MoFlow::NumSelSnippets() {
    int count = 0;
    for (int i = 0; i < NumSnippets(); ++i) count += selectedClips.Test(i);
    return count;
}

bool MoFlow::IsSnippetSelected(Snippet* clip) {
    return selectedClips.Test(GetSnippetIndex(clip));
}

void MoFlow::SelectOnly(Snippet* clip) {
    selectedClips.Resize(NumSnippets());
    selectedClips.Set(GetSnippetIndex(clip));
}

Snippet* MoFlow::AddSnippetFromRecord(const char* file, OwnedMotion motion, int x, int y) {
    PutUndo(0, 0);
    auto clip = std::make_unique<Snippet>();
    clip->SetPos(x, y);
    clip->clipName = Clips().MakeNewClipName();
    clip->fileName = IAssetManager::Get().AssetFor(file);
    clip->SetMotion(std::move(motion));
    // The range comes from the motion, which must therefore be set by now and not be null.
    clip->start = clip->motion->motionStartFrame;
    clip->end = clip->motion->motionEndFrame;
    Snippet& added = Clips().AddInFront(std::move(clip));
    // The new clip in front shifts all places, so the former selection bits no longer fit.
    SelectOnly(&added);
    if (sharedFlow) sharedFlow->ShareClips(*this);
    UpdateGraphButtons();
    return &added;
}

Snippet* MoFlow::NewSnippet(const char* file, int x, int y, int load, int redraw) {
    Snippet* clip = AddSnippetFromRecord(file, MakeClipMotion(*this), x, y);
    if (load) LoadSnippetMotion(*clip);
    if (redraw) UpdateGraph();
    RefreshRolloutButtons();
    return clip;
}

Snippet* MoFlow::NewEmptySnippet(int x, int y, int redraw) {
    return NewSnippet("", x, y, 0, redraw);
}

void MoFlow::DeleteSnippet(Snippet* clip) {
    const int index = GetSnippetIndex(clip);
    if (index < 0) return;
    if (sharedFlow) sharedFlow->EndClipEdits();
    if (editClip == clip) EndAnyClipEdit();
    BeginHold();
    PutUndo(1, 0);
    for (const auto& script : scripts)
        for (ScriptItem& item : script->items)
            if (item.snippet == clip) item.snippet = nullptr;
    // Bits behind the gap move down by one: with four clips and place 1 deleted, new places 0, 1,
    // 2 take old bits 0, 2, 3.
    BitArray selection(NumSnippets() - 1);
    for (int i = 0; i < selection.Size(); ++i)
        if (selectedClips.Test(i < index ? i : i + 1)) selection.Set(i);
    Clips().DeleteSnippet(index);
    selectedClips = selection;
    if (sharedFlow) sharedFlow->ShareClips(*this);
}

void MoFlow::DeleteSelectedSnippets() {
    DropClipboardOfSelectedClips();
    // Runs from the end, because each deletion shifts only the places behind it, which are done.
    for (int i = NumSnippets() - 1; i >= 0; --i)
        if (selectedClips.Test(i)) DeleteSnippet(GetSnippet(i));
    UpdateGraphButtons();
    RefreshRolloutButtons();
}

void MoFlow::DeleteAllSnippets() {
    // Items stay in their scripts without a clip, so none points to a deleted one.
    for (const auto& script : scripts)
        for (ScriptItem& item : script->items) item.snippet = nullptr;
    Clips().DeleteAllSnippets();
    selectedClips.Resize(0);
}

}  // namespace kavel
