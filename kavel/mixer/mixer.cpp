/*
 * Carries out the edits and queries that mixers share, and keeps what a rig's mixer adds: the
 * records of mix and mixdown, their places and the choice between them. An edit checks its
 * arguments and then opens a MixEdit, which stores the undo data before anything changes; when it
 * goes out of scope it sorts the clips, marks the mix dirty and closes the step. The dirty flag
 * and the length of a frame together tell whether transitions and paths are out of date. A rig in
 * mixer mode has its record pointer switched along with the mode, and is told of it.
 */
#include "kavel/mixer/mixer.h"

#include <algorithm>

#include "kavel/engine/math/matrices.h"
#include "kavel/engine/rig/rig_layers.h"
#include "kavel/engine/rig/skeleton_copies.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/engine/structure/work_records.h"
#include "kavel/hostmixer/master_clip.h"
#include "kavel/mixer/commands/mixer_menus.h"
#include "kavel/mixer/commands/mixer_undo.h"
#include "kavel/mixer/mix_edit.h"
#include "kavel/mixer/mix_ids.h"
#include "kavel/mixer/resources.h"
#include "kavel/mixer/sources/clip_sources.h"
#include "kavel/mixer/sources/reservoir.h"
#include "kavel/mixer/window/mixer_layout.h"
#include "kavel/mixer/window/mixer_main.h"
#include "kavel/motionflow/resources.h"
#include "kavel/plugin/command_texts.h"
#include "kavel/plugin/master/change_notification.h"
#include "kavel/plugin/master/master.h"
#include "kavel/plugin/master/rig_lookup.h"
#include "kavel/plugin/modes/record_placement.h"
#include "kavel/plugin/resource_texts.h"
#include "platform/host/base/cstr.h"
#include "platform/host/base/tab.h"
#include "platform/host/core/core_interface.h"
#include "platform/host/core/scene_time.h"
#include "platform/host/edit/hold.h"
#include "platform/host/scene/node.h"

