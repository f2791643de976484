// The rig's own motion, while its motion flow gives it another one.
#pragma once

#include <array>
#include <cstddef>
#include <utility>
#include <variant>
#include <vector>

#include "kavel/engine/keys/limb_parts.h"
#include "kavel/engine/rig/all_key_lists.h"
#include "kavel/engine/rig/part_accessors.h"
#include "kavel/engine/rig/skeleton_record.h"

namespace kavel {

// The rig's own keys and footsteps say nothing of the posture that its motion flow gives it, nor does what
// its limbs hold there.
class OwnMotionAside {
  public:
    explicit OwnMotionAside(SkeletonRecord& record)
        : record(record),
          footsteps(std::exchange(record.footsteps.count, 0)),
          firstList(TakenLists().size()) {
        ForEachKeyList(record, [](auto& list) {
            if (!list.records.empty()) TakenLists().emplace_back(TakenKeys(list));
        });
        for (std::size_t i = 0; i < limbs.size(); ++i) {
            LimbRecord& limb = *GetLimbRecordOfPart(record, kLimbs[i]);
            limbs[i] = {std::exchange(limb.limbMatrix, {}), std::exchange(limb.current.ikSpace, 0),
                        std::exchange(limb.current.ikBlend, 0.0f)};
        }
    }
    ~OwnMotionAside() {
        record.footsteps.count = footsteps;
        for (; TakenLists().size() > firstList; TakenLists().pop_back())
            std::visit([](auto& taken) { taken.PutBack(); }, TakenLists().back());
        for (std::size_t i = 0; i < limbs.size(); ++i) {
            LimbRecord& limb = *GetLimbRecordOfPart(record, kLimbs[i]);
            limb.limbMatrix = limbs[i].object;
            limb.current.ikSpace = limbs[i].space;
            limb.current.ikBlend = limbs[i].blend;
        }
    }
    OwnMotionAside(const OwnMotionAside&) = delete;
    OwnMotionAside& operator=(const OwnMotionAside&) = delete;

  private:
    template <typename Record>
    struct TakenKeys {
        explicit TakenKeys(KeyList<Record>& list)
            : list(&list),
              keys(std::exchange(list.track->keys, {})),
              records(std::exchange(list.records, {})) {}
        void PutBack() {
            list->track->keys = std::move(keys);
            list->records = std::move(records);
        }

        KeyList<Record>* list;
        SharedList<Key> keys;
        SharedList<Record> records;
    };
    using TakenList =
        std::variant<TakenKeys<HorizontalKeyRecord>, TakenKeys<TurnKeyRecord>, TakenKeys<VerticalKeyRecord>,
                     TakenKeys<PelvisKeyRecord>, TakenKeys<HeadKeyRecord>, TakenKeys<ChainKeyRecord>,
                     TakenKeys<LimbKeyRecord>, TakenKeys<PropKeyRecord>>;
    // Of all rigs that are posed now, since the tracks of one may ask for another: the last is the first to
    // get its lists back. It keeps its memory from frame to frame.
    static std::vector<TakenList>& TakenLists() {
        static std::vector<TakenList> lists;
        return lists;
    }

    struct Held {
        IKObjectMatrix object;
        int space = 0;
        float blend = 0;
    };

    SkeletonRecord& record;
    const int footsteps;
    const std::size_t firstList;
    std::array<Held, std::size(kLimbs)> limbs;
};

}  // namespace kavel
