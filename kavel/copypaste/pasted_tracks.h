// Copied tracks take the place of a rig's own, with all their keys.
#pragma once

#include <vector>

#include "kavel/copypaste/pasted_part.h"

namespace kavel {

class CopyInfo;
class KavMaster;

void PasteTracksOnto(KavMaster& rig, const CopyInfo& copy, const std::vector<PastedPart>& parts,
                     const PasteOptions& options);

}  // namespace kavel
