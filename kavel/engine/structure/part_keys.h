// Keys of a body part, whatever kind of list holds them.
#pragma once

#include "kavel/engine/math/values.h"

namespace kavel {

struct NewKeys;
struct SkeletonRecord;

// The angles that curves show for a link of a key; the height of the vertical track three times, and the
// place on the ground of the horizontal one. False, and nothing written, where there are none.
bool GetKeyEulerValue(const SkeletonRecord& record, int key, int part, int link, EulerAngles& out);

// Makes the angles of the part's current pose follow its rotations, running on from the key before the time.
void RefreshPartEulerValues(SkeletonRecord& record, int part, int time);
void RefreshKeyEulerValues(SkeletonRecord& record, int part, const NewKeys& newKeys);  // of all its keys

// By time; of several keys at one time one stays, a selected one if there is any. Props are left alone.
void SortPartKeys(SkeletonRecord& record, int part);

// Exaggerates the tail's selected keys, or takes them back. Component 0 to 2: one of the angles of each link.
void ScaleSelectedTailKeys(SkeletonRecord& record, float factor, int component);

// Deletes the keys of a link, with those of the links that are keyed together with it. Of the footprints: all
// footsteps and all keys of the rig.
void ClearPartAnimation(SkeletonRecord& record, int part, int link);

// Props are left alone.
void DeleteKeysOutside(SkeletonRecord& record, int start, int end);
// Deletes keys that lie at one time with their neighbour and, in footstep mode, those outside the footsteps'
// time. Props are left alone.
void DeleteInvalidKeys(SkeletonRecord& record);

// The first part whose keys are out of order or, in footstep mode, at a negative time. -1, -1 without any.
bool FindUnorderedKeys(const SkeletonRecord& record, int* part, int* key);

// Start and end of the motion: of the footsteps, in free form of the keys.
void UpdateMotionRange(SkeletonRecord& record);

// Every key's rotations in the hemisphere of the key before, in all parts.
void MakeRotationsContinuous(SkeletonRecord& record);

}  // namespace kavel
