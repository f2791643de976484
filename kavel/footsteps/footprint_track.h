// The footsteps of a rig: where each foot comes down, when, and what follows from that for the gait.
// Side 0 is the right foot, side 1 the left.
#pragma once

#include <vector>

#include "kavel/core/values.h"
#include "platform/host/base/bit_array.h"
#include "platform/host/base/matrix3.h"

namespace kavel {

// When one footstep is down. The side lists are the authority on sides and times.
struct StepEntry {
    int start = 0;
    int duration = 2;
    int step = 0;  // the footstep's index
};
using StepList = std::vector<StepEntry>;  // in order of start

// A change of the feet on the ground.
struct GaitTransition {
    int slot0 = 0;  // current entry of side 0
    int slot1 = 0;  // of side 1
    int time = 0;
    int length = 0;
    int support = 0;     // 0 none, 1 side 0, 2 side 1, 3 both
    int flightMark = 0;  // running or jumping
    int eventSide = 0;   // 1 when side 1 changed
    int liftOff = 0;     // 1 lift-off, 0 touch-down
};

// A stretch between two changes.
struct StepSegment {
    int time = 0;
    int flightMark = 0;
    int slot0 = 0;
    int slot1 = 0;
    int phase0 = 0;  // footstep phase of side 0: 0 touch-down, 1 on the ground, 2 lift-off, 3 in the air
    int phase1 = 0;
    int length = 0;
    int support = 0;
};

struct FootprintTrack {
    // Some footsteps are new: no motion was generated for them yet.
    bool HasInactiveFootsteps() const {
        for (int i = 0; i < count; ++i)
            if (!activeSteps.Test(i)) return true;
        return false;
    }

    void Clear();  // removes all footsteps

    int GetStartTime() const;                       // of the first step; 0 without any
    int GetEndTime() const;                         // of the last one
    bool GetTimeRange(int* start, int* end) const;  // false, and 0 to 0, without footsteps
    float GetGroundHeightAt(int time) const;        // under the footsteps, of which there are some

    // The gap after a footstep may be a free-form period, in which keys alone make the motion.
    bool IsInFreeFormPeriod(int time) const;

    int timeBase = 160;   // ticks per frame of the stored times
    int allFreeForm = 0;  // every time is in free form

    // The figure that the footsteps were made for.
    float refReach = 0;  // 1.33 x foot length + heel length
    float refHeight = 0;
    float refLegLength = 0;
    float refPelvisWidth = 0;
    float refGravity = 0;

    // One entry per footstep in each of these; all change together.
    int count = 0;
    std::vector<Point> positions;
    std::vector<float> headings;
    std::vector<float> supportHeadings;  // the body's heading while it stands on the footstep
    std::vector<signed char> sides;
    std::vector<int> sideSlots;      // place in the side's list
    std::vector<int> freeFormStart;  // free-form period after the footstep; 0, 0: none
    std::vector<int> freeFormEnd;
    std::vector<Matrix3> matrices;  // placement in host axes, with tilt
    BitArray startSelected;         // selected edges
    BitArray endSelected;
    BitArray activeSteps;    // motion was generated
    BitArray keyedSteps;     // a leg key rests on it; cleared by generation
    BitArray freeFormSteps;  // a free-form period follows

    StepList sideLists[2];
    std::vector<GaitTransition> transitions;
    std::vector<GaitTransition> savedTransitions;  // before an edit
    std::vector<StepSegment> segments;
};

}  // namespace kavel
