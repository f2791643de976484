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
    int linkTrack;
    int tangents;
};

bool TurnsFarther(const float from[3], const float to[3]) {
    return !std::equal(from, from + 3, to, [](float a, float b) { return std::abs(a - b) <= kPi; });
}

// The angles that those of a pose at the time continue. anglesOf finds a link's angles in a key.
template <typename Record, typename Get>
void FindFormerAngles(const KeyList<Record>& list, int order, int time, LinkPlace link, Get anglesOf,
                      float angles[3]) {
    std::fill_n(angles, 3, 0.0f);
    if (list.records.empty()) return;
    const KeyTrack& track = *list.track;
    const LinkTrackSet linkTracks = LinkTrackBit(link.linkTrack);
    const int key = track.FindLinkKeyAtOrBeforeTime(time, linkTracks);
    const bool isAtKey = track.keys[key].time == time;
    const int former = isAtKey ? track.PrevKeyInLinkTracks(key, linkTracks) : key;
    std::copy_n(anglesOf(list.records[former]), 3, angles);

    // Between keys that turn the link more than half round, the way there would be lost.
    const int next = isAtKey ? key : track.NextKeyInLinkTracks(key, linkTracks);
    if (!TurnsFarther(angles, anglesOf(list.records[next]))) return;
    const KeySegment s = track.GetLinkTrackSegment(time, link.linkTrack);
    Rotation unused;
    InterpolateEulerKeysBezier(track, anglesOf(list.records[s.first]), anglesOf(list.records[s.second]),
                               order, link.tangents, s, unused, angles);
}

void Continue(const float rotation[4], const float formerAngles[3], int order, float angles[3]) {
    float found[3];
    std::copy_n(formerAngles, 3, found);
    QuatToEulerOrdered(Quat(rotation[0], rotation[1], rotation[2], rotation[3]), found, order);
    std::copy_n(found, 3, angles);
}

bool Describe(const float angles[3], const float rotation[4], int order) {
    constexpr float kSame = 0.01f;
    float found[3];
    Continue(rotation, angles, order, found);
    return std::equal(found, found + 3, angles, [](float a, float b) { return std::abs(a - b) < kSame; });
}

// What is done with each link of a part, whose angles and rotation two functions find in a key.

template <typename Record>
auto RefreshPose(const KeyList<Record>& list, int order, Record& pose, int time) {
    return [&list, order, &pose, time](LinkPlace link, auto anglesOf, auto rotationOf) {
        float former[3];
        FindFormerAngles(list, order, time, link, anglesOf, former);
        Continue(rotationOf(pose), former, order, anglesOf(pose));
    };
}

template <typename Record>
auto RefreshKeys(KeyList<Record>& list, int order, NewKeys newKeys) {
    return [&list, order, newKeys](LinkPlace link, auto anglesOf, auto rotationOf) {
        const KeyTrack& track = *list.track;
        std::vector<EulerAngles> before(list.records.size());
        for (std::size_t i = 0; i < before.size(); ++i)
            std::copy_n(anglesOf(list.records[i]), 3, before[i].value);
        const auto goesOn = [&](int former, int i) {
            const bool isNew = newKeys.Contains(track.keys[i].time);
            if (isNew != newKeys.Contains(track.keys[former].time)) return false;
            return !isNew || (newKeys.fromMotion && Describe(before[i], rotationOf(list.records[i]), order) &&
                              Describe(before[former], rotationOf(list.records[former]), order));
        };
        for (int i = 0; i < int(before.size()); ++i) {
            const int former = track.PrevKeyInLinkTracks(i, LinkTrackBit(link.linkTrack));
            EulerAngles expected;
            std::copy_n(anglesOf(list.records[former]), 3, expected.value);
            if (goesOn(former, i))
                for (int a = 0; a < 3; ++a) expected[a] += before[i][a] - before[former][a];
            Continue(rotationOf(list.records[i]), expected, order, anglesOf(list.records.Edit(i)));
        }
    };
}

