/*
 * Evaluates, edits, saves and loads a track made of a constant and a list of keys, leaving the
 * arithmetic to the kind's functions. The constant counts while there are no keys; otherwise the
 * neighbouring keys decide. SetValue and Rewrite call Record before they touch anything and
 * Changed when they are done, so undo gets the old state and dependents hear of the finished one.
 * The searches rely on keys sorted by time, which Load restores after reading.
 */
#include "platform/host/controllers/keyed_track.h"

#include <algorithm>

#include "platform/host/core/core_interface.h"
#include "platform/host/edit/animate.h"
#include "platform/host/edit/hold.h"
#include "platform/host/files/scene_file.h"
#include "platform/host/files/scene_stream.h"
#include "platform/host/scene/cloning.h"

namespace {

// These numbers are stored in scene files; after a change Load would skip the chunks saved under
// the old ones.
enum Chunk : uint16_t { CONSTANT_CHUNK = 1, KEYS_CHUNK = 2, FLAGS_CHUNK = 3 };

}  // namespace

// The whole track as it was: keys are few, and edits touch many of them.
class KeyedTrack::UndoRecord : public RestoreObj {
  public:
    // Copies the state at once, so it has to be made before the edit.
    explicit UndoRecord(KeyedTrack* track) : track_(track), before_{track->constant_, track->keys_} {}

    void Restore(int isUndo) override {
        KeyedTrack* track = Track();
        if (!track) return;
        // The record was made before the edit, so the edited state can only be picked up here,
        // just before it is replaced. Redo depends on it.
        if (isUndo) after_ = {track->constant_, track->keys_};
        Put(track, before_);
    }
    void Redo() override {
        if (KeyedTrack* track = Track()) Put(track, after_);
    }
    // Lets the next hold record this track again; with the flag left on, Record would return
    // early.
    void EndHold() override {
        if (KeyedTrack* track = Track()) track->Flags() &= ~FLAG_RECORDED;
    }

  private:
    // The record may outlive its track; the result is then null and the callers do nothing.
    KeyedTrack* Track() const { return static_cast<KeyedTrack*>(track_.Get()); }
    static void Put(KeyedTrack* track, const State& state) {
        track->constant_ = state.constant;
        track->keys_ = state.keys;
        track->Changed();
    }

    WeakReference track_;
    State before_, after_;
};

void KeyedTrack::Record() {
    // One record per hold is enough: the first holds the state before all the edits, and a later
    // one would hold a half-edited track.
    if (!theHold.Holding() || Flags() & FLAG_RECORDED) return;
    theHold.Put(new UndoRecord(this));
    Flags() |= FLAG_RECORDED;
}

void KeyedTrack::Changed() {
    if (!SceneIsLoading()) NotifyDependents(Interval::AllTime(), PART_ALL, MESSAGE_CHANGED);
}

// --- Value

std::vector<KeyedTrack::Key>::iterator KeyedTrack::FirstFrom(int t) {
    // The binary search needs keys in order of time; with several at one time it finds the first.
    return std::lower_bound(keys_.begin(), keys_.end(), t,
                            [](const Key& key, int t) { return key.time < t; });
}

// Finds the first key later than t and blends it with the one before. With float keys 10 at time 0
// and 20 at time 100, t = 25 gives 12.5, t = -5 gives 10 and t = 100 or later gives 20.
KeyedValue KeyedTrack::Evaluate(int t) const {
    if (keys_.empty()) return constant_;
    auto after =
        std::upper_bound(keys_.begin(), keys_.end(), t, [](int t, const Key& key) { return t < key.time; });
    if (after == keys_.begin()) return after->value;
    auto before = after - 1;
    if (after == keys_.end() || before->time == t) return before->value;
    // Subtracting as double keeps keys at opposite ends of the time range from overflowing an int.
    double span = double(after->time) - before->time;
    if (span <= 0) return before->value;  // keys were written and not sorted yet
    return kind_.between(before->value, after->value, float((double(t) - before->time) / span));
}

void KeyedTrack::GetValue(int t, void* value, Interval& valid, int method) {
    // With keys the value is promised for this instant only, even on a flat stretch. Without keys
    // the caller's interval stays as it is.
    if (!keys_.empty()) valid &= Interval(t, t);
    if (!value) return;
    KeyedValue own = Evaluate(t);
    // The method decides what value points to: a Matrix3 to be changed when relative, otherwise
    // room for kind_.size floats.
    if (method == METHOD_RELATIVE) {
        kind_.apply(own, *static_cast<Matrix3*>(value));
    } else {
        std::memcpy(value, own.numbers.data(), kind_.size * sizeof(float));
    }
}

// A new key takes the value the track already has there, so adding it does not bend the curve. The
// reference holds only until keys_ is next inserted into or erased from.
KeyedTrack::Key& KeyedTrack::KeyAt(int t) {
    auto at = FirstFrom(t);
    if (at != keys_.end() && at->time == t) return *at;
    Key key;
    key.time = t;
    key.value = Evaluate(t);
    return *keys_.insert(at, key);
}

