// Copies of postures, poses and tracks, taken from a rig into a collection. Without nodes the selection is
// copied.
#pragma once

#include "kavel/plugin/master/master.h"

namespace kavel {

CopyInfo* CopyToCollection(KavMaster& rig, CopyCollection& collection, int copyType, const INodeTab* nodes,
                           int snapshotType, bool beginHold);
CopyInfo* CopyIntoActiveCollection(KavMaster& rig, int copyType);

}  // namespace kavel
