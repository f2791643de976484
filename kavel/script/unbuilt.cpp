// Operations of this folder that are not built yet. Each disappears from here when it is.
#include "platform/windows/unbuilt.h"

#include "kavel/script/footstep_parameters_value.h"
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
};

}  // namespace

}  // namespace kavel
