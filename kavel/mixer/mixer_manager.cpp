/*
 * Forwards the manager's requests to the one mixer editor, which holds the state and does the
 * work. An option is stored first, then shown in the editor and its toolbar. Rigs arrive as
 * interfaces and are cast to the type that the editor works with.
 */
#include "kavel/mixer/mixer_manager.h"

#include "kavel/mixer/mixer_main.h"
#include "kavel/plugin/master/master.h"

namespace kavel {
namespace {

constexpr int kSetAnimationRange = 2168;  // the command of the toolbar

// Gives null for a null pointer or another implementation; callers then leave the displayed rigs
// alone but still update the layout.
KavMaster* MasterOf(IKavMaster* master) {
    return dynamic_cast<KavMaster*>(master);
}

}  // namespace

void MixerManager::SetOption(int& option, int on) {
    option = on;
    GetMixerMain().ShowOptions();
    GetMixerMain().UpdateToolbar();
}

void MixerManager::SetAnimationRange() {
    GetMixerMain().HandleCommand(kSetAnimationRange);
}

void MixerManager::ZoomExtents() {
    GetMixerMain().ZoomExtents();
    GetMixerMain().InvalidateTrackPane();
}

void MixerManager::UpdateDisplay() {
    GetMixerMain().ShowChangedMixes();
}

void MixerManager::AddKavelToMixerDisplay(IKavMaster* master) {
    if (KavMaster* rig = MasterOf(master)) GetMixerMain().AddKavelToDisplay(*rig);
    GetMixerMain().UpdateLayout(false);
}

void MixerManager::RemoveKavelFromMixerDisplay(IKavMaster* master) {
    if (KavMaster* rig = MasterOf(master)) GetMixerMain().RemoveKavelFromDisplay(*rig);
    GetMixerMain().UpdateLayout(false);
}

void MixerManager::ShowMixer() {
    GetMixerMain().OpenWindow(GetCOREInterface()->MainWindow(), nullptr);
}

void MixerManager::HideMixer() {
    GetMixerMain().CloseMixerWindow(true);
}

void MixerManager::ToggleMixer() {
    GetMixerMain().windows.window ? HideMixer() : ShowMixer();
}

}  // namespace kavel
