// What a drag in the track pane does to the mixes at every move of the mouse. Each move starts anew from what
// was there at the press.
#include <algorithm>
#include <cstdlib>

#include "kavel/mixer/window/editor_drags.h"
#include "kavel/mixer/window/mixer_walks.h"
#include "platform/host/core/core_interface.h"
#include "platform/host/core/scene_time.h"

namespace kavel {
namespace {

constexpr int kRowHeight = 30;

bool IsTransitionTrack(const MXtrack* track) {
    return track && track->tracktype == kTransitionTrack;
}

}  // namespace

// ---- At the press

void SnapshotForDrag(MixerMain& editor) {
    // Takes in unselected keys and clips too, since rippling and the range bars also change what
    // isn't selected. The later moves are given the whole offset since the press, so these
    // snapshots must not be renewed during a drag.
    editor.ForEachMixer([](BaseMixer& mixer) {
        mixer.balanceWeightCurve.SnapshotKeys();
        mixer.ForEachTrack([](MXtrack& track) { track.weightCurve.SnapshotKeys(); });
        mixer.ForEachClip([](MXclip& clip) { clip.TakeSnapshot(); });
    });
    // DragRangeBar goes back to this offset when a scaling is refused, so at first it goes back to
    // the state at the press.
    editor.drag.validOffset = 0;
}

// DragTrackgroupHeight adds the whole distance to these saved positions at each move. Without them
// the distances of successive moves would add up.
void SnapshotRowLayout(MixerMain& editor) {
    editor.ForEachMixer([](BaseMixer& mixer) {
        mixer.savedHeights = mixer.heights;
        for (const auto& group : mixer.trackgroups) group->savedHeights = group->heights;
        mixer.ForEachTrack([](MXtrack& track) {
            track.savedRowRect = track.rowRect;
            for (ClipRow* row : {&track.rowA, &track.rowB}) row->savedRect = row->rect;
        });
    });
}

// The time between the press and the cursor, not the step since the last move. It is negative to
// the left of the press.
int DraggedTime(const MixerMain& editor) {
    return ScreenXToTime(editor.drag.currentPoint.x) - editor.drag.pressTime;
}

// ---- Clips

// They may lie over others meanwhile; the drop is refused then.
void MoveDraggedClips(MixerMain& editor, int offset) {
    // Copies are moved plainly even with the slide tool, because the originals stay and there is
    // nothing to ripple.
    const bool slides = editor.tools.tool == Tool::Slide && !editor.drag.dragCopies;
    ForEachTrack(editor, [&](BaseMixer& mixer, MXtrackgroup&, MXtrack& track) {
        const bool hasTransitions = track.tracktype == kTransitionTrack;
        bool found = false;
        // Tracks without a selected clip are left out entirely. The search for the smallest and
        // largest inpoint below relies on this, as it reads the result without asking whether the
        // list is empty.
        ForEachRow(track, [&](const ClipRow& row) { found = found || HasSelectedClip(row); });
        if (!found) return;
        if (!slides) {
            ForEachRow(track, [&](ClipRow& row) {
                // The rows of a transition track are moved without snapping. The track snaps them
                // afterwards, when the clips of both rows have their new places.
                MoveSelectedClips(row, offset, editor.drag.dragCopies,
                                  !hasTransitions && mixerOptions.snapToClips);
            });
            if (hasTransitions && mixerOptions.snapToClips)
                track.SnapDraggedClips(offset, editor.drag.dragCopies);
        } else if (!hasTransitions) {
            RippleMoveSelectedClips(track.rowA, offset);
        } else {
            // In the order in which they play: a clip that is entered late may begin before the one that it
            // follows.
            std::vector<int> left;
            track.ForEachClip([&](const MXclip& clip) {
                if (clip.selected) left.push_back(clip.snapshot.globalInpoint);
            });
            // To the right, the ripple starts at the earliest selected inpoint, to the left at the
            // latest. With selected clips that begin at 100 and 400, an offset of 50 ripples at
            // 100 and one of -50 ripples at 400. The times come from the snapshots, so the choice
            // stays the same while the clips move.
            const auto [first, last] = std::minmax_element(left.begin(), left.end());
            ForEachRow(track,
                       [&](ClipRow& row) { RippleClipsAtTime(row, offset > 0 ? *first : *last, offset); });
        }
        // Copying leaves the original clips as they are, so nothing is marked here. DropClips
        // marks the mixers once the copies have landed.
        if (!editor.drag.dragCopies) mixer.SetDirty(hasTransitions);
    });
}

// Needs a hit on a clip with its track, row and part, as FindClip of the hit test leaves it. The
// offset is the whole one since the press.
void DragClipEdge(MixerMain& editor, int offset) {
    MXclip& clip = *editor.hit.hitClip;
    MXtrack& track = *editor.hit.hitTrack;
    const ClipRow& row = editor.hit.hitRow == IMXtrack::RowB ? track.rowB : track.rowA;
    const MXclip *previous = nullptr, *next = nullptr;
    for (const auto& other : row) {
        if (other.get() == &clip) continue;
        // Compares with the start at the press and not the present one, so the clip keeps the same
        // neighbours however far its edge is dragged. The last clip in the row that begins earlier
        // is the previous one, the first that begins at the same time or later is the next one,
        // which relies on the row being in order of time.
        if (other->globstart < clip.snapshot.globstart)
            previous = other.get();
        else if (!next)
            next = other.get();
    }
    const bool atStart = editor.hit.hitClipPart == HitPart::Start;
    if (editor.drag.dragTrim) {
        clip.DragTrim(offset, atStart, previous, next);
    } else {
        int edge = 0;
        const int time = (atStart ? clip.snapshot.globstart : clip.snapshot.globend) + offset;
        // The edge is filled in by the search, which runs only for a transition track with
        // snapping on. If there is no clip edge near enough, a null pointer is passed on instead
        // of the 0 that it still holds.
        const bool snaps = IsTransitionTrack(&track) && mixerOptions.snapToClips &&
                           track.FindNearestClipEdge(clip, time, atStart, edge);
        clip.DragScaleEdge(offset, atStart, previous, next, snaps ? &edge : nullptr);
    }
    editor.hit.hitMixer->SetDirty(IsTransitionTrack(&track));
}

void DragTransitionPoint(MixerMain& editor, int offset) {
    const bool intoClip = editor.hit.hitTransitionEnd == IntoClip;
    editor.hit.hitClip->DragTransitionPoint(intoClip, offset);
    // Snapping starts from where the point has just been put, so it has to come after the move.
    if (IsTransitionTrack(editor.hit.hitTrack) && mixerOptions.snapToClips)
        editor.hit.hitTrack->SnapTransitionPoint(*editor.hit.hitClip, intoClip);
    editor.hit.hitMixer->SetDirty(IsTransitionTrack(editor.hit.hitTrack));
}

// ---- Keys

CurvePlace PlaceOfHitCurve(const MixerMain& editor) {
    // Without a track the hit can only be on the balance curve of the mixer. Its row has no clip
    // that the times would count from, so the origin is 0.
    if (editor.hit.hitTrack) return PlaceOfWeights(*editor.hit.hitTrack, editor.hit.hitClip);
    return {editor.hit.hitMixer->heights.balanceRowBottom, editor.hit.hitMixer->heights.balanceRowTop, 0};
}

void DragWeightKeys(MixerMain& editor, int offset) {
    const CurvePlace place = PlaceOfHitCurve(editor);
    // The height of the curve stands for a weight of 1, and up is positive. With the zero row at
    // 130 and the one row at 100, a drag from y 120 to 105 gives 15 / 30 = 0.5. The limit of 1
    // prevents a division by zero for a curve without height.
    float change = float(editor.drag.pressPoint.y - editor.drag.currentPoint.y) /
                   std::max(place.zeroRow - place.oneRow, 1);
    // The two switches of the tool lock an axis by clearing its amount, so the passes below need
    // no special cases.
    if (!editor.tools.weightKeyMovesTime) offset = 0;
    if (!editor.tools.weightKeyMovesValue) change = 0;
    const int step = mixerOptions.snapFrames ? GetTicksPerFrame() : 1;
    const auto forEachCurve = [&](auto action) {
        editor.ForEachMixer([&](BaseMixer& mixer) {
            ForEachShownCurve(mixer, [&](const ShownCurve& shown) {
                if (shown.curve.CountSelected() > 0) action(shown);
            });
        });
    };
    // The first pass lets every curve with selected keys narrow the same two amounts, and the
    // second one moves the keys by what is left. If both were done in one pass, curves that come
    // early would move further than later ones allow, and keys in different curves would lose
    // their distance.
    forEachCurve([&](const ShownCurve& shown) {
        const int end = shown.clip ? shown.clip->globend : 0;
        shown.curve.ClampTimeDelta(shown.place.origin, end, editor.drag.dragCopies, shown.clip != nullptr,
                                   step, offset);
        shown.curve.ClampWeightDelta(change);
    });
    // Stays cleared for the rest of this drag as far as the moves here go, even if the mouse
    // returns to where it was pressed.
    if (offset != 0 || change != 0) editor.drag.pressSelected = false;
    forEachCurve([&](const ShownCurve& shown) {
        // Half the range of an int, so the difference between the upper and the lower limit,
        // 0x7FFFFFFE, still fits into one.
        constexpr int kNoLimit = 0x3FFFFFFF;
        const int length = shown.clip ? shown.clip->globend - shown.clip->globstart : kNoLimit;
        shown.curve.MoveSelectedTimes(offset, editor.drag.dragCopies);
        // Keys of a clip are kept between 0 and the length of the clip, because their times count
        // from its start. Curves of tracks and mixers may have keys before time 0.
        shown.curve.SnapSelectedTimes(shown.clip ? 0 : -kNoLimit, length, editor.drag.dragCopies);
        shown.curve.MoveSelectedWeights(change, editor.drag.dragCopies);
        if (!editor.drag.dragCopies) shown.mixer.SetDirty(false);
    });
}

void DragTimeWarpKeys(MixerMain& editor, int offset) {
    const auto forEachClip = [&](auto action) {
        ForEachTrack(editor, [&](BaseMixer& mixer, MXtrackgroup&, MXtrack& track) {
            // In weight mode the track shows its curve in place of the clips. Points that were
            // selected before the switch must not move along unseen.
            if (track.weightMode) return;
            track.ForEachClip([&](MXclip& clip) {
                if (clip.timeWarpActive && clip.timeWarps.CountSelected() > 0) action(mixer, clip);
            });
        });
    };
    // As with the weights, the offset is first narrowed by all the clips concerned and then
    // applied to them, so the points of several clips move by the same time.
    forEachClip(
        [&](BaseMixer&, MXclip& clip) { clip.timeWarps.ClampDelta(clip.globend - clip.globstart, offset); });
    if (offset != 0) editor.drag.pressSelected = false;
    forEachClip([&](BaseMixer& mixer, MXclip& clip) {
        clip.timeWarps.MoveSelected(offset, clip.globend - clip.globstart);
        mixer.SetDirty(true);
    });
}

// ---- Range bars

namespace {

// The caller gives either a factor with offset 0 or factor 1 with an offset. The weights of the
// tracks are scaled about the same pivot as the clips, so that they stay in step with them.
void ScaleTrackgroup(MXtrackgroup& group, int pivot, float factor, int offset) {
    for (const auto& track : group.tracks) {
        ForEachRow(*track, [&](ClipRow& row) { ScaleClips(row, pivot, factor, offset); });
        track->weightCurve.ScaleTimesAboutPivot(pivot, factor, offset);
    }
}

}  // namespace

// A handle scales what the bar spans, the bar itself moves it. What would leave clips without length isn't
// done.
void DragRangeBar(MixerMain& editor, int offset) {
    BaseMixer& mixer = *editor.hit.hitMixer;
    int start = 0, end = 0;
    bool isEmpty = true;
    // A hit without a trackgroup is on the bar of the mixer, which acts on all of its trackgroups.
    const auto forEachGroup = [&](auto action) {
        if (editor.hit.hitTrackgroup) return action(*editor.hit.hitTrackgroup);
        for (const auto& group : mixer.trackgroups) action(*group);
    };
    forEachGroup([&](MXtrackgroup& group) {
        for (const auto& track : group.tracks) {
            track->ForEachClip([&](const MXclip& clip) {
                // The span is measured in the snapshots, as the offset also counts from the press.
                // Taken from the present clips, the factor would be applied on top of earlier
                // ones.
                start = isEmpty ? clip.snapshot.globstart : std::min(start, clip.snapshot.globstart);
                end = isEmpty ? clip.snapshot.globend : std::max(end, clip.snapshot.globend);
                isEmpty = false;
            });
        }
    });
    // Without clips there is no span to scale, and the mixer isn't marked as changed.
    if (isEmpty) return;
    const auto apply = [&](int by) {
        const float length = float(end - start + 1);
        const bool moves = editor.hit.hitRangePart == HitPart::Body,
                   atStart = editor.hit.hitRangePart == HitPart::Start;
        // The end that isn't dragged is the pivot. For clips from 100 to 199 the length is 100:
        // pulling the end by 50 gives factor 1.5 about 100, pulling the start by 50 gives 0.5
        // about 199. The extra 1 in the length keeps the divisor above zero even when start and
        // end are equal.
        const float factor = moves ? 1 : atStart ? (length - by) / length : (length + by) / length;
        const int pivot = atStart ? end : start;
        // Reached when a handle is pulled onto or past the other end, in the example with the
        // start pulled by 100. Nothing has been changed yet at this point.
        if (factor <= 0) return false;
        bool isValid = true;
        forEachGroup([&](MXtrackgroup& group) {
            ScaleTrackgroup(group, pivot, factor, moves ? by : 0);
            // Overlaps can be seen only after the clips have been scaled, so a refused offset
            // leaves them in the refused state until the caller applies another one.
            for (const auto& track : group.tracks)
                ForEachRow(*track, [&](const ClipRow& row) { isValid = isValid && !HasNewOverlap(row); });
        });
        if (!editor.hit.hitTrackgroup)
            mixer.balanceWeightCurve.ScaleTimesAboutPivot(pivot, factor, moves ? by : 0);
        return isValid;
    };
    if (apply(offset)) {
        editor.drag.validOffset = offset;
    } else {
        // Goes back to the last offset that was accepted. The result doesn't matter here, since
        // that offset has passed before or is the 0 from the press.
        apply(editor.drag.validOffset);
    }
    mixer.SetDirty(true);
}

// ---- The height of a trackgroup

void DragTrackgroupHeight(MixerMain& editor) {
    // Pulling up counts as 0, so a trackgroup can't become lower than it was at the press.
    const int dy = std::max(editor.drag.currentPoint.y - editor.drag.pressPoint.y, 0);
    bool isBelow = false;
    editor.ForEachMixer([&](BaseMixer& mixer) {
        // The trackgroup was in a mixer further up, so this one moves down as a whole, with its
        // header.
        if (isBelow) {
            mixer.heights.rangeBarY = mixer.savedHeights.rangeBarY + dy;
            mixer.heights.headerBottom = mixer.savedHeights.headerBottom + dy;
        }
        // The last trackgroup in the list is the topmost in the window, so walking backwards goes
        // from top to bottom, and isBelow stays on once the dragged trackgroup has been reached.
        // The order of the lines matters: the range bar of the dragged trackgroup is passed before
        // the flag is set and stays in place, while its separator and tracks move.
        for (auto group = mixer.trackgroups.rbegin(); group != mixer.trackgroups.rend(); ++group) {
            if (isBelow) (*group)->heights.rangeBarY = (*group)->savedHeights.rangeBarY + dy;
            isBelow = isBelow || group->get() == editor.hit.hitTrackgroup;
            if (!isBelow) continue;
            (*group)->heights.separatorY = (*group)->savedHeights.separatorY + dy;
            for (const auto& track : (*group)->tracks) {
                const auto move = [&](RECT& rect, const RECT& saved) {
                    rect.top = saved.top + dy;
                    rect.bottom = saved.bottom + dy;
                };
                move(track->rowRect, track->savedRowRect);
                for (ClipRow* row : {&track->rowA, &track->rowB}) move(row->rect, row->savedRect);
            }
        }
        // The mixer lies wholly above the dragged trackgroup. Otherwise its balance and mixdown
        // rows, which come below its trackgroups, move too.
        if (!isBelow) return;
        mixer.heights.balanceRowTop = mixer.savedHeights.balanceRowTop + dy;
        mixer.heights.balanceRowBottom = mixer.savedHeights.balanceRowBottom + dy;
        mixer.heights.mixdownRowTop = mixer.savedHeights.mixdownRowTop + dy;
    });
}

bool AddTracksByHeight(MixerMain& editor) {
    const int dy = editor.drag.currentPoint.y - editor.drag.pressPoint.y;
    // Less than a full row adds nothing, and the result tells the caller that the tracks are
    // unchanged.
    if (editor.hit.hitTrackgroup->minimized || dy <= kRowHeight) return false;
    // A row is added for each full height that the mouse has gone beyond. With 70 pixels the loop
    // runs at 30 and 60 and adds two tracks, with exactly 60 it runs only at 30 and adds one. The
    // new tracks go to the end of the list, which is the top of the trackgroup.
    for (int added = kRowHeight; added < dy; added += kRowHeight)
        editor.hit.hitTrackgroup->tracks.push_back(std::make_unique<MXtrack>(editor.hit.hitMixer));
    return true;
}

// ---- The time

void ScrubToX(MixerMain& editor, int x) {
    if (x == editor.view.timeCursorX) return;
    Interface* host = GetCOREInterface();
    const Interval range = host->GetAnimRange();
    const int time = std::clamp(ScreenXToTime(x), range.Start(), range.End());
    // Beyond the ends of the animation range the time is clamped, so the cursor may already be
    // there although x differs. The host isn't given the same place again then.
    if (TimeToScreenX(time) != editor.view.timeCursorX) host->SetTime(time);
}

}  // namespace kavel
