/*
 * Rewrites stored keys by multiplying them with placement matrices, so a motion changes place and
 * heading without being evaluated frame by frame. MoveKeys does the body's tracks and held limbs,
 * asking a function for the matrix at each key's time; MoveMotion gives it one constant matrix and
 * adds footsteps and props, and PlaceMotion also turns what layers add. TakeAlong uses the same
 * helpers with a time limit and leaves the base record's own path alone. Body and limbs take the
 * matrix in engine axes, with y up, while footsteps and props take it converted to the host's
 * axes.
 */
#include "kavel/keytools/motion_placement.h"

#include <cmath>
#include <limits>
#include <utility>

#include "kavel/engine/keys/limb_parts.h"
#include "kavel/engine/keys/part_ids.h"
#include "kavel/engine/math/matrices.h"
#include "kavel/engine/math/quaternions.h"
#include "kavel/engine/posture/euler_values.h"
#include "kavel/engine/posture/limbs/limb_target.h"
#include "kavel/engine/rig/footprint_geometry.h"
#include "kavel/engine/rig/part_accessors.h"
#include "kavel/engine/rig/rig_layers.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/engine/structure/key_tangents.h"
#include "kavel/engine/structure/limb_key_upkeep.h"
#include "kavel/plugin/controllers/part_controls.h"
#include "kavel/plugin/keying/limb_key_reset.h"
#include "kavel/plugin/transforms/followed_nodes.h"
#include "kavel/plugin/transforms/shown_pose.h"
#include "platform/host/base/matrix3.h"

