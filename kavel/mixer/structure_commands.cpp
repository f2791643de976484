// Adds, deletes and changes the trackgroups and tracks that are selected. Who calls holds the undo step.
#include <algorithm>

#include "kavel/mixer/mixer_walks.h"

namespace kavel {
namespace {

// Has to be asked while the group still has its tracks. The answer goes to SetDirty, which is told
// whether transition tracks were touched.
bool HasTransitionTrack(const MXtrackgroup& group) {
    return std::any_of(group.tracks.begin(), group.tracks.end(),
                       [](const auto& track) { return track->tracktype == kTransitionTrack; });
}

// The type is set before the track gets into a list, so no walk meets it half made.
std::unique_ptr<MXtrack> NewTrack(BaseMixer& mixer, int type) {
    auto track = std::make_unique<MXtrack>(&mixer);
    track->tracktype = type;
    return track;
}

// What is above in the window comes later in the list. New items are put there while the list is walked from
// its end, so they are not met again.
template <class List, class Insert>
void InsertBesideSelected(const List& list, bool above, Insert insert) {
    // An insertion moves only items at its place and after it, so the lower indexes still to come
    // stay right. With A and B selected, "above" inserts at 2 and then at 1, giving A, new, B,
    // new; otherwise it inserts at 1 and then 0, giving new, A, new, B.
    for (int i = int(list.size()) - 1; i >= 0; --i)
        if (list[i]->selected) insert(above ? i + 1 : i);
}

}  // namespace

void MixerMain::AddTrackgroupToSelectedMixers() {
    ForEachMixer([](BaseMixer& mixer) {
        // The place behind the last trackgroup is the topmost one in the window.
        if (mixer.selected) mixer.AddTrackgroup(mixer.NumTrackgroups());
    });
}

void MixerMain::InsertTrackgroups(bool above) {
    ForEachMixer([&](BaseMixer& mixer) {
        // This changes the very list being walked, which works because the walk uses indexes and
        // reads the list afresh at each step.
        InsertBesideSelected(mixer.trackgroups, above, [&](int i) { mixer.AddTrackgroup(i); });
    });
}

void MixerMain::AddTrackToSelectedTrackgroups(int type) {
    ForEachMixer([&](BaseMixer& mixer) {
        for (const auto& group : mixer.trackgroups)
            if (group->selected) group->tracks.push_back(NewTrack(mixer, type));
    });
}

void MixerMain::InsertTracks(bool above, int type) {
    ForEachMixer([&](BaseMixer& mixer) {
        for (const auto& group : mixer.trackgroups)
            InsertBesideSelected(group->tracks, above, [&](int i) {
                // The position is worked out anew each time, since an insertion can make earlier
                // iterators invalid.
                group->tracks.insert(group->tracks.begin() + i, NewTrack(mixer, type));
            });
    });
}

void MixerMain::SetSelectedTracksType(int type) {
    ForEachTrack(*this, [&](BaseMixer& mixer, MXtrackgroup&, MXtrack& track) {
        // A track that has the type already is left alone, and its mixer isn't marked for nothing.
        if (!track.selected || track.tracktype == type) return;
        track.ChangeType(type);
        mixer.SetDirty(type == kTransitionTrack);
    });
}

void MixerMain::DeleteSelectedTrackgroups() {
    ForEachMixer([](BaseMixer& mixer) {
        bool found = false, hadTransitions = false;
        std::erase_if(mixer.trackgroups, [&](const auto& group) {
            if (!group->selected) return false;
            // Must be noted before the group is erased, as nothing is left to ask afterwards.
            hadTransitions = hadTransitions || HasTransitionTrack(*group);
            // Notes that something was found and, as the value of the assignment, tells erase_if
            // to remove it.
            return found = true;
        });
        if (found) mixer.SetDirty(hadTransitions);
    });
}

void MixerMain::DeleteSelectedTracks() {
    ForEachMixer([](BaseMixer& mixer) {
        bool found = false, hadTransitions = false;
        for (const auto& group : mixer.trackgroups) {
            std::erase_if(group->tracks, [&](const auto& track) {
                if (!track->selected) return false;
                hadTransitions = hadTransitions || track->tracktype == kTransitionTrack;
                return found = true;
            });
        }
        // Marked once for each mixer, after all its groups are done, and not at all if nothing was
        // deleted.
        if (found) mixer.SetDirty(hadTransitions);
    });
    // A group that lost its last track goes too, but so does one that was empty before.
    RemoveEmptyTrackgroups();
}

// The tracks stay, with their type and place; only their clips go.
void MixerMain::ClearSelectedTracks() {
    ForEachTrack(*this, [](BaseMixer& mixer, MXtrackgroup&, MXtrack& track) {
        if (!track.selected) return;
        track.ClearClips();
        mixer.SetDirty(track.tracktype == kTransitionTrack);
    });
}

void MixerMain::ClearSelectedTrackgroups() {
    ForEachMixer([](BaseMixer& mixer) {
        for (const auto& group : mixer.trackgroups) {
            if (!group->selected) continue;
            // All tracks of a selected group are cleared, whether or not they are selected
            // themselves.
            for (const auto& track : group->tracks) track->ClearClips();
            mixer.SetDirty(HasTransitionTrack(*group));
        }
    });
}

// Doesn't mark the mixers as changed; DeleteSelectedTracks has done that where tracks were
// deleted.
void MixerMain::RemoveEmptyTrackgroups() {
    ForEachMixer([](BaseMixer& mixer) {
        std::erase_if(mixer.trackgroups, [](const auto& group) { return group->tracks.empty(); });
    });
}

// ---- Everything that is selected

void MixerMain::DeleteSelected() {
    // From the outside in: what went with its mixer or group isn't met again by the later steps.
    RemoveSelectedMixers();
    DeleteSelectedTrackgroups();
    DeleteSelectedTracks();
    DeleteSelectedClips();
    DeleteSelectedTimeWarpKeys();
    DeleteSelectedWeightKeys();
}

// Takes the way through HandleCommand instead of calling DeleteSelected, so it does just what that
// command does.
void MixerMain::DeleteSelection() {
    constexpr int kDeleteButton = 2160;
    HandleCommand(kDeleteButton);
}

}  // namespace kavel
