// Edited poses that have no keys yet.
#pragma once

#include <array>
#include <memory>
#include <optional>

#include "kavel/plugin/undo/rig_snapshot.h"

namespace kavel {

class PostMatManager;

// What extra tracks make of the sizes in the rig's records, which are kept beside it.
class ExtraSizes {
  public:
    explicit ExtraSizes(const KavMaster& master);
    void PutBack(KavMaster& master) const;

  private:
    std::shared_ptr<const PostMatManager> scales;  // null: these are the rig's own
};

// An edited pose of the present time that has no keys yet, kept while somebody asks where the rig is at other
// times: the keys couldn't bring it back. The next edit of the motion drops it.
struct PresentPose {
    explicit PresentPose(KavMaster& master);
    bool CanBeShown() const;  // extra tracks are as they were
    void Show(KavMaster& master) const;

    int time, withExtraTracks;
    bool hasExtraTracks;  // else it stays whatever is switched
    LayersCopy layers;
    ExtraSizes sizes;
};

// Which posture the rig shows: of what time, whether an edited one, and where it has seen what it follows.
// Who keeps the posture itself keeps this too.
class ShownState {
  public:
    explicit ShownState(const KavMaster& master);
    void PutBack(KavMaster& master) const;

  private:
    int time, isValid, isEdited;
    std::array<bool, 4> limbMoved;
    ExtraSizes sizes;
    std::shared_ptr<const PresentPose> presentPose;
};

// While this lives, the host's time is that of a script's edit. The user still sees the former one.
class OtherEditTime {
  public:
    explicit OtherEditTime(int shownTime);
    ~OtherEditTime();
    OtherEditTime(const OtherEditTime&) = delete;
    OtherEditTime& operator=(const OtherEditTime&) = delete;

  private:
    std::optional<int> former;
};

// Where the user is: the host's time, or the one that a script's edit has left.
int GetShownTime();

// The rig's posture isn't what the keys say.
bool ShowsEditedPose(const KavMaster& master);

// For a rig that is asked for another time than the one that it was posed at last. True when it shows its
// pose of the present time again, and needn't be posed.
bool ReturnToPresentPose(KavMaster& master, int t);

}  // namespace kavel
