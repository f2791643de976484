/*
 * Keeps a group of scene nodes and the master clip that moves them in one parameter block, which
 * is made when it is first needed. After a scene was read, LinkAfterLoad sets the owner and joins
 * master and mixer, and then gives the waiting clips their sources. A change in the node table
 * comes in through NotifyRefChanged and ends either in a fresh look at the nodes that are left or
 * in the removal of the whole group. Changes of the name, and nodes that go, leave records in an
 * open hold.
 */
#include "kavel/hostmixer/clip_association.h"

#include <set>

#include "kavel/files/dialogs/file_dialogs.h"
#include "kavel/hostmixer/host_mixers.h"
#include "kavel/hostmixer/resources.h"
#include "kavel/mixer/commands/transition_editor.h"
#include "kavel/mixer/sources/reservoir.h"
#include "kavel/mixer/window/mixer_layout.h"
#include "kavel/mixer/window/mixer_main.h"
#include "kavel/motionflow/resources.h"
#include "kavel/plugin/class_descriptors.h"
#include "kavel/plugin/command_texts.h"
#include "kavel/plugin/resource_texts.h"
#include "kavel/plugin/resources.h"
#include "platform/host/base/tab.h"
#include "platform/host/core/class_desc.h"
#include "platform/host/edit/hold.h"
#include "platform/host/files/scene_stream.h"
#include "platform/host/scene/cloning.h"
#include "platform/host/scene/node.h"
#include "platform/host/scene/param_block.h"

namespace kavel {
namespace {

enum Parameter : int { kMasterTavoClip, kKavNode, kNodes };

ClassDesc2* Description() {
    return ClassDescriptor(PluginClass::ClipAssociation);
}

ParamBlockDesc2 parameters(
    0, "ClipAssociationParams", 0, Description(), ParamBlockDesc2::AUTO_CONSTRUCT, 0,
    {
        {.id = kMasterTavoClip,
         .name = "masterTavoClip",
         .type = ParamType::Target,
         .textId = text::MixedObjects},
        {.id = kKavNode, .name = "kavNode", .type = ParamType::Node, .textId = text::MixedObjects},
        {.id = kNodes,
         .name = "nodes",
         .type = ParamType::NodeTable,
         .flags = ParamDef::VARIABLE_SIZE,
         .textId = text::MixedObjects},
    });

}  // namespace

// Without an owner neither block nor master is made here: SetReference takes the block later, and
// LinkAfterLoad the owner.
ClipAssociation::ClipAssociation(TavoMotionClipMaster* owner) : owner(owner), mixer(this) {
    if (!owner) return;
    Description()->MakeAutoParamBlocks(this);
    CreateMasterTavoClip();
}

// For the methods that write. Those that only read test pblock instead and answer with null, 0 or
// nothing, so that a question never makes a block.
IParamBlock2* ClipAssociation::Block() {
    if (!pblock) Description()->MakeAutoParamBlocks(this);
    return pblock;
}

MasterTavoClip* ClipAssociation::GetMasterTavoClip() const {
    return pblock ? dynamic_cast<MasterTavoClip*>(pblock->Target(kMasterTavoClip)) : nullptr;
}

void ClipAssociation::CreateMasterTavoClip() {
    auto* const master = new MasterTavoClip;
    // The mixer is a member of this object, and the master just points to it. A master that was
    // read gets its pointer in LinkAfterLoad.
    master->mixer = &mixer;
    Block()->Set(kMasterTavoClip, master);
}

// ---- Nodes

int ClipAssociation::NumNodes() const {
    return pblock ? pblock->Count(kNodes) : 0;
}

void ClipAssociation::GetNodes(INodeTab& nodes) const {
    // What the table held before is dropped. Deleted nodes are put in as null, so that positions
    // agree with those of GetNode and IndexOfNode.
    nodes.SetCount(0);
    for (int i = 0; i < NumNodes(); ++i) {
        INode* const node = pblock->Node(kNodes, i);
        nodes.Append(1, &node);
    }
}

INode* ClipAssociation::GetNode(int i) const {
    return i >= 0 && i < NumNodes() ? pblock->Node(kNodes, i) : nullptr;
}

int ClipAssociation::IndexOfNode(INode* node) const {
    // Null is not looked for: it would match the entry of a deleted node and give its position
    // instead of -1.
    for (int i = 0; node && i < NumNodes(); ++i)
        if (pblock->Node(kNodes, i) == node) return i;
    return -1;
}

void ClipAssociation::ReplaceNodes(const INodeTab& nodes) {
    // Block() comes first because it makes a missing block; after it pblock can be used directly.
    Block()->Clear(kNodes);
    pblock->Append(kNodes, nodes.Count(), nodes.Data());
}

const std::string& ClipAssociation::GetMixerName() const {
    // The result is a reference, so the empty name has to outlive the call.
    static const std::string none;
    const MasterTavoClip* const master = GetMasterTavoClip();
    return master ? master->name : none;
}

void ClipAssociation::SetMixerName(const std::string& name) {
    if (MasterTavoClip* const master = GetMasterTavoClip()) master->name = name;
}

namespace {

// Holds the name that is not in use at the moment. After a change from "A" to "B" it has "A"; undo
// puts "A" back and keeps "B" for redo.
class NameRest : public RestoreObj {
  public:
    explicit NameRest(ClipAssociation& group) : group(&group), name(group.GetMixerName()) {}
    void Restore(int) override { Exchange(); }
    void Redo() override { Exchange(); }

