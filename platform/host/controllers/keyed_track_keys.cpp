// Key operations of the host's tracks: selecting, adding, deleting, moving in time, copying.
#include <algorithm>
#include <cmath>

#include "platform/host/base/bit_array.h"
#include "platform/host/base/tab.h"
#include "platform/host/controllers/keyed_track.h"
#include "platform/host/track_view/track_view.h"

namespace {

// A key as callers see it: the common words, then the numbers of its value.
struct TrackKeyRecord : KeyRecord {
    // Room for the largest kind, so the record has one size whatever the track holds.
    KeyedValue value;
};

// Clamps before the cast, because converting a double outside the int range is undefined.
// Fractions are cut toward zero: 12.7 gives 12 and -12.7 gives -12.
int ToTime(double t) {
    return static_cast<int>(std::clamp<double>(std::trunc(t), EarliestTime, LatestTime));
}

}  // namespace

// Copies of the keys in a range, still at their original times; pasting moves them. It keeps no
// pointer to the track and so may outlive it.
class KeyedTrack::Clip : public TrackClipObject {
  public:
    Clip(KeyedTrack& track, Interval range)
        : TrackClipObject(range),
          superClass(track.SuperClassID()),
          id(track.ClassID()),
          constant(track.constant_) {
        for (const Key& key : track.keys_) {
            if (range.InInterval(key.time)) keys.push_back(key);
        }
    }
    unsigned long SuperClassID() override { return superClass; }
    Class_ID ClassID() override { return id; }
    void DeleteThis() override { delete this; }

    unsigned superClass;
    Class_ID id;
    KeyedValue constant;
    std::vector<Key> keys;
};

// --- Queries

Interval KeyedTrack::GetTimeRange(unsigned flags) {
    Interval range;
    for (const Key& key : keys_) {
        // The flags are compared as a whole, not as a bit, so any other value takes all keys.
        if (flags != RANGE_SELECTED_KEYS || key.Selected()) range += key.time;
    }
    return range;
}

// Gives -1 when no key lies exactly at t; DeleteKeyAtTime passes that on to RemoveKeyAt, which
// ignores it.
int KeyedTrack::KeyIndex(int t) {
    auto at = FirstFrom(t);
    return at != keys_.end() && at->time == t ? static_cast<int>(at - keys_.begin()) : -1;
}

// Wraps around at the ends: with keys at 0, 50 and 100, the next after 100 is 0 and the one before
// 0 is 100. Without keys it returns 0 and leaves out untouched.
int KeyedTrack::NextKeyTime(int t, unsigned flags, int& out) {
    if (keys_.empty()) return 0;
    if (flags & KEY_TIME_BEFORE) {
        auto at = FirstFrom(t);
        out = (at == keys_.begin() ? keys_.back() : at[-1]).time;
    } else {
        // FirstFrom may stop at a key on t itself, so the search goes on to a strictly later one.
        auto at = std::find_if(FirstFrom(t), keys_.end(), [t](const Key& key) { return key.time > t; });
        out = (at == keys_.end() ? keys_.front() : *at).time;
    }
    return 1;
}

// Appends the times in the range and returns the index of the first such key, so callers can match
// entries to keys. Keys at 0, 10, 20 and 30 with range 10 to 20 append 10 and 20 and return 1.
int KeyedTrack::KeyTimes(Tab<int>& times, Interval range, unsigned flags) {
    if (range.IsEmpty()) return 0;
    auto first = FirstFrom(range.Start());
    for (auto key = first; key != keys_.end() && key->time <= range.End(); ++key)
        times.Append(1, &key->time, 10);
    return static_cast<int>(first - keys_.begin());
}

// Appends one bit per key in the range, in the order KeyTimes uses, behind the bits already there.
int KeyedTrack::KeySelection(BitArray& selected, Interval range, unsigned flags) {
    if (range.IsEmpty()) return 0;
    auto first = FirstFrom(range.Start());
    for (auto key = first; key != keys_.end() && key->time <= range.End(); ++key) {
        int bit = selected.Size();
        selected.Resize(bit + 1, true);
        if (key->Selected()) selected.Set(bit);
    }
    return static_cast<int>(first - keys_.begin());
}

int KeyedTrack::NumSelectedKeys() {
    return static_cast<int>(
        std::count_if(keys_.begin(), keys_.end(), [](const Key& key) { return key.Selected(); }));
}

// --- Selecting

