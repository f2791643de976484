// Motion made from footsteps: arms that swing against the legs, spine and head, and the tail.
#pragma once

#include <vector>

#include "kavel/engine/math/values.h"

namespace kavel {

struct ChainKeyRecord;
struct HeadKeyRecord;
struct LimbKeyRecord;
struct PelvisKeyRecord;
struct SkeletonRecord;
struct TurnKeyRecord;

// The keys of a segment of the footprint track, if it asks for any.
void InsertArmSwingKeys(SkeletonRecord& record, int segment);
void InsertSpineAndHeadKeys(SkeletonRecord& record, int segment);

// How a figure's arms, spine and head are posed at the keys of any gait. Tells an animator's keys from these,
// also from those that were made on the way between two of them.
class GaitPoses {
  public:
    explicit GaitPoses(const SkeletonRecord& record);

    bool Include(const LimbKeyRecord& arm) const;
    bool Include(const ChainKeyRecord& spine) const;
    bool Include(const HeadKeyRecord& head) const;
    bool Include(const PelvisKeyRecord& pelvis) const;
    bool Include(const TurnKeyRecord& body) const;  // against the way in which its footsteps turn it
    // Also those of people who walk otherwise, but carry, show and look at nothing.
    bool Resemble(const LimbKeyRecord& arm) const;
    bool Resemble(const ChainKeyRecord& spine) const;
    bool Resemble(const HeadKeyRecord& head) const;
    bool Resemble(const PelvisKeyRecord& pelvis) const { return Include(pelvis); }
    bool Resemble(const TurnKeyRecord& body) const { return Include(body); }

  private:
    using Turns = std::vector<Rotation>;  // of all links
    static bool LiesBetween(const std::vector<Turns>& poses, const Turns& pose, double detour);

    std::vector<Turns> arms, spines, heads;
};

// In place of all keys of the tail, over the whole motion. Each link follows the one before it.
void GenerateTailSwayKeys(SkeletonRecord& record);

}  // namespace kavel
