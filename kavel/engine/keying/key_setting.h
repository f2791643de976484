// Makes keys from a part's current posture, and removes them. The motion follows. Every edit that keys
// a posture ends here.
//
// Before a posture is keyed it must be the evaluated or edited one, with forward kinematics run. After the
// update of footstep motion, or of a prop's offsets, the current posture is another one: who keys several
// parts puts it back in between.
#pragma once

#include <functional>
#include <vector>

#include "kavel/engine/gait/part_key_change.h"
#include "kavel/engine/keys/changed_times.h"
#include "kavel/engine/keys/number_set.h"

namespace kavel {

struct SkeletonRecord;

// The mask names link tracks of the part's track. True when a key was inserted or removed; false when one was
// replaced or nothing was done. In free form and with SetKeyOnly a replaced key counts as well.
bool SetPartKeyAtTime(SkeletonRecord& record, int part, int time, int setting, LinkTrackSet linkTracks);

struct ChangedKeys {
    int part;
    LinkTrackSet linkTracks;
    ChangedTimes times;
};

// Many keys that are set or removed one after the other. What depends on them, such as the motion on
// footsteps, follows all of them when this goes: else each key takes the time of a long motion. The posture
// is another one then.
class KeysSetTogether {
  public:
    explicit KeysSetTogether(SkeletonRecord& record);
    ~KeysSetTogether();
    KeysSetTogether(const KeysSetTogether&) = delete;
    KeysSetTogether& operator=(const KeysSetTogether&) = delete;

    static KeysSetTogether* FindOf(const SkeletonRecord& record);  // null: each is followed at once
    void Add(int part, LinkTrackSet linkTracks, int time);
    // What else is done for the keys of a part, in the end. The same for all of them.
    using FollowUp = std::function<void(const ChangedTimes&)>;
    void AddFollowUp(int part, int time, FollowUp followUp);

  private:
    struct FollowedKeys {
        int part;
        FollowUp followUp;
        ChangedTimes times;
    };

    SkeletonRecord& record;
    KeysSetTogether* const outer;
    std::vector<ChangedKeys> changed;
    std::vector<FollowedKeys> followed;
    static inline KeysSetTogether* innermost = nullptr;
};

// Values or interpolation of a key that moves the body were changed in place: the motion on footsteps
// follows.
void FollowBodyKey(SkeletonRecord& record, int part, int key, LinkTrackSet linkTracks);

// An animator set a new key by hand. That holds the pose also where it is as it was: he may pose the part
// beside it before or later. Legs and the body itself go on following their footsteps, but in a long stand
// the body stays as high as it is.
void TellHeld(SkeletonRecord& record, int part, int time);

}  // namespace kavel