void KeyedTrack::SelectKeys(const TrackHitTab& hits, unsigned flags) {
    // Selection lives in the flags of the keys, so undo brings it back together with them.
    Record();
    if (flags & SELECT_CLEAR_FIRST) {
        for (Key& key : keys_) key.Select(false);
    }
    for (const TrackHit& hit : hits) {
        if (!Has(hit.index)) continue;
        // Off comes before on, so a key ends selected when both flags are given.
        if (flags & SELECT_OFF) keys_[hit.index].Select(false);
        if (flags & SELECT_ON) keys_[hit.index].Select(true);
    }
    Changed();
}

void KeyedTrack::SelectKey(int i, bool on) {
    if (!Has(i)) return;
    Record();
    keys_[i].Select(on);
    Changed();
}

// --- Adding and deleting

void KeyedTrack::AddNewKey(int t, unsigned flags) {
    if (!MayKey()) return;
    Record();
    Key& added = KeyAt(t);
    if (flags & ADD_SELECT_ONLY) {
        // Comparing addresses works because nothing is inserted after KeyAt returned the
        // reference.
        for (Key& key : keys_) key.Select(&key == &added);
    }
    Changed();
}

void KeyedTrack::CopyKeysFromTime(int from, int to, unsigned flags) {
    if (!MayKey()) return;
    Record();
    // Takes the track's value at the source time, whether or not a key lies there, before the
    // target key changes the curve.
    KeyedValue value = Evaluate(from);
    KeyAt(to).value = value;
    Changed();
}

void KeyedTrack::DeleteKeys(unsigned flags) {
    auto goes = [flags](const Key& key) {
        return flags & KEYS_ALL || (flags & KEYS_SELECTED && key.Selected());
    };
    // Also true for an empty track, so a call that deletes nothing leaves no undo record and sends
    // no message.
    if (std::none_of(keys_.begin(), keys_.end(), goes)) return;
    Record();
    // Comes before the erasing because it evaluates the keys; the track then rests at its value at
    // the current time.
    if (std::all_of(keys_.begin(), keys_.end(), goes)) KeepValueWithoutKeys();
    std::erase_if(keys_, goes);
    Changed();
}

void KeyedTrack::RemoveKeyAt(int i) {
    if (!Has(i)) return;
    Record();
    if (keys_.size() == 1) KeepValueWithoutKeys();
    keys_.erase(keys_.begin() + i);
    Changed();
}

// The clones lie on the originals and are the selected ones, so that MapKeys moves them.
void KeyedTrack::CloneSelectedKeys(bool offset) {
    if (!MayKey()) return;
    Record();
    std::vector<Key> clones;
    for (Key& key : keys_) {
        if (!key.Selected()) continue;
        // The copy is taken while the key is still selected, then the original is deselected.
        // Clones are gathered aside because inserting into keys_ here would invalidate the loop.
        clones.push_back(key);
        key.Select(false);
    }
    keys_.insert(keys_.end(), clones.begin(), clones.end());
    // SortAndMerge would drop each original in favour of its selected clone at the same time;
    // SortKeys keeps both, and it also sends the change message.
    SortKeys();
}

// --- Moving in time

void KeyedTrack::SortKeys() {
    std::stable_sort(keys_.begin(), keys_.end(), [](const Key& a, const Key& b) { return a.time < b.time; });
    Changed();
}

// Sorts a selected key ahead of others at its time, and unique keeps the first of each group. A
// key dragged onto an unselected one at 40 thus replaces it.
void KeyedTrack::SortAndMerge() {
    std::stable_sort(keys_.begin(), keys_.end(), [](const Key& a, const Key& b) {
        return a.time != b.time ? a.time < b.time : a.Selected() > b.Selected();
    });
    auto sameTime = [](const Key& a, const Key& b) { return a.time == b.time; };
    keys_.erase(std::unique(keys_.begin(), keys_.end(), sameTime), keys_.end());
}

// Shared path of the edits that give each key a new time. Merging at the end is needed because
// rounding or clamping can bring two keys together.
template <class Move>
void KeyedTrack::Retime(Move move) {
    if (keys_.empty()) return;
    Record();
    for (Key& key : keys_) key.time = ToTime(move(key));
    SortAndMerge();
    Changed();
}