void KeyedTrack::SetValue(int t, void* value, int commit, int method) {
    if (!value) return;
    // The old value is needed after the edit is known, both for a relative change and for shifting
    // the keys.
    KeyedValue old = Evaluate(t), wanted = old;
    if (method == METHOD_RELATIVE) {
        wanted = kind_.changed(old, value);
    } else {
        std::memcpy(wanted.numbers.data(), value, kind_.size * sizeof(float));
    }
    Record();
    if (Animating() && MayKey()) {
        KeyAt(t).value = wanted;
    } else if (keys_.empty()) {
        constant_ = wanted;
    } else {
        // Float keys 10 and 20 at times 0 and 100 give 15 at 50. Setting 18 there adds 3 to both,
        // so they become 13 and 23 and the track passes through 18.
        for (Key& key : keys_) key.value = kind_.shifted(key.value, old, wanted);
    }
    Changed();
}

// The constant is rewritten even while keys hide it, so it is up to date if they go.
void KeyedTrack::Rewrite(int t, const Change& change) {
    Record();
    constant_ = change(t, constant_);
    for (Key& key : keys_) key.value = change(key.time, key.value);
    Changed();
}

// Must run while the keys still exist, since Evaluate would otherwise return the old constant.
void KeyedTrack::KeepValueWithoutKeys() {
    constant_ = Evaluate(GetCOREInterface()->GetTime());
}

void KeyedTrack::RescaleWorldUnits(float factor) {
    // The test is on the super class, so Point3 tracks are left alone although they store the same
    // type.
    if (kind_.superClass != SUPER_CLASS_POSITION) return;
    Rewrite(0, [factor](int, const KeyedValue& value) { return KeyedValue(value.As<Point3>() * factor); });
}

// --- Identity and storage

void* KeyedTrack::GetInterface(unsigned long id) {
    // The cast matters: the IKeyControl part of the object has its own address, which a plain this
    // turned into void* would miss.
    return id == INTERFACE_KEYS ? static_cast<IKeyControl*>(this) : Control::GetInterface(id);
}

ReferenceTarget* KeyedTrack::Clone(RemapDir& remap) {
    auto* clone = new KeyedTrack(kind_);
    clone->constant_ = constant_;
    clone->keys_ = keys_;
    clone->trackFlags_ = trackFlags_;
    BaseClone(this, clone, remap);
    return clone;
}

// Only the kind's own numbers are written, so a float key takes 12 bytes: time, flags and one
// value. Load computes the same size.
IOResult KeyedTrack::Save(ISave* save) {
    auto write = [&](const KeyedValue& value) {
        for (int i = 0; i < kind_.size; ++i) save->Write(value.numbers[i]);
    };
    save->StartChunk(CONSTANT_CHUNK);
    write(constant_);
    save->FinishChunk();
    save->StartChunk(FLAGS_CHUNK);
    save->Write<uint32_t>(trackFlags_);
    save->FinishChunk();
    save->StartChunk(KEYS_CHUNK);
    save->Write<int32_t>(NumKeys());
    for (const Key& key : keys_) {
        save->Write<int32_t>(key.time);
        save->Write<uint32_t>(key.flags);
        write(key.value);
    }
    save->FinishChunk();
    return IO_OK;
}

IOResult KeyedTrack::Load(ILoad* load) {
    auto read = [&](KeyedValue& value) {
        // Starts from rest so that numbers past the kind's size are defined, then lets the kind
        // replace what it cannot use.
        KeyedValue stored = kind_.rest;
        for (int i = 0; i < kind_.size; ++i) load->Read(stored.numbers[i]);
        value = kind_.checked(stored);
    };
    IOResult result;
    while ((result = load->NextChunk()) == IO_OK) {
        if (load->ChunkId() == CONSTANT_CHUNK) {
            read(constant_);
        } else if (load->ChunkId() == FLAGS_CHUNK) {
            uint32_t flags = 0;
            load->Read(flags);
            trackFlags_ = flags;
        } else if (load->ChunkId() == KEYS_CHUNK) {
            int32_t count = 0;
            load->Read(count);
            size_t keySize = 8 + kind_.size * sizeof(float);
            // Checks the count before memory is allocated for it. Dividing avoids the overflow a
            // product could have: with 120 bytes left, a float track may claim at most 10 keys.
            if (count < 0 || size_t(count) > load->BytesLeft() / keySize) return IO_ERROR;
            keys_.assign(count, Key());
            for (Key& key : keys_) {
                int32_t time = 0;
                uint32_t flags = 0;
                load->Read(time);
                load->Read(flags);
                key.time = time;
                key.flags = flags;
                read(key.value);
            }
            std::stable_sort(keys_.begin(), keys_.end(),
                             [](const Key& a, const Key& b) { return a.time < b.time; });
        }
        // Unknown chunks are left unread too, so they do not stop the load.
        load->LeaveChunk();
    }
    return result == IO_END ? IO_OK : result;
}
