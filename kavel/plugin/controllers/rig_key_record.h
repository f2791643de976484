// A key of a rig's node as scripts and other plug-ins read and write it. The layout is theirs too.
#pragma once

#include <cstdint>

#include "platform/host/controllers/control.h"

namespace kavel {

// What a key holds besides its posture, by kind of part.
union RigKeyPayload {
    struct Limb {
        float ikBlend;
        float ankleTension;
        std::int32_t ikSpace;
        std::int32_t joinedPivot;
        std::int32_t pivot;
        std::int32_t pivotCount;
        float pivots[27][3];
    } limb;  // also of its digits
    struct {
        float targetBlend;
    } head;
    struct {
        float z;
        float dynamicsBlend;
        float ballisticTension;
    } vertical;
    struct {
        float x;
        float y;
        float balanceFactor;
    } horizontal;
    float turn[4];  // x, y, z, w
    struct {
        std::int32_t posSpace;
        std::int32_t rotSpace;
    } prop;
};

struct RigKeyRecord : KeyRecord {
    static constexpr unsigned IN_TYPE_SHIFT = 7, OUT_TYPE_SHIFT = 10, TYPE_MASK = 7;

    float tension;  // these five from 0 to 50
    float continuity;
    float bias;
    float easeFrom;
    float easeTo;
    std::int32_t part;  // only read
    RigKeyPayload payload;
};
static_assert(sizeof(RigKeyRecord) == 380);

}  // namespace kavel
