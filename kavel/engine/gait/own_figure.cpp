/*
 * Sets aside structure and posture of a record in figure mode, and copies them back on
 * destruction.
 */
#include "kavel/engine/gait/own_figure.h"

#include "kavel/engine/rig/skeleton_copies.h"
#include "kavel/engine/rig/skeleton_record.h"

namespace kavel {

KeptFigure::KeptFigure(SkeletonRecord& record) : record(record) {
    if (!record.figureMode) return;
    figure = std::make_unique<SkeletonRecord>(true, false);
    CopyStructureAndPosture(*figure, record, true);
}

KeptFigure::~KeptFigure() {
    // Null unless figure mode was on at construction: changes then stay.
    if (figure) CopyStructureAndPosture(record, *figure, true);
}

}  // namespace kavel
