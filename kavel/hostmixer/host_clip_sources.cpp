// Files of host animation on tracks and clips.
#include <algorithm>

#include "kavel/files/dialogs/file_dialogs.h"
#include "kavel/hostmixer/host_mixers.h"
#include "kavel/hostmixer/resources.h"
#include "kavel/mixer/commands/mixer_undo.h"
#include "kavel/mixer/mix_edit.h"
#include "kavel/mixer/sources/clip_replacement.h"
#include "kavel/mixer/sources/clip_sources.h"
#include "kavel/mixer/sources/reservoir.h"
#include "kavel/mixer/window/mixer_main.h"
#include "kavel/plugin/command_texts.h"
#include "platform/host/core/core_interface.h"
#include "platform/host/edit/hold.h"
#include "platform/host/files/anim_files.h"
#include "platform/host/files/assets.h"

namespace kavel {
namespace {

// A null name, which a missing map file arrives as, becomes an empty AssetUser, so the callers
// needn't tell the two cases apart.
AssetUser AssetOf(const char* file) {
    return file ? IAssetManager::Get().AssetFor(file) : AssetUser();
}

// Gives null for a mixer that isn't a TavoMixer or has no master, and the callers then change
// nothing. The master takes part in the search, so a source found for one mixer can't be handed to
// a clip of another.
std::shared_ptr<TavoRsvrClip> FindSource(BaseMixer& mixer, const AssetUser& file, const AssetUser& mapFile) {
    auto* const host = dynamic_cast<TavoMixer*>(&mixer);
    MasterTavoClip* const master = host ? host->Master() : nullptr;
    return master ? GetReservoir().FindOrAddTavoSource(file, mapFile, *master, AskUser) : nullptr;
}

}  // namespace

int MXtrack::AppendTavoClip(const char* file, const char* mapFile, int gap) {
    // Taken before FindSource, which may itself add to the reservoir.
    const ReservoirState former(GetReservoir());
    const auto source = FindSource(*mixer, AssetOf(file), AssetOf(mapFile));
    if (!source) return 0;
    AppendClipWithGap(*this, source, former, gap);
    return 1;
}

// The other clips that change with this one may lie in other mixers, where the file moves other objects.
int MXclip::LoadTavoAnimationFile(int option, const char* file, const char* mapFile) {
    const AssetUser asset = AssetOf(file), map = AssetOf(mapFile);
    ReservoirState formerSources(GetReservoir());
    // Asked for the clip's own mixer first, so that a file that can't be had ends the call before
    // a hold is begun or a clip is changed.
    const auto replacement = FindSource(*mixer, asset, map);
    if (!replacement || option < ClipAlone || option > ClipsOfFile) return 0;
    // A copy of the pointer, not a reference: this clip gets its new source during the loop below,
    // while clips of later mixers are still compared with the former one.
    const std::shared_ptr<BaseRsvrClip> former = source;
    const auto isMeant = [&](const MXclip& clip) {
        if (&clip == this) return true;
        if (!former || !clip.source || option == ClipAlone) return false;
        return option == ClipsOfSource ? clip.source == former : clip.source->file == former->file;
    };
    // Within a step that a caller has begun, the changes join that step, and accepting it is left
    // to the caller.
    const bool isOwnStep = !theHold.Holding();
    if (isOwnStep) theHold.Begin();
    GetTavoMotionClipMaster()->ForEach([&](ClipAssociation& group) {
        // Gathered first and replaced after the walk, so that no source changes while ForEachClip
        // is under way.
        std::vector<MXclip*> changed;
        group.mixer.ForEachClip([&](MXclip& clip) {
            if (isMeant(clip)) changed.push_back(&clip);
        });
        // Each mixer has its own master and needs its own source. A mixer without such clips
        // doesn't ask for one.
        const auto fitting = changed.empty() ? nullptr : FindSource(group.mixer, asset, map);
        if (!fitting) return;
        const MixEdit edit(group.mixer, text::ReplaceClips);
        for (MXclip* clip : changed) clip->ReplaceSource(fitting);
    });
    // Must come before the step is accepted, or the former sources wouldn't be part of it.
    PutSourcesUndo(std::move(formerSources));
    if (isOwnStep) AcceptUndo(text::ReplaceClips);
    return 1;
}

// ---- Commands of the editor

bool AddTavoClipFilesToTrack(const EditorPlace& place) {
    auto* const files = static_cast<IAnimationFiles*>(GetCOREInterface(ANIMATION_FILES_INTERFACE));
    AnimationFileChoice choice;
    if (!files) return false;
    files->SetBusy(1);
    const bool isChosen = files->ChooseFiles(choice);
    files->SetBusy(0);
    const char* const map = choice.map.empty() ? nullptr : choice.map.c_str();
    bool isAdded = false;
    // A cancelled dialog adds nothing, whatever the choice holds. A file that fails doesn't stop
    // those after it, and one success is enough for true.
    for (const std::string& file : choice.animations)
        if (isChosen && place.track->AppendTavoClip(file.c_str(), map, UsualClipGap())) isAdded = true;
    return isAdded;
}

bool AddReservoirTavoClipsToTrack(const EditorPlace& place, const std::vector<SourceFile*>& files) {
    bool isAdded = false;
    for (const SourceFile* file : files)
        if (place.track->AppendTavoClip(file->file.FileName(), nullptr, UsualClipGap())) isAdded = true;
    return isAdded;
}

bool ReplaceSelectedTavoClipSources(MixerMain& editor, int scope, const AssetUser& file) {
    // Collected before the first replacement, since a wide scope changes clips in other mixers
    // too.
    std::vector<MXclip*> selected;
    editor.ForEachMixer([&](BaseMixer& mixer) {
        if (!mixer.IsTavoMixer()) return;
        mixer.ForEachClip([&](MXclip& clip) {
            if (clip.selected) selected.push_back(&clip);
        });
    });
    bool isReplaced = false;
    for (MXclip* clip : selected)
        if (clip->LoadTavoAnimationFile(scope, file.FileName(), nullptr)) isReplaced = true;
    return isReplaced;
}

}  // namespace kavel
