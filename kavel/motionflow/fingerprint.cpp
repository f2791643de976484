#include "kavel/motionflow/fingerprint.h"

#include "kavel/engine/rig/skeleton_record.h"

namespace kavel {

void AddFigure(Fingerprint& print, const SkeletonRecord& rig) {
    for (const LimbRecord& leg : rig.legs) {
        for (float length : leg.linkLength) print.Add(length);
        for (float size : leg.hand.size) print.Add(size);
        print.Add(leg.hasExtraLink);
    }
    for (float size : rig.pelvisDims) print.Add(size);
    // The body balances against the bend of its spine.
    for (int i = 0; i < 3; ++i) print.Add(rig.spine.baseOffset.origin[i]);
    for (int link = 0; link < rig.spine.entryCount / 3; ++link) print.Add(rig.spine.links[link].length);
}

}  // namespace kavel
