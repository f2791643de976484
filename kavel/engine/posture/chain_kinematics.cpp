#include "kavel/engine/posture/chain_kinematics.h"

#include <algorithm>
#include <cmath>

#include "kavel/engine/keys/interpolation.h"
#include "kavel/engine/keys/rotation_curves.h"
#include "kavel/engine/math/matrices.h"
#include "kavel/engine/math/quaternions.h"
#include "kavel/engine/math/vectors.h"
#include "kavel/engine/posture/chain_keys.h"
#include "kavel/engine/rig/chain_record.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "platform/host/base/quat.h"

namespace kavel {
namespace {

void InterpolateBase(ChainRecord& chain, const KeySegment& segment) {
    const KeyTrack& track = *chain.keys.track;
    const auto& keys = chain.keys.records;
    float* base = chain.current.base;
    if (chain.keys.eulerMode) {
        const float *from = keys[segment.first].base, *to = keys[segment.second].base;
        for (int i = 0; i < 3; ++i)
            base[i] = InterpolateKeysBezier(track, from[i], to[i], 0, i, segment, true);
    } else {
        InterpolateTCBVector(track, keys[segment.previous].base, keys[segment.first].base,
                             keys[segment.second].base, keys[segment.following].base, 0, segment, base);
    }
}

void InterpolateAngles(ChainRecord& chain, int link, const KeySegment& segment) {
    const ChainKeyList& list = chain.keys;
    const auto& keys = list.records;
    InterpolateEulerKeysBezier(*list.track, keys[segment.first].eulers + 3 * link,
                               keys[segment.second].eulers + 3 * link, list.eulerOrder, link, segment,
                               chain.current.rotations[link], chain.current.eulers + 3 * link);
}

}  // namespace

void InterpolateChainKeys(ChainRecord& chain, int time, bool withBase) {
    RotationCurves curves;
    InterpolateChainKeys(chain, time, withBase, curves);
}

void InterpolateChainKeys(ChainRecord& chain, int time, bool withBase, RotationCurves& curves) {
    const ChainKeyList& list = chain.keys;
    const auto& keys = list.records;
    if (keys.empty()) return;
    const KeyTrack& track = *list.track;
    const int links = chain.entryCount / 3;
    KeySegment segment = track.GetLinkTrackSegment(time, 0);
    SegmentShape shape(track, 0, segment);
    if (withBase && links > 0) InterpolateBase(chain, segment);

    ChainKeyRecord& pose = chain.current;
    for (int link = 0; link < links; ++link) {
        if (link > 0 && track.separateTracks) {
            segment = track.GetLinkTrackSegment(time, link);
            shape = SegmentShape(track, link, segment);
        }
        if (list.eulerMode)
            InterpolateAngles(chain, link, segment);
        else
            curves.Add(shape, keys[segment.previous].rotations[link], keys[segment.first].rotations[link],
                       keys[segment.second].rotations[link], keys[segment.following].rotations[link],
                       pose.rotations[link]);
    }
}

void UpdateChainCentre(ChainRecord& chain) {
    const int links = chain.entryCount / 3;
    chain.accumulated = Matrix();
    chain.endWorld = chain.baseWorld;
    chain.centre = {{0, 0, 0, 0}};
    if (links == 0) return;
    for (int link = 0; link < links; ++link) {
        ChainLinkEntry& entry = chain.entries[3 * link + 2];
        entry.local = Matrix();
        MatrixSetRotationFromQuat(chain.current.rotations[link], entry.local);
        VecScaleTo(entry.local + 4, entry.length, entry.local + 12);
        MatrixMultiply(chain.accumulated, entry.local, chain.accumulated);
        VecAdd(chain.centre, chain.accumulated + 12, chain.centre);
    }
    MatrixMultiply(chain.baseWorld, chain.accumulated, chain.endWorld);
    // How far it leans, whatever its height.
    chain.centre = {{chain.centre[0] / links + chain.baseOffset[12], 0, chain.centre[2] / links, 0}};
    MatrixTransformVec4(chain.baseWorld, chain.centre, chain.centre);
}

void PlaceOnComMatrix(const SkeletonRecord& record, ChainRecord& chain) {
    MatrixMultiply(record.comMatrix, chain.baseOffset, chain.baseWorld);
}

void UpdateSpineCentre(SkeletonRecord& record) {
    PlaceOnComMatrix(record, record.spine);
    UpdateChainCentre(record.spine);
}

void SetDefaultChainPose(ChainRecord& chain) {
    const float a = chain.curvature[0] * 0.125f, b = chain.curvature[1] * 0.25f,
                c = chain.curvature[2] * 0.5f;
    const int count = chain.entryCount;
    float* values = chain.current.eulers;
    if (count / 3 == 4) {
        // A spine bends most in the small of the back.
        const float spine[12] = {2 * a, c / 2, b, a / 2, 0.3f * c, b, a / 2, -c / 2, b, a / 2, -0.3f * c, b};
        std::copy_n(spine, 12, values);
    } else {
        for (int i = 2; i < count; i += 3) {
            values[i - 2] = 6 * a / count;
            values[i - 1] = (2 * i < count ? 4.8f : -4.8f) * c / count;
            values[i] = 12 * b / count;
        }
    }
    chain.current.valueCount = count;
    ChainKeyEulerToQuats(chain.current, chain.keys.eulerMode != 0, chain.keys.eulerOrder);
}

void ResetChainPose(ChainRecord& chain) {
    const int links = std::clamp(chain.entryCount / 3, 0, kMaxChainLinks);
    std::fill_n(chain.current.eulers, 3 * links, 0.0f);
    std::fill_n(chain.current.rotations, links, Rotation());
}

void RotateAllChainLinks(ChainRecord& chain, const float turn[4]) {
    for (int link = 0; link < chain.entryCount / 3; ++link)
        QuatMultiply(turn, chain.current.rotations[link], chain.current.rotations[link]);
}

void RotateChainLinkAndNext(ChainRecord& chain, int link, const float nodeTurn[4]) {
    const int links = chain.entryCount / 3;
    if (link < 0 || link >= links) return;
    const Rotation turn = {{nodeTurn[1], nodeTurn[0], -nodeTurn[2], nodeTurn[3]}};
    Rotation* rotations = chain.current.rotations;
    QuatMultiply(turn, rotations[link], rotations[link]);
    if (link + 1 < links) QuatMultiplyInverse(rotations[link + 1], turn, rotations[link + 1]);
}

void RotateChainProgressive(ChainRecord& chain, const float nodeTurn[4]) {
    const int links = chain.entryCount / 3;
    for (int link = 0; link < links; ++link) {
        Quat turn(nodeTurn[0] * (float(link) + 0.5f) / float(links), nodeTurn[1], nodeTurn[2], nodeTurn[3]);
        turn = turn / std::sqrt(turn % turn);
        const float q[4] = {turn.x, turn.y, turn.z, turn.w};
        RotateChainLinkAndNext(chain, link, q);
    }
}

void BuildLinkMatrix(ChainLinkEntry& link, bool withScale) {
    // Nearly half and quarter turns; the transforms in scenes have been made with these angles.
    constexpr float kHalfTurn = 3.1415899f, kQuarterTurn = 1.57f;
    Matrix step;
    AffineRotationX(link.box, kHalfTurn);
    if (withScale) {
        AffineScale(step, link.length, link.width, link.depth);
        AffineMultiply(link.box, step, link.box);
    }
    AffineTranslation(step, -link.length, 0, 0);
    AffineMultiply(link.box, step, link.box);
    AffineRotationZ(step, kQuarterTurn);
    AffineMultiply(link.box, step, link.box);
}

}  // namespace kavel