  private:
    void Exchange() {
        auto* const named = static_cast<ClipAssociation*>(group.Get());
        if (!named) return;
        const std::string now = named->GetMixerName();
        named->SetMixerName(std::exchange(name, now));
        ShowOtherRows(GetMixerMain());
    }
    WeakReference group;
    std::string name;
};

}  // namespace

// To be called before SetMixerName, since the record copies the name that the group has now.
void ClipAssociation::PutNameUndo() {
    if (theHold.Holding()) theHold.Put(new NameRest(*this));
}

// ---- Sources

void ClipAssociation::ResolvePendingSources() {
    MasterTavoClip* const master = GetMasterTavoClip();
    // Taken out before the master is looked for: the list is empty afterwards in either case, and
    // a second call has nothing to do.
    const std::vector<PendingSource> pending = std::exchange(pendingSources, {});
    if (!master) return;
    const int promptMode = ResolveQuietPromptMode(AskUser);
    std::set<const TavoRsvrClip*> tried;  // what is wrong with a file is told once
    for (const PendingSource& wanted : pending) {
        const std::shared_ptr<TavoRsvrClip> source =
            GetReservoir().FindOrAddUnloadedTavoSource(wanted.animationFile, wanted.mapFile, *master);
        // A source that already has its clip keeps what it knows; the span from the scene is for
        // one that has none yet.
        if (!source->hostClip) source->formerSpan = wanted.span;
        // Two clips with the same source have its file tried once, by the first of them. Both
        // still get the source below, whatever came of the try.
        if (tried.insert(source.get()).second)
            GetReservoir().FindOrAddTavoSource(wanted.animationFile, wanted.mapFile, *master, promptMode,
                                               wanted.span);
        mixer.ForEachClip([&](MXclip& clip) {
            if (clip.id == wanted.clip) clip.source = source;
        });
    }
    mixer.SetDirty(true);
}

void ClipAssociation::LinkAfterLoad(TavoMotionClipMaster& holder) {
    owner = &holder;
    MasterTavoClip* const master = GetMasterTavoClip();
    // Without a master the pending sources stay in the list.
    if (!master) return;
    master->mixer = &mixer;
    master->RemapAfterLoad();
    ResolvePendingSources();
}

// ---- In the scene

unsigned ClipAssociation::SuperClassID() {
    return SUPER_CLASS_REFERENCE_TARGET;
}

void ClipAssociation::GetClassName(CStr& name) {
    name = LoadResourceCStr(text::MixedGroup);
}

ReferenceTarget* ClipAssociation::GetReference(int i) {
    return i == 0 ? pblock : nullptr;
}

void ClipAssociation::SetReference(int i, ReferenceTarget* target) {
    if (i == 0) pblock = dynamic_cast<IParamBlock2*>(target);
}

int ClipAssociation::NotifyRefChanged(Interval, ReferenceTarget* target, unsigned, int message) {
    if (message == MESSAGE_CHANGED) Description()->InvalidateUI(&parameters);
    // The block is asked which parameter changed last, because a node can also stand in a
    // parameter outside the table, and losing that one must not remove the group.
    if (message == MESSAGE_NODE_ENTRY_EMPTIED && target == pblock && pblock->LastChanged() == kNodes)
        RemoveWhenEmpty();
    return REFERENCE_SUCCEEDED;
}

void ClipAssociation::ShowPresentNodes() {
    mixer.SetDirty(true);  // others may keep beside one that went or came back
    UpdateTransitionEditors(GetMixerMain(), true);
}

namespace {

// Of a step that deletes a node. The others are looked at when all of it is taken back, or done again.
class PresentNodesRest : public RestoreObj {
  public:
    explicit PresentNodesRest(ClipAssociation& group) : group(&group) {}
    void Restore(int) override { Show(); }
    void Redo() override { Show(); }

