// Copies between rigs: the figure in its posture, or all of its motion.
#pragma once

namespace kavel {

struct ChainRecord;
struct FootprintTrack;
struct HandFootRecord;
struct LimbRecord;
struct SkeletonRecord;
struct XtraRecord;

// Makes the destination the same figure in the same posture; withRoot also where it is placed in the scene.
// Its key tracks follow the structure, its keys stay.
void CopyStructureAndPosture(SkeletonRecord& destination, const SkeletonRecord& source, bool withRoot);
// The same for a figure that has this structure already: nothing happens to its key tracks.
void CopyPostureOfSameFigure(SkeletonRecord& destination, const SkeletonRecord& source, bool withRoot);

// All keys, footsteps and flights; not the structure. What only one of the rigs has is left out.
void CopySkeletonRecord(SkeletonRecord& destination, const SkeletonRecord& source);
// The whole figure, where it is placed, with all of its motion.
void CopyFigureWithMotion(SkeletonRecord& destination, const SkeletonRecord& source);
void CopyBodyAndLegKeyLists(const SkeletonRecord& source, SkeletonRecord& destination);
void CopyUpperBodyKeyLists(const SkeletonRecord& source, SkeletonRecord& destination);

// The figure that the footsteps were made for.
void CopyMeasures(FootprintTrack& destination, const FootprintTrack& source);

// Which parts there are, with their sizes and poses.
void CopyParts(SkeletonRecord& destination, const SkeletonRecord& source);
void CopyLimbStructure(LimbRecord& destination, const LimbRecord& source);
void CopyHandFootStructure(HandFootRecord& destination, const HandFootRecord& source);  // without its samples
void CopyChainStructure(ChainRecord& destination, const ChainRecord& source);
void CopyXtraStructure(XtraRecord& destination, const XtraRecord& source);

}  // namespace kavel
