/*
 * Finds the head and neck at a time from the keys around it, and changes such keys as a whole by
 * mirroring or by a reference pose. Head and neck share one key record, and the head counts as the
 * link after the last neck link when its track segment is looked up. Rotations come either from
 * angle curves between two keys or from quaternion curves over four.
 */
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

// Three values make a link, so 12 gives 4 links. A negative or too large count is brought into the
// range of the arrays.
int NeckLinks(int valueCount) {
    return std::clamp(valueCount / 3, 0, kMaxChainLinks);
}

}  // namespace

// An empty list leaves out untouched. With keys present, the list must have a track.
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
    // Reads s and shape by reference, so whatever segment they hold at the time of the call is the
    // one used. Only the Euler branch writes the angles of out.
    const auto interpolate = [&](int link, auto rotationOf, auto anglesOf) {
        if (list.eulerMode) {
            const auto [angles, rotation] =
                InterpolateEulerKeysBezier(track, LoadVec(anglesOf(keys[s.first])),
                                           LoadVec(anglesOf(keys[s.second])), list.eulerOrder, link, s);
            Store(angles, anglesOf(out));
            rotationOf(out) = rotation;
        } else {
            curves.Add(shape, rotationOf(keys[s.previous]), rotationOf(keys[s.first]),
                       rotationOf(keys[s.second]), rotationOf(keys[s.following]), rotationOf(out));
        }
    };
    interpolate(
        neckLinks, [](auto& key) -> auto& { return key.rotation; },
        [](auto& key) { return key.euler.Floats(); });
    // Records how many links are filled, which MirrorHeadKey later relies on.
    out.neck.valueCount = 3 * neckLinks;
    for (int l = 0; l < neckLinks; ++l) {
        // With separate tracks each neck link has its own key times and needs its own segment.
        // Otherwise the head's segment, found above, serves the whole neck.
        if (track.separateTracks) {
            s = track.GetLinkTrackSegment(time, l);
            shape = SegmentShape(track, l, s);
        }
        interpolate(
            l, [l](auto& key) -> auto& { return key.neck.rotations[l]; },
            [l](auto& key) { return &key.neck.eulers[3 * l]; });
    }
}

void MirrorHeadKey(HeadKeyRecord& key) {
    key.rotation = Mirrored(key.rotation);
    for (int l = 0; l < NeckLinks(key.neck.valueCount); ++l)
        key.neck.rotations[l] = Mirrored(key.neck.rotations[l]);
}

// Multiplies in place, so a second call on the same list would apply the reference twice.
void ApplyNeckReferenceRotations(const ChainRecord& neck, HeadKeyList& list) {
    constexpr int kLinksOfOldNecks = 5;
    for (HeadKeyRecord& key : list.records.EditAll())
        for (int l = 0; l < kLinksOfOldNecks; ++l)
            key.neck.rotations[l] = key.neck.rotations[l] * neck.second.rotations[l];
}

Rotation QuatFromYZXAngles(float y, float z, float x) {
    // Each step turns about a single axis, so the order of the rows alone decides the order of the
    // turns.
    const float turns[3][3] = {{0, y, 0}, {0, 0, z}, {x, 0, 0}};
    Rotation q;
    for (const float* turn : turns) q = QuatRotateByEuler(q, LoadVec(turn));
    return q;
}

}  // namespace kavel
