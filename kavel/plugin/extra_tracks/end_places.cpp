/*
 * Records where a hand or foot is in the scene over a range of time, and writes keys that put it
 * back there. SampleEnd gathers the places and turns, with those of a horse link if the leg has
 * one. The two key writers of EndPlaces then apply them in a fixed order, because a later step can
 * disturb an earlier one. LeaveFormerPivots compares the same samples from key to key to find
 * planted ends that have moved.
 */
#include "kavel/plugin/extra_tracks/end_places.h"

#include "kavel/engine/posture/limbs/limb_pivots.h"
#include "kavel/engine/rig/leg_length.h"
#include "kavel/engine/rig/part_accessors.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/plugin/controllers/part_controls.h"
#include "kavel/plugin/controllers/slave_control.h"
#include "kavel/plugin/keying/node_keys.h"
#include "kavel/plugin/master/master.h"
#include "kavel/plugin/transforms/limbs_in_place.h"
#include "platform/host/base/bit_array.h"
#include "platform/host/scene/node.h"

namespace kavel {
namespace {

KavSlaveControl* FindLink(KavMaster& master, int limb, LinkRole role) {
    for (int link = 0; link < GetLinkCount(*master.records.record, limb); ++link)
        if (GetPartLinkRole(*master.records.record, limb, link) == role)
            return GetPartController(master, limb, link);
    return nullptr;
}

}  // namespace

// A horse link keeps its direction when the foot is put back where its turn took it from.
void EndPlaces::WriteKeys(KavSlaveControl& end, INode* reference, bool selectedOnly, bool perFrame) {
    PosTime::WriteKeys(end, reference, selectedOnly, perFrame);
    if (horseLink) {
        horseTurns.WriteKeys(*horseLink, reference, selectedOnly, perFrame);
        PosTime::WriteKeys(end, reference, selectedOnly, perFrame);
    }
    // Last, because placing the end turns it with its limb.
    turns.WriteKeys(end, reference, selectedOnly, perFrame);
}

// Keeps the order of WriteKeys, but only for the samples whose bits are set in chosen.
void EndPlaces::SetKeysAtSamples(KavSlaveControl& end, INode* reference, const BitArray& chosen) {
    PosTime::SetKeysAtSamples(end, reference, chosen);
    if (horseLink) {
        horseTurns.SetKeysAtSamples(*horseLink, reference, chosen);
        PosTime::SetKeysAtSamples(end, reference, chosen);
    }
    turns.SetKeysAtSamples(end, reference, chosen);
}

// All samples are taken against the scene's root and over the same range. Keys written from them
// need that root as their reference too, as in LeaveFormerPivots.
EndPlaces SampleEnd(KavSlaveControl& end, Interval range) {
    INode* const root = GetCOREInterface()->Root();
    EndPlaces places;
    places.SampleRange(end, root, range, 0, 1, true);
    places.turns.SampleRange(end, root, range, 0, 1, true);
    places.horseLink = GetHorseLink(end);
    if (places.horseLink) places.horseTurns.SampleRange(*places.horseLink, root, range, 0, 1, true);
    return places;
}

KavSlaveControl* GetEndOfLimb(KavMaster& master, int limb) {
    return FindLink(master, limb, EndLink);
}

KavSlaveControl* GetHorseLink(const KavSlaveControl& end) {
    return IsLegGroupPartId(end.part) ? FindLink(*end.master, end.part, HorseLink) : nullptr;
}

void LeaveFormerPivots(KavSlaveControl& end, EndPlaces& places) {
    SkeletonRecord& record = *end.master->records.record;
    LimbRecord& limb = *GetLimbRecordOfPart(record, end.part);
    const KeyTrack& track = *limb.keys.track;
    if (record.layerBelow || places.samples.empty()) return;
    // Smaller moves count as standing still. The limit grows with the rig: a leg length of 90
    // gives 0.09.
    const float stays = 0.001f * GetLegLength(record);
    BitArray left(int(places.samples.size()));
    // Starts at the second key, since each key is compared with the one before it.
    for (int key = 1; key < track.GetNumKeys(); ++key) {
        const int from = track.keys[key - 1].time, time = track.keys[key].time;
        const bool isMoved = Length(places.GetSampleAtTime(time) - places.GetSampleAtTime(from)) > stays;
        // A key is left alone if it or its predecessor lies outside the sampled range, if the end
        // hasn't moved or isn't planted, or if footsteps hold it.
        if (from < places.start || time > places.end || !isMoved || !StaysPlanted(limb, key) ||
            KeepsToFootsteps(record, end.part, time))
            continue;
        limb.keys.records.Edit(key).ikJoinedPivot = 0;
        left.Set(places.IndexAtTime(time));
    }
    // The places are written in one go after the loop, when the chosen keys have all let go of
    // their pivots.
    if (left.AnySet()) places.SetKeysAtSamples(end, GetCOREInterface()->Root(), left);
}

}  // namespace kavel
