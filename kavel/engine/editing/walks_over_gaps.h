// Where footsteps were deleted people walk on in the air to the next one, with nothing under their feet. When
// that one is moved they go as far as it lies now, in shorter steps or longer ones.
#pragma once

#include <array>
#include <map>
#include <vector>

#include "kavel/engine/math/values.h"

namespace kavel {

struct SkeletonRecord;

class WalksOverGaps {
  public:
    // As they are before the keys follow footsteps that were moved, from the first to the last of these:
    // walks behind that one lead where they did.
    WalksOverGaps(SkeletonRecord& record, int firstMoved, int lastMoved);

    // Once they did.
    void GoToFootsteps(SkeletonRecord& record) const;

  private:
    struct FootKey {
        Vec place;
        Point besideBody;
    };
    using FootKeys = std::map<int, FootKey>;  // by time
    struct Walk {
        int footstep, next;  // around it
        int start, end;
        std::array<int, 2> landings;  // of each foot
        bool sits;                    // or kneels
        Vec way;                      // seen from the body half-way
        std::array<FootKeys, 2> feet;
    };

    static Vec GetWay(const SkeletonRecord& record, const Walk& walk);
    static bool StoodStill(const FootKeys& feet, FootKeys::const_iterator foot, float legLength);
    static void DropLiftsOnFormerWay(SkeletonRecord& record, const Walk& walk);

    std::vector<Walk> walks;
};

}  // namespace kavel
