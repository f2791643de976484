#include "kavel/engine/posture/chain_keys.h"

#include <algorithm>
#include <array>
#include <cmath>

#include "kavel/engine/keys/key_lists.h"
#include "kavel/engine/math/euler_angles.h"
#include "kavel/engine/math/matrices.h"
#include "kavel/engine/math/quaternions.h"
#include "platform/host/base/quat.h"

namespace kavel {
namespace {

using Rotations = std::array<Rotation, kMaxChainLinks>;

int LinksOf(int valueCount) {
    return std::clamp(valueCount / 3, 0, kMaxChainLinks);
}

void AlignNeighbours(Rotations& rotations, int count) {
    for (int i = 1; i < count; ++i) QuatAlign(rotations[i - 1], rotations[i]);
}

// How the links stand in space, seen from the chain's base.
Rotations AccumulateChainRotations(const ChainKeyRecord& key, int links) {
    Rotations world;
    for (int i = 0; i < links; ++i)
        if (i == 0)
            world[0] = key.rotations[0];
        else
            QuatMultiplyRev(world[i - 1], key.rotations[i], world[i]);
    AlignNeighbours(world, links);
    return world;
}

void SetChainKeyFromWorldRotations(ChainKeyRecord& key, int links, const Rotations& world, bool useOrder,
                                   int order) {
    for (int i = 0; i < links; ++i) {
        if (i == 0)
            key.rotations[0] = world[0];
        else
            QuatMultiplyInverse(world[i], world[i - 1], key.rotations[i]);
        if (i > 0) QuatAlign(key.rotations[i - 1], key.rotations[i]);
        float* angles = key.eulers + 3 * i;
        QuatToEulerAngles(&angles[2], &angles[0], &angles[1], key.rotations[i], useOrder, order);
    }
}

Rotations ProgressiveSlerp(int links, float t, const Rotations& a, const Rotations& b) {
    Rotations out;
    for (int i = 0; i < links; ++i) {
        const float height = float(i + 1) / float(links);
        const float weight = i == links - 1 ? 1
                             : t <= 0.5f    ? 2 * t * height + (1 - 2 * t)
                                            : (2 - 2 * t) * height;
        SlerpAligned(weight, a[i], b[i], out[i]);
    }
    AlignNeighbours(out, links);
    return out;
}

bool GivesRotation(const float angles[3], const float rotation[4], bool useOrder, int order) {
    constexpr float kRounding = 1e-6f;
    Rotation given;
    EulerTripleToQuat(angles[2], angles[0], angles[1], given, useOrder, order);
    QuatAlign(rotation, given);
    return std::equal(given.value, given.value + 4, rotation,
                      [](float a, float b) { return std::abs(a - b) <= kRounding; });
}

}  // namespace

void QuatToEulerAngles(float* x, float* y, float* z, const float q[4], bool useOrder, int order) {
    if (useOrder) {
        float angles[3] = {*y, *z, *x};
        QuatToEulerOrdered(Quat(q[0], q[1], q[2], q[3]), angles, order);
        *y = angles[0];
        *z = angles[1];
        *x = angles[2];
    } else {
        float m[16];
        QuatToMatrix(q, m);
        MatrixToEulerReversed(x, y, z, m);
    }
}

void MirrorChainKey(ChainKeyRecord& key, int valueCount, bool useOrder, int order) {
    key.base[2] = -key.base[2];
    for (int link = 0; link < std::min(valueCount / 3, kMaxChainLinks); ++link) {
        float* rotation = key.rotations[link];
        QuatMirror(rotation);
        float* angles = key.eulers + 3 * link;
        if (useOrder)
            MirrorEulerAngles(angles, order);
        else
            QuatToEulerAngles(angles + 2, angles, angles + 1, rotation, false, 0);
    }
}

void EulerTripleToQuat(float x, float y, float z, float q[4], bool useOrder, int order) {
    if (useOrder) {
        const float angles[3] = {y, z, x};
        constexpr float kIdentity[4] = {0, 0, 0, 1};
        EulerToQuatAligned(q, kIdentity, angles, order);
    } else {
        float m[16];
        MatrixIdentity(m);
        EulerToMatrixReversed(x, y, z, m);
        MatrixToQuat(m, q);
    }
}

void ChainKeyEulerToQuats(ChainKeyRecord& record, bool useOrder, int order) {
    for (int link = 0; 3 * link + 2 < record.valueCount; ++link) {
        const float* angles = record.eulers + 3 * link;
        EulerTripleToQuat(angles[2], angles[0], angles[1], record.rotations[link], useOrder, order);
    }
}

void ChainKeyQuatsToEuler(ChainKeyRecord& record, bool useOrder, int order) {
    for (int link = 0; link < LinksOf(record.valueCount); ++link) {
        float* angles = record.eulers + 3 * link;
        const Rotation& rotation = record.rotations[link];
        if (GivesRotation(angles, rotation, useOrder, order)) continue;
        QuatToEulerAngles(&angles[2], &angles[0], &angles[1], rotation, useOrder, order);
    }
}

void ChainKeyListQuatsToEuler(ChainKeyList& list) {
    for (ChainKeyRecord& key : list.records.EditAll())
        ChainKeyQuatsToEuler(key, list.eulerMode != 0, list.eulerOrder);
}

void ScaleChainKeyValues(ChainKeyList& list, int valueCount, float factor, int key, int component) {
    ChainKeyRecord& record = list.records.Edit(key);
    for (int i = component; i < std::min(valueCount, 3 * kMaxChainLinks); i += 3) record.eulers[i] *= factor;
    ChainKeyEulerToQuats(record, list.eulerMode != 0, list.eulerOrder);
}

void ResampleChainKey(ChainKeyRecord& key, int newCount, int oldCount, bool useOrder, int order) {
    const int links = LinksOf(newCount), oldLinks = LinksOf(oldCount);
    key.valueCount = 3 * links;
    if (oldLinks == 0) {
        std::fill_n(key.eulers, key.valueCount, 0.0f);
        std::fill_n(key.rotations, links, Rotation());
        return;
    }
    Rotations old = AccumulateChainRotations(key, oldLinks);
    if (oldLinks == 2) {
        // The lower of two links stands for half of the chain: its bend begins earlier.
        constexpr float kTowardsUpper = 0.7f;
        QuatSlerp(old[0], old[1], old[0], kTowardsUpper);
        QuatAlign(old[0], old[1]);
    }
    Rotations world;
    for (int i = 0; i < links; ++i) {
        const float place = std::max(float(i + 1) * float(oldLinks) / float(links) - 1, 0.0f);
        const int below = std::min(int(place), oldLinks - 1), above = std::min(below + 1, oldLinks - 1);
        QuatSlerp(old[below], old[above], world[i], place - float(below));
    }
    SetChainKeyFromWorldRotations(key, links, world, useOrder, order);
}

void BlendChainKeysProgressive(const ChainKeyRecord& a, ChainKeyRecord& b, int links, float t) {
    links = std::clamp(links, 0, kMaxChainLinks);
    const Rotations blended =
        ProgressiveSlerp(links, t, AccumulateChainRotations(a, links), AccumulateChainRotations(b, links));
    SetChainKeyFromWorldRotations(b, links, blended, false, 0);
}

}  // namespace kavel
