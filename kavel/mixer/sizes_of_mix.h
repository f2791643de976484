// Extra tracks change where limbs and chains of the mix begin, and how long they are. A clip is posed with
// that, as if it were the rig's own motion: what it holds stays in place.
#pragma once

#include <array>
#include <cstddef>
#include <utility>
#include <vector>

#include "kavel/engine/keys/key_records.h"
#include "kavel/engine/keys/limb_parts.h"
#include "kavel/engine/math/values.h"
#include "kavel/engine/rig/limb_record.h"
#include "kavel/hostmixer/value_blending.h"

namespace kavel {

class KavMaster;
class MXclip;
struct SkeletonRecord;

class SizesOfMix {
  public:
    SizesOfMix(KavMaster& rig, const MXclip& clip, SkeletonRecord& mix, int time);
    ~SizesOfMix();
    SizesOfMix(const SizesOfMix&) = delete;
    SizesOfMix& operator=(const SizesOfMix&) = delete;

  private:
    using LimbBases = std::array<Matrix, kLimbs.size()>;
    struct HeldKey {
        std::size_t limb;  // of these
        LimbRecord* record;
        std::size_t i;
        LimbKeyRecord own;
        Point end;  // with the clip's tracks, also out of reach

        int Time() const { return record->keys.track->keys[i].time; }
    };
    LimbBases PoseLimbs(int time);
    void AddOwnTracks(KavMaster& rig, const MXclip& clip, int time);
    void AddToOwn(SkeletonRecord& layer, int part, int link, const TrackNumbers& value);
    // Those that show at this time.
    void FindHeldKeys(int time);
    // With the clip's tracks, also out of the limb's reach.
    void FindHeldEnds(KavMaster& rig, const MXclip& clip);
    // Between keys a limb goes from one's pose to the next one's: those that hold it are bent for where it
    // begins now, and how long it is.
    static void BendHeldKey(const HeldKey& key, const Matrix& way);
    void PutBack();
    void Take(float value, float& own) { kept.push_back({&own, std::exchange(own, value)}); }
    void Take(const Vec& value, Vec& own);

    SkeletonRecord& motion;
    std::vector<std::pair<float*, float>> kept;
    std::vector<HeldKey> heldKeys;
};

}  // namespace kavel
