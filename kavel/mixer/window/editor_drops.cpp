// Where dragged things go when the mouse button is released.
#include <algorithm>

#include "kavel/hostmixer/host_mixers.h"
#include "kavel/mixer/commands/structure_commands.h"
#include "kavel/mixer/window/displayed_rigs.h"
#include "kavel/mixer/window/editor_drops.h"
#include "kavel/mixer/window/editor_hits.h"
#include "kavel/mixer/window/mixer_selection.h"
#include "kavel/mixer/window/mixer_walks.h"
#include "kavel/plugin/master/master.h"

namespace kavel {

namespace {

// A row that the drag doesn't change has none.
bool HasNewOverlap(const MixerMain& editor) {
    // Covers every track and not just the target, because clips that stay in their own rows may
    // also have come to lie over others.
    bool has = false;
    ForEachTrack(editor, [&](BaseMixer&, MXtrackgroup&, MXtrack& track) {
        ForEachRow(track, [&](const ClipRow& row) { has = has || HasNewOverlap(row); });
    });
    return has;
}

}  // namespace

// ---- Clips

// False: they don't fit there. The rows may then be half done, and the undo step is cancelled.
bool DropClips(MixerMain& editor) {
    // The target is looked up again for the point of the release, so it doesn't depend on what the
    // last move found.
    FindDropRow(editor);
    const bool copies = editor.drag.dragCopies;
    const ClipPlace source = editor.drag.dragSource, target = editor.drag.dropTarget;
    bool fits = true;
    const auto take = [&](ClipRow& row, ClipRow& from) {
        // After the first failure nothing more is taken. The target mixer is read without a test,
        // so this may be used only when there is a target track.
        fits = fits && TakeSelectedClips(row, from, *target.mixer, copies);
    };
    // A layer track has just one row for clips. Clips from both rows of a transition track can't
    // be told apart there, so such a drop is treated like one without a target, and the clips stay
    // in their own tracks.
    const bool ontoLayer = target.track && target.track->tracktype == kLayerTrack;
    const bool bothRows =
        source.track && source.track->tracktype == kTransitionTrack && source.rows == BothRows;
    if (source.track && target.track && !(bothRows && ontoLayer)) {
        MXtrack &from = *source.track, &to = *target.track;
        // Both values are read before the clips arrive. A track that already had clips gets its
        // height setting back afterwards, an empty one keeps what the drop has made of it.
        const bool wasEmpty = to.rowA.empty() && to.rowB.empty();
        const bool preservesHeight = to.GetTransPreserveHgt();
        if (bothRows) {
            take(to.rowA, from.rowA);
            take(to.rowB, from.rowB);
        } else {
            // The row numbers mean something only for transition tracks. A layer track is read
            // from and written to in its first row, whatever the number says.
            const bool fromB = from.tracktype == kTransitionTrack && source.rows == IMXtrack::RowB;
            const bool toB = !ontoLayer && target.rows == IMXtrack::RowB;
            take(toB ? to.rowB : to.rowA, fromB ? from.rowB : from.rowA);
        }
        if (!wasEmpty) to.PreserveHeight(preservesHeight);
    } else {
        // There is no single source or no usable target: every selected clip stays in its row, at
        // the time it was dragged to. The row is then both where the clips come from and where
        // they go.
        ForEachTrack(editor, [&](BaseMixer& mixer, MXtrackgroup&, MXtrack& track) {
            ForEachRow(track, [&](ClipRow& row) {
                if (HasSelectedClip(row)) fits = fits && TakeSelectedClips(row, row, mixer, copies);
            });
        });
    }
    if (!fits || HasNewOverlap(editor)) return false;
    // Source and target may belong to different mixers, so all of them are brought up to date.
    editor.ForEachMixer([](BaseMixer& mixer) {
        mixer.ResolveSources();
        mixer.ForEachTrack([](MXtrack& track) { track.FindTransitions(false, true); });
        mixer.SetDirty(true);
    });
    editor.selectionChanged = true;
    return true;
}

// ---- Rows

namespace {

// Takes what is selected out of a list, in its order.
template <class List>
void TakeSelected(List& list, List& taken) {
    // What was moved out leaves a null pointer behind, and those are erased in one go afterwards.
    // The items themselves keep their addresses, so plain pointers to them stay good while they
    // are between two lists.
    for (auto& item : list)
        if (item->selected) taken.push_back(std::move(item));
    std::erase(list, nullptr);
}

// Behind an item, which stays where it is while others are taken out.
template <class List>
void InsertBehind(List& list, const void* item, List& taken) {
    // The place is looked up by address, because indices have shifted once items were taken out.
    // With A, B, C in the list and B as the item, X comes to lie between B and C. A null or
    // missing item puts the taken ones at the front.
    const auto place =
        std::find_if(list.begin(), list.end(), [&](const auto& own) { return own.get() == item; });
    list.insert(place == list.end() ? list.begin() : place + 1, std::make_move_iterator(taken.begin()),
                std::make_move_iterator(taken.end()));
}

// The item that the dragged ones go behind, or the nearest one below it that isn't dragged itself.
template <class List>
const void* StayingItem(const List& list, int i, bool copies) {
    // In a list A, B, C with B and C selected, a drop at index 2 walks down to A, as B and C are
    // about to leave the list. When copying, C itself is the answer because it stays. An index
    // past the end counts as the last one, and a negative one gives null, which InsertBehind takes
    // as the front.
    i = std::min(i, int(list.size()) - 1);
    while (i >= 0 && list[i]->selected && !copies) --i;
    return i >= 0 ? list[i].get() : nullptr;
}

}  // namespace

namespace {

// A single clip without a source in the target mixer is enough to refuse the track. A track
// without clips can go anywhere.
bool CanPlay(BaseMixer& target, const MXtrack& track) {
    bool canPlay = true;
    track.ForEachClip([&](const MXclip& clip) { canPlay = canPlay && SourceFor(clip, target); });
    return canPlay;
}

bool CanPlay(BaseMixer& target, const MXtrackgroup& group) {
    return std::all_of(group.tracks.begin(), group.tracks.end(),
                       [&](const auto& track) { return CanPlay(target, *track); });
}

void MoveToMixer(MXtrack& track, BaseMixer& target) {
    // Relies on CanPlay having been asked for the same target, since the source that is found here
    // isn't tested again.
    track.ForEachClip([&](MXclip& clip) { BindToMixer(clip, target, SourceFor(clip, target)); });
    track.mixer = &target;
}

void MoveToMixer(MXtrackgroup& group, BaseMixer& target) {
    for (const auto& track : group.tracks) MoveToMixer(*track, target);
    // The filter is given up when the trackgroup changes its mixer and at least one of the two is
    // a Tavo mixer. This compares the old mixer with the new one, so group.mixer may be
    // overwritten only after it.
    const bool hasOwnObjects = group.mixer->IsTavoMixer() || target.IsTavoMixer();
    if (group.mixer != &target && hasOwnObjects) group.filter = TrackgroupFilter();
    group.mixer = &target;
}

}  // namespace

bool MoveSelectedTrackgroups(MixerMain& editor) {
    BaseMixer* target = editor.GetMixer(editor.drag.dropMixerIndex);
    if (!target || CountSelectedTrackgroups(editor).All() == 0) return false;
    // Found before anything is taken out, while the drop index still fits the list and the
    // selected items are still in it.
    const void* below =
        StayingItem(target->trackgroups, editor.drag.dropTrackgroupIndex, editor.drag.dragCopies);
    std::vector<std::unique_ptr<MXtrackgroup>> taken;
    bool fits = true;
    editor.ForEachMixer([&](BaseMixer& mixer) {
        for (const auto& group : mixer.trackgroups)
            fits = fits && (!group->selected || CanPlay(*target, *group));
    });
    // Up to here nothing has been changed, so a refusal leaves every mixer as it was.
    if (!fits) return false;
    editor.ForEachMixer([&](BaseMixer& mixer) {
        if (!editor.drag.dragCopies) {
            const std::size_t before = taken.size();
            TakeSelected(mixer.trackgroups, taken);
            if (taken.size() != before) mixer.SetDirty(true);
            return;
        }
        for (const auto& group : mixer.trackgroups) {
            if (!group->selected) continue;
            // The copy is made for the mixer it comes from, so that MoveToMixer can still see
            // whether the mixer changes. It is left unselected, and the selection stays with the
            // original.
            taken.push_back(std::make_unique<MXtrackgroup>(&mixer));
            taken.back()->Assign(*group, false);
            taken.back()->selected = 0;
        }
    });
    for (const auto& group : taken) MoveToMixer(*group, *target);
    // Inserting waits until all mixers have been walked through. Otherwise selected trackgroups
    // that already arrived in the target could be taken a second time.
    InsertBehind(target->trackgroups, below, taken);
    target->ResolveSources();
    target->SetDirty(true);
    return true;
}

bool MoveSelectedTracks(MixerMain& editor) {
    BaseMixer* target = editor.GetMixer(editor.drag.dropMixerIndex);
    // Tracks need a trackgroup to go into, so a drop outside of one is refused, also when the
    // mixer itself is known.
    if (!target || editor.drag.dropTrackgroupIndex < 0 ||
        editor.drag.dropTrackgroupIndex >= target->NumTrackgroups())
        return false;
    MXtrackgroup& group = *target->trackgroups[editor.drag.dropTrackgroupIndex];
    const void* below = StayingItem(group.tracks, editor.drag.dropTrackIndex, editor.drag.dragCopies);
    std::vector<std::unique_ptr<MXtrack>> taken;
    bool fits = true, found = false;
    ForEachTrack(editor, [&](BaseMixer&, MXtrackgroup&, MXtrack& track) {
        if (!track.selected) return;
        found = true;
        // Tested for all selected tracks before the first one is moved, so a refusal changes
        // nothing.
        fits = fits && CanPlay(*target, track);
    });
    if (!fits || !found) return false;
    editor.ForEachMixer([&](BaseMixer& mixer) {
        for (const auto& from : mixer.trackgroups) {
            if (!editor.drag.dragCopies) {
                TakeSelected(from->tracks, taken);
                continue;
            }
            for (const auto& track : from->tracks) {
                if (!track->selected) continue;
                taken.push_back(std::make_unique<MXtrack>(&mixer));
                taken.back()->Assign(*track, false);
                taken.back()->selected = 0;
            }
        }
        mixer.SetDirty(true);
    });
    for (const auto& track : taken) MoveToMixer(*track, *target);
    InsertBehind(group.tracks, below, taken);
    // Must come after the insertion. If all tracks of the target trackgroup were dragged, it is
    // empty for a moment, and removing it then would leave the reference to it dangling.
    RemoveEmptyTrackgroups(editor);
    target->ResolveSources();
    target->SetDirty(true);
    return true;
}

// Rigs come first, then the mixers of host objects, whose order is that of the scene.
void MoveSelectedMixers(MixerMain& editor) {
    const auto isSelected = [](const KavMaster* master) { return master->sources.mixer->selected != 0; };
    const int count = int(editor.displayedKavs.size());
    // The drop index counts through rigs and host objects together, so it is cut off at the number
    // of rigs. A negative index means behind the last rig.
    const int place = editor.drag.dropMixerIndex < 0 ? count : std::min(editor.drag.dropMixerIndex, count);
    const auto middle = editor.displayedKavs.begin() + place;
    // The selected rigs before the place move up against it, those behind it move forward to it,
    // and the others keep their order. With A, B, C, D, A and D selected and place 2, the halves
    // become B, A and D, C. The iterator in the middle stays valid, as nothing is inserted or
    // erased.
    std::stable_partition(editor.displayedKavs.begin(), middle,
                          [&](const KavMaster* master) { return !isSelected(master); });
    std::stable_partition(middle, editor.displayedKavs.end(), isSelected);
    RenumberDisplayedKavels(editor);
    // What is left of the index after the rigs is the place among the host objects. With 3 rigs, a
    // drop at 5 gives 2 and a drop at 1 gives 0, while a negative index is passed on as -1.
    if (TavoMotionClipMaster* const hostMixers = FindTavoMotionClipMaster())
        hostMixers->MoveSelectedAssociations(
            editor.drag.dropMixerIndex < 0 ? -1 : editor.drag.dropMixerIndex - place);
}

}  // namespace kavel
