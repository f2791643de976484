/*
 * Fills a track with clips, works out which of them play at a time, and carries out its scripting
 * calls. On a transition track FindTransitions picks clips from the two rows by turns into the
 * transitions list, which GetTransitionStateAtTime then searches for the one or two clips at a
 * time. That list holds plain pointers into the rows, so it has to be emptied before clips go and
 * built again after they change. The scripting calls check their arguments first and then open a
 * MixEdit around the change.
 */
#include "kavel/mixer/track.h"

#include <algorithm>

#include "kavel/engine/clips/posture_blending.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/files/dialogs/file_dialogs.h"
#include "kavel/mixer/mix_edit.h"
#include "kavel/mixer/mix_ids.h"
#include "kavel/mixer/mixer.h"
#include "kavel/mixer/resources.h"
#include "kavel/mixer/sources/clip_sources.h"
#include "kavel/mixer/sources/reservoir.h"
#include "kavel/motionflow/resources.h"
#include "platform/host/core/scene_time.h"
#include "platform/host/files/assets.h"

namespace kavel {
namespace {

template <class List>
auto At(const List& list, int i) {
    // An index out of range gives null. The row keeps the ownership of what is returned.
    return i >= 0 && i < int(list.size()) ? list[i].get() : nullptr;
}

}  // namespace

// ---- The track

void MXtrack::Assign(const MXtrack& other, bool keepIds) {
    tracktype = other.tracktype;
    mute = other.mute;
    solo = other.solo;
    selected = other.selected;
    weightMode = other.weightMode;
    weightCurve = other.weightCurve;
    // The list points to clips that the copying may replace. It stays empty until FindTransitions
    // runs again; the track's own id and mixer aren't copied.
    transitions.clear();
    CopyList(rowA, other.rowA, keepIds, mixer, [](MXclip& to, const MXclip& from) { to.CopyFrom(from); });
    CopyList(rowB, other.rowB, keepIds, mixer, [](MXclip& to, const MXclip& from) { to.CopyFrom(from); });
}

// On a transition track into the other row than the clip that plays last, so that the two can overlap.
MXclip& MXtrack::AppendClipFromSource(std::shared_ptr<BaseRsvrClip> source) {
    // Read before the clip is added, as a new first clip would answer for the whole track. It is
    // then applied to all the clips, the new one included.
    const bool preservesHeight = GetTransPreserveHgt();
    MXclip* last = nullptr;
    ClipRow* row = &rowA;
    if (tracktype == kTransitionTrack)
        for (ClipRow* own : {&rowA, &rowB})
            for (const auto& clip : *own)
                if (!last || clip->GlobalInpoint() >= last->GlobalInpoint())
                    last = clip.get(), row = own == &rowA ? &rowB : &rowA;
    int start =
        last ? SnapTimeToFrame(last->GlobalInpoint()) : 0;  // else none of its keys would lie on a frame
    // On a layer track the new clip goes behind the last one of the row. On a transition track it
    // does so only where that one still reaches over the wanted start: with a start of 960 and an
    // end at 1200, it begins at 1200 plus the gap.
    if (!row->empty() && (!last || start <= row->back()->globend))
        start = row->back()->globend + UsualClipGap();
    MXclip& clip = *row->emplace_back(std::make_unique<MXclip>(mixer));
    clip.SetSource(std::move(source), start);
    PreserveHeight(preservesHeight);
    // Two keys keep the weight at 1 from one trimmed end to the other. The curve counts in scaled
    // time from the clip's start, hence the conversion.
    for (int t : {clip.trimstart, clip.trimend})
        clip.weightCurve.SetWeightAtTime(1, clip.LocalToScaledLocal(t));
    const int overlap = last ? last->globend - start : 0;
    // One that was cut off shortly behind its in-point is held until the new one has taken over.
    const bool isHeld = last && last->trimend < last->orgend && 2 * overlap < clip.prevTransOutpt;
    // Otherwise the out-point is set to where the last clip ends: a start of 960 and an end at
    // 1600 give 640, if that lies before the in-point. For a clip that was cut off, an overlap of
    // 300 against an out-point of 800 leaves the 800, as 600 is less.
    if (overlap > 0 && overlap < clip.transInpt && !isHeld) clip.prevTransOutpt = overlap;
    FindTransitions(false, true);
    return clip;
}

void MXtrack::ClearClips() {
    // Goes first, as its entries point into the rows.
    transitions.clear();
    rowA.clear();
    rowB.clear();
}

bool MXtrack::GetRange(Interval& range, bool includeSelected) const {
    bool found = false;
    ForEachClip([&](const MXclip& clip) {
        if (clip.selected && !includeSelected) return;
        found = true;
        // The range that comes in counts too, so it has to be empty to get this track alone: 0 to
        // 100 and a clip from 50 to 300 give 0 to 300. Without a fitting clip it isn't touched.
        if (range.IsEmpty()) {
            range = Interval(clip.globstart, clip.globend);
        } else {
            range = Interval(std::min(range.Start(), clip.globstart), std::max(range.End(), clip.globend));
        }
    });
    return found;
}

bool MXtrack::HasMotion() const {
    const auto canPlay = [](const auto& clip) { return clip->IsPlayable(); };
    return std::any_of(rowA.begin(), rowA.end(), canPlay) || std::any_of(rowB.begin(), rowB.end(), canPlay);
}

MXclip* MXtrack::FindHeldClip(int t) const {
    MXclip* held = nullptr;
    ForEachClip([&](MXclip& clip) {
        if (!IsLayered(clip)) return;
        // Clips that have ended win over those still to come; among the former the latest end
        // counts, among the latter the earliest start. At 500, with clips ending at 200 and 400
        // and one starting at 600, the one that ended at 400 is held.
        const bool isPast = clip.globend < t, wasPast = held && held->globend < t;
        if (!held || (isPast && !wasPast) ||
            (isPast == wasPast && (isPast ? clip.globend > held->globend : clip.globstart < held->globstart)))
            held = &clip;
    });
    return held;
}

// ---- Transitions

bool MXtrack::IsSeenWithin(int start, int end) const {
    const auto weightAt = [&](int t) {
        // With two or more clips in the list the track's own curve decides, otherwise the
        // strongest of the layered clips. A held clip comes with weight 0 and so doesn't count as
        // seen.
        if (transitions.size() > 1) return weightCurve.GetWeightAtTime(t);
        float weight = 0;
        ForEachLayeredClip(t,
                           [&](MXclip&, const SourceTime&, float each) { weight = std::max(weight, each); });
        return weight;
    };
    for (int t = start; t <= end; t += GetTicksPerFrame())
        if (weightAt(t) > 0) return true;
    return false;
}

void MXtrack::FindTransitions(bool excludeSelected, bool clearOverlapMarks) {
    // A layer track ends up with an empty list. Otherwise both rows are sorted first, since the
    // search for overlaps and for the next clip goes by neighbours.
    transitions.clear();
    if (tracktype != kTransitionTrack) return;
    for (ClipRow* row : {&rowA, &rowB}) {
        SortByStart(*row);
        for (const auto& clip : *row) clip->overlapMark = clip->inTransitionList = 0;
        for (std::size_t i = 1; !clearOverlapMarks && i < row->size(); ++i) {
            MXclip &before = *(*row)[i - 1], &clip = *(*row)[i];
            // Clips that merely touch don't overlap. Only selected ones are marked, which keeps
            // them out of the list while the clips they were dragged onto stay in it.
            if (before.globend <= clip.globstart) continue;
            if (before.selected) before.overlapMark = 1;
            if (clip.selected) clip.overlapMark = 1;
        }
    }
    // Finds the next usable clip of a row whose in-point isn't before the given time. While the
    // list is empty, clips without a source are passed over, so the list starts with one that has
    // it.
    const auto findNext = [&](const ClipRow& row, std::size_t from, int time) {
        while (from < row.size()) {
            MXclip& clip = *row[from];
            const bool isUsable = !clip.overlapMark && !(excludeSelected && clip.selected) &&
                                  !(transitions.empty() && LacksSource(clip));
            if (isUsable && clip.GlobalInpoint() >= time) break;
            ++from;
        }
        return from;
    };
    constexpr int kEarliest = -2147483647;
    std::size_t places[2] = {findNext(rowA, 0, kEarliest), findNext(rowB, 0, kEarliest)};
    const ClipRow* rows[2] = {&rowA, &rowB};
    const auto has = [&](int row) { return places[row] < rows[row]->size(); };
    if (!has(0) && !has(1)) return;
    // The earlier in-point begins; on a tie it is row B.
    int row = !has(0) ||
              (has(1) && (*rows[0])[places[0]]->GlobalInpoint() >= (*rows[1])[places[1]]->GlobalInpoint());
    places[1 - row] = 0;  // behind the first one, clips that lack their source keep the turns
    while (has(row)) {
        MXclip& clip = *(*rows[row])[places[row]++];
        // A clip without a source uses up its turn but isn't listed, so two neighbours in the list
        // can come from the same row.
        if (!LacksSource(clip)) {
            clip.inTransitionList = 1;
            int entered = INT_MIN;
            if (!transitions.empty()) {
                const PlayedClip& before = transitions.back();
                // Taking the maximum with the entry before keeps these times in rising order,
                // which the binary search in GetTransitionStateAtTime needs. An in-point of 300
                // before and an out-point of 420 here give 420.
                entered = std::max({before.enteredAt, before.clip->GlobalInpoint(), clip.GlobalOutpoint()});
            }
            transitions.push_back({&clip, row == 0 ? int(RowA) : int(RowB), entered});
        }
        row = 1 - row;
        // Clips that begin their transition earlier than the current one are skipped for good.
        // With in-points 100 and 200 in row A and 300 in row B, the list gets 100 and 300, and 200
        // is left out.
        places[row] = findNext(*rows[row], places[row], clip.GlobalInpoint());
    }
}

void MXtrack::ComputeTransitionLimits() {
    constexpr int kBeyond = 100;
    if (transitions.empty()) return;
    for (std::size_t i = 0; i + 1 < transitions.size(); ++i) {
        MXclip &from = *transitions[i].clip, &to = *transitions[i + 1].clip;
        // Both limits count from the start of the clip that gets them. If one starts at 1000 with
        // its in-point at 1500, and the next starts at 1400 with its out-point at 1700, the first
        // gets 700 as its latest and the second 100 as its earliest.
        from.latestTransition = to.GlobalOutpoint() - from.globstart;
        to.earliestTransition = from.GlobalInpoint() - to.globstart;
    }
    MXclip &first = *transitions.front().clip, &last = *transitions.back().clip;
    // The outer limits have no neighbour to come from, so they lie a little beyond the clip
    // itself.
    first.earliestTransition = -kBeyond;
    last.latestTransition = last.globend - last.globstart + kBeyond;
}

// The length is 0 when the out-point comes before the in-point. Source times are kept within the
// trimmed part, so a clip isn't held on a frame that was cut away.
ClipTransitionTimes::ClipTransitionTimes(MXclip& from, MXclip& to)
    : start(from.GlobalInpoint()),
      length(std::max(to.GlobalOutpoint() - start, 0)),
      fromStart(std::clamp(from.GlobalToSourceTime(start).time, from.trimstart, from.trimend)),
      toEnd(std::clamp(to.GlobalToSourceTime(to.GlobalOutpoint()).time, to.trimstart, to.trimend)) {}

// Before the first clip and after the last one these hold their ends.
TransitionState MXtrack::GetTransitionStateAtTime(int t, std::optional<int> ownStep) const {
    const int step = ownStep.value_or(GetTicksPerFrame());
    const auto played = [&](const MXclip& clip, int time) {
        SourceTime at = clip.GlobalToSourceTime(time);
        if (ownStep) at.before = clip.GlobalToSourceTime(time - step).time;
        return at;
    };
    const auto held = [&](const MXclip& clip, int time) {
        // A held clip stands still, but its time before lies back by one step at its own speed, so
        // it still has a pace: time 800, step 160 and speed factor 0.5 give 720.
        return SourceTime{time, int(time - step * clip.SpeedFactor())};
    };
    const auto alone = [&](MXclip& clip) {
        SourceTime at = played(clip, std::clamp(t, clip.globstart, clip.globend));
        if (t < clip.globstart) at = {clip.trimstart, std::max(clip.trimstart - step, 0)};
        if (t > clip.globend) at = {clip.trimend, std::max(held(clip, clip.trimend).before, 0)};
        return TransitionState{&clip, &clip, at, at, at, 0};
    };
    // Skips the transitions that are over and starts with the last clip entered before t. With
    // entry times INT_MIN, 420 and 900, time 600 starts at the second clip.
    const auto entering =
        std::partition_point(transitions.begin(), transitions.end(),
                             [t](const PlayedClip& played) { return played.enteredAt < t; });
    const std::size_t first = entering == transitions.begin() ? 0 : entering - transitions.begin() - 1;
    for (std::size_t i = first; i + 1 < transitions.size(); ++i) {
        MXclip &from = *transitions[i].clip, &to = *transitions[i + 1].clip;
        const ClipTransitionTimes times(from, to);
        if (t < times.start) return alone(from);
        if (t > times.start + times.length) continue;
        // The weight starts at 1, so a transition without length goes over at once and nothing is
        // divided by zero.
        TransitionState state = {&from, &to, {}, {}, {}, 1};
        if (times.length > 0)
            state.weight = ComputeEaseInOutWeight(float(t - times.start) / times.length, from.transEasein,
                                                  from.transEaseout);
        // A rolling clip plays on to its end and is then held there; one that doesn't roll is held
        // where the transition starts.
        state.fromTime = !from.transRolling  ? held(from, times.fromStart)
                         : t <= from.globend ? played(from, t)
                                             : held(from, from.trimend);
        // The incoming clip mirrors this: without rolling it is held where the transition ends,
        // and with it, it waits motionless at its trimmed start until it begins.
        state.toTime = !to.prevTransRolling ? held(to, times.toEnd)
                       : t >= to.globstart  ? played(to, t)
                                            : SourceTime{to.trimstart, to.trimstart};
        state.toStep = state.toTime;
        // Up to one step after the start, the time before would still lie ahead of the clip. The
        // first step into it is used instead: from 0 at normal speed with a step of 160, that is
        // 160 with 0 before.
        if (to.prevTransRolling && t < to.globstart + step)
            state.toStep = {int(to.trimstart + step * to.SpeedFactor()), to.trimstart};
        return state;
    }
    return transitions.empty() ? TransitionState() : alone(*transitions.back().clip);
}

// ---- IMXtrack8

int MXtrack::NumClips(int row) {
    return row == RowA ? int(rowA.size()) : row == RowB ? int(rowB.size()) : 0;
}

IMXclip8* MXtrack::GetClip8(int i, int row) {
    return row == RowA ? At(rowA, i) : row == RowB ? At(rowB, i) : nullptr;
}

IMXclip8* MXtrack::GetTransitionClip8(int i) {
    return i >= 0 && i < NumTransitions() ? transitions[i].clip : nullptr;
}

int MXtrack::IsTavoTrack() {
    return mixer->IsTavoMixer();
}

void MXtrack::SetTrackType(int type) {
    // An unknown type or the present one is turned away before an edit is opened.
    if (type == tracktype || (type != kTransitionTrack && type != kLayerTrack)) return;
    const MixEdit edit(*mixer, text::ChangeTrackType);
    if (type == kLayerTrack) rowB.clear();  // the editor's command moves them into the other row
    ChangeType(type);
}

int MXtrack::SetMute(int on) {
    const MixEdit edit(*mixer, text::MuteTrack);
    mute = on;
    // Mute and solo exclude each other; SetSolo does the same the other way round.
    if (on) solo = 0;
    return 1;
}

int MXtrack::SetSolo(int on) {
    const MixEdit edit(*mixer, text::SoloTrack);
    if (on) {
        // Has to come before solo is set below, or it could take this track's own solo away again.
        mixer->ClearSolo();
        mute = 0;
    }
    solo = on;
    return 1;
}

void MXtrack::GetTrackInterval(Interval& range) {
    // GetRange unites with what it is given, so the caller's old range has to go first.
    range.SetEmpty();
    GetRange(range, true);
}

void MXtrack::ClearTrack() {
    const MixEdit edit(*mixer, text::Delete);
    ClearClips();
}

int MXtrack::AppendClip(const char* file, int zeroFootHeight, int gap) {
    const SkeletonRecord* figure = mixer->Figure();
    const AssetUser asset = IAssetManager::Get().AssetFor(file);
    if (!figure || !asset) return 0;
    // Taken before the search, which may add a source, so that AppendClipWithGap gets the
    // reservoir as it was before.
    const ReservoirState former(GetReservoir());
    const std::shared_ptr<RsvrClip> source =
        GetReservoir().FindOrAddMotionSource(asset, *figure, {.loadOption1 = zeroFootHeight}, AskUser);
    if (!source) return 0;
    AppendClipWithGap(*this, source, former, gap);
    return 1;
}

int MXtrack::GetTransPreserveHgt() {
    const ClipRow& row = rowA.empty() ? rowB : rowA;
    // The setting is kept in the clips, where 2 means on. PreserveHeight sets them all alike, so
    // the first one can answer; a track without clips answers 0.
    return !row.empty() && row[0]->preserveHeight == 2;
}

int MXtrack::SetTransPreserveHgt(int on) {
    const MixEdit edit(*mixer, text::ChangeTransition);
    PreserveHeight(on);
    return 1;
}

void MXtrack::PreserveHeight(bool on) {
    ForEachClip([&](MXclip& clip) { clip.preserveHeight = on ? 2 : 0; });
}

// ---- Weights

float MXtrack::GetWeight(int i) {
    // An index out of range gives 0, just like a key whose weight is 0.
    return i >= 0 && i < NumWeights() ? weightCurve.keys[i].weight : 0;
}

int MXtrack::GetWeightTime(int i) {
    return i >= 0 && i < NumWeights() ? weightCurve.keys[i].time : 0;
}

int MXtrack::DeleteWeight(int i) {
    if (i < 0 || i >= NumWeights()) return 0;
    const MixEdit edit(*mixer, text::Delete);
    weightCurve.keys.erase(weightCurve.keys.begin() + i);
    return 1;
}

int MXtrack::SetWeight(int i, float weight) {
    // Put this way round, the test also refuses a weight that isn't a number.
    if (i < 0 || i >= NumWeights() || !(weight >= 0 && weight <= 1)) return 0;
    const MixEdit edit(*mixer, text::ChangeWeight);
    weightCurve.keys[i].weight = weight;
    return 1;
}

int MXtrack::SetWeightTime(int i, int t) {
    const auto& keys = weightCurve.keys;
    if (i < 0 || i >= NumWeights()) return 0;
    // A key has to stay strictly between its neighbours, which keeps the curve in order and its
    // times distinct: between keys at 0 and 200 it can go from 1 to 199.
    if ((i > 0 && t <= keys[i - 1].time) || (i + 1 < NumWeights() && t >= keys[i + 1].time)) return 0;
    const MixEdit edit(*mixer, text::ChangeWeight);
    weightCurve.keys[i].time = t;
    return 1;
}

int MXtrack::SetWeightAtTime(int t, float weight) {
    // A refusal gives -1 here, not 0 as in the other setters.
    if (!(weight >= 0 && weight <= 1)) return -1;
    const MixEdit edit(*mixer, text::ChangeWeight);
    return weightCurve.SetWeightAtTime(weight, t);
}

}  // namespace kavel