void KeyedTrack::MapKeys(TimeMap* map, unsigned flags) {
    if (!map || keys_.empty()) return;
    Record();
    // Remembers how far the last mapped key moved, for the unselected keys visited after it. With
    // keys at 0, 10 and 20, only 10 selected and mapped to 15, sliding moves 20 to 25 while 0
    // stays. Visited from last to first, 20 stays and 0 goes to 5.
    double shift = 0;
    auto visit = [&](Key& key) {
        if (flags & KEYS_ALL || key.Selected()) {
            int to = map->MapTime(key.time);
            shift = double(to) - key.time;
            key.time = to;
        } else if (flags & KEYS_SLIDE_OTHERS) {
            key.time = ToTime(key.time + shift);
        }
    };
    if (flags & KEYS_LAST_TO_FIRST) {
        std::for_each(keys_.rbegin(), keys_.rend(), visit);
    } else {
        std::for_each(keys_.begin(), keys_.end(), visit);
    }
    SortAndMerge();
    Changed();
}

void KeyedTrack::DeleteTime(Interval range, unsigned flags) {
    if (range.IsEmpty() || keys_.empty()) return;
    // Without the flags, keys on the borders survive: range 10 to 20 deletes from 11 to 19.
    // Doubles keep the step by one from overflowing at the extreme times.
    double first = double(range.Start()) + (flags & TIME_WITH_START ? 0 : 1);
    double last = double(range.End()) - (flags & TIME_WITH_END ? 0 : 1);
    auto goes = [=](const Key& key) { return key.time >= first && key.time <= last; };
    Record();
    if (std::all_of(keys_.begin(), keys_.end(), goes)) KeepValueWithoutKeys();
    std::erase_if(keys_, goes);
    if (!(flags & TIME_KEEP_GAP)) {
        for (Key& key : keys_) {
            // Closes the gap by the length of the range. A moved key may land on one that stayed,
            // hence the merge below.
            if (key.time > range.Start()) key.time = ToTime(double(key.time) - double(range.Length()));
        }
        SortAndMerge();
    }
    Changed();
}

// Keys inside the range scale about its start and later ones follow its end. For 0 to 100 with
// factor 0.5, a key at 80 goes to 40 and one at 120 to 70; keys before the start stay.
void KeyedTrack::ScaleTime(Interval range, float factor) {
    if (range.IsEmpty()) return;
    double start = range.Start(), end = range.End();
    double newEnd = start + std::trunc((end - start) * factor);
    Retime([=](const Key& key) {
        if (key.time > end) return key.time + newEnd - end;
        return key.time > start ? start + std::trunc((key.time - start) * factor) : key.time;
    });
}

void KeyedTrack::InsertTime(int at, int amount) {
    // A key exactly at the insertion time moves too: inserting 5 at 10 puts it at 15, while one at
    // 9 stays.
    Retime([=](const Key& key) { return key.time >= at ? double(key.time) + amount : key.time; });
}

int KeyedTrack::RescaleTime(Interval from, Interval to) {
    // A source of zero length would make the factor a division by zero.
    if (from.Length() == 0 || to.IsEmpty()) return 1;
    double factor = double(to.Length()) / double(from.Length());
    // The mapping covers keys outside the source range as well, extending the same straight line.
    Retime([=](const Key& key) { return to.Start() + (double(key.time) - from.Start()) * factor; });
    return 1;
}

// --- Track clipboard

TrackClipObject* KeyedTrack::CopyTrackRange(Interval range, unsigned flags) {
    return range.IsEmpty() ? nullptr : new Clip(*this, range);
}

bool KeyedTrack::TrackPasteable(TrackClipObject* clip, Interval range, unsigned flags) {
    // The super class alone would not do: the clip's class has to match too, since it tells which
    // kind the numbers belong to.
    return !range.IsEmpty() && clip && clip->SuperClassID() == SuperClassID() && clip->ClassID() == ClassID();
}

