/*
 * Gives scripts the options of the mixer's window as properties of the global struct themixer.
 * DefineMixerProperties calls DefineSwitch once for each option, and every call registers a
 * getter, a setter and a help text. Reading takes the option straight from the shared
 * mixerOptions, while writing goes through TheMixerManager. DefineMixerProperties has to run
 * before a script can use these names.
 */
#include "kavel/mixer/window/mixer_manager.h"
#include "kavel/script/struct_globals.h"
#include "platform/host/script/function.h"

namespace kavel {
namespace {

// The option is a template argument, so both lambdas can use it without capturing anything.
template <int MixerOptions::*option>
void DefineSwitch(const char* name, const char* purpose) {
    define_struct_global(
        name, "themixer", []() -> Value* { return boolean(mixerOptions.*option); },
        [](Value* value) {
            // The option is an int but takes only the truth of the value, and the script gets back
            // the value it assigned.
            TheMixerManager.SetOption(mixerOptions.*option, value->as_bool());
            return value;
        },
        purpose);
}

}  // namespace

void DefineMixerProperties() {
    DefineSwitch<&MixerOptions::snapFrames>("snapFrames", "Clips that are dragged stop at whole frames.");
    DefineSwitch<&MixerOptions::snapToClips>("snapToClips", "They stop at the ends of others.");
    DefineSwitch<&MixerOptions::lockTransitions>("lockTransitions",
                                                 "Keeps transitions while clips are dragged.");
    DefineSwitch<&MixerOptions::showClipNames>("showClipNames", "Shows the names of clips.");
    DefineSwitch<&MixerOptions::showClipScale>("showClipScale", "Shows how far they are stretched.");
    DefineSwitch<&MixerOptions::showClipBounds>("showClipBounds", "Shows their first and last frames.");
    DefineSwitch<&MixerOptions::showWgtCurves>("showWgtCurves", "Shows weights.");
    DefineSwitch<&MixerOptions::showTimeWarps>("showTimeWarps", "Shows time warps.");
    // The script's name and the member's differ here and in the next line, as they do for
    // showBalanceCurves and showGlobalFrames.
    DefineSwitch<&MixerOptions::showTransStart>("showInpoints", "Shows where transitions begin.");
    DefineSwitch<&MixerOptions::showTransEnd>("showOutpoints", "Shows where they end.");
    DefineSwitch<&MixerOptions::showTgRangebars>("showTgRangebars",
                                                 "Shows from when to when trackgroups play.");
    DefineSwitch<&MixerOptions::showBalance>("showBalanceCurves", "Shows the curve of the balance.");
    DefineSwitch<&MixerOptions::showGlobal>("showGlobalFrames",
                                            "Shows frames of the scene instead of the clips'.");
}

}  // namespace kavel
