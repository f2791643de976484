#include "kavel/engine/posture/head_keys.h"

#include <algorithm>

#include "kavel/engine/keys/interpolation.h"
#include "kavel/engine/keys/rotation_curves.h"
#include "kavel/engine/math/matrices.h"
#include "kavel/engine/math/quaternions.h"
#include "kavel/engine/math/scalars.h"
#include "kavel/engine/rig/chain_record.h"

namespace kavel {
namespace {

int NeckLinks(int valueCount) {
    return std::clamp(valueCount / 3, 0, kMaxChainLinks);
}

}  // namespace

void EvaluateHeadKeysAtTime(const HeadKeyList& list, int time, HeadKeyRecord& out, int valueCount) {
    if (list.records.empty()) return;
    const auto& keys = list.records;
    const KeyTrack& track = *list.track;
    const int neckLinks = NeckLinks(valueCount);
    KeySegment s = track.GetLinkTrackSegment(time, neckLinks);
    SegmentShape shape(track, neckLinks, s);
    out.headBlend = float(SineEaseLerp(keys[s.first].headBlend, keys[s.second].headBlend, s.fraction));

    // One link, given by where its rotation and its angles lie in a key.
    RotationCurves curves;
    const auto interpolate = [&](int link, auto rotationOf, auto anglesOf) {
        if (list.eulerMode)
            InterpolateEulerKeysBezier(track, anglesOf(keys[s.first]), anglesOf(keys[s.second]),
                                       list.eulerOrder, link, s, rotationOf(out), anglesOf(out));
        else
            curves.Add(shape, rotationOf(keys[s.previous]), rotationOf(keys[s.first]),
                       rotationOf(keys[s.second]), rotationOf(keys[s.following]), rotationOf(out));
    };
    interpolate(
        neckLinks, [](auto& key) { return &key.rotation[0]; }, [](auto& key) { return &key.euler[0]; });
    out.neck.valueCount = 3 * neckLinks;
    for (int l = 0; l < neckLinks; ++l) {
        if (track.separateTracks) {
            s = track.GetLinkTrackSegment(time, l);
            shape = SegmentShape(track, l, s);
        }
        interpolate(
            l, [l](auto& key) { return &key.neck.rotations[l][0]; },
            [l](auto& key) { return &key.neck.eulers[3 * l]; });
    }
}

void MirrorHeadKey(HeadKeyRecord& key) {
    QuatMirror(key.rotation);
    for (int l = 0; l < NeckLinks(key.neck.valueCount); ++l) QuatMirror(key.neck.rotations[l]);
}

void ApplyNeckReferenceRotations(const ChainRecord& neck, HeadKeyList& list) {
    constexpr int kLinksOfOldNecks = 5;
    for (HeadKeyRecord& key : list.records.EditAll())
        for (int l = 0; l < kLinksOfOldNecks; ++l)
            QuatMultiplyRev(neck.second.rotations[l], key.neck.rotations[l], key.neck.rotations[l]);
}

void QuatFromYZXAngles(float q[4], float y, float z, float x) {
    const float turns[3][3] = {{0, y, 0}, {0, 0, z}, {x, 0, 0}};
    QuatIdentity(q);
    for (const float* turn : turns) QuatRotateByEuler(q, turn);
}

}  // namespace kavel
