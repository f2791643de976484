// What is selected in the mixer editor. The marks lie in the mixes themselves, so undo brings them back.
#include <algorithm>

#include "kavel/mixer/commands/balance_dialog.h"
#include "kavel/mixer/commands/mixer_menus.h"
#include "kavel/mixer/sources/clip_sources.h"
#include "kavel/mixer/window/editor_hits.h"
#include "kavel/mixer/window/mixer_selection.h"
#include "kavel/mixer/window/mixer_walks.h"
#include "kavel/mixer/window/track_pane.h"

namespace kavel {

// ---- Clearing

void DeselectMixers(MixerMain& editor) {
    editor.ForEachMixer([](BaseMixer& mixer) { mixer.selected = 0; });
}

void DeselectTrackgroups(MixerMain& editor) {
    editor.ForEachMixer([](BaseMixer& mixer) {
        for (const auto& group : mixer.trackgroups) group->selected = 0;
    });
}

void DeselectTracks(MixerMain& editor) {
    editor.ForEachMixer(
        [](BaseMixer& mixer) { mixer.ForEachTrack([](MXtrack& track) { track.selected = 0; }); });
}

// Only marks may change in here: SelectHitItem keeps using a pointer to a mark across this call,
// so adding or removing clips, tracks or keys would leave that pointer dangling.
void DeselectEverything(MixerMain& editor) {
    DeselectMixers(editor);
    DeselectTrackgroups(editor);
    DeselectTracks(editor);
    editor.ForEachMixer([](BaseMixer& mixer) {
        mixer.ForEachClip([](MXclip& clip) {
            clip.selected = clip.transitionSelected = 0;
            clip.timeWarps.ClearSelection();
        });
        // The walk goes by weightMode, so keys on a curve that is not shown keep their marks.
        // HoldsSelection asks through the same walk and does not count them either.
        ForEachShownCurve(mixer, [](const ShownCurve& shown) { shown.curve.DeselectAll(); });
    });
    // Set even if nothing was selected before, so it does not prove that the selection differs.
    editor.selectionChanged = true;
}

// ---- Questions

namespace {

// Gives a reference, so callers can add to the right half of the count in one expression.
int& CountOf(KindCount& count, BaseMixer& mixer) {
    return mixer.IsTavoMixer() ? count.host : count.rig;
}

// A collapsed mixer counts through its own mark alone. The Count and Find functions below do walk
// collapsed mixers, so the answers can differ: a selected clip in a collapsed mixer is counted by
// CountSelectedClips, yet does not make HasSelection true.
bool HoldsSelection(BaseMixer& mixer, bool withTimeWarps) {
    if (mixer.selected) return true;
    if (mixer.minimized) return false;
    bool found = false;
    for (const auto& group : mixer.trackgroups) {
        found = found || group->selected;
        // The group's own mark was taken above, so a collapsed trackgroup still counts when it is
        // itself selected; its tracks and clips do not.
        if (group->minimized) continue;
        for (const auto& track : group->tracks) {
            found = found || track->selected;
            track->ForEachClip([&](const MXclip& clip) {
                // Callers pass editTimeWarps for withTimeWarps, so time warp points count only
                // while that tool setting is on.
                found = found || clip.selected || clip.transitionSelected ||
                        (withTimeWarps && clip.timeWarps.CountSelected() > 0);
            });
        }
    }
    ForEachShownCurve(mixer,
                      [&](const ShownCurve& shown) { found = found || shown.curve.CountSelected() > 0; });
    return found;
}

}  // namespace

KindCount CountSelectedMixers(const MixerMain& editor) {
    KindCount count;
    // Comparing with 0 adds exactly 1 for a selected mixer, whatever non-zero value its mark
    // holds.
    editor.ForEachMixer([&](BaseMixer& mixer) { CountOf(count, mixer) += mixer.selected != 0; });
    return count;
}

BaseMixer* GetSingleSelectedMixer(const MixerMain& editor) {
    BaseMixer* single = nullptr;
    editor.ForEachMixer([&](BaseMixer& mixer) {
        if (mixer.selected) single = &mixer;
    });
    // With several mixers selected the walk leaves the last one in single, so the count decides
    // whether it may be returned.
    return CountSelectedMixers(editor).All() == 1 ? single : nullptr;
}

// Unlike GetSingleSelectedMixer, this takes a mixer for anything selected inside it, by the rules
// of HoldsSelection. Null means none or more than one.
BaseMixer* GetSingleSelectingMixer(const MixerMain& editor) {
    BaseMixer* single = nullptr;
    int count = 0;
    editor.ForEachMixer([&](BaseMixer& mixer) {
        if (!HoldsSelection(mixer, editor.tools.editTimeWarps)) return;
        single = &mixer;
        ++count;
    });
    return count == 1 ? single : nullptr;
}

bool HasSelection(const MixerMain& editor) {
    bool found = false;
    editor.ForEachMixer(
        [&](BaseMixer& mixer) { found = found || HoldsSelection(mixer, editor.tools.editTimeWarps); });
    return found;
}

KindCount CountSelectedTrackgroups(const MixerMain& editor) {
    KindCount count;
    editor.ForEachMixer([&](BaseMixer& mixer) {
        for (const auto& group : mixer.trackgroups) CountOf(count, mixer) += group->selected != 0;
    });
    return count;
}

SelectedTracks CountSelectedTracks(const MixerMain& editor) {
    SelectedTracks selected;
    ForEachTrack(editor, [&](BaseMixer& mixer, MXtrackgroup&, MXtrack& track) {
        if (!track.selected) return;
        ++CountOf(selected.tracks, mixer);
        const bool isTransitionTrack = track.tracktype == kTransitionTrack;
        selected.transitionTracks += isTransitionTrack;
        // These flags are about the clips on selected tracks; whether the clips are selected
        // themselves plays no part. A missing source is looked for on transition tracks only.
        track.ForEachClip([&](const MXclip& clip) {
            selected.haveClips = true;
            if (!isTransitionTrack) return;
            selected.haveTransitionClips = true;
            if (LacksSource(clip)) selected.missTransitionClips = true;
        });
    });
    return selected;
}

// The optional tracks count is added to and not reset, so the caller has to pass one that starts
// at zero.
int CountSelectedClips(const MixerMain& editor, KindCount* tracks) {
    int count = 0;
    ForEachTrack(editor, [&](BaseMixer& mixer, MXtrackgroup&, MXtrack& track) {
        const int before = count;
        track.ForEachClip([&](const MXclip& clip) { count += clip.selected != 0; });
        // A rise in the running count means this track held a selected clip. If it goes from 2 to
        // 5, three clips are added but just one track.
        if (tracks && count != before) ++CountOf(*tracks, mixer);
    });
    return count;
}

int CountSelectedTransitions(const MixerMain& editor) {
    int count = 0;
    ForEachTrack(editor, [&](BaseMixer&, MXtrackgroup&, MXtrack& track) {
        // A transition has no mark of its own: it is kept in the clip it starts from, as
        // transitionSelected. The clip it leads to is left alone.
        for (const auto& [from, to] : track.GetTransitions()) count += from->transitionSelected != 0;
    });
    return count;
}

// An empty place.mixer means nothing has been found yet. The walk cannot be broken off, so that
// test is what keeps the first hit from being overwritten by later ones. With no hit the place
// comes back empty.
EditorPlace FindSelectedTrackgroup(const MixerMain& editor) {
    EditorPlace place;
    editor.ForEachMixer([&](BaseMixer& mixer) {
        for (const auto& group : mixer.trackgroups)
            if (!place.mixer && group->selected) place = {&mixer, group.get()};
    });
    return place;
}

EditorPlace FindSelectedTrack(const MixerMain& editor) {
    EditorPlace place;
    ForEachTrack(editor, [&](BaseMixer& mixer, MXtrackgroup& group, MXtrack& track) {
        if (!place.mixer && track.selected) place = {&mixer, &group, &track};
    });
    return place;
}

EditorPlace FindSelectedClip(const MixerMain& editor) {
    EditorPlace place;
    ForEachTrack(editor, [&](BaseMixer& mixer, MXtrackgroup& group, MXtrack& track) {
        track.ForEachClip([&](MXclip& clip) {
            if (!place.mixer && clip.selected) place = {&mixer, &group, &track, &clip};
        });
    });
    return place;
}

// With validOnly, selected transitions that are not valid are passed over and the search goes on
// to the next. The place gets both clips, the one it leaves and the one it enters.
EditorPlace FindSelectedTransition(const MixerMain& editor, bool validOnly) {
    EditorPlace place;
    ForEachTrack(editor, [&](BaseMixer& mixer, MXtrackgroup& group, MXtrack& track) {
        for (const auto& transition : track.GetTransitions())
            if (!place.mixer && transition.from->transitionSelected && (!validOnly || transition.IsValid()))
                place = {&mixer, &group, &track, transition.from, transition.to};
    });
    return place;
}

bool SelectedClipsMissSource(const MixerMain& editor) {
    bool missing = false;
    editor.ForEachMixer([&](BaseMixer& mixer) {
        mixer.ForEachClip(
            [&](const MXclip& clip) { missing = missing || (clip.selected && LacksSource(clip)); });
    });
    return missing;
}

TimeWarpState SelectedClipsTimeWarpState(const MixerMain& editor) {
    int on = 0, off = 0;
    editor.ForEachMixer([&](BaseMixer& mixer) {
        mixer.ForEachClip([&](const MXclip& clip) {
            if (clip.selected) ++(clip.timeWarpActive ? on : off);
        });
    });
    // No selected clip has to be told apart first, since off == 0 alone would also hold then and
    // give AllOn. Two clips on and one off give Mixed.
    if (on == 0 && off == 0) return TimeWarpState::NoClip;
    return off == 0 ? TimeWarpState::AllOn : on == 0 ? TimeWarpState::AllOff : TimeWarpState::Mixed;
}

// ---- The item under the cursor

namespace {

// From what is selected to the item, or from the item to what is selected next.
void SelectRange(const std::vector<int*>& items, const int* item) {
    // If the item is the only one selected there is no second end for a range, so nothing changes.
    const auto selected =
        std::count_if(items.begin(), items.end(), [](const int* flag) { return *flag != 0; });
    if (selected == 1 && *item) return;
    // Finds the nearer end of the range in list order: the first selected mark or the item,
    // whichever comes first. With marks A to E, B selected and D the item, it starts at B and
    // fills B, C, D. With D selected and B the item, it starts at B as well, but must then stop at
    // the next selected mark, which is D.
    auto next = std::find_if(items.begin(), items.end(), [&](int* flag) { return *flag || flag == item; });
    const bool startsHere = next != items.end() && *next == item;
    for (auto first = next; next != items.end(); ++next) {
        // Worked out before the mark is set: afterwards each mark would read as selected, and a
        // range starting at the item would end one step later at once. The first mark is exempt,
        // as the item itself may be selected already.
        const bool ends = startsHere ? next != first && **next : *next == item;
        **next = 1;
        if (ends) return;
    }
}

// In the order of the window, where the last trackgroup and the last track are on top.
std::vector<int*> SelectionMarksLike(const MixerMain& editor, HitKind kind) {
    // SelectRange finds the item by address, so for each kind this must collect the very ints that
    // EditorHit::SelectionMark points to. Weight keys and time warp points give an empty list;
    // SelectHitItem handles them apart.
    std::vector<int*> marks;
    editor.ForEachMixer([&](BaseMixer& mixer) {
        if (kind == HitKind::MixerName) marks.push_back(&mixer.selected);
        // Groups and tracks are walked backwards, but clips within a track forwards. Collapsed
        // groups are not left out, so a range can run through them.
        for (auto group = mixer.trackgroups.rbegin(); group != mixer.trackgroups.rend(); ++group) {
            if (kind == HitKind::TrackgroupName) marks.push_back(&(*group)->selected);
            for (auto track = (*group)->tracks.rbegin(); track != (*group)->tracks.rend(); ++track) {
                if (kind == HitKind::TrackRow) marks.push_back(&(*track)->selected);
                if (kind == HitKind::Transition)
                    for (const auto& transition : (*track)->GetTransitions())
                        marks.push_back(&transition.from->transitionSelected);
                if (kind == HitKind::Clip || kind == HitKind::TransitionPoint)
                    (*track)->ForEachClip([&](MXclip& clip) { marks.push_back(&clip.selected); });
            }
        }
    });
    return marks;
}

}  // namespace

// On a layer track each clip has a curve, so the clip under the cursor decides; other tracks use
// their own. Without a track it is the balance curve of the mixer, and without a mixer null.
WeightCurve* EditorHit::Curve() const {
    if (hitTrack)
        return hitTrack->tracktype == kLayerTrack && hitClip ? &hitClip->weightCurve : &hitTrack->weightCurve;
    return hitMixer ? &hitMixer->balanceWeightCurve : nullptr;
}

// Points into the mix itself, so writing through it selects the item. The pointers read here must
// have been filled in to suit hitKind; they are not checked. Kinds that cannot be selected give
// null.
int* EditorHit::SelectionMark() const {
    switch (hitKind) {
        case HitKind::Clip:
        case HitKind::TransitionPoint: return &hitClip->selected;
        case HitKind::Transition: return &hitClip->transitionSelected;
        case HitKind::TrackRow: return &hitTrack->selected;
        case HitKind::MixerName: return &hitMixer->selected;
        case HitKind::TrackgroupName: return &hitTrackgroup->selected;
        case HitKind::WeightKey: return &Curve()->keys[hitWeightKey].selected;
        case HitKind::TimeWarpPoint: {
            // A time warp point has two marks, one for each side, and the marker says through a
            // pointer to member which of them is meant.
            const TimeWarp::Marker& marker = hitTimeWarpSide == WarpOrg ? TimeWarp::kOrg : TimeWarp::kWarp;
            return &(hitClip->timeWarps.points[hitTimeWarpKey].*marker.selected);
        }
        default: return nullptr;
    }
}

// Applies a SelectAction to the item in editor.hit, then decides what a drag from here would do.
// It returns the mark as it stands afterwards, so 0 can mean deselected as well as nothing to
// select.
int SelectHitItem(MixerMain& editor, int action) {
    int* const mark = editor.hit.SelectionMark();
    if (!mark) return 0;
    const bool isWeightKey = editor.hit.hitKind == HitKind::WeightKey,
               isWarp = editor.hit.hitKind == HitKind::TimeWarpPoint;
    const bool isTransition = editor.hit.hitKind == HitKind::Transition;
    switch (action) {
        // An item that is already selected keeps the others with it: with clips A and B selected,
        // a click on B leaves both. A transition clears the rest in either case.
        case SelectAlone:
            // Else the Delete key would take away what was selected before, too.
            if (!*mark || isTransition) DeselectEverything(editor);
            *mark = 1;
            break;
        case Deselect: *mark = 0; break;
        case ToggleSelection: *mark = !*mark; break;
        case SelectUpTo:
            // Keys and time warp points have a range within their own curve or clip; the other
            // kinds have one across the whole editor.
            if (isWeightKey) {
                if (!*mark) editor.hit.Curve()->SelectKeysUpTo(editor.hit.hitWeightKey);
            } else if (isWarp) {
                if (!*mark)
                    editor.hit.hitClip->timeWarps.SelectUpTo(
                        editor.hit.hitTimeWarpKey,
                        editor.hit.hitTimeWarpSide == WarpOrg ? TimeWarp::kOrg : TimeWarp::kWarp);
            } else {
                SelectRange(SelectionMarksLike(editor, editor.hit.hitKind), mark);
            }
            break;
    }
    // Read after the action, so toggling an item off also rules out dragging it.
    editor.drag.dragState = *mark && !isTransition ? EditDrag : NoDrag;
    // Overrides the state set above: with track dragging off, a plain click on a row starts a zoom
    // band instead.
    if (editor.hit.hitKind == HitKind::TrackRow && !editor.tools.allowTrackDrag)
        editor.drag.dragState = action == SelectAlone ? ZoomBand : NoDrag;
    if (editor.hit.hitKind == HitKind::Clip || editor.hit.hitKind == HitKind::TransitionPoint) {
        editor.selectionChanged = true;
        FindClipDragSource(editor);
    }
    InvalidateTrackPane(editor);
    InvalidateSidePanes(editor);
    UpdateBalanceDialog(editor);
    return *mark;
}

// ---- The selection band

void SelectInBand(MixerMain& editor, unsigned mouseFlags) {
    const RECT band = GetSelectionBand(editor);
    // Ctrl or Alt works on the selection as it is; without them the band starts from an empty one.
    if (!(mouseFlags & (MouseCtrl | MouseAlt))) DeselectEverything(editor);
    ForEachShownTrack(editor, [&](BaseMixer&, MXtrackgroup&, MXtrack& track) {
        // A track in weight mode offers its keys to the band instead, in the walk over the curves
        // further down.
        if (track.weightMode) return;
        ForEachRow(track, [&](ClipRow& row) {
            for (const auto& clip : row) {
                // If the band took time warp points of this clip, the clip itself is left as it
                // was.
                if (editor.tools.editTimeWarps && SelectTimeWarpsInBand(*clip, row.rect, mouseFlags, band))
                    continue;
                const RECT area = {TimeToScreenX(clip->globstart), row.rect.top, TimeToScreenX(clip->globend),
                                   row.rect.bottom};
                if (!MeetsBand(area, band)) continue;
                ChangeSelection(clip->selected, mouseFlags);
                editor.selectionChanged = true;
            }
        });
        for (const auto& transition : track.GetTransitions())
            if (MeetsBand(TransitionBand(track, transition), band))
                ChangeSelection(transition.from->transitionSelected, mouseFlags);
    });
    // A second walk, by mixer, because balance curves belong to no track. For them trackgroup is
    // null, which is tested before minimized is read.
    editor.ForEachMixer([&](BaseMixer& mixer) {
        if (mixer.minimized) return;
        ForEachShownCurve(mixer, [&](const ShownCurve& shown) {
            if (!shown.trackgroup || !shown.trackgroup->minimized)
                SelectWeightKeysInBand(shown.curve, shown.place, mouseFlags, band);
        });
    });
    UpdateToolbar(editor);
}

}  // namespace kavel
