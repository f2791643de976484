// Samples of a rig's tracks, from which its function curves are drawn.
#pragma once

namespace kavel {

class KavMaster;

class RigSampleCache {
  public:
    explicit RigSampleCache(KavMaster* master) : master(master) {}

    KavMaster* master;
};

}  // namespace kavel
