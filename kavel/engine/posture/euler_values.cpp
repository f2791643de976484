#include "kavel/engine/posture/euler_values.h"

#include <algorithm>
#include <cmath>

#include "kavel/engine/keys/key_lists.h"
#include "kavel/engine/math/euler_angles.h"
#include "kavel/engine/math/scalars.h"
#include "kavel/engine/posture/chain_keys.h"
#include "kavel/engine/rig/limb_record.h"
#include "platform/host/base/quat.h"

namespace kavel {
namespace {

// The key of a link whose angles those of a new key at the time continue. Null without keys.
template <typename Record>
const Record* FindFormerKey(const KeyList<Record>& list, int time, int linkTrack) {
    if (list.records.empty()) return nullptr;
    const KeyTrack& track = *list.track;
    const std::uint32_t linkTracks = LinkTrackBit(linkTrack);
    int key = track.FindLinkKeyAtOrBeforeTime(time, linkTracks);
    if (track.keys[key].time == time) key = track.PrevKeyInLinkTracks(key, linkTracks);
    return &list.records[key];
}

void Continue(const float rotation[4], const float* formerAngles, int order, float angles[3]) {
    float found[3] = {0, 0, 0};
    if (formerAngles) std::copy_n(formerAngles, 3, found);
    QuatToEulerOrdered(Quat(rotation[0], rotation[1], rotation[2], rotation[3]), found, order);
    std::copy_n(found, 3, angles);
}

// chainOf finds the chain in a key of the list.
template <typename List, typename Get>
void RefreshChain(const List& list, int time, Get chainOf, ChainKeyRecord& pose, int valueCount) {
    for (int link = 0; link < std::min(valueCount / 3, kMaxChainLinks); ++link) {
        float* angles = pose.eulers + 3 * link;
        if (list.eulerMode) {
            const auto* former = FindFormerKey(list, time, link);
            Continue(pose.rotations[link], former ? chainOf(*former).eulers + 3 * link : nullptr,
                     list.eulerOrder, angles);
        } else {
            QuatToEulerAngles(angles + 2, angles, angles + 1, pose.rotations[link], false, 0);
        }
    }
}

}  // namespace

void RefreshLimbEulerValues(const LimbRecord& limb, LimbKeyRecord& current, int time) {
    const LimbKeyList& list = limb.keys;
    if (!list.eulerMode) return;
    const int upper = IsLegLimb(limb) ? 0 : 1;
    const int end = IsLegLimb(limb) && limb.hasExtraLink != 1 ? 2 : 3;
    const LimbKeyRecord* former = FindFormerKey(list, time, upper);
    Continue(current.upperRotation, former ? former->upperEuler.value : nullptr, list.eulerOrder,
             current.upperEuler);
    former = FindFormerKey(list, time, end);
    Continue(current.pose.rotation, former ? former->pose.euler.value : nullptr, list.eulerOrder,
             current.pose.euler);
}

void RefreshFingerEulerValues(const LimbRecord& arm, LimbKeyRecord& current, int time) {
    constexpr int kArmLinks = 4;
    const LimbKeyList& list = arm.keys;
    if (!list.digitEulerMode) return;
    const bool shareTrack = list.track && list.track->linkTrackCount == kArmLinks + 1;
    for (int d = 0; d < kMaxDigits; ++d) {
        const LimbKeyRecord* former = FindFormerKey(list, time, kArmLinks + (shareTrack ? 0 : d));
        for (int l = 0; l < kMaxDigitLinks; ++l) {
            DigitRecord::Link& link = current.pose.digits[d].links[l];
            Continue(link.rotation, former ? former->pose.digits[d].links[l].angles.value : nullptr,
                     list.digitEulerOrder, link.angles);
        }
    }
}

void WrapDigitBendAngles(LimbKeyRecord& current) {
    for (DigitRecord& digit : current.pose.digits)
        for (int link = 1; link < kMaxDigitLinks; ++link) {
            const float bend = digit.GetBendAngle(link);
            if (std::abs(bend) > kPi) digit.SetBendAngle(link, std::remainder(bend, kTwoPi));
        }
}

void RefreshChainEulerValues(const ChainKeyList& list, ChainKeyRecord& current, int time, int valueCount) {
    const auto chainOf = [](const ChainKeyRecord& key) -> const ChainKeyRecord& { return key; };
    RefreshChain(list, time, chainOf, current, valueCount);
}

void RefreshHeadNeckEulerValues(const HeadKeyList& list, HeadKeyRecord& current, int time) {
    const auto neckOf = [](const HeadKeyRecord& key) -> const ChainKeyRecord& { return key.neck; };
    RefreshChain(list, time, neckOf, current.neck, current.neck.valueCount);
    if (!list.eulerMode) return;
    const HeadKeyRecord* former = FindFormerKey(list, time, current.neck.valueCount / 3);
    const float* angles = former ? former->euler.value : nullptr;
    if (current.neck.valueCount < 3) angles = current.euler;  // without a neck the head goes on from itself
    Continue(current.rotation, angles, list.eulerOrder, current.euler);
}

void RefreshPelvisEulerValues(const PelvisKeyList& list, PelvisKeyRecord& current, int time) {
    if (!list.eulerMode) return;
    const PelvisKeyRecord* former = FindFormerKey(list, time, 0);
    Continue(current.rotation, former ? former->euler.value : nullptr, list.eulerOrder, current.euler);
}

void RefreshTurnEulerValues(const TurnKeyList& list, TurnKeyRecord& current, int time) {
    if (!list.eulerMode) return;
    const TurnKeyRecord* former = FindFormerKey(list, time, 0);
    Continue(current.rotation, former ? former->eulers : nullptr, list.eulerOrder, current.eulers);
}

}  // namespace kavel
