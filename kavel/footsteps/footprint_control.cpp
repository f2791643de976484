/*
 * Binds a footsteps controller to its rig: it holds the reference to the master, hands out
 * interfaces, keeps how the track is shown and offers each footstep as a key. The footsteps
 * themselves live in the master's record; methods reach them through Track or, where motion flow
 * and the mixer must keep them from being edited, EditableTrack, and either may give null. A key
 * goes from AppendKey or WriteKey through SaveUndo into the record, but the rig follows only once
 * the times of both feet are possible. Until then `written` gathers the range of footsteps that it
 * has yet to follow.
 */
#include "kavel/footsteps/footprint_control.h"

#include <algorithm>
#include <cstring>
#include <memory>

#include "kavel/engine/editing/footstep_changes.h"
#include "kavel/engine/editing/former_figure.h"
#include "kavel/engine/rig/footprint_geometry.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/engine/structure/layers.h"
#include "kavel/figure/node_names.h"
#include "kavel/footsteps/crowd_interfaces.h"
#include "kavel/footsteps/footstep_commands.h"
#include "kavel/footsteps/footstep_copy.h"
#include "kavel/footsteps/resources.h"
#include "kavel/plugin/controllers/part_controls.h"
#include "kavel/plugin/interface/rig_interfaces.h"
#include "kavel/plugin/master/change_notification.h"
#include "kavel/plugin/master/master.h"
#include "kavel/plugin/master/rig_selection.h"
#include "kavel/plugin/resource_texts.h"
#include "kavel/plugin/resources.h"
#include "kavel/plugin/transforms/node_evaluation.h"
#include "kavel/plugin/transforms/shown_pose.h"
#include "kavel/plugin/undo/rig_snapshot.h"
#include "kavel/plugin/undo/rig_undo.h"
#include "kavel/ui/motion_panel.h"
#include "kavel/ui/panel_editing.h"
#include "kavel/ui/panel_refresh.h"
#include "platform/host/core/scene_time.h"
#include "platform/host/edit/command_modes.h"
#include "platform/host/files/scene_file.h"
#include "platform/host/files/scene_stream.h"
#include "platform/host/scene/cloning.h"

namespace kavel {
namespace {

// Ids of the dialog's buttons that choose the labels, by the type that scripts name.
constexpr int kNumberDisplays[] = {footstep_track_dialog::StartAndEnd, footstep_track_dialog::Start,
                                   footstep_track_dialog::Duration, footstep_track_dialog::BothFeetDown};
constexpr int kStartAndEnd = kNumberDisplays[0], kDuration = kNumberDisplays[2];

// The tools for footsteps, while a rig is edited.
struct FootstepTools {
    FootstepTools(Control* control, Interface* host)
        : move(control, host),
          rotate(control, host),
          scale(control, host),
          uniformScale(control, host),
          squash(control, host),
          select(control, host),
          host(host) {}
    // The body runs before the members are destroyed, so the host lets go of each mode while it
    // still exists.
    ~FootstepTools() {
        for (CommandMode* mode :
             std::initializer_list<CommandMode*>{&move, &rotate, &scale, &uniformScale, &squash, &select})
            host->RemoveMode(mode);
    }

