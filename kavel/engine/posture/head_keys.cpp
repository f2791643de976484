#include "kavel/engine/posture/head_keys.h"

#include <algorithm>

#include "kavel/engine/keys/interpolation.h"
#include "kavel/engine/math/matrices.h"
#include "kavel/engine/math/quaternions.h"
#include "kavel/engine/math/scalars.h"
#include "kavel/engine/posture/chain_keys.h"
#include "kavel/engine/rig/chain_record.h"

namespace kavel {
namespace {

int NeckLinks(int valueCount) {
    return std::clamp(valueCount / 3, 0, kMaxChainLinks);
}

// Without a mode the angles of out are left to the caller.
template <typename GetRotation, typename GetAngles>
void InterpolateLink(const HeadKeyList& list, int time, int link, GetRotation rotationOf, GetAngles anglesOf,
                     float rotation[4], float angles[3]) {
    const KeySegment s = list.track->GetLinkTrackSegment(time, link);
    const auto& keys = list.records;
    if (list.eulerMode)
        InterpolateEulerKeysBezier(*list.track, anglesOf(keys[s.first]), anglesOf(keys[s.second]),
                                   list.eulerOrder, link, s, rotation, angles);
    else
        InterpolateTCBQuat(*list.track, rotationOf(keys[s.previous]), rotationOf(keys[s.first]),
                           rotationOf(keys[s.second]), rotationOf(keys[s.following]), link, s, rotation);
}

}  // namespace

void EvaluateHeadKeysAtTime(const HeadKeyList& list, int time, HeadKeyRecord& out, int valueCount) {
    if (list.records.empty()) return;
    const int neckLinks = NeckLinks(valueCount);
    const KeySegment s = list.track->GetLinkTrackSegment(time, neckLinks);
    out.headBlend =
        float(SineEaseLerp(list.records[s.first].headBlend, list.records[s.second].headBlend, s.fraction));
    InterpolateLink(
        list, time, neckLinks, [](const HeadKeyRecord& key) { return key.rotation.value; },
        [](const HeadKeyRecord& key) { return key.euler.value; }, out.rotation, out.euler);

    out.neck.valueCount = 3 * neckLinks;
    for (int l = 0; l < neckLinks; ++l) {
        float* angles = out.neck.eulers + 3 * l;
        InterpolateLink(
            list, time, l, [l](const HeadKeyRecord& key) { return key.neck.rotations[l].value; },
            [l](const HeadKeyRecord& key) { return key.neck.eulers + 3 * l; }, out.neck.rotations[l], angles);
        if (!list.eulerMode)
            QuatToEulerAngles(angles + 2, angles, angles + 1, out.neck.rotations[l], false, 0);
    }
}

void MirrorHeadKey(HeadKeyRecord& key) {
    QuatMirror(key.rotation);
    for (int l = 0; l < NeckLinks(key.neck.valueCount); ++l) QuatMirror(key.neck.rotations[l]);
}

void ApplyNeckReferenceRotations(const ChainRecord& neck, HeadKeyList& list) {
    constexpr int kLinksOfOldNecks = 5;
    for (HeadKeyRecord& key : list.records)
        for (int l = 0; l < kLinksOfOldNecks; ++l)
            QuatMultiplyRev(neck.second.rotations[l], key.neck.rotations[l], key.neck.rotations[l]);
}

void QuatFromYZXAngles(float q[4], float y, float z, float x) {
    const float turns[3][3] = {{0, y, 0}, {0, 0, z}, {x, 0, 0}};
    QuatIdentity(q);
    for (const float* turn : turns) QuatRotateByEuler(q, turn);
}

}  // namespace kavel
