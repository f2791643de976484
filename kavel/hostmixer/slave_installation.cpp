// Slaves come into the tracks of the mixed objects, and are found there again after a scene was loaded.
#include <algorithm>

#include "kavel/hostmixer/clip_association.h"
#include "kavel/hostmixer/track_controllers.h"
#include "platform/host/base/tab.h"
#include "platform/host/core/class_desc.h"
#include "platform/host/scene/node.h"

namespace kavel {
namespace {

// MixableTracks tests the track with IsMixableLeafController first, so the interface is there and
// key.anim is not null. FindSlaveOf and InstallSlaves use it without a test.
TrackKey KeyOf(const XMLAnimTreeEntry& track, INode* node, int filterIndex) {
    return {static_cast<Control*>(track.GetAnim()->GetInterface(INTERFACE_CONTROL)),
            track.GetClient(),
            track.GetSubNumber(),
            track.GetName(),
            int(track.GetType()),
            filterIndex,
            node};
}

// Of a controller that several nodes share, the first one that the host lists it for.
INode* FindNodeOfTrack(const TrackKey& key) {
    auto* const client = dynamic_cast<ReferenceTarget*>(key.client);
    const std::vector<INode*> nodes = client ? NodesOfController(*client) : std::vector<INode*>();
    // One node needs no search. With several, each one's tracks are listed until one shows this
    // very controller; null when none does or the client is no reference target.
    if (nodes.size() == 1) return nodes[0];
    for (INode* node : nodes) {
        bool isListed = false;
        // Every track is visited, so the result is joined with "or": a later track must not clear
        // a match.
        ListedTracks({node}).ForEach(
            [&](int, const XMLAnimTreeEntry& track) { isListed = isListed || track.GetAnim() == key.anim; });
        if (isListed) return node;
    }
    return nullptr;
}

}  // namespace

// The filter index counts listed nodes, not tracks. With firstIndex 3, all tracks of the third
// node get 5, and a node without mixable tracks still uses up its number.
std::vector<TrackKey> MixableTracks(const Tab<NodeAndAnims*>& listed, int firstIndex) {
    std::vector<TrackKey> keys;
    for (int i = 0; i < listed.Count(); ++i)
        for (const XMLAnimTreeEntry& track : listed[i]->tracks)
            if (IsMixableLeafController(track.GetAnim()))
                keys.push_back(KeyOf(track, listed[i]->GetNode(), firstIndex + i));
    return keys;
}

std::vector<TrackKey> MixableTracksOf(const std::vector<INode*>& nodes, int firstIndex) {
    // The temporary gives the host's lists back at the end of this statement, so the keys have to
    // be built within it.
    return MixableTracks(ListedTracks(nodes).Lists(), firstIndex);
}

// The slave that drives a track already.
SlaveControl* MasterTavoClip::FindSlaveOf(const TrackKey& key) const {
    for (size_t i = 0; i < slaves.size(); ++i) {
        SlaveControl* const slave = slaves[i];
        // Places of removed slaves may be null. A slave for another type of value never matches,
        // even in the same slot.
        if (!slave || slave->SuperClassID() != key.anim->SuperClassID()) continue;
        // slaves, slaveParents and slaveSubNums run in parallel. The recorded place finds a slave
        // even when another controller stands there now.
        const bool standsThere = slaveParents[i] == key.client && slaveSubNums[i] == key.subNum;
        if (slave == key.client || slave == key.anim || standsThere) return slave;
    }
    return nullptr;
}

// Works in two passes: the slaves are made and handed to AddSlaves first, and only then put into
// the tracks. The lists added and replaced match by position.
void MasterTavoClip::InstallSlaves(const std::vector<TrackKey>& tracks) {
    std::vector<NewSlave> added;
    std::vector<Control*> replaced;
    for (const TrackKey& key : tracks) {
        auto* const client = dynamic_cast<ReferenceTarget*>(key.client);
        const SlaveKind* const kind = FindSlaveKind(key.anim->SuperClassID());
        if (!client || !kind || !kind->makeValueController || FindSlaveOf(key)) continue;
        // The constructor copies key.anim and reads its value, so this must come before
        // ReplaceInTrack takes that controller out of its slot.
        auto* const slave = new SlaveControl(*kind, *key.anim);
        slave->name = key.name;
        slave->node = key.node ? key.node : FindNodeOfTrack(key);
        slave->filterIndex = key.filterIndex;
        slave->slaveFlags = key.flags;
        added.push_back({slave, client, key.subNum});
        replaced.push_back(key.anim);
    }
    AddSlaves(added);
    // The former value is put back afterwards, so a call from within another replacement doesn't
    // end the outer one's flag.
    const bool wasReplacing = std::exchange(replacingSlaves, true);
    for (size_t i = 0; i < added.size(); ++i)
        ReplaceInTrack(*added[i].parent, added[i].subNum, *replaced[i], added[i].slave);
    replacingSlaves = wasReplacing;
}

void MasterTavoClip::InvalidateSlaves() {
    // Before the messages, since a dependent may ask for its value while it is being told.
    cacheValid = false;
    const PluginCall keepsSlaves;
    // A copy, because what the messages set off may change the list during the loop.
    const Slaves told = slaves;
    for (SlaveControl* slave : told)
        if (slave) slave->NotifyDependents(Interval::AllTime(), PART_ALL, MESSAGE_CHANGED);
}

void MasterTavoClip::RemapAfterLoad() {
    ClipAssociation* const association = Association();
    if (!association) return;
    INodeTab nodes;
    association->GetNodes(nodes);
    const bool wasReplacing = std::exchange(replacingSlaves, true);
    const HostWalk quiet;
    // Every slave loses its node first. One that the walk below doesn't meet in a track stays
    // without.
    for (SlaveControl* slave : slaves) {
        if (!slave) continue;
        slave->node = nullptr;
        if (!slave->valueController) slave->MakeValueController();
    }
    ListedTracks({nodes.begin(), nodes.end()}).ForEach([&](int index, const XMLAnimTreeEntry& track) {
        const auto place = std::find(slaves.begin(), slaves.end(), track.GetAnim());
        if (place == slaves.end()) return;
        const int i = int(place - slaves.begin());
        SlaveControl& slave = **place;
        slave.node = nodes[index];
        slave.filterIndex = index;
        if (slave.name.empty()) slave.name = track.GetName();  // else the one that its clips know
        auto* const client = dynamic_cast<ReferenceTarget*>(track.GetClient());
        // The parents follow the slaves in the numbering of the references: with 5 slaves, the
        // parent of slave 2 is reference 7.
        if (client && slaveParents[i] != client) ReplaceReference(int(slaves.size()) + i, client);
        slaveSubNums[i] = track.GetSubNumber();
    });
    replacingSlaves = wasReplacing;
}

}  // namespace kavel
