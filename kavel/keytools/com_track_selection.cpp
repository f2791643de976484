/*
 * Keeps the chosen tracks of the centre of mass in step with the host's selection and tool, and
 * selects the mirror partners of body parts. The choice lives in the global comTrackSelection as a
 * bit mask, while callers name it by a level; the table below translates both ways. Buttons,
 * scripts and the lock all end in SetCOMTrackLevel, which changes mask, tool and selection as one
 * undo step. The partner commands go through SelectionStep instead, which opens its own undo step
 * only when the caller holds none.
 */
#include "kavel/keytools/com_track_selection.h"

#include <algorithm>
#include <utility>
#include <vector>

#include "kavel/engine/rig/part_accessors.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/footsteps/footstep_activation.h"
#include "kavel/keytools/host_tool.h"
#include "kavel/keytools/resources.h"
#include "kavel/plugin/keying/chosen_com_tracks.h"
#include "kavel/plugin/master/master.h"
#include "kavel/plugin/master/rig_lookup.h"
#include "kavel/plugin/master/rig_selection.h"
#include "kavel/plugin/modes/mode_steps.h"
#include "kavel/plugin/resource_texts.h"
#include "kavel/ui/floaters.h"
#include "kavel/ui/motion_panel.h"
#include "kavel/ui/resources.h"
#include "platform/host/edit/hold.h"
#include "platform/host/scene/node.h"

namespace kavel {
namespace {

// The index is the level, and there are PRESENT_TRACKS entries. Levels 1 to 4 can be had without
// the lock; from HorizontalTurnLevel on they combine tracks that need it.
constexpr int TRACKS_OF_LEVEL[] = {0,
                                   COMHorizontal,
                                   COMVertical,
                                   COMTurn,
                                   COMHorizontal | COMVertical,
                                   COMHorizontal | COMTurn,
                                   COMVertical | COMTurn,
                                   COMHorizontal | COMVertical | COMTurn};
enum TrackLevel : int { HorizontalLevel = 1, VerticalLevel, TurnLevel, PlaceLevel, HorizontalTurnLevel };

// One undo step for a change of the selection, or part of the caller's.
class SelectionStep {
  public:
    // Sets a global flag that only Finish takes back, so each step has to reach Finish. The lock's
    // state is noted here because the first Select removes it.
    SelectionStep() : isOwn(!theHold.Holding()), wasLocked(GetCOREInterface()->SelectionLocked()) {
        comTrackSelection.selectingParts = 1;
        if (isOwn) theHold.Begin();
    }
    // With alone the node replaces the selection, otherwise it joins it. A locked selection is
    // unlocked first, and Finish locks it again.
    void Select(INode* node, bool alone) {
        GetMotionPanel().AnnounceSelection(BodyNodes);
        Interface* host = GetCOREInterface();
        if (host->SelectionLocked()) host->LockSelection(false);
        host->Select(node, alone);
        any = true;
    }
    void Finish(KavMaster& rig) {
        if (any) {
            if (isOwn) theHold.Accept(LoadResourceCStr(text::SelectUndo).Data());
            if (wasLocked) GetCOREInterface()->LockSelection(true);
            GetCOREInterface()->Redraw(GetCOREInterface()->GetTime());
        } else if (isOwn) {
            // Nothing was selected, so an own step leaves no entry in the undo list.
            theHold.Cancel();
        }
        comTrackSelection.selectingParts = 0;
        SyncFloatersToSelection();
    }

  private:
    bool isOwn;
    bool wasLocked;
    bool any = false;
};

struct BodyLink {
    KavMaster* rig;  // null: no part of a body
    int part, link;

