// Samples of a rig's tracks, from which its function curves are drawn. One for each rig, owned by the master.
//
// They are kept until the motion changes. Whoever shows them marks first what has changed: the curves'
// handlers then know which times are stale.
#pragma once

#include <map>
#include <utility>

#include "kavel/plugin/master/motion_watch.h"
#include "kavel/workbench/sample_arrays.h"

namespace kavel {

class KavMaster;

struct TrackSamples {
    QuatTime rotations;
    PosTime positions;  // places as the track's curve measures them, or Euler angles in degrees
    // What they were taken for.
    int curveKind = -1;
    bool isEuler = false;
    unsigned layers = 0;
};

class RigSampleCache {
  public:
    explicit RigSampleCache(KavMaster* master) : master(master), watch(*master) {}

    KavMaster* master;

    void MarkChangedMotion();

    // Made empty on first request, at the same place from then on. Null for parts without curves.
    TrackSamples* GetSamples(int part, int link);
    QuatTime* GetQuatSamples(int part, int link);
    PosTime* GetPosSamples(int part, int link);
    bool IsEmpty() const { return tracks.empty(); }
    void Clear() { tracks.clear(); }

  private:
    MotionWatch watch;
    std::map<std::pair<int, int>, TrackSamples> tracks;  // by part and link
};

}  // namespace kavel
