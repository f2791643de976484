/*
 * Converts the link rotations of chain keys between quaternions and Euler angles, and mirrors or
 * scales whole keys. A key holds both forms, and whichever is edited, the other has to be brought
 * into line. The angles of a link are stored as y, z, x, which are also slots 0, 1 and 2 of an
 * Euler order.
 */
#include "kavel/core/chain_keys.h"

#include <algorithm>

#include "kavel/core/euler_angles.h"
#include "kavel/core/key_lists.h"
#include "kavel/core/matrices.h"
#include "platform/host/base/quat.h"

namespace kavel {

void QuatToEulerAngles(float* x, float* y, float* z, const float q[4], bool useOrder, int order) {
    if (useOrder) {
        // The former angles go in as well, since the ordered conversion looks for the triple
        // nearest to them.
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
        // Negating x and y of the quaternion mirrors across the plane of x and y: a turn about z
        // stays, turns about x and y reverse.
        rotation[0] = -rotation[0];
        rotation[1] = -rotation[1];
        float* angles = key.eulers + 3 * link;
        // Ordered angles only change sign and so keep their whole turns; the others are read from
        // the rotation, which must be mirrored by then.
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
        // Aligning to the identity gives a w that is not negative.
        EulerToQuatAligned(q, kIdentity, angles, order);
    } else {
        float m[16];
        MatrixIdentity(m);
        EulerToMatrixReversed(x, y, z, m);
        MatrixToQuat(m, q);
    }
}

void ChainKeyEulerToQuats(ChainKeyRecord& record, bool useOrder, int order) {
    // Takes whole triples only: a valueCount of 7 gives links 0 and 1.
    for (int link = 0; 3 * link + 2 < record.valueCount; ++link) {
        const float* angles = record.eulers + 3 * link;
        EulerTripleToQuat(angles[2], angles[0], angles[1], record.rotations[link], useOrder, order);
    }
}

void ScaleChainKeyValues(ChainKeyList& list, int valueCount, float factor, int key, int component) {
    ChainKeyRecord& record = list.records[key];
    // Component 1 with a valueCount of 6 scales entries 1 and 4.
    for (int i = component; i < std::min(valueCount, 3 * kMaxChainLinks); i += 3) record.eulers[i] *= factor;
    ChainKeyEulerToQuats(record, list.eulerMode != 0, list.eulerOrder);
}

}  // namespace kavel
