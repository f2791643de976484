/*
 * Fits the tangents and link tracks of a record's key tracks to its link counts and to the flags
 * for separate tracks. Tangents are sized from the counts already in the record, so the structure
 * changes first; ResizeLegLinkTracks takes the record's count as the former one and has to run
 * before. SyncLinkTrackCounts then makes each track's link track count and separate flag follow
 * the record. The functions at the end work out which link tracks of a limb key share time and
 * selection, and spread one link's value over them.
 */
#include "kavel/engine/rig/link_tracks.h"

#include <algorithm>

#include "kavel/engine/keys/part_ids.h"
#include "kavel/engine/math/scalars.h"
#include "kavel/engine/rig/part_accessors.h"
#include "kavel/engine/rig/skeleton_record.h"

namespace kavel {
namespace {

void SetArmLayout(const SkeletonRecord& record, int id, KeyTrack& track) {
    int baseLinks, digits, linksPerDigit;
    GetArmTrackLayout(record, id, &baseLinks, &digits, &linksPerDigit);
    track.SetDigitLayout(baseLinks, digits, linksPerDigit);
}

// The tangents of a foot or head are the last ones, behind those of so many links.
void SetLinksBefore(KeyTrack& track, int links) {
    // The index of the foot's or head's tangents, which is also the number of links before them so
    // far.
    const int former = track.linkCount - 1;
    // Going down, the copy comes before the count is cut, or the source would be gone; going up,
    // it comes after, since its place doesn't exist before. From 3 neck links to 1, tangents 3 go
    // to place 1 and the count becomes 2.
    if (links < former) track.CopyLinkTangents(former, links);
    track.SetLinkCount(links + 1);
    if (links > former) track.CopyLinkTangents(former, links);
}

// The link tracks from `first` on make room for new links, or take the places of those that go.
template <typename List>
void ShiftLinkTracks(List& list, int first, int by) {
    KeyTrack& track = *list.track;
    const int former = track.linkTrackCount;
    if (former == 0 || by == 0) return;
    if (by < 0) {
        // Upwards, so that each track is read before another is written over it.
        for (int l = first; l < former; ++l) track.CopyLinkTrack(l, l + by, false);
        track.SetNumLinkTracks(former + by);
        list.DeleteKeysOutsideLinkTracks();
    } else {
        track.SetNumLinkTracks(former + by);
        // Downwards for the same reason. With first 2, former 5 and by 1, track 4 goes to 5, 3 to
        // 4 and 2 to 3. The flag is true for sources that no later copy overwrites, here track 2.
        for (int l = former - 1; l >= first; --l) track.CopyLinkTrack(l, l + by, l < first + by);
    }
}

// Arms that are taken off leave their keys as they are, for when they come back.
bool IsOff(const SkeletonRecord& record, int id) {
    return IsArmGroupPartId(id) && record.armCount == 0;
}

// The parts whose tracks can be separate, each track once.
constexpr int kSeparableParts[] = {part::LeftArm, part::RightArm, part::Spine,   part::Tail,    part::Pony1,
                                   part::Pony2,   part::Neck,     part::LeftLeg, part::RightLeg};

}  // namespace

void ResizePartTrackToStructure(SkeletonRecord& record, int id) {
    KeyTrack* track = GetPartKeyTrack(record, id);
    if (!track || IsOff(record, id)) return;
    // A leg's count includes the foot, so 3 links are 2 before it; the neck's count leaves out the
    // head and is passed whole.
    if (IsArmGroupPartId(id))
        SetArmLayout(record, id, *track);
    else if (id == part::Head || id == part::Neck)
        SetLinksBefore(*track, GetLinkCount(record, part::Neck));
    else if (id == part::LeftLeg || id == part::RightLeg)
        SetLinksBefore(*track, GetLinkCount(record, id) - 1);
    else if (IsChainPartId(id))
        track->SetLinkCount(GetLinkCount(record, id));
}

void ResizeAllTracksToStructure(SkeletonRecord& record) {
    for (int id : kSeparableParts) ResizePartTrackToStructure(record, id);
    for (int i = 0; i < GetXtraCount(record); ++i) ResizePartTrackToStructure(record, XtraIndexToId(i));
    // These have one set of tangents whatever the structure is. The head is missing because its
    // track was resized with the neck's.
    for (int id :
         {part::Horizontal, part::Vertical, part::Turn, part::Pelvis, part::Prop1, part::Prop2, part::Prop3})
        if (KeyTrack* track = GetPartKeyTrack(record, id)) track->SetLinkCount(1);
}

// Whether the links of the part, or the digits of its limb, have keys of their own.
static bool HasSeparateTracks(const SkeletonRecord& record, int id) {
    int limb = 0, digits = 0;
    // Limb and digits have one track between them, so either flag is enough to make it separate.
    if (GetLimbGroupParts(id, &limb, &digits))
        return GetSeparateTracks(record, limb) || GetSeparateTracks(record, digits);
    // The head has no flag of its own and goes by the neck's.
    return GetSeparateTracks(record, id == part::Head ? int(part::Neck) : id);
}

static void SyncLinkTrackCounts(SkeletonRecord& record, bool onlyChanged) {
    const auto sync = [&](int id, auto& list, int count) {
        const int former = list.track->linkTrackCount;
        const bool separate =
            count > 0 && HasSeparateTracks(record, id);  // without any no key would be in one
        if (onlyChanged && former == count && separate == bool(list.track->separateTracks)) return;
        // The flag is cleared before the count changes and set after it, so that
        // SetSeparateTracks(true) meets the new number of link tracks.
        if (!separate) list.track->SetSeparateTracks(false);
        list.track->SetNumLinkTracks(count);
        if (separate) list.track->SetSeparateTracks(true);
        if (former > count) list.DeleteKeysOutsideLinkTracks();
    };
    const auto syncHead = [&](int id, int count) {
        const int former = record.headKeys.track->linkTrackCount;
        // The head's link track is the last and has to move before sync cuts or extends the list.
        // From 2 neck links to 3, track 2 goes to 3, and sync then finds the count already right.
        if (HasSeparateTracks(record, id)) ShiftLinkTracks(record.headKeys, former - 1, count - former);
        sync(id, record.headKeys, count);
    };
    // Arm and fingers, leg and toes, head and neck come to the same track twice, with the same
    // count each time.
    for (int id = -1; NextPartId(record, id);) {
        if (!GetPartKeyTrack(record, id) || IsOff(record, id)) continue;
        const int count = GetLinkTrackCount(record, id);
        if (LimbRecord* limb = GetLimbRecordOfPart(record, id))
            sync(id, limb->keys, count);
        else if (id == part::Head || id == part::Neck)
            syncHead(id, count);
        else if (IsChainPartId(id))
            sync(id, GetChainRecord(record, id)->keys, count);
    }
}

void SyncLinkTrackCounts(SkeletonRecord& record) {
    SyncLinkTrackCounts(record, false);
}

void SyncChangedLinkTrackCounts(SkeletonRecord& record) {
    SyncLinkTrackCounts(record, true);
}

void FitLegLinkTracks(LimbKeyList& keys, int formerLinks, int links) {
    // The digits' tracks behind the foot move along. From 3 links to 4, the foot goes from 2 to 3
    // and a shared toe track from 3 to 4.
    ShiftLinkTracks(keys, formerLinks - 1, links - formerLinks);  // from the foot on
}

void ResizeLegLinkTracks(SkeletonRecord& record, int legLinkCount) {
    // Still the former count; the left leg's serves for both legs.
    const int links = GetLinkCount(record, part::LeftLeg);
    for (LimbRecord& leg : record.legs)
        if (leg.keys.track) FitLegLinkTracks(leg.keys, links, legLinkCount);
}

void CopySeparateTracksSettings(SkeletonRecord& destination, const SkeletonRecord& source) {
    // Copies the flags in the tracks, not those in the record that SyncLinkTrackCounts goes by.
    const auto copy = [&](int id) {
        KeyTrack* to = GetPartKeyTrack(destination, id);
        const KeyTrack* from = GetPartKeyTrack(source, id);
        if (to && from) to->SetSeparateTracks(from->separateTracks);
    };
    for (int id : kSeparableParts) copy(id);
    const int xtras = std::min(GetXtraCount(destination), GetXtraCount(source));
    for (int i = 0; i < xtras; ++i) copy(XtraIndexToId(i));
}

void ClearAllSeparateTracks(SkeletonRecord& record) {
    const auto clear = [&record](int id) {
        if (KeyTrack* track = GetPartKeyTrack(record, id)) track->SetSeparateTracks(false);
    };
    for (int id : kSeparableParts) clear(id);
    for (int i = 0; i < GetXtraCount(record); ++i) clear(XtraIndexToId(i));
}

int GetLinkKeySyncLimit(const SkeletonRecord& record, int key, int id, int linkTrack) {
    int limb = 0, digits = 0;
    if (!GetLimbGroupParts(id, &limb, &digits)) return -1;
    const bool limbSeparate = GetSeparateTracks(record, limb),
               digitsSeparate = GetSeparateTracks(record, digits);
    const LimbKeyList& keys = GetLimbRecordOfPart(record, id)->keys;
    if ((!limbSeparate && !digitsSeparate) || key < 0 || key >= int(keys.records.size())) return -1;

    const int lastLink = GetLinkCount(record, limb) - 1;
    // With an IK blend the limb's links go together even if they have separate tracks, and a
    // shared digit track goes with them: 4 arm links and one finger track give limit 4. Without a
    // blend, only a limb that isn't separate, beside separate digits, is tied together.
    if (!IsNearZero(keys.records[key].ikBlend)) {
        if (!digitsSeparate) return keys.track->linkTrackCount - 1;
    } else if (!digitsSeparate || limbSeparate) {
        return -1;
    }
    // Separate digits stay free. With 4 arm links, link track 2 gives limit 3, but finger track 5
    // gives -1.
    return linkTrack > lastLink ? -1 : lastLink;
}

void PropagateLinkKeyTime(SkeletonRecord& record, int key, int id, int linkTrack, bool alsoSelected) {
    const int limit = GetLinkKeySyncLimit(record, key, id, linkTrack);
    if (limit < 0) return;
    KeyTrack& track = *GetPartKeyTrack(record, id);
    Key& edited = track.keys.Edit(key);
    // Selected link tracks beyond the limit follow only if there is a limit at all; at -1 nothing
    // is written, whatever is selected.
    for (int l = 0; l < track.linkTrackCount; ++l)
        if (l <= limit || (alsoSelected && edited.linkSelected.Test(l)))
            edited.linkTimes[l] = edited.linkTimes[linkTrack];
}

void PropagateLinkKeySelection(SkeletonRecord& record, int key, int id, int linkTrack) {
    const int limit = GetLinkKeySyncLimit(record, key, id, linkTrack);
    if (limit < 0) return;
    BitArray& selected = GetPartKeyTrack(record, id)->keys.Edit(key).linkSelected;
    const bool on = selected.Test(linkTrack);
    for (int l = 0; l <= limit; ++l)
        if (on)
            selected.Set(l);
        else
            selected.Clear(l);
}

}  // namespace kavel
