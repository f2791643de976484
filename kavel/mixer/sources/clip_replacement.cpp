/*
 * Gives clips a new source, from a file or from a group that the reservoir already has, and then
 * fits the clips to it. Both editor commands need selected clips of a single kind, let the user
 * choose, replace the source of each selected clip, and call FitSelectedClips only if at least one
 * replacement succeeded. The choice is shared state in clipReplacement: the dialogs write it
 * directly and FitSelectedClips reads it, so the dialog has to be over before the fitting starts.
 * LoadFile takes one clip through the same replacement, without these dialogs and without fitting.
 */
#include "kavel/mixer/sources/clip_replacement.h"

#include <algorithm>

#include "kavel/files/dialogs/file_dialogs.h"
#include "kavel/mixer/commands/clip_commands.h"
#include "kavel/mixer/resources.h"
#include "kavel/mixer/sources/file_group_dialogs.h"
#include "kavel/mixer/sources/mixer_sources.h"
#include "kavel/mixer/sources/reservoir.h"
#include "kavel/mixer/sources/source_saving.h"
#include "kavel/mixer/window/mixer_selection.h"
#include "kavel/mixer/window/mixer_walks.h"
#include "kavel/plugin/resource_texts.h"
#include "kavel/plugin/resources.h"
#include "kavel/plugin/window_helpers.h"
#include "kavel/ui/page_controls.h"
#include "platform/host/base/cstr.h"
#include "platform/host/files/anim_files.h"
#include "platform/windows/controls.h"
#include "platform/windows/dialog.h"
#include "platform/windows/runtime.h"

