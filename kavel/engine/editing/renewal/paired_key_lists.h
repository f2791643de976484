// Visits the key lists of two rigs that belong together, of the parts that the owner has. The tail goes with
// the body.
#pragma once

#include <algorithm>

#include "kavel/engine/rig/part_accessors.h"
#include "kavel/engine/rig/skeleton_record.h"

namespace kavel {

template <typename Action>
void ForEachAppendage(SkeletonRecord& to, const SkeletonRecord& from, const SkeletonRecord& owner,
                      Action action) {
    if (owner.pony1Exists) action(to.ponytails[0].keys, from.ponytails[0].keys);
    if (owner.pony2Exists) action(to.ponytails[1].keys, from.ponytails[1].keys);
    for (int i = 0; i < 3; ++i)
        if (owner.propExists[i]) action(to.props[i].keys, from.props[i].keys);
    for (int i = 0; i < std::min(GetXtraCount(to), GetXtraCount(from)); ++i)
        action(to.xtras[i]->keys, from.xtras[i]->keys);
}

// What a gait moves, but for the centre of mass's path and height, and the limbs.
template <typename Action>
void ForEachMovingList(SkeletonRecord& to, const SkeletonRecord& from, const SkeletonRecord& owner,
                       Action action) {
    action(to.turnKeys, from.turnKeys);
    action(to.headKeys, from.headKeys);
    action(to.pelvisKeys, from.pelvisKeys);
    action(to.spine.keys, from.spine.keys);
    if (owner.tailExists > 0) action(to.tail.keys, from.tail.keys);
}

// With what goes along.
template <typename Action>
void ForEachBodyList(SkeletonRecord& to, const SkeletonRecord& from, const SkeletonRecord& owner,
                     Action action) {
    ForEachMovingList(to, from, owner, action);
    ForEachAppendage(to, from, owner, action);
}

}  // namespace kavel
