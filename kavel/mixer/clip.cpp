/*
 * Converts times between a clip's source and the scene, and changes the clip's place, trim,
 * transitions, weights and warps. Changes with an undo text go through Edit, which takes a
 * snapshot and then runs them. Moves and scalings start from that snapshot and end in
 * KeepTransitions, which calls Finish to snap the times; a scaling runs ScaleCurves before it.
 * Both read globstart and globend, so the new range has to be set first.
 */
#include "kavel/mixer/clip.h"

#include <algorithm>
#include <cmath>
#include <cstdint>

#include "kavel/engine/keys/key_track.h"
#include "kavel/files/resources.h"
#include "kavel/files/section_io.h"
#include "kavel/mixer/mix_edit.h"
#include "kavel/mixer/mixer.h"
#include "kavel/mixer/mixer_options.h"
#include "kavel/mixer/resources.h"
#include "kavel/motionflow/resources.h"
#include "platform/host/core/scene_time.h"

namespace kavel {
namespace {

// Room for a transition at each end of a new clip.
int TransitionMargin(int length) {
    // A length of 1600 gives 240, one of 3 gives 1; a single tick has no room to spare.
    return length > 1 ? std::max(1, int(0.15 * length)) : 0;
}

bool IsShare(float value) {
    constexpr float kTolerance = 0.000001f;
    return value >= -kTolerance && value <= 1 + kTolerance;
}

}  // namespace

template <class Change>
void MXclip::Edit(int undoText, Change change) {
    // Lives until Edit returns, so the snapshot and the change both happen within it.
    MixEdit edit(*mixer, undoText);
    TakeSnapshot();
    change();
}

// The source is shared with the other clip. The mixer and what is found anew on a transition track
// aren't taken over.
void MXclip::CopyFrom(const MXclip& other) {
    source = other.source;
    orgstart = other.orgstart, orgend = other.orgend;
    trimstart = other.trimstart, trimend = other.trimend;
    globstart = other.globstart, globend = other.globend;
    timeWarpActive = other.timeWarpActive;
    timeWarps = other.timeWarps;
    weightCurve = other.weightCurve;
    prevTransOutpt = other.prevTransOutpt, transInpt = other.transInpt;
    prevTransRolling = other.prevTransRolling, transRolling = other.transRolling;
    transEasein = other.transEasein, transEaseout = other.transEaseout;
    transAngle = other.transAngle, transFocus = other.transFocus;
    preserveHeight = other.preserveHeight;
    settings = other.settings;
    selected = other.selected, transitionSelected = other.transitionSelected;
    snapshot = other.snapshot;
}

void MXclip::SetSource(std::shared_ptr<BaseRsvrClip> newSource, int globalStart) {
    source = std::move(newSource);
    ClipSpan range;
    if (source) source->GetTimeRange(range);
    orgstart = trimstart = range.start;
    orgend = trimend = range.end;
    globstart = globalStart;
    globend = globalStart + std::max(trimend - trimstart, GetTicksPerFrame());
    SetDefaultTransitions();
}

void MXclip::ReplaceSource(std::shared_ptr<BaseRsvrClip> newSource) {
    source = std::move(newSource);
    ClipSpan range = {orgstart, orgend};
    if (source) source->GetTimeRange(range);
    // Another range drops the trim: all of the new source plays in the same time of the scene.
    // With 3200 ticks over 1600, SpeedFactor becomes 2.
    if (range.start == orgstart && range.end == orgend) return;
    orgstart = trimstart = range.start;
    orgend = trimend = range.end;
}

void MXclip::KnowSourceRange() {
    ClipSpan range = {orgstart, orgend};
    if (IsPlayable()) source->GetTimeRange(range);
    orgstart = range.start;
    orgend = range.end;
}

void MXclip::SetDefaultTransitions() {
    const int length = globend - globstart, margin = TransitionMargin(length);
    transInpt = length - margin;
    prevTransOutpt = margin;
}

// ---- Times

double MXclip::GetScale() {
    // The inverse of SpeedFactor: 300 ticks of the source over 600 of the scene give 2 here, 0.5
    // there. An empty trim counts as one tick.
    return double(globend - globstart) / std::max(trimend - trimstart, 1);
}

float MXclip::SpeedFactor() const {
    return float(double(trimend - trimstart) / std::max(globend - globstart, 1));
}

int MXclip::LocalToScaledLocal(int t) {
    // 64 bits, as the product of two times may not fit an int. With a trim of 100 to 400 over 600
    // ticks, 250 gives 150 * 600 / 300 = 300.
    const std::int64_t place = std::int64_t(t) - trimstart, source = trimend - trimstart;
    return int(source ? place * (globend - globstart) / source : place);  // exact at the clip's end
}

int MXclip::ScaledLocalToLocal(int t) {
    return int(t / GetScale()) + trimstart;
}

int MXclip::LocalToGlobal(int t) {
    // Floor rounds to the nearest tick in the same way before and after time zero; a plain cast
    // would cut toward zero.
    return int(std::floor((t - trimstart) * GetScale() + globstart + 0.5));
}

int MXclip::GlobalToLocal(int t) {
    return int(std::floor((t - globstart) / GetScale() + trimstart + 0.5));
}

SourceTime MXclip::GlobalToSourceTime(int t) const {
    const float speed = SpeedFactor();
    const int frame = GetTicksPerFrame();
    SourceTime at;
    at.time = int((t - globstart) * speed + trimstart);
    at.before = int((t - frame - globstart) * speed + trimstart);
    if (!timeWarpActive) return at;
    int org = 0;
    // Where ToOrg finds nothing, the time without the warp stays. For a clip at 1000 with a trim
    // from 100 and speed 0.5, 1300 gives 250; a warp that takes 300 to 200 makes it 200.
    if (timeWarps.ToOrg(t - globstart, org)) at.time = int(org * speed) + trimstart;
    if (timeWarps.ToOrg(t - globstart - frame, org)) at.before = int(org * speed) + trimstart;
    return at;
}

// ---- Edits

void MXclip::TakeSnapshot() {
    // Listed in the order of ClipSnapshot's fields, which are filled by position.
    snapshot = {globstart, globend,          trimstart,       trimend,   prevTransOutpt,
                transInpt, GlobalOutpoint(), GlobalInpoint(), globstart, globend};
    weightCurve.SnapshotKeys();
    timeWarps.Snapshot();
}

void MXclip::Finish() {
    // Locked points keep their place in the scene, even between two frames.
    if (!mixerOptions.lockTransitions) {
        transInpt = SnapTimeToFrame(transInpt);
        prevTransOutpt = SnapTimeToFrame(prevTransOutpt);
    }
    for (WeightKey& key : weightCurve.keys) key.time = SnapTimeToFrame(key.time);
    for (WarpPoint& point : timeWarps.points) {
        point.org = SnapTimeToFrame(point.org);
        point.warp = SnapTimeToFrame(point.warp);
    }
    for (int* time : {&orgstart, &orgend, &trimstart, &trimend, &globstart, &globend, &snapshot.copyStart,
                      &snapshot.copyEnd})
        *time = SnapTimeToFrame(*time);
    // Rounding can bring both ends of a short clip onto one frame, and no clip may be empty.
    if (globend <= globstart) globend = globstart + GetTicksPerFrame();
}

// Needs the snapshot for the lower bound of prevTransOutpt: 0 if it was 240 there, but -160 if it
// was -160 already.
void MXclip::ClampTransitionPoints() {
    const int length = globend - globstart;
    transInpt = std::max(std::min(transInpt, length), 0);
    // The transition into a clip that is held may be over before it begins.
    prevTransOutpt = std::max(std::min(prevTransOutpt, length), std::min(snapshot.prevTransOutpt, 0));
}

// Needs the new globstart and globend. The curves start from the snapshot, so the many calls of
// one drag don't add up.
void MXclip::ScaleCurves(float factor) {
    weightCurve.ScaleTimesFromSnapshot(factor);
    timeWarps.ScaleFromSnapshot(factor);
    // Both end with the clip, however all is rounded: a weight behind its end would go when it is cut next.
    const int length = SnapTimeToFrame(globend) - SnapTimeToFrame(globstart);
    for (WeightKey& key : weightCurve.keys) key.time = std::min(key.time, length);
    if (!timeWarps.IsUsable()) return;
    WarpPoint& end = timeWarps.points.back();
    // Over a length of 1440, a last point at 1500 with warp 1500 becomes 1440 for both, while a
    // warp of 1350 stays. The comparison needs the old org, which is set afterwards.
    end.warp = end.warp == end.org ? length : std::min(end.warp, length);
    end.org = length;
}

// The neighbours of a stretched clip stay where they are: a transition that moved without them would soon be
// a cut.
void MXclip::KeepTransitions(float factor) {
    // With the lock both points stay in the scene. Otherwise a stretch holds only those that have
    // a neighbour on the clip's transition track: one with an earlier inpoint holds the entry, any
    // other the exit.
    bool isEntered = mixerOptions.lockTransitions, isLeft = isEntered;
    if (factor != 1)
        mixer->ForEachTrack([&](const MXtrack& track) {
            bool isOwn = false;
            track.ForEachClip([&](const MXclip& clip) { isOwn = isOwn || &clip == this; });
            if (!isOwn || track.tracktype != kTransitionTrack) return;
            track.ForEachClip([&](MXclip& other) {
                if (&other != this)
                    (other.GlobalInpoint() < snapshot.globalInpoint ? isEntered : isLeft) = true;
            });
        });
    prevTransOutpt = int(snapshot.prevTransOutpt * factor);
    transInpt = int(snapshot.transInpt * factor);
    Finish();
    // Only now, as Finish may move globstart. A clip at 1000 with its inpoint at 1800, stretched
    // by 2, has transInpt 1600; held, it is 1800 - 1000 = 800 again.
    if (isEntered) prevTransOutpt = snapshot.globalOutpoint - globstart;
    if (isLeft) transInpt = snapshot.globalInpoint - globstart;
    // A clip that got shorter may no longer reach a point that was held.
    if (isEntered || isLeft) ClampTransitionPoints();
}

void MXclip::ShiftBy(int offset) {
    // Neither end may pass kLatestTime, before or after zero. A start at -100 leaves 100 ticks
    // less to go back.
    offset = std::clamp(offset, -kLatestTime - std::min(snapshot.globstart, 0),
                        kLatestTime - std::max(snapshot.globend, 0));
    globstart = snapshot.globstart + offset;
    globend = snapshot.globend + offset;
    KeepTransitions(1);
}

// Scales the present length, but the curves from the snapshot, so a fresh snapshot has to be taken
// before each call.
void MXclip::Scale(float factor) {
    factor = std::min(factor, float((double(kLatestTime) - globstart) / (globend - globstart)));
    globend = std::max(int((globend - globstart) * factor + globstart), globstart + 1);
    ScaleCurves(factor);
    KeepTransitions(factor);
}

void MXclip::SetTrimTimes(int start, int end) {
    start = std::max(start, orgstart);
    end = std::min(end, orgend);
    if (start >= end) end = start + GetTicksPerFrame();
    Edit(text::TrimClip, [&] {
        // Found before the fields change, as LocalToGlobal reads them. If 100 to 400 lies at 1000
        // to 1600, a trim from 150 starts at 1100, and transInpt goes from 500 to 400: still 1500
        // in the scene.
        const int from = SnapTimeToFrame(LocalToGlobal(start)), to = SnapTimeToFrame(LocalToGlobal(end));
        transInpt -= from - snapshot.globstart;
        prevTransOutpt -= from - snapshot.globstart;
        globstart = from;
        globend = to;
        trimstart = start;
        trimend = end;
        ClampTransitionPoints();
        // The keys still count from the former start, so it is handed over with the new range.
        weightCurve.CropToRange(snapshot.globstart, globstart, globend);
        timeWarps.Trim(snapshot.globstart, globstart, globend);
        Finish();
    });
}

int MXclip::SetGlobalStart(int t) {
    if (t >= globend) return 0;
    Edit(text::ChangeClip, [&] {
        globstart = t;
        // New length over old, both negative as the end is fixed: 1000 to 2000, started at 1500,
        // gives -500 / -1000 = 0.5.
        const float factor = float(double(t - snapshot.globend) / (snapshot.globstart - snapshot.globend));
        ScaleCurves(factor);
        KeepTransitions(factor);
    });
    return 1;
}

int MXclip::SetGlobalEnd(int t) {
    if (t <= globstart) return 0;
    Edit(text::ChangeClip, [&] {
        globend = t;
        const float factor = float(double(snapshot.globstart - t) / (snapshot.globstart - snapshot.globend));
        ScaleCurves(factor);
        KeepTransitions(factor);
    });
    return 1;
}

void MXclip::MoveClip(int offset) {
    Edit(text::MoveClip, [&] { ShiftBy(offset); });
}

void MXclip::ScaleClip(float factor) {
    Edit(text::Scale, [&] { Scale(factor); });
}

void MXclip::SetScale(float scale) {
    ScaleClip(float(scale / GetScale()));
}

// ---- Transitions

int MXclip::SetTransInpt(int t) {
    if (t <= prevTransOutpt || !IsInside(t)) return 0;
    Edit(text::MoveTransition, [&] { transInpt = SnapTimeToFrame(t); });
    return 1;
}

int MXclip::SetPrevTransOutpt(int t) {
    if (t >= transInpt || !IsInside(t)) return 0;
    Edit(text::MoveTransition, [&] { prevTransOutpt = SnapTimeToFrame(t); });
    return 1;
}

void MXclip::SetTransAngle(float angle) {
    Edit(text::ChangeTransition, [&] { transAngle = angle; });
}

int MXclip::SetTransFocus(int focus) {
    if (focus < 0 || focus > 4) return 0;
    Edit(text::ChangeTransition, [&] { transFocus = focus; });
    return 1;
}

void MXclip::SetRolling(int& rolling, int on) {
    Edit(text::ChangeTransition, [&] { rolling = on; });
}

void MXclip::GetTransEase(float* easeIn, float* easeOut) {
    *easeIn = transEasein;
    *easeOut = transEaseout;
}

int MXclip::SetTransEase(float easeIn, float easeOut) {
    // The two share one transition: 0.5 and 0.5 pass, 0.7 and 0.5 don't.
    if (!IsShare(easeIn) || !IsShare(easeOut) || !IsShare(easeIn + easeOut)) return 0;
    Edit(text::ChangeTransition, [&] { transEasein = easeIn, transEaseout = easeOut; });
    return 1;
}

// ---- Weights and warps

namespace {

template <class List>
bool Has(const List& list, int i) {
    return i >= 0 && i < int(list.size());
}

}  // namespace

float MXclip::GetWeight(int i) {
    return Has(weightCurve.keys, i) ? weightCurve.keys[i].weight : 0;
}

int MXclip::GetWeightTime(int i) {
    return Has(weightCurve.keys, i) ? weightCurve.keys[i].time : 0;
}

int MXclip::DeleteWeight(int i) {
    if (!Has(weightCurve.keys, i)) return 0;
    Edit(text::Delete, [&] { weightCurve.keys.erase(weightCurve.keys.begin() + i); });
    return 1;
}

int MXclip::SetWeight(int i, float weight) {
    // The negated range refuses NaN, too, as it fails both comparisons.
    if (!Has(weightCurve.keys, i) || !(weight >= 0 && weight <= 1)) return 0;
    Edit(text::ChangeWeight, [&] { weightCurve.keys[i].weight = weight; });
    return 1;
}

int MXclip::SetWeightTime(int i, int t) {
    const auto& keys = weightCurve.keys;
    if (!Has(keys, i) || !IsInside(t)) return 0;
    // Times rise strictly: of keys at 0, 400 and 800, the middle one can go from 1 to 799.
    if ((i > 0 && t <= keys[i - 1].time) || (i + 1 < int(keys.size()) && t >= keys[i + 1].time)) return 0;
    Edit(text::ChangeWeight, [&] { weightCurve.keys[i].time = t; });
    return 1;
}

int MXclip::SetWeightAtTime(int t, float weight) {
    if (!IsInside(t) || !(weight >= 0 && weight <= 1)) return -1;
    int index = -1;
    Edit(text::ChangeWeight, [&] { index = weightCurve.SetWeightAtTime(weight, t); });
    return index;
}

int MXclip::ActivateTimeWarp() {
    if (timeWarpActive) return 0;
    Edit(text::TimeWarpOn, [&] {
        // Points from before are used again, as DeactivateTimeWarp keeps them; InitializeTimeWarp
        // replaces them.
        if (!timeWarps.IsUsable()) timeWarps.Initialize(globend - globstart);
        timeWarpActive = 1;
    });
    return 1;
}

int MXclip::DeactivateTimeWarp() {
    if (!timeWarpActive) return 0;
    Edit(text::TimeWarpOff, [&] { timeWarpActive = 0; });
    return 1;
}

int MXclip::InitializeTimeWarp() {
    Edit(text::TimeWarpOn, [&] {
        timeWarps.Initialize(globend - globstart);
        timeWarpActive = 1;
    });
    return 1;
}

int MXclip::GetTwOrgTime(int i) {
    return Has(timeWarps.points, i) ? timeWarps.points[i].org : 0;
}

int MXclip::GetTwWarpTime(int i) {
    return Has(timeWarps.points, i) ? timeWarps.points[i].warp : 0;
}

int MXclip::GetOrgTimeAtWarpedTime(int t) {
    int org = 0;
    timeWarps.ToOrg(t, org);
    return org;
}

int MXclip::GetWarpedTimeAtOrgTime(int t) {
    int warped = 0;
    timeWarps.ToWarped(t, warped);
    return warped;
}

int MXclip::DeleteTw(int i) {
    // The first and the last point stay, so with fewer than three nothing can go.
    if (i < 1 || i >= NumTimeWarps() - 1) return 0;
    Edit(text::Delete, [&] { timeWarps.points.erase(timeWarps.points.begin() + i); });
    return 1;
}

int MXclip::SetTwOrgTime(int i, int t) {
    const auto& points = timeWarps.points;
    if (i < 1 || i >= NumTimeWarps() - 1 || t <= points[i - 1].org || t >= points[i + 1].org) return 0;
    Edit(text::ChangeTimeWarp, [&] { timeWarps.points[i].org = t; });
    return 1;
}

int MXclip::SetTwWarpTime(int i, int t) {
    const auto& points = timeWarps.points;
    const int last = NumTimeWarps() - 1;
    if (i < 0 || i > last || last < 1) return 0;
    // The ends move only inward. With org and warp at 0, 500 and 1000, the first can go from 0 to
    // 499, the last from 501 to 1000.
    if (i == 0 ? t < points[0].org : t <= points[i - 1].warp) return 0;
    if (i == last ? t > points[last].org : t >= points[i + 1].warp) return 0;
    Edit(text::ChangeTimeWarp, [&] { timeWarps.points[i].warp = t; });
    return 1;
}

int MXclip::InsertWarpAtOrgTime(int t) {
    const auto& points = timeWarps.points;
    if (!timeWarps.IsUsable() || t <= points.front().org || t >= points.back().org) return 0;
    int inserted = 0;
    // InsertAt is given the warped time, so t is converted. The caller learns whether a point came
    // in, not its index.
    Edit(text::InsertTimeWarp, [&] { inserted = timeWarps.InsertAt(GetWarpedTimeAtOrgTime(t)) >= 0; });
    return inserted;
}

int SnapTimeToFrame(int t) {
    return mixerOptions.snapFrames ? RoundToFrame(t) : t;
}

}  // namespace kavel
