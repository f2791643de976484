// Paths of the rig's nodes through the animation, one point for each frame. One store serves all rigs: it
// holds the paths of the rig last computed.
#pragma once

#include <memory>
#include <vector>

#include "kavel/engine/keys/part_ids.h"
#include "kavel/plugin/master/motion_watch.h"
#include "platform/host/base/points.h"

namespace kavel {

class KavMaster;

constexpr Point3 TRAJECTORY_COLOUR(0.5f, 0, 0.5f);

struct Trajectory {
    Box3 box;
    std::vector<Point3> points;  // by frame
    // Only at the ends of limbs: red, green, blue, and whether the point is that which holds the hand or
    // foot.
    std::vector<Point3> colours;
    std::vector<char> held;
};

struct TrajectoryStore {
    Trajectory parts[part::StandardCount][kMaxLinks];
    Trajectory ends[8][10];  // tips of digits and chains, as the dummy nodes
    struct XtraPaths {
        Trajectory links[kMaxLinks];
        Trajectory end;
    };
    std::vector<XtraPaths> xtras;
    const KavMaster* filledFor = nullptr;  // whose paths these are,
    int firstFrame = 0, lastFrame = -1;    // and from where to where they go
    std::unique_ptr<MotionWatch> watch;    // of its motion

    void Clear() { *this = TrajectoryStore(); }
};

TrajectoryStore& GetTrajectoryStore();  // made on first use

// The path of a node, or with atEnd that of the joint behind it. Null for a node that has none.
Trajectory* FindTrajectory(KavMaster& master, TrajectoryStore& store, int part, int link, bool atEnd);

}  // namespace kavel
