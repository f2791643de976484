// Which motion the rigs of the editor play: their own, their mix, or the mixdown, which is made and thrown away
// here too.
#include "kavel/files/settings_file.h"
#include "kavel/keytools/motion_baking.h"
#include "kavel/mixer/mixer_walks.h"
#include "kavel/plugin/command_texts.h"
#include "kavel/plugin/master/master.h"
#include "kavel/plugin/resource_texts.h"
#include "kavel/plugin/window_helpers.h"
#include "kavel/ui/mode_steps.h"
#include "platform/host/core/core_interface.h"
#include "platform/host/edit/hold.h"
#include "platform/windows/window.h"

namespace kavel {
namespace {

constexpr int kCopyMixdown = 253, kPrompt = 447, kMixdown = 40198, kMixerMode = 40232, kPlayMixdown = 40405,
              kPlayMix = 40406, kDiscardMixdown = 40430;
constexpr int kProgressBar = 1229, kProgressHeight = 15;

void SuperAccept(int textId) {
    theHold.SuperAccept(LoadResourceCStr(textId).Data());
}

// Several steps of the rigs and of the editor make one.
void SetMode(MixerMain& editor, const std::vector<Mixer*>& mixers, Mixer::Mode mode) {
    const int text = mode == Mixer::RawMix ? kPlayMix : kPlayMixdown;
    // The inner step holds the switch of mode; entering mixer mode follows once that is accepted,
    // and the super step joins it all into one undo. The mode comes first, so the rigs enter mixer
    // mode with it already chosen.
    theHold.SuperBegin();
    theHold.Begin();
    editor.PutMixMainRest(UndoMixes);
    for (Mixer* mixer : mixers) mixer->SetMode(mode);
    AcceptUndo(text);
    for (Mixer* mixer : mixers)
        if (mixer->master) mixer->master->EnterMixerMode(true);
    SuperAccept(text);
    editor.ShowChangedMixes();
}

void DropMixdown(Mixer& mixer) {
    // The mode changes before the flag, so the mixer isn't left set to a mixdown that no longer
    // counts. The keys stay in the record; only the flag is cleared.
    mixer.SetMode(Mixer::RawMix);
    mixer.mixdownValid = 0;
}

}  // namespace

// Those that are selected, or the one whose mixdown bar has its menu open.
std::vector<Mixer*> MixerMain::ChosenRigMixers() const {
    std::vector<Mixer*> chosen;
    // While the mixdown bar's menu is open, only the mixer that was hit counts, whatever is
    // selected. Commands that clear mixdownMenuOpen therefore do so after their last call of this.
    // Mixers that aren't of rigs fail the cast and are left out.
    ForEachMixer([&](BaseMixer& mixer) {
        auto* rig = dynamic_cast<Mixer*>(&mixer);
        if (rig && (mixdownMenuOpen ? &mixer == hit.hitMixer : mixer.selected != 0)) chosen.push_back(rig);
    });
    return chosen;
}

void MixerMain::PlayMix(Mixer& mixer) {
    SetMode(*this, {&mixer}, Mixer::RawMix);
}

void MixerMain::PlayMixdown(Mixer& mixer) {
    if (mixer.mixdownValid) SetMode(*this, {&mixer}, Mixer::MixdownMode);
}

void MixerMain::PlaySelectedMixes() {
    SetMode(*this, ChosenRigMixers(), Mixer::RawMix);
}

void MixerMain::PlaySelectedMixdowns() {
    std::vector<Mixer*> mixers = ChosenRigMixers();
    // A mixer without a valid mixdown is left as it is rather than switched to RawMix.
    std::erase_if(mixers, [](const Mixer* mixer) { return !mixer->mixdownValid; });
    SetMode(*this, mixers, Mixer::MixdownMode);
}

void MixerMain::SetSelectedKavelsMixerMode(bool on) {
    theHold.SuperBegin();
    for (Mixer* mixer : ChosenRigMixers()) {
        if (!mixer->master) continue;
        on ? mixer->master->EnterMixerMode(true) : mixer->master->ExitMixerMode(false);
    }
    SuperAccept(kMixerMode);
    ShowChangedMixes();
}

bool MixerMain::BakeChosenMixes() {
    const std::vector<Mixer*> mixers = ChosenRigMixers();
    if (mixers.empty()) return false;
    const WaitCursor wait;
    busy = true;
    ShowPromptString(kPrompt, GetCOREInterface(), false);
    // One bar serves the whole batch: with four mixers, the third bake runs with pass 2 of 4.
    BakeProgress progress = {GetDlgItem(windows.trackPane, kProgressBar), float(mixers.size()), 0};
    const RECT pane = VisiblePart(windows.trackPane);
    MoveWindow(progress.bar, 0, pane.bottom - kProgressHeight, pane.right, kProgressHeight, true);
    ShowWindow(progress.bar, SW_SHOW);
    bool isDone = true;
    for (Mixer* mixer : mixers) {
        // After the first failure the remaining mixers aren't baked and the result stays false, on
        // which ComputeMixdown cancels the whole batch.
        isDone = isDone && mixer->BakeMixdown(mixdownOptions, &progress);
        ++progress.pass;
    }
    ShowWindow(progress.bar, SW_HIDE);
    GetCOREInterface()->PopPrompt();
    busy = false;
    return isDone;
}

void MixerMain::ComputeMixdown() {
    UpdateWindow(windows.leftPane);
    if (!mixdownOptions.showMixdownOpts || MixdownOptionsDialog()) {
        theHold.SuperBegin();
        theHold.Begin();
        PutMixMainRest(UndoMixes);
        if (BakeChosenMixes()) {
            AcceptUndo(kMixdown);
            // Runs its own super step within this one, after the bake has been accepted; a failed
            // bake cancels both levels instead.
            PlaySelectedMixdowns();
            SuperAccept(kMixdown);
        } else {
            theHold.Cancel();
            theHold.SuperCancel();
        }
        ShowChangedMixes();
    }
    mixdownMenuOpen = false;
}

void MixerMain::DiscardMixdowns() {
    for (Mixer* mixer : ChosenRigMixers()) {
        if (!mixer->mixdownValid) continue;
        mixer->PutMixdownUndo();
        DropMixdown(*mixer);
    }
    mixdownMenuOpen = false;
}

void MixerMain::CopyMixdownsToKavels() {
    theHold.SuperBegin();
    // Mixers without a valid mixdown return at once; the super step joins the edits of the others
    // into one undo.
    for (Mixer* mixer : ChosenRigMixers()) mixer->CopyMixdownToKavel();
    SuperAccept(kCopyMixdown);
    mixdownMenuOpen = false;
    RedrawNow();
}

}  // namespace kavel
