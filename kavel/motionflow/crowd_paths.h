// The ways that crowds have tried through a motion flow. When a rig comes to a dead end, the crowd goes back
// and tries the transitions that are left.
#pragma once

#include <vector>

#include "kavel/motionflow/script.h"

namespace kavel {

class CrowdPathList {
  public:
    static constexpr std::size_t kMaxPaths = 1000;

    void Reset() { paths.clear(); }
    // A path of this list covers another that is no longer than itself when all its steps are the other's.
    // Steps that the other hasn't count with what fills them: 0 in a new path, -1 in one of a script.
    bool Covers(const crowd_script& path) const;
    void AddIfNew(const crowd_script& path);  // a full list gives up its last one
    void RemoveCovering(const crowd_script& path);
    void CountExploredBranches(crowd_script& path) const;  // among the transitions that leave its last clip

  private:
    std::vector<crowd_script> paths;
};

// A new path that goes one transition further.
crowd_script ExtendPath(const crowd_script& path, int transition);

// One for all rigs: a crowd looks for the way of one rig at a time.
struct CrowdSearch {
    crowd_script path;  // of that rig
    CrowdPathList explored;
    float detourAngle = 360;  // degrees; who goes back takes no sharper turns
};
inline CrowdSearch crowdSearch;

}  // namespace kavel
