// Motion that is fitted to a figure other than the one it was made for. The footsteps keep the measures of
// that one.
#pragma once

namespace kavel {

class KavMaster;
struct SkeletonRecord;

// The legs as they are now, to be stored before the figure changes. Heights of the ankles are measured with
// them.
void StoreFormerLegs(const SkeletonRecord& record);

// scaleAll: whole positions follow the figure, else only what concerns the legs. zeroFootHeight: the feet
// come down to the ground. force: also if nothing measurable changed. Limbs with IK objects need the master.
void RefitMotionToFigure(SkeletonRecord& record, KavMaster* master, bool scaleAll, bool zeroFootHeight,
                         bool force);

}  // namespace kavel
