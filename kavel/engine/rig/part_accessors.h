// Finds what belongs to a body part of a rig. What the rig does not have gives null, 0 or -1.
//
// Three numberings: the link within its part; the combined link index, in which an arm's fingers follow its
// own links; and the link track that holds a link's keys.
#pragma once

#include <vector>

#include "kavel/engine/keys/number_set.h"
#include "kavel/engine/keys/part_ids.h"

namespace kavel {

struct ChainRecord;
struct KeyTrack;
struct LimbRecord;
struct SkeletonRecord;
struct XtraRecord;

// Steps through the standard parts and then the rig's Xtras:
//     for (int id = -1; NextPartId(record, id);)
bool NextPartId(const SkeletonRecord& record, int& id);

// The lowest layer, on which all others rest; it has the footsteps.
SkeletonRecord& GetBaseLayer(SkeletonRecord& record);
const SkeletonRecord& GetBaseLayer(const SkeletonRecord& record);

// The arm or leg of a limb or digit part; null for every other part.
LimbRecord* GetLimbRecordOfPart(SkeletonRecord& record, int id);
const LimbRecord* GetLimbRecordOfPart(const SkeletonRecord& record, int id);

int GetLimbPartId(const SkeletonRecord& record, const LimbRecord& limb);  // -1 for a limb of another record

// Records and counts.
bool PartExists(const SkeletonRecord& record, int part);
bool HasXtra(const SkeletonRecord& record, int index);
XtraRecord* GetXtra(SkeletonRecord& record, int index);
const XtraRecord* GetXtra(const SkeletonRecord& record, int index);
int GetXtraCount(const SkeletonRecord& record);
int SetXtraCount(SkeletonRecord& record, int count);       // at most kMaxXtras; returns how many there are
int GetLinkCount(const SkeletonRecord& record, int part);  // of fingers and toes: per digit
LinkRole GetPartLinkRole(const SkeletonRecord& record, int part, int link);
void SplitLinkIndex(const SkeletonRecord& record, int part, int index, int* digit, int* link);
ChainRecord* GetChainRecord(SkeletonRecord& record, int part);
const ChainRecord* GetChainRecord(const SkeletonRecord& record, int part);
KeyTrack* GetPartKeyTrack(SkeletonRecord& record, int part);
const KeyTrack* GetPartKeyTrack(const SkeletonRecord& record, int part);

// The part on the other side of the body; the part itself where there is none, or none with such a link. Link
// -1 stands for any.
int GetMirrorPart(const SkeletonRecord& record, int part, int link);

// Times of the first and last key of the rig; -1, -1 without keys. True when they differ.
bool GetKeyRange(const SkeletonRecord& record, int* first, int* last);
// Of the keys in free form, else of the footsteps.
int GetMotionStartTime(const SkeletonRecord& record);
int GetMotionEndTime(const SkeletonRecord& record);

// Digits of one limb: 0 the right, 1 the left; or by part. Without arms there are no fingers.
int GetFingerCount(const SkeletonRecord& record, int arm);
int GetToeCount(const SkeletonRecord& record, int leg);
int GetDigitCount(const SkeletonRecord& record, int part);

// Twist links. Other parts have none, and nothing is set.
void SetTwistLinkCount(SkeletonRecord& record, int part, int count);
float GetTwistBias(const SkeletonRecord& record, int part);
void SetTwistBias(SkeletonRecord& record, int part, float bias);
void ResetTwistSettings(SkeletonRecord& record);

// Separate tracks.
bool GetSeparateTracks(const SkeletonRecord& record, int part);
void SetSeparateTracks(SkeletonRecord& record, int part, bool separate);  // of the part's group
bool SharesLimbTrack(const SkeletonRecord& record, int part);             // is keyed with the limb's links
// The link track that holds a link's keys. With force as if the part had separate tracks.
int GetLinkTrackIndex(const SkeletonRecord& record, int part, int link, bool force);
int GetCombinedLinkIndex(const SkeletonRecord& record, int part, int link);
// First and last combined link index of the finger that a combined link index belongs to. Other parts: the
// link itself; toes: -1, -1.
void GetLinkTrackRange(const SkeletonRecord& record, int part, int link, int* first, int* last);
int GetLinkTrackCount(const SkeletonRecord& record, int part);
// The same for a limb or chain that is about to get other numbers of links and digits.
int GetLinkTrackCountFor(const SkeletonRecord& record, int part, int links, int digits);
// The links and fingers that an arm's track keeps tangents for; returns their number. Fingers have some only
// in Euler mode.
int GetArmTrackLayout(const SkeletonRecord& record, int part, int* baseLinks, int* digits,
                      int* linksPerDigit);

// Sets of links, and of link tracks. The widening ones change those of limbs and digits only.
LinkSet GetPartLinkMask(const SkeletonRecord& record, int part);  // all links
LinkTrackSet GetPartAllLinkTracksMask(const SkeletonRecord& record, int part);
LinkTrackSet GetLimbLinkTracks(const SkeletonRecord& record, int part);  // the digits' left out
LinkTrackSet GetLimbKeyMask(const SkeletonRecord& record, int part);     // link tracks that move the limb
bool MaskHasLimbLinks(const SkeletonRecord& record, int part, LinkTrackSet mask);
void WidenToAllLimbLinks(const SkeletonRecord& record, int part, LinkTrackSet* mask);
// Also from a bit for each digit to the one link track that all digits share.
void WidenToSharedLinkTracks(const SkeletonRecord& record, int part, LinkTrackSet* mask);

// Keys of a limb, without those of its digits where these have a track of their own.
int FindLimbKeyAtOrBeforeTime(const SkeletonRecord& record, int part, int time);
int GetPrevLimbKeyIndex(const SkeletonRecord& record, int part, int key);
int GetNextLimbKeyIndex(const SkeletonRecord& record, int part, int key);

// Rotation modes. The fingers have one of their own; toes follow their leg, the neck the head, the three
// tracks of the centre of mass the turn. Null for footprints, props and unknown parts.
struct RotationPair {
    int* mode = nullptr;  // 0 quaternion, nonzero Euler
    int* order = nullptr;
};
RotationPair FindRotationPair(SkeletonRecord& record, int part);
int GetPartRotationSettings(const SkeletonRecord& record, int part, int* order);  // -1, -1: none
// -1 leaves a value as it is. True when the mode changed, or without that the order.
bool SetRotationPair(const RotationPair& pair, int mode, int order);
void ResetAllRotationModes(SkeletonRecord& record);  // to quaternions; tracks drop their tangents

// As long as it lives, every part works with quaternions. One may live within another.
class QuaternionsOnly {
  public:
    explicit QuaternionsOnly(SkeletonRecord& record);
    ~QuaternionsOnly();
    QuaternionsOnly(const QuaternionsOnly&) = delete;
    QuaternionsOnly& operator=(const QuaternionsOnly&) = delete;

  private:
    SkeletonRecord& record;
    std::vector<int> former;  // the modes; none where all were quaternions
};

}  // namespace kavel
