// The extra position and scale tracks of a rig's nodes in its copies: one value of a posture or pose, every
// key of a track. Extra rotations don't travel. Positions count where a limb or chain begins.
#pragma once

#include <vector>

#include "kavel/copypaste/pasted_part.h"

namespace kavel {

class CopyInfo;
class KavMaster;

void RecordExtraTracks(CopyInfo& copy, KavMaster& master, int time);

// What the copy has nothing of comes to rest. Keys of a track keep their times.
void PasteExtraTracks(KavMaster& master, const CopyInfo& copy, const std::vector<PastedPart>& parts,
                      bool mirror, int time);

}  // namespace kavel
