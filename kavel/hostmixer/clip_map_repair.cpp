/*
 * Compares the name that a slave keeps with the one its track has now, and writes map files that
 * lead from the old names to the new ones. RepairClipMapsOfAllMixers gathers the differences of
 * all mixers, asks the user once, and then changes maps and slave names, with records for undo if
 * a hold is open. WriteMapOfFormerNames makes the same search but just writes a file. The search
 * has to come before the slaves are renamed, since the old names are read from them.
 */
#include "kavel/hostmixer/clip_map_repair.h"

#include <algorithm>

#include "kavel/files/dialogs/file_dialogs.h"
#include "kavel/files/settings_file.h"
#include "kavel/hostmixer/host_mixers.h"
#include "kavel/hostmixer/node_picker.h"
#include "kavel/hostmixer/resources.h"
#include "kavel/mixer/mixer_options.h"
#include "kavel/mixer/resources.h"
#include "kavel/mixer/sources/reservoir.h"
#include "kavel/mixer/sources/reservoir_window.h"
#include "kavel/mixer/window/mixer_main.h"
#include "kavel/plugin/resource_texts.h"
#include "kavel/plugin/window_helpers.h"
#include "kavel/ui/page_controls.h"
#include "platform/host/edit/hold.h"
#include "platform/host/files/anim_files.h"
#include "platform/host/files/folders.h"
#include "platform/windows/dialog.h"

namespace kavel {
namespace {

// A mixer, and those of its slaves whose tracks have other names now.
struct ClipMapRepair {
    MasterTavoClip* master;
    MasterTavoClip::Slaves slaves;
    // These run parallel to slaves: entry i of all three belongs to the same track.
    std::vector<std::string> oldNames, newNames;

    // A clip that moves none of the renamed slaves can keep its map.
    bool IsUsed(int clip) const {
        return std::any_of(slaves.begin(), slaves.end(),
                           [&](const SlaveControl* slave) { return slave->TrackInClip(clip) >= 0; });
    }
};

// While it lives, slaves look like the controllers that they replaced: a map lists what can have keys, and
// entries of lists are named after their kind.
class ShownAsReplaced {
  public:
    explicit ShownAsReplaced(const MasterTavoClip& master) : slaves(master.slaves) { Show(1); }
    ~ShownAsReplaced() { Show(0); }
    ShownAsReplaced(const ShownAsReplaced&) = delete;
    ShownAsReplaced& operator=(const ShownAsReplaced&) = delete;

  private:
    // The flag is set, not counted: two of these for one master must not overlap, or the first to
    // end would switch the slaves back for the other.
    void Show(int on) {
        for (SlaveControl* slave : slaves)
            if (slave) slave->showReplaced = on;
    }
    // A copy, so that the slaves switched on are the ones switched off again, even if the master's
    // list changes in between.
    const MasterTavoClip::Slaves slaves;
};

ClipMapRepair FindRenamedTracks(MasterTavoClip& master) {
    ClipMapRepair repair{&master, {}, {}, {}};
    // Must live while the names are asked for, as the slaves would otherwise be named as slaves
    // and seem renamed.
    const ShownAsReplaced shown(master);
    const std::vector<std::string> names =
        master.GetSlaveTrackNames(master.slaves, master.CollectSlaveNodes(master.slaves));
    for (std::size_t i = 0; i < names.size(); ++i) {
        SlaveControl* const slave = master.slaves[i];
        // The name is tested before the slave is touched, since the master's list can have empty
        // places.
        if (names[i].empty() || names[i] == slave->name) continue;
        repair.slaves.push_back(slave);
        repair.oldNames.push_back(slave->name);
        repair.newNames.push_back(names[i]);
    }
    return repair;
}

std::vector<ClipMapRepair> CollectClipMapRepairs() {
    std::vector<ClipMapRepair> repairs;
    const TavoMotionClipMaster* const holder = FindTavoMotionClipMaster();
    if (!holder) return repairs;
    holder->ForEach([&](ClipAssociation& group) {
        MasterTavoClip* const master = group.GetMasterTavoClip();
        if (!master || master->clips.empty()) return;
        ClipMapRepair repair = FindRenamedTracks(*master);
        if (!repair.slaves.empty()) repairs.push_back(std::move(repair));
    });
    return repairs;
}

// ---- Undo: both ways they exchange what there is with what there was

class NewMapRestore : public RestoreObj {
  public:
    // The parameter has been moved from when map is set, so the map is read through the member.
    // This relies on source being declared before map.
    explicit NewMapRestore(std::shared_ptr<BaseRsvrClip> source)
        : source(std::move(source)), map(this->source->mapFile) {}
    void Restore(int) override { Exchange(); }
    void Redo() override { Exchange(); }

