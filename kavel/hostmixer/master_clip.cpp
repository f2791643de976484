/*
 * Keeps the clip sources and slaves of a mix in lists, shows them to the host as sub-anims and
 * references, and saves the sub numbers, which references don't carry. The three slave lists share
 * one length, set by ResizeSlaves: AddSlaves lengthens them and then fills the new entries through
 * ReplaceReference, while RemoveSlave only empties entries, so that other indices stay good. When
 * a controller reports changed tracks, NotifyRefChanged has SyncSlaveParents correct holders and
 * numbers, unless RemoveSlave itself caused the message.
 */
#include "kavel/hostmixer/master_clip.h"

#include <algorithm>

#include "kavel/hostmixer/host_mixers.h"
#include "kavel/hostmixer/track_controllers.h"
#include "kavel/plugin/resource_texts.h"
#include "kavel/plugin/resources.h"
#include "platform/host/core/class_desc.h"
#include "platform/host/edit/hold.h"
#include "platform/host/files/scene_stream.h"

namespace kavel {
namespace {

// Load finds the data of saved scenes by these numbers, so they must not change.
enum Chunk : uint16_t { kNameChunk = 0x1072, kCountChunk = 0x1074, kSubNumChunk = 0x1075 };

}  // namespace

// The lists of slaves had another length. What they referred to, the references' own records bring back.
class TavoMixRestore : public RestoreObj {
  public:
    // Notes the length at construction, so it has to be made before the lists are resized, as
    // AddSlaves does.
    explicit TavoMixRestore(MasterTavoClip& master) : master(&master), former(master.slaves.size()) {}
    void Restore(int) override {
        auto* const now = static_cast<MasterTavoClip*>(master.Get());
        if (!now) return;
        // Sub numbers are plain integers without a record of their own, and shrinking the lists
        // drops the last of them. With 3 slaves and 2 added, Restore notes five numbers and cuts
        // to 3; Redo grows to 5 and writes the five back.
        subNums = now->slaveSubNums;
        now->ResizeSlaves(former);
    }
    void Redo() override {
        auto* const now = static_cast<MasterTavoClip*>(master.Get());
        if (!now) return;
        // The length comes first: SetReference ignores an index beyond the lists, so references
        // redone later need their entries to exist.
        now->ResizeSlaves(subNums.size());
        now->slaveSubNums = subNums;
    }

