// Copies what one part of a rig holds into another rig, on demand mirrored onto the other side of the body.
// While the destination is in figure mode, a posture brings the sizes of its links along.
#pragma once

namespace kavel {

struct ChainKeyRecord;
struct ChainRecord;
struct LimbRecord;
struct RotationMode;
struct SkeletonRecord;

// The current posture of one link; digits count links across digits.
void CopyPartPosture(SkeletonRecord& destination, const SkeletonRecord& source, int part, int link,
                     bool mirror);
// Of a whole chain. Nothing happens where one of the two is missing.
void CopyChainPosture(SkeletonRecord& destination, const SkeletonRecord& source, int sourcePart,
                      int destinationPart);

// All keys of a chain.
void CopyChainTrack(SkeletonRecord& destination, const SkeletonRecord& source, int sourcePart,
                    int destinationPart);
// Each Xtra gets the keys of the one that answers to it.
void CopyXtraTracks(SkeletonRecord& destination, const SkeletonRecord& source);

// The current and the figure pose of every part.
void CopyPostureKeys(SkeletonRecord& destination, const SkeletonRecord& source);

// Makes a pose that was copied from a chain the same bend of another one, also where that has another number
// of links.
void FitLinks(ChainKeyRecord& key, const ChainRecord& to, const ChainRecord& from, const RotationMode& mode);

// The same for all keys of all chains, once the figure has got other numbers of links.
void FitChainKeys(SkeletonRecord& motion);

// The size of one link, with its box. A limb's total length stays.
void CopyLimbLinkSize(LimbRecord& destination, const LimbRecord& source, int link);
void CopyChainLinkSize(ChainRecord& destination, const ChainRecord& source, int link, bool scaledDisplay);

}  // namespace kavel
