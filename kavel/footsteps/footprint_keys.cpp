// Footsteps as keys in the track view: one key each, at its start. Both edges can be selected and moved by
// themselves. A drag only moves them; the rig follows at its end.
#include <algorithm>
#include <optional>
#include <vector>

#include "kavel/engine/editing/footstep_update.h"
#include "kavel/engine/keys/step_lists.h"
#include "kavel/engine/rig/part_accessors.h"
#include "kavel/engine/rig/rig_layers.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/engine/structure/layers.h"
#include "kavel/footsteps/footprint_control.h"
#include "kavel/footsteps/footstep_commands.h"
#include "kavel/plugin/controllers/part_controls.h"
#include "kavel/plugin/controllers/rig_tracks.h"
#include "kavel/plugin/controllers/slave_control.h"
#include "kavel/plugin/keying/key_selection.h"
#include "kavel/plugin/master/change_notification.h"
#include "kavel/plugin/master/master.h"
#include "kavel/plugin/master/motion_range.h"
#include "kavel/plugin/master/rig_lookup.h"
#include "kavel/plugin/resource_texts.h"
#include "kavel/plugin/resources.h"
#include "kavel/plugin/transforms/drag_keying.h"
#include "kavel/plugin/transforms/rescaling.h"
#include "kavel/plugin/undo/rig_undo.h"
#include "kavel/ui/motion_panel.h"
#include "platform/host/base/tab.h"
#include "platform/host/edit/hold.h"

namespace kavel {
namespace {

// The whole is both edges together, but the functions below compare for equality and don't test
// single bits.
enum TrackPart : int { START_EDGE = 1, END_EDGE = 2, WHOLE_FOOTSTEP = 3 };

// The selected edges before they were changed.
class FootSelSave : public RestoreObj {
  public:
    // Reads the track at once, so the control must have one; SaveSelection checks that first.
    explicit FootSelSave(FootprintControl& control) : control(&control), before(*control.Track()) {}

    void Restore(int isUndo) override {
        // The selection to redo is picked up at the undo, just before it is overwritten. A restore
        // that is no undo leaves it alone, as nothing is to be redone.
        if (FootprintControl* steps = Control(); steps && isUndo) after = Selection(*steps->Track());
        Apply(before);
    }
    void Redo() override { Apply(after); }
    // Tells whether there is something to undo, not a number of bytes: 0 when both edges are
    // selected as before, otherwise 1.
    int Size() override {
        const FootprintControl* steps = Control();
        return !steps || !HaveSameBits(steps->Track()->startSelected, before.start) ||
               !HaveSameBits(steps->Track()->endSelected, before.end);
    }
    void EndHold() override {
        // Lets SaveSelection store a new state in the next hold. Were the flag to stay, later
        // changes of the selection would have no undo.
        if (FootprintControl* steps = Control()) steps->Flags() &= ~Animatable::FLAG_RECORDED;
    }

  private:
    struct Selection {
        Selection() = default;
        explicit Selection(const FootprintTrack& track)
            : start(track.startSelected), end(track.endSelected) {}
        BitArray start, end;
    };

    FootprintControl* Control() const {
        // The undo entry may outlive the control or its track, so each use goes through this check
        // and does nothing when they are gone.
        auto* steps = static_cast<FootprintControl*>(control.Get());
        return steps && steps->Track() ? steps : nullptr;
    }
    void Apply(const Selection& selection) const {
        FootprintControl* steps = Control();
        if (!steps) return;
        FootprintTrack& track = *steps->Track();
        track.startSelected = selection.start;
        track.endSelected = selection.end;
        // Footsteps may have come or gone since the bits were copied, so they are fitted to the
        // present count.
        for (BitArray* edges : {&track.startSelected, &track.endSelected}) edges->Resize(track.count, true);
        TellChanged(steps);
    }

