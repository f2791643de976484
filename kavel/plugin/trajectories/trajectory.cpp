/*
 * Gives all callers one and the same store by reference.
 */
#include "kavel/plugin/trajectories/trajectory.h"

namespace kavel {

TrajectoryStore& GetTrajectoryStore() {
    static TrajectoryStore store;
    return store;
}

}  // namespace kavel
