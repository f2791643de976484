// Keys that hold the poses of parts where the motion beside them is made anew, or goes.
#pragma once

#include <vector>

namespace kavel {

class KavMaster;
struct SkeletonRecord;

// So that a part moves as before up to the time when keys behind it go.
void KeyAllPartsAt(KavMaster& master, int time);

// So that hands that hold on at both ends of new footsteps do so before and behind them.
void KeyHeldHands(KavMaster& master, int time);

// Parts that have no keys from a time on stay as they are, and hands hold on, until new footsteps move them.
class LastPoses {
  public:
    LastPoses(KavMaster& master, int time);
    ~LastPoses();
    LastPoses(const LastPoses&) = delete;
    LastPoses& operator=(const LastPoses&) = delete;

  private:
    SkeletonRecord& record;
    const int time;
    std::vector<int> parts;
};

}  // namespace kavel
