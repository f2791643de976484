// New clips on the selected track, from files or from what the reservoir holds.
#include "kavel/mixer/commands/clip_adding.h"
#include "kavel/files/dialogs/file_dialogs.h"
#include "kavel/mixer/mixer.h"
#include "kavel/mixer/sources/clip_replacement.h"
#include "kavel/mixer/sources/file_group_dialogs.h"
#include "kavel/mixer/sources/reservoir.h"
#include "kavel/mixer/sources/source_saving.h"
#include "kavel/mixer/window/mixer_main.h"
#include "kavel/mixer/window/mixer_selection.h"
#include "kavel/plugin/window_helpers.h"

namespace kavel {
namespace {

// A file that can't be read adds none.
bool AddClip(const EditorPlace& place, const AssetUser& file, const ClipLoadOptions& options) {
    // The source is loaded for the mixer's figure, so without one there is nothing to load it for.
    const SkeletonRecord* figure = place.mixer->Figure();
    if (!figure) return false;
    const std::shared_ptr<RsvrClip> source =
        GetReservoir().FindOrAddMotionSource(file, *figure, options, AskUser);
    if (!source) return false;
    place.track->AppendClipFromSource(source);
    return true;
}

// Called once after the whole batch and not for each clip, because transitions depend on all clips
// of the track.
void ShowNewClips(const EditorPlace& place) {
    place.mixer->ResolveSources();
    place.track->FindTransitions(false, true);
    place.mixer->SetDirty(place.track->tracktype == kTransitionTrack);
}

}  // namespace

bool AddClipFilesToTrack(MixerMain& editor) {
    const EditorPlace place = FindSelectedTrack(editor);
    if (!place.track) return false;
    // Tavo mixers take their own path before the dialog for motion files opens.
    if (place.mixer->IsTavoMixer()) return AddTavoClipFilesToTrack(place);
    ClipMotionDialog dialog;
    const std::vector<std::string> paths = dialog.ChooseFiles();
    const WaitCursor wait;
    bool isAdded = false;
    // AddClip stands before the ||, so each path is tried even after a success. With the operands
    // swapped, the first clip added would keep the others from being loaded.
    for (const std::string& path : paths)
        isAdded = AddClip(place, ClipFile(path), dialog.Chosen()) || isAdded;
    if (isAdded) ShowNewClips(place);
    return isAdded;
}

bool AddReservoirClipsToTrack(MixerMain& editor) {
    const EditorPlace place = FindSelectedTrack(editor);
    if (!place.track) return false;
    const std::vector<SourceFile*> files =
        ChooseFileGroups(editor.windows.window, !place.mixer->IsTavoMixer());
    if (place.mixer->IsTavoMixer()) return AddReservoirTavoClipsToTrack(place, files);
    const WaitCursor wait;
    bool isAdded = false;
    for (SourceFile* file : files) {
        // The cast relies on the groups being those of motion files, which is why Tavo mixers have
        // returned above. Each file is loaded with the options that its group already has, so the
        // existing source can be found again.
        const ClipLoadOptions load = *static_cast<RsvrFileGroup*>(file);
        isAdded = AddClip(place, file->file, load) || isAdded;
    }
    if (isAdded) ShowNewClips(place);
    return isAdded;
}

}  // namespace kavel
