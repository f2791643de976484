/*
 * Hands requests from scripts and plug-ins to the one mixer editor, which is fetched through
 * GetMixerMain for each call. Options are written through a reference into mixerOptions, and then
 * the editor's display of them is refreshed. Adding or removing a rig ends with a new layout, also
 * when the master turns out to be of another class and is passed over.
 */
#include "kavel/mixer/window/mixer_manager.h"
#include "kavel/mixer/commands/mixer_commands.h"
#include "kavel/mixer/window/displayed_rigs.h"
#include "kavel/mixer/window/mixer_layout.h"

#include "kavel/mixer/commands/mixer_menus.h"
#include "kavel/mixer/resources.h"
#include "kavel/mixer/window/mixer_main.h"
#include "kavel/mixer/window/mixer_window.h"
#include "kavel/mixer/window/time_view.h"
#include "kavel/plugin/master/master.h"

namespace kavel {
namespace {

// Null for a null pointer and for a master that isn't a KavMaster; both callers test for it.
KavMaster* MasterOf(IKavMaster* master) {
    return dynamic_cast<KavMaster*>(master);
}

}  // namespace

void MixerManager::SetOption(int& option, int on) {
    option = on;
    ShowOptions(GetMixerMain());
    UpdateToolbar(GetMixerMain());
}

void MixerManager::SetAnimationRange() {
    HandleCommand(GetMixerMain(), mixer_window::SetAnimationRange);
}

void MixerManager::ZoomExtents() {
    // Needs the namespace, as the plain name would find this member, which takes no arguments.
    kavel::ZoomExtents(GetMixerMain());
    InvalidateTrackPane(GetMixerMain());
}

void MixerManager::UpdateDisplay() {
    ShowChangedMixes(GetMixerMain());
}

void MixerManager::AddKavelToMixerDisplay(IKavMaster* master) {
    if (KavMaster* rig = MasterOf(master)) AddKavelToDisplay(GetMixerMain(), *rig);
    UpdateLayout(GetMixerMain(), false);
}

void MixerManager::RemoveKavelFromMixerDisplay(IKavMaster* master) {
    if (KavMaster* rig = MasterOf(master)) RemoveKavelFromDisplay(GetMixerMain(), *rig);
    UpdateLayout(GetMixerMain(), false);
}

void MixerManager::ShowMixer() {
    OpenWindow(GetMixerMain(), GetCOREInterface()->MainWindow(), nullptr);
}

void MixerManager::HideMixer() {
    CloseMixerWindow(GetMixerMain(), true);
}

void MixerManager::ToggleMixer() {
    const MixerWindows& windows = GetMixerMain().windows;
    // A window that is marked as closing counts as closed, so a toggle then shows the mixer.
    windows.window && !windows.closing ? HideMixer() : ShowMixer();
}

}  // namespace kavel