// The clip takes the place of the range; later keys make room or close up.
void KeyedTrack::PasteTrackRange(TrackClipObject* pasted, Interval range, unsigned flags) {
    auto* clip = dynamic_cast<Clip*>(pasted);
    if (!clip || !MayKey() || !TrackPasteable(pasted, range, flags)) return;
    Record();
    double length = double(clip->range.Length()), end = double(range.Start()) + length;
    bool keepGap = flags & TIME_KEEP_GAP;
    // If the gap is kept, later keys do not move, so those lying under the pasted length have to
    // go as well.
    std::erase_if(keys_, [&](const Key& key) {
        return range.InInterval(key.time) || (keepGap && key.time >= range.Start() && key.time <= end);
    });
    if (!keepGap) {
        for (Key& key : keys_) {
            // Later keys shift by the difference of the lengths: a clip 20 longer than the range
            // pushes them 20 on, a shorter one pulls them back.
            if (key.time > range.End()) key.time = ToTime(key.time + length - double(range.Length()));
        }
    }
    // With no keys of its own left, the track takes the clip's constant, so pasting a stretch
    // without keys still brings over a value.
    if (keys_.empty()) constant_ = clip->constant;
    // Works on copies, so the clip keeps its times and can be pasted again. A key 10 after the
    // clip's start lands 10 after the start of the range.
    for (Key key : clip->keys) {
        key.time = ToTime(double(key.time) - clip->range.Start() + range.Start());
        keys_.push_back(key);
    }
    SortAndMerge();
    Changed();
}

// --- Whole keys by index

int KeyedTrack::KeySize() {
    // Callers must provide this many bytes per record, more than a bare KeyRecord, because ReadKey
    // and WriteKey cast to the longer type.
    return sizeof(TrackKeyRecord);
}

void KeyedTrack::SetKeyCount(int count) {
    // Shrinking is allowed on a track that may not be keyed; growing is not.
    if (count < 0 || (count > NumKeys() && !MayKey())) return;
    Record();
    if (count == 0 && !keys_.empty()) KeepValueWithoutKeys();
    Key added;  // to be written by the caller
    // New keys share the time of the last one, so the list stays in order until the caller writes
    // them.
    added.time = keys_.empty() ? 0 : keys_.back().time;
    added.value = kind_.rest;
    keys_.resize(count, added);
    Changed();
}

void KeyedTrack::ReadKey(int i, KeyRecord* record) {
    if (!Has(i) || !record) return;
    auto* out = static_cast<TrackKeyRecord*>(record);
    out->time = keys_[i].time;
    out->flags = keys_[i].flags;
    out->value = keys_[i].value;
}

// Stores the key at its index without moving it to its place in time, so SortKeys has to follow
// once the caller is done; the searches depend on the order.
void KeyedTrack::WriteKey(int i, KeyRecord* record) {
    if (!Has(i) || !record) return;
    Record();
    auto* from = static_cast<TrackKeyRecord*>(record);
    keys_[i].time = from->time;
    keys_[i].flags = from->flags;
    keys_[i].value = from->value;
    Changed();
}

int KeyedTrack::AppendKey(KeyRecord* record) {
    if (!record || !MayKey()) return -1;
    // Recorded before the blank key is added, so undo does not bring that one back. Inside a hold
    // the Record in WriteKey then adds nothing.
    Record();
    keys_.emplace_back();
    WriteKey(NumKeys() - 1, record);
    return NumKeys() - 1;
}

// --- Soft selection

void KeyedTrack::ComputeWeights(int range, float pinch) {
    // Weights go by key index and are not kept up when keys change, so they have to be computed
    // again after an edit.
    weights_.assign(keys_.size(), 0);
    for (size_t i = 0; i < keys_.size(); ++i) {
        for (const Key& selected : keys_) {
            if (!selected.Selected()) continue;
            double distance = std::abs(double(keys_[i].time) - selected.time);
            if (distance == 0) {
                weights_[i] = 1;
            } else if (distance < range) {
                // Falls off linearly: at distance 4 in a range of 10 the weight is 0.6. A range of
                // 0 never gets here, as no distance is below it.
                double weight = 1 - distance / range, rest = 1 - weight;
                // Pinch bends the slope: 2 lifts 0.6 to about 0.79, and 0.5 lowers it to 0.36.
                // Exactly 1 changes nothing, and 0 or less leaves the straight line.
                if (pinch > 1) {
                    weight = 1 - std::pow(rest, pinch * (1 - std::pow(rest, pinch)));
                } else if (pinch > 0) {
                    weight = std::pow(weight, 1 / pinch);
                }
                // The strongest influence counts; weights of several selected keys do not add up
                // and so stay within 1.
                weights_[i] = std::max(weights_[i], float(weight));
            }
        }
    }
}

// Gives 0 for an index without a weight, which includes every index after ReleaseWeights.
float KeyedTrack::Weight(int i) {
    return i >= 0 && i < static_cast<int>(weights_.size()) ? weights_[i] : 0;
}
