#include "kavel/core/chain_keys.h"

#include "kavel/core/euler_angles.h"
#include "kavel/core/matrices.h"
#include "platform/host/base/quat.h"

namespace kavel {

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

}  // namespace kavel
