/*
 * Edits lists of limb keys in which the record and the track key of one index belong together. The
 * footstep phases of the records decide where a list may be cut, so that a joint falls between
 * steps, and the list's own methods add and remove keys to keep both halves in step.
 */
#include "kavel/engine/structure/limb_key_splicing.h"

#include "kavel/engine/keys/footstep_periods.h"
#include "kavel/engine/keys/part_ids.h"
#include "kavel/engine/math/scalars.h"
#include "kavel/engine/math/vectors.h"
#include "kavel/engine/rig/footstep_phases.h"
#include "kavel/engine/rig/limb_record.h"
#include "kavel/engine/rig/part_accessors.h"

namespace kavel {
namespace {

// The first key from a place on with a phase; without one the last key.
int FindPhase(const LimbKeyList& list, int i, int phase) {
    // In an empty list this is -1 and the index comes back unchanged. A key that comes back
    // needn't have the phase, so callers check it.
    const int last = int(list.records.size()) - 1;
    while (i < last && list.records[i].footstepPhase != phase) ++i;
    return i;
}

}  // namespace

int FindLimbKeySpliceIndex(const LimbKeyList& list, int time) {
    if (list.records.empty()) return 0;
    const int key = list.track->FindKeyAtOrBeforeTime(time);
    if (list.records[key].footstepPhase == TouchDown) return key;
    // With touch-down, ground, lift-off, air and touch-down as keys 0 to 4 and a time on key 1,
    // this finds 3 and the next search 4. The answer is 4 if that key is on a footstep, which is
    // then replaced, otherwise 5, which keeps it.
    const int inAir = FindPhase(list, key, InAir);
    if (list.records[inAir].footstepPhase != InAir) return key + 1;
    const int touchDown = FindPhase(list, inAir, TouchDown);
    const bool isOnFootstep = list.records[touchDown].footstepPhase == TouchDown &&
                              list.track->keys[touchDown].footstepPeriodKind == OnFootstep;
    return isOnFootstep ? touchDown : touchDown + 1;
}

void SpliceLimbKeysAt(const LimbKeyList& source, LimbKeyList& destination, int offset) {
    if (!destination.records.empty() && destination.records.back().footstepPhase == OnGround)
        destination.records.Edit(destination.records.size() - 1).footstepPhase = LiftOff;
    int place = FindLimbKeySpliceIndex(destination, offset);
    int first = FindPhase(source, 0, TouchDown);
    // When nothing of the destination is cut, the key before the touch-down comes along, so that
    // the way down has its beginning.
    if (place >= int(destination.records.size()) && first > 0) --first;
    // The copied foot may come down while this one was still on its way.
    while (place > 0 && first < int(source.records.size()) &&
           destination.track->keys[place - 1].time >= source.track->keys[first].time + offset)
        --place;
    // The keys left now lie before the first copied one. With keys at 0, 800 and 1600 and a first
    // copied time of 1500, the last one goes.
    destination.TruncateKeys(place);
    for (int i = first; i < int(source.records.size()); ++i)
        destination.AppendKey(source, i, source.track->keys[i].time + offset);
}

void ExtractLimbKeysInRange(const LimbKeyList& source, LimbKeyList& destination, int from, int firstStep,
                            int to) {
    destination.Clear();
    for (int i = 0; i < int(source.records.size()); ++i) {
        const int time = source.track->keys[i].time;
        // This relies on the order of the phases. From 0 with a first step at 400, a key at 200 is
        // dropped if its phase is below InAir.
        const bool isOfFormerStep =
            firstStep > from && time < firstStep && source.records[i].footstepPhase < InAir;
        if (time >= from && time <= to && !isOfFormerStep) destination.AppendKey(source, i, time - from);
    }
}

void AppendLimbKeysShifted(LimbKeyList& destination, const LimbKeyList& source, const Vec& offset) {
    // Marks the first new key, so that the former ones aren't moved.
    const std::size_t former = destination.records.size();
    destination.AppendKeys(source);
    for (std::size_t i = former; i < destination.records.size(); ++i) {
        LimbKeyRecord& key = destination.records.Edit(i);
        for (float* place : {key.ikTarget.Floats(), key.firstPivot.Floats(), key.secondPivot.Floats()})
            Store(LoadVec(place) + offset, place);
    }
}

void ClearLimbLinkKeys(SkeletonRecord& record, int id, LinkTrackSet linkTracks) {
    LimbRecord* owner = GetLimbRecordOfPart(record, id);
    if (!owner || !owner->keys.track) return;
    LimbKeyList& list = owner->keys;
    if (!list.track->separateTracks) return list.Clear();

    // The links of a limb that is held are keyed together.
    int limb = 0, digits = 0;
    GetLimbGroupParts(id, &limb, &digits);
    LinkTrackSet held = linkTracks;
    // Digits without tracks of their own draw in all links. Otherwise a held limb loses its own
    // links together, and only if one of them is asked for.
    if (!GetSeparateTracks(record, digits)) {
        if (GetSeparateTracks(record, limb)) held = list.track->GetAllLinkTracksMask();
    } else if (MaskHasLimbLinks(record, limb, linkTracks)) {
        held = GetLimbLinkTracks(record, limb);
    }
    for (int i = 0; i < int(list.records.size());) {
        const bool isGone = list.track->IsKeyInLinkTracks(i, linkTracks) &&
                            list.DeleteKeyLinks(i, IsNearZero(list.records[i].ikBlend) ? linkTracks : held);
        // After a removal the next key has this index, so it stays.
        if (!isGone) ++i;
    }
}

}  // namespace kavel
