/*
 * Remembers which part and link of the rig each limb's IK object is, and finds the objects again
 * from those pairs.
 */
#include "kavel/files/ik_object_places.h"

#include "kavel/engine/keys/part_ids.h"
#include "kavel/plugin/master/master.h"

namespace kavel {

// A null rig leaves all empty, and Apply then does nothing.
void IKObjectPlaces::Capture(KavMaster* rig) {
    *this = {};
    master = rig;
    if (!master) return;
    for (int limb = 0; limb < 4; ++limb)
        if (INode* object = master->ik.ikObjects[limb])
            master->GetIdLink(object, limbs[limb].part, limbs[limb].link);
}

void IKObjectPlaces::Apply() const {
    constexpr int LIMBS[] = {part::LeftArm, part::RightArm, part::LeftLeg, part::RightLeg};
    for (int limb = 0; master && limb < 4; ++limb)
        master->SetIKObjectFromParts(LIMBS[limb], limbs[limb].part, limbs[limb].link);
}

}  // namespace kavel
