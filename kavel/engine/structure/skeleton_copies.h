// Copies between rigs of everything but keys and footsteps.
#pragma once

namespace kavel {

struct ChainRecord;
struct HandFootRecord;
struct LimbRecord;
struct SkeletonRecord;
struct XtraRecord;

// Makes the destination the same figure in the same posture; withRoot also where it is placed in the scene.
// Its key tracks follow the structure, its keys stay.
void CopyStructureAndPosture(SkeletonRecord& destination, const SkeletonRecord& source, bool withRoot);

// Makes the destination the same figure, in its figure pose. Its place, its modes and its keys stay.
void CopyFigure(SkeletonRecord& destination, const SkeletonRecord& source);

// The posture of every part, on demand mirrored. The switches choose among the tracks of the centre of mass,
// which go on with the destination's own velocity at the time if byVelocity is set.
void CopyPostureAllParts(SkeletonRecord& destination, const SkeletonRecord& source, bool mirror, int time,
                         bool horizontal, bool vertical, bool turn, bool byVelocity);

// Single parts.
void CopyLimbStructure(LimbRecord& destination, const LimbRecord& source);
void CopyHandFootStructure(HandFootRecord& destination, const HandFootRecord& source);  // without its samples
void CopyChainStructure(ChainRecord& destination, const ChainRecord& source);
void CopyXtraStructure(XtraRecord& destination, const XtraRecord& source);

}  // namespace kavel
