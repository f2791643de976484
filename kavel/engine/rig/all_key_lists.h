// Visits the key lists of a whole rig, also those of parts that it lacks. Each part has a type of its own.
#pragma once

#include <algorithm>
#include <cstddef>

#include "kavel/engine/rig/skeleton_record.h"

namespace kavel {

// Those of two rigs that belong together, side by side.
template <typename Record, typename Other, typename Action>
void ForEachKeyList(Record& record, Other& other, const Action& action) {
    action(record.horizontalKeys, other.horizontalKeys);
    action(record.turnKeys, other.turnKeys);
    action(record.verticalKeys, other.verticalKeys);
    action(record.pelvisKeys, other.pelvisKeys);
    action(record.headKeys, other.headKeys);
    action(record.spine.keys, other.spine.keys);
    action(record.tail.keys, other.tail.keys);
    for (int i = 0; i < 2; ++i) action(record.ponytails[i].keys, other.ponytails[i].keys);
    for (std::size_t i = 0; i < std::min(record.xtras.size(), other.xtras.size()); ++i)
        action(record.xtras[i]->keys, other.xtras[i]->keys);
    for (int i = 0; i < 2; ++i) action(record.legs[i].keys, other.legs[i].keys);
    for (int i = 0; i < 2; ++i) action(record.arms[i].keys, other.arms[i].keys);
    for (int i = 0; i < 3; ++i) action(record.props[i].keys, other.props[i].keys);
}

template <typename Record, typename Action>
void ForEachKeyList(Record& record, const Action& action) {
    ForEachKeyList(record, record, [&action](auto& list, auto&) { action(list); });
}

}  // namespace kavel
