// Which point of a foot touches the ground: the lowest one of its toes and the two corners of its heel.
#pragma once

#include "kavel/engine/math/values.h"

namespace kavel {

struct FootContact;
struct LimbRecord;

// Of a foot that comes down. Both offsets are relative to the footstep: the point of contact, and from there
// the ankle.
void FindFootContactPoint(LimbRecord& leg, Point& ankleOffset, Point& contactOffset, FootContact& contact,
                          int time);

// Of a foot on the ground: the point stays in place, or the foot rolls onto another one. The translation of
// the foot's world matrix becomes the ankle's place. True when the point stayed.
bool TrackFootContactPoint(LimbRecord& leg, FootContact& contact, int time);

}  // namespace kavel
