/*
 * Copies footsteps with their motion, floats them in the world fitted to a rig, and splices them
 * into its motion where they are dropped. The one shared FootstepCopy carries the records between
 * the calls: copying fills the buffer, beginning a paste makes the placement from it, and the
 * commit inserts the placement at the paste target. In insert form the commit first saves the
 * rig's own footsteps from the target on and then floats them as the next placement. The rig's
 * footstepsChanged stays set as long as a placement waits to be dropped.
 */
#include "kavel/footsteps/footstep_copy.h"

#include <cmath>
#include <utility>

#include "kavel/engine/editing/footstep_reshaping.h"
#include "kavel/engine/editing/former_figure.h"
#include "kavel/engine/editing/motion_ranges.h"
#include "kavel/engine/editing/other_figure.h"
#include "kavel/engine/rig/footprint_geometry.h"
#include "kavel/engine/rig/leg_length.h"
#include "kavel/engine/rig/skeleton_copies.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/engine/structure/figure_pose.h"
#include "kavel/engine/structure/part_copies.h"
#include "kavel/files/motions/motion_refit.h"
#include "kavel/footsteps/footstep_activation.h"
#include "kavel/footsteps/footstep_pages.h"
#include "kavel/footsteps/resources.h"
#include "kavel/plugin/controllers/part_controls.h"
#include "kavel/plugin/master/change_notification.h"
#include "kavel/plugin/master/master.h"
#include "kavel/plugin/master/motion_range.h"
#include "kavel/plugin/modes/mode_switches.h"
#include "kavel/plugin/resource_texts.h"
#include "kavel/plugin/transforms/followed_nodes.h"
#include "kavel/plugin/undo/rig_undo.h"
#include "kavel/plugin/window_helpers.h"
#include "kavel/ui/mode_buttons.h"
#include "kavel/ui/panel_refresh.h"
#include "platform/host/scene/node.h"
#include "platform/host/views/view_exp.h"

