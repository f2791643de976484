/*
 * Adds footsteps to a rig, by clicks in a view or by a direct call of AddFootprint. Turning on a
 * creation state prepares the one shared command mode for the rig and enters it; each click is
 * then checked, turned into a matrix on the view's grid and handed to AddFootprint, which finds
 * the start time, inserts the footstep and refreshes what depends on it. The creation settings
 * carry the insert index, the next side and the wish to start at the current time from one
 * footstep to the next. Undo stays open from the press of the button to its release.
 */
#include "kavel/footsteps/footstep_creation.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "kavel/engine/keys/footstep_timing.h"
#include "kavel/engine/keys/key_track.h"
#include "kavel/engine/math/matrices.h"
#include "kavel/engine/math/scalars.h"
#include "kavel/engine/rig/footprint_geometry.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/figure/display_settings.h"
#include "kavel/footsteps/creation_pages.h"
#include "kavel/footsteps/creation_settings.h"
#include "kavel/footsteps/footstep_pages.h"
#include "kavel/footsteps/resources.h"
#include "kavel/keytools/resources.h"
#include "kavel/plugin/command_texts.h"
#include "kavel/plugin/controllers/part_controls.h"
#include "kavel/plugin/master/motion_range.h"
#include "kavel/plugin/resource_texts.h"
#include "kavel/plugin/resources.h"
#include "kavel/plugin/transforms/followed_nodes.h"
#include "kavel/plugin/undo/rig_undo.h"
#include "kavel/plugin/window_helpers.h"
#include "kavel/ui/motion_panel.h"
#include "kavel/ui/panel_refresh.h"
#include "platform/host/controllers/control.h"
#include "platform/host/core/scene_time.h"
#include "platform/host/scene/node.h"
#include "platform/host/views/view_exp.h"
#include "platform/windows/window.h"

namespace kavel {
namespace {

// From the click that was refused until the mode is left.
FootstepCreationCheck refusal = FootstepFits;

Interface& Host() {
    return *GetCOREInterface();
}

void ShowSideCursor() {
    const bool isLeft = GetFootstepCreationSettings().nextSide == 1;
    SetCursor(LoadCursor(resourceLibrary, isLeft ? cursor::LeftFoot : cursor::RightFoot));
}

class FprintAddMouseProc : public MouseCallBack {
  public:
    int proc(HWND window, int message, int point, int flags, IPoint2 mouse) override;

    // Weak, because the rig can be deleted while the mode is on; each mouse message looks again.
    WeakReference master;

    void Release();

  private:
    int Press(KavMaster& rig, ViewExp& view, IPoint2 mouse);
    void Abort();

    bool pressed = false;  // a click made a footstep, and the button is still down
};

class FprintAddCMode : public CommandMode {
  public:
    static constexpr int MODE = 66299;

    int ID() override { return MODE; }
    // Two points per click: the press makes the footstep, and the release accepts its undo.
    MouseCallBack* MouseProc(int* points) override {
        *points = 2;
        return &mouse;
    }
    int ChangeFG(CommandMode* oldMode) override { return oldMode->ForegroundProc() != 1; }
    void EnterMode() override;
    void ExitMode() override;

    KavMaster* Master() const { return static_cast<KavMaster*>(mouse.master.Get()); }

