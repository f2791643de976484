// A body that was posed beside its way, when other feet carry it there than did before.
#pragma once

#include <map>

#include "kavel/engine/keys/key_lists.h"

namespace kavel {

struct FootprintTrack;
struct SkeletonRecord;

// Who leans over one foot can't lean as far when the other one stands behind him: he would sink to his knees.
class PosesWithinReach {
  public:
    // Of a rig whose keys have the times that edited footsteps gave them.
    explicit PosesWithinReach(const SkeletonRecord& record);
    // Of one that goes on from the former footsteps to others.
    PosesWithinReach(const SkeletonRecord& record, const FootprintTrack& former);

    // Of one whose legs still stand where its footsteps were before these were moved.
    static PosesWithinReach OfMovedFootsteps(const SkeletonRecord& record);

    // Poses come so near to the way of the footsteps that the body is about as high as it was.
    void Keep(SkeletonRecord& record) const;

  private:
    PosesWithinReach() = default;
    // Whether a foot stands then that didn't, as far as that is known.
    bool IsCarriedOtherwise(const SkeletonRecord& record, int time) const;

    VerticalKeyList heights;
    std::map<int, int> supports;  // by time: the feet that stood, a bit for each side
};

}  // namespace kavel
