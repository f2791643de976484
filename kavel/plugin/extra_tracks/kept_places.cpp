/*
 * Remembers where hands, feet and, on a layer, the pelvis stand while an extra track still counts,
 * and later sets keys until they stand there again. The constructor samples these places, so it
 * has to run before the track is collapsed or switched off. PutBack samples the same range anew in
 * each round, measures how far every sample is off in lengths of a leg, and picks the samples that
 * get keys: those of existing keys first, then some between them.
 */
#include "kavel/plugin/extra_tracks/kept_places.h"

#include <algorithm>

#include "kavel/engine/keys/limb_parts.h"
#include "kavel/engine/posture/limbs/limb_pivots.h"
#include "kavel/engine/rig/leg_length.h"
#include "kavel/engine/rig/part_accessors.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/engine/structure/object_space_keys.h"
#include "kavel/plugin/controllers/part_controls.h"
#include "kavel/plugin/controllers/slave_control.h"
#include "kavel/plugin/keying/keyable_parts.h"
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

constexpr float SEEN = 0.005f;  // of a leg's length

// What stands somewhere does so exactly.
float GetLeastWay(KavSlaveControl& end) {
    // A leg of 90 units is put back once it is off by more than 0.09, an arm without a key that
    // holds its place only beyond 0.9. The limb is read only after the part has proved to be an
    // arm's, so the body can be passed too.
    constexpr float STAYS = 0.001f, SWINGS = 0.01f;
    const LimbRecord* limb = GetLimbRecordOfPart(*end.master->records.record, end.part);
    const bool isFreeArm = IsArmGroupPartId(end.part) && std::ranges::none_of(limb->keys.records, HoldsPlace);
    return isFreeArm ? SWINGS : STAYS;
}

}  // namespace

// A horse link keeps its direction when the foot is put back where its turn took it from.
void EndPlaces::WriteKeys(KavSlaveControl& end, INode* reference, bool selectedOnly, bool perFrame) {
    PosTime::WriteKeys(end, reference, selectedOnly, perFrame);
    if (horseLink) {
        horseTurns.WriteKeys(*horseLink, reference, selectedOnly, perFrame);
        PosTime::WriteKeys(end, reference, selectedOnly, perFrame);
    }
    // Moving the end turns it along with its limb, so its own turn is set after the last move.
    turns.WriteKeys(end, reference, selectedOnly, perFrame);
}

// Keeps the order of WriteKeys, for the marked samples only.
void EndPlaces::SetKeysAtSamples(KavSlaveControl& end, INode* reference, const BitArray& chosen) {
    PosTime::SetKeysAtSamples(end, reference, chosen);
    if (horseLink) {
        horseTurns.SetKeysAtSamples(*horseLink, reference, chosen);
        PosTime::SetKeysAtSamples(end, reference, chosen);
    }
    turns.SetKeysAtSamples(end, reference, chosen);
}

// Places and both kinds of turns are sampled over the same range with the same arguments, so one
// set of chosen samples serves them all.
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

template <class T>
void ChooseBetweenKeys(KavSlaveControl& keyed, const BaseTime<T>& samples, const std::vector<float>& ways,
                       BitArray& chosen) {
    const int count = int(ways.size());
    BitArray keys(count);
    for (int i = 0; i < keyed.NumKeys(); ++i) keys.Set(samples.IndexAtTime(keyed.GetKeyTime(i)));
    // Each stretch runs from one key up to the next. With keys at samples 0, 10 and 25 of 40, the
    // stretches are 0 to 9, 10 to 24 and 25 to 39, and each gets one new key at most. A stretch
    // that is farthest off at its own key gets none here.
    for (int first = 0, last; first < count; first = last) {
        for (last = first + 1; last < count && !keys.Test(last);) ++last;
        const auto farthest = std::max_element(ways.begin() + first, ways.begin() + last);
        const int sample = int(farthest - ways.begin());
        if (*farthest > SEEN && !keys.Test(sample)) chosen.Set(sample);
    }
}
// The template is defined in this file, so a sample type that other files use has to be
// instantiated here.
template void ChooseBetweenKeys(KavSlaveControl&, const BaseTime<Quat>&, const std::vector<float>&,
                                BitArray&);
template void ChooseBetweenKeys(KavSlaveControl&, const BaseTime<Point3>&, const std::vector<float>&,
                                BitArray&);

KeptPlaces::KeptPlaces(KavSlaveControl& owner, const Interval& range)
    : master(*owner.master), range(range), isOnLayer(master.records.record->layerBelow) {
    const bool movesBody = DoKeysMoveBody(owner.part);
    // On a layer the keys go to the body, but what has to stand still is the pelvis, so the two
    // differ in this entry alone.
    if (movesBody && isOnLayer) {
        KavSlaveControl* const pelvis = GetPartController(master, part::Pelvis, 0);
        KavSlaveControl* const body = GetPartController(master, part::Horizontal, 0);
        if (pelvis && body)
            parts.push_back({body, pelvis, {SamplePlaces(*pelvis), {}, nullptr, {}}, GetLeastWay(*body)});
    }
    for (int part : kLimbs) {
        if (!PartExists(*master.records.record, part) || !MayKeyLimbOnLayer(master, part, false)) continue;
        KavSlaveControl* const end = GetEndOfLimb(master, part);
        // A track that moves the body can displace every limb, any other track only those of its
        // own part group.
        if (end && (movesBody || IsSamePartGroup(owner.part, part)))
            parts.push_back({end, end, SampleEnd(*end, range), GetLeastWay(*end)});
    }
}

