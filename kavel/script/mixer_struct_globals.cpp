/*
 * Makes the mixer's snapping and display switches properties of `themixer` for scripts. A read
 * takes the field of `mixerOptions` directly, while a write goes through the mixer's manager.
 */
#include "kavel/mixer/mixer_manager.h"
#include "kavel/script/struct_globals.h"
#include "platform/host/script/function.h"

namespace kavel {
namespace {

// The field is a template argument because the two lambdas capture nothing: each switch thus gets
// its own pair of functions.
template <int MixerOptions::*option>
void DefineSwitch(const char* name) {
    define_struct_global(
        name, "themixer", []() -> Value* { return boolean(mixerOptions.*option); },
        [](Value* value) {
            TheMixerManager.SetOption(mixerOptions.*option, value->as_bool());
            return value;
        });
}

}  // namespace

void DefineMixerProperties() {
    DefineSwitch<&MixerOptions::snapFrames>("snapFrames");
    DefineSwitch<&MixerOptions::snapToClips>("snapToClips");
    DefineSwitch<&MixerOptions::lockTransitions>("lockTransitions");
    DefineSwitch<&MixerOptions::showClipNames>("showClipNames");
    DefineSwitch<&MixerOptions::showClipScale>("showClipScale");
    DefineSwitch<&MixerOptions::showClipBounds>("showClipBounds");
    DefineSwitch<&MixerOptions::showWgtCurves>("showWgtCurves");
    DefineSwitch<&MixerOptions::showTimeWarps>("showTimeWarps");
    // The script name differs from the field here and in some rows below, so search for both.
    DefineSwitch<&MixerOptions::showTransStart>("showInpoints");
    DefineSwitch<&MixerOptions::showTransEnd>("showOutpoints");
    DefineSwitch<&MixerOptions::showTgRangebars>("showTgRangebars");
    DefineSwitch<&MixerOptions::showBalance>("showBalanceCurves");
    DefineSwitch<&MixerOptions::showGlobal>("showGlobalFrames");
}

}  // namespace kavel
