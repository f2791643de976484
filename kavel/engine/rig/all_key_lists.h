// Visits the key lists of a whole rig, also those of parts that it lacks. Each part has a type of its own.
#pragma once

#include "kavel/engine/rig/skeleton_record.h"

namespace kavel {

template <typename Record, typename Action>
void ForEachKeyList(Record& record, const Action& action) {
    action(record.horizontalKeys);
    action(record.turnKeys);
    action(record.verticalKeys);
    action(record.pelvisKeys);
    action(record.headKeys);
    for (auto* chain : {&record.spine, &record.tail, &record.ponytails[0], &record.ponytails[1]})
        action(chain->keys);
    for (const auto& xtra : record.xtras) action(xtra->keys);
    for (auto& leg : record.legs) action(leg.keys);
    for (auto& arm : record.arms) action(arm.keys);
    for (auto& prop : record.props) action(prop.keys);
}

}  // namespace kavel
