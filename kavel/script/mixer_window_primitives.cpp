// The mixer's window, and which rigs it shows. Without a window these do nothing to be seen, and answer true.
#include "kavel/mixer/mixer_manager.h"
#include "kavel/plugin/interface/master_interface.h"
#include "kavel/script/rig_primitive.h"
#include "kavel/script/script_arguments.h"
#include "kavel/script/script_rig.h"

namespace kavel {
namespace {

// Common course of the six commands without arguments. The action returns nothing, so the `true`
// says only that it was called.
Value* ForWindow(const char* primitive, int count, void (MixerManager::*action)()) {
    // The name comes from the caller, since `__func__` would give `ForWindow` here.
    ExpectCount(primitive, 0, count);
    (TheMixerManager.*action)();
    return &true_value;
}

Value* setAnimationRange(Value**, int count) {
    return ForWindow(__func__, count, &MixerManager::SetAnimationRange);
}

Value* zoomExtents(Value**, int count) {
    return ForWindow(__func__, count, &MixerManager::ZoomExtents);
}

Value* updateDisplay(Value**, int count) {
    return ForWindow(__func__, count, &MixerManager::UpdateDisplay);
}

Value* showMixer(Value**, int count) {
    return ForWindow(__func__, count, &MixerManager::ShowMixer);
}

Value* hideMixer(Value**, int count) {
    return ForWindow(__func__, count, &MixerManager::HideMixer);
}

Value* toggleMixer(Value**, int count) {
    return ForWindow(__func__, count, &MixerManager::ToggleMixer);
}

// addMixerToDisplay rig
Value* addMixerToDisplay(Value** args, int count) {
    ExpectCount(__func__, 1, count);
    // The manager takes a pointer to the rig's master. `*` on the `ScriptRig` gives the master and
    // `&` its address, so it is not the address of the temporary `ScriptRig`, which ends with this
    // statement.
    TheMixerManager.AddKavelToMixerDisplay(&*ScriptRig::OfController(args[0]));
    return &true_value;
}

Value* removeMixerFromDisplay(Value** args, int count) {
    ExpectCount(__func__, 1, count);
    // Whether the rig was on display is not asked here, and the answer is `true` either way.
    TheMixerManager.RemoveKavelFromMixerDisplay(&*ScriptRig::OfController(args[0]));
    return &true_value;
}

// These rows end after the flags: they have neither arguments nor help text, unlike those for
// layers.
RigPrimitive primitives[] = {
    {"setAnimationRange", "themixer", setAnimationRange, 0},
    {"zoomExtents", "themixer", zoomExtents, 0},
    {"updateDisplay", "themixer", updateDisplay, 0},
    {"showMixer", "themixer", showMixer, 0},
    {"hideMixer", "themixer", hideMixer, 0},
    {"toggleMixer", "themixer", toggleMixer, 0},
    {"addMixerToDisplay", "themixer", addMixerToDisplay, 0},
    {"removeMixerFromDisplay", "themixer", removeMixerFromDisplay, 0},
};

}  // namespace
}  // namespace kavel
