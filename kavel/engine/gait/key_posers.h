// Who posed the keys of a rig on footsteps. Where its gait made them they follow other footsteps, an
// animator's stay as they are.
#pragma once

#include "kavel/engine/keys/key_track.h"
#include "platform/host/base/interval.h"

namespace kavel {

struct SkeletonRecord;

inline bool IsNobodys(const Key& key) {
    return key.posedBy <= PosedBy::Unknown;
}

// Whether a key is the animator's. Where nobody has told, its pose has to tell it.
template <typename Guess>
bool IsOwn(const Key& key, const Guess& looksPosed) {
    return IsNobodys(key) ? looksPosed() : key.posedBy == PosedBy::Animator;
}

// A recorded part has a key in nearly every frame.
bool IsRecorded(const KeyTrack& track, int key);

// All that time. Its keys are no poses: each only says where the part was by then. That holds also where it
// has lost some, or got time before. Where the body's path is a recording's, they may be few.
bool IsRecorded(const SkeletonRecord& record, const KeyTrack& track, const Interval& time);

// Whether the current posture takes a part elsewhere than its keys have it at the time. Whoever keys it as
// they show it anyway poses nothing.
bool IsPosedAnew(SkeletonRecord& record, int part, int time);

// An animator gave the key another pose.
void TellPosed(SkeletonRecord& record, int part, int key);

// An animator set a new key by hand. That holds the pose also where it is as it was: he may pose the part
// beside it before or later. Legs and the body itself go on following their footsteps.
void TellHeld(SkeletonRecord& record, int part, int time);

// No animator posed what somebody did.
void TellRecorded(SkeletonRecord& record);

// Of a motion from a file.
void ForgetPosers(SkeletonRecord& record);

// Of a rig that was posed freely and has footsteps now. Who falls, lies or gets up between or behind these
// does nothing of that where he walks later.
void ForgetPosersBesideFootsteps(SkeletonRecord& record);

}  // namespace kavel
