/*
 * Translates part ids into the data of a skeleton record: limb and chain records, key tracks, link
 * counts, link track numbers and masks, rotation settings. Several parts can lead to the same
 * data, as an arm and its fingers do to one limb record and track, or head and neck to one key
 * list. Functions on limbs therefore resolve an id with GetLimbGroupParts and then ask the
 * record's flags whether limb and digits are keyed separately. Where an accessor exists for const
 * and for writable records, one form calls the other through a cast, so that the mapping is
 * written once.
 */
#include "kavel/engine/rig/part_accessors.h"

#include <algorithm>
#include <utility>

#include "kavel/engine/keys/part_ids.h"
#include "kavel/engine/math/scalars.h"
#include "kavel/engine/rig/all_links.h"
#include "kavel/engine/rig/skeleton_record.h"

namespace kavel {
namespace {

// An arm or leg moves with its digits, unless these have keys of their own.
bool DigitsAreSeparate(const SkeletonRecord& record, int part) {
    int limb = 0, digits = 0;
    return GetLimbGroupParts(part, &limb, &digits) && GetSeparateTracks(record, digits);
}

// The flag of the group that the part belongs to.
int* SeparateTracksFlag(SkeletonRecord& record, int id) {
    // The enumerators are indices into record.separateTracks, so their order is tied to what the
    // record stores. Left and right share a flag; an xtra has its own.
    enum Group { Arms, Spine, Neck, Tail, Legs, Pony1, Pony2, Fingers, Toes };
    auto& flags = record.separateTracks;
    if (IsXtraId(id)) {
        XtraRecord* xtra = GetXtra(record, XtraIdToIndex(id));
        return xtra ? &xtra->separateTracks : nullptr;
    }
    // Digits are asked for first, because the arm and leg groups include them.
    if (IsFingersPartId(id)) return &flags[Fingers];
    if (IsToesPartId(id)) return &flags[Toes];
    if (IsArmGroupPartId(id)) return &flags[Arms];
    if (IsLegGroupPartId(id)) return &flags[Legs];
    switch (id) {
        case part::Spine: return &flags[Spine];
        case part::Neck: return &flags[Neck];
        case part::Tail: return &flags[Tail];
        case part::Pony1: return &flags[Pony1];
        case part::Pony2: return &flags[Pony2];
        default: return nullptr;
    }
}

bool DependsOnExistence(int id) {
    return IsArmGroupPartId(id) || id == part::Tail || id == part::Pony1 || id == part::Pony2;
}

// Calls an action with every pair of rotation settings that the rig has, and the track that it governs.
template <typename Action>
void ForEachRotationPair(SkeletonRecord& record, Action action) {
    // The order of the visits is the same for the same structure, and QuaternionsOnly depends on
    // that to give each mode back to its owner.
    for (int id = -1; NextPartId(record, id);) {
        // These would deliver a pair a second time: toes use the leg's, the neck the head's,
        // vertical and horizontal the turn's. Fingers do have their own.
        const bool sharesPair =
            IsToesPartId(id) || id == part::Neck || id == part::Vertical || id == part::Horizontal;
        if (sharesPair || (DependsOnExistence(id) && !PartExists(record, id))) continue;
        const RotationPair pair = FindRotationPair(record, id);
        if (pair.mode) action(pair, GetPartKeyTrack(record, id));
    }
}

}  // namespace

// Start with -1 and call until it returns false. The ids run from 0 through the standard parts and
// then jump to the first xtra; without xtras the jump already ends the loop. Parts that don't
// exist are visited too.
bool NextPartId(const SkeletonRecord& record, int& id) {
    ++id;
    if (id < part::StandardCount) return true;
    if (id == part::StandardCount) id = part::FirstXtra;
    return XtraIdToIndex(id) < int(record.xtras.size());
}

SkeletonRecord& GetBaseLayer(SkeletonRecord& record) {
    SkeletonRecord* layer = &record;
    while (layer->layerBelow) layer = layer->layerBelow;
    return *layer;
}

const SkeletonRecord& GetBaseLayer(const SkeletonRecord& record) {
    return GetBaseLayer(const_cast<SkeletonRecord&>(record));
}

const LimbRecord* GetLimbRecordOfPart(const SkeletonRecord& record, int id) {
    // An odd id is on the right and gives record 0, an even one gives 1. That goes for fingers and
    // toes as well.
    const int side = id & 1 ? 0 : 1;  // records begin with the right limb, ids with the left
    if (IsArmGroupPartId(id)) return &record.arms[side];
    if (IsLegGroupPartId(id)) return &record.legs[side];
    return nullptr;
}

LimbRecord* GetLimbRecordOfPart(SkeletonRecord& record, int id) {
    return const_cast<LimbRecord*>(GetLimbRecordOfPart(static_cast<const SkeletonRecord&>(record), id));
}

LinkRole GetPartLinkRole(const SkeletonRecord& record, int id, int link) {
    const LimbRecord* limb = GetLimbRecordOfPart(record, id);
    if (!limb) return NoLimb;
    const bool isLeg = IsLegLimb(*limb);
    // Only a leg can have the extra link; the flag is ignored for an arm.
    return LinkRoleOfIndex(link, isLeg, isLeg && limb->hasExtraLink);
}

// Recognizes the limb by its address, so it has to be one inside this record; a copy gives -1.
int GetLimbPartId(const SkeletonRecord& record, const LimbRecord& limb) {
    if (&limb == &record.legs[0]) return part::RightLeg;
    if (&limb == &record.legs[1]) return part::LeftLeg;
    if (&limb == &record.arms[0]) return part::RightArm;
    if (&limb == &record.arms[1]) return part::LeftArm;
    return -1;
}

// Arms exist both or not at all. Ids without a case of their own count as existing.
bool PartExists(const SkeletonRecord& record, int id) {
    if (IsArmGroupPartId(id)) return record.armCount != 0;
    if (IsXtraId(id)) return HasXtra(record, XtraIdToIndex(id));
    switch (id) {
        case part::Tail: return record.tailExists > 0;
        case part::Pony1: return record.pony1Exists;
        case part::Pony2: return record.pony2Exists;
        case part::Prop1:
        case part::Prop2:
        case part::Prop3: return record.propExists[id - part::Prop1];
        default: return true;
    }
}

int GetXtraCount(const SkeletonRecord& record) {
    return int(record.xtras.size());
}

int SetXtraCount(SkeletonRecord& record, int count) {
    // A count out of range is cut to fit, and the one returned is the one that holds.
    count = std::clamp(count, 0, kMaxXtras);
    const int former = GetXtraCount(record);
    record.xtras.resize(count);
    // Resizing adds only empty places. They are filled at once, as other code follows the pointer
    // of every index below the count.
    for (int i = former; i < count; ++i) record.xtras[i] = std::make_unique<XtraRecord>();
    return count;
}

bool HasXtra(const SkeletonRecord& record, int index) {
    return index >= 0 && index < GetXtraCount(record);
}

const XtraRecord* GetXtra(const SkeletonRecord& record, int index) {
    // An index out of range, negative ones included, gives null.
    return HasXtra(record, index) ? record.xtras[index].get() : nullptr;
}

XtraRecord* GetXtra(SkeletonRecord& record, int index) {
    return const_cast<XtraRecord*>(GetXtra(static_cast<const SkeletonRecord&>(record), index));
}

// Links of a single digit for fingers and toes, not of all together, and 0 for parts that are
// absent. Unknown ids give 0 as well.
int GetLinkCount(const SkeletonRecord& record, int id) {
    const LimbRecord* limb = GetLimbRecordOfPart(record, id);
    // Comes before the finger and arm cases, so that both report nothing while the arms are off,
    // although their records remain.
    if (IsArmGroupPartId(id) && record.armCount == 0) return 0;
    // The first digit speaks for all of them, so digits are taken to have equal link counts.
    if (IsFingersPartId(id)) return limb->boxLinkCount < 1 ? 0 : limb->hand.digits[0].linkCount;
    if (IsToesPartId(id)) return limb->hand.digits[0].linkCount;
    if (IsArmGroupPartId(id)) return 4;
    if (IsLegGroupPartId(id)) return limb->hasExtraLink ? 4 : 3;
    if (IsTwistLinkId(id)) return record.twistLinkCount[TwistIdToIndex(id)];
    if (IsXtraId(id)) {
        const XtraRecord* xtra = GetXtra(record, XtraIdToIndex(id));
        // A chain stores three entries for each link: 12 entries are 4 links.
        return xtra ? xtra->entryCount / 3 : 0;
    }
    switch (id) {
        case part::Spine: return record.spine.entryCount / 3;
        case part::Neck: return record.neck.entryCount / 3;
        case part::Tail: return record.tailExists > 0 ? record.tail.entryCount / 3 : 0;
        case part::Pony1: return record.pony1Exists ? record.ponytails[0].entryCount / 3 : 0;
        case part::Pony2: return record.pony2Exists ? record.ponytails[1].entryCount / 3 : 0;
        case part::Head:
        case part::Pelvis:
        case part::Vertical:
        case part::Horizontal:
        case part::Turn:
        case part::Footprints: return 1;
        case part::Prop1:
        case part::Prop2:
        case part::Prop3: return record.propExists[id - part::Prop1] ? 1 : 0;
        default: return 0;
    }
}

// The arm is an index into the records, 0 for the right one, not a part id.
int GetFingerCount(const SkeletonRecord& record, int arm) {
    return record.armCount ? record.arms[arm].hand.digitCount : 0;
}

int GetToeCount(const SkeletonRecord& record, int leg) {
    return record.legs[leg].hand.digitCount;
}

int GetDigitCount(const SkeletonRecord& record, int id) {
    const int side = id & 1 ? 0 : 1;
    if (IsArmGroupPartId(id)) return GetFingerCount(record, side);
    return IsLegGroupPartId(id) ? GetToeCount(record, side) : 0;
}

// Ids that are no twist links are ignored without notice.
void SetTwistLinkCount(SkeletonRecord& record, int id, int count) {
    if (IsTwistLinkId(id)) record.twistLinkCount[TwistIdToIndex(id)] = count;
}

float GetTwistBias(const SkeletonRecord& record, int id) {
    return IsTwistLinkId(id) ? record.twistBias[TwistIdToIndex(id)] : 0;
}

void SetTwistBias(SkeletonRecord& record, int id, float bias) {
    if (IsTwistLinkId(id)) record.twistBias[TwistIdToIndex(id)] = bias;
}

void ResetTwistSettings(SkeletonRecord& record) {
    record.twistsOn = 0;
    std::fill_n(record.twistLinkCount, 10, 0);
    std::fill_n(record.twistBias, 10, 0.5f);
    std::fill_n(record.creationTwistLinks, 5, 0);
    std::fill_n(record.creationDigits, 4, 0);
}

void SplitLinkIndex(const SkeletonRecord& record, int id, int index, int* digit, int* link) {
    // The index runs through the digits one after the other. With 3 links each, index 7 is link 1
    // of digit 2. Where there are no links both results are 0, which avoids a division by zero.
    const int links = GetLinkCount(record, id);
    *digit = links ? index / links : 0;
    *link = links ? index % links : 0;
}

// The head gives the neck's chain, and an xtra's base the same record as the xtra itself. Whether
// a tail or ponytail exists isn't asked here.
const ChainRecord* GetChainRecord(const SkeletonRecord& record, int id) {
    constexpr int kTailDummy = 26, kPony1Dummy = 28, kPony2Dummy = 29;
    if (IsXtraId(id)) return GetXtra(record, XtraIdToIndex(id));
    if (IsXtraBaseId(id)) return GetXtra(record, XtraBaseIdToIndex(id));
    switch (id) {
        case part::Spine: return &record.spine;
        case part::Tail:
        case kTailDummy: return &record.tail;
        case part::Head:
        case part::Neck: return &record.neck;
        case part::Pony1:
        case kPony1Dummy: return &record.ponytails[0];
        case part::Pony2:
        case kPony2Dummy: return &record.ponytails[1];
        default: return nullptr;
    }
}

ChainRecord* GetChainRecord(SkeletonRecord& record, int id) {
    return const_cast<ChainRecord*>(GetChainRecord(static_cast<const SkeletonRecord&>(record), id));
}

// Returns the id itself when there is no partner to go to.
int GetMirrorPart(const SkeletonRecord& record, int id, int link) {
    if (IsArmGroupPartId(id) || IsLegGroupPartId(id)) return GetOppositePartId(id);
    int partner = id;
    if (id == part::Pony1) partner = part::Pony2;
    if (id == part::Pony2) partner = part::Pony1;
    if (const XtraRecord* xtra = IsXtraId(id) ? GetXtra(record, XtraIdToIndex(id)) : nullptr)
        if (xtra->side) partner = XtraIndexToId(xtra->oppositeIndex);
    // A negative link asks for the part as a whole. Link 3 of a ponytail stays where it is if the
    // other ponytail has only 2 links.
    const bool hasLink = link < 0 || GetLinkCount(record, partner) > link;
    return partner != id && PartExists(record, partner) && hasLink ? partner : id;
}

// Parts that share a track get the same pointer, so a loop over ids can meet a track more than
// once. The track of an absent arm or tail is still returned; callers that care about existence
// must ask for it themselves. The result can be null.
const KeyTrack* GetPartKeyTrack(const SkeletonRecord& record, int id) {
    if (const LimbRecord* limb = GetLimbRecordOfPart(record, id)) return limb->keys.track.get();
    switch (id) {
        case part::Head:
        case part::Neck: return record.headKeys.track.get();
        case part::Pelvis: return record.pelvisKeys.track.get();
        case part::Vertical: return record.verticalKeys.track.get();
        case part::Horizontal: return record.horizontalKeys.track.get();
        case part::Turn: return record.turnKeys.track.get();
        case part::Prop1:
        case part::Prop2:
        case part::Prop3: return record.props[id - part::Prop1].keys.track.get();
        default: break;
    }
    if (!IsChainPartId(id)) return nullptr;
    const ChainRecord* chain = GetChainRecord(record, id);
    return chain ? chain->keys.track.get() : nullptr;
}

KeyTrack* GetPartKeyTrack(SkeletonRecord& record, int id) {
    return const_cast<KeyTrack*>(GetPartKeyTrack(static_cast<const SkeletonRecord&>(record), id));
}

bool GetSeparateTracks(const SkeletonRecord& record, int id) {
    const int* flag = SeparateTracksFlag(const_cast<SkeletonRecord&>(record), id);
    // Parts that have no flag, such as the head or pelvis, are never separate.
    return flag && *flag;
}

void SetSeparateTracks(SkeletonRecord& record, int id, bool separate) {
    if (int* flag = SeparateTracksFlag(record, id)) *flag = separate;
}

bool SharesLimbTrack(const SkeletonRecord& record, int id) {
    int limb = 0, digits = 0;
    // True for the limb itself and for digits that are keyed along with it.
    return GetLimbGroupParts(id, &limb, &digits) && (id == limb || !GetSeparateTracks(record, digits));
}

int GetLinkTrackIndex(const SkeletonRecord& record, int id, int link, bool force) {
    // The head's link track follows those of the neck.
    if (id == part::Head) return GetLinkCount(record, part::Neck);
    int limb = 0, digits = 0;
    if (!GetLimbGroupParts(id, &limb, &digits)) return link;
    const bool ownTracks = force || GetSeparateTracks(record, id);
    // A limb that isn't separate uses link track 0 for all its links, unless forced.
    if (id == limb) return ownTracks ? link : 0;
    int digit = 0, linkOfDigit = 0;
    // For digits, `link` counts through all of them. With 4 arm links and 3 per finger, finger
    // link 7 belongs to finger 2 and so to link track 6. When the fingers share one, it is 4 for
    // each link.
    SplitLinkIndex(record, digits, link, &digit, &linkOfDigit);
    return GetLinkCount(record, limb) + (ownTracks ? digit : 0);
}

int GetCombinedLinkIndex(const SkeletonRecord& record, int id, int link) {
    // Numbers the links of an arm and its fingers in one row: behind 4 arm links, finger link 7 is
    // 11. Toes have no place in such a row and give -1.
    if (IsFingersPartId(id)) return GetLinkCount(record, part::RightArm) + link;
    if (IsToesPartId(id)) return -1;
    return id == part::Head ? GetLinkCount(record, part::Neck) : link;
}

void GetLinkTrackRange(const SkeletonRecord& record, int id, int link, int* first, int* last) {
    *first = *last = IsToesPartId(id) ? -1 : link;
    if (!IsFingersPartId(id)) return;
    const int armLinks = GetLinkCount(record, part::RightArm);
    // Here `link` is such a combined index. With 4 arm links and 3 per finger, link 11 is the
    // eighth finger link, in finger 2, and the range is 10 to 12.
    if (GetSeparateTracks(record, id)) {
        int finger = 0, linkOfFinger = 0;
        SplitLinkIndex(record, id, link - armLinks, &finger, &linkOfFinger);
        const int linksPerFinger = GetLinkCount(record, id);
        *first = armLinks + finger * linksPerFinger;
        *last = *first + linksPerFinger - 1;
    } else {
        // Fingers without separate tracks are one range up to the track's last link. If the track
        // has only the arm's links, or there is none, the last comes before the first and the
        // range is empty.
        const KeyTrack* track = GetPartKeyTrack(record, id);
        *first = armLinks;
        *last = (track ? track->linkCount : armLinks) - 1;
    }
}

int GetLinkTrackCountFor(const SkeletonRecord& record, int id, int links, int digitCount) {
    int limb = 0, digits = 0;
    if (GetLimbGroupParts(id, &limb, &digits)) {
        // With 4 arm links and 5 fingers, separate fingers give 9 link tracks, a separate arm
        // alone gives 5, the last one for all fingers, and neither gives 0. Separate fingers bring
        // a track for each arm link even if the arm itself isn't separate.
        if (GetSeparateTracks(record, digits)) return links + digitCount;
        return GetSeparateTracks(record, limb) ? links + 1 : 0;
    }
    // Head and neck take the count from the record and not from `links`.
    if (id == part::Head || id == part::Neck) return GetLinkCount(record, part::Neck) + 1;
    return IsChainPartId(id) ? links : 0;
}

int GetLinkTrackCount(const SkeletonRecord& record, int id) {
    const LimbRecord* limb = GetLimbRecordOfPart(record, id);
    // Digits are led back to their limb first, as GetLinkCount would give the links of one digit
    // for them. Other parts keep their own id.
    int limbId = id, digits = 0;
    GetLimbGroupParts(id, &limbId, &digits);
    return GetLinkTrackCountFor(record, id, GetLinkCount(record, limbId), limb ? limb->hand.digitCount : 0);
}

int GetArmTrackLayout(const SkeletonRecord& record, int id, int* baseLinks, int* digits, int* linksPerDigit) {
    const bool right = id & 1;
    const LimbRecord& arm = record.arms[right ? 0 : 1];
    *baseLinks = GetLinkCount(record, right ? part::RightArm : part::LeftArm);
    *digits = *linksPerDigit = 0;
    // Finger links have tangents of their own only in an Euler mode: 5 fingers of 3 links behind 4
    // arm links make 19, otherwise it is just the 4.
    if (arm.keys.digitEulerMode) {
        *digits = record.armCount ? arm.hand.digitCount : 0;
        *linksPerDigit = GetLinkCount(record, right ? part::RightFingers : part::LeftFingers);
    }
    return *baseLinks + *digits * *linksPerDigit;
}

LinkSet GetPartLinkMask(const SkeletonRecord& record, int id) {
    return LinkSet::First(CountAllLinks(record, id));
}

LinkTrackSet GetPartAllLinkTracksMask(const SkeletonRecord& record, int id) {
    const KeyTrack* track = GetPartKeyTrack(record, id);
    // Without a track the mask is empty, so that callers can combine it without a check.
    return track ? track->GetAllLinkTracksMask() : LinkTrackSet();
}

LinkTrackSet GetLimbLinkTracks(const SkeletonRecord& record, int id) {
    int limb = 0, digits = 0;
    // The limb's links take the first link tracks, so their mask is simply that many bits. Other
    // parts give an empty one.
    return GetLimbGroupParts(id, &limb, &digits) ? LinkTrackSet::First(GetLinkCount(record, limb))
                                                 : LinkTrackSet();
}

LinkTrackSet GetLimbKeyMask(const SkeletonRecord& record, int id) {
    // The link tracks that make a key one of the limb. Where digits have separate tracks, those
    // are left out; otherwise each link track of the part belongs to it.
    return DigitsAreSeparate(record, id) ? GetLimbLinkTracks(record, id)
                                         : GetPartAllLinkTracksMask(record, id);
}

bool MaskHasLimbLinks(const SkeletonRecord& record, int id, LinkTrackSet mask) {
    return mask.Meets(GetLimbLinkTracks(record, id));
}

void WidenToAllLimbLinks(const SkeletonRecord& record, int id, LinkTrackSet* mask) {
    // One link of the limb brings in all of them; bits of digits are neither added nor removed.
    if (MaskHasLimbLinks(record, id, *mask)) *mask |= GetLimbLinkTracks(record, id);
}

void WidenToSharedLinkTracks(const SkeletonRecord& record, int id, LinkTrackSet* mask) {
    int limb = 0, digits = 0;
    if (!GetLimbGroupParts(id, &limb, &digits)) return;
    const bool limbIsSeparate = GetSeparateTracks(record, limb);
    // Both separate means that nothing is shared, and with neither there are no link tracks to
    // widen.
    if (DigitsAreSeparate(record, id) == limbIsSeparate) return;
    if (!limbIsSeparate) {
        WidenToAllLimbLinks(record, id, mask);
        return;
    }
    const LinkTrackSet limbLinks = GetLimbLinkTracks(record, id);
    // The digits share the track right behind the limb's links, so any bit beyond these turns into
    // that one. With 4 arm links, a mask of 1 and 6 becomes 1 and 4.
    if (*mask - limbLinks) *mask = (*mask & limbLinks) | LinkTrackBit(GetLinkCount(record, limb));
}

bool GetKeyRange(const SkeletonRecord& record, int* first, int* last) {
    bool found = false;
    *first = *last = -1;
    for (int id = -1; NextPartId(record, id);) {
        const KeyTrack* track = GetPartKeyTrack(record, id);
        if (!track || track->keys.empty()) continue;
        *first = found ? std::min(*first, track->GetFirstKeyTime()) : track->GetFirstKeyTime();
        *last = found ? std::max(*last, track->GetLastKeyTime()) : track->GetLastKeyTime();
        found = true;
    }
    // False also when all keys stand at one time: a single key at 10 gives false, with both ends
    // set to 10. Without any keys both are -1.
    return *first != *last;
}

namespace {

// Equal ends mean that there is no motion.
struct TimeRange {
    int first = 0, last = 0;
};

// Layers may move the rig for longer than the base does, and be switched on at any time.
TimeRange GetMotionRange(const SkeletonRecord& record) {
    TimeRange range, more;
    const SkeletonRecord& base = GetBaseLayer(record);
    // A rig that isn't in free form takes its range from the footsteps, even if its keys go
    // further. The result of GetKeyRange isn't needed, since equal ends tell the same below.
    base.freeForm ? GetKeyRange(base, &range.first, &range.last)
                  : base.footsteps.GetTimeRange(&range.first, &range.last);
    for (const SkeletonRecord* layer = base.layerAbove; layer; layer = layer->layerAbove) {
        if (!GetKeyRange(*layer, &more.first, &more.last)) continue;
        // A range without motion is replaced and not extended. With a base at 0 to 0 and a layer
        // from 20 to 50, the motion starts at 20.
        const bool moves = range.first != range.last;
        range = {moves ? std::min(range.first, more.first) : more.first,
                 moves ? std::max(range.last, more.last) : more.last};
    }
    return range;
}

}  // namespace

int GetMotionStartTime(const SkeletonRecord& record) {
    return GetMotionRange(record).first;
}

int GetMotionEndTime(const SkeletonRecord& record) {
    return GetMotionRange(record).last;
}

int FindLimbKeyAtOrBeforeTime(const SkeletonRecord& record, int id, int time) {
    const KeyTrack* track = GetPartKeyTrack(record, id);
    if (!track) return -1;
    // With separate digits a key may hold nothing but digits, and such keys are passed over. The
    // same goes for the previous and the next key below.
    return DigitsAreSeparate(record, id)
               ? track->FindLinkKeyAtOrBeforeTime(time, GetLimbLinkTracks(record, id))
               : track->FindKeyAtOrBeforeTime(time);
}

int GetPrevLimbKeyIndex(const SkeletonRecord& record, int id, int key) {
    const KeyTrack* track = GetPartKeyTrack(record, id);
    if (track && DigitsAreSeparate(record, id))
        return track->PrevKeyInLinkTracks(key, GetLimbLinkTracks(record, id));
    // The first key is its own predecessor.
    return key > 0 ? key - 1 : key;
}

int GetNextLimbKeyIndex(const SkeletonRecord& record, int id, int key) {
    const KeyTrack* track = GetPartKeyTrack(record, id);
    if (!track) return key;
    if (DigitsAreSeparate(record, id)) return track->NextKeyInLinkTracks(key, GetLimbLinkTracks(record, id));
    // The last key is its own successor; a track without keys gives -1.
    return std::min(key + 1, track->GetNumKeys() - 1);
}

// The pointers lead into the record, so writing through them changes it, and they are good only as
// long as it stays in place. Both are null for parts without rotation settings.
RotationPair FindRotationPair(SkeletonRecord& record, int id) {
    const auto pairOf = [](RotationMode& list) { return RotationPair{&list.eulerMode, &list.eulerOrder}; };
    if (LimbRecord* limb = GetLimbRecordOfPart(record, id)) {
        LimbKeyList& keys = limb->keys;
        // Fingers can be in another mode than their arm, but toes go with the leg.
        return IsFingersPartId(id) ? RotationPair{&keys.digitEulerMode, &keys.digitEulerOrder} : pairOf(keys);
    }
    switch (id) {
        case part::Head:
        case part::Neck: return pairOf(record.headKeys);
        case part::Pelvis: return pairOf(record.pelvisKeys);
        case part::Vertical:
        case part::Horizontal:
        case part::Turn: return pairOf(record.turnKeys);
        default: break;
    }
    ChainRecord* chain = IsChainPartId(id) ? GetChainRecord(record, id) : nullptr;
    return chain ? pairOf(chain->keys) : RotationPair();
}

int GetPartRotationSettings(const SkeletonRecord& record, int id, int* order) {
    // The cast is only for reading; nothing is written through the pair.
    const RotationPair pair = FindRotationPair(const_cast<SkeletonRecord&>(record), id);
    *order = pair.order ? *pair.order : -1;
    return pair.mode ? *pair.mode : -1;
}

// The pair must have been found, as its pointers are followed unchecked. A -1 leaves that setting
// alone, and the result tells whether a value really differs now.
bool SetRotationPair(const RotationPair& pair, int mode, int order) {
    const int formerMode = *pair.mode, formerOrder = *pair.order;
    if (mode != -1) *pair.mode = mode;
    if (order != -1) *pair.order = order;
    return *pair.mode != formerMode || *pair.order != formerOrder;
}

void ResetAllRotationModes(SkeletonRecord& record) {
    ForEachRotationPair(record, [](const RotationPair& pair, KeyTrack* track) {
        *pair.mode = 0;
        // The track's own tangent mode has to follow, while its wholeTangents setting is passed
        // back as it was. An arm's track comes up twice, for the arm's pair and the fingers'.
        if (track) track->SetTangentMode(0, track->wholeTangents);
    });
}

// Sets all rotation modes to 0 for as long as the object lives. The orders aren't touched.
QuaternionsOnly::QuaternionsOnly(SkeletonRecord& record) : record(record) {
    bool hasEulers = false;
    ForEachRotationPair(record, [&](const RotationPair& pair, KeyTrack*) { hasEulers |= *pair.mode != 0; });
    // Leaves `former` empty, by which the destructor knows that there is nothing to put back.
    if (!hasEulers) return;
    ForEachRotationPair(record, [this](const RotationPair& pair, KeyTrack*) {
        former.push_back(std::exchange(*pair.mode, 0));
    });
}

QuaternionsOnly::~QuaternionsOnly() {
    if (former.empty()) return;
    auto mode = former.begin();
    // Modes are matched to pairs by their order alone. While the object lives no part may
    // therefore appear or vanish: later modes would go to the wrong parts, or the iterator would
    // run past the end.
    ForEachRotationPair(record, [&](const RotationPair& pair, KeyTrack*) { *pair.mode = *mode++; });
}

}  // namespace kavel