    MoveCtrlApparatusCMode move;
    RotateCtrlApparatusCMode rotate;
    NUScaleCtrlApparatusCMode scale;
    UScaleCtrlApparatusCMode uniformScale;
    SquashCtrlApparatusCMode squash;
    SelectCtrlApparatusCMode select;
    Interface* host;
};
// One set for all footprint controllers, made in BeginEditParams and dropped in EndEditParams;
// null in between.
std::unique_ptr<FootstepTools> footstepTools;

void Assign(BitArray& bits, int i, bool on) {
    on ? bits.Set(i) : bits.Clear(i);
}

// At a low frame rate footsteps may last less than two frames. They are put on whole ones with the next edit.
bool HasPossibleTimes(const FootprintTrack& track) {
    // Snapping is tried on a copy, so asking leaves the track as it is. Times that become valid
    // only by snapping count as possible.
    if (track.AreSideListsValid()) return true;
    FootprintTrack onFrames = track;
    onFrames.SnapTimes();
    return onFrames.AreSideListsValid();
}

}  // namespace

FootprintControl::FootprintControl(KavMaster* master) {
    ReplaceReference(0, master);
}

// The host may still hold this object as the one that handles the Delete key, so it is taken back
// here. The flag has to be set before the references go, since master is one of them.
FootprintControl::~FootprintControl() {
    CloseParamsDialog();
    GetCOREInterface()->RemoveDeleteUser(this);
    if (master) master->life.KavelDeletedFlag = true;
    DeleteAllRefsFromMe();
}

// Points into the master's record, which keeps owning it. Null also when the master has no record.
FootprintTrack* FootprintControl::Track() const {
    return master && master->records.record ? &master->records.record->footsteps : nullptr;
}

FootprintTrack* FootprintControl::EditableTrack() const {
    const bool isFrozen = master && (IsDrivenByMotionFlow(*master) || master->modes.mixerMode);
    return isFrozen ? nullptr : Track();
}

// A floating paste comes first, even where the rig's own footsteps can't be edited, as it lies in
// a record of its own. Callers compare the result with Track() to learn which of the two they got.
FootprintTrack* FootprintControl::DraggedTrack() const {
    const bool floats = master && master->footsteps.footstepsChanged && GetFootstepCopy().placement;
    return floats ? &GetFootstepCopy().placement->footsteps : EditableTrack();
}

void FootprintControl::GetClassName(CStr& name) {
    name = master ? MakeNodeName(*master, part::Footprints, 0).c_str() : "";
}

// The casts to the wanted base matter: with several bases their addresses differ, and a caller
// turns the void pointer straight back into the interface it asked for.
void* FootprintControl::GetInterface(unsigned long id) {
    if (IsMasterInterface(id)) return GetMasterInterface(master, id);
    if (IsCrowdInterface(id)) return master ? NewCrowdInterface(id, master, part::Footprints) : nullptr;
    if (id == INTERFACE_KEYS) return static_cast<IKeyControl*>(this);
    if (id == IKavFootStep::INTERFACE_ID) return static_cast<IKavFootStep*>(this);
    return Control::GetInterface(id);
}

// Only the crowd interfaces are made anew for a request and have to be deleted. The key interface,
// for one, is this object itself.
void FootprintControl::ReleaseInterface(unsigned long id, void* object) {
    if (IsCrowdInterface(id) && object) DeleteCrowdInterface(id, object);
}

ReferenceTarget* FootprintControl::GetReference(int i) {
    return i == 0 ? master : nullptr;
}

// A target of another class leaves master null, which is treated as having no rig.
void FootprintControl::SetReference(int i, ReferenceTarget* target) {
    if (i == 0) master = dynamic_cast<KavMaster*>(target);  // scene files may refer to anything
}

ReferenceTarget* FootprintControl::Clone(RemapDir& remap) {
    auto* copy = new FootprintControl;
    copy->numberDisplay = kDuration;
    // Goes along so that a copy made between two key writes still knows which footsteps its rig
    // has yet to follow.
    copy->written = written;
    copy->ReplaceReference(0, remap.CloneRef(master));
    BaseClone(this, copy, remap);
    return copy;
}

void FootprintControl::CollectSystemNodes(Tab<INode*>& nodes, int context) {
    if (master) master->CollectSystemNodes(nodes, context);
}

void FootprintControl::SaveUndo(unsigned flags) {
    if (!master) return;
    // All keys go along with footsteps that are retimed, whatever made them: a layer's would be lost.
    const FootprintTrack* track = Track();
    // Key times are noted only while they still belong to the footsteps' times. Once an edit has
    // changed those, or while they are impossible, the earlier note has to stand.
    if (track && !unfinished.areTimesChanged && HasPossibleTimes(*track))
        NoteKeyTimes(*master->records.record);
    kavel::SaveUndo(*master, flags);
}

void FootprintControl::GetValue(int t, void* value, Interval& valid, int method) {
    if (master && value) {
        EvaluateNodeAtTime(*master, t, *static_cast<Matrix3*>(value), valid, method, part::Footprints, 0);
    }
}

// Shares the other controller's master, where Clone asks the remapping for a copy of it. The check
// of the class makes the cast below sound. An unfinished edit is dropped, since its range counts
// the footsteps of the former rig.
void FootprintControl::Copy(Control* from) {
    if (!from || from == this || from->ClassID() != ClassID()) return;
    const auto& other = static_cast<FootprintControl&>(*from);
    ReplaceReference(0, other.master);
    unfinished = {};
    freeFormEdit = other.freeFormEdit;
    lastBoundBox = other.lastBoundBox;
}

int FootprintControl::NotifyRefChanged(Interval, ReferenceTarget*, unsigned, int message) {
    if (message == MESSAGE_DEPENDENT_GONE) CloseParamsDialog();
    return REFERENCE_SUCCEEDED;
}

// Nothing is stored. Old scenes have a chunk that stands for a track shown as at first.
IOResult FootprintControl::Load(ILoad* load) {
    constexpr int SETTINGS = 0x210;
    while (load->NextChunk() == IO_OK) {
        if (load->ChunkId() == SETTINGS) {
            freeFormEdit = showAirDurations = showNoSupport = 0;
            numberDisplay = kStartAndEnd;
            unfinished = {};
            CloseParamsDialog();
            lastBoundBox.SetEmpty();
        }
        // Each opened chunk must be left before the next is asked for, known or not; that is also
        // how unknown ones are skipped.
        load->LeaveChunk();
    }
    return IO_OK;
}

void FootprintControl::BeginEditParams(IObjParam* ip, unsigned flags, Animatable* previous) {
    // The tools must exist before the level is added, because ActivateLevel hands out pointers to
    // them. Those pointers last until EndEditParams.
    footstepTools = std::make_unique<FootstepTools>(this, ip);
    const CStr name = LoadResourceCStr(text::Footsteps);
    const char* const names[] = {name.Data()};
    ip->AddLevels(this, names, 1);
    if (master) master->BeginEditParams(ip, flags, previous);
}

void FootprintControl::EndEditParams(IObjParam* ip, unsigned flags, Animatable* next) {
    if (FootprintTrack* track = Track()) track->ClearSelection();
    footstepTools.reset();
    EndPanelOf(master, ip, flags, next);
}

// Level 0 is the node as a whole, where the Delete key isn't ours. On the footsteps' level it is
// claimed only while a motion panel is open.
void FootprintControl::ActivateLevel(int level, SubObjectModes& modes) {
    enum { REGISTER = 1, UNREGISTER = 2 };
    if (level != 0 && footstepTools) {
        FootstepTools& tools = *footstepTools;
        modes = {&tools.move, &tools.rotate, &tools.scale, &tools.uniformScale, &tools.squash, &tools.select};
    }
    if (master && level == 0)
        SetFootstepDeleteUser(*master, UNREGISTER);
    else if (master && GetMotionPanel().panelInterface)
        SetFootstepDeleteUser(*master, REGISTER);
    TellChanged(this);
}

void FootprintControl::Notify() {
    // A track here implies a master, so it can be dereferenced.
    if (EditableTrack()) DeleteFootsteps(*master, SelectedFootsteps);
}

// How the track is shown.

void FootprintControl::SetFreeFormMode(int on) {
    freeFormEdit = on;
}

int FootprintControl::GetFreeFormMode() {
    return freeFormEdit;
}

// Types index the table, and others are ignored: type 2 stores the id of the Duration button, and
// GetDispNumType finds it again as 2.
void FootprintControl::SetDispNumType(int type) {
    if (type >= 0 && type < int(std::size(kNumberDisplays))) numberDisplay = kNumberDisplays[type];
}

int FootprintControl::GetDispNumType() {
    const auto* found = std::find(std::begin(kNumberDisplays), std::end(kNumberDisplays), numberDisplay);
    return found == std::end(kNumberDisplays) ? -1 : int(found - kNumberDisplays);
}

void FootprintControl::SetDispAirDur(int on) {
    showAirDurations = on;
}

int FootprintControl::GetDispAirDur() {
    return showAirDurations;
}

void FootprintControl::SetDispNoSupport(int on) {
    showNoSupport = on;
}

int FootprintControl::GetDispNoSupport() {
    return showNoSupport;
}

void FootprintControl::UpdateFootsteps(int t) {
    FootprintTrack* track = Track();
    if (!track) return;
    track->SortByStartTime(false);
    track->MoveFreeFormFlags();
    TellRigChanged(*master, RigChange::Motion);
    UpdateFootstepCreationButtons(*master);
}

// Whole footsteps.

int FootprintControl::CountKeys() {
    return NumKeys();
}

// Empty, like the sort below: keys are the track's footsteps, which can't be added or reordered
// this way.
void FootprintControl::SetKeyCount(int) {}

void FootprintControl::SortKeys() {}

int FootprintControl::KeySize() {
    return int(sizeof(FootstepKey));
}

// The record must really be a FootstepKey. It stays untouched if there is no such footstep.
void FootprintControl::ReadKey(int i, KeyRecord* record) {
    const FootprintTrack* track = Track();
    if (!track || !record || i < 0 || i >= track->count) return;
    auto& key = static_cast<FootstepKey&>(*record);
    const StepEntry& step = track->EntryOf(i);
    key.time = step.start;
    // A bit for each edge: 1 with only the start selected, 2 with only the end, 3 with both.
    key.edges = (track->startSelected.Test(i) ? FootstepKey::START_SELECTED : 0) |
                (track->endSelected.Test(i) ? FootstepKey::END_SELECTED : 0);
    key.active = track->activeSteps.Test(i);
    key.matrix = track->matrices[i];
    key.side = track->sides[i];
    key.duration = step.duration;
}

// A footstep lasts at least two frames. With 160 ticks to a frame, a start of -50 becomes 0 and a
// duration of 100 becomes 320.
static void SetTimes(StepEntry& step, const FootstepKey& key) {
    step.start = std::clamp(key.time, 0, kLatestStepTime);
    step.duration = std::clamp(key.duration, 2 * GetTicksPerFrame(), kLatestStepTime);
}

// Tries the new times on a copy of that foot's list, so the track stays as it is. The control must
// have a track and the footstep must exist; neither is checked.
bool KeepsFootstepsApart(const FootprintControl& control, int footstep, const FootstepKey& key) {
    const FootprintTrack& track = *control.Track();
    StepList steps = track.sideLists[int(track.sides[footstep])];
    if (!track.IsSideListValid(steps)) return true;
    SetTimes(steps[track.sideSlots[footstep]], key);
    return track.IsSideListValid(steps);
}

void FootprintControl::WriteKey(int i, KeyRecord* record) {
    FootprintTrack* track = EditableTrack();
    if (!track || !record || i < 0 || i >= track->count) return;
    const auto& key = static_cast<const FootstepKey&>(*record);
    // Refused before anything is saved or changed, so a broken matrix leaves no trace.
    if (!IsFinite(key.matrix)) return;
    FootstepKey former;
    ReadKey(i, &former);
    // A key that equals byte for byte what ReadKey gives changes nothing and leaves no undo step.
    if (std::memcmp(&key, &former, sizeof key) == 0) return;
    SaveUndo(0);
    Assign(track->startSelected, i, key.edges & FootstepKey::START_SELECTED);
    Assign(track->endSelected, i, key.edges & FootstepKey::END_SELECTED);
    Assign(track->activeSteps, i, key.active);
    track->matrices[i] = WithoutScale(key.matrix);
    UpdateFootstepHeading(*track, i);
    // Has to be asked before SetTimes: it tells whether the rig was in step with the footsteps
    // before this key.
    const bool isFollowed = HasPossibleTimes(*track);
    StepEntry& step = track->EntryOf(i);
    const StepEntry formerTimes = step;
    SetTimes(step, key);
    ForgetPose(*master);
    // Plug-ins write one footstep after the other. The rig follows as soon as all footsteps have possible
    // times. Until then its keys belong to the former ones.
    written = isFollowed ? ChangedFootsteps{i, i}
                         : ChangedFootsteps{std::min(written.first, i), std::max(written.last, i)};
    if (!HasPossibleTimes(*track)) return;
    // Named so that it lasts until FollowWritten has returned.
    const OnFormerFigure figure(*master->records.record, master->figure.former.get());
    // Times count as changed if earlier keys were waiting, if they still need snapping to frames,
    // or if this key changed them. A footstep that was merely moved or turned passes false.
    FollowWritten(!isFollowed || !track->AreSideListsValid() || step.start != formerTimes.start ||
                  step.duration != formerTimes.duration);
}

// Footsteps are made by the commands alone: the record goes into the one that starts at its time.
int FootprintControl::AppendKey(KeyRecord* record) {
    const int i = record ? KeyIndex(record->time) : -1;
    if (i >= 0) WriteKey(i, record);
    return i;
}

}  // namespace kavel
