// Operations of this folder that are not built yet. Each disappears from here when it is.
#include "platform/windows/unbuilt.h"

#include "kavel/engine/com_generation.h"
#include "kavel/engine/feet_on_footsteps.h"
#include "kavel/engine/footstep_com_keys.h"
#include "kavel/engine/footstep_frames.h"
#include "kavel/engine/footstep_leg_keys.h"
#include "kavel/engine/footstep_phases.h"
#include "kavel/engine/footstep_update.h"
#include "kavel/engine/forward_kinematics.h"
#include "kavel/engine/layer_collapse.h"
#include "kavel/engine/leg_generation.h"
#include "kavel/engine/limb_evaluation.h"
#include "kavel/engine/link_transforms.h"
#include "kavel/engine/motion_ranges.h"
#include "kavel/engine/node_posture.h"
#include "kavel/engine/part_accessors.h"
#include "kavel/engine/posture_evaluation.h"
#include "kavel/engine/skeleton_copies.h"
#include "kavel/engine/skeleton_record.h"
#include "kavel/engine/upper_body_generation.h"
#include "kavel/engine/vertical_key_heights.h"

namespace kavel {

SkeletonRecord::SkeletonRecord() {
    Unbuilt("SkeletonRecord::SkeletonRecord");
}

SkeletonRecord::~SkeletonRecord() = default;

ComSupport ComputeSupportComHeight(SkeletonRecord&, int, int, int) {
    Unbuilt("ComputeSupportComHeight");
    return {};
}

float GetComHeightFraction(SkeletonRecord&, int) {
    Unbuilt("GetComHeightFraction");
    return {};
}

void PlaceComOverSupport(SkeletonRecord&, int, const int[2]) {
    Unbuilt("PlaceComOverSupport");
}

void InsertComKeysAtTransition(SkeletonRecord&, int, int, const int[2], bool, int, int) {
    Unbuilt("InsertComKeysAtTransition");
}

void InsertAirborneComKeys(SkeletonRecord&, int, int) {
    Unbuilt("InsertAirborneComKeys");
}

void ShiftHorizontalKeysAhead(SkeletonRecord&) {
    Unbuilt("ShiftHorizontalKeysAhead");
}

void PlaceFootOnFootstep(LimbRecord&, const FootprintTrack&, int, int, int, int, FootContact&, int&, float[4],
                         float[4]) {
    Unbuilt("PlaceFootOnFootstep");
}

void TiltFootToFootstep(const FootprintTrack&, int, int, LimbRecord&, const float[16], float[4]) {
    Unbuilt("TiltFootToFootstep");
}

void PlaceLegOnFootstep(SkeletonRecord&, int, int, int, FootContact&, int&, float[4]) {
    Unbuilt("PlaceLegOnFootstep");
}

void PlaceLegsOnFootstepsAt(SkeletonRecord&, int, int) {
    Unbuilt("PlaceLegsOnFootstepsAt");
}

void SampleLegsOverTransitions(SkeletonRecord&, int) {
    Unbuilt("SampleLegsOverTransitions");
}

void StoreTurnKeyOffset(TurnKeyRecord&, int, const TurnKeyList&) {
    Unbuilt("StoreTurnKeyOffset");
}

void StoreHorizontalKeyPolar(HorizontalKeyRecord&, int, const HorizontalKeyList&, float, const TurnKeyList&) {
    Unbuilt("StoreHorizontalKeyPolar");
}

void StoreTurnKeyOffsets(TurnKeyList&, const TurnKeyList&) {
    Unbuilt("StoreTurnKeyOffsets");
}

void ReapplyTurnKeys(const SkeletonRecord&, TurnKeyList&, const TurnKeyList&) {
    Unbuilt("ReapplyTurnKeys");
}

void StoreHorizontalKeyPolars(HorizontalKeyList&, const HorizontalKeyList&, float, const TurnKeyList&) {
    Unbuilt("StoreHorizontalKeyPolars");
}

void ReapplyHorizontalKeys(const SkeletonRecord&, HorizontalKeyList&, const HorizontalKeyList&, float,
                           const TurnKeyList&) {
    Unbuilt("ReapplyHorizontalKeys");
}

void BuildFootstepMotionInScratch(SkeletonRecord&) {
    Unbuilt("BuildFootstepMotionInScratch");
}

void RefitComKeysToFootsteps(SkeletonRecord&) {
    Unbuilt("RefitComKeysToFootsteps");
}

void ReapplyComKeysToFootsteps(SkeletonRecord&) {
    Unbuilt("ReapplyComKeysToFootsteps");
}

void GetFootstepFrameAt(const FootprintTrack&, int, int, float[16]) {
    Unbuilt("GetFootstepFrameAt");
}

void InterpolateFootstepFrame(const FootprintTrack&, int, int, float[16]) {
    Unbuilt("InterpolateFootstepFrame");
}

float GetLowerFootstepHeightAt(const FootprintTrack&, int) {
    Unbuilt("GetLowerFootstepHeightAt");
    return {};
}

void FootstepKeyToWorld(LimbKeyRecord&, const FootprintTrack&, int, float, int) {
    Unbuilt("FootstepKeyToWorld");
}

void FootstepKeyFromWorld(LimbKeyRecord&, const FootprintTrack&, int, float, int) {
    Unbuilt("FootstepKeyFromWorld");
}

void UpdateLegKeyWorldFromBody(SkeletonRecord&, int, int) {
    Unbuilt("UpdateLegKeyWorldFromBody");
}

void UpdateLegKeyBodyFromWorld(SkeletonRecord&, int, int) {
    Unbuilt("UpdateLegKeyBodyFromWorld");
}

void UpdateLegKeyBodyRotation(SkeletonRecord&, int, int) {
    Unbuilt("UpdateLegKeyBodyRotation");
}

void UpdateLegKeysFromFootsteps(SkeletonRecord&, int, int) {
    Unbuilt("UpdateLegKeysFromFootsteps");
}

void AdaptLegKeysToFootsteps(SkeletonRecord&, int, int) {
    Unbuilt("AdaptLegKeysToFootsteps");
}

bool LegKeyHasIKBlend(const SkeletonRecord&, int, int) {
    Unbuilt("LegKeyHasIKBlend");
    return {};
}

void UpdateFootstepMotion(SkeletonRecord&, int, int) {
    Unbuilt("UpdateFootstepMotion");
}

void UpdateAllFootstepMotion(SkeletonRecord&) {
    Unbuilt("UpdateAllFootstepMotion");
}

void UpdateMotionRange(SkeletonRecord&) {
    Unbuilt("UpdateMotionRange");
}

void MakeRotationsContinuous(SkeletonRecord&) {
    Unbuilt("MakeRotationsContinuous");
}

float ComputeTransitionLean(const SkeletonRecord&, int, int, const float[3], const float[3], int) {
    Unbuilt("ComputeTransitionLean");
    return {};
}

float GetDirectionAngleInFrame(const float[3], const float[3], float, float) {
    Unbuilt("GetDirectionAngleInFrame");
    return {};
}

void SetLegStateFromTransition(SkeletonRecord&, int, int, const float[4], int) {
    Unbuilt("SetLegStateFromTransition");
}

void FitLegReachAtTransition(SkeletonRecord&, int, int, float) {
    Unbuilt("FitLegReachAtTransition");
}

void InsertMidSwingLegKeys(SkeletonRecord&, int, int) {
    Unbuilt("InsertMidSwingLegKeys");
}

void InsertLegKeysAfterTouchDown(SkeletonRecord&, int, int) {
    Unbuilt("InsertLegKeysAfterTouchDown");
}

void ShapeSwingLegKeys(SkeletonRecord&) {
    Unbuilt("ShapeSwingLegKeys");
}

void UpdatePlantedFootHeadings(SkeletonRecord&, int, int) {
    Unbuilt("UpdatePlantedFootHeadings");
}

void UpdateLegKeyWorldTargets(SkeletonRecord&, int, int, int) {
    Unbuilt("UpdateLegKeyWorldTargets");
}

void CurlToesForLowFeet(SkeletonRecord&) {
    Unbuilt("CurlToesForLowFeet");
}

void RecomputeLegKeyKneeAngles(SkeletonRecord&) {
    Unbuilt("RecomputeLegKeyKneeAngles");
}

void FlipLegKeysToKneeDirection(SkeletonRecord&) {
    Unbuilt("FlipLegKeysToKneeDirection");
}

void FindSwingKeyRange(const LimbKeyList&, int, int*, int*) {
    Unbuilt("FindSwingKeyRange");
}

int FindFootstepStartKey(const LimbKeyList&, int) {
    Unbuilt("FindFootstepStartKey");
    return {};
}

void InsertArmSwingKeys(SkeletonRecord&, int) {
    Unbuilt("InsertArmSwingKeys");
}

void InsertSpineAndHeadKeys(SkeletonRecord&, int) {
    Unbuilt("InsertSpineAndHeadKeys");
}

void GenerateTailSwayKeys(SkeletonRecord&) {
    Unbuilt("GenerateTailSwayKeys");
}

void UpdateVerticalKeyHeights(SkeletonRecord&, int, int) {
    Unbuilt("UpdateVerticalKeyHeights");
}

void UpdateVerticalKeysAndLegReach(SkeletonRecord&, int, int, int) {
    Unbuilt("UpdateVerticalKeysAndLegReach");
}

void ReapplyVerticalKeyHeights(SkeletonRecord&, int, int, bool) {
    Unbuilt("ReapplyVerticalKeyHeights");
}

void StampLegPhasesIntoVerticalKeys(SkeletonRecord&) {
    Unbuilt("StampLegPhasesIntoVerticalKeys");
}

void RemoveRedundantVerticalKeys(SkeletonRecord&) {
    Unbuilt("RemoveRedundantVerticalKeys");
}

void GetWidenedKeyRange(const SkeletonRecord&, int, int, int*, int*) {
    Unbuilt("GetWidenedKeyRange");
}

void KeyLayeredPostureOntoScratch(SkeletonRecord&, KavMaster*) {
    Unbuilt("KeyLayeredPostureOntoScratch");
}

void CopyLimbKeyIKFields(LimbRecord&, const LimbRecord&, int) {
    Unbuilt("CopyLimbKeyIKFields");
}

void CopySkeletonRecord(SkeletonRecord&, const SkeletonRecord&) {
    Unbuilt("CopySkeletonRecord");
}

void CopyBodyAndLegKeyLists(const SkeletonRecord&, SkeletonRecord&) {
    Unbuilt("CopyBodyAndLegKeyLists");
}

void CopyUpperBodyKeyLists(const SkeletonRecord&, SkeletonRecord&) {
    Unbuilt("CopyUpperBodyKeyLists");
}

void ExtractMotionRange(const SkeletonRecord&, SkeletonRecord&, int, int) {
    Unbuilt("ExtractMotionRange");
}

bool InsertMotionAtFootstep(SkeletonRecord&, SkeletonRecord&, int) {
    Unbuilt("InsertMotionAtFootstep");
    return {};
}

void AppendMotion(SkeletonRecord&, const SkeletonRecord&, SkeletonRecord&) {
    Unbuilt("AppendMotion");
}

void ReplaceMotionFromTime(SkeletonRecord&, const SkeletonRecord&, int) {
    Unbuilt("ReplaceMotionFromTime");
}

void RebuildMotionFromFootsteps(SkeletonRecord&, SkeletonRecord&, int) {
    Unbuilt("RebuildMotionFromFootsteps");
}

void MergeRegeneratedMotion(SkeletonRecord&, SkeletonRecord&, SkeletonRecord&, bool, bool) {
    Unbuilt("MergeRegeneratedMotion");
}

void MergeBodyAndLegsInRange(SkeletonRecord&, const SkeletonRecord&, const SkeletonRecord&, bool, bool) {
    Unbuilt("MergeBodyAndLegsInRange");
}

void MergeUpperBodyInRange(SkeletonRecord&, const SkeletonRecord&, const SkeletonRecord&) {
    Unbuilt("MergeUpperBodyInRange");
}

void CopyStructureAndPosture(SkeletonRecord&, const SkeletonRecord&, bool) {
    Unbuilt("CopyStructureAndPosture");
}

}  // namespace kavel
