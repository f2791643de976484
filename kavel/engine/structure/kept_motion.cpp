/*
 * Keeps an animation as it was when keys are set, replaced or removed, by adjusting the tension of
 * the keys around instead of their values. GetKeyDifference turns two keys of a part into a list
 * of weighted distances, and the curve functions work on such lists without knowing what kind of
 * part it is. A KeptMotion is made before a key is set; ReleaseKey comes before an existing key
 * gets other values, KeepAroundKey after the key has its values, and KeepWithoutKey before it is
 * removed. Parts that handles or footsteps shape are left alone.
 */
#include "kavel/engine/structure/kept_motion.h"

#include <algorithm>
#include <cmath>

#include "kavel/engine/keys/key_lists.h"
#include "kavel/engine/keys/part_ids.h"
#include "kavel/engine/math/quaternions.h"
#include "kavel/engine/posture/limbs/limb_key_evaluation.h"
#include "kavel/engine/rig/footstep_phases.h"
#include "kavel/engine/rig/leg_length.h"
#include "kavel/engine/rig/part_accessors.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "platform/host/base/quat.h"

namespace kavel {
namespace {

// The ways from key to key of everything in a part that shares its tension, each as long as what it moves.
class KeyWays {
  public:
    // What is added from now on shapes the motion between these keys, or doesn't.
    void Count(bool counts) { isCounting = counts; }
    // The scale turns a distance into a share of some length of the part, so that it can stand
    // beside angles in one list.
    void AddPlace(const Point& from, const Point& to, float scale) {
        for (int i = 0; i < 3; ++i) Add(from[i], to[i], scale);
    }
    void AddTurn(const Rotation& from, const Rotation& to, float reach = 1) {
        // A quaternion and its negative are the same rotation, so the end is first brought to the
        // side of the start. Otherwise a small turn could be measured as a nearly full one.
        const Rotation end = Aligned(to, from);
        const Quat turn = LnDif(Quat(from.x, from.y, from.z, from.w), Quat(end.x, end.y, end.z, end.w));
        // The logarithm holds half the angle, hence the factor of two: a quarter turn about x with
        // a reach of 0.2 adds 2 * 0.785 * 0.2, or about 0.31, for x and 0 for y and z.
        for (float angle : {turn.x, turn.y, turn.z}) Add(0, 2 * angle, reach);
    }
    // Values and flags grow together. Two ways can be compared entry by entry because a part adds
    // its entries in the same order for any pair of keys.
    void Add(float from, float to, float reach = 1) {
        way.values.push_back((to - from) * reach);
        way.counts.push_back(isCounting);
    }
    KeyWay way;

