/*
 * Switches parts between quaternion and Euler interpolation and keeps their keys' angles and
 * tangents in step with the mode. SetPartRotationMode changes the mode through the part's
 * RotationPair, then either refreshes the keys or drops the tangents. SolvedLegs takes Euler mode
 * and hold flags off both legs for as long as it lives; its destructor puts them back and
 * refreshes only legs that were in Euler mode.
 */
#include "kavel/engine/structure/rotation_mode.h"

#include <utility>

#include "kavel/engine/keys/key_track.h"
#include "kavel/engine/keys/part_ids.h"
#include "kavel/engine/posture/euler_values.h"
#include "kavel/engine/rig/part_accessors.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/engine/structure/key_tangents.h"

namespace kavel {
namespace {

void DropTangents(SkeletonRecord& record, int id) {
    if (KeyTrack* track = GetPartKeyTrack(record, id)) track->SetTangentMode(0, track->wholeTangents);
}

// An arm and its fingers have modes of their own, but one track.
bool SharesTrackWithEulerPart(const SkeletonRecord& record, int id) {
    if (!IsArmGroupPartId(id)) return false;
    const LimbKeyList& keys = GetLimbRecordOfPart(record, id)->keys;
    return keys.eulerMode || keys.digitEulerMode;
}

template <typename T>
bool IsUntouched(const SharedList<T>& list, const SharedList<T>& former) {
    // Walks over runs of shared records until one has length 0. Both sizes are compared, so a key
    // added or removed at the end also counts as a change.
    std::size_t i = 0;
    while (const std::size_t shared = list.CountShared(former, i)) i += shared;
    return i == list.size() && i == former.size();
}

}  // namespace

bool SetPartRotationMode(SkeletonRecord& record, int id, int mode, int order) {
    const bool isPonytail = id == part::Pony1 || id == part::Pony2;
    const RotationPair pair = FindRotationPair(record, id);
    if (!pair.mode || (isPonytail && !PartExists(record, id))) return false;
    if (id == part::Neck) id = part::Head;
    if (id == part::Horizontal || id == part::Vertical) id = part::Turn;  // whose mode they share
    // Has to be read before SetRotationPair, which writes through the same pair.
    const bool hadAngles = *pair.mode;
    if (!SetRotationPair(pair, mode, order) || mode == -1) return true;
    if (mode) {
        RefreshPartKeys(record, id, hadAngles);
    } else if (!SharesTrackWithEulerPart(record, id)) {
        DropTangents(record, id);
        if (id != part::Turn) return true;
        DropTangents(record, part::Horizontal);
        DropTangents(record, part::Vertical);
    }
    return true;
}

SolvedLegs::SolvedLegs(SkeletonRecord& record) : record(record) {
    for (int side = 0; side < 2; ++side) {
        LimbKeyList& keys = record.legs[side].keys;
        // The copy comes before the mode is cleared, as the destructor takes the mode from it. A
        // nested object finds mode 0 here, keeps no copy and leaves the restoring to the outer
        // one.
        if (keys.eulerMode) former[side] = keys;
        keys.eulerMode = 0;
        anchors[side] = std::exchange(record.legs[side].holdFlag, 0);
    }
}

SolvedLegs::~SolvedLegs() {
    // Footsteps lead the legs the short way round, but keys that stayed keep their whole turns, too.
    const NewKeys newKeys = record.freeForm ? kNoNewKeys : NewKeys{.fromMotion = true};
    for (int side = 0; side < 2; ++side) {
        record.legs[side].holdFlag = anchors[side];
        if (!former[side]) continue;
        const int leg = side == 0 ? part::RightLeg : part::LeftLeg;
        LimbKeyList& keys = record.legs[side].keys;
        keys.eulerMode = former[side]->eulerMode;
        RefreshEulerPart(record, leg, newKeys);
        if (!IsUntouched(keys.records, former[side]->records) ||
            !IsUntouched(keys.track->keys, former[side]->track->keys))
            RecomputePartTangents(record, leg, false);
    }
}

}  // namespace kavel
