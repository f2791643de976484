// Hands and feet that a file holds to places in the world, in a rig whose limbs follow objects.
#pragma once

#include <vector>

class INode;

namespace kavel {

class KavMaster;
struct SkeletonRecord;

// As long as it lives, these limbs follow nothing: they would look for their places on the objects.
// Afterwards they hold on to the objects there, but let go of those that would carry them off.
class WorldHeldLimbs {
  public:
    // The maker has the file's motion, and the figure that it was made for.
    WorldHeldLimbs(KavMaster& master, SkeletonRecord& maker);
    ~WorldHeldLimbs();
    WorldHeldLimbs(const WorldHeldLimbs&) = delete;
    WorldHeldLimbs& operator=(const WorldHeldLimbs&) = delete;

  private:
    struct Limb {
        int part;
        INode* object;
    };
    KavMaster& master;
    std::vector<Limb> limbs;
};

}  // namespace kavel
