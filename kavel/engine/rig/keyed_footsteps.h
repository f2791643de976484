// Which footsteps have a part in the motion: new ones wait until they get keys.
#pragma once

#include <memory>

#include "kavel/engine/rig/footprint_track.h"

namespace kavel {

struct SkeletonRecord;

// The footsteps that the legs were keyed on. One that was only deactivated still has its keys.
FootprintTrack GetKeyedFootsteps(const SkeletonRecord& record);

// New footsteps have no part in the motion until they get keys. As long as this lives, the record has only
// those of its motion.
class WithoutNewFootsteps {
  public:
    explicit WithoutNewFootsteps(SkeletonRecord& record);
    ~WithoutNewFootsteps();
    WithoutNewFootsteps(const WithoutNewFootsteps&) = delete;
    WithoutNewFootsteps& operator=(const WithoutNewFootsteps&) = delete;

    // Changes that all footsteps go along with, the new ones too.
    template <typename Change>
    void ChangeAll(const Change& change) {
        PutBack();
        change();
        TakeOut();
    }

  private:
    void TakeOut();
    void PutBack();  // those of the motion where they are by now

    SkeletonRecord& record;
    std::unique_ptr<FootprintTrack> all;
};

}  // namespace kavel
