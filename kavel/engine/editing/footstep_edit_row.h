// Footsteps are mostly moved one after the other, or in several goes. Keys that followed each of these edits
// would lose what they have: for a moment footsteps lie far apart, or hardly leave time for a stride, and
// feet need other ways there. So the keys follow a row of such edits at once, from the motion that it began
// with, as long as only times or only places change, where strides are cut out, and where all footsteps are
// back: the rig then moves as before.
#pragma once

#include <memory>
#include <optional>

#include "kavel/engine/gait/footstep_times.h"

namespace kavel {

struct FootprintTrack;
struct SkeletonRecord;

// Footsteps that got other times, or other places.
struct EditedFootsteps {
    std::optional<FootstepRow> retimed = {}, moved = {};
};

struct FootstepEditRow;

class FollowedEdits {
  public:
    // Once footsteps have new times or places. The record gets the keys that are to follow them.
    FollowedEdits(SkeletonRecord& record, const FootprintTrack& former, const EditedFootsteps& edited);

    // None once the footsteps are back where they were before the row.
    const EditedFootsteps& ToFollow() const { return toFollow; }
    void Finish(const SkeletonRecord& record);  // they have

  private:
    std::shared_ptr<FootstepEditRow> row;
    EditedFootsteps toFollow;
};

// Held limbs are solved anew whenever somebody is told of an edit. That is none itself: while one of these
// lives the keys may change, and a row that had led to them goes on.
class KeysSolvedAnew {
  public:
    explicit KeysSolvedAnew(const SkeletonRecord& record);
    ~KeysSolvedAnew();
    KeysSolvedAnew(const KeysSolvedAnew&) = delete;
    KeysSolvedAnew& operator=(const KeysSolvedAnew&) = delete;

  private:
    const SkeletonRecord& record;
    std::shared_ptr<FootstepEditRow> row;
};

}  // namespace kavel