    WeakReference control;
    Selection before, after;
};

int Scale(std::int64_t length, float factor) {
    constexpr float LONGEST = kLatestStepTime;
    // Worked out in floating point and clamped before the conversion, because a float beyond the
    // range of int has no defined result. A factor that isn't a number gives 0, as such a value
    // doesn't equal itself. A length of 160 by 1.5 gives 240.
    const float scaled = float(length) * factor;
    return scaled == scaled ? int(std::clamp(scaled, -LONGEST, LONGEST)) : 0;
}

int Map(TimeMap& map, int time) {
    return LimitStepTime(map.MapTime(time));
}

void SelectPart(FootprintTrack& track, TrackHit hit) {
    if (hit.kind != END_EDGE) track.startSelected.Set(hit.index);
    if (hit.kind != START_EDGE) track.endSelected.Set(hit.index);
}

void TogglePart(FootprintTrack& track, TrackHit hit) {
    // A hit on the whole footstep deselects it, and just a hit on a single edge switches that edge
    // over.
    if (hit.kind == WHOLE_FOOTSTEP) return track.Select(hit.index, false);
    BitArray& edges = hit.kind == START_EDGE ? track.startSelected : track.endSelected;
    edges.Test(hit.index) ? edges.Clear(hit.index) : edges.Set(hit.index);
}

void MapAllFootsteps(FootprintTrack& track, TimeMap& map) {
    for (StepList& steps : track.sideLists) {
        for (StepEntry& step : steps) {
            // The end comes from start and duration, so it has to be mapped before the start is
            // overwritten. With times doubled, 100-130 becomes 200-260 and the duration 60.
            const int end = Map(map, step.End());
            step.start = Map(map, step.start);
            step.duration = LimitStepTime(std::int64_t(end) - step.start);
        }
    }
}

// Another track of the rig whose times the same edit has changed so far.
KavSlaveControl* FindOtherEditedTrack(KavMaster& rig) {
    const std::vector<KavSlaveControl*> tracks = CollectRigPartControllers(rig);
    const auto edited = std::ranges::find_if(tracks, [](const auto* track) { return track->timesEdited; });
    return edited == tracks.end() ? nullptr : *edited;
}

// Time belongs to all layers. The host has it edited track by track, of the current one: the footsteps' track
// takes the others along. With a layer current, these are the base's.
class AllLayersTime {
  public:
    explicit AllLayersTime(FootprintControl& control) : control(control), rig(*control.master) {
        // Undo is saved while the current layer is still in force, before the base takes its
        // place.
        control.SaveUndo(0);
        SkeletonRecord& base = GetBaseLayer(*rig.records.record);
        // In these cases no switch is needed or possible, and the caller's edit goes to the
        // current layer's footsteps.
        if (rig.records.record == &base || base.freeForm || base.footsteps.count == 0) return;
        // Tells MouseCycleCompleted to take up the base again, since the switch made here ends
        // long before the drag does.
        control.unfinished.isOfBase = true;
        onBase.emplace(rig, base);
    }
    // In free form that track alone has no time of its own. The host may come to the others later.
    template <typename Moved>
    void MapKeys(Moved moved, bool isCurrentIncluded = false) {
        // Ends the work on the base, so that the record read below is the current layer again.
        // Whatever the caller does to the base's footsteps has to be done by now.
        onBase.reset();
        if (!HasOtherLayers(*rig.records.record)) return;
        // Holds the rig and its own copy of the mapping, and nothing of this object, which is a
        // local of the caller and gone when a postponed move runs.
        const auto move = [&rig = rig, moved, isCurrentIncluded] {
            SkeletonRecord& current = *rig.records.record;
            // The layer passed here is left out. Normally that is the current one, whose keys the
            // host edits track by track; a null pointer leaves out none.
            MapLayerKeys(current, isCurrentIncluded ? nullptr : &current, moved);
            TellRigChanged(rig, RigChange::Motion);
        };
        // With a base in free form, an edit of the footsteps' track alone must not shift the other
        // layers. They move at once if another track has been edited already; otherwise the
        // question is put again at the end of the drag.
        const bool isCertain = isCurrentIncluded || !GetBaseLayer(*rig.records.record).freeForm;
        if (isCertain || FindOtherEditedTrack(rig)) return move();
        control.unfinished.moveLayers = [&rig = rig, move] {
            if (FindOtherEditedTrack(rig)) move();
        };
    }

