/*
 * Computes a chain's current posture, from its keys at a time, from its curvature or by direct
 * turns, and places its links in the world. Interpolation fills chain.current, whose rotations
 * UpdateChainCentre multiplies up into accumulated, endWorld and centre. That needs baseWorld,
 * which PlaceOnComMatrix has to set first; UpdateSpineCentre keeps this order, and
 * UpdateBalanceOffset builds on it. In products of quaternions the link farther up stands on the
 * left, in products of matrices on the right.
 */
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

// In Euler mode the three coordinates are separate Bezier curves between two keys; otherwise one
// TCB curve also takes in the keys on either side of the segment. Both go by the first link's
// track.
void InterpolateBase(ChainRecord& chain, const KeySegment& segment) {
    const KeyTrack& track = *chain.keys.track;
    const auto& keys = chain.keys.records;
    Point& base = chain.current.base;
    if (chain.keys.eulerMode) {
        const Point& from = keys[segment.first].base;
        const Point& to = keys[segment.second].base;
        for (int i = 0; i < 3; ++i)
            base[i] = InterpolateKeysBezier(track, from[i], to[i], 0, i, segment, true);
    } else {
        base = InterpolateTCBVector(track, keys[segment.previous].base, keys[segment.first].base,
                                    keys[segment.second].base, keys[segment.following].base, 0, segment);
    }
}

// Writes rotation and angles together, so in Euler mode the current posture agrees with itself at
// once.
void InterpolateAngles(ChainRecord& chain, int link, const KeySegment& segment) {
    const ChainKeyList& list = chain.keys;
    const auto& keys = list.records;
    const auto [angles, rotation] = InterpolateEulerKeysBezier(
        *list.track, LoadVec(keys[segment.first].eulers + 3 * link),
        LoadVec(keys[segment.second].eulers + 3 * link), list.eulerOrder, link, segment);
    chain.current.rotations[link] = rotation;
    Store(angles, chain.current.eulers + 3 * link);
}

}  // namespace

void InterpolateChainKeys(ChainRecord& chain, int time, bool withBase) {
    RotationCurves curves;
    InterpolateChainKeys(chain, time, withBase, curves);
}

