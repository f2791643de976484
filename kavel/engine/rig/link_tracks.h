// Keeps the tracks in line with the structure. A track holds tangents for each link and, where links have
// keys of their own, a link track for each; what belongs to links that stay moves to their new places.
//
// Tangents of an arm's track: its links, then finger by finger. Link tracks of a limb: its links, then one
// for each digit, or one for all digits where these are not separate. A leg's foot is always its last link,
// so that a horse link shifts it by one. In the head's track the head follows the neck's links.
#pragma once

namespace kavel {

struct LimbKeyList;
struct SkeletonRecord;

// Tangents.
void ResizePartTrackToStructure(SkeletonRecord& record, int part);
void ResizeAllTracksToStructure(SkeletonRecord& record);

// Link tracks. Keys that are left in none are deleted.
void SyncLinkTrackCounts(SkeletonRecord& record);
void SyncChangedLinkTrackCounts(
    SkeletonRecord& record);  // the same for keys that fit their tracks, as after a load
// Before the number of leg links changes. Keys of a link that goes are deleted.
void ResizeLegLinkTracks(SkeletonRecord& record, int legLinkCount);
void FitLegLinkTracks(LimbKeyList& keys, int formerLinks, int links);  // of one leg

void CopySeparateTracksSettings(SkeletonRecord& destination, const SkeletonRecord& source);
void ClearAllSeparateTracks(SkeletonRecord& record);

// Links of a limb that moves as a whole must be keyed together. The limit is the last link track that shares
// a key's time and selection with the one given; -1: none does.
int GetLinkKeySyncLimit(const SkeletonRecord& record, int key, int part, int linkTrack);
void PropagateLinkKeyTime(SkeletonRecord& record, int key, int part, int linkTrack, bool alsoSelected);
void PropagateLinkKeySelection(SkeletonRecord& record, int key, int part, int linkTrack);

}  // namespace kavel
