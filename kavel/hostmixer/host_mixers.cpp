/*
 * Keeps the scene's object mixers in a list within a parameter block, and creates, finds, moves
 * and deletes them there. One manager, reached through a pointer shared by the whole file, serves
 * the present scene and has an entry in the track view's tree. Host notifications drive the rest:
 * the mixers are deleted before another scene takes over, the manager is ensured again afterwards,
 * and during a merge extra references hold the mixers so that lost ones can be put back. Steps
 * that change the list also enter undo objects, which reach it through the same shared pointer.
 */
#include "kavel/hostmixer/host_mixers.h"

#include <algorithm>

#include "kavel/hostmixer/clip_map_repair.h"
#include "kavel/hostmixer/resources.h"
#include "kavel/hostmixer/track_controllers.h"
#include "kavel/mixer/window/displayed_rigs.h"
#include "kavel/mixer/window/mixer_colours.h"
#include "kavel/mixer/window/mixer_layout.h"
#include "kavel/mixer/window/mixer_main.h"
#include "kavel/plugin/class_descriptors.h"
#include "kavel/plugin/resource_texts.h"
#include "kavel/plugin/resources.h"
#include "kavel/plugin/undo/listed_rest.h"
#include "platform/host/core/class_desc.h"
#include "platform/host/core/core_interface.h"
#include "platform/host/core/notify.h"
#include "platform/host/edit/hold.h"
#include "platform/host/files/scene_stream.h"
#include "platform/host/scene/cloning.h"
#include "platform/host/scene/node.h"
#include "platform/host/scene/param_block.h"
#include "platform/host/track_view/track_tree.h"

