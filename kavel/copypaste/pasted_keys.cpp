/*
 * Sorts out which pasted parts may be keyed and gives their keys tension, bias, continuity and
 * eases. A caller first drops the parts that may not be keyed, then records which link tracks have
 * a key already, sets the keys, and hands that record back so that new keys can be told from old
 * ones. The values come from the copy, from fixed smooth ones or from the neighbouring keys, as
 * the paste mode says. On parts with Euler rotation the key's tangents are recomputed, and only
 * the copied mode writes these values.
 */
#include "kavel/copypaste/pasted_keys.h"

#include <algorithm>

#include "kavel/copypaste/copy_collection.h"
#include "kavel/engine/rig/part_accessors.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/engine/structure/key_tangents.h"
#include "kavel/engine/structure/limb_key_upkeep.h"
#include "kavel/plugin/keying/keyable_parts.h"

namespace kavel {
namespace {

constexpr float TCBParams::*VALUES[] = {&TCBParams::easeTo, &TCBParams::easeFrom, &TCBParams::tension,
                                        &TCBParams::bias, &TCBParams::continuity};

// Whatever the host's defaults are.
TCBParams SmoothKey() {
    // Half of the 50 that Interpolate allows at most.
    constexpr float MIDDLE = 25;
    TCBParams params;
    params.easeTo = params.easeFrom = 0;
    params.tension = params.bias = params.continuity = MIDDLE;
    return params;
}

// The clamp keeps the values in range if t lies outside 0 to 1: from 20 to 40 at t = 1.75 would be
// 55 and becomes 50.
TCBParams Interpolate(const TCBParams& a, const TCBParams& b, float t) {
    constexpr float MOST = 50;
    TCBParams params;
    for (auto value : VALUES) params.*value = std::clamp(a.*value + (b.*value - a.*value) * t, 0.0f, MOST);
    return params;
}

// Of a copy of links that had their keys together, or had fewer of them, the last one serves the others.
const TCBParams& CopiedParams(const CopiedPart& part, int linkTrack) {
    // With three link tracks in the copy, track 5 reads entry 2. A count of zero reads entry 0.
    return part.tcb[std::clamp(linkTrack, 0, std::max(part.linkTrackCount, 1) - 1)];
}

template <class Action>
void ForEachPastedLink(const SkeletonRecord& record, const PastedPart& part, Action action) {
    for (int link = 0; link < kMaxLinks; ++link)
        if (part.links.Has(link)) action(link, GetLinkTrackIndex(record, part.target, link, false));
}

// A part takes its own values from a copy of both sides, else those of the part that it was.
const CopiedPart* FindParams(const CopyInfo& copy, const PastedPart& part) {
    const CopiedPart* own = copy.Part(part.target);
    // In a posture copy it is enough that the target is there; in others it needs links in its
    // mask as well. The result may be null, which the caller checks.
    const bool isHeld = own && (copy.copyType == PoseCopy || own->linkMask);
    return isHeld ? own : copy.Part(part.source);
}

}  // namespace

// The caller's list is shortened in place and may come out empty.
PartFlags LeaveOutLockedLimbs(KavMaster& rig, std::vector<PastedPart>& parts) {
    PartFlags flags;
    for (const PastedPart& part : parts) *flags.Of(part.target) = 1;
    FilterKeyableParts(rig, flags);
    std::erase_if(parts, [&flags](const PastedPart& part) { return !flags.Has(part.target); });
    return flags;
}

TCBParams GetKeyParamsAtTime(const KeyTrack& track, int time, int linkTrack, bool excludeKeyAtTime) {
    const LinkTrackSet mask = LinkTrackBit(linkTrack);
    // One key is enough, but when the one at the time doesn't count there must be a second to
    // learn from.
    if (track.CountKeysInLinkTracks(mask) < (excludeKeyAtTime ? 2 : 1)) return SmoothKey();
    const int first = track.FirstKeyInLinkTracks(mask), last = track.LastKeyInLinkTracks(mask);
    const int key = track.FindLinkKeyAtOrBeforeTime(time, mask);
    int previous = key, next = track.NextKeyInLinkTracks(key, mask);
    // With keys at 0, 10 and 20, the one at 10 is blended half-way between the others. The one at
    // 20 has no next key and the one at 0 no previous, so both ends become the key at 10.
    if (excludeKeyAtTime) {
        if (key == last) next = track.PrevKeyInLinkTracks(key, mask);
        previous = key > first ? track.PrevKeyInLinkTracks(key, mask) : next;
    }
    const TCBParams from = track.GetLinkKeyTCB(previous, linkTrack),
                    to = track.GetLinkKeyTCB(next, linkTrack);
    const int start = track.keys[previous].time, length = track.keys[next].time - start;
    // When both ends are the same key its values are taken as they are, which also avoids dividing
    // by zero.
    return length ? Interpolate(from, to, float(time - start) / float(length)) : from;
}

LinkTrackMasks RecordExistingKeys(const SkeletonRecord& record, const std::vector<PastedPart>& parts,
                                  int time) {
    LinkTrackMasks existing;
    for (const PastedPart& part : parts) {
        // A part without a track records nothing, so whatever keys it gets later count as new.
        const KeyTrack* track = GetPartKeyTrack(record, part.target);
        ForEachPastedLink(record, part, [&](int, int linkTrack) {
            if (track && track->HasLinkKeyAtTime(time, LinkTrackBit(linkTrack)))
                SetLinkTrackBit(existing.Of(part.target), linkTrack);
        });
    }
    return existing;
}

void ApplyPastedKeyParams(SkeletonRecord& record, const std::vector<PastedPart>& parts,
                          const LinkTrackMasks& existing, const CopyInfo& copy, int pasteMode, int time) {
    for (const PastedPart& part : parts) {
        KeyTrack* track = GetPartKeyTrack(record, part.target);
        // A part that got no key at this time is left alone; otherwise the search below would find
        // an earlier key, and that one would be overwritten.
        if (!track || !track->HasKeyAtTime(time)) continue;
        const int key = track->FindKeyAtOrBeforeTime(time);
        const CopiedPart* copied = FindParams(copy, part);
        int order = 0;
        const bool isEuler = GetPartRotationSettings(record, part.target, &order) > 0;
        ForEachPastedLink(record, part, [&](int link, int linkTrack) {
            const bool isNew = !existing.Get(part.target).Has(linkTrack);
            // The range from key to key keeps the neighbours' tangents out of it.
            if (isEuler)
                RecomputeKeyTangentsInRange(record, part.target, link, key, key, TangentSides::Both, isNew);
            // The part may have a key at this time in which this link track has no share.
            if (!track->IsKeyInLinkTrack(key, linkTrack)) return;
            // In the copied mode, a part that the copy lacks keeps the values it was keyed with.
            TCBParams& params = track->LinkKeyTCB(key, linkTrack);
            if (pasteMode == CopiedKeys && copied)
                params = CopiedParams(*copied, linkTrack);
            else if (pasteMode == DefaultKeys && !isEuler)
                params = SmoothKey();
            else if (pasteMode == InterpolatedKeys && !isEuler && isNew)
                params = GetKeyParamsAtTime(*track, time, linkTrack, true);
        });
    }
}

}  // namespace kavel
