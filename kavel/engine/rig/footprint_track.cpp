/*
 * Holds the storage of a track, its times, its checks and its selection. Data per footstep lies in
 * arrays of equal length, while start and duration lie in one list for each side. sides and
 * sideSlots lead from a footstep to its list entry, so code that adds, removes or renumbers
 * entries has to bring them up to date, usually by RebuildSideIndex. Most lookups rely on the
 * lists, and on the footsteps as a whole, being in order of time.
 */
#include "kavel/engine/rig/footprint_track.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "kavel/engine/math/scalars.h"
#include "kavel/engine/rig/footprint_geometry.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "platform/host/core/scene_time.h"

namespace kavel {

// Storage

void FootprintTrack::SetCount(int footsteps) {
    // The side lists aren't touched here; the caller has to fit them to the new count.
    count = footsteps;
    positions.resize(count);
    headings.resize(count);
    supportHeadings.resize(count);
    sides.resize(count);
    sideSlots.resize(count);
    freeFormStart.resize(count);
    freeFormEnd.resize(count);
    matrices.resize(count);
    for (BitArray* bits : {&startSelected, &endSelected, &activeSteps, &keyedSteps, &freeFormSteps})
        bits->Resize(count, true);
}

void FootprintTrack::Clear() {
    SetCount(0);
    for (StepList& steps : sideLists) steps.clear();
    transitions.clear();
    segments.clear();
}

void FootprintTrack::CopyFrom(const FootprintTrack& source) {
    if (&source == this) return;
    const float height = refHeight;
    *this = source;
    // The copy replaces everything, so the track's own refHeight is put back. An empty source
    // leaves a cleared track that is wholly in free form.
    refHeight = height;
    if (count > 0) return;
    Clear();
    allFreeForm = 1;
}

bool FootprintTrack::RebuildSideIndex() {
    // Checks everything before writing, so on false the old index is intact. Equal totals with no
    // number out of range or used twice mean that each footstep is named exactly once.
    if (sideLists[0].size() + sideLists[1].size() != size_t(count)) return false;
    std::vector<bool> named(count);
    for (const StepList& steps : sideLists)
        for (const StepEntry& entry : steps) {
            if (entry.step < 0 || entry.step >= count || named[entry.step]) return false;
            named[entry.step] = true;
        }
    for (int side = 0; side < 2; ++side)
        for (size_t slot = 0; slot < sideLists[side].size(); ++slot) {
            const int step = sideLists[side][slot].step;
            sides[step] = side;
            sideSlots[step] = int(slot);
        }
    return true;
}

// Times

int FootprintTrack::GetStartTime() const {
    const auto startOf = [](const StepList& steps) { return steps.front().start; };
    if (sideLists[0].empty() && sideLists[1].empty()) return 0;
    if (sideLists[0].empty()) return startOf(sideLists[1]);
    if (sideLists[1].empty()) return startOf(sideLists[0]);
    return std::min(startOf(sideLists[0]), startOf(sideLists[1]));
}

int FootprintTrack::GetEndTime() const {
    // Starts from zero, so the end is never negative, and zero if there are no footsteps.
    int end = 0;
    for (const StepList& steps : sideLists)
        if (!steps.empty()) end = std::max(end, steps.back().End());
    return end;
}

bool FootprintTrack::GetTimeRange(int* start, int* end) const {
    *start = count ? GetStartTime() : 0;
    *end = count ? GetEndTime() : 0;
    return count != 0;
}

void FootprintTrack::StoreEndTime(SkeletonRecord& record) const {
    // Stored in the unit of the footstep times, without dividing by the ticks per frame.
    record.motionEndFrame = GetEndTime();
}

void FootprintTrack::RescaleTimes() {
    constexpr int kDefaultTimeBase = 160;
    const int from = timeBase > 0 ? timeBase : kDefaultTimeBase;
    const int to = GetTicksPerFrame();
    if (count == 0 || from == to) return;
    for (StepList& steps : sideLists)
        for (StepEntry& entry : steps) {
            // Divides first, which keeps the frame number and drops a remainder: 850 at 160 ticks
            // per frame is frame 5, and 960 at 192. timeBase isn't updated here, so a second call
            // would scale again.
            entry.start = entry.start / from * to;
            entry.duration = entry.duration / from * to;
        }
}

void FootprintTrack::NextStartAfter(int* time) const {
    // The first hit is the nearest only because footsteps are ordered by start. Without a later
    // one the time stays as it is.
    for (int i = 0; i < count; ++i)
        if (EntryOf(i).start > *time) {
            *time = EntryOf(i).start;
            return;
        }
}

void FootprintTrack::PrevStartBefore(int* time) const {
    int started = 0;
    while (started < count && EntryOf(started).start <= *time) ++started;
    if (started == 0) return;
    const StepEntry& current = EntryOf(started - 1);
    // Well within a step this goes to the start of the footstep before; in its last frame or in
    // the air, to its own start. With steps 0 to 600 and 800 to 1400 and frames of 160, time 1000
    // gives 0 and 1300 gives 800.
    const bool isOnStep = *time < current.End() - GetTicksPerFrame();
    *time = current.start;
    if (!isOnStep || started < 2) return;
    *time = EntryOf(started - 2).start;
    // Both feet came down together.
    if (*time == current.start && started >= 3) *time = EntryOf(started - 3).start;
}

// Checks

bool FootprintTrack::IsSideListValid(const StepList& steps) const {
    const int frame = GetTicksPerFrame();
    for (size_t i = 0; i < steps.size(); ++i) {
        if (steps[i].start < 0 || steps[i].duration < 2 * frame) return false;
        // One tick less than a frame is enough between steps: behind an end at 1000, with frames
        // of 160, the next may start at 1159.
        if (i > 0 && steps[i].start < steps[i - 1].End() + frame - 1) return false;
    }
    return true;
}

bool FootprintTrack::HasUnalignedTimes() const {
    return kavel::HasUnalignedTimes(sideLists[1]) || kavel::HasUnalignedTimes(sideLists[0]);
}

bool FootprintTrack::HasTouchingSteps() const {
    return std::any_of(std::begin(sideLists), std::end(sideLists), [](const StepList& steps) {
        return std::adjacent_find(steps.begin(), steps.end(), [](const StepEntry& a, const StepEntry& b) {
                   return a.End() >= b.start;
               }) != steps.end();
    });
}

bool FootprintTrack::CanPlaceFootstep(int from, int to, int index, int side) const {
    if (count == 0) return true;
    const StepList& steps = sideLists[side];
    // Behind the last footstep any start after the end of this side's last step will do, without
    // the air asked for below.
    if (index < 0 || index >= count) return steps.empty() || from > steps.back().End();
    if (EntryOf(index).start <= from) return false;
    const int frame = GetTicksPerFrame();
    const int air = frame - 1;  // the foot leaves the ground before it comes down again
    return std::none_of(steps.begin(), steps.end(), [&](const StepEntry& step) {
        // With frames of 160 and a step from 1000 to 1600, the new one has to end by 840 or start
        // from 1759 on.
        return from < step.End() + air && step.start <= to + air;
    });
}

// Headings and heights

void FootprintTrack::UnwrapHeadings() {
    // Must come before the loops, which would never end for an infinite heading. Afterwards
    // neighbours differ by half a turn at most: 170 and -170 degrees become 170 and 190.
    for (float& heading : headings) heading = std::isfinite(heading) ? std::remainder(heading, kTwoPi) : 0;
    for (int i = 0; i + 1 < count; ++i) {
        while (headings[i + 1] - headings[i] > kPi) headings[i + 1] -= kTwoPi;
        while (headings[i] - headings[i + 1] > kPi) headings[i + 1] += kTwoPi;
    }
}

void FootprintTrack::ZeroFirstStepHeight() {
    const float height = GetStartHeight(*this);
    for (Point& position : positions) position.y -= height;
    // The matrices hold the height too. Rebuilding them, rather than setting them, keeps their
    // tilt.
    RebuildFootstepMatrices(*this);
}

// Selection and state

void FootprintTrack::Select(int footstep, bool on) {
    for (BitArray* edges : {&startSelected, &endSelected}) on ? edges->Set(footstep) : edges->Clear(footstep);
}

void FootprintTrack::ClearSelection() {
    startSelected.ClearAll();
    endSelected.ClearAll();
}

// The span reaches from the first to the last selected footstep, gaps included: 1, 2 and 5 give 1
// to 5. GetSelectedRange stops at the first gap and gives 1 to 2.
bool FootprintTrack::GetSelectedSpan(int* first, int* last) const {
    *first = *last = -1;
    for (int i = 0; i < count; ++i) {
        if (!IsSelected(i)) continue;
        if (*first < 0) *first = i;
        *last = i;
    }
    return *first >= 0;
}

bool FootprintTrack::GetSelectedRange(int* first, int* last) const {
    *first = 0;
    while (*first < count && !IsSelected(*first)) ++*first;
    *last = *first;
    while (*last < count && IsSelected(*last)) ++*last;
    // last stood one behind the run. With nothing selected, first ends up as count and last as
    // count - 1.
    --*last;
    return *first < count;
}

// Active footsteps may lie between the two, as with GetSelectedSpan; both are -1 if there is no
// inactive one.
bool FootprintTrack::GetInactiveRange(int* first, int* last) const {
    *first = *last = -1;
    for (int i = 0; i < count; ++i) {
        if (activeSteps.Test(i)) continue;
        if (*first < 0) *first = i;
        *last = i;
    }
    return *first >= 0;
}

bool FootprintTrack::HasInactiveFootsteps() const {
    return activeSteps.CountSet() < count;
}

}  // namespace kavel
