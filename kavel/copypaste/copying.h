// Copies of postures, poses and tracks, taken from a rig into a collection. Without nodes the selection is
// copied.
#pragma once

#include "platform/host/base/tab.h"

namespace kavel {

class CopyCollection;
class CopyInfo;
class KavMaster;

CopyInfo* CopyToCollection(KavMaster& rig, CopyCollection& collection, int copyType, const INodeTab* nodes,
                           int snapshotType, bool beginHold);
CopyInfo* CopyIntoActiveCollection(KavMaster& rig, int copyType);

}  // namespace kavel
