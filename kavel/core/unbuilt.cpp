// Operations of this folder that are not built yet. Each disappears from here when it is.
#include "platform/windows/unbuilt.h"

#include "kavel/core/chain_keys.h"
#include "kavel/core/chain_kinematics.h"
#include "kavel/core/key_lists.h"
#include "kavel/core/key_records.h"
#include "kavel/core/knee_tools.h"
#include "kavel/core/limb_key_evaluation.h"
#include "kavel/core/limb_key_files.h"
#include "kavel/core/limb_key_splicing.h"
#include "kavel/core/limb_key_upkeep.h"
#include "kavel/core/prop_keys.h"
#include "kavel/core/turn_keys.h"

namespace kavel {

void WriteChainKeyRecord(const ChainKeyRecord&, int) {
    Unbuilt("WriteChainKeyRecord");
}

void ReadChainKeyRecord(ChainKeyRecord&, int, bool, int) {
    Unbuilt("ReadChainKeyRecord");
}

void RemoveKneeWobble(LimbRecord&, KneeWobbleSearch) {
    Unbuilt("RemoveKneeWobble");
}

std::vector<int> CollectKneeWobbleTimes(const LimbRecord&, KneeWobbleSearch) {
    Unbuilt("CollectKneeWobbleTimes");
    return {};
}

std::vector<int> CollectKneeExtensionTimes(const LimbRecord&, int, int, float) {
    Unbuilt("CollectKneeExtensionTimes");
    return {};
}

void FixKneeExtension(SkeletonRecord&, LimbRecord&, int, int, float) {
    Unbuilt("FixKneeExtension");
}

void FixKneeExtensionAtKey(SkeletonRecord&, LimbRecord&, float, int) {
    Unbuilt("FixKneeExtensionAtKey");
}

void EvaluateLimbAtTime(const SkeletonRecord&, LimbRecord&, int) {
    Unbuilt("EvaluateLimbAtTime");
}

void InterpolateLimbKeyScalars(const LimbKeyList&, int, float[2]) {
    Unbuilt("InterpolateLimbKeyScalars");
}

bool EvaluateLimbTargetAtTime(const SkeletonRecord&, const LimbRecord&, int, float[4], float[4]) {
    Unbuilt("EvaluateLimbTargetAtTime");
    return {};
}

bool EvaluateLimbEndAtTime(const SkeletonRecord&, const LimbRecord&, int, float[4]) {
    Unbuilt("EvaluateLimbEndAtTime");
    return {};
}

bool InterpolateLimbEndAtKeyIndex(const LimbKeyList&, double, float[4]) {
    Unbuilt("InterpolateLimbEndAtKeyIndex");
    return {};
}

bool GetLimbKeySegment(const SkeletonRecord&, int, int, KeySegment*) {
    Unbuilt("GetLimbKeySegment");
    return {};
}

bool IsLimbKeyBodySpaceAtTime(const SkeletonRecord&, const LimbRecord&, int) {
    Unbuilt("IsLimbKeyBodySpaceAtTime");
    return {};
}

bool LimbKeyIKStateDiffers(const LimbKeyRecord&, const LimbKeyRecord&) {
    Unbuilt("LimbKeyIKStateDiffers");
    return {};
}

void WriteLimbKeyRecord(const LimbRecord&, const LimbKeyRecord&) {
    Unbuilt("WriteLimbKeyRecord");
}

void WriteLimbKeyList(const LimbRecord&, const LimbKeyList&) {
    Unbuilt("WriteLimbKeyList");
}

void ReadLimbKeyRecord(const LimbRecord&, LimbKeyRecord&, bool) {
    Unbuilt("ReadLimbKeyRecord");
}

void ReadLimbKeyList(const LimbRecord&, LimbKeyList&, bool) {
    Unbuilt("ReadLimbKeyList");
}

void SpliceLimbKeysAt(const LimbKeyList&, LimbKeyList&, int) {
    Unbuilt("SpliceLimbKeysAt");
}

int FindLimbKeySpliceIndex(const LimbKeyList&, int) {
    Unbuilt("FindLimbKeySpliceIndex");
    return {};
}

void ExtractLimbKeysInRange(const LimbKeyList&, LimbKeyList&, int, int, int) {
    Unbuilt("ExtractLimbKeysInRange");
}

void AppendLimbKeysShifted(LimbKeyList&, const LimbKeyList&, const float[3]) {
    Unbuilt("AppendLimbKeysShifted");
}

void ClearLimbLinkKeys(SkeletonRecord&, int, std::uint32_t) {
    Unbuilt("ClearLimbLinkKeys");
}

void UpdateLimbKeyTypes(LimbKeyList&) {
    Unbuilt("UpdateLimbKeyTypes");
}

void AssignLimbKeyBody(LimbKeyRecord&, const LimbKeyRecord&) {
    Unbuilt("AssignLimbKeyBody");
}

bool ComputeLimbPivotTangents(LimbKeyList&, int, int, TangentSides, bool, bool) {
    Unbuilt("ComputeLimbPivotTangents");
    return {};
}

void DigitRecord::ResetRotations() {
    Unbuilt("DigitRecord::ResetRotations");
}

void DigitRecord::ResetAngles() {
    Unbuilt("DigitRecord::ResetAngles");
}

void DigitRecord::RotateLink(int, int, float) {
    Unbuilt("DigitRecord::RotateLink");
}

void DigitRecord::AddToChannel(int, float) {
    Unbuilt("DigitRecord::AddToChannel");
}

void DigitRecord::Write(bool) const {
    Unbuilt("DigitRecord::Write");
}

void DigitRecord::Read() {
    Unbuilt("DigitRecord::Read");
}

void HandFootPose::Write(bool) const {
    Unbuilt("HandFootPose::Write");
}

void HandFootPose::Read() {
    Unbuilt("HandFootPose::Read");
}

void HeadKeyRecord::Write(int) const {
    Unbuilt("HeadKeyRecord::Write");
}

void HeadKeyRecord::Read(int, bool, int) {
    Unbuilt("HeadKeyRecord::Read");
}

void LimbKeyList::EnforceQuatContinuity() {
    Unbuilt("LimbKeyList::EnforceQuatContinuity");
}

void LimbKeyList::EnforceQuatContinuityNear(int, int) {
    Unbuilt("LimbKeyList::EnforceQuatContinuityNear");
}

void LimbKeyList::EnforceLinkQuatContinuity() {
    Unbuilt("LimbKeyList::EnforceLinkQuatContinuity");
}

void LimbKeyList::EnforceLinkQuatContinuityInRange(int, int) {
    Unbuilt("LimbKeyList::EnforceLinkQuatContinuityInRange");
}

void HeadKeyList::EnforceQuatContinuity() {
    Unbuilt("HeadKeyList::EnforceQuatContinuity");
}

void HeadKeyList::Write(int) const {
    Unbuilt("HeadKeyList::Write");
}

void EvaluatePropAtTime(const PropKeyList&, int, PropKeyRecord&) {
    Unbuilt("EvaluatePropAtTime");
}

void GetPropPlacementForParent(const SkeletonRecord&, const PropKeyRecord&, int, float[4], float[4]) {
    Unbuilt("GetPropPlacementForParent");
}

void ComputePropParentOffsetsEx(const SkeletonRecord&, PropKeyRecord&, bool) {
    Unbuilt("ComputePropParentOffsetsEx");
}

}  // namespace kavel
