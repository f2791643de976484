// The footsteps of a rig: where each foot comes down, when, and what follows from that for the gait.
// Side 0 is the right foot, side 1 the left.
//
// Footsteps lie in order of their start. Positions and headings are in engine axes, matrices in the host's.
// Whoever changed the side lists or the times calls Rebuild, which finds the gait anew.
#pragma once

#include <vector>

#include "kavel/engine/keys/step_lists.h"
#include "kavel/engine/math/values.h"
#include "platform/host/base/bit_array.h"
#include "platform/host/base/interval.h"
#include "platform/host/base/matrix3.h"

namespace kavel {

struct KeyTrack;
struct SkeletonRecord;

// A change of the feet on the ground.
struct GaitTransition {
    int slot0 = 0;  // current entry of side 0
    int slot1 = 0;  // of side 1
    int time = 0;
    int length = 0;      // up to the next transition, plus a frame
    int support = 0;     // 0 none, 1 side 0, 2 side 1, 3 both
    int flightMark = 0;  // running or jumping
    int eventSide = 0;   // 1 when side 1 changed
    int liftOff = 0;     // 1 lift-off, 0 touch-down
};

// A stretch between two changes; each transition makes one at its time and one half-way to the next.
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

// Where a leg key lies in the footsteps of its side; a key stores it in its fields of the same meaning.
struct KeyTiming {
    int index = -1;  // slot in the side's list; kind 6: the footstep
    int kind = 0;
    float fraction = 0;
    int start = 0;
    int length = 0;
};

struct FootprintTrack {
    // Storage. Every footstep has a place in all the arrays and bits below. New ones are at the origin, on no
    // list, and inactive.
    void SetCount(int footsteps);
    void Clear();                                 // no footsteps, and no gait
    void CopyFrom(const FootprintTrack& source);  // keeps refHeight. No footsteps: everything is free form
    // Sides and slots from the side lists. False, and nothing done, when these don't name each footstep once.
    bool RebuildSideIndex();

    // Times.
    StepEntry& EntryOf(int footstep) { return sideLists[int(sides[footstep])][sideSlots[footstep]]; }
    const StepEntry& EntryOf(int footstep) const {
        return sideLists[int(sides[footstep])][sideSlots[footstep]];
    }
    int GetStartTime() const;                         // of the first step; 0 without any
    int GetEndTime() const;                           // of the last one
    bool GetTimeRange(int* start, int* end) const;    // false, and 0 to 0, without footsteps
    void StoreEndTime(SkeletonRecord& record) const;  // as the end of its motion
    void RescaleTimes();                              // from timeBase to the host's ticks per frame
    // To whole frames, as footsteps made at another frame rate need it. What lasts for more than one frame
    // then does for two, and feet that were off the ground between two steps still are.
    void SnapTimes();
    void NextStartAfter(int* time) const;  // moves on to a start, as the user does from key to key
    void PrevStartBefore(int* time) const;

    // What a foot does at a time. Before a side's first footstep that one counts; of a side without footsteps
    // nothing is written.
    int GetPhaseAt(int side, int time) const;
    int GetFootstepIndexAt(int side, int time) const;  // -1: the side has none
    void GetSurroundingSteps(int side, int time, int* previousEnd, int* nextStart, int* previousStep,
                             int* nextStep) const;
    void GetStepQuad(int side, int time, int* s0, int* s1, int* s2, int* s3) const;  // the next one is s2
    void GetStepPositionAt(Point& out, int side, int time) const;
    float GetHeadingAt(int side, int time) const;  // the leg's: negative
    float GetGroundHeightAt(int time) const;       // under the footsteps; 0 without any

