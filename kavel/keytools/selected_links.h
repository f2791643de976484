// The parts and links that the selection stands for.
#pragma once

#include "kavel/plugin/master/master.h"

namespace kavel {

bool CollectSelectedParts(KavMaster& rig, PartFlags& parts);
void BuildSelectedLinkMasks(KavMaster& rig, LinkTrackMasks& masks);
LinkTrackSet GetSelectedLinkMask(KavMaster& rig, int part, bool allLinks, int trackFlag);
LinkTrackSet GetFlaggedLinkMask(KavMaster& rig, int part, const int (&flags)[part::StandardCount][kMaxLinks]);

}  // namespace kavel
