// What lies under the cursor in the track pane, and where dragged clips come from and go to.
#include <algorithm>
#include <cstdlib>

#include "kavel/mixer/window/dragged_pane.h"
#include "kavel/mixer/window/editor_hits.h"
#include "kavel/mixer/window/mixer_walks.h"
#include "kavel/ui/areas.h"

namespace kavel {
namespace {

constexpr int kHandle = 4, kNear = 3, kMixdownBar = 15;

HitPart HitRangeBar(const RECT& bar, POINT point) {
    if (!Contains(bar, point)) return HitPart::None;
    // The start is tested first, so it wins on a bar that is too short for two handles. On a bar
    // from 100 to 106, a point at 104 counts as the start.
    if (point.x <= bar.left + kHandle) return HitPart::Start;
    return point.x >= bar.right - kHandle ? HitPart::End : HitPart::Body;
}

bool IsOnMixdownBar(const BaseMixer& mixer, POINT point) {
    // The bar begins one pixel above its row: with the row at 200 it spans 199 to 214. The range
    // of the mixdown counts only as long as it is marked as valid.
    const int top = mixer.heights.mixdownRowTop - 1;
    return mixer.mixdownValid && IsBetween(point.y, top, top + kMixdownBar) &&
           IsBetween(point.x, TimeToScreenX(mixer.mixdownRange.Start()),
                     TimeToScreenX(mixer.mixdownRange.End()));
}

// Each test leaves the hit alone unless it finds something.
class HitTest {
  public:
    HitTest(const MixerMain& editor, POINT point) : editor(editor), point(point) {}

    // The order of the tests decides what wins where things lie over each other. Keys and
    // transition points come before the clips they are drawn on, and a clip before the row that it
    // lies in. The first test that succeeds ends the chain, so a new kind of hit has to be placed
    // before whatever covers the same area.
    EditorHit Run(bool withTimeCursor) {
        if (point.x <= kNear) return Found(HitKind::Splitter);
        if (withTimeCursor && std::abs(point.x - editor.view.timeCursorX) <= kNear)
            return Found(HitKind::TimeCursor);
        if (FindMixdownBar() || (editor.tools.editTimeWarps && FindTimeWarp()) || FindWeightKey() ||
            FindTransitionPoint() || FindClip() || FindTransition() || FindTrack() || FindRangeBar() ||
            FindTrackgroupEdge())
            return hit;
        return Found(HitKind::Nothing);
    }

  private:
    // For hits that belong to no mixer. The pointers stay null, which IsShown accepts as a hit
    // that can't get lost.
    EditorHit Found(HitKind kind) {
        hit.hitKind = kind;
        return hit;
    }
    void Take(HitKind kind, BaseMixer& mixer, MXtrackgroup* group = nullptr, MXtrack* track = nullptr,
              MXclip* clip = nullptr) {
        // Levels that the hit doesn't reach are set to null. Details such as the key index or the
        // part of a range bar are written during the tests, also by ones that fail, so they may be
        // read only together with the kind of hit they belong to.
        hit.hitKind = kind;
        hit.hitMixer = &mixer;
        hit.hitTrackgroup = group;
        hit.hitTrack = track;
        hit.hitClip = clip;
    }
    // The mixer serves as the mark of success, so a test that finds something must go through
    // Take.
    bool IsFound() const { return hit.hitMixer != nullptr; }

    // Tracks whose clips are shown, at the height of the point.
    template <class Action>
    void ForEachTrackHere(Action action) {
        ForEachShownTrack(editor, [&](BaseMixer& mixer, MXtrackgroup& group, MXtrack& track) {
            // The walk can't be broken off from here, so what follows the first hit is skipped
            // instead. That also makes the first hit win.
            if (IsFound() || track.weightMode) return;
            if (IsBetween(point.y, track.rowRect.top, track.rowRect.bottom)) action(mixer, group, track);
        });
    }

    bool FindMixdownBar() {
        editor.ForEachMixer([&](BaseMixer& mixer) {
            if (!IsFound() && IsOnMixdownBar(mixer, point)) Take(HitKind::MixdownBar, mixer);
        });
        return IsFound();
    }

