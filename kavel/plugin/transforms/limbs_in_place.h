// What keeps limbs, and the body, in their place while something else moves the body: an edit, or an extra
// track.
#pragma once

#include <array>
#include <cstddef>
#include <optional>

#include "kavel/engine/keys/key_records.h"
#include "kavel/engine/keys/limb_parts.h"
#include "platform/host/base/matrix3.h"

namespace kavel {

class KavMaster;
struct SkeletonRecord;

// Of one rig. Extra tracks ask for such lists many times in each frame: it needs no memory of its own, and an
// empty one no time.
template <typename Limb>
class LimbList {
  public:
    void push_back(const Limb& limb) {
        if (!limbs) limbs.emplace();
        limbs->at(count++) = limb;
    }
    Limb& back() { return (*limbs)[count - 1]; }
    const Limb* begin() const { return limbs ? limbs->data() : nullptr; }
    const Limb* end() const { return begin() + count; }

  private:
    std::optional<std::array<Limb, kLimbs.size()>> limbs;
    std::size_t count = 0;
};

// As far as anybody sees.
bool IsSamePose(const LimbKeyRecord& a, const LimbKeyRecord& b);

// Edits of the body hold the limbs where their keys do. Those that were posed without a key are put back.
class PosedLimbs {
  public:
    PosedLimbs(KavMaster& master, int editedPart, int t);
    void PutBack();

  private:
    struct Limb {
        int part;
        LimbKeyRecord pose;
        Matrix3 end;
        float hold = 1;  // how far it stays there
    };
    SkeletonRecord& record;
    LimbList<Limb> limbs;
};

// Extra tracks that move the body leave feet on their footsteps, and on their way between these: they would
// jump where they lift off and touch down. The keys of such legs know nothing of these tracks. Above the
// layer whose keys hold a limb it stays where it is held, too.
bool KeepsToFootsteps(const SkeletonRecord& record, int part, int t);
bool KeepsItsPlace(const SkeletonRecord& record, int part, int t);
// The posture that a part's keys are made from: with the extra tracks of others, if they know of these.
void EvaluateForKeysOf(int part, SkeletonRecord& record, KavMaster& master, int t);

class LimbsInPlace {
  public:
    LimbsInPlace(KavMaster& master, int movedPart, int t);
    ~LimbsInPlace();
    LimbsInPlace(const LimbsInPlace&) = delete;
    LimbsInPlace& operator=(const LimbsInPlace&) = delete;

  private:
    struct Limb {
        int part;
        Matrix3 end;
        float hold;
        std::optional<Point> standsOn;  // on the ground, with its footsteps
    };
    SkeletonRecord& record;
    LimbList<Limb> limbs;
};

// On a layer an edit leaves the body where it is, since the layer's keys add to it. Extra tracks aren't among
// these: they move it against the bend of its spine as they do without layers.
class BalancedOnLayer {
  public:
    BalancedOnLayer(SkeletonRecord& record, int movedPart, int t);
    ~BalancedOnLayer();
    BalancedOnLayer(const BalancedOnLayer&) = delete;
    BalancedOnLayer& operator=(const BalancedOnLayer&) = delete;

  private:
    SkeletonRecord& record;
    int t;
    bool isBalanced;
    Point before;
};

}  // namespace kavel
