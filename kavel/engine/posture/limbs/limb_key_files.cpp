/*
 * Stores limb keys as a bare sequence of numbers and reads them back from current and older files.
 * Nothing marks the fields, so writers and readers must keep the same order, and a new field needs
 * a version check when read. A list goes through ReadLimbKeyList to ReadKey, which calls
 * HandFootPose and its DigitRecords and then ReadPivot. Old files have missing values derived or
 * defaulted, and their limb frame is turned into the present one unless the keys belong to a
 * layer.
 */
#include "kavel/engine/posture/limbs/limb_key_files.h"

#include <algorithm>

#include "kavel/engine/keys/file_reading.h"
#include "kavel/engine/keys/record_io.h"
#include "kavel/engine/math/euler_angles.h"
#include "kavel/engine/math/matrices.h"
#include "kavel/engine/math/quaternions.h"
#include "kavel/engine/posture/limbs/limb_kinematics.h"
#include "kavel/engine/posture/limbs/limb_target.h"
#include "kavel/engine/rig/footstep_phases.h"
#include "kavel/engine/rig/limb_record.h"
#include "kavel/engine/rig/structure_params.h"

namespace kavel {
namespace {

// From which version on a file holds what.
constexpr int kClavicleVersion = 1;
constexpr int kFootstepRotationVersion = 5;  // which also has five floats more, and only this one
constexpr int kSwivelVersion = 17;
constexpr int kPivotVersion = 24;
constexpr int kSecondDigitRotationVersion = 25;
constexpr int kAnkleTensionVersion = 26;  // before: the joined pivot means its opposite
constexpr int kNewFrameVersion = 43;
constexpr int kDigitLinksVersion = 51;
constexpr int kDigitAnglesVersion = 52;

// ReadJoints fills up to this many angles even for a limb that uses fewer, so a key needs room for
// them.
constexpr int kJoints = 4;

int JointCount(const LimbRecord& limb) {
    return std::clamp(limb.boxLinkCount, 0, kJoints);
}

// What a file stores beyond the angles of a limb has no place.
void ReadJoints(float joint[kJoints], int stored) {
    float unused;
    // Of six stored angles four are kept and two are read and dropped, which keeps the next field
    // in step. Asking RecordsAreGood stops the loop early on a broken file with a huge count.
    RecordReadFloats(joint, std::min(stored, kJoints));
    for (int i = kJoints; i < stored && RecordsAreGood(); ++i) RecordReadFloat(&unused);
}

// Needs key.ikTarget to be read already, since files without pivots take it for both. pivotLink
// may equal kMaxDigitLinks, whereas pivotDigit stops one short of kMaxDigits.
void ReadPivot(LimbKeyRecord& key) {
    const int version = CurrentFileVersion();
    if (version < kPivotVersion) {
        key.firstPivot = key.secondPivot = key.ikTarget;
        key.pivotLink = key.pivotDigit = key.solePivot = key.digitPivot = key.ikJoinedPivot = 0;
        return;
    }
    for (int* value : {&key.pivotLink, &key.pivotDigit, &key.solePivot, &key.digitPivot, &key.ikJoinedPivot})
        RecordReadInt(value);
    // Reached by versions 24 and 25 only, as older ones have returned above.
    if (version < kAnkleTensionVersion) key.ikJoinedPivot = !key.ikJoinedPivot;
    RecordReadQuat(key.firstPivot.Floats());
    RecordReadQuat(key.secondPivot.Floats());
    key.pivotDigit = std::clamp(key.pivotDigit, 0, kMaxDigits - 1);
    key.pivotLink = std::clamp(key.pivotLink, 0, kMaxDigitLinks);
}

void ReadKey(const LimbRecord& limb, LimbKeyRecord& key, int storedJoints, bool isLayer) {
    const int version = CurrentFileVersion();
    const int joints = JointCount(limb);
    const bool isOldFrame = version < kNewFrameVersion && !isLayer;
    Matrix toNewFrame;
    if (isOldFrame) toNewFrame = ComputeHandOffsetMatrix(limb);

    ReadJoints(key.joint, storedJoints);
    if (storedJoints < joints && !isLayer) {  // to which a layer adds nothing
        constexpr float kHorsePitch = -0.2f, kHorseYaw = -1.57f;
        key.joint[HorseAnkle] = kHorseAngle;
        key.joint[HorsePitch] = kHorsePitch;
        key.joint[HorseYaw] = kHorseYaw;
    }
    RecordReadFloats(key.upperRotation.Floats(), 4);
    if (isOldFrame) {
        const Rotation stored = key.upperRotation;
        key.upperRotation = MatrixMultiplyQuat(toNewFrame, stored);
        // A quaternion and its negative are the same rotation; aligning keeps the sign near the
        // stored one.
        key.upperRotation = Aligned(key.upperRotation, stored);
    }
    if (version >= kEulerVersion) RecordReadFloats(key.upperEuler.Floats(), 3);
    // Must be consumed though nothing uses them, or the clavicle would be read five floats too
    // early.
    if (version == kFootstepRotationVersion) {
        float unused[5];
        RecordReadFloats(unused, 5);
    }
    if (version >= kClavicleVersion) {
        RecordReadFloats(key.clavicle, 2);
        RecordReadInt(&key.ikSpace);
        RecordReadFloat(&key.ikBlend);
    }
    key.swivel = 0;
    if (version >= kSwivelVersion) RecordReadFloat(&key.swivel);

    RecordReadQuat(key.endPosition.Floats());
    RecordReadQuat(key.ikTarget.Floats());
    RecordReadQuat(key.pole.Floats());
    // With another number of stored angles both stay as read. The IK target isn't turned in either
    // case.
    if (isOldFrame && storedJoints == joints) {
        key.endPosition = toNewFrame * key.endPosition;
        key.pole = toNewFrame * key.pole;
    }
    RecordReadInt(&key.footstepPhase);
    RecordReadInt(&key.gait);
    key.pose.Read();
    ReadPivot(key);
    key.ikAnkleTension = 0;
    if (version >= kAnkleTensionVersion) RecordReadFloat(&key.ikAnkleTension);
}

}  // namespace

// A key doesn't say how many angles it has, so a lone one must be read for a limb with the same
// number. A list stores that number once.
void WriteLimbKeyRecord(const LimbRecord& limb, const LimbKeyRecord& key) {
    RecordWriteFloats(key.joint, JointCount(limb));
    RecordWriteFloats(key.upperRotation.Floats(), 4);
    RecordWriteFloats(key.upperEuler.Floats(), 3);
    RecordWriteFloats(key.clavicle, 2);
    RecordWriteInt(key.ikSpace);
    RecordWriteFloat(key.ikBlend);
    RecordWriteFloat(key.swivel);
    RecordWriteQuat(key.endPosition.Floats());
    RecordWriteQuat(key.ikTarget.Floats());
    RecordWriteQuat(key.pole.Floats());
    RecordWriteInt(key.footstepPhase);
    RecordWriteInt(key.gait);
    key.pose.Write(IsLegLimb(limb));
    for (int value : {key.pivotLink, key.pivotDigit, key.solePivot, key.digitPivot, key.ikJoinedPivot})
        RecordWriteInt(value);
    RecordWriteQuat(key.firstPivot.Floats());
    RecordWriteQuat(key.secondPivot.Floats());
    RecordWriteFloat(key.ikAnkleTension);
}

void WriteLimbKeyList(const LimbRecord& limb, const LimbKeyList& list) {
    RecordWriteInt(int(list.records.size()));
    RecordWriteInt(JointCount(limb));
    RecordWriteBool(list.eulerMode);
    RecordWriteInt(list.eulerOrder);
    RecordWriteBool(list.digitEulerMode);
    RecordWriteInt(list.digitEulerOrder);
    for (const LimbKeyRecord& key : list.records) WriteLimbKeyRecord(limb, key);
}

void ReadLimbKeyRecord(const LimbRecord& limb, LimbKeyRecord& key, bool isLayer) {
    ReadKey(limb, key, JointCount(limb), isLayer);
}

void ReadLimbKeyList(const LimbRecord& limb, LimbKeyList& list, bool isLayer) {
    const int version = CurrentFileVersion(), joints = JointCount(limb);
    // The two reads run from left to right, in the order in which WriteLimbKeyList wrote the
    // numbers.
    const int count = RecordReadInt(), storedJoints = RecordReadInt();
    list.eulerMode = list.eulerOrder = list.digitEulerMode = list.digitEulerOrder = 0;
    if (version >= kEulerVersion) {
        RecordReadBool(&list.eulerMode);
        RecordReadInt(&list.eulerOrder);
    }
    if (version >= kDigitAnglesVersion) {
        RecordReadBool(&list.digitEulerMode);
        RecordReadInt(&list.digitEulerOrder);
    }
    if (count < 0 || storedJoints < 0) RefuseRecords();

    ReadRecords(list.records, count, [&](LimbKeyRecord& key) { ReadKey(limb, key, storedJoints, isLayer); });
    // OnGround in the first record has no earlier record that could hold its touchdown, so it
    // becomes one.
    if (storedJoints == joints && !list.records.empty() && list.records[0].footstepPhase == OnGround)
        list.records.Edit(0).footstepPhase = TouchDown;
    horseLinkAdded = storedJoints != joints && joints == kJoints;
}

// The compact form keeps both rotations of link 0 and one bend each for links 1 and 2, ten floats
// in all. The full form has both rotations and three angles for each link. The flag after the
// rotations tells Read which angles follow.
void DigitRecord::Write(bool compact) const {
    const int count = compact ? 1 : kMaxDigitLinks;
    RecordWriteInt(count);
    for (int l = 0; l < count; ++l) {
        RecordWriteFloats(links[l].rotation.Floats(), 4);
        RecordWriteFloats(links[l].derivedRotation.Floats(), 4);
    }
    RecordWriteInt(compact);
    if (compact)
        for (int l : {1, 2}) RecordWriteFloat(GetBendAngle(l));
    else
        for (const Link& link : links) RecordWriteFloats(link.angles.Floats(), 3);
}

// Starts from a default digit, so what the file lacks doesn't keep an earlier value. A count out
// of range becomes 0, which keeps the loops from indexing past the links.
void DigitRecord::Read() {
    const int version = CurrentFileVersion();
    *this = DigitRecord();
    int count = version >= kDigitLinksVersion ? RecordReadInt() : 1;
    if (count < 0 || count > kMaxDigitLinks) {
        RefuseRecords();
        count = 0;
    }
    for (int l = 0; l < count; ++l) {
        RecordReadFloats(links[l].rotation.Floats(), 4);
        if (version >= kSecondDigitRotationVersion) RecordReadFloats(links[l].derivedRotation.Floats(), 4);
    }
    // The flag is read from version 52 on only; for older files the condition stops before it and
    // the bend angles follow directly.
    if (version >= kDigitAnglesVersion && RecordReadInt() == 0) {
        for (int l = 0; l < count; ++l) RecordReadFloats(links[l].angles.Floats(), 3);
        return;
    }
    for (int l : {1, 2}) {
        float angle = 0;
        RecordReadFloat(&angle);
        SetBendAngle(l, angle);
        if (version >= kDigitLinksVersion) continue;
        // Before version 51 only link 0 had its rotation in the file, so those of links 1 and 2
        // are built from their bends.
        const EulerAngles bend = {0, 0, angle};
        links[l].rotation = EulerToQuatAligned(links[l].rotation, bend, 0);
    }
}

void HandFootPose::Write(bool compactDigits) const {
    RecordWriteFloats(rotation.Floats(), 4);
    RecordWriteFloats(euler.Floats(), 3);
    RecordWriteFloats(footstepRotation.Floats(), 4);
    RecordWriteFloats(orientation.Floats(), 4);
    for (int i : {1, 2, 0}) RecordWriteFloat(angles[i]);
    for (const DigitRecord& digit : digits) digit.Write(compactDigits);
}

// Where the version lacks euler or footstepRotation, the pose keeps the value it had. The angles
// come in the order 1, 2, 0, as Write puts them.
void HandFootPose::Read() {
    const int version = CurrentFileVersion();
    RecordReadFloats(rotation.Floats(), 4);
    if (version >= kEulerVersion) RecordReadFloats(euler.Floats(), 3);
    if (version >= kFootstepRotationVersion) RecordReadFloats(footstepRotation.Floats(), 4);
    RecordReadFloats(orientation.Floats(), 4);
    for (int i : {1, 2, 0}) RecordReadFloat(&angles[i]);
    for (DigitRecord& digit : digits) digit.Read();
}

}  // namespace kavel
