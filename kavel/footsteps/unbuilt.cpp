// Operations of this folder that are not built yet. Each disappears from here when it is.
#include "platform/windows/unbuilt.h"

#include "kavel/footsteps/airborne_dynamics.h"
#include "kavel/footsteps/creation_settings.h"
#include "kavel/footsteps/footstep_generation.h"
#include "kavel/footsteps/footsteps_from_keys.h"
#include "kavel/footsteps/ground_geometry.h"
#include "kavel/footsteps/limb_key_solving.h"
#include "kavel/plugin/master.h"

namespace kavel {

// Footsteps: creation, keys, changes of many.

int KavMaster::GetFSAppendState() {
    Unbuilt("IKavMaster::GetFSAppendState");
    return 0;
}

void KavMaster::SetFSAppendState(int state) {
    Unbuilt("IKavMaster::SetFSAppendState");
}

int KavMaster::GetFSCreateState() {
    Unbuilt("IKavMaster::GetFSCreateState");
    return 0;
}

void KavMaster::SetFSCreateState(int state) {
    Unbuilt("IKavMaster::SetFSCreateState");
}

int KavMaster::GetFSGaitMode() {
    Unbuilt("IKavMaster::GetFSGaitMode");
    return 0;
}

int KavMaster::AddFootprint(Point3 position, float heading, Matrix3 matrix, int where) {
    Unbuilt("IKavMaster::AddFootprint");
    return 0;
}

void KavMaster::AddMultipleFootprints(MultFprintParams& parameters) {
    Unbuilt("IKavMaster::AddMultipleFootprints");
}

void KavMaster::NewFootprintKeys() {
    Unbuilt("IKavMaster::NewFootprintKeys");
}

void KavMaster::BendFootprints(float angle) {
    Unbuilt("IKavMaster::BendFootprints");
}

void KavMaster::ScaleFootprints(float factor) {
    Unbuilt("IKavMaster::ScaleFootprints");
}

void KavMaster::ApplyPendingFootstepChanges() {
    Unbuilt("KavMaster::ApplyPendingFootstepChanges");
}

void KavMaster::UnifyMotion(int start, int end, bool quiet) {
    Unbuilt("KavMaster::UnifyMotion");
}

void GenerateFootstepAnimation(SkeletonRecord&) {
    Unbuilt("GenerateFootstepAnimation");
}

void RecomputeFootstepMotion(SkeletonRecord&, bool, int, int) {
    Unbuilt("RecomputeFootstepMotion");
}

void GenerateComKeysFromSegments(SkeletonRecord&) {
    Unbuilt("GenerateComKeysFromSegments");
}

void GenerateSegmentKeys(SkeletonRecord&, int, int) {
    Unbuilt("GenerateSegmentKeys");
}

bool IsSegmentKeyPoint(const SkeletonRecord&, int, int, int) {
    Unbuilt("IsSegmentKeyPoint");
    return {};
}

void ComputeSupportHeadings(SkeletonRecord&) {
    Unbuilt("ComputeSupportHeadings");
}

void LoadSegmentStepPositions(SkeletonRecord&, int, int[2], int[2], float[2][4]) {
    Unbuilt("LoadSegmentStepPositions");
}

void SetSegmentHeading(SkeletonRecord&, int, const int[2]) {
    Unbuilt("SetSegmentHeading");
}

void UpdateAnimationAfterFootstepEdit(SkeletonRecord&, bool) {
    Unbuilt("UpdateAnimationAfterFootstepEdit");
}

void UpdateActiveFootsteps(SkeletonRecord&) {
    Unbuilt("UpdateActiveFootsteps");
}

int UpdateFootstepFromLegKey(SkeletonRecord&, int, int) {
    Unbuilt("UpdateFootstepFromLegKey");
    return {};
}

void UpdateFootstepsFromLegKeys(SkeletonRecord&) {
    Unbuilt("UpdateFootstepsFromLegKeys");
}

void GetFootGroundPointAtKey(SkeletonRecord&, int, int, float[3]) {
    Unbuilt("GetFootGroundPointAtKey");
}

void ConvertLegKeyToObjectSpace(SkeletonRecord&, int, int) {
    Unbuilt("ConvertLegKeyToObjectSpace");
}

void RegenerateLegFootstepKeys(SkeletonRecord&) {
    Unbuilt("RegenerateLegFootstepKeys");
}

void ResolveLegKeys(SkeletonRecord&) {
    Unbuilt("ResolveLegKeys");
}

void ResolveArmKeys(SkeletonRecord&) {
    Unbuilt("ResolveArmKeys");
}

}  // namespace kavel
