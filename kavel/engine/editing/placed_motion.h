// Each key keeps a note of where it lies on the footsteps, which goes with it when these change. Here it is
// made for keys and footsteps that came together otherwise than by an edit. Nothing happens in free form.
#pragma once

namespace kavel {

struct SkeletonRecord;

// The motion was moved or scaled as a whole, or plays in other frames.
void NoteBodyPlaces(SkeletonRecord& record);
void NotePlaces(SkeletonRecord& record);  // or the legs have other keys, too

// It was read: where the body is beside its way was stored with it.
void NoteReadKeys(SkeletonRecord& record);
// The same for a rig of a scene, whose way may be another one by now.
void NoteKeysOfScene(SkeletonRecord& record);

// Also in free form: feet that stand elsewhere now are held there.
void HoldPlacedFeet(SkeletonRecord& record);

}  // namespace kavel