  private:
    void Show() {
        // In the middle of undo other nodes may not be back yet. The weak reference is copied into
        // the function, which runs later, when the group may be gone.
        theHold.WhenRestored([group = group] {
            if (auto* const shown = static_cast<ClipAssociation*>(group.Get())) shown->ShowPresentNodes();
        });
    }
    WeakReference group;
};

}  // namespace

// Its last node was deleted: nothing is left to mix. Undo brings both back.
void ClipAssociation::RemoveWhenEmpty() {
    // One live node is enough to keep the group: with entries null, A, null it stays, and the
    // method returns at A.
    for (int i = 0; i < NumNodes(); ++i)
        if (pblock->Node(kNodes, i)) {
            if (theHold.Holding()) theHold.Put(new PresentNodesRest(*this));
            return ShowPresentNodes();
        }
    // While undo or redo runs its records, no new step may be begun.
    if (!owner || theHold.RunningRecords()) return;
    const PluginCall keepsThis;
    theHold.Begin();
    // Lies between Begin and AcceptUndo, so that the removal is a step that the user can take
    // back. No member is used after it, as the group no longer belongs to its owner.
    owner->RemoveClipAssociation(*this, true);
    AcceptUndo(text::Delete);
    UpdateLayout(GetMixerMain(), false);
}

IOResult ClipAssociation::Save(ISave* save) {
    mixer.SaveScene(*save);
    return IO_OK;
}

IOResult ClipAssociation::Load(ILoad* load) {
    // Sources left from an earlier reading would otherwise be given to clips that happen to have
    // the same ids.
    pendingSources.clear();
    return mixer.LoadScene(*load);
}

// The copy is made by the owner, so without one there is none. A mixer "Walk" gives "WalkClone".
// The nodes are entered afterwards through ReplaceNodes, with null entries kept, so that positions
// are the same in both groups.
ReferenceTarget* ClipAssociation::Clone(RemapDir& remap) {
    if (!owner) return nullptr;
    ClipAssociation& copy = owner->CreateClipAssociation(GetMixerName() + "Clone", INodeTab());
    INodeTab nodes;
    GetNodes(nodes);
    copy.ReplaceNodes(nodes);  // not moved by it
    BaseClone(this, &copy, remap);
    return &copy;
}

}  // namespace kavel
