// The motion of a file or scene meets the rig's figure, which may be another one than it was made for.
#pragma once

#include "kavel/engine/editing/other_figure.h"

namespace kavel {

class KavMaster;
struct FormerFigure;
struct SkeletonRecord;

// The former figure is stored as the file has it, before the record gets its own.
const FormerFigure& StoreFormerFigure(const SkeletonRecord& record);
// scaleAll, zeroFootHeight: as for the motions of engine/editing/other_figure.h. force: also if nothing measurable
// changed. Limbs with IK objects need the master.
void RefitMotionToFigure(SkeletonRecord& record, KavMaster* master, bool scaleAll, bool zeroFootHeight,
                         bool force);

}  // namespace kavel
