#include "kavel/engine/posture/euler_values.h"

#include <algorithm>
#include <cmath>

#include "kavel/engine/keys/interpolation.h"
#include "kavel/engine/keys/key_lists.h"
#include "kavel/engine/math/euler_angles.h"
#include "kavel/engine/math/scalars.h"
#include "kavel/engine/posture/chain_keys.h"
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
                      AnglesOf of, float angles[3]) {
    std::fill_n(angles, 3, 0.0f);
    if (list.records.empty()) return;
    const KeyTrack& track = *list.track;
    const std::uint32_t linkTracks = LinkTrackBit(link.linkTrack);
    const int key = track.FindLinkKeyAtOrBeforeTime(time, linkTracks);
    const bool isAtKey = track.keys[key].time == time;
    const int former = isAtKey ? track.PrevKeyInLinkTracks(key, linkTracks) : key;
    std::copy_n(anglesOf(list.records[former]), 3, angles);
    if (of == AnglesOf::Key) return;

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

template <typename Record, typename Get>
void Refresh(const KeyList<Record>& list, int order, int time, LinkPlace link, Get anglesOf, AnglesOf of,
             const float rotation[4], float angles[3]) {
    float former[3];
    FindFormerAngles(list, order, time, link, anglesOf, of, former);
    Continue(rotation, former, order, angles);
}

// chainOf finds the chain in a key.
template <typename List, typename Get>
void RefreshChain(const List& list, int time, Get chainOf, AnglesOf of, ChainKeyRecord& pose,
                  int valueCount) {
    for (int link = 0; link < std::min(valueCount / 3, kMaxChainLinks); ++link) {
        float* angles = pose.eulers + 3 * link;
        const auto anglesOf = [&](const auto& key) { return chainOf(key).eulers + 3 * link; };
        if (list.eulerMode)
            Refresh(list, list.eulerOrder, time, {link, link}, anglesOf, of, pose.rotations[link], angles);
        else
            QuatToEulerAngles(angles + 2, angles, angles + 1, pose.rotations[link], false, 0);
    }
}

}  // namespace

void RefreshLimbEulerValues(const LimbRecord& limb, LimbKeyRecord& pose, int time, AnglesOf of) {
    const LimbKeyList& list = limb.keys;
    if (!list.eulerMode) return;
    const int upper = IsLegLimb(limb) ? 0 : 1;
    const int end = IsLegLimb(limb) && limb.hasExtraLink != 1 ? 2 : 3;
    Refresh(
        list, list.eulerOrder, time, {upper, upper},
        [](const LimbKeyRecord& key) { return key.upperEuler.value; }, of, pose.upperRotation,
        pose.upperEuler);
    Refresh(
        list, list.eulerOrder, time, {end, end},
        [](const LimbKeyRecord& key) { return key.pose.euler.value; }, of, pose.pose.rotation,
        pose.pose.euler);
}

void RefreshFingerEulerValues(const LimbRecord& arm, LimbKeyRecord& pose, int time, AnglesOf of) {
    const LimbKeyList& list = arm.keys;
    if (!list.digitEulerMode) return;
    const bool shareTrack = list.track && list.track->linkTrackCount == kArmLinks + 1;
    const int linksPerDigit = list.track ? list.track->linksPerDigit : 0;
    for (int d = 0; d < kMaxDigits; ++d)
        for (int l = 0; l < kMaxDigitLinks; ++l) {
            DigitRecord::Link& link = pose.pose.digits[d].links[l];
            Refresh(
                list, list.digitEulerOrder, time,
                {kArmLinks + (shareTrack ? 0 : d), kArmLinks + d * linksPerDigit + l},
                [d, l](const LimbKeyRecord& key) { return key.pose.digits[d].links[l].angles.value; }, of,
                link.rotation, link.angles);
        }
}

void WrapDigitBendAngles(LimbKeyRecord& current) {
    for (DigitRecord& digit : current.pose.digits)
        for (int link = 1; link < kMaxDigitLinks; ++link) {
            const float bend = digit.GetBendAngle(link);
            if (std::abs(bend) > kPi) digit.SetBendAngle(link, std::remainder(bend, kTwoPi));
        }
}

void RefreshChainEulerValues(const ChainKeyList& list, ChainKeyRecord& pose, int time, int valueCount,
                             AnglesOf of) {
    const auto chainOf = [](const ChainKeyRecord& key) -> const ChainKeyRecord& { return key; };
    RefreshChain(list, time, chainOf, of, pose, valueCount);
}

void RefreshHeadNeckEulerValues(const HeadKeyList& list, HeadKeyRecord& pose, int time, AnglesOf of) {
    const auto neckOf = [](const HeadKeyRecord& key) -> const ChainKeyRecord& { return key.neck; };
    RefreshChain(list, time, neckOf, of, pose.neck, pose.neck.valueCount);
    if (!list.eulerMode) return;
    const int head = pose.neck.valueCount / 3;
    if (head == 0) return Continue(pose.rotation, pose.euler, list.eulerOrder, pose.euler);
    Refresh(
        list, list.eulerOrder, time, {head, head}, [](const HeadKeyRecord& key) { return key.euler.value; },
        of, pose.rotation, pose.euler);
}

void RefreshPelvisEulerValues(const PelvisKeyList& list, PelvisKeyRecord& pose, int time, AnglesOf of) {
    if (!list.eulerMode) return;
    Refresh(
        list, list.eulerOrder, time, {0, 0}, [](const PelvisKeyRecord& key) { return key.euler.value; }, of,
        pose.rotation, pose.euler);
}

void RefreshTurnEulerValues(const TurnKeyList& list, TurnKeyRecord& pose, int time, AnglesOf of) {
    if (!list.eulerMode) return;
    Refresh(
        list, list.eulerOrder, time, {0, 0}, [](const TurnKeyRecord& key) { return key.eulers; }, of,
        pose.rotation, pose.eulers);
}

void FollowTurnedKeys(TurnKeyList& list) {
    if (!list.eulerMode) return;
    float former[3], now[3];
    for (std::size_t i = 0; i < list.records.size(); ++i) {
        TurnKeyRecord& key = list.records[i];
        float expected[3];
        for (int a = 0; a < 3; ++a) {
            expected[a] = i == 0 ? key.eulers[a] : now[a] + key.eulers[a] - former[a];
            former[a] = key.eulers[a];
        }
        Continue(key.rotation, expected, list.eulerOrder, key.eulers);
        std::copy_n(key.eulers, 3, now);
    }
}

}  // namespace kavel
