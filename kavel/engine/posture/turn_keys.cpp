/*
 * Interpolates turn and pelvis rotations between keys, and keeps headings continuous from key to
 * key. A key parameter is first split into a segment, meaning four neighbouring keys and a
 * fraction, and the list's mode then decides between Euler Bezier and quaternion interpolation.
 * Both kinds of list share that path, while the plain heading works on key times instead. The
 * pelvis result is stored in the skeleton record before the hips are updated from it.
 */
#include "kavel/engine/posture/turn_keys.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include "kavel/engine/keys/interpolation.h"
#include "kavel/engine/keys/key_lists.h"
#include "kavel/engine/math/matrices.h"
#include "kavel/engine/math/quaternions.h"
#include "kavel/engine/math/scalars.h"
#include "kavel/engine/posture/limbs/limb_evaluation.h"
#include "kavel/engine/rig/skeleton_record.h"

namespace kavel {
namespace {

// The keys around a key parameter; false outside the keys.
bool FindSegment(int count, float keyParameter, KeySegment* segment) {
    // The range is tested on the float, before the cast to int, and in a form that NaN fails too.
    // With 4 keys, 2.25 gives keys 1, 2, 3, 3 and fraction 0.25: neighbours beyond an end repeat
    // the end key. An empty list fails for every parameter.
    const float whole = std::floor(keyParameter);
    if (!(whole >= 0 && whole < float(count))) return false;
    const int i = int(whole), last = count - 1;
    *segment = {std::max(i - 1, 0), i, std::min(i + 1, last), std::min(i + 2, last), keyParameter - whole};
    return true;
}

// Turn and pelvis keys are alike.
template <typename List>
void InterpolateRotation(const List& list, const KeySegment& segment, Rotation& rotation, float* angles,
                         const float* fromAngles, const float* toAngles) {
    // The angles come in as pointers because the two record types store them differently. They are
    // written only in Euler mode; the quaternion branch leaves them as they were.
    const auto& keys = list.records;
    if (list.eulerMode) {
        const RotationByAngles found = InterpolateEulerKeysBezier(
            *list.track, LoadVec(fromAngles), LoadVec(toAngles), list.eulerOrder, 0, segment);
        rotation = found.rotation;
        Store(found.angles, angles);
    } else {
        InterpolateTCBQuat(*list.track, keys[segment.previous].rotation, keys[segment.first].rotation,
                           keys[segment.second].rotation, keys[segment.following].rotation, 0, segment,
                           rotation);
    }
}

}  // namespace

// Euler mode wins over tcb: such a list takes the Bezier path even when tcb is false. Slerp is
// left for quaternion lists without tcb.
bool InterpolateRotationList(const TurnKeyList& list, float keyParameter, TurnKeyRecord& out, bool tcb) {
    KeySegment segment;
    if (!FindSegment(int(list.records.size()), keyParameter, &segment)) return false;
    const TurnKeyRecord &from = list.records[segment.first], &to = list.records[segment.second];
    if (tcb || list.eulerMode)
        InterpolateRotation(list, segment, out.rotation, out.eulers, from.eulers, to.eulers);
    else
        out.rotation = Slerp(from.rotation, to.rotation, segment.fraction);
    return true;
}

bool InterpolateRotationListToMatrix(const TurnKeyList& list, float keyParameter, TurnKeyRecord& out,
                                     Matrix& m) {
    if (!InterpolateRotationList(list, keyParameter, out, true)) return false;
    SetTurn(m, QuatToMatrix(out.rotation));
    return true;
}

void InterpolateTurnHeading(const TurnKeyList& list, int key, int time, int mode, float* heading) {
    constexpr int kBehind = 2;
    const int last = int(list.records.size()) - 1;
    // With 5 keys and key 3, mode 2 gives keys 3 to 4, other modes 2 to 3. At the last key both
    // ends coincide, the length is 0 and its heading is returned. The list must have a key, or the
    // clamp has no valid range. The time isn't clamped, so one outside the two keys extrapolates.
    const int from = std::clamp(mode == kBehind ? key : key - 1, 0, last), to = std::min(from + 1, last);
    const int start = list.track->keys[from].time, length = list.track->keys[to].time - start;
    const float a = list.records[from].eulers[BodyHeading], b = list.records[to].eulers[BodyHeading];
    *heading = length > 0 ? a + ShortestAngleBetween(b, a) * float(time - start) / float(length) : a;
}

// Headings that aren't finite become 0 first, since one of them would spoil each later key through
// the differences. The keys then go in ascending order, because each is compared with a neighbour
// that is already unwrapped. After 3.0, a heading of -3.0 differs by -6.0, whose remainder is
// 0.283, so it becomes 3.283.
void UnwrapTurnHeadings(TurnKeyList& list) {
    for (TurnKeyRecord& key : list.records.EditAll())
        if (!std::isfinite(key.eulers[BodyHeading])) key.eulers[BodyHeading] = 0;
    for (std::size_t i = 1; i < list.records.size(); ++i) {
        const double before = list.records[i - 1].eulers[BodyHeading];
        float& heading = list.records.Edit(i).eulers[BodyHeading];
        if (std::abs(heading - before) > kPi)
            heading = float(before + std::remainder(heading - before, 2 * std::numbers::pi));
    }
}

Rotation QuatFromTwoAngles(float roll, float yaw) {
    const Matrix m = EulerToMatrixReversed(yaw, 0, -roll);
    return MatrixToQuat(m);
}

// The angle goes in as roll, so it reaches the matrix negated, as the third Euler angle.
Rotation QuatFromHeading(float angle) {
    return QuatFromTwoAngles(angle, 0);
}

// Without keys the pelvis gets the default rotation; with keys but a parameter outside them it
// keeps its last one. The hips are updated in all cases, and must come after the rotation.
void UpdatePelvisAtTime(SkeletonRecord& record, int time) {
    const PelvisKeyList& list = record.pelvisKeys;
    PelvisKeyRecord& pose = record.pelvisCurrent;
    KeySegment segment;
    if (list.records.empty()) {
        pose.rotation = Rotation();
    } else if (FindSegment(int(list.records.size()), float(list.track->GetEasedKeyParameter(time, true)),
                           &segment)) {
        InterpolateRotation(list, segment, pose.rotation, pose.euler.Floats(),
                            list.records[segment.first].euler.Floats(),
                            list.records[segment.second].euler.Floats());
    }
    UpdateHipAttachPoints(record);
}

}  // namespace kavel