namespace kavel {
namespace {

// Later calls get the same record back with its old content, so whoever asks for it has to
// overwrite that.
SkeletonRecord& MakeRecord(std::unique_ptr<SkeletonRecord>& record) {
    if (!record) record = std::make_unique<SkeletonRecord>(true, false);
    return *record;
}

// The legs may have another build, of which the keys know nothing.
void FitToFigure(SkeletonRecord& motion, const SkeletonRecord& rig) {
    // The tolerance grows with the figure: a leg length of 90 lets differences up to 0.009 pass as
    // the same build.
    if (IsSameFigure(motion, rig, 0.0001f * GetLegLength(rig))) return;
    // Must be taken before the rig's figure is copied over this one, since the refit needs the
    // build that the keys were made for.
    const FormerFigure former(motion);
    CopyFigure(motion, rig);
    FitChainKeys(motion);
    RefitMotionAfterFigureChange(motion, former, modeSwitches.ScaleStrideMode != 0, false);
}

// The early ways out of BeginFootstepPaste lead through here, so that the page's button doesn't
// stay pressed without a paste.
void EndPaste(KavMaster& master) {
    master.footsteps.footstepsChanged = 0;
    GetFootstepCopy().pasteState = 0;
    CheckFootstepButton(footsteps_page::PasteFootsteps, false);
}

void ShowPlacement(KavMaster& master) {
    TellChanged(GetNodeControl(master, part::Horizontal, 0));
    if (INode* steps = master.GetNode(part::Footprints, 0))
        steps->Refresh(GetCOREInterface()->GetTime(), false);
}

}  // namespace

FootstepCopy::FootstepCopy() = default;

FootstepCopy::~FootstepCopy() = default;

FootstepCopy& GetFootstepCopy() {
    static FootstepCopy copy;
    return copy;
}

void CopySelectedFootsteps(KavMaster& master) {
    int first = 0, last = 0;
    // Without a selection an earlier copy stays as it was. Otherwise everything from the first
    // selected footstep to the last is copied, unselected ones between them included.
    if (!master.records.record || !master.records.record->footsteps.GetSelectedSpan(&first, &last)) return;
    FootstepCopy& copy = GetFootstepCopy();
    CopyFootsteps(*master.records.record, MakeRecord(copy.buffer), first, last);
    copy.available = 1;
    UpdateFootstepCreationButtons(master);
    UpdateModeButtons();
}

void BeginFootstepPaste(KavMaster& master, bool insertForm) {
    FootstepCopy& copy = GetFootstepCopy();
    if (!master.records.record || !copy.buffer) return EndPaste(master);
    const int refusal = copy.buffer->footsteps.HasInactiveFootsteps() ? text::CopiedFootstepsLackKeys
                        : copy.buffer->freeForm                       ? text::CopyHasNoFootsteps
                                                                      : 0;
    if (refusal) ShowResourceMessage(refusal, AS_INFORMATION);
    // A rig without footsteps ends the paste with no message: there is nothing to drop the copy
    // on.
    if (refusal || master.records.record->footsteps.count == 0) return EndPaste(master);

    {
        // The edit closes with this block, before the views are redrawn.
        const RigEdit edit(master, text::PasteFootsteps);
        // The copy brings motion along, which has to join that of all others.
        if (master.records.record->footsteps.HasInactiveFootsteps()) master.NewFootprintKeys();
        copy.insertForm = insertForm;
        PreparePastePlacement(master, *copy.buffer);
        UpdateFootstepCreationButtons(master);
        UpdateFootstepSelectionButtons(master);
        GetCOREInterface()->SetTool(Interface::TOOL_MOVE);
        ShowPlacement(master);
    }
    GetCOREInterface()->Redraw(GetCOREInterface()->GetTime());
}

// Serves the first placement, made from the buffer, and the second one of insert form, made from
// the tail. The placement record is overwritten even if the result is false.
bool PreparePastePlacement(KavMaster& master, const SkeletonRecord& source) {
    SkeletonRecord& rig = *master.records.record;
    FootstepCopy& copy = GetFootstepCopy();
    SkeletonRecord& placement = MakeRecord(copy.placement);
    CopyFigureWithMotion(placement, source);
    FitToFigure(placement, rig);
    placement.footsteps.refReach = rig.footsteps.refReach;

    // Comes before anything of the rig is touched, so on failure its selection and its
    // footstepsChanged are still as they were.
    if (!PlacePasteFootsteps(master)) return false;
    RebuildFootstepMatrices(placement.footsteps);
    for (int i = 0; i < placement.footsteps.count; ++i) placement.footsteps.Select(i, true);
    rig.footsteps.ClearSelection();

    // The strides become those of this rig.
    const FootprintTrack footsteps = placement.footsteps;
    CopyStructureAndPosture(placement, rig, true);
    // The measures come from the track saved before the structure copy, so the placement gets back
    // those it had until then.
    CopyMeasures(placement.footsteps, footsteps);
    SaveFootstepComOffsets(placement);
    AdaptToProportionChange(placement, modeSwitches.ScaleStrideMode);

    // They lead where the rig goes, which may have been turned with its motion.
    Matrix3 turn = GetRigFrame(master);
    // Only the turn of the rig's frame is wanted here, as the place is settled already.
    turn.SetTranslation({0, 0, 0});
    const Matrix3 first = TranslationMatrix(placement.footsteps.matrices[0].Translation());
    // Turns about the first footstep, which stays put. With it at (10, 0, 0) and a quarter turn
    // about z, a footstep at (12, 0, 0) goes to (2, 0, 0), then (0, 2, 0), and ends at (10, 2, 0).
    TransformFootsteps(placement.footsteps, Inverse(first) * turn * first);

    master.footsteps.footstepsChanged = 1;
    copy.pasteTarget = -1;
    return true;
}

bool PlacePasteFootsteps(KavMaster& master) {
    const FootprintTrack& own = master.records.record->footsteps;
    FootprintTrack& placed = GetFootstepCopy().placement->footsteps;
    // Both tracks need a footstep: one to float beside, and one whose matrix gives the offset.
    if (own.count == 0 || placed.count == 0) return false;
    Matrix3 toView;
    if (ViewExp* view = GetCOREInterface()->ActiveView()) {
        toView = view->ViewMatrix();
        GetCOREInterface()->ReleaseView(view);
    }
    Point3 nearest;
    float shortest = INFINITY;
    const Matrix3 frame = GetRigFrame(master);
    for (const Matrix3& matrix : own.matrices) {
        // The rig's matrices are in its own frame; this brings them into the world, where the
        // placement floats.
        const Point3 place = matrix.Translation() * frame;
        const Point3 seen = place * toView;
        // Depth is left out: a footstep seen at (3, 4, -100) is 5 from the middle. On a tie the
        // earlier footstep stays the nearest.
        const float distance = std::hypot(seen.x, seen.y);
        if (distance >= shortest) continue;
        shortest = distance;
        nearest = place;
    }
    // With a reach of 30, the first floating footstep comes to lie 60 further along both x and y
    // than the nearest own one, at the same height.
    const float aside = 2 * own.refReach;
    const Point3 offset = nearest + Point3(aside, aside, 0) - placed.matrices[0].Translation();
    TransformFootsteps(placed, TranslationMatrix(offset));
    return true;
}

void CommitFootstepPaste(KavMaster& master) {
    SkeletonRecord& rig = *master.records.record;
    FootstepCopy& copy = GetFootstepCopy();
    SkeletonRecord& placement = *copy.placement;
    FootprintTrack& placed = placement.footsteps;
    const int target = std::exchange(copy.pasteTarget, -1);  // they go on floating if they have no time there
    const WaitCursor wait;

    rig.footsteps.StoreEndTime(rig);
    const FootprintTrack floating = placed;  // undo brings them back there
    // From the world into the rig's frame, in which the target's position is given.
    TransformFootsteps(placed, Inverse(GetRigFrame(master)));
    // A copy, because the loop overwrites the first position. The first footstep lands on the
    // target and the others keep their distance: x of 5 and 8 with the target at 20 become 20 and
    // 23.
    const Point start = placed.positions[0];
    for (Point& position : placed.positions)
        for (int axis = 0; axis < 3; ++axis)
            position[axis] += rig.footsteps.positions[target][axis] - start[axis];
    // Behind the last footstep there is nothing that could float next.
    if (target == rig.footsteps.count - 1) copy.insertForm = 0;
    // Has to happen before the insertion, which replaces the rig's motion from the target on. The
    // tail includes the target itself.
    if (copy.insertForm) CopyFootsteps(rig, MakeRecord(copy.tail), target, rig.footsteps.count - 1);
    const bool fits = InsertMotionAtFootstep(placement, rig, target);
    // Back to the place in the world, whether or not the motion fitted. After a refusal the paste
    // is still pending and can be dropped elsewhere.
    placed = floating;
    if (!fits) {
        ShowResourceMessage(text::NoTimeForCopiedFootsteps, AS_INFORMATION);
        return;
    }

    // Clearing the form here makes the tail's own drop end the paste instead of cutting off yet
    // another tail.
    if (std::exchange(copy.insertForm, 0))
        PreparePastePlacement(master, *copy.tail);
    else
        ApplyPendingFootstepChanges(master);
    ExtendAnimRangeToMotion(master);
    TellRigChanged(master, RigChange::Motion);
}

}  // namespace kavel
