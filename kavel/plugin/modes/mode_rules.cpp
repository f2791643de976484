/*
 * Answers whether an action may be run on a rig now. The rule first works out what the rig is
 * doing: shaping a figure, driven by a motion flow, locked as a reference, or on its base layer.
 * The case for the action then combines these with the rig's own modes and the switches for all
 * rigs. Rubber band also looks through the host's selection for a joint of this rig.
 */
#include "kavel/plugin/modes/mode_rules.h"

#include "kavel/engine/rig/part_accessors.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/footsteps/footstep_copy.h"
#include "kavel/plugin/master/master.h"
#include "kavel/plugin/master/rig_lookup.h"
#include "kavel/plugin/modes/mode_switches.h"
#include "kavel/ui/motion_panel.h"
#include "kavel/ui/resources.h"

namespace kavel {
namespace {

using namespace rig_actions;

// Relies on the order of the action ids: whatever lies between FigureMode and BufferMode, or
// between InPlace and MixerMode, is listed. An id added inside a range falls under the rule too.
constexpr bool IsListed(int action) {
    return (action >= FigureMode && action <= BufferMode) || action == RubberBand ||
           (action >= InPlace && action <= MixerMode) || action == LoadFile || action == SaveFile;
}

// Rubber band moves the joints between links: of the centre of mass, and of the links of arms and legs.
bool IsJointSelected(KavMaster& master) {
    Interface* host = GetCOREInterface();
    for (int i = 0; i < host->SelectedCount(); ++i) {
        int part = 0, link = 0;
        if (GetMasterPartLink(host->SelectedNode(i), &part, &link) != &master) continue;
        if (IsBodyTrackPartId(part)) return true;
        const LinkRole role = GetPartLinkRole(*master.records.record, part, link);
        if (IsLimbPartId(part) && (role == UpperLink || role == LowerLink || role == HorseLink)) return true;
    }
    return false;
}

}  // namespace

bool IsModeActionEnabled(KavMaster& master, int action) {
    // Without a record the listed actions are off, while the others stay on.
    if (!master.records.record) return !IsListed(action);
    const SkeletonRecord& record = *master.records.record;
    const bool shapesFigure = record.figureMode || record.talentFigMode;
    const bool isBase = !GetOwnRecord(master)->layerBelow;  // which a mix hides
    const bool isFree = !modeSwitches.bufferMode && !record.talentFigMode;
    const bool isLocked = master.xref.xrefState && master.xref.xrefLocked;
    const bool hasOwnMotion = !IsDrivenByMotionFlow(master);
    switch (action) {
        case FigureMode: return isFree && isBase && !master.xref.xrefState;
        case FootstepMode:
            return hasOwnMotion && !record.freeForm && isBase && !master.modes.mixerMode && !isLocked &&
                   GetMotionPanel().panelInterface;
        // A rig that is in the mode already passes even when its own layer isn't the base, so the
        // mode can be left again; the mixer below does the same.
        case MotionFlowMode: return isFree && (isBase || master.modes.motionFlowMode) && !isLocked;
        case BufferMode:
            return hasOwnMotion && GetFootstepCopy().available && GetFootstepCopy().buffer &&
                   !master.footsteps.footstepsChanged && !record.figureMode;
        case RubberBand: return shapesFigure && IsJointSelected(master);
        case InPlace:
        case InPlaceX:
        case InPlaceY: return !shapesFigure;
        case MixerMode: return isFree && (isBase || master.modes.mixerMode) && !isLocked;
        // Shaping a figure allows loading even with a lock, a mix or a flow.
        case LoadFile: return (hasOwnMotion && !master.modes.mixerMode && !isLocked) || shapesFigure;
        case SaveFile: return !master.modes.mixerMode;
        default: return true;
    }
}

}  // namespace kavel
