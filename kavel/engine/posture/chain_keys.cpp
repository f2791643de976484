/*
 * Converts chain keys between quaternions and Euler angles, and mirrors, scales, resamples and
 * blends whole keys. A stored rotation is relative to the link before it, so resampling and
 * blending first accumulate the rotations from the base up, mix those, and then take them apart
 * again. What changes one form derives the other from it before returning, except mirroring with
 * an order, which mirrors both. A link's angles lie in the slots y, z, x, which is why slots 2, 0
 * and 1 are passed as x, y and z.
 */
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

// Values that don't fill a link are dropped and a negative count gives no links: 7 values make 2.
int LinksOf(int valueCount) {
    return std::clamp(valueCount / 3, 0, kMaxChainLinks);
}

// q and -q are the same rotation, but mixing two of opposite sign would go the long way round. The
// order matters: a link is compared with a neighbour whose sign is already settled.
void AlignNeighbours(Rotations& rotations, int count) {
    for (int i = 1; i < count; ++i) rotations[i] = Aligned(rotations[i], rotations[i - 1]);
}

// How the links stand in space, seen from the chain's base.
Rotations AccumulateChainRotations(const ChainKeyRecord& key, int links) {
    Rotations world;
    for (int i = 0; i < links; ++i)
        if (i == 0)
            world[0] = key.rotations[0];
        else
            world[i] = key.rotations[i] * world[i - 1];
    AlignNeighbours(world, links);
    return world;
}

// Undoes AccumulateChainRotations: world[i] was rotations[i] * world[i - 1], so the inverse of the
// lower one on the right leaves rotations[i]. With an order the new angles continue those still in
// key.eulers, so don't clear them beforehand.
void SetChainKeyFromWorldRotations(ChainKeyRecord& key, int links, const Rotations& world, bool useOrder,
                                   int order) {
    for (int i = 0; i < links; ++i) {
        if (i == 0)
            key.rotations[0] = world[0];
        else
            key.rotations[i] = world[i] * Inverse(world[i - 1]);
        if (i > 0) key.rotations[i] = Aligned(key.rotations[i], key.rotations[i - 1]);
        float* angles = key.eulers + 3 * i;
        QuatToEulerAngles(&angles[2], &angles[0], &angles[1], key.rotations[i], useOrder, order);
    }
}

// The weight is b's share. With 4 links and t = 0.25 it is 0.625, 0.75, 0.875 and 1 from the
// bottom up. At t = 0.5 both formulas give the height itself, so nothing jumps where they meet.
Rotations ProgressiveSlerp(int links, float t, const Rotations& a, const Rotations& b) {
    Rotations out;
    for (int i = 0; i < links; ++i) {
        const float height = float(i + 1) / float(links);
        const float weight = i == links - 1 ? 1
                             : t <= 0.5f    ? 2 * t * height + (1 - 2 * t)
                                            : (2 - 2 * t) * height;
        out[i] = SlerpAligned(a[i], b[i], weight);
    }
    AlignNeighbours(out, links);
    return out;
}

// Compares rotations instead of angles, so angles a whole turn away match too; Aligned takes out
// the sign that such a turn flips.
bool GivesRotation(const EulerAngles& angles, const Rotation& rotation, bool useOrder, int order) {
    constexpr float kRounding = 1e-6f;
    Rotation given = EulerTripleToQuat(angles[2], angles[0], angles[1], useOrder, order);
    given = Aligned(given, rotation);
    return std::equal(given.Floats(), given.Floats() + 4, rotation.Floats(),
                      [](float a, float b) { return std::abs(a - b) <= kRounding; });
}

}  // namespace

void QuatToEulerAngles(float* x, float* y, float* z, const Rotation& q, bool useOrder, int order) {
    if (useOrder) {
        EulerAngles angles = {*y, *z, *x};
        angles = QuatToEulerOrdered(Quat(q.x, q.y, q.z, q.w), angles, order);
        *y = angles[0];
        *z = angles[1];
        *x = angles[2];
    } else {
        const Matrix m = QuatToMatrix(q);
        MatrixToEulerReversed(x, y, z, m);
    }
}

void MirrorChainKey(ChainKeyRecord& key, int valueCount, bool useOrder, int order) {
    key.base.z = -key.base.z;
    for (int link = 0; link < std::min(valueCount / 3, kMaxChainLinks); ++link) {
        Rotation& rotation = key.rotations[link];
        rotation = Mirrored(rotation);
        float* angles = key.eulers + 3 * link;
        // Ordered angles are mirrored by themselves, without a look at the rotation: the two agree
        // afterwards only if they did before.
        if (useOrder)
            Store(MirrorEulerAngles(LoadVec(angles), order), angles);
        else
            QuatToEulerAngles(angles + 2, angles, angles + 1, rotation, false, 0);
    }
}

