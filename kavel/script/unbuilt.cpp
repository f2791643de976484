// Operations of this folder that are not built yet. Each disappears from here when it is.
#include "platform/windows/unbuilt.h"

#include "kavel/script/footstep_parameters_value.h"
#include "kavel/script/motion_values.h"
#include "kavel/script/struct_globals.h"
#include "platform/host/script/function.h"

namespace kavel {
namespace {

// Functions of scripts. A line goes when its function is built.
Primitive laterPrimitives[] = {
    {"copyPosture", "kavel", [](Value**, int) -> Value* { return Unbuilt("copyPosture"), &undefined; }, 0},
    {"pastePosture", "kavel", [](Value**, int) -> Value* { return Unbuilt("pastePosture"), &undefined; }, 0},
    {"deleteAllCopies", "kavel",
     [](Value**, int) -> Value* { return Unbuilt("deleteAllCopies"), &undefined; }, 0},
    {"numCopies", "kavel", [](Value**, int) -> Value* { return Unbuilt("numCopies"), &undefined; },
     Primitive::READS_ONLY},
    {"deleteCopy", "kavel", [](Value**, int) -> Value* { return Unbuilt("deleteCopy"), &undefined; }, 0},
    {"getCopyName", "kavel", [](Value**, int) -> Value* { return Unbuilt("getCopyName"), &undefined; },
     Primitive::READS_ONLY},
    {"setCopyName", "kavel", [](Value**, int) -> Value* { return Unbuilt("setCopyName"), &undefined; }, 0},
    {"numCopyCollections", "kavel",
     [](Value**, int) -> Value* { return Unbuilt("numCopyCollections"), &undefined; }, Primitive::READS_ONLY},
    {"getCopyCollection", "kavel",
     [](Value**, int) -> Value* { return Unbuilt("getCopyCollection"), &undefined; }, Primitive::READS_ONLY},
    {"createCopyCollection", "kavel",
     [](Value**, int) -> Value* { return Unbuilt("createCopyCollection"), &undefined; }, 0},
    {"deleteCopyCollection", "kavel",
     [](Value**, int) -> Value* { return Unbuilt("deleteCopyCollection"), &undefined; }, 0},
    {"deleteAllCopyCollections", "kavel",
     [](Value**, int) -> Value* { return Unbuilt("deleteAllCopyCollections"), &undefined; }, 0},
    {"copyKavPosture", "kavel", [](Value**, int) -> Value* { return Unbuilt("copyKavPosture"), &undefined; },
     0},
    {"copyKavPose", "kavel", [](Value**, int) -> Value* { return Unbuilt("copyKavPose"), &undefined; }, 0},
    {"copyKavTrack", "kavel", [](Value**, int) -> Value* { return Unbuilt("copyKavTrack"), &undefined; }, 0},
    {"pasteKavPosture", "kavel",
     [](Value**, int) -> Value* { return Unbuilt("pasteKavPosture"), &undefined; }, 0},
    {"pasteKavPose", "kavel", [](Value**, int) -> Value* { return Unbuilt("pasteKavPose"), &undefined; }, 0},
    {"pasteKavTrack", "kavel", [](Value**, int) -> Value* { return Unbuilt("pasteKavTrack"), &undefined; },
     0},
    {"pastePostureToXtras", "kavel",
     [](Value**, int) -> Value* { return Unbuilt("pastePostureToXtras"), &undefined; }, 0},
    {"pasteTrackToXtras", "kavel",
     [](Value**, int) -> Value* { return Unbuilt("pasteTrackToXtras"), &undefined; }, 0},
    {"setCurrentCopyCollection", "kavel",
     [](Value**, int) -> Value* { return Unbuilt("setCurrentCopyCollection"), &undefined; }, 0},
    {"setAnimationRange", "themixer",
     [](Value**, int) -> Value* { return Unbuilt("setAnimationRange"), &undefined; }, 0},
    {"zoomExtents", "themixer", [](Value**, int) -> Value* { return Unbuilt("zoomExtents"), &undefined; }, 0},
    {"updateDisplay", "themixer", [](Value**, int) -> Value* { return Unbuilt("updateDisplay"), &undefined; },
     0},
    {"addMixerToDisplay", "themixer",
     [](Value**, int) -> Value* { return Unbuilt("addMixerToDisplay"), &undefined; }, 0},
    {"removeMixerFromDisplay", "themixer",
     [](Value**, int) -> Value* { return Unbuilt("removeMixerFromDisplay"), &undefined; }, 0},
    {"showMixer", "themixer", [](Value**, int) -> Value* { return Unbuilt("showMixer"), &undefined; }, 0},
    {"hideMixer", "themixer", [](Value**, int) -> Value* { return Unbuilt("hideMixer"), &undefined; }, 0},
    {"toggleMixer", "themixer", [](Value**, int) -> Value* { return Unbuilt("toggleMixer"), &undefined; }, 0},
    {"numTavoMixers", "themixer", [](Value**, int) -> Value* { return Unbuilt("numTavoMixers"), &undefined; },
     Primitive::READS_ONLY},
    {"getTavoMixer", "themixer", [](Value**, int) -> Value* { return Unbuilt("getTavoMixer"), &undefined; },
     Primitive::READS_ONLY},
    {"removeTavoMixer", "themixer",
     [](Value**, int) -> Value* { return Unbuilt("removeTavoMixer"), &undefined; }, 0},
    {"addTavoMixer", "themixer", [](Value**, int) -> Value* { return Unbuilt("addTavoMixer"), &undefined; },
     0},
    {"loadParameters", "mocap", [](Value**, int) -> Value* { return Unbuilt("loadParameters"), &undefined; },
     0},
    {"saveParameters", "mocap", [](Value**, int) -> Value* { return Unbuilt("saveParameters"), &undefined; },
     0},
};

}  // namespace

Value* TSMoFlow::intern(Control*) {
    Unbuilt("TSMoFlow::intern");
    return &undefined;
}

Value* TSMixer::intern(Control*) {
    Unbuilt("TSMixer::intern");
    return &undefined;
}

void DefineCaptureProperties() {
    define_struct_global(
        "talentFigStrucFile", "mocap",
        []() -> Value* { return Unbuilt("mocap.talentFigStrucFile"), &undefined; },
        [](Value* value) { return Unbuilt("mocap.talentFigStrucFile"), value; });
    define_struct_global(
        "useTalentFigStrucFile", "mocap",
        []() -> Value* { return Unbuilt("mocap.useTalentFigStrucFile"), &undefined; },
        [](Value* value) { return Unbuilt("mocap.useTalentFigStrucFile"), value; });
    define_struct_global(
        "talentPoseAdjFile", "mocap",
        []() -> Value* { return Unbuilt("mocap.talentPoseAdjFile"), &undefined; },
        [](Value* value) { return Unbuilt("mocap.talentPoseAdjFile"), value; });
    define_struct_global(
        "useTalentPoseAdjFile", "mocap",
        []() -> Value* { return Unbuilt("mocap.useTalentPoseAdjFile"), &undefined; },
        [](Value* value) { return Unbuilt("mocap.useTalentPoseAdjFile"), value; });
    define_struct_global(
        "markerNameFile", "mocap", []() -> Value* { return Unbuilt("mocap.markerNameFile"), &undefined; },
        [](Value* value) { return Unbuilt("mocap.markerNameFile"), value; });
    define_struct_global(
        "useMarkerNameFile", "mocap",
        []() -> Value* { return Unbuilt("mocap.useMarkerNameFile"), &undefined; },
        [](Value* value) { return Unbuilt("mocap.useMarkerNameFile"), value; });
    define_struct_global(
        "jointNameFile", "mocap", []() -> Value* { return Unbuilt("mocap.jointNameFile"), &undefined; },
        [](Value* value) { return Unbuilt("mocap.jointNameFile"), value; });
    define_struct_global(
        "useJointNameFile", "mocap", []() -> Value* { return Unbuilt("mocap.useJointNameFile"), &undefined; },
        [](Value* value) { return Unbuilt("mocap.useJointNameFile"), value; });
    define_struct_global(
        "dispKnownMarkers", "mocap", []() -> Value* { return Unbuilt("mocap.dispKnownMarkers"), &undefined; },
        [](Value* value) { return Unbuilt("mocap.dispKnownMarkers"), value; });
    define_struct_global(
        "dispKnownMarkersType", "mocap",
        []() -> Value* { return Unbuilt("mocap.dispKnownMarkersType"), &undefined; },
        [](Value* value) { return Unbuilt("mocap.dispKnownMarkersType"), value; });
    define_struct_global(
        "dispUnKnownMarkers", "mocap",
        []() -> Value* { return Unbuilt("mocap.dispUnKnownMarkers"), &undefined; },
        [](Value* value) { return Unbuilt("mocap.dispUnKnownMarkers"), value; });
    define_struct_global(
        "dispPropMarkers", "mocap", []() -> Value* { return Unbuilt("mocap.dispPropMarkers"), &undefined; },
        [](Value* value) { return Unbuilt("mocap.dispPropMarkers"), value; });
    define_struct_global(
        "fsExtractionMode", "mocap", []() -> Value* { return Unbuilt("mocap.fsExtractionMode"), &undefined; },
        [](Value* value) { return Unbuilt("mocap.fsExtractionMode"), value; });
    define_struct_global(
        "fsConversionMode", "mocap", []() -> Value* { return Unbuilt("mocap.fsConversionMode"), &undefined; },
        [](Value* value) { return Unbuilt("mocap.fsConversionMode"), value; });
    define_struct_global(
        "upVector", "mocap", []() -> Value* { return Unbuilt("mocap.upVector"), &undefined; },
        [](Value* value) { return Unbuilt("mocap.upVector"), value; });
    define_struct_global(
        "scaleFactor", "mocap", []() -> Value* { return Unbuilt("mocap.scaleFactor"), &undefined; },
        [](Value* value) { return Unbuilt("mocap.scaleFactor"), value; });
    define_struct_global(
        "fsExtractionTol", "mocap", []() -> Value* { return Unbuilt("mocap.fsExtractionTol"), &undefined; },
        [](Value* value) { return Unbuilt("mocap.fsExtractionTol"), value; });
    define_struct_global(
        "fsSlidingDist", "mocap", []() -> Value* { return Unbuilt("mocap.fsSlidingDist"), &undefined; },
        [](Value* value) { return Unbuilt("mocap.fsSlidingDist"), value; });
    define_struct_global(
        "fsSlidingAngle", "mocap", []() -> Value* { return Unbuilt("mocap.fsSlidingAngle"), &undefined; },
        [](Value* value) { return Unbuilt("mocap.fsSlidingAngle"), value; });
    define_struct_global(
        "fsVerticalTol", "mocap", []() -> Value* { return Unbuilt("mocap.fsVerticalTol"), &undefined; },
        [](Value* value) { return Unbuilt("mocap.fsVerticalTol"), value; });
    define_struct_global(
        "fsZLevel", "mocap", []() -> Value* { return Unbuilt("mocap.fsZLevel"), &undefined; },
        [](Value* value) { return Unbuilt("mocap.fsZLevel"), value; });
    define_struct_global(
        "fsUseVerticalTol", "mocap", []() -> Value* { return Unbuilt("mocap.fsUseVerticalTol"), &undefined; },
        [](Value* value) { return Unbuilt("mocap.fsUseVerticalTol"), value; });
    define_struct_global(
        "fsUseFlatten", "mocap", []() -> Value* { return Unbuilt("mocap.fsUseFlatten"), &undefined; },
        [](Value* value) { return Unbuilt("mocap.fsUseFlatten"), value; });
    define_struct_global(
        "startFrame", "mocap", []() -> Value* { return Unbuilt("mocap.startFrame"), &undefined; },
        [](Value* value) { return Unbuilt("mocap.startFrame"), value; });
    define_struct_global(
        "endFrame", "mocap", []() -> Value* { return Unbuilt("mocap.endFrame"), &undefined; },
        [](Value* value) { return Unbuilt("mocap.endFrame"), value; });
    define_struct_global(
        "loop", "mocap", []() -> Value* { return Unbuilt("mocap.loop"), &undefined; },
        [](Value* value) { return Unbuilt("mocap.loop"), value; });
    define_struct_global(
        "loopFrameCount", "mocap", []() -> Value* { return Unbuilt("mocap.loopFrameCount"), &undefined; },
        [](Value* value) { return Unbuilt("mocap.loopFrameCount"), value; });
    define_struct_global(
        "allTol", "mocap", []() -> Value* { return Unbuilt("mocap.allTol"), &undefined; },
        [](Value* value) { return Unbuilt("mocap.allTol"), value; });
    define_struct_global(
        "horzTol", "mocap", []() -> Value* { return Unbuilt("mocap.horzTol"), &undefined; },
        [](Value* value) { return Unbuilt("mocap.horzTol"), value; });
    define_struct_global(
        "vertTol", "mocap", []() -> Value* { return Unbuilt("mocap.vertTol"), &undefined; },
        [](Value* value) { return Unbuilt("mocap.vertTol"), value; });
    define_struct_global(
        "rotTol", "mocap", []() -> Value* { return Unbuilt("mocap.rotTol"), &undefined; },
        [](Value* value) { return Unbuilt("mocap.rotTol"), value; });
    define_struct_global(
        "pelvisTol", "mocap", []() -> Value* { return Unbuilt("mocap.pelvisTol"), &undefined; },
        [](Value* value) { return Unbuilt("mocap.pelvisTol"), value; });
    define_struct_global(
        "spineTol", "mocap", []() -> Value* { return Unbuilt("mocap.spineTol"), &undefined; },
        [](Value* value) { return Unbuilt("mocap.spineTol"), value; });
    define_struct_global(
        "neckTol", "mocap", []() -> Value* { return Unbuilt("mocap.neckTol"), &undefined; },
        [](Value* value) { return Unbuilt("mocap.neckTol"), value; });
    define_struct_global(
        "leftArmTol", "mocap", []() -> Value* { return Unbuilt("mocap.leftArmTol"), &undefined; },
        [](Value* value) { return Unbuilt("mocap.leftArmTol"), value; });
    define_struct_global(
        "rightArmTol", "mocap", []() -> Value* { return Unbuilt("mocap.rightArmTol"), &undefined; },
        [](Value* value) { return Unbuilt("mocap.rightArmTol"), value; });
    define_struct_global(
        "leftLegTol", "mocap", []() -> Value* { return Unbuilt("mocap.leftLegTol"), &undefined; },
        [](Value* value) { return Unbuilt("mocap.leftLegTol"), value; });
    define_struct_global(
        "rightLegTol", "mocap", []() -> Value* { return Unbuilt("mocap.rightLegTol"), &undefined; },
        [](Value* value) { return Unbuilt("mocap.rightLegTol"), value; });
    define_struct_global(
        "tailTol", "mocap", []() -> Value* { return Unbuilt("mocap.tailTol"), &undefined; },
        [](Value* value) { return Unbuilt("mocap.tailTol"), value; });
    define_struct_global(
        "allSpacing", "mocap", []() -> Value* { return Unbuilt("mocap.allSpacing"), &undefined; },
        [](Value* value) { return Unbuilt("mocap.allSpacing"), value; });
    define_struct_global(
        "horzSpacing", "mocap", []() -> Value* { return Unbuilt("mocap.horzSpacing"), &undefined; },
        [](Value* value) { return Unbuilt("mocap.horzSpacing"), value; });
    define_struct_global(
        "vertSpacing", "mocap", []() -> Value* { return Unbuilt("mocap.vertSpacing"), &undefined; },
        [](Value* value) { return Unbuilt("mocap.vertSpacing"), value; });
    define_struct_global(
        "rotSpacing", "mocap", []() -> Value* { return Unbuilt("mocap.rotSpacing"), &undefined; },
        [](Value* value) { return Unbuilt("mocap.rotSpacing"), value; });
    define_struct_global(
        "pelvisSpacing", "mocap", []() -> Value* { return Unbuilt("mocap.pelvisSpacing"), &undefined; },
        [](Value* value) { return Unbuilt("mocap.pelvisSpacing"), value; });
    define_struct_global(
        "spineSpacing", "mocap", []() -> Value* { return Unbuilt("mocap.spineSpacing"), &undefined; },
        [](Value* value) { return Unbuilt("mocap.spineSpacing"), value; });
    define_struct_global(
        "neckSpacing", "mocap", []() -> Value* { return Unbuilt("mocap.neckSpacing"), &undefined; },
        [](Value* value) { return Unbuilt("mocap.neckSpacing"), value; });
    define_struct_global(
        "leftArmSpacing", "mocap", []() -> Value* { return Unbuilt("mocap.leftArmSpacing"), &undefined; },
        [](Value* value) { return Unbuilt("mocap.leftArmSpacing"), value; });
    define_struct_global(
        "rightArmSpacing", "mocap", []() -> Value* { return Unbuilt("mocap.rightArmSpacing"), &undefined; },
        [](Value* value) { return Unbuilt("mocap.rightArmSpacing"), value; });
    define_struct_global(
        "leftLegSpacing", "mocap", []() -> Value* { return Unbuilt("mocap.leftLegSpacing"), &undefined; },
        [](Value* value) { return Unbuilt("mocap.leftLegSpacing"), value; });
    define_struct_global(
        "rightLegSpacing", "mocap", []() -> Value* { return Unbuilt("mocap.rightLegSpacing"), &undefined; },
        [](Value* value) { return Unbuilt("mocap.rightLegSpacing"), value; });
    define_struct_global(
        "tailSpacing", "mocap", []() -> Value* { return Unbuilt("mocap.tailSpacing"), &undefined; },
        [](Value* value) { return Unbuilt("mocap.tailSpacing"), value; });
    define_struct_global(
        "allFilter", "mocap", []() -> Value* { return Unbuilt("mocap.allFilter"), &undefined; },
        [](Value* value) { return Unbuilt("mocap.allFilter"), value; });
    define_struct_global(
        "horzFilter", "mocap", []() -> Value* { return Unbuilt("mocap.horzFilter"), &undefined; },
        [](Value* value) { return Unbuilt("mocap.horzFilter"), value; });
    define_struct_global(
        "vertFilter", "mocap", []() -> Value* { return Unbuilt("mocap.vertFilter"), &undefined; },
        [](Value* value) { return Unbuilt("mocap.vertFilter"), value; });
    define_struct_global(
        "rotFilter", "mocap", []() -> Value* { return Unbuilt("mocap.rotFilter"), &undefined; },
        [](Value* value) { return Unbuilt("mocap.rotFilter"), value; });
    define_struct_global(
        "pelvisFilter", "mocap", []() -> Value* { return Unbuilt("mocap.pelvisFilter"), &undefined; },
        [](Value* value) { return Unbuilt("mocap.pelvisFilter"), value; });
    define_struct_global(
        "spineFilter", "mocap", []() -> Value* { return Unbuilt("mocap.spineFilter"), &undefined; },
        [](Value* value) { return Unbuilt("mocap.spineFilter"), value; });
    define_struct_global(
        "neckFilter", "mocap", []() -> Value* { return Unbuilt("mocap.neckFilter"), &undefined; },
        [](Value* value) { return Unbuilt("mocap.neckFilter"), value; });
    define_struct_global(
        "leftArmFilter", "mocap", []() -> Value* { return Unbuilt("mocap.leftArmFilter"), &undefined; },
        [](Value* value) { return Unbuilt("mocap.leftArmFilter"), value; });
    define_struct_global(
        "rightArmFilter", "mocap", []() -> Value* { return Unbuilt("mocap.rightArmFilter"), &undefined; },
        [](Value* value) { return Unbuilt("mocap.rightArmFilter"), value; });
    define_struct_global(
        "leftLegFilter", "mocap", []() -> Value* { return Unbuilt("mocap.leftLegFilter"), &undefined; },
        [](Value* value) { return Unbuilt("mocap.leftLegFilter"), value; });
    define_struct_global(
        "rightLegFilter", "mocap", []() -> Value* { return Unbuilt("mocap.rightLegFilter"), &undefined; },
        [](Value* value) { return Unbuilt("mocap.rightLegFilter"), value; });
    define_struct_global(
        "tailFilter", "mocap", []() -> Value* { return Unbuilt("mocap.tailFilter"), &undefined; },
        [](Value* value) { return Unbuilt("mocap.tailFilter"), value; });
    define_struct_global(
        "kneeOrient", "mocap", []() -> Value* { return Unbuilt("mocap.kneeOrient"), &undefined; },
        [](Value* value) { return Unbuilt("mocap.kneeOrient"), value; });
    define_struct_global(
        "elbowOrient", "mocap", []() -> Value* { return Unbuilt("mocap.elbowOrient"), &undefined; },
        [](Value* value) { return Unbuilt("mocap.elbowOrient"), value; });
    define_struct_global(
        "footOrient", "mocap", []() -> Value* { return Unbuilt("mocap.footOrient"), &undefined; },
        [](Value* value) { return Unbuilt("mocap.footOrient"), value; });
    define_struct_global(
        "handOrient", "mocap", []() -> Value* { return Unbuilt("mocap.handOrient"), &undefined; },
        [](Value* value) { return Unbuilt("mocap.handOrient"), value; });
}

void DefineMixerProperties() {
    define_struct_global(
        "snapFrames", "themixer", []() -> Value* { return Unbuilt("themixer.snapFrames"), &undefined; },
        [](Value* value) { return Unbuilt("themixer.snapFrames"), value; });
    define_struct_global(
        "snapToClips", "themixer", []() -> Value* { return Unbuilt("themixer.snapToClips"), &undefined; },
        [](Value* value) { return Unbuilt("themixer.snapToClips"), value; });
    define_struct_global(
        "lockTransitions", "themixer",
        []() -> Value* { return Unbuilt("themixer.lockTransitions"), &undefined; },
        [](Value* value) { return Unbuilt("themixer.lockTransitions"), value; });
    define_struct_global(
        "showClipNames", "themixer", []() -> Value* { return Unbuilt("themixer.showClipNames"), &undefined; },
        [](Value* value) { return Unbuilt("themixer.showClipNames"), value; });
    define_struct_global(
        "showClipScale", "themixer", []() -> Value* { return Unbuilt("themixer.showClipScale"), &undefined; },
        [](Value* value) { return Unbuilt("themixer.showClipScale"), value; });
    define_struct_global(
        "showClipBounds", "themixer",
        []() -> Value* { return Unbuilt("themixer.showClipBounds"), &undefined; },
        [](Value* value) { return Unbuilt("themixer.showClipBounds"), value; });
    define_struct_global(
        "showWgtCurves", "themixer", []() -> Value* { return Unbuilt("themixer.showWgtCurves"), &undefined; },
        [](Value* value) { return Unbuilt("themixer.showWgtCurves"), value; });
    define_struct_global(
        "showTimeWarps", "themixer", []() -> Value* { return Unbuilt("themixer.showTimeWarps"), &undefined; },
        [](Value* value) { return Unbuilt("themixer.showTimeWarps"), value; });
    define_struct_global(
        "showInpoints", "themixer", []() -> Value* { return Unbuilt("themixer.showInpoints"), &undefined; },
        [](Value* value) { return Unbuilt("themixer.showInpoints"), value; });
    define_struct_global(
        "showOutpoints", "themixer", []() -> Value* { return Unbuilt("themixer.showOutpoints"), &undefined; },
        [](Value* value) { return Unbuilt("themixer.showOutpoints"), value; });
    define_struct_global(
        "showTgRangebars", "themixer",
        []() -> Value* { return Unbuilt("themixer.showTgRangebars"), &undefined; },
        [](Value* value) { return Unbuilt("themixer.showTgRangebars"), value; });
    define_struct_global(
        "showBalanceCurves", "themixer",
        []() -> Value* { return Unbuilt("themixer.showBalanceCurves"), &undefined; },
        [](Value* value) { return Unbuilt("themixer.showBalanceCurves"), value; });
    define_struct_global(
        "showGlobalFrames", "themixer",
        []() -> Value* { return Unbuilt("themixer.showGlobalFrames"), &undefined; },
        [](Value* value) { return Unbuilt("themixer.showGlobalFrames"), value; });
}

}  // namespace kavel
