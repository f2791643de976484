// Modes of a rig by their bits, for scripts and other plug-ins, and what goes with them.
#include "kavel/copypaste/pasting.h"
#include "kavel/engine/rig/part_accessors.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/figure/display_settings.h"
#include "kavel/footsteps/creation_settings.h"
#include "kavel/footsteps/footstep_copy.h"
#include "kavel/mocap/mocap_import.h"
#include "kavel/mocap/resources.h"
#include "kavel/mocap/talent_pose.h"
#include "kavel/plugin/layers/layer_queries.h"
#include "kavel/plugin/master/master.h"
#include "kavel/plugin/master/rig_lookup.h"
#include "kavel/plugin/modes/buffer_mode.h"
#include "kavel/plugin/modes/editing_aids.h"
#include "kavel/plugin/modes/figure_mode.h"
#include "kavel/plugin/modes/mode_steps.h"
#include "kavel/plugin/modes/mode_switches.h"
#include "kavel/plugin/modes/motion_modes.h"
#include "kavel/plugin/undo/rig_undo.h"
#include "kavel/ui/motion_conversions.h"
#include "kavel/ui/motion_panel.h"
#include "kavel/ui/resources.h"
#include "platform/host/scene/node.h"

namespace kavel {
namespace {

constexpr int IN_PLACE_MODES = ModeInPlace | ModeInPlaceX | ModeInPlaceY;
constexpr int IN_PLACE_BITS[] = {ModeInPlace, ModeInPlaceX, ModeInPlaceY};  // by kind

struct LinkTool {
    int bit, tool;
};
// The tool numbers are values of chainLinkMode, where 0 means none. The order counts: EnterMode
// takes the first entry whose bit is set.
constexpr LinkTool LINK_TOOLS[] = {
    {ModeBendLinks, 1}, {ModeTwistLinks, 2}, {ModeTwistIndividual, 3}, {ModeSmoothTwist, 4}};

void Redraw() {
    GetCOREInterface()->Redraw(GetCOREInterface()->GetTime());
}

// The lock goes first so that it can't hold up the selection, and it isn't put back. With a null
// node the selection stays as it was, but the lock is gone all the same.
void SelectAlone(INode* node) {
    Interface* host = GetCOREInterface();
    if (host->SelectionLocked()) host->LockSelection(false);
    if (node) host->Select(node, true, false);  // a redraw follows
}

// Undo and the change of foot belong to the real entry only: entering again while the mode is on
// skips both, yet still shows the footsteps, selects their node and sets the level.
void EnterFootstepMode(KavMaster& master) {
    SkeletonRecord& record = *master.records.record;
    if (!master.modes.footstepMode) {
        SaveUndo(master, 0);
        ContinueWithOtherFoot(record.footsteps);  // another rig's may have been made since
    }
    if (record.figureMode) ExitFigureMode(master, true);
    LeaveTalentFigureMode(master);
    constexpr int FOOTSTEPS = 1;
    SetDisplayFootsteps(master, 1);
    SelectAlone(master.GetNode(part::Footprints, 0));
    GetCOREInterface()->SetLevel(FOOTSTEPS);
    SetFootstepMode(master, true);  // scripts edit footsteps without an open panel too
    Redraw();
}

// Undo is saved only if the mode was on. The rest runs in either case, so the centre becomes the
// selection even when there was no mode to leave.
void LeaveFootstepMode(KavMaster& master) {
    if (master.modes.footstepMode) SaveUndo(master, 0);
    LeaveFootsteps(master);
    if (GetMotionPanel().panelInterface) GetMotionPanel().beginKindOverride = BodyPartController;
    SelectAlone(master.GetNode(part::Horizontal, 0));
    Redraw();
}

// The state lives in the rig's own base record. Switching off keeps the stored kind: with inPlace
// 1 and kind 2, a call with false and 0 stores 0 and 2. A repeated call then finds nothing
// different and returns before anybody is told.
void SetInPlace(KavMaster& master, bool on, int kind) {
    SkeletonRecord& base = GetOwnBase(master);
    if (!on) kind = base.inPlaceKind;
    if (base.inPlace == int(on) && base.inPlaceKind == kind) return;
    base.inPlace = on;
    base.inPlaceKind = kind;
    TellInPlaceModeChanged(master);
}

void FinishModeChange(KavMaster& master, int redraw) {
    if (redraw) Redraw();
}

}  // namespace

int KavMaster::IsBeingCreated() {
    return life.beingCreated;
}

// Builds the mask from the present state; several bits can be set together. Without a record it is
// 0.
int KavMaster::GetActiveModes() {
    if (!records.record) return 0;
    const SkeletonRecord& record = *records.record;
    int active = 0;
    const auto add = [&active](int bit, int on) {
        if (on) active |= bit;
    };
    add(ModeFigure, record.figureMode);
    add(ModeFootstep, modes.footstepMode);
    add(ModeMotionFlow, modes.motionFlowMode);
    add(ModeMixer, modes.mixerMode);
    add(ModeBuffer, modeSwitches.bufferMode);
    add(ModeRubberBand, modeSwitches.rubberBandMode);
    add(ModeScaleStride, modeSwitches.ScaleStrideMode);
    add(ModeMoveAll, modeSwitches.moveAllMode);
    // In-place mode is read where SetInPlace writes it, in the own base, and not in the current
    // record as figure mode is. Since one kind is stored, at most one of the three bits is set.
    const SkeletonRecord& base = GetOwnBase(*this);
    for (int kind = 0; kind < 3; ++kind) add(IN_PLACE_BITS[kind], base.inPlace && base.inPlaceKind == kind);
    for (const auto& [bit, tool] : LINK_TOOLS) add(bit, modeSwitches.chainLinkMode == tool);
    return active;
}

// Only answers and changes nothing. The switch compares the whole value, so ask for one bit per
// call: a combination such as figure with mixer matches no case and gets the default 1.
int KavMaster::MayEnterMode(int mode) {
    if (!records.record) return 0;
    const SkeletonRecord& record = *records.record;
    const FootstepCopy& copy = GetFootstepCopy();
    const bool drivenByOthers = modeSwitches.bufferMode || record.talentFigMode;
    const bool isBase = !GetOwnRecord(*this)->layerBelow;  // which a mix hides
    switch (mode) {
        case ModeFigure: return !drivenByOthers && isBase;
        case ModeFootstep:
            return !IsDrivenByMotionFlow(*this) && !modes.mixerMode && !record.freeForm && isBase;
        // On an upper layer this is allowed only if the mode is already on.
        case ModeMotionFlow: return !drivenByOthers && (isBase || modes.motionFlowMode);
        case ModeBuffer:
            // The pointer is tested before the footsteps behind it are counted; a buffer without
            // footsteps doesn't qualify.
            return !IsDrivenByMotionFlow(*this) && copy.available && copy.buffer &&
                   copy.buffer->footsteps.count > 0 && !footsteps.footstepsChanged && !record.figureMode;
        case ModeRubberBand: return record.figureMode || record.talentFigMode;
        case ModeInPlace:
        case ModeInPlaceX:
        case ModeInPlaceY: return !record.figureMode && !record.talentFigMode;
        case ModeMixer:
        case ModeMoveAll: return !drivenByOthers;
        default: return 1;
    }
}

// The bits are handled in a fixed order, whatever the caller meant by combining them. With figure
// and footstep both set, footstep mode comes second and leaves figure mode again if it is on.
void KavMaster::EnterMode(int entered, int redraw) {
    if (!records.record) return;
    const OneStep step;
    if (entered & ModeFigure) EnterFigureMode(*this);
    if (entered & ModeFootstep) EnterFootstepMode(*this);
    if (entered & ModeMotionFlow) EnterMotionFlowMode(*this);
    if (entered & ModeBuffer) EnterBufferMode(*this);

    // Every call sets the link tool, to none unless it names one.
    modeSwitches.chainLinkMode = 0;
    // The test for 0 lets the first match win: with the bits of tools 2 and 4 both set, the tool
    // becomes 2.
    for (const auto& [bit, tool] : LINK_TOOLS) {
        if (entered & bit && !modeSwitches.chainLinkMode) modeSwitches.chainLinkMode = tool;
    }
    if (entered & ModeRubberBand) SwitchRubberBandMode(true);
    if (entered & ModeScaleStride) EnterScaleStrideMode(*this);
    // One kind can be stored, so the plain bit goes before X and X before Y: X and Y together give
    // kind 1.
    if (entered & IN_PLACE_MODES)
        SetInPlace(*this, true, entered & ModeInPlace ? 0 : entered & ModeInPlaceX ? 1 : 2);
    if (entered & ModeMixer) EnterMixerMode(*this, true);
    if (entered & ModeMoveAll) EnterMoveAllMode(*this);
    FinishModeChange(*this, redraw);
}

void KavMaster::ExitMode(int left, int redraw) {
    if (!records.record) return;
    const OneStep step;
    if (left & ModeFigure) ExitFigureMode(*this, redraw);
    if (left & ModeFootstep) LeaveFootstepMode(*this);
    // The mode is tested here so that leaving it when it is off saves no undo.
    if (left & ModeMotionFlow && modes.motionFlowMode) {
        SaveUndo(*this, 0);
        ExitMotionFlowMode(*this);
    }
    if (left & ModeBuffer) ExitBufferMode(*this);
    // A tool is dropped only if its own bit is named: leaving ModeBendLinks while tool 2 is set
    // changes nothing.
    for (const auto& [bit, tool] : LINK_TOOLS) {
        if (left & bit && modeSwitches.chainLinkMode == tool) modeSwitches.chainLinkMode = 0;
    }
    if (left & ModeRubberBand) SwitchRubberBandMode(false);
    if (left & ModeScaleStride) ExitScaleStrideMode(*this);
    // Any of the three bits ends in-place mode, whichever kind is on.
    if (left & IN_PLACE_MODES) SetInPlace(*this, false, 0);
    if (left & ModeMixer) ExitMixerMode(*this, redraw);
    if (left & ModeMoveAll) ExitMoveAllMode(*this);
    FinishModeChange(*this, redraw);
}

// The choice goes into modeSwitches before the conversion, which is handed nothing but the rig.
// The namespace must be written out, because inside the class this method hides the free function
// of the same name.
void KavMaster::ConvertToFreeForm(bool keyPerFrame) {
    modeSwitches.keyPerFrame = keyPerFrame;
    kavel::ConvertToFreeForm(*this);
}

void KavMaster::ConvertToFootSteps(bool keyPerFrame, bool flattenToZ) {
    modeSwitches.keyPerFrame = keyPerFrame;
    modeSwitches.flattenToZ = flattenToZ;
    kavel::ConvertToFootSteps(*this);
}

int KavMaster::ConvertFromBuffer() {
    if (!MayTakeCapture(*this)) return 0;
    const PluginCall keepsRig;  // the user can delete it during the conversion
    MocapImport& import = GetMocapImport();
    import.chosenRange = {};  // it was meant for this capture
    const bool isTaken = EditOrTakeBack(*this, text::ConvertCapture, UNDO_MOCAP_RECORDS,
                                        [&] { return ConvertMotionCapture(import, *this, false); });
    // Redrawn only after success; otherwise the caller gets 0.
    if (isTaken) Redraw();
    return isTaken;
}

// Pasting isn't tried when the capture may not be taken; both cases of failure answer 0.
int KavMaster::PasteFromBuffer() {
    return MayTakeCapture(*this) && PasteCaptureBuffer(*this);
}

// The flag settles it at once. Without it the scene is asked: the rig counts as deleted if the
// centre is missing or has no parent, if the footprints node is missing, or if no node has the
// root name. The order matters, as the centre and the name must be known not to be null before
// they are used.
bool KavMaster::IsKavelDeleted() {
    if (life.KavelDeletedFlag) return true;
    INode* centre = GetNode(part::Horizontal, 0);
    const char* name = GetRootName();
    return !centre || !centre->Parent() || !GetNode(part::Footprints, 0) || !name ||
           !GetCOREInterface()->FindNode(name);
}

}  // namespace kavel
