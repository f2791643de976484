// Sets and removes keys of parts, and of the selection where part or link is negative.
#pragma once

#include "kavel/plugin/master/master.h"

namespace kavel {

int SetPartKey(KavMaster& rig, int t, bool removes, bool layerAware, bool undo, int part, int link,
               bool refresh);
bool IsMovedByMixer(const KavMaster& rig);  // then it says so: nobody would see keys that are set now
int SetPartKeyNow(KavMaster& rig, bool removes, bool layerAware, bool undo, int part, int link);
int KeySelectedParts(KavMaster& rig, bool useCurrentTime, int t, int part, int link);
bool GetNodePartLink(KavMaster& rig, INode* node, int& part, int& link);
void BuildLinkSelectionMasks(KavMaster& rig, const int (&selection)[part::StandardCount][kMaxLinks],
                             LinkTrackSet (&masks)[part::StandardCount]);
bool AreBothSidesSelected(KavMaster& rig);
bool IsLinkEditRoot(KavMaster& rig, int part, int link);

}  // namespace kavel
