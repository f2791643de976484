/*
 * Turns the rotations of a chain's links into Euler angles, four at a time. It works out the
 * matrix elements it needs, reads the angles from them with arc tangents, and leaves links whose
 * angles cannot be told that way to QuatToEulerAngles.
 */
#include "kavel/engine/posture/chain_angles.h"

#include <algorithm>
#include <cmath>

#include "kavel/engine/math/four_floats.h"
#include "kavel/engine/math/values.h"
#include "kavel/engine/posture/chain_keys.h"

namespace kavel {

// Four links together, one in each place of a vector.
void ComputeChainAngles(const Rotation* rotations, int links, float* angles) {
    for (int first = 0; first < links; first += 4) {
        const int count = std::min(links - first, 4);
        // A last group of fewer than four repeats its last link to fill the vector. Of five links,
        // the second group holds link 4 four times and writes it once.
        const auto rotation = [&](int i) { return LoadFour(rotations[first + std::min(i, count - 1)]); };
        const auto [x, y, z, w] = Transposed(rotation(0), rotation(1), rotation(2), rotation(3));
        // The elements of their matrices.
        const FourFloats s = 2 / (x * x + y * y + z * z + w * w);
        const FourFloats m0 = 1 - s * (y * y + z * z), m1 = s * (x * y - w * z), m2 = s * (x * z + w * y);
        const FourFloats m4 = s * (x * y + w * z), m5 = 1 - s * (x * x + z * z), m6 = s * (y * z - w * x);
        const FourFloats m8 = s * (x * z - w * y), m10 = 1 - s * (x * x + y * y);

        const FourFloats none = {}, squared = m0 * m0 + m2 * m2;
        FourFloats level;
        for (int i = 0; i < 4; ++i) level[i] = std::sqrt(squared[i]);
        // Two sets of angles give the same rotation. Where m5 is negative the other one is taken:
        // y half a turn on, and z as kPi less its value.
        const auto isTurnedOver = m5 < none;
        const FourFloats sine = isTurnedOver ? m2 : -m2, cosine = isTurnedOver ? -m0 : m0;
        FourFloats aboutY = ArcTangents(-m2, m0), aboutZ = ArcTangents(m1, level);
        const FourFloats aboutX = ArcTangents(m4 * sine + m6 * cosine, m8 * sine + m10 * cosine);
        aboutY = isTurnedOver ? aboutY + kPi : aboutY;
        aboutZ = isTurnedOver ? kPi - aboutZ : aboutZ;
        for (int i = 0; i < count; ++i) {
            float* out = angles + 3 * (first + i);
            out[0] = aboutZ[i], out[1] = aboutX[i], out[2] = aboutY[i];
            // With m0 and m2 both 0 the turn about y cannot be read from them. The negated test
            // catches a NaN too.
            if (!(squared[i] > 0))
                QuatToEulerAngles(&out[2], &out[0], &out[1], rotations[first + i], false, 0);
        }
    }
}

}  // namespace kavel
