// The mixer's window, and which rigs it shows. Without a window these do nothing to be seen, and answer true.
#include "kavel/mixer/window/mixer_manager.h"
#include "kavel/plugin/interface/master_interface.h"
#include "kavel/script/rig_primitive.h"
#include "kavel/script/script_arguments.h"
#include "kavel/script/script_rig.h"

namespace kavel {
namespace {

// Runs a method of TheMixerManager that takes no arguments. The count is checked first, so a call
// with arguments changes nothing in the window. The method returns nothing, hence the constant
// answer.
Value* ForWindow(const char* primitive, int count, void (MixerManager::*action)()) {
    ExpectCount(primitive, 0, count);
    (TheMixerManager.*action)();
    return &true_value;
}

Value* setAnimationRange(Value**, int count) {
    // __func__ is the name of this C++ function, so the function and its entry in primitives must
    // be called the same for the check of the count to use the script's name. The same goes for
    // the functions below.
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
    // &* makes a plain pointer of what OfController returns. It is dereferenced at once, so this
    // relies on OfController to deal with a value that is no rig.
    TheMixerManager.AddKavelToMixerDisplay(&*ScriptRig::OfController(args[0]));
    return &true_value;
}

Value* removeMixerFromDisplay(Value** args, int count) {
    ExpectCount(__func__, 1, count);
    TheMixerManager.RemoveKavelFromMixerDisplay(&*ScriptRig::OfController(args[0]));
    return &true_value;
}

// Ties each script name in themixer to its function, with its arguments and help text. A new
// primitive needs both a function and an entry.
RigPrimitive primitives[] = {
    {"setAnimationRange", "themixer", setAnimationRange, 0, "",
     "Sets the scene's range to that of the mixes on show."},
    {"zoomExtents", "themixer", zoomExtents, 0, "", "Shows all clips in the mixer's window."},
    {"updateDisplay", "themixer", updateDisplay, 0, "", "Redraws that window."},
    {"showMixer", "themixer", showMixer, 0, "", "Opens it."},
    {"hideMixer", "themixer", hideMixer, 0, "", "Closes it."},
    {"toggleMixer", "themixer", toggleMixer, 0, "", "Opens or closes it."},
    {"addMixerToDisplay", "themixer", addMixerToDisplay, 0, "rig", "Shows the rig's mixer there."},
    {"removeMixerFromDisplay", "themixer", removeMixerFromDisplay, 0, "rig", "Shows it there no more."},
};

// Has to follow the table it takes, since objects in one file are initialised in the order of
// their definitions.
const ReferenceChapter help("The mixer's window", primitives);

}  // namespace
}  // namespace kavel
