/*
 * Finds the key list behind a part id and reads, sorts, clears or trims the keys in it. Limbs and
 * their fingers lead to a limb record, head and neck share one list, and pelvis, turn, height and
 * ground place each have their own, while the spine and tail are chain records. Times and
 * selection flags lie in a list's track and the poses in its records, joined by the same index.
 * Reading a key's angles leaves the rig unchanged; the refreshing functions rewrite stored angles
 * from rotations, so the rotations must be set first.
 */
#include "kavel/engine/structure/part_keys.h"

#include <algorithm>

#include "kavel/engine/keys/part_ids.h"
#include "kavel/engine/math/euler_angles.h"
#include "kavel/engine/posture/chain_keys.h"
#include "kavel/engine/posture/euler_values.h"
#include "kavel/engine/rig/all_key_lists.h"
#include "kavel/engine/rig/part_accessors.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/engine/structure/limb_key_splicing.h"

namespace kavel {
namespace {

// The index is compared as a signed number, so -1 gives null instead of a huge position. The
// pointer goes into the list itself and holds only until records are added or removed.
template <typename Record>
const Record* KeyAt(const KeyList<Record>& list, int key) {
    return key >= 0 && key < int(list.records.size()) ? &list.records[key] : nullptr;
}

// The angles as the key holds them, before curves put them into their own order.
bool GetLimbAngles(const SkeletonRecord& record, int key, int part, int link, EulerAngles& out) {
    // The limb record is used without a test, so the part must belong to a limb; GetKeyEulerValue
    // checks the id before it calls.
    const LimbKeyRecord* pose = KeyAt(GetLimbRecordOfPart(record, part)->keys, key);
    if (!pose || link < 0 || link >= GetLinkCount(record, part)) return false;
    EulerAngles angles;
    switch (GetPartLinkRole(record, part, link)) {
        // The two clavicle values go in reversed, behind a zero: {10, 20} becomes {0, 20, 10}.
        // Elbow, knee and horse ankle bend about one axis and fill just the last place.
        case ClavicleLink: angles = {0, pose->clavicle[1], pose->clavicle[0]}; break;
        case UpperLink: angles = pose->upperEuler; break;
        case LowerLink: angles = {0, 0, pose->joint[ElbowOrKnee]}; break;
        case HorseLink: angles = {0, 0, pose->joint[HorseAnkle]}; break;
        case EndLink: angles = pose->pose.euler; break;
        default: return false;
    }
    // Written only once a role has matched, so a failed call leaves the caller's value as it was.
    out = angles;
    return true;
}

bool GetFingerAngles(const SkeletonRecord& record, int key, int part, int index, EulerAngles& out) {
    const LimbRecord& arm = *GetLimbRecordOfPart(record, part);
    const LimbKeyRecord* pose = KeyAt(arm.keys, key);
    int digit, link;
    // The index counts links across digits and is split here into a digit and a link within it. An
    // index beyond the hand's last digit ends in false.
    SplitLinkIndex(record, part, index, &digit, &link);
    if (!pose || index < 0 || GetLinkCount(record, part) == 0 || digit >= arm.hand.digitCount) return false;
    out = pose->pose.digits[digit].links[link].angles;
    return true;
}

bool GetChainAngles(const ChainKeyRecord* pose, int link, EulerAngles& out) {
    // valueCount counts floats, three for each link: with 12 values the links 0 to 3 exist and 4
    // is refused. A null pose is accepted, so callers can hand over the result of KeyAt unchecked.
    if (!pose || link < 0 || link >= pose->valueCount / 3) return false;
    out = LoadVec(pose->eulers + 3 * link);
    return true;
}

bool GetHeadAngles(const SkeletonRecord& record, int key, int link, EulerAngles& out) {
    const HeadKeyRecord* pose = KeyAt(record.headKeys, key);
    if (!pose) return false;
    // The link number just past the neck means the head itself. With 6 neck values, links 0 and 1
    // are the neck, 2 is the head, and 3 fails in GetChainAngles.
    if (link != pose->neck.valueCount / 3) return GetChainAngles(&pose->neck, link, out);
    out = pose->euler;
    return true;
}

void ClearAllAnimation(SkeletonRecord& record) {
    record.footsteps.Clear();
    record.horizontalKeys.Clear();
    record.turnKeys.Clear();
    record.verticalKeys.Clear();
    record.pelvisKeys.Clear();
    record.headKeys.Clear();
    for (ChainRecord* chain : {&record.spine, &record.tail, &record.ponytails[0], &record.ponytails[1]})
        chain->keys.Clear();
    for (LimbRecord& leg : record.legs) {
        leg.keys.Clear();
        leg.hand.contactSamples.clear();
    }
    for (LimbRecord& arm : record.arms) arm.keys.Clear();
    for (PropRecord& prop : record.props) prop.keys.Clear();
    for (auto& xtra : record.xtras) xtra->keys.Clear();
}

}  // namespace

// Height and ground place return early because they are no angles and must not pass through
// SwapEulerAxes. Every other kind collects its angles in a local and shares the exit at the end,
// which writes the result only if something was found.
bool GetKeyEulerValue(const SkeletonRecord& record, int key, int id, int link, EulerAngles& out) {
    EulerAngles angles;
    bool found = false;
    if (id == part::Vertical) {
        const VerticalKeyRecord* pose = KeyAt(record.verticalKeys, key);
        if (!pose || link != 0) return false;
        std::fill_n(out.Floats(), 3, pose->height);
        return true;
    }
    if (id == part::Horizontal) {
        const HorizontalKeyRecord* pose = KeyAt(record.horizontalKeys, key);
        if (!pose || link != 0) return false;
        out[0] = pose->position.x;
        // The ground plane's second axis runs against z: a position with x 3 and z 5 is shown as
        // 3, -5, 0.
        out[1] = -pose->position.z;
        out[2] = 0;
        return true;
    }
    if (id == part::Pelvis) {
        const PelvisKeyRecord* pose = KeyAt(record.pelvisKeys, key);
        found = pose && link == 0;
        if (found) angles = pose->euler;
    } else if (id == part::Turn) {
        const TurnKeyRecord* pose = KeyAt(record.turnKeys, key);
        found = pose && link == 0;
        if (found) angles = LoadVec(pose->eulers);
    } else if (IsLimbPartId(id)) {
        found = GetLimbAngles(record, key, id, link, angles);
    } else if (IsFingersPartId(id)) {
        found = GetFingerAngles(record, key, id, link, angles);
    } else if (id == part::Head || id == part::Neck) {
        found = GetHeadAngles(record, key, link, angles);
    } else if (IsChainPartId(id)) {
        const ChainRecord* chain = GetChainRecord(record, id);
        found = chain && GetChainAngles(KeyAt(chain->keys, key), link, angles);
    }
    if (found) out = SwapEulerAxes(angles);
    return found;
}

void RefreshPartEulerValues(SkeletonRecord& record, int id, int time) {
    // Fingers have their angles in the arm's current pose, so any id of the arm group refreshes
    // both the arm and its fingers. An id that fits no branch changes nothing.
    if (LimbRecord* limb = GetLimbRecordOfPart(record, id)) {
        RefreshLimbEulerValues(*limb, limb->current, time);
        if (IsArmGroupPartId(id)) RefreshFingerEulerValues(*limb, limb->current, time);
    } else if (id == part::Head || id == part::Neck) {
        RefreshHeadNeckEulerValues(record.headKeys, record.headCurrent, time);
    } else if (id == part::Pelvis) {
        RefreshPelvisEulerValues(record.pelvisKeys, record.pelvisCurrent, time);
    } else if (id == part::Turn) {
        RefreshTurnEulerValues(record.turnKeys, record.turnCurrent, time);
    } else if (IsChainPartId(id)) {
        if (ChainRecord* chain = GetChainRecord(record, id))
            RefreshChainEulerValues(chain->keys, chain->current, time, chain->entryCount);
    }
}

void RefreshKeyEulerValues(SkeletonRecord& record, int id, const NewKeys& newKeys) {
    if (LimbRecord* limb = GetLimbRecordOfPart(record, id))
        RefreshKeyAngles(*limb, newKeys);
    else if (id == part::Head || id == part::Neck)
        RefreshKeyAngles(record.headKeys, newKeys);
    else if (id == part::Pelvis)
        RefreshKeyAngles(record.pelvisKeys, newKeys);
    else if (id == part::Turn)
        RefreshKeyAngles(record.turnKeys, newKeys);
    else if (ChainRecord* chain = IsChainPartId(id) ? GetChainRecord(record, id) : nullptr)
        RefreshKeyAngles(*chain, newKeys);
}

void SortPartKeys(SkeletonRecord& record, int id) {
    const KeyTrack* track = GetPartKeyTrack(record, id);
    // A single key is in order already, and a part without a track has nothing to sort.
    if (!track || track->GetNumKeys() < 2) return;
    if (LimbRecord* limb = GetLimbRecordOfPart(record, id)) return limb->keys.SortKeys();
    switch (id) {
        case part::Head:
        case part::Neck: return record.headKeys.SortKeys();
        case part::Pelvis: return record.pelvisKeys.SortKeys();
        case part::Vertical: return record.verticalKeys.SortKeys();
        case part::Horizontal: return record.horizontalKeys.SortKeys();
        // Sorting gives keys new neighbours, so the signs of the quaternions can be matched only
        // afterwards.
        case part::Turn: record.turnKeys.SortKeys(); return record.turnKeys.EnforceQuatContinuity();
        case part::Prop1:
        case part::Prop2:
        case part::Prop3: {
            // The index relies on the three prop ids following one another in the order of the
            // props: Prop3 gives 2.
            PropKeyList& keys = record.props[id - part::Prop1].keys;
            keys.SortKeys();
            return keys.EnforceQuatContinuity();
        }
        default:
            if (IsChainPartId(id)) GetChainRecord(record, id)->keys.SortKeys();
    }
}

void ScaleSelectedTailKeys(SkeletonRecord& record, float factor, int component) {
    ChainKeyList& list = record.tail.keys;
    if (component < 0 || component > 2) return;
    // The selection is read from the track and the values are scaled in the record of the same
    // index. An empty list never touches the track.
    for (int key = 0; key < int(list.records.size()); ++key)
        if (list.track->keys[key].selected)
            ScaleChainKeyValues(list, record.tail.entryCount, factor, key, component);
}

void ClearPartAnimation(SkeletonRecord& record, int id, int link) {
    if (id == part::Footprints) return ClearAllAnimation(record);
    LinkTrackSet linkTracks = LinkTrackBit(GetLinkTrackIndex(record, id, link, false));
    // Starts from the one bit of the given link and adds the tracks keyed together with it, before
    // anything is cleared.
    WidenToSharedLinkTracks(record, id, &linkTracks);
    const auto clear = [linkTracks](auto& list) {
        if (list.track) list.ClearLinkTracks(linkTracks);
    };
    if (LimbRecord* limb = GetLimbRecordOfPart(record, id)) {
        ClearLimbLinkKeys(record, id, linkTracks);
        // Contact samples belong to the whole leg, so they go only while its links share one
        // track; with separate tracks they stay.
        if (IsLegGroupPartId(id) && limb->keys.track && !limb->keys.track->separateTracks)
            limb->hand.contactSamples.clear();
        return;
    }
    switch (id) {
        case part::Head:
        case part::Neck: return clear(record.headKeys);
        case part::Pelvis: return clear(record.pelvisKeys);
        case part::Vertical: return clear(record.verticalKeys);
        case part::Horizontal: return clear(record.horizontalKeys);
        case part::Turn: return clear(record.turnKeys);
        case part::Prop1:
        case part::Prop2:
        case part::Prop3: return clear(record.props[id - part::Prop1].keys);
        default: break;
    }
    ChainRecord* chain = IsChainPartId(id) ? GetChainRecord(record, id) : nullptr;
    if (chain) clear(chain->keys);
}

void DeleteKeysOutside(SkeletonRecord& record, int start, int end) {
    ForEachKeyList(record, [&](auto& list) {
        if (list.track) list.DeleteInvalidKeys(start, end, true);
    });
}

void DeleteInvalidKeys(SkeletonRecord& record) {
    int start = 0, end = 0;
    const bool inFootsteps = !record.freeForm;
    if (inFootsteps) record.footsteps.GetTimeRange(&start, &end);
    ForEachKeyList(record, [&](auto& list) {
        // In free form the range stays 0 to 0 and the last argument is false, so that no key is
        // dropped for lying outside it.
        if (list.track) list.DeleteInvalidKeys(start, end, inFootsteps);
    });
}

bool FindUnorderedKeys(const SkeletonRecord& record, int* foundPart, int* foundKey) {
    for (int id = -1; NextPartId(record, id);) {
        // Head and neck share one list, and finger poses lie in the arm's keys, so testing these
        // ids too would check the same keys twice.
        if (IsDigitPartId(id) || id == part::Head) continue;
        const KeyTrack* track = GetPartKeyTrack(record, id);
        // CheckKeyOrder is handed foundKey for each track, so both results are set to -1 again
        // when no part fails.
        if (!track || track->CheckKeyOrder(foundKey, !record.freeForm, false)) continue;
        *foundPart = id;
        return true;
    }
    *foundPart = *foundKey = -1;
    return false;
}

// The stored range is worked out only here, so this has to run again after keys or footsteps
// change.
void UpdateMotionRange(SkeletonRecord& record) {
    if (record.freeForm)
        GetKeyRange(record, &record.motionStartFrame, &record.motionEndFrame);
    else
        record.footsteps.GetTimeRange(&record.motionStartFrame, &record.motionEndFrame);
}

// A quaternion and its negative are the same rotation, but blending between opposite signs takes
// the long way round. Limbs need both calls, one for the limb's own rotation and one for its
// links.
void MakeRotationsContinuous(SkeletonRecord& record) {
    record.turnKeys.EnforceQuatContinuity();
    record.headKeys.EnforceQuatContinuity();
    record.spine.keys.EnforceLinkQuatContinuity();
    for (LimbRecord* limb : {&record.arms[0], &record.arms[1], &record.legs[0], &record.legs[1]}) {
        limb->keys.EnforceQuatContinuity();
        limb->keys.EnforceLinkQuatContinuity();
    }
}

}  // namespace kavel
