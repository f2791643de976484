// The parts and links that the selection stands for.
#pragma once

#include <vector>

#include "kavel/engine/keys/number_set.h"
#include "kavel/engine/keys/part_ids.h"

namespace kavel {

class KavMaster;
struct LinkTrackMasks;
struct PartFlags;

int PartnerOf(int part);  // the part whose keys lie in the same track; -1: none
// The arms and legs of which a node, or one of their digits, is selected.
std::vector<int> GetSelectedLimbs(KavMaster& rig);
bool CollectSelectedParts(KavMaster& rig, PartFlags& parts);
void BuildSelectedLinkMasks(KavMaster& rig, LinkTrackMasks& masks, bool wholeChains);
LinkTrackSet GetSelectedLinkMask(KavMaster& rig, int part, bool allLinks, int trackFlag);
LinkTrackSet GetFlaggedLinkMask(KavMaster& rig, int part, const int (&flags)[part::StandardCount][kMaxLinks]);

}  // namespace kavel
