/*
 * Interpolates the rotation keys of turn and pelvis at a key parameter, and reads and writes turn
 * records. The whole part of the parameter picks the segment and its fraction is the place between
 * the two keys. The list's eulerMode decides whether angles or quaternions are interpolated. The
 * shaping of the curve comes from list.track, so record i must stay beside key i of the track.
 */
#include "kavel/core/turn_keys.h"

#include <algorithm>
#include <cmath>

#include "kavel/core/interpolation.h"
#include "kavel/core/key_lists.h"
#include "kavel/core/matrices.h"
#include "kavel/core/quaternions.h"
#include "kavel/core/scalars.h"
#include "kavel/engine/limb_evaluation.h"
#include "kavel/engine/skeleton_record.h"
#include "kavel/files/record_io.h"

namespace kavel {
namespace {

// Records of earlier versions don't hold relativeRotation, and reading one leaves that field as it
// was.
constexpr int kFirstVersionWithRelativeRotation = 5;

// The keys around a key parameter; false outside the keys.
bool FindSegment(int count, float keyParameter, KeySegment* segment) {
    // The test is negated so that a NaN parameter fails too. An empty list fails for every
    // parameter.
    const float whole = std::floor(keyParameter);
    if (!(whole >= 0 && whole < float(count))) return false;
    // With 4 keys, 2.25 gives previous 1, first 2, second 3, following 3 and fraction 0.25. A
    // parameter of 3.5 still passes, but first and second are then both key 3.
    const int i = int(whole), last = count - 1;
    *segment = {std::max(i - 1, 0), i, std::min(i + 1, last), std::min(i + 2, last), keyParameter - whole};
    return true;
}

// Turn and pelvis keys are alike.
template <typename List>
void InterpolateRotation(const List& list, const KeySegment& segment, float rotation[4], float angles[3],
                         const float* fromAngles, const float* toAngles) {
    // Only the Euler branch is given the angles; after the quaternion branch they hold what the
    // caller had in them.
    const auto& keys = list.records;
    if (list.eulerMode)
        InterpolateEulerKeysBezier(*list.track, fromAngles, toAngles, list.eulerOrder, 0, segment, rotation,
                                   angles);
    else
        InterpolateTCBQuat(*list.track, keys[segment.previous].rotation, keys[segment.first].rotation,
                           keys[segment.second].rotation, keys[segment.following].rotation, 0, segment,
                           rotation);
}

}  // namespace

// Only the rotation of out, and in Euler mode its angles, are meant to change: support and
// relativeRotation are not taken from the keys.
bool InterpolateRotationList(const TurnKeyList& list, float keyParameter, TurnKeyRecord& out, bool tcb) {
    KeySegment segment;
    if (!FindSegment(int(list.records.size()), keyParameter, &segment)) return false;
    const TurnKeyRecord &from = list.records[segment.first], &to = list.records[segment.second];
    // Without tcb, a quaternion list is blended straight between its two keys and the outer keys
    // play no part. A list in Euler mode uses its curve whatever tcb says.
    if (tcb || list.eulerMode)
        InterpolateRotation(list, segment, out.rotation, out.eulers, from.eulers, to.eulers);
    else
        QuatSlerp(from.rotation, to.rotation, out.rotation, segment.fraction);
    return true;
}

bool InterpolateRotationListToMatrix(const TurnKeyList& list, float keyParameter, TurnKeyRecord& out,
                                     float m[16]) {
    if (!InterpolateRotationList(list, keyParameter, out, true)) return false;
    MatrixSetRotationFromQuat(out.rotation, m);
    return true;
}

// Mode 2 takes the segment that starts at key, the other modes the one that ends there. The list
// must have at least one key.
void InterpolateTurnHeading(const TurnKeyList& list, int key, int time, int mode, float* heading) {
    constexpr int kBehind = 2;
    const int last = int(list.records.size()) - 1;
    const int from = std::clamp(mode == kBehind ? key : key - 1, 0, last), to = std::min(from + 1, last);
    // Time is not clamped to the segment, so a time outside it extrapolates. The length is 0 at
    // the last key, and then the heading of from is used as it is.
    const int start = list.track->keys[from].time, length = list.track->keys[to].time - start;
    const float a = list.records[from].eulers[1], b = list.records[to].eulers[1];
    *heading = length > 0 ? a + ShortestAngleBetween(b, a) * float(time - start) / float(length) : a;
}

void UnwrapTurnHeadings(TurnKeyList& list) {
    for (std::size_t i = 1; i < list.records.size(); ++i) {
        const float before = list.records[i - 1].eulers[1];
        float& heading = list.records[i].eulers[1];
        while (heading - before > kPi) heading -= kTwoPi;
        while (before - heading > kPi) heading += kTwoPi;
    }
}

void QuatFromTwoAngles(float roll, float yaw, float q[4]) {
    Matrix m;
    EulerToMatrixReversed(yaw, 0, -roll, m);
    MatrixToQuat(m, q);
}

// Without keys the rotation is reset; with a parameter outside the keys the pose stays as it was.
// The hips are renewed in either case.
void UpdatePelvisAtTime(SkeletonRecord& record, int time) {
    const PelvisKeyList& list = record.pelvisKeys;
    PelvisKeyRecord& pose = record.pelvisCurrent;
    KeySegment segment;
    if (list.records.empty()) {
        pose.rotation = Rotation();
    } else if (FindSegment(int(list.records.size()), float(list.track->GetEasedKeyParameter(time, true)),
                           &segment)) {
        InterpolateRotation(list, segment, pose.rotation, pose.euler, list.records[segment.first].euler,
                            list.records[segment.second].euler);
    }
    UpdateHipAttachPoints(record);
}

// The order of the fields is the file's layout and must match ReadTurnKeyRecord.
void WriteTurnKeyRecord(const TurnKeyRecord& record) {
    RecordWriteQuat(record.eulers);
    for (float value : record.rotation.value) RecordWriteFloat(value);
    for (float value : record.relativeRotation.value) RecordWriteFloat(value);
    RecordWriteInt(record.support);
}

void ReadTurnKeyRecord(TurnKeyRecord& record) {
    RecordReadQuat(record.eulers);
    for (float& value : record.rotation.value) RecordReadFloat(&value);
    // Reading the field from an older file would consume the values after it, and support would
    // come from the wrong place.
    if (CurrentFileVersion() >= kFirstVersionWithRelativeRotation)
        for (float& value : record.relativeRotation.value) RecordReadFloat(&value);
    RecordReadInt(&record.support);
}

// The count comes first, so that a reader knows how many records follow. Key times are not among
// the values written here.
void WriteTurnKeyList(const TurnKeyList& list) {
    RecordWriteInt(int(list.records.size()));
    RecordWriteBool(list.eulerMode);
    RecordWriteInt(list.eulerOrder);
    for (const TurnKeyRecord& record : list.records) WriteTurnKeyRecord(record);
}

}  // namespace kavel
