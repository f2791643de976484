// A layer of a rig that takes its motion from a file.
#pragma once

#include <optional>

#include "kavel/engine/keys/key_lists.h"

namespace kavel {

class KavMaster;
struct SkeletonRecord;

// A limb that follows an object is posed on top of all layers. Those that have moved it so far go on to do
// so, but what the file of a layer would add takes it off its object.
class FollowersOnLayers {
  public:
    FollowersOnLayers(KavMaster& master, SkeletonRecord& base, int loaded);

    // Limbs that are marked to be retargeted don't take the file's keys, nor its frame rate and size.
    void RestoreKeptKeys() const;

    // In the layer, before the file was read: it was retargeted there.
    bool IsHeld(int limb) const { return isHeld[limb]; }

    void Settle() const;

  private:
    KavMaster& master;
    SkeletonRecord* layer = nullptr;
    bool isMoved[4] = {}, isHeld[4] = {};
    std::optional<LimbKeyList> kept[4];
};

// A layer has no footsteps, places to hold to only where it had them or still comes to them, and its limbs
// move as a whole.
void FinishUpperLayer(KavMaster& master, SkeletonRecord& layer, const FollowersOnLayers& followers);

}  // namespace kavel
