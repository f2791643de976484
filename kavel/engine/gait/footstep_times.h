// The times of a rig's footsteps: what a range of them covers, and whole frames.
#pragma once

#include <climits>
#include <optional>
#include <vector>

namespace kavel {

struct FootprintTrack;
struct Key;
struct KeyTrack;
struct SkeletonRecord;

// By their places in the track.
struct FootstepRow {
    int first, last;
};

// With the steps of each foot up to the footsteps around the range: from the end of the step before to the
// start of the one behind it. Without a valid range all footsteps.
void GetFootstepRangeTimes(const SkeletonRecord& record, int first, int last, int* start, int* end);

// Of the footsteps from first to last: one may end before another that began earlier.
int GetLatestEnd(const FootprintTrack& track, int first, int last);

// With the neighbours that overlap the range. Without a valid range the whole motion.
void GetFootstepSpanTimes(const SkeletonRecord& record, int first, int last, int* start, int* end);

// Whether a foot that begins in the air does so for a moment only. It stands from the beginning then: in a
// few frames it would drop.
bool LandsAMomentLater(const FootprintTrack& track, int side);

// When the saved transitions happen now, by the side lists. Where feet changed their order, the first of them
// takes the first time: the body goes through its poses as it did.
constexpr int kGoneTransition = INT_MIN;                             // its footstep is gone
int GetTransitionTime(const FootprintTrack& track, int transition);  // as its own feet have it
std::vector<int> GetTransitionTimes(const FootprintTrack& track);

// Where times among the saved transitions lie among the footsteps now. Landings and lift-offs that come to
// coincide leave no time between them: what lay there goes on between those around them, and comes back with
// the footsteps.
class RetimedFootsteps {
  public:
    explicit RetimedFootsteps(const FootprintTrack& track);
    int TimeOf(double formerTime) const;

  private:
    struct Event {  // a foot lands or is lifted
        int former, now;
    };
    std::vector<Event> events;  // each later than the one before, formerly and now
};

}  // namespace kavel
