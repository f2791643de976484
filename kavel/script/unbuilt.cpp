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
};

}  // namespace

Value* TSMixer::intern(Control*) {
    Unbuilt("TSMixer::intern");
    return &undefined;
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