    // The call that initialises rig also fills part and link, which are declared after it. Giving
    // those two default values would overwrite what it wrote, since members are initialised in the
    // order of their declaration.
    explicit BodyLink(INode* node) : rig(GetMasterPartLink(node, &part, &link)) {
        const bool isBody = rig && part != part::Footprints && (IsStandardPartId(part) || IsXtraId(part));
        // OppositePart needs the record, so a rig without one counts as no body.
        if (!isBody || !rig->records.record) rig = nullptr;
    }
    int OppositePart() const { return GetMirrorPart(*rig->records.record, part, link); }
    INode* Opposite() const { return rig->GetNode(OppositePart(), link); }
};

// The tool that edits the tracks, along the axes that it needs.
void ApplyTrackLevelTool(int level) {
    Interface& host = *GetCOREInterface();
    if (level == TurnLevel) return host.SetTool(Interface::TOOL_ROTATE);
    if (level < HorizontalLevel || level > PlaceLevel) return;
    host.SetTool(Interface::TOOL_MOVE);
    if (host.RefSystem() != Interface::REF_WORLD) host.SetRefSystem(Interface::REF_WORLD);
    const int limit = host.AxisLimit();
    // Keeps the user's axis limit where it suits the level. A horizontal move accepts X, Y or XY
    // and turns anything with Z into XY. A move with height needs a plane that contains Z: Y
    // becomes YZ, while X, XY and Z become ZX.
    const bool isPlane = limit == Interface::AXIS_YZ || limit == Interface::AXIS_ZX;
    if (level == VerticalLevel)
        host.SetAxisLimit(Interface::AXIS_Z);
    else if (level == HorizontalLevel && (isPlane || limit == Interface::AXIS_Z))
        host.SetAxisLimit(Interface::AXIS_XY);
    else if (level == PlaceLevel && !isPlane)
        host.SetAxisLimit(limit == Interface::AXIS_Y ? Interface::AXIS_YZ : Interface::AXIS_ZX);
}

bool IsCentreSelected(KavMaster& rig) {
    const INode* centre = rig.GetNode(part::Horizontal, 0);
    return centre && centre->Selected();
}

}  // namespace

// A mask that stands for no level gives 0, the same as an empty one.
int LevelFromTrackMask(int mask) {
    for (int level = 0; level < PRESENT_TRACKS; ++level)
        if (TRACKS_OF_LEVEL[level] == mask) return level;
    return 0;
}

int TrackMaskFromLevel(int level) {
    return level >= 0 && level < PRESENT_TRACKS ? TRACKS_OF_LEVEL[level] : 0;
}

void SetCOMTrackLevel(KavMaster& rig, int level) {
    COMTrackSelection& tracks = comTrackSelection;
    // Only the lock lets the present tracks stay; without it this request falls back to the
    // horizontal track.
    if (level == PRESENT_TRACKS) level = tracks.lock ? LevelFromTrackMask(tracks.trackMask) : HorizontalLevel;
    if (!tracks.lock && level >= HorizontalTurnLevel && level < PRESENT_TRACKS) return;
    Interface* host = GetCOREInterface();
    INode* centre = rig.GetNode(part::Horizontal, 0);
    if (!host || !centre) return;

    const bool isOwnStep = !theHold.Holding();
    if (isOwnStep) theHold.Begin();
    if (host->SelectionLocked()) host->LockSelection(false);
    // A frozen node can't be selected in the host.
    if (centre->Frozen()) centre->SetFrozen(false);
    if (rig.footsteps.footstepsChanged) ApplyPendingFootstepChanges(rig);
    tracks.beingSet = 1;
    // With the lock several tracks may be chosen at once, so the user's tool is left as it is.
    if (!tracks.lock) ApplyTrackLevelTool(level);
    tracks.trackMask = TrackMaskFromLevel(level);
    // When the centre is already the only selected node, selecting it again is skipped, and the
    // refresh further down is called directly instead.
    const bool selects = !centre->Selected() || host->SelectedCount() > 1;
    if (selects) {
        if (host->Level() != 0) host->SetLevel(0);
        // Pairs with ApplyRolloutOpenStates below: the open states have to be saved before the
        // selection changes.
        SaveRolloutOpenStates();
        GetMotionPanel().AnnounceSelection(BodyNodes);
        host->Select(centre);
        if (rig.modes.footstepMode) SetFootstepMode(rig, false);  // scripts have it without a panel
        ApplyRolloutOpenStates();
    }
    tracks.beingSet = 0;
    host->Redraw(host->GetTime());
    if (!selects) RefreshAfterCOMTrackChange(rig);
    if (isOwnStep) theHold.Accept(LoadResourceCStr(text::SelectUndo).Data());
}

void KavMaster::SetTrackSelection(int selection) {
    SetCOMTrackLevel(*this, selection);
}

int KavMaster::GetTrackSelection() {
    return LevelFromTrackMask(comTrackSelection.trackMask);
}

void KavMaster::SetLockCom(bool on) {
    COMTrackSelection& tracks = comTrackSelection;
    if (on == (tracks.lock != 0)) return;
    // Set before the level changes, because SetCOMTrackLevel reads it: only without the lock does
    // it also choose the tool.
    tracks.lock = on;
    // Without the lock only some combinations remain.
    const int level = LevelFromTrackMask(tracks.trackMask);
    if (on || !IsCentreSelected(*this) || level < HorizontalTurnLevel) return UpdateCOMTrackButtons(*this);
    // Drops the turn from each combination that needs the lock. Level 5, horizontal and turn,
    // becomes horizontal; 6 becomes vertical; 7, all three, becomes horizontal with vertical.
    constexpr int REMAINING[] = {HorizontalLevel, VerticalLevel, PlaceLevel};
    SetCOMTrackLevel(*this, REMAINING[level - HorizontalTurnLevel]);
}

void ToggleCOMTrack(KavMaster& rig, int track) {
    if (!rig.GetNode(part::Horizontal, 0)) return;
    const int mask = comTrackSelection.trackMask;
    if (!comTrackSelection.lock) {
        if (mask == track) return UpdateCOMTrackButtons(rig);
        return SetCOMTrackLevel(rig, LevelFromTrackMask(track));
    }
    // With the lock a button flips its own track: horizontal and vertical chosen, pressing
    // vertical leaves horizontal. If the track is already chosen but the centre isn't selected,
    // the press only selects the centre and keeps the mask. Flipping the last track off gives
    // level 0.
    const bool onlySelects = (mask & track) && !IsCentreSelected(rig);
    SetCOMTrackLevel(rig, LevelFromTrackMask(onlySelects ? mask : mask ^ track));
}

int IsCOMTrackActionChecked(KavMaster& rig, int action) {
    const COMTrackSelection& tracks = comTrackSelection;
    if (action == rig_actions::CombineTracks) return tracks.lock;
    if (!rig.GetNode(part::Horizontal, 0) || (!IsCentreSelected(rig) && !tracks.lock)) return 0;
    const int track = action == rig_actions::HorizontalTrack ? COMHorizontal
                      : action == rig_actions::VerticalTrack ? COMVertical
                      : action == rig_actions::TurnTrack     ? COMTurn
                                                             : 0;
    // Returns the track's bit, not 1, so callers should test for nonzero. An unknown action has no
    // bit and gives 0.
    return tracks.trackMask & track;
}

void SelectOppositeParts(KavMaster& rig) {
    Interface* host = GetCOREInterface();
    // Collected before anything is selected, because the first Select below replaces the host's
    // selection.
    std::vector<BodyLink> selected;
    for (int i = 0; i < host->SelectedCount(); ++i) {
        const BodyLink link(host->SelectedNode(i));
        if (link.rig) selected.push_back(link);
    }
    // Makes the order depend on part and link, not on the order in which the user selected them.
    std::stable_sort(selected.begin(), selected.end(), [](const BodyLink& a, const BodyLink& b) {
        return std::pair(a.part, a.link) < std::pair(b.part, b.link);
    });

    SelectionStep step;
    bool isFirst = true;
    for (const BodyLink& link : selected) {
        INode* node = link.Opposite();
        // A part without a partner node is passed over. If that holds for all of them, the old
        // selection stays.
        if (!node) continue;
        step.Select(node, isFirst);
        isFirst = false;
    }
    step.Finish(rig);
}

void SelectSymmetricalParts(KavMaster& rig) {
    Interface* host = GetCOREInterface();
    SelectionStep step;
    // The count is read anew in each round, since partners join the selection while the loop runs.
    // A partner that is visited later finds its own partner selected and adds nothing.
    for (int i = 0; i < host->SelectedCount(); ++i) {
        const BodyLink link(host->SelectedNode(i));
        if (!link.rig || link.OppositePart() == link.part) continue;
        INode* node = link.Opposite();
        if (node && !node->Selected()) step.Select(node, false);
    }
    step.Finish(rig);
}

}  // namespace kavel
