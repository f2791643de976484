#include "kavel/files/ik_object_places.h"

#include "kavel/plugin/master.h"

namespace kavel {

void IKObjectPlaces::Capture(KavMaster* rig) {
    *this = {};
    master = rig;
    if (!master) return;
    for (int limb = 0; limb < 4; ++limb)
        if (INode* object = master->ik.ikObjects[limb])
            master->GetIdLink(object, limbs[limb].part, limbs[limb].link);
}

}  // namespace kavel
