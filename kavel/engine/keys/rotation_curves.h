// Rotations between the keys of a track, several at once: the links of a chain or the fingers of a hand cost
// little more together than one of them alone.
//
//     RotationCurves curves;
//     for (each link) curves.Add(shape, its rotation in the four keys of the segment, out);
//     curves.Finish();
//
// Whatever is added is written when Finish returns, and no result depends on what was added beside it.
#pragma once

#include <cstring>

#include "kavel/engine/math/quaternions.h"

namespace kavel {

struct SegmentShape;

class RotationCurves {
  public:
    RotationCurves() = default;
    RotationCurves(const RotationCurves&) = delete;
    RotationCurves& operator=(const RotationCurves&) = delete;
    ~RotationCurves() { Finish(); }

    // The short way from key to key, whatever their signs. Keys are read, and out is written, before Finish
    // returns.
    void Add(const SegmentShape& shape, const Rotation& q0, const Rotation& q1, const Rotation& q2,
             const Rotation& q3, Rotation& out) {
        // Most links, above all those of fingers, keep their pose over many keys.
        if (IsSame(q1, q2) && IsSame(q1, q0) && IsSame(q1, q3))
            out = q1;
        else
            AddTurning(shape, q0, q1, q2, q3, out);
    }
    void Finish() {
        if (count > 0) Run();
    }

  private:
    static constexpr int kLanes = 4;

    static bool IsSame(const Rotation& a, const Rotation& b) { return std::memcmp(&a, &b, sizeof a) == 0; }
    void AddTurning(const SegmentShape& shape, const Rotation& q0, const Rotation& q1, const Rotation& q2,
                    const Rotation& q3, Rotation& out);
    void Run();

    int count = 0;
    const Rotation* keys[4][kLanes];
    Rotation* outs[kLanes];
    // Of the tangents that leave the first inner key and arrive at the second, and the place between them.
    float outBefore[kLanes], outAfter[kLanes], inBefore[kLanes], inAfter[kLanes], fraction[kLanes];
};

}  // namespace kavel