  private:
    WeakReference master;
    const size_t former;
    std::vector<int> subNums;
};

MasterTavoClip::MasterTavoClip() : name(LoadResourceCStr(text::MixedObjectsClass).Data()) {}

MasterTavoClip::~MasterTavoClip() {
    // Must happen in this destructor: once the base class destructor runs, virtual calls no longer
    // reach this class's NumRefs, GetReference and SetReference.
    DeleteAllRefsFromMe();
}

ClipAssociation* MasterTavoClip::Association() const {
    const auto* host = dynamic_cast<const TavoMixer*>(mixer);
    return host ? host->owner : nullptr;
}

// ---- Clips

void MasterTavoClip::RemoveClip(int clip) {
    // Clip gives null for an index out of range and for an emptied entry, so removing a clip twice
    // does nothing.
    if (!Clip(clip)) return;
    // The slaves give up their tracks of the clip while its source still exists.
    for (SlaveControl* slave : slaves)
        if (slave) slave->RemoveClipTracks(clip);
    clips[clip].reset();
    clipNames[clip].clear();
}

Interval MasterTavoClip::GetClipRange(int clip) const {
    const TavoClip* const source = Clip(clip);
    return source ? source->keyRange : Interval(0, 0);
}

// ---- Slaves

void MasterTavoClip::ResizeSlaves(size_t count) {
    slaves.resize(count);
    slaveParents.resize(count);
    slaveSubNums.resize(count);
    cacheValid = false;
}

void MasterTavoClip::AddSlaves(const std::vector<NewSlave>& added) {
    if (added.empty()) return;
    // Put before the resize, because the record takes the present length as the one to go back to.
    if (theHold.Holding()) theHold.Put(new TavoMixRestore(*this));
    const int former = int(slaves.size()), count = former + int(added.size());
    ResizeSlaves(count);
    // Holders are numbered after all slaves, so their indices need the new count. With 3 slaves
    // and 2 added, count is 5, and the first new entry, 3, has its slave at reference 3 and its
    // holder at 8.
    for (int i = former; i < count; ++i) {
        const NewSlave& entry = added[i - former];
        slaveSubNums[i] = entry.subNum;
        ReplaceReference(i, entry.slave);
        ReplaceReference(count + i, entry.parent);
    }
}

// Owns the given controller: the track takes it over only if PutBackController succeeds, otherwise
// it is deleted on return.
void MasterTavoClip::RemoveSlave(int i, std::unique_ptr<Control> given, bool leaveTrack) {
    if (i < 0 || i >= int(slaves.size()) || !slaves[i]) return;
    const PluginCall keepsSlave;
    // Putting a controller back can make the holder report changed tracks; while this is set,
    // NotifyRefChanged doesn't look for moved slaves. The former value comes back at the end, so
    // an enclosing call keeps its own setting.
    const bool wasReplacing = std::exchange(replacingSlaves, true);
    if (slaveParents[i] && !leaveTrack &&
        slaves[i]->PutBackController(*slaveParents[i], slaveSubNums[i], given.get()))
        given.release();
    // Both references are dropped only now, since putting the controller back needs slave and
    // holder. The lists keep their length, so the holder's index is still size plus i.
    DeleteReference(i);
    DeleteReference(int(slaves.size()) + i);
    replacingSlaves = wasReplacing;
}

bool MasterTavoClip::DrivesNothing() const {
    return !slaves.empty() && CollectSlaveNodes(slaves).empty();
}

// Gives each node once, in the order in which its first slave appears, and passes over empty
// entries and slaves without a node.
std::vector<INode*> MasterTavoClip::CollectSlaveNodes(const Slaves& of) const {
    std::vector<INode*> nodes;
    for (const SlaveControl* slave : of)
        if (slave && slave->node && std::find(nodes.begin(), nodes.end(), slave->node) == nodes.end())
            nodes.push_back(slave->node);
    return nodes;
}

// The result runs parallel to the given slaves. They are recognised by pointer among the tracks
// listed for the nodes, so a slave outside those nodes gets an empty name.
std::vector<std::string> MasterTavoClip::GetSlaveTrackNames(const Slaves& of,
                                                            const std::vector<INode*>& nodes) const {
    std::vector<std::string> names(of.size());
    ListedTracks(nodes).ForEach([&](int, const XMLAnimTreeEntry& track) {
        for (size_t i = 0; i < of.size(); ++i)
            if (of[i] && of[i] == track.GetAnim()) names[i] = track.GetName();
    });
    return names;
}

// ---- References

ReferenceTarget* MasterTavoClip::GetReference(int i) {
    const int count = int(slaves.size());
    if (i < 0 || i >= 2 * count) return nullptr;
    return i < count ? slaves[i] : slaveParents[i - count];
}

void MasterTavoClip::SetReference(int i, ReferenceTarget* target) {
    const int count = int(slaves.size());
    if (i < 0 || i >= 2 * count) return;
    if (i >= count) {
        slaveParents[i - count] = target;
        return;
    }
    SlaveControl* const former = slaves[i];
    auto* const slave = dynamic_cast<SlaveControl*>(target);
    slaves[i] = slave;
    // The entry has been overwritten already, so the search sees only other entries: a slave that
    // still stands in one of them keeps its master.
    if (former && std::find(slaves.begin(), slaves.end(), former) == slaves.end()) former->master = nullptr;
    if (slave) slave->master = this;
    cacheValid = false;
}

int MasterTavoClip::NotifyRefChanged(Interval, ReferenceTarget* target, unsigned, int message) {
    if (message == MESSAGE_TARGET_DELETED) {
        // Goes through all references, because one holder can stand behind several slaves.
        // SetReference doesn't change the count, so the indices hold during the loop.
        for (int i = NumRefs() - 1; i >= 0; --i)
            if (GetReference(i) == target) SetReference(i, nullptr);
        return REFERENCE_SUCCEEDED;
    }
    constexpr int kControllerReferenceChanged = 0xFA;
    const bool isOtherTrack = message == MESSAGE_SUB_ANIMS_CHANGED || message == kControllerReferenceChanged;
    if (isOtherTrack && !replacingSlaves) {
        const TavoMotionClipMaster* const holder = FindTavoMotionClipMaster();
        if (holder && !holder->suspendSlaveRepair) SyncSlaveParents(*target);
    }
    return REFERENCE_SUCCEEDED;
}

// The user, or the host, has moved slaves to other places below a controller.
void MasterTavoClip::SyncSlaveParents(ReferenceTarget& changed) {
    struct Found {
        Animatable *slave, *client;
        int subNum;
    };
    class FindSlaveControls : public AnimEnum {
      public:
        int proc(Animatable* anim, Animatable* client, int subNum) override {
            // The starting controller is passed with a null client, so a slave met there has no
            // known holder and is left out.
            if (client && dynamic_cast<SlaveControl*>(anim)) found.push_back({anim, client, subNum});
            return 1;
        }
        std::vector<Found> found;
    } walk;
    if (!changed.GetInterface(INTERFACE_CONTROL)) return;
    {
        const HostWalk quiet;
        changed.EnumAnimTree(&walk, nullptr, 0);
    }
    for (const Found& found : walk.found) {
        const auto place = std::find(slaves.begin(), slaves.end(), found.slave);
        const int i = int(place - slaves.begin());
        // Slaves of another master, and entries whose holder is already gone, are not touched.
        if (place == slaves.end() || !slaveParents[i]) continue;
        auto* const client = dynamic_cast<ReferenceTarget*>(found.client);
        if (client && slaveParents[i] != client) ReplaceReference(int(slaves.size()) + i, client);
        // Also written when the holder is the same: a slave moved from number 0 to 2 below one
        // controller changes only this. RemoveSlave later puts the controller back under this
        // number.
        slaveSubNums[i] = found.subNum;
    }
}

// ---- In the scene

unsigned MasterTavoClip::SuperClassID() {
    return SUPER_CLASS_REFERENCE_TARGET;
}

void MasterTavoClip::GetClassName(CStr& out) {
    out = LoadResourceCStr(text::MixedObjectsClass);
}

CStr MasterTavoClip::SubAnimName(int i) {
    return i >= 0 && i < int(clipNames.size()) ? clipNames[i].c_str() : "";
}

// The count has to precede the sub numbers, since Load sizes the lists by it and then fills them
// in order. Empty entries are counted too, which keeps numbers and references aligned.
IOResult MasterTavoClip::Save(ISave* save) {
    save->StartChunk(kNameChunk);
    save->WriteWideText(name.c_str());
    save->FinishChunk();
    save->StartChunk(kCountChunk);
    save->Write(int32_t(slaveSubNums.size()));
    save->FinishChunk();
    for (const int subNum : slaveSubNums) {
        save->StartChunk(kSubNumChunk);
        save->Write<int32_t>(subNum);
        save->FinishChunk();
    }
    return IO_OK;
}

// The references follow. Whoever holds the master then has it find its slaves again.
IOResult MasterTavoClip::Load(ILoad* load) {
    size_t next = 0;
    IOResult result;
    while ((result = load->NextChunk()) == IO_OK) {
        int32_t number = 0;
        switch (load->ChunkId()) {
            case kNameChunk: load->ReadWideText(name); break;
            case kCountChunk:
                // Each slave has two references in the file.
                if (load->Read(number) == IO_OK && number >= 0 && number <= load->ReferenceCount() / 2)
                    ResizeSlaves(number);
                break;
            case kSubNumChunk:
                // Numbers beyond the list's length are dropped, so a missing or refused count
                // can't lead to writing past its end.
                if (load->Read(number) == IO_OK && next < slaveSubNums.size()) slaveSubNums[next++] = number;
                break;
        }
        load->LeaveChunk();
    }
    return result == IO_END ? IO_OK : result;
}

}  // namespace kavel
