// Sizes of the figure as a whole.
#include <algorithm>
#include <cmath>

#include "kavel/engine/math/scalars.h"
#include "kavel/engine/math/vectors.h"
#include "kavel/engine/posture/forward_kinematics.h"
#include "kavel/engine/posture/limbs/limb_kinematics.h"
#include "kavel/engine/posture/link_transforms.h"
#include "kavel/engine/posture/posture_evaluation.h"
#include "kavel/engine/rig/skeleton_copies.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/engine/rig/structure_params.h"
#include "kavel/figure/resources.h"
#include "kavel/figure/whole_figure.h"
#include "kavel/plugin/controllers/part_controls.h"
#include "kavel/plugin/transforms/link_resizing.h"
#include "kavel/plugin/transforms/node_object_scales.h"
#include "kavel/plugin/transforms/post_mat_manager.h"
#include "kavel/plugin/undo/rig_undo.h"
#include "kavel/ui/page_controls.h"

namespace kavel {
namespace {

// Keeps the shared structureParams and the spinners of both structure pages on the same number, so
// a page that reads the parameters later does not bring back an older height.
void ShowHeight(float height) {
    structureParams.height = height;
    for (MotionPage page : {PageCreationStructure, PageFigureStructure})
        ShowSpinner(page, structure_page::HeightSpinner, height);
}

// Prefers the controller on the node of part Horizontal, link 0. Only if that node has none does
// the master itself send the change message, for all time and all parts.
void TellFigureChanged(KavMaster& master) {
    if (Control* control = GetNodeControl(master, part::Horizontal, 0)) return TellChanged(control);
    master.NotifyDependents(Interval::AllTime(), PART_ALL, MESSAGE_CHANGED);
}

}  // namespace

// Heights are measured along y. The sole lies the foot's ankle height below the end of the leg: an
// ankle at 9 with an ankle height of 8 puts it at 1. With the other sole at 3 the result is 1, so
// a raised foot does not count.
float LowestSoleHeight(const SkeletonRecord& record) {
    const auto soleOf = [](const LimbRecord& leg) {
        const Point ankle = GetLimbEndPosition(leg);
        return ankle.y - leg.hand.size[AnkleHeight];
    };
    return std::min(soleOf(record.legs[0]), soleOf(record.legs[1]));
}

// Extra tracks that make it taller for a while belong to the motion.
float KavMaster::GetHeight() {
    // Without a record there is no figure to measure, and the height is 0.
    if (!records.record) return 0;
    // Only when extra tracks have scaled the links is the costlier way below needed.
    if (!evaluation.subAnimsScaled) return ComputeFigureHeight(*records.record);
    // The links' own dimensions are put back into a temporary copy, so that measuring the height
    // leaves the live record with its scaled links.
    SkeletonRecord own(true, records.record->scaledDisplay);
    CopyStructureAndPosture(own, *records.record, true);
    RestoreLinkDimensions(*evaluation.postMatrices, own, *this);
    return ComputeFigureHeight(own);
}

// Resizes every link by one ratio, new height over present height, then rebuilds what depends on
// the sizes. It has an effect only in figure mode or during creation. With keepFeetOnGround the
// lower sole ends at the height where it began.
void KavMaster::SetHeight(float height, int keepFeetOnGround) {
    if (!records.record || (!records.record->figureMode && !life.beingCreated)) return;
    SkeletonRecord& record = *records.record;
    const float former = ComputeFigureHeight(record);
    // A height that is not finite or not positive is refused before anything is shown or saved.
    // The test of former also guards the division below.
    if (!std::isfinite(height) || height <= 0 || former <= 0) return;
    ShowHeight(height);
    // A figure of 70 set to 84 gets the ratio 1.2. A ratio of nearly 1 ends here, with the number
    // shown but no undo step made.
    const float ratio = height / former;
    if (IsNearZero(ratio - 1)) return;

    if (!life.beingCreated) SaveUndo(*this, 0);  // then the creation is undone as a whole
    const int now = GetCOREInterface()->GetTime();
    // Must be taken before the links are scaled, as it is the level to return to.
    const float sole = LowestSoleHeight(record);
    ForEachLink(*this, [&](int part, int link) { ScaleLink(*this, part, link, now, ratio, ratio, ratio); });
    // The spine and neck also stand off their bases by a distance, which takes the same ratio.
    // Only the origin is multiplied; the turn has no size.
    for (ChainRecord* chain : {&record.spine, &record.neck}) chain->baseOffset.origin *= ratio;
    UpdateComHostMatrix(record);
    // Moves the centre of mass by what the sole has shifted. If it was at 0 and lies at -14 after
    // growing, the body rises by 14.
    if (keepFeetOnGround) OffsetComPosition(record, 0, sole - LowestSoleHeight(record), 0, now);

    ComputeLegLengths(record);
    RunForwardKinematics(record, true);
    ComputeGroundLevel(record, now);
    if (!record.scaledDisplay) UpdateAllNodeObjectScales(*this, true);
    TellFigureChanged(*this);
}

void RefreshHeightSpinner(KavMaster& rig) {
    const MotionPanel& panel = GetMotionPanel();
    // The height is computed only if one of the two pages has a window.
    const bool isOpen = panel.pages[PageCreationStructure].window || panel.pages[PageFigureStructure].window;
    if (isOpen && rig.records.record) ShowHeight(rig.GetHeight());
}

}  // namespace kavel
