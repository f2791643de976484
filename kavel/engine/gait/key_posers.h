// Who posed the keys of a rig on footsteps. Where its gait made them they follow other footsteps, an
// animator's stay as they are.
#pragma once

#include "kavel/engine/keys/key_track.h"
#include "platform/host/base/interval.h"

namespace kavel {

struct SkeletonRecord;

// Of a recording, or of a motion from a file, which doesn't tell.
inline bool IsNobodys(const Key& key) {
    return key.posedBy <= PosedBy::Unknown;
}

// Whether a key is a recording's. That is no pose: it only says where the part was by then. Captures mark
// their keys, which may be few. Files and older scenes don't: there a recorded part has a key in nearly every
// frame, as has one that an animator poses frame by frame.
bool IsRecorded(const KeyTrack& track, int key);

// All that time, also where the part has lost some of its keys, or got time before.
bool IsRecorded(const KeyTrack& track, const Interval& time);

// With keys in nearly every frame around it, a recording's or an animator's, a key tells the part's way
// itself: others don't follow it, and whoever changes it alone moves the part for that frame only.
bool IsKeyedFrameByFrame(const KeyTrack& track, int key);

// Whether the current posture takes a part elsewhere than its keys have it at the time. Whoever keys it as
// they show it anyway poses nothing.
bool IsPosedAnew(SkeletonRecord& record, int part, int time);

// An animator gave the key another pose.
void TellPosed(SkeletonRecord& record, int part, int key);

// Of a rig that was posed freely and has footsteps now. Who falls, lies or gets up between or behind these
// does nothing of that where he walks later.
void ForgetPosersBesideFootsteps(SkeletonRecord& record);

}  // namespace kavel