namespace kavel {
namespace {

bool IsShare(float value) {
    return value >= 0 && value <= 1;
}

}  // namespace

// ---- Edits

MixEdit::MixEdit(BaseMixer& mixer, int undoText, const ReservoirState* formerSources)
    : mixer(mixer), undoText(undoText), isOwnStep(!theHold.Holding()) {
    // Inside a hold that is already open the edit joins that step and leaves its end to whoever
    // began it; cancelled then has no effect.
    if (isOwnStep) theHold.Begin();
    if (formerSources) PutSourcesUndo(*formerSources);
    mixer.PutUndo();
}

MixEdit::~MixEdit() {
    // Sorted before SetDirty, which may already tell the rig to look at the mix again.
    mixer.SortClips();
    mixer.SetDirty(true);  // still within the step: rigs may hold on to what is mixed
    if (!isOwnStep) return;
    cancelled ? theHold.Cancel() : AcceptUndo(undoText);
    UpdateLayout(GetMixerMain(), true);
}

// ---- Every mixer

void BaseMixer::CopyMixFrom(const BaseMixer& other, bool keepIds) {
    // The id, the dirty flag and the state of the mixdown are not copied, so a caller that needs
    // them has to see to them itself.
    CopyList(trackgroups, other.trackgroups, keepIds, this,
             [&](MXtrackgroup& to, const MXtrackgroup& from) { to.Assign(from, keepIds); });
    balanceMute = other.balanceMute;
    balanceWeightCurve = other.balanceWeightCurve;
    balancePropagation = other.balancePropagation;
    balanceLateralRatio = other.balanceLateralRatio;
    minimized = other.minimized;
    selected = other.selected;
    colour = other.colour;
    weightMode = other.weightMode;
}

IMXtrackgroup8* BaseMixer::GetTrackgroup8(int i) {
    return i >= 0 && i < NumTrackgroups() ? trackgroups[i].get() : nullptr;
}

// Puts no undo and doesn't check i, which has to lie between 0 and the number of trackgroups;
// InsertTrackgroup does both.
void BaseMixer::AddTrackgroup(int i) {
    auto group = std::make_unique<MXtrackgroup>(this);
    group->name = LoadResourceCStr(text::Trackgroup).Data();
    if (IsTavoMixer()) {
        INodeTab nodes;
        GetNodes(nodes);
        // The filter has an entry for each node, and still one where there are no nodes.
        group->filter = TrackgroupFilter(std::max(nodes.Count(), 1));
    }
    group->tracks.push_back(std::make_unique<MXtrack>(this));
    trackgroups.insert(trackgroups.begin() + i, std::move(group));
}

int BaseMixer::InsertTrackgroup(int i) {
    if (i < 0 || i > NumTrackgroups()) return 0;
    const MixEdit edit(*this, text::InsertTrackgroup);
    AddTrackgroup(i);
    return 1;
}

int BaseMixer::DeleteTrackgroup(int i) {
    if (i < 0 || i >= NumTrackgroups()) return 0;
    const MixEdit edit(*this, text::DeleteMixerTrack);
    trackgroups.erase(trackgroups.begin() + i);
    return 1;
}

void BaseMixer::ClearMixer() {
    const MixEdit edit(*this, text::Delete);
    DeleteAllTrackgroups();
}

void BaseMixer::SortClips() {
    ForEachTrack([](MXtrack& track) {
        for (ClipRow* row : {&track.rowA, &track.rowB}) SortByStart(*row);
    });
}

void BaseMixer::ClearSolo() {
    ForEachTrack([](MXtrack& track) { track.solo = 0; });
}

bool BaseMixer::UsesSource(const BaseRsvrClip& source) const {
    bool isUsed = false;
    ForEachClip([&](const MXclip& clip) { isUsed = isUsed || clip.source.get() == &source; });
    return isUsed;
}

bool BaseMixer::UsesMissingSource() const {
    bool isMissing = false;
    ForEachClip([&](const MXclip& clip) { isMissing = isMissing || LacksSource(clip); });
    return isMissing;
}

bool BaseMixer::CanMixdown() const {
    bool hasClips = false;
    ForEachClip([&](const MXclip&) { hasClips = true; });
    return hasClips && !UsesMissingSource();
}

// The length of a frame counts too: after a change of frame rate the mix is stale though nobody
// edited it. A new mixer is stale from the start.
bool BaseMixer::IsStale() const {
    return dirty || evaluatedFrame != GetTicksPerFrame();
}

void BaseMixer::SetUpToDate() {
    dirty = 0;
    evaluatedFrame = GetTicksPerFrame();
}

int BaseMixer::SetBalancePropagation(float value) {
    if (!IsShare(value)) return 0;
    const MixEdit edit(*this, text::ChangeBalance);
    balancePropagation = value;
    return 1;
}

int BaseMixer::SetBalanceLateralRatio(float value) {
    if (!IsShare(value)) return 0;
    const int wasDirty = dirty;
    {
        // The inner block makes the edit end, and with it set dirty, before the former value is
        // put back below. Without the block the destructor would run last and leave the mix dirty.
        const MixEdit edit(*this, text::ChangeBalance);
        balanceLateralRatio = value;
    }
    dirty = wasDirty;  // paths and transitions stay as they are
    return 1;
}

int BaseMixer::SetBalanceMute(int on) {
    const MixEdit edit(*this, text::MuteTrack);
    balanceMute = on;
    return 1;
}

void BaseMixer::ComputeInterval(Interval& range, bool includeSelected) const {
    range.SetEmpty();
    for (const auto& group : trackgroups) group->GetRange(range, includeSelected);
}

// With clips from 100 to 500, a time of 50 gives 100 and one of 700 gives 500. Without clips t
// comes back as it is, since clamping needs a range that isn't empty.
int BaseMixer::GetShownTime(int t) const {
    Interval clips;
    ComputeInterval(clips, true);
    return clips.IsEmpty() ? t : std::clamp(t, clips.Start(), clips.End());
}

const MXtrack* BaseMixer::FindSoloTrack() const {
    const MXtrack* solo = nullptr;
    ForEachTrack([&](const MXtrack& track) {
        // When several tracks are solo the last one counts, so that a single track plays.
        if (track.solo) solo = &track;
    });
    return solo;
}

void BaseMixer::GetMixerInterval(Interval& range) {
    ComputeInterval(range, true);
}

void BaseMixer::SetAnimationRange() {
    TheMixerManager.SetAnimationRange();
}

void BaseMixer::ZoomExtents() {
    TheMixerManager.ZoomExtents();
}

void BaseMixer::UpdateDisplay() {
    TheMixerManager.UpdateDisplay();
}

void BaseMixer::ShowMixer() {
    TheMixerManager.ShowMixer();
}

void BaseMixer::HideMixer() {
    TheMixerManager.HideMixer();
}

// ---- The mixer of a rig

Mixer::Mixer(KavMaster* master) : master(master) {}

Mixer::~Mixer() = default;

MasterTavoClip& Mixer::SubAnimClipMaster() {
    if (!subAnimClipMaster) {
        subAnimClipMaster = std::make_unique<MasterTavoClip>();
        subAnimClipMaster->mixer = this;
    }
    return *subAnimClipMaster;
}

SkeletonRecord& Mixer::MixAnim() {
    if (!mixAnim) mixAnim = std::make_unique<SkeletonRecord>(true, false);
    return *mixAnim;
}

SkeletonRecord& Mixer::MixdownAnim() {
    if (!mixdownAnim) mixdownAnim = std::make_unique<SkeletonRecord>(true, false);
    return *mixdownAnim;
}

SkeletonRecord* Mixer::GetCurrentAnimation() {
    return IsPlayingMixdown() ? &MixdownAnim() : &MixAnim();
}

// Null without a rig or a record of its own. The result lies in a work record, not in the rig, and
// a later call may write over it, so it is not to be kept.
const SkeletonRecord* Mixer::Figure() const {
    if (!master || !GetOwnRecord(*master)) return nullptr;
    SkeletonRecord& figure = GetWorkRecord(WorkRecord::ClipFigure);
    CopyOwnFigure(*master, figure);
    return &figure;
}

// Mix and mixdown both take the structure, so that switching between them never shows another
// figure. Transitions and paths were found for the former one, hence the dirty flag.
void Mixer::CopyFigureFrom(const SkeletonRecord& record) {
    for (SkeletonRecord* own : {&MixAnim(), &MixdownAnim()}) {
        CopyStructureAndPosture(*own, record, false);
        own->freeForm = own->footsteps.allFreeForm = 1;
    }
    dirty = 1;
}

// A place that still equals the rig's former one has not been moved itself and follows the rig;
// others stay. ownPlace is among the places and so follows as well, which is why its former value
// is copied before the loop. Needs a master with a record of its own.
void Mixer::GoAlongWithRig() {
    const Matrix& place = GetBaseLayer(*GetOwnRecord(*master)).rootMatrix;
    const Matrix former = ownPlace;
    for (Matrix* own : Places())
        if (*own == former) *own = place;
}

// Scaling ownPlace along with the others keeps an unmoved mix equal to it, which GoAlongWithRig
// relies on.
void Mixer::ScalePlace(float factor) {
    for (Matrix* place : Places())
        for (int axis = 0; axis < 3; ++axis) place->origin[axis] *= factor;
}

// Looks for a better source for each clip whose motion doesn't fit the rig's present figure. The
// undo records go into a hold that the caller has open.
void Mixer::RefitSourcesToFigure() {
    const SkeletonRecord* figure = Figure();
    if (!figure) return;
    if (mixdownValid) PutMixdownUndo();
    // Taken before any source is reacquired, as that may change the reservoir that undo has to
    // bring back.
    const ReservoirState former(GetReservoir());
    bool isChanged = false;
    ForEachClip([&](MXclip& clip) {
        const auto* source = dynamic_cast<const RsvrClip*>(clip.source.get());
        if (!source || source->FitsFigure(*figure)) return;
        if (auto fitting = GetReservoir().ReacquireMotionSource(*source, *figure)) {
            // The exchange gives the former value, so the undo is put once, just before the first
            // clip changes, and not at all when everything fits.
            if (!std::exchange(isChanged, true)) PutUndo();
            clip.source = fitting;
        }
    });
    // The rig leaves the mixdown before that is declared invalid below, as it must not go on
    // playing it.
    SetMode(RawMix);
    if (isChanged) {
        PutSourcesUndo(former);
        mixdownValid = 0;
    }
    ResolveSources();
    CopyFigureFrom(*figure);
    ShowOtherRows(GetMixerMain());  // the mixdown has one; and clips show the names of their sources
}

// With false, the flag stays as it is rather than being cleared, which is up to SetUpToDate. The
// rig is told only while it shows the mix itself, since its mixdown doesn't change with an edit.
void Mixer::SetDirty(bool on) {
    if (on) dirty = 1;
    if (master && master->modes.mixerMode && !IsPlayingMixdown()) TellRigChanged(*master, RigChange::Motion);
    InvalidateTrackPane(GetMixerMain());
}

void Mixer::ResetPlace() {
    MixAnim().rootMatrix = Matrix();
}

void Mixer::SetMode(int newMode) {
    // A mixdown that isn't valid can't be chosen; the mode then stays as it was, without notice to
    // the caller.
    if (newMode == mode || (newMode == MixdownMode && !mixdownValid)) return;
    mode = newMode;
    if (master && master->modes.mixerMode) {
        // The record is switched before the rig is told, so that whoever reacts to the change
        // finds the new one.
        master->records.record = GetCurrentAnimation();
        TellRigChanged(*master, RigChange::Motion);
    }
    UpdateModeMenu(GetMixerMain());
}

void Mixer::SetRawMixMode() {
    // Leaving here avoids an undo step that changes nothing.
    if (mode == RawMix) return;
    const MixEdit edit(*this, text::PlayMix);
    SetMode(RawMix);
}

void Mixer::SetMixdownMode() {
    if (mode == MixdownMode || !mixdownValid) return;
    const MixEdit edit(*this, text::PlayMixdown);
    SetMode(MixdownMode);
}

void Mixer::AddKavelToMixerDisplay() {
    TheMixerManager.AddKavelToMixerDisplay(master);
}

void Mixer::RemoveKavelFromMixerDisplay() {
    TheMixerManager.RemoveKavelFromMixerDisplay(master);
}

// A rig's mixer works on no host nodes, so here and in GetNodes the caller's list comes back
// empty.
void Mixer::SetNodes(INodeTab& nodes, int) {
    nodes.SetCount(0);
}

void Mixer::GetNodes(INodeTab& nodes) {
    nodes.SetCount(0);
}

const char* Mixer::GetName() {
    return master ? master->GetRootName() : "";
}

int Mixer::SetName(const char*) {
    return 0;  // its name is the rig's
}

}  // namespace kavel
