/*
 * Walks through the mixers of the scene to count, refresh, replace or remove the sources that
 * their clips play. ForEachSceneMixer is the way in for all of it. Functions that change clips
 * mark only the mixers concerned as dirty, and answer whether there were any.
 */
#include "kavel/mixer/sources/mixer_sources.h"

#include "kavel/mixer/clip_removal.h"
#include "kavel/mixer/mixer.h"
#include "kavel/mixer/window/mixer_main.h"
#include "kavel/plugin/master/master.h"
#include "kavel/plugin/master/rig_lookup.h"

namespace kavel {

void ForEachSceneMixer(const std::function<void(BaseMixer& mixer)>& action) {
    for (KavMaster* rig : CollectSceneRigs()) action(*rig->sources.mixer);
    // Rigs bring their own mixers above, so only those of host objects are taken from the editor.
    GetMixerMain().ForEachMixer([&](BaseMixer& mixer) {
        if (mixer.IsTavoMixer()) action(mixer);
    });
}

std::map<const BaseRsvrClip*, int> CountSourceUses() {
    // Clips without a source are counted under null.
    std::map<const BaseRsvrClip*, int> uses;
    ForEachSceneMixer(
        [&](BaseMixer& mixer) { mixer.ForEachClip([&](const MXclip& clip) { ++uses[clip.source.get()]; }); });
    return uses;
}

void KnowSourceRanges(const BaseRsvrClip& source) {
    ForEachSceneMixer([&](BaseMixer& mixer) {
        mixer.ForEachClip([&](MXclip& clip) {
            if (clip.source.get() == &source) clip.KnowSourceRange();
        });
    });
}

bool GiveSourcesToClips(const SourceOfClip& find) {
    bool isChanged = false;
    ForEachSceneMixer([&](BaseMixer& mixer) {
        bool isMixChanged = false;
        mixer.ForEachClip([&](MXclip& clip) {
            const std::shared_ptr<BaseRsvrClip> source = find(mixer, clip);
            // Getting the source that it already has is no change, so such a clip doesn't make its
            // mixer dirty.
            if (!source || source == clip.source) return;
            clip.ReplaceSource(source);
            isMixChanged = true;
        });
        if (!isMixChanged) return;
        isChanged = true;
        // Once for each changed mixer, after all of its clips have their new sources.
        mixer.ResolveSources();
        mixer.SetDirty(true);
    });
    return isChanged;
}

void ReplaceSourceInAllMixers(const BaseRsvrClip& former, const std::shared_ptr<BaseRsvrClip>& source) {
    GiveSourcesToClips(
        [&](BaseMixer&, MXclip& clip) { return clip.source.get() == &former ? source : nullptr; });
}

bool RemoveSourceFromAllMixers(const BaseRsvrClip& source) {
    bool isRemoved = false;
    ForEachSceneMixer([&](BaseMixer& mixer) {
        if (!mixer.UsesSource(source)) return;
        isRemoved = true;
        mixer.ForEachTrack([&](MXtrack& track) {
            RemoveClips(track, [&](ClipRow& row) {
                // Tells RemoveClips whether this row lost any clips.
                return std::erase_if(row, [&](const auto& clip) { return clip->source.get() == &source; }) >
                       0;
            });
        });
        mixer.SetDirty(true);
    });
    return isRemoved;
}

}  // namespace kavel
