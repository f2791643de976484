// Adds, deletes and changes the trackgroups and tracks that are selected. Who calls holds the undo step.
#include <algorithm>

#include "kavel/mixer/commands/clip_commands.h"
#include "kavel/mixer/commands/mixer_commands.h"
#include "kavel/mixer/commands/structure_commands.h"
#include "kavel/mixer/resources.h"
#include "kavel/mixer/window/displayed_rigs.h"
#include "kavel/mixer/window/mixer_walks.h"

namespace kavel {
namespace {

// Callers that erase groups must ask this while the group still holds its tracks, because the
// answer goes to SetDirty afterwards.
bool HasTransitionTrack(const MXtrackgroup& group) {
    return std::any_of(group.tracks.begin(), group.tracks.end(),
                       [](const auto& track) { return track->tracktype == kTransitionTrack; });
}

std::unique_ptr<MXtrack> NewTrack(BaseMixer& mixer, int type) {
    auto track = std::make_unique<MXtrack>(&mixer);
    track->tracktype = type;
    return track;
}

// What is above in the window comes later in the list. New items are put there while the list is walked from
// its end, so they are not met again.
template <class List, class Insert>
void InsertBesideSelected(const List& list, bool above, Insert insert) {
    // The size is read once, before the first insertion. With items 0 to 2 and item 1 selected,
    // above inserts at 2, while below inserts at 1 and so pushes the selected item up to 2. In
    // both cases the walk goes on with item 0.
    for (int i = int(list.size()) - 1; i >= 0; --i)
        if (list[i]->selected) insert(above ? i + 1 : i);
}

}  // namespace

// The index of the new group is the present count, so it lands at the end of the list, which is
// the top in the window.
void AddTrackgroupToSelectedMixers(MixerMain& editor) {
    editor.ForEachMixer([](BaseMixer& mixer) {
        if (mixer.selected) mixer.AddTrackgroup(mixer.NumTrackgroups());
    });
}

// Each selected trackgroup gets a new one of its own beside it, so two selected groups give two
// new ones.
void InsertTrackgroups(MixerMain& editor, bool above) {
    editor.ForEachMixer([&](BaseMixer& mixer) {
        InsertBesideSelected(mixer.trackgroups, above, [&](int i) { mixer.AddTrackgroup(i); });
    });
}

void AddTrackToSelectedTrackgroups(MixerMain& editor, int type) {
    editor.ForEachMixer([&](BaseMixer& mixer) {
        for (const auto& group : mixer.trackgroups)
            if (group->selected) group->tracks.push_back(NewTrack(mixer, type));
    });
}

void InsertTracks(MixerMain& editor, bool above, int type) {
    editor.ForEachMixer([&](BaseMixer& mixer) {
        for (const auto& group : mixer.trackgroups)
            InsertBesideSelected(group->tracks, above, [&](int i) {
                // The index counts within this group alone, since the walk is started afresh for
                // each group.
                group->tracks.insert(group->tracks.begin() + i, NewTrack(mixer, type));
            });
    });
}

// Tracks that already have the type are passed over: ChangeType is not called for them and they do
// not mark their mixer.
void SetSelectedTracksType(MixerMain& editor, int type) {
    ForEachTrack(editor, [&](BaseMixer& mixer, MXtrackgroup&, MXtrack& track) {
        if (!track.selected || track.tracktype == type) return;
        track.ChangeType(type);
        mixer.SetDirty(type == kTransitionTrack);
    });
}

void DeleteSelectedTrackgroups(MixerMain& editor) {
    editor.ForEachMixer([](BaseMixer& mixer) {
        bool found = false, hadTransitions = false;
        // The test runs while the group still exists, which is the last moment to see whether it
        // held a transition track. The assignment in the last return notes that something goes and
        // yields the true that erases it.
        std::erase_if(mixer.trackgroups, [&](const auto& group) {
            if (!group->selected) return false;
            hadTransitions = hadTransitions || HasTransitionTrack(*group);
            return found = true;
        });
        if (found) mixer.SetDirty(hadTransitions);
    });
}

// Looks into all groups, selected or not. A mixer is marked once, after its last group, and only
// if it lost a track.
void DeleteSelectedTracks(MixerMain& editor) {
    editor.ForEachMixer([](BaseMixer& mixer) {
        bool found = false, hadTransitions = false;
        for (const auto& group : mixer.trackgroups) {
            std::erase_if(group->tracks, [&](const auto& track) {
                if (!track->selected) return false;
                hadTransitions = hadTransitions || track->tracktype == kTransitionTrack;
                return found = true;
            });
        }
        if (found) mixer.SetDirty(hadTransitions);
    });
    // Must follow the erasing. It takes out each group without tracks, including those that had
    // none before this command.
    RemoveEmptyTrackgroups(editor);
}

void ClearSelectedTracks(MixerMain& editor) {
    ForEachTrack(editor, [](BaseMixer& mixer, MXtrackgroup&, MXtrack& track) {
        if (!track.selected) return;
        track.ClearClips();
        mixer.SetDirty(track.tracktype == kTransitionTrack);
    });
}

// Groups and tracks stay and only their clips go. The mixer is marked once for each selected
// group, also when that group held no clips.
void ClearSelectedTrackgroups(MixerMain& editor) {
    editor.ForEachMixer([](BaseMixer& mixer) {
        for (const auto& group : mixer.trackgroups) {
            if (!group->selected) continue;
            for (const auto& track : group->tracks) track->ClearClips();
            mixer.SetDirty(HasTransitionTrack(*group));
        }
    });
}

void RemoveEmptyTrackgroups(MixerMain& editor) {
    editor.ForEachMixer([](BaseMixer& mixer) {
        std::erase_if(mixer.trackgroups, [](const auto& group) { return group->tracks.empty(); });
    });
}

// ---- Everything that is selected

void DeleteSelected(MixerMain& editor) {
    // From the outside in: once a mixer or group is gone, the later calls have no need to visit
    // what was in it.
    RemoveSelectedMixers(editor);
    DeleteSelectedTrackgroups(editor);
    DeleteSelectedTracks(editor);
    DeleteSelectedClips(editor);
    DeleteSelectedTimeWarpKeys(editor);
    DeleteSelectedWeightKeys(editor);
}

// Takes the route of the window's Delete command, whereas DeleteSelected does the work directly.
void DeleteSelection(MixerMain& editor) {
    HandleCommand(editor, mixer_window::Delete);
}

}  // namespace kavel