namespace kavel {
namespace {

using namespace replace_clips_dialog;

// Indexed by a button's distance from KeepLength. The buttons stand in another order than the enum
// values: the second one means CutToClipLength, which is 3, and the third TakeSourceLength, which
// is 2.
constexpr int kLengthOfButton[] = {KeepClipLength, CutToClipLength, TakeSourceLength};

}  // namespace

// ---- The user's choice

void ShowReplacement(HWND dialog, const ClipReplacement& replacement) {
    // Scopes count from 1 and buttons from 0, so ClipAlone checks the button SelectedClips + 0.
    // Lengths go through the table instead.
    for (int i = 0; i < 3; ++i) {
        ShowCheck(dialog, SelectedClips + i, replacement.scope == i + 1);
        ShowCheck(dialog, KeepLength + i, replacement.length == kLengthOfButton[i]);
    }
    ShowCheck(dialog, ResetWeights, replacement.resetWeights);
    ShowCheck(dialog, DropTimeWarps, replacement.dropTimeWarps);
}

bool ChangeReplacement(HWND dialog, ClipReplacement& replacement, int control) {
    const int isChecked = IsDlgButtonChecked(dialog, control) != 0;
    if (control >= SelectedClips && control < KeepLength) {
        replacement.scope = control - ClipsWithTheirSources;
    } else if (control >= KeepLength && control < KeepLength + 3) {
        replacement.length = kLengthOfButton[control - KeepLength];
    } else if (control == ResetWeights) {
        replacement.resetWeights = isChecked;
    } else if (control == DropTimeWarps) {
        replacement.dropTimeWarps = isChecked;
    } else {
        // Tells the dialog procedure that the control is not one of these, so it can treat the
        // message as not handled.
        return false;
    }
    ShowReplacement(dialog, replacement);
    return true;
}

// ---- Replacing

bool ApplyFileToClip(BaseMixer& mixer, MXclip& clip, int scope, const AssetUser& file,
                     const ClipLoadOptions& options) {
    const SkeletonRecord* figure = mixer.Figure();
    if (!figure || !file) return false;
    Reservoir& reservoir = GetReservoir();
    // The source is found before any clip is touched, so a failure here leaves the clips as they
    // were.
    const std::shared_ptr<RsvrClip> source = reservoir.FindOrAddMotionSource(file, *figure, options, AskUser);
    if (!source) return false;
    // This copy keeps the old source alive while clips let go of it; the wider scopes still need
    // it to tell which clips are meant.
    const std::shared_ptr<BaseRsvrClip> former = clip.source;
    const RsvrFileGroup* formerGroup = former ? reservoir.FindGroupOfMotionSource(*former) : nullptr;
    // A clip without a source, or with one that belongs to no motion group, has nothing to share
    // with others. The wider scopes then change this clip alone.
    if (scope == ClipAlone || !former || !formerGroup) {
        clip.ReplaceSource(source);
        mixer.SetDirty(true);
    } else if (scope == ClipsOfSource) {
        ReplaceSourceInAllMixers(*former, source);
    } else {
        // A source belongs to one figure, so each clip gets one that is found for the figure of
        // its own mixer. Null is returned for clips of other groups, for those without a source or
        // figure, and when the file gives no motion for that figure.
        GiveSourcesToClips([&](BaseMixer& other, MXclip& played) -> std::shared_ptr<BaseRsvrClip> {
            if (!played.source || !other.Figure() ||
                reservoir.FindGroupOfMotionSource(*played.source) != formerGroup)
                return nullptr;
            return reservoir.FindOrAddMotionSource(file, *other.Figure(), options, AskUser);
        });
    }
    mixer.ResolveSources();
    return true;
}

bool ReplaceSelectedClipSources(MixerMain& editor, int scope, const AssetUser& file,
                                const ClipLoadOptions& options) {
    bool isReplaced = false;
    ForEachTrack(editor, [&](BaseMixer& mixer, MXtrackgroup&, MXtrack& track) {
        track.ForEachClip([&](MXclip& clip) {
            // A clip that fails does not stop the others; one success is enough for the result to
            // be true.
            if (clip.selected && ApplyFileToClip(mixer, clip, scope, file, options)) isReplaced = true;
        });
    });
    return isReplaced;
}

void FitSelectedClips(MixerMain& editor) {
    const ClipReplacement& replacement = clipReplacement;
    if (replacement.length != KeepClipLength) {
        // Only the two lengths other than KeepClipLength come here. The flag is true for
        // CutToClipLength and false for TakeSourceLength; weights and warps are handled by the
        // same call.
        ResetSelectedClipsToSource(editor, replacement.length == CutToClipLength, replacement.resetWeights,
                                   replacement.dropTimeWarps);
        return;
    }
    if (!replacement.resetWeights && !replacement.dropTimeWarps) return;
    ForEachTrack(editor, [&](BaseMixer& mixer, MXtrackgroup&, MXtrack& track) {
        // Tracks without a selected clip in either row are left before SetDirty, so they don't
        // mark their mixer as changed.
        if (!HasSelectedClip(track.rowA) && !HasSelectedClip(track.rowB)) return;
        track.ForEachClip([&](MXclip& clip) {
            if (!clip.selected) return;
            clip.trimstart = clip.orgstart;
            clip.trimend = clip.orgend;
            if (replacement.resetWeights) clip.weightCurve.Reset();
            if (replacement.dropTimeWarps) clip.timeWarpActive = 0;
        });
        mixer.SetDirty(true);
    });
}

bool MayChangeFileOfOtherClips(int scope, const std::string& path, HWND owner) {
    constexpr int kTexts[] = {text::UnselectedClipsChangeToo, text::OtherSourcesChangeToo,
                              text::OtherFilesChangeToo};
    const Reservoir& reservoir = GetReservoir();
    std::vector<const MXclip*> selected, others;
    ForEachSceneMixer([&](BaseMixer& mixer) {
        mixer.ForEachClip([&](const MXclip& clip) { (clip.selected ? selected : others).push_back(&clip); });
    });
    // With ClipAlone no other clip is reached. Otherwise it must share the source of every
    // selected clip, or with ClipsOfFile at least the group. The other clip's source is
    // dereferenced here, so it has to be tested before the call, as isConflict does.
    const auto isReached = [&](const MXclip& other) {
        return scope != ClipAlone && std::all_of(selected.begin(), selected.end(), [&](const MXclip* clip) {
                   if (!clip->source) return false;
                   return clip->source == other.source ||
                          (scope == ClipsOfFile && reservoir.FindGroupOfMotionSource(*clip->source) ==
                                                       reservoir.FindGroupOfMotionSource(*other.source));
               });
    };
    // A conflict is an unselected clip that plays this very file, compared without regard to case,
    // and is not reached by the change.
    const bool isConflict = std::any_of(others.begin(), others.end(), [&](const MXclip* clip) {
        return clip->source && _stricmp(clip->source->file.FileName(), path.c_str()) == 0 &&
               !isReached(*clip);
    });
    if (!isConflict) return true;
    // The clamp keeps the index inside the three texts: scope 2 takes kTexts[1], and a scope of 0
    // would take kTexts[0].
    return MessageBox(owner ? owner : GetCOREInterface()->MainWindow(),
                      LoadResourceCStr(kTexts[std::clamp(scope, 1, 3) - 1]).Data(),
                      LoadResourceCStr(text::Title).Data(), MB_OKCANCEL | MB_ICONEXCLAMATION) == IDOK;
}

// ---- Commands of the mixer editor

namespace {

LRESULT ReplaceOptionsDlgProc(HWND dialog, unsigned message, WPARAM wParam, LPARAM) {
    if (message == WM_INITDIALOG) {
        PlaceWindowNearCursor(dialog);
        ShowReplacement(dialog, clipReplacement);
        return 1;
    }
    if (message == WM_CLOSE) return EndDialog(dialog, 0);
    if (message != WM_COMMAND) return 0;
    const int id = LOWORD(wParam);
    // Ends with 1 for OK and 0 for Cancel, which is what AskHowToReplace compares with.
    if (id == IDOK || id == IDCANCEL) return EndDialog(dialog, id == IDOK);
    return ChangeReplacement(dialog, clipReplacement, id);
}

bool AskHowToReplace(HWND owner) {
    // Compared with 1 and not just tested for nonzero, because DialogBoxParam returns -1 when the
    // dialog can't be created.
    return DialogBoxParam(resourceLibrary, replace_clips_dialog::Dialog, owner, ReplaceOptionsDlgProc, 0) ==
           1;
}

}  // namespace

bool ReplaceClipSourcesWithFile(MixerMain& editor) {
    KindCount tracks;
    CountSelectedClips(editor, &tracks);
    // Equal when both kinds are selected or neither is: two rig clips and one host clip give true
    // == true, and nothing is replaced. Past this line exactly one kind is present, so tracks.rig
    // alone decides the branches below.
    if ((tracks.rig > 0) == (tracks.host > 0)) return false;
    ClipMotionDialog dialog;
    const std::vector<std::string> paths =
        tracks.rig ? std::vector{dialog.ChooseFile("")} : ChooseTavoFiles(false, "");
    // An empty first path counts as no choice. Only the first path is used, even if several were
    // chosen.
    if (paths.empty() || paths[0].empty() || !AskHowToReplace(editor.windows.window)) return false;
    const AssetUser file = ClipFile(paths[0]);
    const WaitCursor wait;
    const bool isReplaced =
        tracks.rig ? ReplaceSelectedClipSources(editor, clipReplacement.scope, file, dialog.Chosen())
                   : ReplaceSelectedTavoClipSources(editor, clipReplacement.scope, file);
    // Fitting goes by the sources that the clips have now, so it must follow the replacement.
    if (isReplaced) FitSelectedClips(editor);
    return isReplaced;
}

bool ReplaceClipSourcesFromReservoir(MixerMain& editor) {
    KindCount tracks;
    CountSelectedClips(editor, &tracks);
    if ((tracks.rig > 0) == (tracks.host > 0)) return false;
    const SourceFile* chosen = ChooseFileGroup(editor.windows.window, tracks.rig > 0, clipReplacement);
    if (!chosen) return false;
    const WaitCursor wait;
    // The cast holds because ChooseFileGroup lists only motion groups when it is asked for rigs.
    // The group itself serves as the load options, so the clips are loaded as the group was.
    const bool isReplaced = tracks.rig
                                ? ReplaceSelectedClipSources(editor, clipReplacement.scope, chosen->file,
                                                             *static_cast<const RsvrFileGroup*>(chosen))
                                : ReplaceSelectedTavoClipSources(editor, clipReplacement.scope, chosen->file);
    if (isReplaced) FitSelectedClips(editor);
    return isReplaced;
}

int MXclip::LoadFile(int option, const char* file, int zeroFootHeight) {
    // Option is a ReplaceScope from 1 to 3; other values, a null or empty name and mixers of host
    // objects are refused before an undo step begins.
    if (!file || !*file || mixer->IsTavoMixer() || option < ClipAlone || option > ClipsOfFile) return 0;
    EditorStep step(GetMixerMain(), text::LoadFile, UndoSources);
    const bool isLoaded =
        ApplyFileToClip(*mixer, *this, option, ClipFile(file), {.loadOption1 = zeroFootHeight});
    // A load that failed must not leave an undo step behind.
    if (!isLoaded) step.Cancel();
    return isLoaded;
}

}  // namespace kavel
