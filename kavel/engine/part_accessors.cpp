/*
 * Answers questions about a part id from the skeleton record: its records, link count, key track,
 * and how its links are spread over link tracks. All functions only read the record; those that
 * take it non-const hand out pointers through which a caller can change it. The link count is the
 * base of most of the rest, for the track count and the link mask are made from it. The key
 * searches at the end use that mask to pass over digits with tracks of their own.
 */
#include "kavel/engine/part_accessors.h"

#include <algorithm>

#include "kavel/core/part_ids.h"
#include "kavel/engine/skeleton_record.h"

namespace kavel {
namespace {

// An arm or leg moves with its digits, unless these have keys of their own.
bool DigitsAreSeparate(const SkeletonRecord& record, int part) {
    int limb = 0, digits = 0;
    // The id may name the limb or its digits; the flag asked for is that of the digits either way.
    return GetLimbGroupParts(part, &limb, &digits) && GetSeparateTracks(record, digits);
}

std::uint32_t LimbLinkMask(const SkeletonRecord& record, int part) {
    int limb = 0, digits = 0;
    return GetLimbGroupParts(part, &limb, &digits) ? GetPartLinkMask(record, limb) : 0;
}

}  // namespace

// Compares addresses, not contents, so a copy of a limb gives -1. Index 0 is the right side, 1 the
// left.
int GetLimbPartId(const SkeletonRecord& record, const LimbRecord& limb) {
    if (&limb == &record.legs[0]) return part::RightLeg;
    if (&limb == &record.legs[1]) return part::LeftLeg;
    if (&limb == &record.arms[0]) return part::RightArm;
    if (&limb == &record.arms[1]) return part::LeftArm;
    return -1;
}

int GetXtraCount(const SkeletonRecord& record) {
    return int(record.xtras.size());
}

const XtraRecord* GetXtra(const SkeletonRecord& record, int index) {
    return index >= 0 && index < GetXtraCount(record) ? record.xtras[index].get() : nullptr;
}

XtraRecord* GetXtra(SkeletonRecord& record, int index) {
    // Casting const away is allowed because the record came in non-const. The other pairs below do
    // the same.
    return const_cast<XtraRecord*>(GetXtra(static_cast<const SkeletonRecord&>(record), index));
}

// The digit tests come before the group tests, so fingers and toes get their own count and not
// that of the arm or leg. All digits count as long as the first one.
int GetLinkCount(const SkeletonRecord& record, int id) {
    const LimbRecord* limb = GetLimbRecordOfPart(record, id);
    if (IsArmGroupPartId(id) && record.armCount == 0) return 0;
    if (IsFingersPartId(id)) return limb->boxLinkCount < 1 ? 0 : limb->hand.digits[0].linkCount;
    if (IsToesPartId(id)) return limb->hand.digits[0].linkCount;
    if (IsArmGroupPartId(id)) return 4;
    if (IsLegGroupPartId(id)) return limb->hasExtraLink == 1 ? 4 : 3;
    if (IsTwistLinkId(id)) {
        // The last two are stored in swapped places: FirstTwist + 8 reads entry 9, and FirstTwist
        // + 9 reads entry 8.
        constexpr int kPlaces[10] = {0, 1, 2, 3, 4, 5, 6, 7, 9, 8};
        return record.twistLinkCount[kPlaces[id - part::FirstTwist]];
    }
    if (IsXtraId(id)) {
        const XtraRecord* xtra = GetXtra(record, XtraIdToIndex(id));
        // A link takes three entries, so 15 entries are 5 links. The chains below count the same
        // way.
        return xtra ? xtra->entryCount / 3 : 0;
    }
    switch (id) {
        case part::Spine:
            return record.spine.entryCount / 3;
        case part::Neck:
            return record.neck.entryCount / 3;
        case part::Tail:
            // The flag decides, not the record: a tail that is switched off has no links whatever
            // its entryCount says.
            return record.tailExists > 0 ? record.tail.entryCount / 3 : 0;
        case part::Pony1:
            return record.pony1Exists ? record.ponytails[0].entryCount / 3 : 0;
        case part::Pony2:
            return record.pony2Exists ? record.ponytails[1].entryCount / 3 : 0;
        case part::Head:
        case part::Pelvis:
        case part::Vertical:
        case part::Horizontal:
        case part::Turn:
        case part::Footprints:
            return 1;
        case part::Prop1:
        case part::Prop2:
        case part::Prop3:
            return record.propExists[id - part::Prop1] ? 1 : 0;
        default:
            return 0;
    }
}

void SplitLinkIndex(const SkeletonRecord& record, int id, int index, int* digit, int* link) {
    // With 3 links a digit, index 7 is link 1 of digit 2. A part without links gives 0 and 0,
    // which keeps the division from meeting a zero.
    const int links = GetLinkCount(record, id);
    *digit = links ? index / links : 0;
    *link = links ? index % links : 0;
}

// Does not ask whether a tail or ponytail is switched on, unlike GetLinkCount, so a record from
// here is no proof that the part exists. The head shares the record of the neck.
const ChainRecord* GetChainRecord(const SkeletonRecord& record, int id) {
    constexpr int kTailDummy = 26, kPony1Dummy = 28, kPony2Dummy = 29;
    if (IsXtraId(id)) return GetXtra(record, XtraIdToIndex(id));
    if (IsXtraBaseId(id)) return GetXtra(record, XtraBaseIdToIndex(id));
    switch (id) {
        case part::Spine:
            return &record.spine;
        case part::Tail:
        case kTailDummy:
            return &record.tail;
        case part::Head:
        case part::Neck:
            return &record.neck;
        case part::Pony1:
        case kPony1Dummy:
            return &record.ponytails[0];
        case part::Pony2:
        case kPony2Dummy:
            return &record.ponytails[1];
        default:
            return nullptr;
    }
}

ChainRecord* GetChainRecord(SkeletonRecord& record, int id) {
    return const_cast<ChainRecord*>(GetChainRecord(static_cast<const SkeletonRecord&>(record), id));
}

const KeyTrack* GetPartKeyTrack(const SkeletonRecord& record, int id) {
    // Arm and leg ids are settled first: digits have no track apart from that of their limb.
    if (const LimbRecord* limb = GetLimbRecordOfPart(record, id)) return limb->keys.track.get();
    switch (id) {
        case part::Head:
        case part::Neck:
            // Head and neck share the head's keys. This must stay ahead of the chain lookup below,
            // which would take the neck record's own keys.
            return record.headKeys.track.get();
        case part::Pelvis:
            return record.pelvisKeys.track.get();
        case part::Vertical:
            return record.verticalKeys.track.get();
        case part::Horizontal:
            return record.horizontalKeys.track.get();
        case part::Turn:
            return record.turnKeys.track.get();
        case part::Prop1:
        case part::Prop2:
        case part::Prop3:
            return record.props[id - part::Prop1].keys.track.get();
        default:
            break;
    }
    if (!IsChainPartId(id)) return nullptr;
    const ChainRecord* chain = GetChainRecord(record, id);
    return chain ? chain->keys.track.get() : nullptr;
}

KeyTrack* GetPartKeyTrack(SkeletonRecord& record, int id) {
    return const_cast<KeyTrack*>(GetPartKeyTrack(static_cast<const SkeletonRecord&>(record), id));
}

bool GetSeparateTracks(const SkeletonRecord& record, int id) {
    // These are indexes into record.separateTracks; another order would read the flag of another
    // part.
    enum Group { Arms, Spine, Neck, Tail, Legs, Pony1, Pony2, Fingers, Toes };
    const auto& flags = record.separateTracks;
    if (IsXtraId(id)) {
        const XtraRecord* xtra = GetXtra(record, XtraIdToIndex(id));
        // An xtra carries its flag itself, and one that is not there counts as not separate.
        return xtra && xtra->separateTracks;
    }
    if (IsFingersPartId(id)) return flags[Fingers];
    if (IsToesPartId(id)) return flags[Toes];
    if (IsArmGroupPartId(id)) return flags[Arms];
    if (IsLegGroupPartId(id)) return flags[Legs];
    switch (id) {
        case part::Spine:
            return flags[Spine];
        case part::Neck:
            return flags[Neck];
        case part::Tail:
            return flags[Tail];
        case part::Pony1:
            return flags[Pony1];
        case part::Pony2:
            return flags[Pony2];
        default:
            return false;
    }
}

// An arm with 4 links and 5 fingers has 9 tracks when the fingers are separate, 5 when only the
// arm is (one for all fingers together), and otherwise 0. The flag of the digits wins even if that
// of the limb is off.
int GetLinkTrackCountFor(const SkeletonRecord& record, int id, int links, int digitCount) {
    int limb = 0, digits = 0;
    if (GetLimbGroupParts(id, &limb, &digits)) {
        if (GetSeparateTracks(record, digits)) return links + digitCount;
        return GetSeparateTracks(record, limb) ? links + 1 : 0;
    }
    // One more than the neck has links, for the head. The links passed in do not count here.
    if (id == part::Head || id == part::Neck) return GetLinkCount(record, part::Neck) + 1;
    return IsChainPartId(id) ? links : 0;
}

int GetLinkTrackCount(const SkeletonRecord& record, int id) {
    const LimbRecord* limb = GetLimbRecordOfPart(record, id);
    // Digits are counted through their limb, so fingers and arm give the same number. Other parts
    // keep their own id.
    int limbId = id, digits = 0;
    GetLimbGroupParts(id, &limbId, &digits);
    return GetLinkTrackCountFor(record, id, GetLinkCount(record, limbId), limb ? limb->hand.digitCount : 0);
}

int GetArmTrackLayout(const SkeletonRecord& record, int id, int* baseLinks, int* digits, int* linksPerDigit) {
    // Odd ids are on the right, which is arms[0]. The id must be one of an arm or its fingers;
    // this is not checked.
    const bool right = id & 1;
    const LimbRecord& arm = record.arms[right ? 0 : 1];
    *baseLinks = GetLinkCount(record, right ? part::RightArm : part::LeftArm);
    *digits = *linksPerDigit = 0;
    if (arm.keys.digitEulerMode) {
        *digits = record.armCount ? arm.hand.digitCount : 0;
        *linksPerDigit = GetLinkCount(record, right ? part::RightFingers : part::LeftFingers);
    }
    // 4 links and 5 fingers of 3 links make 19 in Euler mode, and 4 without it.
    return *baseLinks + *digits * *linksPerDigit;
}

std::uint32_t GetPartLinkMask(const SkeletonRecord& record, int id) {
    // Shifting a 32-bit number by 32 is undefined, so at most 31 links get a bit. Three links give
    // 7.
    const int links = std::clamp(GetLinkCount(record, id), 0, 31);
    return (std::uint32_t(1) << links) - 1;
}

int FindLimbKeyAtOrBeforeTime(const SkeletonRecord& record, int id, int time) {
    const KeyTrack* track = GetPartKeyTrack(record, id);
    if (!track) return -1;
    return DigitsAreSeparate(record, id) ? track->FindLinkKeyAtOrBeforeTime(time, LimbLinkMask(record, id))
                                         : track->FindKeyAtOrBeforeTime(time);
}

// The first key is its own predecessor, so a caller stepping back sees the end by an index that no
// longer changes.
int GetPrevLimbKeyIndex(const SkeletonRecord& record, int id, int key) {
    const KeyTrack* track = GetPartKeyTrack(record, id);
    if (track && DigitsAreSeparate(record, id))
        return track->PrevKeyInLinkTracks(key, LimbLinkMask(record, id));
    return key > 0 ? key - 1 : key;
}

int GetNextLimbKeyIndex(const SkeletonRecord& record, int id, int key) {
    const KeyTrack* track = GetPartKeyTrack(record, id);
    if (!track) return key;
    if (DigitsAreSeparate(record, id)) return track->NextKeyInLinkTracks(key, LimbLinkMask(record, id));
    // Stops at the last key in the same way; a track without keys gives -1.
    return std::min(key + 1, track->GetNumKeys() - 1);
}

}  // namespace kavel
