// Where a foot in the air is, between the place that it was keyed at and the one where its footsteps take it.
#pragma once

#include "kavel/engine/math/values.h"

namespace kavel {

struct LimbKeyRecord;
struct LimbRecord;
struct SkeletonRecord;

// Where the leg begins by itself: an extra track that moves that takes a free foot along.
Matrix GetBaseOfFreeFoot(const SkeletonRecord& record, const LimbRecord& leg);

// How far a foot that was keyed near the ground follows its footsteps.
float GetFootstepWeight(const SkeletonRecord& record, int side, const LimbKeyRecord& key, int time);

// The ankle of a free key in the leg's space: between where it was keyed and onFootsteps, which is in the
// world. It always starts from there, so that a footstep that is moved back takes the foot back.
Point PlaceFreeFoot(const SkeletonRecord& record, const LimbRecord& leg, int side, const LimbKeyRecord& key,
                    int time, const Point& onFootsteps);

}  // namespace kavel
