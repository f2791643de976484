// The keys of a node as the host sees them: how many there are, when, which are selected, and how strongly
// unselected ones follow their selected neighbours.
#include <algorithm>
#include <cmath>

#include "kavel/curves/curve_handler.h"
#include "kavel/engine/rig/link_tracks.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/keytools/pages/multiple_keys_dialog.h"
#include "kavel/plugin/controllers/part_controls.h"
#include "kavel/plugin/controllers/slave_control.h"
#include "kavel/plugin/keying/key_selection.h"
#include "kavel/plugin/keying/node_keys.h"
#include "kavel/plugin/master/master.h"
#include "platform/host/base/bit_array.h"
#include "platform/host/base/tab.h"

namespace kavel {
namespace {

bool MaySelectKeys(const KavSlaveControl& control) {
    return !IsMotionFromClips(*control.master) && !control.master->IsBaseWithLayersAndSwitches();
}

void SelectOnCurve(KavSlaveControl& control, int t, int kind, bool on) {
    on ? control.curveHandler->SelectCurveKey(t, kind) : control.curveHandler->DeselectCurveKey(t, kind);
}

void TellSelectionChanged(KavSlaveControl& control) {
    if (control.part == part::Tail) UpdateTailKeySpinners(*control.master);
    TellChanged(&control);
}

// A whole key or, with a kind, one of its marks on the curve.
void SelectHit(KavSlaveControl& control, const NodeKeys& keys, const TrackHit& hit, bool on) {
    const bool isSeparate = keys.track->separateTracks;
    // With joined links the limit depends on the direction: a hit of kind 150 goes to the curve
    // when it is switched on, but is taken as a key when it is switched off, as the limit is 200
    // then. With separate links it is 100 both ways.
    const int firstHandle = isSeparate || on ? 100 : 200;
    if (hit.kind >= firstHandle) return SelectOnCurve(control, hit.index, hit.kind, on);
    const int i = keys.FromHost(hit.index);
    if (i < 0) return;
    const int time = keys.track->keys[i].time;
    keys.Select(i, on);
    if (!isSeparate && hit.kind == 0) {
        PropagateCurveKeySelection(*control.master, control.part, time, on);
        return;
    }
    SelectOnCurve(control, time, hit.kind, on);
    if (hit.kind != 0 && on) LeaveKeyOnOtherCurves(*control.master, control.part, time);
    if (!isSeparate) return;
    if (hit.kind == 0) SetCurveKeySelectionForKey(*control.master, i, control.part, control.link, on);
    PropagateLinkKeySelection(*keys.record, i, control.part, keys.linkTrack);
}

// How much of a full weight is left for a pinched selection.
float Pinched(float weight, float pinch) {
    if (pinch == 0) return weight;
    // An exponent above 1 pulls weights down: 0.5 with a pinch of 0.5 becomes 0.25, while a pinch
    // of 1 changes nothing.
    if (pinch <= 1) return std::pow(weight, 1 / pinch);
    // The ends stay put: a weight of 1 leaves no rest and gives 1, and a weight of 0 makes the
    // exponent 0 and gives 0.
    const float rest = 1 - weight;
    return 1 - std::pow(rest, pinch * (1 - std::pow(rest, pinch)));
}

}  // namespace

// -1 tells that there are no keys to ask about, 0 that this link's tracks hold none. Whoever sizes
// something by it must clamp, as ComputeWeights does.
int KavSlaveControl::NumKeys() {
    const NodeKeys keys(*this);
    return keys ? keys.track->CountKeysInLinkTracks(keys.linkTracks) : -1;
}

int KavSlaveControl::GetKeyTime(int i) {
    const NodeKeys keys(*this);
    const int key = keys ? keys.FromHost(i) : -1;
    return key < 0 ? 0 : keys.TimeOf(keys.track->keys[key]);
}

int KavSlaveControl::KeyIndex(int t) {
    const NodeKeys keys(*this);
    // FindKeyAtOrBeforeTime alone would also accept an earlier key, so an exact one is asked for
    // first.
    if (!keys || !keys.track->HasLinkKeyAtTime(t, keys.linkTracks)) return -1;
    return keys.ToHost(keys.track->FindKeyAtOrBeforeTime(t));
}

bool KavSlaveControl::HasKeyAt(int t, unsigned) {
    const NodeKeys keys(*this);
    return keys && !keys.record->figureMode && keys.track->HasLinkKeyAtTime(t, keys.linkTracks);
}

int KavSlaveControl::NextKeyTime(int t, unsigned flags, int& out) {
    const NodeKeys keys(*this);
    if (!keys || keys.track->CountKeysInLinkTracks(keys.linkTracks) == 0) return 0;
    int found = 0;
    if (flags & KEY_TIME_AFTER)
        found = keys.track->FindLinkKeyAfterTimeWrap(t, keys.linkTracks);
    else if (flags & KEY_TIME_BEFORE)
        found = keys.track->FindLinkKeyBeforeTimeWrap(t, keys.linkTracks);
    else
        return 0;
    out = keys.track->keys[found].time;
    return 1;
}

// Returns how many keys lie before the range, which is also the host's number of the first key
// appended: with keys at 0, 10, 20 and 30 and a range from 15 to 30 it returns 2 and appends 20
// and 30. Leaving at the first key behind the range relies on the keys being in order of time.
int KavSlaveControl::KeyTimes(Tab<int>& times, Interval range, unsigned) {
    const NodeKeys keys(*this);
    int before = 0;
    for (int i = 0; keys && i < keys.track->GetNumKeys(); ++i) {
        if (!keys.Has(i)) continue;
        const int time = keys.TimeOf(keys.track->keys[i]);
        if (time > range.End()) break;
        if (time < range.Start())
            ++before;
        else
            times.Append(1, &time);
    }
    return before;
}

int KavSlaveControl::KeySelection(BitArray& selected, Interval range, unsigned) {
    const NodeKeys keys(*this);
    int before = 0;
    // Collected first, as the bit array is sized once the number of keys in the range is known.
    // Bits are counted from the first key in the range, not from the start of the track.
    std::vector<bool> states;
    for (int i = 0; keys && i < keys.track->GetNumKeys(); ++i) {
        const Key& key = keys.track->keys[i];
        if (!keys.Has(i)) continue;
        const int time = keys.TimeOf(key);
        if (time < range.Start())
            ++before;
        else if (time <= range.End())
            states.push_back(keys.IsSelected(key));
    }
    selected.Resize(int(states.size()));
    for (int i = 0; i < int(states.size()); ++i) {
        if (states[i]) selected.Set(i);
    }
    if (part == part::Tail && keys) UpdateTailKeySpinners(*master);
    return before;
}

// ---- Selection.

int KavSlaveControl::HitTrack(TrackHitTab& hits, const RECT& hit, const RECT& track, float zoom, int scroll,
                              unsigned flags) {
    const NodeKeys keys(*this);
    if (!keys || keys.record->footsteps.HasInactiveFootsteps() || IsMotionFromClips(*master)) return 1;
    const int y = (track.top + track.bottom) / 2;
    for (int i = 0; i < keys.track->GetNumKeys(); ++i) {
        const Key& key = keys.track->keys[i];
        const unsigned unwanted = keys.IsSelected(key) ? TRACK_HIT_UNSELECTED : TRACK_HIT_SELECTED;
        if (!keys.Has(i) || flags & unwanted) continue;
        // A key is a point at half the track's height. Its time is scaled, rounded and then
        // scrolled: time 320 at a zoom of 0.1 and a scroll of 10 lands on x = 22. The left and top
        // edges belong to the rectangle, the right and bottom ones don't.
        const double x = std::floor(double(key.time) * zoom + 0.5) - scroll;
        if (x < hit.left || x >= hit.right || y < hit.top || y >= hit.bottom) continue;
        const TrackHit found = {keys.ToHost(i), 0};
        hits.Append(1, &found);
        if (flags & TRACK_HIT_FIRST) break;
    }
    return 1;
}

void KavSlaveControl::SelectKeys(const TrackHitTab& hits, unsigned flags) {
    const NodeKeys keys(*this);
    if (!keys || !MaySelectKeys(*this)) return;
    PutKeySelSave();
    if (flags & SELECT_CLEAR_FIRST) {
        constexpr int WHOLE_CURVE = 100;
        keys.track->SetSelection(BitArray());
        keys.track->ClearLinkTrackSelection(-1);
        PropagateCurveKeySelection(*master, part, 0, WHOLE_CURVE);
    }
    // Two passes, as one hit can change the selection on other links and curves: whatever gets
    // deselected on the way, the hits to select are dealt with last.
    for (const TrackHit& hit : hits) {
        if (flags & SELECT_OFF) SelectHit(*this, keys, hit, false);
    }
    for (const TrackHit& hit : hits) {
        if (flags & SELECT_ON) SelectHit(*this, keys, hit, true);
    }
    TellSelectionChanged(*this);
}

void KavSlaveControl::SelectKey(int i, bool on) {
    const NodeKeys keys(*this);
    if (!keys || !MaySelectKeys(*this) || keys.FromHost(i) < 0) return;
    PutKeySelSave();
    SelectHit(*this, keys, {i, 0}, on);
    TellSelectionChanged(*this);
}

bool KavSlaveControl::KeySelected(int i) {
    const NodeKeys keys(*this);
    const int key = keys ? keys.FromHost(i) : -1;
    return key >= 0 && keys.IsSelected(keys.track->keys[key]);
}

int KavSlaveControl::NumSelectedKeys() {
    if (curveHandler->IsRangeHandleSelected()) return 1;
    const NodeKeys keys(*this);
    if (!keys) return 0;
    const auto& all = keys.track->keys;
    return int(std::count_if(all.begin(), all.end(), [&](const Key& key) { return keys.IsSelected(key); }));
}

void KavSlaveControl::FlagKey(TrackHit hit) {
    flaggedKey = hit.index;
}

int KavSlaveControl::FlaggedKey() {
    return MayEditKeys(*this) ? flaggedKey : -1;
}

// ---- Soft selection.

void KavSlaveControl::ComputeWeights(int range, float pinch) {
    std::vector<float>& weights = softSelection.weights;
    weights.assign(std::max(NumKeys(), 0), 0.0f);
    const int count = int(weights.size());
    std::vector<int> times(count);
    for (int i = 0; i < count; ++i) times[i] = GetKeyTime(i);
    // Falls in a straight line from 1 at the selected key to 0 at the end of the range and is then
    // pinched: without a pinch, 25 away in a range of 100 gives 0.75. A range of 0 is never
    // divided by, as the loops below then let no other key through.
    const auto weigh = [&](int from, int to) {
        return Pinched(1 - float(std::abs(double(to) - from) / range), pinch);
    };

    int formerSelected = count > 0 ? times[0] : 0;
    for (int i = 0; i < count;) {
        if (!KeySelected(i)) {
            ++i;
            continue;
        }
        weights[i] = 1;
        // Going back ends at the former selected key or, before there is one, at the first key;
        // the - 1 keeps that key itself within reach. With keys at 0, 10, 20 and 30, only 30
        // selected and a range of 40, the limit is -1, so key 0 gets 0.25 before pinching. 64 bits
        // keep extreme times from overflowing.
        const int64_t reach = std::max(int64_t(formerSelected) - 1, int64_t(times[i]) - range);
        for (int j = i - 1; j >= 0 && times[j] > reach; --j) {
            // A key between two selected ones keeps the larger weight: with 0 and 100 selected, a
            // range of 80 and no pinch, a key at 30 stays at 0.625 instead of falling to 0.125.
            if (!KeySelected(j)) weights[j] = std::max(weights[j], weigh(times[i], times[j]));
        }
        int next = i + 1;
        for (; next < count && times[next] < int64_t(times[i]) + range && !KeySelected(next); ++next)
            weights[next] = weigh(times[i], times[next]);
        formerSelected = times[i];
        i = next;
    }
}

// A number out of range gives 0, so this also answers after ReleaseWeights has emptied the list.
float KavSlaveControl::Weight(int i) {
    return i >= 0 && i < int(softSelection.weights.size()) ? softSelection.weights[i] : 0;
}

void KavSlaveControl::ReleaseWeights() {
    if (softSelection.mode == 1) softSelection.weights.clear();
}

}  // namespace kavel
