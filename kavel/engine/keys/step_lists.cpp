/*
 * Tells whether a foot is down at a time, and carries step lists to and from record files. The
 * queries leave a list as it is; writer and reader share one order of fields and must change
 * together.
 */
#include "kavel/engine/keys/step_lists.h"

#include <algorithm>
#include <string>

#include "kavel/engine/keys/record_io.h"
#include "platform/host/core/scene_time.h"

namespace kavel {

// Forward, a step counts from its start until before its last frame; backward, from after its
// start through that frame. With frames of 10 ticks, a step from 0 to 50 has its last frame at 40:
// at time 40 a following step that is already down wins, else the way back finds this one. Without
// a hit *found stays untouched.
bool FindSupportAt(const StepList& steps, int slot, int time, int* found) {
    const auto lastFrame = [&](int i) { return steps[i].End() - GetTicksPerFrame(); };
    const int count = int(steps.size());
    if (slot < 0 || slot >= count) return false;
    for (int i = slot; i < count && steps[i].start <= time; ++i)
        if (lastFrame(i) > time) {
            *found = i;
            return true;
        }
    for (int i = slot; i >= 0 && lastFrame(i) >= time; --i)
        if (steps[i].start < time) {
            *found = i;
            return true;
        }
    return false;
}

bool StandsAt(const StepList& steps, int time) {
    return std::ranges::any_of(
        steps, [time](const StepEntry& step) { return step.start <= time && time < step.End(); });
}

bool StandsOrLeavesAt(const StepList& steps, int time) {
    return std::ranges::any_of(
        steps, [time](const StepEntry& step) { return step.start <= time && time <= step.End(); });
}

// Negative times work too: -5 % 10 is -5, not 0.
bool HasUnalignedTimes(const StepList& steps) {
    const int frame = GetTicksPerFrame();
    return std::any_of(steps.begin(), steps.end(), [frame](const StepEntry& entry) {
        return entry.start % frame != 0 || entry.duration % frame != 0;
    });
}

void WriteSideStepList(const StepList& steps) {
    RecordWriteInt(int(steps.size()));
    for (size_t i = 0; i < steps.size(); ++i) {
        RecordWriteString(("step" + std::to_string(i)).c_str());
        RecordWriteInt(steps[i].start);
        RecordWriteInt(steps[i].duration);
        RecordWriteInt(steps[i].step);
    }
}

void ReadSideStepList(StepList& steps) {
    ReadRecords(steps, RecordReadCount(), [](StepEntry& entry) {
        char label[20];
        RecordReadString(label, sizeof label);
        RecordReadInt(&entry.start);
        RecordReadInt(&entry.duration);
        RecordReadInt(&entry.step);
        // What clamping changes is out of range. Within it End() reaches 2,000,000,000 at most,
        // which fits an int.
        if (entry.start != LimitStepTime(entry.start) || entry.duration != LimitStepTime(entry.duration))
            RefuseRecords();
    });
}

}  // namespace kavel
