// Operations of this folder that are not built yet. Each disappears from here when it is.
#include "platform/windows/unbuilt.h"

#include "kavel/engine/euler_values.h"
#include "kavel/engine/footstep_phases.h"
#include "kavel/engine/forward_kinematics.h"
#include "kavel/engine/limb_evaluation.h"
#include "kavel/engine/link_transforms.h"
#include "kavel/engine/node_posture.h"
#include "kavel/engine/part_accessors.h"
#include "kavel/engine/posture_evaluation.h"
#include "kavel/engine/skeleton_record.h"

namespace kavel {

SkeletonRecord::SkeletonRecord() {
    Unbuilt("SkeletonRecord::SkeletonRecord");
}

SkeletonRecord::~SkeletonRecord() = default;

bool IsFreeFormAtTime(const SkeletonRecord& record, int) {
    Unbuilt("IsFreeFormAtTime");
    return record.freeForm != 0;
}

void RefreshLimbEulerValues(const LimbKeyList&, LimbKeyRecord&, int) {
    Unbuilt("RefreshLimbEulerValues");
}

void RefreshDigitEulerValues(const LimbKeyList&, LimbKeyRecord&, int) {
    Unbuilt("RefreshDigitEulerValues");
}

void RefreshChainEulerValues(const ChainKeyList&, ChainKeyRecord&, int, int) {
    Unbuilt("RefreshChainEulerValues");
}

void RefreshHeadNeckEulerValues(const HeadKeyList&, HeadKeyRecord&, int) {
    Unbuilt("RefreshHeadNeckEulerValues");
}

void RefreshPelvisEulerValues(const PelvisKeyList&, PelvisKeyRecord&, int) {
    Unbuilt("RefreshPelvisEulerValues");
}

void RefreshTurnEulerValues(const TurnKeyList&, TurnKeyRecord&, int) {
    Unbuilt("RefreshTurnEulerValues");
}

void RunForwardKinematics(SkeletonRecord&, bool) {
    Unbuilt("RunForwardKinematics");
}

void UpdateComHostMatrix(SkeletonRecord&) {
    Unbuilt("UpdateComHostMatrix");
}

void UpdatePelvisMatrix(SkeletonRecord&) {
    Unbuilt("UpdatePelvisMatrix");
}

void RunChainForwardKinematics(ChainRecord&) {
    Unbuilt("RunChainForwardKinematics");
}

void RunLimbForwardKinematics(LimbRecord&, const float[16], bool) {
    Unbuilt("RunLimbForwardKinematics");
}

void RunHandFootForwardKinematics(LimbRecord&, const float[16], const float[4]) {
    Unbuilt("RunHandFootForwardKinematics");
}

void RunHeadForwardKinematics(SkeletonRecord&) {
    Unbuilt("RunHeadForwardKinematics");
}

void RunPropForwardKinematics(PropRecord&, SkeletonRecord&) {
    Unbuilt("RunPropForwardKinematics");
}

void RunXtraForwardKinematics(SkeletonRecord&) {
    Unbuilt("RunXtraForwardKinematics");
}

void UpdateLinkBoxMatrix(DigitLink&, bool) {
    Unbuilt("UpdateLinkBoxMatrix");
}

void UpdateHandFootBaseMatrix(HandFootRecord&, bool) {
    Unbuilt("UpdateHandFootBaseMatrix");
}

void UpdateLimbLinkBoxes(SkeletonRecord&) {
    Unbuilt("UpdateLimbLinkBoxes");
}

float ComputeLegLengths(SkeletonRecord&) {
    Unbuilt("ComputeLegLengths");
    return {};
}

void GetLinkTransform(SkeletonRecord&, int, int, Matrix3&) {
    Unbuilt("GetLinkTransform");
}

void SetLinkTransform(SkeletonRecord&, int, int, const Matrix3&) {
    Unbuilt("SetLinkTransform");
}

void SetLinkRotation(SkeletonRecord&, int, int, const float[4]) {
    Unbuilt("SetLinkRotation");
}

void SetLimbEndTarget(SkeletonRecord&, int, const float[3]) {
    Unbuilt("SetLimbEndTarget");
}

void GetLinkDrawMatrix(SkeletonRecord&, int, int, float[16]) {
    Unbuilt("GetLinkDrawMatrix");
}

void GetLinkEngineMatrix(const SkeletonRecord&, int, int, float[16]) {
    Unbuilt("GetLinkEngineMatrix");
}

void ComputeGroundLevel(SkeletonRecord&, int) {
    Unbuilt("ComputeGroundLevel");
}

void MatrixToHostMatrix3(const float[16], Matrix3&) {
    Unbuilt("MatrixToHostMatrix3");
}

void HostMatrix3ToMatrix(float[16], const Matrix3&) {
    Unbuilt("HostMatrix3ToMatrix");
}

void StripScale(Matrix3&, const Matrix3&) {
    Unbuilt("StripScale");
}

void SetClavicleFromNodeMatrix(SkeletonRecord&, int, const float[16]) {
    Unbuilt("SetClavicleFromNodeMatrix");
}

void SetHeadFromNodeMatrix(SkeletonRecord&, const float[16]) {
    Unbuilt("SetHeadFromNodeMatrix");
}

void SetPelvisFromNodeMatrix(SkeletonRecord&, const float[16]) {
    Unbuilt("SetPelvisFromNodeMatrix");
}

void SetLimbLinkFromNodeMatrix(LimbRecord&, int, const float[16]) {
    Unbuilt("SetLimbLinkFromNodeMatrix");
}

void SetChainLinkFromNodeMatrix(ChainRecord&, int, const float[16]) {
    Unbuilt("SetChainLinkFromNodeMatrix");
}

void SetHandFootFromNodeMatrix(LimbRecord&, const float[16], const float[16]) {
    Unbuilt("SetHandFootFromNodeMatrix");
}

void SetDigitLinkFromNodeMatrix(HandFootRecord&, DigitChain&, int, DigitRecord&, const float[16]) {
    Unbuilt("SetDigitLinkFromNodeMatrix");
}

void EvaluatePosture(SkeletonRecord&, int, int) {
    Unbuilt("EvaluatePosture");
}

void EvaluateComAndSpine(SkeletonRecord&, int) {
    Unbuilt("EvaluateComAndSpine");
}

void EvaluateLegsAndComHeight(SkeletonRecord&, int, int) {
    Unbuilt("EvaluateLegsAndComHeight");
}

void EvaluateComTracks(SkeletonRecord&, int) {
    Unbuilt("EvaluateComTracks");
}

void EvaluatePelvisKeys(SkeletonRecord&, int) {
    Unbuilt("EvaluatePelvisKeys");
}

void EvaluateSpine(SkeletonRecord&, int) {
    Unbuilt("EvaluateSpine");
}

void EvaluateTail(SkeletonRecord&, int) {
    Unbuilt("EvaluateTail");
}

void EvaluatePonytails(SkeletonRecord&, int) {
    Unbuilt("EvaluatePonytails");
}

void EvaluateXtras(SkeletonRecord&, int) {
    Unbuilt("EvaluateXtras");
}

void EvaluateProps(SkeletonRecord&, int) {
    Unbuilt("EvaluateProps");
}

void EvaluateHeadAndNeck(SkeletonRecord&, int, bool) {
    Unbuilt("EvaluateHeadAndNeck");
}

void OffsetComPosition(SkeletonRecord&, float, float, float, int) {
    Unbuilt("OffsetComPosition");
}

void SetComPosition(SkeletonRecord&, float, float, float, int) {
    Unbuilt("SetComPosition");
}

void SetComHeading(SkeletonRecord&, float, int) {
    Unbuilt("SetComHeading");
}

void ComputeBalanceOffset(SkeletonRecord&, int) {
    Unbuilt("ComputeBalanceOffset");
}

void GetBalancedComPosition(SkeletonRecord&, int, float[3]) {
    Unbuilt("GetBalancedComPosition");
}

float ComputeFigureHeight(const SkeletonRecord&) {
    Unbuilt("ComputeFigureHeight");
    return {};
}

void EvaluateLegs(SkeletonRecord&, int, int, LimbPass) {
    Unbuilt("EvaluateLegs");
}

void EvaluateArms(SkeletonRecord&, int, LimbPass) {
    Unbuilt("EvaluateArms");
}

void EvaluateLegsInObjectSpace(SkeletonRecord&, int, int, LimbPass) {
    Unbuilt("EvaluateLegsInObjectSpace");
}

void EvaluateArmsInObjectSpace(SkeletonRecord&, int, LimbPass) {
    Unbuilt("EvaluateArmsInObjectSpace");
}

void EvaluateLimbInObjectSpace(SkeletonRecord&, LimbRecord&, int, int) {
    Unbuilt("EvaluateLimbInObjectSpace");
}

void UpdateClavicleMatrices(SkeletonRecord&) {
    Unbuilt("UpdateClavicleMatrices");
}

void UpdateHipAttachPoints(SkeletonRecord&) {
    Unbuilt("UpdateHipAttachPoints");
}

}  // namespace kavel
