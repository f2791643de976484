/*
 * Finds, makes and keeps the sources of motion files, grouped by file and load options, with one
 * source for each figure that the others don't fit. A request first looks for a group, then for a
 * fitting source in it, and reads the file only if there is none or it is still unloaded.
 * ReservoirState copies all groups and sources and puts them back for undo.
 */
#include "kavel/mixer/sources/reservoir.h"

#include <algorithm>

#include "kavel/engine/rig/skeleton_copies.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/files/dialogs/file_dialogs.h"

namespace kavel {

std::shared_ptr<RsvrClip> RsvrFileGroup::FindSourceForFigure(const SkeletonRecord& target,
                                                             const MasterTavoClip* extraTracks) const {
    for (const auto& source : sources) {
        const MasterTavoClip* const user = source->hostClip ? source->hostClip->Master() : nullptr;
        // Passes over only sources whose extra tracks are in another living master. Those without
        // a host clip, or whose master is gone, may still be chosen.
        if (extraTracks && user && user != extraTracks) continue;
        if (source->FitsFigure(target)) return source;
    }
    return nullptr;
}

void RsvrFileGroup::RemoveSource(const BaseRsvrClip& source) {
    std::erase_if(sources, [&](const auto& own) { return own.get() == &source; });
}

// loadOption2 isn't compared, so requests that differ only in it share a group.
RsvrFileGroup* Reservoir::FindMotionGroup(const AssetUser& file, const ClipLoadOptions& options) const {
    for (const auto& group : motionGroups)
        if (group->file == file && group->loadOption1 == options.loadOption1 &&
            group->loadOption3 == options.loadOption3)
            return group.get();
    return nullptr;
}

RsvrFileGroup* Reservoir::FindGroupOfMotionSource(const BaseRsvrClip& source) const {
    for (const auto& group : motionGroups)
        for (const auto& own : group->sources)
            if (own.get() == &source) return group.get();
    return nullptr;
}

// Doesn't look for an equal group, so callers have to do that first. The new one goes to the end,
// where FindOrAddMotionSource takes it off again after a failure.
RsvrFileGroup& Reservoir::AddMotionGroup(const AssetUser& file, const ClipLoadOptions& options) {
    RsvrFileGroup& group = *motionGroups.emplace_back(std::make_unique<RsvrFileGroup>());
    group.file = file;
    group.loadOption1 = options.loadOption1;
    group.loadOption3 = options.loadOption3;
    return group;
}

std::shared_ptr<RsvrClip> Reservoir::MakeSource(const RsvrFileGroup& group,
                                                const SkeletonRecord& figure) const {
    auto source = std::make_shared<RsvrClip>();
    source->file = group.file;
    source->name = NewMotionSourceName(group);
    // The motion gets the figure's structure and posture before any file is read, so even an
    // unloaded source has a figure that it was made for.
    source->motion.reset(new SkeletonRecord(true, false));
    CopyStructureAndPosture(*source->motion, figure, true);
    return source;
}

std::shared_ptr<RsvrClip> Reservoir::AddMotionSource(RsvrFileGroup& group, const SkeletonRecord& figure,
                                                     int promptMode, int formerEnd) {
    std::shared_ptr<RsvrClip> source = MakeSource(group, figure);
    // The source joins its group only after it was read, so a failure leaves no trace in the list.
    if (!LoadMotionIntoSource(group, source.get(), promptMode, formerEnd)) return nullptr;
    group.sources.push_back(source);
    return source;
}

std::shared_ptr<RsvrClip> Reservoir::FindOrAddMotionSource(const AssetUser& file,
                                                           const SkeletonRecord& figure,
                                                           const ClipLoadOptions& options, int promptMode,
                                                           int formerEnd) {
    // Comes before the search, so that sources made from an older state of the file are brought up
    // to date before one of them is handed out.
    KeepUpWithMotionFile(file, promptMode, formerEnd);
    if (RsvrFileGroup* const group = FindMotionGroup(file, options)) {
        const std::shared_ptr<RsvrClip> source = group->FindSourceForFigure(figure);
        if (!source) return AddMotionSource(*group, figure, promptMode);
        // An unloaded source gets another try. If that fails, the answer is null, but the source
        // stays in its group and goes on waiting.
        const bool isRead =
            !source->unloaded || LoadMotionIntoSource(*group, source.get(), promptMode, formerEnd);
        return isRead ? source : nullptr;
    }
    auto source = AddMotionSource(AddMotionGroup(file, options), figure, promptMode, formerEnd);
    // A group made for this call alone would stay behind empty.
    if (!source) motionGroups.pop_back();
    return source;
}

std::shared_ptr<RsvrClip> Reservoir::FindOrAddUnloadedMotionSource(const AssetUser& file,
                                                                   const SkeletonRecord& figure,
                                                                   const ClipLoadOptions& options) {
    RsvrFileGroup* group = FindMotionGroup(file, options);
    if (!group) group = &AddMotionGroup(file, options);
    if (auto source = group->FindSourceForFigure(figure)) return source;
    auto source = MakeSource(*group, figure);
    source->unloaded = 1;
    source->NoteReading();  // it was tried
    group->sources.push_back(source);
    return source;
}

std::shared_ptr<RsvrClip> Reservoir::ReacquireMotionSource(const BaseRsvrClip& source,
                                                           const SkeletonRecord& figure,
                                                           const MasterTavoClip* extraTracks) {
    RsvrFileGroup* group = FindGroupOfMotionSource(source);
    if (!group) return nullptr;
    // Another source of the same group may fit already; the file is read only if none does.
    if (auto fitting = group->FindSourceForFigure(figure, extraTracks)) return fitting;
    return AddMotionSource(*group, figure, AskUser);
}

bool Reservoir::HasMotionSources() const {
    return std::any_of(motionGroups.begin(), motionGroups.end(),
                       [](const auto& group) { return !group->sources.empty(); });
}

// ---- Undo

template <class Group, class Clip>
void ReservoirState::Kept<Group, Clip>::Take(const std::vector<std::unique_ptr<Group>>& live) {
    // Copied groups only share their sources, which are changed in place when a file is read
    // again. Hence the fields of each source are copied as well.
    for (const auto& group : live) {
        groups.push_back(*group);
        for (const auto& source : group->sources) sources.push_back({source, *source});
    }
}

template <class Group, class Clip>
void ReservoirState::Kept<Group, Clip>::PutBack(std::vector<std::unique_ptr<Group>>& live) const {
    // Drops groups that were added since, and makes empty places for those that are gone. Groups
    // still there are overwritten where they stand.
    live.resize(groups.size());
    for (std::size_t i = 0; i < groups.size(); ++i) {
        if (!live[i]) live[i] = std::make_unique<Group>();
        *live[i] = groups[i];
    }
    // Written into the same objects as before, so clips that share a source get its former state
    // without being touched.
    for (const Source& kept : sources) *kept.source = kept.fields;
}

ReservoirState::ReservoirState(const Reservoir& reservoir) {
    motions.Take(reservoir.motionGroups);
    hostAnimations.Take(reservoir.tavoGroups);
}

void ReservoirState::RestoreTo(Reservoir& reservoir) const {
    std::vector<const RsvrClip*> changed;
    // Has to be compared before PutBack, after which both motions are the same. The plain pointers
    // stay valid, because the kept state shares these sources.
    for (const auto& kept : motions.sources)
        if (kept.source->motion != kept.fields.motion) changed.push_back(kept.source.get());
    motions.PutBack(reservoir.motionGroups);
    hostAnimations.PutBack(reservoir.tavoGroups);
    for (const RsvrClip* source : changed)
        RefreshKavelsUsingSource(*source);  // maybe others than the edited one
}

Reservoir& GetReservoir() {
    // Made at the first call, and the same one for every caller.
    static Reservoir reservoir;
    return reservoir;
}

}  // namespace kavel
