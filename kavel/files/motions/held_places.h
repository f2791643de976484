// Hands and props that are held in the world while a motion is fitted to another figure, and feet that are in
// free form or by a layer. They go on holding the same thing, in its new size: the ground, a rail or the
// figure's own knee. What follows an object of the master stays on it; a part of the figure itself grows with
// it.
#pragma once

#include <vector>

#include "kavel/engine/math/values.h"

namespace kavel {

class KavMaster;
struct FormerFigure;
struct LimbRecord;
struct SkeletonRecord;

class HeldPlaces {
  public:
    HeldPlaces(SkeletonRecord& record, const FormerFigure& former, const KavMaster* master);
    void Fit(SkeletonRecord& record, bool scaleAll) const;

  private:
    struct Place {
        LimbRecord* limb;
        int key;
        Point pivot, formerPivot, end;
        float partRatio;  // 0 for places in the world
    };

    struct PropPlace {
        int prop, key;
        Point place;  // before: what lets go of it may have moved it along
    };

    std::vector<Place> places_;
    std::vector<PropPlace> propPlaces_;
    Point ground_;  // where the figure stands then
    int time_ = 0;
    int freeForm_;
    float ratio_ = 1;
    bool plantsFeet_;  // anew: they are shaped otherwise
};

}  // namespace kavel
