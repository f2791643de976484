/*
 * Clears the footstep lock on every key of the list's track.
 */
#include "kavel/engine/centre_of_mass_keys.h"

#include "kavel/core/key_lists.h"

namespace kavel {

void ClearHorizontalKeyMarks(HorizontalKeyList& list) {
    for (Key& key : list.track->keys) key.footstepLocked = 0;
}

}  // namespace kavel
