// A copied posture, or that of a recording, is put onto a rig at the present time. While the host animates it
// is keyed.
#pragma once

#include <vector>

#include "kavel/copypaste/pasted_part.h"

namespace kavel {

class CopyInfo;
class KavMaster;

// The source has the rig's size and structure. Without a copy it comes from a recording.
void PastePostureOnto(KavMaster& rig, const SkeletonRecord& source, const std::vector<PastedPart>& parts,
                      const PasteOptions& options, const CopyInfo* copy);

}  // namespace kavel
