// Finds what belongs to a body part of a rig. What the rig does not have gives null, 0 or -1.
//
// Three numberings: the link within its part; the combined link index, in which an arm's fingers follow its
// own links; and the link track that holds a link's keys.
#pragma once

#include <cstdint>

namespace kavel {

struct ChainRecord;
struct KeyTrack;
struct LimbRecord;
struct SkeletonRecord;
struct XtraRecord;

int GetLimbPartId(const SkeletonRecord& record, const LimbRecord& limb);  // -1 for a limb of another record

// Records and counts.
XtraRecord* GetXtra(SkeletonRecord& record, int index);
const XtraRecord* GetXtra(const SkeletonRecord& record, int index);
int GetXtraCount(const SkeletonRecord& record);
int GetLinkCount(const SkeletonRecord& record, int part);  // of fingers and toes: per digit
void SplitLinkIndex(const SkeletonRecord& record, int part, int index, int* digit, int* link);
ChainRecord* GetChainRecord(SkeletonRecord& record, int part);
const ChainRecord* GetChainRecord(const SkeletonRecord& record, int part);
KeyTrack* GetPartKeyTrack(SkeletonRecord& record, int part);
const KeyTrack* GetPartKeyTrack(const SkeletonRecord& record, int part);

// Separate tracks.
bool GetSeparateTracks(const SkeletonRecord& record, int part);
int GetLinkTrackCount(const SkeletonRecord& record, int part);
// The same for a limb or chain that is about to get other numbers of links and digits.
int GetLinkTrackCountFor(const SkeletonRecord& record, int part, int links, int digits);
// The links and fingers that an arm's track keeps tangents for; returns their number. Fingers have some only
// in Euler mode.
int GetArmTrackLayout(const SkeletonRecord& record, int part, int* baseLinks, int* digits,
                      int* linksPerDigit);
std::uint32_t GetPartLinkMask(const SkeletonRecord& record, int part);  // a bit for each link

// Keys of a limb, without those of its digits where these have a track of their own.
int FindLimbKeyAtOrBeforeTime(const SkeletonRecord& record, int part, int time);
int GetPrevLimbKeyIndex(const SkeletonRecord& record, int part, int key);
int GetNextLimbKeyIndex(const SkeletonRecord& record, int part, int key);

}  // namespace kavel
