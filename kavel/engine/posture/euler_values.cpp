#include "kavel/engine/posture/euler_values.h"

#include <algorithm>
#include <cmath>

#include "kavel/engine/keys/key_lists.h"
#include "kavel/engine/math/euler_angles.h"
#include "kavel/engine/math/scalars.h"
#include "kavel/engine/posture/chain_keys.h"
#include "platform/host/base/quat.h"

namespace kavel {
namespace {

// The key whose angles those of a new key at the time continue. Null without keys.
template <typename Record>
const Record* FindFormerKey(const KeyList<Record>& list, int time) {
    if (list.records.empty()) return nullptr;
    int key = list.track->FindKeyAtOrBeforeTime(time);
    if (key > 0 && list.track->HasKeyAtTime(time)) --key;
    return &list.records[key];
}

void Continue(const float rotation[4], const float* formerAngles, int order, float angles[3]) {
    float found[3] = {0, 0, 0};
    if (formerAngles) std::copy_n(formerAngles, 3, found);
    QuatToEulerOrdered(Quat(rotation[0], rotation[1], rotation[2], rotation[3]), found, order);
    std::copy_n(found, 3, angles);
}

void RefreshChain(const RotationMode& mode, const ChainKeyRecord* former, ChainKeyRecord& pose,
                  int valueCount) {
    for (int link = 0; link < std::min(valueCount / 3, kMaxChainLinks); ++link) {
        float* angles = pose.eulers + 3 * link;
        if (mode.eulerMode)
            Continue(pose.rotations[link], former ? former->eulers + 3 * link : nullptr, mode.eulerOrder,
                     angles);
        else
            QuatToEulerAngles(angles + 2, angles, angles + 1, pose.rotations[link], false, 0);
    }
}

}  // namespace

void RefreshLimbEulerValues(const LimbKeyList& list, LimbKeyRecord& current, int time) {
    if (!list.eulerMode) return;
    const LimbKeyRecord* former = FindFormerKey(list, time);
    Continue(current.upperRotation, former ? former->upperEuler.value : nullptr, list.eulerOrder,
             current.upperEuler);
    Continue(current.pose.rotation, former ? former->pose.euler.value : nullptr, list.eulerOrder,
             current.pose.euler);
}

void RefreshDigitEulerValues(const LimbKeyList& list, LimbKeyRecord& current, int time) {
    if (!list.digitEulerMode) return;
    const LimbKeyRecord* former = FindFormerKey(list, time);
    for (int d = 0; d < kMaxDigits; ++d)
        for (int l = 0; l < kMaxDigitLinks; ++l) {
            DigitRecord::Link& link = current.pose.digits[d].links[l];
            Continue(link.rotation, former ? former->pose.digits[d].links[l].angles.value : nullptr,
                     list.digitEulerOrder, link.angles);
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
    RefreshChain(list, FindFormerKey(list, time), current, valueCount);
}

void RefreshHeadNeckEulerValues(const HeadKeyList& list, HeadKeyRecord& current, int time) {
    const HeadKeyRecord* former = FindFormerKey(list, time);
    RefreshChain(list, former ? &former->neck : nullptr, current.neck, current.neck.valueCount);
    if (!list.eulerMode) return;
    const float* angles = former ? former->euler.value : nullptr;
    if (current.neck.valueCount < 3) angles = current.euler;  // without a neck the head goes on from itself
    Continue(current.rotation, angles, list.eulerOrder, current.euler);
}

void RefreshPelvisEulerValues(const PelvisKeyList& list, PelvisKeyRecord& current, int time) {
    if (!list.eulerMode) return;
    const PelvisKeyRecord* former = FindFormerKey(list, time);
    Continue(current.rotation, former ? former->euler.value : nullptr, list.eulerOrder, current.euler);
}

void RefreshTurnEulerValues(const TurnKeyList& list, TurnKeyRecord& current, int time) {
    if (!list.eulerMode) return;
    const TurnKeyRecord* former = FindFormerKey(list, time);
    Continue(current.rotation, former ? former->eulers : nullptr, list.eulerOrder, current.eulers);
}

}  // namespace kavel
