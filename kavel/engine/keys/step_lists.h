// When the footsteps of one side are down. A rig keeps one list for each foot; together they are the
// authority on sides and times.
//
// A foot comes down at a step's start and leaves the ground at its end, start + duration. Its last frame on
// the ground is the one before.
#pragma once

#include <algorithm>
#include <cstdint>
#include <vector>

namespace kavel {

// Times come from scripts too. Up to this limit a start and a duration can be added.
constexpr int kLatestStepTime = 1'000'000'000;
constexpr int LimitStepTime(std::int64_t time) {
    return int(std::clamp<std::int64_t>(time, -kLatestStepTime, kLatestStepTime));
}

struct StepEntry {
    int End() const { return start + duration; }

    int start = 0;
    int duration = 2;
    int step = 0;  // the footstep's index
};
using StepList = std::vector<StepEntry>;  // in order of start

// The step that holds the foot down at the time, searched from a slot on, then back from there.
bool FindSupportAt(const StepList& steps, int slot, int time, int* found);

bool StandsAt(const StepList& steps, int time);
bool StandsOrLeavesAt(const StepList& steps, int time);  // also at the end of a step

bool HasUnalignedTimes(const StepList& steps);  // some are not whole frames

// Files. A list that makes no sense sets the stream's error state and leaves no steps.
void WriteSideStepList(const StepList& steps);
void ReadSideStepList(StepList& steps);

}  // namespace kavel
