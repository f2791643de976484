// The commands of the reservoir window. Each works on the rows that are selected; its caller holds the undo
// step, and takes back what a command that fails has done.
#include <algorithm>

#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/files/dialogs/file_dialogs.h"
#include "kavel/mixer/mixer.h"
#include "kavel/mixer/resources.h"
#include "kavel/mixer/sources/mixer_sources.h"
#include "kavel/mixer/sources/reservoir_window.h"
#include "kavel/mixer/sources/source_saving.h"
#include "kavel/motionflow/resources.h"
#include "kavel/ui/resources.h"
#include "platform/host/base/cstr.h"
#include "platform/host/core/core_interface.h"
#include "platform/host/files/anim_files.h"
#include "platform/host/files/folders.h"
#include "platform/windows/runtime.h"

namespace kavel {
namespace {

// The pointer leads into the vector passed in, so callers keep Rows() in a local for as long as
// they use the row. Null when nothing is selected.
const ReservoirRow* FirstSelected(const std::vector<ReservoirRow>& rows) {
    const auto found =
        std::find_if(rows.begin(), rows.end(), [](const auto& row) { return row.IsSelected(); });
    return found == rows.end() ? nullptr : &*found;
}

// True only for the row of a source, which also counts when its file is selected. A selected file
// with two sources thus brings in both source rows, while its own row answers false.
bool IsWithSelected(const ReservoirRow& row) {
    return row.source && (row.source->selected || row.file->selected);
}

// ---- Adding and reading again

bool AddFiles(ReservoirWindow&, bool rigs) {
    ClipMotionDialog dialog;
    const std::vector<std::string> paths = rigs ? dialog.ChooseFiles() : ChooseTavoFiles(true, "");
    if (paths.empty()) return false;
    Reservoir& reservoir = GetReservoir();
    const ReadingFromWindow reading;
    // Both kinds are counted together, before and after: with 3 and 2 groups known is 5, and
    // choosing only files that are there already leaves 5, so the command answers false and its
    // undo step is cancelled.
    const std::size_t known = reservoir.motionGroups.size() + reservoir.tavoGroups.size();
    for (const std::string& path : paths) {
        const AssetUser file = ClipFile(path);
        if (!rigs) {
            reservoir.FindOrAddTavoGroup(file);
        } else if (!reservoir.FindMotionGroup(file, dialog.Chosen())) {
            RsvrFileGroup& group = reservoir.AddMotionGroup(file, dialog.Chosen());
            // A file that can't be read leaves no empty group behind. pop_back relies on
            // AddMotionGroup having put the group last, and group must not be used after it.
            if (!reservoir.LoadMotionIntoSource(group, nullptr, AskUser)) reservoir.motionGroups.pop_back();
        }
    }
    return reservoir.motionGroups.size() + reservoir.tavoGroups.size() > known;
}

bool ReloadSelected(ReservoirWindow& window, bool) {
    Reservoir& reservoir = GetReservoir();
    const ReadingFromWindow reading;
    bool isRead = false;
    for (const ReservoirRow& row : window.Rows()) {
        // The row of a file is read only when that file is selected and has no sources. Otherwise
        // the rows of its sources do the reading, and the file isn't read once more for its own
        // row.
        const bool isEmpty = row.motions ? row.motions->sources.empty() : row.tavoClips->sources.empty();
        if (!IsWithSelected(row) && !(!row.source && row.file->selected && isEmpty)) continue;
        isRead = true;
        if (row.motions) {
            reservoir.LoadMotionIntoSource(*row.motions, static_cast<RsvrClip*>(row.source), AskUser);
        } else if (row.source) {
            reservoir.LoadTavoAnimationIntoSource(*row.tavoClips, *row.source);
        } else {
            reservoir.ReloadTavoGroup(*row.tavoClips, false);
        }
    }
    return isRead;
}

// ---- Other files in place of the present ones

bool IsSameFile(const AssetUser& file, const std::string& path) {
    return _stricmp(file.FileName(), path.c_str()) == 0;
}

// The clips of the source play the other file from now on, and the source goes.
bool MoveClipsToFile(RsvrFileGroup& group, RsvrClip& former, const std::string& path,
                     const ClipLoadOptions& options) {
    Reservoir& reservoir = GetReservoir();
    const std::shared_ptr<RsvrClip> source =
        reservoir.FindOrAddMotionSource(ClipFile(path), *former.motion, options, AskUser);
    if (!source) return false;
    // The source found can be the former one itself. Removing it would throw away the very source
    // that was asked for, so it is read again in place.
    if (source.get() == &former) return reservoir.LoadMotionIntoSource(group, source.get(), AskUser);
    // The clips change over before the former source leaves its group, so that they don't hold on
    // to a source that is being removed. former must not be touched after RemoveSource.
    ReplaceSourceInAllMixers(former, source);
    reservoir.FindGroupOfMotionSource(former)->RemoveSource(former);
    return true;
}

bool RelinkGroup(RsvrFileGroup& group, const std::string& path) {
    Reservoir& reservoir = GetReservoir();
    return IsSameFile(group.file, path)
               ? reservoir.ReloadMotionGroup(group, AskUser)
               : reservoir.RelinkMotionGroup(group, ClipFile(path), reservoir.renameOnRelink);
}

bool ReplaceMotionFile(const ReservoirRow& row) {
    ClipMotionDialog dialog;
    const std::string path = dialog.ChooseFile(row.file->file.FileName());
    if (path.empty()) return false;
    const ReadingFromWindow reading;
    if (row.source)
        return MoveClipsToFile(*row.motions, static_cast<RsvrClip&>(*row.source), path, dialog.Chosen());
    // Only the options part of the group is overwritten; its file and sources stay. It happens
    // before RelinkGroup, so that the group has the new options by the time it is read.
    static_cast<ClipLoadOptions&>(*row.motions) = dialog.Chosen();
    return RelinkGroup(*row.motions, path);
}

bool ReplaceTavoFile(const ReservoirRow& row) {
    std::string folder;
    SplitFilename(row.file->file.FileName(), &folder, nullptr, nullptr);
    const std::vector<std::string> paths = ChooseTavoFiles(false, folder);
    if (paths.empty()) return false;
    Reservoir& reservoir = GetReservoir();
    const ReadingFromWindow reading;
    if (!row.source) {
        // Settled before the file is overwritten, since afterwards the two names would always
        // agree. The answer also goes on to ReloadTavoGroup, which ReloadSelected calls with
        // false.
        const bool isOther = !IsSameFile(row.file->file, paths[0]);
        if (isOther) row.file->file = ClipFile(paths[0]);
        return reservoir.ReloadTavoGroup(*row.tavoClips, isOther);
    }
    const std::shared_ptr<BaseRsvrClip> source =
        reservoir.FindOrAddTavoSourceLike(ClipFile(paths[0]), *row.source);
    if (!source) return false;
    if (source.get() == row.source) return reservoir.LoadTavoAnimationIntoSource(*row.tavoClips, *source);
    ReplaceSourceInAllMixers(*row.source, source);
    return true;
}

bool ReplaceFile(ReservoirWindow& window, bool) {
    const std::vector<ReservoirRow> rows = window.Rows();
    const ReservoirRow* row = FirstSelected(rows);
    if (!row) return false;
    return row->motions ? ReplaceMotionFile(*row) : ReplaceTavoFile(*row);
}

// Writes the file first, then lets the clips play from it: a source row moves its clips to the new
// file with the group's own load options, a file row relinks the whole group. Host objects are
// turned away before motions is used, as it is null in their rows.
bool SaveFileAs(ReservoirWindow& window, bool rigs) {
    const std::vector<ReservoirRow> rows = window.Rows();
    const ReservoirRow* row = FirstSelected(rows);
    if (!row || !rigs) return false;
    auto* source = static_cast<RsvrClip*>(row->source);
    const std::string path = SaveSourceWithDialog(*row->motions, source);
    if (path.empty()) return false;
    const ReadingFromWindow reading;
    return source ? MoveClipsToFile(*row->motions, *source, path, *row->motions)
                  : RelinkGroup(*row->motions, path);
}

// ---- Removing

template <class Groups, class Condition>
bool RemoveSources(Groups& groups, Condition isGone) {
    bool isRemoved = false;
    for (const auto& group : groups) {
        // The flag is set behind the &&, so it turns true only when a source really goes.
        const auto remove = [&](const auto& source) { return isGone(*group, *source) && (isRemoved = true); };
        std::erase_if(group->sources, remove);
    }
    return isRemoved;
}

template <class Groups>
bool DeleteSelectedOf(Groups& groups) {
    const auto isSelected = [](const auto& group, const auto& source) {
        return group.selected || source.selected;
    };
    // Mixers let go of the sources while these still exist; only then are sources and groups
    // erased.
    for (const auto& group : groups)
        for (const auto& source : group->sources)
            if (isSelected(*group, *source)) RemoveSourceFromAllMixers(*source);
    const bool isRemoved = RemoveSources(groups, isSelected);
    // erase_if stands on the left of || so that it runs even when isRemoved is true already. A
    // group goes only when its file is selected: with all its sources selected one by one it
    // stays, empty.
    return std::erase_if(groups, [](const auto& group) { return group->selected; }) > 0 || isRemoved;
}

template <class Groups>
bool RemoveUnusedOf(Groups& groups) {
    // Uses are looked up by the address of the source, and one missing from the map is unused. A
    // group with one used and one unused source keeps the first and stays; with none used the
    // group goes too, as does one that was empty before.
    const auto uses = CountSourceUses();
    const bool isRemoved =
        RemoveSources(groups, [&](const auto&, const auto& source) { return !uses.count(&source); });
    return std::erase_if(groups, [](const auto& group) { return group->sources.empty(); }) > 0 || isRemoved;
}

template <class Groups>
bool HasUnused(const Groups& groups) {
    // Puts the same question as RemoveUnusedOf without changing anything, since it decides whether
    // that command's button is on. The two tests must be changed together.
    const auto uses = CountSourceUses();
    return std::any_of(groups.begin(), groups.end(), [&](const auto& group) {
        return group->sources.empty() ||
               std::any_of(group->sources.begin(), group->sources.end(),
                           [&](const auto& source) { return !uses.count(source.get()); });
    });
}

bool DeleteSelected(ReservoirWindow&, bool rigs) {
    return rigs ? DeleteSelectedOf(GetReservoir().motionGroups) : DeleteSelectedOf(GetReservoir().tavoGroups);
}

bool RemoveUnused(ReservoirWindow&, bool rigs) {
    return rigs ? RemoveUnusedOf(GetReservoir().motionGroups) : RemoveUnusedOf(GetReservoir().tavoGroups);
}

bool SaveAsFiles(ReservoirWindow& window, bool) {
    return SaveSources(window);
}

}  // namespace

bool HasUnusedSources(bool rigs) {
    return rigs ? HasUnused(GetReservoir().motionGroups) : HasUnused(GetReservoir().tavoGroups);
}

std::span<const ReservoirCommand> ReservoirCommands() {
    // Static, since the span that is returned points into it. The order also fixes the button
    // images, two for each command.
    static constexpr ReservoirCommand kCommands[] = {
        {reservoir_window::AddFiles, text::AddFiles, text::AddTrackgroup, AddFiles},
        {reservoir_window::ReadAgain, text::ReadAgain, text::ReadMotionFiles, ReloadSelected},
        {reservoir_window::ReplaceFile, text::LoadFile, text::ReadMotionFiles, ReplaceFile},
        {reservoir_window::SaveFileAs, text::SaveFile, text::SaveClipSources, SaveFileAs},
        {reservoir_window::SaveAsFiles, text::SaveAsMotionFiles, text::SaveClipSources, SaveAsFiles},
        {reservoir_window::DeleteSelected, text::DeleteMixerTrack, text::Delete, DeleteSelected},
        {reservoir_window::RemoveUnused, text::RemoveUnusedFiles, text::RemoveUnusedFiles, RemoveUnused},
    };
    return kCommands;
}

}  // namespace kavel