  private:
    bool isCounting = true;
};

// Between keys that hold it, a hand or foot keeps to the path of its pivot and to its orientation, and the
// limb follows. What turns by angles has handles.
void AddLimbLink(KeyWays& ways, const LimbKeyRecord& from, const LimbKeyRecord& to, LinkRole role,
                 bool byAngles, float length) {
    // Both ends have to be held; a way from a held key to a free one counts as free.
    const bool isHeld = from.ikSpace == kObjectSpace && to.ikSpace == kObjectSpace;
    if (role == EndLink) {
        ways.Count(isHeld);
        // When the limb isn't held the entry is still added, with a reach of 0, so that the list
        // keeps its length and order.
        ways.AddTurn(from.pose.orientation, to.pose.orientation, isHeld ? 0.2f : 0);
        // Divided by the limb's length: a pivot that moves by half that length adds 0.5.
        if (!byAngles) ways.AddPlace(from.firstPivot, PivotAtNextKey(from, to), isHeld ? 1 / length : 0);
    }
    // The joints of a held limb follow from its end, so they don't shape the motion. The clavicle
    // and the horse link count in either case.
    ways.Count(!isHeld || role == ClavicleLink || role == HorseLink);
    if (role == HorseLink) {
        // With angles, the ankle is left out, while pitch and yaw still go by tension.
        for (int angle : {HorseAnkle, HorsePitch, HorseYaw})
            if (angle != HorseAnkle || !byAngles) ways.Add(from.joint[angle], to.joint[angle], 0.3f);
    } else if (!byAngles) {
        if (role == ClavicleLink)
            for (int i = 0; i < 2; ++i) ways.Add(from.clavicle[i], to.clavicle[i]);
        if (role == UpperLink) ways.AddTurn(from.upperRotation, to.upperRotation);
        if (role == LowerLink) ways.Add(from.joint[ElbowOrKnee], to.joint[ElbowOrKnee], 0.5f);
        if (role == EndLink) ways.AddTurn(from.pose.rotation, to.pose.rotation, 0.2f);
    }
    // Digits are added after the links through the same object and count whether or not the limb
    // is held.
    ways.Count(true);
}

void AddDigit(KeyWays& ways, const DigitRecord& from, const DigitRecord& to) {
    // Digits go in with all the links they can have, so the number of entries doesn't depend on
    // the rig. The small reach lets a digit weigh little beside the limb: a turn of 1 radian adds
    // 0.05.
    for (int link = 0; link < kMaxDigitLinks; ++link)
        ways.AddTurn(from.links[link].rotation, to.links[link].rotation, 0.05f);
}

// Of what tension shapes around a key. The link track matters only with separate tracks.
KeyDifference GetKeyDifference(SkeletonRecord& record, int part, int linkTrack) {
    const auto between = [](const auto& list, auto add) -> KeyDifference {
        // The function refers to the key list itself and doesn't copy it, so it sees keys as they
        // are when it is called, and the list has to outlive it.
        return [&keys = list.records, add](int from, int to) {
            KeyWays ways;
            add(ways, keys[from], keys[to]);
            return ways.way;
        };
    };
    // Without separate tracks one curve carries the whole part, so every link belongs to it.
    const auto includes = [isSeparate = GetPartKeyTrack(record, part)->separateTracks, linkTrack](int link) {
        return !isSeparate || link == linkTrack;
    };
    if (const LimbRecord* limb = GetLimbRecordOfPart(record, part)) {
        const bool isLeg = IsLegGroupPartId(part), hasHorseLink = limb->hasExtraLink;
        const int links = isLeg && !hasHorseLink ? 3 : 4;
        // One link track beyond those of the links means that the digits share it; otherwise each
        // digit has its own.
        const bool digitsShare = limb->keys.track->linkTrackCount == links + 1;
        const float length = limb->totalLength;
        const LimbKeyList& keys = limb->keys;
        const bool byAngles = keys.eulerMode;
        // Fingers that turn by angles have handles, so tension has nothing to shape in them.
        const int digits = isLeg || !keys.digitEulerMode ? kMaxDigits : 0;
        return between(keys, [=](KeyWays& ways, const LimbKeyRecord& from, const LimbKeyRecord& to) {
            for (int link = 0; link < links; ++link)
                if (includes(link))
                    AddLimbLink(ways, from, to, LinkRoleOfIndex(link, isLeg, hasHorseLink), byAngles, length);
            for (int digit = 0; digit < digits; ++digit)
                if (includes(links + (digitsShare ? 0 : digit)))
                    AddDigit(ways, from.pose.digits[digit], to.pose.digits[digit]);
        });
    }
    const auto addChain = [=](KeyWays& ways, const ChainKeyRecord& from, const ChainKeyRecord& to) {
        const int links = from.valueCount / 3;
        // A link carries all those after it, so it weighs more the nearer it is to the base: three
        // links have reaches of 3, 2 and 1.
        for (int link = 0; link < links; ++link)
            if (includes(link)) ways.AddTurn(from.rotations[link], to.rotations[link], float(links - link));
    };
    const auto addRotation = [](KeyWays& ways, const auto& from, const auto& to) {
        ways.AddTurn(from.rotation, to.rotation);
    };
    switch (part) {
        case part::Horizontal:
            // The height is left to the vertical track, so the middle component isn't added.
            return between(record.horizontalKeys, [](KeyWays& ways, const auto& from, const auto& to) {
                ways.Add(from.position[0], to.position[0]);
                ways.Add(from.position[2], to.position[2]);
            });
        case part::Vertical:
            return between(record.verticalKeys, [](KeyWays& ways, const auto& from, const auto& to) {
                ways.Add(from.comHeight, to.comHeight);
                ways.Add(from.height, to.height);
            });
        case part::Turn:
            return between(record.turnKeys, addRotation);
        case part::Pelvis:
            return between(record.pelvisKeys, addRotation);
        case part::Head:
        case part::Neck: {
            // Neck and head share one list of keys. The neck's links come first, so with a neck of
            // two links the head is link track 2.
            const int head = GetLinkCount(record, part::Neck);
            return between(record.headKeys, [=](KeyWays& ways, const auto& from, const auto& to) {
                addChain(ways, from.neck, to.neck);
                if (includes(head)) ways.AddTurn(from.rotation, to.rotation);
            });
        }
        case part::Prop1:
        case part::Prop2:
        case part::Prop3:
            return between(record.props[part - part::Prop1].keys,
                           [length = GetLegLength(record)](KeyWays& ways, const auto& from, const auto& to) {
                               ways.AddPlace(from.points[0], to.points[0], 1 / length);
                               ways.AddTurn(from.rotations[0], to.rotations[0]);
                           });
        default: {
            const ChainRecord& chain = *GetChainRecord(record, part);
            return between(chain.keys, [=, length = chain.links[0].length](KeyWays& ways, const auto& from,
                                                                           const auto& to) {
                addChain(ways, from, to);
                // The base moves with the first link's track. A first link without length would
                // divide by zero, so its base is left out.
                if (includes(0) && length > 0) ways.AddPlace(from.base, to.base, 1 / length);
            });
        }
    }
}

// How a held hand or foot turns has none.
bool HasHandles(const SkeletonRecord& record, int part) {
    // A limb has none even when it turns by angles, because the path of a held one goes by
    // tension.
    return GetPartKeyTrack(record, part)->type == 1 && !GetLimbRecordOfPart(record, part);
}

// Else handles shape it, or the footstep that a foot is on.
bool IsShapedByTension(const SkeletonRecord& record, int part, int time) {
    const int side = IsNotRightSidePartId(part) ? kLeftSide : 0;
    const bool isOnFootstep = IsLegGroupPartId(part) && !IsFreeFormAtTime(record, time) &&
                              record.footsteps.GetPhaseAt(side, time) < InAir;
    return !HasHandles(record, part) && !isOnFootstep;
}

}  // namespace

KeptMotion::KeptMotion(SkeletonRecord& record, int part, int time, bool isPosed)
    : record(record), part(part), time(time), isPosed(isPosed), tangents(record, part, time) {
    const KeyTrack& track = *GetPartKeyTrack(record, part);
    // With no key at this time the set keeps its initial value, and KeepAroundKey treats the new
    // key as one that shaped nothing before.
    if (!track.HasKeyAtTime(time)) return;
    const Key& former = track.keys[track.FindKeyAtOrBeforeTime(time)];
    shapedBefore = track.separateTracks ? former.linkTracks : LinkTrackSet::All();
}

// Runs the action for each curve that the key belongs to: one for the whole part, or one for each
// link track with separate tracks. It does nothing while a KeysShapeMotion lives.
template <typename Do>
void KeptMotion::ForEachCurveOf(int key, LinkTrackSet linkTracks, Do action) {
    if (KeysShapeMotion::IsOn() || !IsShapedByTension(record, part, time)) return;
    KeyTrack& track = *GetPartKeyTrack(record, part);
    for (int i = 0; i < (track.separateTracks ? track.linkTrackCount : 1); ++i)
        if (linkTracks.Has(i) && (!track.separateTracks || track.IsKeyInLinkTrack(key, i)))
            action(track, i, GetKeyDifference(record, part, i));
}

static bool IsSame(const KeyWay& a, const KeyWay& b) {
    constexpr float kRounding = 5e-3f;
    // The flags have to agree as well, so a key that is now held differs even where the distances
    // are equal. A distance that changed by 0.004 passes as rounding, one that changed by 0.006
    // doesn't.
    return a.counts == b.counts && std::ranges::equal(a.values, b.values, [](float x, float y) {
               return std::abs(x - y) < kRounding;
           });
}

static std::pair<KeyWay, KeyWay> GetWaysAround(const KeyTrack& track, int key, int linkTrack,
                                               const KeyDifference& difference) {
    return {difference(track.PrevKeyInLinkTrack(key, linkTrack), key),
            difference(key, track.NextKeyInLinkTrack(key, linkTrack))};
}

void KeptMotion::ReleaseKey(int key) {
    ForEachCurveOf(key, LinkTrackSet::All(), [&](KeyTrack& track, int i, const KeyDifference& difference) {
        // The ways are noted before the key changes, for KeepAroundKey to compare. For a key that
        // isn't posed the list stays empty, which makes that comparison stop at once.
        if (isPosed) {
            formerWays.resize(i + 1);
            formerWays[i] = GetWaysAround(track, key, i, difference);
        }
        // A curve that could be released means that the key merely lay on the motion there. Its
        // link track leaves the set, so KeepAroundKey handles it like a new key.
        if (ReleaseCurve(track, key, i, difference)) shapedBefore = shapedBefore - LinkTrackBit(i);
        // A curve that was kept through a key beside it would swing out when its end goes elsewhere.
        for (int beside : {track.PrevKeyInLinkTrack(key, i), track.NextKeyInLinkTrack(key, i)})
            if (ReleaseCurve(track, beside, i, difference)) releasedBeside.push_back({beside, i});
    });
}

void KeptMotion::KeepAroundKey(int key) {
    tangents.Keep(key);
    // Keys that made up for others beside one that now goes elsewhere, or is held in another way, would fling
    // the motion there.
    ForEachCurveOf(key, LinkTrackSet::All(), [&](KeyTrack& track, int i, const KeyDifference& difference) {
        // Link tracks that ReleaseKey didn't reach have no former ways to compare with.
        if (i >= int(formerWays.size())) return;
        const auto [before, after] = GetWaysAround(track, key, i, difference);
        if (IsSame(before, formerWays[i].first) && IsSame(after, formerWays[i].second)) return;
        for (int k : {track.PrevKeyInLinkTrack(key, i), key, track.NextKeyInLinkTrack(key, i)})
            track.LinkKeyTCB(k, i).TakeOwn();
    });
    // If a key shaped link tracks 0 and 2 before and now also lies in 1, the curve is kept in 1,
    // while 0 and 2 take the new values by the ordinary rules.
    const LinkTrackSet isNewIn = LinkTrackSet::All() - shapedBefore;
    const OffCurve offCurve = isPosed ? OffCurve::IsPosed : OffCurve::ByRounding;
    ForEachCurveOf(key, isNewIn, [&](KeyTrack& track, int i, const KeyDifference& difference) {
        KeepCurveThroughKey(track, key, i, difference, offCurve);
    });
    // The neighbours come last, since their curves now run to the key that was just settled.
    ForEachCurveOf(key, LinkTrackSet::All(), [&](KeyTrack& track, int i, const KeyDifference& difference) {
        for (const auto& [beside, linkTrack] : releasedBeside)
            if (linkTrack == i) KeepCurveThroughKey(track, beside, i, difference);
    });
}

void KeptMotion::KeepWithoutKey(int key, LinkTrackSet linkTracks) {
    // Without separate tracks a key leaves as a whole, whatever set was passed.
    if (!GetPartKeyTrack(record, part)->separateTracks) linkTracks = LinkTrackSet::All();
    ForEachCurveOf(key, linkTracks, [&](KeyTrack& track, int i, const KeyDifference& difference) {
        // If the key was itself kept on the curve, releasing it already brings back the former
        // shape; otherwise the keys that stay have to make up for it.
        if (!ReleaseCurve(track, key, i, difference)) KeepCurveWithoutKey(track, key, i, difference);
    });
}

void KeepMotionBesideKey(SkeletonRecord& record, int part, int time, int linkTrack) {
    KeyTrack& track = *GetPartKeyTrack(record, part);
    // Unlike the methods above, this one doesn't ask KeysShapeMotion, so it works inside such a
    // block too.
    if (IsShapedByTension(record, part, time))
        KeepCurveBesideKey(track, track.FindKeyAtOrBeforeTime(time), linkTrack,
                           GetKeyDifference(record, part, linkTrack));
}

}  // namespace kavel
