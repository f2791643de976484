// Visits the key lists of a body on its footsteps: of all parts but the legs. Each part has a type of its
// own; those that the rig lacks have no keys.
#pragma once

#include "kavel/engine/rig/skeleton_record.h"

namespace kavel {

template <typename List, typename Action>
void VisitIfKeyed(List& list, const Action& action) {
    if (list.track) action(list);
}

// What a gait moves itself.
template <typename Action>
void ForEachGaitKeyList(SkeletonRecord& record, const Action& action) {
    VisitIfKeyed(record.horizontalKeys, action);
    VisitIfKeyed(record.verticalKeys, action);
    VisitIfKeyed(record.turnKeys, action);
    VisitIfKeyed(record.pelvisKeys, action);
    VisitIfKeyed(record.spine.keys, action);
    VisitIfKeyed(record.headKeys, action);
    for (LimbRecord& arm : record.Arms()) VisitIfKeyed(arm.keys, action);
}

// Also what goes along: tail, ponytails, props and extra chains.
template <typename Action>
void ForEachBodyKeyList(SkeletonRecord& record, const Action& action) {
    ForEachGaitKeyList(record, action);
    if (record.tailExists > 0) VisitIfKeyed(record.tail.keys, action);
    if (record.pony1Exists) VisitIfKeyed(record.ponytails[0].keys, action);
    if (record.pony2Exists) VisitIfKeyed(record.ponytails[1].keys, action);
    for (int i = 0; i < 3; ++i)
        if (record.propExists[i]) VisitIfKeyed(record.props[i].keys, action);
    for (const auto& xtra : record.xtras)
        if (xtra) VisitIfKeyed(xtra->keys, action);
}

}  // namespace kavel
