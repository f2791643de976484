// The mix becomes keys, one for each frame, when tracks leave the mixer.
#include <algorithm>

#include "kavel/hostmixer/host_mixers.h"
#include "kavel/hostmixer/master_clip.h"
#include "kavel/mixer/mixer.h"
#include "platform/host/core/scene_time.h"
#include "platform/host/edit/hold.h"

namespace kavel {

// Without a mix there is nothing to bake, and the targets go: the tracks then get what they had.
void MasterTavoClip::BakeSlaves(const Slaves& baked, std::vector<std::unique_ptr<Control>>& targets) {
    Interval range;
    // In solo mode the clip's own range counts, even where the mix is longer or shorter.
    if (soloClipMode)
        range = GetClipRange(soloClipIndex);
    else if (mixer)
        mixer->ComputeInterval(range, true);
    if (range.IsEmpty()) {
        for (auto& target : targets) target.reset();
        return;
    }
    InvalidateSlaves();
    EvaluateAt(range.Start());  // finds transitions, which evaluates other times too
    const SuspendedHold noUndo;
    // Called twice. The first call lends the targets to the slaves, so that evaluating writes keys
    // into them; the second returns the slaves' own controllers and leaves the keyed ones in
    // targets. Both lists run parallel.
    const auto exchange = [&] {
        for (size_t i = 0; i < baked.size(); ++i)
            if (baked[i]) std::swap(baked[i]->valueController, targets[i]);
    };
    // The targets are copies and may have brought keys along, which would stand among the baked
    // ones.
    for (auto& target : targets)
        if (target) target->DeleteKeys(KEYS_ALL);
    exchange();
    // The mix may end between two frames: what follows stands as it does there.
    for (int t = range.Start();; t = std::min(t + GetTicksPerFrame(), range.End())) {
        // Each round is a new time written into the targets, so a mix kept from another time must
        // not count as done.
        cacheValid = false;
        EvaluateSlaves(t, baked, true);
        // Tested after evaluating, so the end gets its key as well: a range of 0 to 1000 with 160
        // ticks per frame is written at 0, 160 and on to 960, then at 1000. A range of a single
        // time gets one key.
        if (t == range.End()) break;
    }
    exchange();
    for (auto& target : targets) {
        auto* const keys = target ? static_cast<IKeyControl*>(target->GetInterface(INTERFACE_KEYS)) : nullptr;
        if (keys) keys->SortKeys();
    }
    // The slaves have their own value controllers back, which took no part in the loop, so nothing
    // may be taken as already evaluated.
    InvalidateSlaves();
}

void MasterTavoClip::KeepMixInTracks() {
    std::vector<std::unique_ptr<Control>> targets;
    for (const SlaveControl* slave : slaves) {
        // One entry for every slave, null where there is nothing to copy, so that targets and
        // slaves share their indices.
        targets.push_back(slave && slave->valueController ? CloneController(*slave->valueController)
                                                          : nullptr);
        if (targets.back()) WriteController(*targets.back(), 0, slave->restValue);
    }
    BakeSlaves(slaves, targets);
    // The slaves stay in place; only their reference 1 changes. If there was nothing to bake,
    // BakeSlaves has emptied the targets, and the slaves keep what they had.
    for (size_t i = 0; i < slaves.size(); ++i)
        if (targets[i]) slaves[i]->ReplaceReference(1, targets[i].release());
}

// Bakes with the solo settings in force, so both range and values come from the one clip. The
// index keeps its value afterwards; BakeSlaves reads it only in solo mode.
void MasterTavoClip::KeepClipInTracks(int clip) {
    soloClipMode = true;
    soloClipIndex = clip;
    KeepMixInTracks();
    soloClipMode = false;
}

void MasterTavoClip::RemoveSlaves(const std::vector<int>& indices, bool bake, bool leaveTrack) {
    const PluginCall keepsSlaves;
    Slaves removed;
    // A bad index becomes a null entry instead of being skipped, because removed, targets and
    // indices are read in parallel.
    for (const int i : indices) removed.push_back(i >= 0 && i < int(slaves.size()) ? slaves[i] : nullptr);
    std::vector<std::unique_ptr<Control>> targets(indices.size());
    // With leaveTrack no controller goes into the track, so a bake would be thrown away.
    if (bake && !leaveTrack) {
        for (size_t i = 0; i < removed.size(); ++i)
            if (removed[i] && removed[i]->valueController)
                targets[i] = CloneController(*removed[i]->valueController);
        BakeSlaves(removed, targets);
    }
    for (size_t i = indices.size(); i-- > 0;) RemoveSlave(indices[i], std::move(targets[i]), leaveTrack);
}

void MasterTavoClip::RemoveAllSlaves(bool bake, int mode) {
    std::vector<int> all;
    for (size_t i = 0; i < slaves.size(); ++i) all.push_back(int(i));
    // Mode 0 gives the tracks their controllers back; with any other mode the slaves stay in them
    // and bake has no effect.
    RemoveSlaves(all, bake, mode != 0);
}

void BakeMixedTracks(const std::vector<INode*>& nodes) {
    const TavoMotionClipMaster* const holder = FindTavoMotionClipMaster();
    if (!holder) return;
    holder->ForEach([&](ClipAssociation& group) {
        MasterTavoClip* const master = group.GetMasterTavoClip();
        std::vector<int> baked;
        // Collects all indices of a group first, so that its mix is baked in one pass for all of
        // them. Without a master the loop doesn't start.
        for (std::size_t i = 0; master && i < master->slaves.size(); ++i) {
            INode* const node = master->slaves[i] ? static_cast<INode*>(master->slaves[i]->node) : nullptr;
            if (node && std::find(nodes.begin(), nodes.end(), node) != nodes.end()) baked.push_back(int(i));
        }
        if (!baked.empty()) master->RemoveSlaves(baked, true, false);
    });
}

static MasterTavoClip* FindMix(INode* node) {
    const TavoMotionClipMaster* const holder = FindTavoMotionClipMaster();
    const ClipAssociation* const group = holder ? holder->FindByNode(node) : nullptr;
    return group ? group->GetMasterTavoClip() : nullptr;
}

bool IsMixed(INode* node) {
    return FindMix(node);
}

// Matches a track of one node to a slave of the other by name and by super class, so that a
// controller only goes where one of its kind belongs. Each match gets its own copy, and the source
// node keeps its controller.
void TakeAnimBelowMix(INode& from, INode& mixed) {
    MasterTavoClip* const master = FindMix(&mixed);
    if (!master) return;
    for (const TrackKey& track : MixableTracksOf({&from}, 0))
        for (SlaveControl* slave : master->slaves)
            if (slave && slave->node == &mixed && slave->name == track.name &&
                slave->SuperClassID() == track.anim->SuperClassID())
                slave->ReplaceReference(1, CloneController(*track.anim).release());
}

}  // namespace kavel