    bool FindTimeWarp() {
        ForEachTrackHere([&](BaseMixer& mixer, MXtrackgroup& group, MXtrack& track) {
            ForEachRow(track, [&](ClipRow& row) {
                for (const auto& clip : row) {
                    // Has to be asked before each clip, since the next lines write straight into
                    // the hit and would overwrite the key that was found.
                    if (IsFound()) return;
                    hit.hitTimeWarpKey = HitTimeWarpPoint(*clip, point, row.rect, hit.hitTimeWarpSide);
                    // The line is tested only where no point was hit, so a point can be grabbed
                    // although the line runs through it.
                    hit.onTimeWarpLine = hit.hitTimeWarpKey < 0 && IsOnTimeWarpLine(*clip, point, row.rect);
                    if (hit.hitTimeWarpKey >= 0)
                        Take(HitKind::TimeWarpPoint, mixer, &group, &track, clip.get());
                    if (hit.onTimeWarpLine) Take(HitKind::TimeWarpLine, mixer, &group, &track, clip.get());
                }
            });
        });
        return IsFound();
    }

    bool FindWeightKey() {
        editor.ForEachMixer([&](BaseMixer& mixer) {
            if (mixer.minimized) return;
            ForEachShownCurve(mixer, [&](const ShownCurve& shown) {
                if (IsFound() || (shown.trackgroup && shown.trackgroup->minimized)) return;
                // Widened by a few pixels, so that keys with weight 0 or 1, which lie on the
                // border of the curve, can also be grabbed from just outside. The same is done
                // with the times of a clip below.
                if (!IsBetween(point.y, shown.place.oneRow - kNear, shown.place.zeroRow + kNear)) return;
                if (shown.clip && !IsBetween(point.x, TimeToScreenX(shown.clip->globstart) - kNear,
                                             TimeToScreenX(shown.clip->globend) + kNear))
                    return;
                hit.hitWeightKey = HitWeightKey(shown.curve, point, shown.place, hit.onWeightCurve);
                // The index is negative when no key was hit. The point may still be on the curve
                // itself, which is a hit of its own kind.
                if (hit.hitWeightKey < 0 && !hit.onWeightCurve) return;
                Take(hit.onWeightCurve ? HitKind::WeightCurve : HitKind::WeightKey, mixer, shown.trackgroup,
                     shown.track, shown.clip);
            });
        });
        return IsFound();
    }

    bool FindTransitionPoint() {
        ForEachTrackHere([&](BaseMixer& mixer, MXtrackgroup& group, MXtrack& track) {
            for (const ClipTransition& transition : track.GetTransitions()) {
                const auto isAt = [&](int time) { return std::abs(point.x - TimeToScreenX(time)) < kNear; };
                MXclip* clip = nullptr;
                // When both ends of a transition lie at the same place, the one of the outgoing
                // clip wins because it is asked first. The hit clip is the one whose point is
                // dragged, and hitTransitionEnd tells DragTransitionPoint which of its two points
                // is meant.
                if (isAt(transition.from->GlobalInpoint()))
                    clip = transition.from, hit.hitTransitionEnd = OutOfClip;
                else if (isAt(transition.to->GlobalOutpoint()))
                    clip = transition.to, hit.hitTransitionEnd = IntoClip;
                if (!clip) continue;
                Take(HitKind::TransitionPoint, mixer, &group, &track, clip);
                return;
            }
        });
        return IsFound();
    }

    bool FindClip() {
        ForEachTrackHere([&](BaseMixer& mixer, MXtrackgroup& group, MXtrack& track) {
            ForEachRow(track, [&](ClipRow& row) {
                for (const auto& clip : row) {
                    // Once a clip has been hit the others count as missed, so the part and the row
                    // always belong to the clip that was taken.
                    const HitPart part = IsFound() ? HitPart::None : HitClip(*clip, point, row.rect);
                    if (part == HitPart::None) continue;
                    Take(HitKind::Clip, mixer, &group, &track, clip.get());
                    hit.hitClipPart = part;
                    // The row is recognised by its address, so the walk must hand over the rows of
                    // the track themselves and not copies. DragClipEdge later looks for the
                    // neighbours in this row.
                    hit.hitRow = &row == &track.rowA ? IMXtrack::RowA : IMXtrack::RowB;
                }
            });
        });
        return IsFound();
    }

    bool FindTransition() {
        ForEachTrackHere([&](BaseMixer& mixer, MXtrackgroup& group, MXtrack& track) {
            for (const ClipTransition& transition : track.GetTransitions()) {
                if (IsFound() || !Contains(TransitionBand(track, transition), point)) continue;
                // A transition lies between two clips. The outgoing one stands for it in the hit.
                Take(HitKind::Transition, mixer, &group, &track, transition.from);
            }
        });
        return IsFound();
    }

