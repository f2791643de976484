/*
 * Finds mixers by position or by node, and adds and removes them, each as one undo step. Both
 * forms of AddTavoMixer go through AddMixer and differ only in their table entries and in the call
 * that creates the group. The name and the entries are checked before the step begins, so a
 * refused call leaves nothing to undo. The caller's table may have become shorter by then.
 */
#include "kavel/hostmixer/tavo_mixer_manager.h"

#include "kavel/hostmixer/host_mixers.h"
#include "kavel/hostmixer/resources.h"
#include "kavel/mixer/commands/mixer_undo.h"
#include "kavel/mixer/window/displayed_rigs.h"
#include "kavel/mixer/window/mixer_layout.h"
#include "kavel/mixer/window/mixer_main.h"
#include "kavel/motionflow/resources.h"
#include "kavel/plugin/command_texts.h"
#include "platform/host/base/tab.h"
#include "platform/host/edit/hold.h"
#include "platform/host/files/anim_files.h"
#include "platform/host/scene/node.h"

namespace kavel {
namespace {

bool IsMixed(INode* node) {
    // A null node counts as mixed, so it leaves the table too, and AddMixer can use the first
    // entry that is left without a test.
    return !node || GetTavoMotionClipMaster()->FindByNode(node);
}

// This overload and the next let AddMixer treat both kinds of table alike.
INode* NodeOf(INode* node) {
    return node;
}

INode* NodeOf(const NodeAndAnims* listed) {
    return listed->GetNode();
}

// What is in a mixer already leaves the table.
template <class Entry, class Create>
bool AddMixer(Tab<Entry>& entries, const char* name, Create create) {
    TavoMotionClipMaster& holder = *GetTavoMotionClipMaster();
    if (name && holder.FindByName(name)) return false;
    // From the end, since RemoveAt moves later entries down. When B leaves A, B, C, then C comes
    // to place 1 but was checked already.
    for (int i = entries.Count() - 1; i >= 0; --i)
        if (IsMixed(NodeOf(entries[i]))) entries.RemoveAt(i, 1);
    if (entries.Count() == 0) return false;

    theHold.Begin();
    PutMixMainRest(GetMixerMain(), 0);
    // Without a name, the first entry that is left gives its own: if A was dropped from A, B, the
    // mixer is called after B.
    TavoMixer& mixer = create(holder, name ? name : NodeOf(entries[0])->Name()).mixer;
    mixer.AddTrackgroup(0);
    RenumberDisplayedKavels(GetMixerMain());
    AcceptUndo(text::AddObjects);
    UpdateLayout(GetMixerMain(), true);
    return true;
}

}  // namespace

TavoMixerManager TheTavoMixerManager;

int TavoMixerManager::NumTavoMixers() {
    return GetTavoMotionClipMaster()->NumClipAssociations();
}

IMixer8* TavoMixerManager::GetNthTavoMixer(int i) {
    ClipAssociation* const group = GetTavoMotionClipMaster()->GetClipAssociation(i);
    return group ? &group->mixer : nullptr;
}

IMixer8* TavoMixerManager::GetTavoMixer(INode* node) {
    ClipAssociation* const group = GetTavoMotionClipMaster()->FindByNode(node);
    return group ? &group->mixer : nullptr;
}

void TavoMixerManager::RemoveNthTavoMixer(int i, int bake, int) {
    ClipAssociation* const group = GetTavoMotionClipMaster()->GetClipAssociation(i);
    // A position without a mixer begins no undo step.
    if (!group) return;
    theHold.Begin();  // earlier steps may name the mixer
    GetTavoMotionClipMaster()->RemoveClipAssociation(*group, bake != 0);
    AcceptUndo(text::Delete);
    UpdateLayout(GetMixerMain(), false);
}

bool TavoMixerManager::AddTavoMixer(INodeTab& nodes, const char* name) {
    return AddMixer(nodes, name,
                    [&](TavoMotionClipMaster& holder, const char* mixerName) -> ClipAssociation& {
                        return holder.CreateClipAssociation(mixerName, nodes);
                    });
}

bool TavoMixerManager::AddTavoMixer(Tab<NodeAndAnims*>& tracks, const char* name) {
    return AddMixer(tracks, name,
                    [&](TavoMotionClipMaster& holder, const char* mixerName) -> ClipAssociation& {
                        return holder.CreateClipAssociationFromTracks(mixerName, tracks);
                    });
}

}  // namespace kavel
