// A list of keys that is being reduced, beside the same motion with a key in every frame.
#pragma once

#include <algorithm>
#include <span>
#include <utility>

#include "kavel/engine/keys/key_lists.h"

namespace kavel {

class ReducedKeys {
  public:
    virtual ~ReducedKeys() = default;

    virtual KeyTrack& Track() = 0;
    virtual const KeyTrack& ReferenceTrack() const = 0;
    virtual void KeepKeys(std::span<const int> keys) = 0;  // only these, in their order

    // Whether the motion turns at a key, or needs it otherwise. The last key that stays lies at a time
    // before.
    virtual bool IsSignificant(int key, int lastKept) = 0;
    // Whether a hand or foot begins or ends to keep its place there: it would slide with any other key
    // instead.
    virtual bool BoundsHold(int key) const { return false; }

    // How far the motion is from the reference, in a link track or in the worst of them.
    static constexpr int ALL_LINKS = -1;
    virtual int LinkTracks() const { return 1; }
    float Error(int time, int linkTrack) {
        Pose(time, linkTrack);
        if (linkTrack != ALL_LINKS) return Difference(time, linkTrack);
        float worst = 0;
        for (int link = 0; link < LinkTracks(); ++link) worst = std::max(worst, Difference(time, link));
        return worst;
    }
    virtual void PutBack(int time, int linkTrack) = 0;  // the reference's key
    virtual void MakeContinuous() {}                    // once all that were wanted are back

    // Works on a stretch of the keys as if there were no others: these wait outside. Begin takes all keys
    // out.
    virtual void BeginStretches() = 0;
    virtual void OpenStretch(int first, int end) = 0;  // two keys lie around it on each side, if there are
    virtual int StretchStart() const = 0;              // of its own keys
    virtual void CloseStretch(int keys) = 0;           // as many of its own keys there are now
    virtual void EndStretches() = 0;

    // All keys as they are now, and back to them.
    virtual void Remember() = 0;
    virtual void TakeBack() = 0;

  private:
    virtual void Pose(int time, int linkTrack) {
    }  // whatever all of its links share, or the one that is asked for
    virtual float Difference(int time, int linkTrack) = 0;
};

// Of one kind of list.
template <typename List>
class ReducedListKeys : public ReducedKeys {
  public:
    ReducedListKeys(List& list, const List& reference) : list(list), reference(reference) {}

    KeyTrack& Track() override { return *list.track; }
    const KeyTrack& ReferenceTrack() const override { return *reference.track; }

    void KeepKeys(std::span<const int> keys) override {
        auto former = std::move(list.records);
        list.records.clear();
        for (int key : keys) list.records.push_back(former[key]);
        list.track->ArrangeKeys(keys);
        list.track->lastFound = 0;
    }

    void BeginStretches() override {
        waiting = TakeAll();
        done = {};
        next = 0;
    }
    void OpenStretch(int first, int end) override {
        for (; next < first; ++next) done.Append(waiting, next);
        const int doneKeys = int(done.keys.size());
        lead = std::min(doneKeys, AROUND);
        Stock stretch;
        for (int i = doneKeys - lead; i < doneKeys; ++i) stretch.Append(done, i);
        const int all = int(waiting.keys.size());
        for (int i = first; i < std::min(end + AROUND, all); ++i) stretch.Append(waiting, i);
        next = end;
        Put(std::move(stretch));
    }
    int StretchStart() const override { return lead; }
    void CloseStretch(int keys) override {
        const Stock stretch = TakeAll();
        for (int i = 0; i < keys; ++i) done.Append(stretch, lead + i);
    }
    void EndStretches() override {
        for (; next < int(waiting.keys.size()); ++next) done.Append(waiting, next);
        Put(std::move(done));
    }
    void Remember() override { remembered = {list.records, list.track->keys}; }
    void TakeBack() override { Put(remembered); }

  protected:
    using Record = typename decltype(List::records)::value_type;

    // The reference's key at or before a time.
    int ReferenceKey(int time) const { return reference.track->FindKeyAtOrBeforeTime(time); }
    const Record& Reference(int time) const { return reference.records[ReferenceKey(time)]; }

    List& list;
    const List& reference;

  private:
    static constexpr int AROUND = 2;  // keys that shape a segment

    struct Stock {
        void Append(const Stock& from, int i) {
            records.push_back(from.records[i]);
            keys.push_back(from.keys[i]);
        }
        SharedList<Record> records;
        SharedList<Key> keys;
    };
    Stock TakeAll() { return {std::exchange(list.records, {}), std::exchange(list.track->keys, {})}; }
    void Put(Stock stock) {
        list.records = std::move(stock.records);
        list.track->keys = std::move(stock.keys);
        list.track->lastFound = 0;
    }

    Stock waiting, done, remembered;
    int next = 0;  // of those that wait
    int lead = 0;
};

}  // namespace kavel