  private:
    void Exchange() {
        std::swap(source->mapFile, map);
        RefreshReservoirWindow(GetMixerMain());
    }
    const std::shared_ptr<BaseRsvrClip> source;
    AssetUser map;
};

class NewSlaveNameRestore : public RestoreObj {
  public:
    // To be made while the slaves still have their old names.
    explicit NewSlaveNameRestore(const MasterTavoClip::Slaves& slaves) {
        for (SlaveControl* slave : slaves) names.emplace_back(WeakReference(slave), slave->name);
    }
    void Restore(int) override { Exchange(); }
    void Redo() override { Exchange(); }

  private:
    void Exchange() {
        // A slave that is gone is passed over; the others still exchange theirs.
        for (auto& [slave, name] : names)
            if (auto* const live = static_cast<SlaveControl*>(slave.Get())) std::swap(live->name, name);
    }
    std::vector<std::pair<WeakReference, std::string>> names;
};

void SetMap(const std::shared_ptr<TavoRsvrClip>& source, const AssetUser& map) {
    // The record copies the map that the source has, so it has to be made before the next line
    // replaces it.
    if (theHold.Holding()) theHold.Put(new NewMapRestore(source));
    source->mapFile = map;
}

// ---- The files

// walkMOD1 and so on, beside the map that there is, or beside the animation. Empty: none is free.
std::string ChooseNewMapFileName(const std::string& animation, const std::string& map,
                                 const char* mapExtension) {
    constexpr int kLast = 99;
    std::string folder, base, extension;
    SplitFilename(map.empty() ? animation : map, &folder, &base, &extension);
    // Without a map the parts come from the animation, whose extension must not be used for a map.
    if (map.empty()) extension = std::string(".") + mapExtension;
    // With walkMOD1 taken, walkMOD2 is tried, up to walkMOD99. A map that is itself called
    // walkMOD1 leads to walkMOD1MOD1.
    for (int number = 1; number <= kLast; ++number) {
        const std::string path = folder + "/" + base + "MOD" + std::to_string(number) + extension;
        if (!DoesFileExist(path.c_str())) return path;
    }
    return "";
}

bool WriteNewMap(const ClipMapRepair& repair, const std::string& formerMap, const std::string& path,
                 bool isRepaired) {
    auto* const files = static_cast<IAnimationFiles*>(GetCOREInterface(ANIMATION_FILES_INTERFACE));
    // From a given map a copy is made in which the new names take the place of the old. If that
    // map was repaired already, the lists are empty and it is copied as it is.
    if (!formerMap.empty()) {
        const std::vector<std::string> none;
        return files->CopyMap(formerMap.c_str(), path.c_str(), isRepaired ? none : repair.oldNames,
                              isRepaired ? none : repair.newNames, false);
    }
    INodeTab nodes;
    repair.master->Association()->GetNodes(nodes);
    // Stays until the end of the method, so that WriteMap sees the replaced controllers. A map
    // written now knows the new names, which is why the lists go to CopyMap the other way round
    // than above.
    const ShownAsReplaced shown(*repair.master);
    return files->WriteMap(nodes, path.c_str()) &&
           files->CopyMap(path.c_str(), path.c_str(), repair.newNames, repair.oldNames, true);
}

// Sources that shared a map go on from the one that was repaired first.
void RepairClipMaps(const ClipMapRepair& repair) {
    struct MapRemap {
        AssetUser oldMap, newMap;
    };
    std::vector<MapRemap> done;
    auto* const files = static_cast<IAnimationFiles*>(GetCOREInterface(ANIMATION_FILES_INTERFACE));
    bool isComplete = files != nullptr;
    // Goes in before the names are changed at the end of this method.
    if (theHold.Holding()) theHold.Put(new NewSlaveNameRestore(repair.slaves));
    for (const auto& group : GetReservoir().tavoGroups) {
        for (const auto& source : group->sources) {
            // Passes over sources of other mixers and those whose clips use none of the renamed
            // slaves.
            if (!files || source->ClipMaster() != repair.master || !repair.IsUsed(source->HostClipIndex()))
                continue;
            const AssetUser former = source->mapFile;
            // Say three sources share walk. The first gets walkMOD1; the second finds walk in the
            // list, starts from walkMOD1 and gets walkMOD1MOD1; the third starts from walkMOD1
            // too, as the first match counts, and gets walkMOD1MOD2.
            const auto known = std::find_if(done.begin(), done.end(),
                                            [&](const MapRemap& remap) { return remap.oldMap == former; });
            const AssetUser map = known != done.end() ? known->newMap : former;
            std::string animation, formerPath;
            // The animation must be found, and the map as well if there is one. Without a map
            // formerPath stays empty, which makes the next steps name the file after the animation
            // and write it anew.
            const bool isThere = group->file.FullPath(animation) && (!map || map.FullPath(formerPath));
            const std::string path =
                isThere ? ChooseNewMapFileName(animation, formerPath, files->MapExtension()) : "";
            if (path.empty() || !WriteNewMap(repair, formerPath, path, known != done.end())) {
                // The source keeps its map and the loop goes on; the user is told once, after the
                // last source.
                isComplete = false;
                continue;
            }
            files->MapWritten(path.c_str());
            SetMap(source, IAssetManager::Get().AssetFor(path.c_str()));
            done.push_back({former, source->mapFile});
        }
    }
    // Also done when a map could not be written. From here on FindRenamedTracks no longer reports
    // these tracks.
    for (std::size_t i = 0; i < repair.slaves.size(); ++i) repair.slaves[i]->name = repair.newNames[i];
    if (!isComplete) ShowMixerMessage(text::FileCantBeWrittenThere);
    RefreshReservoirWindow(GetMixerMain());
}

// ---- The question

LRESULT AutoFixClipMapsDlgProc(HWND dialog, unsigned message, WPARAM wParam, LPARAM) {
    // Ends with 1 for OK and 0 for cancelling or closing. The options are changed and saved by OK
    // alone.
    if (message == WM_INITDIALOG) {
        PlaceWindowNearCursor(dialog);
        ShowCheck(dialog, renamed_objects_dialog::Repair, clipMapOptions.autoFixClipMaps != 0);
        ShowCheck(dialog, renamed_objects_dialog::DontAskAgain, false);
        return 1;
    }
    if (message == WM_CLOSE) return EndDialog(dialog, 0);
    if (message != WM_COMMAND) return 0;
    if (LOWORD(wParam) == IDCANCEL) return EndDialog(dialog, 0);
    if (LOWORD(wParam) != IDOK) return 0;
    clipMapOptions.autoFixClipMaps = IsDlgButtonChecked(dialog, renamed_objects_dialog::Repair) != 0;
    // The box says the reverse of the option: ticked, the question isn't shown again, and the
    // answer saved here decides from then on.
    clipMapOptions.showAutoFixClipMapsDlg =
        IsDlgButtonChecked(dialog, renamed_objects_dialog::DontAskAgain) == 0;
    SaveSettingsFile();
    return EndDialog(dialog, 1);
}

// With the question switched off, the saved setting decides. With it on, a time when nobody can be
// asked counts as no. OK with the repair box unticked is a no as well, since autoFixClipMaps is
// then false.
bool UserWantsRepair() {
    const bool canAnswer = ResolveQuietPromptMode(AskUser) == AskUser;
    const bool isConfirmed =
        !clipMapOptions.showAutoFixClipMapsDlg ||
        (canAnswer && DialogBoxParam(resourceLibrary, renamed_objects_dialog::Dialog,
                                     GetCOREInterface()->MainWindow(), AutoFixClipMapsDlgProc, 0) == 1);
    return isConfirmed && clipMapOptions.autoFixClipMaps;
}

}  // namespace

// Undo brings names, maps and objects back together.
void RepairClipMapsOfAllMixers() {
    // Undo and redo bring names and maps back by their own records, so no repair may start among
    // them.
    if (theHold.RunningRecords()) return;
    const std::vector<ClipMapRepair> repairs = CollectClipMapRepairs();
    if (repairs.empty() || !UserWantsRepair()) return;
    for (const ClipMapRepair& repair : repairs) RepairClipMaps(repair);
}

// Neither slaves nor sources are changed, and the caller chooses the path. False also when the
// file could not be written.
bool WriteMapOfFormerNames(MasterTavoClip& master, const std::string& formerMap, const std::string& path) {
    const ClipMapRepair repair = FindRenamedTracks(master);
    return !repair.slaves.empty() && WriteNewMap(repair, formerMap, path, false);
}

}  // namespace kavel