    bool FindTrack() {
        ForEachTrackHere([&](BaseMixer& mixer, MXtrackgroup& group, MXtrack& track) {
            Take(HitKind::TrackRow, mixer, &group, &track);
        });
        return IsFound();
    }

    bool FindRangeBar() {
        const auto isHit = [&](const RECT& bar) {
            // Writes the part even when the bar is missed, which is why the callers ask IsFound
            // first. In the other order, later bars would clear the part that was found.
            hit.hitRangePart = HitRangeBar(bar, point);
            return hit.hitRangePart != HitPart::None;
        };
        // The bars of all mixers are tested before those of the trackgroups.
        editor.ForEachMixer([&](BaseMixer& mixer) {
            if (!IsFound() && isHit(mixer.rangeBarRect)) Take(HitKind::MixerRange, mixer);
        });
        editor.ForEachMixer([&](BaseMixer& mixer) {
            for (const auto& group : mixer.trackgroups) {
                // A bar that isn't drawn can't be hit. A minimized trackgroup shows its bar
                // whatever the option says, but not inside a minimized mixer.
                const bool isShown = !mixer.minimized && (mixerOptions.showTgRangebars || group->minimized);
                if (!IsFound() && isShown && isHit(group->rangeBarRect))
                    Take(HitKind::TrackgroupRange, mixer, group.get());
            }
        });
        return IsFound();
    }

    bool FindTrackgroupEdge() {
        editor.ForEachMixer([&](BaseMixer& mixer) {
            for (const auto& group : mixer.trackgroups) {
                // Only the last pixels above the separator count, at any x. Tracks and range bars
                // have been tested before, so they win where they reach into this strip.
                const int edge = group->heights.separatorY;
                if (!IsFound() && !mixer.minimized && IsBetween(point.y, edge - kNear, edge))
                    Take(HitKind::TrackgroupEdge, mixer, group.get());
            }
        });
        return IsFound();
    }