void InterpolateChainKeys(ChainRecord& chain, int time, bool withBase, RotationCurves& curves) {
    const ChainKeyList& list = chain.keys;
    const auto& keys = list.records;
    // Without keys the current posture stays as it was.
    if (keys.empty()) return;
    const KeyTrack& track = *list.track;
    const int links = chain.entryCount / 3;
    KeySegment segment = track.GetLinkTrackSegment(time, 0);
    SegmentShape shape(track, 0, segment);
    if (withBase && links > 0) InterpolateBase(chain, segment);

    ChainKeyRecord& pose = chain.current;
    for (int link = 0; link < links; ++link) {
        // Links that share a track reuse the segment and shape of link 0; with separate tracks a
        // link may lie between other keys than its neighbour.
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
    // With no links the chain ends where it begins.
    chain.endWorld = chain.baseWorld;
    chain.centre = {0, 0, 0, 0};
    if (links == 0) return;
    for (int link = 0; link < links; ++link) {
        Matrix local;
        SetTurn(local, QuatToMatrix(chain.current.rotations[link]));
        // A link runs along its own y axis, so its end is that axis, already turned, times the
        // length. The next link starts there.
        local.origin = local.y * chain.links[link].length;
        chain.accumulated = chain.accumulated * local;
        // Sums the link ends relative to the base. Ends at x = 3 and x = 9 give a mean of 6.
        chain.centre += chain.accumulated.origin;
    }
    chain.endWorld = chain.baseWorld * chain.accumulated;
    // How far it leans, whatever its height.
    chain.centre = {chain.centre.x / links + chain.baseOffset.origin.x, 0, chain.centre.z / links, 0};
    // With w at 0 the base's turn applies but not its position: the centre is an offset in world
    // directions, which UpdateBalanceOffset can add to another.
    chain.centre = chain.baseWorld * chain.centre;
}

void PlaceOnComMatrix(const SkeletonRecord& record, ChainRecord& chain) {
    chain.baseWorld = record.comMatrix * chain.baseOffset;
}

void UpdateSpineCentre(SkeletonRecord& record) {
    PlaceOnComMatrix(record, record.spine);
    UpdateChainCentre(record.spine);
}

void UpdateBalanceOffset(SkeletonRecord& record) {
    UpdateSpineCentre(record);
    // Without this the position of comMatrix would get into the offset.
    record.balanceVector.w = 0;  // a direction
    record.comOffset = record.comMatrix * record.balanceVector;
    record.comOffset.w = 1;
    if (record.figureMode) return;
    // With a balance factor of 1, a spine centre 10 to the side moves the offset by 7.
    const float share = kBalanceShareOfSpine * record.balanceFactor;
    for (int i = 0; i < 3; ++i) record.comOffset[i] += share * record.spine.centre[i];
}

// The slots of a link get shares of a, c and b. The b shares add up to 4 * b, the whole of
// curvature.y, on four links as on any other number. The c shares cancel out over the chain, so
// the upper half takes back the lean of the lower.
void SetDefaultChainPose(ChainRecord& chain) {
    const float a = chain.curvature.x * 0.125f, b = chain.curvature.y * 0.25f, c = chain.curvature.z * 0.5f;
    const int count = chain.entryCount;
    float* values = chain.current.eulers;
    if (count / 3 == 4) {
        // A spine bends most in the small of the back.
        const float spine[12] = {2 * a, c / 2, b, a / 2, 0.3f * c, b, a / 2, -c / 2, b, a / 2, -0.3f * c, b};
        std::copy_n(spine, 12, values);
    } else {
        const int links = count / 3;
        for (int link = 0; link < links; ++link) {
            // Positive below the middle, negative above: 5 links give 4, 2, 0, -2 and -4, and only
            // the sign counts.
            const int fromMiddle = links - 1 - 2 * link;
            const float back = fromMiddle > 0   ? 4.8f
                               : fromMiddle < 0 ? -4.8f
                                                : 0;  // the body stays over the hips
            values[3 * link] = 6 * a / count;
            values[3 * link + 1] = back * c / count;
            values[3 * link + 2] = 12 * b / count;
        }
    }
    // Must come before the conversion, which takes its number of links from here.
    chain.current.valueCount = count;
    ChainKeyEulerToQuats(chain.current, chain.keys.eulerMode != 0, chain.keys.eulerOrder);
}

void ResetChainPose(ChainRecord& chain) {
    const int links = std::clamp(chain.entryCount / 3, 0, kMaxChainLinks);
    std::fill_n(chain.current.eulers, 3 * links, 0.0f);
    std::fill_n(chain.current.rotations, links, Rotation());
}

// As rotations are relative to the link before, the turns add up along the chain: 10 degrees on
// three straight links leave them at 10, 20 and 30.
void RotateAllChainLinks(ChainRecord& chain, const Rotation& turn) {
    for (int link = 0; link < chain.entryCount / 3; ++link)
        chain.current.rotations[link] = turn * chain.current.rotations[link];
}

void RotateChainLinkAndNext(ChainRecord& chain, int link, const Rotation& nodeTurn) {
    const int links = chain.entryCount / 3;
    if (link < 0 || link >= links) return;
    // From the node's axes to the link's: the node's x axis is the link's y axis, its length.
    const Rotation turn = {nodeTurn.y, nodeTurn.x, -nodeTurn.z, nodeTurn.w};
    Rotation* rotations = chain.current.rotations;
    rotations[link] = turn * rotations[link];
    // The next link's place in space is its rotation times this one's, so the inverse turn between
    // them cancels the new one. The last link has nothing behind it to hold still.
    if (link + 1 < links) rotations[link + 1] = rotations[link + 1] * Inverse(turn);
}

void RotateChainProgressive(ChainRecord& chain, const Rotation& nodeTurn) {
    const int links = chain.entryCount / 3;
    for (int link = 0; link < links; ++link) {
        // Scales the x part by the height of the link's middle: 0.125, 0.375, 0.625 and 0.875 on
        // four links. The quaternion is then no longer of unit length, hence the division. Since
        // the link behind is turned back, these shares don't add up.
        Quat turn(nodeTurn.x * (float(link) + 0.5f) / float(links), nodeTurn.y, nodeTurn.z, nodeTurn.w);
        turn = turn / std::sqrt(turn % turn);
        const Rotation q = {turn.x, turn.y, turn.z, turn.w};
        RotateChainLinkAndNext(chain, link, q);
    }
}

void BuildLinkMatrix(ChainLinkEntry& link, bool withScale) {
    // Nearly half and quarter turns; the transforms in scenes have been made with these angles.
    constexpr float kHalfTurn = 3.1415899f, kQuarterTurn = 1.57f;
    Matrix step;
    link.box = AffineRotationX(kHalfTurn);
    if (withScale) {
        step = AffineScale(link.length, link.width, link.depth);
        link.box = AffineMultiply(link.box, step);
    }
    step = AffineTranslation(-link.length, 0, 0);
    link.box = AffineMultiply(link.box, step);
    step = AffineRotationZ(kQuarterTurn);
    link.box = AffineMultiply(link.box, step);
}

}  // namespace kavel
