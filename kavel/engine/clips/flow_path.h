// The path of a rig whose motion is put together from clips: where its centre of mass is at each frame, and
// how it is turned. Times count from the start of the path. Engine axes.
#pragma once

#include <vector>

#include "kavel/engine/math/values.h"

namespace kavel {

struct FlowPathSample;
struct SkeletonRecord;

// Between two frames the path is straight; before the first and after the last one it stands. Without samples
// the position is the origin, and no rotation is written.
Point GetFlowPathPosition(const SkeletonRecord& record, int time);
Point GetFlowPathPositionXZ(const SkeletonRecord& record, int time);  // on the ground
Point GetFlowPathVelocity(const SkeletonRecord& record, int time);    // travel of the last frame
void GetFlowPathRotation(const SkeletonRecord& record, int time, Rotation& out);
bool IsFlowPathNearlyStill(SkeletonRecord& record, int time);  // for 20 frames now

// Signed, about the vertical: from b to a, and from the first time to the second.
float GetHeadingChange(const Rotation& a, const Rotation& b);
float GetFlowPathHeadingChange(const SkeletonRecord& record, int from, int to);

// Sets the sample of a frame; the path grows as far.
void StoreFlowSample(SkeletonRecord& record, int frame, const Vec& position, const Rotation& rotation);

void AlignFlowSampleRotations(SkeletonRecord& record);  // each in the hemisphere of the one before
void StampFlowSampleTimes(SkeletonRecord& record);      // one frame apart
void RestampFlowSampleTimesAfter(SkeletonRecord& record, int index);

// Moves the path from one time after another on, by offsets that are so many ticks apart, and all behind by
// the last one. A long path isn't gone through for each of them: what lies behind takes its way when it is
// reached, or with Finish.
class FlowPathShifts {
  public:
    explicit FlowPathShifts(SkeletonRecord& record) : record(record) {}
    void Reach(int time);  // the path is right up to there, and a frame further
    void Shift(int time, const std::vector<Point>& offsets, double apart);
    void Finish();

  private:
    void ReachFrame(int count);

    SkeletonRecord& record;
    int reached = 0;  // so many samples are where they belong
    Point way;        // of those behind them
};

}  // namespace kavel
