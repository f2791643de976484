// Thins out the keys of whole groups of parts, as imports of motion capture do, or gives tracks a key in
// every frame.
#pragma once

#include <vector>

#include "platform/host/base/interval.h"

namespace kavel {

class KavMaster;
class KavSlaveControl;

class KeyReducerFilter {
  public:
    int mode = 0;            // 1: a key in every frame
    float tolerance = 3;     // degrees that the motion may stray
    int keySpacing = 3;      // frames between keys, at least
    float COMTolerance = 1;  // of the centre of mass: its places in percent of a leg's length
    int COMKeySpacing = 3;

    // Where all links of a part share their keys, a track stands for its arm, leg or chain. Parts whose links
    // have keys of their own are left alone.
    void ReduceAll(const std::vector<KavSlaveControl*>& tracks) { Run(tracks, nullptr); }
    void ReduceRange(const std::vector<KavSlaveControl*>& tracks, const Interval& range) {
        Run(tracks, &range);
    }

  private:
    void Run(const std::vector<KavSlaveControl*>& tracks, const Interval* range);
    void ReduceRig(KavMaster& master, const std::vector<KavSlaveControl*>& tracks, const Interval* range);
    void KeyEachFrame(KavSlaveControl& track, const Interval* range);
};

}  // namespace kavel
