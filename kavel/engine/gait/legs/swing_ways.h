// Feet go from one footstep to the next without a detour, and at an even pace. So they do in every gait; an
// animator may let them kick or stamp on the way, and that stays. Where an edit of the footsteps leads
// another one astray, as its keys belonged to steps that are gone, these have lost their meaning there.
#pragma once

#include <array>
#include <optional>
#include <vector>

#include "kavel/engine/keys/key_track.h"
#include "kavel/engine/math/vectors.h"

namespace kavel {

struct FootprintTrack;
struct LimbKeyList;
struct LimbKeyRecord;
struct SkeletonRecord;

// Recordings and motions from files don't tell who posed a foot. Where it was keyed on its way, from the hip
// and from its footsteps, stays known while these move. Farther up, aside or ahead of both it goes in no
// gait.
bool IsFarFromWay(const LimbKeyRecord& key);

// By their places in the track.
struct FootstepRow {
    int first, last;
};

// To these footsteps the way is another one now: feet went astray, or have much less time for it.
struct NewWays {
    FootstepRow footsteps;
    std::array<bool, 2> sides;  // whose
    bool closesGap = false;     // footsteps that lay in between are gone
};

class SwingWays {
  public:
    // As they are before the keys follow these footsteps, which were edited.
    static SwingWays ToEdited(SkeletonRecord& record, const FootstepRow& footsteps);
    // As the feet go at those times before there is motion for these footsteps.
    static SwingWays ToNew(SkeletonRecord& record, const FootstepRow& footsteps);
    // After leg keys were dragged to these times, and footsteps got other times by that. Poses that were
    // dragged belong where they are now.
    static SwingWays ToRetimed(const SkeletonRecord& record, const FootprintTrack& former,
                               const std::array<std::vector<int>, 2>& draggedTo);

    // Where strides were cut out before these footsteps, by side and slot: poses that are left there have the
    // time that they had.
    void KeepPosesBefore(SkeletonRecord& record, const std::array<int, 2>& nextSteps);

    // After the edit. Swings that lead astray lose their keys: RenewLostSwings makes them anew.
    std::optional<NewWays> LeaveWaysAstray(SkeletonRecord& record) const;

  private:
    // Of a foot between two of its footsteps, in leg lengths.
    struct Way {
        double detour = 0;
        double haste = 0;    // in a thirtieth of a second: how much faster than twice the speed that it needs
        double length = 0;   // straight
        double aside = 0;    // of its straight way, and of the hip's
        double highest = 0;  // over the ground that it leaves, and towards the hip
        double steepest = 0;  // up or down, in a thirtieth of a second
        int duration = 0;
        int toPoses = 0;       // the shortest time for a way to an animator's pose, or on from there
        bool isPosed = false;  // freely, where other footsteps may have been
    };
    struct Swing {
        int start, end;
    };

    SwingWays(const SkeletonRecord& record, const FootstepRow& footsteps);
    static Way Measure(SkeletonRecord& record, int side, const Swing& swing);
    static std::vector<Vec> GetWay(SkeletonRecord& record, int side, const Swing& swing);
    std::array<std::vector<bool>, 2> FindUnlikeNew(SkeletonRecord& record) const;
    static bool IsAsBefore(const Way& now, int duration, const Way& was);
    static bool IsAstray(const Way& now, const Way& was, PosedBy poser);
    static bool Kicks(const Way& now, int duration, const Way& was);
    static void DeleteKeysBetween(LimbKeyList& keys, const Swing& swing);
    void LeaveLastWayAstray(SkeletonRecord& record, int side) const;
    bool IsAround(const SkeletonRecord& record, int side, int slot) const;

    FootstepRow around = {};
    std::array<std::vector<bool>, 2> stays;  // by side and slot, whatever lies around
    std::array<std::vector<Way>, 2> former;  // by side, and by the slot of the footstep that the foot leaves
};

}  // namespace kavel
