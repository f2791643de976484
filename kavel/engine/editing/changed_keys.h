// What a rig does after its keys were changed, so that body, feet and footsteps belong together again. Who
// changes keys tells here what happened to them.
#pragma once

#include <array>
#include <optional>
#include <vector>

class Interval;

namespace kavel {

struct FootstepSearchSettings;
struct KeyTrack;
struct LimbRecord;
struct SkeletonRecord;

// Keys that move the body or the feet were dragged in time: footsteps come and go with them.
void FollowRetimedKeys(SkeletonRecord& record, int draggedPart, const FootstepSearchSettings& search);

// Keys of the body's way were changed in place.
void FollowBodyKeys(SkeletonRecord& record);

// A leg got or lost keys: footsteps are where it stands by those that it has now. Where it was keyed it also
// settles on them.
void FollowLegKeys(SkeletonRecord& record, const FootstepSearchSettings& search,
                   std::optional<int> keyedAt = {});

// An animator gave a key another value in place. Call one of the above for the motion around it.
void NoteChangedValue(SkeletonRecord& record, int part, int key);

// A foot's key got another place, whoever changed it: it notes where that lies on the footsteps. Nothing
// happens for arms, layers, free motions, and feet that an object holds.
void StoreEditedLimbKey(SkeletonRecord& record, LimbRecord& limb, int key);

// Keys from elsewhere were pasted into a track, between these times.
void FollowPastedKeys(SkeletonRecord& record, int part, int from, int to);

// These parts got other tracks, or none. Only where the feet or their way have changed footsteps
// are found anew: all others stay as the user laid them, and so do those that have no motion yet, or whose
// body has no way any more.
void UpdateFootstepsAfterTrackEdit(SkeletonRecord& record, const FootstepSearchSettings& search,
                                   const std::vector<int>& parts);

// Keys were thinned out, and others set where the motion needs them: these lie on the footsteps as the rest.
void NoteNewKeys(SkeletonRecord& record, const std::array<KeyTrack, 2>& formerLegs,
                 const KeyTrack& formerHeights);

// The limb no longer follows its IK object, but the next one or none. No key holds it any more; without an
// object a foot is held by its footsteps again.
void LetGoOfIKObject(SkeletonRecord& record, int part, bool hasNext);

// Keys outside of that time go, and those that are out of order.
void RemoveImpossibleKeys(SkeletonRecord& record, const Interval& usable);

}  // namespace kavel
