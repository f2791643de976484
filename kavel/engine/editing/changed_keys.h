// What a rig does after its keys were changed, so that body, feet and footsteps belong together again. Who
// changes keys tells here what happened to them.
#pragma once

#include <array>
#include <optional>

namespace kavel {

struct FootstepSearchSettings;
struct KeyTrack;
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

// Keys from elsewhere were pasted into a track, between these times.
void FollowPastedKeys(SkeletonRecord& record, int part, int from, int to);

// Keys were thinned out, and others set where the motion needs them: these lie on the footsteps as the rest.
void NoteNewKeys(SkeletonRecord& record, const std::array<KeyTrack, 2>& formerLegs,
                 const KeyTrack& formerHeights);

}  // namespace kavel
