// A track of keys: the host's controller for one value of any kind. Linear between keys (rotations take the
// shorter way), constant before the first and after the last.
#pragma once

#include <array>
#include <cstring>
#include <functional>
#include <type_traits>
#include <vector>

#include "platform/host/base/matrix3.h"
#include "platform/host/controllers/control.h"

// A value of any kind, as callers hand it around: float, Point3, Quat or ScaleValue.
struct KeyedValue {
    std::array<float, 7> numbers{};

    KeyedValue() = default;
    template <class T>
    explicit KeyedValue(const T& value) {
        static_assert(std::is_trivially_copyable_v<T> && sizeof value <= sizeof numbers);
        std::memcpy(numbers.data(), &value, sizeof value);
    }
    template <class T>
    T As() const {
        T value;
        std::memcpy(static_cast<void*>(&value), numbers.data(), sizeof value);
        return value;
    }
};

// Scaled by both. A turn that the two may give together is no scale and gets lost.
ScaleValue Combined(const ScaleValue& a, const ScaleValue& b);

// What distinguishes one kind of track from another.
struct TrackKind {
    const char* name;
    unsigned superClass;
    Class_ID id;
    int size;  // numbers of a value
    KeyedValue rest;
    KeyedValue (*between)(const KeyedValue& a, const KeyedValue& b, float u);
    KeyedValue (*changed)(const KeyedValue& old, const void* change);  // a relative edit
    // A key of a track that moves as a whole, so that what was from becomes to.
    KeyedValue (*shifted)(const KeyedValue& key, const KeyedValue& from, const KeyedValue& to);
    void (*apply)(const KeyedValue& value, Matrix3& place);  // place = value x place
    KeyedValue (*checked)(const KeyedValue& stored);         // what a file gave, made usable
};

// A controller whose value can be told anew for all times: change(t, value) gives the constant, where t
// stands in for its time, and every key.
class RewritableValue {
  public:
    using Change = std::function<KeyedValue(int t, const KeyedValue& value)>;
    virtual void Rewrite(int t, const Change& change) = 0;

  protected:
    ~RewritableValue() = default;
};

class KeyedTrack : public Control, public IKeyControl, public ISoftSelect, public RewritableValue {
  public:
    struct Key {
        int time = 0;
        unsigned flags = 0;  // as in KeyRecord
        KeyedValue value;
        bool Selected() const { return flags & KeyRecord::SELECTED; }
        void Select(bool on) { flags = on ? flags | KeyRecord::SELECTED : flags & ~KeyRecord::SELECTED; }
    };

    explicit KeyedTrack(const TrackKind& kind) : kind_(kind), constant_(kind.rest) {}

    // Value.
    KeyedValue Evaluate(int t) const;
    void GetValue(int t, void* value, Interval& valid, int method) override;
    void SetValue(int t, void* value, int commit = 1, int method = METHOD_ABSOLUTE) override;
    bool AnnouncesChanges() override { return true; }

    void Rewrite(int t, const Change& change) override;

    // Identity and storage.
    unsigned SuperClassID() override { return kind_.superClass; }
    Class_ID ClassID() override { return kind_.id; }
    void GetClassName(CStr& name) override { name = kind_.name; }
    void* GetInterface(unsigned long id) override;
    using Control::GetInterface;
    ReferenceTarget* Clone(RemapDir& remap) override;
    IOResult Save(ISave* save) override;
    IOResult Load(ILoad* load) override;
    void RescaleWorldUnits(float factor) override;

    // Keys.
    Interval GetTimeRange(unsigned flags) override;
    bool IsAnimated() override { return !keys_.empty(); }
    int NumKeys() override { return static_cast<int>(keys_.size()); }
    int GetKeyTime(int i) override { return Has(i) ? keys_[i].time : 0; }
    int KeyIndex(int t) override;
    int NextKeyTime(int t, unsigned flags, int& out) override;
    int KeyTimes(Tab<int>& times, Interval range, unsigned flags) override;
    int KeySelection(BitArray& selected, Interval range, unsigned flags) override;
    void SelectKeys(const TrackHitTab& hits, unsigned flags) override;
    void SelectKey(int i, bool on) override;
    bool KeySelected(int i) override { return Has(i) && keys_[i].Selected(); }
    int NumSelectedKeys() override;
    void FlagKey(TrackHit hit) override { flagged_ = hit.index; }
    int FlaggedKey() override { return flagged_; }
    void AddNewKey(int t, unsigned flags) override;
    void CopyKeysFromTime(int from, int to, unsigned flags) override;
    void DeleteKeys(unsigned flags) override;
    void RemoveKeyAt(int i) override;
    void DeleteKeyAtTime(int t) override { RemoveKeyAt(KeyIndex(t)); }
    void MapKeys(TimeMap* map, unsigned flags) override;
    void CloneSelectedKeys(bool offset) override;

    bool TimeOpsSupported() override { return true; }
    void DeleteTime(Interval range, unsigned flags) override;
    void ScaleTime(Interval range, float factor) override;
    void InsertTime(int at, int amount) override;
    int RescaleTime(Interval from, Interval to) override;

    bool TrackCopyable(Interval range, unsigned flags) override { return true; }
    TrackClipObject* CopyTrackRange(Interval range, unsigned flags) override;
    bool TrackPasteable(TrackClipObject* clip, Interval range, unsigned flags) override;
    void PasteTrackRange(TrackClipObject* clip, Interval range, unsigned flags) override;

    // Its row in the track view.
    int PaintTrack(ParamDimension* dimension, HDC dc, const RECT& track, const RECT& paint, float zoom,
                   int scroll, unsigned flags) override;
    int HitTrack(TrackHitTab& hits, const RECT& hit, const RECT& track, float zoom, int scroll,
                 unsigned flags) override;

    // Whole keys by index.
    int CountKeys() override { return NumKeys(); }
    void SetKeyCount(int count) override;
    void ReadKey(int i, KeyRecord* record) override;
    void WriteKey(int i, KeyRecord* record) override;
    int AppendKey(KeyRecord* record) override;
    void SortKeys() override;
    unsigned& TrackFlags() override { return trackFlags_; }
    int KeySize() override;

    // Soft selection.
    void ComputeWeights(int range, float pinch) override;
    float Weight(int i) override;
    void ReleaseWeights() override { weights_.clear(); }

  private:
    struct State {
        KeyedValue constant;
        std::vector<Key> keys;
    };
    class UndoRecord;
    class Clip;

    bool Has(int i) const { return i >= 0 && i < static_cast<int>(keys_.size()); }
    bool MayKey() const { return !(trackFlags_ & TRACK_NOT_KEYABLE); }
    std::vector<Key>::iterator FirstFrom(int t);  // the first key at or after t
    Key& KeyAt(int t);                            // made with the track's value there when missing
    void Record();                                // puts an undo record, once in a hold
    void Changed();
    void KeepValueWithoutKeys();  // before the last key goes
    void SortAndMerge();          // of two keys at one time the selected one stays
    template <class Move>
    void Retime(Move move);  // move(key): its new time

    const TrackKind& kind_;
    KeyedValue constant_;    // the value as long as there are no keys
    std::vector<Key> keys_;  // by time
    unsigned trackFlags_ = 0;
    int flagged_ = -1;
    std::vector<float> weights_;
};