    FprintAddMouseProc mouse;
    bool createForm = false;  // begins at the current time; else behind the last footstep
    bool isFirstEntry = true;
};

// One mode serves all rigs; the reference in its mouse handler tells which one it works on.
FprintAddCMode& CreationMode() {
    static FprintAddCMode mode;
    return mode;
}

void FprintAddCMode::EnterMode() {
    // The states are set on entry and cleared on exit, so they follow the mode itself and not the
    // request for it.
    if (KavMaster* master = Master())
        (createForm ? master->modes.fsCreateState : master->modes.fsAppendState) = 1;
    CheckFootstepButton(
        createForm ? new_footsteps_page::CreateFootsteps : new_footsteps_page::AppendFootsteps, true);
    // A refusal left from an earlier run must not be shown for this one.
    refusal = FootstepFits;
    ShowNextFootstepSide(std::exchange(isFirstEntry, false));
    if (KavMaster* master = Master()) {
        UpdateFootstepCreationButtons(*master);
        UpdateFootstepSelectionButtons(*master);
    }
}

void FprintAddCMode::ExitMode() {
    // A footstep whose button is still down is accepted, not cancelled, when the mode ends.
    mouse.Release();
    CheckFootstepButton(new_footsteps_page::CreateFootsteps, false);
    CheckFootstepButton(new_footsteps_page::AppendFootsteps, false);
    if (IObjParam* panel = GetMotionPanel().panelInterface) panel->PopPrompt();
    if (KavMaster* master = Master()) {
        master->modes.fsAppendState = master->modes.fsCreateState = 0;
        UpdateFootstepCreationButtons(*master);
    }
}

int FprintAddMouseProc::proc(HWND window, int message, int point, int, IPoint2 mouse) {
    auto* rig = static_cast<KavMaster*>(master.Get());
    if (!rig || !rig->records.record) {  // it was deleted meanwhile
        // Cancels the undo of an unfinished click before the tool change ends the mode, whose exit
        // would accept it.
        Abort();
        Host().SetTool(Interface::TOOL_SELECT);
        return 0;
    }
    // Can be null, which the cases test for themselves. They break instead of returning, so that
    // the view is released below.
    ViewExp* view = Host().ViewOf(window);
    int goesOn = 1;
    switch (message) {
        case MOUSE_ABORT: Abort(); break;
        case MOUSE_POINT:
            // If ActivateView answers with nonzero, the click ends there and makes no footstep.
            if (point == 0)
                goesOn = view && !Host().ActivateView(window) ? Press(*rig, *view, mouse) : 0;
            else
                Release();
            break;
        case MOUSE_MOVE:
            if (pressed && view && view->PlaneEdgeOn()) goesOn = 0;
            break;
        case MOUSE_INIT:
            Release();  // of a click that the host ended early
            break;
        case MOUSE_FREEMOVE:
            ShowSideCursor();
            if (view) view->SnapPreview(mouse);
            break;
        case MOUSE_PROPCLICK:
            Host().SetTool(Interface::TOOL_SELECT);
            SetCursor(LoadCursor(nullptr, IDC_ARROW));
            break;
    }
    Host().ReleaseView(view);
    return goesOn;
}

// Returns 0 to end the click and 1 to go on. Up to the hold nothing has changed in the track, so
// the early ways out have nothing to undo.
int FprintAddMouseProc::Press(KavMaster& rig, ViewExp& view, IPoint2 mouse) {
    FootstepCreationSettings& settings = GetFootstepCreationSettings();
    if (view.PlaneEdgeOn()) return 0;
    // Only for the first footstep of the create form. Afterwards the flag is off, and the index
    // that AddFootprint moved on is used.
    if (settings.createAtCurrentTime) settings.insertIndex = FindFootstepInsertIndex(rig);
    refusal = CheckFootstepCreation(rig);
    if (refusal != FootstepFits) {
        Host().SetTool(Interface::TOOL_SELECT);  // who hears of that shows the refusal
        return 1;
    }
    float heading = 0;
    Matrix3 matrix;
    if (!ComputeClickFootstepMatrix(rig, view, mouse, heading, matrix)) return 0;

    // Stays open after this method: Release accepts it or Abort cancels it, and the pressed mark
    // tells them that it is still to be closed.
    theHold.Begin();
    const WaitCursor wait;
    // Neither of the two values that AddFootprint knows, so it keeps the insert index and leaves
    // out its own check of the time, which was made above.
    constexpr int AT_INSERT_INDEX = -1;
    rig.AddFootprint(matrix.Translation(), heading, matrix, AT_INSERT_INDEX);
    pressed = true;
    // The following clicks continue from this footstep instead of starting at the current time
    // again.
    settings.createAtCurrentTime = 0;
    Host().Redraw(Host().GetTime());
    return 1;
}

void FprintAddMouseProc::Release() {
    // The mark is taken back as it is read, so the second point, the start of a new click and the
    // end of the mode can all call this, and the hold is closed just once.
    if (!std::exchange(pressed, false)) return;
    AcceptUndo(text::CreateFootsteps);
    Host().Redraw(Host().GetTime());
}

void FprintAddMouseProc::Abort() {
    if (!std::exchange(pressed, false)) return;
    theHold.Cancel();
    Host().Redraw(Host().GetTime());
}

void SetCreationState(KavMaster& master, bool createForm, bool on) {
    if (!master.records.record) return;
    FootstepCreationSettings& settings = GetFootstepCreationSettings();
    if (!on) {
        // Choosing another tool ends the mode, and its exit clears the rig's states.
        Host().SetTool(Interface::TOOL_SELECT);
        settings.createAtCurrentTime = 0;
        return;
    }
    settings.createAtCurrentTime = createForm;
    // Appending starts behind the last footstep. The create form gets its index at the click,
    // since the current time may change until then.
    if (!createForm) settings.insertIndex = master.records.record->footsteps.count;
    // Must be set before the mode is entered, which chooses the state and the button by it.
    CreationMode().createForm = createForm;
    PrepareFootstepCreation(master);
    Host().SetMode(&CreationMode());
}

// The direction of an axis seen from above.
float HeadingOf(const Point3& axis) {
    return float(SafeAtan2(axis.y, axis.x));
}

}  // namespace

int KavMaster::GetFSAppendState() {
    return modes.fsAppendState;
}

void KavMaster::SetFSAppendState(int state) {
    SetCreationState(*this, false, state != 0);
}

int KavMaster::GetFSCreateState() {
    return modes.fsCreateState;
}

void KavMaster::SetFSCreateState(int state) {
    SetCreationState(*this, true, state != 0);
}

int KavMaster::GetFSGaitMode() {
    return GetFootstepCreationSettings().gait;
}

// Gives 1 for a new footstep, else 0 with the track unchanged. With 0 for where, the current time
// finds the index; with 1 the footstep goes to the end; any other value takes the index in the
// settings and relies on the caller having checked it.
int KavMaster::AddFootprint(Point3 position, float heading, Matrix3 matrix, int where) {
    enum { BY_CURRENT_TIME = 0, AT_END = 1 };
    FootstepCreationSettings& settings = GetFootstepCreationSettings();
    const int gait = settings.gait;
    if (!records.record || gait < Walking || gait > Jumping || !IsFinite(matrix)) return 0;
    SkeletonRecord& record = *records.record;
    FootprintTrack& track = record.footsteps;
    if (where == BY_CURRENT_TIME) settings.insertIndex = FindFootstepInsertIndex(*this);
    if (where == AT_END) settings.insertIndex = track.count;
    // The stored index can lie beyond the track: 7 becomes 3 when there are three footsteps.
    const int index = settings.insertIndex = std::clamp(settings.insertIndex, 0, track.count);
    // At least two frames on the ground, which is 320 at 160 ticks per frame.
    const int ground = std::max(FootstepTimingInFrames(gait).ground, 2 * GetTicksPerFrame());
    // A negative start stands for the current time, which is itself kept from going below 0. The
    // first use is a trial without adjusting; the adjusting one waits until the undo state is
    // saved.
    const auto findStart = [&](bool adjust) {
        const bool startsNow = settings.createAtCurrentTime && where != AT_END;
        const int start = startsNow ? -1 : FindNextFootstepStart(track, gait, adjust);
        return RoundToFrame(start < 0 ? std::max(Host().GetTime(), 0) : start);
    };
    if (where == BY_CURRENT_TIME || where == AT_END) {  // else the click was checked
        const int start = findStart(false);
        // The last tick counts as part of the footstep: a start of 320 with 640 on the ground asks
        // for 320 to 959.
        if (!track.CanPlaceFootstep(start, start + ground - 1, index, settings.nextSide == 1)) return 0;
    }
    // Comes after the refusals, so that a refused call leaves no undo entry.
    SaveUndo(*this, UNDO_PROMPT_FOOTSTEP);

    const int start = findStart(true);
    // From the host's axes, where z is up, to the record's, where y is: (1, 2, 3) becomes (1, 3,
    // -2).
    const Point place = {position.x, position.z, -position.y, 1};
    track.InsertStep(index, settings.nextSide == 1, start, ground, place, heading);
    // The matrix decides, since it can be tilted too.
    track.matrices[index] = matrix;
    // Waits for the final matrix, which may differ from the heading passed in.
    UpdateFootstepHeading(track, index);
    // The next one goes behind this one and on the other side: after index 2 on the right comes
    // index 3 on the left.
    ++settings.insertIndex;
    ToggleFootstepAddSide();
    FinishFootstepCreation(*this);
    return 1;
}

void PrepareFootstepCreation(KavMaster& master) {
    FprintAddCMode& mode = CreationMode();
    // Has to happen while the mode still refers to the former rig, because its exit clears the
    // states through that reference.
    if (KavMaster* former = mode.Master(); former && former != &master) LeaveFootstepCreation(*former);
    mode.mouse.master = WeakReference(&master);
    mode.isFirstEntry = true;
    FootprintTrack& track = master.records.record->footsteps;
    track.ClearSelection();
    int& nextSide = GetFootstepCreationSettings().nextSide;
    // 1 is the left side and anything else the right. For a track without footsteps this flip
    // stands; otherwise the existing footsteps have their say in the next line.
    nextSide = nextSide != 1;
    if (track.count > 0) ContinueWithOtherFoot(track);
    TellChanged(GetNodeControl(master, part::Footprints, 0));
}

// The mode clears the rig's states and the page's buttons as it ends.
void LeaveFootstepCreation(KavMaster& master) {
    if (master.modes.fsAppendState || master.modes.fsCreateState) Host().SetTool(Interface::TOOL_MOVE);
}

void ShowNextFootstepSide(bool push) {
    const bool isLeft = GetFootstepCreationSettings().nextSide == 1;
    ShowPromptString(isLeft ? text::ClickLeftFootstep : text::ClickRightFootstep,
                     GetMotionPanel().panelInterface, !push);
}

void ToggleFootstepAddSide() {
    int& nextSide = GetFootstepCreationSettings().nextSide;
    nextSide = nextSide != 1;
    ShowNextFootstepSide(false);
    ShowSideCursor();
}

void ShowFootstepCreationRefusal() {
    // Taken out as it is read, so a refusal is shown once at most. Without a motion panel it is
    // dropped unseen.
    const FootstepCreationCheck shown = std::exchange(refusal, FootstepFits);
    if (!GetMotionPanel().panelInterface) return;
    switch (shown) {
        case DoubleSupportTooLong: ShowResourceMessage(text::FeetDownTooLong, AS_WARNING); break;
        case AmongActiveFootsteps: ShowResourceMessage(text::OnlyBesideNewFootsteps, AS_WARNING); break;
        case FootstepsOverlap: ShowResourceMessage(text::NoTimeForFootstepHere, AS_WARNING); break;
        case BeforeTimeZero: ShowResourceMessage(text::NothingBeforeTimeZero, AS_WARNING); break;
        case FootstepFits:
        case NothingToAppendTo: break;
    }
}

int FindFootstepInsertIndex(const KavMaster& master) {
    const FootprintTrack& track = master.records.record->footsteps;
    const int now = Host().GetTime();
    // Counts the footsteps that have begun by now. With starts at 0, 320 and 640, time 320 gives
    // 2, so a footstep that starts right now stays in front of the new one.
    int index = 0;
    while (index < track.count && track.EntryOf(index).start <= now) ++index;
    return index;
}

// Returns the first reason that applies, without inserting anything. Expects a record and an
// insert index that is already set for this click.
FootstepCreationCheck CheckFootstepCreation(KavMaster& master) {
    const FootstepCreationSettings& settings = GetFootstepCreationSettings();
    const bool atCurrentTime = settings.createAtCurrentTime;
    const int gait = settings.gait, now = Host().GetTime();
    FootprintTrack& track = master.records.record->footsteps;
    if (track.count == 0 && !atCurrentTime) return NothingToAppendTo;
    int first = 0, last = 0;
    // New footsteps have to join those that still lack motion: if 4 to 6 do, the indices 3 to 7
    // pass.
    if (track.GetInactiveRange(&first, &last) &&
        (settings.insertIndex < first - 1 || settings.insertIndex > last + 1))
        return AmongActiveFootsteps;
    if (atCurrentTime && now < 0) return BeforeTimeZero;
    if (gait < Walking || gait > Jumping) return FootstepsOverlap;
    const FootstepTiming timing = FootstepTimingInFrames(gait);
    // For a ground time of 20, an air time of 10 is refused and 9 passes.
    if (gait == Walking && 2 * timing.air >= timing.ground) return DoubleSupportTooLong;
    const int start = atCurrentTime ? RoundToFrame(now) : FindNextFootstepStart(track, gait, false);
    const bool fits = track.CanPlaceFootstep(start, start + timing.ground - 1, settings.insertIndex,
                                             settings.nextSide == 1);
    return fits ? FootstepFits : FootstepsOverlap;
}

bool ComputeClickFootstepMatrix(KavMaster& master, ViewExp& view, IPoint2 mouse, float& heading,
                                Matrix3& matrix) {
    const SkeletonRecord& record = *master.records.record;
    // The new footstep faces as the one before it does. In front of the first one, or in an empty
    // track, the body's facing is taken.
    const int before = GetFootstepCreationSettings().insertIndex - 1;
    if (before >= 0 && before < record.footsteps.count) {
        heading = HeadingOf((record.footsteps.matrices[before] * GetRigFrame(master)).Row(0));
    } else {
        const Point facing = record.rootMatrix * record.comMatrix.x;
        // The record's -z is the host's y, hence the sign: a facing of (0, 0, -1) gives a heading
        // of plus a quarter turn.
        heading = -float(SafeAtan2(facing.z, facing.x));
    }

    Matrix3 grid;
    view.TrackGrid(mouse, grid);
    grid.Orthogonalize();
    const Point3 normal = grid.Row(2);
    // An upright grid has no slope to follow in the heading's direction, and the division below
    // would fail.
    if (IsNearZero(normal.z)) return false;
    const float c = std::cos(heading), s = std::sin(heading);
    // Keeps the heading as seen from above and picks the z that puts the direction into the grid's
    // plane. For heading 0 and the normal (0.6, 0, 0.8), z is -0.75, and the normalized result
    // (0.8, 0, -0.6) is perpendicular to the normal.
    const Point3 ahead = Normalize(Point3(c, s, -(normal.x * c + normal.y * s) / normal.z));
    // The rows are ahead, sideways, up and the place, first in the world and then brought into the
    // rig's frame, where the track keeps its matrices.
    matrix =
        Matrix3(ahead, CrossProd(normal, ahead), normal, grid.Translation()) * Inverse(GetRigFrame(master));
    return true;
}

int FindNextFootstepStart(FootprintTrack& track, int gait, bool adjust) {
    const FootstepCreationSettings& settings = GetFootstepCreationSettings();
    const FootstepTiming timing = FootstepTimingInFrames(gait);
    // The air time of walking goes along whatever the gait is. A negative result makes
    // AddFootprint use the current time.
    return track.ComputeNewStepStart(settings.insertIndex, settings.nextSide == 1, gait, timing.air,
                                     timing.ground, FootstepTimingInFrames(Walking).air, adjust, false);
}

void FinishFootstepCreation(KavMaster& master) {
    SkeletonRecord& record = *master.records.record;
    // The lists are rebuilt with the new footstep first, so that the end time and the refreshes
    // below start from its final state.
    record.footsteps.Rebuild();
    record.footsteps.StoreEndTime(record);
    if (record.freeForm) SetDisplayFootsteps(master, 1);  // where there were none, their button was off
    if (Control* control = GetNodeControl(master, part::Footprints, 0)) {
        control->NotifyDependents(Interval::AllTime(), PART_VALUE, MESSAGE_CHANGED);
        if (IObjParam* panel = GetMotionPanel().panelInterface)
            panel->Redraw(panel->GetTime(), Interface::REDRAW_CHANGE_ENDED, control);
    }
    // After the end time is stored, so that the range can reach over the new footstep; the buttons
    // come last.
    ExtendAnimRangeToMotion(master);
    UpdateFootstepSelectionButtons(master);
    UpdateFootstepCreationButtons(master);
}

}  // namespace kavel