Rotation EulerTripleToQuat(float x, float y, float z, bool useOrder, int order) {
    Rotation q;
    if (useOrder) {
        const EulerAngles angles = {y, z, x};
        constexpr Rotation kIdentity = {0, 0, 0, 1};
        q = EulerToQuatAligned(kIdentity, angles, order);
    } else {
        Matrix m;
        SetTurn(m, EulerToMatrixReversed(x, y, z));
        q = MatrixToQuat(m);
    }
    return q;
}

// Goes by the record's own valueCount, which must be set before and stay within three times
// kMaxChainLinks, as nothing is clamped here.
void ChainKeyEulerToQuats(ChainKeyRecord& record, bool useOrder, int order) {
    for (int link = 0; 3 * link + 2 < record.valueCount; ++link) {
        const float* angles = record.eulers + 3 * link;
        record.rotations[link] = EulerTripleToQuat(angles[2], angles[0], angles[1], useOrder, order);
    }
}

void ChainKeyQuatsToEuler(ChainKeyRecord& record, bool useOrder, int order) {
    for (int link = 0; link < LinksOf(record.valueCount); ++link) {
        float* angles = record.eulers + 3 * link;
        const Rotation& rotation = record.rotations[link];
        // An angle of 370 degrees where the rotation needs 10 stays 370. Computed afresh it could
        // lose the whole turn, and with it the way a curve takes between keys.
        if (GivesRotation(LoadVec(angles), rotation, useOrder, order)) continue;
        QuatToEulerAngles(&angles[2], &angles[0], &angles[1], rotation, useOrder, order);
    }
}

void ChainKeyListQuatsToEuler(ChainKeyList& list) {
    for (ChainKeyRecord& key : list.records.EditAll())
        ChainKeyQuatsToEuler(key, list.eulerMode != 0, list.eulerOrder);
}

void ScaleChainKeyValues(ChainKeyList& list, int valueCount, float factor, int key, int component) {
    ChainKeyRecord& record = list.records.Edit(key);
    // Component 1 of 9 values scales slots 1, 4 and 7.
    for (int i = component; i < std::min(valueCount, 3 * kMaxChainLinks); i += 3) record.eulers[i] *= factor;
    ChainKeyEulerToQuats(record, list.eulerMode != 0, list.eulerOrder);
}

void ResampleChainKey(ChainKeyRecord& key, int newCount, int oldCount, bool useOrder, int order) {
    const int links = LinksOf(newCount), oldLinks = LinksOf(oldCount);
    key.valueCount = 3 * links;
    // There is no bend to spread, so the new links are straight.
    if (oldLinks == 0) {
        std::fill_n(key.eulers, key.valueCount, 0.0f);
        std::fill_n(key.rotations, links, Rotation());
        return;
    }
    // Mixed as they stand in space, the last link keeps its direction on any number of links;
    // mixing relative rotations would change the total bend.
    Rotations old = AccumulateChainRotations(key, oldLinks);
    if (oldLinks == 2) {
        // The lower of two links stands for half of the chain: its bend begins earlier.
        constexpr float kTowardsUpper = 0.7f;
        old[0] = Slerp(old[0], old[1], kTowardsUpper);
        old[1] = Aligned(old[1], old[0]);
    }
    Rotations world;
    for (int i = 0; i < links; ++i) {
        // Matches link ends by their height along the chain. From 2 links to 4 the places are 0,
        // 0, 0.5 and 1: the lowest would be -0.5 and is held at the first old link. From 4 to 2
        // they are 1 and 3.
        const float place = std::max(float(i + 1) * float(oldLinks) / float(links) - 1, 0.0f);
        const int below = std::min(int(place), oldLinks - 1), above = std::min(below + 1, oldLinks - 1);
        world[i] = Slerp(old[below], old[above], place - float(below));
    }
    SetChainKeyFromWorldRotations(key, links, world, useOrder, order);
}

void BlendChainKeysProgressive(const ChainKeyRecord& a, ChainKeyRecord& b, int links, float t) {
    links = std::clamp(links, 0, kMaxChainLinks);
    const Rotations blended =
        ProgressiveSlerp(links, t, AccumulateChainRotations(a, links), AccumulateChainRotations(b, links));
    // The angles come out as those without an order, whatever order the key's list has.
    SetChainKeyFromWorldRotations(b, links, blended, false, 0);
}

}  // namespace kavel