template <typename Visit>
void VisitLimbLinks(const LimbRecord& limb, const Visit& visit) {
    const int upper = IsLegLimb(limb) ? 0 : 1;
    const int end = IsLegLimb(limb) && limb.hasExtraLink != 1 ? 2 : 3;
    visit(
        LinkPlace{upper, upper}, [](auto& key) { return &key.upperEuler[0]; },
        [](auto& key) { return &key.upperRotation[0]; });
    visit(
        LinkPlace{end, end}, [](auto& key) { return &key.pose.euler[0]; },
        [](auto& key) { return &key.pose.rotation[0]; });
}

template <typename Visit>
void VisitFingerLinks(const LimbRecord& arm, const Visit& visit) {
    const auto& track = arm.keys.track;
    const bool shareTrack = track && track->linkTrackCount == kArmLinks + 1;
    const int linksPerDigit = track ? track->linksPerDigit : 0;
    for (int d = 0; d < kMaxDigits; ++d)
        for (int l = 0; l < kMaxDigitLinks; ++l)
            visit(
                LinkPlace{kArmLinks + (shareTrack ? 0 : d), kArmLinks + d * linksPerDigit + l},
                [d, l](auto& key) { return &key.pose.digits[d].links[l].angles[0]; },
                [d, l](auto& key) { return &key.pose.digits[d].links[l].rotation[0]; });
}

// chainOf finds the chain in a key.
template <typename Get, typename Visit>
void VisitChainLinks(int valueCount, Get chainOf, const Visit& visit) {
    for (int link = 0; link < std::min(valueCount / 3, kMaxChainLinks); ++link)
        visit(
            LinkPlace{link, link}, [=](auto& key) { return chainOf(key).eulers + 3 * link; },
            [=](auto& key) { return &chainOf(key).rotations[link][0]; });
}

void TakeDefaultAngles(ChainKeyRecord& pose, int valueCount) {
    for (int link = 0; link < std::min(valueCount / 3, kMaxChainLinks); ++link) {
        float* angles = pose.eulers + 3 * link;
        QuatToEulerAngles(angles + 2, angles, angles + 1, pose.rotations[link], false, 0);
    }
}

constexpr auto kChain = [](auto& key) -> auto& {
    return key;
};
constexpr auto kNeck = [](auto& key) -> auto& {
    return key.neck;
};

template <typename Visit>
void VisitHead(int neckValues, const Visit& visit) {
    VisitChainLinks(neckValues, kNeck, visit);
    visit(
        LinkPlace{neckValues / 3, neckValues / 3}, [](auto& key) { return &key.euler[0]; },
        [](auto& key) { return &key.rotation[0]; });
}

template <typename Visit>
void VisitPelvis(const Visit& visit) {
    visit(
        LinkPlace{0, 0}, [](auto& key) { return &key.euler[0]; }, [](auto& key) { return &key.rotation[0]; });
}

template <typename Visit>
void VisitTurn(const Visit& visit) {
    visit(
        LinkPlace{0, 0}, [](auto& key) { return &key.eulers[0]; },
        [](auto& key) { return &key.rotation[0]; });
}

}  // namespace

void RefreshLimbEulerValues(const LimbRecord& limb, LimbKeyRecord& pose, int time) {
    const LimbKeyList& list = limb.keys;
    if (list.eulerMode) VisitLimbLinks(limb, RefreshPose(list, list.eulerOrder, pose, time));
}

void RefreshFingerEulerValues(const LimbRecord& arm, LimbKeyRecord& pose, int time) {
    const LimbKeyList& list = arm.keys;
    if (list.digitEulerMode) VisitFingerLinks(arm, RefreshPose(list, list.digitEulerOrder, pose, time));
}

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

void RefreshHeadNeckEulerValues(const HeadKeyList& list, HeadKeyRecord& pose, int time) {
    if (list.eulerMode && pose.neck.valueCount < 3)
        Continue(pose.rotation, pose.euler, list.eulerOrder, pose.euler);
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