void KeptPlaces::PutBack(const std::vector<int>& times) {
    // The body, if it is there, comes first, so the limbs are measured after its keys have moved
    // them.
    for (Part& part : parts) PutBack(part, times);
}

PosTime KeptPlaces::SamplePlaces(KavSlaveControl& track) const {
    PosTime places;
    Interval over = range;
    places.SampleRange(track, GetCOREInterface()->Root(), over, 0, 1, true);
    return places;
}

// First the keys that there are, as often as one takes the next ones along, then more between them.
void KeptPlaces::PutBack(const Part& part, const std::vector<int>& times) {
    constexpr int OF_KEYS = 3, ROUNDS = 8;
    // Rounds 0 to 2 try the existing keys and turn to the gaps only if none of those is off; from
    // round 3 on the gaps come first. The limit ends the loop for a place that can't be reached.
    for (int round = 0; round < ROUNDS; ++round) {
        const PosTime now = SamplePlaces(*part.shown);
        const bool isSameTime = now.start == part.places.start && now.end == part.places.end;
        if (!isSameTime) return;  // what is too long for samples ends with its keys
        std::vector<float> ways;  // in lengths of a leg
        for (size_t i = 0; i < now.samples.size(); ++i)
            ways.push_back(Length(part.places.samples[i] - now.samples[i]) /
                           GetLegLength(*master.records.record));
        if (std::ranges::none_of(ways, [&](float way) { return way > part.leastWay; })) return;
        BitArray chosen(int(ways.size()));
        // On a layer the carrying keys are all set in the first round, even those that are not
        // off.
        if (round == 0 && isOnLayer)
            for (int time : times) chosen.Set(part.places.IndexAtTime(time));
        if (round < OF_KEYS) ChooseCarriedKeys(part, ways, round > 0, chosen);
        if (!chosen.AnySet()) ChooseBetweenKeys(*part.keyed, part.places, ways, chosen);
        // A foot may have been lifted meanwhile, for a way that it no longer goes.
        if (!chosen.AnySet() && round >= OF_KEYS) ChooseCarriedKeys(part, ways, true, chosen);
        if (!chosen.AnySet()) return;
        EndPlaces keyed = part.places;
        if (part.keyed != part.shown) {
            const PosTime former = SamplePlaces(*part.keyed);
            // The keyed node is shifted by what the shown one lacks. If the pelvis should be at 10
            // but is at 13 while the body is at 12, the body goes to 10 + 12 - 13 = 9.
            for (size_t i = 0; i < now.samples.size(); ++i)
                keyed.samples[i] += former.GetSample(int(i)) - now.samples[i];
        }
        keyed.SetKeysAtSamples(*part.keyed, GetCOREInterface()->Root(), chosen);
    }
}

// A planted one that moves from the key before, or didn't come back by being set again, leaves its pivot.
void KeptPlaces::ChooseCarriedKeys(const Part& part, const std::vector<float>& ways, bool again,
                                   BitArray& chosen) const {
    const float length = GetLegLength(*master.records.record);
    for (int i = 0, former = -1; i < part.keyed->NumKeys(); ++i) {
        const int time = part.keyed->GetKeyTime(i), sample = part.places.IndexAtTime(time);
        if (!range.InInterval(time)) continue;
        if (ways[sample] > part.leastWay) {
            // The first key in the range is compared with itself, a distance of 0, so it leaves
            // its pivot only when set again.
            const Point3& from = part.places.samples[former < 0 ? sample : former];
            // This distance is in scene units while ways are in lengths of a leg, hence the
            // factor.
            if (again || Length(part.places.samples[sample] - from) > part.leastWay * length)
                LetGoOfPivot(part, time);
            chosen.Set(sample);
        }
        // Keys that are in place count as the former one too, so the distance is always from the
        // neighbouring key in the range.
        former = sample;
    }
}

void KeptPlaces::LetGoOfPivot(const Part& part, int time) const {
    SkeletonRecord& record = *master.records.record;
    // Stays null on a layer, where no pivot is let go.
    LimbRecord* const limb = isOnLayer ? nullptr : GetLimbRecordOfPart(record, part.keyed->part);
    if (!limb || KeepsToFootsteps(record, part.keyed->part, time)) return;
    const int key = limb->keys.track->FindKeyAtOrBeforeTime(time);
    if (StaysPlanted(*limb, key)) limb->keys.records.Edit(key).ikJoinedPivot = 0;
}

}  // namespace kavel