namespace kavel {
namespace {

constexpr int kAssociations = 0;  // the block's only parameter

// Must match the switch in OnNotification: a code that is handled there but not registered here
// never arrives.
constexpr int kNotifications[] = {NOTIFY_HOST_CLOSING, NOTIFY_BEFORE_RESET, NOTIFY_BEFORE_OPEN,
                                  NOTIFY_BEFORE_NEW,   NOTIFY_AFTER_RESET,  NOTIFY_AFTER_NEW,
                                  NOTIFY_AFTER_OPEN,   NOTIFY_BEFORE_MERGE, NOTIFY_AFTER_MERGE,
                                  NOTIFY_BEFORE_CLONE, NOTIFY_AFTER_CLONE,  NOTIFY_NODE_RENAMED};

ClassDesc2* Description() {
    return ClassDescriptor(PluginClass::TavoMotionClipMaster);
}

// Built while statics are initialised, so Description() has to work that early. The 0 after
// AUTO_CONSTRUCT is the reference number that GetReference and SetReference use for the block.
ParamBlockDesc2 parameters(0, "TavoMotionClipParams", 0, Description(), ParamBlockDesc2::AUTO_CONSTRUCT, 0,
                           {{.id = kAssociations,
                             .name = "clipassociations",
                             .type = ParamType::TargetTable,
                             .flags = ParamDef::VARIABLE_SIZE,
                             .textId = text::MixedGroup}});

// A plain pointer, not a reference: EnsureTavoMotionClipMaster sets it and the destructor clears
// it.
TavoMotionClipMaster* present = nullptr;  // of the present scene

// Of a step in which mixers come, go or change places.
class RowsRest : public RestoreObj {
  public:
    void Restore(int) override { ShowOtherRows(GetMixerMain()); }
    void Redo() override { ShowOtherRows(GetMixerMain()); }
};

void PutRowsUndo() {
    if (theHold.Holding()) theHold.Put(new RowsRest);
}

// Both functions look up the manager when they are called, so an undo works on the one that is
// there then. Without a manager the first gives null.
const ListedRest::List list = {[] { return present ? present->ParamBlockAt(0) : nullptr; },
                               [](ReferenceTarget& mixer, bool isListed) {
                                   // The cast holds because only a ClipAssociation is ever put
                                   // with this list.
                                   present->SetListed(static_cast<ClipAssociation&>(mixer), isListed);
                               }};

}  // namespace

TavoMotionClipMaster* FindTavoMotionClipMaster() {
    return present;
}

TavoMotionClipMaster* GetTavoMotionClipMaster() {
    if (!present) EnsureTavoMotionClipMaster();
    return present;
}

// May be called repeatedly. The object and its entry in the tree are tested separately, so a
// manager that exists but has no entry gets one again.
void EnsureTavoMotionClipMaster() {
    if (!present) present = new TavoMotionClipMaster;
    ITrackViewNode* const root = GetCOREInterface()->TrackViewRoot();
    if (!root->HasItem(TAVO_MOTION_CLIP_MASTER_CLASS_ID))
        root->AddItem(present, "Tavo MotionClip Manager", TAVO_MOTION_CLIP_MASTER_CLASS_ID);
}

TavoMotionClipMaster::TavoMotionClipMaster() {
    for (const int code : kNotifications) RegisterNotification(OnNotification, this, code);
    Description()->MakeAutoParamBlocks(this);
}

TavoMotionClipMaster::~TavoMotionClipMaster() {
    // A copy made by Clone can be destroyed too, and must not clear the pointer to the manager in
    // use.
    if (present == this) present = nullptr;
    // Comes before the references go, so that no notification reaches a manager that is being
    // taken apart.
    UnRegisterNotification(OnNotification, this);
    // Has to be done here, while this class's own GetReference and SetReference still answer; in
    // the base destructor they no longer would.
    DeleteAllRefsFromMe();
}

// For code that adds entries: it makes a missing block anew. Code that only reads uses pblock and
// takes a missing block for an empty list.
IParamBlock2* TavoMotionClipMaster::Block() {
    if (!pblock) Description()->MakeAutoParamBlocks(this);
    return pblock;
}

// ---- The mixers

int TavoMotionClipMaster::NumClipAssociations() const {
    return pblock ? pblock->Count(kAssociations) : 0;
}

// Null means an index out of range, but also an entry that is empty or of another type, so a
// caller that counts up to NumClipAssociations must test each result.
ClipAssociation* TavoMotionClipMaster::GetClipAssociation(int i) const {
    return i >= 0 && i < NumClipAssociations()
               ? dynamic_cast<ClipAssociation*>(pblock->Target(kAssociations, i))
               : nullptr;
}

ClipAssociation* TavoMotionClipMaster::FindByName(const std::string& name) const {
    ClipAssociation* found = nullptr;
    ForEach([&](ClipAssociation& group) {
        // ForEach runs to the end, so this test is what lets the first of several mixers with the
        // same name win.
        if (!found && group.GetMixerName() == name) found = &group;
    });
    return found;
}

ClipAssociation* TavoMotionClipMaster::FindByNode(INode* node) const {
    ClipAssociation* found = nullptr;
    ForEach([&](ClipAssociation& group) {
        if (!found && group.IndexOfNode(node) >= 0) found = &group;
    });
    return found;
}

ClipAssociation& TavoMotionClipMaster::Create(const std::string& name, const INodeTab& nodes,
                                              const std::vector<TrackKey>& tracks) {
    auto* const association = new ClipAssociation(this);
    association->SetMixerName(name);
    association->mixer.colour = int(NextMixerColour());
    association->ReplaceNodes(nodes);
    ReferenceTarget* const entry = association;
    PutRowsUndo();
    ListedRest::Put(list, *association, true);
    Block()->Append(kAssociations, 1, &entry);
    // Comes last, when the mixer has its nodes and the block already refers to it.
    association->GetMasterTavoClip()->InstallSlaves(tracks);
    return *association;
}

ClipAssociation& TavoMotionClipMaster::CreateClipAssociation(const std::string& name, const INodeTab& nodes) {
    return Create(name, nodes, MixableTracksOf({nodes.begin(), nodes.end()}, 0));
}

ClipAssociation& TavoMotionClipMaster::CreateClipAssociationFromTracks(const std::string& name,
                                                                       const Tab<NodeAndAnims*>& tracks) {
    INodeTab nodes;
    for (const NodeAndAnims* listed : tracks) {
        INode* const node = listed->GetNode();
        nodes.Append(1, &node);
    }
    return Create(name, nodes, MixableTracks(tracks, 0));
}

void TavoMotionClipMaster::DeleteClipAssociation(int i, bool bake, int mode) {
    // Past this test pblock can't be null, since without a block the count is 0.
    if (i < 0 || i >= NumClipAssociations()) return;
    ClipAssociation* const association = GetClipAssociation(i);
    if (association) {
        // The window and the slaves let go first, because removing the entry gives up the block's
        // reference to the mixer.
        ForgetMixer(GetMixerMain(), association->mixer);
        if (MasterTavoClip* const master = association->GetMasterTavoClip())
            master->RemoveAllSlaves(bake, mode);
    }
    PutRowsUndo();
    if (association) ListedRest::Put(list, *association, false);
    // An entry that isn't a mixer is taken out as well, only without the steps above.
    pblock->Remove(kAssociations, i, 1);
}

void TavoMotionClipMaster::DeleteAllClipAssociations(bool bake, int mode) {
    // Backwards, since each removal moves the later entries down by one.
    for (int i = NumClipAssociations() - 1; i >= 0; --i) DeleteClipAssociation(i, bake, mode);
}

void TavoMotionClipMaster::RemoveClipAssociation(ClipAssociation& association, bool bake) {
    for (int i = NumClipAssociations() - 1; i >= 0; --i)
        if (GetClipAssociation(i) == &association) return DeleteClipAssociation(i, bake, 0);
}

// Does nothing if the list is already as asked, so it can be repeated. A mixer that isn't there is
// entered at the end, whatever place it had before.
void TavoMotionClipMaster::SetListed(ClipAssociation& association, bool isListed) {
    // Ends at -1 if the mixer isn't in the list.
    int place = NumClipAssociations() - 1;
    while (place >= 0 && GetClipAssociation(place) != &association) --place;
    ReferenceTarget* const entry = &association;
    if (isListed && place < 0) Block()->Append(kAssociations, 1, &entry);
    if (!isListed && place >= 0) pblock->Remove(kAssociations, place, 1);
}

void TavoMotionClipMaster::MoveSelectedAssociations(int place) {
    // The place is a gap in the list as it is before the move, from 0 to the count. Anything else
    // means the end.
    if (place < 0 || place > NumClipAssociations()) place = NumClipAssociations();
    // Between Remove and Insert the block doesn't refer to the moved mixers, so this has to live
    // until the function ends.
    const PluginCall keepsMoved;
    std::vector<ReferenceTarget*> moved;
    for (int i = NumClipAssociations() - 1; i >= 0; --i) {
        ClipAssociation* const association = GetClipAssociation(i);
        if (!association || !association->mixer.selected) continue;
        moved.push_back(association);
        pblock->Remove(kAssociations, i, 1);
        // Each entry taken out before the gap shifts it. With A, B, C, D, only A selected and
        // place 3, the gap becomes 2 and the result is B, C, A, D: still right before D.
        if (i < place) --place;
    }
    if (moved.empty()) return;
    PutRowsUndo();
    pblock->Insert(kAssociations, place, int(moved.size()), moved.data());
}

// ---- Scenes that come and go

void TavoMotionClipMaster::OnNotification(void* parameter, NotifyRecord* record) {
    // The constructor registered this pointer, and the destructor unregisters the same one.
    auto& holder = *static_cast<TavoMotionClipMaster*>(parameter);
    constexpr int kLeaveTracks = 1;
    switch (record->code) {
        case NOTIFY_HOST_CLOSING:
        case NOTIFY_BEFORE_NEW:
        case NOTIFY_BEFORE_RESET:
        // Runs while the old scene is still there.
        case NOTIFY_BEFORE_OPEN: return holder.DeleteAllClipAssociations(false, kLeaveTracks);
        case NOTIFY_AFTER_RESET:
        case NOTIFY_AFTER_NEW:
        case NOTIFY_AFTER_OPEN: return EnsureTavoMotionClipMaster();
        case NOTIFY_BEFORE_MERGE: return holder.HoldAssociationsForMerge();
        case NOTIFY_AFTER_MERGE: return holder.RestoreAssociationsAfterMerge();
        // Stays set until the matching notification after the cloning.
        case NOTIFY_BEFORE_CLONE: holder.suspendSlaveRepair = true; return;
        case NOTIFY_AFTER_CLONE: holder.suspendSlaveRepair = false; return;
        case NOTIFY_NODE_RENAMED: return RepairClipMapsOfAllMixers();
    }
}

void TavoMotionClipMaster::HoldAssociationsForMerge() {
    const SuspendedHold noUndo;
    ForEach([&](ClipAssociation& association) {
        // The slot must exist before ReplaceReference, which ends in SetReference, and that
        // ignores an index beyond the vector. Reference 0 is the block, so the first mixer, with a
        // size of 1 after the push, becomes reference 1.
        heldAssociations.push_back(nullptr);
        ReplaceReference(int(heldAssociations.size()), &association);
    });
}

void TavoMotionClipMaster::RestoreAssociationsAfterMerge() {
    const SuspendedHold noUndo;
    const PluginCall keepsHeld;
    // A copy, because DeleteReference sets the member's slots to null through SetReference.
    const std::vector<ClipAssociation*> held = heldAssociations;
    for (int i = int(held.size()); i > 0; --i) DeleteReference(i);
    // Only after the references are gone: in an emptied vector their indices would no longer be
    // found.
    heldAssociations.clear();
    // The objects of a mixer may have stayed those of the scene, which have their own.
    for (int i = NumClipAssociations() - 1; i >= 0; --i) {
        const ClipAssociation* const merged = GetClipAssociation(i);
        // Only mixers that came with the merge are candidates; one that was held stays even if it
        // drives nothing.
        const bool isNew = merged && std::find(held.begin(), held.end(), merged) == held.end();
        if (isNew && merged->GetMasterTavoClip() && merged->GetMasterTavoClip()->DrivesNothing())
            DeleteClipAssociation(i, false, 1);
    }
    for (ClipAssociation* association : held) {
        bool isThere = false;
        ForEach([&](ClipAssociation& known) { isThere = isThere || &known == association; });
        ReferenceTarget* const entry = association;
        // A null here is a mixer that was deleted while it was held.
        if (!isThere && association) Block()->Insert(kAssociations, 0, 1, &entry);
    }
    UpdateLayout(GetMixerMain(), false);
}

// ---- In the scene

void TavoMotionClipMaster::GetClassName(CStr& name) {
    name = LoadResourceCStr(text::MixerOfObjects);
}

// Reference 0 is the block and i is the held mixer i - 1. SetReference has to number them in the
// same way.
ReferenceTarget* TavoMotionClipMaster::GetReference(int i) {
    if (i == 0) return pblock;
    return i > 0 && i <= int(heldAssociations.size()) ? heldAssociations[i - 1] : nullptr;
}

// Only stores the pointer. Code that wants to change a reference goes through ReplaceReference or
// DeleteReference, which also keep the host's records of it.
void TavoMotionClipMaster::SetReference(int i, ReferenceTarget* target) {
    if (i == 0) pblock = dynamic_cast<IParamBlock2*>(target);
    if (i > 0 && i <= int(heldAssociations.size()))
        heldAssociations[i - 1] = dynamic_cast<ClipAssociation*>(target);
}

Animatable* TavoMotionClipMaster::SubAnim(int i) {
    return i == 0 ? pblock : nullptr;
}

CStr TavoMotionClipMaster::SubAnimName(int i) {
    return i == 0 ? LoadResourceCStr(text::MixedObjects) : CStr();
}

IOResult TavoMotionClipMaster::Load(ILoad* load) {
    // Linking waits until the whole file is read, because during Load the references may not be in
    // place yet.
    class LinkMixers : public PostLoadCallback {
      public:
        void proc(ILoad*) override {
            if (present) present->ForEach([](ClipAssociation& group) { group.LinkAfterLoad(*present); });
            // Nothing else frees this object, so no member may be touched after this line.
            delete this;
        }
    };
    load->AddPostLoad(new LinkMixers);
    return IO_OK;
}

ReferenceTarget* TavoMotionClipMaster::Clone(RemapDir& remap) {
    auto* const copy = new TavoMotionClipMaster;
    // The constructor has already given the copy a block of its own, which the cloned one replaces
    // here. Held mixers aren't taken over, and the shared pointer stays with the original.
    copy->ReplaceReference(0, remap.CloneRef(pblock));
    BaseClone(this, copy, remap);
    return copy;
}

void TavoMotionClipMaster::EnumAuxFiles(AssetEnumCallback& callback, unsigned flags) {
    EnumerateHostClipFiles(callback, flags);
}

}  // namespace kavel
