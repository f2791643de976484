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

// All: also those of people who walk otherwise, but carry, show and look at nothing.
enum class Gaits { Generated, All };

// How a figure's arms, spine and head are posed at the keys of any gait. Tells an animator's keys from these,
// also from those that were made on the way between two of them.
class GaitPoses {
  public:
    explicit GaitPoses(const SkeletonRecord& record);

    bool Include(const LimbKeyRecord& arm, Gaits gaits = Gaits::Generated) const;
    bool Include(const ChainKeyRecord& spine, Gaits gaits = Gaits::Generated) const;
    bool Include(const HeadKeyRecord& head, Gaits gaits = Gaits::Generated) const;
    bool Include(const PelvisKeyRecord& pelvis, Gaits gaits = Gaits::Generated) const;
    // Against the way in which its footsteps turn it.
    bool Include(const TurnKeyRecord& body, Gaits gaits = Gaits::Generated) const;

  private:
    using Turns = std::vector<Rotation>;  // of all links
    static bool LiesBetween(const std::vector<Turns>& poses, const Turns& pose, double detour);

    std::vector<Turns> arms, spines, heads;
};

// In place of all keys of the tail, over the whole motion. Each link follows the one before it.
void GenerateTailSwayKeys(SkeletonRecord& record);

}  // namespace kavel
