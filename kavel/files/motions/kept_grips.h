// How the hands and feet of a motion file hold what they follow. It gets lost when the motion is fitted to a
// rig that doesn't have the object yet.
#pragma once

#include <array>
#include <cstddef>
#include <memory>
#include <vector>

#include "kavel/engine/keys/key_records.h"
#include "kavel/engine/keys/shared_list.h"
#include "kavel/files/host_objects/host_object_anims.h"

namespace kavel {

class KavMaster;
struct FormerFigure;
struct LimbKeyList;
struct SkeletonRecord;

class KeptGrips {
  public:
    // Layers that weren't read have what they had.
    KeptGrips(const SkeletonRecord& base, bool withLayers);

    int CountLayers() const { return int(layers.size()); }  // that were read

    // The limbs reach for the objects that they have now, and only where they did so in the file: feet that
    // were fitted to other legs stand on their footsteps. On an object that grew the places lie farther
    // apart.
    void Restore(KavMaster& master, const std::array<float, 4>& growth) const;

    std::vector<HostObjectAnims::Hold> HoldsOf(std::size_t limb) const;

    // As long as it lives, the limbs are bent as in the file and hold nothing. Objects that are to grow with
    // the rig find their places by them.
    class Open {
      public:
        Open(KavMaster& master, const KeptGrips& grips);
        ~Open();
        Open(const Open&) = delete;
        Open& operator=(const Open&) = delete;

      private:
        LimbKeyList& KeysOf(std::size_t limb) const;

        KavMaster& master;
        SharedList<LimbKeyRecord> held[4];
    };

  private:
    struct Grip {
        bool IsHeld() const;

        int time;
        LimbKeyRecord key;
    };
    using Grips = std::array<std::vector<Grip>, 4>;  // by limb

    void Restore(const KavMaster& master, SkeletonRecord& layer, const Grips& grips,
                 const std::array<float, 4>& growth) const;

    std::vector<Grips> layers;                  // from the base up
    std::shared_ptr<const FormerFigure> maker;  // null for older files
};

}  // namespace kavel
