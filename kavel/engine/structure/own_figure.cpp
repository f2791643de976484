#include "kavel/engine/structure/own_figure.h"

#include "kavel/engine/rig/skeleton_copies.h"
#include "kavel/engine/rig/skeleton_record.h"

namespace kavel {

KeptFigure::KeptFigure(SkeletonRecord& record) : record(record) {
    if (!record.figureMode) return;
    figure = std::make_unique<SkeletonRecord>(true, false);
    CopyStructureAndPosture(*figure, record, true);
}

KeptFigure::~KeptFigure() {
    if (!figure) return;
    figure->freeForm = record.freeForm;  // without its footsteps the motion goes on in free form
    figure->footsteps.allFreeForm = record.footsteps.allFreeForm;
    CopyStructureAndPosture(record, *figure, true);
}

}  // namespace kavel
