// Which motion the rigs of the editor play: their own, their mix, or the mixdown, which is made and thrown
// away here too.
#include "kavel/mixer/commands/mixdown_commands.h"
#include "kavel/copypaste/resources.h"
#include "kavel/keytools/motion_baking.h"
#include "kavel/mixer/commands/mixer_commands.h"
#include "kavel/mixer/commands/mixer_option_dialogs.h"
#include "kavel/mixer/commands/mixer_undo.h"
#include "kavel/mixer/resources.h"
#include "kavel/mixer/window/mixer_layout.h"
#include "kavel/mixer/window/mixer_walks.h"
#include "kavel/motionflow/resources.h"
#include "kavel/plugin/command_texts.h"
#include "kavel/plugin/master/change_notification.h"
#include "kavel/plugin/modes/motion_modes.h"
#include "kavel/plugin/resource_texts.h"
#include "kavel/plugin/window_helpers.h"
#include "platform/host/core/core_interface.h"
#include "platform/host/edit/hold.h"
#include "platform/windows/window.h"

namespace kavel {
namespace {

constexpr int kProgressHeight = 15;

void SuperAccept(int textId) {
    theHold.SuperAccept(LoadResourceCStr(textId).Data());
}

// Several steps of the rigs and of the editor make one.
void SetMode(MixerMain& editor, const std::vector<Mixer*>& mixers, Mixer::Mode mode) {
    // Every mode other than RawMix gets the mixdown wording.
    const int text = mode == Mixer::RawMix ? text::PlayMix : text::PlayMixdown;
    theHold.SuperBegin();
    theHold.Begin();
    // The editor's state is recorded before the first mixer changes, so undoing the step brings
    // back the former modes.
    PutMixMainRest(editor, UndoMixes);
    for (Mixer* mixer : mixers) mixer->SetMode(mode);
    AcceptUndo(text);
    // This waits until the inner hold is accepted, so any steps recorded while entering mixer mode
    // are gathered by the outer super hold and undone together with the mode change. A mixer
    // without a master only has its own mode set.
    for (Mixer* mixer : mixers)
        if (mixer->master) EnterMixerMode(*mixer->master, true);
    SuperAccept(text);
    ShowChangedMixes(editor);
}

// Playback goes back to the raw mix before the flag is cleared, so the mixer is not left in
// mixdown mode with nothing valid to play.
void DropMixdown(Mixer& mixer) {
    mixer.SetMode(Mixer::RawMix);
    mixer.mixdownValid = 0;
}

// Those that are selected, or the one whose mixdown bar has its menu open.
std::vector<Mixer*> ChosenRigMixers(const MixerMain& editor) {
    std::vector<Mixer*> chosen;
    editor.ForEachMixer([&](BaseMixer& mixer) {
        auto* rig = dynamic_cast<Mixer*>(&mixer);
        // An open mixdown menu overrides the selection: with three rigs selected and the menu open
        // on a fourth, only the fourth is chosen. Mixers that are not rigs fail the cast and are
        // left out.
        if (rig && (editor.mixdownMenuMixer ? &mixer == editor.mixdownMenuMixer : mixer.selected != 0))
            chosen.push_back(rig);
    });
    return chosen;
}

// False means that no chosen rig can be mixed down or that a bake did not finish; ComputeMixdown
// then takes its whole step back.
bool BakeChosenMixes(MixerMain& editor) {
    std::vector<Mixer*> mixers = ChosenRigMixers(editor);
    std::erase_if(mixers, [](const Mixer* mixer) { return !mixer->CanMixdown(); });
    if (mixers.empty()) return false;
    const WaitCursor wait;
    editor.busy = true;
    ShowPromptString(text::WorkingOnClips, GetCOREInterface(), false);
    BakeProgress progress = {GetDlgItem(editor.windows.trackPane, mixer_track_pane::Progress),
                             float(mixers.size()), 0};
    const RECT pane = VisiblePart(editor, editor.windows.trackPane);
    MoveWindow(progress.bar, 0, pane.bottom - kProgressHeight, pane.right, kProgressHeight, true);
    ShowWindow(progress.bar, SW_SHOW);
    bool isDone = true;
    for (Mixer* mixer : mixers) {
        // The && stops further bakes after the first failure: if the first of three rigs fails,
        // the other two are passed over and only the pass count still advances.
        isDone = isDone && mixer->BakeMixdown(mixdownOptions, &progress);
        ++progress.pass;
    }
    ShowWindow(progress.bar, SW_HIDE);
    GetCOREInterface()->PopPrompt();
    editor.busy = false;
    return isDone;
}

}  // namespace

void PlayMix(MixerMain& editor, Mixer& mixer) {
    SetMode(editor, {&mixer}, Mixer::RawMix);
}

void PlayMixdown(MixerMain& editor, Mixer& mixer) {
    if (mixer.mixdownValid) SetMode(editor, {&mixer}, Mixer::MixdownMode);
}

void PlaySelectedMixes(MixerMain& editor) {
    SetMode(editor, ChosenRigMixers(editor), Mixer::RawMix);
}

void PlaySelectedMixdowns(MixerMain& editor) {
    std::vector<Mixer*> mixers = ChosenRigMixers(editor);
    std::erase_if(mixers, [](const Mixer* mixer) { return !mixer->mixdownValid; });
    SetMode(editor, mixers, Mixer::MixdownMode);
}

void SetSelectedKavelsMixerMode(MixerMain& editor, bool on) {
    theHold.SuperBegin();
    for (Mixer* mixer : ChosenRigMixers(editor)) {
        if (!mixer->master) continue;
        on ? EnterMixerMode(*mixer->master, true) : ExitMixerMode(*mixer->master, false);
    }
    SuperAccept(text::MixerModeUndo);
    ShowChangedMixes(editor);
}

void ComputeMixdown(MixerMain& editor) {
    // Pending painting is done now, because a dialog or a long bake may follow and hold up the
    // message loop.
    UpdateWindow(editor.windows.leftPane);
    // The dialog appears only if that option is on; otherwise the stored options are used as they
    // are. Declining it leaves before any hold is opened.
    if (!mixdownOptions.showMixdownOpts || MixdownOptionsDialog(editor)) {
        theHold.SuperBegin();
        theHold.Begin();
        PutMixMainRest(editor, UndoMixes);
        if (BakeChosenMixes(editor)) {
            AcceptUndo(text::ComputeMixdown);
            // This opens and closes holds of its own inside the outer one, so the baking and the
            // switch to the mixdown are undone together. The inner hold has to be accepted first.
            PlaySelectedMixdowns(editor);
            SuperAccept(text::ComputeMixdown);
        } else {
            // The holds are closed from the inside out, the reverse of the order in which they
            // were opened.
            theHold.Cancel();
            theHold.SuperCancel();
        }
        ShowChangedMixes(editor);
    }
}

// No hold is opened here. The menu runs this inside an EditorStep, whose hold takes the undo
// records, and each record is put before its mixdown is dropped so that it still sees the old
// state.
void DiscardMixdowns(MixerMain& editor) {
    for (Mixer* mixer : ChosenRigMixers(editor)) {
        if (!mixer->mixdownValid) continue;
        mixer->PutMixdownUndo();
        DropMixdown(*mixer);
    }
}

void CopyMixdownsToKavels(MixerMain& editor) {
    theHold.SuperBegin();
    for (Mixer* mixer : ChosenRigMixers(editor)) mixer->CopyMixdownToKavel();
    SuperAccept(text::CopyUndo);
    RedrawNow();
}

}  // namespace kavel
