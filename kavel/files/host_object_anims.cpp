/*
 * Empties the tables of host objects and tracks, and gathers the objects afresh from three
 * sources.
 */
#include "kavel/files/host_object_anims.h"

namespace kavel {

void HostObjectAnims::ClearTables() {
    objects.clear();
    subAnims.clear();
}

void HostObjectAnims::GatherHostObjects() {
    objects.clear();
    AddIKObjectsToTable();
    AddRigNodeChildrenToTable();
    AddRigParentChain();
}

}  // namespace kavel
