// Motion files become the motion of clips. A source keeps its motion until the new one is whole.
#include <algorithm>
#include <utility>

#include "kavel/engine/rig/part_accessors.h"
#include "kavel/engine/rig/skeleton_copies.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/files/dialogs/file_dialogs.h"
#include "kavel/files/motions/clip_motion_loading.h"
#include "kavel/files/motions/motion_file.h"
#include "kavel/files/motions/motion_file_info.h"
#include "kavel/mixer/mixer.h"
#include "kavel/mixer/resources.h"
#include "kavel/mixer/sources/mixer_sources.h"
#include "kavel/mixer/sources/reservoir.h"
#include "kavel/mixer/sources/reservoir_window.h"
#include "kavel/plugin/filled_text.h"
#include "kavel/plugin/master/change_notification.h"
#include "kavel/plugin/master/master.h"
#include "kavel/plugin/master/rig_lookup.h"

namespace kavel {
namespace {

// Gives back a new record that the caller owns, so a load can fill it while the record it was
// copied from stays untouched.
OwnedMotion CopyOfFigure(const SkeletonRecord& figure) {
    OwnedMotion copy(new SkeletonRecord(true, false));
    CopyStructureAndPosture(*copy, figure, true);
    return copy;
}

}  // namespace

// Without a source the file is still read, but its motion is dropped: only the group's figure and
// hasHostAnims are renewed. CopyFileOf uses this to check a file before it copies it.
bool Reservoir::LoadMotionIntoSource(RsvrFileGroup& group, RsvrClip* source, int promptMode, int formerEnd) {
    std::string path;
    if (!group.file.FullPath(path)) {
        if (ResolveQuietPromptMode(promptMode) == AskUser) ReportFileError(group.file.FileName());
        return false;
    }
    if (source) source->NoteReading();
    GetReservoirWindow().SetStatusText(GetText(source ? text::ReadingSource : text::ReadingFile,
                                               {source ? source->name : group.file.FileName()}));
    // A source that already has a motion keeps its own figure as the target. A source without one
    // starts from a blank record, and so does a read without a source when the group has no figure
    // yet.
    const SkeletonRecord* target = source ? source->motion.get() : group.figure.get();
    OwnedMotion motion = target ? CopyOfFigure(*target) : OwnedMotion(new SkeletonRecord(true, false));
    // All of a clip grows with the figure, which may be in other units: so does the way from one clip to the
    // next.
    const MotionLoad load{.options = {.ZeroFootHeight = group.loadOption1},
                          .scaleStrides = true,
                          .scalesStart = true,
                          .promptMode = promptMode};
    // The loader gets the latest end among the group's loaded motions and the caller's value:
    // given 100, with sources that end at 80 and 160, it gets 160.
    for (const auto& read : group.sources)
        if (read->motion) formerEnd = std::max(formerEnd, GetMotionEndTime(*read->motion));
    // A failed load leaves here with source->motion and group.figure as they were; only the local
    // record is lost.
    if (!LoadClipMotion(*motion, path, load, formerEnd)) return false;
    group.figure = CopyOfFigure(GetFileFigureRecord());
    MotionFileInfo info;
    ReadMotionFileHeader(path.c_str(), info);
    group.hasHostAnims = !info.hostObjects.empty() || !info.controllers.empty();
    if (!source) return true;
    // From here on the source counts as loaded. The refresh has to come last, as it works out
    // ranges and marks mixers for the motion that was just put in place.
    source->motion = std::move(motion);
    source->unloaded = 0;
    RefreshKavelsUsingSource(*source);
    return true;
}

// Stops at the first source that fails: if the second of three can't be read, the first already
// has its new motion and the third keeps its old one. RelinkMotionGroup therefore puts the former
// state back itself.
bool Reservoir::ReloadMotionGroup(RsvrFileGroup& group, int promptMode, int formerEnd) {
    if (group.sources.empty()) return LoadMotionIntoSource(group, nullptr, promptMode);
    return std::all_of(group.sources.begin(), group.sources.end(), [&](const auto& source) {
        return LoadMotionIntoSource(group, source.get(), promptMode, formerEnd);
    });
}

bool Reservoir::RelinkMotionGroup(RsvrFileGroup& group, const AssetUser& file, bool renames) {
    // Must be taken before the file and names change, since RestoreTo brings these back when the
    // reload fails.
    const ReservoirState former(*this);
    group.file = file;
    for (const auto& source : group.sources) {
        source->file = file;
        if (!renames) continue;
        // Cleared first so that the source's own old name doesn't count as taken. A lone walk_1
        // that is linked to another walk.kav can stay walk_1 instead of becoming walk_2.
        source->name.clear();
        source->name = NewMotionSourceName(group);
    }
    if (ReloadMotionGroup(group, AskUser)) return true;
    former.RestoreTo(*this);
    return false;
}

void Reservoir::KeepUpWithMotionFile(const AssetUser& file, int promptMode, int formerEnd) {
    for (const auto& group : motionGroups)
        if (group->file == file && HasOldSource(*group)) ReloadMotionGroup(*group, promptMode, formerEnd);
}

void RefreshKavelsUsingSource(const BaseRsvrClip& source) {
    KnowSourceRanges(source);
    for (KavMaster* rig : CollectSceneRigs()) {
        if (!rig->sources.mixer->UsesSource(source)) continue;
        // Mixers that use the source are marked even when mixer mode is off, but their rig is told
        // of a change only while it is on.
        rig->sources.mixer->SetDirty(true);
        if (rig->modes.mixerMode) TellRigChanged(*rig, RigChange::Motion);
    }
}

}  // namespace kavel
