// Sets or removes one key of one part. The motion doesn't follow it: whoever makes motion does that in the
// end.
//
// Before a posture is keyed it must be the evaluated or edited one, with forward kinematics run.
#pragma once

#include <optional>

#include "kavel/engine/keys/number_set.h"

namespace kavel {

struct SkeletonRecord;

enum KeySetting : int {
    SetKeyAndUpdate = 0,  // replaces the key at the time, or inserts one
    RemoveKey = 1,        // evaluates the posture at the time first
    // For callers that change many keys and bring the motion up to date themselves: also keys beside this one
    // and its place on the footsteps stay as they are.
    SetKeyOnly = 2,
    RemoveKeyOnly = 3
};

struct ChangedKey {
    bool isReplaced;          // else it was inserted or removed
    LinkTrackSet linkTracks;  // with those that are keyed together with the given ones
};

// Nothing when there is no such key to remove, or its time is locked.
std::optional<ChangedKey> ChangePartKey(SkeletonRecord& record, int part, int time, int setting,
                                        LinkTrackSet linkTracks);

// While it is set, new keys of the body's height keep the dynamics blend that the rig has.
inline int KeepVerticalBlendOnKey = 0;

}  // namespace kavel
