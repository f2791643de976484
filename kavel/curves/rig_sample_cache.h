// Samples of a rig's tracks, from which its function curves are drawn. One for each rig, owned by the master.
#pragma once

#include <map>
#include <utility>

#include "kavel/workbench/sample_arrays.h"

namespace kavel {

class KavMaster;

class RigSampleCache {
  public:
    explicit RigSampleCache(KavMaster* master) : master(master) {}

    KavMaster* master;

    // Made empty on first request, at the same place from then on. Null for parts without curves.
    QuatTime* GetQuatSamples(int part, int link);
    PosTime* GetPosSamples(int part, int link);  // places in the world, or Euler angles in degrees
    void Clear();

  private:
    using Track = std::pair<int, int>;  // part and link
    std::map<Track, QuatTime> rotations;
    std::map<Track, PosTime> positions;
};

}  // namespace kavel
