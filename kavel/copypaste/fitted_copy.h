// A copied rig made ready for the one that it is pasted onto. On a figure of another size and structure the
// gesture stays the same; on its own nothing changes.
#pragma once

#include <memory>
#include <vector>

#include "kavel/copypaste/pasted_part.h"

namespace kavel {

class CopyInfo;
struct SkeletonRecord;

std::unique_ptr<SkeletonRecord> FitPosture(const CopyInfo& copy, const SkeletonRecord& rig, bool mirror);
void FitLegsAndHeight(SkeletonRecord& posture, const SkeletonRecord& rig);
// With its keys. Those of a layer are what it adds.
void FitMotion(SkeletonRecord& motion, const SkeletonRecord& rig, bool isOfLayer);
// In other units of the scene.
std::unique_ptr<SkeletonRecord> RescaleCopiedRig(const CopyInfo& copy, float factor);

// Where each part of the copy that the rig has too goes, on demand on the other side of the body. A pose
// holds all parts, and gives those that the copied rig didn't have nothing.
std::vector<PastedPart> FindPastedParts(const CopyInfo& copy, const SkeletonRecord& rig, bool mirror);

}  // namespace kavel
