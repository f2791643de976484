// Which keys stay as they are when footsteps are edited. One set for all rigs.
#pragma once

#include <algorithm>
#include <iterator>
#include <utility>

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

// Locked, or not, while one exists.
class AdaptLockScope {
  public:
    explicit AdaptLockScope(AdaptLock lock, bool on = true)
        : lock(adaptLocks[lock]), former(std::exchange(adaptLocks[lock], on)) {}
    ~AdaptLockScope() { lock = former; }
    AdaptLockScope(const AdaptLockScope&) = delete;
    AdaptLockScope& operator=(const AdaptLockScope&) = delete;

  private:
    int& lock;
    const int former;
};

// Nothing is locked while one exists: motion that is made anew has no keys that could stay.
class SuspendedAdaptLocks {
  public:
    SuspendedAdaptLocks() {
        std::copy(std::begin(adaptLocks), std::end(adaptLocks), former_);
        std::fill(std::begin(adaptLocks), std::end(adaptLocks), 0);
    }
    ~SuspendedAdaptLocks() { std::copy(std::begin(former_), std::end(former_), adaptLocks); }
    SuspendedAdaptLocks(const SuspendedAdaptLocks&) = delete;
    SuspendedAdaptLocks& operator=(const SuspendedAdaptLocks&) = delete;

  private:
    int former_[AdaptLockCount];
};

}  // namespace kavel
