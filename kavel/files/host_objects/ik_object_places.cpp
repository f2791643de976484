/*
 * Notes by part and link which of a rig's nodes its four limbs follow, so that the limbs can be
 * set to those places again later.
 */
#include "kavel/files/host_objects/ik_object_places.h"

#include "kavel/engine/keys/limb_parts.h"
#include "kavel/keytools/pages/followed_node_choice.h"
#include "kavel/plugin/master/master.h"

namespace kavel {

void IKObjectPlaces::Capture(KavMaster* rig) {
    *this = {};
    master = rig;
    if (!master) return;
    for (int limb = 0; limb < 4; ++limb) {
        INode* object = master->ik.ikObjects[limb];
        // Without an object the link stays -1, so IsFollowed is false.
        if (!object) continue;
        limbs[limb] = kElsewhere;
        master->GetIdLink(object, limbs[limb].part, limbs[limb].link);
    }
}

void IKObjectPlaces::Apply() const {
    for (int limb = 0; master && limb < 4; ++limb)
        SetIKObjectFromParts(*master, kLimbs[limb], limbs[limb].part, limbs[limb].link);
}

}  // namespace kavel
