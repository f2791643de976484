// Where links have keys of their own, all keys of a part still lie in one list, and a key holds those links
// that are keyed at its time. An edit in the track view only changes the link times of the links that it
// moves; here they leave their key and join the one at their new time.
#include <algorithm>

#include "kavel/engine/keys/limb_parts.h"
#include "kavel/engine/keys/part_ids.h"
#include "kavel/engine/rig/part_accessors.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/engine/structure/limb_key_upkeep.h"
#include "kavel/plugin/keying/link_track_regrouping.h"
#include "kavel/plugin/keying/node_keys.h"
#include "kavel/plugin/master/master.h"

namespace kavel {
namespace {

bool HasMoved(const Key& key, int linkTrack) {
    return key.linkTracks.Has(linkTrack) && key.linkTimes[linkTrack] != key.time;
}

// The links that keep their tangents in a link track. Digits follow the limb's links.
struct LinkRange {
    int first, last;
};
LinkRange LinksOfTrack(const KeyTrack& track, int linkTrack) {
    const int digit = linkTrack - track.baseLinks;
    if (track.digits == 0 || digit < 0) return {linkTrack, linkTrack};
    if (track.linkTrackCount == track.baseLinks + 1) return {track.baseLinks, track.linkCount - 1};
    const int first = track.baseLinks + digit * track.linksPerDigit;
    return {first, first + track.linksPerDigit - 1};
}

template <typename List>
void RemoveMovedLinks(List& list) {
    KeyTrack& track = *list.track;
    for (int i = 0; i < track.GetNumKeys();) {
        bool isGone = false;
        for (int l = 0; l < track.linkTrackCount && !isGone; ++l) {
            if (HasMoved(track.keys[i], l)) isGone = list.DeleteKeyLinks(i, LinkTrackBit(l));
        }
        if (!isGone) ++i;
    }
}

// Where it was, until the footsteps follow.
void KeepPlaceAmongFootsteps(const Key& former, Key& key) {
    key.posedBy = former.posedBy;
    key.footstepFraction = former.footstepFraction;
    key.footstepIndex = former.footstepIndex;
    key.footstepPeriodKind = former.footstepPeriodKind;
    key.footstepPeriodStart = former.footstepPeriodStart;
    key.footstepPeriodLength = former.footstepPeriodLength;
}

// setLink(list, record, key, linkTrack, source key) stores one link's pose in a key that exists.
template <typename List, typename SetLink>
bool RegroupLinkKeys(List& list, bool selectedOnly, SetLink setLink) {
    if (!list.track || !list.track->linkTimesChanged) return false;
    const List source = list;
    RemoveMovedLinks(list);
    KeyTrack& track = *list.track;
    for (int i = 0; i < source.track->GetNumKeys(); ++i) {
        const Key& key = source.track->keys[i];
        for (int l = 0; l < track.linkTrackCount; ++l) {
            if (!HasMoved(key, l)) continue;
            const int time = key.linkTimes[l];
            const bool isSelected = key.linkSelected.Test(l);
            int j = track.FindKeyAtOrAfterTime(time);
            if (!track.HasKeyAtTime(time)) {
                list.InsertKeyLinks(source.records[i], j, time, LinkTrackBit(l));
                KeepPlaceAmongFootsteps(key, track.keys.Edit(j));
            } else {
                j = track.FindKeyAtOrBeforeTime(time);
                if (isSelected || !selectedOnly) setLink(source.records[i], j, l, key);
                track.AddKeyLinkTracks(j, LinkTrackBit(l));
                track.keys.Edit(j).linkTimes[l] = time;
            }
            CopyLinkTrackParams(*source.track, i, track, j, l);
            if (isSelected) {
                track.keys.Edit(j).linkSelected.Set(l);
            } else {
                track.keys.Edit(j).linkSelected.Clear(l);
            }
        }
    }
    track.SyncLinkKeyTimes();  // a link that joins its former key again stays there
    return true;
}

void RegroupLimbLinkKeys(LimbKeyList& list, const SkeletonRecord& record, int limb, bool selectedOnly) {
    const bool isLeg = IsLegGroupPartId(limb);
    const int links = GetLinkCount(record, limb);
    // The digits alone went there: the key that they join keeps its hold on the hand or foot.
    const auto onlyDigitsMoved = [&](const Key& key) {
        bool digits = false;
        for (int l = 0; l < list.track->linkTrackCount; ++l) {
            if (!HasMoved(key, l)) continue;
            if (l < links) return false;
            digits = true;
        }
        return digits;
    };
    const bool areDigitsSeparate = GetSeparateTracks(record, limb | 2);
    const bool regrouped =
        RegroupLinkKeys(list, selectedOnly, [&](const LimbKeyRecord& pose, int i, int l, const Key& key) {
            const bool keepBlend =
                areDigitsSeparate && selectedOnly && key.linkSelected.Test(l) && onlyDigitsMoved(key);
            list.SetKey(pose, i, LinkTrackBit(l), isLeg, isLeg && links == 4, keepBlend);
        });
    if (regrouped) UpdateLimbKeyTypes(list);
}

template <typename List>
void RegroupChainLinkKeys(List& list, bool selectedOnly) {
    RegroupLinkKeys(list, selectedOnly, [&list](const auto& pose, int i, int l, const Key&) {
        list.SetKey(pose, i, LinkTrackBit(l));
    });
}

}  // namespace

void CopyLinkTrackParams(const KeyTrack& source, int i, KeyTrack& track, int j, int linkTrack) {
    track.LinkKeyTCB(j, linkTrack) = source.GetLinkKeyTCB(i, linkTrack);
    const auto copy = [&](int link, bool whole) {
        const KeyTangents* from = source.GetTangents(i, link, whole);
        KeyTangents* to = track.EditTangents(j, link, whole);
        if (from && to) *to = *from;
    };
    const LinkRange links = LinksOfTrack(track, linkTrack);
    for (int link = links.first; link <= std::min(links.last, track.linkCount - 1); ++link) copy(link, false);
    copy(0, true);
}

void RegroupLinkTrackKeys(KavMaster& rig, bool selectedOnly) {
    if (!rig.records.record) return;
    SkeletonRecord& record = *rig.records.record;
    for (int limb : kLimbs) {
        RegroupLimbLinkKeys(GetLimbRecordOfPart(record, limb)->keys, record, limb, selectedOnly);
    }
    RegroupChainLinkKeys(record.spine.keys, selectedOnly);
    RegroupChainLinkKeys(record.tail.keys, selectedOnly);
    for (ChainRecord& ponytail : record.ponytails) RegroupChainLinkKeys(ponytail.keys, selectedOnly);
    RegroupChainLinkKeys(record.headKeys, selectedOnly);
    for (auto& xtra : record.xtras) RegroupChainLinkKeys(xtra->keys, selectedOnly);
}

}  // namespace kavel
