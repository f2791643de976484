// What the host's tool says about the rig: which tracks of the centre of mass it edits, and whether the
// selected nodes turn about their own axes.
#include "kavel/keytools/host_tool.h"
#include "kavel/engine/rig/part_accessors.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/footsteps/footstep_creation.h"
#include "kavel/keytools/selected_part.h"
#include "kavel/plugin/controllers/part_controls.h"
#include "kavel/plugin/keying/chosen_com_tracks.h"
#include "kavel/plugin/keying/key_tool_options.h"
#include "kavel/plugin/master/rig_lookup.h"
#include "kavel/ui/motion_panel.h"
#include "kavel/ui/panel_refresh.h"
#include "platform/host/scene/node.h"

namespace kavel {
namespace {

// The tracks that a move within the axis limit changes.
int TracksOfMove(Interface& host, int former) {
    // Axis limits are only read in world coordinates. Elsewhere the former tracks stay, less the
    // turn: COMTurn | COMVertical becomes COMVertical, and COMTurn alone becomes 0.
    if (host.RefSystem() != Interface::REF_WORLD) return former & ~COMTurn;
    switch (host.AxisLimit()) {
        case Interface::AXIS_YZ:
        // These two planes contain the Z axis, so the vertical track joins the horizontal one. XY
        // does not contain it.
        case Interface::AXIS_ZX: return COMHorizontal | COMVertical;
        case Interface::AXIS_XY:
        case Interface::AXIS_X:
        case Interface::AXIS_Y: return COMHorizontal;
        case Interface::AXIS_Z: return COMVertical;
        default: return former;
    }
}

// Joints that bend about an axis of their own.
bool IsHinge(const SkeletonRecord& record, int part, int link) {
    // Links are numbered through all digits of the part. With 3 links to a digit, links 0, 3 and 6
    // begin a digit and are no hinges, while 1, 2, 4 and 5 are. The test for links > 0 also keeps
    // the remainder from dividing by zero.
    if (IsDigitPartId(part)) {
        const int links = GetLinkCount(record, part);
        return links > 0 && link % links != 0;
    }
    const LinkRole role = IsLimbPartId(part) ? GetPartLinkRole(record, part, link) : NoLimb;
    return role == LowerLink || role == ClavicleLink || role == HorseLink;
}

}  // namespace

// Returns true only if the mask has changed, so that callers refresh no more than they need to. A
// mask that is locked or just being set is left alone.
bool SyncCOMTrackMaskFromHostTool(KavMaster& rig) {
    COMTrackSelection& tracks = comTrackSelection;
    if (tracks.beingSet || tracks.lock) return false;
    const int former = tracks.trackMask;
    Interface& host = *GetCOREInterface();
    INode* centre = rig.GetNode(part::Horizontal, 0);
    if (!centre) {
        // A rig that was just cloned keeps its mask although its centre node can't be found.
        if (!rig.edits.justCloned) tracks.trackMask = 0;
        return tracks.trackMask != former;
    }
    const int tool = host.CurrentMode()->Class();
    // An unselected centre clears the mask whatever the tool is. With a selected one, a pick tool
    // keeps the mask, and tools other than move and rotate clear it.
    if (!centre->Selected())
        tracks.trackMask = 0;
    else if (tool == CLASS_PICK)
        return false;
    else
        tracks.trackMask = tool == CLASS_MOVE     ? TracksOfMove(host, former)
                           : tool == CLASS_ROTATE ? COMTurn
                                                  : 0;
    if (tracks.trackMask == former) return false;
    TellChanged(centre->Controller());
    return true;
}

void RefreshAfterCOMTrackChange(KavMaster& rig) {
    TellChanged(GetNodeControl(rig, part::Horizontal, 0));
    UpdateSelectedPart(rig);
    AskPanelRefresh();
}

void KavMaster::proc(Interface*) {
    const INode* centre = GetNode(part::Horizontal, 0);
    // The sync stands first in the condition because it has to run even when the centre is not
    // selected: that is when it clears the mask. Only the refresh depends on the selection.
    if (SyncCOMTrackMaskFromHostTool(*this) && centre && centre->Selected())
        RefreshAfterCOMTrackChange(*this);
}

void KavMaster::ModeChanged(CommandMode*, CommandMode* newMode) {
    ShowFootstepCreationRefusal();
    // The sync asks the host for its current mode and does not look at newMode, which may be null.
    const bool changed = SyncCOMTrackMaskFromHostTool(*this);
    if (newMode && newMode->Class() == CLASS_ROTATE) ApplyLocalCoordsFlag();
    const INode* centre = GetNode(part::Horizontal, 0);
    if (changed && centre && centre->Selected()) RefreshAfterCOMTrackChange(*this);
}

void UpdateLocalCoordsFlagFromSelection(KavMaster& rig) {
    if (!GetMotionPanel().panelInterface) return;
    SyncCOMTrackMaskFromHostTool(rig);
    // The flag is built anew from the whole selection, and one hinge is enough to set it. The
    // hinge may belong to another rig than the one passed in, as each node's owner is looked up.
    keyToolOptions.localCoordinates = 0;
    Interface* host = GetCOREInterface();
    for (int i = 0; i < host->SelectedCount(); ++i) {
        int part = 0, link = 0;
        const KavMaster* owner = GetMasterPartLink(host->SelectedNode(i), &part, &link);
        if (owner && owner->records.record && IsHinge(*owner->records.record, part, link))
            keyToolOptions.localCoordinates = 1;
    }
}

void ApplyLocalCoordsFlag() {
    Interface* host = GetCOREInterface();
    // This only ever switches to local coordinates. When the flag is 0, the host's system stays as
    // it is.
    if (GetMotionPanel().panelInterface && keyToolOptions.localCoordinates &&
        host->CurrentMode()->Class() == CLASS_ROTATE)
        host->SetRefSystem(Interface::REF_LOCAL);
}

void UpdateLocalCoordinates(KavMaster& rig) {
    // The flag has to be worked out first, since ApplyLocalCoordsFlag acts on its value.
    UpdateLocalCoordsFlagFromSelection(rig);
    ApplyLocalCoordsFlag();
}

}  // namespace kavel