    // Free-form periods: gaps behind a footstep with both feet off the ground, animated by keys alone.
    bool GetFreeFormPeriod(int footstep, int* start, int* end, int* next) const;  // there is room for one
    bool IsInFreeFormPeriod(int time) const;
    bool FindFreeFormPeriodAt(int time, int* start, int* end, int* footstep, int* next) const;
    bool IsInFreeFormStep(int time) const;  // on a footstep that such a period follows
    void StoreFreeFormPeriods();
    std::vector<Interval> GetStoredFreeFormPeriods() const;
    // After footsteps came or went: gaps are free where they were before, and no others.
    void KeepFreeFormPeriods(const std::vector<Interval>& former);
    void MoveFreeFormFlags();                  // after footsteps moved in time
    int FindOppositeStep(int footstep) const;  // of the other foot, the next one if there is any; -1: none

    // Checks. A footstep lasts at least two frames, and a foot is off the ground for one before the next.
    bool IsSideListValid(const StepList& steps) const;
    bool AreSideListsValid() const { return IsSideListValid(sideLists[0]) && IsSideListValid(sideLists[1]); }
    bool HasUnalignedTimes() const;
    bool HasTouchingSteps() const;
    // A footstep of the side, down from one time to the other, can get the index.
    bool CanPlaceFootstep(int from, int to, int index, int side) const;

    // Editing. Matrices of new footsteps, the gait and the motion are left to the caller.
    bool InsertStep(int index, int side, int start, int duration, const Point& position, float heading);
    bool DeleteStep(int index);
    // When a footstep of this gait would start that goes in at the index; -1 without one before it. With
    // adjust a walker's other foot is made to stand until then.
    // Footsteps that have their motion stay as they are.
    // In jumps both feet land together unless noPairing is set.
    int ComputeNewStepStart(int index, int side, int gait, int airDuration, int groundDuration,
                            int doubleSupport, bool adjust, bool noPairing);
    void SwapFootsteps(int a, int b);  // free-form periods stay in place
    void SortByStartTime(bool all);    // or moves only footsteps with a selected edge
    void UnwrapHeadings();             // each at most half a turn from the one before
    void ZeroFirstStepHeight();        // moves all footsteps up or down

    // Copies footsteps, the first starting at 0. starts and ends are the times of each leg's keys that belong
    // to them.
    void ExtractRange(FootprintTrack& destination, int first, int last, int starts[2], int ends[2]) const;
    // This track's footsteps in place of those of base from the index on. starts: where each foot's new ones
    // begin. False when footsteps of one foot would touch.
    bool SpliceRange(const FootprintTrack& base, int index, FootprintTrack& result, int starts[2]) const;

    // Selection and state. Without such footsteps false.
    bool IsSelected(int footstep) const { return startSelected.Test(footstep) || endSelected.Test(footstep); }
    void Select(int footstep, bool on);  // both edges
    void ClearSelection();
    bool GetSelectedSpan(int* first, int* last) const;   // from the first selected one to the last
    bool GetSelectedRange(int* first, int* last) const;  // the first run of selected ones
    bool GetInactiveRange(int* first, int* last) const;
    bool HasInactiveFootsteps() const;

    // The gait. An edit that leaves it unchanged moved footsteps in time only.
    void Rebuild();
    void SaveTransitions() { savedTransitions = transitions; }
    bool TransitionsUnchanged() const;
    // Slot and footstep of the stretch at a time, and the feet on the ground.
    void FindSegmentAt(int time, int side, int* slot, int* step, int* support) const;
    void FindSegmentAtBoth(int time, int slots[2], int steps[2], int* support) const;

    // Places of keys in the gait, by which they follow the footsteps.
    void RecordKeyTransitions(KeyTrack& track) const;
    KeyTiming GetKeyTiming(int side, int time, int lastKeyTime) const;

    int timeBase = 160;   // ticks per frame of the stored times
    int allFreeForm = 0;  // every time is in free form
    // Motion is being made from them, as on level ground at height 0: nothing is posed or held yet.
    bool makesMotion = false;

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

    StepList sideLists[2];  // the authority on sides and times
    std::vector<GaitTransition> transitions;
    std::vector<GaitTransition> savedTransitions;  // before an edit
    std::vector<StepSegment> segments;
};

}  // namespace kavel
