/*
 * Chooses, among the Euler angles that give the same rotation, those that carry on from
 * neighbouring keys, for the current pose or for the keys of a list. The Visit functions walk the
 * links of a part and hand a link's place and two accessors to a function made by RefreshPose or
 * RefreshKeys. RefreshPose starts from the curve or from a key near the time; RefreshKeys goes
 * through the keys in order, so that a key continues the refreshed one before it. Apart from
 * wrapping digit bends, the code reads rotations and writes angles.
 */
#include "kavel/engine/posture/euler_values.h"

#include <algorithm>
#include <cmath>
#include <vector>

#include "kavel/engine/keys/interpolation.h"
#include "kavel/engine/keys/key_lists.h"
#include "kavel/engine/math/euler_angles.h"
#include "kavel/engine/math/scalars.h"
#include "kavel/engine/posture/chain_keys.h"
#include "kavel/engine/rig/chain_record.h"
#include "kavel/engine/rig/limb_record.h"
#include "platform/host/base/quat.h"

namespace kavel {
namespace {

// Of an arm: its fingers come behind them.
constexpr int kArmLinks = 4;

// A link's place among the link tracks and among the tangents of its part.
struct LinkPlace {
    // The first picks the keys that count for the link, the second its tangents. They differ for
    // fingers, where several links can share a track.
    int linkTrack;
    int tangents;
};

// The negated comparison makes an angle that is not a number count as farther.
bool TurnsFarther(const EulerAngles& from, const EulerAngles& to) {
    for (int i = 0; i < 3; ++i)
        if (!(std::abs(from[i] - to[i]) <= kPi)) return true;
    return false;
}

// The same rotation has many triples; the former angles decide which one comes back, so what is
// passed here settles the whole turns.
EulerAngles Continue(const Rotation& rotation, const EulerAngles& formerAngles, int order) {
    return QuatToEulerOrdered(Quat(rotation.x, rotation.y, rotation.z, rotation.w), formerAngles, order);
}

// Whether the rotation's angles that come next to these are less than that away from each of them.
bool IsWithin(float distance, const EulerAngles& angles, const Rotation& rotation, int order) {
    const EulerAngles found = Continue(rotation, angles, order);
    for (int i = 0; i < 3; ++i)
        if (!(std::abs(found[i] - angles[i]) < distance)) return false;
    return true;
}

// The angles that those of a rotation at the time continue. anglesOf finds a link's angles in a key.
template <typename Record, typename Get>
EulerAngles FindFormerAngles(const KeyList<Record>& list, int order, int time, const Rotation& rotation,
                             LinkPlace link, Get anglesOf) {
    // Nothing to continue: the search starts from default angles.
    if (list.records.empty()) return {};
    const KeyTrack& track = *list.track;
    const LinkTrackSet linkTracks = LinkTrackBit(link.linkTrack);
    const int key = track.FindLinkKeyAtOrBeforeTime(time, linkTracks);
    const bool isAtKey = track.keys[key].time == time;
    const KeySegment s = track.GetLinkTrackSegment(time, link.linkTrack);
    const EulerAngles onCurve =
        InterpolateEulerKeysBezier(track, LoadVec(anglesOf(list.records[s.first])),
                                   LoadVec(anglesOf(list.records[s.second])), order, link.tangents, s)
            .angles;
    // What changes little keeps its way there, which may not be the shortest one.
    if (IsWithin(kHalfPi, onCurve, rotation, order)) return onCurve;

    // Between keys that turn the link more than half round, the way there would be lost.
    const int former = isAtKey ? track.PrevKeyInLinkTracks(key, linkTracks) : key;
    const int next = isAtKey ? key : track.NextKeyInLinkTracks(key, linkTracks);
    const EulerAngles angles = LoadVec(anglesOf(list.records[former]));
    // From 170 to 190 degrees the former key is a good start. From 0 to 270 it is not: a rotation
    // near the end would be read as -90, so the curve's angles are used.
    return TurnsFarther(angles, LoadVec(anglesOf(list.records[next]))) ? onCurve : angles;
}

// Keys that needn't change stay shared with the copies for undo.
bool AreSame(const EulerAngles& a, const EulerAngles& b) {
    constexpr float kSame = 1e-6f;
    for (int i = 0; i < 3; ++i)
        if (!(std::abs(a[i] - b[i]) <= kSame)) return false;
    return true;
}

bool Describe(const EulerAngles& angles, const Rotation& rotation, int order) {
    constexpr float kSame = 0.01f;
    return IsWithin(kSame, angles, rotation, order);
}

// What is done with each link of a part, whose angles and rotation two functions find in a key.

template <typename Record>
auto RefreshPose(const KeyList<Record>& list, int order, Record& pose, int time) {
    // Holds the list and the pose by reference, so use it while both exist.
    return [&list, order, &pose, time](LinkPlace link, auto anglesOf, auto rotationOf) {
        const Rotation& rotation = rotationOf(pose);
        const EulerAngles former = FindFormerAngles(list, order, time, rotation, link, anglesOf);
        Store(Continue(rotation, former, order), anglesOf(pose));
    };
}

// Those of the first key that tilts the part. Where the middle angle is a right one the outer two turn about
// the same axis, as those of a body do that faces along y. How they share that turn is open until then: keys
// before it that shared it otherwise would make the part swing on its way there.
template <typename Record, typename GetRotation>
EulerAngles FindFirstTilt(const KeyList<Record>& list, int order, EulerAngles angles,
                          GetRotation rotationOf) {
    // Compared with the cosine of the middle angle, which is 0 at a right angle; keys nearer to it
    // than this are passed over.
    constexpr float kRight = 0.001f;
    for (const Record& key : list.records) {
        const EulerAngles tilted = Continue(rotationOf(key), angles, order);
        if (std::abs(std::cos(tilted[1])) >= kRight) return tilted;
    }
    // No key tilts the part, so the given angles are as good a start as any.
    return angles;
}

// Keys are handled in order because the expected angles come from the former key after its own
// refresh. What differs by less than rounding isn't stored, so that key is not edited.
template <typename Record>
auto RefreshKeys(KeyList<Record>& list, int order, NewKeys newKeys) {
    return [&list, order, newKeys](LinkPlace link, auto anglesOf, auto rotationOf) {
        const KeyTrack& track = *list.track;
        // The angles as they were before any change. The loop overwrites the list, and the steps
        // between keys must come from the old values on both sides.
        std::vector<EulerAngles> before(list.records.size());
        for (std::size_t i = 0; i < before.size(); ++i) before[i] = LoadVec(anglesOf(list.records[i]));
        // Whether the old step between two keys is worth keeping. It is between two keys that
        // aren't new. Between two new ones it is only if they come from motion and their angles
        // fit their rotations. Between a new key and another it says nothing.
        const auto goesOn = [&](int former, int i) {
            const bool isNew = newKeys.Contains(track.keys[i].time);
            if (isNew != newKeys.Contains(track.keys[former].time)) return false;
            return !isNew || (newKeys.fromMotion && Describe(before[i], rotationOf(list.records[i]), order) &&
                              Describe(before[former], rotationOf(list.records[former]), order));
        };
        for (int i = 0; i < int(before.size()); ++i) {
            const int former = track.PrevKeyInLinkTracks(i, LinkTrackBit(link.linkTrack));
            EulerAngles expected = LoadVec(anglesOf(list.records[former]));
            // A key that is its own predecessor is the first one for the link, with nothing before
            // it to continue.
            if (former == i && newKeys.Contains(track.keys[i].time) && !newKeys.fromMotion)
                expected = FindFirstTilt(list, order, expected, rotationOf);
            if (goesOn(former, i))
                for (int a = 0; a < 3; ++a) expected[a] += before[i][a] - before[former][a];
            const EulerAngles angles = Continue(rotationOf(list.records[i]), expected, order);
            if (!AreSame(angles, before[i])) Store(angles, anglesOf(list.records.Edit(i)));
        }
    };
}

// Two links of a limb are visited, the upper one and the end one. In a leg the upper one has place
// 0, in an arm 1; the end one has place 2 in a leg without the extra link, otherwise 3.
template <typename Visit>
void VisitLimbLinks(const LimbRecord& limb, const Visit& visit) {
    const int upper = IsLegLimb(limb) ? 0 : 1;
    const int end = IsLegLimb(limb) && !limb.hasExtraLink ? 2 : 3;
    visit(
        LinkPlace{upper, upper}, [](auto& key) { return &key.upperEuler[0]; },
        [](auto& key) -> auto& { return key.upperRotation; });
    visit(
        LinkPlace{end, end}, [](auto& key) { return &key.pose.euler[0]; },
        [](auto& key) -> auto& { return key.pose.rotation; });
}

template <typename Visit>
void VisitFingerLinks(const LimbRecord& arm, const Visit& visit) {
    // One track beyond the arm's own means that all digits share it; otherwise digit d has track 4
    // + d. Tangents go by link in either case: with 3 links per digit, link 1 of digit 2 has
    // tangents 4 + 2 * 3 + 1 = 11.
    const auto& track = arm.keys.track;
    const bool shareTrack = track && track->linkTrackCount == kArmLinks + 1;
    const int linksPerDigit = track ? track->linksPerDigit : 0;
    for (int d = 0; d < kMaxDigits; ++d)
        for (int l = 0; l < kMaxDigitLinks; ++l)
            visit(
                LinkPlace{kArmLinks + (shareTrack ? 0 : d), kArmLinks + d * linksPerDigit + l},
                [d, l](auto& key) { return &key.pose.digits[d].links[l].angles[0]; },
                [ d, l ](auto& key) -> auto& { return key.pose.digits[d].links[l].rotation; });
}

// chainOf finds the chain in a key.
template <typename Get, typename Visit>
void VisitChainLinks(int valueCount, Get chainOf, const Visit& visit) {
    for (int link = 0; link < std::min(valueCount / 3, kMaxChainLinks); ++link)
        visit(
            LinkPlace{link, link}, [=](auto& key) { return chainOf(key).eulers + 3 * link; },
            [=](auto& key) -> auto& { return chainOf(key).rotations[link]; });
}

// Without an order, angles are derived from the rotation alone, and former ones are not continued.
void TakeDefaultAngles(ChainKeyRecord& pose, int valueCount) {
    for (int link = 0; link < std::min(valueCount / 3, kMaxChainLinks); ++link) {
        float* angles = pose.eulers + 3 * link;
        QuatToEulerAngles(angles + 2, angles, angles + 1, pose.rotations[link], false, 0);
    }
}

// Says where the chain lies in a key: the key itself or, for a head, its neck. Returning a
// reference matters, as angles stored through a copy would be lost.
constexpr auto kChain = [](auto& key) -> auto& {
    return key;
};
constexpr auto kNeck = [](auto& key) -> auto& {
    return key.neck;
};

// The neck's links come first, so the head's place is their number: 6 neck values put it at 2.
template <typename Visit>
void VisitHead(int neckValues, const Visit& visit) {
    VisitChainLinks(neckValues, kNeck, visit);
    visit(
        LinkPlace{neckValues / 3, neckValues / 3}, [](auto& key) { return &key.euler[0]; },
        [](auto& key) -> auto& { return key.rotation; });
}

template <typename Visit>
void VisitPelvis(const Visit& visit) {
    visit(
        LinkPlace{0, 0}, [](auto& key) { return &key.euler[0]; },
        [](auto& key) -> auto& { return key.rotation; });
}

template <typename Visit>
void VisitTurn(const Visit& visit) {
    visit(
        LinkPlace{0, 0}, [](auto& key) { return &key.eulers[0]; },
        [](auto& key) -> auto& { return key.rotation; });
}

}  // namespace

// Outside Euler mode the limb's angles are left as they are.
void RefreshLimbEulerValues(const LimbRecord& limb, LimbKeyRecord& pose, int time) {
    const LimbKeyList& list = limb.keys;
    if (list.eulerMode) VisitLimbLinks(limb, RefreshPose(list, list.eulerOrder, pose, time));
}

// Fingers have a mode and an order of their own, apart from those of the arm.
void RefreshFingerEulerValues(const LimbRecord& arm, LimbKeyRecord& pose, int time) {
    const LimbKeyList& list = arm.keys;
    if (list.digitEulerMode) VisitFingerLinks(arm, RefreshPose(list, list.digitEulerOrder, pose, time));
}

// Starts at link 1, as the bend is that of a link against the one before. The remainder lies
// within half a turn either way: 200 degrees become -160. Bends already in that range are not
// written again.
void WrapDigitBendAngles(LimbKeyRecord& current) {
    for (DigitRecord& digit : current.pose.digits)
        for (int link = 1; link < kMaxDigitLinks; ++link) {
            const float bend = digit.GetBendAngle(link);
            if (std::abs(bend) > kPi) digit.SetBendAngle(link, std::remainder(bend, kTwoPi));
        }
}

void RefreshChainEulerValues(const ChainKeyList& list, ChainKeyRecord& pose, int time, int valueCount) {
    if (list.eulerMode)
        VisitChainLinks(valueCount, kChain, RefreshPose(list, list.eulerOrder, pose, time));
    else
        TakeDefaultAngles(pose, valueCount);
}

// A head without neck links continues the pose's own angles and doesn't look at the keys. Outside
// Euler mode the neck's angles alone are renewed, not the head's.
void RefreshHeadNeckEulerValues(const HeadKeyList& list, HeadKeyRecord& pose, int time) {
    if (list.eulerMode && pose.neck.valueCount < 3)
        pose.euler = Continue(pose.rotation, pose.euler, list.eulerOrder);
    else if (list.eulerMode)
        VisitHead(pose.neck.valueCount, RefreshPose(list, list.eulerOrder, pose, time));
    else
        TakeDefaultAngles(pose.neck, pose.neck.valueCount);
}

void RefreshPelvisEulerValues(const PelvisKeyList& list, PelvisKeyRecord& pose, int time) {
    if (list.eulerMode) VisitPelvis(RefreshPose(list, list.eulerOrder, pose, time));
}

void RefreshTurnEulerValues(const TurnKeyList& list, TurnKeyRecord& pose, int time) {
    if (list.eulerMode) VisitTurn(RefreshPose(list, list.eulerOrder, pose, time));
}

void RefreshKeyAngles(LimbRecord& limb, NewKeys newKeys) {
    LimbKeyList& list = limb.keys;
    if (list.eulerMode) VisitLimbLinks(limb, RefreshKeys(list, list.eulerOrder, newKeys));
    // The digits of legs are left out.
    if (list.digitEulerMode && !IsLegLimb(limb))
        VisitFingerLinks(limb, RefreshKeys(list, list.digitEulerOrder, newKeys));
}

void RefreshKeyAngles(ChainRecord& chain, NewKeys newKeys) {
    ChainKeyList& list = chain.keys;
    if (list.eulerMode)
        VisitChainLinks(chain.entryCount, kChain, RefreshKeys(list, list.eulerOrder, newKeys));
    else
        for (ChainKeyRecord& key : list.records.EditAll()) TakeDefaultAngles(key, chain.entryCount);
}

void RefreshKeyAngles(HeadKeyList& list, NewKeys newKeys) {
    // The first key is read below for the number of neck values, which then holds for all keys in
    // Euler mode.
    if (list.records.empty()) return;
    if (list.eulerMode)
        VisitHead(list.records[0].neck.valueCount, RefreshKeys(list, list.eulerOrder, newKeys));
    else
        for (HeadKeyRecord& key : list.records.EditAll()) TakeDefaultAngles(key.neck, key.neck.valueCount);
}

void RefreshKeyAngles(PelvisKeyList& list, NewKeys newKeys) {
    if (list.eulerMode) VisitPelvis(RefreshKeys(list, list.eulerOrder, newKeys));
}

void RefreshKeyAngles(TurnKeyList& list, NewKeys newKeys) {
    if (list.eulerMode) VisitTurn(RefreshKeys(list, list.eulerOrder, newKeys));
}

}  // namespace kavel
