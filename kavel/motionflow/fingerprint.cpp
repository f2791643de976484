#include "kavel/motionflow/fingerprint.h"

#include "kavel/engine/rig/skeleton_record.h"

namespace kavel {

void AddLegs(Fingerprint& print, const SkeletonRecord& rig) {
    for (const LimbRecord& leg : rig.legs) {
        for (float length : leg.linkLength) print.Add(length);
        for (float size : leg.hand.size) print.Add(size);
        print.Add(leg.hasExtraLink);
    }
    for (float size : rig.pelvisDims) print.Add(size);
}

}  // namespace kavel