    const MixerMain& editor;
    const POINT point;
    EditorHit hit;
};

}  // namespace

// The two times can come in either order, so they are sorted into left and right. The second row
// is drawn above the first one, so the band reaches from the bottom of rowB to the top of rowA.
RECT TransitionBand(const MXtrack& track, const ClipTransition& transition) {
    const int a = TimeToScreenX(transition.to->GlobalOutpoint()),
              b = TimeToScreenX(transition.from->GlobalInpoint());
    return {std::min(a, b), track.rowB.rect.bottom, std::max(a, b), track.rowA.rect.top};
}

void TrackPaneHitTest(MixerMain& editor, POINT point, bool withTimeCursor) {
    editor.hit = HitTest(editor, point).Run(withTimeCursor);
    // Runs after the new hit has been stored, because it reads the part of the clip from there.
    if (editor.hit.hitKind == HitKind::Clip) FindClipDragSource(editor);
}

// ---- Items that are gone

namespace {

template <class Item>
bool IsIn(const std::vector<std::unique_ptr<Item>>& list, const Item* item) {
    // Null counts as present, as it stands for a level that the hit doesn't reach. The item is
    // compared by address and not read, so it may point to something already deleted.
    return !item || std::any_of(list.begin(), list.end(), [&](const auto& own) { return own.get() == item; });
}

bool IsShown(const MixerMain& editor, const BaseMixer* mixer, const MXtrackgroup* group, const MXtrack* track,
             const MXclip* clip) {
    // Goes down from the mixer to the clip, and each list is read only after its owner has been
    // found in the level above. Changing the order of these conditions would read from deleted
    // trackgroups or tracks. Without a mixer the hit is valid only if nothing below it is set.
    if (!mixer) return !group && !track && !clip;
    return editor.IndexOfMixer(*mixer) >= 0 && IsIn(mixer->trackgroups, group) &&
           (!track || (group && IsIn(group->tracks, track))) &&
           (!clip || (track && (IsIn(track->rowA, clip) || IsIn(track->rowB, clip))));
}

bool IsShown(const MixerMain& editor, const ClipPlace& place) {
    return IsShown(editor, place.mixer, place.trackgroup, place.track, nullptr);
}

}  // namespace

void ForgetLostItems(MixerMain& editor) {
    const EditorHit& hit = editor.hit;
    const bool isThere = IsShown(editor, hit.hitMixer, hit.hitTrackgroup, hit.hitTrack, hit.hitClip) &&
                         IsShown(editor, editor.drag.dragSource) && IsShown(editor, editor.drag.dropTarget);
    // Keys are remembered by index, so the curve may still be there while the key is gone: index 3
    // is lost when just 3 keys are left. The test for isThere must stay in front, since the curve
    // is reached through the pointers of the hit. The points of a time warp are treated the same
    // way.
    const bool hasKey =
        hit.hitKind != HitKind::WeightKey || !isThere || hit.hitWeightKey < int(hit.Curve()->keys.size());
    const bool hasPoint = hit.hitKind != HitKind::TimeWarpPoint || !isThere ||
                          hit.hitTimeWarpKey < int(hit.hitClip->timeWarps.points.size());
    // Also cancels an open undo step and clears the hit, so the rest of the mouse message works
    // with a pane in which nothing is dragged.
    if (!isThere || !hasKey || !hasPoint) EndDrag(editor);
}

// ---- Dragged clips

// Clips of one track can go to another one; those of several tracks only move along their own.
void FindClipDragSource(MixerMain& editor) {
    editor.drag.dragSource = {};
    // Dragging an edge changes the length of the clip and not its row, so it has no source.
    if (editor.hit.hitClipPart != HitPart::Body) return;
    bool isSingle = true;
    ForEachTrack(editor, [&](BaseMixer& mixer, MXtrackgroup& group, MXtrack& track) {
        const bool inA = HasSelectedClip(track.rowA);
        const bool inB = track.tracktype == kTransitionTrack && HasSelectedClip(track.rowB);
        if (!inA && !inB) return;
        // A second track with selected clips rules out a common source. So does a transition track
        // with a selection in just one row when transitions are locked, because its clips must not
        // leave the pair of rows.
        if (editor.drag.dragSource.track ||
            (track.tracktype == kTransitionTrack && mixerOptions.lockTransitions && inA != inB))
            isSingle = false;
        // This value also stays for layer tracks, where it says nothing. Readers have to look at
        // the type of the track first, as DropClips does.
        int rows = BothRows;
        if (track.tracktype == kTransitionTrack && inA != inB) rows = inA ? IMXtrack::RowA : IMXtrack::RowB;
        editor.drag.dragSource = {&mixer, &group, &track, rows};
    });
    // An empty source makes DropClips leave the clips in their own tracks.
    if (!isSingle) editor.drag.dragSource = {};
}

// The row that is nearest to the cursor. Clips of both rows of a transition track go to another one as a
// whole.
void FindDropRow(MixerMain& editor) {
    editor.drag.dropTarget = {};
    const ClipPlace& source = editor.drag.dragSource;
    const bool upperOnly =
        source.track && source.track->tracktype == kTransitionTrack && source.rows == BothRows;
    int nearest = 10000000;
    editor.ForEachMixer([&](BaseMixer& mixer) {
        // Clips don't cross between Tavo mixers and the others. Without a source mixer there is
        // nothing to compare with, and each mixer that isn't minimized is offered.
        if (mixer.minimized || (source.mixer && mixer.IsTavoMixer() != source.mixer->IsTavoMixer())) return;
        for (const auto& group : mixer.trackgroups) {
            for (auto track = group->tracks.rbegin(); !group->minimized && track != group->tracks.rend();
                 ++track) {
                const auto offer = [&](const RECT& row, int number) {
                    // Measured to the middle of the row, in height only: for a row from 100 to 130
                    // and the cursor at 120 it is 5. There is no upper limit in practice, so a
                    // drop far from all rows still goes to the nearest one.
                    const int distance =
                        std::abs(editor.drag.currentPoint.y - (row.top + (row.bottom - row.top) / 2));
                    // With equal distances the row that was offered first stays the target.
                    if (distance >= nearest) return;
                    nearest = distance;
                    editor.drag.dropTarget = {&mixer, group.get(), track->get(), number};
                };
                if ((*track)->tracktype == kLayerTrack) {
                    offer((*track)->rowA.rect, IMXtrack::RowA);
                } else {
                    offer((*track)->rowB.rect, IMXtrack::RowB);
                    // When both rows are dragged the target is the track as a whole, so its upper
                    // row alone is enough to stand for it.
                    if (!upperOnly) offer((*track)->rowA.rect, IMXtrack::RowA);
                }
            }
        }
    });
}

}  // namespace kavel
