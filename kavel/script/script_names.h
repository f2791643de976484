// The words that scripts and this library share: names of properties, keywords and options.
//
// They are compared by address with what a script hands over: `if (args[1] == names::absolute)`. Until the
// first redraw they are null and match nothing. Words that the host's runtime needs itself are its own:
// `n_pos`.
#pragma once

class Name;

// clang-format off
#define KAVEL_SCRIPT_NAMES(NAME) \
    /* keys */ \
    NAME(dynamicsBlend) NAME(ballisticTension) NAME(balanceFactor) NAME(ikBlend) NAME(ikSpace) \
    NAME(ikAnkleTension) NAME(ikJoinedPivot) NAME(ikPivotIndex) NAME(ikNumPivots) NAME(ikPivots) \
    NAME(headBlend) NAME(posSpace) NAME(rotSpace) \
    /* and their kinds */ \
    NAME(body) NAME(kavel) NAME(head) NAME(turning) NAME(prop) \
    /* new rigs */ \
    NAME(arms) NAME(trianglePelvis) NAME(triangleNeck) NAME(foreFeet) NAME(knuckles) NAME(shortThumb) \
    NAME(neckLinks) NAME(spineLinks) NAME(legLinks) NAME(tailLinks) NAME(ponytail1Links) \
    NAME(ponytail2Links) NAME(fingers) NAME(fingerLinks) NAME(toes) NAME(toeLinks) NAME(ankleAttach) \
    NAME(prop1Exists) NAME(prop2Exists) NAME(prop3Exists) NAME(forearmTwistLinks) \
    NAME(upperarmTwistLinks) NAME(thighTwistLinks) NAME(calfTwistLinks) NAME(horseTwistLinks) \
    /* rows of footsteps */ \
    NAME(numFootsteps) NAME(paramStrideWidth) NAME(paramStrideLength1) NAME(actualStrideHeight1) \
    NAME(cycle1) NAME(paramStrideLength2) NAME(actualStrideHeight2) NAME(cycle2) NAME(autoTiming) \
    NAME(interpTiming) NAME(alternate) NAME(multiInsertInTime) NAME(walk) NAME(jump) \
    /* orders of Euler angles */ \
    NAME(xyz) NAME(xzy) NAME(yzx) NAME(yxz) NAME(zxy) NAME(zyx) \
    /* motion flow */ \
    NAME(scripts) NAME(selSnippets) NAME(snippets) NAME(startFrame) NAME(endFrame) NAME(sourceStart) \
    NAME(destStart) NAME(sourceState) NAME(destState) NAME(note) NAME(probability) NAME(fromSnippet) \
    NAME(toSnippet) NAME(tranInfos) NAME(end) NAME(clipName) NAME(fileName) NAME(transitions) \
    NAME(randomStartProbability) NAME(startPos) NAME(startRot) NAME(activeScript) NAME(tranIndices) \
    NAME(incGlobals) \
    /* footsteps */ \
    NAME(edgeSel) NAME(side) NAME(duration) \
    /* nodes and their transforms */ \
    NAME(limb) NAME(link) NAME(absolute) \
    /* conversions and segments */ \
    NAME(keyPerFrame) NAME(flattenToZ) \
    /* loading motion */ \
    NAME(matchFileStruct) NAME(zeroHgt) NAME(loadTavoObjects) NAME(promptForDuplicates) \
    NAME(retargetHeight) NAME(retargetLimbSizes) NAME(scaleIKObjectSize) NAME(loadSubAnimControllers) \
    NAME(loadSelectedTavoObjects) NAME(loadSelectedSubAnimControllers) \
    /* copies */ \
    NAME(copytype) NAME(posture) NAME(pose) NAME(track) NAME(snapview) NAME(snapauto) NAME(snapnone) \
    NAME(pstdefault) NAME(pstcopied) NAME(pstinterp) \
    /* saving motion */ \
    NAME(saveSubAnimControllers) NAME(saveTavoObjects) NAME(saveSelectedSubAnimControllers) \
    NAME(saveSelectedTavoObjects) \
    /* the mixer */ \
    NAME(balanceMute) NAME(balanceLateralRatio) NAME(balancePropagation) NAME(numTrackgroups) \
    NAME(mixType) NAME(rawmix) NAME(mixdown) NAME(numTracks) NAME(numClips) NAME(numTransClips) \
    NAME(mute) NAME(solo) NAME(tracktype) NAME(transPreserveHgt) NAME(transtrack) NAME(layertrack) \
    NAME(orgstart) NAME(orgend) NAME(trimstart) NAME(trimend) NAME(globstart) NAME(globend) NAME(isTavo) \
    NAME(tavoMapFile) NAME(velocityBlends) NAME(subBlendNodes) NAME(subBlendNodesParents) NAME(transYaw) \
    NAME(transPitch) NAME(transRoll) NAME(transYawAngle) NAME(transPitchAngle) NAME(transRollAngle) \
    NAME(transX) NAME(transY) NAME(transZ) NAME(transInpt) NAME(transAngle) NAME(transFocus) \
    NAME(transRolling) NAME(transEasein) NAME(transEaseout) NAME(prevTransOutpt) NAME(prevTransRolling) \
    NAME(numWeights) NAME(numTimeWarps) NAME(focusAuto) NAME(focusCom) NAME(focusLftFoot) \
    NAME(focusRgtFoot) NAME(focusBthFeet) NAME(tavoFilter)
// clang-format on

namespace kavel {

namespace names {
#define DECLARE_NAME(name) inline Name* name = nullptr;
KAVEL_SCRIPT_NAMES(DECLARE_NAME)
#undef DECLARE_NAME
}  // namespace names

void InternScriptNames();  // fills them; once, when the script runtime has started

}  // namespace kavel