namespace kavel {

// Keys stay when their time is at or before the limit, so with the smallest int as limit every
// later time is moved.
constexpr int kWhole = std::numeric_limits<int>::min();  // behind that time lies the whole motion

// A hand or foot that stands at the time stays there until it lets go.
static void MoveHeldPlaces(LimbRecord& limb, const WayAtTime& wayAt, int behind) {
    // Behind 20, with held keys at 10, 25 (joined) and 40 (not joined): 10 stays by its time, 25
    // because it is joined to a held key that stayed, and 40 moves. Once one key moves, all after
    // it move too, since the chain needs a predecessor that stayed.
    bool stays = false, wasHeld = false;
    Matrix former;
    for (std::size_t i = 0; i < limb.keys.records.size(); ++i) {
        LimbKeyRecord& key = limb.keys.records.Edit(i);
        stays = limb.keys.track->keys[i].time <= behind || (stays && wasHeld && key.ikJoinedPivot);
        // Read before it is overwritten: the line above and the join below both need the state of
        // the key before this one.
        const bool wasHeldBefore = std::exchange(wasHeld, key.ikBlend > 0);
        if (stays) continue;
        const Matrix matrix = wayAt(limb.keys.track->keys[i].time);
        // What stood still slides on a carrier that moves under it.
        if (i > 0 && wasHeldBefore && !MatrixNearlyEqual(matrix, former)) key.ikJoinedPivot = 0;
        // Only moved keys set it. The first one after keys that stayed can't lose a join by the
        // comparison above, for had it been joined to a held key it would have stayed as well.
        former = matrix;
        const auto turn = [&matrix](Rotation& held) { held = MatrixMultiplyQuat(matrix, held); };
        for (Point* place : {&key.ikTarget, &key.firstPivot, &key.secondPivot}) *place = matrix * *place;
        MovePivotTangents(limb.keys, int(i), matrix);
        turn(key.pose.orientation);
        for (DigitRecord& digit : key.pose.digits) turn(digit.links[0].derivedRotation);
    }
    // Turning can leave neighbouring quaternions with opposite signs, which are the same rotation
    // but interpolate the long way round. So this comes after all keys are turned.
    limb.keys.EnforceQuatContinuity();
    limb.keys.EnforceLinkQuatContinuity();
}

void MoveHeldPlaces(LimbRecord& limb, const WayAtTime& wayAt) {
    MoveHeldPlaces(limb, wayAt, kWhole);
}

// Of limbs that follow nothing. On a layer only retargeted limbs hold one: keys of the others add to the
// layers below.
static void MoveHeldPlaces(SkeletonRecord& record, const WayAtTime& wayAt, int behind) {
    for (int part : kLimbs) {
        LimbRecord& limb = *GetLimbRecordOfPart(record, part);
        if (!HasLimbIKObjectMatrix(limb) && (!record.layerBelow || limb.retargetState))
            MoveHeldPlaces(limb, wayAt, behind);
    }
}

// What has no keys holds the pose that it was left in.
static void PlacePose(SkeletonRecord& record, const Matrix& placement) {
    // Works on the live matrix, but placed is computed from it first, so the partial writes below
    // don't feed into each other. Each of the three tracks is judged alone: with turn keys but no
    // vertical ones, only the height changes here.
    Matrix& pose = record.comMatrix;
    const Matrix placed = placement * pose;
    if (record.turnKeys.records.empty()) {
        pose.x = placed.x;
        pose.y = placed.y;
        pose.z = placed.z;
        record.turnCurrent.rotation = MatrixToQuat(pose);
    }
    if (record.horizontalKeys.records.empty()) {
        pose.origin.x = placed.origin.x;
        pose.origin.z = placed.origin.z;
    }
    if (record.verticalKeys.records.empty())
        record.verticalCurrent.comHeight = pose.origin.y = placed.origin.y;
}

// Each key's handles with its own way.
static void TurnPathTangents(SkeletonRecord& record, const WayAtTime& wayAt) {
    // Each call gets the difference to the way of the key before. With ways of 30, 30 and 50
    // degrees, key 1 needs no call and key 2 is turned by 20.
    const KeyTrack& track = *record.horizontalKeys.track;
    Matrix former;
    for (int key = 0; key < track.GetNumKeys(); ++key) {
        const Matrix way = wayAt(track.keys[key].time);
        if (key == 0 || !MatrixNearlyEqual(way, former))
            TurnPathTangents(record, way * InverseRigid(former), key);
        former = way;
    }
}

// Records and track keys run in parallel: the time of key i in the track chooses the matrix for
// record i.
void MoveKeys(SkeletonRecord& record, const WayAtTime& wayAt, int now) {
    PlacePose(record, wayAt(now));
    for (SkeletonRecord& layer : LayersOf(record)) MoveHeldPlaces(layer, wayAt, kWhole);
    const auto forEachKey = [&wayAt](auto& list, const auto& move) {
        for (std::size_t i = 0; i < list.records.size(); ++i)
            move(list.records.Edit(i), wayAt(list.track->keys[i].time));
    };
    forEachKey(record.horizontalKeys,
               [](HorizontalKeyRecord& key, const Matrix& way) { key.position = way * key.position; });
    forEachKey(record.turnKeys, [](TurnKeyRecord& key, const Matrix& way) {
        key.rotation = MatrixMultiplyQuat(way, key.rotation);
    });
    record.turnKeys.EnforceQuatContinuity();
    // Adding the translation is enough only because the matrix turns about the vertical; a tilted
    // one would make the height depend on the horizontal place as well.
    forEachKey(record.verticalKeys, [](VerticalKeyRecord& key, const Matrix& way) {
        key.comHeight += way.origin.y;
        key.height += way.origin.y;
    });
    // Angles are taken from the rotations after their signs are settled, and the path's handles
    // are turned before the tangents of the three body tracks are recomputed.
    RefreshKeyAngles(record.turnKeys, kNoNewKeys);
    TurnPathTangents(record, wayAt);
    for (int track : {part::Turn, part::Horizontal, part::Vertical})
        RecomputePartTangents(record, track, false);
}

// What no parent carries is placed by its own keys. The offsets to the parents stay, since these come along.
static void MoveProps(SkeletonRecord& record, const Matrix3& placement, int behind) {
    // Points and rotations are multiplied from the left here, as the host's row vectors want it,
    // unlike the engine's matrix * point above.
    const Quat turn(placement);
    for (PropRecord& prop : record.props) {
        for (std::size_t i = 0; i < prop.keys.records.size(); ++i) {
            if (prop.keys.track->keys[i].time <= behind) continue;
            PropKeyRecord& key = prop.keys.records.Edit(i);
            const Point3 place = Point3(key.points[0].x, key.points[0].y, key.points[0].z) * placement;
            for (int i = 0; i < 3; ++i) key.points[0][i] = place[i];
            key.rotations[0] = key.rotations[0] * Rotation{turn.x, turn.y, turn.z, turn.w};
        }
        prop.keys.EnforceQuatContinuity();
    }
}

void MoveMotion(SkeletonRecord& record, const Matrix& matrix) {
    const auto always = [&matrix](int) { return matrix; };
    // The 0 for now has no effect, since the way is the same at all times.
    MoveKeys(record, always, 0);
    Matrix3 world;
    Matrix4ToMatrix3SwapYZ(matrix, world);
    TransformFootsteps(record.footsteps, world);
    MoveProps(record, world, kWhole);
}

// A layer moves the body in the directions of the scene.
static void TurnOffsets(SkeletonRecord& layer, const Matrix& placement, int behind) {
    for (std::size_t i = 0; i < layer.horizontalKeys.records.size(); ++i) {
        if (layer.horizontalKeys.track->keys[i].time <= behind) continue;
        HorizontalKeyRecord& key = layer.horizontalKeys.records.Edit(i);
        Point way = key.position;
        // An offset has a direction but no place: w = 0 keeps the translation out. An offset of
        // length 3 keeps that length even when the placement moves the rig by 100. The key's own w
        // is put back afterwards.
        way.w = 0;
        way = placement * way;
        way.w = key.position.w;
        key.position = way;
    }
}

void TakeAlong(SkeletonRecord& record, const Matrix& matrix, int behind) {
    const auto always = [&matrix](int) { return matrix; };
    for (SkeletonRecord& layer : LayersOf(record)) MoveHeldPlaces(layer, always, behind);
    Matrix3 world;
    Matrix4ToMatrix3SwapYZ(matrix, world);
    MoveProps(record, world, behind);
    if (!record.freeForm) TransformFootsteps(record.footsteps, world, behind);
    for (SkeletonRecord& layer : LayersAbove(record)) TurnOffsets(layer, matrix, behind);
}

bool IsUpright(const Matrix3& placement) {
    constexpr float UPRIGHT = 1e-6f;
    // The third row is where the host's vertical axis goes. Its x and y are the sine of the tilt,
    // so the limit allows about a millionth of a radian.
    const Point3 up = placement.Row(2);
    return std::abs(up.x) < UPRIGHT && std::abs(up.y) < UPRIGHT;
}

// Place and heading. A deck that carries the rig may be tilted, which keys of the body on its feet can't be.
static Matrix3 WithoutTilt(const Matrix3& placement) {
    if (IsUpright(placement)) return placement;
    const Point3 x = placement.Row(0), y = placement.Row(1);
    // Uses both horizontal axes, so that a tilt of one doesn't shift the heading. For a plain turn
    // by 30 degrees the arguments are 2 sin 30 = 1 and 2 cos 30 = 1.73, which gives 30 again.
    Matrix3 upright = RotateZMatrix(std::atan2(x.y - y.x, x.x + y.y));
    upright.SetTranslation(placement.Translation());
    return upright;
}

void PlaceMotion(SkeletonRecord& record, const Matrix3& placement) {
    const Matrix matrix = Matrix3ToMatrix4SwapYZ(placement);
    MoveMotion(record, matrix);
    for (SkeletonRecord& layer : LayersAbove(record)) TurnOffsets(layer, matrix, kWhole);
}

// The rig stays where it is: its keys carry the placement from now on.
void CollapseMoveAllMode(KavMaster& rig) {
    if (!rig.records.record) return;
    SkeletonRecord& record = *rig.records.record;
    const Matrix3 world = GetPlacement(record), taken = WithoutTilt(world);
    // Chosen so that taken * rest is world again: the keys take the upright part and the rig keeps
    // the tilt. When nothing was taken off, the exact comparison gives a plain identity instead of
    // an inverse with rounding errors.
    const Matrix3 rest = taken.Equals(world, 0) ? Matrix3() : Inverse(taken) * world;
    PlaceMotion(record, taken);
    // Kept over the notification for the footprints, so that the steps below go on from the pose
    // that PlaceMotion left.
    const Matrix centre = record.comMatrix;
    if (record.footsteps.count > 0) TellChanged(GetNodeControl(rig, part::Footprints, 0));
    record.comMatrix = centre;
    PlaceOnCarrier(rig, rest);
    PlaceRecord(record, rest);
    // The frame and its inverse have to be set together, and before the followers' keys are solved
    // anew against the new placement.
    rig.placement.rigFrame = rest;
    rig.placement.rigFrameInverse = Inverse(rest);
    ForgetPose(rig);
    ResetFollowersKeys(record, rig, false);  // they stay where their objects are
}

}  // namespace kavel
