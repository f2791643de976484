/*
 * Feeds a rig's leg, pelvis and spine sizes into a fingerprint, in a fixed order that its value
 * depends on.
 */
#include "kavel/motionflow/fingerprint.h"

#include "kavel/engine/rig/skeleton_record.h"

namespace kavel {

void AddBodyAndLegs(Fingerprint& print, const SkeletonRecord& rig) {
    for (const LimbRecord& leg : rig.legs) {
        for (float length : leg.linkLength) print.Add(length);
        for (float size : leg.hand.size) print.Add(size);
        print.Add(leg.hasExtraLink);
    }
    for (float size : rig.pelvisDims) print.Add(size);
    const ChainRecord& spine = rig.spine;  // balances the body
    // Three entries make one link: 12 entries give 4 lengths.
    for (int link = 0; link < spine.entryCount / 3; ++link) print.Add(spine.links[link].length);
    for (int i : {12, 13, 14}) print.Add(spine.baseOffset[i]);
}

}  // namespace kavel
