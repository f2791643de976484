// The motion of a file or scene meets the rig's figure, which may be another one than it was made for.
#pragma once

namespace kavel {

class KavMaster;
struct FormerFigure;
struct SkeletonRecord;

constexpr int kRefittedVersion = 27;  // older motion is fitted even to the same figure

// scaleAll, zeroFootHeight: as in engine/editing/other_figure.h. Limbs with IK objects need the master.
void RefitMotionToFigure(SkeletonRecord& record, const FormerFigure& former, KavMaster* master, bool scaleAll,
                         bool zeroFootHeight);

}  // namespace kavel
