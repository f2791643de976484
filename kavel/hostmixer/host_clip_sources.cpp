// Files of host animation on tracks and clips.
#include <algorithm>

#include "kavel/engine/keys/footstep_timing.h"
#include "kavel/files/file_dialogs.h"
#include "kavel/hostmixer/host_mixers.h"
#include "kavel/mixer/mix_edit.h"
#include "kavel/mixer/reservoir.h"
#include "kavel/plugin/command_texts.h"
#include "platform/host/edit/hold.h"
#include "platform/host/files/assets.h"

namespace kavel {
namespace {

constexpr int kAppendClip = 219, kReplaceSource = 40428;

enum Scope : int { kThisClip = 1, kSameSource = 2, kSameFile = 3 };

AssetUser AssetOf(const char* file) {
    return file ? IAssetManager::Get().AssetFor(file) : AssetUser();
}

std::shared_ptr<TavoRsvrClip> FindSource(BaseMixer& mixer, const AssetUser& file, const AssetUser& mapFile) {
    auto* const host = dynamic_cast<TavoMixer*>(&mixer);
    MasterTavoClip* const master = host ? host->Master() : nullptr;
    return master ? GetReservoir().FindOrAddTavoSource(file, mapFile, *master, AskUser) : nullptr;
}

}  // namespace

int MXtrack::AppendTavoClip(const char* file, const char* mapFile, int gap) {
    const auto source = FindSource(*mixer, AssetOf(file), AssetOf(mapFile));
    if (!source) return 0;
    const MixEdit edit(*mixer, kAppendClip);
    MXclip& clip = AppendClipFromSource(source);
    constexpr int kUsualFrames = 5;
    const int usual = kUsualFrames * KavGetTicksPerFrame();
    if (tracktype == kLayerTrack && rowA.size() > 1 && gap != usual) {
        clip.TakeSnapshot();
        clip.ShiftBy(std::max(gap, 0) - usual);
    }
    return 1;
}

// The other clips that change with this one may lie in other mixers, where the file moves other objects.
int MXclip::LoadTavoAnimationFile(int option, const char* file, const char* mapFile) {
    const AssetUser asset = AssetOf(file), map = AssetOf(mapFile);
    const auto replacement = FindSource(*mixer, asset, map);
    if (!replacement || option < kThisClip || option > kSameFile) return 0;
    const std::shared_ptr<BaseRsvrClip> former = source;
    const auto isMeant = [&](const MXclip& clip) {
        if (&clip == this) return true;
        if (!former || !clip.source || option == kThisClip) return false;
        return option == kSameSource ? clip.source == former : clip.source->file == former->file;
    };
    const bool isOwnStep = !theHold.Holding();
    if (isOwnStep) theHold.Begin();
    GetTavoMotionClipMaster()->ForEach([&](ClipAssociation& group) {
        std::vector<MXclip*> changed;
        group.mixer.ForEachClip([&](MXclip& clip) {
            if (isMeant(clip)) changed.push_back(&clip);
        });
        const auto fitting = changed.empty() ? nullptr : FindSource(group.mixer, asset, map);
        if (!fitting) return;
        const MixEdit edit(group.mixer, kReplaceSource);
        for (MXclip* clip : changed) clip->ReplaceSource(fitting);
    });
    if (isOwnStep) AcceptUndo(kReplaceSource);
    return 1;
}

}  // namespace kavel
