// Values at given times become keys of the rig, or change those that are there. The values are those that
// curves show. Keys never move in time.
//
// Each write is a step of its own that can be undone, or part of the open hold.
#pragma once

#include <optional>
#include <vector>

#include "kavel/engine/keys/changed_times.h"
#include "kavel/plugin/undo/rig_undo.h"

struct Point3;
struct Quat;

namespace kavel {

class KavSlaveControl;

// `create`: a key is set where there is none; else nothing changes there.
void SetRotationKeyAtTime(int t, const Quat& rotation, KavSlaveControl& track, bool create = true);
// Angles in degrees, or the position of the centre of mass. `add`: to what the key has.
void SetValueKeyAtTime(int t, const Point3& value, KavSlaveControl& track, bool create = true,
                       bool add = false);

// Many keys of one track. Everybody hears of them when the writer goes.
class KeyWriter {
  public:
    explicit KeyWriter(KavSlaveControl& track) : track(track) {}
    ~KeyWriter();
    KeyWriter(const KeyWriter&) = delete;
    KeyWriter& operator=(const KeyWriter&) = delete;

    // Keys that change nothing, where there are none and the footsteps and the layer allow it.
    void AddKeys(const std::vector<int>& times);

    // Into the key at the time; without one, or for what the track doesn't have, nothing happens.
    void WriteRotation(int t, const Quat& rotation);
    void WriteAngles(int t, const Point3& degrees, bool add);
    void WritePosition(int t, const Point3& place, bool add);

  private:
    template <typename Change>
    void ChangeKey(int t, Change change);
    void Begin();

    KavSlaveControl& track;
    std::optional<RigEdit> step;
    ChangedTimes written;
};

}  // namespace kavel
