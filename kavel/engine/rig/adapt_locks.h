// Which keys stay as they are when footsteps are edited. One set for all rigs.
#pragma once

namespace kavel {

enum AdaptLock : int {
    AdaptLockHorizontal,
    AdaptLockVertical,
    AdaptLockTurn,
    AdaptLockLeftLeg,
    AdaptLockRightLeg,
    AdaptLockFreeForm,  // keys in free-form periods
    AdaptLockTime,
    AdaptLockCount
};

inline int adaptLocks[AdaptLockCount] = {};  // nonzero: locked

}  // namespace kavel