  private:
    FootprintControl& control;
    KavMaster& rig;
    std::optional<OtherRecord> onBase;
};

// Of footsteps that are selected no keys can be edited beside them. Here nobody meant them.
class WithoutSelection {
  public:
    explicit WithoutSelection(FootprintTrack& track)
        : track(track), start(track.startSelected), end(track.endSelected) {
        track.ClearSelection();
    }
    ~WithoutSelection() {
        track.startSelected = start;
        track.endSelected = end;
        // The number of footsteps may have changed in between, so the old bits are fitted to it.
        for (BitArray* edges : {&track.startSelected, &track.endSelected}) edges->Resize(track.count, true);
    }
    WithoutSelection(const WithoutSelection&) = delete;
    WithoutSelection& operator=(const WithoutSelection&) = delete;

  private:
    FootprintTrack& track;
    BitArray start, end;
};

// As if each of them had been current.
void DeleteTimeOfOtherLayers(KavMaster& rig, const Interval& range, unsigned flags) {
    Interface* core = GetCOREInterface();
    core->HoldRedraw();  // nobody may look at the rig while it works on another layer
    // Refers to the layer that was current on entry. The master's record changes within the loop,
    // so comparing with that one would skip the wrong layer.
    SkeletonRecord& current = *rig.records.record;
    for (SkeletonRecord& layer : LayersOf(current)) {
        if (&layer == &current) continue;
        const OtherRecord onLayer(rig, layer);
        // Declared after the switch of layers, so it is undone first: the selection is back before
        // the layer is left.
        const WithoutSelection keysOnly(layer.footsteps);
        for (KavSlaveControl* track : CollectRigPartControllers(rig)) track->DeleteTime(range, flags);
        KeyMovedPart(rig, part::Horizontal, core->GetTime());
    }
    // Sent after the loop, when the current layer is in force again, and once for the layers
    // together.
    TellRigChanged(rig, RigChange::Motion);
    core->ReleaseRedraw();
}

// Moves selected edges. With slide, unselected footsteps keep their distance to the edge before them; first
// and last are then those that moved along.
bool MapSelectedEdges(FootprintTrack& track, TimeMap& map, bool slide, bool lastToFirst, int* first,
                      int* last) {
    bool changed = false;
    // How far the last selected edge has moved. It lasts from one footstep to the next until
    // another selected edge replaces it, and so carries a slide along the track.
    int shift = 0;
    for (int n = 0; n < track.count; ++n) {
        // Walking backwards makes the slide reach earlier footsteps instead of later ones.
        const int i = lastToFirst ? track.count - 1 - n : n;
        StepEntry& step = track.EntryOf(i);
        const int formerStart = step.start, formerEnd = step.End();
        const bool start = track.startSelected.Test(i), end = track.endSelected.Test(i);
        if (start) step.start = Map(map, formerStart);
        if (end) {
            // Measured from the start as it is now, moved or not. With just the end selected, the
            // footstep therefore grows or shrinks at its end.
            step.duration = LimitStepTime(std::int64_t(Map(map, formerEnd)) - step.start);
            shift = step.End() - formerEnd;
        } else if (start) {
            shift = step.start - formerStart;
            // Keeps the end in place when the start alone moves: 100-130 with its start at 110
            // lasts 20. When sliding, the duration stays 30, the footstep becomes 110-140, and an
            // unselected one at 150 goes on to 160.
            if (!slide) step.duration = LimitStepTime(std::int64_t(step.duration) - shift);
        } else if (slide && shift != 0) {
            step.start = LimitStepTime(std::int64_t(step.start) + shift);
            *first = *first < 0 ? i : std::min(*first, i);
            *last = std::max(*last, i);
        }
        changed |= start || end;
    }
    return changed;
}

}  // namespace

void FootprintControl::SaveSelection() {
    // The flag keeps it to one entry for each hold, with the selection from before the first
    // change. FootSelSave clears it when the hold ends.
    if (!theHold.Holding() || Flags() & FLAG_RECORDED || !Track()) return;
    theHold.Put(new FootSelSave(*this));
    Flags() |= FLAG_RECORDED;
}

// Queries. In free form there are no footsteps in the track view, though they can still be counted.

static const FootprintTrack* ShownTrack(const FootprintControl& control) {
    const FootprintTrack* track = control.Track();
    return track && !control.master->records.record->freeForm ? track : nullptr;
}

int FootprintControl::NumKeys() {
    return Track() ? Track()->count : 0;
}

int FootprintControl::GetKeyTime(int i) {
    const FootprintTrack* track = ShownTrack(*this);
    // An index outside the track gives 0 as well, which may also be the time of a real key.
    return track && i >= 0 && i < track->count ? track->EntryOf(i).start : 0;
}

int FootprintControl::KeyIndex(int t) {
    const FootprintTrack* track = ShownTrack(*this);
    // Needs the exact time. When several footsteps start together, the first is found.
    for (int i = 0; track && i < track->count; ++i)
        if (track->EntryOf(i).start == t) return i;
    return -1;
}

bool FootprintControl::HasKeyAt(int t, unsigned) {
    return KeyIndex(t) >= 0;
}

int FootprintControl::NextKeyTime(int t, unsigned flags, int& out) {
    const FootprintTrack* track = ShownTrack(*this);
    if (!track || !(flags & (KEY_TIME_BEFORE | KEY_TIME_AFTER))) return 0;
    // The given time goes in as the starting point and is replaced by the neighbour's. If both
    // directions are asked for, the later one wins. The answer is 1 even if no further start
    // exists.
    out = t;
    flags& KEY_TIME_AFTER ? track->NextStartAfter(&out) : track->PrevStartBefore(&out);
    return 1;
}

int FootprintControl::KeyTimes(Tab<int>& times, Interval range, unsigned) {
    const FootprintTrack* track = ShownTrack(*this);
    times.SetCount(0);
    int before = 0;
    for (int i = 0; track && i < track->count; ++i) {
        const int start = track->EntryOf(i).start;
        // Relies on the footsteps being sorted by start. With starts 0, 40, 80 and 120 and a range
        // of 40 to 80, the list gets 40 and 80, and 1 is returned for the one before.
        if (start > range.End()) break;
        if (start < range.Start())
            ++before;
        else
            times.Append(1, &start);
    }
    return before;
}

int FootprintControl::KeySelection(BitArray&, Interval, unsigned) {
    return 0;
}

int FootprintControl::NumSelectedKeys() {
    const FootprintTrack* track = EditableTrack();
    // Counts edges: a footstep that is selected as a whole counts twice.
    return track ? track->startSelected.CountSet() + track->endSelected.CountSet() : 0;
}

bool FootprintControl::KeySelected(int i) {
    return Track() && Track()->IsSelected(i);
}

int FootprintControl::FlaggedKey() {
    return flaggedKey;
}

void FootprintControl::FlagKey(TrackHit hit) {
    flaggedKey = hit.index;
}

bool FootprintControl::TimeOpsSupported() {
    return true;
}

Interval FootprintControl::GetTimeRange(unsigned flags) {
    enum : unsigned { SELECTED = 1, ALL = 2 };
    const FootprintTrack* track = EditableTrack();
    if (!track || !ShownTrack(*this)) return Interval();
    // The flag for selected footsteps goes before the one for all of them.
    if (!(flags & SELECTED)) return flags & ALL ? GetFootstepRange(*master) : Interval();
    Interval range;
    for (int i = 0; i < track->count; ++i) {
        if (!track->IsSelected(i)) continue;
        const StepEntry& step = track->EntryOf(i);
        // The first selected footstep has the earliest start, but a later one may end sooner, as
        // the feet overlap: 0-50 and 30-45 give 0-50.
        range = Interval(range.IsEmpty() ? step.start : range.Start(), std::max(range.End(), step.End()));
    }
    return range;
}

// Selecting

void FootprintControl::SelectKey(int i, bool on) {
    FootprintTrack* track = Track();
    // Neither saves undo nor tells of the change, unlike SelectKeys; that is left to the caller.
    if (track && i >= 0 && i < track->count) track->Select(i, on);
}

void FootprintControl::SelectKeys(const TrackHitTab& hits, unsigned flags) {
    FootprintTrack* track = EditableTrack();
    if (!track) return;
    const auto forEachHit = [&](auto action) {
        for (int i = 0; i < hits.Count(); ++i)
            if (hits[i].index >= 0 && hits[i].index < track->count) action(hits[i]);
    };

    // Gaps between footsteps are free-form periods or not.
    if (freeFormEdit) {
        SaveUndo(0);
        if (flags & SELECT_ON) {
            // A gap behind a jump is that of both feet's footsteps.
            BitArray periods = track->freeFormSteps;
            forEachHit([&](TrackHit hit) {
                int start = 0, end = 0, next = 0;
                if (!track->GetFreeFormPeriod(hit.index, &start, &end, &next)) return;
                // Probes the middle of the gap, half a frame late. With 160 ticks to a frame, a
                // gap from 0 to 480 is asked at 320.
                const bool isFree = track->IsInFreeFormPeriod(start + (end - start + GetTicksPerFrame()) / 2);
                isFree ? periods.Clear(hit.index) : periods.Set(hit.index);
            });
            track->freeFormSteps = periods;
            track->StoreFreeFormPeriods();
            UpdateFootstepMotion(*master->records.record);  // the body lands from another height
        }
        TellRigChanged(*master, RigChange::Motion);
        return;
    }

    SaveSelection();
    // The order matters when flags are combined: clearing first, then switching off, then on, so
    // that a hit ends up selected if both are asked for.
    if (flags & SELECT_CLEAR_FIRST) track->ClearSelection();
    if (flags & SELECT_OFF) forEachHit([&](TrackHit hit) { TogglePart(*track, hit); });
    if (flags & SELECT_ON) forEachHit([&](TrackHit hit) { SelectPart(*track, hit); });
    TellChanged(this);
    if (!GetMotionPanel().panelInterface) return;
    GetCOREInterface()->Redraw(GetCOREInterface()->GetTime());
}

// Editing

void FootprintControl::DeleteKeys(unsigned flags) {
    if (!EditableTrack()) return;
    if (IsSelectionUnmixed(*master))
        DeleteFootsteps(*master, int(flags));
    else
        ShowResourceMessage(text::KeysOrFootsteps, AS_INFORMATION);
}

void FootprintControl::FinishTimeEdit(Control* changed) {
    FootprintTrack& track = *Track();
    // Just notes the work: the rig follows when MouseCycleCompleted finds these marks. The caller
    // has gathered the full range of footsteps, so it isn't widened there.
    unfinished.areTimesChanged = unfinished.isRangeComplete = true;
    track.SortByStartTime(true);
    track.StoreFreeFormPeriods();
    TellChanged(changed);
}

void FootprintControl::ScaleTime(Interval range, float factor) {
    ScaleTime(range, factor, false);
}

void FootprintControl::ScaleTime(Interval range, float factor, bool isLayerIncluded) {
    if (!EditableTrack() || freeFormEdit || range.IsEmpty()) return;
    AllLayersTime all(*this);
    // Has to be fetched after the line above, which may have put the base layer in force.
    FootprintTrack* const track = Track();
    const int length = LimitStepTime(range.Length());
    // By how much the range gets longer, and so how far everything behind it shifts. A length of
    // 200 by 1.5 gives 100.
    const int growth = LimitStepTime(std::int64_t(Scale(length, factor)) - length);
    const auto scaled = [factor, from = std::int64_t(range.Start())](int t) {
        return LimitStepTime(from + Scale(t - from, factor));
    };
    ChangedFootsteps& changed = unfinished.changed = {};
    for (int i = 0; i < track->count; ++i) {
        StepEntry& step = track->EntryOf(i);
        const int start = step.start, end = step.End();
        // A footstep that ends exactly where the range starts is still counted as touched.
        if (end < range.Start()) continue;
        changed.Add(i);
        const bool startsInside = range.InInterval(start), endsInside = range.InInterval(end);
        if (start > range.End()) {
            step.start = LimitStepTime(std::int64_t(start) + growth);
        } else if (startsInside || endsInside) {
            // The start goes first, as the duration is taken from it. For a range of 100 to 300,
            // length 200 and factor 1.5, a footstep at 250-400 starts at 325, ends at 500 and
            // lasts 175.
            if (startsInside) step.start = scaled(start);
            const std::int64_t newEnd = endsInside ? scaled(end) : std::int64_t(end) + growth;
            step.duration = LimitStepTime(newEnd - step.start);
        } else {  // who stands all the time stands on
            step.duration = LimitStepTime(std::int64_t(step.duration) + growth);
        }
    }
    // Comes before the keys, because it sorts the track in force, and MapKeys gives up the base.
    if (changed.first >= 0) FinishTimeEdit(this);
    all.MapKeys(
        [=](int t) {
            // The same rule as for the edges above, so that keys of the other layers keep their
            // place relative to the footsteps.
            return range.InInterval(t) ? scaled(t)
                   : t > range.End()   ? LimitStepTime(std::int64_t(t) + growth)
                                       : t;
        },
        isLayerIncluded);
}

// Footsteps follow the keys of the feet, and have no time to delete. The other layers do.
void FootprintControl::DeleteTime(Interval range, unsigned flags) {
    if (!EditableTrack() || range.IsEmpty() || flags & TIME_KEEP_GAP) return;
    if (!HasOtherLayers(*master->records.record)) return;
    SaveUndo(0);
    // Noted now, since a track edited before this call may have lost its mark by the end of the
    // drag.
    const bool areOthersEdited = FindOtherEditedTrack(*master);
    unfinished.moveLayers = [this, range, flags, areOthersEdited] {
        KavSlaveControl* edited = FindOtherEditedTrack(*master);  // the current layer comes first
        if (edited) edited->MouseCycleCompleted(GetCOREInterface()->GetTime());
        // Finishing the current layer may have refused the edit and taken it back. The other
        // layers then have to stay as they are, or they would lose time that the current one has
        // kept.
        const bool isTakenBack = !(master->Flags() & FLAG_RECORDED);
        if ((edited || areOthersEdited) && !isTakenBack) DeleteTimeOfOtherLayers(*master, range, flags);
    };
}

void FootprintControl::InsertTime(int at, int amount) {
    if (!EditableTrack() || freeFormEdit) return;
    AllLayersTime all(*this);
    FootprintTrack* const track = Track();
    ChangedFootsteps& changed = unfinished.changed = {};
    const auto later = [=](int t) { return t >= at ? LimitStepTime(std::int64_t(t) + amount) : t; };
    for (int i = 0; i < track->count; ++i) {
        StepEntry& step = track->EntryOf(i);
        // Time inserted at 200 leaves 120-200 alone, lengthens 150-250 to 150-300 if 50 is added,
        // and shifts 200-260 to 250-310.
        if (step.End() <= at && step.start < at) continue;
        int& moved = step.start < at ? step.duration : step.start;  // who stands there stands on
        moved = LimitStepTime(std::int64_t(moved) + amount);
        changed.Add(i);
    }
    if (changed.first >= 0) FinishTimeEdit(GetNodeControl(*master, part::Horizontal, 0));
    // Done even if no footstep moved, as the other layers may have keys behind the last one.
    all.MapKeys(later);
}

int FootprintControl::RescaleTime(Interval from, Interval to) {
    if (!EditableTrack()) return 1;
    // A base in free form has no footsteps' times to scale by, so its key times are rescaled
    // directly. Otherwise the factor is the ratio of the lengths, 1.5 for 200 to 300; an empty
    // source is left alone, as it would divide by zero.
    if (GetBaseLayer(*master->records.record).freeForm)
        RescaleFreeFormKeyTimes(*master, from.Start(), from.End(), to.Start(), to.End());
    else if (from.Length() > 0)
        ScaleTime(from, float(to.Length()) / float(from.Length()), true);
    return 1;
}

void FootprintControl::EditTimeRange(Interval range, unsigned flags) {
    const FootprintTrack* track = EditableTrack();
    if (!track) return;
    SaveUndo(0);
    FootstepState& steps = master->footsteps;
    steps.footstepRangeOverride = !(flags & EDIT_RANGE_FOLLOW_KEYS);
    // Without the override the stored range is emptied, so no old one remains behind.
    steps.footstepRange = steps.footstepRangeOverride ? range : Interval();
    TellChanged(this);
}

void FootprintControl::MapKeys(TimeMap* map, unsigned flags) {
    FootprintTrack* track = EditableTrack();
    if (!track || !map || freeFormEdit) return;
    if (!IsSelectionUnmixed(*master)) {
        // Nothing is moved, but the mark makes FollowTimes run its check of the selection, show
        // the message and refuse. The user sees it once and not at each step of the drag.
        unfinished.areTimesChanged = true;  // the end of the drag tells the user
        return;
    }
    if (track->count == 0) return;
    SaveUndo(0);
    const bool slide = flags & KEYS_SLIDE_OTHERS;
    int firstSlid = -1, lastSlid = -1;
    bool changed = false;
    if (flags & KEYS_ALL) {
        MapAllFootsteps(*track, *map);
        MapLayerKeys(*master->records.record, nullptr, [map](int t) { return map->MapTime(t); });
        unfinished.changed = {0, track->count - 1};
        // The keys of every layer have just been mapped along with the footsteps, so ApplyTimes
        // disregards the time lock, and the range needs no widening.
        unfinished.isKeyedMotionMoved = unfinished.isRangeComplete = true;
        changed = true;
    } else if (flags & KEYS_SELECTED) {
        changed = MapSelectedEdges(*track, *map, slide, flags & KEYS_LAST_TO_FIRST, &firstSlid, &lastSlid);
        // Selected edges may have jumped over footsteps that this edit doesn't note. FollowTimes
        // therefore adds the places from before the drag.
        unfinished.isKeyedMotionMoved = unfinished.isRangeComplete = false;
    }
    FootstepState& steps = master->footsteps;
    // Stands before the return below, as the range may move even when no footstep does.
    if (flags & KEYS_RANGE_TOO && steps.footstepRangeOverride)
        steps.footstepRange =
            Interval(map->MapTime(steps.footstepRange.Start()), map->MapTime(steps.footstepRange.End()));
    if (!changed) return;

    track->SortByStartTime(false);
    track->MoveFreeFormFlags();
    unfinished.areTimesChanged = true;
    if (!unfinished.isKeyedMotionMoved) {
        ChangedFootsteps& moved = unfinished.changed;
        // Read after sorting, which may have given the selected footsteps other indices.
        track->GetSelectedSpan(&moved.first, &moved.last);
        // -1 means that nothing slid and would win as a minimum, so it is kept out. The maximum in
        // the next line isn't affected by it.
        if (firstSlid >= 0) moved.first = std::min(moved.first, firstSlid);
        moved.last = std::max(moved.last, lastSlid);
    }
    TellChanged(this);
}

}  // namespace kavel
