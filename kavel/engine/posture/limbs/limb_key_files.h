// Limb keys in motion files and scenes.
#pragma once

namespace kavel {

struct LimbKeyList;
struct LimbKeyRecord;
struct LimbRecord;

// The limb tells the layout: how many angles a key has, and toes or fingers.
void WriteLimbKeyRecord(const LimbRecord& limb, const LimbKeyRecord& record);
void WriteLimbKeyList(const LimbRecord& limb, const LimbKeyList& list);

// Pivots may lie on digits that the limb doesn't have: where they were counts when the key is fitted to it.
// Older versions measured the limbs in another frame; in a layer, which holds differences, that makes no
// difference.
void ReadLimbKeyRecord(const LimbRecord& limb, LimbKeyRecord& record, bool isLayer);
// The keys only: read the track too and let the list check both. Keys of a leg that had no horse link yet get
// one, and horseLinkAdded tells so.
void ReadLimbKeyList(const LimbRecord& limb, LimbKeyList& list, bool isLayer);

}  // namespace kavel
