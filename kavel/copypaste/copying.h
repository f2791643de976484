#pragma once

#include "kavel/plugin/master/master.h"

namespace kavel {

// Copying. Without nodes the selection.
CopyInfo* CopyToCollection(KavMaster& rig, CopyCollection& collection, int copyType, const INodeTab* nodes,
                           int snapshotType, bool beginHold);
CopyInfo* CopyIntoActiveCollection(KavMaster& rig);

}  // namespace kavel
