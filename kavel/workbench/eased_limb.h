// Filters change the keys of a limb that nothing holds, but not where it is held, or the other way round. In
// a track with a key in every frame the limb would jump where its hand or foot is let go of or taken hold of:
// there the change comes in over some frames.
#pragma once

#include <vector>

#include "platform/host/base/points.h"

namespace kavel {

class KavSlaveControl;
struct LimbRecord;

class EasedLimb {
  public:
    explicit EasedLimb(KavSlaveControl& track);  // before its keys change
    void Ease();                                 // and once they have

  private:
    LimbRecord* FindLimb() const;
    std::vector<Point3> FindEnds() const;

    KavSlaveControl& track;
    std::vector<Point3> former;  // where the hand or foot was at each key; none: there is nothing to do
};

}  // namespace kavel
